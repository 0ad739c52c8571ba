// A plain reference for linear filters.
#pragma once

#include "support/border.h"
#include "support/image.h"

namespace qvl::test {

// The border of a filtered image: the code, the constant, and whether a vertical or horizontal reflection on
// an image smaller than the kernel may land in the memory beyond it.
struct FilterBorder {
    QvlBorderType code;
    double constant = 0;
    bool downIntoMemory = true, acrossIntoMemory = true;
};

// The value that a filter sees at (x, y), which may lie outside the image.
template <class T>
double pixelAt(const Image<T>& src, int64_t x, int64_t y, int64_t c, const FilterBorder& border) {
    const QvlBorderType kind = Border{border.code}.kind();
    const auto inMemory = [&](QvlBorderType side) { return (border.code & side) != 0; };
    const auto sx = borderSource(x, src.width(), kind, inMemory(QVL_BORDER_LEFT_IN_MEMORY),
                                 inMemory(QVL_BORDER_RIGHT_IN_MEMORY), border.acrossIntoMemory);
    const auto sy = borderSource(y, src.height(), kind, inMemory(QVL_BORDER_TOP_IN_MEMORY),
                                 inMemory(QVL_BORDER_BOTTOM_IN_MEMORY), border.downIntoMemory);
    return sx && sy ? src.at(*sx, *sy, c) : border.constant;
}

// The sum of tap(i, j) times the pixel under it, a kernel of width x height centred on (x, y).
template <class T, class Tap>
double correlate(const Image<T>& src, int64_t x, int64_t y, int64_t c, int width, int height, Tap tap,
                 const FilterBorder& border) {
    double sum = 0;
    for (int j = 0; j < height; ++j) {
        for (int i = 0; i < width; ++i) {
            sum += tap(i, j) * pixelAt(src, x + i - (width - 1) / 2, y + j - (height - 1) / 2, c, border);
        }
    }
    return sum;
}

// The codes of these kinds with every choice of sides in memory.
inline std::vector<QvlBorderType> withAnySides(std::initializer_list<QvlBorderType> kinds) {
    std::vector<QvlBorderType> codes;
    for (QvlBorderType sides = 0; sides <= QVL_BORDER_IN_MEMORY; sides += 0x10) {
        for (const QvlBorderType kind : kinds) codes.push_back(sides | kind);
    }
    return codes;
}

// Every border code that most filters accept.
inline std::vector<QvlBorderType> filterBorders() {
    std::vector<QvlBorderType> codes =
        withAnySides({QVL_BORDER_REPLICATE, QVL_BORDER_MIRROR, QVL_BORDER_CONSTANT});
    codes.insert(codes.begin(), QVL_BORDER_IN_MEMORY);
    return codes;
}

}  // namespace qvl::test
