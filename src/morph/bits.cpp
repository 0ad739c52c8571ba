#include "morph/bits.h"

#include "morph/arguments.h"
#include "qvlcv/morph.h"

namespace qvl {
namespace {

// An image as callers give it.
template <class Byte>
struct BitImage {
    Byte* data;
    int64_t step;
    int32_t offset;
    operator BitView<Byte>() const { return {data, step, offset}; }
};

Check checkBits(const BitImage<const uint8_t>& src, const BitImage<uint8_t>& dst, Size roi,
                QvlBorderType code, const void* spec, const void* buffer) {
    Check check;
    check.notNull(src.data, dst.data, spec, buffer);
    check.require(src.offset >= 0 && dst.offset >= 0, QVL_ERR_SIZE);
    check.size(roi);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    check.steps(roi.width / 8 + (roi.width % 8 > 0), 1, src.step, dst.step);
    check.require((code & ~0xFFF) == 0, QVL_ERR_BORDER);
    check.require(code == QVL_BORDER_IN_MEMORY || (hasKind(code) && Border{code}.kind() != QVL_BORDER_MIRROR),
                  QVL_ERR_BORDER);
    return check;
}

template <class Op>
QvlStatus morphBitsBorder(const BitImage<const uint8_t>& src, const BitImage<uint8_t>& dst, Size roi,
                          QvlBorderType code, uint8_t value, const void* spec, uint8_t* buffer) {
    Check check = checkBits(src, dst, roi, code, spec, buffer);
    check.require(src.data != dst.data, QVL_ERR_IN_PLACE);
    if (check.failed()) return check.status();
    morphBits<Op>(src, dst, roi, Element(spec), Border{code}, value != 0, WorkBuffer(buffer));
    return QVL_OK;
}

template <class Op>
QvlStatus morphBitsL(const BitImage<const uint8_t>& src, const BitImage<uint8_t>& dst, Size roi,
                     QvlBorderType code, const uint8_t* value, const void* spec, uint8_t* buffer) {
    const bool constant = Border{code}.kind() == QVL_BORDER_CONSTANT;
    Check check = checkBits(src, dst, roi, code, spec, buffer);
    // Erosion looks at the value first, dilation at the place.
    check.require(std::same_as<Op, BitDilation> || !constant || value, QVL_ERR_NULL_PTR);
    check.require(src.data != dst.data, QVL_ERR_IN_PLACE);
    check.require(!constant || value, QVL_ERR_NULL_PTR);
    if (check.failed()) return check.status();
    morphBits<Op>(src, dst, roi, Element(spec), Border{code}, constant && *value, WorkBuffer(buffer));
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define BITS_BORDER(name, Op)                                                                             \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset, uint8_t* pDst,             \
                   int32_t dstStep, int32_t dstBitOffset, QvlSize roiSize, QvlBorderType borderType,      \
                   uint8_t borderValue, const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer) {              \
        return morphBitsBorder<Op>({pSrc, srcStep, srcBitOffset}, {pDst, dstStep, dstBitOffset}, roiSize, \
                                   borderType, borderValue, pSpec, pBuffer);                              \
    }
BITS_BORDER(qvliDilateBorder_1u_C1R, BitDilation)
BITS_BORDER(qvliErodeBorder_1u_C1R, BitErosion)

#define BITS_L(name, Op)                                                                              \
    QvlStatus name(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset, uint8_t* pDst,         \
                   int64_t dstStep, int32_t dstBitOffset, QvlSizeL roiSize, QvlBorderType borderType, \
                   const uint8_t* pBorderValue, const QvlMorphSpec* pSpec, uint8_t* pBuffer) {        \
        return morphBitsL<Op>({pSrc, srcStep, srcBitOffset}, {pDst, dstStep, dstBitOffset}, roiSize,  \
                              borderType, pBorderValue, pSpec, pBuffer);                              \
    }
BITS_L(qvliDilate_1u_C1R_L, BitDilation)
BITS_L(qvliErode_1u_C1R_L, BitErosion)
