/* The exact Euclidean distance transform. */
#ifndef QVLCV_TRUE_DISTANCE_H
#define QVLCV_TRUE_DISTANCE_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * A pixel becomes sqrt(dx^2 + dy^2), where (dx, dy) leads to the nearest source pixel of 0. That pixel is
 * found exactly; the two squares, their sum and the root are then rounded to float. An image without a 0
 * gives sqrt(FLT_MAX), about 1.8e19, everywhere.
 *
 * Source and destination must not overlap.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the work buffer would need more than 2^31 - 1 bytes),
 * QVL_ERR_STEP, QVL_ERR_STEP_ALIGN.
 */
QVL_API QvlStatus QVL_CALL qvliTrueDistanceTransform_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                               float* pDst, int32_t dstStep, QvlSize roiSize,
                                                               uint8_t* pBuffer);

/* The size of the work buffer. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliTrueDistanceTransformGetBufferSize_8u32f_C1R(QvlSize roiSize,
                                                                            int32_t* pBufferSize);

QVL_END_DECLS

#endif
