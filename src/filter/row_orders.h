// The orders in which the row pipeline adds float products, beside those of sums.h. Each gives other last
// bits. p0, p1, ... are the products of taps 0, 1, ... with their pixels.
#pragma once

#include "filter/sums.h"

namespace qvl::row_pipeline {

// (l0 + l2) + (l1 + l3), where l0 = p0 + p4 + p8 ..., l1 = p1 + p5 + p9 ..., and then the last size % 4
// products
struct InFourLanes {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        const int size = taps.size(), whole = size / 4 * 4;
        if (size < 4) return sumInOrder(taps, product);
        const auto lane = [&](int first) {
            auto s = product(first);
            for (int j = 4; j < whole; j += 4) s = s + product(j + first);
            return s;
        };
        const auto evenLanes = lane(0) + lane(2), oddLanes = lane(1) + lane(3);
        auto s = evenLanes + oddLanes;
        for (int j = whole; j < size; ++j) s = s + product(j);
        return s;
    }
};

// (s + p0) + (p1 + p2) for every three products, s being the sum so far, and then the last size % 3
struct ByThrees {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        const int size = taps.size();
        decltype(product(0)) s{};
        int j = 0;
        for (; j + 3 <= size; j += 3) s = (s + product(j)) + (product(j + 1) + product(j + 2));
        for (; j < size; ++j) s = s + product(j);
        return s;
    }
};

// ((p0 + p2) + p4) + (p1 + p3)
struct EvenAndOdd {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        return ((product(0) + product(2)) + product(4)) + (product(1) + product(3));
    }
};

}  // namespace qvl::row_pipeline
