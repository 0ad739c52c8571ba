/*
 * Norms of an image, of the difference of two, and of that difference relative to a reference.
 *
 *   Inf   the largest magnitude
 *   L1    the sum of the magnitudes
 *   L2    the root of the sum of the squares
 *
 * Pixels take part where their mask byte is not 0; C3C forms read channel coi (1 to 3) of three. Images of
 * integers give exact results, except for L2 of 16u, whose squares are rounded to single precision; images of
 * floats are measured in single precision.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN; C3C: QVL_ERR_COI.
 */
#ifndef QVLCV_NORM_H
#define QVLCV_NORM_H

#include "types.h"

/* Declares 54 measurements in three families that build on one another: the norm of one image, the
   norm of a difference, and the quotient of the second by the first. Each family covers the same
   grid of three norms, three pixel types and two layouts, so a change to one signature usually has
   to be repeated across its row. The calls take no prepared state and need no order among
   themselves. One ROI applies to the images and the mask alike, while each of these has its own
   step. The result comes back as a double through pNorm; the return value carries only the status. */
QVL_BEGIN_DECLS

/* The norm of src; 0 when the mask selects no pixel. */
QVL_API QvlStatus QVL_CALL qvliNorm_Inf_8u_C1MR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                int32_t maskStep, QvlSize roi, double* pNorm);
/* Pixels are unsigned, so the largest magnitude is simply the largest selected value, from 0 to
   65535, which a double holds exactly. */
QVL_API QvlStatus QVL_CALL qvliNorm_Inf_16u_C1MR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                 int32_t maskStep, QvlSize roi, double* pNorm);
/* The sign is dropped before the comparison: selected pixels -7 and 3 give 7, not 3. */
QVL_API QvlStatus QVL_CALL qvliNorm_Inf_32f_C1MR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                 int32_t maskStep, QvlSize roi, double* pNorm);
/* The mask only selects and never weights: a pixel of 200 adds 200 whether its mask byte is 1 or
   255. A full 1000 x 1000 ROI can reach 255000000. */
QVL_API QvlStatus QVL_CALL qvliNorm_L1_8u_C1MR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                               int32_t maskStep, QvlSize roi, double* pNorm);
/* Two pixels of 65535 already sum to 131070, beyond the pixel type. A double represents whole
   numbers exactly up to 2^53, which takes about 137 billion selected pixels of 65535 to reach. */
QVL_API QvlStatus QVL_CALL qvliNorm_L1_16u_C1MR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                int32_t maskStep, QvlSize roi, double* pNorm);
/* Values of opposite sign do not cancel: -2 and 2 give 4, so this is no substitute for a signed
   sum. */
QVL_API QvlStatus QVL_CALL qvliNorm_L1_32f_C1MR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                int32_t maskStep, QvlSize roi, double* pNorm);
/* The root is taken once, of the whole sum: pixels 3 and 4 give sqrt(9 + 16) = 5. One square is at
   most 65025, so the sum under the root is a whole number and only the root itself can be
   fractional. */
QVL_API QvlStatus QVL_CALL qvliNorm_L2_8u_C1MR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                               int32_t maskStep, QvlSize roi, double* pNorm);
/* Single precision has 24 significant bits, so squares of values up to 4096 are still exact. 4097
   squared is 16785409, which rounds to the even neighbour 16785408, and a lone pixel of 4097 then
   gives about 4096.9999. Do not compare this result for equality. */
QVL_API QvlStatus QVL_CALL qvliNorm_L2_16u_C1MR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                int32_t maskStep, QvlSize roi, double* pNorm);
/* Squaring widens the range quickly: magnitudes above about 1.8e19 have squares beyond the largest
   finite float, although the values themselves are ordinary floats. */
QVL_API QvlStatus QVL_CALL qvliNorm_L2_32f_C1MR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                int32_t maskStep, QvlSize roi, double* pNorm);

/* coi counts from 1, so 0 is an error and not the first channel. For a pixel (10, 20, 30), coi = 2
   measures the 20 and ignores the other two. */
QVL_API QvlStatus QVL_CALL qvliNorm_Inf_8u_C3CMR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                 int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);
/* The mask has one byte per pixel, not one per channel, so a mask made for a single-channel image
   of the same ROI fits here unchanged. */
