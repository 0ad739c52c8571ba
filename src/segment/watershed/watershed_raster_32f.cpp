// The raster watershed of float images; watershed_raster.h explains the algorithm.
#include <algorithm>
#include <bit>
#include <limits>

#include "core/work_buffer.h"
#include "segment/watershed/watershed.h"
#include "segment/watershed/watershed_lines.h"
#include "segment/watershed/watershed_raster.h"

namespace qvl {
namespace {

// The level in the upper half, as an integer that is ordered as the floats are, and the distance in the lower
// half.
using Key = int64_t;

constexpr int32_t levelOf(Key key) { return static_cast<int32_t>(key >> 32); }
constexpr int32_t distanceOf(Key key) { return static_cast<int32_t>(key); }

// The key of a source value, at distance 0. A NaN is the lowest level.
constexpr Key keyOf(float value) {
    constexpr float lowest = -std::numeric_limits<float>::infinity();
    const int32_t bits = std::bit_cast<int32_t>(value > lowest ? value : lowest);
    return Key{bits ^ (bits >> 31 & INT32_MAX)} << 32;
}

constexpr Key unreached = keyOf(std::numeric_limits<float>::infinity()) + INT32_MAX;

constexpr int32_t euclideanUnit = 256;

// Distances stop growing below that of `unreached`, which itself stays as it is.
Key further(Key key, int32_t step) {
    if (distanceOf(key) >= INT32_MAX - step) [[unlikely]] {
        return key;
    }
    return key + step;
}

// How far `later` lies behind `key`; at least 2^31 if their levels differ or `later` is the earlier one.
uint64_t gap(Key key, Key later) { return static_cast<uint64_t>(later) - static_cast<uint64_t>(key); }

// condition ? a : b. Where the picture decides, the branch that the compiler would choose is mispredicted so
// often that the whole flood takes half as long again.
template <class T>
T withoutBranch(bool condition, T a, T b) {
    asm("test %1, %1; cmovnz %2, %0" : "+r"(b) : "q"(condition), "r"(a) : "cc");
    return b;
}

struct Offer {
    Key key;
    uint32_t parent;
};

// Keys compare as integers, with one exception: the levels -0 and +0 differ, yet neither comes first. Testing
// for that costs up to a third of the time, so only images that hold a -0 do.
template <bool minusZero>
struct KeyOrder {
    static bool unordered(Key a, Key b) {
        return minusZero && levelOf(std::min(a, b)) == levelOf(keyOf(-0.0f)) &&
               levelOf(std::max(a, b)) == levelOf(keyOf(0.0f));
    }
    static bool earlier(Key a, Key b) { return a < b && !unordered(a, b); }

    // The first stays on a tie.
    static Offer better(Offer a, Offer b) {
        const bool second = earlier(b.key, a.key);
        return {withoutBranch(second, b.key, a.key), withoutBranch(second, b.parent, a.parent)};
    }
};

// One byte for each pixel holds its parent and, above it, four flags for the visits that are due. A visit
// that is not due would change nothing. A flag stands for one side on which a neighbour has changed.
// Euclidean offers depend on two neighbours together, so there a flag stands for one of the four pairs of
// sides.
constexpr uint8_t parentMask = 0x0F, allDue = 0xF0;
template <Metric metric>
struct Due {
    static constexpr bool pairs = metric == Metric::euclidean;
    static constexpr uint8_t left = pairs ? 0x50 : 0x10, right = pairs ? 0xA0 : 0x20;
    static constexpr uint8_t above = pairs ? 0x30 : 0x40, below = pairs ? 0xC0 : 0x80;
    static constexpr uint8_t inNextScan = left | right;

