/* The smallest and the largest pixel, and where they are. */
#ifndef QVLCV_MIN_MAX_H
#define QVLCV_MIN_MAX_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * The smallest and the largest value, and the position of the first pixel in raster order that holds each.
 * Each of the four result pointers may be null.
 *
 * A NaN is never the smallest or the largest. If all pixels are NaNs, the minimum is +infinity, the maximum
 * -infinity, and both positions are {-1, 0}.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN; C3C: QVL_ERR_COI.
 */
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_8u_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                 float* pMinVal, float* pMaxVal, QvlPoint* pMinIndex,
                                                 QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_16u_C1R(const uint16_t* pSrc, int32_t srcStep, QvlSize roi,
                                                  float* pMinVal, float* pMaxVal, QvlPoint* pMinIndex,
                                                  QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_32f_C1R(const float* pSrc, int32_t srcStep, QvlSize roi,
                                                  float* pMinVal, float* pMaxVal, QvlPoint* pMinIndex,
                                                  QvlPoint* pMaxIndex);

/* The same for channel coi (1 to 3) of three. Columns count pixels. */
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_8u_C3CR(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                  int32_t coi, float* pMinVal, float* pMaxVal,
                                                  QvlPoint* pMinIndex, QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_16u_C3CR(const uint16_t* pSrc, int32_t srcStep, QvlSize roi,
                                                   int32_t coi, float* pMinVal, float* pMaxVal,
                                                   QvlPoint* pMinIndex, QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_32f_C3CR(const float* pSrc, int32_t srcStep, QvlSize roi,
                                                   int32_t coi, float* pMinVal, float* pMaxVal,
                                                   QvlPoint* pMinIndex, QvlPoint* pMaxIndex);

/*
 * The same for the pixels whose mask byte is not 0.
 *
 * QVL_WARN_NO_PIXEL: the mask selects no pixel; values and positions are then 0. These forms also return it
 * when all four result pointers are null.
 */
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_8u_C1MR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                  int32_t maskStep, QvlSize roi, float* pMinVal,
                                                  float* pMaxVal, QvlPoint* pMinIndex, QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_16u_C1MR(const uint16_t* pSrc, int32_t srcStep,
                                                   const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                   float* pMinVal, float* pMaxVal, QvlPoint* pMinIndex,
                                                   QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_32f_C1MR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                   int32_t maskStep, QvlSize roi, float* pMinVal,
                                                   float* pMaxVal, QvlPoint* pMinIndex, QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_8u_C3CMR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                   int32_t maskStep, QvlSize roi, int32_t coi, float* pMinVal,
                                                   float* pMaxVal, QvlPoint* pMinIndex, QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_16u_C3CMR(const uint16_t* pSrc, int32_t srcStep,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    int32_t coi, float* pMinVal, float* pMaxVal,
                                                    QvlPoint* pMinIndex, QvlPoint* pMaxIndex);
QVL_API QvlStatus QVL_CALL qvliMinMaxIndx_32f_C3CMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                    int32_t maskStep, QvlSize roi, int32_t coi,
                                                    float* pMinVal, float* pMaxVal, QvlPoint* pMinIndex,
                                                    QvlPoint* pMaxIndex);

QVL_END_DECLS

#endif
