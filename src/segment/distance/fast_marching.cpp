// Fast marching by sweeps down and up the image, each row from left to right and back, until a sweep changes
// nothing. The last bits of the result depend on this order. Throughout, the pixels of the mask are exactly
// those with a positive value.
#include "qvlcv/fast_marching.h"

#include <algorithm>
#include <utility>

#include "core/check.h"
#include "image/view.h"
#include "segment/distance/sweep.h"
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

// For each of four pixels the one before it; `before` holds the four that the pass has visited last.
template <int direction>
F4 predecessors(F4 before, F4 pixels) {
    if constexpr (direction == forward) return __builtin_shufflevector(before, pixels, 3, 4, 5, 6);
    return __builtin_shufflevector(pixels, before, 1, 2, 3, 4);
}

// Updates every pixel but the first from the pixel before it and from the row swept before, and tells whether
// one has changed.
template <int direction, class Form>
bool marchAlong(Form form, float* row, const float* swept, int64_t width) {
    bool changed = false;
    int64_t i = 1;
    F4 before = _mm_set1_ps(row[inPassOrder<direction>(0, width)]);
    for (; i + 4 <= width; i += 4) {
        const int64_t x = leftmostOf<direction>(inPassOrder<direction>(i, width), 4);
        const F4 old = load<F4>(row + x), vertical = load<F4>(swept + x);
        F4 pixels = old;
        // Each round settles one more pixel, exactly as a walk from pixel to pixel would. Mostly the first
        // round shows that nothing changes.
        for (int round = 0; round < 4; ++round) {
            const F4 next = form.next(old, vertical, predecessors<direction>(before, pixels));
            if (!any(next != pixels)) break;
            pixels = next;
            changed = true;
            storeFloats(row + x, pixels);
        }
        before = pixels;
    }
    for (; i < width; ++i) {
        const int64_t x = inPassOrder<direction>(i, width);
        const float next = form.next(row[x], swept[x], row[x - direction]);
        changed |= next != row[x];
        row[x] = next;
    }
    return changed;
}

template <class Form>
bool marchRow(Form form, float* row, const float* swept, int64_t width) {
    const float first = row[0];
    row[0] = form.next(first, swept[0], noNeighbour(first));
    bool changed = row[0] != first;
    changed |= marchAlong<forward>(form, row, swept, width);
    changed |= marchAlong<backward>(form, row, swept, width);
    return changed;
}

// Which sweeps have to visit a row again, because it or the row that they come from has changed.
struct PendingSweeps {
    bool down, up;

    template <int direction>
    bool& of() {
        return direction == forward ? down : up;
    }
};

template <int direction, class Form>
bool sweep(Form form, View<float> dst, Size roi, PendingSweeps* pending) {
    bool changed = false;
    for (int64_t i = 1; i < roi.height; ++i) {
        const int64_t y = inPassOrder<direction>(i, roi.height);
        if (!std::exchange(pending[y].of<direction>(), false)) continue;
        if (marchRow(form, dst.row(y), dst.row(y - direction), roi.width)) {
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

    marchFirstRow(form, dst.row(0), roi.width);
    sweep<forward>(form, dst, roi, pending);
    while (sweep<backward>(form, dst, roi, pending) && sweep<forward>(form, dst, roi, pending)) {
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
    return reportForRegion(roiSize, marchingBufferSize(roiSize), pBufferSize);
}

QvlStatus qvliFastMarching_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst, int32_t dstStep,
                                     QvlSize roiSize, float radius, uint8_t* pBuffer) {
    return fastMarching({pSrc, srcStep}, {pDst, dstStep}, roiSize, radius, pBuffer);
}
