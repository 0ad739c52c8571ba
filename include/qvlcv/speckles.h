/* Speckle marking: remove the small regions of an image, such as the outliers of a disparity map. */
#ifndef QVLCV_SPECKLES_H
#define QVLCV_SPECKLES_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Overwrites small regions with speckleVal, in place. A region joins the horizontal and vertical neighbours
 * whose values differ by at most maxPixDiff and that do not hold speckleVal; it is a speckle when it has at
 * most maxSpeckleSize pixels. NaN pixels belong to no region, and a NaN as speckleVal changes nothing.
 *
 * Only neighbours are compared, so a gradual ramp is one region however far its ends differ.
 *
 * The step is not tested: it must hold a row and be a multiple of the element size.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the work buffer would need more than 2^31 - 1 bytes),
 * QVL_ERR_NORM (norm is not QVL_NORM_L1).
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
 * The size of the work buffer.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_DATA_TYPE (not QVL_8U, QVL_16U, QVL_16S or QVL_32F),
 * QVL_ERR_SINGLE_CHANNEL.
 */
QVL_API QvlStatus QVL_CALL qvliMarkSpecklesGetBufferSize(QvlSize roi, QvlDataType dataType,
                                                         int32_t numChannels, int32_t* pBufferSize);

QVL_END_DECLS

#endif
