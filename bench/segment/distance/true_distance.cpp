#include "segment/distance/pictures.h"

using namespace qvl::bench;

static const bool added = add([] {
    forEachMask([](const std::string& maskName, QvlSize size, auto makeMask) {
        measure("TrueDistanceTransform_8u32f_C1R/" + maskName, size, [=] {
            int32_t bytes = 0;
            qvliTrueDistanceTransformGetBufferSize_8u32f_C1R(size, &bytes);
            return [=, src = makeMask(size), dst = Picture<float>(size),
                    buffer = std::vector<uint8_t>(bytes)]() mutable {
                return qvliTrueDistanceTransform_8u32f_C1R(src.data(), src.step(), dst.data(), dst.step(),
                                                           size, buffer.data());
            };
        });
    });
});
