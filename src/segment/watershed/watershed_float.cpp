// Watershed of float images in passes over the image.
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "core/work_buffer.h"
#include "segment/watershed/watershed.h"
#include "segment/watershed/watershed_lines.h"
#include "segment/watershed/watershed_passes.h"

namespace qvl {
namespace {

// How the flood came to a pixel: the level to which it had to rise, and how far it had come at that level.
struct Reach {
    float level;
    int32_t distance;
};
// Later than all others, so that it never wins.
constexpr Reach unreached{std::numeric_limits<float>::infinity(), std::numeric_limits<int32_t>::max()};

bool sameLevel(float a, float b) { return std::bit_cast<int32_t>(a) == std::bit_cast<int32_t>(b); }
bool earlier(Reach a, Reach b) {
    return a.level < b.level || (sameLevel(a.level, b.level) && a.distance < b.distance);
}

// Distances end below that of an unreached pixel, which offers what it is.
Reach further(Reach r, int32_t step) {
    return {r.level, r.distance < unreached.distance - step ? r.distance + step : r.distance};
}

struct Offer {
    Reach reach;
    uint8_t parent;
};
// The first stays on a tie.
Offer better(Offer a, Offer b) { return earlier(b.reach, a.reach) ? b : a; }

// Steps from two neighbours are one unit longer here than their formula says.
Offer betweenTwo(Offer a, Offer b) {
    const Offer nearer = better(a, b);
    const int64_t apart = std::abs(int64_t{a.reach.distance} - b.reach.distance);
    const bool both = sameLevel(a.reach.level, b.reach.level) && apart < 256;
    return {further(nearer.reach, both ? euclideanSteps<256>[apart] + 1 : 256), nearer.parent};
}

template <Metric metric>
class Flood {
  public:
    Flood(View<const float> src, View<uint16_t> marker, Size roi, int32_t straight, int32_t diagonal,
          uint8_t* buffer)
        : src_(src), marker_(marker), roi_(roi), straight_(straight), diagonal_(diagonal) {
        const int64_t count = roi.width * roi.height;
        WorkBuffer work(buffer);
        reached_ = work.take<Reach>(count);
        parents_ = work.take<uint8_t>(count);
        rows_ = work.take<uint8_t>(roi.height + 2) + 1;

        for (int64_t y = 0; y < roi.height; ++y) {
            for (int64_t x = 0; x < roi.width; ++x) {
                const bool isSeed = marker.row(y)[x] != 0;
                reached_[y * roi.width + x] = isSeed ? Reach{ground(src.row(y)[x]), 0} : unreached;
            }
        }
        std::fill_n(parents_, count, parentAt(0, 0) | allScans);
    }

    void run() {
        passUntilStable(roi_.height, rows_, [this](int64_t y, int dy, bool) {
            const int first = dy > 0 ? 1 : -1;
            const bool changed = scanRow(y, dy, first);
            return scanRow(y, dy, -first) || changed;
        });
    }

    void markLines(bool diagonals) const {
        qvl::markLines(marker_, roi_, diagonals, [this](int64_t x1, int64_t y1, int64_t x2, int64_t y2) {
            return earlier(reached_[y2 * roi_.width + x2], reached_[y1 * roi_.width + x1]);
        });
    }

  private:
    static float ground(float value) {
        return std::isnan(value) ? -std::numeric_limits<float>::infinity() : value;
    }

    // A pixel's byte in `parents_` also has a bit for each of the four scans in which a visit may change it.
    // A visit that changes nothing clears the bit; a change nearby sets them all. Skipped visits would change
    // nothing.
    static constexpr uint8_t parentMask = 0x0F, allScans = 0xF0;
    static uint8_t scan(int dy, int side) { return 0x10 << (2 * (dy > 0) + (side > 0)); }

    void callAround(int64_t x, int64_t y) {
        const int64_t left = std::max<int64_t>(x - 1, 0), right = std::min(x + 1, roi_.width - 1);
        const int64_t top = std::max<int64_t>(y - 1, 0), bottom = std::min(y + 1, roi_.height - 1);
        for (int64_t row = top; row <= bottom; ++row) {
            for (int64_t i = left; i <= right; ++i) parents_[row * roi_.width + i] |= allScans;
        }
    }

