/* Running sums and averages: one image after the other is added to a float accumulator. */
#ifndef QVLCV_ACCUMULATE_H
#define QVLCV_ACCUMULATE_H

#include "types.h"

/* Collects statistics over a sequence of images, one call per frame and one float per pixel, so
   the running totals live in the caller's accumulator between calls. Sums, sums of squares and
   sums of products are meant to be divided by the number of frames afterwards, whereas the
   weighted form keeps an average that can be read after any frame. A sum and a sum of squares fed
   with the same frames give the variance of a pixel: mean of the squares minus square of the mean.
   Values 10 and 14 leave 24 and 296, hence 296 / 2 - 12 * 12 = 4. */
QVL_BEGIN_DECLS

/*
 * The accumulator is read and written in place. The caller initialises it, for example with zeros or with the
 * first image. In the masked forms (M) a pixel whose mask byte is 0 keeps its value, whatever the sources
 * hold there.
 *
 * Statuses of all functions here: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN.
 */

/* accumulator = src + accumulator */
QVL_API QvlStatus QVL_CALL qvliAdd_8u32f_C1IR(const uint8_t* pSrc, int32_t srcStep, float* pSrcDst,
                                              int32_t srcDstStep, QvlSize roi);
/* A float holds whole numbers exactly up to 2^24, so from zero at least 256 frames of 16-bit
   pixels add up without rounding (256 * 65535 = 16776960), against 65793 frames of 8-bit pixels. */
QVL_API QvlStatus QVL_CALL qvliAdd_16u32f_C1IR(const uint16_t* pSrc, int32_t srcStep, float* pSrcDst,
                                               int32_t srcDstStep, QvlSize roi);
/* Under a changing mask, pixels receive different numbers of additions. A mean then needs a count
   for each pixel, not the number of frames. */
QVL_API QvlStatus QVL_CALL qvliAdd_8u32f_C1IMR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                               int32_t maskStep, float* pSrcDst, int32_t srcDstStep,
                                               QvlSize roi);
/* The mask has one byte per pixel whatever the source type. Without gaps, rows of 640 pixels have
   steps of 1280 for the source, 640 for the mask and 2560 for the accumulator. */
QVL_API QvlStatus QVL_CALL qvliAdd_16u32f_C1IMR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                int32_t maskStep, float* pSrcDst, int32_t srcDstStep,
                                                QvlSize roi);
/* A plain sum of float images is declared only with a mask; one without zero bytes adds the whole
   ROI. A NaN that gets in stays in the sum from then on. */
QVL_API QvlStatus QVL_CALL qvliAdd_32f_C1IMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                             int32_t maskStep, float* pSrcDst, int32_t srcDstStep,
                                             QvlSize roi);

/* accumulator = src * src + accumulator */
QVL_API QvlStatus QVL_CALL qvliAddSquare_8u32f_C1IR(const uint8_t* pSrc, int32_t srcStep, float* pSrcDst,
                                                    int32_t srcDstStep, QvlSize roi);
/* The square of 65535 is 4294836225, far above 2^24, so even a single frame can be rounded here. */
QVL_API QvlStatus QVL_CALL qvliAddSquare_16u32f_C1IR(const uint16_t* pSrc, int32_t srcStep, float* pSrcDst,
                                                     int32_t srcDstStep, QvlSize roi);
QVL_API QvlStatus QVL_CALL qvliAddSquare_32f_C1IR(const float* pSrc, int32_t srcStep, float* pSrcDst,
                                                  int32_t srcDstStep, QvlSize roi);
/* For a variance, pass the same mask as to the plain sum, or the two totals cover different
   frames. */
QVL_API QvlStatus QVL_CALL qvliAddSquare_8u32f_C1IMR(const uint8_t* pSrc, int32_t srcStep,
                                                     const uint8_t* pMask, int32_t maskStep, float* pSrcDst,
                                                     int32_t srcDstStep, QvlSize roi);
QVL_API QvlStatus QVL_CALL qvliAddSquare_16u32f_C1IMR(const uint16_t* pSrc, int32_t srcStep,
                                                      const uint8_t* pMask, int32_t maskStep, float* pSrcDst,
                                                      int32_t srcDstStep, QvlSize roi);
QVL_API QvlStatus QVL_CALL qvliAddSquare_32f_C1IMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                   int32_t maskStep, float* pSrcDst, int32_t srcDstStep,
                                                   QvlSize roi);

