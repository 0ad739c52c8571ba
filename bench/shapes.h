// A drawn picture with edges, corners and flat areas, for operations whose time depends on what they see.
// Real photographs give other times.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "measure.h"

namespace qvl::bench {

// Overlapping discs and rectangles of random grey levels, with noise on them, all slightly blurred. Values
// lie from 0 to 255 in every type, and the number of shapes grows with the area.
template <class T = uint8_t>
Picture<T> shapes(QvlSize size) {
    const int width = size.width, height = size.height;
    Random random;

    std::vector<int> scene(size_t(width) * height, 128);
    const auto at = [&](int x, int y) -> int& {
        return scene[size_t(std::clamp(y, 0, height - 1)) * width + std::clamp(x, 0, width - 1)];
    };
    for (size_t shape = 0; shape <= scene.size() / 1500; ++shape) {
        const int centreX = random.below(width), centreY = random.below(height),
                  grey = 20 + random.below(216);
        const bool disc = shape % 2;
        const int reachX = 4 + random.below(40), reachY = disc ? reachX : 4 + random.below(40);
        for (int y = -reachY; y <= reachY; ++y) {
            for (int x = -reachX; x <= reachX; ++x) {
                if (!disc || x * x + y * y <= reachX * reachX) at(centreX + x, centreY + y) = grey;
            }
        }
    }
    for (int& value : scene) value += random.below(41) - 20;

    Picture<T> picture(size);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const auto smoothedRow = [&](int row) {
                return at(x - 1, row) + 2 * at(x, row) + at(x + 1, row);
            };
            const int sum = smoothedRow(y - 1) + 2 * smoothedRow(y) + smoothedRow(y + 1);
            picture.pixels[size_t(y) * width + x] = static_cast<T>(sum / 16);
        }
    }
    return picture;
}

}  // namespace qvl::bench
