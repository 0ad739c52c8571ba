/* Copies of an image, or of a window of it, from positions between its pixels. */
#ifndef QVLCV_SUBPIXEL_H
#define QVLCV_SUBPIXEL_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * All forms interpolate bilinearly. With the fractions fx and fy:
 *
 *     dst(x, y) = (1 - fy) ((1 - fx) src(x, y)     + fx src(x + 1, y))
 *               +      fy  ((1 - fx) src(x, y + 1) + fx src(x + 1, y + 1))
 *
 * The 8u and 8u16u forms use integer weights in units of 2^-14 and round halves up. 8u16u multiplies the
 * result by 2^-scaleFactor before it rounds, and saturates: a scaleFactor of -8 uses the whole 16-bit range.
 * The other forms compute in float; 16u rounds in the caller's rounding mode.
 *
 * Source and destination must not overlap.
 */

/*
 * Shifts an image by the fractions fx = dx - floor(dx) and fy = dy - floor(dy). The whole parts of dx and dy
 * are ignored: move pSrc for them. An infinite shift or a NaN has the fraction 0.
 *
 * The source must have roi.width + 1 columns and roi.height + 1 rows. They are read even for the fraction 0.
 *
 * The forms with float results raise fx to at least 1e-6, and fy to 1e-6 (32f) or 1e-9 (8u32f, 16u32f), so a
 * shift by whole pixels is not an exact copy there. The last bits of their odd rows depend on the size of the
 * ROI.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN.
 */
QVL_API QvlStatus QVL_CALL qvliCopySubpix_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                 int32_t dstStep, QvlSize roi, float dx, float dy);
QVL_API QvlStatus QVL_CALL qvliCopySubpix_8u16u_C1R_Sfs(const uint8_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                        int32_t dstStep, QvlSize roi, float dx, float dy,
                                                        int32_t scaleFactor);
QVL_API QvlStatus QVL_CALL qvliCopySubpix_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                    int32_t dstStep, QvlSize roi, float dx, float dy);
QVL_API QvlStatus QVL_CALL qvliCopySubpix_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                  int32_t dstStep, QvlSize roi, float dx, float dy);
QVL_API QvlStatus QVL_CALL qvliCopySubpix_16u32f_C1R(const uint16_t* pSrc, int32_t srcStep, float* pDst,
                                                     int32_t dstStep, QvlSize roi, float dx, float dy);
QVL_API QvlStatus QVL_CALL qvliCopySubpix_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                  int32_t dstStep, QvlSize roi, float dx, float dy);

/*
 * Copies the window of dstRoi pixels whose centre lies at `point` of the source: its first pixel comes from
 * (point.x - (dstRoi.width - 1) / 2, point.y - (dstRoi.height - 1) / 2).
 *
 * The whole window is written. Beyond the edges of the source its edge pixels repeat; nothing outside of
 * srcRoi is read. A huge or infinite centre, or a NaN, gives a window that lies wholly outside. The 16u form
 * truncates instead of rounding in the rows above and below the valid range.
 *
 * *pMin and *pMax receive the valid range: the first and the last column and row of the window whose four
 * source pixels all exist. The last column and row of the source are therefore not in it, even for the
 * fraction 0. Where the range is empty, the coordinate in *pMax is that in *pMin minus 1.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN.
 */
QVL_API QvlStatus QVL_CALL qvliCopySubpixIntersect_8u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                          QvlSize srcRoi, uint8_t* pDst, int32_t dstStep,
                                                          QvlSize dstRoi, QvlPoint32f point, QvlPoint* pMin,
                                                          QvlPoint* pMax);
QVL_API QvlStatus QVL_CALL qvliCopySubpixIntersect_8u16u_C1R_Sfs(const uint8_t* pSrc, int32_t srcStep,
                                                                 QvlSize srcRoi, uint16_t* pDst,
                                                                 int32_t dstStep, QvlSize dstRoi,
                                                                 QvlPoint32f point, QvlPoint* pMin,
                                                                 QvlPoint* pMax, int32_t scaleFactor);
QVL_API QvlStatus QVL_CALL qvliCopySubpixIntersect_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                             QvlSize srcRoi, float* pDst, int32_t dstStep,
                                                             QvlSize dstRoi, QvlPoint32f point,
                                                             QvlPoint* pMin, QvlPoint* pMax);
QVL_API QvlStatus QVL_CALL qvliCopySubpixIntersect_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                           QvlSize srcRoi, uint16_t* pDst, int32_t dstStep,
                                                           QvlSize dstRoi, QvlPoint32f point, QvlPoint* pMin,
                                                           QvlPoint* pMax);
QVL_API QvlStatus QVL_CALL qvliCopySubpixIntersect_16u32f_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                              QvlSize srcRoi, float* pDst, int32_t dstStep,
                                                              QvlSize dstRoi, QvlPoint32f point,
                                                              QvlPoint* pMin, QvlPoint* pMax);
QVL_API QvlStatus QVL_CALL qvliCopySubpixIntersect_32f_C1R(const float* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                           float* pDst, int32_t dstStep, QvlSize dstRoi,
                                                           QvlPoint32f point, QvlPoint* pMin, QvlPoint* pMax);

QVL_END_DECLS

#endif
