// Sums of taps times pixels in floats, for rows and columns alike. The order of the additions decides the
// last bit, so it is an argument, and it is the same for sixteen outputs at a time, for four and for one.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>

#include "simd/lanes.h"

// Inlines all that a function calls. Not under the sanitisers, where such functions take minutes to compile.
#ifdef __SANITIZE_ADDRESS__
#    define QVL_FLATTEN
#else
#    define QVL_FLATTEN [[gnu::flatten]]
#endif

namespace qvl {

// Taps whose number is known only at run time. `Taps` is a pointer or anything else that can be indexed.
template <class Taps>
struct AnyTaps {
    Taps taps;
    int count;

    int size() const { return count; }
    auto operator[](int i) const { return taps[i]; }
};

// Taps as floats, times a factor.
template <class Tap>
struct ScaledTaps {
    const Tap* taps;
    float factor;

    float operator[](int j) const { return static_cast<float>(taps[j]) * factor; }
};

// Calls f with the taps: as an array where there are 3, 5 or 7, so that loops over them are
// unrolled and the taps stay in registers.
template <class Taps, class F>
void withTaps(Taps taps, int count, F f) {
    using Tap = std::remove_cvref_t<decltype(taps[0])>;
    const auto callIfSizeIs = [&](auto array) {
        if (count != static_cast<int>(array.size())) return false;
        for (int i = 0; i < count; ++i) array[i] = taps[i];
        f(array);
        return true;
    };
    const bool wasCalled = callIfSizeIs(std::array<Tap, 3>()) || callIfSizeIs(std::array<Tap, 5>()) ||
                           callIfSizeIs(std::array<Tap, 7>());
    if (!wasCalled) f(AnyTaps<Taps>{taps, count});
}

// Calls sum(block, x, n) for outputs x .. x + n - 1 until all `count` are done; `block` holds the n + reach
// elements that they read. Integers are converted to floats once, a block at a time in the L1 cache, instead
// of once for each tap. A kernel too long for a block gets the integers as they are.
template <class T, class Sum>
inline void eachFloatBlock(const T* src, int64_t reach, int64_t count, Sum sum) {
    constexpr int64_t blockSize = 1024;
    if (std::same_as<T, float> || reach > blockSize / 2) return sum(src, int64_t{0}, count);
    // Loads that cross cache lines cost up to 20 %.
    alignas(64) float block[blockSize];
    for (int64_t x = 0; x < count; x += blockSize - reach) {
        const int64_t n = std::min(blockSize - reach, count - x);
        eachLane<F16>(n + reach, [=, &block](auto lane, int64_t i) {
            storeFloats(block + i, load<decltype(lane)>(src + x + i));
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

// Orders of addition. order(taps, pixel) returns the sum, pixel(j) being the value under tap j.
struct InOrder {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        return sumInOrder(taps, [&](int j) { return taps[j] * pixel(j); });
    }
};

// For three or five symmetric taps: pixels under equal taps are added before they are multiplied.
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

// The `underTap` of a sum along a row of C interleaved channels.
template <int C, class T>
struct UnderRowTap {
    const T* underFirstTap;

    const T* operator()(int64_t j) const { return underFirstTap + j * C; }
};

// Calls use(i, sum) until outputs 0 .. n - 1 are done, 16, 4 or 1 at a time. underTap(j) points to the
// element under tap j of output 0, which those of the next outputs follow. For a sum along x these pointers
// lie in one row, for a sum down a column each in a row of its own.
//
// Call it, and eachRowSum, from a function marked QVL_FLATTEN. Otherwise the closures are copied through
// memory from call to call, and a row takes up to 40 % longer.
template <class Taps, class UnderTap, class Order, class Use>
inline void eachSum(Taps taps, int count, int64_t n, UnderTap underTap, Order order, Use use) {
    withTaps(taps, count, [=](auto tap) {
        eachLane<F16>(n, [=](auto lane, int64_t i) {
            use(i, order(tap, [=](int j) { return load<decltype(lane)>(underTap(j) + i); }));
        });
    });
}

// The same along a row of C channels, for its elements 0 .. n - 1; `src` begins under tap 0.
template <int C, class T, class Taps, class Order, class Use>
inline void eachRowSum(const T* src, Taps taps, int count, int64_t n, Order order, Use use) {
    eachFloatBlock(
        src, int64_t{C} * (count - 1), n, [=]<class Element>(const Element* block, int64_t x, int64_t size) {
            const UnderRowTap<C, Element> underTap{block};
            eachSum(taps, count, size, underTap, order, [=](int64_t i, auto sum) { use(x + i, sum); });
        });
}

}  // namespace qvl
