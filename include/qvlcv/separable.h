/* Filters with a row kernel and a column kernel of any lengths. */
#ifndef QVLCV_SEPARABLE_H
#define QVLCV_SEPARABLE_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * dst(x, y) = sum over i, j of column[j] * row[i] * src(x + i - (width - 1) / 2, y + j - (height - 1) / 2)
 *
 * `row` has `width` taps and `column` has `height`. Taps are 16-bit integers with a divisor for 8u, 8u16s and
 * 16s images, and floats for 16u and 32f images. The sum along the row and the sum down the column are each
 * divided by the divisor: 1 2 1 in both directions takes 4, not 16. Integer results are saturated and
 * truncated.
 *
 * Each division multiplies by the divisor's reciprocal, rounded to a float. Unless the divisor is a power of
 * two, a result can therefore be 1 too low: a box of 41 x 41 with divisor 41 turns an image of ones into 0.
 *
 * 8u images are filtered more than twice as fast where the divisor is a power of two and the taps are small
 * enough for 16-bit sums, as with 1 2 1, 1 4 6 4 1 and the Sobel kernels of those sizes.
 *
 * Call GetSpecSize and Init once for a kernel, and GetBufferSize for each size of ROI; then filter any number
 * of images. One spec serves every number of channels.
 */
typedef struct QvlSeparableSpec QvlSeparableSpec;

/*
 * The bytes of a spec. kernelSize: taps of the row kernel (width) and of the column kernel (height).
 * kernelType: QVL_16S or QVL_32F. channels: 1, 3 or 4.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (a kernel without taps), QVL_ERR_DATA_TYPE, QVL_ERR_CHANNELS. The
 * _L form tests the size before the pointer.
 */
