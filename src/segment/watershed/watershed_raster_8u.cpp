// The raster watershed of 8-bit images; watershed_raster.h explains the algorithm.
#include <algorithm>

#include "core/work_buffer.h"
#include "segment/watershed/watershed.h"
#include "segment/watershed/watershed_lines.h"
#include "segment/watershed/watershed_raster.h"

namespace qvl {
namespace {

// A key holds the level above the distance, so the smaller key is the earlier one.
constexpr int levelShift = 23;
constexpr uint32_t unreached = 0x7FFFFFFF;

// Distances saturate one step below the next level. That is rare, and the call keeps it a predicted branch
// rather than a conditional move on which the next pixel would wait.
constexpr uint32_t euclideanUnit = 64, longestStep = euclideanUnit, distanceBits = (1u << levelShift) - 1;
[[gnu::noinline]] uint32_t endOfLevel(uint32_t key) { return (key | distanceBits) - longestStep; }
uint32_t withinLevel(uint32_t key) {
    return (key & distanceBits) > distanceBits - longestStep ? endOfLevel(key) : key;
}

struct Offer {
    uint32_t key, parent;
};

// The first stays on a tie. The members are chosen one by one, since choosing a whole offer would cost a
// branch.
Offer better(Offer a, Offer b) {
    const bool second = b.key < a.key;
    return {second ? b.key : a.key, second ? b.parent : a.parent};
}

// What a horizontal and a vertical neighbour offer together, from their own keys.
Offer euclideanOffer(Offer horizontal, Offer vertical) {
    const uint32_t nearer = std::min(horizontal.key, vertical.key);
    const uint32_t apart = std::max(horizontal.key, vertical.key) - nearer;
    const uint32_t step = apart < euclideanUnit ? euclideanSteps<euclideanUnit>[apart] : euclideanUnit;
    return {nearer + step, vertical.key < horizontal.key ? vertical.parent : horizontal.parent};
}

template <Metric metric, class Label>
class Flood {
  public:
    Flood(View<const uint8_t> src, View<Label> marker, Size roi, uint32_t straight, uint32_t diagonal,
          uint8_t* buffer)
        : src_(src), marker_(marker), roi_(roi), straight_(straight), diagonal_(diagonal) {
        // The keys have a frame of unreached pixels above and beside them. The element behind one row is also
        // the element before the next.
        const int64_t count = stride_ * roi.height, frame = stride_ + 1;
        WorkBuffer work(buffer);
        keys_ = std::fill_n(work.take<uint32_t>(frame + count), frame, unreached);
        parents_ = work.take<uint8_t>(count);
        pending_ = work.take<uint8_t>(frame + count + stride_) + frame;
        rowIsDue_ = work.take<uint8_t>(roi.height + 2) + 1;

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
        passUntilStable(roi_.height, rowIsDue_,
                        [this](int64_t y, int dy, bool firstPass) { return visitRow(y, dy, firstPass); });
    }

    void markLines(bool diagonals) const {
        qvl::markLines(marker_, roi_, diagonals, [this](int64_t x1, int64_t y1, int64_t x2, int64_t y2) {
            return keys_[y1 * stride_ + x1] > keys_[y2 * stride_ + x2];
        });
    }

  private:
    // What the scans of one row work on. `otherKeys` are those of row y + dy.
    struct Row {
        const uint8_t* levels;
        Label* labels;
        uint32_t* keys;
        const uint32_t* otherKeys;
        uint8_t *parents, *pending;
        int dy;
        bool firstPass;
        bool changed = false;

        // In the first pass down no parent has changed its label yet, and nothing needs to be marked as
        // pending.
        bool isFirstPassDown() const { return firstPass && dy <= 0; }
    };

    // Scans row y from the left, then from the right. Returns whether a pixel changed.
    bool visitRow(int64_t y, int dy, bool firstPass) {
        const int64_t start = y * stride_, otherStart = start + (dy > 0 ? stride_ : -stride_);
        Row row{src_.row(y),
                marker_.row(y),
                keys_ + start,
                keys_ + otherStart,
                parents_ + start,
                pending_ + start,
                dy,
                firstPass};
        scan<-1>(row, 0, roi_.width);
        scan<1>(row, roi_.width - 2, -1);
        return row.changed;
    }

    // Visits the pixels from x to just before `end`, each after its neighbour at x + side.
    template <int side>
    [[gnu::always_inline]] void scan(Row& row, int64_t x, int64_t end) {
        // The first pass up begins to mark pixels. Its second scan can rely on the marks already, unless the
        // metric is Euclidean, where that scan makes offers of its own.
        const bool visitsAll =
            row.isFirstPassDown() || (row.firstPass && (side < 0 || metric == Metric::euclidean));
        uint32_t sideKey = row.keys[x + side];
        for (; x != end; x -= side) {
            if (!visitsAll && !row.pending[x]) {
                x = nextMarked(row.pending, 1, x, end, -side);
                if (x == end) break;
                sideKey = row.keys[x + side];
            }
            sideKey = settle(row, x, bestOffer<side>(row, x, sideKey));
        }
    }

    // What pixel x is offered by row y + dy and by the pixel at x + side.
    template <int side>
    Offer bestOffer(const Row& row, int64_t x, uint32_t sideKey) const {
        const uint32_t* const other = row.otherKeys + x;
        if (metric == Metric::euclidean) {
            return euclideanOffer({sideKey, parentAt(side, 0)}, {*other, parentAt(0, row.dy)});
        }
        // The scan from the left has read the other row already.
        const Offer horizontal{sideKey + straight_, parentAt(side, 0)};
        if (side > 0) return horizontal;

        // Column 0 reads no diagonal neighbour.
        Offer best{*other + straight_, parentAt(0, row.dy)};
        if (metric == Metric::eightNeighbours && x > 0) {
            best = better({other[-1] + diagonal_, parentAt(-1, row.dy)}, best);
            best = better(best, {other[1] + diagonal_, parentAt(1, row.dy)});
        }
        return better(horizontal, best);
    }

    // Lets pixel x take the offer, or else follow its parent into another region. Returns its key.
    [[gnu::always_inline]] uint32_t settle(Row& row, int64_t x, Offer offer) {
        const uint32_t key = std::max(withinLevel(offer.key), uint32_t{row.levels[x]} << levelShift);
        const uint32_t own = row.keys[x];
        const bool takes = key < own;
        if (!takes && row.isFirstPassDown()) return own;
        if (takes) {
            row.keys[x] = key;
            row.parents[x] = offer.parent;
        }
        const Label label = row.labels[x + parentLabelOffsets_[row.parents[x]]];
        const bool changes = takes || label != row.labels[x];
        row.labels[x] = label;
        row.changed |= changes;
        if (!row.isFirstPassDown()) {
            if (changes) markAround(row.pending + x);
            row.pending[x] = 0;
        }
        return takes ? key : own;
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
    uint32_t straight_, diagonal_;  // the lengths of steps
    int64_t stride_ = roi_.width + 1;
    uint32_t* keys_;
    uint8_t* parents_;
    uint8_t* pending_;  // for each pixel: a neighbour has changed since its last visit
    uint8_t* rowIsDue_;
    std::array<ptrdiff_t, 9> parentLabelOffsets_ = parentOffsets(marker_.step / ptrdiff_t{sizeof(Label)});
};

}  // namespace

template <class Label>
void rasterWatershed(View<const uint8_t> src, View<Label> marker, Size roi, QvlNorm norm, int32_t flag,
                     uint8_t* buffer) {
    withMetric(norm, roi.width, euclideanUnit, [&]<Metric metric>(int straight, int diagonal) {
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
