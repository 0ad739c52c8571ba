// The arithmetic of float and of integer Haar stages, on four windows at once.
#pragma once

#include <algorithm>

#include "simd/lanes.h"
#include "simd/simd.h"
#include "stats/haar_stage.h"

namespace qvl {

// Four int32 that may wrap, and the result of comparing four values: all bits set where it holds.
using U4 = Simd<uint32_t>;
using Holds4 = Simd<int32_t>;

struct HaarFloatArithmetic {
    using Weight = float;
    using Values = F4;
    using Feature = F4;

    float stageThreshold;

    static F4 weighted(F4 sum, float weight) { return sum * weight; }
    static F4 weighted(U4 sum, float weight) { return _mm_cvtepi32_ps(__m128i(sum)) * weight; }

    static F4 vote(F4 feature, F4 norm, const HaarClassifierRec<float>& classifier) {
        return feature >= norm * classifier.featureThreshold ? broadcast(classifier.val2)
                                                             : broadcast(classifier.val1);
    }

    Holds4 passes(F4 votes) const { return votes >= stageThreshold; }
};

// Four int64 that may wrap. SSSE3 can neither multiply nor compare signed 64-bit numbers, so both are built
// here.
struct FourInt64 {
    Simd<uint64_t> even, odd;

    // Only unsigned numbers can be multiplied. values ^ flip is 2^31 + values, or 2^31 - 1 - values for a
    // negative factor; times |factor|, either is the product plus flip x |factor|.
    static FourInt64 product(U4 values, int32_t factor) {
        const uint32_t flip = factor < 0 ? 0x7FFFFFFF : 0x80000000;
        const uint32_t magnitude = factor < 0 ? -uint32_t(factor) : factor;
        const uint64_t excess = uint64_t{flip} * magnitude;
        const __m128i flipped = __m128i(values ^ flip), magnitudes = _mm_set1_epi32(magnitude);
        return {Simd<uint64_t>(_mm_mul_epu32(flipped, magnitudes)) - excess,
                Simd<uint64_t>(_mm_mul_epu32(_mm_srli_epi64(flipped, 32), magnitudes)) - excess};
    }

    friend FourInt64 operator+(FourInt64 a, FourInt64 b) { return {a.even + b.even, a.odd + b.odd}; }
    friend FourInt64 operator-(FourInt64 a, FourInt64 b) { return {a.even - b.even, a.odd - b.odd}; }
    friend FourInt64 operator<<(FourInt64 a, int bits) { return {a.even << bits, a.odd << bits}; }

    // Where the signs differ, that of `a` decides; elsewhere the difference cannot overflow, and its sign
    // does.
    friend Holds4 operator<(FourInt64 a, FourInt64 b) {
        const Holds4 highA = a.highHalves(), signsDiffer = highA ^ b.highHalves();
        const Holds4 less = ((highA & signsDiffer) | ((a - b).highHalves() & ~signsDiffer)) >> 31;
        return __builtin_shufflevector(less, less, 0, 2, 1, 3);
    }

  private:
    // Those of the even elements, then those of the odd ones.
    Holds4 highHalves() const { return Holds4(_mm_shuffle_ps(F4(even), F4(odd), _MM_SHUFFLE(3, 1, 3, 1))); }
};

struct HaarIntegerArithmetic {
    using Weight = int32_t;
    using Values = U4;
    using Feature = FourInt64;

    int32_t stageThreshold;
    int32_t scaleFactor;

    static FourInt64 weighted(U4 sum, int32_t weight) { return FourInt64::product(sum, weight); }

    U4 vote(FourInt64 feature, U4 norm, const HaarClassifierRec<int32_t>& classifier) const {
        const FourInt64 scaled = feature << -std::max(scaleFactor, -63);
        const U4 below = U4(scaled < FourInt64::product(norm, classifier.featureThreshold));
        const uint32_t val1 = classifier.val1, val2 = classifier.val2;
        return val2 + (below & (val1 - val2));
    }

    Holds4 passes(U4 votes) const { return Simd<int32_t>(votes) >= stageThreshold; }
};

}  // namespace qvl
