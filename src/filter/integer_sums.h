// Sums of taps times pixels in integers: exact ones, and ones that wrap around to 16 bits. `underTap(j)`
// points to the element under tap j, as in sums.h.
#pragma once

#include "core/unaligned.h"
#include "filter/kernel.h"
#include "filter/sums.h"
#include "simd/simd.h"

namespace qvl {

// The sums of the next 16 or 4 outputs modulo 2^32, four in each register.
template <class F>
struct IntegerSums {
    static constexpr int registers = std::same_as<F, F16> ? 4 : 1;
    Simd<uint32_t> v[registers];
};

// Multiplies elements of type T, of 8 or 16 bits, by taps that fit int16_t, and adds the products.
// Every sum starts from what the bias of the loads takes away.
template <class T, class Taps>
class MultiplyAdd {
  public:
    explicit MultiplyAdd(const Taps& taps) : taps_(taps) {
        for (int j = 0; j < static_cast<int>(taps.size()); ++j) start_ += bias * taps[j];
    }

    // The sums for the outputs from i on: 16 where F is F16, 4 where it is F4.
    template <class F, class UnderTap>
    IntegerSums<F> sums(UnderTap underTap, int64_t i) const {
        const int count = taps_.size();
        IntegerSums<F> result;
        for (Simd<uint32_t>& sum : result.v) sum = broadcast(bias != 0 ? start_ : 0);
        // One instruction takes two taps. An odd last tap is paired with 0.
        int j = 0;
        for (; j + 2 <= count; j += 2)
            addPair(result, underTap(j) + i, taps_[j], underTap(j + 1) + i, taps_[j + 1]);
        if (j < count) addPair(result, underTap(j) + i, taps_[j], underTap(j) + i, 0);
        return result;
    }

  private:
    static constexpr uint32_t bias = int16Bias<T>;

    template <class F>
    static void addPair(IntegerSums<F>& sums, const T* first, int firstTap, const T* second, int secondTap) {
        constexpr int count = std::same_as<F, F16> ? 8 : 4;
        const __m128i twoTaps = _mm_set1_epi32(static_cast<uint16_t>(firstTap) | secondTap << 16);
        for (int k = 0; k < sums.registers; ++k) {
            const __m128i a = loadAsInt16<count>(first + k / 2 * 8),
                          b = loadAsInt16<count>(second + k / 2 * 8);
            const __m128i pairs = k % 2 == 0 ? _mm_unpacklo_epi16(a, b) : _mm_unpackhi_epi16(a, b);
            sums.v[k] += reinterpret_cast<Simd<uint32_t>>(_mm_madd_epi16(pairs, twoTaps));
        }
    }

    Taps taps_;
    uint32_t start_ = 0;
};

// F16 or F4 from four(k), its group k of four floats.
template <class F, class Four>
inline F fromFours(Four four) {
    if constexpr (std::same_as<F, F16>) {
        return F16::each(four);
    } else {
        return four(0);
    }
}

inline F4 signedToFloats(Simd<uint32_t> v) { return _mm_cvtepi32_ps(reinterpret_cast<__m128i>(v)); }

// upper * 2^16 + lower, rounded once: both are below 2^24, so only the addition rounds.
inline F4 joinToFloats(Simd<uint32_t> upper, Simd<uint32_t> lower) {
    return signedToFloats(upper) * 65536.0f + signedToFloats(lower);
}

// The exact sum for output i, for any taps.
template <class Taps, class UnderTap>
inline int64_t singleSum(const Taps& taps, UnderTap underTap, int64_t i) {
    int64_t sum = 0;
    for (int j = 0; j < static_cast<int>(taps.size()); ++j) sum += int64_t{taps[j]} * underTap(j)[i];
    return sum;
}

// Two ways to exact sums. at<F>(underTap, i) gives those of the 16, 4 or 1 outputs from i on as floats,
// rounded once.

// For taps that fit int16_t and sums that fit Sum, which is int32_t or uint32_t.
template <class Sum, class T, class Taps>
struct Sums32 {
    Taps taps;
    MultiplyAdd<T, Taps> products{taps};

    template <class F, class UnderTap>
    F at(UnderTap underTap, int64_t i) const {
        if constexpr (std::same_as<F, float>) {
            return static_cast<float>(singleSum(taps, underTap, i));
        } else {
            const IntegerSums<F> sums = products.template sums<F>(underTap, i);
            return fromFours<F>([&](int k) {
                const Simd<uint32_t> sum = sums.v[k];
                return std::is_signed_v<Sum> ? signedToFloats(sum) : joinToFloats(sum >> 16, sum & 0xFFFF);
            });
        }
    }
};

// For any uint16_t taps on uint16_t elements. The high and the low bytes of the taps are summed separately.
// With up to maxSplitTaps of them, each of the two sums fits 32 bits and the whole 40.
inline constexpr int maxSplitTaps = 256;
template <class Taps>
struct Sums40 {
    template <int shift>
    struct TapBytes {
        Taps taps;

