// Vectors converted from one element type to another.
#pragma once

#include <cmath>

#include "core/float_control.h"
#include "simd/lanes.h"
#include "simd/simd.h"
#include "vector/elements.h"
#include "vector/rounding.h"

namespace qvl {

// The rule of vecConvert. Integer results saturate, and a NaN gives the highest value. What is not exact is
// rounded in the caller's mode.
template <class To, class From>
inline To convertElement(From value) {
    if constexpr (std::floating_point<To>) {
        return static_cast<To>(value);
    } else if constexpr (std::integral<From>) {
        return saturated<To>(value);
    } else {
        static_assert(std::same_as<From, float> && sizeof(To) <= 2);
        To result;
        storeNearest(&result, Smaller::of<float>(value, std::numeric_limits<To>::max()));
        return result;
    }
}

template <class From, class To>
void vecConvert(const From* src, To* dst, int64_t len) {
    int64_t done = 0;
    if constexpr (std::same_as<From, float> && std::integral<To>) {
        // The compiler does not vectorise a conversion that rounds.
        const F4 highest = _mm_set1_ps(std::numeric_limits<To>::max());
        for (; done + 4 <= len; done += 4)
            storeNearest(dst + done, _mm_min_ps(load<F4>(src + done), highest));
    }
    eachElement(src + done, dst + done, len - done, [](From x) { return convertElement<To>(x); });
}

// Converts the first three of every four elements and leaves the fourth of the destination alone.
template <class From, class To>
void vecConvertKeepCh4(const From* src, To* dst, int64_t len) {
    for (int64_t i = 0; i < len; i += 4) vecConvert(src + i, dst + i, 3);
}

// Unlike the other scaled operations, this one rounds ties away from zero.
inline void vecConvertSfs(const int64_t* src, int32_t* dst, int64_t len, int32_t scaleFactor) {
    eachElement(src, dst, len,
                [=](int64_t x) { return scaleSaturated<int32_t, Rounding::tiesAway>(x, scaleFactor); });
}

// The rounding code of vecConvertRound. Every other value means to nearest, ties away from zero.
enum QvlRoundMode : int32_t { QVL_RND_ZERO = 0, QVL_RND_NEAR = 1 };

// What vecConvertRound makes of a NaN.
template <class To, Rounding rounding, class From>
To convertedNan(From nan) {
    constexpr To lowest = std::numeric_limits<To>::min(), highest = std::numeric_limits<To>::max();
    if (rounding != Rounding::tiesAway) return std::signbit(nan) ? lowest : 0;
    if (std::same_as<To, uint16_t>) return 0;
    if (std::same_as<To, int32_t> && std::same_as<From, float>) return std::signbit(nan) ? lowest : highest;
    return highest;
}

template <Rounding rounding, class From, class To>
[[gnu::noinline]] void convertRounded(const From* src, To* dst, int64_t len, int32_t scaleFactor) {
    if constexpr (rounding == Rounding::tiesToEven && std::same_as<From, float> && std::is_unsigned_v<To>) {
        // The usual case, pixels, is what the SIMD stores do.
        if (scaleFactor == 0) {
            return eachLane<F16>(
                len, [=](auto lane, int64_t i) { storeNearest(dst + i, load<decltype(lane)>(src + i)); });
        }
    }
    const ScaleFactor scale(scaleFactor);
    eachElement(src, dst, len, [scale](From x) {
        return std::isnan(x) ? convertedNan<To, rounding>(x) : roundSaturated<To, rounding>(scale(x));
    });
}

// Floats or doubles times 2^-scaleFactor, rounded as `mode` says whatever the caller has set, and saturated.
template <std::floating_point From, std::integral To>
void vecConvertRound(const From* src, To* dst, int64_t len, int32_t mode, int32_t scaleFactor) {
    const NoTrapsToNearest guard;
    switch (mode) {
        case QVL_RND_ZERO:
            return convertRounded<Rounding::towardZero>(src, dst, len, scaleFactor);
        case QVL_RND_NEAR:
            return convertRounded<Rounding::tiesToEven>(src, dst, len, scaleFactor);
        default:
            return convertRounded<Rounding::tiesAway>(src, dst, len, scaleFactor);
    }
}

template <class From, class To>
QvlStatus vecConvertRoundChecked(const From* src, To* dst, int64_t len, int32_t mode, int32_t scaleFactor) {
    const Check check = checkVectors(len, src, dst);
    if (!check.failed()) vecConvertRound(src, dst, len, mode, scaleFactor);
    return check.status();
}

}  // namespace qvl
