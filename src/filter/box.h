// The sum and the mean of a square of pixels.
#pragma once

#include <cstdint>

namespace qvl {

// The upper half of the product of two 16-bit numbers: a single instruction for eight of them.
inline int16_t upperHalf(int16_t a, int16_t b) { return static_cast<int16_t>(a * b >> 16); }

// row(p) adds the pixels p(i), i steps to the right; column(r) adds the row sums r(j), j rows down. Floats
// are added in the order written here. Integer means multiply by about 65536 / area.
template <int taps>
struct Box;

template <>
struct Box<3> {
    static auto row(auto p) { return (p(-1) + p(1)) + p(0); }
    static auto column(auto r) { return (r(-1) + r(0)) + r(1); }

    static float mean(float sum) { return sum * (1.0f / 9); }
    // Rounded to nearest.
    static int16_t mean(int sum) { return upperHalf(sum + 5, 7280); }
};

template <>
struct Box<5> {
    static auto row(auto p) { return ((p(-2) + p(2)) + p(0)) + (p(-1) + p(1)); }
    static auto column(auto r) { return ((r(-1) + r(0)) + r(-2)) + (r(1) + r(2)); }

    static float mean(float sum) { return sum * (1.0f / 25); }
    // Truncated, and a little low: 25 pixels of value v give v - 1.
    static int16_t mean(int sum) { return upperHalf(sum, 2621); }
};

}  // namespace qvl
