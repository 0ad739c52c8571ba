/*
 * Builds openings, closings, top-hats, black-hats and gradients out of dilations and erosions, and
 * answers the queries and fills the specs for them. The exported functions, made by the macros at
 * the end, pass an empty object of the operation's type next to the packed arguments, and
 * overloads on that type choose the checks and the way through. Every operation but the gradient
 * runs two passes in compose, and the hats then subtract; the gradient goes to
 * dilationMinusErosion. As the first failed check decides the status, the many check functions
 * differ mostly in their order. The mode set in a spec affects later calls that use it.
 */
#include "qvlcv/morph_advanced.h"

#include "morph/prepare.h"
#include "morph/two_passes.h"

namespace qvl {
namespace {

// The operations as types. A top-hat is checked like an opening, a black-hat like a closing.
struct Opening {
    using First = Erosion;
    using Second = Dilation;
};
// First and Second name the passes in the order they run. compose takes its two operations from
// them, and the checks use them to choose the status that each pass would give.
struct Closing {
    using First = Dilation;
    using Second = Erosion;
};
// Inherits First and Second, and converts to Opening where an overload asks for that type, as the
// 32-bit check of bit images does.
struct Tophat : Opening {};
// Stands to Closing as Tophat does to Opening: same passes, same overloads, but a type of its own,
// by which compose knows that a subtraction follows.
struct Blackhat : Closing {};
// Has no First and Second, so the general templates could not be compiled for it. Each function it
// passes through has an overload that names Gradient and is preferred as the more specialised one.
struct Gradient {};

// A code with all four sides in memory need not name a kind. The passes then take the neutral one.
constexpr QvlBorderType passKind(Border border) {
    // The result is always a kind that a pass accepts or the neutral one, so callers can build the
    // border of a pass from it without another test.
    return hasMorphKind(border) ? border.kind() : QVL_BORDER_NEUTRAL;
}

// Compares exact types, since Tophat is also an Opening: a test for the base class would count the
// plain opening as a hat.
template <class Operation>
constexpr bool isHat = std::same_as<Operation, Tophat> || std::same_as<Operation, Blackhat>;

// The last check of a top-hat or black-hat. They read the source again after the destination is written.
template <class Operation>
void checkHatInPlace(Check& check, const MorphPasses auto& args) {
    // For an opening or closing the first operand is true, so equal data pointers pass here. A hat
    // in place would subtract from a source that its own passes had overwritten.
    check.require(!isHat<Operation> || args.src.data != args.dst.data, QVL_ERR_IN_PLACE);
}

// Every operation but the gradient.
template <class Operation>
void compose(Operation, const MorphPasses auto& args, Border first, Border second, bool keepNegative) {
    // Afterwards args.dst holds the opening or closing, which the hats use as an operand below.
    twoPasses<typename Operation::First, typename Operation::Second>(args, first, second);
    // Starts again at the beginning of the caller's buffer. The subtraction may use the memory in
    // which the passes worked, so nothing but the destination can be carried over from them.
    const WorkBuffer work(args.buffer);
    // A top-hat is the source minus its opening: where the source is 9 and the opening 4, it gives
    // 5. A black-hat is the closing minus the source, hence the swapped operands on the next line.
    // For a plain opening or closing neither condition holds, and keepNegative has no effect.
    if (std::same_as<Operation, Tophat>) args.subtract(args.src, args.dst, keepNegative, work);
    if (std::same_as<Operation, Blackhat>) args.subtract(args.dst, args.src, keepNegative, work);
}

// ---- The operations with 32-bit sizes ----

template <class Operation, int channels, class T>
Check check32BitForm(Operation, const PixelPasses<channels, T>& args) {
    // Serves the four operations with two passes on pixel images. It has no test for a call in
    // place; for the hats run32BitForm adds one afterwards.
    Check check = args.firstChecks();
    check.require(isMorphBorder(args.border), QVL_ERR_BORDER);
    return check;
}
template <int channels, class T>
Check check32BitForm(Gradient, const PixelPasses<channels, T>& args) {
    // Tests the raw border code on top of the usual checks, because the gradient hands args.border
    // on unchanged instead of deriving a border for each pass.
    Check check = args.firstChecks();
    check.require(isFilterBorder(args.border.code), QVL_ERR_BORDER);
    // Dilation only selects whose rule for calls in place applies.
    args.template checkInPlace<Dilation>(check);
    return check;
}
// Also taken for a top-hat, by conversion to the base class.
Check check32BitForm(Opening, const BitPasses& args) {
    Check check;
    args.checkPointers(check);
    args.checkOffsets(check);
    args.checkRoi(check);
    args.checkBorder(check);
    return check;
}
// Differs from the opening only in testing the ROI before the offsets. With a negative offset and
// an invalid ROI, the opening would report the offset and the closing the ROI. Merging the two
// functions would change the status of such calls.
Check check32BitForm(Closing, const BitPasses& args) {
    Check check;
    args.checkPointers(check);
    args.checkRoi(check);
    args.checkOffsets(check);
    args.checkBorder(check);
    return check;
}
// Begins with the order of the opening, then adds the two tests that only the gradient has. The
// explicit Opening() selects that overload; passing the gradient's own type would call this
// function again.
Check check32BitForm(Gradient, const BitPasses& args) {
    Check check = check32BitForm(Opening(), args);
    check.require(isFilterBorder(args.border.code), QVL_ERR_BORDER);
    args.checkInPlace(check);
    return check;
}

// The second pass reads nothing in memory beyond the ROI. Differences below 0 are kept for 16s, not for
// floats.
template <class Operation>
QvlStatus run32BitForm(Operation operation, const MorphPasses auto& args) {
    Check check = check32BitForm(operation, args);
    // Added after the checks of the operation, so any other fault in the arguments is reported
    // before a hat in place.
    checkHatInPlace<Operation>(check, args);
    if (check.failed()) return check.status();
    // The border of the first pass depends on its operation: an opening asks with Erosion, a
    // closing with Dilation.
    const Border first = args.template borderOf32BitForm<typename Operation::First>();
    // The second border is built from the kind alone, which drops the flags for sides in memory.
    // The sign rule follows the element type here and not the mode in the spec.
    compose(operation, args, first, Border{passKind(args.border)}, !args.isFloat);
    return QVL_OK;
}
// Needs no borders for single passes: the element, the caller's border and the sign rule go to
// dilationMinusErosion in one call.
QvlStatus run32BitForm(Gradient operation, const MorphPasses auto& args) {
    const Check check = check32BitForm(operation, args);
    if (check.failed()) return check.status();
    dilationMinusErosion(args, StructuringElement(args.spec), args.border, !args.isFloat);
    return QVL_OK;
}

// ---- The operations with 64-bit sizes ----

// Any kind may stand with all four sides in memory, where it has no effect.
void checkBorderOf64BitForm(Check& check, Border border) {
    // Foreign flags are refused in either case. Without them, a known kind is enough, and so is
    // having all four sides in memory.
    check.require(hasOnlyMorphFlags(border) && (hasMorphKind(border) || border.allSidesInMemory()),
                  QVL_ERR_BORDER);
}

// The first pass covers the margins as well, so the step of the source must hold them. The checks run on a
// copy of the arguments with that ROI.
template <MorphPasses Passes>
void checkRoiOfFirstPass(Check& check, Passes args) {
    // The next line reads the spec, which is possible only once the pointers have been checked.
    // This return keeps a null spec from being read, so the pointer check must stay ahead of this
    // function.
    if (check.failed()) return;
    args.roi = Margins(StructuringElement(args.spec), args.border).around(args.roi);
    // The enlarged ROI concerns only what is read from the source. With the source's step in both
    // places, a destination step that fits just the caller's ROI does not make the check fail.
    args.dst.step = args.src.step;
    args.checkRoi(check);
}

// What each pass would refuse as a dilation or erosion of its own, the first before the second.
template <class Operation, int channels, class T>
void checkPasses(Check& check, const PixelPasses<channels, T>& args) {
    // The source belongs to the first pass and the destination to the second, and each step is
    // refused with the status of its own pass. In a closing, a source step that is too large gives
    // the code of a dilation, a destination step that of an erosion.
    checkRoiOfFirstPass(check, args);
    check.require(args.src.step < most32, args.template stepTooLarge<typename Operation::First>);
    check.require(args.dst.step < most32, args.template stepTooLarge<typename Operation::Second>);
}
template <class Operation>
void checkPasses(Check& check, const BitPasses& args) {
    // The offsets are tested apart, the source's before the larger ROI and the destination's after
    // everything else, because the destination is used only by the second pass.
    check.require(args.src.offset >= 0, QVL_ERR_SIZE);
    checkRoiOfFirstPass(check, args);
    // Asks passKind and not the border itself: a code without a kind counts as neutral and passes,
    // while a mirror border is refused for bit images.
    check.require(passKind(args.border) != QVL_BORDER_MIRROR, QVL_ERR_BORDER);
    check.require(args.dst.offset >= 0, QVL_ERR_SIZE);
}

// The general check of the 64-bit forms for two passes, for pixels and bits alike. The overloads
// of checkPasses supply what differs between them.
template <class Operation>
Check check64BitForm(Operation, const MorphPasses auto& args) {
    Check check;
    // A hat tests the limit of the ROI before anything else, the others only further down. With a
    // ROI that is too large and a null pointer, a top-hat returns QVL_ERR_SIZE_64, but an opening
    // returns the status for the pointer.
    check.require(!isHat<Operation> || below32(args.roi), QVL_ERR_SIZE_64);
    args.checkPointers(check);
    args.checkBorderValue(check);
    args.checkRoi(check);
    checkBorderOf64BitForm(check, args.border);
    check.require(below32(args.roi), QVL_ERR_SIZE_64);
    // Must come after checkPointers, since it derives the margins of the first pass from the spec.
    checkPasses<Operation>(check, args);
    checkHatInPlace<Operation>(check, args);
    return check;
}
template <int channels, class T>
Check check64BitForm(Gradient, const PixelPasses<channels, T>& args) {
    // The order depends on type and channels, so some checks appear twice. After the pointers,
    // integers test border value, ROI, border. Floats with several channels test border, ROI,
    // border value. Floats with one channel test ROI and border, and the border value at the very
    // end. A repeated call changes nothing where the check has been made before.
    Check check;
    check.require(below32(args.roi), QVL_ERR_SIZE_64);
    args.checkPointers(check);
    if (args.isFloat && channels > 1) checkBorderOf64BitForm(check, args.border);
    if (!args.isFloat) args.checkBorderValue(check);
    args.checkRoi(check);
    checkBorderOf64BitForm(check, args.border);
    // The rest as for a dilation.
    if (channels > 1) args.checkBorderValue(check);
    // The flags that concern only a first pass are taken off before this test, so they alone do
    // not cause a refusal.
    check.require(isMorphBorder(withoutFirstPassFlags(args.border)), QVL_ERR_BORDER);
    args.template checkInPlace<Dilation>(check);
    check.require(args.src.step < most32 && args.dst.step < most32, args.template stepTooLarge<Dilation>);
    // Matters only for floats with one channel: integers were tested at the top, and images with
    // several channels just before the border.
    args.checkBorderValue(check);
    return check;
}
// Tests the border value before ROI and border whatever the case, unlike the pixel version. The
// limit of the ROI comes first of all, as it does there.
Check check64BitForm(Gradient, const BitPasses& args) {
    Check check;
    check.require(below32(args.roi), QVL_ERR_SIZE_64);
    args.checkPointers(check);
    args.checkOffsets(check);
    args.checkBorderValue(check);
    args.checkRoi(check);
    args.checkBorder(check);
    args.checkInPlace(check);
    return check;
}

// Both passes work with the same kind of border, but with different flags: the first takes what
// firstPassBorder leaves, the second keeps those of the caller. The 32-bit form instead gives its
// second pass no flags.
template <class Operation>
QvlStatus run64BitForm(Operation operation, const MorphPasses auto& args) {
    const Check check = check64BitForm(operation, args);
    if (check.failed()) return check.status();
    const QvlBorderType kind = passKind(args.border);
    const Border first = firstPassBorder(args.border).withKind(kind), second = args.border.withKind(kind);
    // Whether negative differences stay is read from the spec here, where the 32-bit form goes by
    // the element type. Only the hats make use of it.
    compose(operation, args, first, second, StructuringElement(args.spec).keepsNegative());
    return QVL_OK;
}
// Takes the element in its form for a second pass and always keeps negative differences, whatever
// the mode in the spec says about them.
QvlStatus run64BitForm(Gradient operation, const MorphPasses auto& args) {
    const Check check = check64BitForm(operation, args);
    if (check.failed()) return check.status();
    constexpr bool keepNegative = true;
    dilationMinusErosion(args, StructuringElement(args.spec).forSecondPass(), args.border, keepNegative);
    return QVL_OK;
}

// ---- Queries and the initialiser with 64-bit sizes, and the mode ----

Check checkPair(Size roi, Size mask, QvlDataType type, int32_t channels, const auto*... pointers) {
    // The checks that the queries and the initialiser share. The pack lets a query pass its one
    // result pointer and the initialiser its mask and spec, and they are tested before any size.
    Check check;
    check.notNull(pointers...);
    check.size(roi);
    check.size(mask);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    checkTypeAndChannels(check, type, channels);
    // The ROI may fit while the ROI grown for both passes does not, so the grown one is tested
    // too. The mask comes first, and a mask that fails is never used for growing. Being a lambda,
    // the test is not computed at the call itself. A mask that is too large gives QVL_ERR_SIZE_64
    // here, but QVL_ERR_SIZE in the queries for a single dilation or erosion.
    check.require([&] { return within32(mask) && within32(grown(roi, mask, 2)); }, QVL_ERR_SIZE_64);
    return check;
}

// Type and channels are only checked: the size itself follows from the ROI and the mask.
QvlStatus pairSpecSize(Size roi, Size mask, QvlDataType type, int32_t channels, int64_t* pSpecSize) {
    const Check check = checkPair(roi, mask, type, channels, pSpecSize);
    if (check.failed()) return check.status();
    // The inner size is that of a spec for the ROI grown by two passes, with the mask brought to
    // odd sides.
    return report(advancedSpecSize(mask, specSizeL(grown(roi, mask, 2), madeOdd(mask))), pSpecSize);
}

QvlStatus pairBufferSize(Size roi, Size mask, QvlDataType type, int32_t channels, int64_t* pBufferSize) {
    const Check check = checkPair(roi, mask, type, channels, pBufferSize);
    if (check.failed()) return check.status();
    const int64_t bytes = morphElementBytes(type);
    Bytes pass = 0;
    // Tries the ROI as it is, grown once and grown twice, and keeps the largest of the three
    // sizes. The buffer then suffices for a pass over any of these regions.
    for (int passes = 0; passes <= 2; ++passes) {
        pass = std::max(pass, bufferSizeL(grown(roi, mask, passes), mask, bytes, channels));
    }
    // Works with the ROI grown twice and with bytes for a whole pixel: elements of 4 bytes in
    // three channels count as 12. The size for a single pass goes in separately.
    return report(advancedBufferSize(grown(roi, mask, 2), bytes * channels, pass), pBufferSize);
}

QvlStatus pairInit(Size roi, const uint8_t* pMask, Size mask, QvlDataType type, int32_t channels,
                   QvlMorphPairSpec* pSpec) {
    // checkPair tests the pointers first, so this limit is tested ahead of it. A ROI that is too
    // large wins over a null mask or spec here, while in the two queries the null pointer wins.
    if (!within32(roi)) return QVL_ERR_SIZE_64;
    const Check check = checkPair(roi, mask, type, channels, pMask, pSpec);
    // ROI, type and channels have been checked but are not stored: the spec gets the mask and its
    // size.
    if (!check.failed()) StructuringElement::store(pSpec, pMask, mask);
    return check.status();
}

// Takes an untyped pointer so that both kinds of spec can be passed. Any bit outside the two known
// flags is refused and leaves the spec as it was; 0, one flag or both together are accepted.
QvlStatus setMode(QvlMorphMode mode, void* pSpec) {
    Check check;
    check.notNull(pSpec);
    check.require((mode & ~(QVL_MORPH_SAME_MASK | QVL_MORPH_KEEP_NEGATIVE)) == 0, QVL_ERR_MODE);
    if (!check.failed()) StructuringElement::setMode(pSpec, mode);
    return check.status();
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The two exported setters differ only in the type of the spec. Both write the mode through the
// same function, so a new flag has to be admitted in one place only.
QvlStatus qvliMorphSetMode(QvlMorphMode mode, QvlMorphAdvSpec* pSpec) { return setMode(mode, pSpec); }
QvlStatus qvliMorphSetMode_L(QvlMorphMode mode, QvlMorphPairSpec* pSpec) { return setMode(mode, pSpec); }

// Like the macros for a single dilation or erosion, but with twoPassSizes, which BORDER_INIT below
// must use as well. A caller allocates by the one and initialises by the other.
#define BORDER_GET_SIZE(name, type, channels)                                                               \
    QvlStatus name(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize, int32_t* pBufferSize) {           \
        return reportSizes32(roiSize, maskSize, twoPassSizes(roiSize, maskSize, type, channels), pSpecSize, \
                             pBufferSize);                                                                  \
    }
BORDER_GET_SIZE(qvliMorphAdvGetSize_1u_C1R, QVL_1U, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_8u_C1R, QVL_8U, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_8u_C3R, QVL_8U, 3)
BORDER_GET_SIZE(qvliMorphAdvGetSize_8u_C4R, QVL_8U, 4)
BORDER_GET_SIZE(qvliMorphAdvGetSize_16u_C1R, QVL_16U, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_16s_C1R, QVL_16S, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_32f_C1R, QVL_32F, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_32f_C3R, QVL_32F, 3)
BORDER_GET_SIZE(qvliMorphAdvGetSize_32f_C4R, QVL_32F, 4)

#define BORDER_INIT(name, type, channels)                                                                   \
    QvlStatus name(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize, QvlMorphAdvSpec* pSpec,         \
                   uint8_t* pBuffer) {                                                                      \
        return initSpec32(roiSize, pMask, maskSize, twoPassSizes(roiSize, maskSize, type, channels), pSpec, \
                          pBuffer);                                                                         \
    }
BORDER_INIT(qvliMorphAdvInit_8u_C1R, QVL_8U, 1)
BORDER_INIT(qvliMorphAdvInit_8u_C3R, QVL_8U, 3)
BORDER_INIT(qvliMorphAdvInit_8u_C4R, QVL_8U, 4)
BORDER_INIT(qvliMorphAdvInit_16u_C1R, QVL_16U, 1)
BORDER_INIT(qvliMorphAdvInit_16s_C1R, QVL_16S, 1)
BORDER_INIT(qvliMorphAdvInit_32f_C1R, QVL_32F, 1)
BORDER_INIT(qvliMorphAdvInit_32f_C3R, QVL_32F, 3)
BORDER_INIT(qvliMorphAdvInit_32f_C4R, QVL_32F, 4)

// This form also clears the temporary image, which lies after the buffers of the two passes.
QvlStatus qvliMorphAdvInit_1u_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                  QvlMorphAdvSpec* pSpec, uint8_t* pBuffer) {
    // Converted once, because the sizes are needed again after the initialisation, to find the
    // temporary image.
    const Size roi = roiSize, mask = maskSize;
    const QvlStatus status = initSpec32(roi, pMask, mask, twoPassSizes(roi, mask, QVL_1U, 1), pSpec, pBuffer);
    // The buffer is written below, so a refused call has to leave first.
    if (status != QVL_OK) return status;
    // A row has one byte for each column of the ROI grown by one pass, rounded up to a multiple of
    // 32. A ROI of 100 x 50 with a mask of 5 x 5 gives 104 columns, so 128 bytes, times 54 rows:
    // 6912 bytes.
    const Bytes temporary = Bytes(roi.width + mask.width - 1).roundedUp(32) * (roi.height + mask.height - 1);
    // The start must agree with the place where the passes look for the temporary image. If the
    // buffers before it change in number or size, this offset has to change with them.
    std::fill_n(pBuffer + 2 * bitPassSize(roi, mask).count, temporary.count, uint8_t{0});
    return QVL_OK;
}

// Value is the declaration of the border parameter and value the expression that turns it into a
// pointer, so that one body serves images with one channel and with several.
#define BORDER(name, Operation, T, channels, Value, value)                                                \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roiSize,             \
                   QvlBorderType borderType, Value, const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer) {     \
        return run32BitForm(                                                                              \
            Operation(),                                                                                  \
            PixelPasses<channels, T>{                                                                     \
                {{pSrc, srcStep}, {pDst, dstStep}, roiSize, Border{borderType}, value, pSpec, pBuffer}}); \
    }
// The border value arrives by value and its address is passed on. That is sound because the
// parameter lives until the exported function returns, and the pointer is not used after that.
#define BORDER_C1(name, Operation, T) BORDER(name, Operation, T, 1, T borderValue, &borderValue)
// With several channels the caller's pointer goes through as it is, one element for each channel,
// and may therefore be null.
#define BORDER_CN(name, Operation, T, channels) \
    BORDER(name, Operation, T, channels, const T* pBorderValue, pBorderValue)
// Bit images need offsets besides the steps, as a row may begin within a byte, so they have a
// macro and an argument type of their own.
#define BORDER_BITS(name, Operation)                                                                     \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset, uint8_t* pDst,            \
                   int32_t dstStep, int32_t dstBitOffset, QvlSize roiSize, QvlBorderType borderType,     \
                   uint8_t borderValue, const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer) {                \
        return run32BitForm(Operation(), BitPasses{{BitImage{pSrc, srcStep, srcBitOffset},               \
                                                    BitImage{pDst, dstStep, dstBitOffset}, roiSize,      \
                                                    Border{borderType}, &borderValue, pSpec, pBuffer}}); \
    }
