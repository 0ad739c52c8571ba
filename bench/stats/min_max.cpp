/*
 * Times the search for the smallest and largest value and their positions. The result types follow
 * the order of the function's output pointers, two floats and then two points, and a type that
 * differs from the pointer does not compile. The values are floats even for integer pixels. The C3
 * forms need the 3 as channel count, so that the picture matches.
 */
#include "stats/statistic.h"

using namespace qvl::bench;

static const bool added = add([] {
    statistic<uint8_t, float, float, QvlPoint, QvlPoint>("MinMaxIndx_8u_C1R", 1, qvliMinMaxIndx_8u_C1R);
    statistic<uint8_t, float, float, QvlPoint, QvlPoint>("MinMaxIndx_8u_C1MR", 1, qvliMinMaxIndx_8u_C1MR);
    statistic<uint8_t, float, float, QvlPoint, QvlPoint>("MinMaxIndx_8u_C3CR", 3, qvliMinMaxIndx_8u_C3CR);
    statistic<uint8_t, float, float, QvlPoint, QvlPoint>("MinMaxIndx_8u_C3CMR", 3, qvliMinMaxIndx_8u_C3CMR);
    statistic<uint16_t, float, float, QvlPoint, QvlPoint>("MinMaxIndx_16u_C1R", 1, qvliMinMaxIndx_16u_C1R);
    statistic<uint16_t, float, float, QvlPoint, QvlPoint>("MinMaxIndx_16u_C1MR", 1, qvliMinMaxIndx_16u_C1MR);
    statistic<uint16_t, float, float, QvlPoint, QvlPoint>("MinMaxIndx_16u_C3CMR", 3,
                                                          qvliMinMaxIndx_16u_C3CMR);
    statistic<float, float, float, QvlPoint, QvlPoint>("MinMaxIndx_32f_C1R", 1, qvliMinMaxIndx_32f_C1R);
    statistic<float, float, float, QvlPoint, QvlPoint>("MinMaxIndx_32f_C1MR", 1, qvliMinMaxIndx_32f_C1MR);
    statistic<float, float, float, QvlPoint, QvlPoint>("MinMaxIndx_32f_C3CMR", 3, qvliMinMaxIndx_32f_C3CMR);
});
