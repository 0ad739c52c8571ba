#include "morph/pixel_rows.h"

#include "morph/arguments.h"
#include "qvlcv/morph.h"

namespace qvl {
namespace {

template <class Op, int channels, class T>
QvlStatus run(const MorphArguments<channels, T>& a, QvlBorderType code) {
    morph<Op, channels>(a.src, a.dst, a.roi, Element(a.spec), Border{code}, a.value, WorkBuffer(a.buffer));
    return QVL_OK;
}

template <class Op, int channels, class T>
QvlStatus morphBorder(const MorphArguments<channels, T>& a) {
    Check check = a.check();
    check.require(isMorphBorder(a.code), QVL_ERR_BORDER);
    a.template checkPlace<Op>(check);
    return check.failed() ? check.status() : run<Op>(a, a.template borderCode<Op>());
}

template <class Op, int channels, class T>
QvlStatus morphL(const MorphArguments<channels, T>& a) {
    const QvlBorderType code = foldSides(a.code);
    Check check = a.check();
    check.require(code == QVL_BORDER_IN_MEMORY || hasKind(code), QVL_ERR_BORDER);
    a.template checkPlace<Op>(check);
    check.require(below32(a.roi), a.template sizeLimit<Op>);
    check.require(a.src.step < most32 && a.dst.step < most32, a.template stepLimit<Op>);
    a.checkValue(check);
    return check.failed() ? check.status() : run<Op>(a, code);
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define BORDER(name, Op, T, channels, Value, value)                                                      \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roiSize,            \
                   QvlBorderType borderType, Value, const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer) { \
        return morphBorder<Op, channels, T>(                                                             \
            {{pSrc, srcStep}, {pDst, dstStep}, roiSize, borderType, value, pSpec, pBuffer});             \
    }
#define BORDER_C1(name, Op, T) BORDER(name, Op, T, 1, T borderValue, &borderValue)
#define BORDER_CN(name, Op, T, channels) BORDER(name, Op, T, channels, const T* pBorderValue, pBorderValue)
BORDER_C1(qvliDilateBorder_8u_C1R, Dilation, uint8_t)
BORDER_CN(qvliDilateBorder_8u_C3R, Dilation, uint8_t, 3)
BORDER_CN(qvliDilateBorder_8u_C4R, Dilation, uint8_t, 4)
BORDER_C1(qvliDilateBorder_16u_C1R, Dilation, uint16_t)
BORDER_C1(qvliDilateBorder_16s_C1R, Dilation, int16_t)
BORDER_C1(qvliDilateBorder_32f_C1R, Dilation, float)
BORDER_CN(qvliDilateBorder_32f_C3R, Dilation, float, 3)
BORDER_CN(qvliDilateBorder_32f_C4R, Dilation, float, 4)
BORDER_C1(qvliErodeBorder_8u_C1R, Erosion, uint8_t)
BORDER_CN(qvliErodeBorder_8u_C3R, Erosion, uint8_t, 3)
BORDER_CN(qvliErodeBorder_8u_C4R, Erosion, uint8_t, 4)
BORDER_C1(qvliErodeBorder_16u_C1R, Erosion, uint16_t)
BORDER_C1(qvliErodeBorder_16s_C1R, Erosion, int16_t)
BORDER_C1(qvliErodeBorder_32f_C1R, Erosion, float)
BORDER_CN(qvliErodeBorder_32f_C3R, Erosion, float, 3)
BORDER_CN(qvliErodeBorder_32f_C4R, Erosion, float, 4)

#define MORPH_L(name, Op, T, channels)                                                              \
    QvlStatus name(const T* pSrc, int64_t srcStep, T* pDst, int64_t dstStep, QvlSizeL roiSize,      \
                   QvlBorderType borderType, const T* pBorderValue, const QvlMorphSpec* pSpec,      \
                   uint8_t* pBuffer) {                                                              \
        return morphL<Op, channels, T>(                                                             \
            {{pSrc, srcStep}, {pDst, dstStep}, roiSize, borderType, pBorderValue, pSpec, pBuffer}); \
    }
MORPH_L(qvliDilate_8u_C1R_L, Dilation, uint8_t, 1)
MORPH_L(qvliDilate_8u_C3R_L, Dilation, uint8_t, 3)
MORPH_L(qvliDilate_8u_C4R_L, Dilation, uint8_t, 4)
MORPH_L(qvliDilate_16u_C1R_L, Dilation, uint16_t, 1)
MORPH_L(qvliDilate_16s_C1R_L, Dilation, int16_t, 1)
MORPH_L(qvliDilate_32f_C1R_L, Dilation, float, 1)
MORPH_L(qvliDilate_32f_C3R_L, Dilation, float, 3)
MORPH_L(qvliDilate_32f_C4R_L, Dilation, float, 4)
MORPH_L(qvliErode_8u_C1R_L, Erosion, uint8_t, 1)
MORPH_L(qvliErode_8u_C3R_L, Erosion, uint8_t, 3)
MORPH_L(qvliErode_8u_C4R_L, Erosion, uint8_t, 4)
MORPH_L(qvliErode_16u_C1R_L, Erosion, uint16_t, 1)
MORPH_L(qvliErode_16s_C1R_L, Erosion, int16_t, 1)
MORPH_L(qvliErode_32f_C1R_L, Erosion, float, 1)
MORPH_L(qvliErode_32f_C3R_L, Erosion, float, 3)
MORPH_L(qvliErode_32f_C4R_L, Erosion, float, 4)