        int size() const { return taps.size(); }
        int operator[](int j) const { return taps[j] >> shift & 0xFF; }
    };
    Taps taps;
    MultiplyAdd<uint16_t, TapBytes<8>> highProducts{TapBytes<8>{taps}};
    MultiplyAdd<uint16_t, TapBytes<0>> lowProducts{TapBytes<0>{taps}};

    template <class F, class UnderTap>
    F at(UnderTap underTap, int64_t i) const {
        if constexpr (std::same_as<F, float>) {
            return static_cast<float>(singleSum(taps, underTap, i));
        } else {
            const IntegerSums<F> high = highProducts.template sums<F>(underTap, i);
            const IntegerSums<F> low = lowProducts.template sums<F>(underTap, i);
            return fromFours<F>([&](int k) {
                // The whole is high * 2^8 + low.
                const Simd<uint32_t> upper = (high.v[k] + (low.v[k] >> 8)) >> 8;
                const Simd<uint32_t> lower = ((high.v[k] << 8) + low.v[k]) & 0xFFFF;
                return joinToFloats(upper, lower);
            });
        }
    }
};

template <class Sums, class UnderTap, class Use>
inline void eachSumOf(const Sums sums, int64_t n, UnderTap underTap, Use use) {
    eachLane<F16>(n, [=](auto lane, int64_t i) { use(i, sums.template at<decltype(lane)>(underTap, i)); });
}

// Calls use(i, sum) with the exact sums, as floats rounded once, until outputs 0 .. n - 1 are done, 16, 4 or
// 1 at a time. It takes the fastest way in which no sum can overflow.
template <class Tap, class UnderTap, class Use>
void eachExactSum(const Kernel<Tap>& kernel, int64_t n, UnderTap underTap, Use use) {
    using T = std::remove_cvref_t<decltype(*underTap(0))>;
    constexpr int64_t largestMagnitude = std::is_signed_v<T> ? 32768 : std::numeric_limits<T>::max();
    const Tap* const taps = kernel.taps;
    const int count = kernel.size;
    const int64_t largestSum = kernel.absoluteSum() * largestMagnitude;
    const bool tapsFitInt16 = std::is_signed_v<Tap> || *std::max_element(taps, taps + count) <= INT16_MAX;

    if (tapsFitInt16 && largestSum <= INT32_MAX) {
        return withTaps(taps, count, [=]<class Taps>(Taps all) {
            eachSumOf(Sums32<int32_t, T, Taps>{all}, n, underTap, use);
        });
    }
    if constexpr (std::same_as<T, uint16_t>) {
        if (tapsFitInt16 && largestSum <= UINT32_MAX) {
            return withTaps(taps, count, [=]<class Taps>(Taps all) {
                eachSumOf(Sums32<uint32_t, T, Taps>{all}, n, underTap, use);
            });
        }
        if (count <= maxSplitTaps) {
            return withTaps(taps, count,
                            [=]<class Taps>(Taps all) { eachSumOf(Sums40<Taps>{all}, n, underTap, use); });
        }
    }
    const AnyTaps<const Tap*> all{taps, count};
    for (int64_t i = 0; i < n; ++i) use(i, static_cast<float>(singleSum(all, underTap, i)));
}

// The sum for output i modulo 2^32.
template <class Taps, class UnderTap>
inline uint32_t wrappedSum(const Taps& taps, UnderTap underTap, int64_t i) {
    uint32_t sum = 0;
    for (int j = 0; j < static_cast<int>(taps.size()); ++j) sum += taps[j] * underTap(j)[i];
    return sum;
}

// Calls use(i, sums) for `registers` times eight outputs from `first` on, with their sums modulo 2^16.
template <int registers, class Taps, class UnderTap, class Use>
inline void useWordSums(const Taps& taps, UnderTap underTap, int64_t first, Use use) {
    __m128i sums[registers] = {};
    for (int j = 0; j < static_cast<int>(taps.size()); ++j) {
        const __m128i tap = _mm_set1_epi16(taps[j]);
        for (int k = 0; k < registers; ++k) {
            const __m128i words = loadAt<__m128i>(underTap(j) + first + 8 * k);
            sums[k] = _mm_add_epi16(sums[k], _mm_mullo_epi16(words, tap));
        }
    }
    for (int k = 0; k < registers; ++k) use(first + 8 * k, sums[k]);
}

// Calls use(i, sum) with the sums of int16_t elements modulo 2^16 until outputs 0 .. n - 1 are done. `sum` is
// an __m128i of eight, or one int16_t.
template <class UnderTap, class Use>
void eachWordSum(const Kernel<int16_t>& kernel, int64_t n, UnderTap underTap, Use use) {
    withTaps(kernel.taps, kernel.size, [=](auto taps) {
        int64_t i = 0;
        for (; i + 32 <= n; i += 32) useWordSums<4>(taps, underTap, i, use);
        for (; i + 8 <= n; i += 8) useWordSums<1>(taps, underTap, i, use);
        for (; i < n; ++i) use(i, static_cast<int16_t>(wrappedSum(taps, underTap, i)));
    });
}

}  // namespace qvl
