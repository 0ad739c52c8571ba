// Elementary functions, with the special values of IEEE 754 and within one unit in the last place.
#pragma once

#include <array>
#include <cmath>

#include "core/float_control.h"
#include "vector/elements.h"
#include "vector/rounding.h"

namespace qvl {

inline bool mathIsNan(double x) { return std::isnan(x); }
inline bool mathIsFinite(double x) { return std::isfinite(x); }
inline double mathAbs(double x) { return std::fabs(x); }
inline float mathSqrt(float x) { return std::sqrt(x); }
inline double mathSqrt(double x) { return std::sqrt(x); }
inline double mathAtan2(double y, double x) { return std::atan2(y, x); }

// 2^-n: infinity from -128 down, 0 from 150 up. Built from its bits, so no setting of the caller's changes
// it.
constexpr float mathPow2Neg(int32_t n) {
    if (n >= 150) return 0;
    if (n >= 127) return std::bit_cast<float>(1u << (149 - n));
    return std::bit_cast<float>(static_cast<uint32_t>(127 - std::max(n, -128)) << 23);
}

inline constexpr long double naturalLogOf2 = 0.693147180559945309417232121458176568L;

// e^x for |x| < 1, by its Taylor series.
constexpr long double expSeries(long double x) {
    long double sum = 1;
    for (int k = 22; k >= 1; --k) sum = 1 + sum * x / k;
    return sum;
}

// The bits of filter taps depend on this recipe: std::exp differs in one argument of a thousand.
inline float mathExp(float x) {
    static constexpr auto power = [] {  // 2^(i/256)
        std::array<double, 256> table{};
        for (int i = 0; i < 256; ++i) table[i] = static_cast<double>(expSeries(naturalLogOf2 * i / 256));
        return table;
    }();
    constexpr double perPower = std::bit_cast<double>(0x40771547652B82FE);  // 256 / ln 2
    constexpr double a = std::bit_cast<double>(0x3F662E42FEFA72C5);
    constexpr double b = std::bit_cast<double>(0x3ECEBFBDFF82C58E);

    if (std::isnan(x)) return x + x;
    if (x >= 128) return HUGE_VALF;
    if (x <= -128) return 0;
    const double t = x * perPower;
    const double n = std::nearbyint(t), f = t - n;
    const int i = static_cast<int>(n);
    return static_cast<float>(power[i & 255] * (1 + a * f + b * f * f) * powerOfTwo(i >> 8));
}

// 2^n e^(x - n ln 2). With ln 2 in two parts, the first of 32 bits, the difference loses no digits.
inline double mathExp(double x) {
    constexpr long double ln2High = 0x1.62E42FEEp-1L, ln2Low = 1.90821492927058781614426568e-10L;
    if (std::isnan(x)) return x + x;
    if (x >= 1024) return HUGE_VAL;
    if (x <= -1024) return 0;
    return runGuarded<ExtendedPrecision>([x] {
        const auto n = static_cast<int>(x / naturalLogOf2);
        const long double rest = (x - n * ln2High) - n * ln2Low;
        return static_cast<double>(expSeries(rest) * powerOfTwo(n / 2) * powerOfTwo(n - n / 2));
    });
}

// dst[i] = atan2(y[i], x[i]), computed in double and rounded once, whatever rounding and denormal settings
// the caller has.
inline QvlStatus mathAtan2Array(const float* y, const float* x, float* dst, int64_t len) {
    Check check;
    check.require(len >= 1, QVL_ERR_SIZE);
    check.notNull(y, x, dst);
    if (check.failed()) return check.status();

    runGuarded<DefaultFloatControl>([=] {
        eachElement(y, x, dst, len, [](float v, float u) { return static_cast<float>(mathAtan2(v, u)); });
    });
    return QVL_OK;
}

}  // namespace qvl
