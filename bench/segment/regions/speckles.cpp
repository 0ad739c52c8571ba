#include "measure.h"

using namespace qvl::bench;

static const bool added = add([] {
    // A disparity map: surfaces of 32 x 32 pixels with noise of one step on them, in which one pixel of 64 is
    // wrong.
    for (const QvlSize size : {small, large}) {
        measure("MarkSpeckles_16s_C1IR", size, [=] {
            Picture<int16_t> noise(size), image(size);
            for (int y = 0; y < size.height; ++y) {
                for (int x = 0; x < size.width; ++x) {
                    const int v = noise.data()[y * size.width + x];
                    image.data()[y * size.width + x] =
                        static_cast<int16_t>(v < 4 ? 4000 : 100 * (x / 32 % 2 + y / 32 % 2) + v % 2);
                }
            }
            int32_t bytes = 0;
            qvliMarkSpecklesGetBufferSize(size, QVL_16S, 1, &bytes);
            return [=, buffer = std::vector<uint8_t>(bytes)]() mutable {
                return qvliMarkSpeckles_16s_C1IR(image.data(), image.step(), size, -1, 20, 1, QVL_NORM_L1,
                                                 buffer.data());
            };
        });
    }
});
