/*
 * Computes the maximum (Inf), L1 and L2 norms of an image, of the difference of two images, and of
 * that difference relative to the second image, over the pixels that a mask and a channel of
 * interest select. Each family checks its arguments and then accumulates a total chunk by chunk.
 * `normFromTotal` turns the total into the norm as the last step, so the root of L2 is taken once
 * and not per chunk. The norm is a template argument throughout, which fixes the choice at compile
 * time.
 */
#include "qvlcv/norm.h"

#include <bit>
#include <limits>

#include "stats/norm.h"

namespace qvl {
namespace {

using namespace norms;

// An L2 total is still a sum of squares and needs the root; the other totals are the norm already.
// For the values 3 and 4, L2 turns 25 into 5, while the 7 of L1 and the 4 of Inf pass through.
template <QvlNorm norm>
double normFromTotal(double total) {
    return norm == QVL_NORM_L2 ? std::sqrt(total) : total;
}

// The norm of a single image. Nothing is divided by a count, so these are plain norms and not
// averages: for L1 and L2 they grow with the number of selected pixels. An empty selection has no
// status of its own and returns QVL_OK.
template <QvlNorm kind, class T>
QvlStatus norm(View<const T> src, const Selection& selection, Size roi, double* pNorm) {
    Check check;
    check.notNull(src.data, pNorm);
    selection.checkMask(check);
    check.size(roi);
    check.steps(roi.width, selection.channels() * sizeof(T), src.step);
    // The alignment is checked before the step of the mask here, but after it in `checkPair`. Mind
    // this difference before merging the two lists of checks.
    check.aligned(sizeof(T), src.step);
    selection.checkMaskStep(check, roi);
    selection.checkCoi(check);
    if (check.failed()) return check.status();

    Gather<T> gather(src, selection);
    // Holds the running total across all chunks, so it must live outside the loop, and `total` is
    // read only after the last chunk.
    NormTotal<kind, T> values;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) { values.addChunk(gather, x, y, n); });
    *pNorm = normFromTotal<kind>(values.total());
    return QVL_OK;
}

// The checks that `normDiff` and `normRel` share. Both images go through the same selection and
// region, so each needs steps that fit the same width and number of channels. `pNorm` is only
// tested for null here, never written.
template <class T>
Check checkPair(View<const T> a, View<const T> b, const Selection& selection, Size roi, const double* pNorm) {
    Check check;
    check.notNull(a.data, b.data, pNorm);
    selection.checkMask(check);
    check.size(roi);
    check.steps(roi.width, selection.channels() * sizeof(T), a.step, b.step);
    selection.checkMaskStep(check, roi);
    check.aligned(sizeof(T), a.step, b.step);
    selection.checkCoi(check);
    return check;
}

// Has the same course as `norm`, with a gatherer that reads both images in place of one, so
// `addChunk` sees differences instead of pixels.
template <QvlNorm kind, class T>
QvlStatus normDiff(View<const T> a, View<const T> b, const Selection& selection, Size roi, double* pNorm) {
    // On failure the function returns before `pNorm` is written, so the caller's value stays as it
    // was.
    if (const Check check = checkPair(a, b, selection, roi, pNorm); check.failed()) return check.status();

    GatherDifference<T> gather(a, b, selection);
    NormTotal<kind, T> differences;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) { differences.addChunk(gather, x, y, n); });
    *pNorm = normFromTotal<kind>(differences.total());
    return QVL_OK;
}

// The second image is the divisor, so swapping the images changes the result, and it is the one
// whose norm must not be 0. The exported functions pass pSrc2 here.
template <QvlNorm kind, class T>
QvlStatus normRel(View<const T> src, View<const T> reference, const Selection& selection, Size roi,
                  double* pNorm) {
    if (const Check check = checkPair(src, reference, selection, roi, pNorm); check.failed()) {
        return check.status();
    }
    // Both values are totals, not finished norms: for L2 they are sums of squares.
    const auto [difference, ofReference] = measureRelative<kind>(src, reference, selection, roi);
    // The totals are divided first and the root is taken of the quotient, which equals the
    // quotient of the two norms and needs one root instead of two. Totals of 9 and 36 give 0.25,
    // so the L2 result is 0.5, the same as 3 / 6; for L1 the 0.25 is the result. The conversion to
    // double makes this a floating-point division whatever type the reference total has.
    if (ofReference > 0) {
        *pNorm = normFromTotal<kind>(double{difference} / ofReference);
        return QVL_OK;
    }
    // The reference is 0 or NaN. The NaN that is written is the processor's result of 0 / 0, with the sign
    // bit set.
    constexpr double zeroByZero = std::bit_cast<double>(0xFFF8000000000000);
    *pNorm = difference > 0 ? std::numeric_limits<double>::infinity() : zeroByZero;
    // The result has been written by now, so a caller that gets this warning still finds infinity
    // or NaN in `pNorm`. A difference of 0, as with two images that are all zero, fails the test
    // above and gives NaN.
    return QVL_WARN_ZERO_DIVISOR;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// `kind` and T are passed on as template arguments, so every exported name is its own instance. In
// the macros for two images, `family` is the template to call, `normDiff` or `normRel`, which
// works because both take their parameters in the same order.
#define NORM_C1M(name, kind, T)                                                                         \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   double* pNorm) {                                                                     \
        return norm<kind, T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}}, roi, pNorm);             \
    }
