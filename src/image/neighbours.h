// What lies around a pixel, for floods that take one pixel after the other.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

namespace qvl {

// The way to the eight neighbours of a pixel, in the order in which they are visited; the first four share an
// edge with it.
using Neighbours = std::array<ptrdiff_t, 8>;
constexpr Neighbours neighbours(ptrdiff_t stride) {
    return {-1, 1, -stride, stride, -stride - 1, -stride + 1, stride - 1, stride + 1};
}

// The region of `own` and the first `count` neighbours of a pixel, or `border` when there are several or
// none. Labels of regions lie between 0 and `border`; the others do not count. Labels are multiples of `one`;
// what else stands below it does not matter.
template <uint32_t one = 1, class Label>
Label regionAround(const Label* pixel, const Neighbours& neighbour, int count, Label own, Label border) {
    // Lowered by one, 0 becomes the highest label; raised until `border` is 0, the others become the lowest.
    const Label up = -border;
    Label lowest = std::min<Label>(border - one, own - one), highest = own + up;
    for (int i = 0; i < count; ++i) {
        const Label label = pixel[neighbour[i]];
        lowest = std::min<Label>(lowest, label - one);
        highest = std::max<Label>(highest, label + up);
    }
    const Label region = lowest + one, apart = (region + up) ^ highest;
    return apart < one ? region & -one : border;
}

}  // namespace qvl
