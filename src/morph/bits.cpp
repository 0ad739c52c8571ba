/*
 * Defines the exported dilations and erosions of bit images. Each export packs its arguments into
 * a BitArguments and hands it to one template, which checks them and then runs the word-wise
 * morphology on the rows. The operation is a template argument, and it also changes the order of
 * the checks.
 */
#include "morph/bit_rows.h"

#include "morph/arguments.h"
#include "qvlcv/morph.h"

namespace qvl {
namespace {

template <class Op>
QvlStatus morphBits(const BitArguments& a) {
    Check check;
    a.checkPointers(check);
    // Offsets above 7 pass: the conversion to BitView turns 11 into one byte further on and bit 3.
    a.checkOffsets(check);
    a.checkRegion(check);
    // A mirror border must stop here, since the row reader would fill it with the neutral bit.
    a.checkBorder(check);
    // Erosion looks at the value first, dilation at the place.
    if (std::same_as<Op, BitErosion>) a.checkValue(check);
    a.checkPlace(check);
    // For erosion this repeats a test already made; it matters for dilation alone.
    a.checkValue(check);
    if (check.failed()) return check.status();
    // Seven arguments select the overload that does the work, not this function again.
    morphBits<Op>(a.src, a.dst, a.roi, Element(a.spec), Border{a.code}, a.outside(), WorkBuffer(a.buffer));
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The border value arrives by value here, so its address is never null, whereas the _L forms pass
// on the caller's pointer.
#define BITS_BORDER(name, Op)                                                                               \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset, uint8_t* pDst,               \
                   int32_t dstStep, int32_t dstBitOffset, QvlSize roiSize, QvlBorderType borderType,        \
                   uint8_t borderValue, const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer) {                \
        return morphBits<Op>({BitImage{pSrc, srcStep, srcBitOffset}, BitImage{pDst, dstStep, dstBitOffset}, \
                              roiSize, borderType, &borderValue, pSpec, pBuffer});                          \
    }
BITS_BORDER(qvliDilateBorder_1u_C1R, BitDilation)
BITS_BORDER(qvliErodeBorder_1u_C1R, BitErosion)

#define BITS_L(name, Op)                                                                                    \
    QvlStatus name(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset, uint8_t* pDst,               \
                   int64_t dstStep, int32_t dstBitOffset, QvlSizeL roiSize, QvlBorderType borderType,       \
                   const uint8_t* pBorderValue, const QvlMorphSpec* pSpec, uint8_t* pBuffer) {              \
        return morphBits<Op>({BitImage{pSrc, srcStep, srcBitOffset}, BitImage{pDst, dstStep, dstBitOffset}, \
                              roiSize, borderType, pBorderValue, pSpec, pBuffer});                          \
    }
BITS_L(qvliDilate_1u_C1R_L, BitDilation)
BITS_L(qvliErode_1u_C1R_L, BitErosion)
