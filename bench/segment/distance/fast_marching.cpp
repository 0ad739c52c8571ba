/*
 * Benchmarks the fast marching distance on the common masks and on scratches, each with radius 0
 * and with radius 5, the latter marked as band in the name. The work buffer is sized once per case
 * and kept by the closure.
 */
#include "segment/distance/pictures.h"

using namespace qvl::bench;

static void measureMarching(const std::string& maskName, QvlSize size,
                            Picture<uint8_t> (*makeMask)(QvlSize)) {
    for (const float radius : {0.0f, 5.0f}) {
        measure("FastMarching_8u32f_C1R/" + maskName + (radius > 0 ? "/band" : ""), size, [=] {
            int32_t bytes = 0;
            qvliFastMarchingGetBufferSize_8u32f_C1R(size, &bytes);
            return [=, src = makeMask(size), dst = Picture<float>(size),
                    buffer = std::vector<uint8_t>(bytes)]() mutable {
                return qvliFastMarching_8u32f_C1R(src.data(), src.step(), dst.data(), dst.step(), size,
                                                  radius, buffer.data());
            };
        });
    }
}

static const bool added = add([] {
    forEachMask(measureMarching);
    // Added by hand, since forEachMask does not include the scratches.
    measureMarching("scratches", small, scratches);
});
