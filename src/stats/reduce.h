// What a chunk of values comes to.
#pragma once

#include <concepts>

#include "simd/lanes.h"

namespace qvl {

// Combines term(value) of all values in single precision: value i in lane i mod 8, the last n mod 8 in the
// first lane. `combine` and `term` are written with `auto`: they take four floats or one.
template <class T, class Combine, class Term>
inline float reduce(const T* values, int64_t n, float start, Combine combine, Term term) {
    F4 lanes = F4{} + start, more = lanes;
    int64_t i = 0;
    for (; i + 8 <= n; i += 8) {
        lanes = combine(lanes, term(load<F4>(values + i)));
        more = combine(more, term(load<F4>(values + i + 4)));
    }
    lanes = combine(lanes, more);
    for (; i < n; ++i) lanes[0] = combine(lanes[0], term(load<float>(values + i)));
    return combine(combine(lanes[0], lanes[2]), combine(lanes[1], lanes[3]));
}

// The rule for all sums of floats: in single precision within a chunk, in double from there on.
template <class T, class Term>
inline double sumOfFloats(const T* values, int64_t n, Term term) {
    return reduce(
        values, n, 0, [](auto a, auto b) { return a + b; }, term);
}

inline double sum(const float* values, int64_t n) {
    return sumOfFloats(values, n, [](auto value) { return value; });
}
inline double sumOfSquares(const float* values, int64_t n) {
    return sumOfFloats(values, n, [](auto value) { return value * value; });
}

// The exception: every addition in double.
inline double sumInDouble(const float* values, int64_t n) {
    double lanes[4] = {};
    int64_t i = 0;
    for (; i + 4 <= n; i += 4) {
        for (int k = 0; k < 4; ++k) lanes[k] += values[i + k];
    }
    for (; i < n; ++i) lanes[0] += values[i];
    return (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]);
}

// Sums of integers are exact, of up to 2^15 values.
inline uint64_t sum(const uint16_t* values, int64_t n) {
    uint32_t total = 0;
    for (int64_t i = 0; i < n; ++i) total += values[i];
    return total;
}
inline uint64_t sumOfSquares(const uint16_t* values, int64_t n) {
    uint64_t total = 0;
    for (int64_t i = 0; i < n; ++i) total += uint32_t{values[i]} * values[i];
    return total;
}
inline int64_t sum(const int8_t* values, int64_t n) {
    int32_t total = 0;
    for (int64_t i = 0; i < n; ++i) total += values[i];
    return total;
}
inline int64_t sumOfSquares(const int8_t* values, int64_t n) {
    int32_t total = 0;
    for (int64_t i = 0; i < n; ++i) total += values[i] * values[i];
    return total;
}

// For unsigned bytes, instructions made for the purpose are two to four times as fast as the plain loops.
template <class Vector, class Single>
inline uint64_t sumOfBytes(const uint8_t* values, int64_t n, Vector sixteen, Single one) {
    __m128i lanes = _mm_setzero_si128();
    int64_t i = 0;
    for (; i + 16 <= n; i += 16) {
        lanes = _mm_add_epi32(lanes, sixteen(_mm_loadu_si128(reinterpret_cast<const __m128i*>(values + i))));
    }
    alignas(16) uint32_t part[4];
    _mm_store_si128(reinterpret_cast<__m128i*>(part), lanes);
    uint32_t total = part[0] + part[1] + part[2] + part[3];
    for (; i < n; ++i) total += one(values[i]);
    return total;
}
inline uint64_t sum(const uint8_t* values, int64_t n) {
    return sumOfBytes(
        values, n, [](__m128i v) { return _mm_sad_epu8(v, _mm_setzero_si128()); },
        [](uint32_t v) { return v; });
}
inline uint64_t sumOfSquares(const uint8_t* values, int64_t n) {
    return sumOfBytes(
        values, n,
        [](__m128i v) {
            const __m128i low = _mm_unpacklo_epi8(v, _mm_setzero_si128());
            const __m128i high = _mm_unpackhi_epi8(v, _mm_setzero_si128());
            return _mm_add_epi32(_mm_madd_epi16(low, low), _mm_madd_epi16(high, high));
        },
        [](uint32_t v) { return v * v; });
}

}  // namespace qvl
