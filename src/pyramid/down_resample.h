// From smoothed rows to the rows of the smaller level. For integer pixels the rows hold eighths.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/unaligned.h"
#include "simd/lanes.h"
#include "vector/rounding.h"

namespace qvl {

// Where a destination row or column lies in the source: `fraction` of the way from `index` to the next.
struct SourcePosition {
    int64_t index;
    float fraction;

    SourcePosition(int64_t destination, float rate) {
        const float position = static_cast<float>(destination) * rate;
        index = static_cast<int64_t>(position);
        fraction = position - static_cast<float>(index);
    }
};

// Linear interpolation. Eighths are rounded after each direction: this adds a half, and the caller truncates.
template <class T, class F, class Fraction>
F interpolateLevel(F first, F second, Fraction fraction) {
    if constexpr (std::same_as<T, float>) {
        return first * (1.0f - fraction) + second * fraction;
    } else {
        return (second * fraction + 0.5f) + first * (1.0f - fraction);
    }
}

// Stores value(lane, i) for the elements of a row, as eachLane calls it: floats as they are, eighths
// truncated and then rounded to pixels, halves up.
template <class T, class Value>
void storeLevelValues(T* dst, int64_t count, Value value) {
    if constexpr (std::same_as<T, float>) {
        eachLane(count, [=](auto lane, int64_t i) { storeFloats(dst + i, value(lane, i)); });
    } else {
        const auto fourPixels = [=](int64_t i) {
            return _mm_srai_epi32(_mm_add_epi32(_mm_cvttps_epi32(value(F4{}, i)), _mm_set1_epi32(4)), 3);
        };
        int64_t i = 0;
        for (; i + 16 <= count; i += 16)
            storeSaturated(dst + i, fourPixels(i), fourPixels(i + 4), fourPixels(i + 8), fourPixels(i + 12));
        for (; i < count; ++i) {
            const int32_t pixel = (static_cast<int32_t>(value(0.0f, i)) + 4) >> 3;
            dst[i] = saturated<T>(pixel);
        }
    }
}

template <class T>
void storeLevelRow(const float* row, int64_t count, T* dst) {
    storeLevelValues(dst, count, [=](auto lane, int64_t i) { return load<decltype(lane)>(row + i); });
}

template <class T>
void storeBetweenRows(const float* upper, const float* lower, float fraction, int64_t count, T* dst) {
    storeLevelValues(dst, count, [=](auto lane, int64_t i) {
        using F = decltype(lane);
        return interpolateLevel<T>(load<F>(upper + i), load<F>(lower + i), fraction);
    });
}

// Pixels 0, 2, 4, ... of a row.
template <int C>
void takeEvenPixels(const float* __restrict row, int64_t dstWidth, float* __restrict out) {
    for (int64_t x = 0; x < dstWidth; ++x) {
        for (int c = 0; c < C; ++c) out[x * C + c] = row[2 * x * C + c];
    }
}

// Brings rows to the destination's width.
template <class T, int C>
class RowResampler {
  public:
    // `indices` is scratch for one entry per destination column.
    RowResampler(int64_t srcWidth, int64_t dstWidth, float rate, int32_t* indices)
        : srcWidth_(srcWidth), dstWidth_(dstWidth), rate_(rate), indices_(indices) {
        // The SIMD loop uses 32-bit indices, and stays a pixel away from the ends of both rows.
        simdWidth_ = srcWidth <= INT32_MAX ? dstWidth - 1 : 0;
        while (simdWidth_ > 0 && SourcePosition(simdWidth_ - 1, rate).index + 2 >= srcWidth) --simdWidth_;
        simdWidth_ -= simdWidth_ % 4;
        for (int64_t x = 0; x < simdWidth_; ++x)
            indices[x] = static_cast<int32_t>(SourcePosition(x, rate).index);
    }

    void resample(const float* row, float* out) const {
        resampleInSimd(row, indices_, rate_, simdWidth_, out);
        for (int64_t x = simdWidth_; x < dstWidth_; ++x) {
            const SourcePosition at(x, rate_);
            const float* pixel = row + at.index * C;
            const bool hasNeighbour = at.index + 1 < srcWidth_;
            for (int c = 0; c < C; ++c)
                out[x * C + c] = hasNeighbour ? between(pixel[c], pixel[c + C], at.fraction) : pixel[c];
        }
    }

  private:
    static float truncated(float v) { return static_cast<float>(static_cast<int32_t>(v)); }
    static F4 truncated(F4 v) { return _mm_cvtepi32_ps(_mm_cvttps_epi32(v)); }

    template <class F, class Fraction>
    static F between(F first, F second, Fraction fraction) {
        const F value = interpolateLevel<T>(first, second, fraction);
        return std::same_as<T, float> ? value : truncated(value);
    }

    // A register holds four pixels of one channel, or one pixel of three and a lane that is overwritten next.
    static void resampleInSimd(const float* row, const int32_t* indices, float rate, int64_t count,
                               float* out) {
        __m128i columns = _mm_setr_epi32(0, 1, 2, 3);
        for (int64_t x = 0; x < count; x += 4) {
            const F4 fraction =
                _mm_cvtepi32_ps(columns) * rate - _mm_cvtepi32_ps(loadAt<__m128i>(indices + x));
            if constexpr (C == 1) {
                const auto neighbours = [&](int i) { return loadAt<double>(row + indices[x + i]); };
                const F4 low = _mm_castpd_ps(_mm_setr_pd(neighbours(0), neighbours(1)));
                const F4 high = _mm_castpd_ps(_mm_setr_pd(neighbours(2), neighbours(3)));
                const F4 first = _mm_shuffle_ps(low, high, _MM_SHUFFLE(2, 0, 2, 0));
                const F4 second = _mm_shuffle_ps(low, high, _MM_SHUFFLE(3, 1, 3, 1));
                storeFloats(out + x, between(first, second, fraction));
            } else {
                for (int i = 0; i < 4; ++i) {
                    const float* pixel = row + int64_t{C} * indices[x + i];
                    storeFloats(out + (x + i) * C,
                                between(load<F4>(pixel), load<F4>(pixel + C), fraction[i]));
                }
            }
            columns = _mm_add_epi32(columns, _mm_set1_epi32(4));
        }
    }

    int64_t srcWidth_, dstWidth_, simdWidth_;
    float rate_;
    const int32_t* indices_;
};

}  // namespace qvl
