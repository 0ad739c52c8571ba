// A larger level at any rate and with any kernel. Each source row is widened once into a ring; a destination
// row is the weighted sum of a few such rows. Sums run in the order of the samples, which decides last bits.
//
// 8u works in fixed point: a widened row holds pixel values times 2^7, a finished sum has 22 fraction bits.
#pragma once

#include <algorithm>
#include <bit>
#include <span>

#include "pyramid/up_widen.h"

namespace qvl {

template <class T, int C>
class UpPipeline {
  public:
    // Takes the tables and rows for these sizes.
    UpPipeline(WorkBuffer& work, LayerKernel kernel, Size src, int64_t dstWidth)
        : kernel_(kernel), widener_(work, kernel, src, dstWidth), rowLength_((Bytes(dstWidth) * C).count) {
        // The rows under the kernel may begin at the last row of a group.
        const int group = widener_.rowsAtOnce();
        ringRows_ = std::min((Bytes(kernel.size) + (group - 1)).roundedUp(group).count, src.height);
        ring_ = takeRows<float>(work, ringRows_, rowLength_);
        rowInSlot_ = work.take<int64_t>(ringRows_);
        terms_ = work.take<RowTerm>(Bytes(kernel.size) * (is8u ? mostPieces : 1));
    }

    // The axes have the size of the source and one of the mirroring rules.
    void run(View<const T> src, const Axis& across, const Axis& down, float rate,
             TapInterpolation interpolation, View<T> dst, int64_t dstHeight) const {
        const float rowBound =
            widener_.tabulate(UpWeights(kernel_, rate, interpolation, across.size), across.size);
        const bool usesSimd = !is8u || fitsSimd(rowBound);
        std::fill_n(rowInSlot_, ringRows_, Axis::none);

        UpWeights weights(kernel_, rate, interpolation, down.size);
        for (int64_t y = 0; y < dstHeight; ++y) {
            RowTerm* end = terms_;
            const float sum = weights.eachSample(y, [&](int64_t sample, float weight, bool isOnGrid) {
                const float* row = widenedRow(src, across, down.size, down.source(sample));
                if (is8u && usesSimd && isOnGrid) {
                    end = writeExactPieces(end, row, weight);
                } else {
                    *end++ = {row, weight, isOnGrid};
                }
            });
            const Terms terms(terms_, end);
            const float factor = upNormalisingFactor<T>(sum);
            if (usesSimd && rowLength_ >= 16) {
                addInSimd(terms, factor, dst.row(y));
            } else {
                addSingly(terms, factor, dst.row(y));
            }
        }
    }

  private:
    static constexpr bool is8u = std::same_as<T, uint8_t>;
    using Widener = RowWidener<T, C>;

    struct RowTerm {
        const float* row;
        float weight;
        bool isOnGrid;
    };
    using Terms = std::span<const RowTerm>;

    // Source row y at the destination's width, from the ring or made now with the other rows of its group.
    const float* widenedRow(View<const T> src, const Axis& across, int64_t height, int64_t y) const {
        if (rowInSlot_[y % ringRows_] != y) {
            const int group = widener_.rowsAtOnce();
            typename Widener::SourceRows rows{};
            typename Widener::WidenedRows widened{};
            for (int i = 0; i < group; ++i) {
                const int64_t row = std::min(y - y % group + i, height - 1), slot = row % ringRows_;
                rows[i] = src.row(row);
                widened[i] = ring_.row(slot);
                rowInSlot_[slot] = row;
            }
            widener_.widen(rows, across, widened);
        }
        return ring_.row(y % ringRows_);
    }

    // On the grid an 8u product is exact, but SSSE3 multiplies 32-bit integers slowly. A float product of 17
    // by 7 bits is exact as well, so a weight of up to 21 bits is cut into pieces of 7 bits. Most need one.
    static constexpr int rowBits = 17, pieceBits = 7, mostPieces = 3;

    // Whether 8u rows and weights have so few bits, and their sums fit an int32.
    bool fitsSimd(float rowBound) const {
        const double weightBound = kernel_.absoluteSum();
        return rowBound < (1 << rowBits) && weightBound < (1 << pieceBits * mostPieces) &&
               rowBound * weightBound < 2e9;
    }

    static RowTerm* writeExactPieces(RowTerm* terms, const float* row, float weight) {
        while (weight != 0) {
            const float piece = std::bit_cast<float>(std::bit_cast<uint32_t>(weight) >> rowBits << rowBits);
            *terms++ = {row, piece, true};
            weight -= piece;
        }
        return terms;
    }

    // Sixteen elements at a time; the last sixteen may overlap those before. 8u products are truncated.
    void addInSimd(Terms terms, float factor, T* dst) const {
        const int64_t length = rowLength_;
        for (int64_t next = 0; next < length; next += 16) {
            const int64_t x = std::min(next, length - 16);
            if constexpr (is8u) {
                __m128i sums[4] = {};
                for (const RowTerm& term : terms) {
                    const F16 products = load<F16>(term.row + x) * term.weight;
                    for (int i = 0; i < 4; ++i)
                        sums[i] = _mm_add_epi32(sums[i], _mm_cvttps_epi32(products.v[i]));
                }
                storeTruncated(
                    dst + x, F16::each([&](int i) { return pixelValue(_mm_cvtepi32_ps(sums[i]), factor); }));
            } else {
                F16 sums{};
                for (const RowTerm& term : terms) sums = sums + load<F16>(term.row + x) * term.weight;
                storeTruncated(dst + x, pixelValue(sums, factor));
            }
        }
    }

    // The same for short rows, and for 8u with any weights.
    void addSingly(Terms terms, float factor, T* dst) const {
        using Sum = std::conditional_t<is8u, int64_t, float>;
        for (int64_t x = 0; x < rowLength_; ++x) {
            Sum sum = 0;
            for (const RowTerm& term : terms) {
                sum += term.isOnGrid ? static_cast<Sum>(term.row[x]) * static_cast<Sum>(term.weight)
                                     : static_cast<Sum>(term.row[x] * term.weight);
            }
            storeTruncated(dst + x, pixelValue(static_cast<float>(sum), factor));
        }
    }

    // The pixel value of a sum, before it is truncated: 8u rounds halves up, 16u does not round.
    template <class F>
    static F pixelValue(F sum, float factor) {
        if constexpr (is8u) {
            return (sum * factor + 0x1p21f) * 0x1p-22f;
        } else {
            return sum * factor;
        }
    }

    LayerKernel kernel_;
    Widener widener_;
    int64_t rowLength_, ringRows_;
    View<float> ring_;  // source row y in slot y % ringRows_
    int64_t* rowInSlot_;
    RowTerm* terms_;  // of the destination row being made
};

}  // namespace qvl