    // The flags that call for the scan which reads the neighbours at x + side and in row y + dy.
    static constexpr uint8_t inScan(int side, int dy) {
        const uint8_t horizontal = side < 0 ? left : right, vertical = dy > 0 ? below : above;
        return pairs ? horizontal & vertical : horizontal | vertical;
    }
};

template <Metric metric, class Order>
class Flood {
  public:
    Flood(View<const float> src, View<uint16_t> marker, Size roi, int32_t straight, int32_t diagonal,
          uint8_t* buffer)
        : src_(src), marker_(marker), roi_(roi), straight_(straight), diagonal_(diagonal) {
        const int64_t count = roi.width * roi.height;
        WorkBuffer work(buffer);
        keys_ = work.take<Key>(count);
        states_ = work.take<uint8_t>(1 + count + 1) + 1;
        rowIsDue_ = work.take<uint8_t>(1 + roi.height + 1) + 1;

        for (int64_t y = 0; y < roi.height; ++y) {
            for (int64_t x = 0; x < roi.width; ++x) {
                const bool isSeed = marker.row(y)[x] != 0;
                keys_[y * roi.width + x] = isSeed ? keyOf(src.row(y)[x]) : unreached;
            }
        }
        std::fill_n(states_ - 1, 1 + count + 1, parentAt(0, 0) | allDue);
    }

    void run() {
        passUntilStable(roi_.height, rowIsDue_, [this](int64_t y, int dy, bool firstPass) {
            if (dy == 0) return visitRow<0>(y, firstPass);
            return dy > 0 ? visitRow<1>(y, firstPass) : visitRow<-1>(y, firstPass);
        });
    }

    void markLines(bool diagonals) const {
        qvl::markLines(marker_, roi_, diagonals, [this](int64_t x1, int64_t y1, int64_t x2, int64_t y2) {
            return Order::earlier(keys_[y2 * roi_.width + x2], keys_[y1 * roi_.width + x1]);
        });
    }

  private:
    // Scans row y in both directions. Returns whether a pixel changed.
    template <int dy>
    bool visitRow(int64_t y, bool firstPass) {
        constexpr int side = dy > 0 ? 1 : -1;
        // In the very first scan of a row, the visits that a change would call for are still due.
        const bool changed = firstPass && dy < 0 ? scanRow<side, dy, false>(y) : scanRow<side, dy, true>(y);
        return scanRow<-side, dy, true>(y) || changed;
    }

    // Visits the pixels of row y, each after its neighbour at x + side. A pixel takes the best offer of that
    // neighbour and those in row y + dy, or else follows its parent into another region. Returns whether a
    // pixel changed.
    template <int side, int dy, bool flagsChanges>
    [[gnu::noinline]] bool scanRow(int64_t y) {
        constexpr uint8_t due = Due<metric>::inScan(side, dy);
        const int64_t width = roi_.width, first = side < 0 ? 0 : width - 1, last = width - 1 - first;
        const float* const values = src_.row(y);
        uint16_t* const labels = marker_.row(y);
        Key* const keys = keys_ + y * width;
        uint8_t* const states = states_ + y * width;
        const ptrdiff_t up = y > 0 ? -width : 0, down = y + 1 < roi_.height ? width : 0;

        bool changed = false;
        const int64_t end = last - side;
        for (int64_t x = first; (x = nextMarked(states, due, x, end, -side)) != end; x -= side) {
            const Offer offer = bestOffer<side, dy>(keys + x, keys + x + dy * width, x == first, x == last);
            const Key own = keys[x], ground = keyOf(values[x]);
            const uint16_t label = labels[x];

            // The first pixel has not read all the neighbours of this scan, and an offer that cannot be
            // compared may hide one that wins.
            if (x != first && !Order::unordered(offer.key, own)) states[x] &= ~due;

            // At the edge of its own plateau, a pixel does not change sides for a flood from below.
            const bool stays = gap(ground, own) < 2;
            const bool takes = Order::earlier(offer.key, withoutBranch(stays, offer.key, own));

            const uint32_t parent = takes ? offer.parent : states[x] & parentMask;
            const uint16_t parentLabel = labels[x + parentLabelOffsets_[parent]];
            Key key = offer.key;
            if (takes) {
                states[x] = (states[x] & allDue) | parent;
            } else if (parentLabel != label) {
                key = following(keys[x + parentKeyOffsets_[parent]], own);
                states[x] |= allDue;
            } else {
                continue;
            }
            keys[x] = Order::earlier(key, ground) ? ground : key;
            labels[x] = parentLabel;

            // A pixel that had no label has no children.
            if (flagsChanges) flagNeighbours(states + x, up, down, (label != parentLabel) & (label != 0));
            changed = true;
        }
        return changed;
    }

