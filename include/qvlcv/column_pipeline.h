/* The second half of a separable filter whose two passes the caller runs: filters down columns. */
#ifndef QVLCV_COLUMN_PIPELINE_H
#define QVLCV_COLUMN_PIPELINE_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * dst(x, y) = sum over t of pKernel[t] * ppSrc[y + t][x] / divisor
 *
 * ppSrc holds kernelSize + height - 1 pointers to rows, top row first; there is no anchor and no border: the
 * caller chooses the rows. They may lie anywhere and repeat. The row pipeline (row_pipeline.h) makes such
 * rows.
 *
 * Integer results are saturated. The divisor may be negative. The division multiplies by its reciprocal,
 * rounded to a float, so a truncated result can be 1 too low: 41 / 41 gives 0. "Rounded to nearest" follows
 * the caller's rounding mode.
 *
 * Statuses, in this order:
 *
 *   QVL_ERR_NULL_PTR     ppSrc, pDst, pKernel
 *   QVL_ERR_SIZE         the ROI
 *   QVL_ERR_NULL_PTR     any of the rows
 *   QVL_ERR_SIZE         kernelSize < 1
 *   QVL_ERR_STEP, QVL_ERR_STEP_ALIGN
 *   QVL_ERR_NULL_PTR     pBuffer, which every form requires
 *   QVL_ERR_BAD_ARG      a divisor of 0
 */

/*
 * The size of the work buffer, the same for every height and kernel.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also kernelSize < 1).
 */
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_16s_C1R(QvlSize roi, int32_t kernelSize,
                                                                         int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_16s_C3R(QvlSize roi, int32_t kernelSize,
                                                                         int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_16s8s_C1R(QvlSize roi, int32_t kernelSize,
                                                                           int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_16s8s_C3R(QvlSize roi, int32_t kernelSize,
                                                                           int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_16s8u_C1R(QvlSize roi, int32_t kernelSize,
                                                                           int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_16s8u_C3R(QvlSize roi, int32_t kernelSize,
                                                                           int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_16u_C1R(QvlSize roi, int32_t kernelSize,
                                                                         int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_16u_C3R(QvlSize roi, int32_t kernelSize,
                                                                         int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_32f_C1R(QvlSize roi, int32_t kernelSize,
                                                                         int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_32f_C3R(QvlSize roi, int32_t kernelSize,
                                                                         int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_Low_16s_C1R(QvlSize roi, int32_t kernelSize,
                                                                             int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipelineGetBufferSize_Low_16s_C3R(QvlSize roi, int32_t kernelSize,
                                                                             int32_t* pBufferSize);

/* Signed 16-bit rows, rounded to nearest. */
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_16s_C1R(const int16_t* const* ppSrc, int16_t* pDst,
                                                            int32_t dstStep, QvlSize roi,
                                                            const int16_t* pKernel, int32_t kernelSize,
                                                            int32_t divisor, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_16s_C3R(const int16_t* const* ppSrc, int16_t* pDst,
                                                            int32_t dstStep, QvlSize roi,
                                                            const int16_t* pKernel, int32_t kernelSize,
                                                            int32_t divisor, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_16s8s_C1R(const int16_t* const* ppSrc, int8_t* pDst,
                                                              int32_t dstStep, QvlSize roi,
                                                              const int16_t* pKernel, int32_t kernelSize,
                                                              int32_t divisor, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_16s8s_C3R(const int16_t* const* ppSrc, int8_t* pDst,
                                                              int32_t dstStep, QvlSize roi,
                                                              const int16_t* pKernel, int32_t kernelSize,
                                                              int32_t divisor, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_16s8u_C1R(const int16_t* const* ppSrc, uint8_t* pDst,
                                                              int32_t dstStep, QvlSize roi,
                                                              const int16_t* pKernel, int32_t kernelSize,
                                                              int32_t divisor, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_16s8u_C3R(const int16_t* const* ppSrc, uint8_t* pDst,
                                                              int32_t dstStep, QvlSize roi,
                                                              const int16_t* pKernel, int32_t kernelSize,
                                                              int32_t divisor, uint8_t* pBuffer);

/* Unsigned 16-bit rows and taps: rounded to nearest with 3 taps, toward zero with any other number. */
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_16u_C1R(const uint16_t* const* ppSrc, uint16_t* pDst,
                                                            int32_t dstStep, QvlSize roi,
                                                            const uint16_t* pKernel, int32_t kernelSize,
                                                            int32_t divisor, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_16u_C3R(const uint16_t* const* ppSrc, uint16_t* pDst,
                                                            int32_t dstStep, QvlSize roi,
                                                            const uint16_t* pKernel, int32_t kernelSize,
                                                            int32_t divisor, uint8_t* pBuffer);

/* Floats, without a divisor. */
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_32f_C1R(const float* const* ppSrc, float* pDst,
                                                            int32_t dstStep, QvlSize roi,
                                                            const float* pKernel, int32_t kernelSize,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_32f_C3R(const float* const* ppSrc, float* pDst,
                                                            int32_t dstStep, QvlSize roi,
                                                            const float* pKernel, int32_t kernelSize,
                                                            uint8_t* pBuffer);

/*
 * The Low forms use 16-bit arithmetic and are meant for sums that fit 16 bits:
 *
 *     result = floor(sum * trunc(16384 / divisor) / 16384)
 *
 * A divisor beyond 16384 gives 0. Larger sums wrap around.
 */
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_Low_16s_C1R(const int16_t* const* ppSrc, int16_t* pDst,
                                                                int32_t dstStep, QvlSize roi,
                                                                const int16_t* pKernel, int32_t kernelSize,
                                                                int32_t divisor, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterColumnPipeline_Low_16s_C3R(const int16_t* const* ppSrc, int16_t* pDst,
                                                                int32_t dstStep, QvlSize roi,
                                                                const int16_t* pKernel, int32_t kernelSize,
                                                                int32_t divisor, uint8_t* pBuffer);

QVL_END_DECLS

#endif
