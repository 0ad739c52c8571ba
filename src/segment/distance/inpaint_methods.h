// The two ways in which inpainting makes a pixel from its known neighbours. The order of the float operations
// decides single grey levels, so it is part of the result.
//
// A pixel is `clipped` when the square of its neighbours does not lie wholly in the box. Its disc is then
// that of the whole part of the radius, and some of its formulas differ a little.
#pragma once

#include <array>
#include <cmath>

#include "segment/distance/inpaint_state.h"

namespace qvl {

// The known ones among the four direct, or the four diagonal neighbours of a pixel.
struct KnownNeighbours {
    const uint8_t* pixels[4];
    int count = 0;
};

struct WeightedMean {
    // The weight is never 0, so there is always a mean.
    float sum = 0, weight = 1e-30f;

    void add(uint8_t value, float w) {
        sum += value * w;
        weight += w;
    }
    float mean() const { return sum / weight; }

    bool isWeak() const { return weight < 1e-4f; }

    // Turns a weak mean into that of these neighbours. A clipped pixel adds them with weight 1 to the weak
    // sums; any other drops the weak sum and gives them weight 255. The two differ in how a tie is rounded,
    // and where no neighbour is known.
    template <bool clipped>
    void fallBack(const KnownNeighbours& known, int channel) {
        if constexpr (clipped) {
            for (int i = 0; i < known.count; ++i) add(known.pixels[i][channel], 1);
        } else {
            int total = 0;
            for (int i = 0; i < known.count; ++i) total += known.pixels[i][channel];
            sum = static_cast<float>(255 * total);
            weight += static_cast<float>(255 * known.count);
        }
    }
};

// Each method gathers the neighbours of one pixel with `add`, and then gives the value of each channel.
template <int channels>
class AlongFrontNormal {
  public:
    using Differences = SignedDifferences;

    template <bool clipped>
    static float distanceWeight(float square) {
        return 1 / (std::sqrt(square) * square);
    }

    AlongFrontNormal(const InpaintState& state, int64_t x, int64_t y)
        : distance_(state.distance.from(x, y)),
          normal_(inpaintDistanceGradient(state.distance, state.geometry.boxSize(), x, y, -normalBits)) {}

    template <bool clipped>
    void add(InpaintNeighbour n, const uint8_t* pixel, const InpaintGradient* gradients) {
        const float direction =
            std::max(static_cast<float>(std::abs(n.dx * normal_.x + n.dy * normal_.y)), 2.5e-25f);
        const float level =
            (1.0f / (1 << normalBits)) / (std::abs(distance_.row(n.dy)[n.dx] - *distance_.data) + 1);
        const float w = clipped ? n.weight * (level * direction) : (level * n.weight) * direction;
        for (int c = 0; c < channels; ++c) {
            means_[c].add(pixel[c], w);
            slopeX_[c] += static_cast<float>(n.dx * gradients[c].x) * w;
            slopeY_[c] += static_cast<float>(n.dy * gradients[c].y) * w;
        }
    }

    WeightedMean mean(int c) const { return means_[c]; }

    // The mean with half a grey level for the rounding, and with the correction by the image's gradients.
    uint8_t value(int c) const {
        const double x = slopeX_[c], y = slopeY_[c];
        const auto length = static_cast<float>(std::sqrt(x * x + y * y));
        return truncated(0.5 + means_[c].mean() + (slopeX_[c] + slopeY_[c]) / (length + 1e-20));
    }
    static uint8_t plainValue(WeightedMean mean) { return truncated(0.5 + mean.mean()); }

  private:
    // The normal of the front, the gradient of the distances, has so many fractional bits.
    static constexpr int normalBits = 12;

    // Distances that are not finite lead to a NaN, which gives 0.
    static uint8_t truncated(double value) {
        return value > 0 ? static_cast<uint8_t>(std::min(value, 255.0)) : 0;
    }

    // From the pixel being filled.
    View<const float> distance_;
    InpaintGradient normal_;
    std::array<WeightedMean, channels> means_;
    std::array<float, channels> slopeX_{}, slopeY_{};
};

template <int channels>
class AlongIsophotes {
  public:
    using Differences = AbsoluteDifferences;

    // For a clipped pixel, `add` divides by the distance.
    template <bool clipped>
    static float distanceWeight(float square) {
        return clipped ? 1 / (square * square + 1) : 1 / ((square * square + 1) * std::sqrt(square));
    }

    AlongIsophotes(const InpaintState&, int64_t, int64_t) {}

    template <bool clipped>
    void add(InpaintNeighbour n, const uint8_t* pixel, const InpaintGradient* gradients) {
        for (int c = 0; c < channels; ++c) {
            const InpaintGradient g = gradients[c];
            const int cross = std::abs(n.dx * g.y - n.dy * g.x);
            float square = static_cast<float>(g.x * g.x + g.y * g.y);
            if (clipped) square *= static_cast<float>(n.dx * n.dx + n.dy * n.dy);
            const float alignment = cross != 0 ? static_cast<float>(cross) / std::sqrt(square) : 1e-6f;
            means_[c].add(pixel[c], alignment * n.weight);
        }
    }

    WeightedMean mean(int c) const { return means_[c]; }
    uint8_t value(int c) const { return plainValue(means_[c]); }
    static uint8_t plainValue(WeightedMean mean) {
        return static_cast<uint8_t>(clampTo<uint8_t>(mean.mean() + 0.5f));
    }

  private:
    std::array<WeightedMean, channels> means_;
};

}  // namespace qvl
