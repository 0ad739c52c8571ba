/* Inpainting: fill the pixels of a mask from the known pixels around them. */
#ifndef QVLCV_INPAINT_H
#define QVLCV_INPAINT_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * The pixels of the mask are filled one by one, from its edge inwards; a filled pixel is known to those after
 * it. Pixel p becomes a weighted mean of the known pixels q within the radius:
 *
 *   qvliFastMarching_8u32f_C1R   with radius 0, for the distance map T of the mask
 *   qvliInpaintGetSize           for the sizes of state and work buffer
 *   qvliInpaintInit_8u_C1R       once for a mask
 *   qvliInpaint_8u_C1R           for each image
 *
 * With d = p - q, the two methods are:
 */
enum {
    /*
     * Favours the pixels from which the front comes: the weight is
     * |d . grad T(p)| / (|d|^3 x (1 + |T(q) - T(p)|)). The gradients of the image then move the mean by at
     * most sqrt(2).
     */
    QVL_INPAINT_ALONG_FRONT_NORMAL = 0,
    /*
     * Favours the pixels whose line of equal brightness points at p: the weight is
     * |d x g| / (|g| x |d| x (1 + |d|^4)), where g holds the absolute horizontal and vertical differences of
     * the image at q. Each channel has its own weights.
     */
    QVL_INPAINT_ALONG_ISOPHOTES = 1
};
/*
 * Where the weights add up to less than 1e-4, as in flat areas, p becomes the mean of its known direct
 * neighbours. With the distances of fast marching there always is one; with others p may become 0. A mask of
 * the whole ROI gives 0. For a pixel less than floor(radius) from the edge of the ROI the radius is
 * floor(radius).
 */

/* It may start at any address, but must stay there. A run writes to it: it serves one run at a time. */
typedef struct QvlInpaintState QvlInpaintState;

/*
 * The sizes depend on the mask: on the number of its pixels other than 0 and on their bounding box. An empty
 * mask needs no work buffer. radius is 1 or more, flags is one of the methods, channels is 1 or 3.
 *
 * Statuses: QVL_ERR_NULL_PTR (pMask), QVL_ERR_STEP, QVL_ERR_SIZE, QVL_ERR_NULL_PTR (the other two),
 * QVL_ERR_BAD_ARG (radius or flags), QVL_ERR_CHANNELS, QVL_ERR_SIZE (more than 2^31 - 1 bytes are needed).
 */
QVL_API QvlStatus QVL_CALL qvliInpaintGetSize(const uint8_t* pMask, int32_t maskStep, QvlSize roiSize,
                                              float radius, int32_t flags, int32_t channels,
                                              int32_t* pStateSize, int32_t* pBufferSize);

/*
 * Builds a state in pStateBuf and writes that address to *ppState. Mask, radius and flags are those of the
 * size query; neither the mask nor the distance map is needed afterwards.
 *
 * Pixels are filled in ascending order of pDist, equal ones in raster order. A mask pixel whose distance is 0
 * or less is neither filled nor used; it keeps the source's value. Pixels outside the mask are never filled.
 *
 * Statuses: QVL_ERR_NULL_PTR (pMask), QVL_ERR_SIZE, QVL_ERR_STEP (maskStep), QVL_ERR_NULL_PTR (pDist,
 * ppState), QVL_ERR_STEP (distStep), QVL_ERR_STEP_ALIGN, QVL_ERR_NULL_PTR (pStateBuf; pBuffer unless the mask
 * is empty), QVL_ERR_BAD_ARG (radius or flags), QVL_ERR_SIZE (the size query refuses these arguments).
 */
QVL_API QvlStatus QVL_CALL qvliInpaintInit_8u_C1R(QvlInpaintState** ppState, const float* pDist,
                                                  int32_t distStep, const uint8_t* pMask, int32_t maskStep,
                                                  QvlSize roiSize, float radius, int32_t flags,
                                                  uint8_t* pStateBuf, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliInpaintInit_8u_C3R(QvlInpaintState** ppState, const float* pDist,
                                                  int32_t distStep, const uint8_t* pMask, int32_t maskStep,
                                                  QvlSize roiSize, float radius, int32_t flags,
                                                  uint8_t* pStateBuf, uint8_t* pBuffer);

/*
 * Copies the source to the destination, which may be the same image, and fills the mask there.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when roiSize is not that of the state), QVL_ERR_STEP,
 * QVL_ERR_NULL_PTR (pBuffer, unless the mask is empty), QVL_ERR_CHANNELS (the state is that of the other
 * form).
 */
QVL_API QvlStatus QVL_CALL qvliInpaint_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                              int32_t dstStep, QvlSize roiSize, QvlInpaintState* pState,
                                              uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliInpaint_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                              int32_t dstStep, QvlSize roiSize, QvlInpaintState* pState,
                                              uint8_t* pBuffer);

QVL_END_DECLS

#endif
