/*
 * The next larger level of a pyramid (see pyramid.h). Source pixel i is placed at i * rate and spread with a
 * symmetric kernel whose taps lie one destination pixel apart; along the rows first, then along the columns:
 *
 *     dst(d) = sum of src(i) * kernel(d - i * rate) / sum of kernel(d - i * rate)
 *
 * Between its taps the kernel is interpolated linearly. Beyond the edges the source is mirrored
 * (QVL_BORDER_MIRROR): nothing outside the ROI is read.
 *
 * A destination pixel that no tap reaches is 0: with the kernel 1, 2, 1 at rate 2.7, two fifths of them. A
 * kernel of positive taps reaches them all if kernelSize >= rate + 1. (A rate less than 0.00001 below an even
 * number may need two taps more, as positions are rounded.)
 *
 * Call GetSize and Init once; the one state then makes any number of levels.
 */
#ifndef QVLCV_LAYER_UP_H
#define QVLCV_LAYER_UP_H

#include "pyramid.h"

QVL_BEGIN_DECLS

/*
 * The kernel, the rate and working memory, for one pixel type and channel count. A state may lie at any
 * address but must stay there, and serves one call at a time.
 */
typedef struct QvlPyramidLayerUpState QvlPyramidLayerUpState;

/*
 * The bytes of a state for sources up to srcRoi. kernelSize is odd and at least 3.
 * Statuses: QVL_ERR_SIZE, QVL_ERR_BAD_ARG (rate, kernelSize), QVL_ERR_NULL_PTR, QVL_ERR_SIZE (too many
 * bytes, or more than 65535 taps).
 */
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpGetSize_8u_C1R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                            int32_t* pStateSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpGetSize_8u_C3R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                            int32_t* pStateSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpGetSize_16u_C1R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                             int32_t* pStateSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpGetSize_16u_C3R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                             int32_t* pStateSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpGetSize_32f_C1R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                             int32_t* pStateSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpGetSize_32f_C3R(QvlSize srcRoi, float rate, int32_t kernelSize,
                                                             int32_t* pStateSize);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpGetSize_32f_C1R_L(QvlSizeL srcRoi, float rate,
                                                               int32_t kernelSize, int64_t* pStateSize);

/*
 * Builds the state in pStateBuf and stores that address in *ppState. `mode` is QVL_PYRAMID_LINEAR.
 *
 * The left half of the kernel is mirrored to the right, and the taps are divided by their sum, the integer
 * ones to 13 fraction bits. Taps that add up to 0 are taken as they are.
 *
 * Statuses: QVL_ERR_SIZE, QVL_ERR_BAD_ARG (rate, kernelSize), QVL_ERR_NULL_PTR, QVL_ERR_BAD_ARG (mode),
 * QVL_ERR_SIZE (as for GetSize); QVL_WARN_ASYMMETRIC_KERNEL, with a complete state, if the right half of the
 * kernel differs from the left.
 */
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpInit_8u_C1R(QvlPyramidLayerUpState** ppState, QvlSize srcRoi,
                                                         float rate, const int16_t* pKernel,
                                                         int32_t kernelSize, int32_t mode,
                                                         uint8_t* pStateBuf);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpInit_8u_C3R(QvlPyramidLayerUpState** ppState, QvlSize srcRoi,
                                                         float rate, const int16_t* pKernel,
                                                         int32_t kernelSize, int32_t mode,
                                                         uint8_t* pStateBuf);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpInit_16u_C1R(QvlPyramidLayerUpState** ppState, QvlSize srcRoi,
                                                          float rate, const int16_t* pKernel,
                                                          int32_t kernelSize, int32_t mode,
                                                          uint8_t* pStateBuf);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpInit_16u_C3R(QvlPyramidLayerUpState** ppState, QvlSize srcRoi,
                                                          float rate, const int16_t* pKernel,
                                                          int32_t kernelSize, int32_t mode,
                                                          uint8_t* pStateBuf);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpInit_32f_C1R(QvlPyramidLayerUpState** ppState, QvlSize srcRoi,
                                                          float rate, const float* pKernel,
                                                          int32_t kernelSize, int32_t mode,
                                                          uint8_t* pStateBuf);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpInit_32f_C3R(QvlPyramidLayerUpState** ppState, QvlSize srcRoi,
                                                          float rate, const float* pKernel,
                                                          int32_t kernelSize, int32_t mode,
                                                          uint8_t* pStateBuf);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUpInit_32f_C1R_L(QvlPyramidLayerUpState** ppState, QvlSizeL srcRoi,
                                                            float rate, const float* pKernel,
                                                            int32_t kernelSize, int32_t mode,
                                                            uint8_t* pStateBuf);

/*
 * Makes the level. dstRoi lies in the range that qvliGetPyramidUpROI gives for srcRoi; within that range, a
 * larger size only adds pixels at the right and the bottom. The images must not overlap.
 *
 * 8u results are rounded, 16u results truncated (a constant 1000 may become 999); both saturate. The _L form
 * may differ from 32f_C1R in the last bits at rates that are not whole numbers. Float arithmetic follows the
 * caller's rounding mode.
 *
 * One channel at rate 2 with the kernel 1, 4, 6, 4, 1 is by far the fastest: 8u with exactly these taps, 32f
 * with any multiple of them. There the last column and row are repeated instead of mirrored: always for 8u,
 * and for a 32f source of a single row or column.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (srcRoi), QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (the
 * state was not initialised), QVL_ERR_SIZE (a dstRoi outside the range, or a source too large for the state).
 * Every source up to the size given to Init fits.
 */
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUp_8u_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                     uint8_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                     QvlPyramidLayerUpState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUp_8u_C3R(const uint8_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                     uint8_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                     QvlPyramidLayerUpState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUp_16u_C1R(const uint16_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                      uint16_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                      QvlPyramidLayerUpState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUp_16u_C3R(const uint16_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                      uint16_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                      QvlPyramidLayerUpState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUp_32f_C1R(const float* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                      float* pDst, int32_t dstStep, QvlSize dstRoi,
                                                      QvlPyramidLayerUpState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUp_32f_C3R(const float* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                      float* pDst, int32_t dstStep, QvlSize dstRoi,
                                                      QvlPyramidLayerUpState* pState);
QVL_API QvlStatus QVL_CALL qvliPyramidLayerUp_32f_C1R_L(const float* pSrc, int64_t srcStep, QvlSizeL srcRoi,
                                                        float* pDst, int64_t dstStep, QvlSizeL dstRoi,
                                                        QvlPyramidLayerUpState* pState);

QVL_END_DECLS

#endif
