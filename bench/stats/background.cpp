/*
 * Times foreground detection against a model held in a state buffer. The order is fixed: ask for
 * the size, allocate, initialise, then call. The inner lambda works on its own copy of the state.
 */
#include "measure.h"

using namespace qvl::bench;

// A still picture with noise; every fourth frame is darker and so partly shadow, partly foreground.
static void foreground(QvlSize size) {
    measure("FGMMForeground_8u_C3R", size, [=] {
        std::vector<Picture<uint8_t>> frames(4, Picture<uint8_t>(size, 3));
        for (int i = 0; i < 4; ++i) {
            // p >> 4 is 0 to 15, so frame 0 holds 120 to 127, frame 2 holds 120 to 142 and frame 3
            // holds 40 to 70.
            for (uint8_t& p : frames[i].pixels) p = uint8_t((i == 3 ? 40 : 120) + (p >> 4) * (i + 1) / 2);
        }
        const QvlFgmmModel model = {200, 4, 225, 4, 1125, 16, 0.9f, 9, 0.05f, 127, 1, 0.5f};
        int32_t bytes = 0;
        qvliFGMMGetBufferSize_8u_C3R(size, 4, &bytes);
        std::vector<uint8_t> state(bytes);
        qvliFGMMInit_8u_C3R(size, 4, &model, state.data());
        return [=, mask = Picture<uint8_t>(size), count = 0]() mutable {
            // count is raised first, so the frames come as 1, 2, 3, 0 and the dark one is third.
            Picture<uint8_t>& frame = frames[++count % 4];
            return qvliFGMMForeground_8u_C3R(frame.data(), frame.step(), mask.data(), mask.step(), size,
                                             state.data(), nullptr, -1);
        };
    });
}

static const bool added = add([] {
    foreground(small);
    foreground({1920, 1080});
});
