/*
 * Benchmarks the correction of lens distortion in two forms: directly on pictures, and as the
 * making of coordinate maps that a later remapping could use. Both describe the camera relative to
 * the picture size, so the distortion has the same shape at every size.
 */
#include "measure.h"

using namespace qvl::bench;

// A barrel distortion: every position lies inside, which is the most work.
template <class T, class Call>
static void undistort(const char* name, Call function, int channels) {
    for (const QvlSize size : {small, QvlSize{61, 45}}) {
        measure(name, size, [=] {
            return [=, src = Picture<T>(size, channels), dst = Picture<T>(size, channels)]() mutable {
                const float w = size.width, h = size.height;
                // The width serves as both focal lengths and the centre is the middle. With the
                // usual radial model, the middle of the left edge has r * r = 0.25 and a factor of
                // 1 - 0.0625 + 0.004375, about 0.942. At width 61 it is therefore read from about
                // x = 1.8, inside the source.
                return function(src.data(), src.step(), dst.data(), dst.step(), size, w, w, w / 2, h / 2,
                                -0.25f, 0.07f, nullptr);
            };
        });
    }
}

// One value is used for both tangential coefficients; 0 leaves the radial part alone.
static void maps(const char* name, float tangential) {
    for (const QvlSize size : {small, large}) {
        measure(name, size, [=] {
            return [=, x = Picture<float>(size), y = Picture<float>(size)]() mutable {
                const float w = size.width, h = size.height;
                return qvliCreateMapCameraUndistort_32f_C1R(x.data(), x.step(), y.data(), y.step(), size, w,
                                                            w, w / 2, h / 2, -0.25f, 0.07f, tangential,
                                                            tangential, nullptr);
            };
        });
    }
}

static const bool added = add([] {
    undistort<uint8_t>("UndistortRadial_8u_C1R", qvliUndistortRadial_8u_C1R, 1);
    undistort<uint8_t>("UndistortRadial_8u_C3R", qvliUndistortRadial_8u_C3R, 3);
    undistort<uint16_t>("UndistortRadial_16u_C1R", qvliUndistortRadial_16u_C1R, 1);
    undistort<float>("UndistortRadial_32f_C1R", qvliUndistortRadial_32f_C1R, 1);
    undistort<float>("UndistortRadial_32f_C3R", qvliUndistortRadial_32f_C3R, 3);
    maps("CreateMapCameraUndistort_32f_C1R/radial", 0);
    maps("CreateMapCameraUndistort_32f_C1R/tangential", 0.001f);
});