QVL_API QvlStatus QVL_CALL qvliNorm_Inf_16u_C3CMR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                  int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);
/* To get the largest magnitude over all three channels, call once per coi and take the maximum of
   the results. */
QVL_API QvlStatus QVL_CALL qvliNorm_Inf_32f_C3CMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                  int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);
/* Sums of separate channels can be added to give the L1 norm of the whole pixel data: channel
   results 10, 20 and 30 make 60. */
QVL_API QvlStatus QVL_CALL qvliNorm_L1_8u_C3CMR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);
/* Only the chosen channel enters the sum: pixels (1, 500, 2) and (3, 700, 4) with coi = 2 give
   1200. */
QVL_API QvlStatus QVL_CALL qvliNorm_L1_16u_C3CMR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                 int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);
/* Magnitudes are summed within the channel, so with coi = 3 the pixels (0, 0, -1.5) and (0, 0, 2)
   give 3.5. */
QVL_API QvlStatus QVL_CALL qvliNorm_L1_32f_C3CMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                 int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);
/* L2 results of separate channels must not be added directly; combine them as the root of the
   summed squares. Channel results 2, 3 and 6 give sqrt(4 + 9 + 36) = 7, not 11. */
QVL_API QvlStatus QVL_CALL qvliNorm_L2_8u_C3CMR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);
/* The rounding of squares described for the single-channel 16u form depends on the values in the
   chosen channel only; large values in the other channels have no effect. */
QVL_API QvlStatus QVL_CALL qvliNorm_L2_16u_C3CMR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                 int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);
/* Signs vanish in the squares: channel values -3 and 4 give 5, the same as 3 and 4. */
QVL_API QvlStatus QVL_CALL qvliNorm_L2_32f_C3CMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                 int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm);

/* The norm of src1 - src2; 0 when the mask selects no pixel. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_Inf_8u_C1MR(const uint8_t* pSrc1, int32_t src1Step,
                                                    const uint8_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    double* pNorm);
/* The difference is signed before its magnitude is taken, so it does not wrap at 0: 10 against
   65000 gives 64990, and swapping the images gives the same. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_Inf_16u_C1MR(const uint16_t* pSrc1, int32_t src1Step,
                                                     const uint16_t* pSrc2, int32_t src2Step,
                                                     const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                     double* pNorm);
/* One outlier decides the result: differences 0.1, -8 and 0.2 give 8. Exclude known bad pixels
   through the mask. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_Inf_32f_C1MR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                     int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                     QvlSize roi, double* pNorm);
/* Opposite deviations add up: (12, 18) against (10, 20) gives 2 + 2 = 4, though both images have
   the same sum. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L1_8u_C1MR(const uint8_t* pSrc1, int32_t src1Step,
                                                   const uint8_t* pSrc2, int32_t src2Step,
                                                   const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                   double* pNorm);
/* This is not the difference of the two L1 norms: (100, 300) and (300, 100) each have the norm
   400, yet their difference measures 400 and not 0. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L1_16u_C1MR(const uint16_t* pSrc1, int32_t src1Step,
                                                    const uint16_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    double* pNorm);
/* Dividing the result by the number of selected pixels gives the mean absolute difference; the
   call does not return that number, so the caller must count the mask. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L1_32f_C1MR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                    int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                    QvlSize roi, double* pNorm);
/* Large deviations weigh more than in L1: differences (4, 0) give 4 and (2, 2) give about 2.83,
   while L1 gives 4 for both. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L2_8u_C1MR(const uint8_t* pSrc1, int32_t src1Step,
                                                   const uint8_t* pSrc2, int32_t src2Step,
                                                   const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                   double* pNorm);
/* What matters for rounding is the size of the difference, not of the pixels: 60001 against 59001
   differs by 1000, whose square 1000000 is exact in single precision. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L2_16u_C1MR(const uint16_t* pSrc1, int32_t src1Step,
                                                    const uint16_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    double* pNorm);
/* The squared result divided by the number of selected pixels is the mean squared difference:
   differences 3 and -4 give 5, hence 25 / 2 = 12.5. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L2_32f_C1MR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                    int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                    QvlSize roi, double* pNorm);

/* A single coi serves both images, so channel 1 of one cannot be compared with channel 3 of the
   other. Images with different channel orders must be rearranged first. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_Inf_8u_C3CMR(const uint8_t* pSrc1, int32_t src1Step,
                                                     const uint8_t* pSrc2, int32_t src2Step,
                                                     const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                     int32_t coi, double* pNorm);
/* A result of 0 says only that the selected pixels agree in this channel: (5, 7, 9) and (5, 0, 0)
   give 0 for coi = 1. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_Inf_16u_C3CMR(const uint16_t* pSrc1, int32_t src1Step,
                                                      const uint16_t* pSrc2, int32_t src2Step,
                                                      const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                      int32_t coi, double* pNorm);
/* With coi = 2, (0, -1.5, 0) against (0, 2, 0) gives 3.5. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_Inf_32f_C3CMR(const float* pSrc1, int32_t src1Step,
                                                      const float* pSrc2, int32_t src2Step,
                                                      const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                      int32_t coi, double* pNorm);
/* One mask byte governs the same pixel in both images, so a pixel is either compared or skipped in
   both. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L1_8u_C3CMR(const uint8_t* pSrc1, int32_t src1Step,
                                                    const uint8_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    int32_t coi, double* pNorm);
/* With coi = 3, pixels (0, 0, 1000) and (0, 0, 50) against (0, 0, 400) and (0, 0, 90) give 600 +
   40 = 640. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L1_16u_C3CMR(const uint16_t* pSrc1, int32_t src1Step,
                                                     const uint16_t* pSrc2, int32_t src2Step,
                                                     const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                     int32_t coi, double* pNorm);
/* The sum over coi = 1, 2 and 3 is the L1 difference of the whole pixels, up to rounding. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L1_32f_C3CMR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                     int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                     QvlSize roi, int32_t coi, double* pNorm);
/* With coi = 1, channel differences 6 and -8 give sqrt(36 + 64) = 10. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L2_8u_C3CMR(const uint8_t* pSrc1, int32_t src1Step,
                                                    const uint8_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    int32_t coi, double* pNorm);
/* Differences above 4096 in the chosen channel may have rounded squares, so a tolerance is needed
   when comparing results. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L2_16u_C3CMR(const uint16_t* pSrc1, int32_t src1Step,
                                                     const uint16_t* pSrc2, int32_t src2Step,
                                                     const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                     int32_t coi, double* pNorm);
/* Swapping src1 and src2 only flips the sign of the differences, which squaring removes; the order
   starts to matter in the relative forms below. */