NORM_C1M(qvliNorm_Inf_8u_C1MR, QVL_NORM_INF, uint8_t)
NORM_C1M(qvliNorm_Inf_16u_C1MR, QVL_NORM_INF, uint16_t)
NORM_C1M(qvliNorm_Inf_32f_C1MR, QVL_NORM_INF, float)
NORM_C1M(qvliNorm_L1_8u_C1MR, QVL_NORM_L1, uint8_t)
NORM_C1M(qvliNorm_L1_16u_C1MR, QVL_NORM_L1, uint16_t)
NORM_C1M(qvliNorm_L1_32f_C1MR, QVL_NORM_L1, float)
NORM_C1M(qvliNorm_L2_8u_C1MR, QVL_NORM_L2, uint8_t)
NORM_C1M(qvliNorm_L2_16u_C1MR, QVL_NORM_L2, uint16_t)
NORM_C1M(qvliNorm_L2_32f_C1MR, QVL_NORM_L2, float)

#define NORM_C3CM(name, kind, T)                                                                        \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   int32_t coi, double* pNorm) {                                                        \
        return norm<kind, T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}, .coi = coi}, roi, pNorm); \
    }
NORM_C3CM(qvliNorm_Inf_8u_C3CMR, QVL_NORM_INF, uint8_t)
NORM_C3CM(qvliNorm_Inf_16u_C3CMR, QVL_NORM_INF, uint16_t)
NORM_C3CM(qvliNorm_Inf_32f_C3CMR, QVL_NORM_INF, float)
NORM_C3CM(qvliNorm_L1_8u_C3CMR, QVL_NORM_L1, uint8_t)
NORM_C3CM(qvliNorm_L1_16u_C3CMR, QVL_NORM_L1, uint16_t)
NORM_C3CM(qvliNorm_L1_32f_C3CMR, QVL_NORM_L1, float)
NORM_C3CM(qvliNorm_L2_8u_C3CMR, QVL_NORM_L2, uint8_t)
NORM_C3CM(qvliNorm_L2_16u_C3CMR, QVL_NORM_L2, uint16_t)
NORM_C3CM(qvliNorm_L2_32f_C3CMR, QVL_NORM_L2, float)

#define NORM_OF_TWO_C1M(name, family, kind, T)                                                               \
    QvlStatus name(const T* pSrc1, int32_t src1Step, const T* pSrc2, int32_t src2Step, const uint8_t* pMask, \
                   int32_t maskStep, QvlSize roi, double* pNorm) {                                           \
        return family<kind, T>({pSrc1, src1Step}, {pSrc2, src2Step}, {.mask = View{pMask, maskStep}}, roi,   \
                               pNorm);                                                                       \
    }
