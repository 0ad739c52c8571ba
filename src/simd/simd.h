// SIMD registers of any element type: the type, its loop, comparisons, maximum and minimum.
#pragma once

#include <emmintrin.h>

#include <bit>
#include <concepts>
#include <cstdint>
#include <limits>

namespace qvl {

// Operators work on all elements at once, also with a scalar as one operand. `loadAt` reads a Simd<T> or a T
// from any address, so one formula serves the middle and the end of a row.
template <class T>
using Simd [[gnu::vector_size(16)]] = T;

template <class T>
constexpr int laneCount = sizeof(Simd<T>) / sizeof(T);

// The same value in every element. Subtracting 0 keeps every float; adding 0 would turn -0 into +0.
template <class T>
Simd<T> broadcast(T value) {
    return value - Simd<T>{};
}

// Whether a comparison holds for one element at least.
inline bool any(bool holds) { return holds; }
template <class Comparison>
bool any(Comparison holds) {
    return _mm_movemask_epi8(reinterpret_cast<__m128i>(holds)) != 0;
}

// Bit i tells whether a comparison holds for element i.
inline uint32_t bitsOf(bool holds) { return holds; }
template <class Comparison>
uint32_t bitsOf(Comparison holds) {
    if constexpr (sizeof holds[0] == 1) {
        return _mm_movemask_epi8(reinterpret_cast<__m128i>(holds));
    } else if constexpr (sizeof holds[0] == 2) {
        return _mm_movemask_epi8(_mm_packs_epi16(reinterpret_cast<__m128i>(holds), _mm_setzero_si128()));
    } else {
        static_assert(sizeof holds[0] == 4);
        return _mm_movemask_ps(reinterpret_cast<__m128>(holds));
    }
}

// Calls f(lane, i) until elements 0 .. n - 1 are done; `lane` has the type for the elements from i on,
// Simd<T> or T.
template <class T, class Formula>
inline void eachSimd(int64_t n, Formula f) {
    constexpr int64_t lanes = laneCount<T>;
    const int64_t tail = n - n % lanes;
    for (int64_t i = 0; i < tail; i += lanes) f(Simd<T>{}, i);
    for (int64_t i = tail; i < n; ++i) f(T{}, i);
}

// Maximum and minimum as types, so that one template serves both. `of` takes two scalars or two registers and
// gives `b` where they are equal or one is a NaN. `neutral` is the value that wins against no other.
struct Larger {
    template <class T>
    static constexpr T neutral = std::numeric_limits<T>::has_infinity ? -std::numeric_limits<T>::infinity()
                                                                      : std::numeric_limits<T>::lowest();

    template <class V>
    static auto wins(V a, V b) {
        return a > b;
    }
    template <class V>
    static V of(V a, V b) {
        return a > b ? a : b;
    }
};
struct Smaller {
    template <class T>
    static constexpr T neutral = std::numeric_limits<T>::has_infinity ? std::numeric_limits<T>::infinity()
                                                                      : std::numeric_limits<T>::max();

    template <class V>
    static auto wins(V a, V b) {
        return a < b;
    }
    template <class V>
    static V of(V a, V b) {
        if constexpr (std::same_as<V, Simd<uint16_t>>) {
            // SSSE3 has no minimum of uint16. This takes two instructions where the compiler takes seven.
            return a - reinterpret_cast<V>(
                           _mm_subs_epu16(reinterpret_cast<__m128i>(a), reinterpret_cast<__m128i>(b)));
        } else {
            return a < b ? a : b;
        }
    }
};

}  // namespace qvl
