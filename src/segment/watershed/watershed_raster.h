// What the raster watersheds of 8-bit and of float images have in common.
//
// Each pixel has a key: the level to which the water must rise to reach it from a seed and, to divide
// plateaus, the distance that the water has covered at that level. A neighbour offers its own key plus one
// step. A pixel takes an offer that is earlier than its key, together with the label, and that neighbour
// becomes its parent. Passes down and up the image, with two scans of each row, repeat this until nothing
// changes. The first of equal offers wins, so the order of the visits is part of the result.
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

// Calls flood<metric>(straight, diagonal) with the metric of a norm and the lengths of its two steps. The
// Euclidean metric measures in 1 / unit pixel.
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

// The solution of the eikonal equation. Where the distances of a horizontal and a vertical neighbour differ
// by d < unit, the pixel lies this much further than the nearer one:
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

// The offset of the parent for each of these codes, where rows lie `stride` elements apart.
constexpr std::array<ptrdiff_t, 9> parentOffsets(ptrdiff_t stride) {
    std::array<ptrdiff_t, 9> offsets{};
    for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) offsets[parentAt(dx, dy)] = dy * stride + dx;
    }
    return offsets;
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

// Passes down and up the image until a pass up changes nothing. visitRow(y, dy, firstPass) makes row y read
// the offers of row y + dy and returns whether a pixel changed; dy is 0 where there is no such row. The first
// pass in each direction visits every row, later ones only rows that changed or lie beside a change.
// `rowIsDue` is working memory for the rows -1 to height.
template <class VisitRow>
void passUntilStable(int64_t height, uint8_t* rowIsDue, VisitRow visitRow) {
    const auto visit = [&](int64_t y, int dy, bool firstPass) {
        if (!firstPass && !rowIsDue[y]) return false;
        const bool changed = visitRow(y, dy, firstPass);
        rowIsDue[y - 1] |= changed;
        rowIsDue[y] = changed;
        rowIsDue[y + 1] |= changed;
        return changed;
    };
    std::memset(rowIsDue - 1, 0, height + 2);
    bool firstPass = true, changed = true;
    while (changed) {
        for (int64_t y = 0; y < height; ++y) visit(y, y > 0 ? -1 : 0, firstPass);
        changed = firstPass;
        for (int64_t y = height - 2; y >= 0; --y) changed |= visit(y, 1, firstPass);
        firstPass = false;
    }
}

}  // namespace qvl
