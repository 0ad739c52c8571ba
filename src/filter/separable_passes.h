// The arithmetic of the separable filter, in floats or in 16-bit integers. Either kind of passes has
//
//     Value                              the type of a filtered row's elements
//     filterRow(src, dst, n)             n elements of a row; src is the element under tap 0 of the first
//     filterConstantRow(pixel, dst, n)   the same for a row that repeats one pixel
//     filterColumns(rows, dst, n)        n results from a window of filtered rows
#pragma once

#include <cmath>
#include <numeric>
#include <optional>

#include "filter/integer_sums.h"
#include "filter/kernel.h"
#include "filter/window.h"
#include "vector/rounding.h"

namespace qvl::separable {

template <class Tap>
struct Kernels {
    Kernel<Tap> row, column;
};

// Whether images of T are filtered with float taps; the others take 16-bit taps and a divisor.
template <class T>
constexpr bool takesFloatTaps = std::same_as<T, uint16_t> || std::same_as<T, float>;

// For any image and any taps. Each pass multiplies by the divisor's reciprocal.
template <class Src, class Dst, int C>
class FloatPasses {
  public:
    using Value = float;
    const Kernel<float> row, column;

    explicit FloatPasses(const Kernels<float>& kernels)
        : row(kernels.row), column(kernels.column), reciprocal_(row.reciprocal()) {}

    QVL_FLATTEN void filterRow(const Src* src, float* dst, int64_t n) const {
        if (sizeof(Src) == 1 && row.size == 5 && canRoundOnBytes()) return filterRowInDouble(src, dst, n);
        const float factor = reciprocal_;
        eachRowSum<C>(src, row.taps, row.size, n, InOrder(),
                      [=](int64_t i, auto sum) { storeFloats(dst + i, divided(sum, factor)); });
    }

    // One channel is divided, several are multiplied by the reciprocal: the last bit can differ.
    void filterConstantRow(const Src* pixel, float* dst, int64_t n) const {
        const float tapSum = std::accumulate(row.taps, row.taps + row.size, 0.0f);
        for (int64_t i = 0; i < n; ++i) {
            const float weighted = tapSum * static_cast<float>(pixel[i % C]);
            dst[i] = C == 1 ? weighted / static_cast<float>(row.divisor) : weighted * reciprocal_;
        }
    }

    // Integer results are truncated. Float results get 0 added, so that none is -0.
    QVL_FLATTEN void filterColumns(const Window<float>& rows, Dst* dst, int64_t n) const {
        const auto underTap = [=](int j) { return rows[j]; };
        const float factor = reciprocal_;
        eachSum(column.taps, column.size, n, underTap, InOrder(), [=](int64_t i, auto sum) {
            if constexpr (std::same_as<Dst, float>) {
                storeFloats(dst + i, sum + decltype(sum){});
            } else {
                storeTruncated(dst + i, divided(sum, factor));
            }
        });
    }

  private:
    template <class F>
    static F divided(F sum, float factor) {
        return takesFloatTaps<Src> ? sum : sum * factor;
    }

    // Five row taps on bytes give their exact sum, rounded once. Floats do that by themselves unless the taps
    // are so large that a partial sum can pass 2^24; then doubles are used.
    bool canRoundOnBytes() const {
        float absoluteSum = 0;
        for (int j = 0; j < 5; ++j) absoluteSum += std::fabs(row.taps[j]);
        return 255 * absoluteSum > 1 << 24;
    }
    void filterRowInDouble(const Src* src, float* dst, int64_t n) const {
        const float factor = reciprocal_;
        for (int64_t i = 0; i < n; ++i) {
            double sum = 0;
            for (int j = 0; j < 5; ++j) sum += static_cast<double>(row.taps[j]) * src[i + j * C];
            dst[i] = static_cast<float>(sum) * factor;
        }
    }

    float reciprocal_;
};

// The division of 16-bit sums by 2^shift, toward zero.
struct WordDivision {
    int shift;
    bool isSigned;
};

// How WordPasses divide by the divisor's square, or nothing where they cannot serve these kernels: the
// divisor must be a power of two, the row's taps fit int8_t and every sum of bytes 16 bits. Sums that cannot
// be negative may use all 16, where the division brings them back into the range of int16_t.
inline std::optional<WordDivision> exactWordDivision(const Kernels<int16_t>& kernels) {
    const auto& [row, column] = kernels;
    if (!row.dividesByPowerOfTwo() || row.absoluteSum() > INT8_MAX) return {};
    const int shift = std::min(2 * std::countr_zero(static_cast<uint32_t>(row.divisor)), 16);
    const bool isSigned = shift == 0 || row.hasNegativeTap() || column.hasNegativeTap();
    const int64_t largestSum = 255 * row.absoluteSum() * column.absoluteSum();
    if (largestSum > (isSigned ? INT16_MAX : UINT16_MAX)) return {};
    return WordDivision{shift, isSigned};
}

// For bytes under small taps such as 1 2 1. Floats would hold every step exactly, so integer sums that are
// divided once, at the end, give the same results, more than twice as fast.
template <class Dst, int C>
class WordPasses {
  public:
    using Value = int16_t;
    const Kernel<int16_t> row, column;

