/* Inpainting: fill the pixels of a mask from the known pixels around them. */
#ifndef QVLCV_INPAINT_H
#define QVLCV_INPAINT_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * The pixels of the mask are filled one by one, from its edge inwards; a filled pixel is known to those after
 * it. The calls, in their order:
 *
 *   qvliFastMarching_8u32f_C1R   with radius 0, for the distance map T of the mask
 *   qvliInpaintGetSize           for the sizes of state and work buffer
 *   qvliInpaintInit_8u_C1R       once for a mask
 *   qvliInpaint_8u_C1R           for each image
 *
 * Pixel p becomes a weighted mean of the known pixels q within the radius. Where the weights add up to less
 * than 1e-4, as in flat areas, it becomes the mean of its known direct neighbours or, if there is none, of
 * the known diagonal ones. With the distances of fast marching or of a 3 x 3 chamfer mask one of the eight is
 * always known; with others p may become 0. A mask of the whole ROI gives 0. For a pixel less than
 * floor(radius) from the edge of the ROI the radius is floor(radius).
 */

/* The methods, given as `flags`. In their weights, d = p - q. */
enum {
    /*
     * Favours the pixels from which the front comes, with the weight
     *
     *     |dot(d, grad T(p))| / (|d|^3 (1 + |T(q) - T(p)|))
     *
     * A correction from the gradients of the image then changes the mean by at most sqrt(2).
     */
    QVL_INPAINT_ALONG_FRONT_NORMAL = 0,
    /*
     * Favours the pixels whose line of equal brightness points at p, with the weight
     *
     *     |cross(d, g)| / (|g| |d| (1 + |d|^4))
     *
     * g holds the absolute horizontal and vertical differences of the image at q. Each channel has its own
     * weights.
     */
    QVL_INPAINT_ALONG_ISOPHOTES = 1
};

/* What Init prepares for one mask. It serves one call at a time and must not be moved. */
typedef struct QvlInpaintState QvlInpaintState;

/*
 * The sizes of the state and the work buffer. They depend on the mask: on the number of its pixels other than
 * 0 and on their bounding box. An empty mask needs no work buffer. radius is 1 or more, flags is one of the
 * methods, channels is 1 or 3.
 *
 * Statuses: QVL_ERR_NULL_PTR (pMask), QVL_ERR_STEP, QVL_ERR_SIZE, QVL_ERR_NULL_PTR (pStateSize, pBufferSize),
 * QVL_ERR_BAD_ARG (radius or flags), QVL_ERR_CHANNELS.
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
 * QVL_ERR_NULL_PTR (pBuffer, unless the mask is empty), QVL_ERR_CHANNELS (the state was prepared for the
 * other number of channels).
 */
QVL_API QvlStatus QVL_CALL qvliInpaint_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                              int32_t dstStep, QvlSize roiSize, QvlInpaintState* pState,
                                              uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliInpaint_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                              int32_t dstStep, QvlSize roiSize, QvlInpaintState* pState,
                                              uint8_t* pBuffer);

QVL_END_DECLS

#endif
