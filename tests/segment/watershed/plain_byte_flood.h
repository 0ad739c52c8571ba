// The raster watershed of an 8-bit image as one would explain it: every pass visits every row.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "markers.h"

namespace qvl::test {

// For images at least two pixels wide, and too small for a distance to saturate.
class PlainByteFlood {
  public:
    PlainByteFlood(const Image<uint8_t>& src, Image<uint8_t>& labels, QvlNorm norm)
        : src_(src),
          labels_(labels),
          norm_(norm),
          width_(src.width()),
          height_(src.height()),
          pixels_((width_ + 2) * (height_ + 2)) {
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                if (labels.at(x, y) != 0) at(x, y).key = src.at(x, y) * oneLevel;
            }
        }
    }

    void run() {
        for (bool again = true; again; firstPass_ = false) {
            for (int y = 0; y < height_; ++y) visitRow(y, -1);
            again = firstPass_;
            for (int y = height_ - 2; y >= 0; --y) again |= visitRow(y, 1);
        }
    }

  private:
    static constexpr int64_t oneLevel = 1 << 23, unreached = 256 * oneLevel;

    // The state of a pixel, or an offer to it. The key is level x oneLevel + distance; the parent lies at dx,
    // dy.
    struct State {
        int64_t key = unreached;
        int dx = 0, dy = 0;
        bool neighbourChanged = false;
    };
    // The image has a frame of unreached pixels.
    State& at(int x, int y) { return pixels_[(y + 1) * (width_ + 2) + x + 1]; }

    State bestOffer(int x, int y, int side, int dy) {
        const int straightSteps[] = {1, 1, 11, 64}, diagonalSteps[] = {1, 0, 15, 0};
        const bool isEuclidean = norm_ == QVL_WATERSHED_NORM_EUCLIDEAN;
        State best;
        const auto consider = [&](int right, int down, int step) {
            const int64_t key = at(x + right, y + down).key + step;
            if (key < best.key) best = {key, right, down};
        };
        const bool diagonals = diagonalSteps[norm_] != 0 && side < 0 && x > 0;
        consider(side, 0, straightSteps[norm_]);
        if (diagonals) consider(-1, dy, diagonalSteps[norm_]);
        if (side < 0 || isEuclidean) consider(0, dy, straightSteps[norm_]);
        if (diagonals) consider(1, dy, diagonalSteps[norm_]);

        const int64_t a = at(x + side, y).key, b = at(x, y + dy).key;
        if (isEuclidean && best.key < unreached && std::abs(a - b) < 64)
            best.key = std::llround((a + b + std::sqrt(2 * 64 * 64 - (a - b) * (a - b))) / 2);
        best.key = std::max(best.key, src_.at(x, y) * oneLevel);
        return best;
    }

    // Later passes leave a pixel out until a neighbour changes. That shows only with the Euclidean norm.
    bool visit(int x, int y, int side, int dy) {
        State& own = at(x, y);
        if (norm_ == QVL_WATERSHED_NORM_EUCLIDEAN && !firstPass_ && !own.neighbourChanged) return false;
        const State offer = bestOffer(x, y, side, dy);
        const bool takes = offer.key < own.key;
        if (takes) own = offer;
        own.neighbourChanged = false;
        const uint8_t label = labels_.at(x + own.dx, y + own.dy);
        if (!takes && label == labels_.at(x, y)) return false;
        labels_.at(x, y) = label;
        if (firstPass_ && dy < 0) return true;
        for (const int d : {-1, 1}) at(x + d, y).neighbourChanged = at(x, y + d).neighbourChanged = true;
        return true;
    }

    bool visitRow(int y, int dy) {
        bool changed = false;
        for (int x = 0; x < width_; ++x) changed |= visit(x, y, -1, dy);
        for (int x = width_ - 2; x >= 0; --x) changed |= visit(x, y, 1, dy);
        return changed;
    }

    const Image<uint8_t>& src_;
    Image<uint8_t>& labels_;
    QvlNorm norm_;
    int width_, height_;
    std::vector<State> pixels_;
    bool firstPass_ = true;
};

}  // namespace qvl::test
