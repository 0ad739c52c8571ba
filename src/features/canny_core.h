// The steps that all forms of Canny share: magnitudes, suppression of non-maxima, hysteresis.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "core/unaligned.h"
#include "features/sparse.h"
#include "image/neighbours.h"
#include "image/view.h"
#include "simd/lanes.h"
#include "simd/simd.h"

namespace qvl::canny {

// One row of both derivatives.
template <class T>
struct GradientRow {
    const T *dx, *dy;
};

// The state of every pixel, in a frame of one pixel that is never a candidate.
class EdgeMap {
  public:
    static constexpr uint8_t none = 0, candidate = 1, edge = 255;

    EdgeMap(WorkBuffer& work, Size roi)
        : roi_(roi), stride_(roi.width + 2), states_(work.take<uint8_t>(stride_ * (roi.height + 2))) {
        std::fill_n(states_, stride_ * (roi.height + 2), none);
    }

    uint8_t* row(int64_t y) const { return states_ + (y + 1) * stride_ + 1; }

    // Makes an edge of every candidate that is joined to one. The stack holds a position for each pixel.
    template <class Position>
    void growEdges(Position* stack) const {
        // All rows are searched as one, with the frame between them.
        uint8_t* first = row(0);
        const auto touchesEdge = [first, stride = stride_]<class V>(V, int64_t i) {
            const uint8_t* state = first + i;
            return loadAt<V>(state) == candidate &&
                   largestAround<V>(state - stride, state, state + stride) == edge;
        };
        forEachWhere<uint8_t>(roi_.height * stride_ - 2, touchesEdge, [&](int64_t i) {
            if (first[i] == candidate) flood(Position(first + i - states_), stack);
        });
    }

    void write(View<uint8_t> dst) const {
        const int64_t width = roi_.width;
        for (int64_t y = 0; y < roi_.height; ++y) {
            const uint8_t* states = row(y);
            uint8_t* out = dst.row(y);
            for (int64_t x = 0; x < width; ++x) out[x] = states[x] == edge ? 255 : 0;
        }
    }

  private:
    template <class Position>
    void flood(Position seed, Position* stack) const {
        uint8_t* states = states_;
        const Neighbours neighbour = neighbours(stride_);
        Position* top = stack;
        states[seed] = edge;
        *top++ = seed;
        while (top != stack) {
            const int64_t position = *--top;
            for (const ptrdiff_t offset : neighbour) {
                if (states[position + offset] != candidate) continue;
                states[position + offset] = edge;
                *top++ = Position(position + offset);
            }
        }
    }

    Size roi_;
    int64_t stride_;
    uint8_t* states_;
};

// Whether a magnitude, or each of four, is a maximum along the gradient. The pointers are to the magnitudes
// in its column.
template <class V, class Magnitude, class F>
auto isMaximum(const Magnitude* above, const Magnitude* centre, const Magnitude* below, F dx, F dy) {
    constexpr float tan22 = 0.41421357f, tan67 = 2.4142137f;
    const F sizeX = Larger::of(dx, -dx), sizeY = Larger::of(dy, -dy);
    const auto horizontal = sizeY<sizeX * tan22, vertical = sizeY> sizeX * tan67;
    const auto sameSign = (dx < 0) == (dy < 0);

    const V m = loadAt<V>(centre);
    const V before = horizontal ? loadAt<V>(centre - 1)
                     : vertical ? loadAt<V>(above)
                     : sameSign ? loadAt<V>(above - 1)
                                : loadAt<V>(above + 1);
    const V after = horizontal ? loadAt<V>(centre + 1)
                    : vertical ? loadAt<V>(below)
                    : sameSign ? loadAt<V>(below + 1)
                               : loadAt<V>(below - 1);
    return m > before && (m > after || (m == after && (horizontal || vertical)));
}

// Marks the maxima of a row as candidates, or as edges if they are above `high`.
template <class Magnitude, class T>
void suppressRow(const Magnitude* above, const Magnitude* row, const Magnitude* below,
                 GradientRow<T> gradient, int64_t width, Magnitude high, uint8_t* states) {
    eachSimd<Magnitude>(width, [=]<class V>(V, int64_t x) {
        constexpr bool single = std::same_as<V, Magnitude>;
        using F = std::conditional_t<single, float, Simd<float>>;
        const V m = loadAt<V>(row + x);
        if (!any(m > 0)) return;
        const auto maximum =
            isMaximum<V>(above + x, row + x, below + x, load<F>(gradient.dx + x), load<F>(gradient.dy + x));
        const auto state = maximum ? (m > high ? +EdgeMap::edge : +EdgeMap::candidate) : +EdgeMap::none;
        if constexpr (single) {
            states[x] = uint8_t(state);
        } else {
            storeSaturated(states + x, reinterpret_cast<__m128i>(state));
        }
    });
}

// A threshold for magnitudes of a type. An integer is above a threshold if it is above its whole part.
template <class Magnitude>
Magnitude thresholdAs(float threshold) {
    if constexpr (std::integral<Magnitude>) {
        return Magnitude(std::min<double>(threshold, std::numeric_limits<Magnitude>::max()));
    } else {
        return threshold;
    }
}

// Whether all positions in the map fit into 32 bits, with the limit that the reported sizes go by.
constexpr bool hasShortPositions(Size roi) { return std::max(roi.width, roi.height) < 65533; }

// Finds the edges. gradientOf(y) is called once for each row, from the top, and its result is read until the
// second call after it. The destination is written after the last call.
template <class Norm, class GradientSource>
void findEdges(GradientSource gradientOf, Size roi, float low, float high, View<uint8_t> dst, WorkBuffer work,
               bool shortPositions) {
    using Magnitude = typename Norm::Magnitude;
    const Magnitude keepAbove = thresholdAs<Magnitude>(low), edgeAbove = thresholdAs<Magnitude>(high);
    const int64_t width = roi.width, length = width + 2;
    const EdgeMap map(work, roi);

    // Three rows of magnitudes take turns. Beyond the ROI they are 0.
    Magnitude* ring = work.take<Magnitude>(3 * length);
    std::fill_n(ring, 3 * length, 0);
    Magnitude *above = ring + 1, *row = above + length, *below = row + length;
    const auto measure = [=](auto gradient, Magnitude* magnitudes) {
        for (int64_t x = 0; x < width; ++x) {
            const Magnitude m = Norm::of(gradient.dx[x], gradient.dy[x]);
            magnitudes[x] = Norm::isKept(m, keepAbove) ? m : 0;
        }
        return gradient;
    };

    auto next = measure(gradientOf(0), below);
    for (int64_t y = 0; y < roi.height; ++y) {
        const auto gradient = next;
        above = std::exchange(row, std::exchange(below, above));
        if (y + 1 < roi.height) {
            next = measure(gradientOf(y + 1), below);
        } else {
            std::fill_n(below, width, 0);
        }
        suppressRow(above, row, below, gradient, width, edgeAbove, map.row(y));
    }

    if (shortPositions) {
        map.growEdges(work.take<uint32_t>(width * roi.height));
    } else {
        map.growEdges(work.take<uint64_t>(width * roi.height));
    }
    map.write(dst);
}

}  // namespace qvl::canny
