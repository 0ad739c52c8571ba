#include "measure.h"

using namespace qvl::bench;

// From the first pixel to every pixel of the last column: as many samples as the picture has pixels.
template <class T, class Call>
static void fan(const char* name, Call function, int channels) {
    measure(name, small, [=] {
        return [=, src = Picture<T>(small, channels),
                line = Picture<T>({small.width, 1}, channels)]() mutable {
            QvlStatus status = QVL_OK;
            for (int y = 0; y < small.height; ++y) {
                status |= function(src.data(), src.step(), small, line.data(), {0, 0}, {small.width - 1, y});
            }
            return status;
        };
    });
}

static const bool added = add([] {
    fan<uint8_t>("SampleLine_8u_C1R", qvliSampleLine_8u_C1R, 1);
    fan<float>("SampleLine_32f_C3R", qvliSampleLine_32f_C3R, 3);
});
