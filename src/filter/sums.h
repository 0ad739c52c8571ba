// Sums of products in a fixed order. A filter passes in product(i), tap i times pixel i, of sixteen, four or
// one floats, so rows and columns share them.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "core/lanes.h"
#include "core/unaligned.h"

namespace qvl {

// Taps of a number that is known only when the filter runs, at any address.
struct AnyTaps {
    const std::byte* taps;
    int count;

    int size() const { return count; }
    float operator[](int i) const { return loadAt<float>(taps + int64_t{4} * i); }
};

// Calls f with the taps: as an array where their number is one of the usual ones, so that loops over them are
// unrolled and the taps stay in registers.
template <int... usual, class F>
inline void withTaps(const void* taps, int count, F f) {
    const auto unrolled = [&](auto array) {
        if (count != static_cast<int>(array.size())) return false;
        std::memcpy(array.data(), taps, sizeof array);
        f(array);
        return true;
    };
    if (!(unrolled(std::array<float, usual>()) || ...))
        f(AnyTaps{static_cast<const std::byte*>(taps), count});
}

// Calls sum(cells, x, n) for outputs x .. x + n - 1 until all `count` are done, with the cells that they
// need, `reach` more than outputs. Integer cells become floats once, a block at a time in the first cache,
// instead of once for each tap; a kernel too long for that gets them as they are.
template <class T, class Sum>
inline void withFloatCells(const T* cells, int64_t reach, int64_t count, Sum sum) {
    constexpr int64_t blockSize = 1024;
    if (std::is_same_v<T, float> || reach > blockSize / 2) return sum(cells, int64_t{0}, count);
    float block[blockSize];
    for (int64_t x = 0; x < count; x += blockSize - reach) {
        const int64_t n = std::min(blockSize - reach, count - x);
        eachLane<F16>(n + reach, [=, &block](auto lane, int64_t i) {
            storeFloats(block + i, load<decltype(lane)>(cells + x + i));
        });
        sum(static_cast<const float*>(block), x, n);
    }
}

// ((p0 + p1) + p2) + ...
template <class Taps, class Product>
inline auto sumInOrder(const Taps& taps, Product product) {
    auto s = product(0);
    for (int i = 1; i < static_cast<int>(taps.size()); ++i) s = s + product(i);
    return s;
}

}  // namespace qvl
