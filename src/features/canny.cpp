/*
 * Marks the edges of an image by the Canny method, from its bytes or from derivatives that the
 * caller supplies, and writes 255 for an edge and 0 for any other pixel. Both forms check their
 * arguments, then give findEdges a norm and a source that yields one row of dx and dy at a time.
 * The map, the magnitudes and the stack all lie in the caller's buffer, so the size formulas must
 * cover what findEdges takes from it.
 */
#include "qvlcv/canny.h"

#include <algorithm>
#include <cmath>

#include "core/check.h"
#include "features/canny_core.h"
#include "filter/derivatives.h"

namespace qvl::canny {
namespace {

// The norms: the magnitude of a gradient, and whether the low threshold keeps it.
template <class M>
struct KeptAboveLow {
    using Magnitude = M;
    static bool isKept(M magnitude, M low) { return magnitude > low; }
};

// The sum of two int16_t magnitudes can reach 65536, for -32768 twice, so integers are added in 32
// bits.
template <class T>
using Widened = std::conditional_t<std::integral<T>, int32_t, float>;

template <class T>
struct L1 : KeptAboveLow<Widened<T>> {
    static Widened<T> of(T dx, T dy) { return std::abs(dx) + std::abs(dy); }
};

// The derivatives of bytes stay within 12240, so their magnitudes fit 16 bits: eight to a SIMD register.
struct ShortL1 : KeptAboveLow<int16_t> {
    // At most 12240 + 12240 = 24480, below the 32767 that int16_t holds.
    static int16_t of(int16_t dx, int16_t dy) { return int16_t(std::abs(dx) + std::abs(dy)); }
};

// The float export with 32-bit sizes also keeps a magnitude equal to the low threshold, and a NaN.
struct L1KeepingLow : L1<float> {
    // A comparison with a NaN is false, so the negated form keeps it where magnitude > low would
    // drop it. A kept NaN is no maximum itself, but it stops a neighbour that is compared with it
    // from being one.
    static bool isKept(float magnitude, float low) { return !(magnitude < low); }
};

template <class T>
struct SquaredL2 : KeptAboveLow<Widened<T>> {
    static Widened<T> of(T dx, T dy) {
        // Twice the square of -32768 would not fit.
        if constexpr (std::integral<T>) {
            // With -32767 as the least value the sum is at most 2 x 32767 x 32767 = 2147352578,
            // which int32_t holds.
            dx = std::max<T>(dx, -32767);
            dy = std::max<T>(dy, -32767);
        }
        return dx * dx + dy * dy;
    }
};

struct L2 : KeptAboveLow<float> {
    static float of(float dx, float dy) { return std::sqrt(dx * dx + dy * dy); }
};

// The two sources of rows of derivatives.
template <class T>
struct GivenGradient {
    View<const T> dx, dy;

    GradientRow<T> operator()(int64_t y) const { return {dx.row(y), dy.row(y)}; }
};

struct ImageGradient {
    BorderedImage<uint8_t> image;
    DxDyRow<uint8_t> differentiate;
    // dx and dy of an even row, then of an odd row.
    int16_t* rows;

