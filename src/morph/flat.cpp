/*
 * Holds the exported dilations and erosions with a border, for pixels of 8, 16 and 32 bits. Each
 * function packs its arguments into a MorphArguments, and morphBorder or morphL, for 32-bit and
 * 64-bit sizes, checks them. Only when every check has passed does run hand the images, the stored
 * mask, the border and the work buffer to morph, which does the work. The spec must have been
 * initialised beforehand, because the mask is read from it.
 */
#include "morph/flat.h"

#include "morph/arguments.h"
#include "qvlcv/morph.h"

namespace qvl {
namespace {

// Some forms refuse to work in place.
template <class Op, int channels, class T>
void checkPlace(Check& check, const MorphArguments<channels, T>& a) {
    // 16-bit signed pixels are refused in place for both operations, 16-bit unsigned ones for
    // erosion alone. For the other combinations the condition below is always true.
    constexpr bool apart =
        std::same_as<T, int16_t> || (std::same_as<T, uint16_t> && std::same_as<Op, Erosion>);
    // Images count as in place when they start at the same address.
    check.require(!apart || a.src.data != a.dst.data, QVL_ERR_IN_PLACE);
}

// The border code comes separately because the caller may have folded it; a.code still holds the
// raw flags and must not be used here. The status is QVL_OK whatever happens in morph, so
// everything that can be refused has to be refused before this call.
template <class Op, int channels, class T>
QvlStatus run(const MorphArguments<channels, T>& a, QvlBorderType code) {
    morph<Op, channels>(a.src, a.dst, a.roi, Element(a.spec), Border{code}, a.value, WorkBuffer(a.buffer));
    return QVL_OK;
}

template <class Op, int channels, class T>
QvlStatus morphBorder(const MorphArguments<channels, T>& a) {
    Check check = a.check();
    // Bits above the lowest twelve are refused on the raw code, before any folding: 0x1001 leaves
    // 0x1000 here and gives QVL_ERR_BORDER.
    check.require((a.code & ~0xFFF) == 0, QVL_ERR_BORDER);
    check.require(a.code == QVL_BORDER_IN_MEMORY || hasKind(a.code), QVL_ERR_BORDER);
    checkPlace<Op>(check, a);
    if (check.failed()) return check.status();
    // One form alone takes the high flags for sides as well.
    constexpr bool folds = std::same_as<Op, Dilation> && std::same_as<T, uint8_t> && channels == 1;
    // Forms that do not fold pass the code on unchanged, with whatever flags the checks let
    // through.
    return run<Op>(a, folds ? foldSides(a.code) : a.code);
}

// The 64-bit forms end one below the 32-bit ones, each with statuses of its own.
template <class Op, int channels, class T>
QvlStatus morphL(const MorphArguments<channels, T>& a, QvlStatus sizeLimit, QvlStatus stepLimit) {
    // Folding comes first, so the border check below judges the folded code, whereas morphBorder
    // judges the raw one.
    const QvlBorderType code = foldSides(a.code);
    Check check = a.check();
    check.require(code == QVL_BORDER_IN_MEMORY || hasKind(code), QVL_ERR_BORDER);
    checkPlace<Op>(check, a);
    // The comparison is strict: a width of 2147483646 passes, 2147483647 gives sizeLimit. That
    // status comes from the caller because it differs between forms.
    check.require(a.roi.width < most32 && a.roi.height < most32, sizeLimit);
    check.require(a.src.step < most32 && a.dst.step < most32, stepLimit);
    // The border value is a pointer in the 64-bit forms even for one channel, so it can be null
    // there.
    check.require(!a.lacksValue(), QVL_ERR_NULL_PTR);
    return check.failed() ? check.status() : run<Op>(a, code);
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// `Value` is a whole parameter declaration and `value` the expression that turns it into a
// pointer. The declaration must contain no comma, or the preprocessor would split it into two
// arguments.
#define BORDER(name, Op, T, channels, Value, value)                                                      \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roiSize,            \
                   QvlBorderType borderType, Value, const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer) { \
        return morphBorder<Op, channels, T>(                                                             \
            {{pSrc, srcStep}, {pDst, dstStep}, roiSize, borderType, value, pSpec, pBuffer});             \
    }
// With one channel the value is passed by value. Its address stays valid long enough, since the
// parameter lives until morphBorder has returned.
#define BORDER_C1(name, Op, T) BORDER(name, Op, T, 1, T borderValue, &borderValue)
// With several channels the caller's pointer is handed on as it came.
#define BORDER_CN(name, Op, T, channels) BORDER(name, Op, T, channels, const T* pBorderValue, pBorderValue)
// The operation and pixel type in a row also decide its special rules: this first form is the one
// that folds the side flags, and both 16s rows and the 16u erosion refuse to work in place.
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

// The last two columns: what a size and a step of 2^31 - 1 give.
#define MORPH_L(name, Op, T, channels, sizeLimit, stepLimit)                                       \
    QvlStatus name(const T* pSrc, int64_t srcStep, T* pDst, int64_t dstStep, QvlSizeL roiSize,     \
                   QvlBorderType borderType, const T* pBorderValue, const QvlMorphSpec* pSpec,     \
                   uint8_t* pBuffer) {                                                             \
        return morphL<Op, channels, T>(                                                            \
            {{pSrc, srcStep}, {pDst, dstStep}, roiSize, borderType, pBorderValue, pSpec, pBuffer}, \
            sizeLimit, stepLimit);                                                                 \
    }
MORPH_L(qvliDilate_8u_C1R_L, Dilation, uint8_t, 1, QVL_ERR_SIZE, QVL_ERR_STEP)
MORPH_L(qvliDilate_8u_C3R_L, Dilation, uint8_t, 3, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliDilate_8u_C4R_L, Dilation, uint8_t, 4, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliDilate_16u_C1R_L, Dilation, uint16_t, 1, QVL_ERR_SIZE, QVL_ERR_STEP)
MORPH_L(qvliDilate_16s_C1R_L, Dilation, int16_t, 1, QVL_ERR_SIZE, QVL_ERR_STEP)
MORPH_L(qvliDilate_32f_C1R_L, Dilation, float, 1, QVL_ERR_SIZE, QVL_ERR_STEP)
MORPH_L(qvliDilate_32f_C3R_L, Dilation, float, 3, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliDilate_32f_C4R_L, Dilation, float, 4, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliErode_8u_C1R_L, Erosion, uint8_t, 1, QVL_ERR_SIZE, QVL_ERR_STEP)
MORPH_L(qvliErode_8u_C3R_L, Erosion, uint8_t, 3, QVL_ERR_SIZE, QVL_ERR_STEP)
MORPH_L(qvliErode_8u_C4R_L, Erosion, uint8_t, 4, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliErode_16u_C1R_L, Erosion, uint16_t, 1, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliErode_16s_C1R_L, Erosion, int16_t, 1, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliErode_32f_C1R_L, Erosion, float, 1, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliErode_32f_C3R_L, Erosion, float, 3, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
MORPH_L(qvliErode_32f_C4R_L, Erosion, float, 4, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64)
