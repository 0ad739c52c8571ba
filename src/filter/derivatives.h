// First derivatives of an image, not scaled.
#pragma once

#include <cstdint>

#include "image/border.h"

namespace qvl {

// The two formulas of a derivative kernel: one along its direction, the other across it. v(i): the value i
// steps to the right or down.
template <int taps>
struct Sobel;

template <>
struct Sobel<3> {
    static constexpr int taps = 3;
    static auto difference(auto v) { return v(1) - v(-1); }
    static auto smooth(auto v) { return 2 * v(0) + (v(-1) + v(1)); }
};

template <>
struct Sobel<5> {
    static constexpr int taps = 5;
    static auto difference(auto v) { return 2 * (v(1) - v(-1)) + (v(2) - v(-2)); }
    static auto smooth(auto v) { return (6 * v(0) + (v(-2) + v(2))) + 4 * (v(-1) + v(1)); }
};

struct Scharr {
    static constexpr int taps = 3;
    static auto difference(auto v) { return v(1) - v(-1); }
    static auto smooth(auto v) { return 10 * v(0) + 3 * (v(-1) + v(1)); }
};

// Writes row y of both derivatives: dx, right minus left, and dy, bottom minus top. Value is int16_t for
// bytes, whose sums it holds exactly, and float for floats.
template <class Kernel, class Src, class Value>
void differentiateRow(View<const Src> src, Size size, Border border, Src borderValue, int64_t y, Value* dx,
                      Value* dy) {
    constexpr int taps = Kernel::taps, reach = taps / 2;
    constexpr int64_t blockSize = 512, stride = blockSize + 2 * reach;
    Axis across = border.across(size.width), down = border.down(size.height);
    across.reflectsIntoMemory = down.reflectsIntoMemory = false;

    Src cells[taps * stride];                  // a block of the row and what its kernels reach
    Value smooth[stride], difference[stride];  // of the columns of cells
    for (int64_t x0 = 0; x0 < size.width; x0 += blockSize) {
        const int64_t n = std::min(blockSize, size.width - x0);
        copyExtended(src, across, down, x0 - reach, y - reach, View{cells, sizeof(Src) * stride},
                     {n + 2 * reach, taps}, borderValue);
        for (int64_t x = 0; x < n + 2 * reach; ++x) {
            const auto column = [&](int step) { return +cells[(reach + step) * stride + x]; };
            smooth[x] = Kernel::smooth(column);
            difference[x] = Kernel::difference(column);
        }
        for (int64_t x = 0; x < n; ++x) {
            dx[x0 + x] = Kernel::difference([&](int step) { return +smooth[x + reach + step]; });
            dy[x0 + x] = Kernel::smooth([&](int step) { return +difference[x + reach + step]; });
        }
    }
}

// What functions that take derivatives of an image report for them in the size of their work buffer.
// differentiateRow needs none of it.
template <class Src>
constexpr Bytes derivativesSize(Size size, int taps) {
    const int reach = taps / 2, tileRows = taps == 3 ? 3 : 7;
    const Bytes tile = (Bytes(std::max(size.width, size.height)) + 2 * reach) * (tileRows * sizeof(Src));
    if (sizeof(Src) == 1) return tile.roundedUp(32) + 32;
    const Bytes strips = (Bytes(size.width) + size.height) * (2 * reach * sizeof(Src));
    const Bytes floatRow = Bytes(size.width) * sizeof(float);
    return tile.roundedUp(32) + strips.roundedUp(32) + floatRow.roundedUp(32) * (2 * reach) + 32;
}

}  // namespace qvl
