/*
 * The progressive probabilistic Hough transform, which finds line segments. The pixels that are not 0 are
 * drawn in a pseudo-random order, the same in every call. Each votes, at the angles theta = 0, step.theta,
 * ... up to 3.14159, for (x cos(theta) + y sin(theta)) / step.rho, rounded toward 0. As soon as one of its
 * lines has `threshold` votes, that line is followed from the pixel in both directions, across gaps of up to
 * maxGap pixels, and the pixels on it take no further part. If its ends lie at least minLength apart in x or
 * in y, it is a segment, and a vote of each of its pixels is taken back.
 */
#ifndef QVLCV_HOUGH_SEGMENTS_H
#define QVLCV_HOUGH_SEGMENTS_H

#include "types.h"

QVL_BEGIN_DECLS

typedef struct QvlHoughProbSpec QvlHoughProbSpec;

/*
 * The sizes of the spec and of the work buffer. `step` is the resolution of the accumulator.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (step.rho or step.theta is not above 0).
 */
QVL_API QvlStatus QVL_CALL qvliHoughProbLineGetSize_8u_C1R(QvlSize roi, QvlRhoTheta step, int32_t* pSpecSize,
                                                           int32_t* pBufferSize);

/*
 * Prepares a spec, which then serves ROIs of every size; `hint` has no effect.
 * Statuses: QVL_ERR_SIZE, QVL_ERR_BAD_ARG (as above), QVL_ERR_NULL_PTR, QVL_ERR_SIZE (arguments that the size
 * query refuses).
 */
QVL_API QvlStatus QVL_CALL qvliHoughProbLineInit_8u32f_C1R(QvlSize roi, QvlRhoTheta step, int32_t hint,
                                                           QvlHoughProbSpec* pSpec);

/*
 * Writes the segments in the order in which they are found, and their number to *pLineCount. Each takes two
 * points of pEnds, which must hold 2 x maxLineCount; they count from the first pixel of the ROI. The first is
 * the left end of a segment that is closer to horizontal; of a steeper one it is the lower end if theta is
 * below pi / 2, else the upper end.
 *
 * The source is only read, and srcStep is not tested.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (threshold below 1, minLength or maxGap below 0),
 * QVL_ERR_SIZE (a ROI that the size query refuses). QVL_WARN_TOO_MANY_ITEMS: the search was stopped because
 * it found more than maxLineCount segments. maxLineCount may be 0 or less.
 */
QVL_API QvlStatus QVL_CALL qvliHoughProbLine_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                       int32_t threshold, int32_t minLength, int32_t maxGap,
                                                       QvlPoint* pEnds, int32_t maxLineCount,
                                                       int32_t* pLineCount, uint8_t* pBuffer,
                                                       const QvlHoughProbSpec* pSpec);

QVL_END_DECLS

#endif
