// Watershed pixel by pixel: the lowest comes first and, at one level, whoever was reached first.
#include <algorithm>
#include <limits>

#include "core/work_buffer.h"
#include "image/copy.h"
#include "segment/level_queues.h"
#include "segment/watershed.h"

namespace qvl {
namespace {

template <int connectivity, class Label>
void flood(View<const uint8_t> src, View<Label> marker, Size roi, int32_t flag, uint8_t* buffer) {
    constexpr Label line = std::numeric_limits<Label>::max();
    // A frame of lines around the labels ends the flood there. All planes share its stride, so that one
    // index serves them all.
    const int64_t stride = roi.width + 2, count = stride * (roi.height + 2), inside = stride + 1;
    WorkBuffer work(buffer);
    LevelQueues queues(work.take<uint32_t>(count - stride));  // nobody waits in the last row
    Label* const labels = work.take<Label>(count);
    uint8_t* const levels = work.take<uint8_t>(count);
    std::fill_n(labels, count, line);
    const View<Label> result{labels + inside, static_cast<ptrdiff_t>(stride * sizeof(Label))};
    copyRoi<Label>(marker, result, roi);
    copyRoi<uint8_t>(src, {levels + inside, stride}, roi);

    const auto neighbour = neighbours(stride);
    const bool lines4 = flag & QVL_WATERSHED_LINES_4, lines8 = flag & QVL_WATERSHED_LINES_8;
    const int aroundSeeds = lines8 ? 8 : lines4 ? 4 : 0, aroundOthers = lines4 ? 4 : lines8 ? 8 : 0;

    for (int64_t y = 0; y < roi.height; ++y) {
        for (int64_t x = 0; x < roi.width; ++x) {
            const int64_t i = inside + y * stride + x;
            if (labels[i] == 0) continue;
            const auto isFree = [&](ptrdiff_t n) { return labels[i + n] == 0; };
            if (std::any_of(&neighbour[0], &neighbour[connectivity], isFree)) queues.push(levels[i], i);
            if (aroundSeeds && labels[i] != line) {
                labels[i] = regionAround(labels + i, neighbour, aroundSeeds, labels[i], line);
            }
        }
    }
    for (int level; (level = queues.lowest()) != LevelQueues::none;) {
        const int64_t pixel = queues.pop(level), upcoming = queues.upcoming(level);
        prefetchAround(labels + upcoming, stride);
        prefetchAround(levels + upcoming, stride);

        unsigned free = 0;  // one loop over the few that are costs less than a branch for each neighbour
        for (int i = 0; i < connectivity; ++i) free |= unsigned{labels[pixel + neighbour[i]] == 0} << i;
        for (; free != 0; free &= free - 1) {
            const int64_t n = pixel + neighbour[std::countr_zero(free)];
            queues.push(std::max<int>(levels[n], level), n);
            labels[n] = aroundOthers ? regionAround<Label>(labels + n, neighbour, aroundOthers, 0, line)
                                     : labels[pixel];
        }
    }
    copyRoi<Label>(result, marker, roi);
}

}  // namespace

template <class Label>
void watershedByQueues(View<const uint8_t> src, View<Label> marker, Size roi, QvlNorm norm, int32_t flag,
                       uint8_t* buffer) {
    norm == QVL_NORM_L1 ? flood<4>(src, marker, roi, flag, buffer) : flood<8>(src, marker, roi, flag, buffer);
}
template void watershedByQueues(View<const uint8_t>, View<uint8_t>, Size, QvlNorm, int32_t, uint8_t*);
template void watershedByQueues(View<const uint8_t>, View<uint16_t>, Size, QvlNorm, int32_t, uint8_t*);

}  // namespace qvl
