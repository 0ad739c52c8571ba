/* Background subtraction: a mixture of Gaussians for every pixel of a colour video. */
#ifndef QVLCV_BACKGROUND_H
#define QVLCV_BACKGROUND_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * The parameters of the model. There are no defaults, and no value is checked but componentCount: with the
 * thresholds left at 0, even a still scene is foreground. Values to start from:
 *
 *     QvlFgmmModel model = {200, 3, 225, 4, 1125, 16, 0.9f, 9, 0.05f, 127, 1, 0.5f};
 *
 * Distances are Euclidean over the three channels, in grey levels; variances are in their squares.
 */
typedef struct QvlFgmmModel {
    uint32_t history;        /* the automatic learning rate falls to 1 / history */
    uint32_t componentCount; /* Gaussians for each pixel, 1 .. maxComponents; Init uses maxComponents */
    float initialVariance;   /* of a new Gaussian */
    float minVariance, maxVariance;
    float matchThreshold;   /* background: squared distance of the colours < variance x this */
    float backgroundWeight; /* the heaviest Gaussians up to this sum of weights are background */
    float fitThreshold;     /* a Gaussian learns from a pixel: squared distance < variance x this */
    float pruneFactor;      /* learning rate x this: each weight's loss in a frame, and the least kept */
    uint8_t shadowValue;    /* what the mask holds for a shadow */
    uint8_t detectShadows;  /* 0: shadows are foreground */
    float shadowRatio;      /* the darkest shadow, as a fraction of the background's brightness */
} QvlFgmmModel;

QVL_LAYOUT(fgmm, sizeof(QvlFgmmModel) == 44);
QVL_LAYOUT(fgmm_prune_factor, offsetof(QvlFgmmModel, pruneFactor) == 32);
QVL_LAYOUT(fgmm_shadow_value, offsetof(QvlFgmmModel, shadowValue) == 36);
QVL_LAYOUT(fgmm_shadow_ratio, offsetof(QvlFgmmModel, shadowRatio) == 40);

/*
 * The bytes that the state of a video of this size needs, with up to maxComponents Gaussians (1 .. 255) for
 * each pixel.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (maxComponents).
 */
QVL_API QvlStatus QVL_CALL qvliFGMMGetBufferSize_8u_C3R(QvlSize roi, int32_t maxComponents,
                                                        int32_t* pBufferSize);

/* Initialises the state, which must not be moved or copied afterwards. Statuses as above. */
QVL_API QvlStatus QVL_CALL qvliFGMMInit_8u_C3R(QvlSize roi, int32_t maxComponents, const QvlFgmmModel* pModel,
                                               uint8_t* pState);

/*
 * Learns one frame and writes its mask, an image of one channel: 0 for background, 255 for foreground, or
 * shadowValue.
 *
 * pModel applies from this frame on; null keeps the last model. learningRate is the weight of this frame,
 * from 0 to 1. A value below 0 chooses 1 / min(2 x frame number, history), the first frame being number 1.
 * Use the ROI of Init, or the same smaller ROI for all frames.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_STEP (a step below 1; it is not compared with the width), QVL_ERR_SIZE
 * (also a ROI that is wider or has more pixels than that of Init), QVL_ERR_BAD_ARG (a componentCount outside
 * 1 .. maxComponents).
 */
QVL_API QvlStatus QVL_CALL qvliFGMMForeground_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                     int32_t dstStep, QvlSize roi, uint8_t* pState,
                                                     const QvlFgmmModel* pModel, double learningRate);

/*
 * Writes the background as an image of three channels, white where nothing was learnt yet.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_STEP, QVL_ERR_SIZE, as for the foreground.
 */
QVL_API QvlStatus QVL_CALL qvliFGMMBackground_8u_C3R(uint8_t* pDst, int32_t dstStep, QvlSize roi,
                                                     uint8_t* pState);

QVL_END_DECLS

#endif
