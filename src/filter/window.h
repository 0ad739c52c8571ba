// How a filter traverses an image: along each row in up to three stretches (left end, interior, right end),
// and down the image with a sliding window of filtered rows. The arithmetic is passed in.
#pragma once

#include <algorithm>
#include <cstdint>

#include "image/border.h"

namespace qvl {

// How many pixels of `scratch` eachStretch needs.
constexpr int64_t stretchScratch(int64_t width, int taps, int anchor) {
    return taps - 1 + std::min<int64_t>(std::max(anchor, taps - 1 - anchor), width);
}

// Calls filter(src, x, n) for outputs x .. x + n - 1 until the row is done. `src` points to the pixel under
// tap 0 of output x, which its neighbours follow, C elements each. `taps` is the length of the kernel,
// `anchor` the tap over the output pixel. The interior, nearly all of the row, is read in place; each end is
// copied to `scratch` with its border.
template <int C, class T, class Filter>
void eachStretch(const T* row, Axis across, int taps, int anchor, const T* borderValue, T* scratch,
                 Filter filter) {
    using P = Pixel<C * sizeof(T)>;
    // A mirror reads no further into memory than the kernel itself reaches on that side.
    across.low = std::min<int64_t>(across.low, anchor);
    across.high = std::min<int64_t>(across.high, taps - 1 - anchor);
    const auto bordered = [&](int64_t first, int64_t count) {
        extendRow(reinterpret_cast<P*>(scratch), reinterpret_cast<const P*>(row), first, count, across,
                  *reinterpret_cast<const P*>(borderValue));
        return static_cast<const T*>(scratch);
    };
    const int64_t left = std::min<int64_t>(anchor, across.size);
    const int64_t inner = std::max<int64_t>(across.size - taps + 1, 0);
    const int64_t right = across.size - left - inner;
    if (left > 0) filter(bordered(-anchor, left + taps - 1), int64_t{0}, left);
    if (inner > 0) filter(row, left, inner);
    if (right > 0) filter(bordered(left + inner - anchor, right + taps - 1), left + inner, right);
}

// The `taps` filtered rows under a kernel, from the top. They lie in a ring buffer, and so may wrap around
// its end.
template <class T>
struct Window {
    T* ring;
    int64_t rowSize;
    // Row j begins j * rowSize elements after `top`, or after `wrappedTop` once it has wrapped around.
    int64_t top, wrappedTop;
    int taps;
    int untilEnd;  // how many rows come before the ring's end

    T* operator[](int j) const { return ring + ((j < untilEnd ? top : wrappedTop) + j * rowSize); }
};

// Calls emit(y, window) for every output row y, with the `taps` rows that a kernel centred at (taps - 1) / 2
// needs.
//
// makeRow(y, slot) writes a filtered source row of `rowSize` elements; y lies outside the image where the
// rows beyond it are in memory. makeConstant(slot) writes what a row of border values becomes. Every source
// row is made once, before the output row of the same index is emitted, so an image may be filtered in place;
// a replicated or mirrored row is a copy of one that is still in the ring, which has `taps` rows. Only a
// wrapped row comes from the other end of the image and is made anew, which rules out filtering in place.
template <class T, class MakeRow, class MakeConstant, class Emit>
void eachWindow(const Axis& down, int taps, T* ring, int64_t rowSize, MakeRow makeRow,
                MakeConstant makeConstant, Emit emit) {
    const int above = (taps - 1) / 2, below = taps - 1 - above;
    const auto slot = [=](int64_t y) { return ring + (y + above) % taps * rowSize; };
    const auto enter = [&](int64_t y) {
        const int64_t source = down.source(y);
        if (source == y || down.kind == borderWrap) {
            makeRow(source, slot(y));
        } else if (source == Axis::none) {
            makeConstant(slot(y));
        } else if (slot(source) != slot(y)) {
            std::copy_n(slot(source), rowSize, slot(y));
        }
    };
    // The first window: the rows that exist, and then the border rows, which may be copies of them.
    for (const bool exists : {true, false}) {
        for (int64_t y = -above; y <= below; ++y) {
            if ((down.source(y) == y) == exists) enter(y);
        }
    }
    for (int64_t y = 0; y < down.size; ++y) {
        if (y > 0) enter(y + below);
        const int top = static_cast<int>(y % taps);
        emit(y, Window<T>{ring, rowSize, top * rowSize, (top - taps) * rowSize, taps, taps - top});
    }
}

}  // namespace qvl
