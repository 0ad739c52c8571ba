/* The Harris corner response, and the suppression of features that lie on lines. */
#ifndef QVLCV_HARRIS_H
#define QVLCV_HARRIS_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Both look at the structure tensor
 *
 *      | A  B |        A = mean(dx * dx), B = mean(dx * dy), C = mean(dy * dy)
 *      | B  C |
 *
 * where the means are taken in single precision over n x n pixels around each; n is averageWindow, 1 or more.
 * An even window reaches one pixel further to the right and down. The derivatives are not scaled:
 *
 *      filterType                      mask            along the derivative    across it
 *      QVL_FILTER_SOBEL                QVL_MASK_3X3    -1 0 1                  1 2 1
 *      QVL_FILTER_SOBEL                QVL_MASK_5X5    -1 -2 0 2 1             1 4 6 4 1
 *      QVL_FILTER_SCHARR               QVL_MASK_3X3    -1 0 1                  3 10 3
 *      QVL_FILTER_CENTRAL_DIFFERENCE   QVL_MASK_3X3    -1 0 1                  1
 *
 * The border is replicate, mirror or constant with any sides in memory, or QVL_BORDER_IN_MEMORY. With r = 1
 * for the 3 x 3 mask and 2 for 5 x 5, a side in memory must have (n - 1) / 2 + r pixels beyond it at the top
 * and left, and n / 2 + r at the bottom and right. Beyond any other side, the derivatives read the border of
 * the source. The averaging windows there read the products of the ROI, replicated or mirrored, or 0 for a
 * constant border, whatever borderValue is.
 *
 * Steps are not compared with the width. The destination must not overlap another image; only the cases of
 * QVL_ERR_IN_PLACE below are detected.
 */

/*
 * The size of the work buffer, whatever the filter type and the border; both names are the same query.
 * srcType is QVL_8U or QVL_32F, and channels is 1.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_MASK_SIZE, QVL_ERR_DATA_TYPE, QVL_ERR_SINGLE_CHANNEL,
 * QVL_ERR_SIZE (averageWindow below 1). A result beyond 2^31 - 1 gives QVL_ERR_SIZE, or QVL_ERR_SIZE_64 if
 * the memory for averaging alone is that large.
 */
QVL_API QvlStatus QVL_CALL qvliHarrisCornerGetBufferSize(QvlSize roi, QvlMaskSize mask, int32_t averageWindow,
                                                         QvlDataType srcType, int32_t channels,
                                                         int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliLineSuppressionGetBufferSize(QvlSize roi, QvlMaskSize mask,
                                                            int32_t averageWindow, QvlDataType srcType,
                                                            int32_t channels, int32_t* pSize);

/*
 * dst = scale * n^4 * (A * C - B^2 - k * (A + C)^2)
 *
 * The factor n^4 makes it the response of the window sums. It is positive at corners and negative along
 * edges; k is commonly 0.04 to 0.06. The derivatives of an 8u image reach 1020 with the 3 x 3 Sobel filter,
 * so useful scales are small.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP_ALIGN, QVL_ERR_FILTER_TYPE, QVL_ERR_MASK_SIZE,
 * QVL_ERR_BORDER, QVL_ERR_SIZE (averageWindow below 1), QVL_ERR_STEP (a negative step, or srcStep 0 with
 * Sobel or Scharr), QVL_ERR_IN_PLACE (the 32f form only), QVL_ERR_SIZE (arguments that the size query
 * refuses).
 */
QVL_API QvlStatus QVL_CALL qvliHarrisCorner_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                    int32_t dstStep, QvlSize roi, QvlFilterType filterType,
                                                    QvlMaskSize mask, int32_t averageWindow, float k,
                                                    float scale, QvlBorderType borderType, float borderValue,
                                                    uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliHarrisCorner_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlFilterType filterType,
                                                      QvlMaskSize mask, int32_t averageWindow, float k,
                                                      float scale, QvlBorderType borderType,
                                                      uint8_t borderValue, uint8_t* pBuffer);

/*
 * dst = 0 where (A + C)^2 > threshold * (A * C - B^2), that is, where the source looks like a line or an
 * edge; elsewhere dst is the pixel of pFeature, a map such as the scores of fast.h. Flat areas are always
 * kept, and a threshold below 4 keeps nothing else. The work buffer is that for QVL_8U.
 *
 * Statuses: as for the corner response, without QVL_ERR_STEP_ALIGN. QVL_ERR_BORDER is also returned for
 * QVL_BORDER_MIRROR, and QVL_ERR_IN_PLACE when pDst is pFeature or pSrc.
 */
QVL_API QvlStatus QVL_CALL qvliLineSuppression_8u_C1R(
    const uint8_t* pSrc, int32_t srcStep, const uint8_t* pFeature, int32_t featureStep, uint8_t* pDst,
    int32_t dstStep, QvlSize roi, QvlFilterType filterType, QvlMaskSize mask, int32_t averageWindow,
    float threshold, QvlBorderType borderType, uint8_t borderValue, uint8_t* pBuffer);

QVL_END_DECLS

#endif
