// Gradient segmentation: regions grow where the source changes least.
#include "qvlcv/segment_gradient.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "core/check.h"
#include "core/work_buffer.h"
#include "image/copy.h"
#include "image/neighbours.h"
#include "segment/watershed/region_around.h"

namespace qvl {
namespace {

// A first-in, first-out queue for each of 256 levels. A pixel is queued at most once, so the queues are
// linked lists through one array.
class LevelQueues {
  public:
    // `next` has an entry for each pixel: the pixel that follows it in its queue.
    explicit LevelQueues(uint32_t* next) : next_(next) {}

    void push(int level, uint32_t pixel) {
        Queue& queue = queues_[level];
        const uint64_t bit = uint64_t{1} << (level % 64);
        uint32_t& link = waiting_[level / 64] & bit ? next_[queue.last] : queue.first;
        link = pixel;
        queue.last = pixel;
        waiting_[level / 64] |= bit;
    }

    // The lowest level at which a pixel waits, or `none`.
    static constexpr int none = 256;
    int lowest() const {
        int level = 0;
        for (const uint64_t word : waiting_) {
            if (word != 0) return level + std::countr_zero(word);
            level += 64;
        }
        return none;
    }

    // Takes the first pixel from a queue that is not empty.
    uint32_t pop(int level) {
        Queue& queue = queues_[level];
        const uint32_t pixel = queue.first;
        if (pixel == queue.last) {
            waiting_[level / 64] &= ~(uint64_t{1} << (level % 64));
        } else {
            queue.first = next_[pixel];
            __builtin_prefetch(next_ + queue.first);
        }
        return pixel;
    }

    // The pixel that will probably be next, for prefetching.
    uint32_t upcoming(int level) const { return queues_[level].first; }

