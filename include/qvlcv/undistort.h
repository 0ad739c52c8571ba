/* Removing the distortion of a camera lens. */
#ifndef QVLCV_UNDISTORT_H
#define QVLCV_UNDISTORT_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * The camera has the focal lengths fx and fy and the principal point (cx, cy), all in pixels of the ROI, the
 * radial coefficients k1 and k2 and the tangential ones p1 and p2. With
 *
 *     u = (x - cx) / fx,   v = (y - cy) / fy,   r2 = u^2 + v^2,   g = 1 + k1 r2 + k2 r2^2
 *
 * pixel (x, y) of the undistorted image lies in the camera's image at
 *
 *     sx = cx + fx (u g + 2 p1 u v + p2 (r2 + 2 u^2))
 *     sy = cy + fy (v g + 2 p2 u v + p1 (r2 + 2 v^2))
 */

/*
 * The size of the work buffer of the functions below. It is optional: pBuffer may be null, with the same
 * results and the same speed.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE.
 */
QVL_API QvlStatus QVL_CALL qvliUndistortGetSize(QvlSize roi, int32_t* pBufSize);

/*
 * dst(x, y) = src(sx, sy) with p1 = p2 = 0, interpolated bilinearly; integers are rounded, halves up.
 *
 * A pixel is written only if 0 <= sx < roi.width - 1 and 0 <= sy < roi.height - 1. All others keep their
 * values: even without any distortion, the last column and the last row do. Positions and sums are floats
 * rounded toward zero, so they may differ from those of qvliCreateMapCameraUndistort in their last bits.
 * Source and destination must not overlap.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (fx or fy is 0
 * or a NaN).
 */
QVL_API QvlStatus QVL_CALL qvliUndistortRadial_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roi, float fx, float fy,
                                                      float cx, float cy, float k1, float k2,
                                                      uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliUndistortRadial_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roi, float fx, float fy,
                                                      float cx, float cy, float k1, float k2,
                                                      uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliUndistortRadial_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                       int32_t dstStep, QvlSize roi, float fx, float fy,
                                                       float cx, float cy, float k1, float k2,
                                                       uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliUndistortRadial_16u_C3R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                       int32_t dstStep, QvlSize roi, float fx, float fy,
                                                       float cx, float cy, float k1, float k2,
                                                       uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliUndistortRadial_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roi, float fx, float fy,
                                                       float cx, float cy, float k1, float k2,
                                                       uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliUndistortRadial_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roi, float fx, float fy,
                                                       float cx, float cy, float k1, float k2,
                                                       uint8_t* pBuffer);

/*
 * xMap(x, y) = sx, yMap(x, y) = sy, also where that position lies outside of the ROI.
 *
 * Statuses: those of qvliUndistortRadial.
 */
QVL_API QvlStatus QVL_CALL qvliCreateMapCameraUndistort_32f_C1R(float* pxMap, int32_t xStep, float* pyMap,
                                                                int32_t yStep, QvlSize roi, float fx,
                                                                float fy, float cx, float cy, float k1,
                                                                float k2, float p1, float p2,
                                                                uint8_t* pBuffer);

QVL_END_DECLS

#endif
