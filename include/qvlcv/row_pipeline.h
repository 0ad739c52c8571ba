/* The first half of a separable filter whose two passes the caller runs: filters along rows. */
#ifndef QVLCV_ROW_PIPELINE_H
#define QVLCV_ROW_PIPELINE_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * ppDst[y][x] = sum over t of pKernel[t] * src(x - xAnchor + t, y) / divisor
 *
 * ppDst holds one pointer for each row of the ROI, to where its result is written. The column pipeline
 * (column_pipeline.h) takes such row pointers, so an image can be filtered strip by strip through a few row
 * buffers.
 *
 * pKernel has kernelSize taps; tap xAnchor, 0 .. kernelSize - 1, lies over the output pixel. Destination rows
 * must not overlap the source.
 *
 * borderType: replicate, mirror or constant with any sides in memory, or QVL_BORDER_IN_MEMORY. The border
 * value, in the C3 forms a pointer to one for each channel, is used for QVL_BORDER_CONSTANT only.
 *
 * In a row shorter than the kernel, a mirror at one end can cross the row and pass its other end. If that
 * side is in memory it is read there, but no further than the kernel itself reaches on that side (xAnchor
 * pixels to the left, kernelSize - 1 - xAnchor to the right); positions further out repeat the last such
 * pixel. Where the kernel has no reach on that side, nothing is read there and the mirror turns back into the
 * row.
 *
 * Integer results are saturated. The division multiplies by the divisor's reciprocal, rounded to a float, so
 * a truncated result can be 1 too low: 41 / 41 gives 0. "Rounded to nearest" follows the caller's rounding
 * mode.
 *
 * Statuses, in this order (16s_C3R and 8u16s_C1R check the border before the divisor):
 *
 *   QVL_ERR_NULL_PTR     pSrc, ppDst, pKernel, pBuffer
 *   QVL_ERR_SIZE         the ROI
 *   QVL_ERR_NULL_PTR     any of the rows; the border values of a C3 form, whether used or not
 *   QVL_ERR_SIZE         kernelSize < 1
 *   QVL_ERR_ANCHOR       xAnchor outside the kernel
 *   QVL_ERR_STEP, QVL_ERR_STEP_ALIGN
 *   QVL_ERR_BAD_ARG      a divisor of 0; for 16u also a negative one
 *   QVL_ERR_BORDER
 *   QVL_ERR_SIZE         a kernel so long that the size query refuses it
 */

