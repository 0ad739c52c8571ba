// Gradient segmentation: regions grow where the source changes least.
#include "qvlcv/segment_gradient.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "core/check.h"
#include "core/work_buffer.h"
#include "image/copy.h"
#include "image/neighbours.h"

namespace qvl {
namespace {

// 256 queues, one for each level. A pixel waits at most once, so its index is all that a queue keeps of it.
class LevelQueues {
  public:
    // `next` has an entry for each pixel: who follows it in its queue.
    explicit LevelQueues(uint32_t* next) : next_(next) {}

    void push(int level, uint32_t pixel) {
        Queue& queue = queues_[level];
        const uint64_t bit = uint64_t{1} << (level % 64);
        (waiting_[level / 64] & bit ? next_[queue.last] : queue.first) = pixel;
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

    // The pixel that came first to this level, where one waits.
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

    // Who will probably come next at this level, to fetch what lies around it in time.
    uint32_t upcoming(int level) const { return queues_[level].first; }

  private:
    struct Queue {
        uint32_t first, last;
    };
    Queue queues_[256];
    uint64_t waiting_[4] = {};
    uint32_t* next_;
};

template <class T>
void prefetchAround(const T* pixel, ptrdiff_t stride) {
    __builtin_prefetch(pixel - stride);
    __builtin_prefetch(pixel + stride);
}

constexpr uint8_t boundary = 254, barrier = 255;

Bytes bufferSize(Size roi) { return Bytes(roi.width) * roi.height * 17 + 115; }

template <int channels>
int difference(const uint8_t* a, const uint8_t* b) {
    int largest = std::abs(a[0] - b[0]);
    for (int c = 1; c < channels; ++c) {
        const int d = std::abs(a[c] - b[c]);
        largest = d > largest ? d : largest;
    }
    return largest;
}

template <int channels, int connectivity>
void grow(View<const uint8_t> src, View<uint8_t> marker, Size roi, int touching, uint8_t* buffer) {
    const int64_t width = roi.width, count = width * roi.height;
    WorkBuffer work(buffer);
    LevelQueues queues(work.take<uint32_t>(count));
    uint8_t* const labels = work.take<uint8_t>(count);
    uint8_t* const colours = work.take<uint8_t>(count * channels);
    copyRoi<uint8_t>(marker, {labels, width}, roi);
    copyRoi<uint8_t>(src, {colours, width * channels}, {width * channels, roi.height});

    // The outer ring becomes a barrier: no pixel that grows needs to look for the edge.
    std::fill_n(labels, width, barrier);
    std::fill_n(labels + count - width, width, barrier);
    for (int64_t y = 0; y < roi.height; ++y) labels[y * width] = labels[(y + 1) * width - 1] = barrier;

    const auto neighbour = neighbours(width);
    const auto across = [=](int64_t p, int64_t q) {
        return difference<channels>(colours + p * channels, colours + q * channels);
    };
    const auto isLabel = [](uint8_t value) { return static_cast<uint8_t>(value - 1) < barrier - 1; };

    for (int64_t y = 1; y < roi.height - 1; ++y) {
        for (int64_t p = y * width + 1; p < (y + 1) * width - 1; ++p) {
            if (labels[p] != 0) continue;
            int least = LevelQueues::none;
            for (int i = 0; i < connectivity; ++i) {
                const int64_t q = p + neighbour[i];
                if (isLabel(labels[q])) least = std::min(least, across(p, q));
            }
            if (least == LevelQueues::none) continue;
            queues.push(least, p);
            labels[p] = barrier;  // until its turn
        }
    }
    if (queues.lowest() == LevelQueues::none) return;

    for (int level; (level = queues.lowest()) != LevelQueues::none;) {
        const int64_t p = queues.pop(level), upcoming = queues.upcoming(level);
        prefetchAround(labels + upcoming, width);
        prefetchAround(colours + upcoming * channels, width * channels);

        // The smallest number belongs to the neighbour that the pixel joins: the one that differs least; of
        // several no boundary, if possible, and the last.
        unsigned join = ~0u, free = 0;
        int steps[connectivity];
        for (int i = 0; i < connectivity; ++i) {
            const int64_t q = p + neighbour[i];
            const uint8_t other = labels[q];
            steps[i] = across(p, q);
            const unsigned rank = steps[i] << 16 | (other == boundary) << 15 | (7 - i) << 8 | other;
            const unsigned bid = rank | unsigned{!isLabel(other)} << 31;
            join = bid < join ? bid : join;
            free |= unsigned{other == 0} << i;
        }
        for (; free != 0; free &= free - 1) {
            const int i = std::countr_zero(free);
            queues.push(steps[i], p + neighbour[i]);
            labels[p + neighbour[i]] = barrier;
        }
        const uint8_t label = join;
        labels[p] = touching && label != boundary
                        ? regionAround(labels + p, neighbour, touching, label, boundary)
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

    const int touching = flag & QVL_WATERSHED_LINES_8 ? 8 : flag & QVL_WATERSHED_LINES_4 ? 4 : 0;
    norm == QVL_NORM_L1 ? grow<channels, 4>(src, marker, roi, touching, buffer)
                        : grow<channels, 8>(src, marker, roi, touching, buffer);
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
        return reportForRegion(roiSize, bufferSize(roiSize), pBufferSize);                                   \
    }
SEGMENT_GRADIENT(1)
SEGMENT_GRADIENT(3)
