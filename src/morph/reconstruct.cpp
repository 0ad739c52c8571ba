#include "qvlcv/reconstruct.h"

#include <algorithm>
#include <utility>

#include "core/check.h"
#include "core/unaligned.h"
#include "image/view.h"
#include "simd/simd.h"

namespace qvl {
namespace {

// One byte for each row is used; callers know these sizes.
template <class T>
constexpr Bytes bufferSize(Size roi) {
    constexpr int perRow = sizeof(T) == 2 ? 2 : 1, more = sizeof(T) == 2 ? 322 : 160 + sizeof(T);
    return Bytes(4 * sizeof(T)) * roi.width + Bytes(perRow) * roi.height + more;
}

QvlStatus getBufferSize(Size roi, QvlDataType type, int32_t channels, int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(type == QVL_8U || type == QVL_16U || type == QVL_32F || type == QVL_64F, QVL_ERR_DATA_TYPE);
    check.require(channels == 1, QVL_ERR_SINGLE_CHANNEL);
    if (check.failed()) return check.status();

    if (type == QVL_8U) return report(bufferSize<uint8_t>(roi), pSize);
    if (type == QVL_16U) return report(bufferSize<uint16_t>(roi), pSize);
    if (type == QVL_32F) return report(bufferSize<float>(roi), pSize);
    return report(bufferSize<double>(roi), pSize);
}

// The functions below are written for dilation: markers grow to the larger of two values and are limited to
// the smaller. Erosion exchanges the two. A marker as large as the mask takes its bits, the sign of a zero
// included. A NaN in the mask is a wall: its marker becomes a NaN, too, and loses every comparison.

// The row step: every pixel takes what its neighbours in the row beside have. Tells whether one grew.
template <class Grow, class Limit, bool corners, class T>
bool takeFrom(const T* beside, const T* mask, T* marker, int64_t width) {
    bool grew = false;
    const auto take = [&]<class V>(V, int64_t x) {
        const V old = loadAt<V>(marker + x);
        V now = Grow::of(loadAt<V>(beside + x), old);
        if constexpr (corners) {
            now = Grow::of(loadAt<V>(beside + std::max<int64_t>(x - 1, 0)), now);
            now = Grow::of(loadAt<V>(beside + std::min(x + 1, width - 1)), now);
        }
        now = Limit::of(now, loadAt<V>(mask + x));
        storeAt(marker + x, now);
        grew |= any(Grow::wins(now, old));
    };
    constexpr int64_t lanes = 16 / sizeof(T);
    take(T{}, 0);
    int64_t x = 1;
    for (; x + lanes < width; x += lanes) take(Simd<T>{}, x);
    for (; x < width; ++x) take(T{}, x);
    return grew;
}

// The elements moved `distance` places to the right or left, after them those that were last in `before`.
template <bool toRight, int distance, class V>
V moved(V v, V before) {
    constexpr int lanes = sizeof(V) / sizeof(v[0]);
    return [&]<int... i>(std::integer_sequence<int, i...>) {
        if constexpr (toRight) {
            return __builtin_shufflevector(before, v, (lanes - distance + i)...);
        } else {
            return __builtin_shufflevector(v, before, (distance + i)...);
        }
    }
    (std::make_integer_sequence<int, lanes>());
}

// Carries every marker along the row as far as the mask lets it. Pixel by pixel that is the loop at the end.
// Vectors that have nothing to carry are left alone; in the others the markers travel 1, 2, 4, 8 pixels at
// once, limited to the least mask on their way.
template <class Grow, class Limit, bool toRight, class T>
void sweep(const T* mask, T* marker, int64_t width) {
    using V = Simd<T>;
    constexpr int lanes = 16 / sizeof(T);
    const V nothing = broadcast(Grow::template neutral<T>), noLimit = broadcast(Limit::template neutral<T>);
    V before = nothing;
    int64_t done = 0;
    for (; done + lanes <= width; done += lanes) {
        const int64_t x = toRight ? done : width - lanes - done;
        const V limit = loadAt<V>(mask + x);
        V way = limit, now = loadAt<V>(marker + x);
        if (any(Grow::wins(Limit::of(way, moved<toRight, 1>(now, before)), now))) {
            way = Grow::of(way, nothing);  // no way through a NaN
            const auto travel = [&]<int distance>(std::integral_constant<int, distance>) {
                if constexpr (distance < lanes) {
                    now = Grow::of(Limit::of(way, moved<toRight, distance>(now, nothing)), now);
                    way = Limit::of(way, moved<toRight, distance>(way, noLimit));
                }
            };
            travel(std::integral_constant<int, 1>());
            travel(std::integral_constant<int, 2>());
            travel(std::integral_constant<int, 4>());
            travel(std::integral_constant<int, 8>());
            now = Grow::of(Limit::of(way, broadcast(before[toRight ? lanes - 1 : 0])), now);
            now = Limit::of(now, limit);  // of equal zeros that of the mask
            storeAt(marker + x, now);
        }
        before = now;
    }
    T last = before[toRight ? lanes - 1 : 0];
    for (; done < width; ++done) {
        const int64_t x = toRight ? done : width - 1 - done;
        last = marker[x] = Limit::of(Grow::of(last, marker[x]), mask[x]);
    }
}

template <class Grow, class Limit, class T>
void spread(View<const T> mask, View<T> marker, Size roi, bool corners, uint8_t* marks) {
    const auto take = corners ? takeFrom<Grow, Limit, true, T> : takeFrom<Grow, Limit, false, T>;
    const auto sweepRow = [&](int64_t y) {
        sweep<Grow, Limit, true>(mask.row(y), marker.row(y), roi.width);
        sweep<Grow, Limit, false>(mask.row(y), marker.row(y), roi.width);
    };

    for (int64_t y = 0; y < roi.height; ++y) {
        const T* limit = mask.row(y);
        T* row = marker.row(y);
        for (int64_t x = 0; x < roi.width; ++x) row[x] = Limit::of(row[x], limit[x]);
        if (y > 0) take(marker.row(y - 1), limit, row, roi.width);
        sweepRow(y);
    }

    // Up and down until nothing grows. A row is looked at only if the one before it in the pass has grown, in
    // this pass or, as its mark says, in the last one.
    std::fill_n(marks, roi.height, 1);
    const auto pass = [&](int64_t y, int direction) {
        bool grew = false, anyGrew = false;
        for (int64_t left = roi.height - 1; left > 0; --left) {
            const int64_t before = y;
            y += direction;
            const bool look = grew || marks[before];
            marks[before] = grew;
            grew = look && take(marker.row(before), mask.row(y), marker.row(y), roi.width);
            if (grew) sweepRow(y);
            anyGrew |= grew;
        }
        marks[y] = grew;
        return anyGrew;
    };
    while (pass(roi.height - 1, -1) && pass(0, 1)) {
    }
}

template <class Grow, class Limit, class T>
QvlStatus reconstruct(View<const T> mask, View<T> marker, Size roi, uint8_t* pBuffer, QvlNorm norm) {
    Check check;
    check.notNull(mask.data, marker.data, pBuffer);
    check.size(roi);
    check.require(bufferSize<T>(roi).template fits<int32_t>(), QVL_ERR_SIZE);
    check.steps(roi.width, sizeof(T), mask.step, marker.step);
    check.aligned(sizeof(T), mask.step, marker.step);
    check.require(norm == QVL_NORM_INF || norm == QVL_NORM_L1, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    spread<Grow, Limit>(mask, marker, roi, norm == QVL_NORM_INF, pBuffer);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliMorphReconstructGetBufferSize(QvlSize roi, QvlDataType dataType, int32_t channels,
                                            int32_t* pSize) {
    return getBufferSize(roi, dataType, channels, pSize);
}

#define RECONSTRUCT(name, T, Grow, Limit)                                                                 \
    QvlStatus name(const T* pMask, int32_t maskStep, T* pMarker, int32_t markerStep, QvlSize roi,         \
                   uint8_t* pBuffer, QvlNorm norm) {                                                      \
        return reconstruct<Grow, Limit, T>({pMask, maskStep}, {pMarker, markerStep}, roi, pBuffer, norm); \
    }
RECONSTRUCT(qvliMorphReconstructDilate_8u_C1IR, uint8_t, Larger, Smaller)
RECONSTRUCT(qvliMorphReconstructDilate_16u_C1IR, uint16_t, Larger, Smaller)
RECONSTRUCT(qvliMorphReconstructDilate_32f_C1IR, float, Larger, Smaller)
RECONSTRUCT(qvliMorphReconstructDilate_64f_C1IR, double, Larger, Smaller)
RECONSTRUCT(qvliMorphReconstructErode_8u_C1IR, uint8_t, Smaller, Larger)
RECONSTRUCT(qvliMorphReconstructErode_16u_C1IR, uint16_t, Smaller, Larger)
RECONSTRUCT(qvliMorphReconstructErode_32f_C1IR, float, Smaller, Larger)
RECONSTRUCT(qvliMorphReconstructErode_64f_C1IR, double, Smaller, Larger)
