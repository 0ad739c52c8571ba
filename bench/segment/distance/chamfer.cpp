/*
 * Benchmarks distance transforms that add up step costs over a 3 x 3 or 5 x 5 neighbourhood, on
 * the common set of masks. For every mask and size a case is made whose source is built
 * beforehand, so that a run consists of the transform alone.
 */
#include <array>

#include "segment/distance/pictures.h"

using namespace qvl::bench;

// T is the type of the distances and Metric that of the costs; the source is a byte mask in every
// case.
template <class T, class Metric, class Transform>
static void measureChamfer(const std::string& name, Transform transform, std::array<Metric, 3> metrics) {
    forEachMask([=](const char* maskName, QvlSize size, auto makeMask) {
        measure("DistanceTransform_" + name + "/" + maskName, size, [=] {
            return [=, src = makeMask(size), dst = Picture<T>(size)]() mutable {
                return transform(src.data(), src.step(), dst.data(), dst.step(), size, metrics.data());
            };
        });
    });
}

static const bool added = add([] {
    // Two costs are enough for 3 x 3; the third element of the array is then 0.
    measureChamfer<uint8_t, int32_t>("3x3_8u_C1R", qvliDistanceTransform_3x3_8u_C1R, {2, 3});
    measureChamfer<uint8_t, int32_t>("5x5_8u_C1R", qvliDistanceTransform_5x5_8u_C1R, {5, 7, 11});
    measureChamfer<uint16_t, int32_t>("3x3_8u16u_C1R", qvliDistanceTransform_3x3_8u16u_C1R, {2, 3});
    measureChamfer<uint16_t, int32_t>("5x5_8u16u_C1R", qvliDistanceTransform_5x5_8u16u_C1R, {5, 7, 11});
    // Here the third cost is the smallest, whereas 5, 7, 11 rise in order.
    measureChamfer<uint16_t, int32_t>("5x5_8u16u_C1R/irregular", qvliDistanceTransform_5x5_8u16u_C1R,
                                      {10, 19, 5});
    measureChamfer<float, float>("3x3_8u32f_C1R", qvliDistanceTransform_3x3_8u32f_C1R, {0.955f, 1.3693f});
    measureChamfer<float, float>("5x5_8u32f_C1R", qvliDistanceTransform_5x5_8u32f_C1R, {1, 1.4f, 2.1969f});
});
