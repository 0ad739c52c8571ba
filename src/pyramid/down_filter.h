// The smoothing before a level shrinks: the pass along a row, and the pass down a window of such rows.
//
// Rows are floats for every pixel type. For integer pixels they hold whole numbers, which floats represent
// exactly: fixed-point sums after the first pass, eighths of a pixel value after the second.
#pragma once

#include <functional>

#include "core/unaligned.h"
#include "filter/sums.h"
#include "filter/window.h"
#include "pyramid/layer.h"

namespace qvl {

// The fixed point of integer pixels. The taps add up to 2^tapBits; the sums of the two passes are divided by
// 2^rowShift and 2^columnShift, which leaves three fraction bits.
template <class T>
struct DownFixedPoint {
    static constexpr bool is8u = std::same_as<T, uint8_t>;
    static constexpr int tapBits = is8u ? 13 : 12, rowShift = is8u ? 8 : 10, columnShift = is8u ? 15 : 11;

    // Eighths saturate here: 8u as an int16, 16u far beyond any pixel and safely within an int32.
    static constexpr float lowest = is8u ? -32768 : -0x1p30f, highest = is8u ? 32767 : 0x1p30f;
};

// The products of a symmetric kernel with the pixels under it; pixel(j) lies under tap j.
template <class Taps, class PixelAt>
struct SymmetricTerms {
    const Taps& taps;
    PixelAt pixel;

    int radius() const { return static_cast<int>(taps.size()) / 2; }
    auto single(int offset) const { return taps[radius() + offset] * pixel(radius() + offset); }
    auto centre() const { return single(0); }
    auto pair(int distance) const {
        return taps[radius() + distance] * (pixel(radius() - distance) + pixel(radius() + distance));
    }
};

// The orders in which the terms are added. They decide the last bit of a result.
template <int C>
struct FloatRowOrder {
    template <class Taps, class PixelAt>
    auto operator()(const Taps& taps, PixelAt pixel) const {
        const SymmetricTerms<Taps, PixelAt> term{taps, pixel};
        const int radius = term.radius();
        if constexpr (C == 1) {
            auto sum = term.centre() + term.pair(1);
            if (radius >= 3) sum = sum + term.pair(3);
            if (radius >= 2) sum = sum + term.pair(2);
            for (int j = radius; j >= 4; --j) sum = sum + term.pair(j);
            return sum;
        } else {
            if (radius == 1) return (term.centre() + term.single(-1)) + term.single(1);
            auto sum = term.centre() + (term.pair(1) + term.pair(2));
            for (int j = radius; j >= 3; --j) sum = sum + term.pair(j);
            return sum;
        }
    }
};
struct FloatColumnOrder {
    template <class Taps, class PixelAt>
    auto operator()(const Taps& taps, PixelAt pixel) const {
        const SymmetricTerms<Taps, PixelAt> term{taps, pixel};
        if (term.radius() == 1) return term.centre() + term.pair(1);
        if (term.radius() == 2) return (term.centre() + term.pair(1)) + term.pair(2);
        auto sum = term.centre() + (term.pair(1) + (term.pair(2) + term.pair(3)));
        for (int j = 4; j <= term.radius(); ++j) sum = sum + term.pair(j);
        return sum;
    }
};
struct FixedPointColumnOrder {
    template <class Taps, class PixelAt>
    auto operator()(const Taps& taps, PixelAt pixel) const {
        const SymmetricTerms<Taps, PixelAt> term{taps, pixel};
        if (term.radius() == 2) return (term.pair(2) + term.pair(1)) + term.centre();
        auto sum = term.centre();
        for (int j = 1; j <= term.radius(); ++j) sum = sum + term.pair(j);
        return sum;
    }
};

// Stores finish(sum) for elements 0 .. count - 1; under(j) points to the values under tap j.
template <class Taps, class Under, class Order, class Finish>
void storeSymmetricSums(Taps taps, int size, int64_t count, Under under, Order order, Finish finish,
                        float* out) {
    eachSum(taps, size, count, under, order, [=](int64_t i, auto sum) { storeFloats(out + i, finish(sum)); });
}

// Both passes for pixels of C elements of type T. They are flattened, so that taps and row pointers stay in
// registers.
template <class T, int C>
class DownFilter {
  public:
    // A source that the kernel covers in one direction is small, and rounds by rules of its own.
    DownFilter(LayerKernel kernel, bool isSmall)
        : kernel_(kernel), isSmall_(isSmall), usesSimd_(!isSmall && kernel.absoluteSum() <= INT16_MAX) {}

