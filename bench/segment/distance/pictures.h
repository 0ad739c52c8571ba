// The masks that distance transforms and inpainting are measured on.
#pragma once

#include "measure.h"

namespace qvl::bench {

// 255 where inMask(x, y, a byte of noise) holds, else 0.
template <class InMask>
Picture<uint8_t> maskOf(QvlSize size, InMask inMask) {
    Picture<uint8_t> mask(size);
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            uint8_t& pixel = mask.pixels[size_t(y) * size.width + x];
            pixel = inMask(x, y, pixel) ? 255 : 0;
        }
    }
    return mask;
}

// Objects that cover half of the picture.
inline Picture<uint8_t> blobs(QvlSize size) {
    return maskOf(size,
                  [](int x, int y, int) { return std::sin(x / 23.0 + y / 71.0) + std::sin(y / 19.0) > 0; });
}
// One pixel of 256 is 0.
inline Picture<uint8_t> points(QvlSize size) {
    return maskOf(size, [](int, int, int noise) { return noise != 0; });
}
// Every second pixel is 0, at random.
inline Picture<uint8_t> noise(QvlSize size) {
    return maskOf(size, [](int, int, int value) { return value < 128; });
}
// Slanted lines, three pixels wide, that cover 5 % of the picture.
inline Picture<uint8_t> scratches(QvlSize size) {
    return maskOf(size, [](int x, int y, int) { return (x + y / 3) % 60 < 3; });
}

// Calls measureOn(name of the mask, size, function that makes it) for the usual masks and sizes.
template <class MeasureOn>
void forEachMask(MeasureOn measureOn) {
    for (const QvlSize size : {QvlSize{61, 47}, small, QvlSize{637, 480}, large})
        measureOn("blobs", size, blobs);
    measureOn("points", small, points);
    measureOn("noise", small, noise);
}

}  // namespace qvl::bench
