// A plain reference for flat morphology.
#pragma once

#include <algorithm>
#include <limits>
#include <vector>

#include "support/border.h"
#include "support/image.h"

namespace qvl::test {

// 0 stands for no kind: all four sides are in memory.
inline constexpr QvlBorderType borderKinds[] = {QVL_BORDER_REPLICATE, QVL_BORDER_MIRROR, QVL_BORDER_NEUTRAL,
                                                QVL_BORDER_CONSTANT, 0};
inline constexpr QvlBorderType bitBorderKinds[] = {QVL_BORDER_REPLICATE, QVL_BORDER_NEUTRAL,
                                                   QVL_BORDER_CONSTANT, 0};

// A structuring element. Its set bytes have different values, as any but 0 must count.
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
    // Rotated by 180 degrees about its anchor. Even sizes grow by one, so that the anchor is the middle.
    Mask turned() const {
        return {width | 1, height | 1,
                [&](int i, int j) { return i < width && j < height && has(width - 1 - i, height - 1 - j); }};
    }
    QvlSize size() const { return {width, height}; }
    QvlSizeL sizeL() const { return {width, height}; }
};

// What dilation and erosion give at (x, y). Where nothing but a neutral border lies under the mask, the
// result is the lowest value of T for dilation and the highest for erosion.
template <class T>
T extremeUnder(const Mask& mask, const Image<T>& src, QvlBorderType code, const T* value, bool dilates,
               int64_t x, int64_t y, int64_t c) {
    if (std::count(mask.bytes.begin(), mask.bytes.end(), 0) == mask.width * mask.height)
        return src.at(x, y, c);
    const bool neutral = Border{code}.kind() == QVL_BORDER_NEUTRAL;
    const QvlBorderType kind = neutral ? QVL_BORDER_CONSTANT : Border{code}.kind();
    T best = dilates ? std::numeric_limits<T>::lowest() : std::numeric_limits<T>::max();
    for (int j = 0; j < mask.height; ++j) {
        const auto sy = borderSource(y + j - (mask.height - 1) / 2, src.height(), kind,
                                     code & QVL_BORDER_TOP_IN_MEMORY, code & QVL_BORDER_BOTTOM_IN_MEMORY);
        for (int i = 0; i < mask.width; ++i) {
            if (!mask.has(i, j)) continue;
            const auto sx = borderSource(x + i - (mask.width - 1) / 2, src.width(), kind,
                                         code & QVL_BORDER_LEFT_IN_MEMORY, code & QVL_BORDER_RIGHT_IN_MEMORY);
            if (!(sx && sy) && neutral) continue;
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
