// The two directions in which distance transforms walk along rows and columns.
#pragma once

#include <cstdint>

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

}  // namespace qvl
