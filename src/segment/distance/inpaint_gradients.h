// The gradients that inpainting weighs its neighbours by.
#pragma once

#include <cstdlib>

#include "core/bytes.h"
#include "image/view.h"
#include "simd/lanes.h"

namespace qvl {

struct InpaintGradient {
    int16_t x, y;
};

// The two kinds of image gradients, along one axis: from the neighbours on both sides, or from two pixels
// next to each other.
struct SignedDifferences {
    static int interior(int before, int, int after) { return 2 * (after - before); }
    static int oneSided(int first, int second) { return second - first; }
};
struct AbsoluteDifferences {
    static int interior(int before, int own, int after) {
        return std::abs(own - before) + std::abs(after - own);
    }
    static int oneSided(int first, int second) { return 2 * std::abs(second - first); }
};

// Keeps a gradient for each channel of the known pixels near a mask. One rule serves all: along an axis, a
// gradient uses those of the two neighbours that are known, and is 0 if neither is.
template <class Differences, int channels>
struct InpaintGradients {
    View<const uint8_t> image;
    // Not 0 where a pixel has yet to be filled. What lies outside the size is unknown too.
    View<const uint8_t> unknown;
    View<InpaintGradient> gradients;
    Size size;

    bool isKnown(int64_t x, int64_t y) const {
        return x >= 0 && x < size.width && y >= 0 && y < size.height && !unknown.row(y)[x];
    }

    void compute(int64_t x, int64_t y) const {
        computeX(x, y);
        computeY(x, y);
    }

    // After this pixel has become known.
    void updateAround(int64_t x, int64_t y) const {
        compute(x, y);
        for (const int side : {-1, 1}) {
            if (isKnown(x + side, y)) computeX(x + side, y);
            if (isKnown(x, y + side)) computeY(x, y + side);
        }
    }

  private:
    void computeX(int64_t x, int64_t y) const {
        computeAxis(x, y, &InpaintGradient::x, channels, isKnown(x - 1, y), isKnown(x + 1, y));
    }
    void computeY(int64_t x, int64_t y) const {
        computeAxis(x, y, &InpaintGradient::y, image.step, isKnown(x, y - 1), isKnown(x, y + 1));
    }

    void computeAxis(int64_t x, int64_t y, int16_t InpaintGradient::*axis, ptrdiff_t toNext, bool before,
                     bool after) const {
        const uint8_t* pixel = image.row(y) + x * channels;
        InpaintGradient* gradient = gradients.row(y) + x * channels;
        for (int c = 0; c < channels; ++c) {
            // The pixel stands in for an unknown neighbour.
            const int first = pixel[before ? c - toNext : c], last = pixel[after ? c + toNext : c];
            gradient[c].*axis =
                static_cast<int16_t>(before && after ? Differences::interior(first, pixel[c], last)
                                                     : Differences::oneSided(first, last));
        }
    }
};

// The gradient of a distance map times 2^-exponent, truncated and saturated: central differences, one-sided
// at the edges. The exponent is -31 or more; a positive one gives 0.
inline InpaintGradient inpaintDistanceGradient(View<const float> distance, Size size, int64_t x, int64_t y,
                                               int32_t exponent) {
    const float scale = exponent > 0 ? 0.0f : static_cast<float>(int64_t{1} << -exponent);
    const auto slope = [scale](float first, float last, int64_t apart) {
        int16_t result = 0;
        if (apart > 0) storeTruncated(&result, (last - first) * scale * (apart == 2 ? 0.5f : 1.0f));
        return result;
    };
    const int64_t left = std::max<int64_t>(x - 1, 0), right = std::min(x + 1, size.width - 1);
    const int64_t top = std::max<int64_t>(y - 1, 0), bottom = std::min(y + 1, size.height - 1);
    return {slope(distance.row(y)[left], distance.row(y)[right], right - left),
            slope(distance.row(top)[x], distance.row(bottom)[x], bottom - top)};
}

}  // namespace qvl