    // findEdges still reads row y after asking for row y + 1, so two pairs of rows take turns.
    // With a width of 100, dx and dy start at elements 0 and 100 for an even y, and at 200 and 300
    // for an odd one.
    GradientRow<int16_t> operator()(int64_t y) const {
        const int64_t width = image.across.size;
        int16_t *dx = rows + y % 2 * 2 * width, *dy = dx + width;
        differentiate(image, y, 0, width, dx, dy);
        return {dx, dy};
    }
};

bool isNorm(QvlCannyNorm norm) { return norm == QVL_CANNY_NORM_L1 || norm == QVL_CANNY_NORM_L2; }
// A NaN makes its comparison false, so it is refused as either threshold.
bool areThresholds(float low, float high) { return low >= 0 && high >= low; }

// A byte of the map and a position on the stack for each pixel, and rows of magnitudes.
Bytes sizeFromDerivatives(Size roi) {
    // Of the 5 or 9 bytes, one is the state and 4 or 8 are the position. findEdges must be given
    // the same hasShortPositions, or the stack would outgrow its share. Three rows of 4-byte
    // magnitudes take 12 x width + 24 bytes of the rest.
    const Bytes framed = (Bytes(roi.width) + 2) * (Bytes(roi.height) + 2);
    return framed * (hasShortPositions(roi) ? 5 : 9) + Bytes(roi.width) * 16 + 160;
}

// The reported size is part of the interface, though it is used in another way: the rows of derivatives fit
// into what is left beside the stack and the magnitudes, and no image is copied.
Bytes sizeFromImage(Size roi, int taps) {
    // For an ROI of 64 x 64 and 3 taps, width is 66 and framed is 4356. The result is 1056 + 4384
    // + 17440 + 64 = 22944 bytes, with nothing for a copy because both sides are at least 3.
    const Bytes width = Bytes(roi.width) + (taps - 1), framed = width * (Bytes(roi.height) + (taps - 1));
    const Bytes copy = std::min(roi.width, roi.height) < taps ? framed.roundedUp(32) : 0;
    return copy + (width * 16).roundedUp(32) + framed.roundedUp(32) + (framed * 4).roundedUp(32) + 64;
}

// Int is the type of the export's sizes and steps.
template <class Int, class T>
QvlStatus fromDerivatives(View<const T> dx, View<const T> dy, View<uint8_t> dst, Size roi, float low,
                          float high, QvlCannyNorm norm, uint8_t* buffer) {
    const bool squared = norm == QVL_CANNY_NORM_L2;
    // SquaredL2 takes no root, so the thresholds are squared to match. A low threshold of 1.5
    // becomes 2.25, which findEdges cuts to 2 for integers: a sum of 4 is kept and one of 2 is
    // not.
    const float lowUsed = squared ? low * low : low, highUsed = squared ? high * high : high;
    Check check;
    check.notNull(dx.data, dy.data, dst.data, buffer);
    check.require(std::max<int64_t>({roi.width, roi.height, dx.step, dy.step, dst.step}) <= INT32_MAX,
                  QVL_ERR_SIZE_64);
    check.size(roi);
    check.steps(roi.width, sizeof(T), dx.step, dy.step);
    check.steps(roi.width, 1, dst.step);
    check.aligned(sizeof(T), dx.step, dy.step);
    check.require(std::integral<T> ? areThresholds(lowUsed, highUsed) : areThresholds(low, high),
                  QVL_ERR_BAD_ARG);
    check.require(isNorm(norm), QVL_ERR_NORM);
    check.require(sizeFromDerivatives(roi).fits<Int>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    const GivenGradient<T> gradient{dx, dy};
    const WorkBuffer work(buffer);
    if constexpr (std::same_as<T, float> && std::same_as<Int, int32_t>) {
        findEdges<L1KeepingLow>(gradient, roi, low, high, dst, work, hasShortPositions(roi));
    } else if (squared) {
        findEdges<SquaredL2<T>>(gradient, roi, lowUsed, highUsed, dst, work, hasShortPositions(roi));
    } else {
        findEdges<L1<T>>(gradient, roi, low, high, dst, work, hasShortPositions(roi));
    }
    return QVL_OK;
}

QvlStatus fromImage(View<const uint8_t> src, View<uint8_t> dst, Size roi, QvlFilterType filter,
                    QvlMaskSize mask, Border border, uint8_t borderValue, float low, float high,
                    QvlCannyNorm norm, uint8_t* buffer) {
    Check check;
    check.require(filter == QVL_FILTER_SCHARR ? mask == QVL_MASK_3X3 : isFixedMask(mask), QVL_ERR_MASK_SIZE);
    check.notNull(src.data, dst.data, buffer);
    check.size(roi);
    check.require(filter == QVL_FILTER_SOBEL || filter == QVL_FILTER_SCHARR, QVL_ERR_BAD_ARG);
    check.require(isNorm(norm) && areThresholds(low, high), QVL_ERR_BAD_ARG);
    check.require(isFilterBorder(border.code) && border.kind() != QVL_BORDER_MIRROR, QVL_ERR_BORDER);
    check.require(sizeFromImage(roi, maskTaps(mask)).fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    WorkBuffer work(buffer);
    // Taken first, so that findEdges takes its parts from what follows. With the L2 norm,
    // derivatives and magnitudes need 8 x width + 12 x width + 24 bytes. The reported size has 16
    // bytes per column for them, and the stack leaves at least 8 more per column of its own share.
    const ImageGradient gradient{{src, roi, border, borderValue},
                                 chooseDxDyRow<uint8_t>(filter, mask),
                                 work.take<int16_t>(4 * roi.width)};
    // The map is smaller than the buffer, whose size has 31 bits.
    constexpr bool shortPositions = true;
    if (norm == QVL_CANNY_NORM_L1) {
        findEdges<ShortL1>(gradient, roi, low, high, dst, work, shortPositions);
    } else {
        findEdges<L2>(gradient, roi, low, high, dst, work, shortPositions);
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl::canny

using namespace qvl;
using namespace qvl::canny;

QvlStatus qvliCannyBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst, int32_t dstStep,
                                 QvlSize roi, QvlFilterType filterType, QvlMaskSize mask,
                                 QvlBorderType border, uint8_t borderValue, float lowThreshold,
                                 float highThreshold, QvlCannyNorm norm, uint8_t* pBuffer) {
    return fromImage({pSrc, srcStep}, {pDst, dstStep}, roi, filterType, mask, Border{border}, borderValue,
                     lowThreshold, highThreshold, norm, pBuffer);
}

QvlStatus qvliCannyBorderGetSize(QvlSize roi, QvlFilterType, QvlMaskSize mask, int32_t,
                                 int32_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.size(roi);
    // The filter is not looked at, so Sobel and Scharr get the same size, and a mask that
    // fromImage refuses for Scharr still gets one.
    check.require(isFixedMask(mask), QVL_ERR_MASK_SIZE);
    return check.report(sizeFromImage(roi, maskTaps(mask)), pBufferSize);
}

#define CANNY(name, T)                                                                               \
    QvlStatus name(const T* pSrcDx, int32_t dxStep, const T* pSrcDy, int32_t dyStep, uint8_t* pDst,  \
                   int32_t dstStep, QvlSize roi, float lowThreshold, float highThreshold,            \
                   uint8_t* pBuffer) {                                                               \
        return fromDerivatives<int32_t, T>({pSrcDx, dxStep}, {pSrcDy, dyStep}, {pDst, dstStep}, roi, \
                                           lowThreshold, highThreshold, QVL_CANNY_NORM_L1, pBuffer); \
    }
// At a low threshold of 10, a magnitude of exactly 10 is dropped by the 16-bit export and kept by
// the float one, which uses L1KeepingLow.
CANNY(qvliCanny_16s8u_C1R, int16_t)
CANNY(qvliCanny_32f8u_C1R, float)

#define CANNY_L(name, T)                                                                             \
    QvlStatus name(const T* pSrcDx, int64_t dxStep, const T* pSrcDy, int64_t dyStep, uint8_t* pDst,  \
                   int64_t dstStep, QvlSizeL roi, float lowThreshold, float highThreshold,           \
                   QvlCannyNorm norm, uint8_t* pBuffer) {                                            \
        return fromDerivatives<int64_t, T>({pSrcDx, dxStep}, {pSrcDy, dyStep}, {pDst, dstStep}, roi, \
                                           lowThreshold, highThreshold, norm, pBuffer);              \
    }
CANNY_L(qvliCanny_16s8u_C1R_L, int16_t)
CANNY_L(qvliCanny_32f8u_C1R_L, float)

QvlStatus qvliCannyGetSize(QvlSize roi, int32_t* pBufferSize) {
    return reportForRoi(roi, sizeFromDerivatives(roi), pBufferSize);
}

QvlStatus qvliCannyGetSize_L(QvlSizeL roi, int64_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    // The same limit as in fromDerivatives, so no size is reported for an ROI whose sides that
    // function would refuse.
    check.require(std::max(roi.width, roi.height) <= INT32_MAX, QVL_ERR_SIZE_64);
    check.size(roi);
    return check.report(sizeFromDerivatives(roi), pBufferSize);
}
