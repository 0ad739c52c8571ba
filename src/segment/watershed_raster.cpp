// Watershed of 8-bit images in passes over the image.
#include <algorithm>
#include <array>
#include <cstring>

#include "core/work_buffer.h"
#include "segment/watershed.h"
#include "segment/watershed_lines.h"
#include "segment/watershed_passes.h"

namespace qvl {
namespace {

// A pixel's key is the level at which it is flooded and, below it, how far the flood had come at that level:
// the smaller, the earlier.
constexpr int levelShift = 23;
constexpr uint32_t unreached = 0x7FFFFFFF;

// The key one step further on. Distances end a little below the next level, and an unreached pixel offers
// nothing better than its own key.
uint32_t further(uint32_t key, uint32_t step) {
    const uint32_t limit = (key | ((1u << levelShift) - 1)) - 64;
    return key + step <= limit ? key + step : key;
}

struct Offer {
    uint32_t key;
    uint8_t parent;
};
// The first stays on a tie.
Offer better(Offer a, Offer b) { return b.key < a.key ? b : a; }

Offer betweenTwo(Offer a, Offer b) {
    const Offer nearer = better(a, b);
    const uint32_t apart = std::max(a.key, b.key) - nearer.key;
    return {further(nearer.key, apart < 64 ? euclideanSteps<64>[apart] : 64), nearer.parent};
}

int64_t nextMarked(const uint8_t* marks, int64_t x, int64_t end) {
    uint64_t eight = 0;
    while (x < end && !marks[x]) {
        if (x + 8 <= end) std::memcpy(&eight, marks + x, 8);
        x += x + 8 <= end && eight == 0 ? 8 : 1;
    }
    return x;
}
int64_t previousMarked(const uint8_t* marks, int64_t x) {
    uint64_t eight = 0;
    while (x >= 0 && !marks[x]) {
        if (x >= 7) std::memcpy(&eight, marks + x - 7, 8);
        x -= x >= 7 && eight == 0 ? 8 : 1;
    }
    return x;
}

template <Metric metric, class Label>
class Flood {
  public:
    Flood(View<const uint8_t> src, View<Label> marker, Size roi, uint32_t straight, uint32_t diagonal,
          uint8_t* buffer)
        : src_(src), marker_(marker), roi_(roi), straight_(straight), diagonal_(diagonal) {
        // A frame above and beside the keys offers nothing. What lies at the right of one row lies at the
        // left of the next.
        const int64_t count = stride_ * roi.height, frame = stride_ + 1;
        WorkBuffer work(buffer);
        keys_ = std::fill_n(work.take<uint32_t>(frame + count), frame, unreached);
        parents_ = work.take<uint8_t>(count);
        pending_ = work.take<uint8_t>(frame + count + stride_) + frame;
        rows_ = work.take<uint8_t>(roi.height + 2) + 1;

        for (int64_t y = 0; y < roi.height; ++y) {
            for (int64_t x = 0; x < roi.width; ++x) {
                const bool isSeed = marker.row(y)[x] != 0;
                keys_[y * stride_ + x] = isSeed ? uint32_t{src.row(y)[x]} << levelShift : unreached;
            }
            keys_[y * stride_ + roi.width] = unreached;
        }
        std::fill_n(parents_, count, parentAt(0, 0));
        std::fill_n(pending_ - frame, frame + count + stride_, 0);
    }

    void run() {
        passUntilStable(roi_.height, rows_,
                        [this](int64_t y, int dy, bool first) { return visitRow(y, dy, first); });
    }

    void markLines(bool diagonals) const {
        qvl::markLines(marker_, roi_, diagonals, [this](int64_t x1, int64_t y1, int64_t x2, int64_t y2) {
            return keys_[y1 * stride_ + x1] > keys_[y2 * stride_ + x2];
        });
    }

