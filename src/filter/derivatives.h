// Derivatives of an image: the row core that all their users share, and whole images in eleven modes.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <tuple>

#include "core/check.h"
#include "filter/derivative_kernels.h"
#include "image/border.h"

namespace qvl {

// The type of the derivatives of an image of bytes or floats.
template <class Src>
using Derivative = std::conditional_t<std::same_as<Src, float>, float, int16_t>;

// An image together with the rule for what lies beyond its edges.
template <class T>
struct BorderedImage {
    View<const T> pixels;
    Axis across, down;
    T borderValue;

    // A reflection that crosses a tiny image reads the memory beyond the opposite side, where there is any.
    BorderedImage(View<const T> src, Size size, Border border, T value)
        : pixels(src),
          across(border.across(size.width)),
          down(border.down(size.height)),
          borderValue(value) {}

    // The same image, but such a reflection turns round at the opposite edge.
    BorderedImage reflectedInside() const {
        BorderedImage image = *this;
        image.across.reflectsIntoMemory = image.down.reflectsIntoMemory = false;
        return image;
    }
};

// What a kernel keeps of the columns under a block of one row. The source is read in place; only the columns
// beyond a side that is not in memory go through the border rule.
template <class Kernel, class Src>
class KernelColumns {
  public:
    static constexpr int reach = Kernel::taps / 2;
    static constexpr int64_t blockSize = 1024, capacity = blockSize + 2 * reach;

    // Columns first .. first + count - 1 around row y.
    KernelColumns(const BorderedImage<Src>& src, int64_t y, int64_t first, int64_t count) {
        // Columns from .. to - 1 lie in memory. A row of border values is read like any other.
        const int64_t end = first + count;
        const int64_t from = std::max(first, -src.across.low);
        const int64_t to = std::min(end, src.across.size + src.across.high);
        Src constantRow[capacity];
        std::array<int64_t, Kernel::taps> sourceY;
        std::array<const Src*, Kernel::taps> rows;
        for (int j = 0; j < Kernel::taps; ++j) {
            sourceY[j] = src.down.source(y + j - reach);
            if (sourceY[j] == Axis::none) std::fill_n(constantRow, to - from, src.borderValue);
            rows[j] = sourceY[j] == Axis::none ? constantRow : src.pixels.row(sourceY[j]) + from;
        }
#pragma GCC ivdep
#pragma GCC unroll 4
        for (int64_t i = 0; i < to - from; ++i) {
            keep(from - first + i, [&](int step) { return +rows[reach + step][i]; });
        }

        const auto keepBorderColumn = [&](int64_t x) {
            const int64_t sourceX = src.across.source(x);
            keep(x - first, [&](int step) {
                const bool isConstant = sourceX == Axis::none || sourceY[reach + step] == Axis::none;
                return isConstant ? +src.borderValue : +src.pixels.row(sourceY[reach + step])[sourceX];
            });
        };
        for (int64_t x = first; x < from; ++x) keepBorderColumn(x);
        for (int64_t x = to; x < end; ++x) keepBorderColumn(x);
    }

    // Value n of column first + i.
    auto operator()(int64_t i, int n) const { return +values_[n][i]; }

  private:
    void keep(int64_t i, auto pixel) {
        const auto values = Kernel::column(pixel);
        for (size_t n = 0; n < values.size(); ++n) values_[n][i] = values[n];
    }

