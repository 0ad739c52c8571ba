// The derivatives in the window around one tracked point.
#pragma once

#include <concepts>
#include <cstdint>

#include "core/bytes.h"
#include "image/view.h"
#include "motion/bilinear.h"
#include "simd/lanes.h"

namespace qvl {

// Windows of bytes hold 128 times the pixel values as int16, at most 32640; their derivatives are at most
// half of that. The windows of other images hold floats.
template <class Src>
using FlowSample = std::conditional_t<std::same_as<Src, uint8_t>, int16_t, float>;
template <class Src>
inline constexpr int flowFractionBits = std::same_as<Src, uint8_t> ? 7 : 0;

// The derivatives of a window or a level.
template <class T>
struct FlowGradient {
    View<T> x, y;

    FlowGradient from(int64_t column, int64_t row) const {
        return {x.from(column, row), y.from(column, row)};
    }
};

// The Scharr derivatives, divided by 32, of a block without its outermost columns and rows.
template <class T>
void optFlowWindowDeriv(View<const T> block, Size size, FlowGradient<T> dst) {
    if (size.width < 3 || size.height < 3) return;
    // It walks down the columns, so that what the last two rows gave stays in registers.
    eachLane(size.width - 2, [=](auto lane, int64_t x) {
        using F = decltype(lane);
        struct RowTerms {
            F difference, smoothed;
        };
        const auto smooth = [](F a, F b, F c) { return 0.09375f * a + 0.3125f * b + 0.09375f * c; };
        const auto termsOf = [&](int64_t y) {
            const T* p = block.row(y) + x;
            const F left = load<F>(p), right = load<F>(p + 2);
            return RowTerms{right - left, smooth(left, load<F>(p + 1), right)};
        };
        RowTerms above = termsOf(0), middle = termsOf(1);
        for (int64_t y = 0; y < size.height - 2; ++y) {
            const RowTerms below = termsOf(y + 2);
            storeMean(dst.x.row(y) + x, smooth(above.difference, middle.difference, below.difference));
            storeMean(dst.y.row(y) + x, below.smoothed - above.smoothed);
            above = middle;
            middle = below;
        }
    });
}

// A block of an int16 plane at a position between its samples. Reads one column and one row more than it
// writes.
inline void optFlowWindowInterp(View<const int16_t> src, View<int16_t> dst, Size size, Fractions fractions) {
    FloatBilinear(fractions).block(src, dst, size);
}

}  // namespace qvl
