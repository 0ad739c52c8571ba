// Masks for the tests of distances and inpainting.
#pragma once

#include <cmath>

#include "support/image.h"

namespace qvl::test {

// On average one pixel of `oneIn` is 0; the others have any other value.
inline Image<uint8_t> scatteredZeros(QvlSize size, Random& random, int64_t oneIn) {
    Image<uint8_t> mask(size.width, size.height);
    mask.assign([&](int64_t, int64_t, int64_t) { return random(1, oneIn) == 1 ? 0 : random(1, 255); });
    return mask;
}

// Discs of pixels other than 0, which may overlap and may be cut by the edge.
inline Image<uint8_t> discs(QvlSize size, Random& random, int64_t count, int64_t largestRadius) {
    Image<uint8_t> mask(size.width, size.height);
    mask.assign([](int64_t, int64_t, int64_t) { return 0; });
    for (int64_t i = 0; i < count; ++i) {
        const int64_t cx = random(0, size.width - 1), cy = random(0, size.height - 1);
        const int64_t radius = random(0, largestRadius);
        mask.assign([&](int64_t x, int64_t y, int64_t) {
            return std::hypot(x - cx, y - cy) <= radius ? random(1, 255) : mask.at(x, y);
        });
    }
    return mask;
}

}  // namespace qvl::test
