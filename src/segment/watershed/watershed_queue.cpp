// Watershed with a queue for each grey level: the lowest pixel comes first and, within a level, the one that
// was reached first.
#include <algorithm>
#include <type_traits>

#include "core/work_buffer.h"
#include "image/neighbours.h"
#include "image/view.h"
#include "segment/watershed/region_around.h"
#include "segment/watershed/watershed.h"

namespace qvl {
namespace {

// The indices of pixels, from `first` to just before `end`.
struct Queue {
    uint32_t *first, *end;
};

template <int connectivity, class Label>
class QueueFlood {
  public:
    QueueFlood(View<const uint8_t> src, View<const Label> marker, Size roi, uint8_t* buffer) : roi_(roi) {
        const int64_t count = roi.width * roi.height, framedCount = stride_ * (roi.height + 2);
        WorkBuffer work(buffer);
        uint32_t* queueMemory = work.take<uint32_t>(count);
        roundMemory_ = work.take<uint32_t>(count);
        pixels_ = work.take<Packed>(framedCount);

        // A frame of lines stops the flood at the edge of the ROI.
        std::fill_n(pixels_, framedCount, line);
        uint32_t histogram[256] = {};
        for (int64_t y = 0; y < roi.height; ++y) {
            Packed* const row = pixels_ + indexOf(0, y);
            for (int64_t x = 0; x < roi.width; ++x) {
                const uint8_t level = src.row(y)[x];
                row[x] = Packed{marker.row(y)[x]} * labelUnit | level;
                ++histogram[level];
            }
        }
        // Until its level is flooded, a queue receives only pixels of that level.
        for (int level = 0; level < 256; ++level) {
            queues_[level] = {queueMemory, queueMemory};
            queueMemory += histogram[level];
        }
    }

    // Queues the seeds that have a free neighbour. Here and below, `lineNeighbours` tells among how many
    // neighbours a second region turns a pixel into a line: 4, 8, or 0 for no lines.
    void queueSeeds(int lineNeighbours) {
        const Neighbours neighbour = neighbours(stride_);
        for (int64_t y = 0; y < roi_.height; ++y) {
            for (int64_t i = indexOf(0, y), end = i + roi_.width; i < end; ++i) {
                Packed* const pixel = pixels_ + i;
                if (isFree(*pixel)) continue;
                const auto isFreeAt = [=](ptrdiff_t offset) { return isFree(pixel[offset]); };
                if (std::any_of(neighbour.begin(), neighbour.begin() + connectivity, isFreeAt)) {
                    *queues_[levelOf(*pixel)].end++ = i;
                }
                if (lineNeighbours != 0 && *pixel < line) {
                    *pixel = regionAround<labelUnit>(pixel, neighbour, lineNeighbours, *pixel, line);
                }
            }
        }
    }

    // Floods a level in rounds, each of which advances by one pixel. A round is split into two loops so that
    // neither has a branch that depends on the picture.
    void floodLevel(int level, int lineNeighbours) {
        Queue round = queues_[level];

        // From now on lower pixels join this queue too. It moves to memory that can hold every pixel.
        Queue& nextRound = queues_[level];
        nextRound.end = roundMemory_;
        while (round.first != round.end) {
            // The next round overwrites the list of claimed pixels, but never ahead of the one being read.
            nextRound.first = nextRound.end;
            const Queue claimed = claimNeighbours(round, lineNeighbours != 0, nextRound.first);
            enqueue(claimed, level, lineNeighbours);
            round = nextRound;
        }
    }

    void writeLabels(View<Label> marker) const {
        for (int64_t y = 0, width = roi_.width; y < roi_.height; ++y) {
            const Packed* const from = pixels_ + indexOf(0, y);
            Label* const to = marker.row(y);
            for (int64_t x = 0; x < width; ++x) to[x] = from[x] / labelUnit;
        }
    }

  private:
    // The label of a pixel in the upper half, and its grey level in the lower half.
    using Packed = std::conditional_t<sizeof(Label) == 1, uint16_t, uint32_t>;
    static constexpr Packed labelUnit = 1 << 8 * sizeof(Label), labelBits = -labelUnit, line = labelBits;
    static bool isFree(Packed pixel) { return pixel < labelUnit; }
    static int levelOf(Packed pixel) { return pixel & 0xFF; }

    int64_t indexOf(int64_t x, int64_t y) const { return (y + 1) * stride_ + x + 1; }

    // Lists the free neighbours of a round's pixels at `list`. Afterwards they are no longer free: each has
    // the label of the pixel that claimed it or, if lines are drawn, counts as a line until `enqueue`
    // decides.
    Queue claimNeighbours(Queue round, bool drawsLines, uint32_t* list) {
        const Neighbours neighbour = neighbours(stride_);
        uint32_t* end = list;
        for (const uint32_t* index = round.first; index != round.end; ++index) {
            const int64_t pixel = *index;
            const Packed label = drawsLines ? line : pixels_[pixel] & labelBits;
            for (int i = 0; i < connectivity; ++i) {
                // Every neighbour is written to the list, but only a free one stays. The list has space for
                // the extra entry, since a seed is never claimed.
                const int64_t other = pixel + neighbour[i];
                const int64_t minusOneIfFree = (int64_t{pixels_[other]} - labelUnit) >> 63;
                *end = other;
                end -= minusOneIfFree;
                pixels_[other] |= label & minusOneIfFree;
            }
        }
        return {list, end};
    }

    // Afterwards each claimed pixel has its final label, and waits for the next round or for its own, higher
    // level.
    void enqueue(Queue claimed, int level, int lineNeighbours) {
        const Neighbours neighbour = neighbours(stride_);
        for (const uint32_t* index = claimed.first; index != claimed.end; ++index) {
            Packed* const pixel = pixels_ + *index;
            Queue& queue = queues_[std::max(levelOf(*pixel), level)];
            if (lineNeighbours != 0)
                *pixel = regionAround<labelUnit>(pixel, neighbour, lineNeighbours, Packed{0}, line);
            *queue.end++ = *index;
        }
    }

    Size roi_;
    int64_t stride_ = roi_.width + 2;
    Packed* pixels_;
    uint32_t* roundMemory_;
    Queue queues_[256];
};

template <int connectivity, class Label>
void flood(View<const uint8_t> src, View<Label> marker, Size roi, int32_t flag, uint8_t* buffer) {
    // Where both kinds of lines are asked for, the seeds follow one and all other pixels the other.
    const bool lines4 = flag & QVL_WATERSHED_LINES_4, lines8 = flag & QVL_WATERSHED_LINES_8;
    const int aroundSeeds = lines8 ? 8 : lines4 ? 4 : 0, aroundOthers = lines4 ? 4 : lines8 ? 8 : 0;

    QueueFlood<connectivity, Label> flood(src, marker, roi, buffer);
    flood.queueSeeds(aroundSeeds);
    for (int level = 0; level < 256; ++level) flood.floodLevel(level, aroundOthers);
    flood.writeLabels(marker);
}

}  // namespace

template <class Label>
void queueWatershed(View<const uint8_t> src, View<Label> marker, Size roi, QvlNorm norm, int32_t flag,
                    uint8_t* buffer) {
    norm == QVL_NORM_L1 ? flood<4>(src, marker, roi, flag, buffer) : flood<8>(src, marker, roi, flag, buffer);
}
template void queueWatershed(View<const uint8_t>, View<uint8_t>, Size, QvlNorm, int32_t, uint8_t*);
template void queueWatershed(View<const uint8_t>, View<uint16_t>, Size, QvlNorm, int32_t, uint8_t*);

}  // namespace qvl
