#include "morph/two_passes.h"

#include "qvlcv/morph_advanced.h"

namespace qvl {
namespace {

struct Opening {
    using First = Erosion;
    using Second = Dilation;
};
struct Closing {
    using First = Dilation;
    using Second = Erosion;
};
struct Tophat : Opening {};
struct Blackhat : Closing {};
struct Gradient {};

// The kind of border that a pass finds where a code names none but all four sides in memory.
constexpr QvlBorderType passKind(QvlBorderType code) {
    return hasKind(code) ? Border{code}.kind() : QVL_BORDER_NEUTRAL;
}

template <class Operation>
constexpr bool isHat = std::same_as<Operation, Tophat> || std::same_as<Operation, Blackhat>;

template <class Operation>
void compose(Operation, const auto& a, Border first, Border second, bool negative) {
    twoPasses<typename Operation::First, typename Operation::Second>(a, first, second);
    const WorkBuffer work(a.buffer);
    if (std::same_as<Operation, Tophat>) a.subtract(a.src, a.dst, negative, work);
    if (std::same_as<Operation, Blackhat>) a.subtract(a.dst, a.src, negative, work);
}

// ---- 32-bit sizes ----

template <class Operation, int channels, class T>
Check checkBorder(Operation, const Pixels<channels, T>& a) {
    Check check = a.check();
    check.require(isMorphBorder(a.code), QVL_ERR_BORDER);
    return check;
}
template <int channels, class T>
Check checkBorder(Gradient, const Pixels<channels, T>& a) {
    Check check = a.check();
    check.require(isFilterBorder(a.code), QVL_ERR_BORDER);
    a.template checkPlace<Dilation>(check);
    return check;
}
Check checkBorder(Opening, const Bits& a) {
    Check check;
    a.checkPointers(check);
    a.checkOffsets(check);
    a.checkRegion(check);
    a.checkBorder(check);
    return check;
}
Check checkBorder(Closing, const Bits& a) {
    Check check;
    a.checkPointers(check);
    a.checkRegion(check);
    a.checkOffsets(check);
    a.checkBorder(check);
    return check;
}
Check checkBorder(Gradient, const Bits& a) {
    Check check = checkBorder(Opening(), a);
    check.require(isFilterBorder(a.code), QVL_ERR_BORDER);
    a.checkPlace(check);
    return check;
}

// The second pass finds nothing in memory beyond the region. Floats never become negative, 16s may.
template <class Operation>
QvlStatus runBorder(Operation operation, const auto& a) {
    const Check check = checkBorder(operation, a);
    if (check.failed()) return check.status();
    const Border first{a.template borderCode<typename Operation::First>()};
    compose(operation, a, first, Border{passKind(a.code)}, !a.floats);
    return QVL_OK;
}
QvlStatus runBorder(Gradient operation, const auto& a) {
    const Check check = checkBorder(operation, a);
    if (!check.failed()) gradient(a, Element(a.spec), Border{a.code}, !a.floats);
    return check.status();
}

// ---- 64-bit sizes ----

// Any kind may stand with all four sides in memory, where it has no effect.
void checkSides(Check& check, QvlBorderType code) {
    check.require((code & ~0xFFF) == 0 && (hasKind(code) || (code & 0xF0) == 0xF0), QVL_ERR_BORDER);
}

// The first pass covers the margins as well, and so must the step of the source.
void checkFirstRegion(Check& check, auto a) {
    if (check.failed()) return;
    a.roi = Margins(Element(a.spec), a.code).around(a.roi);
    a.dst.step = a.src.step;
    a.checkRegion(check);
}

// What only the passes test, the first before the second.
template <class Operation, int channels, class T>
void checkPasses(Check& check, const Pixels<channels, T>& a) {
    checkFirstRegion(check, a);
    check.require(a.src.step < most32, a.template stepLimit<typename Operation::First>);
    check.require(a.dst.step < most32, a.template stepLimit<typename Operation::Second>);
}
template <class Operation>
void checkPasses(Check& check, const Bits& a) {
    check.require(a.src.offset >= 0, QVL_ERR_SIZE);
    checkFirstRegion(check, a);
    check.require(passKind(a.code) != QVL_BORDER_MIRROR, QVL_ERR_BORDER);
    check.require(a.dst.offset >= 0, QVL_ERR_SIZE);
}

template <class Operation>
Check checkL(Operation, const auto& a) {
    Check check;
    check.require(!isHat<Operation> || below32(a.roi), QVL_ERR_SIZE_64);
    a.checkPointers(check);
    a.checkValue(check);
    a.checkRegion(check);
    checkSides(check, a.code);
    check.require(below32(a.roi), QVL_ERR_SIZE_64);
    checkPasses<Operation>(check, a);
    return check;
}
template <int channels, class T>
Check checkL(Gradient, const Pixels<channels, T>& a) {
    Check check;
    check.require(below32(a.roi), QVL_ERR_SIZE_64);
    a.checkPointers(check);
    if (a.floats && channels > 1) checkSides(check, a.code);
    if (!a.floats) a.checkValue(check);
    a.checkRegion(check);
    checkSides(check, a.code);
    // The rest as for a dilation.
    if (channels > 1) a.checkValue(check);
    check.require(isMorphBorder(a.code & 0xFF), QVL_ERR_BORDER);
    a.template checkPlace<Dilation>(check);
    check.require(a.src.step < most32 && a.dst.step < most32, a.template stepLimit<Dilation>);
    a.checkValue(check);
    return check;
}
Check checkL(Gradient, const Bits& a) {
    Check check;
    check.require(below32(a.roi), QVL_ERR_SIZE_64);
    a.checkPointers(check);
    a.checkOffsets(check);
    a.checkValue(check);
    a.checkRegion(check);
    a.checkBorder(check);
    a.checkPlace(check);
    return check;
}

// The flags 0x10 to 0x80 name sides with pixels in memory for both passes, 0x100 to 0x800 for the first.
template <class Operation>
QvlStatus runL(Operation operation, const auto& a) {
    const Check check = checkL(operation, a);
    if (check.failed()) return check.status();
    const QvlBorderType kind = passKind(a.code);
    compose(operation, a, Border{kind | (foldSides(a.code) & 0xF0)}, Border{kind | (a.code & 0xF0)},
            Element(a.spec).keepsNegative());
    return QVL_OK;
}
QvlStatus runL(Gradient operation, const auto& a) {
    const Check check = checkL(operation, a);
    if (!check.failed()) gradient(a, Element(a.spec).second(), Border{a.code & 0xFF}, true);
    return check.status();
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define BORDER(name, Operation, T, channels, Value, value)                                            \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roiSize,         \
                   QvlBorderType borderType, Value, const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer) { \
        return runBorder(                                                                             \
            Operation(),                                                                              \
            Pixels<channels, T>{                                                                      \
                {{pSrc, srcStep}, {pDst, dstStep}, roiSize, borderType, value, pSpec, pBuffer}});     \
    }
#define BORDER_C1(name, Operation, T) BORDER(name, Operation, T, 1, T borderValue, &borderValue)
#define BORDER_CN(name, Operation, T, channels) \
    BORDER(name, Operation, T, channels, const T* pBorderValue, pBorderValue)
#define BORDER_BITS(name, Operation)                                                                         \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset, uint8_t* pDst,                \
                   int32_t dstStep, int32_t dstBitOffset, QvlSize roiSize, QvlBorderType borderType,         \
                   uint8_t borderValue, const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer) {                    \
        return runBorder(Operation(),                                                                        \
                         Bits{{BitImage{pSrc, srcStep, srcBitOffset}, BitImage{pDst, dstStep, dstBitOffset}, \
                               roiSize, borderType, &borderValue, pSpec, pBuffer}});                         \
    }
BORDER_BITS(qvliMorphOpenBorder_1u_C1R, Opening)
BORDER_C1(qvliMorphOpenBorder_8u_C1R, Opening, uint8_t)
BORDER_CN(qvliMorphOpenBorder_8u_C3R, Opening, uint8_t, 3)
BORDER_CN(qvliMorphOpenBorder_8u_C4R, Opening, uint8_t, 4)
BORDER_C1(qvliMorphOpenBorder_16u_C1R, Opening, uint16_t)
BORDER_C1(qvliMorphOpenBorder_16s_C1R, Opening, int16_t)
BORDER_C1(qvliMorphOpenBorder_32f_C1R, Opening, float)
BORDER_CN(qvliMorphOpenBorder_32f_C3R, Opening, float, 3)
BORDER_CN(qvliMorphOpenBorder_32f_C4R, Opening, float, 4)
BORDER_BITS(qvliMorphCloseBorder_1u_C1R, Closing)
BORDER_C1(qvliMorphCloseBorder_8u_C1R, Closing, uint8_t)
BORDER_CN(qvliMorphCloseBorder_8u_C3R, Closing, uint8_t, 3)
BORDER_CN(qvliMorphCloseBorder_8u_C4R, Closing, uint8_t, 4)
BORDER_C1(qvliMorphCloseBorder_16u_C1R, Closing, uint16_t)
BORDER_C1(qvliMorphCloseBorder_16s_C1R, Closing, int16_t)
BORDER_C1(qvliMorphCloseBorder_32f_C1R, Closing, float)
BORDER_CN(qvliMorphCloseBorder_32f_C3R, Closing, float, 3)
BORDER_CN(qvliMorphCloseBorder_32f_C4R, Closing, float, 4)
BORDER_BITS(qvliMorphTophatBorder_1u_C1R, Tophat)
BORDER_C1(qvliMorphTophatBorder_8u_C1R, Tophat, uint8_t)
BORDER_CN(qvliMorphTophatBorder_8u_C3R, Tophat, uint8_t, 3)
BORDER_CN(qvliMorphTophatBorder_8u_C4R, Tophat, uint8_t, 4)
BORDER_C1(qvliMorphTophatBorder_16u_C1R, Tophat, uint16_t)
BORDER_C1(qvliMorphTophatBorder_16s_C1R, Tophat, int16_t)
BORDER_C1(qvliMorphTophatBorder_32f_C1R, Tophat, float)
BORDER_CN(qvliMorphTophatBorder_32f_C3R, Tophat, float, 3)
BORDER_CN(qvliMorphTophatBorder_32f_C4R, Tophat, float, 4)
BORDER_BITS(qvliMorphBlackhatBorder_1u_C1R, Blackhat)
BORDER_C1(qvliMorphBlackhatBorder_8u_C1R, Blackhat, uint8_t)
BORDER_CN(qvliMorphBlackhatBorder_8u_C3R, Blackhat, uint8_t, 3)
BORDER_CN(qvliMorphBlackhatBorder_8u_C4R, Blackhat, uint8_t, 4)
BORDER_C1(qvliMorphBlackhatBorder_16u_C1R, Blackhat, uint16_t)
BORDER_C1(qvliMorphBlackhatBorder_16s_C1R, Blackhat, int16_t)
BORDER_C1(qvliMorphBlackhatBorder_32f_C1R, Blackhat, float)
BORDER_CN(qvliMorphBlackhatBorder_32f_C3R, Blackhat, float, 3)
BORDER_CN(qvliMorphBlackhatBorder_32f_C4R, Blackhat, float, 4)
BORDER_BITS(qvliMorphGradientBorder_1u_C1R, Gradient)
BORDER_C1(qvliMorphGradientBorder_8u_C1R, Gradient, uint8_t)
BORDER_CN(qvliMorphGradientBorder_8u_C3R, Gradient, uint8_t, 3)
BORDER_CN(qvliMorphGradientBorder_8u_C4R, Gradient, uint8_t, 4)
BORDER_C1(qvliMorphGradientBorder_16u_C1R, Gradient, uint16_t)
BORDER_C1(qvliMorphGradientBorder_16s_C1R, Gradient, int16_t)
BORDER_C1(qvliMorphGradientBorder_32f_C1R, Gradient, float)
BORDER_CN(qvliMorphGradientBorder_32f_C3R, Gradient, float, 3)
BORDER_CN(qvliMorphGradientBorder_32f_C4R, Gradient, float, 4)

#define WIDE(name, Operation, T, channels)                                                               \
    QvlStatus name(const T* pSrc, int64_t srcStep, T* pDst, int64_t dstStep, QvlSizeL roiSize,           \
                   QvlBorderType borderType, const T* pBorderValue, const QvlMorphPairSpec* pSpec,       \
                   uint8_t* pBuffer) {                                                                   \
        return runL(                                                                                     \
            Operation(),                                                                                 \
            Pixels<channels, T>{                                                                         \
                {{pSrc, srcStep}, {pDst, dstStep}, roiSize, borderType, pBorderValue, pSpec, pBuffer}}); \
    }
#define WIDE_BITS(name, Operation)                                                                      \
    QvlStatus name(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset, uint8_t* pDst,           \
                   int64_t dstStep, int32_t dstBitOffset, QvlSizeL roiSize, QvlBorderType borderType,   \
                   const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec, uint8_t* pBuffer) {      \
        return runL(Operation(),                                                                        \
                    Bits{{BitImage{pSrc, srcStep, srcBitOffset}, BitImage{pDst, dstStep, dstBitOffset}, \
                          roiSize, borderType, pBorderValue, pSpec, pBuffer}});                         \
    }
WIDE_BITS(qvliMorphOpen_1u_C1R_L, Opening)
WIDE(qvliMorphOpen_8u_C1R_L, Opening, uint8_t, 1)
WIDE(qvliMorphOpen_8u_C3R_L, Opening, uint8_t, 3)
WIDE(qvliMorphOpen_8u_C4R_L, Opening, uint8_t, 4)
WIDE(qvliMorphOpen_16u_C1R_L, Opening, uint16_t, 1)
WIDE(qvliMorphOpen_16s_C1R_L, Opening, int16_t, 1)
WIDE(qvliMorphOpen_32f_C1R_L, Opening, float, 1)
WIDE(qvliMorphOpen_32f_C3R_L, Opening, float, 3)
WIDE(qvliMorphOpen_32f_C4R_L, Opening, float, 4)
WIDE_BITS(qvliMorphClose_1u_C1R_L, Closing)
WIDE(qvliMorphClose_8u_C1R_L, Closing, uint8_t, 1)
WIDE(qvliMorphClose_8u_C3R_L, Closing, uint8_t, 3)
WIDE(qvliMorphClose_8u_C4R_L, Closing, uint8_t, 4)
WIDE(qvliMorphClose_16u_C1R_L, Closing, uint16_t, 1)
WIDE(qvliMorphClose_16s_C1R_L, Closing, int16_t, 1)
WIDE(qvliMorphClose_32f_C1R_L, Closing, float, 1)
WIDE(qvliMorphClose_32f_C3R_L, Closing, float, 3)
WIDE(qvliMorphClose_32f_C4R_L, Closing, float, 4)
WIDE_BITS(qvliMorphTophat_1u_C1R_L, Tophat)
WIDE(qvliMorphTophat_8u_C1R_L, Tophat, uint8_t, 1)
WIDE(qvliMorphTophat_8u_C3R_L, Tophat, uint8_t, 3)
WIDE(qvliMorphTophat_8u_C4R_L, Tophat, uint8_t, 4)
WIDE(qvliMorphTophat_16u_C1R_L, Tophat, uint16_t, 1)
WIDE(qvliMorphTophat_16s_C1R_L, Tophat, int16_t, 1)
WIDE(qvliMorphTophat_32f_C1R_L, Tophat, float, 1)
WIDE(qvliMorphTophat_32f_C3R_L, Tophat, float, 3)
WIDE(qvliMorphTophat_32f_C4R_L, Tophat, float, 4)
WIDE_BITS(qvliMorphBlackhat_1u_C1R_L, Blackhat)
WIDE(qvliMorphBlackhat_8u_C1R_L, Blackhat, uint8_t, 1)
WIDE(qvliMorphBlackhat_8u_C3R_L, Blackhat, uint8_t, 3)
WIDE(qvliMorphBlackhat_8u_C4R_L, Blackhat, uint8_t, 4)
WIDE(qvliMorphBlackhat_16u_C1R_L, Blackhat, uint16_t, 1)
WIDE(qvliMorphBlackhat_16s_C1R_L, Blackhat, int16_t, 1)
WIDE(qvliMorphBlackhat_32f_C1R_L, Blackhat, float, 1)
WIDE(qvliMorphBlackhat_32f_C3R_L, Blackhat, float, 3)
WIDE(qvliMorphBlackhat_32f_C4R_L, Blackhat, float, 4)
WIDE_BITS(qvliMorphGradient_1u_C1R_L, Gradient)
WIDE(qvliMorphGradient_8u_C1R_L, Gradient, uint8_t, 1)
WIDE(qvliMorphGradient_8u_C3R_L, Gradient, uint8_t, 3)
WIDE(qvliMorphGradient_8u_C4R_L, Gradient, uint8_t, 4)
WIDE(qvliMorphGradient_16u_C1R_L, Gradient, uint16_t, 1)
WIDE(qvliMorphGradient_16s_C1R_L, Gradient, int16_t, 1)
WIDE(qvliMorphGradient_32f_C1R_L, Gradient, float, 1)
WIDE(qvliMorphGradient_32f_C3R_L, Gradient, float, 3)
WIDE(qvliMorphGradient_32f_C4R_L, Gradient, float, 4)
