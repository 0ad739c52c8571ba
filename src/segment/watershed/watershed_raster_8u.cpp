// Watershed of 8-bit images in passes over the image.
#include <algorithm>

#include "core/work_buffer.h"
#include "segment/watershed/watershed.h"
#include "segment/watershed/watershed_lines.h"
#include "segment/watershed/watershed_raster.h"

namespace qvl {
namespace {

// A pixel's key is the level at which it is flooded and, below it, how far the flood had come at that level:
// the smaller, the earlier.
constexpr int levelShift = 23;
constexpr uint32_t unreached = 0x7FFFFFFF;

// Distances end this far below the next level, which leaves room for one more step. Few floods come so far:
// with a call, the others need not wait for the result.
constexpr uint32_t longestStep = 64, distances = (1u << levelShift) - 1;
[[gnu::noinline]] uint32_t endOfLevel(uint32_t key) { return (key | distances) - longestStep; }
uint32_t withinLevel(uint32_t key) {
    return (key & distances) > distances - longestStep ? endOfLevel(key) : key;
}

struct Offer {
    uint32_t key, parent;
};

// The first where both are equal. Two choices by one comparison: whole offers would cost a branch.
Offer better(Offer a, Offer b) {
    const bool second = b.key < a.key;
    return {second ? b.key : a.key, second ? b.parent : a.parent};
}

Offer betweenTwo(uint32_t beside, uint8_t parentBeside, uint32_t over, uint8_t parentOver) {
    const uint32_t nearer = std::min(beside, over), apart = std::max(beside, over) - nearer;
    const uint32_t step = apart < 64 ? euclideanSteps<64>[apart] : 64;
    return {nearer + step, over < beside ? parentOver : parentBeside};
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

        // Lets a pixel take the best offer or follow its parent; returns its key.
        const auto settle = [&](int64_t x, Offer best) {
            const uint32_t key = std::max(withinLevel(best.key), uint32_t{levels[x]} << levelShift);
            const uint32_t own = keys[x];
            const bool takes = key < own;
            if (!takes && !marks) return own;  // no parent changed its label yet
            if (takes) {
                keys[x] = key;
                parents[x] = best.parent;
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

        // What pixel x hears from row y + dy and from the pixel at x + side, whose key is `beside`.
        const auto listen = [&](int64_t x, int side, uint32_t beside) {
            if (euclidean) return betweenTwo(beside, parentAt(side, 0), over[x], parentAt(0, dy));
            const Offer fromSide{beside + straight_, parentAt(side, 0)};
            if (side > 0) return fromSide;  // the other row was heard on the way from the left
            Offer best{over[x] + straight_, parentAt(0, dy)};
            if (metric == Metric::eightNeighbours && x > 0) {  // column 0 hears no diagonal
                best = better({over[x - 1] + diagonal_, parentAt(-1, dy)}, best);
                best = better(best, {over[x + 1] + diagonal_, parentAt(1, dy)});
            }
            return better(fromSide, best);
        };
        const auto scan = [&](int64_t x, int64_t end, int side) {
            // Marks exist from the first pass up. On its way back it follows them already, except where that
            // would change distances.
            const bool all = first && (!marks || side < 0 || euclidean);
            uint32_t beside = keys[x + side];
            for (; x != end; x -= side) {
                if (!all && !pending[x]) {
                    x = nextMarked(pending, 1, x, end, -side);
                    if (x == end) break;
                    beside = keys[x + side];
                }
                beside = settle(x, listen(x, side, beside));
            }
        };
        scan(0, roi_.width, -1);
        scan(roi_.width - 2, -1, 1);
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

}  // namespace

template <class Label>
void rasterWatershed(View<const uint8_t> src, View<Label> marker, Size roi, QvlNorm norm, int32_t flag,
                     uint8_t* buffer) {
    withMetric(norm, roi.width, 64, [&]<Metric metric>(int straight, int diagonal) {
        Flood<metric, Label> flood(src, marker, roi, straight, diagonal, buffer);
        flood.run();
        if (flag & QVL_WATERSHED_LINES_4) {
            flood.markLines(false);
        } else if (flag & QVL_WATERSHED_LINES_8) {
            flood.markLines(true);
        }
    });
}
template void rasterWatershed(View<const uint8_t>, View<uint8_t>, Size, QvlNorm, int32_t, uint8_t*);
template void rasterWatershed(View<const uint8_t>, View<uint16_t>, Size, QvlNorm, int32_t, uint8_t*);

}  // namespace qvl
