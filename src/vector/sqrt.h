// Square roots of vectors. Integer results are the root times 2^-scaleFactor, rounded to nearest with ties to
// even, and saturated.
#pragma once

#include <cmath>

#include "core/float_control.h"
#include "vector/elements.h"
#include "vector/magnitude.h"
#include "vector/rounding.h"

namespace qvl {

// Returns whether an element was below zero; its root is a NaN, without a trap or a flag.
inline bool vecSqrt(const float* src, float* dst, int64_t len) {
    return runGuarded<NoTraps>([=] {
        int32_t negative = 0;
        eachElement(src, dst, len, [&negative](float x) {
            negative |= x < 0 ? -1 : 0;
            return std::sqrt(x);
        });
        return negative != 0;
    });
}

inline QvlStatus vecSqrtChecked(const float* src, float* dst, int64_t len) {
    const Check check = checkVectors(len, src, dst);
    if (check.failed()) return check.status();
    return vecSqrt(src, dst, len) ? QVL_WARN_SQRT_NEGATIVE : QVL_OK;
}

// Returns whether an element was below zero; its root is 0. A double root is too close to the true one to
// cross a tie, in any rounding mode.
template <std::integral From, std::integral To>
bool vecSqrtSfs(const From* src, To* dst, int64_t len, int32_t scaleFactor) {
    const ScaleFactor scale(scaleFactor);
    bool negative = false;
    eachElement(src, dst, len, [scale, &negative](double x) {
        negative |= x < 0;
        return roundSaturated<To>(scale(std::sqrt(x < 0 ? 0 : x)));
    });
    return negative;
}

// The root whose real part is not negative. The smaller part comes from a division, as |z| - |re| would
// cancel. The sign bit says whether a part of z is negative.
inline Complex<double> principalRoot(double re, double im) {
    const double larger = std::sqrt((magnitudeOf(re, im) + std::fabs(re)) / 2);
    const double smaller = larger == 0 ? 0 : std::fabs(im) / 2 / larger;
    Complex<double> root = {larger, smaller};
    if (std::signbit(re)) root = {smaller, larger};
    if (std::signbit(im)) root.im = 0 - root.im;
    return root;
}

inline void vecSqrt(const Complex<float>* src, Complex<float>* dst, int64_t len) {
    runGuarded<NoTraps>([=] {
        eachElement(src, dst, len, [](Complex<float> z) {
            const Complex<double> root = principalRoot(z.re, z.im);
            return Complex<float>{static_cast<float>(root.re), static_cast<float>(root.im)};
        });
    });
}

inline void vecSqrtSfs(const Complex<int16_t>* src, Complex<int16_t>* dst, int64_t len, int32_t scaleFactor) {
    const ScaleFactor scale(scaleFactor);
    runGuarded<NoTrapsToNearest>([=] {
        eachElement(src, dst, len, [scale](Complex<int16_t> z) {
            const Complex<double> root = principalRoot(z.re, z.im);
            return Complex<int16_t>{roundSaturated<int16_t>(scale(root.re)),
                                    roundSaturated<int16_t>(scale(root.im))};
        });
    });
}

}  // namespace qvl
