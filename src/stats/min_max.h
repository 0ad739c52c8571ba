// The first pass of the search for extremes: their values, and the first row that holds each.
#pragma once

#include "stats/gather.h"
#include "vector/extremes.h"

namespace qvl {

template <class T>
struct ExtremeRows {
    ValueRange<T> range;
    int64_t lowRow = 0, highRow = 0;
};

// Continues from `found`. Only a strictly lower or higher value replaces an extreme, so the first row that
// holds it counts.
template <class T>
ExtremeRows<T> findExtremeRows(Gather<T>& gather, Size roi, ExtremeRows<T> found = {}) {
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) {
        const ValueRange<T> chunk = rangeOf(gather(x, y, n), n);
        if (chunk.low < found.range.low) found.lowRow = y;
        if (chunk.high > found.range.high) found.highRow = y;
        found.range.widen(chunk.low, chunk.high);
    });
    return found;
}

}  // namespace qvl
