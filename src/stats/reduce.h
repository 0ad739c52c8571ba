// Reductions of a chunk of values: sums and sums of squares.
#pragma once

#include <concepts>

#include "simd/lanes.h"
#include "stats/byte_sums.h"

namespace qvl {

// Combines term(value) of all values in single precision. Value i goes to lane i mod 8, the last n mod 8
// go to lane 0. `combine` and `term` must take four floats as well as one.
template <class T, class Combine, class Term>
inline float reduce(const T* values, int64_t n, float start, Combine combine, Term term) {
    F4 lanes = F4{} + start, upperLanes = lanes;
    int64_t i = 0;
    for (; i + 8 <= n; i += 8) {
        lanes = combine(lanes, term(load<F4>(values + i)));
        upperLanes = combine(upperLanes, term(load<F4>(values + i + 4)));
    }
    lanes = combine(lanes, upperLanes);
    for (; i < n; ++i) lanes[0] = combine(lanes[0], term(load<float>(values + i)));
    return combine(combine(lanes[0], lanes[2]), combine(lanes[1], lanes[3]));
}

// Floats are summed in single precision within a chunk; callers add the chunks in double.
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

// For the one export that promises every addition in double.
inline double sumInDouble(const float* values, int64_t n) {
    double lanes[4] = {};
    int64_t i = 0;
    for (; i + 4 <= n; i += 4) {
        for (int k = 0; k < 4; ++k) lanes[k] += values[i + k];
    }
    for (; i < n; ++i) lanes[0] += values[i];
    return (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]);
}

// Sums of integers are exact for up to 2^11 values.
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
