// The usual step of a pyramid, 8u with five taps at rate 2, in one pass of 16-bit integers: only the even
// columns are filtered along the rows, and only the even rows down the columns. It rounds differently
// from the general filter.
#pragma once

#include <tmmintrin.h>

#include "core/unaligned.h"
#include "filter/window.h"
#include "pyramid/layer.h"
#include "simd/lanes.h"
#include "vector/rounding.h"

namespace qvl {

class FusedHalving {
  public:
    static constexpr int taps = 5;

    // Whether the filtered rows fit 16 bits: 255 * 32896 / 256 is 32767.5.
    static bool serves(LayerKernel kernel) { return kernel.size == taps && kernel.absoluteSum() <= 32896; }

    explicit FusedHalving(LayerKernel kernel)
        : centre_(static_cast<int16_t>(kernel.atDistance(0))),
          inner_(static_cast<int16_t>(kernel.atDistance(1))),
          outer_(static_cast<int16_t>(kernel.atDistance(2))),
          hasByteTaps_((centre_ | inner_ | outer_) % 256 == 0 && kernel.absoluteSum() <= INT16_MAX) {}

    // Writes one value for each even column of a row of more than five pixels.
    void alongRow(const uint8_t* row, int64_t width, int16_t* out) const {
        const int64_t count = (width + 1) / 2, last = count - 1;
        const Axis across{width, QVL_BORDER_MIRROR};
        for (const int64_t x : {int64_t{0}, last}) {
            out[x] = static_cast<int16_t>(sum([&](int j) { return row[across.source(2 * x - 2 + j)]; }) >> 8);
        }
        if (last - 1 < 8) {
            for (int64_t x = 1; x < last; ++x) {
                out[x] = static_cast<int16_t>(sum([&](int j) { return row[2 * x - 2 + j]; }) >> 8);
            }
        } else if (hasByteTaps_) {
            rowInSimd(row, last - 1, out + 1, ByteTaps{*this});
        } else {
            rowInSimd(row, last - 1, out + 1, WordTaps{*this});
        }
    }

    // Writes a destination row for a source of this width. A sum counts in 2^-18 of a pixel value and is
    // rounded up from a quarter on.
    void downColumns(Window<int16_t> window, int64_t width, uint8_t* dst) const {
        const int16_t* const rows[taps] = {window[0], window[1], window[2], window[3], window[4]};
        const __m128i centre = _mm_set1_epi16(centre_), inner = _mm_set1_epi16(inner_),
                      outer = _mm_set1_epi16(outer_);
        // In whole groups of eight columns only the high halves of the products count, and the words are
        // added as 32-bit lanes: with negative values an even column carries into its neighbour. Both are
        // part of the result.
        const int64_t grouped = width / 16 * 8;
        for (int64_t x = 0; x < grouped; x += 8) {
            const auto row = [&](int j) { return loadAt<__m128i>(rows[j] + x); };
            __m128i high = _mm_mulhi_epi16(row(2), centre);
            high = _mm_add_epi32(high, _mm_mulhi_epi16(_mm_add_epi32(row(1), row(3)), inner));
            high = _mm_add_epi32(high, _mm_mulhi_epi16(_mm_add_epi32(row(0), row(4)), outer));
            const __m128i pixels = _mm_srai_epi16(_mm_add_epi16(high, _mm_set1_epi16(3)), 2);
            storeAt(dst + x, _mm_cvtsi128_si64(_mm_packus_epi16(pixels, pixels)));
        }
        for (int64_t x = grouped; x < (width + 1) / 2; ++x) {
            const int32_t pixel = (sum([&](int j) { return rows[j][x]; }) + (3 << 16)) >> 18;
            dst[x] = saturated<uint8_t>(pixel);
        }
    }

  private:
    // The exact sum; value(j) lies under tap j.
    template <class Value>
    int32_t sum(Value value) const {
        return centre_ * value(2) + inner_ * (value(1) + value(3)) + outer_ * (value(0) + value(4));
    }

    // Both kinds of taps make eight values of the 19 pixels from p on. Here the two pixels under equal taps
    // are added first.
    struct WordTaps {
        __m128i sides, centre;

        explicit WordTaps(const FusedHalving& k)
            : sides(_mm_unpacklo_epi16(_mm_set1_epi16(k.outer_), _mm_set1_epi16(k.inner_))),
              centre(_mm_set1_epi16(k.centre_)) {}

        // Byte `first` lies under tap 0 of the first value. A negative index shuffles in a zero.
        __m128i four(__m128i pixels, char first) const {
            constexpr char z = -128;
            const __m128i underSides = _mm_setr_epi8(0, 4, 1, 3, 2, 6, 3, 5, 4, 8, 5, 7, 6, 10, 7, 9);
            const __m128i underCentre = _mm_setr_epi8(2, z, z, z, 4, z, z, z, 6, z, z, z, 8, z, z, z);
            const auto pick = [=](__m128i indices) {
                return _mm_shuffle_epi8(pixels, _mm_add_epi8(indices, _mm_set1_epi8(first)));
            };
            const __m128i pairSums = _mm_maddubs_epi16(pick(underSides), _mm_set1_epi8(1));
            const __m128i sums =
                _mm_add_epi32(_mm_madd_epi16(pairSums, sides), _mm_madd_epi16(pick(underCentre), centre));
            return _mm_srai_epi32(sums, 8);
        }
        __m128i eight(const uint8_t* p) const {
            return _mm_packs_epi32(four(loadAt<__m128i>(p), 0), four(loadAt<__m128i>(p + 3), 5));
        }
    };

    // Taps that are multiples of 256, as the binomial ones are, are divided instead of the sums.
    struct ByteTaps {
        __m128i first, second, third;

        explicit ByteTaps(const FusedHalving& k)
            : first(alternate(k.outer_, k.inner_)),
              second(alternate(k.centre_, k.inner_)),
              third(alternate(0, k.outer_)) {}
        static __m128i alternate(int16_t a, int16_t b) {
            return _mm_unpacklo_epi8(_mm_set1_epi8(static_cast<char>(a / 256)),
                                     _mm_set1_epi8(static_cast<char>(b / 256)));
        }

        // Each two bytes lie under taps 0 and 1, under taps 2 and 3, and under taps 3 (counted already)
        // and 4.
        __m128i eight(const uint8_t* p) const {
            const __m128i left = _mm_add_epi16(_mm_maddubs_epi16(loadAt<__m128i>(p), first),
                                               _mm_maddubs_epi16(loadAt<__m128i>(p + 2), second));
            return _mm_add_epi16(left, _mm_maddubs_epi16(loadAt<__m128i>(p + 3), third));
        }
    };

    // Writes `count` values, eight or more; `pixels` begins under tap 0 of the first.
    template <class Taps>
    static void rowInSimd(const uint8_t* pixels, int64_t count, int16_t* out, Taps simdTaps) {
        const auto eightFrom = [&](int64_t x) { storeAt(out + x, simdTaps.eight(pixels + 2 * x)); };
        for (int64_t x = 0; x < count - 8; x += 8) eightFrom(x);
        eightFrom(count - 8);
    }

    int16_t centre_, inner_, outer_;
    bool hasByteTaps_;
};

}  // namespace qvl
