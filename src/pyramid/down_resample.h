// From smoothed rows to the rows of the smaller level. For integer pixels the rows hold eighths.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/unaligned.h"
#include "simd/lanes.h"
#include "simd/simd.h"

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

inline float wholePart(float v) { return static_cast<float>(static_cast<int32_t>(v)); }
inline F4 wholePart(F4 v) { return _mm_cvtepi32_ps(_mm_cvttps_epi32(v)); }

// Linear interpolation. Eighths are rounded to whole numbers after each direction.
template <class T, class F, class Fraction>
F interpolateLevel(F first, F second, Fraction fraction) {
    if constexpr (std::is_same_v<T, float>) {
        return first * (1.0f - fraction) + second * fraction;
    } else {
        return wholePart((second * fraction + 0.5f) + first * (1.0f - fraction));
    }
}

// Stores floats as they are, and eighths as pixels, halves rounded up.
template <class T, class F>
void storeLevelPixels(T* dst, F value) {
    if constexpr (std::is_same_v<T, float>) {
        storeFloats(dst, value);
    } else {
        storeTruncated(dst, (value + 4.0f) * 0.125f);
    }
}

template <class T>
void storeLevelRow(const float* row, int64_t count, T* dst) {
    eachLane(count, [=](auto lane, int64_t i) { storeLevelPixels(dst + i, load<decltype(lane)>(row + i)); });
}

template <class T>
void storeBetweenRows(const float* upper, const float* lower, float fraction, int64_t count, T* dst) {
    eachLane(count, [=](auto lane, int64_t i) {
        using F = decltype(lane);
        storeLevelPixels(dst + i, interpolateLevel<T>(load<F>(upper + i), load<F>(lower + i), fraction));
    });
}

// Pixels 0, 2, 4, ... of a row.
template <int C>
void takeEvenPixels(const float* __restrict row, int64_t dstWidth, float* __restrict out) {
    for (int64_t x = 0; x < dstWidth; ++x) {
        for (int c = 0; c < C; ++c) out[x * C + c] = row[2 * x * C + c];
    }
}

// Interpolates the first pixels of a row in vectors, `count` at most, and returns how many it has done. A
// vector holds four pixels of one channel, or one pixel of three and an element that is overwritten later.
template <class T, int C>
int64_t resampleInVectors(const float* row, float rate, int64_t count, float* out) {
    int64_t x = 0;
    for (__m128i columns = _mm_setr_epi32(0, 1, 2, 3); x + 4 <= count; x += 4) {
        const F4 position = _mm_cvtepi32_ps(columns) * rate;
        const auto index = reinterpret_cast<Simd<uint32_t>>(_mm_cvttps_epi32(position));
        const F4 fraction = position - wholePart(position);
        if constexpr (C == 1) {
            const auto neighbours = [&](int i) { return loadAt<double>(row + index[i]); };
            const F4 low = _mm_castpd_ps(_mm_setr_pd(neighbours(0), neighbours(1)));
            const F4 high = _mm_castpd_ps(_mm_setr_pd(neighbours(2), neighbours(3)));
            const F4 first = _mm_shuffle_ps(low, high, _MM_SHUFFLE(2, 0, 2, 0));
            const F4 second = _mm_shuffle_ps(low, high, _MM_SHUFFLE(3, 1, 3, 1));
            storeFloats(out + x, interpolateLevel<T>(first, second, fraction));
        } else {
            for (int i = 0; i < 4; ++i) {
                const float* pixel = row + int64_t{C} * index[i];
                storeFloats(out + (x + i) * C,
                            interpolateLevel<T>(load<F4>(pixel), load<F4>(pixel + C), fraction[i]));
            }
        }
        columns = _mm_add_epi32(columns, _mm_set1_epi32(4));
    }
    return x;
}

// A row at the destination's width. Beyond the last source pixel there is nothing to interpolate with.
template <class T, int C>
void resampleLevelRow(const float* row, int64_t srcWidth, float rate, int64_t dstWidth, float* out) {
    // Vectors hold 32-bit indices and stay a pixel away from the ends of both rows.
    int64_t inner = srcWidth <= INT32_MAX ? dstWidth - 1 : 0;
    while (inner > 0 && SourcePosition(inner - 1, rate).index + 2 >= srcWidth) --inner;

    for (int64_t x = resampleInVectors<T, C>(row, rate, inner, out); x < dstWidth; ++x) {
        const SourcePosition at(x, rate);
        const float* pixel = row + at.index * C;
        for (int c = 0; c < C; ++c) {
            out[x * C + c] =
                at.index + 1 < srcWidth ? interpolateLevel<T>(pixel[c], pixel[c + C], at.fraction) : pixel[c];
        }
    }
}

}  // namespace qvl
