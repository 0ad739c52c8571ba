// Which source pixels reach a destination row or column of a larger level, and with what weights. Rows and
// columns follow the same rule; a source row or column is called a sample here.
#pragma once

#include <cmath>
#include <cstdint>

#include "pyramid/layer.h"

namespace qvl {

// How a weight between two taps is computed. The forms differ in the last bit.
enum class TapInterpolation { twoProducts, difference };

// What the weighted sum of a coordinate is multiplied by: for 8u with 15 fraction bits.
template <class T>
float upNormalisingFactor(float sumOfWeights) {
    constexpr float one = std::same_as<T, uint8_t> ? 32768 : 1;
    return countsAsZero(sumOfWeights) ? sumOfWeights : one / sumOfWeights;
}

// Walks along the destination coordinates, from 0 upwards.
class UpWeights {
  public:
    UpWeights(LayerKernel kernel, float rate, TapInterpolation interpolation, int64_t srcLength)
        : kernel_(kernel),
          rate_(rate),
          interpolation_(interpolation),
          first_(-kernel.radius()),
          end_(srcLength + kernel.radius()) {}

    // Calls use(sample, weight, isOnGrid) for the samples that reach coordinate d, and returns the sum of
    // their weights. They follow each other without a gap, lie within the kernel's radius of the source, and
    // are no more than the taps.
    template <class Use>
    float eachSample(int64_t d, Use use) {
        while (first_ < end_ && place(first_).lastReached < d) ++first_;
        float sum = 0;
        for (int64_t sample = first_; sample < std::min(end_, first_ + kernel_.size); ++sample) {
            const Placement at = place(sample);
            if (at.firstReached > d) break;
            const float* tap = kernel_.taps + (d - at.underTap0);
            if (at.isOnGrid) {
                use(sample, *tap, true);
                sum += *tap;
            } else if (interpolation_ == TapInterpolation::twoProducts) {
                const float weight = tap[0] * (1 - at.phase) + tap[-1] * at.phase;
                use(sample, weight, false);
                sum += weight;
            } else {
                const float change = (tap[-1] - tap[0]) * at.phase;
                use(sample, tap[0] + change, false);
                sum = (sum + tap[0]) + change;
            }
        }
        return sum;
    }

    // Whether a sample lies exactly on a destination coordinate.
    bool isOnGrid(int64_t sample) const { return place(sample).isOnGrid; }

  private:
    struct Placement {
        int64_t underTap0, firstReached, lastReached;
        float phase;  // how far the sample lies beyond the coordinate under the centre tap
        bool isOnGrid;
    };

    Placement place(int64_t sample) const {
        const float position = static_cast<float>(sample) * rate_;
        // Adding 100 rounds the position, so a phase may be slightly negative. That is part of the result.
        const int64_t centre = static_cast<int64_t>(std::floor(position + 100.0f)) - 100;
        const float phase = position - static_cast<float>(centre);
        const int64_t low = centre - kernel_.radius(), high = centre + kernel_.radius();
        if (!countsAsZero(phase)) return {low, low + 1, high, phase, false};
        const int zeroEndTap = kernel_.taps[0] == 0;
        return {low, low + zeroEndTap, high - zeroEndTap, phase, true};
    }

    LayerKernel kernel_;
    float rate_;
    TapInterpolation interpolation_;
    int64_t first_, end_;
};

}  // namespace qvl
