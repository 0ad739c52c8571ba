/*
 * Filters an image with a vertical kernel, taking the source as an array of row pointers rather
 * than as one block with a step. A public entry point packs its arguments into a view and a
 * kernel, and filterColumns checks them and then calls one row function for each output row. The
 * row functions differ by pixel type in when the divisor is applied, in which order products are
 * added and how the result is rounded. They keep no state between rows, so a row depends only on
 * its source rows, the kernel and, in the 16s forms, on whether it is the first.
 */
#include "qvlcv/column_pipeline.h"

#include "core/check.h"
#include "filter/pipeline.h"
#include "filter/pipeline_sizes.h"
#include "image/view.h"

namespace qvl {
namespace {

// The arithmetic of a form: writes the n elements of output row y from the rows under the kernel.
template <class Src, class Dst, class Tap>
using RowFilter = void (*)(const Kernel<Tap>& kernel, const Src* const* rows, int64_t y, Dst* dst, int64_t n);

// C is the number of interleaved channels. It only scales the row length and the step check,
// because a vertical kernel never mixes neighbouring elements.
template <int C, class Src, class Dst, class Tap>
QvlStatus filterColumns(const Src* const* ppSrc, View<Dst> dst, Size roi, const Kernel<Tap>& kernel,
                        const uint8_t* pBuffer, RowFilter<Src, Dst, Tap> filterRow) {
    Check check;
    check.notNull(ppSrc, dst.data, kernel.taps);
    check.size(roi);
    // Each output row starts one pointer later, so a height of 4 with 3 taps needs 4 + 3 - 1 = 6
    // row pointers. The count is computed even when the height or kernel size is invalid, hence
    // the clamp to zero.
    check.noneNull(ppSrc, std::max<int64_t>(roi.height + kernel.size - 1, 0));
    check.require(kernel.size >= 1, QVL_ERR_SIZE);
    check.steps(roi.width, C * sizeof(Dst), dst.step);
    check.aligned(sizeof(Dst), dst.step);
    check.notNull(pBuffer);
    // The float forms have no divisor argument and pass 1, so this can only refuse the integer
    // forms.
    check.require(kernel.divisor != 0, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    // Advancing the pointer array by y puts the window in place: rows[j] inside the filter is
    // ppSrc[y + j]. The length is in elements, not pixels.
    for (int64_t y = 0; y < roi.height; ++y) filterRow(kernel, ppSrc + y, y, dst.row(y), roi.width * C);
    return QVL_OK;
}

// The order of additions: five products in these groups, any other number one after the other.
struct Grouped {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        if (taps.size() != 5) return sumInOrder(taps, product);
        // Float addition is not associative, so regrouping these terms can change the last bit of
        // a result.
        return ((product(0) + product(1)) + product(4)) + (product(2) + product(3));
    }
};

// The 16s forms. The taps are divided before they are used.
template <class Dst>
QVL_FLATTEN void filterRow16s(const Kernel<int16_t>& kernel, const int16_t* const* rows, int64_t y, Dst* dst,
                              int64_t n) {
    const float factor = kernel.reciprocal();
    // Here the plain sum is taken first and scaled once, so the order of additions below does not
    // apply.
    if (isExactInFloats(kernel)) {
        return eachExactSum(
            kernel, n, [=](int j) { return rows[j]; },
            [=](int64_t i, auto sum) { storeNearest(dst + i, sum * factor); });
    }
    // The factor is already in the taps, so the sums below are stored without another
    // multiplication.
    const ScaledTaps<int16_t> taps{kernel.taps, factor};
    // Handles elements from .. to - 1. Both the source rows and dst are shifted by `from`, since
    // eachSum counts from zero.
    const auto storeSums = [=](int64_t from, int64_t to, auto order) {
        eachSum(
            taps, kernel.size, to - from, [=](int j) { return rows[j] + from; }, order,
            [=](int64_t i, auto sum) { storeNearest(dst + from + i, sum); });
    };
    // Three symmetric taps are added in pairs, but not in the first row or the last n % 8 elements of a row.
    // The last bit of a sum depends on this.
    const bool inPairs = kernel.size == 3 && y > 0 && isSymmetric(kernel.taps, 3);
    // For n = 21 this gives 16: elements 0 to 15 are added in pairs and 16 to 20 in order. With
    // three channels the split can fall inside a pixel. When it is 0, the first call below has an
    // empty range and the second covers the row.
    const int64_t paired = inPairs ? n / 8 * 8 : 0;
    storeSums(0, paired, Symmetric());
    storeSums(paired, n, Grouped());
}

// The 16u forms. The exact sum is rounded to a float and then divided.
QVL_FLATTEN void filterRow16u(const Kernel<uint16_t>& kernel, const uint16_t* const* rows, int64_t,
                              uint16_t* dst, int64_t n) {
    const float factor = kernel.reciprocal();
    // Only three taps ask for rounding to nearest; every other size passes false to storeRounded.
    const bool toNearest = kernel.size == 3;
    eachExactSum(
        kernel, n, [=](int j) { return rows[j]; },
        [=](int64_t i, auto sum) { storeRounded(dst + i, sum * factor, toNearest); });
}

// Sums are stored unscaled. The row number is unnamed, but the parameter must stay to match
// RowFilter.
QVL_FLATTEN void filterRow32f(const Kernel<float>& kernel, const float* const* rows, int64_t, float* dst,
                              int64_t n) {
    const auto storeSums = [=](auto order) {
        eachSum(
            kernel.taps, kernel.size, n, [=](int j) { return rows[j]; }, order,
            [=](int64_t i, auto sum) { storeFloats(dst + i, sum); });
    };
    // Unlike the 16s forms, the choice holds for the whole row and for the first row too.
    // Asymmetric kernels of five taps still get the special grouping in Grouped; other lengths are
    // added in order.
    if (isThreeOrFive(kernel.size) && isSymmetric(kernel.taps, kernel.size)) {
        storeSums(Symmetric());
    } else {
        storeSums(Grouped());
    }
}

// No factor is computed here: the kernel goes with its divisor to storeLowQuotients, which also
// writes the row.
QVL_FLATTEN void filterRowLow16s(const Kernel<int16_t>& kernel, const int16_t* const* rows, int64_t,
                                 int16_t* dst, int64_t n) {
    storeLowQuotients(
        kernel, n, [=](int j) { return rows[j]; }, dst);
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// `size` is called with the width before reportPipelineSize receives the ROI, so it must accept an
// unchecked width.
#define BUFFER_SIZE(name, size)                                                   \
    QvlStatus name(QvlSize roi, int32_t kernelSize, int32_t* pBufferSize) {       \
        return reportPipelineSize(size(roi.width), roi, kernelSize, pBufferSize); \
    }
// The 16s forms share a size function for each channel count, whatever the destination type; 16u
// and 32f each use one for both channel counts.
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_16s_C1R, columnPipeline_16s_C1)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_16s_C3R, columnPipeline_16s_C3)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_16s8s_C1R, columnPipeline_16s_C1)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_16s8s_C3R, columnPipeline_16s_C3)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_16s8u_C1R, columnPipeline_16s_C1)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_16s8u_C3R, columnPipeline_16s_C3)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_16u_C1R, columnPipeline_16u)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_16u_C3R, columnPipeline_16u)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_32f_C1R, columnPipeline_32f)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_32f_C3R, columnPipeline_32f)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_Low_16s_C1R, columnPipeline_Low_16s_C1)
BUFFER_SIZE(qvliFilterColumnPipelineGetBufferSize_Low_16s_C3R, columnPipeline_Low_16s_C3)

