/*
 * Checks arguments, works out how many bytes the spec and the work buffer of a morphology call
 * need, and stores the mask in the spec; no image is processed. A caller first asks for the sizes,
 * allocates both blocks, and then calls the matching initialiser with the same roi and mask. The
 * exported functions at the end, largely made by macros, pass their arguments to the helpers in
 * the unnamed namespace. Those gather their refusals in a Check and write results after it has
 * passed. The forms with 32-bit sizes compute first and then test whether the result fits, while
 * the 64-bit ones limit the roi and the mask before computing.
 */
#include "morph/structuring_element.h"

#include "core/check.h"
#include "qvlcv/morph.h"
#include "qvlcv/morph_advanced.h"

namespace qvl {
namespace {

// ---- 32-bit sizes ----

struct BorderSizes {
    // Both stay in Bytes until fit() has been asked, because the queries hand them out as int32_t.
    Bytes spec, buffer;

    // One query reports both numbers, so one that is too large refuses the pair: 2147483647 bytes
    // still fit, 2147483648 do not.
    bool fit() const { return spec.fits<int32_t>() && buffer.fits<int32_t>(); }
};

// For dilation and erosion.
BorderSizes onePassSizes(Size roi, Size mask, QvlDataType type, int64_t channels) {
    // A bit image needs a buffer that depends on the width of the roi but not on its height, and
    // the channel count plays no part.
    if (type == QVL_1U) return {bitSpecSize(mask), bitBufferSize(roi.width, mask)};
    return {flatSpecSize(mask), flatBufferSize(roi, mask, morphElementBytes(type), channels)};
}

// The work buffer of each of two passes over a bit image: only what is needed where the total would leave 32
// bits.
Bytes bitPassSize(Size roi, Size mask) {
    // twoPassSizes and qvliMorphAdvInit_1u_C1R both call this function, the latter to find where
    // the temporary image begins. The two must get the same number for the same roi and mask, so
    // the choice may depend on nothing else.
    const Bytes usual = bitBufferSize(roi.width, mask);
    const bool totalFits = advancedBufferSize(grown(roi, mask, 1), 1, usual).fits<int32_t>();
    return totalFits ? usual : bitBufferNeeded(roi.width, mask);
}

// For opening, closing and the like.
BorderSizes twoPassSizes(Size roi, Size mask, QvlDataType type, int64_t channels) {
    const BorderSizes one = onePassSizes(roi, mask, type, channels);
    // Bit images choose their pass buffer by the total, the other types take the one-pass buffer
    // as it is.
    const Bytes pass = type == QVL_1U ? bitPassSize(roi, mask) : one.buffer;
    // The two-pass spec is sized around a complete one-pass spec. The buffer has to hold an image
    // between the passes as well, hence the grown roi and the bytes of a whole pixel: element
    // bytes times channels.
    return {advancedSpecSize(mask, one.spec),
            advancedBufferSize(grown(roi, mask, 1), morphElementBytes(type) * channels, pass)};
}

// A query and its initialiser refuse the same sizes.
Check checkBorderSizes(Size roi, Size mask, BorderSizes sizes, const auto*... pointers) {
    Check check;
    check.notNull(pointers...);
    check.size(roi);
    check.size(mask);
    // The sizes were computed by the caller before any check ran, even for a roi or mask refused
    // just above. The size functions must therefore cope with such input, and their result means
    // something only once both have passed.
    check.require(sizes.fit(), QVL_ERR_SIZE);
    return check;
}

QvlStatus borderGetSize(Size roi, Size mask, BorderSizes sizes, int32_t* pSpecSize, int32_t* pBufferSize) {
    const Check check = checkBorderSizes(roi, mask, sizes, pSpecSize, pBufferSize);
    if (check.failed()) return check.status();
    // After fit() both numbers go into an int32_t without loss, so the status of this first report
    // can be dropped. On a refusal neither output is written.
    report(sizes.spec, pSpecSize);
    return report(sizes.buffer, pBufferSize);
}

// The roi, the sizes and the buffer serve only to refuse a call: the mask and its size are all
// that goes into the spec. pSpec is void* so that one routine serves the one-pass and the two-pass
// spec types.
QvlStatus borderInit(Size roi, const uint8_t* pMask, Size mask, BorderSizes sizes, void* pSpec,
                     const uint8_t* pBuffer) {
    const Check check = checkBorderSizes(roi, mask, sizes, pMask, pSpec, pBuffer);
    if (!check.failed()) Element::store(pSpec, pMask, mask);
    return check.status();
}

// ---- 64-bit sizes ----

void checkForm(Check& check, QvlDataType type, int32_t channels) {
    // An element size of 0 marks a data type that morphology does not take. It has to be refused
    // before it enters a buffer formula as a factor.
    check.require(morphElementBytes(type) != 0, QVL_ERR_DATA_TYPE);
    check.require(channels == 1 || channels == 3 || channels == 4, QVL_ERR_CHANNELS);
}

// A roi beyond 32 bits and a mask beyond 32 bits give different statuses, QVL_ERR_SIZE_64 and
// QVL_ERR_SIZE.
QvlStatus getSpecSize(Size roi, Size mask, int64_t* pSpecSize) {
    Check check;
    check.notNull(pSpecSize);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    check.size(roi);
    check.size(mask);
    check.require(within32(mask), QVL_ERR_SIZE);
    // The size is computed in the passing branch alone, so specSizeL sees only a roi and a mask
    // within the limits.
    return check.failed() ? check.status() : report(specSizeL(roi, mask), pSpecSize);
}

QvlStatus getBufferSize(Size roi, Size mask, QvlDataType type, int32_t channels, int64_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    check.size(roi);
    check.size(mask);
    checkForm(check, type, channels);
    check.require(within32(mask), QVL_ERR_SIZE);
    if (check.failed()) return check.status();
    return report(bufferSizeL(roi, mask, morphElementBytes(type), channels), pBufferSize);
}

// Neither data type nor channel count is passed in, so the form cannot be checked here; the buffer
// query does that.
QvlStatus init(Size roi, const uint8_t* pMask, Size mask, QvlMorphSpec* pSpec) {
    Check check;
    check.notNull(pMask, pSpec);
    check.size(roi);
    check.size(mask);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    check.require(within32(mask), QVL_ERR_SIZE);
    if (!check.failed()) Element::store(pSpec, pMask, mask);
    return check.status();
}

Check checkPair(Size roi, Size mask, QvlDataType type, int32_t channels, const auto*... pointers) {
    Check check;
    check.notNull(pointers...);
    check.size(roi);
    check.size(mask);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    checkForm(check, type, channels);
    // Two passes in a row widen the roi twice, and the widened one must stay within 32 bits too.
    // The condition is passed as a callable, which leaves it to require when grown is computed.
    check.require([&] { return within32(mask) && within32(grown(roi, mask, 2)); }, QVL_ERR_SIZE_64);
    return check;
}

QvlStatus pairSpecSize(Size roi, Size mask, QvlDataType type, int32_t channels, int64_t* pSpecSize) {
    const Check check = checkPair(roi, mask, type, channels, pSpecSize);
    if (check.failed()) return check.status();
    // The inner spec is sized for the twice grown roi and for odd(mask), the outer part for the
    // mask as given.
    return report(advancedSpecSize(mask, specSizeL(grown(roi, mask, 2), odd(mask))), pSpecSize);
}

QvlStatus pairBufferSize(Size roi, Size mask, QvlDataType type, int32_t channels, int64_t* pBufferSize) {
    const Check check = checkPair(roi, mask, type, channels, pBufferSize);
    if (check.failed()) return check.status();
    const int64_t bytes = morphElementBytes(type);
    Bytes pass = 0;
    // The buffer must serve a pass over the roi as given, grown once and grown twice. Taking the
    // maximum avoids relying on the largest roi needing the most: needs of 100, 140 and 120 bytes
    // would give 140.
    for (int passes = 0; passes <= 2; ++passes) {
        pass = std::max(pass, bufferSizeL(grown(roi, mask, passes), mask, bytes, channels));
    }
    return report(advancedBufferSize(grown(roi, mask, 2), bytes * channels, pass), pBufferSize);
}

QvlStatus pairInit(Size roi, const uint8_t* pMask, Size mask, QvlDataType type, int32_t channels,
                   QvlMorphPairSpec* pSpec) {
    // Standing before checkPair, this makes an oversized roi give QVL_ERR_SIZE_64 even when a
    // pointer is null or the data type is refused as well.
    if (!within32(roi)) return QVL_ERR_SIZE_64;
    const Check check = checkPair(roi, mask, type, channels, pMask, pSpec);
    // Type and channels have been checked but are not stored, so later calls cannot learn them
    // from this step.
    if (!check.failed()) Element::store(pSpec, pMask, mask);
    return check.status();
}

// Takes both spec types as void*, so Element::setMode must find its place without being told which
// one it got. A refused mode, such as 2 or 3, leaves the spec as it was.
QvlStatus setMode(int32_t mode, void* pSpec) {
    Check check;
    check.notNull(pSpec);
    check.require(mode == 0 || mode == 1 || mode == 4 || mode == 5, QVL_ERR_MODE);
    if (!check.failed()) Element::setMode(pSpec, mode);
    return check.status();
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// `sizes` is the name of a size function, called here with the roi, mask, type and channels of the
// form.
#define BORDER_GET_SIZE(name, sizes, type, channels)                                                 \
    QvlStatus name(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize, int32_t* pBufferSize) {    \
        return borderGetSize(roiSize, maskSize, sizes(roiSize, maskSize, type, channels), pSpecSize, \
                             pBufferSize);                                                           \
    }
// Each row must name the same size function, type and channels as the initialiser of its form, or
// the two would refuse different sizes. qvliMorphAdvInit_1u_C1R has no BORDER_INIT row because it
// is written out further down.
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_1u_C1R, onePassSizes, QVL_1U, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_8u_C1R, onePassSizes, QVL_8U, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_8u_C3R, onePassSizes, QVL_8U, 3)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_8u_C4R, onePassSizes, QVL_8U, 4)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_16u_C1R, onePassSizes, QVL_16U, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_16s_C1R, onePassSizes, QVL_16S, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_32f_C1R, onePassSizes, QVL_32F, 1)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_32f_C3R, onePassSizes, QVL_32F, 3)
BORDER_GET_SIZE(qvliMorphologyBorderGetSize_32f_C4R, onePassSizes, QVL_32F, 4)
BORDER_GET_SIZE(qvliMorphAdvGetSize_1u_C1R, twoPassSizes, QVL_1U, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_8u_C1R, twoPassSizes, QVL_8U, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_8u_C3R, twoPassSizes, QVL_8U, 3)
BORDER_GET_SIZE(qvliMorphAdvGetSize_8u_C4R, twoPassSizes, QVL_8U, 4)
BORDER_GET_SIZE(qvliMorphAdvGetSize_16u_C1R, twoPassSizes, QVL_16U, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_16s_C1R, twoPassSizes, QVL_16S, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_32f_C1R, twoPassSizes, QVL_32F, 1)
BORDER_GET_SIZE(qvliMorphAdvGetSize_32f_C3R, twoPassSizes, QVL_32F, 3)
BORDER_GET_SIZE(qvliMorphAdvGetSize_32f_C4R, twoPassSizes, QVL_32F, 4)

