/*
 * Times the reduction of three-channel gradients to one channel, for three pixel types under three
 * norms.
 */
#include "measure.h"

using namespace qvl::bench;

template <class T, class Call>
static void toGray(const std::string& name, Call function) {
    for (const QvlNorm norm : {QVL_NORM_INF, QVL_NORM_L1, QVL_NORM_L2}) {
        // The name ends in the numeric value of the norm, which keeps the three benchmarks of a
        // type apart.
        measure(name + "/" + std::to_string(norm), small, [=] {
            return [=, src = Picture<T>(small, 3), dst = Picture<T>(small)]() mutable {
                return function(src.data(), src.step(), dst.data(), dst.step(), small, norm);
            };
        });
    }
}

static const bool added = add([] {
    toGray<uint8_t>("GradientColorToGray_8u_C3C1R", qvliGradientColorToGray_8u_C3C1R);
    toGray<uint16_t>("GradientColorToGray_16u_C3C1R", qvliGradientColorToGray_16u_C3C1R);
    toGray<float>("GradientColorToGray_32f_C3C1R", qvliGradientColorToGray_32f_C3C1R);
});
