/* Boundaries between the segments of a label image. */
#ifndef QVLCV_BOUND_SEGMENTS_H
#define QVLCV_BOUND_SEGMENTS_H

#include "types.h"

QVL_BEGIN_DECLS

/*
 * Draws lines of `val` between the segments of a label image, in place. In raster order, a pixel becomes val
 * when one of its neighbours before it holds neither val nor the pixel's own label: the left and the upper
 * one, with QVL_NORM_INF also the two diagonal ones above. The lines are thus one pixel wide, below or right
 * of the edge.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (norm is
 * neither QVL_NORM_L1 nor QVL_NORM_INF).
 */
QVL_API QvlStatus QVL_CALL qvliBoundSegments_8u_C1IR(uint8_t* pMarker, int32_t markerStep, QvlSize roi,
                                                     uint8_t val, QvlNorm norm);
QVL_API QvlStatus QVL_CALL qvliBoundSegments_16u_C1IR(uint16_t* pMarker, int32_t markerStep, QvlSize roi,
                                                      uint16_t val, QvlNorm norm);

QVL_END_DECLS

#endif
