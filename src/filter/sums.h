// Sums of products in a fixed order, of sixteen, four or one floats, so rows and columns share them.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>

#include "simd/lanes.h"

namespace qvl {

// What leads to withTaps is always inlined: a formula handed from call to call is written in pieces and
// copied as a whole, and the processor waits for that at every row.

// Taps of a number that is known only when the filter runs. `Taps` is a pointer or any other thing with an
// index.
template <class Taps>
struct AnyTaps {
    Taps taps;
    int count;

    int size() const { return count; }
    auto operator[](int i) const { return taps[i]; }
};

// Calls f with the taps: as an array where their number is one of the usual ones, so that loops over them are
// unrolled and the taps stay in registers.
template <class Taps, class F>
void withTaps(Taps taps, int count, F f) {
    using Tap = std::remove_cvref_t<decltype(taps[0])>;
    const auto unrolled = [&](auto array) {
        if (count != static_cast<int>(array.size())) return false;
        for (int i = 0; i < count; ++i) array[i] = taps[i];
        f(array);
        return true;
    };
    const bool isUsual =
        unrolled(std::array<Tap, 3>()) || unrolled(std::array<Tap, 5>()) || unrolled(std::array<Tap, 7>());
    if (!isUsual) f(AnyTaps<Taps>{taps, count});
}

// Calls sum(cells, x, n) for outputs x .. x + n - 1 until all `count` are done, with the cells that they
// need, `reach` more than outputs. Integer cells become floats once, a block at a time in the first cache,
// instead of once for each tap; a kernel too long for that gets them as they are.
template <class T, class Sum>
[[gnu::always_inline]] inline void withFloatCells(const T* cells, int64_t reach, int64_t count, Sum sum) {
    constexpr int64_t blockSize = 1024;
    if (std::is_same_v<T, float> || reach > blockSize / 2) return sum(cells, int64_t{0}, count);
    alignas(64) float block[blockSize];  // loads that cross cache lines cost up to 20 %
    for (int64_t x = 0; x < count; x += blockSize - reach) {
        const int64_t n = std::min(blockSize - reach, count - x);
        eachLane<F16>(n + reach, [=, &block](auto lane, int64_t i) {
            storeFloats(block + i, load<decltype(lane)>(cells + x + i));
        });
        sum(static_cast<const float*>(block), x, n);
    }
}

// ((p0 + p1) + p2) + ... of product(i), tap i times pixel i.
template <class Taps, class Product>
inline auto sumInOrder(const Taps& taps, Product product) {
    auto s = product(0);
    for (int i = 1; i < static_cast<int>(taps.size()); ++i) s = s + product(i);
    return s;
}

// The same and other orders as things to pass on: order(taps, pixel).
struct InOrder {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        return sumInOrder(taps, [&](int j) { return taps[j] * pixel(j); });
    }
};

// Three or five taps, of which the first and last are equal, the second and last but one too: pixels under
// equal taps are added before they are multiplied.
struct Symmetric {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        if (taps.size() == 3) return (pixel(0) + pixel(2)) * taps[0] + pixel(1) * taps[1];
        return ((pixel(0) + pixel(4)) * taps[0] + pixel(2) * taps[2]) + (pixel(1) + pixel(3)) * taps[1];
    }
};
template <class Tap>
bool isSymmetric(const Tap* taps, int count) {
    return std::equal(taps, taps + count / 2, std::reverse_iterator(taps + count));
}

// Calls use(i, sum) until outputs 0 .. n - 1 are done, 16, 4 or 1 at a time. cells(j) points to the cell
// under tap j of output 0, with the cells of the next outputs behind it: all in one row for a sum along x,
// each in a row of its own for a sum down a column.
template <class Taps, class Cells, class Order, class Use>
[[gnu::always_inline]] inline void eachSum(Taps taps, int count, int64_t n, Cells cells, Order order,
                                           Use use) {
    withTaps(taps, count, [=](auto tap) {
        eachLane<F16>(n, [=](auto lane, int64_t i) {
            use(i, order(tap, [=](int j) { return load<decltype(lane)>(cells(j) + i); }));
        });
    });
}

// The same along a row of C channels, for its elements 0 .. n - 1; `cells` begins under tap 0.
template <int C, class T, class Taps, class Order, class Use>
[[gnu::always_inline]] inline void eachRowSum(const T* cells, Taps taps, int count, int64_t n, Order order,
                                              Use use) {
    withFloatCells(cells, int64_t{C} * (count - 1), n, [=](auto* p, int64_t x, int64_t size) {
        const auto under = [=](int64_t j) { return p + j * C; };
        eachSum(taps, count, size, under, order, [=](int64_t i, auto sum) { use(x + i, sum); });
    });
}

}  // namespace qvl
