/*
 * Times Canny edge detection, both from an image and from derivatives computed beforehand. The
 * helpers hand measure() a function that asks the library for the buffer size, makes the pictures
 * and returns a closure that owns them, so the setup stays outside the timed part. The
 * registrations run while the program starts, through the initializer of added.
 */
#include "measure.h"
#include "shapes.h"

using namespace qvl::bench;

static void measureFromImage(const std::string& name, QvlSize size, bool noise, QvlMaskSize mask,
                             QvlCannyNorm norm) {
    measure("CannyBorder_8u_C1R/" + name + (noise ? "/noise" : "/shapes"), size, [=] {
        int32_t bytes = 0;
        qvliCannyBorderGetSize(size, QVL_FILTER_SOBEL, mask, 0, &bytes);
        // In noise most edges are then found by the hysteresis, which is the worst case.
        const float low = mask == QVL_MASK_3X3 ? 50 : 600, high = noise ? 14 * low : 3 * low;
        // The thresholds come out as 50 and 150 on shapes or 50 and 700 in noise for 3x3, and as
        // 600 and 1800 or 600 and 8400 for 5x5.
        return [=, src = noise ? Picture<uint8_t>(size) : shapes(size), dst = Picture<uint8_t>(size),
                buffer = std::vector<uint8_t>(bytes)]() mutable {
            return qvliCannyBorder_8u_C1R(src.data(), src.step(), dst.data(), dst.step(), size,
                                          QVL_FILTER_SOBEL, mask, QVL_BORDER_REPLICATE, 0, low, high, norm,
                                          buffer.data());
        };
    });
}

template <class T, class Canny>
static void measureFromDerivatives(const std::string& name, Canny canny) {
    measure(name + "/shapes", small, [=] {
        // Two extra rows give the first and last output rows a neighbour above and below: output
        // row y is centred on row y + 1 of p. The last index, 307199, reads up to p[307199 +
        // 1280], which is the last of the 640 * 482 pixels.
        const std::vector<T> p = shapes<T>({small.width, small.height + 2}).pixels;
        Picture<T> dx(small), dy(small);
        for (size_t i = 0, below = small.width; i < dx.pixels.size(); ++i) {
            // In the first and last column one neighbour comes from the adjacent row: i = 0 gives
            // p[641] - p[639].
            dx.pixels[i] = p[i + below + 1] - p[i + below - 1];
            dy.pixels[i] = p[i + 2 * below] - p[i];
        }
        int32_t bytes = 0;
        qvliCannyGetSize(small, &bytes);
        return [=, dst = Picture<uint8_t>(small), buffer = std::vector<uint8_t>(bytes)]() mutable {
            return canny(dx.data(), dx.step(), dy.data(), dy.step(), dst.data(), dst.step(), small, 16, 48,
                         buffer.data());
        };
    });
}

static const bool added = add([] {
    for (const bool noise : {false, true}) {
        for (const QvlSize size : {small, QvlSize{61, 61}})
            measureFromImage("3x3/L1", size, noise, QVL_MASK_3X3, QVL_CANNY_NORM_L1);
        measureFromImage("3x3/L2", small, noise, QVL_MASK_3X3, QVL_CANNY_NORM_L2);
        measureFromImage("5x5/L1", small, noise, QVL_MASK_5X5, QVL_CANNY_NORM_L1);
    }
    measureFromDerivatives<int16_t>("Canny_16s8u_C1R", qvliCanny_16s8u_C1R);
    measureFromDerivatives<float>("Canny_32f8u_C1R", qvliCanny_32f8u_C1R);
});
