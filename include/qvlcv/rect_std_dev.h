/* The standard deviation of the pixels in a moving rectangle, from integral images (see integral.h). */
#ifndef QVLCV_RECT_STD_DEV_H
#define QVLCV_RECT_STD_DEV_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * dst(i, j) = sqrt(max(sq / n - (sum / n)^2, 0)) x 2^-scaleFactor
 *
 * sum and sq are the sums of the n = rect.width x rect.height pixels of `rect`, moved by (i, j), and of their
 * squares. They are read from the integral at pSrc and the squared integral at pSqr, which must have
 * rect.x + rect.width + roi.width columns and rect.y + rect.height + roi.height rows. The number of rows is
 * not tested.
 *
 * The variance is a difference of large numbers, and all forms round some of them to float: a flat area may
 * give a deviation instead of 0. With the float integral of 1920 x 1080 bytes and a rect of 5 x 5, the error
 * reaches 36 grey levels around the value 200 and 55 near white; that of the 32s32f form is about 0.011 at
 * most.
 *
 * A NaN variance gives 0. An integer integral may have wrapped, but the sum of one rectangle must fit int32.
 * Integer results are rounded half up and saturate; any scaleFactor is accepted. The destination must not
 * overlap the integrals.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP (also an integral with too few columns),
 * QVL_ERR_STEP_ALIGN, QVL_ERR_SIZE (a rect with x or y below 0, or width or height below 1).
 */
QVL_API QvlStatus QVL_CALL qvliRectStdDev_32f_C1R(const float* pSrc, int32_t srcStep, const double* pSqr,
                                                  int32_t sqrStep, float* pDst, int32_t dstStep, QvlSize roi,
                                                  QvlRect rect);
QVL_API QvlStatus QVL_CALL qvliRectStdDev_32s32f_C1R(const int32_t* pSrc, int32_t srcStep, const double* pSqr,
                                                     int32_t sqrStep, float* pDst, int32_t dstStep,
                                                     QvlSize roi, QvlRect rect);
QVL_API QvlStatus QVL_CALL qvliRectStdDev_32s_C1RSfs(const int32_t* pSrc, int32_t srcStep,
                                                     const int32_t* pSqr, int32_t sqrStep, int32_t* pDst,
                                                     int32_t dstStep, QvlSize roi, QvlRect rect,
                                                     int32_t scaleFactor);

/*
 * The same for a rectangle turned by 45 degrees, from tilted integrals.
 *
 * `rect` is given in turned coordinates: x and width run down to the right, y and height down to the left.
 * The top corner for dst(i, j) is the element in column x - y + i and row x + y + j of the integrals, and the
 * rectangle covers n = 2 x width x height pixels.
 *
 * The steps must hold x + y + width + height + roi.width - 1 elements, and the integrals must have
 * x + y + width + height + roi.height rows. The left corner lies in column x - y - height + i. A negative
 * column is not refused: it is read to the left of pSrc and pSqr, which must then point into larger
 * integrals.
 *
 * Statuses as above.
 */
QVL_API QvlStatus QVL_CALL qvliTiltedRectStdDev_32f_C1R(const float* pSrc, int32_t srcStep,
                                                        const double* pSqr, int32_t sqrStep, float* pDst,
                                                        int32_t dstStep, QvlSize roi, QvlRect rect);
QVL_API QvlStatus QVL_CALL qvliTiltedRectStdDev_32s32f_C1R(const int32_t* pSrc, int32_t srcStep,
                                                           const double* pSqr, int32_t sqrStep, float* pDst,
                                                           int32_t dstStep, QvlSize roi, QvlRect rect);
QVL_API QvlStatus QVL_CALL qvliTiltedRectStdDev_32s_C1RSfs(const int32_t* pSrc, int32_t srcStep,
                                                           const int32_t* pSqr, int32_t sqrStep,
                                                           int32_t* pDst, int32_t dstStep, QvlSize roi,
                                                           QvlRect rect, int32_t scaleFactor);

QVL_END_DECLS

#endif
