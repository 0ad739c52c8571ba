/*
 * Computes the mean, and the mean with the standard deviation, of the pixels that an optional mask
 * and an optional channel of interest pick out of an image. The exported functions at the end pack
 * their pointers into a View and a Selection and call `mean` or `meanStdDev`. Both first run
 * `checkArguments`, then take sums and a count from stats/mean.h and divide. The deviation comes
 * from the sum of squares in one pass; for float images a second pass replaces it where the first
 * result is small beside the mean.
 */
#include "qvlcv/mean.h"

#include <cmath>

#include "stats/mean.h"

namespace qvl {
namespace {

// Shared by both families. The output pointers are not looked at here, since `mean` insists on its
// pointer while `meanStdDev` accepts null for either of its two.
template <class T>
Check checkArguments(View<const T> src, const Selection& selection, Size roi) {
    Check check;
    check.notNull(src.data);
    selection.checkMask(check);
    check.size(roi);
    check.steps(roi.width, selection.channels() * sizeof(T), src.step);
    // The integer forms check the alignment before the step of the mask, the float forms after it.
    if (std::integral<T>) check.aligned(sizeof(T), src.step);
    selection.checkMaskStep(check, roi);
    // For integers this repeats the check made above; for float it is the only check of the
    // alignment, so it must stay.
    check.aligned(sizeof(T), src.step);
    selection.checkCoi(check);
    return check;
}

template <class T>
QvlStatus mean(View<const T> src, const Selection& selection, Size roi, double* pMean) {
    // This comes before all other checks, so a null result pointer is reported even if other
    // arguments are wrong too.
    if (!pMean) return QVL_ERR_NULL_PTR;
    if (const Check check = checkArguments(src, selection, roi); check.failed()) return check.status();

    // An empty selection is not an error here: the count is 0, the division is skipped, and the
    // caller gets a mean of 0 with QVL_OK.
    const auto [total, count] = sumSelected(src, selection, roi);
    *pMean = count == 0 ? 0 : double(total) / double(count);
    return QVL_OK;
}

// The sum of squares as a double. Beyond 2^53 it is rounded, which shows in small deviations, so the way of
// rounding is fixed. For 16u it is the sum of two rounded parts: the squares of value - 32768, and the rest.
template <class T>
double squaresToDouble(Total<T> squares, Total<T> sum, int64_t pixels) {
    if constexpr (std::same_as<T, uint16_t>) {
        // Since 32768 squared is 2^30, this is the sum of (value - 32768)^2. The subtraction may
        // wrap below zero, but unsigned arithmetic is modulo 2^64 and the last term brings it
        // back. One pixel of 32770 gives 1073872900 - 2147614720 + 1073741824 = 4, which is 2
        // squared. `pixels` enters both parts with opposite signs and cancels but for rounding;
        // the caller passes the area of the whole region, not the selected count.
        const uint64_t centred = squares - 65536 * sum + (uint64_t(pixels) << 30);
        return 65536.0 * double(sum) - 0x1p30 * double(pixels) + double(centred);
    } else {
        return double(squares);
    }
}

// A second pass that sums the squared distances from the mean. Where the deviation is small beside the mean,
// the one-pass formula loses most of its bits to cancellation.
double deviationFrom(float mean, View<const float> src, const Selection& selection, Size roi, int64_t count) {
    // The mean is the fill for unselected pixels, so their distance is 0 and they add nothing to
    // the sum.
    Gather<float> gather(src, selection, mean);
    double squares = 0;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) {
        squares +=
            sumOfFloats(gather(x, y, n), n, [mean](auto value) { return (value - mean) * (value - mean); });
    });
    // Divides by the count itself, not by count - 1. Values 1000 and 1002 have the mean 1001,
    // squares 1 + 1, and a deviation of 1.
    return std::sqrt(squares / double(count));
}

