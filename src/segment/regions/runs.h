// Regions as runs: pixels side by side in one row.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

#include "core/bytes.h"
#include "image/view.h"

namespace qvl {

// The channels of a pixel.
template <class T, size_t channels>
using Values = std::array<T, channels>;

// The pixels x .. end - 1 of row y.
struct Run {
    int64_t x, end, y;
};

template <class P>
void paintRun(View<P> image, Run run, P value) {
    P* const first = image.row(run.y) + run.x;
    const int64_t length = run.end - run.x;
    if constexpr (sizeof(P) == 1) {
        std::memset(first, std::bit_cast<uint8_t>(value), length);
    } else if (length <= 4) {
        // Noise leaves short runs of unpredictable length. Four stores, which may coincide, need no loop.
        first[0] = first[(length - 1) / 2] = first[length / 2] = first[length - 1] = value;
    } else {
        std::fill_n(first, length, value);
    }
}

// A list or stack of runs, 8 bytes each, of an image whose pixels can be counted in 32 bits.
class Runs {
  public:
    // `first` is the index y * width + x of the first pixel.
    struct Packed {
        uint32_t first, length;
    };

    Runs(Packed* memory, int64_t imageWidth) : packed_(memory), width_(static_cast<uint32_t>(imageWidth)) {}

    int64_t count() const { return count_; }
    Run operator[](int64_t i) const {
        const auto [first, length] = packed_[i];
        const int64_t x = first % width_;
        return {x, x + length, first / width_};
    }
    void push(const Run& run) {
        packed_[count_++] = {static_cast<uint32_t>(run.y * width_ + run.x),
                             static_cast<uint32_t>(run.end - run.x)};
    }
    Run pop() { return (*this)[--count_]; }

  private:
    Packed* packed_;
    uint32_t width_;
    int64_t count_ = 0;
};

// How many pixels a fill has changed, and their bounding box, in which `right` and `bottom` are exclusive.
struct Region {
    int64_t area = 0;
    int64_t left = INT32_MAX, top = INT32_MAX, right = 0, bottom = 0;

    void add(const Run& run) {
        area += run.end - run.x;
        left = std::min(left, run.x);
        right = std::max(right, run.end);
        top = std::min(top, run.y);
        bottom = std::max(bottom, run.y + 1);
    }
};

}  // namespace qvl
