/*
 * Checks the arguments of the exported dilations and erosions and hands them to the filters, and
 * answers the size queries and fills the specs that these calls need. The macros at the end turn
 * each C signature into an argument struct and pick the operation, element type and channel count
 * as template arguments. From there a form for 32-bit or 64-bit sizes gathers its refusals in a
 * Check, where the first failure decides the status, so the order of the checks is part of the
 * behaviour. The filter starts only if nothing failed. A caller asks for the sizes, initialises
 * the spec and then filters with that spec and a work buffer.
 */
#include "qvlcv/morph.h"

#include "morph/arguments.h"
#include "morph/prepare.h"

namespace qvl {
namespace {

// ---- The operations ----

template <class Op, int channels, class T>
QvlStatus run(const PixelArguments<channels, T>& args, Border border) {
    // morph returns no status, so whatever is to be refused must be refused before this call. The
    // border is a parameter of its own because the two forms derive it differently from
    // args.border. The border value is read for a constant border only, so a null pointer does no
    // harm with the other kinds.
    morph<Op, channels>(args.src, args.dst, args.roi, StructuringElement(args.spec), border, args.borderValue,
                        WorkBuffer(args.buffer));
    return QVL_OK;
}

// Tests the border as the caller gave it, but filters with the one that borderOf32BitForm derives
// for this operation. Steps and sizes come from 32-bit parameters here, so the limits that the
// 64-bit form tests have no counterpart.
template <class Op, int channels, class T>
QvlStatus run32BitForm(const PixelArguments<channels, T>& args) {
    Check check = args.firstChecks();
    check.require(isMorphBorder(args.border), QVL_ERR_BORDER);
    args.template checkInPlace<Op>(check);
    // Just one side of the conditional is evaluated, so the border is not derived from refused
    // arguments.
    return check.failed() ? check.status() : run<Op>(args, args.template borderOf32BitForm<Op>());
}

// Unlike the 32-bit form, this one reduces the border first, then both tests and filters with the
// reduced one.
template <class Op, int channels, class T>
QvlStatus run64BitForm(const PixelArguments<channels, T>& args) {
    const Border border = firstPassBorder(args.border);
    Check check = args.firstChecks();
    check.require(isMorphBorder(border), QVL_ERR_BORDER);
    args.template checkInPlace<Op>(check);
    // The status belongs to the operation, so a dilation and an erosion may refuse the same ROI
    // with different codes. The same holds for the steps below.
    check.require(below32(args.roi), args.template sizeTooLarge<Op>);
    // The comparison is strict: a step equal to most32 is already refused, in the source or in the
    // destination.
    check.require(args.src.step < most32 && args.dst.step < most32, args.template stepTooLarge<Op>);
    // Comes last, so a missing border value is reported only for a call that has no other fault.
    args.checkBorderValue(check);
    return check.failed() ? check.status() : run<Op>(args, border);
}

// For both widths of sizes.
template <class Op>
QvlStatus runOnBits(const BitArguments& args) {
    // Pointers come first, then offsets, ROI and border: a call with a bad offset and a bad ROI
    // gets the status for the offset. The 32-bit wrappers pass the address of their own parameter
    // as the border value, so there it is never null.
    Check check;
    args.checkPointers(check);
    args.checkOffsets(check);
    args.checkRoi(check);
    args.checkBorder(check);
    // Erosion reports a missing border value before a call in place, dilation after it.
    if (std::same_as<Op, BitErosion>) args.checkBorderValue(check);
    args.checkInPlace(check);
    // For an erosion this repeats a test that has already been made and changes nothing. For a
    // dilation it is the first one, after the test for a call in place.
    args.checkBorderValue(check);
    if (check.failed()) return check.status();
    // The border bit is asked for only here, after the check of the border value has passed.
    morphBits<Op>(args.src, args.dst, args.roi, StructuringElement(args.spec), args.border, args.borderBit(),
                  WorkBuffer(args.buffer));
    return QVL_OK;
}

// ---- Queries and the initialiser with 64-bit sizes ----

QvlStatus getSpecSize(Size roi, Size mask, int64_t* pSpecSize) {
    // The ROI must pass within32 before its size is checked, while the mask is checked the other
    // way round. The statuses differ as well: QVL_ERR_SIZE_64 for the ROI, QVL_ERR_SIZE for the
    // mask.
    Check check;
    check.notNull(pSpecSize);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    check.size(roi);
    check.size(mask);
    check.require(within32(mask), QVL_ERR_SIZE);
    // The status of report is passed on, so a query whose arguments are fine still depends on what
    // report makes of the computed size.
    return check.failed() ? check.status() : report(specSizeL(roi, mask), pSpecSize);
}

// Same order as for the spec size, with type and channels tested between the size of the mask and
// its 32-bit limit. An unknown type is therefore reported before a mask that is too large.
QvlStatus getBufferSize(Size roi, Size mask, QvlDataType type, int32_t channels, int64_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    check.size(roi);
    check.size(mask);
    checkTypeAndChannels(check, type, channels);
    check.require(within32(mask), QVL_ERR_SIZE);
    // Leaves before morphElementBytes, which thus sees only a type that has passed the check.
    if (check.failed()) return check.status();
    return report(bufferSizeL(roi, mask, morphElementBytes(type), channels), pBufferSize);
}

// The ROI is checked but not stored: the spec is made from the mask and its size alone. Here the
// size check of the ROI precedes within32, the reverse of the two queries, so a ROI that fails
// both gets another status than there.
QvlStatus init(Size roi, const uint8_t* pMask, Size mask, QvlMorphSpec* pSpec) {
    Check check;
    check.notNull(pMask, pSpec);
    check.size(roi);
    check.size(mask);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    check.require(within32(mask), QVL_ERR_SIZE);
    // After a refusal nothing is written to the spec.
    if (!check.failed()) StructuringElement::store(pSpec, pMask, mask);
    return check.status();
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// This macro and BORDER_INIT both take their sizes from onePassSizes with the same arguments. A
// change to the sizes must go through that function, or the initialiser would work with other
// sizes than the caller was told to allocate.
#define BORDER_GET_SIZE(name, type, channels)                                                               \
    QvlStatus name(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize, int32_t* pBufferSize) {           \
        return reportSizes32(roiSize, maskSize, onePassSizes(roiSize, maskSize, type, channels), pSpecSize, \
                             pBufferSize);                                                                  \
    }
// Type and channel count are given by hand beside a name that already contains them, and the
// compiler does not compare the two. The entry for 8u_C3R must say QVL_8U and 3 here and in the
// list of initialisers.
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_1u_C1R, QVL_1U, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_8u_C1R, QVL_8U, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_8u_C3R, QVL_8U, 3)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_8u_C4R, QVL_8U, 4)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_16u_C1R, QVL_16U, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_16s_C1R, QVL_16S, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_32f_C1R, QVL_32F, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_32f_C3R, QVL_32F, 3)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_32f_C4R, QVL_32F, 4)

