// Watershed pixel by pixel: the lowest comes first and, at one level, whoever was reached first.
#include <algorithm>
#include <limits>
#include <type_traits>

#include "core/work_buffer.h"
#include "image/neighbours.h"
#include "image/view.h"
#include "segment/watershed/watershed.h"

namespace qvl {
namespace {

template <int connectivity, class Label>
void flood(View<const uint8_t> src, View<Label> marker, Size roi, int32_t flag, uint8_t* buffer) {
    // One number holds the label of a pixel above its level: below `one`, the pixel is free.
    using Cell = std::conditional_t<sizeof(Label) == 1, uint16_t, uint32_t>;
    constexpr int shift = 8 * sizeof(Label);
    constexpr Cell one = 1 << shift, line = -one;

    const int64_t stride = roi.width + 2, inside = stride + 1, count = roi.width * roi.height;
    WorkBuffer work(buffer);
    uint32_t* const waiting = work.take<uint32_t>(count);
    uint32_t* const reached = work.take<uint32_t>(count);
    Cell* const cells = work.take<Cell>(stride * (roi.height + 2));
    std::fill_n(cells, stride * (roi.height + 2), line);  // a frame of lines ends the flood

    uint32_t population[256] = {};
    for (int64_t y = 0; y < roi.height; ++y) {
        for (int64_t x = 0; x < roi.width; ++x) {
            const uint8_t level = src.row(y)[x];
            cells[inside + y * stride + x] = Cell{marker.row(y)[x]} << shift | level;
            ++population[level];
        }
    }
    // Who waits for a level to come has that level: each queue has room for all of its pixels.
    struct {
        uint32_t *first, *last;
    } queues[256];
    uint32_t* room = waiting;
    for (int level = 0; level < 256; ++level) {
        queues[level] = {room, room};
        room += population[level];
    }

    const auto neighbour = neighbours(stride);
    const bool lines4 = flag & QVL_WATERSHED_LINES_4, lines8 = flag & QVL_WATERSHED_LINES_8;
    const int aroundSeeds = lines8 ? 8 : lines4 ? 4 : 0, aroundOthers = lines4 ? 4 : lines8 ? 8 : 0;

    // Seeds with free neighbours start the flood.
    for (int64_t y = 0; y < roi.height; ++y) {
        for (int64_t x = 0; x < roi.width; ++x) {
            const int64_t i = inside + y * stride + x;
            if (cells[i] < one) continue;
            const auto isFree = [&](ptrdiff_t n) { return cells[i + n] < one; };
            const uint8_t level = cells[i];
            if (std::any_of(neighbour.begin(), neighbour.begin() + connectivity, isFree))
                *queues[level].last++ = i;
            if (aroundSeeds && cells[i] < line) {
                cells[i] = regionAround<one>(cells + i, neighbour, aroundSeeds, cells[i], line);
            }
        }
    }
    // Each level is flooded in rounds of two loops. Neither has a branch that hangs on the picture.
    for (int level = 0; level < 256; ++level) {
        auto [next, end] = queues[level];
        uint32_t*& joined = queues[level].last = reached;
        while (next != end) {
            // Those who wait give their label to their free neighbours, or mark them until it is known.
            uint32_t *const start = joined, *found = start;
            for (; next != end; ++next) {
                const int64_t pixel = *next;
                const Cell label = aroundOthers ? line : cells[pixel] & line;
                for (int i = 0; i < connectivity; ++i) {
                    const int64_t n = pixel + neighbour[i];
                    const int64_t free = (int64_t{cells[n]} - one) >> 63;  // -1 or 0
                    *found = n;  // there is room: one pixel at least is a seed and never found
                    found -= free;
                    cells[n] |= label & free;
                }
            }
            // These queue up, for the next round unless they lie higher.
            for (next = start; next != found; ++next) {
                Cell* const cell = cells + *next;
                const uint8_t own = *cell;
                if (aroundOthers) *cell = regionAround<one>(cell, neighbour, aroundOthers, Cell{0}, line);
                *queues[std::max<int>(own, level)].last++ = *next;
            }
            next = start;
            end = joined;
        }
    }
    for (int64_t y = 0; y < roi.height; ++y) {
        for (int64_t x = 0; x < roi.width; ++x) marker.row(y)[x] = cells[inside + y * stride + x] >> shift;
    }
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
