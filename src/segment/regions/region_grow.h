// The flood fill in which each pixel is compared with the neighbour through which it is reached.
#pragma once

#include "core/work_buffer.h"
#include "image/view.h"
#include "segment/regions/runs.h"
#include "vector/extremes.h"

namespace qvl {

// Gives `value` to the seed and to every pixel that a chain of 4- or 8-connected neighbours reaches from it,
// where joins(from, to) holds for each step. The buffer holds 9 * width * height + 2 * (width + height) + 27
// bytes.
//
// All comparisons need the old values, so the runs are listed first and painted at the end.
template <int connectivity, class P, class Joins>
Region growRegion(View<P> image, Size roi, QvlPoint seed, Joins joins, P value, uint8_t* buffer) {
    WorkBuffer work(buffer);
    Runs runs(work.take<Runs::Packed>(Bytes(roi.width) * roi.height), roi.width);
    Region region;

    // A byte for each pixel tells whether it is in the region. A frame of taken pixels keeps the region in
    // the ROI.
    const int64_t stride = roi.width + 2, framedCount = stride * (roi.height + 2);
    uint8_t* const framed = work.take<uint8_t>(framedCount);
    const View<uint8_t> taken{framed + stride + 1, stride};
    std::fill_n(framed, framedCount, 1);
    for (int64_t y = 0; y < roi.height; ++y) std::fill_n(taken.row(y), roi.width, 0);
    const auto isFree = [](uint8_t mark) { return mark == 0; };

    // Returns the end of the run.
    const auto takeRunAround = [&](int64_t x, int64_t y) {
        const P* const row = image.row(y);
        uint8_t* const marks = taken.row(y);
        int64_t end = x + 1;
        marks[x] = 1;
        while (isFree(marks[end]) && joins(row[end - 1], row[end])) marks[end++] = 1;
        while (isFree(marks[x - 1]) && joins(row[x], row[x - 1])) marks[--x] = 1;
        runs.push({x, end, y});
        region.add({x, end, y});
        return end;
    };

    // Each listed run searches the rows above and below it, which makes the list longer.
    constexpr int64_t reach = connectivity == 8 ? 1 : 0;
    takeRunAround(seed.x, seed.y);
    for (int64_t i = 0; i < runs.count(); ++i) {
        const Run run = runs[i];
        const P* const row = image.row(run.y);
        const int64_t from = std::max<int64_t>(run.x - reach, 0), end = std::min(run.end + reach, roi.width);
        for (const int64_t y : {run.y - 1, run.y + 1}) {
            for (int64_t x = from; (x = findFirst(taken.row(y), x, end, isFree)) < end;) {
                const P candidate = image.row(y)[x];
                bool reached = false;
                for (int64_t p = std::max(x - reach, run.x); p < std::min(x + reach + 1, run.end); ++p) {
                    reached = reached || joins(row[p], candidate);
                }
                x = reached ? takeRunAround(x, y) : x + 1;
            }
        }
    }

    for (int64_t i = 0; i < runs.count(); ++i) paintRun(image, runs[i], value);
    return region;
}

}  // namespace qvl
