/*
 * Canny edges. The destination becomes 255 on edges and 0 elsewhere, in three stages:
 *
 * 1. Low threshold. A pixel is kept when the magnitude of its gradient (dx, dy) is above lowThreshold. Other
 *    pixels, and all outside the ROI, count as magnitude 0.
 *
 * 2. Non-maximum suppression. A kept pixel is a candidate when its magnitude is a maximum along the gradient:
 *
 *      gradient                      the magnitude must be
 *      |dy| < 0.41421357 |dx|        above the left neighbour's, and not below the right one's
 *      |dy| > 2.4142137 |dx|         above the upper neighbour's, and not below the lower one's
 *      between, signs the same       above the upper left and the lower right neighbour's
 *      between, signs opposite       above the upper right and the lower left neighbour's
 *
 * 3. Hysteresis. Candidates above highThreshold are edges, and so are all candidates that are 8-connected to
 *    them through other candidates.
 *
 * The image is not smoothed: callers usually blur it first (see gaussian.h), or noise becomes edges.
 */
#ifndef QVLCV_CANNY_H
#define QVLCV_CANNY_H

#include "types.h"

QVL_BEGIN_DECLS

/* The magnitude of a gradient. These are not the codes of QvlNorm: QVL_NORM_L2 would mean L1 here. */
typedef int32_t QvlCannyNorm;
enum {
    QVL_CANNY_NORM_L1 = 2, /* |dx| + |dy| */
    QVL_CANNY_NORM_L2 = 4  /* the square root of dx^2 + dy^2 */
};

/*
 * Edges of an image, with derivatives that are not scaled: a sharp edge from 0 to 255 has the magnitude 1020
 * with QVL_FILTER_SOBEL and QVL_MASK_3X3, 12240 with QVL_MASK_5X5, and 4080 with QVL_FILTER_SCHARR (3 x 3
 * only).
 *
 * border: QVL_BORDER_REPLICATE or QVL_BORDER_CONSTANT with any sides in memory, or QVL_BORDER_IN_MEMORY. The
 * destination may be the source. srcStep and dstStep are not tested.
 *
 * Statuses: QVL_ERR_MASK_SIZE, QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (filterType, norm, or not
 * 0 <= lowThreshold <= highThreshold), QVL_ERR_BORDER, QVL_ERR_SIZE (a ROI that the size query refuses).
 */
QVL_API QvlStatus QVL_CALL qvliCannyBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                  int32_t dstStep, QvlSize roi, QvlFilterType filterType,
                                                  QvlMaskSize mask, QvlBorderType border, uint8_t borderValue,
                                                  float lowThreshold, float highThreshold, QvlCannyNorm norm,
                                                  uint8_t* pBuffer);

/*
 * The size of its work buffer. filterType and `reserved` are not used.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_MASK_SIZE.
 */
QVL_API QvlStatus QVL_CALL qvliCannyBorderGetSize(QvlSize roi, QvlFilterType filterType, QvlMaskSize mask,
                                                  int32_t reserved, int32_t* pBufferSize);

/*
 * Edges from given derivatives, with the magnitude |dx| + |dy|. dx and dy are both positive where the image
 * grows to the right and downward, or both the other way round. Only the 32f form also keeps a magnitude that
 * equals lowThreshold or is a NaN. A NaN is no edge, and suppresses the neighbours that are compared with it.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (not
 * 0 <= lowThreshold <= highThreshold), QVL_ERR_SIZE (a ROI that the size query refuses).
 */
QVL_API QvlStatus QVL_CALL qvliCanny_16s8u_C1R(const int16_t* pSrcDx, int32_t dxStep, const int16_t* pSrcDy,
                                               int32_t dyStep, uint8_t* pDst, int32_t dstStep, QvlSize roi,
                                               float lowThreshold, float highThreshold, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliCanny_32f8u_C1R(const float* pSrcDx, int32_t dxStep, const float* pSrcDy,
                                               int32_t dyStep, uint8_t* pDst, int32_t dstStep, QvlSize roi,
                                               float lowThreshold, float highThreshold, uint8_t* pBuffer);

/* The size of their work buffer. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliCannyGetSize(QvlSize roi, int32_t* pBufferSize);

/*
 * The same with 64-bit sizes and a choice of norm. QVL_CANNY_NORM_L2 takes no root: dx^2 + dy^2 is compared
 * with the squares of the thresholds, rounded to floats. The 16s form then reads -32768 as -32767 in the
 * magnitude, and tests the order of the squared thresholds only, so it accepts negative ones.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE_64 (a width, height or step above 2^31 - 1), QVL_ERR_SIZE,
 * QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (thresholds), QVL_ERR_NORM, QVL_ERR_SIZE (a ROI that the
 * size query refuses).
 */
QVL_API QvlStatus QVL_CALL qvliCanny_16s8u_C1R_L(const int16_t* pSrcDx, int64_t dxStep, const int16_t* pSrcDy,
                                                 int64_t dyStep, uint8_t* pDst, int64_t dstStep, QvlSizeL roi,
                                                 float lowThreshold, float highThreshold, QvlCannyNorm norm,
                                                 uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliCanny_32f8u_C1R_L(const float* pSrcDx, int64_t dxStep, const float* pSrcDy,
                                                 int64_t dyStep, uint8_t* pDst, int64_t dstStep, QvlSizeL roi,
                                                 float lowThreshold, float highThreshold, QvlCannyNorm norm,
                                                 uint8_t* pBuffer);

/* The size of their work buffer. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE_64, QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliCannyGetSize_L(QvlSizeL roi, int64_t* pBufferSize);

QVL_END_DECLS

#endif