NORM_OF_TWO_C1M(qvliNormDiff_Inf_8u_C1MR, normDiff, QVL_NORM_INF, uint8_t)
NORM_OF_TWO_C1M(qvliNormDiff_Inf_16u_C1MR, normDiff, QVL_NORM_INF, uint16_t)
NORM_OF_TWO_C1M(qvliNormDiff_Inf_32f_C1MR, normDiff, QVL_NORM_INF, float)
NORM_OF_TWO_C1M(qvliNormDiff_L1_8u_C1MR, normDiff, QVL_NORM_L1, uint8_t)
NORM_OF_TWO_C1M(qvliNormDiff_L1_16u_C1MR, normDiff, QVL_NORM_L1, uint16_t)
NORM_OF_TWO_C1M(qvliNormDiff_L1_32f_C1MR, normDiff, QVL_NORM_L1, float)
NORM_OF_TWO_C1M(qvliNormDiff_L2_8u_C1MR, normDiff, QVL_NORM_L2, uint8_t)
NORM_OF_TWO_C1M(qvliNormDiff_L2_16u_C1MR, normDiff, QVL_NORM_L2, uint16_t)
NORM_OF_TWO_C1M(qvliNormDiff_L2_32f_C1MR, normDiff, QVL_NORM_L2, float)
NORM_OF_TWO_C1M(qvliNormRel_Inf_8u_C1MR, normRel, QVL_NORM_INF, uint8_t)
NORM_OF_TWO_C1M(qvliNormRel_Inf_16u_C1MR, normRel, QVL_NORM_INF, uint16_t)
NORM_OF_TWO_C1M(qvliNormRel_Inf_32f_C1MR, normRel, QVL_NORM_INF, float)
NORM_OF_TWO_C1M(qvliNormRel_L1_8u_C1MR, normRel, QVL_NORM_L1, uint8_t)
NORM_OF_TWO_C1M(qvliNormRel_L1_16u_C1MR, normRel, QVL_NORM_L1, uint16_t)
NORM_OF_TWO_C1M(qvliNormRel_L1_32f_C1MR, normRel, QVL_NORM_L1, float)
NORM_OF_TWO_C1M(qvliNormRel_L2_8u_C1MR, normRel, QVL_NORM_L2, uint8_t)
NORM_OF_TWO_C1M(qvliNormRel_L2_16u_C1MR, normRel, QVL_NORM_L2, uint16_t)
NORM_OF_TWO_C1M(qvliNormRel_L2_32f_C1MR, normRel, QVL_NORM_L2, float)

#define NORM_OF_TWO_C3CM(name, family, kind, T)                                                              \
    QvlStatus name(const T* pSrc1, int32_t src1Step, const T* pSrc2, int32_t src2Step, const uint8_t* pMask, \
                   int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm) {                              \
        return family<kind, T>({pSrc1, src1Step}, {pSrc2, src2Step},                                         \
                               {.mask = View{pMask, maskStep}, .coi = coi}, roi, pNorm);                     \
    }
NORM_OF_TWO_C3CM(qvliNormDiff_Inf_8u_C3CMR, normDiff, QVL_NORM_INF, uint8_t)
NORM_OF_TWO_C3CM(qvliNormDiff_Inf_16u_C3CMR, normDiff, QVL_NORM_INF, uint16_t)
NORM_OF_TWO_C3CM(qvliNormDiff_Inf_32f_C3CMR, normDiff, QVL_NORM_INF, float)
NORM_OF_TWO_C3CM(qvliNormDiff_L1_8u_C3CMR, normDiff, QVL_NORM_L1, uint8_t)
NORM_OF_TWO_C3CM(qvliNormDiff_L1_16u_C3CMR, normDiff, QVL_NORM_L1, uint16_t)
NORM_OF_TWO_C3CM(qvliNormDiff_L1_32f_C3CMR, normDiff, QVL_NORM_L1, float)
NORM_OF_TWO_C3CM(qvliNormDiff_L2_8u_C3CMR, normDiff, QVL_NORM_L2, uint8_t)
NORM_OF_TWO_C3CM(qvliNormDiff_L2_16u_C3CMR, normDiff, QVL_NORM_L2, uint16_t)
NORM_OF_TWO_C3CM(qvliNormDiff_L2_32f_C3CMR, normDiff, QVL_NORM_L2, float)
NORM_OF_TWO_C3CM(qvliNormRel_Inf_8u_C3CMR, normRel, QVL_NORM_INF, uint8_t)
NORM_OF_TWO_C3CM(qvliNormRel_Inf_16u_C3CMR, normRel, QVL_NORM_INF, uint16_t)
NORM_OF_TWO_C3CM(qvliNormRel_Inf_32f_C3CMR, normRel, QVL_NORM_INF, float)
NORM_OF_TWO_C3CM(qvliNormRel_L1_8u_C3CMR, normRel, QVL_NORM_L1, uint8_t)
NORM_OF_TWO_C3CM(qvliNormRel_L1_16u_C3CMR, normRel, QVL_NORM_L1, uint16_t)
NORM_OF_TWO_C3CM(qvliNormRel_L1_32f_C3CMR, normRel, QVL_NORM_L1, float)
NORM_OF_TWO_C3CM(qvliNormRel_L2_8u_C3CMR, normRel, QVL_NORM_L2, uint8_t)
NORM_OF_TWO_C3CM(qvliNormRel_L2_16u_C3CMR, normRel, QVL_NORM_L2, uint16_t)
NORM_OF_TWO_C3CM(qvliNormRel_L2_32f_C3CMR, normRel, QVL_NORM_L2, float)
