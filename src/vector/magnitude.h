// Euclidean lengths of pairs, given as two vectors or as one of complex elements. Integer results are the
// length times 2^-scaleFactor, rounded to nearest with ties to even in every rounding mode, and saturated.
#pragma once

#include <emmintrin.h>

#include <cmath>

#include "core/float_control.h"
#include "simd/lanes.h"
#include "vector/elements.h"
#include "vector/rounding.h"

namespace qvl {

// Nothing is rescaled: a square that overflows gives infinity.
template <std::floating_point F>
inline F magnitudeOf(F x, F y) {
    return std::sqrt(x * x + y * y);
}

// The rounded lengths of four pairs of int16, at most 32768. A float root alone would round (1635, 1545) the
// wrong way; it only proposes m, and the integers decide whether the sum of squares is above (m + 1/2)^2.
inline __m128i roundedMagnitudes(__m128i pairs) {
    const __m128i squares = _mm_madd_epi16(pairs, pairs);
    // Dropping the sign mends the one sum that wraps, 2^31.
    const __m128 asFloats = absolute(_mm_cvtepi32_ps(squares));
    const __m128i m = _mm_cvttps_epi32(_mm_min_ps(_mm_sqrt_ps(asFloats), _mm_set1_ps(32767)));
    const __m128i roundsUp = _mm_cmpgt_epi32(_mm_sub_epi32(squares, m), _mm_madd_epi16(m, m));
    return _mm_sub_epi32(m, roundsUp);
}

inline void vecMagnitude(const int16_t* x, const int16_t* y, int16_t* dst, int64_t len, int32_t scaleFactor) {
    int64_t done = 0;
    if (scaleFactor == 0) {
        for (; done + 8 <= len; done += 8) {
            const auto xs = loadAt<__m128i>(x + done), ys = loadAt<__m128i>(y + done);
            storeAt(dst + done, _mm_packs_epi32(roundedMagnitudes(_mm_unpacklo_epi16(xs, ys)),
                                                roundedMagnitudes(_mm_unpackhi_epi16(xs, ys))));
        }
    }
    // The sum of squares is exact, and its double root is too close to the true one to cross a tie.
    const ScaleFactor scale(scaleFactor);
    eachElement(x + done, y + done, dst + done, len - done,
                [scale](double a, double b) { return roundSaturated<int16_t>(scale(magnitudeOf(a, b))); });
}

inline void vecMagnitude(const double* x, const double* y, double* dst, int64_t len) {
    eachElement(x, y, dst, len, [](double a, double b) { return magnitudeOf(a, b); });
}

// For int32 the length is a double first, so one that is very close to a tie counts as that tie.
template <std::signed_integral T>
void vecMagnitude(const Complex<T>* src, T* dst, int64_t len, int32_t scaleFactor) {
    const ScaleFactor scale(scaleFactor);
    runGuarded<RoundToNearest>([=] {
        eachElement(src, dst, len, [scale](Complex<T> z) {
            return roundSaturated<T>(scale(magnitudeOf<double>(z.re, z.im)));
        });
    });
}

inline void vecMagnitude(const Complex<int16_t>* src, float* dst, int64_t len) {
    eachElement(src, dst, len,
                [](Complex<int16_t> z) { return static_cast<float>(magnitudeOf<double>(z.re, z.im)); });
}

inline void vecMagnitude(const Complex<float>* src, float* dst, int64_t len) {
    eachElement(src, dst, len, [](Complex<float> z) { return magnitudeOf(z.re, z.im); });
}

}  // namespace qvl
