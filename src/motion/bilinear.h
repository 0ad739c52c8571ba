// Bilinear interpolation with the same fractions for a whole block, in floats and in Q14 integers.
//
// Both classes offer the same four forms: `block` between four pixels, and for the edges of an image
// `vertical` and `horizontal` between two and `corner` for one.
#pragma once

#include <tmmintrin.h>

#include <algorithm>
#include <cstdint>
#include <limits>

#include "core/bytes.h"
#include "core/unaligned.h"
#include "image/view.h"
#include "simd/lanes.h"

namespace qvl {

// How far a position lies to the right of a pixel and below it.
struct Fractions {
    float x, y;
};

template <class T>
struct BilinearWeights {
    T topLeft, topRight, bottomLeft, bottomRight;
};

inline BilinearWeights<float> bilinearWeights(Fractions f) {
    return {(1 - f.y) * (1 - f.x), (1 - f.y) * f.x, (1 - f.x) * f.y, f.x * f.y};
}

// How the odd rows of a block get the share of their upper source row. The ratio form takes the share that
// this source row had in the row before, times (1 - fy) / fy. The two differ in the last bits.
enum class OddRows { direct, ratio };

class FloatBilinear {
  public:
    // The ratio form needs a fraction y above 0.
    explicit FloatBilinear(Fractions fractions, OddRows oddRows = OddRows::direct)
        : fractions_(fractions), oddRows_(oddRows) {}

    // Reads one column and one row more than it writes.
    template <class Src, class Dst>
    void block(View<const Src> src, View<Dst> dst, Size size) const {
        const BilinearWeights<float> w = bilinearWeights(fractions_);
        const bool ratioForm = oddRows_ == OddRows::ratio;
        const float ratio = ratioForm ? (1 - fractions_.y) / fractions_.y : 0;
        // In a pair of rows, the source row between them is loaded and converted once. Large images are
        // written to memory faster row by row.
        const bool inPairs = ratioForm || size.width <= 1024;
        int64_t y = 0;
        for (; inPairs && y + 2 <= size.height; y += 2) {
            const Src *top = src.row(y), *middle = src.row(y + 1), *bottom = src.row(y + 2);
            Dst *even = dst.row(y), *odd = dst.row(y + 1);
            eachLaneOverlapping(size.width, [=](auto lane, int64_t x) {
                using F = decltype(lane);
                const F middleInEven = share<F>(middle + x, w.bottomLeft, w.bottomRight);
                const F middleInOdd =
                    ratioForm ? ratio * middleInEven : share<F>(middle + x, w.topLeft, w.topRight);
                storeMean(even + x, share<F>(top + x, w.topLeft, w.topRight) + middleInEven);
                storeMean(odd + x, middleInOdd + share<F>(bottom + x, w.bottomLeft, w.bottomRight));
            });
        }
        for (; y < size.height; ++y) {
            const Src *top = src.row(y), *bottom = src.row(y + 1);
            Dst* out = dst.row(y);
            eachLaneOverlapping(size.width, [=](auto lane, int64_t x) {
                using F = decltype(lane);
                storeMean(out + x, share<F>(top + x, w.topLeft, w.topRight) +
                                       share<F>(bottom + x, w.bottomLeft, w.bottomRight));
            });
        }
    }

    template <class Dst>
    Dst vertical(float top, float bottom) const {
        Dst value;
        storeNearest(&value, (1 - fractions_.y) * top + fractions_.y * bottom);
        return value;
    }
    // Integers are truncated in this form alone; the public header says so.
    template <class Dst>
    Dst horizontal(float left, float right) const {
        Dst value;
        storeTruncated(&value, fractions_.x * right + (1 - fractions_.x) * left);
        return value;
    }
    template <class Dst, class Src>
    Dst corner(Src pixel) const {
        return pixel;
    }

  private:
    // What one source row adds to the result.
    template <class F, class Src>
    static F share(const Src* p, float leftWeight, float rightWeight) {
        return leftWeight * load<F>(p) + rightWeight * load<F>(p + 1);
    }

    Fractions fractions_;
    OddRows oddRows_;
};

// The SIMD loops of Q14Bilinear, for a shift of 1 or more and blocks at least 4 wide. The last results of a
// row overlap those before them.
class Q14Kernel {
  public:
    Q14Kernel(BilinearWeights<int32_t> w, int32_t shift)
        : topWeights_(_mm_set1_epi32(w.topLeft | w.topRight << 16)),
          bottomWeights_(_mm_set1_epi32(w.bottomLeft | w.bottomRight << 16)),
          half_(_mm_set1_epi32(1 << (shift - 1))),
          shift_(_mm_cvtsi32_si128(shift)),
          fitsInt16_(shift >= 7) {}

    template <class Dst>
    void block(View<const uint8_t> src, View<Dst> dst, Size size) const {
        if (size.width < 8) return narrowBlock(src, dst, size);
        if (sizeof(Dst) == 1 || fitsInt16_) return wideBlock<int16_t>(src, dst, size);
        wideBlock<uint16_t>(src, dst, size);
    }

  private:
    template <class Dst>
    void narrowBlock(View<const uint8_t> src, View<Dst> dst, Size size) const {
        const auto pairs = [](const uint8_t* p) {
            return widenLow<uint8_t>(_mm_unpacklo_epi8(_mm_cvtsi32_si128(loadAt<int32_t>(p)),
                                                       _mm_cvtsi32_si128(loadAt<int32_t>(p + 1))));
        };
        for (int64_t y = 0; y < size.height; ++y) {
            for (const int64_t x : {int64_t{0}, size.width - 4}) {
                storeSaturated(dst.row(y) + x, fourResults(pairs(src.row(y) + x), pairs(src.row(y + 1) + x)));
            }
        }
    }

