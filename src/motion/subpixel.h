// Copies from positions between pixels: of a block, of a window with its edges, of the valid range of a
// window.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>

#include "core/check.h"
#include "image/view.h"
#include "motion/bilinear.h"

namespace qvl {

// The columns or rows first .. last; none if last < first.
struct IndexRange {
    int64_t first, last;

    int64_t count() const { return last - first + 1; }
    bool operator==(const IndexRange&) const = default;
};

// Where a window lies on one axis of its source.
struct WindowAxis {
    int64_t origin;    // the source pixel at or before the first sample
    float fraction;    // slightly negative where the origin was rounded up
    IndexRange valid;  // the samples with both source pixels inside; count() is at least 0

    WindowAxis(float centre, int64_t length, int64_t srcLength) {
        constexpr float farOutside = 0x1p40f;
        const float start = centre - static_cast<float>(length - 1) * 0.5f;
        const float end = static_cast<float>(length) + start;
        if (std::abs(end) < farOutside) {
            origin = static_cast<int64_t>(end) - length;
            fraction = start - static_cast<float>(origin);
        } else {  // also a NaN
            origin = end > 0 ? srcLength : -length;
            fraction = 0;
        }
        valid = {std::clamp<int64_t>(-origin, 0, length),
                 std::clamp<int64_t>(srcLength - 2 - origin, -1, length - 1)};
    }
};

// Where a window lies on its source.
struct WindowPlace {
    WindowAxis x, y;

    WindowPlace(QvlPoint32f centre, Size window, Size src)
        : x(centre.x, window.width, src.width), y(centre.y, window.height, src.height) {}

    Fractions fractions() const { return {x.fraction, y.fraction}; }
    Size validSize() const { return {x.valid.count(), y.valid.count()}; }
    void reportValidRange(QvlPoint* pMin, QvlPoint* pMax) const {
        *pMin = {static_cast<int32_t>(x.valid.first), static_cast<int32_t>(y.valid.first)};
        *pMax = {static_cast<int32_t>(x.valid.last), static_cast<int32_t>(y.valid.last)};
    }
};

// shift - floor(shift). Floats from 2^23 on are whole numbers; infinities and NaNs count as such.
inline float fractionOf(float shift) {
    if (!(std::abs(shift) < 0x1p23f)) return 0;
    const float fraction = shift - static_cast<float>(static_cast<int32_t>(shift));
    return fraction < 0 ? fraction + 1 : fraction;
}

// The forms that can use the ratio (1 - fy) / fy raise the fractions to these bounds, which keeps it finite.
// The bounds and the sizes that take the ratio form show in the last bits of the results.
inline constexpr float leastFractionX = 1e-6f;
template <class Src>
inline constexpr float leastFractionY = std::same_as<Src, float> ? 1e-6f : 1e-9f;

template <class Src>
OddRows oddRowsOfCopy(Size size) {
    const bool narrow = size.width <= 128;
    bool ratio = size.width <= 64 && size.height <= 64;
    if (std::same_as<Src, uint8_t>) ratio = !narrow || size.height >= 4;
    if (std::same_as<Src, uint16_t>) ratio = narrow && size.height >= 4;
    return ratio ? OddRows::ratio : OddRows::direct;
}

// The arithmetic of a pair of types, with the fractions as they are. Only Q14 has a scale factor.
template <class Src, class Dst>
auto bilinearFor(Fractions fractions, int32_t scaleFactor) {
    if constexpr (std::same_as<Src, uint8_t> && std::integral<Dst>) {
        return Q14Bilinear(fractions, scaleFactor);
    } else {
        return FloatBilinear(fractions);
    }
}

template <class Src, class Dst>
QvlStatus copySubpix(View<const Src> src, View<Dst> dst, Size roi, float dx, float dy,
                     int32_t scaleFactor = 0) {
    Check check;
    check.notNull(src.data, dst.data);
    check.size(roi);
    check.steps(roi.width, sizeof(Src), src.step);
    check.steps(roi.width, sizeof(Dst), dst.step);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(Dst), dst.step);
    if (check.failed()) return check.status();

    const Fractions fractions{fractionOf(dx), fractionOf(dy)};
    if constexpr (std::same_as<Dst, float>) {
        const Fractions raised{std::max(fractions.x, leastFractionX),
                               std::max(fractions.y, leastFractionY<Src>)};
        FloatBilinear(raised, oddRowsOfCopy<Src>(roi)).block(src, dst, roi);
    } else {
        bilinearFor<Src, Dst>(fractions, scaleFactor).block(src, dst, roi);
    }
    return QVL_OK;
}

