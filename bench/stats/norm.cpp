/*
 * Times masked norms of one picture and of the difference between two. The first kind goes through
 * statistic; the second needs normDiff, because the call forms behind statistic have room for only
 * one source.
 */
#include "stats/statistic.h"

using namespace qvl::bench;

template <class T, class Call>
static void normDiff(const char* name, Call function) {
    for (const QvlSize size : {small, large}) {
        measure(name, size, [=] {
            // Both sources and the mask are separate pictures of one size, since the function gets
            // a single size for all three.
            return [=, a = Picture<T>(size), b = Picture<T>(size), mask = Picture<uint8_t>(size)]() mutable {
                // The call writes the norm here and it is then dropped; only the status is
                // returned.
                double norm;
                return function(a.data(), a.step(), b.data(), b.step(), mask.data(), mask.step(), size,
                                &norm);
            };
        });
    }
}

static const bool added = add([] {
    statistic<uint8_t, double>("Norm_L1_8u_C1MR", 1, qvliNorm_L1_8u_C1MR);
    statistic<uint8_t, double>("Norm_L2_8u_C1MR", 1, qvliNorm_L2_8u_C1MR);
    statistic<uint16_t, double>("Norm_L1_16u_C1MR", 1, qvliNorm_L1_16u_C1MR);
    normDiff<uint8_t>("NormDiff_Inf_8u_C1MR", qvliNormDiff_Inf_8u_C1MR);
    normDiff<uint8_t>("NormDiff_L1_8u_C1MR", qvliNormDiff_L1_8u_C1MR);
    normDiff<uint8_t>("NormDiff_L2_8u_C1MR", qvliNormDiff_L2_8u_C1MR);
    normDiff<uint16_t>("NormDiff_L1_16u_C1MR", qvliNormDiff_L1_16u_C1MR);
    normDiff<uint16_t>("NormDiff_L2_16u_C1MR", qvliNormDiff_L2_16u_C1MR);
    normDiff<float>("NormDiff_Inf_32f_C1MR", qvliNormDiff_Inf_32f_C1MR);
    normDiff<float>("NormDiff_L1_32f_C1MR", qvliNormDiff_L1_32f_C1MR);
    normDiff<float>("NormDiff_L2_32f_C1MR", qvliNormDiff_L2_32f_C1MR);
});
