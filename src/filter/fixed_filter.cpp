/*
 * Checks the arguments of the public fixed-kernel filters and hands valid calls to run, which does
 * the row and column passes. Two macros produce the exports: size queries go through reportSize
 * and filters through filter, with one BufferSize constant shared by both for each filter and
 * pixel type. A caller asks for the size, allocates that many bytes and passes them as pBuffer.
 * Nothing is kept between calls.
 */
#include "qvlcv/fixed_filter.h"

#include "core/check.h"
#include "filter/fixed_filter.h"
#include "filter/fixed_filter_sizes.h"

namespace qvl {
namespace {

using namespace fixed_filter;

template <class Filter3, class Filter5, class Src, class Dst>
QvlStatus filter(BufferSize bufferSize, View<const Src> src, View<Dst> dst, Size roi, QvlMaskSize mask,
                 QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {
    Check check;
    check.notNull(src.data, dst.data, pBuffer);
    check.size(roi);
    check.steps(roi.width, sizeof(Src), src.step);
    check.steps(roi.width, sizeof(Dst), dst.step);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(Dst), dst.step);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.require(isFixedMask(mask), QVL_ERR_MASK_SIZE);
    // Keeps the filter in step with reportSize, whose result is a 32-bit integer: a width whose
    // size does not fit is refused, although run never sees this number.
    check.require(bufferSize(roi.width, mask).fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    // The tap count is a compile-time constant in run, so each mask has its own instantiation.
    // Whatever is not 3x3 gets Filter5, which relies on isFixedMask having passed.
    const auto runForMask = mask == QVL_MASK_3X3 ? run<Filter3, Src, Dst> : run<Filter5, Src, Dst>;
    runForMask(src, dst, roi, Border{borderType}, borderValue, pBuffer);
    return QVL_OK;
}

// The height is checked but does not enter the size, as the ring in run holds one row per tap.
QvlStatus reportSize(BufferSize bufferSize, Size roi, QvlMaskSize mask, int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(isFixedMask(mask), QVL_ERR_MASK_SIZE);
    return check.report(bufferSize(roi.width, mask), pSize);
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define GET_BUFFER_SIZE(name, bufferSize)                           \
    QvlStatus name(QvlSize roi, QvlMaskSize mask, int32_t* pSize) { \
        return reportSize(bufferSize, roi, mask, pSize);            \
    }
// A filter needs the same constant here as in its FILTER line below, since filter refuses widths
// by it.
GET_BUFFER_SIZE(qvliFilterLaplacianGetBufferSize_32f_C1R, laplacianSize_32f)
GET_BUFFER_SIZE(qvliFilterLaplacianGetBufferSize_8u16s_C1R, laplacianSize_8u16s)
GET_BUFFER_SIZE(qvliFilterLowpassGetBufferSize_32f_C1R, lowpassSize_32f)
GET_BUFFER_SIZE(qvliFilterLowpassGetBufferSize_8u_C1R, lowpassSize_8u)
GET_BUFFER_SIZE(qvliFilterSobelCrossGetBufferSize_32f_C1R, sobelCrossSize_32f)
GET_BUFFER_SIZE(qvliFilterSobelCrossGetBufferSize_8u16s_C1R, sobelCrossSize_8u16s)

#define FILTER(name, Src, Dst, Filter3, Filter5, bufferSize)                                               \
    QvlStatus name(const Src* pSrc, int32_t srcStep, Dst* pDst, int32_t dstStep, QvlSize roi,              \
                   QvlMaskSize mask, QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {        \
        return filter<Filter3, Filter5, Src, Dst>(bufferSize, {pSrc, srcStep}, {pDst, dstStep}, roi, mask, \
                                                  borderType, borderValue, pBuffer);                       \
    }
FILTER(qvliFilterLaplacianBorder_32f_C1R, float, float, Laplacian3, Laplacian5, laplacianSize_32f)
FILTER(qvliFilterLaplacianBorder_8u16s_C1R, uint8_t, int16_t, Laplacian3, Laplacian5, laplacianSize_8u16s)
FILTER(qvliFilterLowpassBorder_32f_C1R, float, float, Lowpass<3>, Lowpass<5>, lowpassSize_32f)
FILTER(qvliFilterLowpassBorder_8u_C1R, uint8_t, uint8_t, Lowpass<3>, Lowpass<5>, lowpassSize_8u)
FILTER(qvliFilterSobelCrossBorder_32f_C1R, float, float, SobelCross<3>, SobelCross<5>, sobelCrossSize_32f)
FILTER(qvliFilterSobelCrossBorder_8u16s_C1R, uint8_t, int16_t, SobelCross<3>, SobelCross<5>,
       sobelCrossSize_8u16s)
