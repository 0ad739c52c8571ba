// The arithmetic that the row and the column pipelines share, mostly sums in integers. `cells(j)` is what
// eachSum (sums.h) says.
#pragma once

#include <bit>
#include <cstdlib>

#include "core/unaligned.h"
#include "filter/sums.h"
#include "simd/simd.h"

namespace qvl {

template <class Tap>
struct Kernel {
    const Tap* taps;
    int32_t size, divisor;
    int32_t anchor = 0;  // the tap over the output pixel

    float reciprocal() const { return 1.0f / static_cast<float>(divisor); }
    bool dividesByPowerOfTwo() const {
        return std::has_single_bit(static_cast<uint32_t>(std::abs(int64_t{divisor})));
    }
};

// Integer taps as floats, times a factor.
template <class Tap>
struct ScaledTaps {
    const Tap* taps;
    float factor;

    float operator[](int j) const { return static_cast<float>(taps[j]) * factor; }
};

// Stores a result, held within the range of an integer T and rounded to nearest or toward zero.
template <class T, class F>
inline void store(T* p, F v, bool toNearest) {
    if (toNearest) {
        storeNearest(p, v);
    } else {
        storeTruncated(p, v);
    }
}

template <class Tap>
int64_t absoluteSum(const Tap* taps, int count) {
    int64_t sum = 0;
    for (int j = 0; j < count; ++j) sum += std::abs(int64_t{taps[j]});
    return sum;
}

// Whether floats hold every product and sum of 16-bit cells exactly, divided or not. Then the order of the
// additions does not show, and integers, which are faster, give the same.
inline bool isExactInFloats(const Kernel<int16_t>& kernel) {
    return absoluteSum(kernel.taps, kernel.size) <= 512 && kernel.dividesByPowerOfTwo();
}

// The next eight cells as signed 16-bit integers, or the next four in the low half where F is four floats.
// Unsigned ones of 16 bits are 32768 less than they were.
template <class F, class T>
inline __m128i loadWords(const T* p) {
    const auto* vector = reinterpret_cast<const __m128i*>(p);
    if constexpr (sizeof(T) == 2) {
        const __m128i words = std::same_as<F, F16> ? _mm_loadu_si128(vector) : _mm_loadl_epi64(vector);
        return std::is_signed_v<T> ? words : _mm_xor_si128(words, _mm_set1_epi16(-32768));
    } else if constexpr (std::same_as<F, F16>) {
        return widenLow<T>(_mm_loadl_epi64(vector));
    } else {
        int32_t four;
        std::memcpy(&four, p, 4);
        return widenLow<T>(_mm_cvtsi32_si128(four));
    }
}

// The sums of the next 16 or 4 outputs modulo 2^32, four in each vector.
template <class F>
struct IntegerSums {
    static constexpr int vectors = std::same_as<F, F16> ? 4 : 1;
    Simd<uint32_t> v[vectors];
};

// start + the sum over taps from .. to - 1 of what loadWords gives. The taps have to fit int16_t.
template <class F, class Taps, class Cells>
inline IntegerSums<F> multiplyAdd(const Taps& taps, int from, int to, Cells cells, uint32_t start) {
    IntegerSums<F> sums;
    for (auto& sum : sums.v) sum = broadcast(start);
    for (int j = from; j < to; j += 2) {  // one instruction multiplies and adds two taps
        const int next = std::min(j + 1, to - 1), nextTap = next > j ? taps[next] : 0;
        const __m128i pair = _mm_set1_epi32(static_cast<uint16_t>(taps[j]) | nextTap << 16);
        for (int k = 0; k < sums.vectors; ++k) {
            const __m128i a = loadWords<F>(cells(j) + k / 2 * 8), b = loadWords<F>(cells(next) + k / 2 * 8);
            const __m128i pixels = k % 2 == 0 ? _mm_unpacklo_epi16(a, b) : _mm_unpackhi_epi16(a, b);
            sums.v[k] += reinterpret_cast<Simd<uint32_t>>(_mm_madd_epi16(pixels, pair));
        }
    }
    return sums;
}

// F from its groups of four floats.
template <class F, class Four>
inline F fromFours(Four four) {
    if constexpr (std::same_as<F, F16>) {
        return F16::each(four);
    } else {
        return four(0);
    }
}

inline F4 signedToFloats(Simd<uint32_t> v) { return _mm_cvtepi32_ps(reinterpret_cast<__m128i>(v)); }

// upper * 2^16 + lower, rounded once. Both are below 2^24, so only the addition rounds.
inline F4 joinToFloats(Simd<uint32_t> upper, Simd<uint32_t> lower) {
    return signedToFloats(upper) * 65536.0f + signedToFloats(lower);
}

// The sum over taps from .. to - 1 for each of the next 16, 4 or 1 outputs, as floats rounded once. Taps have
// to fit int16_t and sums Sum; `start` gives back what loadWords takes away.
template <class F, class Sum, class Taps, class Cells>
inline F exactSum(const Taps& taps, int from, int to, Cells cells, Sum start = 0) {
    if constexpr (std::same_as<F, float>) {
        int64_t sum = 0;
        for (int j = from; j < to; ++j) sum += int64_t{taps[j]} * *cells(j);
        return static_cast<float>(sum);
    } else {
        const IntegerSums<F> sums = multiplyAdd<F>(taps, from, to, cells, start);
        return fromFours<F>([&](int k) {
            return std::is_signed_v<Sum> ? signedToFloats(sums.v[k])
                                         : joinToFloats(sums.v[k] >> 16, sums.v[k] & 0xFFFF);
        });
    }
}

template <class Taps>
struct ByteOfTaps {
    const Taps& taps;
    int shift;

