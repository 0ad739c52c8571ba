// The 4- and 8-neighbourhood of a pixel.
#pragma once

#include <array>
#include <cstddef>

namespace qvl {

// The offsets of the eight neighbours, where rows lie `stride` elements apart. The first four share an edge
// with the pixel. The order decides ties in the watersheds, so it is part of their results.
using Neighbours = std::array<ptrdiff_t, 8>;
constexpr Neighbours neighbours(ptrdiff_t stride) {
    return {-1, 1, -stride, stride, -stride - 1, -stride + 1, stride - 1, stride + 1};
}

}  // namespace qvl
