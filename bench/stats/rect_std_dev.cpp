/*
 * Times the standard deviation within a rectangle at each pixel, computed from an integral and an
 * integral of squares, upright and tilted. The integer forms take a scale factor as a last
 * argument, which the pack passes on; for the float forms the pack is empty.
 */
#include "measure.h"

using namespace qvl::bench;

// The time does not depend on the values, so noise stands in for the integrals.
template <class Sum, class Sqr, class Dst, class Call, class... Scale>
static void rectStdDev(const char* name, Call function, Scale... scaleFactor) {
    for (const QvlSize size : {small, QvlSize{31, 31}}) {
        // A tilted rectangle reaches its height of 20 to the left of its corner, so x = 20 keeps
        // it from going below column 0.
        const QvlRect rect{20, 0, 20, 20};
        // Offsets go up to 20 + 20 = 40 to the right, and when tilted also downwards, so 60 extra
        // columns and rows hold them for the last pixel too.
        const QvlSize integral{size.width + 60, size.height + 60};
        measure(name, size, [=] {
            return [=, src = Picture<Sum>(integral), sqr = Picture<Sqr>(integral),
                    dst = Picture<Dst>(size)]() mutable {
                return function(src.data(), src.step(), sqr.data(), sqr.step(), dst.data(), dst.step(), size,
                                rect, scaleFactor...);
            };
        });
    }
}

static const bool added = add([] {
    rectStdDev<float, double, float>("RectStdDev_32f_C1R", qvliRectStdDev_32f_C1R);
    rectStdDev<int32_t, double, float>("RectStdDev_32s32f_C1R", qvliRectStdDev_32s32f_C1R);
    rectStdDev<int32_t, int32_t, int32_t>("RectStdDev_32s_C1RSfs", qvliRectStdDev_32s_C1RSfs, -4);
    rectStdDev<float, double, float>("TiltedRectStdDev_32f_C1R", qvliTiltedRectStdDev_32f_C1R);
    rectStdDev<int32_t, double, float>("TiltedRectStdDev_32s32f_C1R", qvliTiltedRectStdDev_32s32f_C1R);
    rectStdDev<int32_t, int32_t, int32_t>("TiltedRectStdDev_32s_C1RSfs", qvliTiltedRectStdDev_32s_C1RSfs, -4);
});