  private:
    struct Queue {
        uint32_t first, last;
    };
    Queue queues_[256];
    uint64_t waiting_[4] = {};  // a bit for each queue that is not empty
    uint32_t* next_;
};

template <class T>
void prefetchAround(const T* pixel, ptrdiff_t stride) {
    __builtin_prefetch(pixel - stride);
    __builtin_prefetch(pixel + stride);
}

constexpr uint8_t boundary = QVL_SEGMENT_BOUNDARY, barrier = QVL_SEGMENT_BARRIER;

// Whether a pixel can be joined: it belongs to a region or to a boundary.
bool isLabel(uint8_t value) { return value != 0 && value != barrier; }

// A pixel joins the neighbour of the lowest rank, which one minimum finds without a branch. From the highest
// bits down: it has a label, it differs least, it is no boundary, it comes last. The lowest byte is its
// label.
uint32_t rankOf(uint8_t label, int difference, int index) {
    return uint32_t{!isLabel(label)} << 31 | difference << 16 | (label == boundary) << 15 | (7 - index) << 8 |
           label;
}

// The reported size is part of the interface, though less is used.
Bytes bufferSize(Size roi) { return Bytes(roi.width) * roi.height * 17 + 115; }

// The largest difference in any channel.
template <int channels>
int difference(const uint8_t* a, const uint8_t* b) {
    int largest = std::abs(a[0] - b[0]);
    for (int c = 1; c < channels; ++c) {
        const int d = std::abs(a[c] - b[c]);
        largest = d > largest ? d : largest;
    }
    return largest;
}

// `lineNeighbours` tells among how many neighbours a second region makes a pixel a boundary: 4, 8 or 0.
template <int channels, int connectivity>
void grow(View<const uint8_t> src, View<uint8_t> marker, Size roi, int lineNeighbours, uint8_t* buffer) {
    const int64_t width = roi.width, count = width * roi.height;
    WorkBuffer work(buffer);
    LevelQueues queues(work.take<uint32_t>(count));
    uint8_t* const labels = work.take<uint8_t>(count);
    uint8_t* const colours = work.take<uint8_t>(count * channels);
    copyRoi<uint8_t>(marker, {labels, width}, roi);
    copyRoi<uint8_t>(src, {colours, width * channels}, {width * channels, roi.height});

    // The outer ring becomes a barrier, so every pixel that grows has all its neighbours.
    std::fill_n(labels, width, barrier);
    std::fill_n(labels + count - width, width, barrier);
    for (int64_t y = 0; y < roi.height; ++y) labels[y * width] = labels[(y + 1) * width - 1] = barrier;

    const Neighbours neighbour = neighbours(width);
    const auto differenceOf = [=](int64_t p, int64_t q) {
        return difference<channels>(colours + p * channels, colours + q * channels);
    };

    // Queues the free pixels beside a label. A queued pixel counts as a barrier until its turn comes.
    for (int64_t y = 1; y < roi.height - 1; ++y) {
        for (int64_t p = y * width + 1; p < (y + 1) * width - 1; ++p) {
            if (labels[p] != 0) continue;
            int least = LevelQueues::none;
            for (int i = 0; i < connectivity; ++i) {
                const int64_t q = p + neighbour[i];
                if (isLabel(labels[q])) least = std::min(least, differenceOf(p, q));
            }
            if (least == LevelQueues::none) continue;
            queues.push(least, p);
            labels[p] = barrier;
        }
    }
    if (queues.lowest() == LevelQueues::none) return;

    // The first pixel of the lowest queue joins a neighbour, and queues its free neighbours.
    for (int level; (level = queues.lowest()) != LevelQueues::none;) {
        const int64_t p = queues.pop(level), upcoming = queues.upcoming(level);
        prefetchAround(labels + upcoming, width);
        prefetchAround(colours + upcoming * channels, width * channels);

        uint32_t lowestRank = UINT32_MAX, freeNeighbours = 0;
        int differences[connectivity];
        for (int i = 0; i < connectivity; ++i) {
            const int64_t q = p + neighbour[i];
            const uint8_t other = labels[q];
            differences[i] = differenceOf(p, q);
            const uint32_t rank = rankOf(other, differences[i], i);
            lowestRank = rank < lowestRank ? rank : lowestRank;
            freeNeighbours |= uint32_t{other == 0} << i;
        }
        for (; freeNeighbours != 0; freeNeighbours &= freeNeighbours - 1) {
            const int i = std::countr_zero(freeNeighbours);
            queues.push(differences[i], p + neighbour[i]);
            labels[p + neighbour[i]] = barrier;
        }
        const uint8_t label = lowestRank & 0xFF;
        labels[p] = lineNeighbours != 0 && label != boundary
                        ? regionAround(labels + p, neighbour, lineNeighbours, label, boundary)
                        : label;
    }
    copyRoi<uint8_t>({labels, width}, marker, roi);
}

template <int channels>
QvlStatus segmentGradient(View<const uint8_t> src, View<uint8_t> marker, Size roi, QvlNorm norm, int32_t flag,
                          uint8_t* buffer) {
    Check check;
    check.notNull(src.data, marker.data, buffer);
    check.size(roi);
    check.require([=] { return bufferSize(roi).fits<int32_t>(); }, QVL_ERR_SIZE);
    check.steps(roi.width, channels, src.step);
    check.steps(roi.width, 1, marker.step);
    check.require(norm == QVL_NORM_INF || norm == QVL_NORM_L1, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    const int lineNeighbours = flag & QVL_WATERSHED_LINES_8 ? 8 : flag & QVL_WATERSHED_LINES_4 ? 4 : 0;
    norm == QVL_NORM_L1 ? grow<channels, 4>(src, marker, roi, lineNeighbours, buffer)
                        : grow<channels, 8>(src, marker, roi, lineNeighbours, buffer);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define SEGMENT_GRADIENT(channels)                                                                           \
    QvlStatus qvliSegmentGradient_8u_C##channels##IR(const uint8_t* pSrc, int32_t srcStep, uint8_t* pMarker, \
                                                     int32_t markerStep, QvlSize roiSize, QvlNorm norm,      \
                                                     int32_t flag, uint8_t* pBuffer) {                       \
        return segmentGradient<channels>({pSrc, srcStep}, {pMarker, markerStep}, roiSize, norm, flag,        \
                                         pBuffer);                                                           \
    }                                                                                                        \
    QvlStatus qvliSegmentGradientGetBufferSize_8u_C##channels##R(QvlSize roiSize, int32_t* pBufferSize) {    \
        return reportForRoi(roiSize, bufferSize(roiSize), pBufferSize);                                      \
    }
SEGMENT_GRADIENT(1)
SEGMENT_GRADIENT(3)
