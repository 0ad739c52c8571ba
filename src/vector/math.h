// Elementary functions, with the special values of IEEE 754 and within one unit in the last place.
#pragma once

#include <array>
#include <cmath>
#include <concepts>
#include <limits>
#include <numbers>

#include "core/check.h"
#include "core/float_control.h"
#include "core/unaligned.h"
#include "simd/simd.h"
#include "vector/rounding.h"

namespace qvl {

inline bool mathIsNan(double x) { return std::isnan(x); }
inline bool mathIsFinite(double x) { return std::isfinite(x); }
inline double mathAbs(double x) { return std::fabs(x); }
inline float mathSqrt(float x) { return std::sqrt(x); }
inline double mathSqrt(double x) { return std::sqrt(x); }
inline double mathAtan2(double y, double x) { return std::atan2(y, x); }

// 2^-n: infinity from -128 down, 0 from 150 up. Built from its bits, so flush-to-zero does not apply.
constexpr float mathPow2Neg(int32_t n) {
    if (n >= 150) return 0;
    if (n >= 127) return std::bit_cast<float>(1u << (149 - n));
    return std::bit_cast<float>(static_cast<uint32_t>(127 - std::max(n, -128)) << 23);
}

inline constexpr long double naturalLogOf2 = std::numbers::ln2_v<long double>;

// e^x for |x| < 1, by its Taylor series.
constexpr long double expSeries(long double x) {
    long double sum = 1;
    for (int k = 22; k >= 1; --k) sum = 1 + sum * x / k;
    return sum;
}

// e^x where that lies far beyond the range of T: infinity or 0, in every rounding mode. A finite x raises the
// overflow or underflow flag, by a product that `volatile` keeps the compiler from leaving out.
template <std::floating_point T>
T expOutOfRange(T x) {
    using Limits = std::numeric_limits<T>;
    if (std::isfinite(x)) {
        volatile T extreme = x > 0 ? Limits::max() : Limits::min();
        extreme = extreme * extreme;
    }
    return x > 0 ? Limits::infinity() : 0;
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
    if (std::fabs(x) >= 128) return expOutOfRange(x);
    const double t = x * perPower;
    const double n = std::nearbyint(t), f = t - n;
    const int i = static_cast<int>(n);
    return static_cast<float>(power[i & 255] * (1 + a * f + b * f * f) * powerOfTwo(i >> 8));
}

// 2^n e^(x - n ln 2). With ln 2 in two parts, the first of 32 bits, the difference loses no digits.
inline double mathExp(double x) {
    constexpr long double ln2High = 0x1.62E42FEEp-1L, ln2Low = 1.90821492927058781614426568e-10L;
    if (std::isnan(x)) return x + x;
    if (std::fabs(x) >= 1024) return expOutOfRange(x);
    return runGuarded<ExtendedPrecision>([x] {
        const auto n = static_cast<int>(x / naturalLogOf2);
        const long double rest = (x - n * ln2High) - n * ln2Low;
        return static_cast<double>(expSeries(rest) * powerOfTwo(n / 2) * powerOfTwo(n - n / 2));
    });
}

// atan t for |t| < 1/4, by its Taylor series. The terms that add and those that subtract are summed apart, so
// that they do not wait for each other.
inline Simd<double> atanSeries(Simd<double> t) {
    const Simd<double> square = t * t, fourth = square * square;
    Simd<double> adding = broadcast(1.0 / 25), subtracting = broadcast(1.0 / 23);
    for (int power = 21; power >= 5; power -= 4) {
        adding = adding * fourth + 1.0 / power;
        subtracting = subtracting * fourth + 1.0 / (power - 2);
    }
    return t + t * (adding * fourth - subtracting * square);
}

// The arc tangents of the first two lanes, computed in double. The compiler does not vectorise this itself.
inline __m128 atan2OfTwo(__m128 yFloats, __m128 xFloats) {
    using Doubles = Simd<double>;
    using std::numbers::pi;
    constexpr double atanOfHalf = 0.46364760900080611621;
    const Doubles y = _mm_cvtps_pd(yFloats), x = _mm_cvtps_pd(xFloats), signBit = broadcast(-0.0), zero = {};

    // Stand-ins far beyond the floats give the angles of infinities and of (0, 0) without a special case.
    const Doubles huge = broadcast(0x1p400), tiny = broadcast(0x1p-400);
    const Doubles absY = _mm_min_pd(_mm_andnot_pd(signBit, y), huge);
    const Doubles absX = _mm_min_pd(_mm_andnot_pd(signBit, x), huge);
    const Doubles opposite = _mm_min_pd(absY, absX), adjacent = _mm_max_pd(_mm_max_pd(absY, absX), tiny);

    // Turning back by the angle of the nearest of the slopes 0, 1/2 and 1 is exact, and leaves a small angle.
    const auto nearHalf = opposite > 0.236 * adjacent, nearOne = opposite > 0.72 * adjacent;
    const Doubles slope = nearOne ? broadcast(1.0) : nearHalf ? broadcast(0.5) : zero;
    Doubles angle = nearOne ? broadcast(pi / 4) : nearHalf ? broadcast(atanOfHalf) : zero;
    angle += atanSeries((opposite - slope * adjacent) / (adjacent + slope * opposite));

    const Doubles signOfX = _mm_or_pd(_mm_and_pd(signBit, x), broadcast(1.0));
    angle = absY > absX ? pi / 2 - angle : angle;
    angle = signOfX < 0 ? pi - angle : angle;
    const __m128d isNan = _mm_cmpunord_pd(y, x);
    angle = _mm_or_pd(_mm_and_pd(signBit, y), angle);
    return _mm_cvtpd_ps(_mm_or_pd(_mm_and_pd(isNan, y + x), _mm_andnot_pd(isNan, angle)));
}

// dst[i] = atan2(y[i], x[i]), computed in double and rounded once, whatever rounding and denormal settings
// the caller has.
inline QvlStatus mathAtan2Array(const float* y, const float* x, float* dst, int64_t len) {
    Check check;
    check.require(len >= 1, QVL_ERR_SIZE);
    check.notNull(y, x, dst);
    if (check.failed()) return check.status();

    runGuarded<DefaultFloatControl>([=] {
        const auto loadTwo = [](const float* p) { return _mm_castsi128_ps(_mm_loadu_si64(p)); };
        const auto loadOne = [](const float* p) { return _mm_set_ss(loadAt<float>(p)); };
        int64_t i = 0;
        for (; i + 2 <= len; i += 2) {
            _mm_storeu_si64(dst + i, _mm_castps_si128(atan2OfTwo(loadTwo(y + i), loadTwo(x + i))));
        }
        if (i < len) storeAt(dst + i, _mm_cvtss_f32(atan2OfTwo(loadOne(y + i), loadOne(x + i))));
    });
    return QVL_OK;
}

}  // namespace qvl
