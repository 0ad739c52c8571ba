/*
 * Makes a smaller pyramid level with a symmetric kernel, in three steps that share one state in
 * the caller's memory: a size query, an initialiser and a run. The initialiser validates through
 * the size query, then puts a header and the normalised taps into the state. The run reads the
 * header back, checks the images against it, and lays the pipeline's rows over the memory behind
 * the taps. Kernel size and rate thus come from the state, not from the arguments of the run.
 */
#include "qvlcv/layer_down.h"

#include "core/check.h"
#include "core/unaligned.h"
#include "pyramid/down_pipeline.h"
#include "pyramid/layer_down_sizes.h"

namespace qvl {
namespace {

// The start of a state, at any address. The taps and the rows of the pipeline follow.
struct DownHeader {
    // What the size query yields for the initialiser's arguments; a run compares its own need with
    // it.
    int64_t stateBytes;
    float rate;
    int32_t kernelSize;
    // Equals isReady once the initialiser has stored the header; a run refuses other values.
    int32_t ready;
};
constexpr int32_t isReady = 1;

template <class T, int C>
struct DownLayout {
    // Members are initialised in this order, and the layout relies on it: the taps leave the
    // buffer first, so their place does not depend on the source width, and the pipeline takes its
    // rows from what follows.
    WorkBuffer work;
    float* taps;
    DownPipeline<T, C> pipeline;

    // Without a state, the layout only counts.
    DownLayout(void* pState, int kernelSize, int64_t srcWidth)
        : work(pState ? WorkBuffer(static_cast<std::byte*>(pState) + sizeof(DownHeader)) : WorkBuffer()),
          taps(work.take<float>(kernelSize)),
          pipeline(work, {taps, kernelSize}, srcWidth) {}

