// The two directions in which a raster pass goes along rows and columns.
#pragma once

#include <cstdint>
#include <utility>

namespace qvl {

// Forward is to the right and downwards.
constexpr int forward = 1, backward = -1;

// The position that a pass over `count` positions visits as number i, and the reverse.
template <int direction>
constexpr int64_t inPassOrder(int64_t i, int64_t count) {
    return direction == forward ? i : count - 1 - i;
}

// Where a register begins in memory whose `lanes` pixels a pass visits from x on.
template <int direction>
constexpr int64_t leftmostOf(int64_t x, int lanes) {
    return direction == forward ? x : x - (lanes - 1);
}

// The lanes from `first` on of two registers that lie side by side.
template <int first, class V, int... lane>
V lanesFrom(V left, V right, std::integer_sequence<int, lane...>) {
    return __builtin_shufflevector(left, right, (first + lane)...);
}

// Moves the lanes of v by `distance`. The free lanes come from `behind`, the register that the pass has just
// left.
template <int direction, int distance, class V>
V shiftLanes(V v, V behind) {
    constexpr int lanes = sizeof(V) / sizeof(v[0]);
    constexpr std::make_integer_sequence<int, lanes> allLanes;
    if constexpr (direction == forward) {
        return lanesFrom<lanes - distance>(behind, v, allLanes);
    } else {
        return lanesFrom<distance>(v, behind, allLanes);
    }
}

}  // namespace qvl
