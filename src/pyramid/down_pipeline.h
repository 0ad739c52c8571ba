// The walk that makes a smaller level. Each source row is filtered once into a ring; only the rows that the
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
          ring_(takeRows<float>(work, kernel.size, Bytes(C) * srcWidth)),
          smoothed_(work.take<float>(Bytes(C) * srcWidth)),
          resampled_(takeRows<float>(work, 2, Bytes(C) * srcWidth)) {}

    // `down` has the height of the source, and tells whether the rows above and below it are mirrored or lie
    // in memory. Columns are always mirrored.
    void run(View<const T> src, const Axis& down, float rate, View<T> dst, Size dstSize) const {
        if (!takesEverySecondPixel({width_, down.size}, rate, dstSize))
            return interpolate(src, down, rate, dst, dstSize);
        if constexpr (std::is_same_v<T, uint8_t> && C == 1) {
            if (!isSmall(down) && FusedHalving::serves(kernel_)) return halveFused(src, down, dst);
        }
        halve(src, down, dst, dstSize.width);
    }

  private:
    // Rates this close to 2 count as 2, as long as the level has half the size.
    static bool takesEverySecondPixel(Size src, double rate, Size dst) {
        return rate > 1.99998 && rate < 2.00002 && dst.width == src.width - src.width / 2 &&
               dst.height == src.height - src.height / 2;
    }

    bool isSmall(const Axis& down) const { return isSmallSource({width_, down.size}, kernel_.size); }

    // Calls use(y) with row y in smoothed_, for the rows that isWanted(y) asks for, from the top.
    template <class IsWanted, class Use>
    void eachSmoothedRow(View<const T> src, const Axis& down, IsWanted isWanted, Use use) const {
        const DownFilter<T, C> filter(kernel_, isSmall(down));
        const auto filterRow = [&](int64_t y, float* out) { filterAlongRow(filter, src.row(y), out); };
        eachWindow(
            down, kernel_.size, ring_.data, ring_.step / sizeof(float), filterRow, [](float*) {},
            [&](int64_t y, Window<float> window) {
                if (!isWanted(y)) return;
                filter.downColumns(window, C * width_, smoothed_);
                use(y);
            });
    }

    void filterAlongRow(const DownFilter<T, C>& filter, const T* row, float* out) const {
        const T unusedBorderValue[C] = {};
        eachStretch<C>(row, {width_, QVL_BORDER_MIRROR}, kernel_.size, kernel_.radius(), unusedBorderValue,
                       rowEnd_, [&](const T* pixels, int64_t x, int64_t count) {
                           filter.alongRow(pixels, C * count, out + C * x);
                       });
    }

    void halve(View<const T> src, const Axis& down, View<T> dst, int64_t dstWidth) const {
        const auto isEven = [](int64_t y) { return y % 2 == 0; };
        eachSmoothedRow(src, down, isEven, [&](int64_t y) {
            takeEvenPixels<C>(smoothed_, dstWidth, resampled_.data);
            storeLevelRow(resampled_.data, C * dstWidth, dst.row(y / 2));
        });
    }

    void halveFused(View<const T> src, const Axis& down, View<T> dst) const {
        const FusedHalving filter(kernel_);
        const int64_t rowSize = Bytes((width_ + 1) / 2).roundedUp(8).count;
        const auto filterRow = [&](int64_t y, int16_t* out) { filter.alongRow(src.row(y), width_, out); };
        eachWindow(
            down, FusedHalving::taps, reinterpret_cast<int16_t*>(ring_.data), rowSize, filterRow,
            [](int16_t*) {},
            [&](int64_t y, Window<int16_t> window) {
                if (y % 2 == 0) filter.downColumns(window, width_, dst.row(y / 2));
            });
    }

    // Source row y is resampled into row y % 2 of resampled_; a destination row is written as soon as the
    // lower of its two rows is there.
    void interpolate(View<const T> src, const Axis& down, float rate, View<T> dst, Size dstSize) const {
        const int64_t count = C * dstSize.width;
        int64_t next = 0;
        const auto isWanted = [&](int64_t y) {
            return next < dstSize.height && y >= SourcePosition(next, rate).index;
        };
        eachSmoothedRow(src, down, isWanted, [&](int64_t y) {
            float* lower = resampled_.row(y % 2);
            resampleLevelRow<T, C>(smoothed_, width_, rate, dstSize.width, lower);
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
    T* rowEnd_;  // one end of a source row with its mirrored pixels
    View<float> ring_;
    float* smoothed_;
    View<float> resampled_;
};

}  // namespace qvl
