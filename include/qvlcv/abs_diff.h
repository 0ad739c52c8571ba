/* Absolute differences of two images, or of an image and a constant. */
#ifndef QVLCV_ABS_DIFF_H
#define QVLCV_ABS_DIFF_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * dst = |src1 - src2|
 *
 * The destination may be one of the sources.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN.
 */
QVL_API QvlStatus QVL_CALL qvliAbsDiff_8u_C1R(const uint8_t* pSrc1, int32_t src1Step, const uint8_t* pSrc2,
                                              int32_t src2Step, uint8_t* pDst, int32_t dstStep, QvlSize roi);
QVL_API QvlStatus QVL_CALL qvliAbsDiff_8u_C3R(const uint8_t* pSrc1, int32_t src1Step, const uint8_t* pSrc2,
                                              int32_t src2Step, uint8_t* pDst, int32_t dstStep, QvlSize roi);
QVL_API QvlStatus QVL_CALL qvliAbsDiff_16u_C1R(const uint16_t* pSrc1, int32_t src1Step, const uint16_t* pSrc2,
                                               int32_t src2Step, uint16_t* pDst, int32_t dstStep,
                                               QvlSize roi);
QVL_API QvlStatus QVL_CALL qvliAbsDiff_32f_C1R(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                               int32_t src2Step, float* pDst, int32_t dstStep, QvlSize roi);

/* dst = |src - value|. The integer forms first clamp the value to the range of a pixel. Statuses as above. */
QVL_API QvlStatus QVL_CALL qvliAbsDiffC_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                               int32_t dstStep, QvlSize roi, int32_t value);
QVL_API QvlStatus QVL_CALL qvliAbsDiffC_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                int32_t dstStep, QvlSize roi, int32_t value);
QVL_API QvlStatus QVL_CALL qvliAbsDiffC_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                int32_t dstStep, QvlSize roi, float value);

QVL_END_DECLS

#endif
