// SIMD arithmetic on pixels as floats: loops, loads and stores for sixteen at a time, four or one.
#pragma once

#include <tmmintrin.h>

#include <cmath>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <limits>
#include <type_traits>

#include "core/unaligned.h"

namespace qvl {

// Four floats. + - * work on them as on one, also with a float beside them: 0.5f * (a + b).
using F4 = __m128;

// Sixteen floats, likewise.
struct F16 {
    F4 v[4];

    // The floats part(0) .. part(3), four each.
    template <class Part>
    static F16 each(Part part) {
        return {{part(0), part(1), part(2), part(3)}};
    }
    friend F16 operator+(F16 a, F16 b) {
        return each([&](int i) { return a.v[i] + b.v[i]; });
    }
    friend F16 operator-(F16 a, F16 b) {
        return each([&](int i) { return a.v[i] - b.v[i]; });
    }
    friend F16 operator*(F16 a, F16 b) {
        return each([&](int i) { return a.v[i] * b.v[i]; });
    }
    friend F16 operator*(F16 a, float b) {
        return each([&](int i) { return a.v[i] * b; });
    }
    friend F16 operator*(float a, F16 b) {
        return each([&](int i) { return a * b.v[i]; });
    }
};

// Calls f(lane, i) until elements 0 .. n - 1 are done; `lane` has the type for the elements from i on, F4 or
// float. One formula written with it serves both, so the end of a row gets the same bits as its middle:
//
//     eachLane(width, [&](auto lane, int64_t i) {
//         using F = decltype(lane);
//         storeNearest(dst + i, load<F>(a + i) * gain + load<F>(b + i));
//     });
//
// eachLane<F16> takes sixteen elements at a time first. That pays where the formula loads many factors, as
// filters do with their taps.
template <class Widest = F4, class Formula>
inline void eachLane(int64_t n, Formula f) {
    int64_t i = 0;
    if constexpr (std::same_as<Widest, F16>) {
        for (; i + 16 <= n; i += 16) f(F16{}, i);
    }
    for (; i + 4 <= n; i += 4) f(F4{}, i);
    for (; i < n; ++i) f(float{}, i);
}

// The same for short rows, and for formulas that may run twice for an element: the last four elements overlap
// those before them, which is faster than single ones.
template <class Formula>
inline void eachLaneOverlapping(int64_t n, Formula f) {
    if (n < 4) {
        for (int64_t i = 0; i < n; ++i) f(float{}, i);
        return;
    }
    for (int64_t i = 0; i < n - 4; i += 4) f(F4{}, i);
    f(F4{}, n - 4);
}

inline float absolute(float v) { return std::fabs(v); }
inline F4 absolute(F4 v) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), v); }

inline float squareRoot(float v) { return _mm_cvtss_f32(_mm_sqrt_ss(_mm_set_ss(v))); }
inline F4 squareRoot(F4 v) { return _mm_sqrt_ps(v); }

// The low or the high half of a register of 8- or 16-bit T, widened to elements of twice the size.
template <class T>
inline __m128i widenLow(__m128i v) {
    const __m128i zero = _mm_setzero_si128();
    if constexpr (sizeof(T) == 1) {
        return std::is_signed_v<T> ? _mm_srai_epi16(_mm_unpacklo_epi8(zero, v), 8)
                                   : _mm_unpacklo_epi8(v, zero);
    } else {
        return std::is_signed_v<T> ? _mm_srai_epi32(_mm_unpacklo_epi16(zero, v), 16)
                                   : _mm_unpacklo_epi16(v, zero);
    }
}
template <class T>
inline __m128i widenHigh(__m128i v) {
    return widenLow<T>(_mm_unpackhi_epi64(v, v));
}

// The 16-bit type that bytes of type T are widened to.
template <class T>
using Word = std::conditional_t<std::is_signed_v<T>, int16_t, uint16_t>;

// The instruction that multiplies pairs and adds them takes int16. So uint16 pixels are loaded less this
// bias, and a weighted sum must add it again, times the sum of the weights.
template <class T>
constexpr int32_t int16Bias = std::same_as<T, uint16_t> ? 32768 : 0;

// Eight pixels of 8 or 16 bits from any address as int16, less their bias; or four, in the low half.
template <int count, class T>
inline __m128i loadAsInt16(const T* p) {
    constexpr size_t bytes = count * sizeof(T);
    const __m128i loaded = bytes == 16  ? loadAt<__m128i>(p)
                           : bytes == 8 ? _mm_cvtsi64_si128(loadAt<int64_t>(p))
                                        : _mm_cvtsi32_si128(loadAt<int32_t>(p));
    if constexpr (sizeof(T) == 1) {
        return widenLow<T>(loaded);
    } else {
        return loaded ^ _mm_set1_epi16(static_cast<int16_t>(int16Bias<T>));
    }
}

