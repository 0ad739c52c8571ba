// Reconstruction pixel by pixel, for masks with winding paths.
#pragma once

#include <algorithm>

#include "core/best_items.h"
#include "core/bytes.h"
#include "image/view.h"

namespace qvl {

// Spreads markers from seeds, breadth first. Its memory and its time are bounded, so it may leave work
// undone: it only ever brings the marker closer to the result, and the raster passes finish it.
template <class Grow, class Limit, class T>
class PathFollower {
  public:
    // A pixel, and a value that it can grow to.
    struct Seed {
        T value;
        QvlPoint at;
    };

    PathFollower(View<const T> mask, View<T> marker, Size roi, bool corners)
        : mask_(mask), marker_(marker), roi_(roi), corners_(corners) {}

    // Of too many seeds the strongest are kept, in a heap with the weakest on top.
    void offer(const Seed& seed) { keepIfAmongBest(seed, seeds_, seedCount_, mostSeeds, isStronger); }

    // The strongest seed goes first, so that weaker ones do not walk the same path before it.
    void follow() {
        std::sort_heap(seeds_, seeds_ + seedCount_, isStronger);
        int64_t stepsLeft = roi_.width * roi_.height;
        for (int i = 0; i < seedCount_; ++i) stepsLeft -= spread(seeds_[i], stepsLeft);
    }

  private:
    static constexpr int mostSeeds = 256;
    static constexpr uint64_t queueSize = 1024;

    static bool isStronger(const Seed& a, const Seed& b) { return Grow::wins(a.value, b.value); }

    // Returns the number of pixels whose neighbours it has visited.
    int64_t spread(const Seed& seed, int64_t mostSteps) const {
        // Copies, as a store to a marker of bytes might change any member.
        const View<const T> mask = mask_;
        const View<T> marker = marker_;
        const Size roi = roi_;
        const bool corners = corners_;

        // A ring of the pixels that have grown and not yet passed it on.
        QvlPoint queue[queueSize];
        uint64_t head = 0, tail = 0;
        const auto grow = [&](int32_t x, int32_t y, T value) {
            const T limited = Limit::of(value, mask.row(y)[x]);
            if (!Grow::wins(limited, marker.row(y)[x])) return;
            marker.row(y)[x] = limited;
            if (tail - head < queueSize) queue[tail++ % queueSize] = {x, y};
        };

        grow(seed.at.x, seed.at.y, seed.value);
        int64_t steps = 0;
        for (; head < tail && steps < mostSteps; ++steps) {
            const QvlPoint p = queue[head++ % queueSize];
            const T value = marker.row(p.y)[p.x];
            // At an edge the pixel stands in for its missing neighbour, which changes nothing.
            const int32_t left = p.x - (p.x > 0), right = p.x + (p.x + 1 < roi.width);
            const int32_t above = p.y - (p.y > 0), below = p.y + (p.y + 1 < roi.height);
            grow(left, p.y, value);
            grow(right, p.y, value);
            grow(p.x, above, value);
            grow(p.x, below, value);
            if (corners) {
                grow(left, above, value);
                grow(right, above, value);
                grow(left, below, value);
                grow(right, below, value);
            }
        }
        return steps;
    }

    View<const T> mask_;
    View<T> marker_;
    Size roi_;
    bool corners_;
    Seed seeds_[mostSeeds];
    int seedCount_ = 0;
};

}  // namespace qvl
