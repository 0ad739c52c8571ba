// The test for a watershed line: do two regions meet at a pixel?
#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>

#include "image/neighbours.h"

namespace qvl {

// The one region to which `own` and the first `count` neighbours of a pixel belong, or `line` if there are
// several or none. Only labels above 0 and below `line` are regions. Where labels are stored above other
// bits, `labelUnit` is the value of label 1.
template <uint32_t labelUnit = 1, std::unsigned_integral Label>
Label regionAround(const Label* pixel, const Neighbours& neighbour, int count, Label own, Label line) {
    // There is one region if the lowest and the highest are the same. Wrap-around keeps the other labels out
    // of both without a branch: minus labelUnit, 0 becomes too high to be the minimum, and minus `line`, the
    // labels from `line` on become too low to be the maximum.
    Label minimum = std::min<Label>(own - labelUnit, line - labelUnit), maximum = own - line;
    for (int i = 0; i < count; ++i) {
        const Label label = pixel[neighbour[i]];
        minimum = std::min<Label>(minimum, label - labelUnit);
        maximum = std::max<Label>(maximum, label - line);
    }
    // Where there is no region, `lowest` is `line`.
    const Label lowest = minimum + labelUnit, highest = maximum + line;
    const bool sameLabel = static_cast<Label>(lowest ^ highest) < labelUnit;
    return sameLabel ? lowest / labelUnit * labelUnit : line;
}

}  // namespace qvl
