// One raster pass of a chamfer distance transform.
#pragma once

#include <algorithm>
#include <utility>

#include "core/unaligned.h"
#include "image/direction.h"
#include "image/view.h"
#include "simd/simd.h"

namespace qvl {

// What a pixel holds until a chain reaches it, and where distances saturate.
template <class T>
constexpr T unreached = std::numeric_limits<T>::max();

// The costs of the three kinds of steps, as numbers or in every lane of a register.
template <class V>
struct Costs {
    V orthogonal, diagonal, knight;
};

// Integer sums saturate. A float sum may become infinite, but then loses against every pixel.
template <std::unsigned_integral T>
T addCost(T distance, T cost) {
    return static_cast<T>(std::min<int>(distance + cost, unreached<T>));
}
inline float addCost(float distance, float cost) { return distance + cost; }
inline Simd<float> addCost(Simd<float> distance, Simd<float> cost) { return distance + cost; }
inline Simd<uint8_t> addCost(Simd<uint8_t> distance, Simd<uint8_t> cost) {
    return Simd<uint8_t>(_mm_adds_epu8(__m128i(distance), __m128i(cost)));
}
inline Simd<uint16_t> addCost(Simd<uint16_t> distance, Simd<uint16_t> cost) {
    return Simd<uint16_t>(_mm_adds_epu16(__m128i(distance), __m128i(cost)));
}

// Lowers each pixel to the cheapest step from the neighbours that come before it in this direction.
template <int direction, int maskSize, class T>
class ChamferPass {
  public:
    ChamferPass(View<T> image, Size roi, Costs<T> costs) : image_(image), roi_(roi), costs_(costs) {
        T cost = costs.orthogonal;
        for (int i = 0; i < lanes; ++i) {
            costFromBefore_[inPassOrder<direction>(i, lanes)] = cost;
            cost = addCost(cost, costs.orthogonal);
        }
    }

    // The SIMD loop serves the pixels whose neighbours all lie in the ROI.
    void lowerRow(int64_t y) const {
        const int64_t width = roi_.width;
        const bool usesSimd = inPassOrder<direction>(y, roi_.height) >= reach && width >= lanes + 2 * reach;
        const int64_t head = usesSimd ? reach : width;
        for (int64_t i = 0; i < head; ++i) lowerPixel(inPassOrder<direction>(i, width), y);
        if (!usesSimd) return;

        const int64_t inner = width - 2 * reach;
        lowerRegisters(reach, inner / lanes, y);
        // The last register overlaps the one before: lowering a pixel twice does no harm.
        if (inner % lanes != 0) lowerRegisters(width - reach - lanes, 1, y);
        for (int64_t i = width - reach; i < width; ++i) lowerPixel(inPassOrder<direction>(i, width), y);
    }

    // Tells whether the pixel has changed. A pass by columns has visited the columns before the pixel, not
    // the rows.
    template <bool byColumns = false>
    bool lowerPixel(int64_t x, int64_t y) const {
        const auto neighbour = [&](int along, int across) {
            const int64_t nx = x + direction * (byColumns ? across : along);
            const int64_t ny = y + direction * (byColumns ? along : across);
            const bool inside = nx >= 0 && nx < roi_.width && ny >= 0 && ny < roi_.height;
            return inside ? image_.row(ny)[nx] : unreached<T>;
        };
        T& pixel = image_.row(y)[x];
        const T cheapest =
            std::min(fromFinishedRows(neighbour, costs_), addCost(neighbour(-1, 0), costs_.orthogonal));
        const bool changes = cheapest < pixel;
        pixel = std::min(pixel, cheapest);
        return changes;
    }

  private:
    // This is Simd<T>. Written that way, GCC would drop the SIMD attribute in Costs<V> and leave a plain T.
    using V = decltype(broadcast(T()));
    static constexpr int lanes = laneCount<T>, reach = maskSize / 2;
    static constexpr auto everyLane = std::make_integer_sequence<int, lanes>();
    template <int i>
    static constexpr int nearestLane = std::clamp(i, 0, lanes - 1);

    // The cheapest step from the rows before, for a pixel or a register. Offsets are those of a forward pass.
    template <class Value>
    static Value fromFinishedRows(auto neighbour, Costs<Value> costs) {
        const Value diagonal = Smaller::of(neighbour(-1, -1), neighbour(1, -1));
        Value cheapest =
            Smaller::of(addCost(neighbour(0, -1), costs.orthogonal), addCost(diagonal, costs.diagonal));
        if constexpr (maskSize == 5) {
            const Value knight = Smaller::of(Smaller::of(neighbour(-2, -1), neighbour(2, -1)),
                                             Smaller::of(neighbour(-1, -2), neighbour(1, -2)));
            cheapest = Smaller::of(cheapest, addCost(knight, costs.knight));
        }
        return cheapest;
    }

    // So many registers of row y, from the pixel that the pass visits as number `first`.
    void lowerRegisters(int64_t first, int64_t count, int64_t y) const {
        // Locals, since a store to the image might change the members.
        const View<T> image = image_;
        const Costs<V> costs{broadcast(costs_.orthogonal), broadcast(costs_.diagonal),
                             broadcast(costs_.knight)};
        const V costFromBefore = costFromBefore_;

        T* const row = image.row(y);
        const int64_t start = inPassOrder<direction>(first, roi_.width);
        V pixelBefore = broadcast(row[start - direction]);
        int64_t x = leftmostOf<direction>(start, lanes);
        for (int64_t i = 0; i < count; ++i, x += direction * lanes) {
            const auto neighbour = [&](int dx, int dy) {
                return loadAt<V>(image.row(y + direction * dy) + x + direction * dx);
            };
            V pixels = Smaller::of(loadAt<V>(row + x), fromFinishedRows(neighbour, costs));
            pixels = spreadAlongLanes(pixels, costs.orthogonal);
            pixels = Smaller::of(pixels, addCost(pixelBefore, costFromBefore));
            storeAt(row + x, pixels);
            pixelBefore = shifted<-direction * lanes>(pixels, everyLane);
        }
    }

    // The steps along the row within a register: from 1 lane before, then from 2, 4 and 8. Walking from pixel
    // to pixel would make each wait for the one before.
    template <int distance = 1>
    static V spreadAlongLanes(V pixels, V cost) {
        if constexpr (distance < lanes) {
            pixels = Smaller::of(pixels, addCost(shifted<direction * distance>(pixels, everyLane), cost));
            return spreadAlongLanes<2 * distance>(pixels, addCost(cost, cost));
        } else {
            return pixels;
        }
    }

    // Lane i takes lane i - shift, or the nearest lane that exists.
    template <int shift, int... i>
    static V shifted(V v, std::integer_sequence<int, i...>) {
        return __builtin_shufflevector(v, v, nearestLane<i - shift>...);
    }

    View<T> image_;
    Size roi_;
    Costs<T> costs_;
    // For each lane, the cost of the steps along the row from the pixel before the register.
    V costFromBefore_{};
};

}  // namespace qvl
