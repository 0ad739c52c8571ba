/* Opening, closing, top-hat, black-hat and gradient: dilation and erosion put together. */
#ifndef QVLCV_MORPH_ADVANCED_H
#define QVLCV_MORPH_ADVANCED_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * How it is used: as dilation and erosion, see morph.h. Masks, border codes and bit images are those
 * described there, and here, too, one spec serves images of every size and type.
 *
 * Opening and closing work in two passes, the second one with the mask turned by 180 degrees: so an opening
 * is never larger than its source and a closing never smaller, but for what a border adds.
 */

/* Prepared by qvliMorphAdvInit, whichever form, for 32-bit sizes, and by qvliMorphInit_L for 64-bit sizes. */
typedef struct QvlMorphAdvSpec QvlMorphAdvSpec;
typedef struct QvlMorphPairSpec QvlMorphPairSpec;

/*
 * Sets how a prepared spec works from now on, but not while an operation uses it:
 *
 *   0   as said above; so does every new spec
 *   1   both passes use the mask as it is
 *   4   as 0, and the 64-bit forms of top-hat and black-hat keep results below 0
 *   5   as 1, likewise
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_MODE.
 */
QVL_API QvlStatus QVL_CALL qvliMorphSetMode(int32_t mode, QvlMorphAdvSpec* pSpec);
QVL_API QvlStatus QVL_CALL qvliMorphSetMode_L(int32_t mode, QvlMorphPairSpec* pSpec);

/* ---- 32-bit sizes ---- */

/*
 * The bytes that a spec and the work buffer need. The buffer also serves smaller regions.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also: a size of more than 2^31 - 1).
 */
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_1u_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                      int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_8u_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                      int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_8u_C3R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                      int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_8u_C4R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                      int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_16u_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_16s_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_32f_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_32f_C3R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_32f_C4R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);

/*
 * Prepares the spec. The 1u form also writes zeros to a part of the work buffer, which must have the size
 * that the query reports for this region and mask; the other forms leave it alone. Statuses:
 * QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also: sizes that the query refuses).
 */
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_1u_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                   QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_8u_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                   QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_8u_C3R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                   QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_8u_C4R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                   QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_16u_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_16s_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_32f_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_32f_C3R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_32f_C4R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = opening: the dilation of the erosion. It removes what is bright and smaller than the mask.
 *
 * The flags of a border code stand for pixels that the first pass reads; the second one finds nothing beyond
 * the region and follows the kind, after QVL_BORDER_IN_MEMORY alone that of QVL_BORDER_NEUTRAL. Flags of
 * 0x100 to 0x800 have no effect. The destination may be the source. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE
 * (also for a bit offset below 0), QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BORDER.
 */
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                      int32_t srcBitOffset, uint8_t* pDst, int32_t dstStep,
                                                      int32_t dstBitOffset, QvlSize roiSize,
                                                      QvlBorderType borderType, uint8_t borderValue,
                                                      const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roiSize,
                                                      QvlBorderType borderType, uint8_t borderValue,
                                                      const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, uint16_t borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, int16_t borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, float borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = closing: the erosion of the dilation. It removes what is dark and smaller than the mask.
 *
 * Otherwise as for opening, but in the form 8u_C1R flags of 0x100 to 0x800 name sides in memory like 0x10 to
 * 0x80.
 */
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                       int32_t srcBitOffset, uint8_t* pDst, int32_t dstStep,
                                                       int32_t dstBitOffset, QvlSize roiSize,
                                                       QvlBorderType borderType, uint8_t borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, uint8_t borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, const uint8_t* pBorderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, const uint8_t* pBorderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, uint16_t borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, int16_t borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, float borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, const float* pBorderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, const float* pBorderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = src - opening, which leaves what the opening removes.
 *
 * Results below 0 become 0, but for 16s. Otherwise as for opening; a destination that is the source becomes
 * 0.
 */
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                        int32_t srcBitOffset, uint8_t* pDst, int32_t dstStep,
                                                        int32_t dstBitOffset, QvlSize roiSize,
                                                        QvlBorderType borderType, uint8_t borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, uint8_t borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, const uint8_t* pBorderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, const uint8_t* pBorderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                         uint16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, uint16_t borderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                         int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, int16_t borderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                         int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, float borderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                         int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, const float* pBorderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                         int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, const float* pBorderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = closing - src, which leaves what the closing removes. Otherwise as for closing and top-hat.
 */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                          int32_t srcBitOffset, uint8_t* pDst,
                                                          int32_t dstStep, int32_t dstBitOffset,
                                                          QvlSize roiSize, QvlBorderType borderType,
                                                          uint8_t borderValue, const QvlMorphAdvSpec* pSpec,
                                                          uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType, uint8_t borderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType,
                                                          const uint8_t* pBorderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType,
                                                          const uint8_t* pBorderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                           uint16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, uint16_t borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep,
                                                           int16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, int16_t borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, float borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType,
                                                           const float* pBorderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType,
                                                           const float* pBorderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = dilation - erosion, both of the source and with the mask as it is. Results below 0 become 0, but for
 * 16s.
 *
 * Border codes are QVL_BORDER_REPLICATE, QVL_BORDER_MIRROR (not for bit images) and QVL_BORDER_CONSTANT with
 * any flags of 0x10 to 0x80, or QVL_BORDER_IN_MEMORY. The destination may be the source, except for 16s and
 * bit images. Statuses: as for opening, and QVL_ERR_IN_PLACE.
 */
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                          int32_t srcBitOffset, uint8_t* pDst,
                                                          int32_t dstStep, int32_t dstBitOffset,
                                                          QvlSize roiSize, QvlBorderType borderType,
                                                          uint8_t borderValue, const QvlMorphAdvSpec* pSpec,
                                                          uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType, uint8_t borderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType,
                                                          const uint8_t* pBorderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType,
                                                          const uint8_t* pBorderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                           uint16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, uint16_t borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep,
                                                           int16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, int16_t borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, float borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType,
                                                           const float* pBorderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType,
                                                           const float* pBorderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/* ---- 64-bit sizes ---- */

