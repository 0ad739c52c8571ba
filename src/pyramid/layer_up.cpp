/*
 * Makes a larger pyramid level with a symmetric kernel, using a state in the caller's memory. The
 * initialiser normalises the taps into that state and notes whether they are the binomial ones;
 * the run reads this back, checks that the rate permits the destination size, and picks one of two
 * ways. Doubling a one-channel 8-bit or float image with the binomial kernel has a form of its
 * own, and the rest goes through the general pipeline. Both take working memory from behind the
 * taps, so the taps must be taken first.
 */
#include "qvlcv/layer_up.h"

#include <numeric>

#include "core/check.h"
#include "core/unaligned.h"
#include "pyramid/up_binomial.h"
#include "pyramid/up_pipeline.h"

namespace qvl {
namespace {

// The start of a state, at any address. The taps and the working memory follow.
struct UpHeader {
    // The size computed for the initialiser's source; it bounds what a later run may use.
    int64_t stateBytes;
    float rate;
    int32_t kernelSize;
    // Depends on the taps alone; the run still looks at the rate and the sizes before it takes the
    // binomial way.
    int32_t isBinomial;
};

// The bytes that a run uses. The binomial form takes fewer.
template <class T, int C>
Bytes upStateNeed(int kernelSize, Size src, int64_t dstWidth) {
    // The general pipeline cannot widen rows with more taps than this. The result makes the size
    // query, the initialiser and the run treat such a kernel as a size that does not fit.
    if (kernelSize > RowWidener<T, C>::mostTaps) return Bytes::tooMany;
    WorkBuffer work;
    // The pipeline is built without memory, just to count what it takes. The taps are taken first,
    // as in a run.
    UpPipeline<T, C>(work, {work.take<float>(kernelSize), kernelSize}, src, dstWidth);
    return work.size() + sizeof(UpHeader);
}

// What the size query reports. The formula is part of the interface; it does not describe the layout.
template <class T, int C, class Int>
Bytes upStateBytes(Size src, float rate, int kernelSize) {
    const Bytes width = Bytes(src.width) + (kernelSize - 1), height = Bytes(src.height) + (kernelSize - 1);
    const Bytes area = C * width * height, line = C * std::max(width, height), taps = kernelSize;
    const Bytes formula = std::same_as<T, float>
                              ? 12 * area + 8 * line + 8 * taps + (sizeof(Int) == 8 ? 320 : 304)
                              : 10 * area + 16 * line + 4 * taps + 304;
    // The need is counted for the widest destination that the rate permits, since the run chooses
    // the width later.
    return layerStateBytes<Int>(formula,
                                upStateNeed<T, C>(kernelSize, src, greatestUpLength(src.width, rate)));
}

template <class T, int C, class Int>
QvlStatus layerUpGetSize(Size srcRoi, float rate, int kernelSize, Int* pStateSize) {
    Check check;
    checkLayerParameters(check, srcRoi, rate, kernelSize);
    check.notNull(pStateSize);
    if (check.failed()) return check.status();
    return report(upStateBytes<T, C, Int>(srcRoi, rate, kernelSize), pStateSize);
}

void writeUpKernel(float* copy, const float* kernel, int size) {
    // The start value must be a float: with an integer 0, accumulate would cut the fraction off
    // each partial sum. For 1 4 6 4 1 the left half is 5 and the whole sum 6 + 2 * 5 = 16.
    const float leftHalf = std::accumulate(kernel, kernel + size / 2, 0.0f);
    writeFloatKernel(copy, kernel, size, kernel[size / 2] + 2 * leftHalf);
}

// Integer taps are rounded to 14 fraction bits, in single precision, and then lose one.
void writeUpKernel(float* copy, const int16_t* kernel, int size) {
    const auto sum = static_cast<float>(symmetricSum(kernel, size));
    if (sum == 0) return writeUnscaledKernel(copy, kernel, size);
    // For 1 4 6 4 1 the scale is 1024 and the taps become 512 2048 3072 2048 512, together 8192.
    // For 1 1 1 each is 5461.33, then 5461, then 2730, so the total of 8190 falls a little short.
    // A nonzero sum is at least 1 in magnitude, which keeps the products within 2^29 and the cast
    // in range.
    const auto to13Bits = [](float with14Bits) {
        return static_cast<float>(static_cast<int32_t>(with14Bits + 0.5f) >> 1);
    };
    // The side taps use this rounded quotient, while the centre is multiplied first and divided
    // last; merging the two could change last bits.
    const float scale = 16384 / sum;
    writeSymmetricKernel(copy, kernel, size, to13Bits(16384.0f * kernel[size / 2] / sum),
                         [=](float tap) { return to13Bits(tap * scale); });
}

// Integer taps must be the binomial ones as the caller gives them, float taps once they are normalised.
template <class Tap>
bool isBinomialKernel(const Tap* kernel, const float* normalised, int size) {
    // The comparison is exact. Float taps 2 8 12 8 2 pass, as they normalise to sixteenths of 1 4
    // 6 4 1, but the same integer taps do not.
    constexpr float binomial[] = {1, 4, 6, 4, 1};
    if (size != 5) return false;
    for (int i = 0; i < size; ++i) {
        const float tap = std::same_as<Tap, float> ? 16 * normalised[i] : kernel[i];
        if (tap != binomial[i]) return false;
    }
    return true;
}

// The initialiser and the run both start here and take the taps first, so they agree on the
// address without storing it.
WorkBuffer behindHeader(void* pState) {
    return WorkBuffer(static_cast<std::byte*>(pState) + sizeof(UpHeader));
}

template <class T, int C, class Int>
QvlStatus layerUpInit(QvlPyramidLayerUpState** ppState, Size srcRoi, float rate, const LayerTap<T>* pKernel,
                      int kernelSize, int32_t mode, uint8_t* pStateBuf) {
    Check check;
    checkLayerParameters(check, srcRoi, rate, kernelSize);
    check.notNull(ppState, pKernel, pStateBuf);
    check.require(mode == QVL_PYRAMID_LINEAR, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();
    const Bytes stateBytes = upStateBytes<T, C, Int>(srcRoi, rate, kernelSize);
    if (!stateBytes.fits<Int>()) return QVL_ERR_SIZE;

    // The taps are written before the header because the binomial test for float taps reads the
    // normalised copy.
    float* taps = behindHeader(pStateBuf).take<float>(kernelSize);
    writeUpKernel(taps, pKernel, kernelSize);
    storeAt(pStateBuf,
            UpHeader{stateBytes.count, rate, kernelSize, isBinomialKernel(pKernel, taps, kernelSize)});
    *ppState = reinterpret_cast<QvlPyramidLayerUpState*>(pStateBuf);
    return symmetryStatus(pKernel, kernelSize);
}

// At rate 2, 5 pixels may grow to 9 or 10, since 4 pixels already reach 8. At rate 1.5 they may
// grow only to 7.
bool mayGrowTo(int64_t length, float rate, int64_t dstLength) {
    return dstLength >= leastUpLength(length, rate) && dstLength <= greatestUpLength(length, rate);
}

template <class T, int C>
QvlStatus layerUp(View<const T> src, Size srcRoi, View<T> dst, Size dstRoi, QvlPyramidLayerUpState* pState,
                  TapInterpolation interpolation) {
    Check check;
    checkLayerImages<T, C>(check, src, srcRoi, dst, dstRoi, pState);
    if (check.failed()) return check.status();

    const auto header = loadAt<UpHeader>(pState);
    const float rate = header.rate;
    if (!isPyramidRate(rate)) return QVL_ERR_BAD_ARG;
    if (!mayGrowTo(srcRoi.width, rate, dstRoi.width) || !mayGrowTo(srcRoi.height, rate, dstRoi.height))
        return QVL_ERR_SIZE;
    // This counts for the actual source and destination width, so a state also serves other sizes
    // that fit into it.
    if (upStateNeed<T, C>(header.kernelSize, srcRoi, dstRoi.width) > header.stateBytes) return QVL_ERR_SIZE;

    WorkBuffer work = behindHeader(pState);
    const LayerKernel kernel{work.take<float>(header.kernelSize), header.kernelSize};
    // The condition is constexpr so that BinomialDoubling is instantiated only for the pixel types
    // that take this way.
    if constexpr (C == 1 && !std::same_as<T, uint16_t>) {
        // Beyond 2^24 pixels the level sizes at rate 2 are rounded, and may be more than twice the source's.
        const bool isAtMostDouble =
            (dstRoi.width + 1) / 2 <= srcRoi.width && (dstRoi.height + 1) / 2 <= srcRoi.height;
        if (header.isBinomial && rate == 2 && isAtMostDouble) {
            BinomialDoubling<T>(work, srcRoi).run(src, dst, dstRoi);
            return QVL_OK;
        }
    }
    const Axis across{srcRoi.width, QVL_BORDER_MIRROR}, down{srcRoi.height, QVL_BORDER_MIRROR};
    // The rows are laid out for the destination width, so it goes to the constructor; the height
    // matters only to the run.
    UpPipeline<T, C>(work, kernel, srcRoi, dstRoi.width)
        .run(src, across, down, rate, interpolation, dst, dstRoi.height);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The last argument names a member of TapInterpolation. The long form passes difference and the
// others twoProducts, so the two one-channel float forms do not interpolate alike.
#define LAYER_UP(form, T, channels, Roi, Int, interpolation)                                               \
    QvlStatus qvliPyramidLayerUpGetSize_##form(Roi srcRoi, float rate, int32_t kernelSize,                 \
                                               Int* pStateSize) {                                          \
        return layerUpGetSize<T, channels>(srcRoi, rate, kernelSize, pStateSize);                          \
    }                                                                                                      \
    QvlStatus qvliPyramidLayerUpInit_##form(QvlPyramidLayerUpState** ppState, Roi srcRoi, float rate,      \
                                            const LayerTap<T>* pKernel, int32_t kernelSize, int32_t mode,  \
                                            uint8_t* pStateBuf) {                                          \
        return layerUpInit<T, channels, Int>(ppState, srcRoi, rate, pKernel, kernelSize, mode, pStateBuf); \
    }                                                                                                      \
    QvlStatus qvliPyramidLayerUp_##form(const T* pSrc, Int srcStep, Roi srcRoi, T* pDst, Int dstStep,      \
                                        Roi dstRoi, QvlPyramidLayerUpState* pState) {                      \
        return layerUp<T, channels>({pSrc, srcStep}, srcRoi, {pDst, dstStep}, dstRoi, pState,              \
                                    TapInterpolation::interpolation);                                      \
    }
LAYER_UP(8u_C1R, uint8_t, 1, QvlSize, int32_t, twoProducts)
LAYER_UP(8u_C3R, uint8_t, 3, QvlSize, int32_t, twoProducts)
LAYER_UP(16u_C1R, uint16_t, 1, QvlSize, int32_t, twoProducts)
LAYER_UP(16u_C3R, uint16_t, 3, QvlSize, int32_t, twoProducts)
LAYER_UP(32f_C1R, float, 1, QvlSize, int32_t, twoProducts)
LAYER_UP(32f_C3R, float, 3, QvlSize, int32_t, twoProducts)
LAYER_UP(32f_C1R_L, float, 1, QvlSizeL, int64_t, difference)
