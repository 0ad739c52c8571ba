/* Dilation and erosion: the largest or smallest pixel under a structuring element of any shape. */
#ifndef QVLCV_MORPH_H
#define QVLCV_MORPH_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * How it is used: ask for the two sizes, prepare the spec from a mask, then call dilation and erosion as
 * often as you like. One spec serves both, images of every size and type, and several threads at once; each
 * running call needs a work buffer of its own. Specs and buffers may start at any address, and a spec may be
 * moved.
 *
 * The mask is the structuring element: maskSize.width x maskSize.height bytes without gaps, of which those
 * that are not 0 are set. Its position ((width - 1) / 2, (height - 1) / 2) lies on the result pixel. It is
 * not reflected. A mask in which nothing is set leaves the image as it is.
 *
 * Floats: where only -infinity lies under the mask, dilation gives it if both sides of the mask are odd and
 * every position is set, and the lowest finite number otherwise; erosion does the same with +infinity. With a
 * NaN under the mask the result is that NaN or the extreme of some or all other pixels. Under a large
 * mask with holes, an image with a NaN or a -0 takes many times as long.
 *
 * Border codes: QVL_BORDER_REPLICATE, QVL_BORDER_MIRROR (not for bit images), QVL_BORDER_CONSTANT with a
 * value for every channel, or QVL_BORDER_NEUTRAL, where pixels outside never decide; each with the flags of
 * the sides that have real pixels beyond them. QVL_BORDER_IN_MEMORY may stand alone. A side in memory must
 * hold maskSize.width / 2 columns or maskSize.height / 2 rows, also where the mask reaches less far to that
 * side: on a narrow ROI the mirror of the opposite side reads there.
 *
 * Each function tells what it makes of the flags QVL_BORDER_FIRST_PASS_..., which are meant for
 * morph_advanced.h.
 */

/* ---- 32-bit sizes ---- */

/* Prepared by qvliMorphologyBorderInit, whichever form. */
typedef struct QvlMorphBorderSpec QvlMorphBorderSpec;