QVL_API QvlStatus QVL_CALL qvliNormDiff_L2_32f_C3CMR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                     int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                     QvlSize roi, int32_t coi, double* pNorm);

/*
 * The norm of src1 - src2, divided by the norm of the reference src2.
 *
 * QVL_WARN_ZERO_DIVISOR: the norm of the reference is 0 or NaN, or the mask selects no pixel. The result is
 * then +infinity if the norm of the difference is above 0, and NaN otherwise.
 */
QVL_API QvlStatus QVL_CALL qvliNormRel_Inf_8u_C1MR(const uint8_t* pSrc1, int32_t src1Step,
                                                   const uint8_t* pSrc2, int32_t src2Step,
                                                   const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                   double* pNorm);
/* Both maxima are found independently and may come from different pixels: (10, 100) against the
   reference (14, 100) gives 4 / 100 = 0.04, not 4 / 14. */
QVL_API QvlStatus QVL_CALL qvliNormRel_Inf_16u_C1MR(const uint16_t* pSrc1, int32_t src1Step,
                                                    const uint16_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    double* pNorm);
/* The result is not negative even for a negative reference: -3 against -2 gives 1 / 2 = 0.5. */
QVL_API QvlStatus QVL_CALL qvliNormRel_Inf_32f_C1MR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                    int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                    QvlSize roi, double* pNorm);
/* The order of the images matters: 12 against the reference 10 gives 0.2, but 10 against 12 gives
   about 0.167. This is a quotient of sums, not a mean of per-pixel quotients. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L1_8u_C1MR(const uint8_t* pSrc1, int32_t src1Step,
                                                  const uint8_t* pSrc2, int32_t src2Step,
                                                  const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                  double* pNorm);
/* The result is not limited to 1: 900 against the reference 100 gives 800 / 100 = 8. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L1_16u_C1MR(const uint16_t* pSrc1, int32_t src1Step,
                                                   const uint16_t* pSrc2, int32_t src2Step,
                                                   const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                   double* pNorm);
/* A reference whose values sum to 0 is not a zero divisor as such: 5 and -5 have the L1 norm 10.
   Only zeros throughout the selected pixels give 0. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L1_32f_C1MR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                   int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                   QvlSize roi, double* pNorm);
/* For the reference (3, 4) and src1 (6, 8) the difference is (3, 4) too, so the result is 5 / 5 =
   1. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L2_8u_C1MR(const uint8_t* pSrc1, int32_t src1Step,
                                                  const uint8_t* pSrc2, int32_t src2Step,
                                                  const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                  double* pNorm);
/* Rounded squares can enter both the numerator and the divisor, so the quotient is approximate
   once pixels or differences exceed 4096. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L2_16u_C1MR(const uint16_t* pSrc1, int32_t src1Step,
                                                   const uint16_t* pSrc2, int32_t src2Step,
                                                   const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                   double* pNorm);
/* For the reference (3, -4) and src1 (3, -3) the result is 1 / 5 = 0.2. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L2_32f_C1MR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                   int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                   QvlSize roi, double* pNorm);

/* The divisor comes from the chosen channel alone. A reference pixel (50, 0, 50) with coi = 2
   therefore has the norm 0 and yields the zero-divisor warning, although the pixel is not black. */
