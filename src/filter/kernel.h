// A one-dimensional kernel with its divisor.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>

namespace qvl {

constexpr bool isThreeOrFive(int32_t taps) { return taps == 3 || taps == 5; }

template <class Tap>
struct Kernel {
    const Tap* taps;
    int32_t size, divisor;
    int32_t anchor = 0;  // the tap over the output pixel

    float reciprocal() const { return 1.0f / static_cast<float>(divisor); }
    bool dividesByPowerOfTwo() const {
        return std::has_single_bit(static_cast<uint32_t>(std::abs(int64_t{divisor})));
    }
    bool hasNegativeTap() const { return *std::min_element(taps, taps + size) < 0; }

    // The sum of the magnitudes of integer taps. Times the largest pixel, it bounds every partial sum.
    int64_t absoluteSum() const {
        int64_t sum = 0;
        for (int j = 0; j < size; ++j) sum += std::abs(int64_t{taps[j]});
        return sum;
    }
};

}  // namespace qvl
