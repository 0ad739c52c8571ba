// The raster watershed of a float image as one would explain it: every scan visits every pixel of its row.
#pragma once

#include <cmath>
#include <vector>

#include "markers.h"

namespace qvl::test {

// For images at least two pixels wide, without NaN or infinity.
class PlainFloatFlood {
  public:
    // Marked pixels start at their source value with distance 0 and, as dx and dy are 0, as their
    // own parents; the others stay unreached. Both images are held by reference, and run writes
    // its result into labels.
    PlainFloatFlood(const Image<float>& src, Image<uint16_t>& labels, QvlNorm norm)
        : src_(src), labels_(labels), norm_(norm), width_(src.width()), pixels_(src.width() * src.height()) {
        for (int y = 0; y < src.height(); ++y) {
            for (int x = 0; x < width_; ++x) {
                if (labels.at(x, y) != 0) at(x, y) = {src.at(x, y), 0};
            }
        }
    }

    // After the first pass in each direction, a pass leaves out the rows in and beside which nothing changed.
    void run() {
        const int height = src_.height();
        // Entry y + 1 belongs to row y. The spare entry at either end lets the first and last rows
        // mark a neighbour without a range check.
        std::vector<bool> rowIsDue(height + 2);
        bool firstPass = true;
        const auto visitRow = [&](int y, int dy) {
            if (!firstPass && !rowIsDue[y + 1]) return false;
            // On the way down the first scan goes left to right, on the way up right to left; the
            // second scan comes back.
            bool changed = scan(y, dy > 0 ? 1 : -1, dy);
            changed |= scan(y, dy > 0 ? -1 : 1, dy);
            rowIsDue[y + 1] = changed;
            if (changed) rowIsDue[y] = rowIsDue[y + 2] = true;
            return changed;
        };
        for (bool again = true; again; firstPass = false) {
            for (int y = 0; y < height; ++y) visitRow(y, y > 0 ? -1 : 0);
            // Only changes on the way up ask for another round, except that the first round is
            // always followed by a second.
            again = firstPass;
            for (int y = height - 2; y >= 0; --y) again |= visitRow(y, 1);
        }
    }

  private:
    // The state of a pixel, or an offer to it. The parent lies at dx, dy.
    struct State {
        float level = HUGE_VALF;
        int distance = 0, dx = 0, dy = 0;
    };
    State& at(int x, int y) { return pixels_[y * width_ + x]; }

    // Zero and minus zero compare equal, but count here as two levels of which neither is earlier.
    static bool same(float a, float b) { return a == b && std::signbit(a) == std::signbit(b); }
    static bool earlier(State a, State b) {
        return a.level < b.level ||
               (a.level < HUGE_VALF && same(a.level, b.level) && a.distance < b.distance);
    }

    State bestOffer(int x, int y, int side, int dy) {
        const int straightSteps[] = {1, 1, 11, 256}, diagonalSteps[] = {1, 0, 15, 0};
        const auto inRow = [&](int dx) { return x + dx >= 0 && x + dx < width_; };
        State best;
        const auto consider = [&](int right, int down, int step) {
            const State from = at(x + right, y + down), offer{from.level, from.distance + step, right, down};
            if (earlier(offer, best)) best = offer;
        };
        const bool diagonals = diagonalSteps[norm_] != 0 && dy != 0 && inRow(side);
        // Only a strictly earlier offer replaces the best, so a tie goes to the neighbour
        // considered first.
        if (inRow(side)) consider(side, 0, straightSteps[norm_]);
        if (diagonals) consider(side, dy, diagonalSteps[norm_]);
        if (dy != 0) consider(0, dy, straightSteps[norm_]);
        if (diagonals && inRow(-side)) consider(-side, dy, diagonalSteps[norm_]);

        if (norm_ == QVL_WATERSHED_NORM_EUCLIDEAN && dy != 0 && inRow(side) &&
            same(at(x + side, y).level, at(x, y + dy).level)) {
            const int a = at(x + side, y).distance, b = at(x, y + dy).distance;
            if (std::abs(a - b) < 256) {
                // Before rounding, the distance d solves (d - a) squared + (d - b) squared = 256
                // squared. For a = b = 0 that is 181.02, stored as 182, where a straight step
                // would give 256.
                best.distance = int((a + b + std::sqrt(2 * 256 * 256 - (a - b) * (a - b))) / 2 + 0.5) + 1;
            }
        }
        return best;
    }

    bool scan(int y, int side, int dy) {
        bool changed = false;
        for (int x = side < 0 ? 0 : width_ - 1; x >= 0 && x < width_; x -= side) {
            State& own = at(x, y);
            const State offer = bestOffer(x, y, side, dy), parent = at(x + own.dx, y + own.dy);
            // A pixel of source 5 reached from level 2 holds level 5 and distance 0. The offer
            // from level 2 still looks earlier at the next visit; without this check it would be
            // taken again each time and run would not end.
            const bool stays = same(own.level, src_.at(x, y)) && own.distance < 2;
            if (earlier(offer, own) && !stays) {
                own = offer;
            } else if (labels_.at(x + own.dx, y + own.dy) != labels_.at(x, y)) {
                // The parent has changed its label since, so level and distance are derived from
                // it anew.
                own = {parent.level, same(parent.level, own.level) ? parent.distance + 1 : 0, own.dx, own.dy};
            } else {
                continue;
            }
            // No pixel lies below its source value: with source 5, an offer of level 2 and
            // distance 7 ends as level 5 and distance 0.
            if (src_.at(x, y) > own.level) own = {src_.at(x, y), 0, own.dx, own.dy};
            labels_.at(x, y) = labels_.at(x + own.dx, y + own.dy);
            changed = true;
        }
        return changed;
    }

    const Image<float>& src_;
    Image<uint16_t>& labels_;
    QvlNorm norm_;
    int width_;
    std::vector<State> pixels_;
};

}  // namespace qvl::test
