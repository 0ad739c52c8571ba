// Fast marching by sweeps down and up the image, each row from left to right and back, until a sweep changes
// nothing. The last bits of the result depend on this order. Throughout, the pixels of the mask are exactly
// those with a positive value.
#include "qvlcv/fast_marching.h"

#include <algorithm>
#include <utility>

#include "core/check.h"
#include "image/direction.h"
#include "image/view.h"
#include "simd/lanes.h"
#include "simd/simd.h"

namespace qvl {
namespace {

// The distance of a pixel that the front has not reached, or of a neighbour that does not exist.
constexpr float farAway = 1e18f;
// The first pixel has no neighbour to start from.
constexpr float firstPixelDistance = 999999;
// Marks the pixels outside the mask that touch it: 0 is taken by those beyond the band.
constexpr float touchesMask = -1e-10f;

// The distance of a pixel from those of a vertical and a horizontal neighbour. F is float or F4.
template <class F>
F solveEikonal(F a, F b) {
    const F square = (a - b) * (a - b);
    return square >= 1.0f ? Smaller::of(a, b) + 1.0f : (a + b + squareRoot(2.0f - square)) * 0.5f;
}

// The two forms. Each gives the next value of a pixel from its own and those of two neighbours.
struct InsideOnly {
    template <class F>
    F next(F value, F a, F b) const {
        return Smaller::of(solveEikonal(a, b), value);
    }
};

struct SignedBand {
    float limit;

    template <class F>
    F next(F value, F a, F b) const {
        // The two early returns only save work: most of an image lies beyond the band or inside the mask.
        if (!any(value != 0.0f || a != 0.0f || b != 0.0f)) return value;
        const F zero{};
        const F inside = InsideOnly().next(value, Larger::of(a, zero), Larger::of(b, zero));
        if (!any(value <= zero)) return inside;
        const F distance = solveEikonal(outwards(a), outwards(b));
        const F outside = distance <= limit && distance < outwards(value) ? -distance : value;
        return value > zero ? inside : Larger::of(a, b) > zero ? zero + touchesMask : outside;
    }

    // The distance of a pixel outside the mask.
    template <class F>
    static F outwards(F value) {
        return value == 0.0f ? F{} + farAway : -value;
    }
};

// The value of a neighbour that offers nothing to a pixel of this value.
float noNeighbour(float value) { return value > 0 ? farAway : 0; }

// The first row has only horizontal neighbours.
template <class Form>
void marchFirstRow(Form form, float* row, int64_t width) {
    row[0] = std::min(row[0], firstPixelDistance);
    for (int64_t x = 1; x < width; ++x) row[x] = form.next(row[x], noNeighbour(row[x]), row[x - 1]);
    for (int64_t x = width - 2; x >= 0; --x) row[x] = form.next(row[x], noNeighbour(row[x]), row[x + 1]);
}

// Four values that lie `apart` elements from each other.
F4 gather(const float* p, int64_t apart) { return F4{p[0], p[apart], p[2 * apart], p[3 * apart]}; }
void scatter(float* p, int64_t apart, F4 values) {
    for (int lane = 0; lane < 4; ++lane) p[lane * apart] = values[lane];
}

// A pass along a row waits at each pixel for the square root of the one before. This predicts its result in
// less time, by passing along eight segments of the row side by side. The prediction is wrong only where a
// change runs on from one segment into the next, and in the few pixels that are left over.
template <int direction, class Form>
void predictPass(Form form, const float* row, const float* swept, int64_t width, float* predicted) {
    const int64_t length = (width - 1) / 8, apart = direction * length;
    const auto advance = [=](int64_t x, F4 before) {
        const F4 pixels = form.next(gather(row + x, apart), gather(swept + x, apart), before);
        scatter(predicted + x, apart, pixels);
        return pixels;
    };

    std::copy_n(row, width, predicted);
    const int64_t start = inPassOrder<direction>(0, width), middle = start + 4 * apart;
    F4 firstFour = gather(row + start, apart), lastFour = gather(row + middle, apart);
    for (int64_t i = 1; i <= length; ++i) {
        firstFour = advance(start + direction * i, firstFour);
        lastFour = advance(middle + direction * i, lastFour);
    }
}

// Updates every pixel but the first from the pixel before it and from the row swept before. Returns the
// number of registers and single pixels that have changed. A good guess of the new row saves time; the result
// does not depend on it.
template <int direction, class Form>
int64_t marchAlong(Form form, float* row, const float* swept, const float* guess, int64_t width) {
    int64_t changes = 0;
    int64_t i = 1;
    F4 before = _mm_set1_ps(row[inPassOrder<direction>(0, width)]);
    for (; i + 4 <= width; i += 4) {
        const int64_t x = leftmostOf<direction>(inPassOrder<direction>(i, width), 4);
        const F4 old = load<F4>(row + x), vertical = load<F4>(swept + x);
        F4 pixels = load<F4>(guess + x);
        // Each round settles one more pixel, exactly as a walk from pixel to pixel would. Mostly the first
        // round shows that the guess is right.
        for (int round = 0; round < 4; ++round) {
            const F4 next = form.next(old, vertical, shiftLanes<direction, 1>(pixels, before));
            if (!any(next != pixels)) break;
            pixels = next;
        }
        storeFloats(row + x, pixels);
        changes += any(pixels != old);
        before = pixels;
    }
    for (; i < width; ++i) {
        const int64_t x = inPassOrder<direction>(i, width);
        const float next = form.next(row[x], swept[x], row[x - direction]);
        changes += next != row[x];
        row[x] = next;
    }
    return changes;
}

// The passes of a sweep that run in one direction along the rows.
template <int direction>
struct RowPass {
    float* predicted;
    int64_t changesInRowBefore = 0;

