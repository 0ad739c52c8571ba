/* Chamfer distance transforms: the approximate distance of every pixel to the nearest pixel that is 0. */
#ifndef QVLCV_CHAMFER_H
#define QVLCV_CHAMFER_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * A pixel becomes the cost of the cheapest chain of steps that leads to it from a source pixel of 0 without
 * leaving the ROI. pMetrics holds the cost of
 *
 *   [0]  an orthogonal step,
 *   [1]  a diagonal step,
 *   [2]  a knight step: one pixel along one axis and two along the other (5x5 forms only).
 *
 * Results saturate at 255, 65535 or FLT_MAX, which is also what an image without a 0 gives everywhere. A cost
 * above that limit counts as the limit, and so does a NaN in [0] or [1]. Float results are exact where the
 * sums of the costs are. Otherwise they carry the rounding errors of float sums, and the order of these sums
 * depends on the column: the same shape, moved along its rows or in a ROI of another width, may differ in the
 * last bits.
 *
 * Any positive costs are allowed. The standard ones take two passes over the image. A 5x5 form takes many
 * times as long when a knight step is cheaper than an orthogonal plus a diagonal step and the costs do not
 * have the proportions of lengths: [0] < [1], 2 x [0] < [2] and 1.5 x [1] < [2].
 *
 * Source and destination must not overlap; the C1IR forms work in place.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_METRIC (a cost of 0 or
 * less, or a NaN in [2]).
 */
QVL_API QvlStatus QVL_CALL qvliDistanceTransform_3x3_8u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                            uint8_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                            const int32_t* pMetrics);
QVL_API QvlStatus QVL_CALL qvliDistanceTransform_3x3_8u16u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                               uint16_t* pDst, int32_t dstStep,
                                                               QvlSize roiSize, const int32_t* pMetrics);
QVL_API QvlStatus QVL_CALL qvliDistanceTransform_3x3_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                               float* pDst, int32_t dstStep, QvlSize roiSize,
                                                               const float* pMetrics);
QVL_API QvlStatus QVL_CALL qvliDistanceTransform_3x3_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep,
                                                             QvlSize roiSize, const int32_t* pMetrics);

QVL_API QvlStatus QVL_CALL qvliDistanceTransform_5x5_8u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                            uint8_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                            const int32_t* pMetrics);
QVL_API QvlStatus QVL_CALL qvliDistanceTransform_5x5_8u16u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                               uint16_t* pDst, int32_t dstStep,
                                                               QvlSize roiSize, const int32_t* pMetrics);
QVL_API QvlStatus QVL_CALL qvliDistanceTransform_5x5_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                               float* pDst, int32_t dstStep, QvlSize roiSize,
                                                               const float* pMetrics);
QVL_API QvlStatus QVL_CALL qvliDistanceTransform_5x5_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep,
                                                             QvlSize roiSize, const int32_t* pMetrics);

/*
 * Writes the standard costs for a norm: two for kerSize 3, three for kerSize 5.
 *
 *                  3, float        3, integer   5, float          5, integer
 *   QVL_NORM_INF   1, 1            1, 1         1, 1, 2           1, 1, 2
 *   QVL_NORM_L1    1, 2            1, 2         1, 2, 3           1, 2, 3
 *   QVL_NORM_L2    0.955, 1.3693   2, 3         1, 1.4, 2.1969    5, 7, 11
 *
 * The integer costs of QVL_NORM_L2 thus give distances in halves or fifths of a pixel.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (kerSize is neither 3 nor 5), QVL_ERR_BAD_ARG (another norm).
 */
QVL_API QvlStatus QVL_CALL qvliGetDistanceTransformMask_32f(uint32_t kerSize, uint32_t norm, float* pMetrics);
QVL_API QvlStatus QVL_CALL qvliGetDistanceTransformMask_32s(uint32_t kerSize, uint32_t norm,
                                                            int32_t* pMetrics);

/* kerSize and norm in one code: 10 x kerSize + norm. */
typedef int32_t QvlDistanceMaskCode;
enum {
    QVL_DISTANCE_3X3_INF = 30,
    QVL_DISTANCE_3X3_L1 = 31,
    QVL_DISTANCE_3X3_L2 = 32,
    QVL_DISTANCE_5X5_INF = 50,
    QVL_DISTANCE_5X5_L1 = 51,
    QVL_DISTANCE_5X5_L2 = 52
};

/*
 * The same as qvliGetDistanceTransformMask_32f, for such a code.
 * Statuses: QVL_ERR_BAD_ARG (the last digit is no norm), QVL_ERR_NULL_PTR, QVL_ERR_SIZE (the digits before it
 * are neither 3 nor 5).
 */
QVL_API QvlStatus QVL_CALL qvliGetDistanceTransformMask(QvlDistanceMaskCode maskType, float* pMetrics);

QVL_END_DECLS

#endif