/* accumulator = src1 * src2 + accumulator */
QVL_API QvlStatus QVL_CALL qvliAddProduct_8u32f_C1IR(const uint8_t* pSrc1, int32_t src1Step,
                                                     const uint8_t* pSrc2, int32_t src2Step, float* pSrcDst,
                                                     int32_t srcDstStep, QvlSize roi);
/* With the plain sums of both sources this yields their covariance: mean of the products minus
   product of the means. */
QVL_API QvlStatus QVL_CALL qvliAddProduct_16u32f_C1IR(const uint16_t* pSrc1, int32_t src1Step,
                                                      const uint16_t* pSrc2, int32_t src2Step, float* pSrcDst,
                                                      int32_t srcDstStep, QvlSize roi);
/* Unlike squares, float products can be negative, so the accumulator may fall as well as rise. */
QVL_API QvlStatus QVL_CALL qvliAddProduct_32f_C1IR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                   int32_t src2Step, float* pSrcDst, int32_t srcDstStep,
                                                   QvlSize roi);
/* One mask serves both sources, as pixels at the same position are multiplied. */
QVL_API QvlStatus QVL_CALL qvliAddProduct_8u32f_C1IMR(const uint8_t* pSrc1, int32_t src1Step,
                                                      const uint8_t* pSrc2, int32_t src2Step,
                                                      const uint8_t* pMask, int32_t maskStep, float* pSrcDst,
                                                      int32_t srcDstStep, QvlSize roi);
QVL_API QvlStatus QVL_CALL qvliAddProduct_16u32f_C1IMR(const uint16_t* pSrc1, int32_t src1Step,
                                                       const uint16_t* pSrc2, int32_t src2Step,
                                                       const uint8_t* pMask, int32_t maskStep, float* pSrcDst,
                                                       int32_t srcDstStep, QvlSize roi);
QVL_API QvlStatus QVL_CALL qvliAddProduct_32f_C1IMR(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                    int32_t src2Step, const uint8_t* pMask, int32_t maskStep,
                                                    float* pSrcDst, int32_t srcDstStep, QvlSize roi);

/* accumulator = (src - accumulator) * alpha + accumulator, for any alpha */
QVL_API QvlStatus QVL_CALL qvliAddWeighted_8u32f_C1IR(const uint8_t* pSrc, int32_t srcStep, float* pSrcDst,
                                                      int32_t srcDstStep, QvlSize roi, float alpha);
/* An accumulator of 100 that meets pixels of 200 with alpha 0.25 moves to 125, then to 143.75:
   older frames fade geometrically. */
QVL_API QvlStatus QVL_CALL qvliAddWeighted_16u32f_C1IR(const uint16_t* pSrc, int32_t srcStep, float* pSrcDst,
                                                       int32_t srcDstStep, QvlSize roi, float alpha);
QVL_API QvlStatus QVL_CALL qvliAddWeighted_32f_C1IR(const float* pSrc, int32_t srcStep, float* pSrcDst,
                                                    int32_t srcDstStep, QvlSize roi, float alpha);
/* Where the mask is 0 the average does not fade either; it stays as it was until the pixel takes
   part again. */
QVL_API QvlStatus QVL_CALL qvliAddWeighted_8u32f_C1IMR(const uint8_t* pSrc, int32_t srcStep,
                                                       const uint8_t* pMask, int32_t maskStep, float* pSrcDst,
                                                       int32_t srcDstStep, QvlSize roi, float alpha);
/* Passing alpha = 1 / n for the n-th frame gives the ordinary mean: 10, 20 and 60 lead to 10, 15
   and 30. */
QVL_API QvlStatus QVL_CALL qvliAddWeighted_16u32f_C1IMR(const uint16_t* pSrc, int32_t srcStep,
                                                        const uint8_t* pMask, int32_t maskStep,
                                                        float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                        float alpha);
/* By the formula, alpha 0 does not keep a NaN in the source out of the accumulator, since NaN * 0
   is NaN; a mask byte of 0 does. */
QVL_API QvlStatus QVL_CALL qvliAddWeighted_32f_C1IMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                     int32_t maskStep, float* pSrcDst, int32_t srcDstStep,
                                                     QvlSize roi, float alpha);

/* dst = (src1 - src2) * alpha + src2, for any alpha. The destination may be one of the sources. */
QVL_API QvlStatus QVL_CALL qvliAddWeighted_32f_C1R(const float* pSrc1, int32_t src1Step, const float* pSrc2,
                                                   int32_t src2Step, float* pDst, int32_t dstStep,
                                                   QvlSize roi, float alpha);

QVL_END_DECLS

#endif