#define BORDER_INIT(name, Spec, sizes, type, channels)                                                       \
    QvlStatus name(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize, Spec* pSpec, uint8_t* pBuffer) { \
        return borderInit(roiSize, pMask, maskSize, sizes(roiSize, maskSize, type, channels), pSpec,         \
                          pBuffer);                                                                          \
    }
BORDER_INIT(qvliMorphologyBorderInit_1u_C1R, QvlMorphBorderSpec, onePassSizes, QVL_1U, 1)
BORDER_INIT(qvliMorphologyBorderInit_8u_C1R, QvlMorphBorderSpec, onePassSizes, QVL_8U, 1)
BORDER_INIT(qvliMorphologyBorderInit_8u_C3R, QvlMorphBorderSpec, onePassSizes, QVL_8U, 3)
BORDER_INIT(qvliMorphologyBorderInit_8u_C4R, QvlMorphBorderSpec, onePassSizes, QVL_8U, 4)
BORDER_INIT(qvliMorphologyBorderInit_16u_C1R, QvlMorphBorderSpec, onePassSizes, QVL_16U, 1)
BORDER_INIT(qvliMorphologyBorderInit_16s_C1R, QvlMorphBorderSpec, onePassSizes, QVL_16S, 1)
BORDER_INIT(qvliMorphologyBorderInit_32f_C1R, QvlMorphBorderSpec, onePassSizes, QVL_32F, 1)
BORDER_INIT(qvliMorphologyBorderInit_32f_C3R, QvlMorphBorderSpec, onePassSizes, QVL_32F, 3)
BORDER_INIT(qvliMorphologyBorderInit_32f_C4R, QvlMorphBorderSpec, onePassSizes, QVL_32F, 4)
BORDER_INIT(qvliMorphAdvInit_8u_C1R, QvlMorphAdvSpec, twoPassSizes, QVL_8U, 1)
BORDER_INIT(qvliMorphAdvInit_8u_C3R, QvlMorphAdvSpec, twoPassSizes, QVL_8U, 3)
BORDER_INIT(qvliMorphAdvInit_8u_C4R, QvlMorphAdvSpec, twoPassSizes, QVL_8U, 4)
BORDER_INIT(qvliMorphAdvInit_16u_C1R, QvlMorphAdvSpec, twoPassSizes, QVL_16U, 1)
BORDER_INIT(qvliMorphAdvInit_16s_C1R, QvlMorphAdvSpec, twoPassSizes, QVL_16S, 1)
BORDER_INIT(qvliMorphAdvInit_32f_C1R, QvlMorphAdvSpec, twoPassSizes, QVL_32F, 1)
BORDER_INIT(qvliMorphAdvInit_32f_C3R, QvlMorphAdvSpec, twoPassSizes, QVL_32F, 3)
BORDER_INIT(qvliMorphAdvInit_32f_C4R, QvlMorphAdvSpec, twoPassSizes, QVL_32F, 4)

