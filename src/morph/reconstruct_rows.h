// The two steps of a raster pass of reconstruction: into a row from the one before it, and along the row.
//
// The comments speak of dilation: a marker grows to the larger of two values (Grow) and is limited to the
// smaller (Limit). Erosion exchanges the two. The order of the operands matters for floats: a marker as large
// as the mask takes its bits, the sign of a zero included. Where the mask is a NaN the marker becomes a NaN
// too, and loses every comparison, so nothing spreads through it.
#pragma once

#include <algorithm>
#include <utility>

#include "core/unaligned.h"
#include "image/direction.h"
#include "simd/simd.h"

namespace qvl {

// Every pixel of `marker` grows to its neighbours in the row `before`. Tells whether one grew.
template <class Grow, class Limit, bool corners, class T>
bool growFromRow(const T* before, const T* mask, T* marker, int64_t width) {
    bool grew = false;
    const auto growAt = [&]<class V>(V, int64_t x) {
        const V old = loadAt<V>(marker + x);
        V grown = Grow::of(loadAt<V>(before + x), old);
        if constexpr (corners) {
            grown = Grow::of(loadAt<V>(before + std::max<int64_t>(x - 1, 0)), grown);
            grown = Grow::of(loadAt<V>(before + std::min(x + 1, width - 1)), grown);
        }
        grown = Limit::of(grown, loadAt<V>(mask + x));
        storeAt(marker + x, grown);
        grew |= any(Grow::wins(grown, old));
    };
    // The first and the last pixel lack a corner, so no register includes them.
    constexpr int64_t lanes = laneCount<T>;
    growAt(T{}, 0);
    int64_t x = 1;
    for (; x + lanes < width; x += lanes) growAt(Simd<T>{}, x);
    for (; x < width; ++x) growAt(T{}, x);
    return grew;
}

// A sweep within one register, as a prefix scan with steps of 1, 2, 4 and 8 lanes. Before a step, each lane
// accounts for `distance` pixels that end with its own: `marker` is the most that any of them passes on to
// it, and `bottleneck` is the least mask among them. A step doubles that, until it covers the register.
template <class Grow, class Limit, int direction, class T, int distance = 1>
inline void scanLanes(Simd<T>& marker, Simd<T>& bottleneck) {
    if constexpr (distance < laneCount<T>) {
        const Simd<T> noMarker = broadcast(Grow::template neutral<T>);
        const Simd<T> noLimit = broadcast(Limit::template neutral<T>);
        marker = Grow::of(Limit::of(bottleneck, shiftLanes<direction, distance>(marker, noMarker)), marker);
        bottleneck = Limit::of(bottleneck, shiftLanes<direction, distance>(bottleneck, noLimit));
        scanLanes<Grow, Limit, direction, T, 2 * distance>(marker, bottleneck);
    }
}

// Carries every marker along the row as far as the mask lets it. The loop at the end says it pixel by pixel;
// the one before it does the same for whole registers.
template <class Grow, class Limit, int direction, class T>
void sweep(const T* mask, T* marker, int64_t width) {
    using V = Simd<T>;
    constexpr int lanes = laneCount<T>;
    constexpr bool toRight = direction == forward;
    constexpr int leadingLane = toRight ? lanes - 1 : 0;
    const V noMarker = broadcast(Grow::template neutral<T>);

    V behind = noMarker;
    int64_t done = 0;
    for (; done + lanes <= width; done += lanes) {
        const int64_t x = toRight ? done : width - lanes - done;
        const V limit = loadAt<V>(mask + x);
        V current = loadAt<V>(marker + x);
        // Most registers have no pixel that grows from its neighbour, and stay as they are.
        const V fromNeighbour = Limit::of(limit, shiftLanes<direction, 1>(current, behind));
        if (any(Grow::wins(fromNeighbour, current))) {
            // A NaN in the mask becomes a bottleneck that lets nothing through.
            V bottleneck = Grow::of(limit, noMarker);
            scanLanes<Grow, Limit, direction, T>(current, bottleneck);
            // The marker that enters the register reaches each lane through that lane's bottleneck.
            current = Grow::of(Limit::of(bottleneck, broadcast(behind[leadingLane])), current);
            // This changes no value, but gives a zero the sign of a zero in the mask.
            current = Limit::of(current, limit);
            storeAt(marker + x, current);
        }
        behind = current;
    }

    T carried = behind[leadingLane];
    for (; done < width; ++done) {
        const int64_t x = toRight ? done : width - 1 - done;
        carried = marker[x] = Limit::of(Grow::of(carried, marker[x]), mask[x]);
    }
}

}  // namespace qvl
