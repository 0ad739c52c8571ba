#include "qvlcv/row_pipeline.h"

#include "core/check.h"
#include "core/work_buffer.h"
#include "filter/pipeline.h"
#include "filter/pipeline_sizes.h"
#include "filter/window.h"

namespace qvl {
namespace {

// (l0 + l2) + (l1 + l3), where l0 is the sum of products 0, 4, 8 ..., and then the products that fill no four
struct InFourLanes {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        const int size = taps.size(), whole = size / 4 * 4;
        if (size < 4) return sumInOrder(taps, product);
        const auto lane = [&](int first) {
            auto s = product(first);
            for (int j = first + 4; j < whole; j += 4) s = s + product(j);
            return s;
        };
        auto s = (lane(0) + lane(2)) + (lane(1) + lane(3));
        for (int j = whole; j < size; ++j) s = s + product(j);
        return s;
    }
};

// (s + p0) + (p1 + p2) for every three products, and then the rest
struct ByThrees {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        const int size = taps.size();
        decltype(product(0)) s{};
        int j = 0;
        for (; j + 3 <= size; j += 3) s = (s + product(j)) + (product(j + 1) + product(j + 2));
        for (; j < size; ++j) s = s + product(j);
        return s;
    }
};

// ((p0 + p2) + p4) + (p1 + p3)
struct EvenAndOdd {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        return ((product(0) + product(2)) + product(4)) + (product(1) + product(3));
    }
};

// The middle of a row is rounded to nearest, the rest toward zero. How far the middle goes differs from form
// to form, and results show it.
struct Range {
    int64_t from, to;
};

constexpr bool isUsual(int32_t taps) { return taps == 3 || taps == 5; }

// All outputs that read no pixel beyond the row.
template <class Tap>
Range inner(const Kernel<Tap>& kernel, int64_t width, QvlBorderType) {
    return {kernel.anchor, kernel.anchor + std::max<int64_t>(width - kernel.size + 1, 0)};
}
Range innerIfLong(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType border) {
    return isUsual(kernel.size) || width - kernel.size >= 16 ? inner(kernel, width, border) : Range{};
}
Range innerFours(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType border) {
    const auto [from, to] = inner(kernel, width, border);
    return {from, isUsual(kernel.size) ? to : from + (to - from) / 4 * 4};
}
Range innerFoursButLast(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType) {
    return {kernel.anchor, kernel.anchor + std::max<int64_t>(width - kernel.size, 0) / 4 * 4};
}
Range innerOrBinomial(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType border) {
    const bool isBinomial = border == QVL_BORDER_REPLICATE && kernel.size == 5 && kernel.anchor == 2 &&
                            kernel.divisor == 16 && isSymmetric(kernel.taps, 5) && width >= 11;
    return isBinomial ? Range{0, (width - 2) / 8 * 8} : inner(kernel, width, border);
}

// The arithmetic of each form makes n elements from the cells under tap 0.

void filter16sC1(const Kernel<int16_t>& kernel, const int16_t* cells, int16_t* dst, int64_t n,
                 bool isMiddle) {
    const int16_t* const taps = kernel.taps;
    const int size = kernel.size;
    const float factor = kernel.reciprocal();
    const auto divideTaps = [=](auto order) {
        eachRowSum<1>(cells, ScaledTaps<int16_t>{taps, factor}, size, n, order,
                      [=](int64_t i, auto sum) { store(dst + i, sum, isMiddle); });
    };
    const bool isLight = absoluteSum(taps, size) < 65535;
    if (isUsual(size)) {
        if (isMiddle && !isLight) return divideTaps(InOrder());
        eachExactSum(
            taps, size, n, [=](int j) { return cells + j; },
            [=](int64_t i, auto sum) { store(dst + i, sum * factor, isMiddle); });
    } else if (!isMiddle) {
        divideTaps(InFourLanes());
    } else if (!isLight || std::find(taps, taps + size, -32768) != taps + size) {
        divideTaps(ByThrees());
    } else {
        eachLane<F16>(n, [=](auto lane, int64_t i) {  // exact sums of four products, added as floats
            using F = decltype(lane);
            const auto under = [=](int j) { return cells + i + j; };
            F sum{};
            int j = 0;
            for (; j + 4 <= size; j += 4) sum = sum + exactSum<F, int32_t>(taps, j, j + 4, under);
            for (; j < size; ++j) sum = sum + exactSum<F, int32_t>(taps, j, j + 1, under);
            storeNearest(dst + i, sum * factor);
        });
    }
}

