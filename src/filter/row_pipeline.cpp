#include "qvlcv/row_pipeline.h"

#include "core/check.h"
#include "filter/pipeline_sizes.h"
#include "filter/row_pipeline.h"

namespace qvl {
namespace {

using namespace row_pipeline;

// Which of the two last argument tests comes first.
enum class First { border, divisor };

template <int C, class Src, class Dst, class Tap>
QvlStatus filterRows(View<const Src> src, Dst* const* ppDst, Size roi, const Kernel<Tap>& kernel,
                     QvlBorderType borderType, const Src* pBorderValue, uint8_t* pBuffer,
                     RowPipelineSize bufferSize, First firstTest, const Form<Src, Dst, Tap>& form) {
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
    check.require(isDivisor || firstTest == First::border, QVL_ERR_BAD_ARG);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.require(isDivisor, QVL_ERR_BAD_ARG);
    check.require(bufferSize(kernel.size).template fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    run<C>(src, ppDst, roi, kernel, borderType, pBorderValue, pBuffer, form);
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
#define ROWS(name, bufferSize, Src, Dst, Tap, C, BorderValue, pBorderValue, firstTest, middle, filter)       \
    QvlStatus name(const Src* pSrc, int32_t srcStep, Dst* const* ppDst, QvlSize roi, const Tap* pKernel,     \
                   int32_t kernelSize, int32_t xAnchor, QvlBorderType borderType, BorderValue borderValue,   \
                   int32_t divisor, uint8_t* pBuffer) {                                                      \
        return filterRows<C, Src, Dst, Tap>({pSrc, srcStep}, ppDst, roi,                                     \
                                            {pKernel, kernelSize, divisor, xAnchor}, borderType,             \
                                            pBorderValue, pBuffer, bufferSize, firstTest, {middle, filter}); \
    }
#define ROWS_C1(name, bufferSize, Src, Dst, Tap, firstTest, middle, filter) \
    ROWS(name, bufferSize, Src, Dst, Tap, 1, Src, &borderValue, First::firstTest, middle, filter)
#define ROWS_C3(name, bufferSize, Src, Dst, Tap, firstTest, middle, filter) \
    ROWS(name, bufferSize, Src, Dst, Tap, 3, const Src*, borderValue, First::firstTest, middle, filter)
ROWS_C1(qvliFilterRowBorderPipeline_16s_C1R, rowPipeline_16s_C1, int16_t, int16_t, int16_t, divisor,
        innerIfLong, filter16sC1)
ROWS_C3(qvliFilterRowBorderPipeline_16s_C3R, rowPipeline_16s_C3, int16_t, int16_t, int16_t, border,
        innerFoursButLast, filter16sC3)
ROWS_C1(qvliFilterRowBorderPipeline_16u_C1R, rowPipeline_16u_C1, uint16_t, uint16_t, uint16_t, divisor, inner,
        filter16u<1>)
ROWS_C3(qvliFilterRowBorderPipeline_16u_C3R, rowPipeline_16u_C3, uint16_t, uint16_t, uint16_t, divisor, inner,
        filter16u<3>)
ROWS_C1(qvliFilterRowBorderPipeline_8u16s_C1R, rowPipeline_8u16s_C1, uint8_t, int16_t, int16_t, border, inner,
        filter8u16s<1>)
ROWS_C3(qvliFilterRowBorderPipeline_8u16s_C3R, rowPipeline_8u16s_C3, uint8_t, int16_t, int16_t, divisor,
        innerFours, filter8u16s<3>)
ROWS_C1(qvliFilterRowBorderPipeline_Low_16s_C1R, rowPipeline_Low_16s_C1, int16_t, int16_t, int16_t, divisor,
        innerOrBinomial, filterLow<1>)
ROWS_C3(qvliFilterRowBorderPipeline_Low_16s_C3R, rowPipeline_Low_16s_C3, int16_t, int16_t, int16_t, divisor,
        inner, filterLow<3>)

#define ROWS_32F(name, bufferSize, C, BorderValue, pBorderValue)                                        \
    QvlStatus name(const float* pSrc, int32_t srcStep, float* const* ppDst, QvlSize roi,                \
                   const float* pKernel, int32_t kernelSize, int32_t xAnchor, QvlBorderType borderType, \
                   BorderValue borderValue, uint8_t* pBuffer) {                                         \
        return filterRows<C, float, float, float>(                                                      \
            {pSrc, srcStep}, ppDst, roi, {pKernel, kernelSize, 1, xAnchor}, borderType, pBorderValue,   \
            pBuffer, bufferSize, First::border, {inner, filter32f<C>});                                 \
    }
ROWS_32F(qvliFilterRowBorderPipeline_32f_C1R, rowPipeline_32f_C1, 1, float, &borderValue)
ROWS_32F(qvliFilterRowBorderPipeline_32f_C3R, rowPipeline_32f_C3, 3, const float*, borderValue)