    // Results are packed to `Packed` first, which is faster for int16.
    template <class Packed, class Dst>
    void wideBlock(View<const uint8_t> src, View<Dst> dst, Size size) const {
        const Q14Kernel kernel = *this;  // no store can change a copy, so it stays in registers
        for (int64_t y = 0; y < size.height; ++y) {
            const uint8_t *top = src.row(y), *bottom = src.row(y + 1);
            Dst* out = dst.row(y);
            for (int64_t x = 0; x < size.width - 8; x += 8)
                kernel.eightResults<Packed>(top + x, bottom + x, out + x);
            const int64_t last = size.width - 8;
            kernel.eightResults<Packed>(top + last, bottom + last, out + last);
        }
    }

    template <class Packed, class Dst>
    void eightResults(const uint8_t* top, const uint8_t* bottom, Dst* out) const {
        const __m128i low = fourResults(firstPairs(top), firstPairs(bottom));
        const __m128i high = fourResults(lastPairs(top), lastPairs(bottom));
        const __m128i words = std::is_signed_v<Packed> ? _mm_packs_epi32(low, high) : packU16(low, high);
        if constexpr (sizeof(Dst) == 1) {
            _mm_storeu_si64(out, _mm_packus_epi16(words, words));
        } else {
            storeAt(out, words);
        }
    }

    // Of nine pixels, the pairs of neighbours (0, 1) .. (3, 4) and (4, 5) .. (7, 8) as 16-bit values.
    static __m128i firstPairs(const uint8_t* p) {
        return _mm_shuffle_epi8(_mm_loadu_si64(p),
                                _mm_setr_epi8(0, -1, 1, -1, 1, -1, 2, -1, 2, -1, 3, -1, 3, -1, 4, -1));
    }
    static __m128i lastPairs(const uint8_t* p) {
        return _mm_shuffle_epi8(_mm_loadu_si64(p + 1),
                                _mm_setr_epi8(3, -1, 4, -1, 4, -1, 5, -1, 5, -1, 6, -1, 6, -1, 7, -1));
    }

    __m128i fourResults(__m128i topPairs, __m128i bottomPairs) const {
        const __m128i topShare = _mm_madd_epi16(topPairs, topWeights_);
        const __m128i bottomShare = _mm_madd_epi16(bottomPairs, bottomWeights_);
        return _mm_sra_epi32(_mm_add_epi32(_mm_add_epi32(topShare, half_), bottomShare), shift_);
    }

    __m128i topWeights_, bottomWeights_, half_, shift_;
    bool fitsInt16_;
};

// For sources of bytes. Results are multiplied by 2^-scaleFactor, rounded halves up and saturated.
class Q14Bilinear {
  public:
    Q14Bilinear(Fractions fractions, int32_t scaleFactor)
        : fx_(toQ14(fractions.x)), fy_(toQ14(fractions.y)), shift_(bits + std::clamp(scaleFactor, -30, 17)) {}

    // Reads one column and one row more than it writes.
    template <class Dst>
    void block(View<const uint8_t> src, View<Dst> dst, Size size) const {
        const BilinearWeights<int32_t> w = weights();
        if (size.width >= 4 && shift_ >= 1) return Q14Kernel(w, shift_).block(src, dst, size);
        for (int64_t y = 0; y < size.height; ++y) {
            const uint8_t *top = src.row(y), *bottom = src.row(y + 1);
            for (int64_t x = 0; x < size.width; ++x) {
                dst.row(y)[x] = scaled<Dst>(w.topLeft * top[x] + w.topRight * top[x + 1] +
                                            w.bottomLeft * bottom[x] + w.bottomRight * bottom[x + 1]);
            }
        }
    }

    template <class Dst>
    Dst vertical(uint8_t top, uint8_t bottom) const {
        return scaled<Dst>((one - fy_) * top + fy_ * bottom);
    }
    template <class Dst>
    Dst horizontal(uint8_t left, uint8_t right) const {
        return scaled<Dst>((one - fx_) * left + fx_ * right);
    }
    template <class Dst>
    Dst corner(uint8_t pixel) const {
        return scaled<Dst>(one * pixel);
    }

  private:
    static constexpr int32_t bits = 14, one = 1 << bits;

    // The fraction of a window far from the origin can be slightly negative.
    static int32_t toQ14(float fraction) {
        return static_cast<int32_t>(std::clamp(fraction, 0.0f, 1.0f) * one + 0.5f);
    }

    // Each weight is its truncated product plus 1, so their sum is too large. The largest weight gives up the
    // excess: that of the nearest pixel, or halfway between two, of the left or upper one.
    BilinearWeights<int32_t> weights() const {
        const auto weight = [](int32_t a, int32_t b) { return (a * b >> bits) + 1; };
        const BilinearWeights<int32_t> w{weight(one - fy_, one - fx_), weight(one - fy_, fx_),
                                         weight(fy_, one - fx_), weight(fy_, fx_)};
        const int32_t excess = w.topLeft + w.topRight + w.bottomLeft + w.bottomRight - one;
        // Products instead of branches, which the fractions would make hard to predict.
        const bool right = fx_ > one / 2, bottom = fy_ > one / 2, left = !right, top = !bottom;
        return {w.topLeft - (top & left) * excess, w.topRight - (top & right) * excess,
                w.bottomLeft - (bottom & left) * excess, w.bottomRight - (bottom & right) * excess};
    }

    template <class Dst>
    Dst scaled(int64_t sum) const {
        const int64_t value = shift_ >= 1 ? (sum + (1 << (shift_ - 1))) >> shift_ : sum << -shift_;
        return static_cast<Dst>(std::min<int64_t>(value, std::numeric_limits<Dst>::max()));
    }

    int32_t fx_, fy_, shift_;
};

}  // namespace qvl
