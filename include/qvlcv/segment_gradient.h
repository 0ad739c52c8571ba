/* Gradient segmentation: regions grow from markers where the image changes least. */
#ifndef QVLCV_SEGMENT_GRADIENT_H
#define QVLCV_SEGMENT_GRADIENT_H

#include "watershed.h"

QVL_BEGIN_DECLS

/*
 * Grows the labelled regions of the marker image over its zeros. The pixel that differs least from the
 * neighbour that reached it comes first, and joins the labelled neighbour from which it differs least; with
 * three channels the largest difference counts. Norm 1 is four neighbours, 0 eight.
 *
 * Markers: 0 is to be filled; 1 to 253 are labels; 254 is the label of boundaries, which loses ties; 255 is a
 * barrier. QVL_WATERSHED_LINES_4 and QVL_WATERSHED_LINES_8 turn a pixel that touches another region into a
 * boundary. The outer ring of the image takes no part and comes out as 255, unless nothing could grow: then
 * the marker image stays as it is.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also where the buffer would pass 2^31 - 1 bytes), QVL_ERR_STEP,
 * QVL_ERR_BAD_ARG (another norm).
 */
QVL_API QvlStatus QVL_CALL qvliSegmentGradient_8u_C1IR(const uint8_t* pSrc, int32_t srcStep, uint8_t* pMarker,
                                                       int32_t markerStep, QvlSize roiSize, QvlNorm norm,
                                                       int32_t flag, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliSegmentGradient_8u_C3IR(const uint8_t* pSrc, int32_t srcStep, uint8_t* pMarker,
                                                       int32_t markerStep, QvlSize roiSize, QvlNorm norm,
                                                       int32_t flag, uint8_t* pBuffer);

/* The bytes of pBuffer. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliSegmentGradientGetBufferSize_8u_C1R(QvlSize roiSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliSegmentGradientGetBufferSize_8u_C3R(QvlSize roiSize, int32_t* pBufferSize);

QVL_END_DECLS

#endif