#define BORDER_INIT(name, type, channels)                                                                   \
    QvlStatus name(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize, QvlMorphBorderSpec* pSpec,      \
                   uint8_t* pBuffer) {                                                                      \
        return initSpec32(roiSize, pMask, maskSize, onePassSizes(roiSize, maskSize, type, channels), pSpec, \
                          pBuffer);                                                                         \
    }
BORDER_INIT(qvliMorphologyBorderInit_1u_C1R, QVL_1U, 1)
BORDER_INIT(qvliMorphologyBorderInit_8u_C1R, QVL_8U, 1)
BORDER_INIT(qvliMorphologyBorderInit_8u_C3R, QVL_8U, 3)
BORDER_INIT(qvliMorphologyBorderInit_8u_C4R, QVL_8U, 4)
BORDER_INIT(qvliMorphologyBorderInit_16u_C1R, QVL_16U, 1)
BORDER_INIT(qvliMorphologyBorderInit_16s_C1R, QVL_16S, 1)
BORDER_INIT(qvliMorphologyBorderInit_32f_C1R, QVL_32F, 1)
BORDER_INIT(qvliMorphologyBorderInit_32f_C3R, QVL_32F, 3)
BORDER_INIT(qvliMorphologyBorderInit_32f_C4R, QVL_32F, 4)

