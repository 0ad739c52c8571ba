/*
 * The next smaller level of a pyramid (see pyramid.h): the source is smoothed with a symmetric kernel along
 * its rows and columns, and sampled.
 *
 *     dst(x, y) = smoothed(x * rate, y * rate)
 *
 * Between pixels the value is interpolated linearly; there is no offset of half a pixel. Beyond the edges
 * the source is mirrored (QVL_BORDER_MIRROR): nothing outside the ROI is read.
 *
 * Call GetSize and Init once; the one state then makes all levels.
 */
#ifndef QVLCV_LAYER_DOWN_H
#define QVLCV_LAYER_DOWN_H

#include "pyramid.h"

QVL_BEGIN_DECLS

/*
 * The kernel, the rate and working memory, for one pixel type and channel count. A state may lie at any
 * address but must stay there, and serves one call at a time.
 */
typedef struct QvlPyramidLayerDownState QvlPyramidLayerDownState;

/*
 * The bytes of a state for sources up to srcRoi, and of a work buffer that is free again after Init. The work
 * buffer has the size 0 unless the source is both wider and higher than the kernel. kernelSize is odd and at
 * least 3.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (rate, kernelSize).
 */
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownGetSize_8u_C1R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                              int32_t* pStateSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownGetSize_8u_C3R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                              int32_t* pStateSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownGetSize_16u_C1R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                               int32_t* pStateSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownGetSize_16u_C3R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                               int32_t* pStateSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownGetSize_32f_C1R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                               int32_t* pStateSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownGetSize_32f_C3R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                               int32_t* pStateSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownGetSize_32f_C1R_L(QvlSizeL srcRoi, float rate,
                                                                 int32_t kernelSize, int64_t* pStateSize,
                                                                 int64_t* pBufferSize);

/*
 * Builds the state in pStateBuf and stores that address in *ppState. `mode` is QVL_PYRAMID_LINEAR. pBuffer
 * may be null where its size is 0.
 *
 * The left half of the kernel is mirrored to the right, and the taps are divided by their sum: to 13 fraction
 * bits for 8u, to 12 for 16u. Taps that add up to 0 are taken as they are, the integer ones as numbers with
 * that many fraction bits.
 *
 * The quotients of integer taps are truncated, so each level gets darker unless the sum is a power of two up
 * to 4096: with a Gaussian of five taps, a flat 16u image of 65535 can become 65407.
 *
 * Statuses: QVL_ERR_BAD_ARG (mode), QVL_ERR_NULL_PTR, then those of GetSize; QVL_WARN_ASYMMETRIC_KERNEL, with
 * a complete state, if the right half of the kernel differs from the left.
 */
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownInit_8u_C1R(QvlPyramidLayerDownState** ppState, QvlSize srcRoi,
                                                           float rate, const int16_t* pKernel,
                                                           int32_t kernelSize, int32_t mode,
                                                           uint8_t* pStateBuf, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownInit_8u_C3R(QvlPyramidLayerDownState** ppState, QvlSize srcRoi,
                                                           float rate, const int16_t* pKernel,
                                                           int32_t kernelSize, int32_t mode,
                                                           uint8_t* pStateBuf, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownInit_16u_C1R(QvlPyramidLayerDownState** ppState,
                                                            QvlSize srcRoi, float rate,
                                                            const int16_t* pKernel, int32_t kernelSize,
                                                            int32_t mode, uint8_t* pStateBuf,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownInit_16u_C3R(QvlPyramidLayerDownState** ppState,
                                                            QvlSize srcRoi, float rate,
                                                            const int16_t* pKernel, int32_t kernelSize,
                                                            int32_t mode, uint8_t* pStateBuf,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownInit_32f_C1R(QvlPyramidLayerDownState** ppState,
                                                            QvlSize srcRoi, float rate, const float* pKernel,
                                                            int32_t kernelSize, int32_t mode,
                                                            uint8_t* pStateBuf, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownInit_32f_C3R(QvlPyramidLayerDownState** ppState,
                                                            QvlSize srcRoi, float rate, const float* pKernel,
                                                            int32_t kernelSize, int32_t mode,
                                                            uint8_t* pStateBuf, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDownInit_32f_C1R_L(QvlPyramidLayerDownState** ppState,
                                                              QvlSizeL srcRoi, float rate,
                                                              const float* pKernel, int32_t kernelSize,
                                                              int32_t mode, uint8_t* pStateBuf,
                                                              uint8_t* pBuffer);

/*
 * Makes the level. dstRoi is what qvliGetPyramidDownROI gives for srcRoi. The images must not overlap.
 *
 * A rate within 0.00002 of 2 takes every second pixel without interpolating, if the level has half the size.
 * Integer pixels are smoothed with 3 fraction bits, then rounded, halves up, and saturated; the last bit may
 * differ between the last few columns and the others, and for a source no larger than the kernel. 8u_C1R with
 * five taps at rate 2 is by far the fastest form and rounds up from a quarter instead of a half. Float
 * arithmetic follows the caller's rounding mode.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (srcRoi), QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (the
 * state was not initialised), QVL_ERR_SIZE (another dstRoi, or a source too wide for the state). Every source
 * up to the width given to Init fits.
 */
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDown_8u_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                       uint8_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                       QvlPyramidLayerDownState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDown_8u_C3R(const uint8_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                       uint8_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                       QvlPyramidLayerDownState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDown_16u_C1R(const uint16_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                        uint16_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                        QvlPyramidLayerDownState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDown_16u_C3R(const uint16_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                        uint16_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                        QvlPyramidLayerDownState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDown_32f_C1R(const float* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                        float* pDst, int32_t dstStep, QvlSize dstRoi,
                                                        QvlPyramidLayerDownState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDown_32f_C3R(const float* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                        float* pDst, int32_t dstStep, QvlSize dstRoi,
                                                        QvlPyramidLayerDownState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerDown_32f_C1R_L(const float* pSrc, int64_t srcStep, QvlSizeL srcRoi,
                                                          float* pDst, int64_t dstStep, QvlSizeL dstRoi,
                                                          QvlPyramidLayerDownState* pState);

QVL_END_DECLS

#endif
