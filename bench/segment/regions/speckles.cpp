#include "measure.h"
#include "shapes.h"

using namespace qvl::bench;

// Noise leaves runs of one or two pixels. The time includes a copy of the picture, which the call changes.
template <class T, class Call>
static void inShapes(const std::string& name, Call markSpeckles) {
    measure(name + "/shapes", small, [=] {
        int32_t bytes = 0;
        qvliMarkSpecklesGetBufferSize(small, QVL_8U, 1, &bytes);
        return [=, original = shapes<T>(small), image = Picture<T>(small),
                buffer = std::vector<uint8_t>(bytes)]() mutable {
            image.pixels = original.pixels;
            return markSpeckles(image.data(), image.step(), small, 0, 20, 2, QVL_NORM_L1, buffer.data());
        };
    });
}

static const bool added = add([] {
    inShapes<uint8_t>("MarkSpeckles_8u_C1IR", qvliMarkSpeckles_8u_C1IR);
    inShapes<int16_t>("MarkSpeckles_16s_C1IR", qvliMarkSpeckles_16s_C1IR);
    inShapes<float>("MarkSpeckles_32f_C1IR", qvliMarkSpeckles_32f_C1IR);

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
