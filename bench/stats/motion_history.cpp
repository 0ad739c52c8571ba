#include "measure.h"

using namespace qvl::bench;

// Compared with copying the history.
static const bool added = add([] {
    for (const QvlSize size : {small, large}) {
        measure(
            "UpdateMotionHistory_8u32f_C1IR", size, size_t(size.width) * size.height * sizeof(float), [=] {
                return [=, silhouette = Picture<uint8_t>(size), history = Picture<float>(size)]() mutable {
                    return qvliUpdateMotionHistory_8u32f_C1IR(silhouette.data(), silhouette.step(),
                                                              history.data(), history.step(), size, 200, 100);
                };
            });
    }
});