    // Writes `count` elements; `pixels` begins under tap 0 of the first.
    [[gnu::flatten]] void alongRow(const T* pixels, int64_t count, float* out) const {
        if constexpr (std::same_as<T, float>) {
            const auto columns = [=](int64_t j) { return pixels + j * C; };
            storeSymmetricSums(kernel_.taps, kernel_.size, count, columns, FloatRowOrder<C>{},
                               std::identity{}, out);
        } else if (count >= 8 && usesSimd_) {
            withTaps(kernel_.taps, kernel_.size, [=](auto taps) { rowInSimd(taps, pixels, count, out); });
        } else {
            for (int64_t i = 0; i < count; ++i) out[i] = static_cast<float>(rowSum(pixels + i));
        }
    }

    // The same for floats at every second pixel; `count` is in pixels.
    [[gnu::flatten]] void atEverySecondPixel(const float* pixels, int64_t count, float* out) const {
        withTaps(kernel_.taps, kernel_.size, [=](auto taps) {
            const int lastTap = static_cast<int>(taps.size()) - 1;
            int64_t x = 0;
            if constexpr (C == 1) {
                for (; x + 4 <= count; x += 4) {
                    const auto underTap = [=](int j) {
                        return everySecondFloat(pixels + 2 * x + j, j % 2 == 1 || j == lastTap);
                    };
                    storeFloats(out + x, FloatRowOrder<C>{}(taps, underTap));
                }
            } else {
                // The fourth lane belongs to the next pixel, so the last one is left out.
                for (; x + 1 < count; ++x) {
                    const auto underTap = [=](int j) { return load<F4>(pixels + (2 * x + j) * C); };
                    storeFloats(out + x * C, FloatRowOrder<C>{}(taps, underTap));
                }
            }
            for (; x < count; ++x) {
                for (int c = 0; c < C; ++c) {
                    out[x * C + c] =
                        FloatRowOrder<C>{}(taps, [=](int j) { return pixels[(2 * x + j) * C + c]; });
                }
            }
        });
    }

    // Writes a whole row of `count` elements.
    [[gnu::flatten]] void downColumns(Window<float> window, int64_t count, float* out) const {
        const auto rows = [=](int j) -> const float* { return window[j]; };
        if constexpr (std::same_as<T, float>) {
            storeSymmetricSums(kernel_.taps, kernel_.size, count, rows, FloatColumnOrder{}, std::identity{},
                               out);
        } else {
            const int64_t grouped = isSmall_ ? 0 : count - count % 8;
            const int64_t simdCount = usesSimd_ ? grouped : 0;
            // Scaling the taps by a power of two gives the same bits as scaling their sum.
            const ScaledTaps<float> taps{kernel_.taps, columnScale};
            storeSymmetricSums(taps, kernel_.size, simdCount, rows, FixedPointColumnOrder{}, NearestWhole{},
                               out);
            for (int64_t i = simdCount; i < count; ++i) out[i] = eighths(window, i, i < grouped);
        }
    }

  private:
    using FixedPoint = DownFixedPoint<T>;
    static constexpr float columnScale = 1.0f / (1 << FixedPoint::columnShift);

