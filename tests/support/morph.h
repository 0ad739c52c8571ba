// What flat morphology computes, said plainly.
#pragma once

#include <algorithm>
#include <limits>
#include <vector>

#include "support/border.h"
#include "support/image.h"

namespace qvl::test {

struct Mask {
    int width, height;
    std::vector<uint8_t> bytes;

    template <class IsSet>
    Mask(int w, int h, IsSet isSet) : width(w), height(h) {
        for (int j = 0; j < h; ++j) {
            for (int i = 0; i < w; ++i) bytes.push_back(isSet(i, j) ? 1 + i : 0);
        }
    }
    bool has(int i, int j) const { return bytes[j * width + i] != 0; }
    // By 180 degrees about its anchor, which is then the middle of an odd mask.
    Mask turned() const {
        return {width | 1, height | 1,
                [&](int i, int j) { return i < width && j < height && has(width - 1 - i, height - 1 - j); }};
    }
    QvlSize size() const { return {width, height}; }
    QvlSizeL sizeL() const { return {width, height}; }
};

// What dilation and erosion give at (x, y). Where nothing but a neutral border lies under the mask, the value
// that loses remains.
template <class T>
T extremeUnder(const Mask& mask, const Image<T>& src, QvlBorderType code, const T* value, bool dilates,
               int64_t x, int64_t y, int64_t c) {
    if (std::count(mask.bytes.begin(), mask.bytes.end(), 0) == mask.width * mask.height)
        return src.at(x, y, c);
    const QvlBorderType kind = (code & 15) == QVL_BORDER_NEUTRAL ? QVL_BORDER_CONSTANT : code & 15;
    T best = dilates ? std::numeric_limits<T>::lowest() : std::numeric_limits<T>::max();
    for (int j = 0; j < mask.height; ++j) {
        const auto sy =
            borderSource(y + j - (mask.height - 1) / 2, src.height(), kind, code & 0x10, code & 0x20);
        for (int i = 0; i < mask.width; ++i) {
            if (!mask.has(i, j)) continue;
            const auto sx =
                borderSource(x + i - (mask.width - 1) / 2, src.width(), kind, code & 0x40, code & 0x80);
            if (!(sx && sy) && (code & 15) == QVL_BORDER_NEUTRAL) continue;
            const T pixel = sx && sy ? src.at(*sx, *sy, c) : value[c];
            best = dilates ? std::max(best, pixel) : std::min(best, pixel);
        }
    }
    return best;
}

// Bit `at` of a row, also before its first byte.
inline bool bit(const Image<uint8_t>& image, int64_t at, int64_t y) {
    return image.at(at >> 3, y) >> (at & 7) & 1;
}

}  // namespace qvl::test
