/* Dilation and erosion whose structuring element has a value at every position (grey-scale morphology). */
#ifndef QVLCV_MORPH_GRAY_H
#define QVLCV_MORPH_GRAY_H

#include "types.h"

QVL_BEGIN_DECLS

/* A prepared structuring element. Operations only read this state, so threads may share it. */
typedef struct QvlMorphGrayState QvlMorphGrayState;

/*
 * The size of the state for a structuring element of mask.width x mask.height values. pMask must not be null,
 * but is not read.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (of the ROI or the mask).
 */
QVL_API QvlStatus QVL_CALL qvliMorphGrayGetSize_8u_C1R(QvlSize roi, const int32_t* pMask, QvlSize mask,
                                                       int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliMorphGrayGetSize_32f_C1R(QvlSize roi, const float* pMask, QvlSize mask,
                                                        int32_t* pSize);

/*
 * Prepares the state for ROIs up to the size of `roi`. The values at pMask lie row after row without gaps;
 * each takes part, whatever it is. `anchor` is the position in the structuring element that lies over the
 * destination pixel. A state serves only the operations of its own type; that is not tested.
 * Statuses: those of the size query, then QVL_ERR_ANCHOR (outside the structuring element).
 */
QVL_API QvlStatus QVL_CALL qvliMorphGrayInit_8u_C1R(QvlMorphGrayState* pState, QvlSize roi,
                                                    const int32_t* pMask, QvlSize mask, QvlPoint anchor);
QVL_API QvlStatus QVL_CALL qvliMorphGrayInit_32f_C1R(QvlMorphGrayState* pState, QvlSize roi,
                                                     const float* pMask, QvlSize mask, QvlPoint anchor);

/*
 * Dilation: dst(x, y) = the largest  src(x + i - anchor.x, y + j - anchor.y) + mask(i, j)
 * Erosion:  dst(x, y) = the smallest of the same sums; the values are added, not subtracted.
 *
 * 8u results saturate at 0 and 255. A float dilation gives at least -FLT_MAX and an erosion at most FLT_MAX,
 * even where all sums are infinite. The only border is QVL_BORDER_REPLICATE, and the destination may not
 * overlap the source.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (another
 * border), QVL_ERR_SIZE (a ROI wider or higher than that of Init).
 */
QVL_API QvlStatus QVL_CALL qvliGrayDilateBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType border,
                                                       const QvlMorphGrayState* pState);
QVL_API QvlStatus QVL_CALL qvliGrayDilateBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, QvlSize roi, QvlBorderType border,
                                                        const QvlMorphGrayState* pState);
QVL_API QvlStatus QVL_CALL qvliGrayErodeBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roi, QvlBorderType border,
                                                      const QvlMorphGrayState* pState);
QVL_API QvlStatus QVL_CALL qvliGrayErodeBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roi, QvlBorderType border,
                                                       const QvlMorphGrayState* pState);

QVL_END_DECLS

#endif