  private:
    // Lets the pixels of row y hear row y + dy and the pixel on their left, then the one on their right.
    // Returns whether a pixel changed.
    bool visitRow(int64_t y, int dy, bool first) {
        constexpr bool euclidean = metric == Metric::euclidean;
        const uint8_t* const levels = src_.row(y);
        Label* const labels = marker_.row(y);
        uint32_t* const keys = keys_ + y * stride_;
        const uint32_t* const over = keys + (dy > 0 ? stride_ : -stride_);
        uint8_t* const parents = parents_ + y * stride_;
        uint8_t* const pending = pending_ + y * stride_;
        const bool marks = !first || dy > 0;
        bool changed = false;

        // Lets a pixel take an offer or follow its parent; returns its key.
        const auto settle = [&](int64_t x, Offer offer) {
            const uint32_t key = std::max(offer.key, uint32_t{levels[x]} << levelShift), own = keys[x];
            const bool takes = key < own;
            if (takes) {
                keys[x] = key;
                parents[x] = offer.parent;
            }
            const Label label = labels[x + toParentLabel_[parents[x]]];
            const bool changes = takes || label != labels[x];
            labels[x] = label;
            changed |= changes;
            if (marks) {
                if (changes) markAround(pending + x);
                pending[x] = 0;
            }
            return takes ? key : own;
        };

        uint32_t side = unreached;
        for (int64_t x = 0; x < roi_.width; ++x) {
            if (!first && !pending[x]) {
                x = nextMarked(pending, x, roi_.width);
                if (x == roi_.width) break;
                side = keys[x - 1];
            }
            if (euclidean) {
                side = settle(x, betweenTwo({side, parentAt(-1, 0)}, {over[x], parentAt(0, dy)}));
            } else {
                Offer offer{further(over[x], straight_), parentAt(0, dy)};
                if (metric == Metric::eightNeighbours && x > 0) {  // column 0 hears no diagonal
                    offer = better({further(over[x - 1], diagonal_), parentAt(-1, dy)}, offer);
                    offer = better(offer, {further(over[x + 1], diagonal_), parentAt(1, dy)});
                }
                side = settle(x, better({further(side, straight_), parentAt(-1, 0)}, offer));
            }
        }
        side = keys[roi_.width - 1];
        for (int64_t x = roi_.width - 2; x >= 0; --x) {
            if (!first && !pending[x]) {
                x = previousMarked(pending, x);
                if (x < 0) break;
                side = keys[x + 1];
            }
            if (euclidean) {
                side = settle(x, betweenTwo({side, parentAt(1, 0)}, {over[x], parentAt(0, dy)}));
            } else {
                side = settle(x, {further(side, straight_), parentAt(1, 0)});
            }
        }
        return changed;
    }

    // A change calls for another visit of the neighbours.
    void markAround(uint8_t* pending) const {
        pending[-1] = pending[1] = pending[-stride_] = pending[stride_] = 1;
        if (metric == Metric::eightNeighbours) {
            pending[-stride_ - 1] = pending[-stride_ + 1] = pending[stride_ - 1] = pending[stride_ + 1] = 1;
        }
    }

    View<const uint8_t> src_;
    View<Label> marker_;
    Size roi_;
    uint32_t straight_, diagonal_;  // steps
    int64_t stride_ = roi_.width + 1;
    uint32_t* keys_;
    uint8_t* parents_;
    uint8_t* pending_;
    uint8_t* rows_;
    std::array<ptrdiff_t, 9> toParentLabel_ = waysToParents(marker_.step / ptrdiff_t{sizeof(Label)});
};

template <Metric metric, class Label>
void flood(View<const uint8_t> src, View<Label> marker, Size roi, uint32_t straight, uint32_t diagonal,
           int32_t flag, uint8_t* buffer) {
    Flood<metric, Label> flood(src, marker, roi, straight, diagonal, buffer);
    flood.run();
    if (flag & (QVL_WATERSHED_LINES_4 | QVL_WATERSHED_LINES_8)) {
        flood.markLines(!(flag & QVL_WATERSHED_LINES_4));
    }
}

}  // namespace

template <class Label>
void watershedByPasses(View<const uint8_t> src, View<Label> marker, Size roi, QvlNorm norm, int32_t flag,
                       uint8_t* buffer) {
    if (norm == QVL_NORM_L1 || roi.width == 1) {
        flood<Metric::fourNeighbours>(src, marker, roi, 1, 0, flag, buffer);
    } else if (norm == QVL_NORM_INF) {
        flood<Metric::eightNeighbours>(src, marker, roi, 1, 1, flag, buffer);
    } else if (norm == QVL_NORM_L2) {
        flood<Metric::eightNeighbours>(src, marker, roi, 11, 15, flag, buffer);
    } else {
        flood<Metric::euclidean>(src, marker, roi, 64, 0, flag, buffer);
    }
}
template void watershedByPasses(View<const uint8_t>, View<uint8_t>, Size, QvlNorm, int32_t, uint8_t*);
template void watershedByPasses(View<const uint8_t>, View<uint16_t>, Size, QvlNorm, int32_t, uint8_t*);

}  // namespace qvl
