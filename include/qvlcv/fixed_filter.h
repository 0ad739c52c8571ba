/* Filters with fixed kernels of 3 x 3 or 5 x 5: Laplacian, lowpass and Sobel-cross. */
#ifndef QVLCV_FIXED_FILTER_H
#define QVLCV_FIXED_FILTER_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * The size of the work buffer for this ROI. `mask` is the size of the kernel: QVL_MASK_3X3 or QVL_MASK_5X5.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_MASK_SIZE.
 */
QVL_API QvlStatus QVL_CALL qvliFilterLaplacianGetBufferSize_32f_C1R(QvlSize roi, QvlMaskSize mask,
                                                                    int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliFilterLaplacianGetBufferSize_8u16s_C1R(QvlSize roi, QvlMaskSize mask,
                                                                      int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliFilterLowpassGetBufferSize_32f_C1R(QvlSize roi, QvlMaskSize mask,
                                                                  int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliFilterLowpassGetBufferSize_8u_C1R(QvlSize roi, QvlMaskSize mask,
                                                                 int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliFilterSobelCrossGetBufferSize_32f_C1R(QvlSize roi, QvlMaskSize mask,
                                                                     int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliFilterSobelCrossGetBufferSize_8u16s_C1R(QvlSize roi, QvlMaskSize mask,
                                                                       int32_t* pSize);

/*
 * All filters: borderType is replicate, mirror or constant with any sides in memory, or QVL_BORDER_IN_MEMORY;
 * the border value is used for QVL_BORDER_CONSTANT only. Source and destination of the float filters may be
 * the same image.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BORDER,
 * QVL_ERR_MASK_SIZE, QVL_ERR_SIZE (a ROI that the size query refuses).
 */

/*
 * The sum of the second derivatives in x and in y:
 *
 *      2  0  2         2  4   4  4  2
 *      0 -8  0         4  0  -8  0  4
 *      2  0  2         4 -8 -24 -8  4
 *                      4  0  -8  0  4
 *                      2  4   4  4  2
 */
QVL_API QvlStatus QVL_CALL qvliFilterLaplacianBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                             int32_t dstStep, QvlSize roi, QvlMaskSize mask,
                                                             QvlBorderType borderType, float borderValue,
                                                             uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterLaplacianBorder_8u16s_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                               int16_t* pDst, int32_t dstStep, QvlSize roi,
                                                               QvlMaskSize mask, QvlBorderType borderType,
                                                               uint8_t borderValue, uint8_t* pBuffer);

/*
 * The mean of the 9 or 25 pixels around each. The 8u form rounds the 3 x 3 mean to nearest; its 5 x 5 mean is
 * truncated and a little low, so that a flat area of 100 becomes 99.
 */
QVL_API QvlStatus QVL_CALL qvliFilterLowpassBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roi, QvlMaskSize mask,
                                                           QvlBorderType borderType, float borderValue,
                                                           uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterLowpassBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roi, QvlMaskSize mask,
                                                          QvlBorderType borderType, uint8_t borderValue,
                                                          uint8_t* pBuffer);

/*
 * The mixed second derivative:
 *
 *     -1  0  1        -1 -2  0  2  1
 *      0  0  0        -2 -4  0  4  2
 *      1  0 -1         0  0  0  0  0
 *                      2  4  0 -4 -2
 *                      1  2  0 -2 -1
 */
QVL_API QvlStatus QVL_CALL qvliFilterSobelCrossBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                              int32_t dstStep, QvlSize roi, QvlMaskSize mask,
                                                              QvlBorderType borderType, float borderValue,
                                                              uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSobelCrossBorder_8u16s_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                                int16_t* pDst, int32_t dstStep, QvlSize roi,
                                                                QvlMaskSize mask, QvlBorderType borderType,
                                                                uint8_t borderValue, uint8_t* pBuffer);

QVL_END_DECLS

#endif