void filter16sC3(const Kernel<int16_t>& kernel, const int16_t* cells, int16_t* dst, int64_t n,
                 bool isMiddle) {
    const float factor = kernel.reciprocal();
    const auto dividedSum = [=](int64_t i, auto sum) { store(dst + i, sum * factor, isMiddle); };
    if (isExactInFloats(kernel)) {
        eachExactSum(
            kernel.taps, kernel.size, n, [=](int j) { return cells + 3 * j; }, dividedSum);
    } else if (isMiddle) {
        eachRowSum<3>(cells, ScaledTaps<int16_t>{kernel.taps, factor}, kernel.size, n, InOrder(),
                      [=](int64_t i, auto sum) { storeNearest(dst + i, sum); });
    } else {
        eachRowSum<3>(cells, ScaledTaps<int16_t>{kernel.taps, 1}, kernel.size, n, InOrder(), dividedSum);
    }
}

template <int C>
void filter16u(const Kernel<uint16_t>& kernel, const uint16_t* cells, uint16_t* dst, int64_t n, bool) {
    eachRowSum<C>(
        cells, ScaledTaps<uint16_t>{kernel.taps, 1}, kernel.size, n, InOrder(),
        [=, factor = kernel.reciprocal()](int64_t i, auto sum) { storeTruncated(dst + i, sum * factor); });
}

template <int C>
void filter32f(const Kernel<float>& kernel, const float* cells, float* dst, int64_t n, bool) {
    const auto filter = [=](auto order) {
        eachRowSum<C>(cells, kernel.taps, kernel.size, n, order,
                      [=](int64_t i, auto sum) { storeFloats(dst + i, sum); });
    };
    if (C == 3 || kernel.size == 3) {
        filter(InOrder());
    } else if (kernel.size != 5) {
        filter(InFourLanes());
    } else if (isSymmetric(kernel.taps, 5)) {
        filter(Symmetric());
    } else {
        filter(EvenAndOdd());
    }
}

template <int C>
void filter8u16s(const Kernel<int16_t>& kernel, const uint8_t* cells, int16_t* dst, int64_t n,
                 bool isMiddle) {
    eachExactSum(
        kernel.taps, kernel.size, n, [=](int64_t j) { return cells + j * C; },
        [=, factor = kernel.reciprocal()](int64_t i, auto sum) { store(dst + i, sum * factor, isMiddle); });
}

// Sums wrap to 16 bits in the middle of a row and to 32 bits elsewhere.
template <int C>
void filterLow(const Kernel<int16_t>& kernel, const int16_t* cells, int16_t* dst, int64_t n, bool isMiddle) {
    const auto under = [=](int64_t j) { return cells + j * C; };
    if (isMiddle) return filterLow(kernel, n, under, dst);
    for (int64_t i = 0; i < n; ++i) {
        const uint32_t product =
            wrappedSum(kernel.taps, kernel.size, i, under) * lowReciprocal(kernel.divisor);
        dst[i] = static_cast<int16_t>(static_cast<int32_t>(product) >> 14);
    }
}

enum class First { border, divisor };

// In what the forms differ.
template <class Src, class Dst, class Tap>
struct Form {
    First firstTest;  // of the two last ones
    Range (*middle)(const Kernel<Tap>& kernel, int64_t width, QvlBorderType border);
    void (*filter)(const Kernel<Tap>& kernel, const Src* cells, Dst* dst, int64_t n, bool isMiddle);
};

template <int C, class Src, class Dst, class Tap>
QvlStatus filterRows(View<const Src> src, Dst* const* ppDst, Size roi, const Kernel<Tap>& kernel,
                     QvlBorderType borderType, const Src* pBorderValue, uint8_t* pBuffer,
                     const Form<Src, Dst, Tap>& form) {
    const bool isDivisor = std::is_unsigned_v<Tap> ? kernel.divisor > 0 : kernel.divisor != 0;
    Check check;
    check.notNull(src.data, ppDst, kernel.taps, pBuffer);
    check.size(roi);
    check.noneNull(ppDst, roi.height);
    check.notNull(pBorderValue);
    check.require(kernel.size >= 1, QVL_ERR_SIZE);
    check.require(kernel.anchor >= 0 && kernel.anchor < kernel.size, QVL_ERR_ANCHOR);
    check.steps(roi.width, C * sizeof(Src), src.step);
    check.aligned(sizeof(Src), src.step);
    check.require(isDivisor || form.firstTest == First::border, QVL_ERR_BAD_ARG);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.require(isDivisor, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    Src* const ends =
        WorkBuffer(pBuffer).take<Src>(Bytes(C) * stretchScratch(roi.width, kernel.size, kernel.anchor));
    const Axis across = Border{borderType}.across(roi.width);
    const Range middle = form.middle(kernel, roi.width, borderType);
    for (int64_t y = 0; y < roi.height; ++y) {
        const auto filterStretch = [&](const Src* cells, int64_t x, int64_t n) {
            const int64_t from = std::clamp<int64_t>(middle.from - x, 0, n);
            const int64_t to = std::clamp<int64_t>(middle.to - x, from, n);
            const auto part = [&](int64_t first, int64_t last, bool isMiddle) {
                if (first == last) return;
                form.filter(kernel, cells + first * C, ppDst[y] + (x + first) * C, (last - first) * C,
                            isMiddle);
            };
            part(0, from, false);
            part(from, to, true);
            part(to, n, false);
        };
        eachStretch<C>(src.row(y), across, kernel.size, kernel.anchor, pBorderValue, ends, filterStretch);
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define BUFFER_SIZE(name, size)                                                    \
    QvlStatus name(QvlSize roi, int32_t kernelSize, int32_t* pBufferSize) {        \
        return reportPipelineSize(size(kernelSize), roi, kernelSize, pBufferSize); \
    }
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_16s_C1R, rowPipeline_16s_C1)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_16s_C3R, rowPipeline_16s_C3)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_16u_C1R, rowPipeline_16u_C1)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_16u_C3R, rowPipeline_16u_C3)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_32f_C1R, rowPipeline_32f_C1)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_32f_C3R, rowPipeline_32f_C3)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_8u16s_C1R, rowPipeline_8u16s_C1)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_8u16s_C3R, rowPipeline_8u16s_C3)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_Low_16s_C1R, rowPipeline_Low_16s_C1)
BUFFER_SIZE(qvliFilterRowBorderPipelineGetBufferSize_Low_16s_C3R, rowPipeline_Low_16s_C3)

