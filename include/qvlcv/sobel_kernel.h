/* Taps of Sobel-type derivative kernels of any odd length. */
#ifndef QVLCV_SOBEL_KERNEL_H
#define QVLCV_SOBEL_KERNEL_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Writes `size` taps: binomial smoothing combined with `order` first differences. 5 taps give 1 4 6 4 1 for
 * order 0, -1 -2 0 2 1 for order 1 and 1 0 -2 0 1 for order 2. A `sign` below 0 negates them all. `size` is
 * odd and greater than the order.
 *
 * The 16s form keeps the low 16 bits of each tap: from 19 taps on not all of them fit.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (a negative order, or a size that is even or not above the order).
 */
QVL_API QvlStatus QVL_CALL qvliGenSobelKernel_16s(int16_t* pDst, int32_t size, int32_t order, int32_t sign);
QVL_API QvlStatus QVL_CALL qvliGenSobelKernel_32f(float* pDst, int32_t size, int32_t order, int32_t sign);

QVL_END_DECLS

#endif
