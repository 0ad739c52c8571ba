/* Mean and standard deviation. */
#ifndef QVLCV_MEAN_H
#define QVLCV_MEAN_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * The mean of the pixels whose mask byte is not 0: their sum, exact for integers, divided by their number. If
 * the mask selects no pixel, the mean is 0 and the status QVL_OK.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN; C3C: QVL_ERR_COI.
 */
QVL_API QvlStatus QVL_CALL qvliMean_8u_C1MR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                            int32_t maskStep, QvlSize roi, double* pMean);
QVL_API QvlStatus QVL_CALL qvliMean_16u_C1MR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                             int32_t maskStep, QvlSize roi, double* pMean);
QVL_API QvlStatus QVL_CALL qvliMean_32f_C1MR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                             int32_t maskStep, QvlSize roi, double* pMean);

/* The same for channel coi (1 to 3) of three. Here floats are summed in double precision throughout. */
QVL_API QvlStatus QVL_CALL qvliMean_8u_C3CMR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                             int32_t maskStep, QvlSize roi, int32_t coi, double* pMean);
QVL_API QvlStatus QVL_CALL qvliMean_16u_C3CMR(const uint16_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                              int32_t maskStep, QvlSize roi, int32_t coi, double* pMean);
QVL_API QvlStatus QVL_CALL qvliMean_32f_C3CMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                              int32_t maskStep, QvlSize roi, int32_t coi, double* pMean);

/*
 * The mean and the standard deviation: the root of the mean square of the distances from the mean (over n
 * pixels, not n - 1). pMean and pStdDev may each be null. Both results are 0, with QVL_OK, when a mask
 * selects no pixel.
 *
 * They are computed from the sum and the sum of the squares, and the last bit of the mean may differ from
 * that of qvliMean. Where the deviation of a 32f image is small compared with its mean, a second pass over
 * the image avoids the loss of precision.
 *
 * Statuses as above.
 */
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_8u_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                  double* pMean, double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_16u_C1R(const uint16_t* pSrc, int32_t srcStep, QvlSize roi,
                                                   double* pMean, double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_32f_C1R(const float* pSrc, int32_t srcStep, QvlSize roi,
                                                   double* pMean, double* pStdDev);

/* The same for the pixels whose mask byte is not 0. */
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_8u_C1MR(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                   int32_t maskStep, QvlSize roi, double* pMean,
                                                   double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_16u_C1MR(const uint16_t* pSrc, int32_t srcStep,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    double* pMean, double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_32f_C1MR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                    int32_t maskStep, QvlSize roi, double* pMean,
                                                    double* pStdDev);

/* The same for channel coi (1 to 3) of three. */
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_8u_C3CR(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                                   int32_t coi, double* pMean, double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_16u_C3CR(const uint16_t* pSrc, int32_t srcStep, QvlSize roi,
                                                    int32_t coi, double* pMean, double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_32f_C3CR(const float* pSrc, int32_t srcStep, QvlSize roi,
                                                    int32_t coi, double* pMean, double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_8u_C3CMR(const uint8_t* pSrc, int32_t srcStep,
                                                    const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                    int32_t coi, double* pMean, double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_16u_C3CMR(const uint16_t* pSrc, int32_t srcStep,
                                                     const uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                     int32_t coi, double* pMean, double* pStdDev);
QVL_API QvlStatus QVL_CALL qvliMean_StdDev_32f_C3CMR(const float* pSrc, int32_t srcStep, const uint8_t* pMask,
                                                     int32_t maskStep, QvlSize roi, int32_t coi,
                                                     double* pMean, double* pStdDev);

QVL_END_DECLS

#endif