/*
 * The size of the work buffer, the same for every ROI.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also kernelSize < 1).
 */
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_16s_C1R(QvlSize roi, int32_t kernelSize,
                                                                            int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_16s_C3R(QvlSize roi, int32_t kernelSize,
                                                                            int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_16u_C1R(QvlSize roi, int32_t kernelSize,
                                                                            int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_16u_C3R(QvlSize roi, int32_t kernelSize,
                                                                            int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_32f_C1R(QvlSize roi, int32_t kernelSize,
                                                                            int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_32f_C3R(QvlSize roi, int32_t kernelSize,
                                                                            int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_8u16s_C1R(QvlSize roi, int32_t kernelSize,
                                                                              int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_8u16s_C3R(QvlSize roi, int32_t kernelSize,
                                                                              int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_Low_16s_C1R(QvlSize roi,
                                                                                int32_t kernelSize,
                                                                                int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipelineGetBufferSize_Low_16s_C3R(QvlSize roi,
                                                                                int32_t kernelSize,
                                                                                int32_t* pBufferSize);

/*
 * Signed 16-bit and 8-bit sources: the middle of a row is rounded to nearest, the outputs near its ends are
 * rounded toward zero. A row of ones with the taps 1 1 1 and the divisor 2 gives 1 2 2 ... 2 1. The ends are
 * the outputs whose kernel leaves the row. Some forms also round toward zero a few more outputs at the right
 * end, or all of a row that is hardly longer than the kernel.
 */
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_16s_C1R(const int16_t* pSrc, int32_t srcStep,
                                                               int16_t* const* ppDst, QvlSize roi,
                                                               const int16_t* pKernel, int32_t kernelSize,
                                                               int32_t xAnchor, QvlBorderType borderType,
                                                               int16_t borderValue, int32_t divisor,
                                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_16s_C3R(const int16_t* pSrc, int32_t srcStep,
                                                               int16_t* const* ppDst, QvlSize roi,
                                                               const int16_t* pKernel, int32_t kernelSize,
                                                               int32_t xAnchor, QvlBorderType borderType,
                                                               const int16_t* pBorderValue, int32_t divisor,
                                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_8u16s_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                                 int16_t* const* ppDst, QvlSize roi,
                                                                 const int16_t* pKernel, int32_t kernelSize,
                                                                 int32_t xAnchor, QvlBorderType borderType,
                                                                 uint8_t borderValue, int32_t divisor,
                                                                 uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_8u16s_C3R(const uint8_t* pSrc, int32_t srcStep,
                                                                 int16_t* const* ppDst, QvlSize roi,
                                                                 const int16_t* pKernel, int32_t kernelSize,
                                                                 int32_t xAnchor, QvlBorderType borderType,
                                                                 const uint8_t* pBorderValue, int32_t divisor,
                                                                 uint8_t* pBuffer);

/* Unsigned 16-bit pixels and taps, rounded toward zero. The divisor must be positive. */
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                               uint16_t* const* ppDst, QvlSize roi,
                                                               const uint16_t* pKernel, int32_t kernelSize,
                                                               int32_t xAnchor, QvlBorderType borderType,
                                                               uint16_t borderValue, int32_t divisor,
                                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_16u_C3R(const uint16_t* pSrc, int32_t srcStep,
                                                               uint16_t* const* ppDst, QvlSize roi,
                                                               const uint16_t* pKernel, int32_t kernelSize,
                                                               int32_t xAnchor, QvlBorderType borderType,
                                                               const uint16_t* pBorderValue, int32_t divisor,
                                                               uint8_t* pBuffer);

/* Floats, without a divisor. */
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_32f_C1R(const float* pSrc, int32_t srcStep,
                                                               float* const* ppDst, QvlSize roi,
                                                               const float* pKernel, int32_t kernelSize,
                                                               int32_t xAnchor, QvlBorderType borderType,
                                                               float borderValue, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_32f_C3R(const float* pSrc, int32_t srcStep,
                                                               float* const* ppDst, QvlSize roi,
                                                               const float* pKernel, int32_t kernelSize,
                                                               int32_t xAnchor, QvlBorderType borderType,
                                                               const float* pBorderValue, uint8_t* pBuffer);

/*
 * The Low forms use 16-bit arithmetic and are meant for sums that fit 16 bits:
 *
 *     result = floor(sum * trunc(16384 / divisor) / 16384)
 *
 * A divisor beyond 16384 gives 0. Larger sums wrap around, to 16 bits in the middle of a row and to 32 bits
 * near its ends.
 */
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_Low_16s_C1R(const int16_t* pSrc, int32_t srcStep,
                                                                   int16_t* const* ppDst, QvlSize roi,
                                                                   const int16_t* pKernel, int32_t kernelSize,
                                                                   int32_t xAnchor, QvlBorderType borderType,
                                                                   int16_t borderValue, int32_t divisor,
                                                                   uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterRowBorderPipeline_Low_16s_C3R(const int16_t* pSrc, int32_t srcStep,
                                                                   int16_t* const* ppDst, QvlSize roi,
                                                                   const int16_t* pKernel, int32_t kernelSize,
                                                                   int32_t xAnchor, QvlBorderType borderType,
                                                                   const int16_t* pBorderValue,
                                                                   int32_t divisor, uint8_t* pBuffer);

QVL_END_DECLS

#endif
