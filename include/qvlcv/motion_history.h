/* Motion history images: the time at which each pixel last moved. */
#ifndef QVLCV_MOTION_HISTORY_H
#define QVLCV_MOTION_HISTORY_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Where the silhouette is not 0 (a NaN counts as motion), the history takes the timestamp; elsewhere times
 * before timestamp - duration become 0 and all others stay. Timestamp and duration share the caller's unit.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_OUT_OF_RANGE (a
 * duration below 0 or NaN).
 */
QVL_API QvlStatus QVL_CALL qvliUpdateMotionHistory_8u32f_C1IR(const uint8_t* pSilhouette,
                                                              int32_t silhouetteStep, float* pHistory,
                                                              int32_t historyStep, QvlSize roi,
                                                              float timestamp, float duration);
QVL_API QvlStatus QVL_CALL qvliUpdateMotionHistory_16u32f_C1IR(const uint16_t* pSilhouette,
                                                               int32_t silhouetteStep, float* pHistory,
                                                               int32_t historyStep, QvlSize roi,
                                                               float timestamp, float duration);
QVL_API QvlStatus QVL_CALL qvliUpdateMotionHistory_32f_C1IR(const float* pSilhouette, int32_t silhouetteStep,
                                                            float* pHistory, int32_t historyStep, QvlSize roi,
                                                            float timestamp, float duration);

QVL_END_DECLS

#endif