    // p[0], p[2], p[4] and p[6], out of the eight floats from p or from p - 1. The choice lets neighbouring
    // taps share their loads, and keeps the last tap inside the row.
    static F4 everySecondFloat(const float* p, bool fromBefore) {
        return fromBefore ? _mm_shuffle_ps(load<F4>(p - 1), load<F4>(p + 3), _MM_SHUFFLE(3, 1, 3, 1))
                          : _mm_shuffle_ps(load<F4>(p), load<F4>(p + 4), _MM_SHUFFLE(2, 0, 2, 0));
    }

    // For a small source each product is shifted, otherwise their sum.
    int64_t rowSum(const T* pixels) const {
        const int productShift = isSmall_ ? FixedPoint::rowShift : 0;
        int64_t sum = 0;
        for (int64_t j = 0; j < kernel_.size; ++j) {
            sum += static_cast<int64_t>(kernel_.taps[j]) * pixels[j * C] >> productShift;
        }
        return sum >> (FixedPoint::rowShift - productShift);
    }

    // The values of rowSum, eight at a time; the last eight may overlap those before.
    template <class Taps>
    static void rowInSimd(Taps taps, const T* pixels, int64_t count, float* out) {
        const int radius = static_cast<int>(taps.size()) / 2;
        int32_t sumBias = 0;
        for (int j = 0; j <= 2 * radius; ++j) sumBias += static_cast<int32_t>(taps[j]) * int16Bias<T>;

        for (int64_t next = 0; next < count; next += 8) {
            const int64_t i = std::min(next, count - 8);
            __m128i low = _mm_set1_epi32(sumBias), high = low;
            for (int64_t j = 0; j <= radius; ++j) {
                const __m128i tap = _mm_set1_epi16(static_cast<int16_t>(taps[j]));
                const __m128i left = loadAsInt16<8>(pixels + i + j * C);
                const __m128i right =
                    j < radius ? loadAsInt16<8>(pixels + i + (2 * radius - j) * C) : _mm_setzero_si128();
                low = _mm_add_epi32(low, _mm_madd_epi16(_mm_unpacklo_epi16(left, right), tap));
                high = _mm_add_epi32(high, _mm_madd_epi16(_mm_unpackhi_epi16(left, right), tap));
            }
            storeFloats(out + i, _mm_cvtepi32_ps(_mm_srai_epi32(low, FixedPoint::rowShift)));
            storeFloats(out + i + 4, _mm_cvtepi32_ps(_mm_srai_epi32(high, FixedPoint::rowShift)));
        }
    }

    struct NearestWhole {
        F4 operator()(F4 v) const { return _mm_cvtepi32_ps(_mm_cvtps_epi32(v)); }
        float operator()(float v) const { return std::nearbyint(v); }
        F16 operator()(F16 v) const {
            return F16::each([&](int i) { return (*this)(v.v[i]); });
        }
    };

    // Element i of a row. In whole groups of eight elements the sum is a float and halves round to even. In
    // the rest of the row halves round up, and the sum of more than five taps is exact. Small sources have no
    // groups and only exact sums, which round down for three channels.
    float eighths(const Window<float>& window, int64_t i, bool isGrouped) const {
        double sum = 0;
        if (isGrouped || (!isSmall_ && kernel_.size <= 5)) {
            const AnyTaps<const float*> taps{kernel_.taps, kernel_.size};
            sum = FixedPointColumnOrder{}(taps, [&](int j) { return window[j][i]; });
        } else {
            for (int j = 0; j < kernel_.size; ++j) sum += double{kernel_.taps[j]} * window[j][i];
        }
        const double scaled = sum * columnScale, half = isSmall_ && C == 3 ? 0 : 0.5;
        const double rounded = isGrouped ? std::nearbyint(scaled) : std::floor(scaled + half);
        return static_cast<float>(std::clamp<double>(rounded, FixedPoint::lowest, FixedPoint::highest));
    }

    LayerKernel kernel_;
    bool isSmall_;
    bool usesSimd_;  // integer taps fit 16 bits and their sums 32, and eighths do not saturate
};

}  // namespace qvl