/*
 * The bytes that the spec and the work buffer need. The buffer also serves smaller regions.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_SIZE_64 (a region beyond 2^31 - 1, also with the margins
 * that the mask adds), QVL_ERR_DATA_TYPE, QVL_ERR_CHANNELS.
 */
QVL_API QvlStatus QVL_CALL qvliMorphGetSpecSize_L(QvlSizeL roiSize, QvlSizeL maskSize, QvlDataType dataType,
                                                  int32_t numChannels, int64_t* pSpecSize);
QVL_API QvlStatus QVL_CALL qvliMorphGetBufferSize_L(QvlSizeL roiSize, QvlSizeL maskSize, QvlDataType dataType,
                                                    int32_t numChannels, int64_t* pBufferSize);

/*
 * Prepares the spec.
 * Statuses: QVL_ERR_SIZE_64, QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_DATA_TYPE, QVL_ERR_CHANNELS.
 */
QVL_API QvlStatus QVL_CALL qvliMorphInit_L(QvlSizeL roiSize, const uint8_t* pMask, QvlSizeL maskSize,
                                           QvlDataType dataType, int32_t numChannels,
                                           QvlMorphPairSpec* pSpec);

/*
 * dst = opening: the dilation of the erosion.
 *
 * Flags of 0x10 to 0x80 in the border code stand for pixels that count in both passes: on these sides
 * maskSize.width / 2 * 2 columns or maskSize.height / 2 * 2 rows are read, and the result is that of the
 * larger image. Flags of 0x100 to 0x800 stand for pixels that count in the first pass only, half as many. The
 * border value is read for QVL_BORDER_CONSTANT only. The destination may be the source. Statuses:
 * QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_SIZE_64 (a size of 2^31 - 1 or more), QVL_ERR_STEP (also for a
 * source whose rows are too short for the region with half of the columns that count in both passes),
 * QVL_ERR_STEP_ALIGN, QVL_ERR_BORDER. A step of 2^31 - 1 or more gives QVL_ERR_STEP or QVL_ERR_SIZE_64, but
 * for bit images.
 */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset,
                                                  uint8_t* pDst, int64_t dstStep, int32_t dstBitOffset,
                                                  QvlSizeL roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                  uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                  int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                  uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                  int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                  uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                  int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                  uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const uint16_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const int16_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const float* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const float* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const float* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = closing: the erosion of the dilation. Otherwise as for opening.
 */
QVL_API QvlStatus QVL_CALL qvliMorphClose_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset,
                                                   uint8_t* pDst, int64_t dstStep, int32_t dstBitOffset,
                                                   QvlSizeL roiSize, QvlBorderType borderType,
                                                   const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                   uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const uint8_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const uint8_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const uint8_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint16_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const int16_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const float* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const float* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const float* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = src - opening. Results below 0 become 0, or remain for 16s and 32f in modes 4 and 5. Otherwise as for
 * opening; a destination that is the source becomes 0.
 */
QVL_API QvlStatus QVL_CALL qvliMorphTophat_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep,
                                                    int32_t srcBitOffset, uint8_t* pDst, int64_t dstStep,
                                                    int32_t dstBitOffset, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint8_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint8_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint8_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint8_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const uint16_t* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const int16_t* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const float* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const float* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const float* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = closing - src. Otherwise as for top-hat.
 */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep,
                                                      int32_t srcBitOffset, uint8_t* pDst, int64_t dstStep,
                                                      int32_t dstBitOffset, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const uint16_t* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const int16_t* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = dilation - erosion, both of the source. The erosion uses the turned mask, or in modes 1 and 5 the
 * mask as it is. Results below 0 remain for 16s and 32f.
 *
 * Flags of 0x10 to 0x80 in the border code stand for maskSize.width / 2 columns or maskSize.height / 2 rows;
 * those of 0x100 to 0x800 have no effect. The destination may be the source, except for 16s and bit images.
 * Statuses: as for opening, and QVL_ERR_IN_PLACE.
 */
QVL_API QvlStatus QVL_CALL qvliMorphGradient_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep,
                                                      int32_t srcBitOffset, uint8_t* pDst, int64_t dstStep,
                                                      int32_t dstBitOffset, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const uint16_t* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const int16_t* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

QVL_END_DECLS

#endif
