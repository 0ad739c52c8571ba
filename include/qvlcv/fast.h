/*
 * FAST corners. A pixel c is a corner when n consecutive points p of a circle around it are all brighter
 * (p - c > threshold) or all darker (c - p > threshold).
 *
 *   radius    1       2        3        5         7         9
 *   points    8       12       16       28        40        52
 *   n         5 .. 8  7 .. 12  9 .. 16  15 .. 28  21 .. 40  27 .. 52
 *
 * Point 0 lies below the centre; the others follow through the left side, the top and the right side.
 *
 * The score of a corner is the smallest |p - c| of its best arc of n points: 1 to 255, above the threshold.
 * Its orientation is the angle
 *
 *     a = atan2(sum of (p_i - c) cos(t_i), sum of (p_i - c) sin(t_i)),   t_i = 2 pi i / points,
 *
 * taken from 0 to 2 pi: 0 when the circle is brightest to the left of the centre, pi / 2 when it is brightest
 * below. Its bin is floor(a * bins / (2 pi)).
 */
#ifndef QVLCV_FAST_H
#define QVLCV_FAST_H

#include "types.h"

QVL_BEGIN_DECLS

/* Bits of `mode`. */
enum {
    QVL_FASTN_ORIENTATION = 1, /* corners get one of `bins` orientation bins, 1 to 64 */
    QVL_FASTN_NMS = 2,         /* drops a corner with a neighbour of a higher score; needs QVL_FASTN_SCORE */
    QVL_FASTN_CORNER = 4,      /* must always be set */
    QVL_FASTN_SCORE = 32       /* a score map is written */
};

/* A pixel of the corner map is 0, or one of the two ARC bits plus the orientation bin. */
enum { QVL_FASTN_BIN_MASK = 63, QVL_FASTN_BRIGHTER_ARC = 64, QVL_FASTN_DARKER_ARC = 128 };

typedef struct QvlFastNSpec QvlFastNSpec;

/* The `type` of a listed corner: whether its arc is brighter or darker than the centre. */
enum { QVL_FASTN_TYPE_BRIGHTER = 0, QVL_FASTN_TYPE_DARKER = 1 };

typedef struct QvlFastNCorner {
    int32_t x, y; /* in the corner map */
    int32_t type; /* QVL_FASTN_TYPE_BRIGHTER or QVL_FASTN_TYPE_DARKER */
    int32_t bin;  /* -1 without QVL_FASTN_ORIENTATION */
    float angle;  /* bin x 360 / bins, in degrees; -1 without QVL_FASTN_ORIENTATION */
    float score;  /* -1 without QVL_FASTN_SCORE */
} QvlFastNCorner;
QVL_LAYOUT(fast_n_corner, sizeof(QvlFastNCorner) == 24);

/*
 * The size of a spec, and the function that prepares it. imageSize is that of the whole image; each call may
 * work on another ROI of it. radius and n are those of the table above. The threshold is rounded down to a
 * whole number. dataType is QVL_8U, and numChannels is 1.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_THRESHOLD (negative or NaN), QVL_ERR_DATA_TYPE,
 * QVL_ERR_SINGLE_CHANNEL, QVL_ERR_BAD_ARG (mode), QVL_ERR_OUT_OF_RANGE (bins, with QVL_FASTN_ORIENTATION
 * only), QVL_ERR_BAD_ARG (radius), QVL_ERR_OUT_OF_RANGE (n).
 */
QVL_API QvlStatus QVL_CALL qvliFastNGetSize(QvlSize imageSize, int32_t radius, int32_t n, int32_t bins,
                                            int32_t mode, QvlDataType dataType, int32_t numChannels,
                                            int32_t* pSpecSize);
QVL_API QvlStatus QVL_CALL qvliFastNInit(QvlSize imageSize, int32_t radius, int32_t n, int32_t bins,
                                         int32_t mode, float threshold, QvlDataType dataType,
                                         int32_t numChannels, QvlFastNSpec* pSpec);

/* The size of the work buffer for a ROI. Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliFastNGetBufferSize(const QvlFastNSpec* pSpec, QvlSize roi,
                                                  int32_t* pBufferSize);

/*
 * Finds the corners in a ROI and writes their number to *pNumCorner. pSrc is the first pixel of the whole
 * image, not of the ROI, which starts at roiOffset. Pixels whose circle leaves the image are no corners.
 * Circles and suppression reach beyond the ROI, so an image gives the same corners in tiles as in one piece.
 *
 * The ROI is clipped to the image, and the corner map and the score map cover the clipped ROI. The score map
 * is 0 where there is no corner; without QVL_FASTN_SCORE it is not used and pScore may be null. The maps must
 * not overlap the image. The steps are not tested.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_BAD_SPEC (not initialised), those of Init for a damaged
 * spec, QVL_ERR_NULL_PTR (pScore, with QVL_FASTN_SCORE only), QVL_ERR_SIZE (a clipped width that the size
 * query refuses). QVL_WARN_ROI_CLIPPED: the ROI does not lie wholly inside the image; if it lies wholly
 * outside, nothing is written, not even *pNumCorner.
 */
QVL_API QvlStatus QVL_CALL qvliFastN_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pCorner,
                                            int32_t cornerStep, uint8_t* pScore, int32_t scoreStep,
                                            int32_t* pNumCorner, QvlPoint roiOffset, QvlSize roiSize,
                                            const QvlFastNSpec* pSpec, uint8_t* pBuffer);

/*
 * Lists the first maxLen corners of the maps in raster order. *pNumCorner becomes the number of all corners
 * in the maps, which may be more than maxLen; the status is QVL_OK then, too. The steps are not tested.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also maxLen below 0), QVL_ERR_BAD_SPEC (not initialised), those
 * of Init for a damaged spec, QVL_ERR_NULL_PTR (pScore, with QVL_FASTN_SCORE only).
 */
QVL_API QvlStatus QVL_CALL qvliFastN2DToVec_8u(const uint8_t* pCorner, int32_t cornerStep,
                                               const uint8_t* pScore, int32_t scoreStep, QvlFastNCorner* pDst,
                                               QvlSize roi, int32_t maxLen, int32_t* pNumCorner,
                                               const QvlFastNSpec* pSpec);

QVL_END_DECLS

#endif
