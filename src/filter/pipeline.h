// The arithmetic that the row and the column pipelines share, mostly sums in integers. `cells(j)` as for
// eachSum.
#pragma once

#include <cstdlib>

#include "filter/sums.h"

namespace qvl {

template <class Tap>
struct Kernel {
    const Tap* taps;
    int32_t size, divisor;
    int32_t anchor = 0;  // the tap over the output pixel

    float reciprocal() const { return 1.0f / static_cast<float>(divisor); }
};

// Integer taps as floats, times a factor.
template <class Tap>
struct ScaledTaps {
    const Tap* taps;
    float factor;

    float operator[](int j) const { return static_cast<float>(taps[j]) * factor; }
};

template <class Tap>
int64_t absoluteSum(const Tap* taps, int count) {
    int64_t sum = 0;
    for (int j = 0; j < count; ++j) sum += std::abs(int64_t{taps[j]});
    return sum;
}

// Four cells as 16-bit integers, in the low half.
template <class T>
inline __m128i loadWords(const T* p) {
    if constexpr (sizeof(T) == 1) {
        int32_t four;
        std::memcpy(&four, p, 4);
        return widenLow<T>(_mm_cvtsi32_si128(four));
    } else {
        return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(p));
    }
}

// The sum over taps from .. to - 1 for the next 16, 4 or 1 outputs, rounded once, to floats. For more than
// one output it has to fit 32 bits.
template <class F, class Taps, class Cells>
inline F exactSum(const Taps& taps, int from, int to, Cells cells) {
    using Tap = std::remove_cvref_t<decltype(taps[0])>;
    if constexpr (std::same_as<F, float>) {
        int64_t sum = 0;
        for (int j = from; j < to; ++j) sum += int64_t{taps[j]} * *cells(j);
        return static_cast<float>(sum);
    } else {
        constexpr int fours = sizeof(F) / sizeof(F4);
        __m128i sum[fours] = {};
        if constexpr (std::is_signed_v<Tap>) {
            for (int j = from; j < to; j += 2) {  // one instruction multiplies and adds two taps
                const int next = std::min(j + 1, to - 1), nextTap = next > j ? taps[next] : 0;
                const __m128i pair = _mm_set1_epi32(static_cast<uint16_t>(taps[j]) | nextTap << 16);
                for (int i = 0; i < fours; ++i) {
                    const __m128i both =
                        _mm_unpacklo_epi16(loadWords(cells(j) + 4 * i), loadWords(cells(next) + 4 * i));
                    sum[i] = _mm_add_epi32(sum[i], _mm_madd_epi16(both, pair));
                }
            }
        } else {
            for (int j = from; j < to; ++j) {
                const __m128i tap = _mm_set1_epi16(static_cast<int16_t>(taps[j]));
                for (int i = 0; i < fours; ++i) {
                    const __m128i words = loadWords(cells(j) + 4 * i);
                    const __m128i product =
                        _mm_unpacklo_epi16(_mm_mullo_epi16(words, tap), _mm_mulhi_epu16(words, tap));
                    sum[i] = _mm_add_epi32(sum[i], product);
                }
            }
        }
        const auto floats = [&](int i) {
            if (std::is_signed_v<Tap>) return _mm_cvtepi32_ps(sum[i]);
            return _mm_cvtepi32_ps(_mm_srli_epi32(sum[i], 16)) * 65536.0f +
                   _mm_cvtepi32_ps(_mm_and_si128(sum[i], _mm_set1_epi32(0xFFFF)));
        };
        if constexpr (std::same_as<F, F16>) {
            return F16::each(floats);
        } else {
            return floats(0);
        }
    }
}

// Calls use(i, sum) with the exact sums over all taps until outputs 0 .. n - 1 are done, 16, 4 or 1 at a
// time.
template <class Tap, class Cells, class Use>
void eachExactSum(const Tap* taps, int count, int64_t n, Cells cells, Use use) {
    using Cell = std::remove_cvref_t<decltype(*cells(0))>;
    using Sum = std::conditional_t<std::is_signed_v<Tap>, int32_t, uint32_t>;
    constexpr int64_t largestCell = std::is_signed_v<Cell> ? 32768 : std::numeric_limits<Cell>::max();
    const auto at = [=](int64_t i) { return [=](int j) { return cells(j) + i; }; };
    if (absoluteSum(taps, count) * largestCell > std::numeric_limits<Sum>::max()) {
        const AnyTaps<const Tap*> all{taps, count};
        for (int64_t i = 0; i < n; ++i) use(i, exactSum<float>(all, 0, count, at(i)));
    } else {
        withTaps(taps, count, [=](const auto& tap) {
            eachLane(n, [&](auto lane, int64_t i) {
                use(i, exactSum<decltype(lane)>(tap, 0, tap.size(), at(i)));
            });
        });
    }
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

// dst[i] = (sum * reciprocal) >> 14, held within 16 bits, of a sum that wraps to 16 bits
template <class Cells>
void filterLow(const Kernel<int16_t>& kernel, int64_t n, Cells cells, int16_t* dst) {
    const int16_t reciprocal = lowReciprocal(kernel.divisor);
    withTaps(kernel.taps, kernel.size, [=](const auto& taps) {
        const int count = taps.size();
        int64_t i = 0;
        for (; i + 8 <= n; i += 8) {
            __m128i sum = _mm_setzero_si128();
            for (int j = 0; j < count; ++j) {
                const __m128i words = _mm_loadu_si128(reinterpret_cast<const __m128i*>(cells(j) + i));
                sum = _mm_add_epi16(sum, _mm_mullo_epi16(words, _mm_set1_epi16(taps[j])));
            }
            const __m128i factor = _mm_set1_epi16(reciprocal);
            const __m128i low = _mm_mullo_epi16(sum, factor), high = _mm_mulhi_epi16(sum, factor);
            _mm_storeu_si128(reinterpret_cast<__m128i*>(dst + i),
                             _mm_packs_epi32(_mm_srai_epi32(_mm_unpacklo_epi16(low, high), 14),
                                             _mm_srai_epi32(_mm_unpackhi_epi16(low, high), 14)));
        }
        for (; i < n; ++i) {
            const auto sum = static_cast<int16_t>(wrappedSum(taps, count, i, cells));
            dst[i] = static_cast<int16_t>(std::min(sum * reciprocal >> 14, 32767));
        }
    });
}

}  // namespace qvl
