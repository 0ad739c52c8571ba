/* The pixels along a straight line. */
#ifndef QVLCV_SAMPLE_LINE_H
#define QVLCV_SAMPLE_LINE_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Copies the pixels that Bresenham's line visits from pt1 to pt2, both included, to pDst in that order. pDst
 * must hold max(|pt2.x - pt1.x|, |pt2.y - pt1.y|) + 1 pixels.
 *
 * Where the line passes halfway between two pixels, it takes the one on the side of pt1, so the way back may
 * visit other pixels.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_OUT_OF_RANGE (a point
 * outside of the ROI).
 */
QVL_API QvlStatus QVL_CALL qvliSampleLine_8u_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                 uint8_t* pDst, QvlPoint pt1, QvlPoint pt2);
QVL_API QvlStatus QVL_CALL qvliSampleLine_8u_C3R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                 uint8_t* pDst, QvlPoint pt1, QvlPoint pt2);
QVL_API QvlStatus QVL_CALL qvliSampleLine_16u_C1R(const uint16_t* pSrc, int32_t srcStep, QvlSize roi,
                                                  uint16_t* pDst, QvlPoint pt1, QvlPoint pt2);
QVL_API QvlStatus QVL_CALL qvliSampleLine_16u_C3R(const uint16_t* pSrc, int32_t srcStep, QvlSize roi,
                                                  uint16_t* pDst, QvlPoint pt1, QvlPoint pt2);
QVL_API QvlStatus QVL_CALL qvliSampleLine_32f_C1R(const float* pSrc, int32_t srcStep, QvlSize roi,
                                                  float* pDst, QvlPoint pt1, QvlPoint pt2);
QVL_API QvlStatus QVL_CALL qvliSampleLine_32f_C3R(const float* pSrc, int32_t srcStep, QvlSize roi,
                                                  float* pDst, QvlPoint pt1, QvlPoint pt2);

QVL_END_DECLS

#endif