// One, four or sixteen pixels from any address, as a float, an F4 or an F16.
template <class F, class T>
inline F load(const T* p) {
    const auto* bytes = reinterpret_cast<const __m128i*>(p);
    if constexpr (std::same_as<F, float>) {
        return static_cast<float>(loadAt<T>(p));
    } else if constexpr (std::same_as<F, F16> && sizeof(T) == 1) {
        const __m128i all = _mm_loadu_si128(bytes), low = widenLow<T>(all), high = widenHigh<T>(all);
        return {{_mm_cvtepi32_ps(widenLow<Word<T>>(low)), _mm_cvtepi32_ps(widenHigh<Word<T>>(low)),
                 _mm_cvtepi32_ps(widenLow<Word<T>>(high)), _mm_cvtepi32_ps(widenHigh<Word<T>>(high))}};
    } else if constexpr (std::same_as<F, F16>) {
        return F16::each([&](int i) { return load<F4>(p + 4 * i); });
    } else if constexpr (std::same_as<T, float>) {
        return _mm_loadu_ps(p);
    } else if constexpr (sizeof(T) == 2) {
        return _mm_cvtepi32_ps(widenLow<T>(_mm_loadl_epi64(bytes)));
    } else {
        const __m128i words = widenLow<T>(_mm_cvtsi32_si128(loadAt<int32_t>(p)));
        return _mm_cvtepi32_ps(widenLow<Word<T>>(words));
    }
}

// Eight int32 as uint16, saturated. SSSE3 packs to int16 only, so 32768 is subtracted before and added after.
// That subtraction wraps for the 32768 lowest int32, which then give 65535.
inline __m128i packU16(__m128i a, __m128i b) {
    const __m128i half = _mm_set1_epi32(0x8000);
    return _mm_xor_si128(_mm_packs_epi32(_mm_sub_epi32(a, half), _mm_sub_epi32(b, half)),
                         _mm_set1_epi16(static_cast<int16_t>(0x8000)));
}

// The value clamped to the range of T; a NaN becomes the lowest value.
template <class T>
inline float clampTo(float v) {
    constexpr float low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
    v = v > low ? v : low;
    return v < high ? v : high;
}
// Clamps as far as storeSaturated needs it. The lower bound is left to that function: a NaN and every float
// that is too low for int32 convert to the lowest int32, which saturates correctly except in packU16.
template <class T>
inline F4 clampTo(F4 v) {
    constexpr float low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
    // With the operands in this order, a NaN stays a NaN.
    v = _mm_min_ps(_mm_set1_ps(high), v);
    return std::same_as<T, uint16_t> ? _mm_max_ps(v, _mm_set1_ps(low)) : v;
}

inline void storeFloats(float* p, float v) { storeAt(p, v); }
inline void storeFloats(float* p, F4 v) { _mm_storeu_ps(p, v); }
inline void storeFloats(float* p, F16 v) {
    for (int i = 0; i < 4; ++i) _mm_storeu_ps(p + 4 * i, v.v[i]);
}

// Stores four or sixteen int32, saturated to the range of T.
template <class T>
inline void storeSaturated(T* p, __m128i v) {
    if constexpr (sizeof(T) == 1) {
        const __m128i words = _mm_packs_epi32(v, v);
        const int32_t four = _mm_cvtsi128_si32(std::is_signed_v<T> ? _mm_packs_epi16(words, words)
                                                                   : _mm_packus_epi16(words, words));
        storeAt(p, four);
    } else {
        static_assert(sizeof(T) == 2);
        _mm_storel_epi64(reinterpret_cast<__m128i*>(p),
                         std::is_signed_v<T> ? _mm_packs_epi32(v, v) : packU16(v, v));
    }
}
template <class T>
inline void storeSaturated(T* p, __m128i a, __m128i b, __m128i c, __m128i d) {
    if constexpr (sizeof(T) == 1) {
        const __m128i low = _mm_packs_epi32(a, b), high = _mm_packs_epi32(c, d);
        _mm_storeu_si128(reinterpret_cast<__m128i*>(p),
                         std::is_signed_v<T> ? _mm_packs_epi16(low, high) : _mm_packus_epi16(low, high));
    } else {
        const auto pack = [](__m128i low, __m128i high) {
            return std::is_signed_v<T> ? _mm_packs_epi32(low, high) : packU16(low, high);
        };
        _mm_storeu_si128(reinterpret_cast<__m128i*>(p), pack(a, b));
        _mm_storeu_si128(reinterpret_cast<__m128i*>(p + 8), pack(c, d));
    }
}

// Stores a float, an F4 or an F16 as pixels of type T. For an integer T, toInt converts four floats to int32.
template <class T, class F, class ToInt>
inline void storeAs(T* p, F v, ToInt toInt) {
    if constexpr (std::same_as<T, float>) {
        storeFloats(p, v);
    } else if constexpr (std::same_as<F, float>) {
        storeAt(p, static_cast<T>(_mm_cvtsi128_si32(toInt(_mm_set_ss(clampTo<T>(v))))));
    } else if constexpr (std::same_as<F, F16>) {
        storeSaturated(p, toInt(v.v[0]), toInt(v.v[1]), toInt(v.v[2]), toInt(v.v[3]));
    } else {
        storeSaturated(p, toInt(v));
    }
}

// Stores a result. For an integer T it is saturated and rounded in the caller's mode, by default to nearest;
// a NaN becomes the lowest value.
template <class T, class F>
inline void storeNearest(T* p, F v) {
    storeAs(p, v, [](F4 four) { return _mm_cvtps_epi32(clampTo<T>(four)); });
}

// The same, rounded toward zero.
template <class T, class F>
inline void storeTruncated(T* p, F v) {
    storeAs(p, v, [](F4 four) { return _mm_cvttps_epi32(clampTo<T>(four)); });
}

// A faster storeNearest for weighted means of pixels. They exceed the range of T by rounding errors at most,
// so they fit in int32 and need no clamp before the conversion.
template <class T, class F>
inline void storeMean(T* p, F v) {
    storeAs(p, v, [](F4 four) { return _mm_cvtps_epi32(four); });
}

}  // namespace qvl
