// A larger level at any rate and with any kernel. Each source row is widened once into a ring; a destination
// row is the weighted sum of a few such rows. Sums run in the order of the samples, which decides last bits.
//
// 8u works in fixed point: a widened row holds pixel values times 2^7, a finished sum has 22 fraction bits.
#pragma once

#include <algorithm>
#include <span>

#include "core/work_buffer.h"
#include "image/border.h"
#include "pyramid/up_weights.h"
#include "simd/lanes.h"

namespace qvl {

template <class T, int C>
class UpPipeline {
  public:
    // The table of columns counts samples in 16 bits, to fit the reported size of a state.
    static constexpr int mostTaps = UINT16_MAX;

    // Takes the tables and rows for these sizes.
    UpPipeline(WorkBuffer& work, LayerKernel kernel, Size src, int64_t dstWidth)
        : kernel_(kernel), dstWidth_(dstWidth), ringRows_(std::min<int64_t>(kernel.size, src.height)) {
        const Bytes samples = Bytes(src.width) + (kernel.size - 1);
        columns_ = work.take<Column>(dstWidth);
        weights_ = work.take<float>(samples * kernel.size);
        roundings_ = work.take<float>(is8u ? samples : 0);
        padded_ = work.take<float>(samples * C + spareLanes);
        ring_ = takeRows<float>(work, ringRows_, Bytes(dstWidth) * C + spareLanes);
        rowInSlot_ = work.take<int64_t>(ringRows_);
        terms_ = work.take<RowTerm>(kernel.size);
    }

    // The axes have the size of the source and one of the mirroring rules.
    void run(View<const T> src, const Axis& across, const Axis& down, float rate,
             TapInterpolation interpolation, View<T> dst, int64_t dstHeight) const {
        tabulateColumns(UpWeights(kernel_, rate, interpolation, across.size), across.size);
        std::fill_n(rowInSlot_, ringRows_, Axis::none);
        const bool sharpens = *std::min_element(kernel_.taps, kernel_.taps + kernel_.size) < 0;

        UpWeights rows(kernel_, rate, interpolation, down.size);
        for (int64_t y = 0; y < dstHeight; ++y) {
            int count = 0;
            const float sum = rows.eachSample(y, [&](int64_t sample, float weight, bool isOnGrid) {
                terms_[count++] = {widenedRow(src, across, down.source(sample)), weight, isOnGrid};
            });
            if constexpr (!is8u) {
                addRows<float>(count, normalisingFactor(sum), dst.row(y));
            } else if (sharpens) {
                addRows<int64_t>(count, normalisingFactor(sum), dst.row(y));
            } else {
                addRows<int32_t>(count, normalisingFactor(sum), dst.row(y));
            }
        }
    }

  private:
    static constexpr bool is8u = std::is_same_v<T, uint8_t>;
    // A pixel is read and written as four lanes, whatever its channels.
    static constexpr int spareLanes = 4 - C;

    // A destination column. Its weights follow those of the column before in weights_.
    struct Column {
        float factor;
        uint16_t advance;  // from the first sample of the column before to its own
        uint16_t samples;
    };

    struct RowTerm {
        const float* row;
        float weight;
        bool isOnGrid;
    };

    static float normalisingFactor(float sumOfWeights) {
        return countsAsZero(sumOfWeights) ? sumOfWeights : (is8u ? 32768.0f : 1.0f) / sumOfWeights;
    }

    void tabulateColumns(UpWeights columns, int64_t srcWidth) const {
        const int radius = kernel_.radius();
        float* nextWeight = weights_;
        int64_t first = -radius;
        for (int64_t x = 0; x < dstWidth_; ++x) {
            Column column{};
            const float sum = columns.eachSample(x, [&](int64_t sample, float weight, bool) {
                if (column.samples == 0) {
                    column.advance = static_cast<uint16_t>(sample - first);
                    first = sample;
                }
                ++column.samples;
                *nextWeight++ = weight;
            });
            column.factor = normalisingFactor(sum);
            columns_[x] = column;
        }
        if constexpr (is8u) {
            // Off the grid a product is rounded by adding a half and truncating. The float just below a half
            // does that without the sum itself rounding up.
            for (int64_t sample = -radius; sample < srcWidth + radius; ++sample) {
                roundings_[sample + radius] = columns.isOnGrid(sample) ? 0 : 0.49999997f;
            }
        }
    }

