#include "measure.h"

using namespace qvl::bench;

static const bool added = add([] {
    // Single pixels to large ones: regions as a threshold leaves them, and noise.
    for (const int cell : {1, 16}) {
        for (const QvlSize size : {small, large}) {
            const std::string name = "LabelMarkers_8u_C1IR/cells of " + std::to_string(cell);
            measure(name, size, [=] {
                Picture<uint8_t> noise(size), markers(size);
                for (int y = 0; y < size.height; ++y) {
                    for (int x = 0; x < size.width; ++x) {
                        markers.data()[y * size.width + x] =
                            noise.data()[y / cell * size.width + x / cell] > 128 ? 1 : 0;
                    }
                }
                int32_t bytes = 0;
                qvliLabelMarkersGetBufferSize_8u_C1R(size, &bytes);
                return [=, buffer = std::vector<uint8_t>(bytes)]() mutable {
                    int32_t number = 0;
                    return qvliLabelMarkers_8u_C1IR(markers.data(), markers.step(), size, 1, 254, QVL_NORM_L1,
                                                    &number, buffer.data());
                };
            });
        }
    }
});
