/* One channel from three: the gradient of a colour image as the norm of the gradients of its channels. */
#ifndef QVLCV_COLOR_GRADIENT_H
#define QVLCV_COLOR_GRADIENT_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 *   norm           8u, 16u                                  32f
 *   QVL_NORM_INF   max(a, b, c)                             max(|a|, |b|, |c|)
 *   QVL_NORM_L1    (a + b + c) / 3                          |a| + |b| + |c|
 *   QVL_NORM_L2    sqrt((a * a + b * b + c * c) / 3)        sqrt((a * a + b * b + c * c) / 3)
 *
 * a, b and c are the channels of a pixel. Integer results are rounded to nearest, whatever the caller's
 * rounding mode. With QVL_NORM_L1 a 16u result is up to 4 too low: white gives 65531.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (another norm).
 */
QVL_API QvlStatus QVL_CALL qvliGradientColorToGray_8u_C3C1R(const uint8_t* pSrc, int32_t srcStep,
                                                            uint8_t* pDst, int32_t dstStep, QvlSize roi,
                                                            QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliGradientColorToGray_16u_C3C1R(const uint16_t* pSrc, int32_t srcStep,
                                                             uint16_t* pDst, int32_t dstStep, QvlSize roi,
                                                             QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliGradientColorToGray_32f_C3C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                             int32_t dstStep, QvlSize roi, QvlNorm norm);

QVL_END_DECLS

#endif
