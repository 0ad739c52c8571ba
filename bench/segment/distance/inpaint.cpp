/*
 * Benchmarks inpainting of scratches with one and three channels, two methods and two sizes. The
 * distances to the mask are computed once by fast marching, as the initialiser needs them; each
 * run then sets up the state afresh and fills the picture.
 */
#include "segment/distance/pictures.h"

using namespace qvl::bench;

// The initialiser and one run.
static void measureInpaint(int channels, int32_t method, QvlSize size) {
    const std::string name = "Inpaint_8u_C" + std::to_string(channels) + "R/method" + std::to_string(method);
    measure(name, size, [=] {
        Picture<uint8_t> mask = scratches(size), src(size, channels), dst(size, channels);
        Picture<float> distance(size);
        int32_t stateBytes = 0, bytes = 0;
        qvliFastMarchingGetBufferSize_8u32f_C1R(size, &bytes);
        std::vector<uint8_t> buffer(bytes);
        qvliFastMarching_8u32f_C1R(mask.data(), mask.step(), distance.data(), distance.step(), size, 0,
                                   buffer.data());

        const float radius = 3;
        qvliInpaintGetSize(mask.data(), mask.step(), size, radius, method, channels, &stateBytes, &bytes);
        // The marching is finished, so its buffer can be resized for inpainting; bytes now holds
        // the new size.
        buffer.resize(bytes);
        // Anything but 1 selects the three-channel functions, so channels must be 1 or 3 to match
        // the pictures made above.
        const auto init = channels == 1 ? qvliInpaintInit_8u_C1R : qvliInpaintInit_8u_C3R;
        const auto run = channels == 1 ? qvliInpaint_8u_C1R : qvliInpaint_8u_C3R;
        return [=, stateBuffer = std::vector<uint8_t>(stateBytes)]() mutable {
            // The state is set up in the closure's own stateBuffer on each run, so no pointer from
            // an earlier place is kept.
            QvlInpaintState* state = nullptr;
            init(&state, distance.data(), distance.step(), mask.data(), mask.step(), size, radius, method,
                 stateBuffer.data(), buffer.data());
            return run(src.data(), src.step(), dst.data(), dst.step(), size, state, buffer.data());
        };
    });
}

static const bool added = add([] {
    for (const int channels : {1, 3}) {
        for (const int32_t method : {QVL_INPAINT_ALONG_FRONT_NORMAL, QVL_INPAINT_ALONG_ISOPHOTES}) {
            for (const QvlSize size : {QvlSize{61, 47}, small}) measureInpaint(channels, method, size);
        }
    }
});
