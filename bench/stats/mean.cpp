/*
 * Times mean and standard deviation, with or without a mask, on one channel or on one of three.
 * After the pixel type come the types of the results, one double for the mean alone and two with
 * the deviation. The signature of the function decides how statistic calls it.
 */
#include "stats/statistic.h"

using namespace qvl::bench;

static const bool added = add([] {
    statistic<uint8_t, double>("Mean_8u_C1MR", 1, qvliMean_8u_C1MR);
    statistic<uint8_t, double, double>("Mean_StdDev_8u_C1R", 1, qvliMean_StdDev_8u_C1R);
    statistic<uint8_t, double, double>("Mean_StdDev_8u_C1MR", 1, qvliMean_StdDev_8u_C1MR);
    statistic<uint8_t, double, double>("Mean_StdDev_8u_C3CR", 3, qvliMean_StdDev_8u_C3CR);
    statistic<uint8_t, double, double>("Mean_StdDev_8u_C3CMR", 3, qvliMean_StdDev_8u_C3CMR);
    statistic<uint16_t, double, double>("Mean_StdDev_16u_C1R", 1, qvliMean_StdDev_16u_C1R);
    statistic<uint16_t, double, double>("Mean_StdDev_16u_C1MR", 1, qvliMean_StdDev_16u_C1MR);
    statistic<uint16_t, double, double>("Mean_StdDev_16u_C3CMR", 3, qvliMean_StdDev_16u_C3CMR);
    statistic<float, double, double>("Mean_StdDev_32f_C1R", 1, qvliMean_StdDev_32f_C1R);
    statistic<float, double, double>("Mean_StdDev_32f_C1MR", 1, qvliMean_StdDev_32f_C1MR);
    statistic<float, double, double>("Mean_StdDev_32f_C3CMR", 3, qvliMean_StdDev_32f_C3CMR);
});
