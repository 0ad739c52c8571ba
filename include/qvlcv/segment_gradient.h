/* Gradient segmentation: regions grow from markers where the image changes least. */
#ifndef QVLCV_SEGMENT_GRADIENT_H
#define QVLCV_SEGMENT_GRADIENT_H

#include "watershed.h"

QVL_BEGIN_DECLS

/* Markers from 1 to 253 are the labels of regions, and 0 is to be filled. Two values are special. */
enum {
    QVL_SEGMENT_BOUNDARY = 254, /* lies between regions; it grows like one, but loses ties */
    QVL_SEGMENT_BARRIER = 255   /* neither grows nor is overgrown */
};

/*
 * Grows the labelled regions of the marker image over its zeros. The pixel that differs least from the
 * neighbour that reached it comes first, and joins the labelled neighbour from which it differs least; with
 * three channels the largest difference counts. QVL_NORM_L1 means 4 neighbours, QVL_NORM_INF 8.
 *
 * flag (see watershed.h): with QVL_WATERSHED_LINES_4 or QVL_WATERSHED_LINES_8, a pixel that has another
 * region among that many neighbours becomes QVL_SEGMENT_BOUNDARY. QVL_WATERSHED_LINES_8 wins if both are set,
 * and other bits are ignored.
 *
 * The outermost rows and columns of the ROI take no part, not even as markers. They become
 * QVL_SEGMENT_BARRIER, unless nothing could grow: then the marker image stays as it is.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the work buffer would need more than 2^31 - 1 bytes),
 * QVL_ERR_STEP, QVL_ERR_BAD_ARG (norm is neither QVL_NORM_L1 nor QVL_NORM_INF).
 */
QVL_API QvlStatus QVL_CALL qvliSegmentGradient_8u_C1IR(const uint8_t* pSrc, int32_t srcStep, uint8_t* pMarker,
                                                       int32_t markerStep, QvlSize roiSize, QvlNorm norm,
                                                       int32_t flag, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliSegmentGradient_8u_C3IR(const uint8_t* pSrc, int32_t srcStep, uint8_t* pMarker,
                                                       int32_t markerStep, QvlSize roiSize, QvlNorm norm,
                                                       int32_t flag, uint8_t* pBuffer);

/*
 * The size of the work buffer.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE.
 */
QVL_API QvlStatus QVL_CALL qvliSegmentGradientGetBufferSize_8u_C1R(QvlSize roiSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliSegmentGradientGetBufferSize_8u_C3R(QvlSize roiSize, int32_t* pBufferSize);

QVL_END_DECLS

#endif