    // Tells whether a pixel has changed.
    template <class Form>
    bool run(Form form, float* row, const float* swept, int64_t width) {
        // A prediction pays from about a quarter of the registers on. Below, the old row is the better guess.
        const bool manyChanges = changesInRowBefore > width / 16;
        if (manyChanges) predictPass<direction>(form, row, swept, width, predicted);
        changesInRowBefore = marchAlong<direction>(form, row, swept, manyChanges ? predicted : row, width);
        return changesInRowBefore > 0;
    }
};

// Which sweeps have to visit a row again, because it or the row that they come from has changed.
struct PendingSweeps {
    bool down, up;

    template <int direction>
    bool& of() {
        return direction == forward ? down : up;
    }
};

template <int direction, class Form>
bool sweep(Form form, View<float> dst, Size roi, PendingSweeps* pending, float* spareRow) {
    RowPass<forward> rightwards{spareRow};
    RowPass<backward> leftwards{spareRow};
    bool changed = false;
    for (int64_t i = 1; i < roi.height; ++i) {
        const int64_t y = inPassOrder<direction>(i, roi.height);
        if (!std::exchange(pending[y].of<direction>(), false)) continue;

        float* const row = dst.row(y);
        const float* const swept = dst.row(y - direction);
        const float first = row[0];
        row[0] = form.next(first, swept[0], noNeighbour(first));
        bool rowChanged = row[0] != first;
        rowChanged |= rightwards.run(form, row, swept, roi.width);
        rowChanged |= leftwards.run(form, row, swept, roi.width);
        if (rowChanged) {
            changed = true;
            pending[y] = {true, true};
            pending[y - 1].up = pending[y + 1].down = true;
        }
    }
    return changed;
}

template <class Form>
void march(Form form, View<const uint8_t> src, View<float> dst, Size roi, WorkBuffer work) {
    for (int64_t y = 0; y < roi.height; ++y) {
        std::transform(src.row(y), src.row(y) + roi.width, dst.row(y),
                       [](uint8_t mask) { return mask ? farAway : 0; });
    }
    // With a spare entry before the first row and after the last.
    PendingSweeps* const pending = work.take<PendingSweeps>(roi.height + 2) + 1;
    std::fill_n(pending, roi.height, PendingSweeps{true, true});
    float* const spareRow = work.take<float>(roi.width);

    marchFirstRow(form, dst.row(0), roi.width);
    sweep<forward>(form, dst, roi, pending, spareRow);
    while (sweep<backward>(form, dst, roi, pending, spareRow) &&
           sweep<forward>(form, dst, roi, pending, spareRow)) {
    }
}

// The reported size is part of the interface, though less is used.
constexpr Bytes marchingBufferSize(Size roi) {
    return (Bytes(roi.width).roundedUp(32) + 5) * (roi.height + 34) + 40;
}

QvlStatus fastMarching(View<const uint8_t> src, View<float> dst, Size roi, float radius, uint8_t* buffer) {
    Check check;
    check.notNull(src.data, dst.data, buffer);
    check.size(roi);
    check.require(marchingBufferSize(roi).fits<int32_t>(), QVL_ERR_SIZE);
    check.steps(roi.width, 1, src.step);
    check.steps(roi.width, sizeof(float), dst.step);
    check.aligned(sizeof(float), dst.step);
    check.require(radius >= 0, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    if (radius == 0) {
        march(InsideOnly(), src, dst, roi, WorkBuffer(buffer));
    } else {
        // Even an infinite band must not take in what the front has not reached.
        march(SignedBand{std::min(radius + 1e-5f, farAway / 2)}, src, dst, roi, WorkBuffer(buffer));
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliFastMarchingGetBufferSize_8u32f_C1R(QvlSize roiSize, int32_t* pBufferSize) {
    return reportForRoi(roiSize, marchingBufferSize(roiSize), pBufferSize);
}

QvlStatus qvliFastMarching_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst, int32_t dstStep,
                                     QvlSize roiSize, float radius, uint8_t* pBuffer) {
    return fastMarching({pSrc, srcStep}, {pDst, dstStep}, roiSize, radius, pBuffer);
}
