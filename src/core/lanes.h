// Pixels as floats, four at a time or one.
#pragma once

#include <tmmintrin.h>

#include <concepts>
#include <cstdint>
#include <cstring>
#include <limits>
#include <type_traits>

namespace qvl {

// Four floats. + - * / work on them as on one, also with a float beside them: 0.5f * (a + b).
using F4 = __m128;

// Calls f(F4{}, i) for every four of n elements and f(float{}, i) for each one left over. One formula written
// with `auto` serves both, so the end of a row gets the same bits as its middle:
//
//     eachLane(width, [&](auto lane, int64_t i) {
//         using F = decltype(lane);
//         storeNearest(dst + i, load<F>(a + i) * gain + load<F>(b + i));
//     });
template <class Formula>
inline void eachLane(int64_t n, Formula f) {
    int64_t i = 0;
    for (; i + 4 <= n; i += 4) f(F4{}, i);
    for (; i < n; ++i) f(float{}, i);
}

template <class F, class T>
inline F load(const T* p) {
    if constexpr (std::same_as<F, float>) {
        return static_cast<float>(*p);
    } else if constexpr (std::same_as<T, float>) {
        return _mm_loadu_ps(p);
    } else if constexpr (sizeof(T) == 1) {
        int32_t four;
        std::memcpy(&four, p, 4);
        const __m128i bytes = _mm_cvtsi32_si128(four);
        if constexpr (std::is_signed_v<T>) {  // into the top byte, then down with the sign
            const __m128i top = _mm_unpacklo_epi8(_mm_setzero_si128(), bytes);
            return _mm_cvtepi32_ps(_mm_srai_epi32(_mm_unpacklo_epi16(_mm_setzero_si128(), top), 24));
        } else {
            const __m128i low = _mm_unpacklo_epi8(bytes, _mm_setzero_si128());
            return _mm_cvtepi32_ps(_mm_unpacklo_epi16(low, _mm_setzero_si128()));
        }
    } else {
        static_assert(sizeof(T) == 2);
        const __m128i words = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(p));
        if constexpr (std::is_signed_v<T>) {
            return _mm_cvtepi32_ps(_mm_srai_epi32(_mm_unpacklo_epi16(_mm_setzero_si128(), words), 16));
        } else {
            return _mm_cvtepi32_ps(_mm_unpacklo_epi16(words, _mm_setzero_si128()));
        }
    }
}

// Eight int32 as uint16, saturated. SSSE3 has this pack for signed results only: move the range there and
// back.
inline __m128i packU16(__m128i a, __m128i b) {
    const __m128i half = _mm_set1_epi32(0x8000);
    return _mm_xor_si128(_mm_packs_epi32(_mm_sub_epi32(a, half), _mm_sub_epi32(b, half)),
                         _mm_set1_epi16(static_cast<int16_t>(0x8000)));
}

// The value held within the range of T; a NaN becomes the lowest value.
template <class T>
inline float clampTo(float v) {
    constexpr float low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
    v = v > low ? v : low;
    return v < high ? v : high;
}
template <class T>
inline F4 clampTo(F4 v) {
    constexpr float low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
    return _mm_min_ps(_mm_max_ps(v, _mm_set1_ps(low)), _mm_set1_ps(high));
}

// Four int32 that lie within the range of T.
template <class T>
inline void storeWithin(T* p, __m128i v) {
    if constexpr (sizeof(T) == 1) {
        const __m128i words = _mm_packs_epi32(v, v);
        const __m128i bytes =
            std::is_signed_v<T> ? _mm_packs_epi16(words, words) : _mm_packus_epi16(words, words);
        const int32_t four = _mm_cvtsi128_si32(bytes);
        std::memcpy(p, &four, 4);
    } else {
        static_assert(sizeof(T) == 2);
        _mm_storel_epi64(reinterpret_cast<__m128i*>(p),
                         std::is_signed_v<T> ? _mm_packs_epi32(v, v) : packU16(v, v));
    }
}

// Stores a result, held within the range of an integer T and rounded to nearest in the caller's rounding
// mode.
template <class T>
inline void storeNearest(T* p, float v) {
    if constexpr (std::same_as<T, float>) {
        *p = v;
    } else {
        *p = static_cast<T>(_mm_cvtss_si32(_mm_set_ss(clampTo<T>(v))));
    }
}
template <class T>
inline void storeNearest(T* p, F4 v) {
    if constexpr (std::same_as<T, float>) {
        _mm_storeu_ps(p, v);
    } else {
        storeWithin(p, _mm_cvtps_epi32(clampTo<T>(v)));
    }
}

// The same, rounded toward zero.
template <class T>
inline void storeTruncated(T* p, float v) {
    if constexpr (std::same_as<T, float>) {
        *p = v;
    } else {
        *p = static_cast<T>(clampTo<T>(v));
    }
}
template <class T>
inline void storeTruncated(T* p, F4 v) {
    if constexpr (std::same_as<T, float>) {
        _mm_storeu_ps(p, v);
    } else {
        storeWithin(p, _mm_cvttps_epi32(clampTo<T>(v)));
    }
}

}  // namespace qvl