#define BORDER(name, Op, T, channels, Value, value)                                                      \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roiSize,            \
                   QvlBorderType borderType, Value, const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer) { \
        return run32BitForm<Op, channels, T>(                                                            \
            {{pSrc, srcStep}, {pDst, dstStep}, roiSize, Border{borderType}, value, pSpec, pBuffer});     \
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

#define BITS_BORDER(name, Op)                                                                               \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset, uint8_t* pDst,               \
                   int32_t dstStep, int32_t dstBitOffset, QvlSize roiSize, QvlBorderType borderType,        \
                   uint8_t borderValue, const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer) {                \
        return runOnBits<Op>({BitImage{pSrc, srcStep, srcBitOffset}, BitImage{pDst, dstStep, dstBitOffset}, \
                              roiSize, Border{borderType}, &borderValue, pSpec, pBuffer});                  \
    }
BITS_BORDER(qvliDilateBorder_1u_C1R, BitDilation)
BITS_BORDER(qvliErodeBorder_1u_C1R, BitErosion)

#define SPEC_SIZE(name)                                                       \
    QvlStatus name(QvlSizeL roiSize, QvlSizeL maskSize, int64_t* pSpecSize) { \
        return getSpecSize(roiSize, maskSize, pSpecSize);                     \
    }
SPEC_SIZE(qvliDilateGetSpecSize_L)
SPEC_SIZE(qvliErodeGetSpecSize_L)

#define BUFFER_SIZE(name)                                                                          \
    QvlStatus name(QvlSizeL roiSize, QvlSizeL maskSize, QvlDataType dataType, int32_t numChannels, \
                   int64_t* pBufferSize) {                                                         \
        return getBufferSize(roiSize, maskSize, dataType, numChannels, pBufferSize);               \
    }
BUFFER_SIZE(qvliDilateGetBufferSize_L)
BUFFER_SIZE(qvliErodeGetBufferSize_L)

#define INIT(name)                                                                                   \
    QvlStatus name(QvlSizeL roiSize, const uint8_t* pMask, QvlSizeL maskSize, QvlMorphSpec* pSpec) { \
        return init(roiSize, pMask, maskSize, pSpec);                                                \
    }
INIT(qvliDilateInit_L)
INIT(qvliErodeInit_L)

#define MORPH_L(name, Op, T, channels)                                                                      \
    QvlStatus name(const T* pSrc, int64_t srcStep, T* pDst, int64_t dstStep, QvlSizeL roiSize,              \
                   QvlBorderType borderType, const T* pBorderValue, const QvlMorphSpec* pSpec,              \
                   uint8_t* pBuffer) {                                                                      \
        return run64BitForm<Op, channels, T>(                                                               \
            {{pSrc, srcStep}, {pDst, dstStep}, roiSize, Border{borderType}, pBorderValue, pSpec, pBuffer}); \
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

#define BITS_L(name, Op)                                                                                    \
    QvlStatus name(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset, uint8_t* pDst,               \
                   int64_t dstStep, int32_t dstBitOffset, QvlSizeL roiSize, QvlBorderType borderType,       \
                   const uint8_t* pBorderValue, const QvlMorphSpec* pSpec, uint8_t* pBuffer) {              \
        return runOnBits<Op>({BitImage{pSrc, srcStep, srcBitOffset}, BitImage{pDst, dstStep, dstBitOffset}, \
                              roiSize, Border{borderType}, pBorderValue, pSpec, pBuffer});                  \
    }
BITS_L(qvliDilate_1u_C1R_L, BitDilation)
BITS_L(qvliErode_1u_C1R_L, BitErosion)
