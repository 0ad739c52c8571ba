// The loop that makes a smaller level. Each source row is filtered once into a ring; only the rows that the
// destination reads are filtered down the columns and resampled, so a few rows stay in the cache.
#pragma once

#include "core/work_buffer.h"
#include "pyramid/down_filter.h"
#include "pyramid/down_fused.h"
#include "pyramid/down_resample.h"
#include "pyramid/layer_down_sizes.h"

namespace qvl {

template <class T, int C>
class DownPipeline {
  public:
    // Takes the rows for a source of this width.
    DownPipeline(WorkBuffer& work, LayerKernel kernel, int64_t srcWidth)
        : kernel_(kernel),
          width_(srcWidth),
          rowEnd_(work.take<T>(Bytes(C) * stretchScratch(srcWidth, kernel.size, kernel.radius()))),
          ring_(takeRows<float>(work, kernel.size, Bytes(C) * srcWidth).data),
          smoothed_(work.take<float>(Bytes(C) * srcWidth)),
          resampled_(takeRows<float>(work, 2, Bytes(C) * srcWidth)),
          indices_(work.take<int32_t>(srcWidth)) {}

    // `down` has the height of the source, and tells whether the rows above and below it are mirrored or lie
    // in memory. Columns are always mirrored.
    void run(View<const T> src, const Axis& down, float rate, View<T> dst, Size dstSize) const {
        if (!takesEverySecondPixel({width_, down.size}, rate, dstSize))
            return interpolate(src, down, rate, dst, dstSize);
        if constexpr (std::same_as<T, uint8_t> && C == 1) {
            if (!isSmall(down) && FusedHalving::serves(kernel_))
                return halveFused(src, down, dst, dstSize.width);
        }
        if constexpr (std::same_as<T, float>) {
            halveFloats(src, down, dst, dstSize.width);
        } else {
            halveIntegers(src, down, dst, dstSize.width);
        }
    }

  private:
    // Rates this close to 2 count as 2, as long as the level has half the size.
    static bool takesEverySecondPixel(Size src, double rate, Size dst) {
        return rate > 1.99998 && rate < 2.00002 && dst.width == src.width - src.width / 2 &&
               dst.height == src.height - src.height / 2;
    }

    bool isSmall(const Axis& down) const { return isSmallSource({width_, down.size}, kernel_.size); }

    // Calls filter(pixels, x, count) for the stretches of a row, its ends mirrored.
    template <class Filter>
    void eachMirroredStretch(const T* row, Filter filter) const {
        const T unusedBorderValue[C] = {};
        eachStretch<C>(row, {width_, QVL_BORDER_MIRROR}, kernel_.size, kernel_.radius(), unusedBorderValue,
                       rowEnd_, filter);
    }

    // Calls emit(y, window) for every source row, with the rows of `length` elements that filterRow(y, out)
    // has made around it.
    template <class Element, class FilterRow, class Emit>
    void eachFilteredWindow(const Axis& down, int64_t length, FilterRow filterRow, Emit emit) const {
        const int64_t rowSize = Bytes(length).roundedUp(WorkBuffer::alignment / sizeof(Element)).count;
        const auto noConstantRows = [](Element*) {};
        eachWindow(down, kernel_.size, reinterpret_cast<Element*>(ring_), rowSize, filterRow, noConstantRows,
                   emit);
    }

    // Calls use(y) with row y in smoothed_, for the rows that isWanted(y) asks for, from the top.
    template <class IsWanted, class Use>
    void eachSmoothedRow(View<const T> src, const Axis& down, IsWanted isWanted, Use use) const {
        const DownFilter<T, C> filter(kernel_, isSmall(down));
        const auto filterRow = [&](int64_t y, float* out) {
            eachMirroredStretch(src.row(y), [&](const T* pixels, int64_t x, int64_t count) {
                filter.alongRow(pixels, C * count, out + C * x);
            });
        };
        eachFilteredWindow<float>(down, C * width_, filterRow, [&](int64_t y, Window<float> window) {
            if (!isWanted(y)) return;
            filter.downColumns(window, C * width_, smoothed_);
            use(y);
        });
    }

    // Integer pixels are smoothed at the full width, as their rounding depends on the source column.
    void halveIntegers(View<const T> src, const Axis& down, View<T> dst, int64_t dstWidth) const {
        const auto isEven = [](int64_t y) { return y % 2 == 0; };
        eachSmoothedRow(src, down, isEven, [&](int64_t y) {
            takeEvenPixels<C>(smoothed_, dstWidth, resampled_.data);
            storeLevelRow(resampled_.data, C * dstWidth, dst.row(y / 2));
        });
    }

    void halveFloats(View<const T> src, const Axis& down, View<T> dst, int64_t dstWidth) const {
        const DownFilter<T, C> filter(kernel_, isSmall(down));
        const auto filterRow = [&](int64_t y, float* out) {
            eachMirroredStretch(src.row(y), [&](const T* pixels, int64_t x, int64_t count) {
                const int64_t first = (x + 1) / 2, end = (x + count + 1) / 2;
                filter.atEverySecondPixel(pixels + C * (x % 2), end - first, out + C * first);
            });
        };
        eachFilteredWindow<float>(down, C * dstWidth, filterRow, [&](int64_t y, Window<float> window) {
            if (y % 2 == 0) filter.downColumns(window, C * dstWidth, dst.row(y / 2));
        });
    }

    void halveFused(View<const T> src, const Axis& down, View<T> dst, int64_t dstWidth) const {
        const FusedHalving filter(kernel_);
        const auto filterRow = [&](int64_t y, int16_t* out) { filter.alongRow(src.row(y), width_, out); };
        eachFilteredWindow<int16_t>(down, dstWidth, filterRow, [&](int64_t y, Window<int16_t> window) {
            if (y % 2 == 0) filter.downColumns(window, width_, dst.row(y / 2));
        });
    }

    // Source row y is resampled into row y % 2 of resampled_; a destination row is written as soon as the
    // lower of its two rows is there.
    void interpolate(View<const T> src, const Axis& down, float rate, View<T> dst, Size dstSize) const {
        const int64_t count = C * dstSize.width;
        const RowResampler<T, C> resampler(width_, dstSize.width, rate, indices_);
        int64_t next = 0;
        const auto isWanted = [&](int64_t y) {
            return next < dstSize.height && y >= SourcePosition(next, rate).index;
        };
        eachSmoothedRow(src, down, isWanted, [&](int64_t y) {
            float* lower = resampled_.row(y % 2);
            resampler.resample(smoothed_, lower);
            for (; next < dstSize.height; ++next) {
                const SourcePosition at(next, rate);
                if (at.index < y) {
                    storeBetweenRows(resampled_.row(at.index % 2), lower, at.fraction, count, dst.row(next));
                } else if (y == down.size - 1) {
                    storeLevelRow(lower, count, dst.row(next));
                } else {
                    break;
                }
            }
        });
    }

    LayerKernel kernel_;
    int64_t width_;
    T* rowEnd_;    // one end of a source row with its mirrored pixels
    float* ring_;  // a row for each tap
    float* smoothed_;
    View<float> resampled_;
    int32_t* indices_;  // for RowResampler
};

}  // namespace qvl
