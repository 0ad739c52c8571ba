// What a chunk of values comes to.
#pragma once

#include <concepts>

#include "simd/lanes.h"
#include "stats/byte_sums.h"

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

// Sums of integers are exact, of up to 2^11 values.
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

inline uint64_t sum(const uint8_t* values, int64_t n) {
    return sumBytes(ByteArray{values}, FullMask(), n).total;
}
inline uint64_t sumOfSquares(const uint8_t* values, int64_t n) {
    return sumBytes(ByteArray{values}, FullMask(), n).squares;
}

}  // namespace qvl
