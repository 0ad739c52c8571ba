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
        int64_t y = 0;
        if (oddRows_ == OddRows::ratio) {
            const float ratio = (1 - fractions_.y) / fractions_.y;
            for (; y + 2 <= size.height; y += 2) {
                const Src *top = src.row(y), *middle = src.row(y + 1), *bottom = src.row(y + 2);
                Dst *even = dst.row(y), *odd = dst.row(y + 1);
                eachLane(size.width, [=](auto lane, int64_t x) {
                    using F = decltype(lane);
                    const F shared = share<F>(middle + x, w.bottomLeft, w.bottomRight);
                    storeMean(even + x, share<F>(top + x, w.topLeft, w.topRight) + shared);
                    storeMean(odd + x, ratio * shared + share<F>(bottom + x, w.bottomLeft, w.bottomRight));
                });
            }
        }
        for (; y < size.height; ++y) {
            const Src *top = src.row(y), *bottom = src.row(y + 1);
            Dst* out = dst.row(y);
            eachLane(size.width, [=](auto lane, int64_t x) {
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

// For sources of bytes. Results are multiplied by 2^-scaleFactor, rounded halves up and saturated.
class Q14Bilinear {
  public:
    Q14Bilinear(Fractions fractions, int32_t scaleFactor)
        : fx_(toQ14(fractions.x)), fy_(toQ14(fractions.y)), shift_(bits + std::clamp(scaleFactor, -30, 17)) {}

    // Reads one column and one row more than it writes.
    template <class Dst>
    void block(View<const uint8_t> src, View<Dst> dst, Size size) const {
        const BilinearWeights<int32_t> w = weights();
        if (size.width >= 8 && shift_ >= 1) return simdBlock(src, dst, size, w);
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

    // Each weight is its truncated product plus 1. The first of the largest gives up what their sum has too
    // much.
    BilinearWeights<int32_t> weights() const {
        const auto weight = [](int32_t a, int32_t b) { return (a * b >> bits) + 1; };
        BilinearWeights<int32_t> w{weight(one - fy_, one - fx_), weight(one - fy_, fx_),
                                   weight(fy_, one - fx_), weight(fy_, fx_)};
        int32_t* largest = &w.topLeft;
        for (int32_t* other : {&w.bottomLeft, &w.topRight, &w.bottomRight}) {
            if (*other > *largest) largest = other;
        }
        *largest -= w.topLeft + w.topRight + w.bottomLeft + w.bottomRight - one;
        return w;
    }

    template <class Dst>
    Dst scaled(int64_t sum) const {
        const int64_t value = shift_ >= 1 ? (sum + (1 << (shift_ - 1))) >> shift_ : sum << -shift_;
        return static_cast<Dst>(std::min<int64_t>(value, std::numeric_limits<Dst>::max()));
    }

    // Eight results at a time. The last eight of a row overlap those before them.
    template <class Dst>
    void simdBlock(View<const uint8_t> src, View<Dst> dst, Size size, BilinearWeights<int32_t> w) const {
        const __m128i topWeights = _mm_set1_epi32(w.topLeft | w.topRight << 16);
        const __m128i bottomWeights = _mm_set1_epi32(w.bottomLeft | w.bottomRight << 16);
        const __m128i half = _mm_set1_epi32(1 << (shift_ - 1)), shift = _mm_cvtsi32_si128(shift_);
        // Each widens five of eight bytes to four pairs of neighbours.
        const __m128i firstPairs = _mm_setr_epi8(0, -1, 1, -1, 1, -1, 2, -1, 2, -1, 3, -1, 3, -1, 4, -1);
        const __m128i lastPairs = _mm_setr_epi8(3, -1, 4, -1, 4, -1, 5, -1, 5, -1, 6, -1, 6, -1, 7, -1);
        const auto fourResults = [&](const uint8_t* top, const uint8_t* bottom, __m128i pairs) {
            const __m128i topShare = _mm_madd_epi16(_mm_shuffle_epi8(_mm_loadu_si64(top), pairs), topWeights);
            const __m128i bottomShare =
                _mm_madd_epi16(_mm_shuffle_epi8(_mm_loadu_si64(bottom), pairs), bottomWeights);
            return _mm_sra_epi32(_mm_add_epi32(_mm_add_epi32(topShare, half), bottomShare), shift);
        };
        for (int64_t y = 0; y < size.height; ++y) {
            const uint8_t *top = src.row(y), *bottom = src.row(y + 1);
            Dst* out = dst.row(y);
            const auto eightResults = [&](int64_t x) {
                storeEight(out + x, fourResults(top + x, bottom + x, firstPairs),
                           fourResults(top + x + 1, bottom + x + 1, lastPairs));
            };
            for (int64_t x = 0; x < size.width - 8; x += 8) eightResults(x);
            eightResults(size.width - 8);
        }
    }

    static void storeEight(uint8_t* p, __m128i low, __m128i high) {
        const __m128i words = _mm_packs_epi32(low, high);
        _mm_storeu_si64(p, _mm_packus_epi16(words, words));
    }
    static void storeEight(uint16_t* p, __m128i low, __m128i high) { storeAt(p, packU16(low, high)); }

    int32_t fx_, fy_, shift_;
};

}  // namespace qvl