QVL_API QvlStatus QVL_CALL qvliNormRel_Inf_8u_C3CMR(const uint8_t* pSrc1, int32_t src1Step,
                                                    const uint8_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    int32_t coi, double* pNorm);
/* An empty mask gives NaN with a warning here, whereas the forms above return 0; code that
   switches between them must handle both. */
QVL_API QvlStatus QVL_CALL qvliNormRel_Inf_16u_C3CMR(const uint16_t* pSrc1, int32_t src1Step,
                                                     const uint16_t* pSrc2, int32_t src2Step,
                                                     const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                     int32_t coi, double* pNorm);
/* A NaN result compares false with any threshold, so a test such as "norm > limit" does not catch
   it; check the status first. */
QVL_API QvlStatus QVL_CALL qvliNormRel_Inf_32f_C3CMR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                     int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                     QvlSize roi, int32_t coi, double* pNorm);
/* Relative results of separate channels cannot be added, since each has its own divisor: 1 / 10
   and 1 / 100 do not make 2 / 110. Combine the absolute norms and divide afterwards. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L1_8u_C3CMR(const uint8_t* pSrc1, int32_t src1Step,
                                                   const uint8_t* pSrc2, int32_t src2Step,
                                                   const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                   int32_t coi, double* pNorm);
/* With coi = 2, channel values 30 and 50 against the reference 40 and 60 give 20 / 100 = 0.2. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L1_16u_C3CMR(const uint16_t* pSrc1, int32_t src1Step,
                                                    const uint16_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    int32_t coi, double* pNorm);
/* Scaling both images by the same factor leaves the quotient unchanged apart from rounding and
   range limits, so one threshold can serve differently scaled data. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L1_32f_C3CMR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                    int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                    QvlSize roi, int32_t coi, double* pNorm);
/* If the chosen channel is 0 in both images, the quotient is 0 / 0 and the result is NaN, not 0,
   although the images agree there. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L2_8u_C3CMR(const uint8_t* pSrc1, int32_t src1Step,
                                                   const uint8_t* pSrc2, int32_t src2Step,
                                                   const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                   int32_t coi, double* pNorm);
/* With coi = 1, a src1 of 0 throughout makes the difference as large as the reference, so the
   result is 1 for any reference that is not 0. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L2_16u_C3CMR(const uint16_t* pSrc1, int32_t src1Step,
                                                    const uint16_t* pSrc2, int32_t src2Step,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    int32_t coi, double* pNorm);
/* With coi = 3, channel values 0 and 5 against the reference 0 and 4 give 1 / 4 = 0.25. */
QVL_API QvlStatus QVL_CALL qvliNormRel_L2_32f_C3CMR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                    int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                    QvlSize roi, int32_t coi, double* pNorm);

/* Closes the block opened by QVL_BEGIN_DECLS; new declarations belong above this line so that they
   get the same treatment as the rest. */
QVL_END_DECLS

#endif