// The operation named here decides by its type alone which checks and passes run. An entry whose
// name and operation disagree would still compile.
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

QvlStatus qvliMorphGetSpecSize_L(QvlSizeL roiSize, QvlSizeL maskSize, QvlDataType dataType,
                                 int32_t numChannels, int64_t* pSpecSize) {
    return pairSpecSize(roiSize, maskSize, dataType, numChannels, pSpecSize);
}
QvlStatus qvliMorphGetBufferSize_L(QvlSizeL roiSize, QvlSizeL maskSize, QvlDataType dataType,
                                   int32_t numChannels, int64_t* pBufferSize) {
    return pairBufferSize(roiSize, maskSize, dataType, numChannels, pBufferSize);
}
QvlStatus qvliMorphInit_L(QvlSizeL roiSize, const uint8_t* pMask, QvlSizeL maskSize, QvlDataType dataType,
                          int32_t numChannels, QvlMorphPairSpec* pSpec) {
    return pairInit(roiSize, pMask, maskSize, dataType, numChannels, pSpec);
}

// Takes the border value by pointer even for one channel, unlike the 32-bit functions. It can be
// null, which is why the 64-bit checks test for it. The steps have 64 bits as well and are held
// below most32 by the checks for pixel images.
#define MORPH_L(name, Operation, T, channels)                                                      \
    QvlStatus name(const T* pSrc, int64_t srcStep, T* pDst, int64_t dstStep, QvlSizeL roiSize,     \
                   QvlBorderType borderType, const T* pBorderValue, const QvlMorphPairSpec* pSpec, \
                   uint8_t* pBuffer) {                                                             \
        return run64BitForm(Operation(), PixelPasses<channels, T>{{{pSrc, srcStep},                \
                                                                   {pDst, dstStep},                \
                                                                   roiSize,                        \
                                                                   Border{borderType},             \
                                                                   pBorderValue,                   \
                                                                   pSpec,                          \
                                                                   pBuffer}});                     \
    }
