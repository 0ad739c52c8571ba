// For floods that take one pixel after the other: queues by level, and what lies around a pixel.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace qvl {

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

// The way to the eight neighbours of a pixel, in the order in which they are visited; the first four share an
// edge with it.
using Neighbours = std::array<ptrdiff_t, 8>;
constexpr Neighbours neighbours(ptrdiff_t stride) {
    return {-1, 1, -stride, stride, -stride - 1, -stride + 1, stride - 1, stride + 1};
}

template <class T>
void prefetchAround(const T* pixel, ptrdiff_t stride) {
    __builtin_prefetch(pixel - stride);
    __builtin_prefetch(pixel + stride);
}

// The region of `own` and the first `count` neighbours of a pixel, or `border` when there are several or
// none. Labels of regions lie between 0 and `border`; the others do not count. Labels are multiples of `one`;
// what else stands below it does not matter.
template <uint32_t one = 1, class Label>
Label regionAround(const Label* pixel, const Neighbours& neighbour, int count, Label own, Label border) {
    // Lowered by one, 0 becomes the highest label; raised until `border` is 0, the others become the lowest.
    const Label up = -border;
    Label lowest = std::min<Label>(border - one, own - one), highest = own + up;
    for (int i = 0; i < count; ++i) {
        const Label label = pixel[neighbour[i]];
        lowest = std::min<Label>(lowest, label - one);
        highest = std::max<Label>(highest, label + up);
    }
    const Label region = lowest + one, apart = (region + up) ^ highest;
    return apart < one ? region & -one : border;
}

}  // namespace qvl
