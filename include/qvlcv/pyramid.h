/*
 * Image pyramids: the sizes of the levels, and the struct that lists them. layer_down.h and layer_up.h make
 * the images.
 *
 * The rate is the factor by which a level is larger than the next: more than 1 and at most 10, else
 * QVL_ERR_BAD_ARG. Widths and heights follow one rule, each by itself. A size d grows to at most
 *
 *     G(d) = max(trunc(d * rate), d + 1),  G(0) = 0,  the product in single precision,
 *
 * and the sizes G(d - 1) + 1 .. G(d) all shrink to d. At rate 2 that is half the size, rounded up.
 */
#ifndef QVLCV_PYRAMID_H
#define QVLCV_PYRAMID_H

#include "types.h"

QVL_BEGIN_DECLS

/* The only `mode` of the layers' Init functions: values between pixels are interpolated linearly. */
enum { QVL_PYRAMID_LINEAR = 2 };

/*
 * The size of the next smaller level. Every size but 1 shrinks by a pixel at least.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (rate).
 */
QVL_API QvlStatus QVL_CALL qvliGetPyramidDownROI(QvlSize srcRoi, QvlSize* pDstRoi, float rate);
QVL_API QvlStatus QVL_CALL qvliGetPyramidDownROI_L(QvlSizeL srcRoi, QvlSizeL* pDstRoi, float rate);

/*
 * The least and the greatest size of the next larger level. A result too large for its type is the type's
 * maximum.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (rate).
 */
QVL_API QvlStatus QVL_CALL qvliGetPyramidUpROI(QvlSize srcRoi, QvlSize* pDstRoiMin, QvlSize* pDstRoiMax,
                                               float rate);
QVL_API QvlStatus QVL_CALL qvliGetPyramidUpROI_L(QvlSizeL srcRoi, QvlSizeL* pDstRoiMin, QvlSizeL* pDstRoiMax,
                                                 float rate);

/*
 * The levels 0 .. level of a pyramid; level 0 is the largest. qvliPyramidInit fills in the sizes and scales,
 * the caller the images and their steps. In C, for an 8u image, with a state from layer_down.h:
 *
 *     QvlPyramid* pyramid;
 *     int32_t pyramidBytes, bufferBytes;
 *     qvliPyramidGetSize(&pyramidBytes, &bufferBytes, 3, size, 2.0f);
 *     uint8_t* buffer = malloc(bufferBytes);
 *     qvliPyramidInit(&pyramid, 3, size, 2.0f, malloc(pyramidBytes), buffer);
 *     free(buffer);
 *     pyramid->pImage[0] = image;
 *     pyramid->pStep[0] = step;
 *     for (int i = 1; i <= pyramid->level; ++i) {
 *         const QvlSize* roi = pyramid->pRoi;
 *         pyramid->pStep[i] = roi[i].width;
 *         pyramid->pImage[i] = malloc((size_t)roi[i].width * roi[i].height);
 *         qvliPyramidLayerDown_8u_C1R(pyramid->pImage[i - 1], pyramid->pStep[i - 1], roi[i - 1],
 *                                     pyramid->pImage[i], pyramid->pStep[i], roi[i], layerDownState);
 *     }
 *
 * The struct lies at the very start of its buffer, so a buffer aligned for pointers lets the caller read it
 * directly. The arrays lie in the same buffer: it must not be moved or copied.
 */
typedef struct QvlPyramid {
    void** pImage;   /* the first pixel of each level; null after Init */
    QvlSize* pRoi;   /* the size of each level */
    double* pRate;   /* the scale of each level: 1, 1 / rate, 1 / rate^2, ... */
    int32_t* pStep;  /* the step of each level in bytes; 0 after Init */
    void* pReserved; /* null */
    int32_t level;   /* the index of the smallest level: each array has level + 1 entries */
} QvlPyramid;

/*
 * What qvliPyramidInit_L builds: cast its result to this type. Nothing in the struct tells the two forms
 * apart, and optical flow reads the 32-bit form only.
 */
typedef struct QvlPyramidL {
    void** pImage;
    QvlSizeL* pRoi;
    double* pRate;
    int64_t* pStep;
    void* pReserved;
    int32_t level;
} QvlPyramidL;

QVL_LAYOUT(pyramid, sizeof(QvlPyramid) == 48 && offsetof(QvlPyramid, level) == 40);
QVL_LAYOUT(pyramid_l, sizeof(QvlPyramidL) == 48 && offsetof(QvlPyramidL, level) == 40);

/*
 * The bytes for a pyramid whose level 0 has the size roi, and for a work buffer that is free again after
 * Init. `level`, 1 or more, is the index of the smallest level wanted; the pyramid ends earlier where it
 * reaches 1 x 1.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_ARG (level, rate).
 */
QVL_API QvlStatus QVL_CALL qvliPyramidGetSize(int32_t* pPyrSize, int32_t* pBufferSize, int32_t level,
                                              QvlSize roi, float rate);
QVL_API QvlStatus QVL_CALL qvliPyramidGetSize_L(int64_t* pPyrSize, int64_t* pBufferSize, int32_t level,
                                                QvlSizeL roi, float rate);

/*
 * Builds the QvlPyramid in pPyrBuf and stores that address in *ppPyr.
 * Statuses: those of the size query.
 */
QVL_API QvlStatus QVL_CALL qvliPyramidInit(QvlPyramid** ppPyr, int32_t level, QvlSize roi, float rate,
                                           uint8_t* pPyrBuf, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliPyramidInit_L(QvlPyramid** ppPyr, int32_t level, QvlSizeL roi, float rate,
                                             uint8_t* pPyrBuf, uint8_t* pBuffer);

QVL_END_DECLS

#endif