QVL_API QvlStatus QVL_CALL qvliFilterSeparableGetSpecSize(QvlSize kernelSize, QvlDataType kernelType,
                                                          int32_t channels, int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliFilterSeparableGetSpecSize_L(QvlSize kernelSize, QvlDataType kernelType,
                                                            int32_t channels, int32_t* pSize);

/*
 * Prepares a spec from 16-bit taps for 8u (also 8u16s) and 16s images, or from float taps for 16u and 32f
 * images. The divisor may be negative, not 0; `reserved` is not used. dataType is QVL_8U or QVL_16S for
 * 16-bit taps, and QVL_16U or QVL_32F for float taps. Float taps with QVL_8U pass here, but the 8u filters
 * refuse that spec.
 *
 * Statuses: those of the size query, then QVL_ERR_DIVISOR (a divisor of 0).
 */
QVL_API QvlStatus QVL_CALL qvliFilterSeparableInit_16s(const int16_t* pRowKernel,
                                                       const int16_t* pColumnKernel, QvlSize kernelSize,
                                                       int32_t divisor, int32_t reserved,
                                                       QvlDataType dataType, int32_t channels,
                                                       QvlSeparableSpec* pSpec);
QVL_API QvlStatus QVL_CALL qvliFilterSeparableInit_16s_L(const int16_t* pRowKernel,
                                                         const int16_t* pColumnKernel, QvlSize kernelSize,
                                                         int32_t divisor, int32_t reserved,
                                                         QvlDataType dataType, int32_t channels,
                                                         QvlSeparableSpec* pSpec);
QVL_API QvlStatus QVL_CALL qvliFilterSeparableInit_32f(const float* pRowKernel, const float* pColumnKernel,
                                                       QvlSize kernelSize, QvlDataType dataType,
                                                       int32_t channels, QvlSeparableSpec* pSpec);
QVL_API QvlStatus QVL_CALL qvliFilterSeparableInit_32f_L(const float* pRowKernel, const float* pColumnKernel,
                                                         QvlSize kernelSize, QvlDataType dataType,
                                                         int32_t channels, QvlSeparableSpec* pSpec);

/*
 * The size of the work buffer for this ROI. dataType: QVL_8U, QVL_16U, QVL_16S or QVL_32F.
 * Statuses: as for the size of the spec.
 */
QVL_API QvlStatus QVL_CALL qvliFilterSeparableGetBufferSize(QvlSize roi, QvlSize kernelSize,
                                                            QvlDataType dataType, QvlDataType kernelType,
                                                            int32_t channels, int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliFilterSeparableGetBufferSize_L(QvlSizeL roi, QvlSize kernelSize,
                                                              QvlDataType dataType, QvlDataType kernelType,
                                                              int32_t channels, int64_t* pSize);

/*
 * The filters. borderType: replicate, mirror or constant with any sides in memory, or QVL_BORDER_IN_MEMORY.
 * The border value is used for QVL_BORDER_CONSTANT only. The C3 and C4 forms take a pointer to one for each
 * channel, which must never be null. Source and destination may be the same image where a pixel has the same
 * size in both.
 *
 * In a ROI smaller than the kernel, a mirror at one side can cross the ROI and pass the opposite side. Left
 * and right, a side in memory is then read as row_pipeline.h describes, never further than the kernel reaches
 * there; at the top and the bottom the mirror always turns back into the ROI.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BORDER,
 * QVL_ERR_BAD_SPEC (the spec has float taps instead of 16-bit ones, or the reverse), QVL_ERR_SIZE (a ROI that
 * the size query refuses).
 */
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      uint8_t borderValue, const QvlSeparableSpec* pSpec,
                                                      uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType, uint8_t borderValue,
                                                        const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      const uint8_t* pBorderValue,
                                                      const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType, const uint8_t* pBorderValue,
                                                        const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                      const uint8_t* pBorderValue,
                                                      const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                        int64_t dstStep, QvlSizeL roi,
                                                        QvlBorderType borderType, const uint8_t* pBorderValue,
                                                        const QvlSeparableSpec* pSpec, uint8_t* pBuffer);

QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u16s_C1R(const uint8_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                         int32_t dstStep, QvlSize roi,
                                                         QvlBorderType borderType, uint8_t borderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u16s_C1R_L(const uint8_t* pSrc, int64_t srcStep,
                                                           int16_t* pDst, int64_t dstStep, QvlSizeL roi,
                                                           QvlBorderType borderType, uint8_t borderValue,
                                                           const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u16s_C3R(const uint8_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                         int32_t dstStep, QvlSize roi,
                                                         QvlBorderType borderType,
                                                         const uint8_t* pBorderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u16s_C3R_L(const uint8_t* pSrc, int64_t srcStep,
                                                           int16_t* pDst, int64_t dstStep, QvlSizeL roi,
                                                           QvlBorderType borderType,
                                                           const uint8_t* pBorderValue,
                                                           const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u16s_C4R(const uint8_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                         int32_t dstStep, QvlSize roi,
                                                         QvlBorderType borderType,
                                                         const uint8_t* pBorderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_8u16s_C4R_L(const uint8_t* pSrc, int64_t srcStep,
                                                           int16_t* pDst, int64_t dstStep, QvlSizeL roi,
                                                           QvlBorderType borderType,
                                                           const uint8_t* pBorderValue,
                                                           const QvlSeparableSpec* pSpec, uint8_t* pBuffer);

QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       int16_t borderValue, const QvlSeparableSpec* pSpec,
                                                       uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                         int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType, int16_t borderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16s_C3R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       const int16_t* pBorderValue,
                                                       const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16s_C3R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                         int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType,
                                                         const int16_t* pBorderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16s_C4R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       const int16_t* pBorderValue,
                                                       const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16s_C4R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                         int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType,
                                                         const int16_t* pBorderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);

QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       uint16_t borderValue, const QvlSeparableSpec* pSpec,
                                                       uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep,
                                                         uint16_t* pDst, int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType, uint16_t borderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16u_C3R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       const uint16_t* pBorderValue,
                                                       const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16u_C3R_L(const uint16_t* pSrc, int64_t srcStep,
                                                         uint16_t* pDst, int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType,
                                                         const uint16_t* pBorderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16u_C4R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       const uint16_t* pBorderValue,
                                                       const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_16u_C4R_L(const uint16_t* pSrc, int64_t srcStep,
                                                         uint16_t* pDst, int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType,
                                                         const uint16_t* pBorderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);

QVL_API QvlStatus QVL_CALL qvliFilterSeparable_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       float borderValue, const QvlSeparableSpec* pSpec,
                                                       uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                         int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType, float borderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       const float* pBorderValue,
                                                       const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                         int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType, const float* pBorderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType borderType,
                                                       const float* pBorderValue,
                                                       const QvlSeparableSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFilterSeparable_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                         int64_t dstStep, QvlSizeL roi,
                                                         QvlBorderType borderType, const float* pBorderValue,
                                                         const QvlSeparableSpec* pSpec, uint8_t* pBuffer);

QVL_END_DECLS

#endif