// The border value is one value, or a pointer to one for each channel.
#define ROWS(name, Src, Dst, Tap, C, BorderValue, pBorderValue, firstTest, middle, filter)                 \
    QvlStatus name(const Src* pSrc, int32_t srcStep, Dst* const* ppDst, QvlSize roi, const Tap* pKernel,   \
                   int32_t kernelSize, int32_t xAnchor, QvlBorderType borderType, BorderValue borderValue, \
                   int32_t divisor, uint8_t* pBuffer) {                                                    \
        return filterRows<C, Src, Dst, Tap>({pSrc, srcStep}, ppDst, roi,                                   \
                                            {pKernel, kernelSize, divisor, xAnchor}, borderType,           \
                                            pBorderValue, pBuffer, {firstTest, middle, filter});           \
    }
#define ROWS_C1(name, Src, Dst, Tap, firstTest, middle, filter) \
    ROWS(name, Src, Dst, Tap, 1, Src, &borderValue, First::firstTest, middle, filter)
#define ROWS_C3(name, Src, Dst, Tap, firstTest, middle, filter) \
    ROWS(name, Src, Dst, Tap, 3, const Src*, borderValue, First::firstTest, middle, filter)
ROWS_C1(qvliFilterRowBorderPipeline_16s_C1R, int16_t, int16_t, int16_t, divisor, innerIfLong, filter16sC1)
ROWS_C3(qvliFilterRowBorderPipeline_16s_C3R, int16_t, int16_t, int16_t, border, innerFoursButLast,
        filter16sC3)
ROWS_C1(qvliFilterRowBorderPipeline_16u_C1R, uint16_t, uint16_t, uint16_t, divisor, inner, filter16u<1>)
ROWS_C3(qvliFilterRowBorderPipeline_16u_C3R, uint16_t, uint16_t, uint16_t, divisor, inner, filter16u<3>)
ROWS_C1(qvliFilterRowBorderPipeline_8u16s_C1R, uint8_t, int16_t, int16_t, border, inner, filter8u16s<1>)
ROWS_C3(qvliFilterRowBorderPipeline_8u16s_C3R, uint8_t, int16_t, int16_t, divisor, innerFours, filter8u16s<3>)
ROWS_C1(qvliFilterRowBorderPipeline_Low_16s_C1R, int16_t, int16_t, int16_t, divisor, innerOrBinomial,
        filterLow<1>)
ROWS_C3(qvliFilterRowBorderPipeline_Low_16s_C3R, int16_t, int16_t, int16_t, divisor, inner, filterLow<3>)

#define ROWS_32F(name, C, BorderValue, pBorderValue)                                                    \
    QvlStatus name(const float* pSrc, int32_t srcStep, float* const* ppDst, QvlSize roi,                \
                   const float* pKernel, int32_t kernelSize, int32_t xAnchor, QvlBorderType borderType, \
                   BorderValue borderValue, uint8_t* pBuffer) {                                         \
        return filterRows<C, float, float, float>(                                                      \
            {pSrc, srcStep}, ppDst, roi, {pKernel, kernelSize, 1, xAnchor}, borderType, pBorderValue,   \
            pBuffer, {First::border, inner, filter32f<C>});                                             \
    }
ROWS_32F(qvliFilterRowBorderPipeline_32f_C1R, 1, float, &borderValue)
ROWS_32F(qvliFilterRowBorderPipeline_32f_C3R, 3, const float*, borderValue)
