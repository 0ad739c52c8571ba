// The steps that all forms of Canny share: magnitudes, suppression of non-maxima, hysteresis.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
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
        eachWhere<uint8_t>(roi_.height * stride_ - 2, touchesEdge, [&](int64_t i) {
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

// Writes the magnitudes that the low threshold keeps, and 0 for the others.
template <class Norm, class T, class Magnitude>
void magnitudeRow(GradientRow<T> gradient, int64_t width, Magnitude low, Magnitude* magnitudes) {
    for (int64_t x = 0; x < width; ++x) {
        const Magnitude m = Norm::of(gradient.dx[x], gradient.dy[x]);
        magnitudes[x] = Norm::isKept(m, low) ? m : 0;
    }
}

// The direction of a gradient, or of several: a comparison for each of the three cases that are told apart.
template <class Comparison>
struct Direction {
    Comparison horizontal, vertical, sameSign;
};

// The directions for the magnitudes in a V: one, four of 32 bits or eight of 16 bits.
template <class V, class T>
auto directionAt(const T* dx, const T* dy) {
    if constexpr (std::same_as<V, Simd<int16_t>>) {
        const auto first = directionAt<Simd<float>>(dx, dy),
                   second = directionAt<Simd<float>>(dx + 4, dy + 4);
        const auto pack = [](auto a, auto b) {
            return reinterpret_cast<V>(
                _mm_packs_epi32(reinterpret_cast<__m128i>(a), reinterpret_cast<__m128i>(b)));
        };
        return Direction<V>{pack(first.horizontal, second.horizontal), pack(first.vertical, second.vertical),
                            (loadAt<V>(dx) ^ loadAt<V>(dy)) >= 0};
    } else {
        constexpr float tan22 = 0.41421357f, tan67 = 2.4142137f;
        using F = std::conditional_t<std::is_arithmetic_v<V>, float, Simd<float>>;
        const F x = load<F>(dx), y = load<F>(dy), sizeX = Larger::of(x, -x), sizeY = Larger::of(y, -y);
        const auto horizontal = sizeY < sizeX * tan22;
        const auto vertical = sizeY > sizeX * tan67;
        const auto sameSign = (x < 0) == (y < 0);
        return Direction<decltype(x < y)>{horizontal, vertical, sameSign};
    }
}

// The neighbour of a pixel along its gradient: in the row above or to the left (side -1), or the opposite one
// (side 1). `centre` points to the pixel's magnitude, `beside` to the one above or below it.
template <class V, int side, class Magnitude, class Comparison>
V alongGradient(const Magnitude* centre, const Magnitude* beside, Direction<Comparison> direction) {
    const V diagonal = direction.sameSign ? loadAt<V>(beside + side) : loadAt<V>(beside - side);
    const V inOtherRow = direction.vertical ? loadAt<V>(beside) : diagonal;
    return direction.horizontal ? loadAt<V>(centre + side) : inOtherRow;
}

// Stores the state of a pixel, or those of four or eight.
inline void storeStates(uint8_t* p, bool isMaximum, bool isHigh) {
    *p = !isMaximum ? EdgeMap::none : isHigh ? EdgeMap::edge : EdgeMap::candidate;
}
template <class Comparison>
void storeStates(uint8_t* p, Comparison isMaximum, Comparison isHigh) {
    // A comparison that holds has all bits set, like the state of an edge.
    auto states = reinterpret_cast<__m128i>(isMaximum & (isHigh | EdgeMap::candidate));
    if constexpr (sizeof isHigh[0] == 4) states = _mm_packs_epi32(states, states);
    states = _mm_packs_epi16(states, states);
    std::memcpy(p, &states, sizeof isHigh / sizeof isHigh[0]);
}

template <int64_t count, class Magnitude>
bool allZero(const Magnitude* magnitudes) {
    using V = Simd<Magnitude>;
    decltype(V{} != 0) found{};
    for (int64_t i = 0; i < count; i += laneCount<Magnitude>) found |= loadAt<V>(magnitudes + i) != 0;
    return !any(found);
}

// Marks the maxima of a row as candidates, or as edges if they are above `high`.
template <class Magnitude, class T>
void suppressRow(const Magnitude* above, const Magnitude* row, const Magnitude* below,
                 GradientRow<T> gradient, int64_t width, Magnitude high, uint8_t* states) {
    // Flat parts of the image are skipped. With shorter blocks the branch would be mispredicted too often.
    constexpr int64_t blockSize = 16;
    for (int64_t first = 0; first < width; first += blockSize) {
        const int64_t count = std::min(blockSize, width - first);
        if (count == blockSize && allZero<blockSize>(row + first)) continue;
        eachSimd<Magnitude>(count, [=]<class V>(V, int64_t i) {
            const int64_t x = first + i;
            const auto direction = directionAt<V>(gradient.dx + x, gradient.dy + x);
            const V m = loadAt<V>(row + x);
            const V before = alongGradient<V, -1>(row + x, above + x, direction);
            const V after = alongGradient<V, 1>(row + x, below + x, direction);
            const auto onAxis = direction.horizontal || direction.vertical;
            const auto isMaximum = m > before && (m > after || (m == after && onAxis));
            storeStates(states + x, isMaximum, m > high);
        });
    }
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

    auto next = gradientOf(0);
    magnitudeRow<Norm>(next, width, keepAbove, below);
    for (int64_t y = 0; y < roi.height; ++y) {
        const auto gradient = next;
        // The rows move up by one, and the one that was above is used again.
        above = std::exchange(row, std::exchange(below, above));
        if (y + 1 < roi.height) {
            next = gradientOf(y + 1);
            magnitudeRow<Norm>(next, width, keepAbove, below);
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
