// A structuring element as horizontal runs of set positions.
#pragma once

#include <algorithm>
#include <span>

#include "core/work_buffer.h"
#include "morph/structuring_element.h"

namespace qvl {

// Columns first .. first + length - 1 of one row of a mask.
struct MaskRun {
    int32_t row, first, length;
};
using MaskRuns = std::span<MaskRun>;

inline MaskRuns longestFirst(MaskRuns runs) {
    std::sort(runs.begin(), runs.end(),
              [](const MaskRun& a, const MaskRun& b) { return a.length > b.length; });
    return runs;
}

// For each row of the mask that is not empty, its columns from the first set position to the last, holes
// included.
inline MaskRuns rowExtents(const StructuringElement& element, WorkBuffer& work) {
    MaskRun* const extents = work.take<MaskRun>(element.height);
    size_t count = 0;
    for (int32_t j = 0; j < element.height; ++j) {
        int32_t first = 0, end = static_cast<int32_t>(element.width);
        while (first < end && !element.has(first, j)) ++first;
        while (first < end && !element.has(end - 1, j)) --end;
        if (first < end) extents[count++] = {j, first, end - first};
    }
    return longestFirst({extents, count});
}

inline int64_t totalLength(MaskRuns runs) {
    int64_t total = 0;
    for (const MaskRun& run : runs) total += run.length;
    return total;
}

// The runs between the holes of the extents, written to `storage`. None if it cannot hold them all.
inline MaskRuns splitAtHoles(const StructuringElement& element, MaskRuns extents, MaskRuns storage) {
    size_t count = 0;
    for (const MaskRun& extent : extents) {
        bool inRun = false;
        for (int32_t i = extent.first; i < extent.first + extent.length; ++i) {
            const bool isSet = element.has(i, extent.row);
            if (isSet && !inRun) {
                if (count == storage.size()) return {};
                storage[count++] = {extent.row, i, 0};
            }
            if (isSet) ++storage[count - 1].length;
            inRun = isSet;
        }
    }
    return longestFirst(storage.first(count));
}

}  // namespace qvl
