/* Label images: number the regions of a marker image, mark speckles, draw the boundaries of segments. */
#ifndef QVLCV_LABEL_H
#define QVLCV_LABEL_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Gives every connected region of pixels other than 0 a label: minLabel, minLabel + 1, ... in the raster
 * order of their first pixels, and minLabel again after maxLabel. *pNumber becomes the number of regions,
 * which may be more than there are labels.
 *
 * norm: QVL_NORM_L1 joins the 4 neighbours of a pixel, QVL_NORM_INF all 8. Labels lie from 1 to 254 (8u),
 * 65534 (16u) or 2^31 - 2 (32s). The buffer has the size that the query of the same form reports. Statuses:
 * QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the buffer would need more than 2^31 - 1 bytes), QVL_ERR_STEP,
 * QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (labels or norm).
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

QVL_API QvlStatus QVL_CALL qvliLabelMarkersGetBufferSize_8u_C1R(QvlSize roi, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliLabelMarkersGetBufferSize_16u_C1R(QvlSize roi, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliLabelMarkersGetBufferSize_8u32s_C1R(QvlSize roi, int32_t* pBufferSize);

/*
 * Overwrites small regions with speckleVal, in place. A region joins the horizontal and vertical neighbours
 * whose values differ by at most maxPixDiff and that do not hold speckleVal; it is a speckle when it has at
 * most maxSpeckleSize pixels. NaN pixels belong to no region, and a NaN as speckleVal changes nothing.
 *
 * norm is QVL_NORM_L1. The step is not tested: it must hold a row and be a multiple of the element size.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the buffer would need more than 2^31 - 1 bytes),
 * QVL_ERR_NORM.
 */
QVL_API QvlStatus QVL_CALL qvliMarkSpeckles_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                    uint8_t speckleVal, int32_t maxSpeckleSize,
                                                    uint8_t maxPixDiff, QvlNorm norm, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMarkSpeckles_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                     uint16_t speckleVal, int32_t maxSpeckleSize,
                                                     uint16_t maxPixDiff, QvlNorm norm, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMarkSpeckles_16s_C1IR(int16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                     int16_t speckleVal, int32_t maxSpeckleSize,
                                                     int16_t maxPixDiff, QvlNorm norm, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMarkSpeckles_32f_C1IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                     float speckleVal, int32_t maxSpeckleSize,
                                                     float maxPixDiff, QvlNorm norm, uint8_t* pBuffer);

/*
 * The buffer of speckle marking. dataType: QVL_8U, QVL_16U, QVL_16S or QVL_32F; one channel.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_DATA_TYPE, QVL_ERR_SINGLE_CHANNEL.
 */
QVL_API QvlStatus QVL_CALL qvliMarkSpecklesGetBufferSize(QvlSize roi, QvlDataType dataType,
                                                         int32_t numChannels, int32_t* pBufferSize);

/*
 * Draws lines of `val` between the segments of a label image, in place. In raster order, a pixel becomes val
 * when one of its neighbours before it holds neither val nor the pixel's own label: the left and the upper
 * one, with QVL_NORM_INF also the two diagonal ones above. The lines are thus one pixel wide, below or right
 * of the edge.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (norm is
 * neither QVL_NORM_L1 nor QVL_NORM_INF).
 */
QVL_API QvlStatus QVL_CALL qvliBoundSegments_8u_C1IR(uint8_t* pMarker, int32_t markerStep, QvlSize roi,
                                                     uint8_t val, QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliBoundSegments_16u_C1IR(uint16_t* pMarker, int32_t markerStep, QvlSize roi,
                                                      uint16_t val, QvlNorm norm);

QVL_END_DECLS

#endif
