/*
 * Exports the row filters with borders and the queries for their work buffers. Macros generate the
 * entry points, each binding a form to its buffer size and, for the filters, to the order of two
 * checks. Every filter packs its arguments into a View and a Kernel and goes through filterRows,
 * which validates them before run<Form> does the work. The queries use the same size constants as
 * the filters, so both agree on what a kernel needs. Float filters take no divisor and pass 1.
 */
#include "qvlcv/row_pipeline.h"

#include "core/check.h"
#include "filter/pipeline_sizes.h"
#include "filter/row_pipeline.h"

namespace qvl {
namespace {

using namespace row_pipeline;

// Whether a form checks the border or the divisor first.
enum class FirstCheck { border, divisor };

// The order of the checks is part of the behavior: it decides which status a caller gets when
// several arguments are wrong.
template <class Form, class Src, class Dst, class Tap>
QvlStatus filterRows(View<const Src> src, Dst* const* ppDst, Size roi, const Kernel<Tap>& kernel,
                     QvlBorderType borderType, const Src* pBorderValue, uint8_t* pBuffer,
                     RowPipelineSize bufferSize, FirstCheck firstCheck) {
    // Zero is refused for every tap type. A negative divisor such as -2 passes with signed taps,
    // but not with unsigned ones.
    const bool isValidDivisor = std::is_unsigned_v<Tap> ? kernel.divisor > 0 : kernel.divisor != 0;
    Check check;
    check.notNull(src.data, ppDst, kernel.taps, pBuffer);
    check.size(roi);
    // Needs ppDst and the height checked first, as it looks at roi.height row pointers.
    check.noneNull(ppDst, roi.height);
    // Matters for three channels, where the caller passes the pointer; it is required for every
    // border type. With one channel it is the address of a parameter and cannot be null.
    check.notNull(pBorderValue);
    check.require(kernel.size >= 1, QVL_ERR_SIZE);
    // With 5 taps, anchors 0 to 4 are accepted.
    check.require(kernel.anchor >= 0 && kernel.anchor < kernel.size, QVL_ERR_ANCHOR);
    check.steps(roi.width, Form::channels * sizeof(Src), src.step);
    check.aligned(sizeof(Src), src.step);
    // Fails only in forms that put the divisor first. Given divisor 0 and a bad border type, those
    // return QVL_ERR_BAD_ARG and the others QVL_ERR_BORDER.
    check.require(isValidDivisor || firstCheck == FirstCheck::border, QVL_ERR_BAD_ARG);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    // Catches the bad divisor that the check above lets through for FirstCheck::border.
    check.require(isValidDivisor, QVL_ERR_BAD_ARG);
    // Keeps to kernels whose buffer size a query can return in an int32_t: for 16s_C1, at most
    // 44739240 taps.
    check.require(bufferSize(kernel.size).template fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    run<Form>(src, ppDst, roi, kernel, borderType, pBorderValue, pBuffer);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The size is computed before kernelSize is checked, but reported only if the checks pass. The roi
// is validated and otherwise has no effect on the result.
#define BUFFER_SIZE(name, size)                                                    \
    QvlStatus name(QvlSize roi, int32_t kernelSize, int32_t* pBufferSize) {        \
        return reportPipelineSize(size(kernelSize), roi, kernelSize, pBufferSize); \
    }
// For 5 taps this reports 48 * 5 + 112 = 352 bytes.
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
#define ROWS(name, Form, bufferSize, firstCheck, BorderValue, pBorderValue)                                 \
    QvlStatus name(const Form::Src* pSrc, int32_t srcStep, Form::Dst* const* ppDst, QvlSize roi,            \
                   const Form::Tap* pKernel, int32_t kernelSize, int32_t xAnchor, QvlBorderType borderType, \
                   BorderValue borderValue, int32_t divisor, uint8_t* pBuffer) {                            \
        return filterRows<Form>(View{pSrc, srcStep}, ppDst, roi,                                            \
                                Kernel<Form::Tap>{pKernel, kernelSize, divisor, xAnchor}, borderType,       \
                                pBorderValue, pBuffer, bufferSize, firstCheck);                             \
    }
#define ROWS_C1(name, Form, bufferSize, firstCheck) \
    ROWS(name, Form, bufferSize, firstCheck, Form::Src, &borderValue)
#define ROWS_C3(name, Form, bufferSize, firstCheck) \
    ROWS(name, Form, bufferSize, firstCheck, const Form::Src*, borderValue)
ROWS_C1(qvliFilterRowBorderPipeline_16s_C1R, Form16sC1, rowPipeline_16s_C1, FirstCheck::divisor)
ROWS_C3(qvliFilterRowBorderPipeline_16s_C3R, Form16sC3, rowPipeline_16s_C3, FirstCheck::border)
ROWS_C1(qvliFilterRowBorderPipeline_16u_C1R, Form16u<1>, rowPipeline_16u_C1, FirstCheck::divisor)
ROWS_C3(qvliFilterRowBorderPipeline_16u_C3R, Form16u<3>, rowPipeline_16u_C3, FirstCheck::divisor)
ROWS_C1(qvliFilterRowBorderPipeline_8u16s_C1R, Form8u16s<1>, rowPipeline_8u16s_C1, FirstCheck::border)
ROWS_C3(qvliFilterRowBorderPipeline_8u16s_C3R, Form8u16s<3>, rowPipeline_8u16s_C3, FirstCheck::divisor)
ROWS_C1(qvliFilterRowBorderPipeline_Low_16s_C1R, FormLow16s<1>, rowPipeline_Low_16s_C1, FirstCheck::divisor)
ROWS_C3(qvliFilterRowBorderPipeline_Low_16s_C3R, FormLow16s<3>, rowPipeline_Low_16s_C3, FirstCheck::divisor)

#define ROWS_32F(name, Form, bufferSize, BorderValue, pBorderValue)                                       \
    QvlStatus name(const float* pSrc, int32_t srcStep, float* const* ppDst, QvlSize roi,                  \
                   const float* pKernel, int32_t kernelSize, int32_t xAnchor, QvlBorderType borderType,   \
                   BorderValue borderValue, uint8_t* pBuffer) {                                           \
        return filterRows<Form>(View{pSrc, srcStep}, ppDst, roi,                                          \
                                Kernel<float>{pKernel, kernelSize, 1, xAnchor}, borderType, pBorderValue, \
                                pBuffer, bufferSize, FirstCheck::border);                                 \
    }
ROWS_32F(qvliFilterRowBorderPipeline_32f_C1R, Form32f<1>, rowPipeline_32f_C1, float, &borderValue)
ROWS_32F(qvliFilterRowBorderPipeline_32f_C3R, Form32f<3>, rowPipeline_32f_C3, const float*, borderValue)
