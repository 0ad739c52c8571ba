/* Connected-component labelling: a number for each region of a marker image. */
#ifndef QVLCV_LABEL_MARKERS_H
#define QVLCV_LABEL_MARKERS_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Gives every connected region of pixels other than 0 a label: minLabel, minLabel + 1, ... in the raster
 * order of their first pixels, and minLabel again after maxLabel. *pNumber becomes the number of regions,
 * which may be more than there are labels.
 *
 * norm: QVL_NORM_L1 joins the 4 neighbours of a pixel, QVL_NORM_INF all 8. Neighbours are joined whatever
 * their values, as long as neither is 0. Pixels that are 0 get the label 0.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the work buffer would need more than 2^31 - 1 bytes),
 * QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (another norm, or not 1 <= minLabel <= maxLabel <= 254
 * for 8u, 65534 for 16u, 2^31 - 2 for 32s).
 */
QVL_API QvlStatus QVL_CALL qvliLabelMarkers_8u_C1IR(uint8_t* pMarker, int32_t markerStep, QvlSize roi,
                                                    int32_t minLabel, int32_t maxLabel, QvlNorm norm,
                                                    int32_t* pNumber, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliLabelMarkers_16u_C1IR(uint16_t* pMarker, int32_t markerStep, QvlSize roi,
                                                     int32_t minLabel, int32_t maxLabel, QvlNorm norm,
                                                     int32_t* pNumber, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliLabelMarkers_8u32s_C1R(const uint8_t* pSrcMarker, int32_t srcMarkerStep,
                                                      int32_t* pDstMarker, int32_t dstMarkerStep, QvlSize roi,
                                                      int32_t minLabel, int32_t maxLabel, QvlNorm norm,
                                                      int32_t* pNumber, uint8_t* pBuffer);

/*
 * The size of the work buffer.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE.
 */
QVL_API QvlStatus QVL_CALL qvliLabelMarkersGetBufferSize_8u_C1R(QvlSize roi, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliLabelMarkersGetBufferSize_16u_C1R(QvlSize roi, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliLabelMarkersGetBufferSize_8u32s_C1R(QvlSize roi, int32_t* pBufferSize);

QVL_END_DECLS

#endif