// The steps grow to 64 bits here, while the bit offsets keep 32.
#define BITS_L(name, Operation)                                                                          \
    QvlStatus name(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset, uint8_t* pDst,            \
                   int64_t dstStep, int32_t dstBitOffset, QvlSizeL roiSize, QvlBorderType borderType,    \
                   const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec, uint8_t* pBuffer) {       \
        return run64BitForm(Operation(), BitPasses{{BitImage{pSrc, srcStep, srcBitOffset},               \
                                                    BitImage{pDst, dstStep, dstBitOffset}, roiSize,      \
                                                    Border{borderType}, pBorderValue, pSpec, pBuffer}}); \
    }
BITS_L(qvliMorphOpen_1u_C1R_L, Opening)
MORPH_L(qvliMorphOpen_8u_C1R_L, Opening, uint8_t, 1)
MORPH_L(qvliMorphOpen_8u_C3R_L, Opening, uint8_t, 3)
MORPH_L(qvliMorphOpen_8u_C4R_L, Opening, uint8_t, 4)
MORPH_L(qvliMorphOpen_16u_C1R_L, Opening, uint16_t, 1)
MORPH_L(qvliMorphOpen_16s_C1R_L, Opening, int16_t, 1)
MORPH_L(qvliMorphOpen_32f_C1R_L, Opening, float, 1)
MORPH_L(qvliMorphOpen_32f_C3R_L, Opening, float, 3)
MORPH_L(qvliMorphOpen_32f_C4R_L, Opening, float, 4)
BITS_L(qvliMorphClose_1u_C1R_L, Closing)
MORPH_L(qvliMorphClose_8u_C1R_L, Closing, uint8_t, 1)
MORPH_L(qvliMorphClose_8u_C3R_L, Closing, uint8_t, 3)
MORPH_L(qvliMorphClose_8u_C4R_L, Closing, uint8_t, 4)
MORPH_L(qvliMorphClose_16u_C1R_L, Closing, uint16_t, 1)
MORPH_L(qvliMorphClose_16s_C1R_L, Closing, int16_t, 1)
MORPH_L(qvliMorphClose_32f_C1R_L, Closing, float, 1)
MORPH_L(qvliMorphClose_32f_C3R_L, Closing, float, 3)
MORPH_L(qvliMorphClose_32f_C4R_L, Closing, float, 4)
BITS_L(qvliMorphTophat_1u_C1R_L, Tophat)
MORPH_L(qvliMorphTophat_8u_C1R_L, Tophat, uint8_t, 1)
MORPH_L(qvliMorphTophat_8u_C3R_L, Tophat, uint8_t, 3)
MORPH_L(qvliMorphTophat_8u_C4R_L, Tophat, uint8_t, 4)
MORPH_L(qvliMorphTophat_16u_C1R_L, Tophat, uint16_t, 1)
MORPH_L(qvliMorphTophat_16s_C1R_L, Tophat, int16_t, 1)
MORPH_L(qvliMorphTophat_32f_C1R_L, Tophat, float, 1)
MORPH_L(qvliMorphTophat_32f_C3R_L, Tophat, float, 3)
MORPH_L(qvliMorphTophat_32f_C4R_L, Tophat, float, 4)
BITS_L(qvliMorphBlackhat_1u_C1R_L, Blackhat)
MORPH_L(qvliMorphBlackhat_8u_C1R_L, Blackhat, uint8_t, 1)
MORPH_L(qvliMorphBlackhat_8u_C3R_L, Blackhat, uint8_t, 3)
MORPH_L(qvliMorphBlackhat_8u_C4R_L, Blackhat, uint8_t, 4)
MORPH_L(qvliMorphBlackhat_16u_C1R_L, Blackhat, uint16_t, 1)
MORPH_L(qvliMorphBlackhat_16s_C1R_L, Blackhat, int16_t, 1)
MORPH_L(qvliMorphBlackhat_32f_C1R_L, Blackhat, float, 1)
MORPH_L(qvliMorphBlackhat_32f_C3R_L, Blackhat, float, 3)
MORPH_L(qvliMorphBlackhat_32f_C4R_L, Blackhat, float, 4)
BITS_L(qvliMorphGradient_1u_C1R_L, Gradient)
MORPH_L(qvliMorphGradient_8u_C1R_L, Gradient, uint8_t, 1)
MORPH_L(qvliMorphGradient_8u_C3R_L, Gradient, uint8_t, 3)
MORPH_L(qvliMorphGradient_8u_C4R_L, Gradient, uint8_t, 4)
MORPH_L(qvliMorphGradient_16u_C1R_L, Gradient, uint16_t, 1)
MORPH_L(qvliMorphGradient_16s_C1R_L, Gradient, int16_t, 1)
MORPH_L(qvliMorphGradient_32f_C1R_L, Gradient, float, 1)
MORPH_L(qvliMorphGradient_32f_C3R_L, Gradient, float, 3)
MORPH_L(qvliMorphGradient_32f_C4R_L, Gradient, float, 4)