    // Goes through the same constructor as a real layout, so the count cannot drift from what a
    // run takes. The header is added because the work buffer starts behind it.
    static Bytes need(int kernelSize, int64_t srcWidth) {
        return DownLayout(nullptr, kernelSize, srcWidth).work.size() + sizeof(DownHeader);
    }
};

template <class T, int C, class Int>
QvlStatus layerDownGetSize(Size srcRoi, float rate, int kernelSize, Int* pStateSize, Int* pBufferSize) {
    Check check;
    check.notNull(pStateSize, pBufferSize);
    checkLayerParameters(check, srcRoi, rate, kernelSize);
    if (check.failed()) return check.status();

    // The list has one entry for each pixel of the longer side: 640 x 480 with 32-bit sizes gives
    // 8 * 640 = 5120 bytes. A small source, such as 5 x 100 with 5 taps, needs 0.
    const Bytes buffer = isSmallSource(srcRoi, kernelSize) ? 0 : levelListBytes<Int>(srcRoi);
    if (!buffer.fits<Int>()) return QVL_ERR_SIZE;
    const Bytes state = layerStateBytes<Int>(layerDownFormula<T, C, Int>(srcRoi, rate, kernelSize),
                                             DownLayout<T, C>::need(kernelSize, srcRoi.width));
    if (!state.fits<Int>()) return QVL_ERR_SIZE;
    // Nothing is reported until both sizes are known to fit.
    report(buffer, pBufferSize);
    return report(state, pStateSize);
}

// The sum of float taps, the left half standing for the right one. The order decides its last bit: whole
// groups of four taps in four lanes, then the centre, then the other taps.
float sumInLanes(const float* kernel, int size) {
    // With 11 taps the radius is 5: taps 0 to 3 go to one lane each, and tap 4 is added after the
    // centre. With 5 taps no group is complete, so the lanes stay zero.
    const int radius = size / 2, grouped = radius - radius % 4;
    float lanes[4] = {};
    for (int i = 0; i < grouped; ++i) lanes[i % 4] += 2 * kernel[i];
    float sum = ((lanes[1] + lanes[3]) + (lanes[0] + lanes[2])) + kernel[radius];
    for (int i = grouped; i < radius; ++i) sum += 2 * kernel[i];
    return sum;
}

// Integer taps are divided by their sum with 14 fraction bits, toward zero, and then lose the surplus bits.
template <class T>
void writeDownKernel(float* copy, const LayerTap<T>* kernel, int size) {
    if constexpr (std::same_as<T, float>) {
        writeFloatKernel(copy, kernel, size, sumInLanes(kernel, size));
    } else {
        const int64_t sum = symmetricSum(kernel, size);
        if (sum == 0) return writeUnscaledKernel(copy, kernel, size);
        // The taps 1 4 6 4 1 add up to 16, so the centre becomes 6 * 16384 / 16 = 6144 before the
        // shift. The sum is the divisor, hence the earlier exit for zero.
        const auto normalised = [=](int64_t tap) {
            return static_cast<float>(tap * (1 << 14) / sum >> (14 - DownFixedPoint<T>::tapBits));
        };
        writeSymmetricKernel(copy, kernel, size, normalised(kernel[size / 2]), normalised);
    }
}

template <class T, int C, class Int>
QvlStatus layerDownInit(QvlPyramidLayerDownState** ppState, Size srcRoi, float rate,
                        const LayerTap<T>* pKernel, int kernelSize, int32_t mode, uint8_t* pStateBuf,
                        const uint8_t* pBuffer) {
    Check check;
    check.require(mode == QVL_PYRAMID_LINEAR, QVL_ERR_BAD_ARG);
    check.notNull(ppState, pKernel, pStateBuf);
    // A null buffer is accepted only where the size query reports 0 bytes.
    if (!isSmallSource(srcRoi, kernelSize)) check.notNull(pBuffer);
    if (check.failed()) return check.status();
    Int stateBytes = 0, bufferBytes = 0;
    // This also checks the region, the rate and the kernel size, so it has to succeed before the
    // taps are written.
    const QvlStatus status = layerDownGetSize<T, C>(srcRoi, rate, kernelSize, &stateBytes, &bufferBytes);
    if (status != QVL_OK) return status;

    // The layout is built here only to find where a run will look for the taps.
    writeDownKernel<T>(DownLayout<T, C>(pStateBuf, kernelSize, srcRoi.width).taps, pKernel, kernelSize);
    storeAt(pStateBuf, DownHeader{stateBytes, rate, kernelSize, isReady});
    *ppState = reinterpret_cast<QvlPyramidLayerDownState*>(pStateBuf);
    // A warning still leaves a complete state that a run accepts; its right half mirrors the
    // caller's left half.
    return symmetryStatus(pKernel, kernelSize);
}

template <class T, int C>
QvlStatus layerDown(View<const T> src, Size srcRoi, View<T> dst, Size dstRoi,
                    QvlPyramidLayerDownState* pState) {
    Check check;
    checkLayerImages<T, C>(check, src, srcRoi, dst, dstRoi, pState);
    if (check.failed()) return check.status();

    const auto header = loadAt<DownHeader>(pState);
    if (!isPyramidRate(header.rate)) return QVL_ERR_BAD_ARG;
    // The destination must have exactly the size of the next level: 5 pixels at rate 2 need 3,
    // because 2 pixels grow to 4 at most.
    const Size level = downSize(srcRoi, header.rate);
    if (dstRoi.width != level.width || dstRoi.height != level.height) return QVL_ERR_SIZE;
    if (header.ready != isReady) return QVL_ERR_BAD_ARG;
    // The source may differ from the one the state was made for while its width still fits; the
    // height takes no part in the need.
    if (DownLayout<T, C>::need(header.kernelSize, srcRoi.width) > header.stateBytes) return QVL_ERR_SIZE;

    const DownLayout<T, C> layout(pState, header.kernelSize, srcRoi.width);
    layout.pipeline.run(src, {srcRoi.height, QVL_BORDER_MIRROR}, header.rate, dst, dstRoi);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The size query deduces Int from its output pointers. The initialiser has no such argument, so
// Int is named: it decides the state size that goes into the header.
#define LAYER_DOWN(form, T, channels, Roi, Int)                                                             \
    QvlStatus qvliPyramidLayerDownGetSize_##form(Roi srcRoi, float rate, int32_t kernelSize,                \
                                                 Int* pStateSize, Int* pBufferSize) {                       \
        return layerDownGetSize<T, channels>(srcRoi, rate, kernelSize, pStateSize, pBufferSize);            \
    }                                                                                                       \
    QvlStatus qvliPyramidLayerDownInit_##form(QvlPyramidLayerDownState** ppState, Roi srcRoi, float rate,   \
                                              const LayerTap<T>* pKernel, int32_t kernelSize, int32_t mode, \
                                              uint8_t* pStateBuf, uint8_t* pBuffer) {                       \
        return layerDownInit<T, channels, Int>(ppState, srcRoi, rate, pKernel, kernelSize, mode, pStateBuf, \
                                               pBuffer);                                                    \
    }                                                                                                       \
    QvlStatus qvliPyramidLayerDown_##form(const T* pSrc, Int srcStep, Roi srcRoi, T* pDst, Int dstStep,     \
                                          Roi dstRoi, QvlPyramidLayerDownState* pState) {                   \
        return layerDown<T, channels>({pSrc, srcStep}, srcRoi, {pDst, dstStep}, dstRoi, pState);            \
    }
LAYER_DOWN(8u_C1R, uint8_t, 1, QvlSize, int32_t)
LAYER_DOWN(8u_C3R, uint8_t, 3, QvlSize, int32_t)
LAYER_DOWN(16u_C1R, uint16_t, 1, QvlSize, int32_t)
LAYER_DOWN(16u_C3R, uint16_t, 3, QvlSize, int32_t)
LAYER_DOWN(32f_C1R, float, 1, QvlSize, int32_t)
LAYER_DOWN(32f_C3R, float, 3, QvlSize, int32_t)
LAYER_DOWN(32f_C1R_L, float, 1, QvlSizeL, int64_t)
