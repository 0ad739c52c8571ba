// The first pass of a larger level: source rows are brought to the destination's width.
//
// Neighbouring destination columns read different samples with different weights, but all rows do the same.
// So the four lanes of a register belong to four rows, which are interleaved before and separated afterwards.
#pragma once

#include <algorithm>
#include <array>

#include "core/float_control.h"
#include "core/work_buffer.h"
#include "image/border.h"
#include "pyramid/up_weights.h"
#include "simd/lanes.h"

namespace qvl {

// Widened rows are floats. For 8u they hold whole numbers, pixel values times 2^7.
template <class T, int C>
class RowWidener {
  public:
    // The table of columns counts samples in 16 bits, to fit the reported size of a state.
    static constexpr int mostTaps = UINT16_MAX;

    static constexpr int lanes = 4;
    using SourceRows = std::array<const T*, lanes>;
    using WidenedRows = std::array<float*, lanes>;

    // Takes the tables and the padded rows for these sizes.
    RowWidener(WorkBuffer& work, LayerKernel kernel, Size src, int64_t dstWidth)
        : radius_(kernel.radius()), dstWidth_(dstWidth), rowsAtOnce_(src.height >= 8 ? lanes : 1) {
        const Bytes samples = Bytes(src.width) + (kernel.size - 1);
        columns_ = work.take<Column>(dstWidth);
        weights_ = work.take<float>(samples * kernel.size);
        roundings_ = work.take<float>(is8u ? samples : 0);
        padded_ = work.take<float>(samples * C * rowsAtOnce_ + (lanes - rowsAtOnce_));
    }

    // The state of a source with less than eight rows is too small for four padded rows. It uses lane 0 only.
    int rowsAtOnce() const { return rowsAtOnce_; }

    // Fills the tables. For 8u, returns a bound on the magnitude of the widened values.
    float tabulate(UpWeights weights, int64_t srcWidth) const {
        float* nextWeight = weights_;
        int64_t first = -radius_;
        float bound = 0;
        for (int64_t x = 0; x < dstWidth_; ++x) {
            Column column{};
            float largestSum = 0;
            const float sum = weights.eachSample(x, [&](int64_t sample, float weight, bool) {
                if (column.samples == 0) {
                    column.advance = static_cast<uint16_t>(sample - first);
                    first = sample;
                }
                ++column.samples;
                *nextWeight++ = weight;
                largestSum += 255 * std::abs(weight) + 1;
            });
            column.factor = upNormalisingFactor<T>(sum);
            columns_[x] = column;
            bound = std::max(bound, largestSum * std::abs(column.factor) / 256 + 1);
        }
        if constexpr (is8u) {
            const float half = halfBeforeTruncating();
            for (int64_t sample = -radius_; sample < srcWidth + radius_; ++sample)
                roundings_[sample + radius_] = weights.isOnGrid(sample) ? 0 : half;
        }
        return bound;
    }

    // Widens the first rowsAtOnce() rows. The same row may be given more than once.
    void widen(SourceRows rows, const Axis& across, WidenedRows out) const {
        pad(rows, across);
        const int64_t stride = rowsAtOnce_;
        const float* weight = weights_;
        int64_t first = 0;

        constexpr int64_t blockWidth = 64;
        for (int64_t x = 0; x < dstWidth_; x += blockWidth) {
            const int64_t width = std::min(blockWidth, dstWidth_ - x);
            float block[blockWidth * C * lanes];
            for (int64_t i = 0; i < width; ++i) {
                const Column column = columns_[x + i];
                first += column.advance;
                sumColumn(column, first, stride, weight, block + i * C * lanes);
                weight += column.samples;
            }
            separate(block, C * width, out, C * x);
        }
    }

  private:
    static constexpr bool is8u = std::same_as<T, uint8_t>;

    // A destination column. Its weights follow those of the column before in weights_.
    struct Column {
        float factor;
        uint16_t advance;  // from the first sample of the column before to its own
        uint16_t samples;
    };

    // Off the grid an 8u product is rounded by adding a half and truncating. The float sum must not round up
    // to a whole number, so where it can round up, the float just below a half takes its place.
    static float halfBeforeTruncating() {
        const uint32_t mode = mxcsrGet() & _MM_ROUND_MASK;
        return mode == _MM_ROUND_NEAREST || mode == _MM_ROUND_UP ? 0.49999997f : 0.5f;
    }

    // Interleaves the rows as floats, with the kernel's radius of mirrored pixels at each end.
    void pad(SourceRows rows, const Axis& across) const {
        const int64_t count = C * across.size, pixelSize = C * rowsAtOnce_;
        float* inside = padded_ + pixelSize * radius_;
        if (rowsAtOnce_ == 1) {
            std::copy_n(rows[0], count, inside);
            std::fill_n(inside + count + C * radius_, lanes - 1, 0.0f);
        } else {
#pragma GCC ivdep
            for (int64_t e = 0; e < count; ++e) {
                for (int lane = 0; lane < lanes; ++lane) inside[e * lanes + lane] = rows[lane][e];
            }
        }
        for (int64_t i = 1; i <= radius_; ++i) {
            for (const int64_t x : {-i, across.size - 1 + i})
                std::copy_n(inside + pixelSize * across.source(x), pixelSize, inside + pixelSize * x);
        }
    }

    // Writes a register for each channel. The column begins at sample `first` of the padded rows.
    void sumColumn(Column column, int64_t first, int64_t stride, const float* weights, float* out) const {
        const float* samples = padded_ + first * C * stride;
        const auto product = [=](int i, int c) {
            return load<F4>(samples + (i * C + c) * stride) * weights[i];
        };
        if constexpr (is8u) {
            const float* roundings = roundings_ + first;
            __m128i sums[C] = {};
            for (int i = 0; i < column.samples; ++i) {
                for (int c = 0; c < C; ++c)
                    sums[c] = _mm_add_epi32(sums[c], _mm_cvttps_epi32(product(i, c) + roundings[i]));
            }
            for (int c = 0; c < C; ++c) {
                const __m128i scaled = _mm_cvttps_epi32(_mm_cvtepi32_ps(sums[c]) * column.factor + 128.0f);
                storeFloats(out + c * lanes, _mm_cvtepi32_ps(_mm_srai_epi32(scaled, 8)));
            }
        } else {
            F4 sums[C] = {};
            for (int i = 0; i < column.samples; ++i) {
                for (int c = 0; c < C; ++c) sums[c] += product(i, c);
            }
            for (int c = 0; c < C; ++c) storeFloats(out + c * lanes, sums[c] * column.factor);
        }
    }

    // Writes the lanes of `count` registers to their rows, from element `first` on.
    void separate(const float* registers, int64_t count, WidenedRows out, int64_t first) const {
        if (rowsAtOnce_ == 1) {
            for (int64_t e = 0; e < count; ++e) out[0][first + e] = registers[e * lanes];
        } else {
#pragma GCC ivdep
            for (int64_t e = 0; e < count; ++e) {
                for (int lane = 0; lane < lanes; ++lane) out[lane][first + e] = registers[e * lanes + lane];
            }
        }
    }

    int64_t radius_, dstWidth_;
    int rowsAtOnce_;
    Column* columns_;
    float* weights_;
    float* roundings_;  // 8u: what is added to the products of each sample of a padded row
    float* padded_;
};

}  // namespace qvl
