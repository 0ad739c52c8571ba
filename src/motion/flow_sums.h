// The sums over the windows of a tracked point. Rows are read 16 bytes at a time, so up to 15 bytes behind
// their ends must exist; their values do not count.
#pragma once

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cstdint>

#include "core/unaligned.h"
#include "motion/flow_windows.h"
#include "simd/simd.h"

namespace qvl {

// A sum of the products of the lanes of SIMD registers. It is the sum of the two `halves`.
template <class T>
class ProductSum;

template <>
class ProductSum<float> {
  public:
    // With exact products, or with products rounded to float.
    void add(F4 a, F4 b) { sum_ += low(a) * low(b) + high(a) * high(b); }
    void addRounded(F4 a, F4 b) { sum_ += low(a * b) + high(a * b); }
    Simd<double> halves() const { return sum_; }

  private:
    static __m128d low(F4 v) { return _mm_cvtps_pd(v); }
    static __m128d high(F4 v) { return _mm_cvtps_pd(_mm_movehl_ps(v, v)); }

    __m128d sum_{};
};

// Exact for up to 2^14 additions, and faster than lanes of 64 bits: one sum wraps at 32 bits, and a second
// one, of the upper 16 bits of its terms, tells how often.
template <>
class ProductSum<int16_t> {
  public:
    void add(Simd<int16_t> a, Simd<int16_t> b) {
        const __m128i terms = _mm_madd_epi16(reinterpret_cast<__m128i>(a), reinterpret_cast<__m128i>(b));
        wrapped_ += reinterpret_cast<Simd<uint32_t>>(terms);
        upperBits_ += reinterpret_cast<Simd<int32_t>>(terms) >> 16;
    }
    void addRounded(Simd<int16_t> a, Simd<int16_t> b) { add(a, b); }
    Simd<double> halves() const {
        const Simd<uint32_t> lowerBits = wrapped_ - (reinterpret_cast<Simd<uint32_t>>(upperBits_) << 16);
        return folded(reinterpret_cast<__m128i>(upperBits_)) * 0x10000 +
               folded(reinterpret_cast<__m128i>(lowerBits));
    }

  private:
    static Simd<double> folded(__m128i v) {
        return _mm_cvtepi32_pd(_mm_add_epi32(v, _mm_unpackhi_epi64(v, v)));
    }

    Simd<uint32_t> wrapped_{};
    Simd<int32_t> upperBits_{};
};

// The part of a block that fills one SIMD register, in any of the windows.
// The elements beyond the last column are read as 0.
template <class T>
struct WindowPart {
    int64_t x, y;
    Simd<int8_t> inBlock;

    Simd<T> of(View<T> window) const {
        return reinterpret_cast<Simd<T>>(loadAt<Simd<int8_t>>(window.row(y) + x) & inBlock);
    }
};

// Calls addTerms(sums, part) for every part of a block and returns the totals of the sums. Inlined,
// because passing the views costs a noticeable part of a step.
template <class T, size_t count, class AddTerms>
[[gnu::always_inline]] inline std::array<double, count> sumOverBlock(Size size, AddTerms addTerms) {
    constexpr int64_t lanes = laneCount<T>;
    constexpr Simd<int8_t> byteIndex{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    Simd<double> halves[count] = {};
    for (int64_t x = 0; x < size.width; x += lanes) {
        const auto bytes = static_cast<int8_t>(std::min(lanes, size.width - x) * sizeof(T));
        std::array<ProductSum<T>, count> sums;
        const auto addColumn = [&](Simd<int8_t> inBlock) {
#pragma GCC unroll 4
            for (int64_t y = 0; y < size.height; ++y) addTerms(sums, WindowPart<T>{x, y, inBlock});
        };
        // With a constant mask of all bytes, the compiler leaves the masking out.
        if (bytes == 16) {
            addColumn(~Simd<int8_t>{});
        } else {
            addColumn(byteIndex < bytes);
        }
        for (size_t i = 0; i < count; ++i) halves[i] += sums[i].halves();
    }
    std::array<double, count> totals;
    for (size_t i = 0; i < count; ++i) totals[i] = halves[i][0] + halves[i][1];
    return totals;
}

// The same block in the window of the previous image (I), of the next image (J), and in the derivatives of I.
template <class T>
struct FlowBlock {
    View<T> previous, next;
    FlowGradient<T> gradient;
    Size size;

    // Ix Ix, Ix Iy and Iy Iy.
    std::array<double, 3> gradientSums() const {
        return sumOverBlock<T, 3>(size, [*this](auto& sums, WindowPart<T> part) {
            const Simd<T> dx = part.of(gradient.x), dy = part.of(gradient.y);
            sums[0].addRounded(dx, dx);
            sums[1].addRounded(dx, dy);
            sums[2].addRounded(dy, dy);
        });
    }

    // Ix (I - J) and Iy (I - J).
    std::array<double, 2> mismatchSums() const {
        return sumOverBlock<T, 2>(size, [*this](auto& sums, WindowPart<T> part) {
            const Simd<T> difference = part.of(previous) - part.of(next);
            sums[0].add(part.of(gradient.x), difference);
            sums[1].add(part.of(gradient.y), difference);
        });
    }

    // The mean of (I - J)^2 without the last column and row; 0 if that is nothing, or a NaN.
    double meanSquaredDifference() const {
        const Size inner{size.width - 1, size.height - 1};
        const auto [sum] = sumOverBlock<T, 1>(inner, [*this](auto& sums, WindowPart<T> part) {
            const Simd<T> difference = part.of(previous) - part.of(next);
            sums[0].add(difference, difference);
        });
        return sum > 0 ? sum / static_cast<double>(inner.width * inner.height) : 0;
    }
};

}  // namespace qvl
