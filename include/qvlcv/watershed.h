/* Watershed segmentation: regions grow from markers as water rises in the relief of an image. */
#ifndef QVLCV_WATERSHED_H
#define QVLCV_WATERSHED_H

#include "types.h"

QVL_BEGIN_DECLS

/* What `flag` asks for; other bits are ignored. */
enum {
    QVL_WATERSHED_QUEUE = 0x01,   /* flood pixel by pixel, lowest level first; wins over RASTER */
    QVL_WATERSHED_RASTER = 0x02,  /* flood in passes over the image */
    QVL_WATERSHED_LINES_4 = 0x40, /* lines where horizontal and vertical neighbours belong to two regions */
    QVL_WATERSHED_LINES_8 = 0x80  /* lines where diagonal neighbours do, too */
};

/*
 * Floods the relief of the source from the labelled pixels of the marker image until the regions meet. On
 * entry a marker is the label of its region, or 0; on return every pixel that a region reached holds its
 * label or, on a line, the highest value of its type. Steps may not be shorter than a row.
 *
 * The norm tells who is a neighbour, and how far a region has come where the relief is level:
 *
 *   0   eight neighbours, all at the same distance      2   eight neighbours, diagonal steps are longer
 *   1   four neighbours                                 3   four neighbours, Euclidean distance
 *
 * 8-bit sources take QVL_WATERSHED_QUEUE with norms 0 and 1 or QVL_WATERSHED_RASTER with all four; float
 * sources take QVL_WATERSHED_RASTER only, and read a NaN as the lowest level. Where both line bits are set,
 * raster floods follow LINES_4 on 8-bit and LINES_8 on float sources; queue floods follow LINES_8 between
 * markers and LINES_4 elsewhere.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also where the buffer would pass 2^31 - 1 bytes), QVL_ERR_STEP,
 * QVL_ERR_STEP_ALIGN, QVL_ERR_MODE (a float source and QVL_WATERSHED_QUEUE), QVL_ERR_BAD_ARG (no algorithm,
 * or a norm that it does not take).
 */
QVL_API QvlStatus QVL_CALL qvliSegmentWatershed_8u_C1IR(const uint8_t* pSrc, int32_t srcStep,
                                                        uint8_t* pMarker, int32_t markerStep, QvlSize roiSize,
                                                        QvlNorm norm, int32_t flag, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliSegmentWatershed_8u16u_C1IR(const uint8_t* pSrc, int32_t srcStep,
                                                           uint16_t* pMarker, int32_t markerStep,
                                                           QvlSize roiSize, QvlNorm norm, int32_t flag,
                                                           uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliSegmentWatershed_32f16u_C1IR(const float* pSrc, int32_t srcStep,
                                                            uint16_t* pMarker, int32_t markerStep,
                                                            QvlSize roiSize, QvlNorm norm, int32_t flag,
                                                            uint8_t* pBuffer);

/* The bytes of pBuffer. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliSegmentWatershedGetBufferSize_8u_C1R(QvlSize roiSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliSegmentWatershedGetBufferSize_8u16u_C1R(QvlSize roiSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliSegmentWatershedGetBufferSize_32f16u_C1R(QvlSize roiSize,
                                                                        int32_t* pBufferSize);

QVL_END_DECLS

#endif
