#include "morph/element.h"

#include "core/check.h"
#include "qvlcv/morph.h"
#include "qvlcv/morph_advanced.h"

namespace qvl {
namespace {

QvlStatus borderSizes(Size roi, Size mask, Bytes spec, Bytes buffer, int32_t* pSpecSize,
                      int32_t* pBufferSize) {
    Check check;
    check.notNull(pSpecSize, pBufferSize);
    check.size(roi);
    check.size(mask);
    check.require(spec.fits<int32_t>() && buffer.fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();
    report(spec, pSpecSize);
    return report(buffer, pBufferSize);
}

QvlStatus borderInit(Size roi, const uint8_t* pMask, Size mask, void* pSpec, const uint8_t* pBuffer) {
    Check check;
    check.notNull(pMask, pSpec, pBuffer);
    check.size(roi);
    check.size(mask);
    if (!check.failed()) Element::store(pSpec, pMask, mask);
    return check.status();
}

// The bytes of an element, or 0 for types that morphology does not know.
constexpr int64_t elementBytes(QvlDataType type) {
    switch (type) {
        case QVL_1U:
        case QVL_8U:
            return 1;
        case QVL_16U:
        case QVL_16S:
            return 2;
        case QVL_32F:
            return 4;
        default:
            return 0;
    }
}

void checkForm(Check& check, QvlDataType type, int32_t channels) {
    check.require(elementBytes(type) != 0, QVL_ERR_DATA_TYPE);
    check.require(channels == 1 || channels == 3 || channels == 4, QVL_ERR_CHANNELS);
}

QvlStatus getSpecSize(Size roi, Size mask, int64_t* pSpecSize) {
    Check check;
    check.notNull(pSpecSize);
    check.require(within32(roi), QVL_ERR_SIZE_64);
    check.size(roi);
    check.size(mask);
    check.require(within32(mask), QVL_ERR_SIZE);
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
    return report(bufferSizeL(roi, mask, elementBytes(type), channels), pBufferSize);
}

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
    check.require([&] { return within32(mask) && within32(grown(roi, mask, 2)); }, QVL_ERR_SIZE_64);
    return check;
}

QvlStatus pairSpecSize(Size roi, Size mask, QvlDataType type, int32_t channels, int64_t* pSpecSize) {
    const Check check = checkPair(roi, mask, type, channels, pSpecSize);
    if (check.failed()) return check.status();
    return report(advancedSpecSize(mask, specSizeL(grown(roi, mask, 2), odd(mask))), pSpecSize);
}

QvlStatus pairBufferSize(Size roi, Size mask, QvlDataType type, int32_t channels, int64_t* pBufferSize) {
    const Check check = checkPair(roi, mask, type, channels, pBufferSize);
    if (check.failed()) return check.status();
    const int64_t bytes = elementBytes(type);
    Bytes pass = 0;
    for (int passes = 0; passes <= 2; ++passes) {
        pass = std::max(pass, bufferSizeL(grown(roi, mask, passes), mask, bytes, channels));
    }
    return report(advancedBufferSize(grown(roi, mask, 2), bytes * channels, pass), pBufferSize);
}

QvlStatus pairInit(Size roi, const uint8_t* pMask, Size mask, QvlDataType type, int32_t channels,
                   QvlMorphPairSpec* pSpec) {
    if (!within32(roi)) return QVL_ERR_SIZE_64;
    const Check check = checkPair(roi, mask, type, channels, pMask, pSpec);
    if (!check.failed()) Element::store(pSpec, pMask, mask);
    return check.status();
}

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

#define BORDER_SIZES(name, specSize, bufferSize)                                                  \
    QvlStatus name(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize, int32_t* pBufferSize) { \
        return borderSizes(roiSize, maskSize, specSize, bufferSize, pSpecSize, pBufferSize);      \
    }
#define FLAT_SIZES(name, bytes, channels) \
    BORDER_SIZES(name, flatSpecSize(maskSize), flatBufferSize(roiSize, maskSize, bytes, channels))
BORDER_SIZES(qvliMorphologyBorderGetSize_1u_C1R, bitSpecSize(maskSize),
             bitBufferSize(roiSize.width, maskSize))
FLAT_SIZES(qvliMorphologyBorderGetSize_8u_C1R, 1, 1)
FLAT_SIZES(qvliMorphologyBorderGetSize_8u_C3R, 1, 3)
FLAT_SIZES(qvliMorphologyBorderGetSize_8u_C4R, 1, 4)
FLAT_SIZES(qvliMorphologyBorderGetSize_16u_C1R, 2, 1)
FLAT_SIZES(qvliMorphologyBorderGetSize_16s_C1R, 2, 1)
FLAT_SIZES(qvliMorphologyBorderGetSize_32f_C1R, 4, 1)
FLAT_SIZES(qvliMorphologyBorderGetSize_32f_C3R, 4, 3)
FLAT_SIZES(qvliMorphologyBorderGetSize_32f_C4R, 4, 4)

#define BORDER_INIT(name, Spec)                                                                              \
    QvlStatus name(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize, Spec* pSpec, uint8_t* pBuffer) { \
        return borderInit(roiSize, pMask, maskSize, pSpec, pBuffer);                                         \
    }
BORDER_INIT(qvliMorphologyBorderInit_1u_C1R, QvlMorphBorderSpec)
BORDER_INIT(qvliMorphologyBorderInit_8u_C1R, QvlMorphBorderSpec)
BORDER_INIT(qvliMorphologyBorderInit_8u_C3R, QvlMorphBorderSpec)
BORDER_INIT(qvliMorphologyBorderInit_8u_C4R, QvlMorphBorderSpec)
BORDER_INIT(qvliMorphologyBorderInit_16u_C1R, QvlMorphBorderSpec)
BORDER_INIT(qvliMorphologyBorderInit_16s_C1R, QvlMorphBorderSpec)
BORDER_INIT(qvliMorphologyBorderInit_32f_C1R, QvlMorphBorderSpec)
BORDER_INIT(qvliMorphologyBorderInit_32f_C3R, QvlMorphBorderSpec)
BORDER_INIT(qvliMorphologyBorderInit_32f_C4R, QvlMorphBorderSpec)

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

#define ADV_SIZES(name, pixelBytes, specSize, passSize)      \
    BORDER_SIZES(name, advancedSpecSize(maskSize, specSize), \
                 advancedBufferSize(grown(roiSize, maskSize, 1), pixelBytes, passSize))
#define ADV_FLAT_SIZES(name, bytes, channels)                     \
    ADV_SIZES(name, (bytes) * (channels), flatSpecSize(maskSize), \
              flatBufferSize(roiSize, maskSize, bytes, channels))
ADV_SIZES(qvliMorphAdvGetSize_1u_C1R, 1, bitSpecSize(maskSize), bitBufferSize(roiSize.width, maskSize, 2))
ADV_FLAT_SIZES(qvliMorphAdvGetSize_8u_C1R, 1, 1)
ADV_FLAT_SIZES(qvliMorphAdvGetSize_8u_C3R, 1, 3)
ADV_FLAT_SIZES(qvliMorphAdvGetSize_8u_C4R, 1, 4)
ADV_FLAT_SIZES(qvliMorphAdvGetSize_16u_C1R, 2, 1)
ADV_FLAT_SIZES(qvliMorphAdvGetSize_16s_C1R, 2, 1)
ADV_FLAT_SIZES(qvliMorphAdvGetSize_32f_C1R, 4, 1)
ADV_FLAT_SIZES(qvliMorphAdvGetSize_32f_C3R, 4, 3)
ADV_FLAT_SIZES(qvliMorphAdvGetSize_32f_C4R, 4, 4)

BORDER_INIT(qvliMorphAdvInit_1u_C1R, QvlMorphAdvSpec)
BORDER_INIT(qvliMorphAdvInit_8u_C1R, QvlMorphAdvSpec)
BORDER_INIT(qvliMorphAdvInit_8u_C3R, QvlMorphAdvSpec)
BORDER_INIT(qvliMorphAdvInit_8u_C4R, QvlMorphAdvSpec)
BORDER_INIT(qvliMorphAdvInit_16u_C1R, QvlMorphAdvSpec)
BORDER_INIT(qvliMorphAdvInit_16s_C1R, QvlMorphAdvSpec)
BORDER_INIT(qvliMorphAdvInit_32f_C1R, QvlMorphAdvSpec)
BORDER_INIT(qvliMorphAdvInit_32f_C3R, QvlMorphAdvSpec)
BORDER_INIT(qvliMorphAdvInit_32f_C4R, QvlMorphAdvSpec)

QvlStatus qvliMorphSetMode(int32_t mode, QvlMorphAdvSpec* pSpec) { return setMode(mode, pSpec); }
QvlStatus qvliMorphSetMode_L(int32_t mode, QvlMorphPairSpec* pSpec) { return setMode(mode, pSpec); }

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
