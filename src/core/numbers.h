// Elementary functions whose last bit is part of a result.
#pragma once

#include <array>
#include <bit>
#include <cmath>
#include <cstdint>

namespace qvl {

// e to the power of x. The bits of filter taps hang on this recipe: std::exp differs in one argument of a
// thousand.
inline float exponential(float x) {
    static constexpr auto power = [] {  // 2^(i/256)
        std::array<double, 256> table{};
        for (int i = 0; i < 256; ++i) table[i] = __builtin_exp2(i / 256.0);
        return table;
    }();
    constexpr double perPower = std::bit_cast<double>(0x40771547652B82FE);  // 256 / ln 2
    constexpr double a = std::bit_cast<double>(0x3F662E42FEFA72C5);
    constexpr double b = std::bit_cast<double>(0x3ECEBFBDFF82C58E);

    if (std::isnan(x)) return x;
    if (x >= 128) return HUGE_VALF;
    if (x <= -128) return 0;
    const double t = x * perPower;
    const double n = std::nearbyint(t), f = t - n;
    const int i = static_cast<int>(n);
    return static_cast<float>(std::ldexp(power[i & 255] * (1 + a * f + b * f * f), i >> 8));
}

}  // namespace qvl
