// The arithmetic that the row and the column pipelines share.
#pragma once

#include "filter/integer_sums.h"
#include "filter/kernel.h"

namespace qvl {

// Stores a result, saturated to the integer T and rounded to nearest or toward zero.
template <class T, class F>
inline void storeRounded(T* p, F v, bool toNearest) {
    if (toNearest) {
        storeNearest(p, v);
    } else {
        storeTruncated(p, v);
    }
}

// Whether floats hold every product and sum of int16_t elements exactly, divided or not. Then the order of
// the additions does not matter, and integers, which are faster, give the same.
inline bool isExactInFloats(const Kernel<int16_t>& kernel) {
    constexpr int64_t largestExactFloat = 1 << 24;
    return kernel.absoluteSum() * 32768 <= largestExactFloat && kernel.dividesByPowerOfTwo();
}

// The `Low` forms multiply by a fixed-point reciprocal of the divisor.
inline constexpr int lowFractionBits = 14;
constexpr int16_t lowReciprocal(int32_t divisor) {
    return static_cast<int16_t>((1 << lowFractionBits) / divisor);
}

// One sum or eight times that reciprocal, rounded down and saturated.
inline int16_t lowQuotient(int16_t sum, int16_t reciprocal) {
    return static_cast<int16_t>(std::min(sum * reciprocal >> lowFractionBits, INT16_MAX));
}
inline __m128i lowQuotient(__m128i sums, int16_t reciprocal) {
    const __m128i factor = _mm_set1_epi16(reciprocal);
    const __m128i low = _mm_mullo_epi16(sums, factor), high = _mm_mulhi_epi16(sums, factor);
    return _mm_packs_epi32(_mm_srai_epi32(_mm_unpacklo_epi16(low, high), lowFractionBits),
                           _mm_srai_epi32(_mm_unpackhi_epi16(low, high), lowFractionBits));
}

// Writes n outputs of a `Low` form, from sums that wrap around to 16 bits.
template <class UnderTap>
void storeLowQuotients(const Kernel<int16_t>& kernel, int64_t n, UnderTap underTap, int16_t* dst) {
    const int16_t reciprocal = lowReciprocal(kernel.divisor);
    eachWordSum(kernel, n, underTap,
                [=](int64_t i, auto sum) { storeAt(dst + i, lowQuotient(sum, reciprocal)); });
}

}  // namespace qvl