    // Source row y at the destination's width, from the ring or made now.
    const float* widenedRow(View<const T> src, const Axis& across, int64_t y) const {
        const int64_t slot = y % ringRows_;
        if (rowInSlot_[slot] != y) {
            pad(src.row(y), across);
            widenPadded(ring_.row(slot));
            rowInSlot_[slot] = y;
        }
        return ring_.row(slot);
    }

    // The row as floats, with the kernel's radius of mirrored pixels at each end.
    void pad(const T* row, const Axis& across) const {
        const int64_t radius = kernel_.radius();
        float* inside = padded_ + C * radius;
        std::copy_n(row, C * across.size, inside);
        for (int64_t i = 1; i <= radius; ++i) {
            for (const int64_t x : {-i, across.size - 1 + i})
                std::copy_n(row + C * across.source(x), C, inside + C * x);
        }
        std::fill_n(inside + C * (across.size + radius), spareLanes, 0.0f);
    }

    void widenPadded(float* out) const {
        const float* weight = weights_;
        const float* const padded = padded_;
        const float* const roundings = roundings_;
        int64_t first = 0;
        for (const Column column : std::span(columns_, dstWidth_)) {
            first += column.advance;
            const auto product = [&](int i) { return load<F4>(padded + C * (first + i)) * weight[i]; };
            if constexpr (is8u) {
                __m128i sum = _mm_setzero_si128();
                for (int i = 0; i < column.samples; ++i)
                    sum = _mm_add_epi32(sum, _mm_cvttps_epi32(product(i) + roundings[first + i]));
                const __m128i scaled = _mm_cvttps_epi32(_mm_cvtepi32_ps(sum) * column.factor + 128.0f);
                storeFloats(out, _mm_cvtepi32_ps(_mm_srai_epi32(scaled, 8)));
            } else {
                F4 sum = _mm_setzero_ps();
                for (int i = 0; i < column.samples; ++i) sum += product(i);
                storeFloats(out, sum * column.factor);
            }
            weight += column.samples;
            out += C;
        }
    }

    // Writes the sum of the first `count` terms, a block at a time. Integer products are exact on the grid,
    // and truncated off it.
    template <class Sum>
    void addRows(int count, float factor, T* dst) const {
        constexpr int64_t blockSize = 512;
        for (int64_t x = 0; x < C * dstWidth_; x += blockSize) {
            const int64_t n = std::min(blockSize, C * dstWidth_ - x);
            Sum sums[blockSize];
            std::fill_n(sums, n, Sum{0});
            for (const RowTerm term : std::span(terms_, count)) {
                const float* row = term.row + x;
                if (term.isOnGrid) {
                    for (int64_t i = 0; i < n; ++i)
                        sums[i] += static_cast<Sum>(row[i]) * static_cast<Sum>(term.weight);
                } else {
                    for (int64_t i = 0; i < n; ++i) sums[i] += static_cast<Sum>(row[i] * term.weight);
                }
            }
            for (int64_t i = 0; i < n; ++i) dst[x + i] = toPixel(static_cast<float>(sums[i]) * factor);
        }
    }

    // 8u rounds halves up, 16u truncates.
    static T toPixel(float value) {
        if constexpr (std::is_same_v<T, float>) {
            return value;
        } else {
            return static_cast<T>(clampTo<T>(is8u ? (value + 0x1p21f) * 0x1p-22f : value));
        }
    }

    LayerKernel kernel_;
    int64_t dstWidth_, ringRows_;
    Column* columns_;
    float* weights_;
    float* roundings_;  // 8u: what is added to the products of each sample of a padded row
    float* padded_;
    View<float> ring_;  // source row y in slot y % ringRows_
    int64_t* rowInSlot_;
    RowTerm* terms_;  // of the destination row being made
};

}  // namespace qvl
