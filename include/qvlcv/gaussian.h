/* Smoothing with a Gaussian kernel. */
#ifndef QVLCV_GAUSSIAN_H
#define QVLCV_GAUSSIAN_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * dst = src smoothed by a kernel of kernelSize x kernelSize weights
 *
 *     exp(-(x * x + y * y) / (2 * sigma * sigma)), scaled to add up to 1
 *
 * kernelSize is odd, 3 at least. Images are 8u, 16u, 16s or 32f with one or three channels. Integer results
 * are rounded to nearest, except that 16s images are truncated when kernelSize is 5. "Rounded to nearest"
 * follows the caller's rounding mode.
 *
 * Ask for the sizes of the spec and the work buffer, call Init once, then filter any number of images. The
 * work buffer serves every ROI that is no wider than the one it was sized for.
 */
typedef struct QvlFilterGaussianSpec QvlFilterGaussianSpec;

/*
 * The sizes of the spec and of the work buffer, for the 32-bit functions.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (a kernelSize that is even or below 3),
 * QVL_ERR_DATA_TYPE, QVL_ERR_CHANNELS.
 */
QVL_API QvlStatus QVL_CALL qvliFilterGaussianGetBufferSize(QvlSize roi, int32_t kernelSize,
                                                           QvlDataType dataType, int32_t channels,
                                                           int32_t* pSpecSize, int32_t* pBufferSize);

/*
 * For the _L functions, the spec and the work buffer have a query each. *pInitBufferSize is the size of the
 * pInitBuffer of qvliFilterGaussianInit_L.
 * Statuses as above; the query with a borderType then also has QVL_ERR_BORDER.
 */
QVL_API QvlStatus QVL_CALL qvliFilterGaussianGetSpecSize(int32_t kernelSize, QvlDataType dataType,
                                                         int32_t channels, int32_t* pSpecSize,
                                                         int32_t* pInitBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianGetSpecSize_L(int32_t kernelSize, QvlDataType dataType,
                                                           int32_t channels, int64_t* pSpecSize,
                                                           int64_t* pInitBufferSize);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianGetBufferSize_L(QvlSizeL roi, int32_t kernelSize,
                                                             QvlDataType dataType, QvlBorderType borderType,
                                                             int32_t channels, int64_t* pBufferSize);

/*
 * Prepares a spec. sigma is in pixels, above 0. borderType is kept for the qvliFilterGaussianBorder
 * functions; the other filters take a border in each call. The ROI and the buffer are tested, not used.
 *
 * Statuses: those of the size query, then QVL_ERR_BAD_ARG (sigma), QVL_ERR_BORDER.
 */
QVL_API QvlStatus QVL_CALL qvliFilterGaussianInit(QvlSize roi, int32_t kernelSize, float sigma,
                                                  QvlBorderType borderType, QvlDataType dataType,
                                                  int32_t channels, QvlFilterGaussianSpec* pSpec,
                                                  uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianInit_L(QvlSizeL roi, int32_t kernelSize, float sigma,
                                                    QvlBorderType borderType, QvlDataType dataType,
                                                    int32_t channels, QvlFilterGaussianSpec* pSpec,
                                                    uint8_t* pInitBuffer);

/*
 * The filters. borderType: replicate, mirror or constant with any sides in memory, or QVL_BORDER_IN_MEMORY.
 * pBorderValue: one value for each channel, for QVL_BORDER_CONSTANT only; may be null otherwise. Source and
 * destination may be the same image.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_STEP, QVL_ERR_SIZE, QVL_ERR_STEP_ALIGN, QVL_ERR_BORDER, QVL_ERR_BAD_ARG
 * (a spec that holds no valid kernel size). The 32-bit forms test a step below 1, the ROI and the spec before
 * a step that is shorter than a row.
 */
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                     int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                     const uint8_t* pBorderValue,
                                                     const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                       int64_t dstStep, QvlSizeL roi,
                                                       QvlBorderType borderType, const uint8_t* pBorderValue,
                                                       const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                     int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                     const uint8_t* pBorderValue,
                                                     const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                       int64_t dstStep, QvlSizeL roi,
                                                       QvlBorderType borderType, const uint8_t* pBorderValue,
                                                       const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      const uint16_t* pBorderValue,
                                                      const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType,
                                                        const uint16_t* pBorderValue,
                                                        const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_16u_C3R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      const uint16_t* pBorderValue,
                                                      const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_16u_C3R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType,
                                                        const uint16_t* pBorderValue,
                                                        const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      const int16_t* pBorderValue,
                                                      const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType, const int16_t* pBorderValue,
                                                        const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_16s_C3R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      const int16_t* pBorderValue,
                                                      const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_16s_C3R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType, const int16_t* pBorderValue,
                                                        const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      const float* pBorderValue,
                                                      const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType, const float* pBorderValue,
                                                        const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      const float* pBorderValue,
                                                      const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussian_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType, const float* pBorderValue,
                                                        const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer);

/* The same with the border that the spec was prepared with. */
QVL_API QvlStatus QVL_CALL qvliFilterGaussianBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                           uint8_t* pDst, int32_t dstStep, QvlSize roi,
                                                           uint8_t borderValue,
                                                           const QvlFilterGaussianSpec* pSpec,
                                                           uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep,
                                                           uint8_t* pDst, int32_t dstStep, QvlSize roi,
                                                           const uint8_t* pBorderValue,
                                                           const QvlFilterGaussianSpec* pSpec,
                                                           uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                            uint16_t* pDst, int32_t dstStep, QvlSize roi,
                                                            uint16_t borderValue,
                                                            const QvlFilterGaussianSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianBorder_16u_C3R(const uint16_t* pSrc, int32_t srcStep,
                                                            uint16_t* pDst, int32_t dstStep, QvlSize roi,
                                                            const uint16_t* pBorderValue,
                                                            const QvlFilterGaussianSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep,
                                                            int16_t* pDst, int32_t dstStep, QvlSize roi,
                                                            int16_t borderValue,
                                                            const QvlFilterGaussianSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianBorder_16s_C3R(const int16_t* pSrc, int32_t srcStep,
                                                            int16_t* pDst, int32_t dstStep, QvlSize roi,
                                                            const int16_t* pBorderValue,
                                                            const QvlFilterGaussianSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                            int32_t dstStep, QvlSize roi, float borderValue,
                                                            const QvlFilterGaussianSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterGaussianBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                            int32_t dstStep, QvlSize roi,
                                                            const float* pBorderValue,
                                                            const QvlFilterGaussianSpec* pSpec,
                                                            uint8_t* pBuffer);

QVL_END_DECLS

#endif