template <class T>
QvlStatus meanStdDev(View<const T> src, const Selection& selection, Size roi, double* pMean,
                     double* pStdDev) {
    if (const Check check = checkArguments(src, selection, roi); check.failed()) return check.status();

    const auto [total, squares, count] = sumSelectedWithSquares(src, selection, roi);
    double mean = 0, deviation = 0;
    if (count != 0) {
        // Multiplying by the reciprocal can differ in the last bit from the division in `mean`: 49
        // pixels of 1 give slightly less than 1 here.
        const double perPixel = 1.0 / double(count);
        mean = double(total) * perPixel;
        // Rounding can push the difference just below 0, for instance on a constant image, and the
        // root would then be NaN; hence the fabs. Values 1 and 3 give squares 10 and mean 2, so 10
        // / 2 - 4 = 1 and the deviation is 1.
        deviation = std::sqrt(
            std::fabs(squaresToDouble<T>(squares, total, roi.width * roi.height) * perPixel - mean * mean));
        if constexpr (std::same_as<T, float>) {
            // True when the deviation is below about 22% of the mean's magnitude: with a mean of
            // 100, below about 22.4. With a mean of 0 it is false, and the second pass is spared.
            const bool isSmallBesideMean = deviation * deviation < mean * mean * 0.05;
            if (isSmallBesideMean) {
                deviation = deviationFrom(static_cast<float>(mean), src, selection, roi, count);
            }
        }
    }
    // Either pointer may be null if that result is not wanted. With nothing selected, both results
    // are 0.
    if (pMean) *pMean = mean;
    if (pStdDev) *pStdDev = deviation;
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// T is named in the call because it cannot be deduced from a braced View. Selection members that a
// macro does not name keep their defaults.
#define MEAN_C1M(name, T)                                                                               \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   double* pMean) {                                                                     \
        return mean<T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}}, roi, pMean);                   \
    }
MEAN_C1M(qvliMean_8u_C1MR, uint8_t)
MEAN_C1M(qvliMean_16u_C1MR, uint16_t)
MEAN_C1M(qvliMean_32f_C1MR, float)

#define MEAN_C3CM(name, T)                                                                              \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   int32_t coi, double* pMean) {                                                        \
        return mean<T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}, .coi = coi}, roi, pMean);       \
    }
MEAN_C3CM(qvliMean_8u_C3CMR, uint8_t)
MEAN_C3CM(qvliMean_16u_C3CMR, uint16_t)
MEAN_C3CM(qvliMean_32f_C3CMR, float)

#define MEAN_STDDEV_C1(name, T)                                                                   \
    QvlStatus name(const T* pSrc, int32_t srcStep, QvlSize roi, double* pMean, double* pStdDev) { \
        return meanStdDev<T>({pSrc, srcStep}, {}, roi, pMean, pStdDev);                           \
    }
MEAN_STDDEV_C1(qvliMean_StdDev_8u_C1R, uint8_t)
MEAN_STDDEV_C1(qvliMean_StdDev_16u_C1R, uint16_t)
MEAN_STDDEV_C1(qvliMean_StdDev_32f_C1R, float)

#define MEAN_STDDEV_C1M(name, T)                                                                        \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   double* pMean, double* pStdDev) {                                                    \
        return meanStdDev<T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}}, roi, pMean, pStdDev);    \
    }
MEAN_STDDEV_C1M(qvliMean_StdDev_8u_C1MR, uint8_t)
MEAN_STDDEV_C1M(qvliMean_StdDev_16u_C1MR, uint16_t)
MEAN_STDDEV_C1M(qvliMean_StdDev_32f_C1MR, float)

#define MEAN_STDDEV_C3C(name, T)                                                            \
    QvlStatus name(const T* pSrc, int32_t srcStep, QvlSize roi, int32_t coi, double* pMean, \
                   double* pStdDev) {                                                       \
        return meanStdDev<T>({pSrc, srcStep}, {.coi = coi}, roi, pMean, pStdDev);           \
    }
MEAN_STDDEV_C3C(qvliMean_StdDev_8u_C3CR, uint8_t)
MEAN_STDDEV_C3C(qvliMean_StdDev_16u_C3CR, uint16_t)
MEAN_STDDEV_C3C(qvliMean_StdDev_32f_C3CR, float)

#define MEAN_STDDEV_C3CM(name, T)                                                                       \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   int32_t coi, double* pMean, double* pStdDev) {                                       \
        return meanStdDev<T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}, .coi = coi}, roi, pMean,  \
                             pStdDev);                                                                  \
    }
MEAN_STDDEV_C3CM(qvliMean_StdDev_8u_C3CMR, uint8_t)
MEAN_STDDEV_C3CM(qvliMean_StdDev_16u_C3CMR, uint16_t)
MEAN_STDDEV_C3CM(qvliMean_StdDev_32f_C3CMR, float)
