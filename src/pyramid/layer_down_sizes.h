// The formulas for the size of a layer-down state. Their values are part of the interface; they do not
// describe the layout.
#pragma once

#include "pyramid/layer.h"

namespace qvl {

// Whether the kernel is as wide or as high as the source. Such sources have sizes and roundings of their own.
constexpr bool isSmallSource(Size src, int kernelSize) {
    return src.width <= kernelSize || src.height <= kernelSize;
}

// For pixels of C elements of type T, and sizes of type Int.
template <class T, int C, class Int>
constexpr Bytes layerDownFormula(Size src, float rate, int64_t kernelSize) {
    constexpr bool isFloat = std::same_as<T, float>, isLong = sizeof(Int) == 8;
    constexpr int64_t edgeBytes = 2 * C * sizeof(T);
    const Bytes taps = kernelSize, radius = kernelSize / 2;

    if (isSmallSource(src, kernelSize)) {
        const Bytes row = (Bytes(C) * src.width).roundedUp(isFloat ? 4 : 8);
        const Bytes perTap = edgeBytes * (taps + radius) + 4 * row + 72 + sizeof(LayerTap<T>);
        const Bytes line = 4 * C * std::max<Bytes>(row, src.height);
        const Bytes image = 4 * (row + taps) * (taps + src.height);
        return taps * perTap + line + image + (isLong ? 280 : 272);
    }

    const Bytes elements = Bytes(C) * std::max(src.width, 2 * kernelSize);
    const Bytes height = std::max(src.height, 2 * kernelSize);
    const Bytes row = elements.roundedUp(4);
    const Bytes perTap = edgeBytes * (taps + radius) + 4 * row + ((isFloat ? 132 : 130) - edgeBytes);
    const Bytes line = 4 * std::max(row, height);
    const Bytes image = height * (sizeof(T) == 1 ? 2 * elements.roundedUp(8) : 4 * row);
    const Bytes levels = Bytes(2 * sizeof(Int)) * levelsBelow(src, rate);
    const Bytes fixed = isLong ? 440 : isFloat ? 424 : 408;
    return (isFloat ? 112 : 96) * radius + taps * perTap + line + image + levels + fixed;
}

}  // namespace qvl