    int operator[](int j) const { return taps[j] >> shift & 0xFF; }
};

// Unsigned taps of any size on unsigned 16-bit pixels. The high and the low bytes of the taps are summed
// separately: with up to maxHeavyTaps of them each sum fits 32 bits, and the whole 40.
inline constexpr int maxHeavyTaps = 256;
template <class Cells, class Use>
void eachHeavySum(const uint16_t* taps, int count, int64_t n, Cells cells, Use use) {
    uint32_t highStart = 0, lowStart = 0;
    for (int j = 0; j < count; ++j) {
        highStart += (taps[j] >> 8) * 32768;
        lowStart += (taps[j] & 0xFF) * 32768;
    }
    withTaps(taps, count, [=](auto tap) {
        eachLane<F16>(n, [=](auto lane, int64_t i) {
            using F = decltype(lane);
            const auto under = [=](int j) { return cells(j) + i; };
            if constexpr (std::same_as<F, float>) {
                use(i, exactSum<F, int64_t>(tap, 0, tap.size(), under));
            } else {
                const auto high =
                    multiplyAdd<F>(ByteOfTaps<decltype(tap)>{tap, 8}, 0, tap.size(), under, highStart);
                const auto low =
                    multiplyAdd<F>(ByteOfTaps<decltype(tap)>{tap, 0}, 0, tap.size(), under, lowStart);
                use(i, fromFours<F>([&](int k) {
                        const Simd<uint32_t> above8Bits = high.v[k] + (low.v[k] >> 8);
                        return joinToFloats(above8Bits >> 8, ((high.v[k] << 8) + low.v[k]) & 0xFFFF);
                    }));
            }
        });
    });
}

// Calls use(i, sum) with the exact sums over all taps until outputs 0 .. n - 1 are done, 16, 4 or 1 at a
// time.
template <class Tap, class Cells, class Use>
void eachExactSum(const Tap* taps, int count, int64_t n, Cells cells, Use use) {
    using Cell = std::remove_cvref_t<decltype(*cells(0))>;
    constexpr bool isBiased = std::same_as<Cell, uint16_t>;
    constexpr int64_t largestCell = std::is_signed_v<Cell> ? 32768 : std::numeric_limits<Cell>::max();
    const int64_t weight = absoluteSum(taps, count), largestSum = weight * largestCell;
    const auto at = [=](int64_t i) { return [=](int j) { return cells(j) + i; }; };
    const auto inVectors = [&]<class Sum>(Sum) {
        const Sum start = isBiased ? static_cast<Sum>(weight * 32768) : 0;
        withTaps(taps, count, [=](auto tap) {
            eachLane<F16>(n, [=](auto lane, int64_t i) {
                use(i, exactSum<decltype(lane), Sum>(tap, 0, tap.size(), at(i), start));
            });
        });
    };
    const bool areSigned = std::is_signed_v<Tap> || *std::max_element(taps, taps + count) <= 32767;
    if (areSigned && largestSum <= std::numeric_limits<int32_t>::max()) return inVectors(int32_t{});
    if constexpr (isBiased) {
        if (areSigned && largestSum <= std::numeric_limits<uint32_t>::max()) return inVectors(uint32_t{});
        if (count <= maxHeavyTaps) return eachHeavySum(taps, count, n, cells, use);
    }
    for (int64_t i = 0; i < n; ++i) use(i, exactSum<float, int64_t>(taps, 0, count, at(i)));
}

// The `Low` forms divide by a reciprocal with 14 fraction bits.
constexpr int16_t lowReciprocal(int32_t divisor) { return static_cast<int16_t>(16384 / divisor); }

// The sum for output i modulo 2^32.
template <class Taps, class Cells>
inline uint32_t wrappedSum(const Taps& taps, int count, int64_t i, Cells cells) {
    uint32_t sum = 0;
    for (int j = 0; j < count; ++j) sum += taps[j] * cells(j)[i];
    return sum;
}

// Calls use(i, sum) with the sums modulo 2^16 until outputs 0 .. n - 1 are done: an __m128i of eight, or one
// int16_t.
template <class Cells, class Use>
void eachWordSum(const Kernel<int16_t>& kernel, int64_t n, Cells cells, Use use) {
    withTaps(kernel.taps, kernel.size, [=](auto taps) {
        const int count = taps.size();
        int64_t i = 0;
        const auto sumEights = [&]<int eights>(std::integral_constant<int, eights>) {
            __m128i sum[eights] = {};
            for (int j = 0; j < count; ++j) {
                const __m128i tap = _mm_set1_epi16(taps[j]);
                for (int e = 0; e < eights; ++e) {
                    sum[e] =
                        _mm_add_epi16(sum[e], _mm_mullo_epi16(loadWords<F16>(cells(j) + i + 8 * e), tap));
                }
            }
            for (int e = 0; e < eights; ++e, i += 8) use(i, sum[e]);
        };
        while (i + 32 <= n) sumEights(std::integral_constant<int, 4>());
        while (i + 8 <= n) sumEights(std::integral_constant<int, 1>());
        for (; i < n; ++i) use(i, static_cast<int16_t>(wrappedSum(taps, count, i, cells)));
    });
}

// (sum * reciprocal) >> 14, held within 16 bits
inline int16_t lowQuotient(int16_t sum, int16_t reciprocal) {
    return static_cast<int16_t>(std::min(sum * reciprocal >> 14, 32767));
}
inline __m128i lowQuotient(__m128i sums, int16_t reciprocal) {
    const __m128i factor = _mm_set1_epi16(reciprocal);
    const __m128i low = _mm_mullo_epi16(sums, factor), high = _mm_mulhi_epi16(sums, factor);
    return _mm_packs_epi32(_mm_srai_epi32(_mm_unpacklo_epi16(low, high), 14),
                           _mm_srai_epi32(_mm_unpackhi_epi16(low, high), 14));
}

// dst[i] = the lowQuotient of a sum that wraps to 16 bits
template <class Cells>
void filterLow(const Kernel<int16_t>& kernel, int64_t n, Cells cells, int16_t* dst) {
    const int16_t reciprocal = lowReciprocal(kernel.divisor);
    eachWordSum(kernel, n, cells,
                [=](int64_t i, auto sum) { storeAt(dst + i, lowQuotient(sum, reciprocal)); });
}

}  // namespace qvl
