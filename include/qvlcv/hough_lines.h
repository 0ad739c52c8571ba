/*
 * The Hough transform for straight lines. `step` is the resolution of the accumulator. Every pixel (x, y)
 * that is not 0 votes, at each of the angles theta = 0, step.theta, 2 step.theta, ... up to 3.14159, for the
 * multiple of step.rho that is nearest to x cos(theta) + y sin(theta). The origin is the first pixel of the
 * ROI; rho may be negative.
 *
 * A line is a pair (rho, theta) with more than `threshold` votes, more than the pairs one step before it in
 * rho and in theta, and no fewer than those one step after it. The first and last angle are not neighbours.
 * Lines are listed by falling votes, and those with equal votes by rising theta, then rho.
 *
 * cos(theta) / step.rho and sin(theta) / step.rho are truncated to multiples of 1 / 1024, so a pixel's rho
 * may be off by (x + y) / 1024 steps more than the rounding explains.
 */
#ifndef QVLCV_HOUGH_LINES_H
#define QVLCV_HOUGH_LINES_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Writes the best maxLineCount lines, and their number to *pLineCount.
 *
 * The arguments must satisfy
 *
 *     0 < step.rho <= width + height
 *     0 < step.theta <= 3.14159         (the float 3.14159f is slightly larger, and is refused)
 *     threshold >= 1
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_STEP (srcStep below 1; it is not compared with the width), QVL_ERR_SIZE
 * (also maxLineCount below 1), QVL_ERR_BAD_ARG (step or threshold), QVL_ERR_SIZE (the work buffer would need
 * more than 2^31 - 1 bytes). QVL_WARN_TOO_MANY_ITEMS: there are more lines than were written.
 */
QVL_API QvlStatus QVL_CALL qvliHoughLine_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                   QvlRhoTheta step, int32_t threshold, QvlRhoTheta* pLines,
                                                   int32_t maxLineCount, int32_t* pLineCount,
                                                   uint8_t* pBuffer);

/*
 * The same for the lines from pRegion[0] to pRegion[1], both included; no pair outside gets a vote. The
 * limits of rho are rounded down to multiples of step.rho. Those of theta are clamped to 0 .. 3.14159f and
 * written back, unless the call fails. This form sums in integers and the other in floats, so single votes
 * may differ once rho passes 16384 steps.
 *
 * One more status follows QVL_ERR_BAD_ARG: QVL_ERR_EMPTY_RANGE (a low limit above its high limit, or a NaN as
 * a limit of rho), which sets *pLineCount to 0.
 */
QVL_API QvlStatus QVL_CALL qvliHoughLine_Region_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                          QvlRhoTheta* pLines, QvlRhoTheta pRegion[2],
                                                          int32_t maxLineCount, int32_t* pLineCount,
                                                          QvlRhoTheta step, int32_t threshold,
                                                          uint8_t* pBuffer);

/*
 * The size of the work buffer of both. maxLineCount and the upper limits of `step` are not tested here.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (step.rho or step.theta is not above 0),
 * QVL_ERR_SIZE (a maxLineCount so far below 0 that the size would be negative). QVL_WARN_SIZE_OVERFLOW: the
 * size is above 2^31 - 1; that number is written, and the transforms return QVL_ERR_SIZE for these arguments.
 */
QVL_API QvlStatus QVL_CALL qvliHoughLineGetSize_8u_C1R(QvlSize roi, QvlRhoTheta step, int32_t maxLineCount,
                                                       int32_t* pBufferSize);

QVL_END_DECLS

#endif