    alignas(16) Derivative<Src> values_[2][Bytes(capacity).roundedUp(8).count];
};

// Writes the kernel's results for columns first .. first + count - 1 of row y, one array for each result:
//
//     differentiateRow<DxDy<Scharr>>(image, y, 0, width, dx, dy);
//
// The row and the columns may lie beyond the sides that are in memory. No result may overlap the source.
template <class Kernel, class Src, std::same_as<Derivative<Src>>... Result>
[[gnu::noinline]] void differentiateRow(const BorderedImage<Src>& src, int64_t y, int64_t first,
                                        int64_t count, Result*... results) {
    using Columns = KernelColumns<Kernel, Src>;
    constexpr int reach = Columns::reach;
    const std::array dst{results...};
    for (int64_t done = 0; done < count; done += Columns::blockSize) {
        const int64_t length = std::min(Columns::blockSize, count - done);
        const Columns columns(src, y, first + done - reach, length + 2 * reach);
#pragma GCC ivdep
#pragma GCC unroll 4
        for (int64_t i = 0; i < length; ++i) {
            const auto values =
                Kernel::row([&](int step, int n = 0) { return columns(reach + i + step, n); });
            static_assert(std::tuple_size_v<decltype(values)> == sizeof...(Result));
            for (size_t n = 0; n < dst.size(); ++n) dst[n][done + i] = values[n];
        }
    }
}

// differentiateRow for dx (right minus left) and dy of a filter that is chosen at run time.
template <class Src>
using DxDyRow = void (*)(const BorderedImage<Src>& src, int64_t y, int64_t first, int64_t count,
                         Derivative<Src>* dx, Derivative<Src>* dy);

// The filter and the mask have passed their checks.
template <class Src>
DxDyRow<Src> chooseDxDyRow(QvlFilterType filter, QvlMaskSize mask) {
    using T = Derivative<Src>;
    if (filter == QVL_FILTER_CENTRAL_DIFFERENCE) return differentiateRow<DxDy<CentralDifference>, Src, T, T>;
    if (filter == QVL_FILTER_SCHARR) return differentiateRow<DxDy<Scharr>, Src, T, T>;
    if (mask == QVL_MASK_3X3) return differentiateRow<DxDy<Sobel<3>>, Src, T, T>;
    return differentiateRow<DxDy<Sobel<5>>, Src, T, T>;
}

// The bytes that the size queries report for the derivatives of an image. The reported size is part of the
// interface, though only floats in place use any of it.
template <class Src>
constexpr Bytes derivativesSize(Size size, int taps) {
    const int reach = taps / 2, tileRows = taps == 3 ? 3 : 7;
    const Bytes tile = (Bytes(std::max(size.width, size.height)) + 2 * reach) * (tileRows * sizeof(Src));
    if (sizeof(Src) == 1) return tile.roundedUp(32) + 32;
    const Bytes strips = (Bytes(size.width) + size.height) * (2 * reach * sizeof(Src));
    const Bytes floatRow = Bytes(size.width) * sizeof(float);
    return tile.roundedUp(32) + strips.roundedUp(32) + floatRow.roundedUp(32) * (2 * reach) + 32;
}

// One derivative of a whole image.
template <class Kernel, class Src>
void differentiateImage(const BorderedImage<Src>& src, View<Derivative<Src>> dst, uint8_t* pBuffer) {
    const int64_t width = src.across.size, height = src.down.size;
    if (static_cast<const void*>(src.pixels.data) != dst.data) {
        for (int64_t y = 0; y < height; ++y) differentiateRow<Kernel>(src, y, 0, width, dst.row(y));
        return;
    }

    // In place, a row of results waits in a ring until no kernel reads the source row any more.
    constexpr int delay = Kernel::taps / 2, ringRows = delay + 1;
    WorkBuffer work(pBuffer);
    const auto ring = takeRows<Derivative<Src>>(work, ringRows, width);
    for (int64_t y = 0; y < height + delay; ++y) {
        if (y < height) differentiateRow<Kernel>(src, y, 0, width, ring.row(y % ringRows));
        if (y >= delay) std::copy_n(ring.row((y - delay) % ringRows), width, dst.row(y - delay));
    }
}

// The kernel of each mode. Those without `taps` are 3 x 3 whatever the mask.
template <int mode, int taps>
using ModeKernel = std::tuple_element_t<mode, std::tuple<Dx<Sobel<taps>, DxSign::leftMinusRight>,  // 0
                                                         Dy<Sobel<taps>>,                          // 1
                                                         Dx<Scharr>,                               // 2
                                                         Dy<Scharr>,                               // 3
                                                         Dx<Prewitt, DxSign::leftMinusRight>,      // 4
                                                         Dy<Prewitt>,                              // 5
                                                         DiagonalDifference<-1>,                   // 6
                                                         DiagonalDifference<1>,                    // 7
                                                         Dxx<Sobel<taps>>,                         // 8
                                                         Dyy<Sobel<taps>>,                         // 9
                                                         Dx<Sobel<taps>>>>;                        // 10

// The derivative of one mode, of bytes or floats. A float image may be replaced by its derivative.
template <int mode, class Src>
QvlStatus eigenDerivMode(View<const Src> src, View<Derivative<Src>> dst, Size roi, QvlMaskSize mask,
                         QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {
    constexpr bool isScharr = mode == 2 || mode == 3;
    Check check;
    check.notNull(src.data, dst.data, pBuffer);
    check.size(roi);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(Derivative<Src>), dst.step);
    check.require(isScharr ? mask == QVL_MASK_3X3 : isFixedMask(mask), QVL_ERR_MASK_SIZE);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.require(derivativesSize<Src>(roi, maskTaps(mask)).template fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    const auto image = BorderedImage<Src>(src, roi, Border{borderType}, borderValue).reflectedInside();
    if (mask == QVL_MASK_3X3) {
        differentiateImage<ModeKernel<mode, 3>>(image, dst, pBuffer);
    } else {
        differentiateImage<ModeKernel<mode, 5>>(image, dst, pBuffer);
    }
    return QVL_OK;
}

constexpr QvlStatus eigenDerivGetBufferSize(Size roi, QvlMaskSize mask, QvlDataType srcType,
                                            QvlDataType dstType, int32_t channels, int32_t* pSize) {
    const bool isInteger = srcType == QVL_8U || srcType == QVL_16S;
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(isFixedMask(mask), QVL_ERR_MASK_SIZE);
    check.require(isInteger ? dstType == QVL_16S : srcType == QVL_32F && dstType == QVL_32F,
                  QVL_ERR_DATA_TYPE);
    check.require(channels == 1, QVL_ERR_SINGLE_CHANNEL);
    if (check.failed()) return check.status();

    if (srcType == QVL_8U) return report(derivativesSize<uint8_t>(roi, maskTaps(mask)), pSize);
    if (srcType == QVL_16S) return report(derivativesSize<int16_t>(roi, maskTaps(mask)), pSize);
    return report(derivativesSize<float>(roi, maskTaps(mask)), pSize);
}

// The same query for operations that take every type, no 16-bit source, or no 5 x 5 mask.
inline constexpr auto& eigenDerivGetBufferSizeAny = eigenDerivGetBufferSize;

constexpr QvlStatus eigenDerivGetBufferSizeNo16s(Size roi, QvlMaskSize mask, QvlDataType srcType,
                                                 QvlDataType dstType, int32_t channels, int32_t* pSize) {
    if (srcType == QVL_16S) return QVL_ERR_DATA_TYPE;
    return eigenDerivGetBufferSize(roi, mask, srcType, dstType, channels, pSize);
}

constexpr QvlStatus eigenDerivGetBufferSize3x3(Size roi, QvlMaskSize mask, QvlDataType srcType,
                                               QvlDataType dstType, int32_t channels, int32_t* pSize) {
    if (mask != QVL_MASK_3X3) return QVL_ERR_MASK_SIZE;
    return eigenDerivGetBufferSize(roi, mask, srcType, dstType, channels, pSize);
}

}  // namespace qvl
