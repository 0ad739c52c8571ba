/*
 * Times qvliBoundSegments_8u_C1IR in place, for two norms and two sizes, on labels that are built
 * once and then carry over from call to call.
 */
#include "measure.h"

using namespace qvl::bench;

static const bool added = add([] {
    for (const QvlNorm norm : {QVL_NORM_L1, QVL_NORM_INF}) {
        for (const QvlSize size : {small, large}) {
            const std::string name =
                norm == QVL_NORM_L1 ? "BoundSegments_8u_C1IR/4" : "BoundSegments_8u_C1IR/8";
            measure(name, size, [=] {
                Picture<uint8_t> labels(size);
                for (int y = 0; y < size.height; ++y) {
                    for (int x = 0; x < size.width; ++x) {
                        // Blocks of 30 x 20 pixels: x = 65, y = 45 gives 2 + 6 = 8. Labels stop at
                        // 49, which keeps them apart from the 255 passed below.
                        labels.data()[y * size.width + x] = static_cast<uint8_t>((x / 30 + y / 20 * 3) % 50);
                    }
                }
                return [=]() mutable {
                    return qvliBoundSegments_8u_C1IR(labels.data(), labels.step(), size, 255, norm);
                };
            });
        }
    }
});
