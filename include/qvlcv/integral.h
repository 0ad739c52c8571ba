/* Integral images: tables from which four elements give the sum of any rectangle of pixels. */
#ifndef QVLCV_INTEGRAL_H
#define QVLCV_INTEGRAL_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * dst(x, y) = val + the sum of src(i, j) over i < x and j < y
 *
 * The destination has (width + 1) x (height + 1) elements; its first row and column hold val (0 in the form
 * without it). Whatever val is, the pixels x0 <= i < x1, y0 <= j < y1 have the sum
 * dst(x0, y0) - dst(x1, y0) - dst(x0, y1) + dst(x1, y1).
 *
 * Integer sums wrap modulo 2^32, which leaves such differences right. A float element is the element above
 * it plus the sum of its row so far; that sum is exact and rounded once for an 8-bit source, and a running
 * float sum for a float source. Floats hold whole numbers only up to 2^24: prefer 32s for large images.
 *
 * The images must not overlap.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP (a destination row has width + 1 elements),
 * QVL_ERR_STEP_ALIGN.
 */
QVL_API QvlStatus QVL_CALL qvliIntegral_8u32s_C1R(const uint8_t* pSrc, int32_t srcStep, int32_t* pDst,
                                                  int32_t dstStep, QvlSize roi, int32_t val);
QVL_API QvlStatus QVL_CALL qvliIntegral_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                  int32_t dstStep, QvlSize roi, float val);
QVL_API QvlStatus QVL_CALL qvliIntegral_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                int32_t dstStep, QvlSize roi);

/* The same, and at pSqr the integral of the squared pixels, which starts from valSqr. */
QVL_API QvlStatus QVL_CALL qvliSqrIntegral_8u32s_C1R(const uint8_t* pSrc, int32_t srcStep, int32_t* pDst,
                                                     int32_t dstStep, int32_t* pSqr, int32_t sqrStep,
                                                     QvlSize roi, int32_t val, int32_t valSqr);
QVL_API QvlStatus QVL_CALL qvliSqrIntegral_8u32s64f_C1R(const uint8_t* pSrc, int32_t srcStep, int32_t* pDst,
                                                        int32_t dstStep, double* pSqr, int32_t sqrStep,
                                                        QvlSize roi, int32_t val, double valSqr);
QVL_API QvlStatus QVL_CALL qvliSqrIntegral_8u32f64f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, double* pSqr, int32_t sqrStep,
                                                        QvlSize roi, float val, double valSqr);

/*
 * The integral for rectangles turned by 45 degrees. The destination has (width + 2) x (height + 2) elements;
 * its first two rows hold val, and for 1 <= x <= width, with src(width, y) taken as 0:
 *
 *   dst(x, y + 2)         = dst(x - 1, y + 1) + dst(x + 1, y + 1) - dst(x, y) + src(x - 1, y) + src(x, y)
 *   dst(0, y + 2)         = dst(1, y + 1)
 *   dst(width + 1, y + 2) = dst(width, y + 1)
 *
 * So dst(x, y) is val plus the pixels (i, j) with |2x - 2i - 1| <= 2y - 2j - 3, a cone that opens upwards,
 * except that a pixel of the first column counts only where y - x - j is odd. The exception cancels out in
 * every tilted rectangle whose corners lie inside the destination.
 *
 * Integer sums wrap modulo 2^32. A float element is computed in double and rounded once. The images must not
 * overlap.
 * Statuses as above, with width + 2 elements in a destination row.
 */
QVL_API QvlStatus QVL_CALL qvliTiltedIntegral_8u32s_C1R(const uint8_t* pSrc, int32_t srcStep, int32_t* pDst,
                                                        int32_t dstStep, QvlSize roi, int32_t val);
QVL_API QvlStatus QVL_CALL qvliTiltedIntegral_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, QvlSize roi, float val);

/* The same, and at pSqr the tilted integral of the squared pixels, which starts from valSqr. */
QVL_API QvlStatus QVL_CALL qvliTiltedSqrIntegral_8u32s_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                           int32_t* pDst, int32_t dstStep, int32_t* pSqr,
                                                           int32_t sqrStep, QvlSize roi, int32_t val,
                                                           int32_t valSqr);
QVL_API QvlStatus QVL_CALL qvliTiltedSqrIntegral_8u32s64f_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                              int32_t* pDst, int32_t dstStep, double* pSqr,
                                                              int32_t sqrStep, QvlSize roi, int32_t val,
                                                              double valSqr);
QVL_API QvlStatus QVL_CALL qvliTiltedSqrIntegral_8u32f64f_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                              float* pDst, int32_t dstStep, double* pSqr,
                                                              int32_t sqrStep, QvlSize roi, float val,
                                                              double valSqr);

QVL_END_DECLS

#endif
