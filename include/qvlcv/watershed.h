/* Watershed segmentation: regions grow from markers as water rises in the relief of an image. */
#ifndef QVLCV_WATERSHED_H
#define QVLCV_WATERSHED_H

#include "types.h"

QVL_BEGIN_DECLS

/* The bits of `flag`: an algorithm, and lines if they are wanted. Other bits are ignored. */
enum {
    QVL_WATERSHED_QUEUE = 0x01,   /* flood pixel by pixel, lowest level first; wins over RASTER */
    QVL_WATERSHED_RASTER = 0x02,  /* flood in passes over the image */
    QVL_WATERSHED_LINES_4 = 0x40, /* lines where horizontal and vertical neighbours belong to two regions */
    QVL_WATERSHED_LINES_8 = 0x80  /* lines where diagonal neighbours do, too */
};

/* A fourth value of `norm`, for the raster watershed only. */
enum { QVL_WATERSHED_NORM_EUCLIDEAN = 3 };

/*
 * Floods the relief of the source, usually a gradient magnitude, from the labelled pixels of the marker image
 * until the regions meet. On entry a marker is the label of its region, or 0. On return every pixel that a
 * region reached holds its label or, on a line, the highest value of its type; so do not use that value as a
 * label. A line may replace a marker.
 *
 * The norm chooses the neighbourhood, and the distance by which a plateau is divided between regions:
 *
 *   QVL_NORM_INF                   8 neighbours, all steps of the same length
 *   QVL_NORM_L1                    4 neighbours
 *   QVL_NORM_L2                    8 neighbours, straight and diagonal steps cost 11 and 15; raster only
 *   QVL_WATERSHED_NORM_EUCLIDEAN   4 neighbours, an estimate of the Euclidean distance; raster only
 *
 * 8-bit sources take either algorithm. Float sources take QVL_WATERSHED_RASTER only, and read a NaN as the
 * lowest level. The algorithms, and the 8-bit and float forms, may decide ties differently. If both line bits
 * are set, the raster algorithm follows LINES_4 on 8-bit and LINES_8 on float sources; the queue algorithm
 * follows LINES_8 between markers and LINES_4 elsewhere.
 *
 * The time of the queue algorithm is proportional to the number of pixels. The raster algorithm needs another
 * pass wherever the water must turn from down to up or back, so in a maze it can take a hundred times as long
 * as in a photograph.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the work buffer would need more than 2^31 - 1 bytes),
 * QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_MODE (QVL_WATERSHED_QUEUE with a float source), QVL_ERR_BAD_ARG
 * (`flag` names no algorithm, or the algorithm does not take the norm).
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

/*
 * The size of the work buffer, for any norm and flag.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE.
 */
QVL_API QvlStatus QVL_CALL qvliSegmentWatershedGetBufferSize_8u_C1R(QvlSize roiSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliSegmentWatershedGetBufferSize_8u16u_C1R(QvlSize roiSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliSegmentWatershedGetBufferSize_32f16u_C1R(QvlSize roiSize,
                                                                        int32_t* pBufferSize);

QVL_END_DECLS

#endif
