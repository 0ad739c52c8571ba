// The picture on which regions are grown from markers, and how such a call is timed.
#pragma once

#include <cmath>

#include "measure.h"

namespace qvl::bench {

// Shaded shapes with the little noise that smoothing leaves in a photograph.
template <class T>
Picture<T> relief(QvlSize size, int channels = 1) {
    Picture<T> picture(size, channels);
    for (size_t i = 0; i < picture.pixels.size(); ++i) {
        const size_t p = i / channels, x = p % size.width, y = p / size.width;
        const double hills = std::sin(x * 0.11) * std::cos(y * 0.07) + std::sin((x + 2 * y) * 0.031);
        picture.pixels[i] = static_cast<T>((hills > 0 ? 150 : 80) + 20 * hills + int(picture.pixels[i]) % 4);
    }
    return picture;
}

// One seed in every block of 32 x 32.
template <class Label>
Picture<Label> seeds(QvlSize size) {
    Picture<Label> picture(size);
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            const bool isSeed = x % 32 == 16 && y % 32 == 16;
            picture.pixels[size_t(y) * size.width + x] = isSeed ? 1 + (x / 32 + 7 * (y / 32)) % 250 : 0;
        }
    }
    return picture;
}

template <class T, class Label, class Call, class GetSize>
void measureOnRelief(const std::string& name, Call function, GetSize getSize, QvlNorm norm, int flag,
                     int channels = 1) {
    measure(name, small, [=] {
        int32_t bytes = 0;
        getSize(small, &bytes);
        return [=, src = relief<T>(small, channels), markers = seeds<Label>(small),
                labels = seeds<Label>(small), buffer = std::vector<uint8_t>(bytes)]() mutable {
            labels.pixels = markers.pixels;
            return function(src.data(), src.step(), labels.data(), labels.step(), small, norm, flag,
                            buffer.data());
        };
    });
}

}  // namespace qvl::bench
