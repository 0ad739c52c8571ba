/*
 * Times gradient segmentation on the shared relief, with two norms on one channel and one norm on
 * three. The function, its size getter and the channel count at the end must agree.
 */
#include "relief.h"

using namespace qvl::bench;

static const bool added = add([] {
    measureOnRelief<uint8_t, uint8_t>("SegmentGradient_8u_C1_norm1", qvliSegmentGradient_8u_C1IR,
                                      qvliSegmentGradientGetBufferSize_8u_C1R, QVL_NORM_L1, 0);
    measureOnRelief<uint8_t, uint8_t>("SegmentGradient_8u_C1_norm0", qvliSegmentGradient_8u_C1IR,
                                      qvliSegmentGradientGetBufferSize_8u_C1R, QVL_NORM_INF, 0);
    measureOnRelief<uint8_t, uint8_t>("SegmentGradient_8u_C3_norm1", qvliSegmentGradient_8u_C3IR,
                                      qvliSegmentGradientGetBufferSize_8u_C3R, QVL_NORM_L1, 0, 3);
});
