// The one rule that relates the sizes of neighbouring pyramid levels.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

#include "core/bytes.h"

namespace qvl {

// False for a NaN, too.
constexpr bool isPyramidRate(float rate) { return rate > 1 && rate <= 10; }

// The greatest length that `length` pixels may grow to, at most the greatest int64.
constexpr int64_t greatestUpLength(int64_t length, float rate) {
    if (length == 0) return 0;
    const float product = static_cast<float>(length) * rate;
    if (product >= 0x1p63f) return std::numeric_limits<int64_t>::max();
    return std::max(static_cast<int64_t>(product), length + 1);
}

// The least one: the ranges of consecutive lengths follow each other without a gap.
constexpr int64_t leastUpLength(int64_t length, float rate) {
    const int64_t below = greatestUpLength(length - 1, rate);
    return below == std::numeric_limits<int64_t>::max() ? below : below + 1;
}

// The length of the next smaller level: the least that may grow to `length`, found by bisection.
constexpr int64_t downLength(int64_t length, float rate) {
    int64_t low = 1, high = length;
    while (low < high) {
        const int64_t middle = low + (high - low) / 2;
        if (greatestUpLength(middle, rate) >= length) {
            high = middle;
        } else {
            low = middle + 1;
        }
    }
    return low;
}

constexpr Size downSize(Size size, float rate) {
    return {downLength(size.width, rate), downLength(size.height, rate)};
}

// How many levels follow one of this size until 1 x 1 is reached, counting no further than `most`.
constexpr int64_t levelsBelow(Size size, float rate, int64_t most = std::numeric_limits<int64_t>::max()) {
    int64_t count = 0;
    for (int64_t length = std::max(size.width, size.height); length > 1 && count < most; ++count) {
        length = downLength(length, rate);
    }
    return count;
}

// The work buffer that the size queries report: a list of all level sizes, each two Int. The reported size is
// part of the interface, though no initialiser uses the buffer.
template <class Int>
constexpr Bytes levelListBytes(Size size) {
    return Bytes(2 * sizeof(Int)) * std::max(size.width, size.height);
}

}  // namespace qvl