    WordPasses(const Kernels<int16_t>& kernels, WordDivision division)
        : row(kernels.row), column(kernels.column), division_(division) {}

    QVL_FLATTEN void filterRow(const uint8_t* src, int16_t* dst, int64_t n) const {
        const UnderRowTap<C, uint8_t> underTap{src};
        withTaps(row.taps, row.size, [=](auto taps) {
            if (n < 16) {
                for (int64_t i = 0; i < n; ++i) dst[i] = static_cast<int16_t>(wrappedSum(taps, underTap, i));
                return;
            }
#pragma GCC unroll 2
            for (int64_t i = 0; i < n - 16; i += 16) filterSixteen(taps, underTap, i, dst);
            // The last sixteen may overlap those before them.
            filterSixteen(taps, underTap, n - 16, dst);
        });
    }

    void filterConstantRow(const uint8_t* pixel, int16_t* dst, int64_t n) const {
        const int tapSum = std::accumulate(row.taps, row.taps + row.size, 0);
        for (int64_t i = 0; i < n; ++i) dst[i] = static_cast<int16_t>(tapSum * pixel[i % C]);
    }

    QVL_FLATTEN void filterColumns(const Window<int16_t>& rows, Dst* dst, int64_t n) const {
        const auto underTap = [=](int j) { return rows[j]; };
        const int shift = division_.shift;
        if (shift == 0) {
            eachWordSum(column, n, underTap, [=](int64_t i, auto sum) { store(dst + i, sum); });
        } else if (division_.isSigned) {
            eachWordSum(column, n, underTap,
                        [=](int64_t i, auto sum) { store(dst + i, signedQuotient(sum, shift)); });
        } else {
            eachWordSum(column, n, underTap,
                        [=](int64_t i, auto sum) { store(dst + i, unsignedQuotient(sum, shift)); });
        }
    }

  private:
    // Outputs i .. i + 15 of a row. One instruction takes two taps; an odd last tap is paired with 0.
    template <class Taps>
    static void filterSixteen(const Taps& taps, UnderRowTap<C, uint8_t> underTap, int64_t i, int16_t* dst) {
        const int count = taps.size();
        __m128i low = _mm_setzero_si128(), high = low;
        const auto addPair = [&](int j, int next, int nextTap) {
            const __m128i twoTaps =
                _mm_set1_epi16(static_cast<int16_t>(static_cast<uint8_t>(taps[j]) | nextTap << 8));
            const __m128i a = loadAt<__m128i>(underTap(j) + i), b = loadAt<__m128i>(underTap(next) + i);
            low = _mm_add_epi16(low, _mm_maddubs_epi16(_mm_unpacklo_epi8(a, b), twoTaps));
            high = _mm_add_epi16(high, _mm_maddubs_epi16(_mm_unpackhi_epi8(a, b), twoTaps));
        };
        int j = 0;
        for (; j + 2 <= count; j += 2) addPair(j, j + 1, taps[j + 1]);
        if (j < count) addPair(j, j, 0);
        storeAt(dst + i, low);
        storeAt(dst + i + 8, high);
    }

    // Each of the following takes one value or eight.

    static int16_t unsignedQuotient(int16_t sum, int shift) {
        return static_cast<int16_t>(static_cast<uint16_t>(sum) >> shift);
    }
    static __m128i unsignedQuotient(__m128i sums, int shift) { return _mm_srli_epi16(sums, shift); }

    static int16_t signedQuotient(int16_t sum, int shift) {
        return static_cast<int16_t>(sum < 0 ? -(-sum >> shift) : sum >> shift);
    }
    static __m128i signedQuotient(__m128i sums, int shift) {
        return _mm_sign_epi16(_mm_srli_epi16(_mm_abs_epi16(sums), shift), sums);
    }

    static void store(uint8_t* p, int16_t v) { *p = saturated<uint8_t>(v); }
    static void store(uint8_t* p, __m128i v) {
        _mm_storel_epi64(reinterpret_cast<__m128i*>(p), _mm_packus_epi16(v, v));
    }
    static void store(int16_t* p, auto v) { storeAt(p, v); }

    WordDivision division_;
};

}  // namespace qvl::separable
