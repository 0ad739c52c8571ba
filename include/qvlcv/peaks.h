/* The local maxima and minima of an image, such as a corner response. */
#ifndef QVLCV_PEAKS_H
#define QVLCV_PEAKS_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Lists the peaks in raster order and writes their number to *pPeakCount. A pixel v is a peak when
 * |v| > threshold and
 *
 *   v > 0 and no neighbour is larger, or
 *   v <= 0 and no neighbour is smaller.
 *
 * So every pixel of a plateau is a peak. Floats that differ by FLT_MIN or less count as equal; a NaN is no
 * peak and keeps no neighbour from being one. After maxPeakCount peaks the search ends, with QVL_OK.
 *
 * Negative minima are listed too. In a Harris response they are edges, and may be half of the peaks: for
 * corners, keep only the peaks whose pixel is above 0.
 *
 * norm: QVL_NORM_INF compares with all 8 neighbours, QVL_NORM_L1 with 4. `border` rows and columns along each
 * edge of the ROI are not examined: at least 1, at most half of the width and of the height. Positions count
 * from the first pixel of the ROI.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (the ROI, maxPeakCount below 1, border), QVL_ERR_STEP,
 * QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (norm), QVL_ERR_SIZE (a width that the size query refuses).
 */
QVL_API QvlStatus QVL_CALL qvliFindPeaks3x3_32f_C1R(const float* pSrc, int32_t srcStep, QvlSize roi,
                                                    float threshold, QvlPoint* pPeaks, int32_t maxPeakCount,
                                                    int32_t* pPeakCount, QvlNorm norm, int32_t border,
                                                    uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFindPeaks3x3_32s_C1R(const int32_t* pSrc, int32_t srcStep, QvlSize roi,
                                                    int32_t threshold, QvlPoint* pPeaks, int32_t maxPeakCount,
                                                    int32_t* pPeakCount, QvlNorm norm, int32_t border,
                                                    uint8_t* pBuffer);

/* The size of the work buffer. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliFindPeaks3x3GetBufferSize_32f_C1R(int32_t roiWidth, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliFindPeaks3x3GetBufferSize_32s_C1R(int32_t roiWidth, int32_t* pBufferSize);

QVL_END_DECLS

#endif