    // Lets the pixels of row y, one after the other, hear their neighbours at x + side, which had their turn
    // just before, and in row y + dy. Returns whether a pixel changed.
    bool scanRow(int64_t y, int dy, int side) {
        const int64_t width = roi_.width, start = side < 0 ? 0 : width - 1, end = width - 1 - start;
        Reach* const row = reached_ + y * width;
        const Reach* const other = row + dy * width;
        const auto hear = [&](const Reach* from, int dx, int down, int32_t step) -> Offer {
            return {further(from[dx], step), parentAt(dx, down)};
        };
        uint8_t* const parents = parents_ + y * width;
        const uint8_t due = scan(dy, side);
        bool changed = false;
        for (int64_t x = start; (x = nextMarked(parents, due, x, end - side, -side)) != end - side;
             x -= side) {
            Offer offer{unreached, parentAt(0, 0)};
            if (x == start) {  // no diagonal here
                if (dy) offer = hear(other + x, 0, dy, straight_);
            } else if (!dy) {
                offer = hear(row + x, side, 0, straight_);
            } else if (metric == Metric::euclidean) {
                offer = betweenTwo(hear(row + x, side, 0, 0), hear(other + x, 0, dy, 0));
            } else {
                offer = hear(row + x, side, 0, straight_);
                if (metric == Metric::eightNeighbours) {
                    offer = better(offer, hear(other + x, side, dy, diagonal_));
                }
                offer = better(offer, hear(other + x, 0, dy, straight_));
                if (metric == Metric::eightNeighbours && x != end) {
                    offer = better(offer, hear(other + x, -side, dy, diagonal_));
                }
            }
            if (settle(x, y, offer)) {
                changed = true;
                callAround(x, y);
            } else {
                parents[x] &= ~due;
            }
        }
        return changed;
    }

    // Lets a pixel take an offer or follow its parent; returns whether it changed.
    bool settle(int64_t x, int64_t y, Offer offer) {
        const int64_t i = y * roi_.width + x;
        Reach& own = reached_[i];
        uint16_t& label = marker_.row(y)[x];
        const float level = ground(src_.row(y)[x]);

        // At the edge of its plateau, a pixel that the flood reached on its own level does not change sides
        // for a flood from below.
        const bool stays = offer.reach.level < own.level && sameLevel(own.level, level) && own.distance < 2;
        const bool takes = earlier(offer.reach, own) && !stays;
        if (takes) {
            parents_[i] = offer.parent | allScans;
            own = offer.reach;
        }
        const int parent = parents_[i] & parentMask;
        const uint16_t parentLabel = (&label)[toParentLabel_[parent]];
        if (!takes) {
            if (label == parentLabel) return false;
            const Reach to = reached_[i + toParent_[parent]];
            own = {to.level, sameLevel(own.level, to.level) ? further(to, 1).distance : 0};
        }
        if (level > own.level) own = {level, 0};
        label = parentLabel;
        return true;
    }

    View<const float> src_;
    View<uint16_t> marker_;
    Size roi_;
    int32_t straight_, diagonal_;  // steps
    Reach* reached_;
    uint8_t* parents_;
    uint8_t* rows_;
    std::array<ptrdiff_t, 9> toParent_ = waysToParents(roi_.width),
                             toParentLabel_ = waysToParents(marker_.step / ptrdiff_t{sizeof(uint16_t)});
};

}  // namespace

void watershedByPasses(View<const float> src, View<uint16_t> marker, Size roi, QvlNorm norm, int32_t flag,
                       uint8_t* buffer) {
    withMetric(norm, roi.width, 256, [&]<Metric metric>(int straight, int diagonal) {
        Flood<metric> flood(src, marker, roi, straight, diagonal, buffer);
        flood.run();
        if (flag & QVL_WATERSHED_LINES_8) {
            flood.markLines(true);
        } else if (flag & QVL_WATERSHED_LINES_4) {
            flood.markLines(false);
        }
    });
}

}  // namespace qvl
