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

template <class F>
F scharrSmooth(F a, F b, F c) {
    return (3.0f / 32) * a + (10.0f / 32) * b + (3.0f / 32) * c;
}

// What one row gives to the derivatives at p[1].
template <class F>
struct ScharrRow {
    F difference, smoothed;
};

template <class F, class T>
ScharrRow<F> scharrRow(const T* p) {
    if constexpr (std::same_as<T, int16_t> && !std::same_as<F, float>) {
        // The same values as below, where these sums are exact too, with fewer conversions.
        const __m128i sides = _mm_unpacklo_epi16(_mm_loadu_si64(p), _mm_loadu_si64(p + 2));
        const __m128i middle = widenLow<uint16_t>(_mm_loadu_si64(p + 1));
        const __m128i difference = _mm_madd_epi16(sides, _mm_setr_epi16(-1, 1, -1, 1, -1, 1, -1, 1));
        const __m128i sum = _mm_add_epi32(_mm_madd_epi16(sides, _mm_set1_epi16(3)),
                                          _mm_madd_epi16(middle, _mm_set1_epi16(10)));
        return {_mm_cvtepi32_ps(difference), _mm_cvtepi32_ps(sum) * (1.0f / 32)};
    } else {
        const F left = load<F>(p), right = load<F>(p + 2);
        return {right - left, scharrSmooth(left, load<F>(p + 1), right)};
    }
}

// The Scharr derivatives, divided by 32, of a block without its outermost columns and rows.
template <class T>
void optFlowWindowDeriv(View<const T> block, Size size, FlowGradient<T> dst) {
    if (size.width < 3 || size.height < 3) return;
    // It walks down the columns, so that what the last two rows gave stays in registers.
    eachLaneOverlapping(size.width - 2, [=](auto lane, int64_t x) {
        using F = decltype(lane);
        auto above = scharrRow<F>(block.row(0) + x), middle = scharrRow<F>(block.row(1) + x);
        for (int64_t y = 0; y < size.height - 2; ++y) {
            const auto below = scharrRow<F>(block.row(y + 2) + x);
            storeMean(dst.x.row(y) + x, scharrSmooth(above.difference, middle.difference, below.difference));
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