    // What the neighbours of a pixel offer; `other` is the key in its column of row y + dy. The first pixel
    // of a scan reads no diagonal neighbour.
    template <int side, int dy>
    Offer bestOffer(const Key* own, const Key* other, bool isFirst, bool isLast) const {
        const Offer vertical{further(*other, straight_), parentAt(0, dy)};
        if (isFirst) return dy != 0 ? vertical : Offer{unreached, parentAt(0, 0)};
        const Offer horizontal{further(own[side], straight_), parentAt(side, 0)};
        if (dy == 0) return horizontal;

        if constexpr (metric == Metric::fourNeighbours) {
            return Order::better(horizontal, vertical);
        } else if constexpr (metric == Metric::eightNeighbours) {
            Offer best = Order::better(horizontal, {further(other[side], diagonal_), parentAt(side, dy)});
            best = Order::better(best, vertical);
            return isLast ? best
                          : Order::better(best, {further(other[-side], diagonal_), parentAt(-side, dy)});
        } else {
            // Unlike in the 8-bit form, a step from two neighbours is one unit longer than the table says.
            const Offer nearer = Order::better({own[side], horizontal.parent}, {*other, vertical.parent});
            const uint64_t apart = gap(std::min(own[side], *other), std::max(own[side], *other));
            const int32_t fromBoth = euclideanSteps<euclideanUnit>[apart % euclideanUnit] + 1;
            const int32_t step = withoutBranch(apart < euclideanUnit, fromBoth, euclideanUnit);
            return {further(nearer.key, step), nearer.parent};
        }
    }

    // The key of a pixel that follows its parent into another region.
    static Key following(Key parent, Key own) {
        return levelOf(parent) == levelOf(own) ? further(parent, 1) : parent - distanceOf(parent);
    }

    // Makes the visits due that read a pixel which has changed. If it went to another region, its children
    // follow in whichever scan comes next. At the edges of the image this flags other pixels, which does no
    // harm.
    static void flagNeighbours(uint8_t* state, ptrdiff_t up, ptrdiff_t down, bool changedRegion) {
        constexpr int reach = metric == Metric::eightNeighbours ? 1 : 0;
        const uint8_t toFollow = changedRegion ? Due<metric>::inNextScan : 0;
        state[-1] |= Due<metric>::right | toFollow;
        state[1] |= Due<metric>::left | toFollow;
        for (int dx = -reach; dx <= reach; ++dx) {
            state[up + dx] |= Due<metric>::below | toFollow;
            state[down + dx] |= Due<metric>::above | toFollow;
        }
    }

    View<const float> src_;
    View<uint16_t> marker_;
    Size roi_;
    int32_t straight_, diagonal_;  // the lengths of steps
    Key* keys_;
    uint8_t* states_;  // parents and flags
    uint8_t* rowIsDue_;
    std::array<ptrdiff_t, 9> parentKeyOffsets_ = parentOffsets(roi_.width),
                             parentLabelOffsets_ = parentOffsets(marker_.step / ptrdiff_t{sizeof(uint16_t)});
};

bool hasMinusZero(View<const float> src, Size roi) {
    uint32_t found = 0;
    for (int64_t y = 0; y < roi.height; ++y) {
        const float* const row = src.row(y);
        for (int64_t x = 0; x < roi.width; ++x) found |= std::bit_cast<int32_t>(row[x]) == INT32_MIN;
    }
    return found;
}

template <class Order>
void flood(View<const float> src, View<uint16_t> marker, Size roi, QvlNorm norm, int32_t flag,
           uint8_t* buffer) {
    withMetric(norm, roi.width, euclideanUnit, [&]<Metric metric>(int straight, int diagonal) {
        Flood<metric, Order> flood(src, marker, roi, straight, diagonal, buffer);
        flood.run();
        if (flag & QVL_WATERSHED_LINES_8) {
            flood.markLines(true);
        } else if (flag & QVL_WATERSHED_LINES_4) {
            flood.markLines(false);
        }
    });
}

}  // namespace

void rasterWatershed(View<const float> src, View<uint16_t> marker, Size roi, QvlNorm norm, int32_t flag,
                     uint8_t* buffer) {
    if (hasMinusZero(src, roi)) {
        flood<KeyOrder<true>>(src, marker, roi, norm, flag, buffer);
    } else {
        flood<KeyOrder<false>>(src, marker, roi, norm, flag, buffer);
    }
}

}  // namespace qvl
