// The scan-line flood fill, for connected pixels whose values lie in a band.
#pragma once

#include "core/work_buffer.h"
#include "image/view.h"
#include "segment/regions/runs.h"
#include "vector/extremes.h"

namespace qvl {

// The values from low to high in every channel. A NaN lies in no band.
template <class T, size_t channels>
struct Band {
    Values<T, channels> low, high;

    bool holds(const Values<T, channels>& v) const {
        bool inside = true;
        for (size_t c = 0; c < channels; ++c) {
            const bool notBelow = low[c] <= v[c], notAbove = v[c] <= high[c];
            inside = inside & notBelow & notAbove;
        }
        return inside;
    }
};
template <class T, size_t channels>
Band(Values<T, channels>, Values<T, channels>) -> Band<T, channels>;

// The reported size of the buffer of the plain and range fills, and of marker labelling.
constexpr Bytes fillBufferSize(Size roi) { return Bytes(6) * roi.width * roi.height + 32; }

// Gives `value`, which lies outside of the band, to the seed pixel and to all pixels of the band that are
// connected with it through 4 or 8 neighbours.
//
// Painted runs wait on a stack until the rows above and below them are searched. The stack never needs more
// than 5 * width * height + 32 bytes, at 8 bytes a run:
// - A row has at most (width + 1) / 2 runs, which proves it for the width 2 and for widths from 4 on.
// - At width 3, a row with two waiting runs lies beside a row with at most one, since the run that found them
//   has left the stack.
// - At width 1, at most two runs wait.
template <int connectivity, class T, size_t channels>
Region fillRegion(View<Values<T, channels>> image, Size roi, QvlPoint seed, Band<T, channels> band,
                  Values<T, channels> value, uint8_t* buffer) {
    constexpr int64_t reach = connectivity == 8 ? 1 : 0;
    const auto inside = [band](const Values<T, channels>& v) { return band.holds(v); };
    const auto outside = [band](const Values<T, channels>& v) { return !band.holds(v); };
    Runs waiting(WorkBuffer(buffer).take<Runs::Packed>(0), roi.width);
    Region region;

    const auto paintRunAround = [&](int64_t x, int64_t y) {
        Values<T, channels>* const row = image.row(y);
        const int64_t end = findFirst(row, x + 1, roi.width, outside);
        while (x > 0 && inside(row[x - 1])) --x;
        std::fill(row + x, row + end, value);
        region.add({x, end, y});
        return Run{x, end, y};
    };

    Run run = paintRunAround(seed.x, seed.y);
    while (true) {
        const int64_t from = std::max<int64_t>(run.x - reach, 0), end = std::min(run.end + reach, roi.width);
        for (const int64_t y : {run.y - 1, run.y + 1}) {
            if (y < 0 || y >= roi.height) continue;
            for (int64_t x = from; (x = findFirst(image.row(y), x, end, inside)) < end;) {
                const Run found = paintRunAround(x, y);
                waiting.push(found);
                x = found.end + 1;
            }
        }
        if (waiting.count() == 0) return region;
        run = waiting.pop();
    }
}

}  // namespace qvl