#define COLUMNS(name, Src, Dst, C, filterRow)                                                               \
    QvlStatus name(const Src* const* ppSrc, Dst* pDst, int32_t dstStep, QvlSize roi, const Src* pKernel,    \
                   int32_t kernelSize, int32_t divisor, uint8_t* pBuffer) {                                 \
        return filterColumns<C>(ppSrc, View{pDst, dstStep}, roi, Kernel<Src>{pKernel, kernelSize, divisor}, \
                                pBuffer, filterRow);                                                        \
    }
COLUMNS(qvliFilterColumnPipeline_16s_C1R, int16_t, int16_t, 1, filterRow16s)
COLUMNS(qvliFilterColumnPipeline_16s_C3R, int16_t, int16_t, 3, filterRow16s)
COLUMNS(qvliFilterColumnPipeline_16s8s_C1R, int16_t, int8_t, 1, filterRow16s)
COLUMNS(qvliFilterColumnPipeline_16s8s_C3R, int16_t, int8_t, 3, filterRow16s)
COLUMNS(qvliFilterColumnPipeline_16s8u_C1R, int16_t, uint8_t, 1, filterRow16s)
COLUMNS(qvliFilterColumnPipeline_16s8u_C3R, int16_t, uint8_t, 3, filterRow16s)
COLUMNS(qvliFilterColumnPipeline_16u_C1R, uint16_t, uint16_t, 1, filterRow16u)
COLUMNS(qvliFilterColumnPipeline_16u_C3R, uint16_t, uint16_t, 3, filterRow16u)
COLUMNS(qvliFilterColumnPipeline_Low_16s_C1R, int16_t, int16_t, 1, filterRowLow16s)
COLUMNS(qvliFilterColumnPipeline_Low_16s_C3R, int16_t, int16_t, 3, filterRowLow16s)

#define COLUMNS_32F(name, C)                                                                            \
    QvlStatus name(const float* const* ppSrc, float* pDst, int32_t dstStep, QvlSize roi,                \
                   const float* pKernel, int32_t kernelSize, uint8_t* pBuffer) {                        \
        return filterColumns<C>(ppSrc, View{pDst, dstStep}, roi, Kernel<float>{pKernel, kernelSize, 1}, \
                                pBuffer, filterRow32f);                                                 \
    }
COLUMNS_32F(qvliFilterColumnPipeline_32f_C1R, 1)
COLUMNS_32F(qvliFilterColumnPipeline_32f_C3R, 3)
