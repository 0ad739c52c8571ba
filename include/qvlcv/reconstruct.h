/* Morphological reconstruction: markers that spread over an image as far as a mask lets them. */
#ifndef QVLCV_RECONSTRUCT_H
#define QVLCV_RECONSTRUCT_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * The size of the work buffer for a ROI of elements of one type: QVL_8U, QVL_16U, QVL_32F or QVL_64F;
 * `channels` is 1.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_DATA_TYPE, QVL_ERR_SINGLE_CHANNEL.
 */
QVL_API QvlStatus QVL_CALL qvliMorphReconstructGetBufferSize(QvlSize roi, QvlDataType dataType,
                                                             int32_t channels, int32_t* pSize);

/*
 * By dilation: marker = min(marker, mask), then, until nothing changes any more,
 *
 *     marker = min(largest marker among the pixel and its neighbours, mask)
 *
 * Neighbours are the eight around a pixel with QVL_NORM_INF and the four beside it with QVL_NORM_L1; only
 * pixels of the ROI count. Where the mask is a NaN the marker becomes one too, and nothing spreads through
 * it. A NaN in the marker becomes the mask. A long winding mask takes several times as long as a
 * photograph, and far longer if an image of floats holds a -0.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also a ROI that the size query refuses), QVL_ERR_STEP,
 * QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (another norm).
 */
QVL_API QvlStatus QVL_CALL qvliMorphReconstructDilate_8u_C1IR(const uint8_t* pMask, int32_t maskStep,
                                                              uint8_t* pMarker, int32_t markerStep,
                                                              QvlSize roi, uint8_t* pBuffer, QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliMorphReconstructDilate_16u_C1IR(const uint16_t* pMask, int32_t maskStep,
                                                               uint16_t* pMarker, int32_t markerStep,
                                                               QvlSize roi, uint8_t* pBuffer, QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliMorphReconstructDilate_32f_C1IR(const float* pMask, int32_t maskStep,
                                                               float* pMarker, int32_t markerStep,
                                                               QvlSize roi, uint8_t* pBuffer, QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliMorphReconstructDilate_64f_C1IR(const double* pMask, int32_t maskStep,
                                                               double* pMarker, int32_t markerStep,
                                                               QvlSize roi, uint8_t* pBuffer, QvlNorm norm);

/* By erosion: the same with the largest and the smallest exchanged; the marker sinks down to the mask. */
QVL_API QvlStatus QVL_CALL qvliMorphReconstructErode_8u_C1IR(const uint8_t* pMask, int32_t maskStep,
                                                             uint8_t* pMarker, int32_t markerStep,
                                                             QvlSize roi, uint8_t* pBuffer, QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliMorphReconstructErode_16u_C1IR(const uint16_t* pMask, int32_t maskStep,
                                                              uint16_t* pMarker, int32_t markerStep,
                                                              QvlSize roi, uint8_t* pBuffer, QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliMorphReconstructErode_32f_C1IR(const float* pMask, int32_t maskStep,
                                                              float* pMarker, int32_t markerStep, QvlSize roi,
                                                              uint8_t* pBuffer, QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliMorphReconstructErode_64f_C1IR(const double* pMask, int32_t maskStep,
                                                              double* pMarker, int32_t markerStep,
                                                              QvlSize roi, uint8_t* pBuffer, QvlNorm norm);

QVL_END_DECLS

#endif
