// Pixels that wait for their turn.
#pragma once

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
        }
        return pixel;
    }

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
constexpr std::array<ptrdiff_t, 8> neighbours(ptrdiff_t stride) {
    return {-1, 1, -stride, stride, -stride - 1, -stride + 1, stride - 1, stride + 1};
}

}  // namespace qvl
