// Sums of unsigned bytes under a mask. The instructions made for this are two to four times as fast as plain
// loops, and masking while loading saves a pass over the values.
#pragma once

#include "core/unaligned.h"
#include "simd/simd.h"

namespace qvl {

// Sources of bytes. at<V>(i) gives byte i, or the sixteen from there on where V is Simd<uint8_t>.
struct ByteArray {
    const uint8_t* bytes;

    template <class V>
    V at(int64_t i) const {
        return loadAt<V>(bytes + i);
    }
};
// |a - b|
struct ByteDifferences {
    ByteArray a, b;

    template <class V>
    V at(int64_t i) const {
        const V x = a.at<V>(i), y = b.at<V>(i);
        return Larger::of(x, y) - Smaller::of(x, y);
    }
};
// A mask that selects every pixel.
struct FullMask {
    template <class V>
    V at(int64_t) const {
        return V{} + 1;
    }
};

struct ByteSums {
    uint32_t total, squares, count;
};

// The sums over those of the first n values, 2^11 at most, whose mask byte is not 0. Always inlined, so that
// the sums which a caller does not use are not computed.
template <class Values, class Mask>
[[gnu::always_inline]] inline ByteSums sumBytes(Values values, Mask mask, int64_t n) {
    using Sixteen = Simd<uint8_t>;
    const __m128i zero = _mm_setzero_si128();
    // `skipped` counts in bytes, which is what limits n.
    __m128i totals = zero, squares = zero, skipped = zero;
    const int64_t simdCount = n & ~int64_t{15};
#pragma GCC unroll 4
    for (int64_t i = 0; i < simdCount; i += 16) {
        const auto isSkipped = reinterpret_cast<__m128i>(mask.template at<Sixteen>(i) == 0);
        const __m128i kept = ~isSkipped & reinterpret_cast<__m128i>(values.template at<Sixteen>(i));
        const __m128i low = _mm_unpacklo_epi8(kept, zero), high = _mm_unpackhi_epi8(kept, zero);
        totals = _mm_add_epi32(totals, _mm_sad_epu8(kept, zero));
        squares = _mm_add_epi32(squares, _mm_add_epi32(_mm_madd_epi16(low, low), _mm_madd_epi16(high, high)));
        skipped = _mm_sub_epi8(skipped, isSkipped);
    }
    const auto sumOfLanes = [](__m128i v) {
        v = _mm_add_epi32(v, _mm_shuffle_epi32(v, _MM_SHUFFLE(1, 0, 3, 2)));
        v = _mm_add_epi32(v, _mm_shuffle_epi32(v, _MM_SHUFFLE(2, 3, 0, 1)));
        return static_cast<uint32_t>(_mm_cvtsi128_si32(v));
    };
    ByteSums sums{sumOfLanes(totals), sumOfLanes(squares),
                  static_cast<uint32_t>(simdCount) - sumOfLanes(_mm_sad_epu8(skipped, zero))};
    for (int64_t i = simdCount; i < n; ++i) {
        const uint32_t isSelected = mask.template at<uint8_t>(i) != 0;
        const uint32_t kept = isSelected * values.template at<uint8_t>(i);
        sums.total += kept;
        sums.squares += kept * kept;
        sums.count += isSelected;
    }
    return sums;
}

}  // namespace qvl