// This form also clears the temporary image, which lies behind the buffers of the two passes.
QvlStatus qvliMorphAdvInit_1u_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                  QvlMorphAdvSpec* pSpec, uint8_t* pBuffer) {
    const Size roi = roiSize, mask = maskSize;
    const QvlStatus status = borderInit(roi, pMask, mask, twoPassSizes(roi, mask, QVL_1U, 1), pSpec, pBuffer);
    // A refused call must not reach the fill, since pBuffer may be null and the sizes may be out
    // of range.
    if (status != QVL_OK) return status;
    // Counts one byte a pixel, with rows rounded up to 32 bytes. A roi of 100 x 50 and a mask of 5
    // x 3 give rows of 104, rounded to 128, times 52 rows: 6656 bytes.
    const Bytes temporary = Bytes(roi.width + mask.width - 1).roundedUp(32) * (roi.height + mask.height - 1);
    // If a pass takes 4096 bytes, clearing starts at byte 8192.
    std::fill_n(pBuffer + 2 * bitPassSize(roi, mask).count, temporary.count, uint8_t{0});
    return QVL_OK;
}

// Dilation and erosion share sizes and initialisation, so in these three macros their forms differ
// in name only.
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

QvlStatus qvliMorphSetMode(int32_t mode, QvlMorphAdvSpec* pSpec) { return setMode(mode, pSpec); }
QvlStatus qvliMorphSetMode_L(int32_t mode, QvlMorphPairSpec* pSpec) { return setMode(mode, pSpec); }

// This query, the next one and qvliMorphInit_L all go through checkPair, so a roi, mask, type and
// channel count accepted by one are accepted by the others.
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