template <class Src, class Dst>
QvlStatus checkWindowCopy(View<const Src> src, Size srcRoi, View<Dst> dst, Size dstRoi, const QvlPoint* pMin,
                          const QvlPoint* pMax) {
    Check check;
    check.notNull(src.data, dst.data, pMin, pMax);
    check.size(srcRoi);
    check.size(dstRoi);
    check.steps(srcRoi.width, sizeof(Src), src.step);
    check.steps(dstRoi.width, sizeof(Dst), dst.step);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(Dst), dst.step);
    return check.status();
}

template <class Src, class Dst, class Bilinear>
void interpolateValidRange(View<const Src> src, View<Dst> dst, const WindowPlace& place,
                           const Bilinear& bilinear) {
    const Size size = place.validSize();
    if (size.width == 0 || size.height == 0) return;
    const int64_t x = place.x.valid.first, y = place.y.valid.first;
    bilinear.block(src.from(place.x.origin + x, place.y.origin + y), dst.from(x, y), size);
}

// Writes the samples outside of the valid range, where the edge pixels of the source repeat.
template <class Src, class Dst, class Bilinear>
void interpolateEdges(View<const Src> src, Size srcRoi, View<Dst> dst, Size dstRoi, const WindowPlace& place,
                      const Bilinear& bilinear) {
    const IndexRange columns = place.x.valid, rows = place.y.valid;
    const int64_t lastColumn = srcRoi.width - 1;
    const auto fillSides = [&](Dst* out, Dst left, Dst right) {
        std::fill(out, out + columns.first, left);
        std::fill(out + (columns.last + 1), out + dstRoi.width, right);
    };
    const auto fillEqualRows = [&](IndexRange equalRows, const Src* edge) {
        if (equalRows.count() == 0) return;
        Dst* out = dst.row(equalRows.first);
        fillSides(out, bilinear.template corner<Dst>(edge[0]),
                  bilinear.template corner<Dst>(edge[lastColumn]));
        for (int64_t x = columns.first; x <= columns.last; ++x) {
            out[x] =
                bilinear.template horizontal<Dst>(edge[place.x.origin + x], edge[place.x.origin + x + 1]);
        }
        for (int64_t y = equalRows.first + 1; y <= equalRows.last; ++y)
            std::copy_n(out, dstRoi.width, dst.row(y));
    };

    fillEqualRows({0, rows.first - 1}, src.row(0));
    fillEqualRows({rows.last + 1, dstRoi.height - 1}, src.row(srcRoi.height - 1));
    if (columns.count() == dstRoi.width) return;
    for (int64_t y = rows.first; y <= rows.last; ++y) {
        const Src *top = src.row(place.y.origin + y), *bottom = src.row(place.y.origin + y + 1);
        fillSides(dst.row(y), bilinear.template vertical<Dst>(top[0], bottom[0]),
                  bilinear.template vertical<Dst>(top[lastColumn], bottom[lastColumn]));
    }
}

// The whole window around `centre`.
template <class Src, class Dst>
QvlStatus copySubpixIntersect(View<const Src> src, Size srcRoi, View<Dst> dst, Size dstRoi,
                              QvlPoint32f centre, QvlPoint* pMin, QvlPoint* pMax, int32_t scaleFactor = 0) {
    const QvlStatus status = checkWindowCopy(src, srcRoi, dst, dstRoi, pMin, pMax);
    if (status != QVL_OK) return status;

    const WindowPlace place(centre, dstRoi, srcRoi);
    const auto bilinear = bilinearFor<Src, Dst>(place.fractions(), scaleFactor);
    interpolateValidRange(src, dst, place, bilinear);
    interpolateEdges(src, srcRoi, dst, dstRoi, place, bilinear);
    place.reportValidRange(pMin, pMax);
    return QVL_OK;
}

// The valid range of the window alone; the other samples keep their values.
template <class Src, class Dst>
QvlStatus optFlowCopySubpixIntersect(View<const Src> src, Size srcRoi, View<Dst> dst, Size dstRoi,
                                     QvlPoint32f centre, QvlPoint* pMin, QvlPoint* pMax,
                                     int32_t scaleFactor = 0) {
    const QvlStatus status = checkWindowCopy(src, srcRoi, dst, dstRoi, pMin, pMax);
    if (status != QVL_OK) return status;

    const WindowPlace place(centre, dstRoi, srcRoi);
    if constexpr (std::same_as<Dst, float>) {
        const Fractions raised{place.x.fraction, std::max(place.y.fraction, leastFractionY<Src>)};
        const OddRows oddRows =
            std::same_as<Src, float> ? oddRowsOfCopy<Src>(place.validSize()) : OddRows::direct;
        interpolateValidRange(src, dst, place, FloatBilinear(raised, oddRows));
    } else {
        interpolateValidRange(src, dst, place, Q14Bilinear(place.fractions(), scaleFactor));
    }
    place.reportValidRange(pMin, pMax);
    return QVL_OK;
}

}  // namespace qvl
