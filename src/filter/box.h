// The sum and the mean of a square of pixels.
#pragma once

#include <cstdint>

namespace qvl {

// The upper half of the product of two 16-bit numbers: a single instruction for eight of them.
inline int16_t upperHalf(int16_t a, int16_t b) { return static_cast<int16_t>(a * b >> 16); }

// p(i): the pixel i steps to the right. r(j): the sum of the row j steps down.
template <int taps>
struct Box;

template <>
struct Box<3> {
    static auto row(auto p) { return (p(-1) + p(1)) + p(0); }
    static auto column(auto r) { return (r(-1) + r(0)) + r(1); }

    static float mean(float sum) { return sum * (1.0f / 9); }
    static int16_t mean(int sum) { return upperHalf(sum + 5, 7280); }  // rounded to nearest
};

template <>
struct Box<5> {
    static auto row(auto p) { return ((p(-2) + p(2)) + p(0)) + (p(-1) + p(1)); }
    static auto column(auto r) { return ((r(-1) + r(0)) + r(-2)) + (r(1) + r(2)); }

    static float mean(float sum) { return sum * (1.0f / 25); }
    static int16_t mean(int sum) { return upperHalf(sum, 2621); }  // a little low: 25 v becomes v - 1
};

}  // namespace qvl
