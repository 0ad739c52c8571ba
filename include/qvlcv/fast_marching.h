/* Fast marching: the time at which a front that starts at the edge of a mask reaches each pixel. */
#ifndef QVLCV_FAST_MARCHING_H
#define QVLCV_FAST_MARCHING_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Solves |grad T| = 1 inside the mask, the source pixels other than 0, with T = 0 outside. From the values a
 * and b of its vertical and its horizontal neighbour that are nearer to the edge, a pixel gets
 *
 *   min(a, b) + 1                          where |a - b| >= 1,
 *   (a + b + sqrt(2 - (a - b)^2)) / 2      otherwise.
 *
 * This approximates the Euclidean distance: the diagonal neighbours of a single 0 get 1.707. An image without
 * a 0 gives 999999 and more.
 *
 * With radius 0 the pixels outside the mask become 0; that is the distance map that inpainting expects. With
 * a positive radius the front also moves outwards, and the pixels outside the mask become
 *
 *   -1e-10                                 where one of the four direct neighbours is in the mask,
 *   minus the distance from those          down to -(radius + 1e-5),
 *   0                                      beyond that band.
 *
 * The time taken depends on the shape of the mask. Source and destination must not overlap.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the work buffer would need more than 2^31 - 1 bytes),
 * QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (the radius is negative or a NaN).
 */
QVL_API QvlStatus QVL_CALL qvliFastMarching_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                      int32_t dstStep, QvlSize roiSize, float radius,
                                                      uint8_t* pBuffer);

/* The size of the work buffer. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliFastMarchingGetBufferSize_8u32f_C1R(QvlSize roiSize, int32_t* pBufferSize);

QVL_END_DECLS

#endif