/*
 * The bytes that a spec and the work buffer of a dilation or erosion need. The buffer also serves smaller
 * ROIs.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (of the ROI or the mask).
 */
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_1u_C1R(QvlSize roiSize, QvlSize maskSize,
                                                              int32_t* pSpecSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_8u_C1R(QvlSize roiSize, QvlSize maskSize,
                                                              int32_t* pSpecSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_8u_C3R(QvlSize roiSize, QvlSize maskSize,
                                                              int32_t* pSpecSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_8u_C4R(QvlSize roiSize, QvlSize maskSize,
                                                              int32_t* pSpecSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_16u_C1R(QvlSize roiSize, QvlSize maskSize,
                                                               int32_t* pSpecSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_16s_C1R(QvlSize roiSize, QvlSize maskSize,
                                                               int32_t* pSpecSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_32f_C1R(QvlSize roiSize, QvlSize maskSize,
                                                               int32_t* pSpecSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_32f_C3R(QvlSize roiSize, QvlSize maskSize,
                                                               int32_t* pSpecSize, int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderGetSize_32f_C4R(QvlSize roiSize, QvlSize maskSize,
                                                               int32_t* pSpecSize, int32_t* pBufferSize);

/*
 * Prepares the spec. The ROI and the work buffer are tested, not used.
 * Statuses: those of the size query.
 */
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_1u_C1R(QvlSize roiSize, const uint8_t* pMask,
                                                           QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                           uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_8u_C1R(QvlSize roiSize, const uint8_t* pMask,
                                                           QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                           uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_8u_C3R(QvlSize roiSize, const uint8_t* pMask,
                                                           QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                           uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_8u_C4R(QvlSize roiSize, const uint8_t* pMask,
                                                           QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                           uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_16u_C1R(QvlSize roiSize, const uint8_t* pMask,
                                                            QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_16s_C1R(QvlSize roiSize, const uint8_t* pMask,
                                                            QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_32f_C1R(QvlSize roiSize, const uint8_t* pMask,
                                                            QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_32f_C3R(QvlSize roiSize, const uint8_t* pMask,
                                                            QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                            uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphologyBorderInit_32f_C4R(QvlSize roiSize, const uint8_t* pMask,
                                                            QvlSize maskSize, QvlMorphBorderSpec* pSpec,
                                                            uint8_t* pBuffer);

/*
 * dst = the largest source pixel under the mask, in each channel.
 *
 * The destination may be the source, except for 16s. The FIRST_PASS flags have no effect, except in
 * qvliDilateBorder_8u_C1R, which takes them as the plain IN_MEMORY flags.
 * Statuses: QVL_ERR_NULL_PTR (pBorderValue only with QVL_BORDER_CONSTANT), QVL_ERR_SIZE, QVL_ERR_STEP,
 * QVL_ERR_STEP_ALIGN, QVL_ERR_BORDER, QVL_ERR_IN_PLACE.
 */
QVL_API QvlStatus QVL_CALL qvliDilateBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                   int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                   uint8_t borderValue, const QvlMorphBorderSpec* pSpec,
                                                   uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilateBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                   int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                   const uint8_t* pBorderValue,
                                                   const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilateBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                   int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                   const uint8_t* pBorderValue,
                                                   const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilateBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                    int32_t dstStep, QvlSize roiSize,
                                                    QvlBorderType borderType, uint16_t borderValue,
                                                    const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilateBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                    int32_t dstStep, QvlSize roiSize,
                                                    QvlBorderType borderType, int16_t borderValue,
                                                    const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilateBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                    int32_t dstStep, QvlSize roiSize,
                                                    QvlBorderType borderType, float borderValue,
                                                    const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilateBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                    int32_t dstStep, QvlSize roiSize,
                                                    QvlBorderType borderType, const float* pBorderValue,
                                                    const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilateBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                    int32_t dstStep, QvlSize roiSize,
                                                    QvlBorderType borderType, const float* pBorderValue,
                                                    const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = the smallest source pixel under the mask, in each channel.
 *
 * The destination may be the source, except for 16u and 16s. Otherwise as for dilation.
 */
QVL_API QvlStatus QVL_CALL qvliErodeBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                  int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                  uint8_t borderValue, const QvlMorphBorderSpec* pSpec,
                                                  uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErodeBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                  int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue,
                                                  const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErodeBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                  int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue,
                                                  const QvlMorphBorderSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErodeBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                   int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                   uint16_t borderValue, const QvlMorphBorderSpec* pSpec,
                                                   uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErodeBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                   int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                   int16_t borderValue, const QvlMorphBorderSpec* pSpec,
                                                   uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErodeBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                   int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                   float borderValue, const QvlMorphBorderSpec* pSpec,
                                                   uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErodeBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                   int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                   const float* pBorderValue, const QvlMorphBorderSpec* pSpec,
                                                   uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErodeBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                   int32_t dstStep, QvlSize roiSize, QvlBorderType borderType,
                                                   const float* pBorderValue, const QvlMorphBorderSpec* pSpec,
                                                   uint8_t* pBuffer);

/*
 * The same for bit images: dst = 1 where any, or for erosion every, pixel under the mask is 1. Pixels follow
 * each other from the lowest bit of a byte, the first one srcBitOffset or dstBitOffset bits after its
 * pointer. Bits beside the ROI keep their values. Every border value but 0 stands for 1. The FIRST_PASS flags
 * have no effect.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also a bit offset below 0), QVL_ERR_STEP (a row is measured
 * without its bit offset), QVL_ERR_BORDER (also QVL_BORDER_MIRROR), QVL_ERR_IN_PLACE.
 */
QVL_API QvlStatus QVL_CALL qvliDilateBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset,
                                                   uint8_t* pDst, int32_t dstStep, int32_t dstBitOffset,
                                                   QvlSize roiSize, QvlBorderType borderType,
                                                   uint8_t borderValue, const QvlMorphBorderSpec* pSpec,
                                                   uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErodeBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset,
                                                  uint8_t* pDst, int32_t dstStep, int32_t dstBitOffset,
                                                  QvlSize roiSize, QvlBorderType borderType,
                                                  uint8_t borderValue, const QvlMorphBorderSpec* pSpec,
                                                  uint8_t* pBuffer);

/* ---- 64-bit sizes ---- */

/* Prepared by qvliDilateInit_L or qvliErodeInit_L, which are the same. */
typedef struct QvlMorphSpec QvlMorphSpec;

/*
 * The bytes that a spec needs, and those of the work buffer for images of a type and a number of channels.
 * The buffer also serves smaller ROIs.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE_64, QVL_ERR_SIZE, QVL_ERR_DATA_TYPE (not QVL_1U, QVL_8U, QVL_16U,
 * QVL_16S or QVL_32F), QVL_ERR_CHANNELS (not 1, 3 or 4), QVL_ERR_SIZE (a width or height of the mask above
 * 2^31 - 1).
 */
QVL_API QvlStatus QVL_CALL qvliDilateGetSpecSize_L(QvlSizeL roiSize, QvlSizeL maskSize, int64_t* pSpecSize);
QVL_API QvlStatus QVL_CALL qvliErodeGetSpecSize_L(QvlSizeL roiSize, QvlSizeL maskSize, int64_t* pSpecSize);
QVL_API QvlStatus QVL_CALL qvliDilateGetBufferSize_L(QvlSizeL roiSize, QvlSizeL maskSize,
                                                     QvlDataType dataType, int32_t numChannels,
                                                     int64_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliErodeGetBufferSize_L(QvlSizeL roiSize, QvlSizeL maskSize, QvlDataType dataType,
                                                    int32_t numChannels, int64_t* pBufferSize);

/*
 * Prepares the spec. The ROI is tested, not used.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_SIZE_64, QVL_ERR_SIZE (the mask, as for the size
 * queries).
 */
QVL_API QvlStatus QVL_CALL qvliDilateInit_L(QvlSizeL roiSize, const uint8_t* pMask, QvlSizeL maskSize,
                                            QvlMorphSpec* pSpec);
QVL_API QvlStatus QVL_CALL qvliErodeInit_L(QvlSizeL roiSize, const uint8_t* pMask, QvlSizeL maskSize,
                                           QvlMorphSpec* pSpec);

/*
 * dst = the largest source pixel under the mask, in each channel.
 *
 * The destination may be the source, except for 16s. The border value is read for QVL_BORDER_CONSTANT only.
 * The FIRST_PASS flags count as the plain IN_MEMORY flags, and unknown flags are ignored.
 * Statuses: as for the 32-bit sizes, with QVL_ERR_SIZE_64 after QVL_ERR_SIZE. Last, a width or height of
 * exactly 2^31 - 1, or a step of 2^31 - 1 or more, gives QVL_ERR_SIZE_64 too. The dilations of one channel
 * and the erosions 8u_C1R and 8u_C3R give QVL_ERR_SIZE and QVL_ERR_STEP for these instead.
 */
QVL_API QvlStatus QVL_CALL qvliDilate_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                               int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                               const uint8_t* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilate_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                               int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                               const uint8_t* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilate_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                               int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                               const uint8_t* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilate_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                const uint16_t* pBorderValue, const QvlMorphSpec* pSpec,
                                                uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilate_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                const int16_t* pBorderValue, const QvlMorphSpec* pSpec,
                                                uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilate_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                const float* pBorderValue, const QvlMorphSpec* pSpec,
                                                uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilate_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                const float* pBorderValue, const QvlMorphSpec* pSpec,
                                                uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliDilate_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                const float* pBorderValue, const QvlMorphSpec* pSpec,
                                                uint8_t* pBuffer);

/*
 * dst = the smallest source pixel under the mask, in each channel.
 *
 * The destination may be the source, except for 16u and 16s. Otherwise as for dilation.
 */
QVL_API QvlStatus QVL_CALL qvliErode_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                              int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                              const uint8_t* pBorderValue, const QvlMorphSpec* pSpec,
                                              uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErode_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                              int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                              const uint8_t* pBorderValue, const QvlMorphSpec* pSpec,
                                              uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErode_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                              int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                              const uint8_t* pBorderValue, const QvlMorphSpec* pSpec,
                                              uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErode_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                               int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                               const uint16_t* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErode_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                               int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                               const int16_t* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErode_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                               int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                               const float* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErode_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                               int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                               const float* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErode_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                               int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                               const float* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);

/*
 * The same for bit images: dst = 1 where any, or for erosion every, pixel under the mask is 1. Pixels follow
 * each other from the lowest bit of a byte, the first one srcBitOffset or dstBitOffset bits after its
 * pointer. Bits beside the ROI keep their values. Every border value but 0 stands for 1. The FIRST_PASS flags
 * have no effect.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also a bit offset below 0), QVL_ERR_SIZE_64, QVL_ERR_STEP (a row
 * is measured without its bit offset), QVL_ERR_BORDER (also QVL_BORDER_MIRROR), QVL_ERR_IN_PLACE.
 */
QVL_API QvlStatus QVL_CALL qvliDilate_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset,
                                               uint8_t* pDst, int64_t dstStep, int32_t dstBitOffset,
                                               QvlSizeL roiSize, QvlBorderType borderType,
                                               const uint8_t* pBorderValue, const QvlMorphSpec* pSpec,
                                               uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliErode_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset,
                                              uint8_t* pDst, int64_t dstStep, int32_t dstBitOffset,
                                              QvlSizeL roiSize, QvlBorderType borderType,
                                              const uint8_t* pBorderValue, const QvlMorphSpec* pSpec,
                                              uint8_t* pBuffer);

QVL_END_DECLS

#endif
