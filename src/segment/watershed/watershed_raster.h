// What the watersheds in passes over 8-bit and float images have in common.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "core/unaligned.h"
#include "qvlcv/types.h"
#include "simd/simd.h"

namespace qvl {

enum class Metric { fourNeighbours, eightNeighbours, euclidean };

// Calls flood<metric>(straight, diagonal) with what a norm stands for: a metric and its steps. `unit` is the
// length of a pixel for the Euclidean one.
template <class Flood>
void withMetric(QvlNorm norm, int64_t width, int unit, Flood flood) {
    if (norm == QVL_NORM_L1 || width == 1) {
        flood.template operator()<Metric::fourNeighbours>(1, 0);
    } else if (norm == QVL_NORM_INF) {
        flood.template operator()<Metric::eightNeighbours>(1, 1);
    } else if (norm == QVL_NORM_L2) {
        flood.template operator()<Metric::eightNeighbours>(11, 15);
    } else {
        flood.template operator()<Metric::euclidean>(unit, 0);
    }
}

// The Euclidean metric measures in 1 / unit pixel. Where the neighbours beside a pixel and above or below it
// have distances that differ by d < unit, the pixel lies this much further than the nearer one:
// (d + sqrt(2 unit^2 - d^2)) / 2, rounded to nearest. The root's fraction does not change that.
template <int unit>
constexpr auto euclideanSteps = [] {
    std::array<uint16_t, unit> steps{};
    int root = 2 * unit;
    for (int d = 0; d < unit; ++d) {
        while (root * root > 2 * unit * unit - d * d) --root;
        steps[d] = (d + root + 1) / 2;
    }
    return steps;
}();

// Every pixel remembers which neighbour gave it its label, in one byte: a pixel whose parent joins another
// region follows it.
constexpr uint8_t parentAt(int dx, int dy) { return 3 * dy + dx + 4; }

// The way from a pixel to its parent where rows lie `stride` elements apart.
constexpr std::array<ptrdiff_t, 9> waysToParents(ptrdiff_t stride) {
    std::array<ptrdiff_t, 9> ways{};
    for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) ways[parentAt(dx, dy)] = dy * stride + dx;
    }
    return ways;
}

// The next of the positions x, x + step, ... before `end` whose byte has a bit of `mark`; step is 1 or -1.
inline int64_t nextMarked(const uint8_t* bytes, uint8_t mark, int64_t x, int64_t end, int step) {
    if (x == end || bytes[x] & mark) return x;
    for (; (end - x) * step >= 16; x += 16 * step) {
        const auto sixteen = loadAt<Simd<uint8_t>>(bytes + (step > 0 ? x : x - 15));
        const auto marked = static_cast<uint16_t>(~bitsOf((sixteen & mark) == 0));
        if (marked != 0) return step > 0 ? x + std::countr_zero(marked) : x - std::countl_zero(marked);
    }
    while (x != end && !(bytes[x] & mark)) x += step;
    return x;
}

// Passes down and up the image until one up changes nothing. visitRow(y, dy, first) lets row y listen to row
// y + dy and returns whether a pixel changed; dy is 0 where there is no such row. The first pass in each
// direction visits every row, later ones those that changed or lie beside a change: `rows` has a byte for
// each row, and for one before the first and one behind the last.
template <class VisitRow>
void passUntilStable(int64_t height, uint8_t* rows, VisitRow visitRow) {
    const auto visit = [&](int64_t y, int dy, bool first) {
        if (!first && !rows[y]) return false;
        const bool changed = visitRow(y, dy, first);
        rows[y - 1] |= changed;
        rows[y] = changed;
        rows[y + 1] |= changed;
        return changed;
    };
    std::memset(rows - 1, 0, height + 2);
    bool first = true, changed = true;
    while (changed) {
        for (int64_t y = 0; y < height; ++y) visit(y, y > 0 ? -1 : 0, first);
        changed = first;
        for (int64_t y = height - 2; y >= 0; --y) changed |= visit(y, 1, first);
        first = false;
    }
}

}  // namespace qvl
