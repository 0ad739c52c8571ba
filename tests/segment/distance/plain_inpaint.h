// Inpainting said plainly, one channel at a time: separate gradient passes for the band, the ring and each
// filled pixel, and every formula written out for whole and for clipped neighbourhoods.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "support/image.h"

namespace qvl::test {

// The bounding box of a mask that is not empty, grown by r + 1 and cut by the image.
inline QvlRect workingBox(const Image<uint8_t>& mask, int r) {
    // Right and bottom are exclusive, hence r + 2 against r + 1 on the near sides: x = 5 with r =
    // 3 covers columns 1 to 9 of a wide image. With no masked pixel, width and height come out
    // negative.
    const QvlSize size = mask.size();
    int left = size.width, top = size.height, right = 0, bottom = 0;
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            if (!mask.at(x, y)) continue;
            left = std::min(left, std::max(x - r - 1, 0));
            top = std::min(top, std::max(y - r - 1, 0));
            right = std::max(right, std::min(x + r + 2, size.width));
            bottom = std::max(bottom, std::min(y + r + 2, size.height));
        }
    }
    return {left, top, right - left, bottom - top};
}

// Fills the masked pixels of one channel in place, nearest first, so that each new value feeds the
// later ones. Image and distance are held by reference and must outlive the object.
class PlainInpaint {
  public:
    PlainInpaint(Image<uint8_t>& image, int channel, const Image<uint8_t>& mask, const Image<float>& distance,
                 float radius, int method)
        : image_(image),
          channel_(channel),
          unknown_(mask),
          distance_(distance),
          gradient_(mask.width(), mask.height(), 2),
          radius_(radius),
          r_(int(radius)),
          method_(method),
          box_(workingBox(mask, r_)) {}

    // Gradients of known pixels all come first, from values not yet changed. Then each pixel gets
    // its value, becomes known, and only after that refreshes the gradients, because
    // updateGradients counts p as known.
    void run() {
        gradient_.assign([](int64_t, int64_t, int64_t) { return 0; });
        std::vector<QvlPoint> order;
        for (int y = box_.y; y < box_.y + box_.height; ++y) {
            for (int x = box_.x; x < box_.x + box_.width; ++x) {
                if (known({x, y})) initialGradient({x, y});
                if (!known({x, y}) && t({x, y}) > 0) order.push_back({x, y});
            }
        }
        // Ties keep their raster order. Another order among equal distances could give other
        // values, since each pixel reads those filled before it.
        std::stable_sort(order.begin(), order.end(), [&](QvlPoint p, QvlPoint q) { return t(p) < t(q); });
        for (const QvlPoint p : order) {
            image_.at(p.x, p.y, channel_) = uint8_t(value(p));
            unknown_.at(p.x, p.y) = 0;
            updateGradients(p);
        }
    }

  private:
    static QvlPoint moved(QvlPoint p, int axis, int by) {
        return axis == 0 ? QvlPoint{p.x + by, p.y} : QvlPoint{p.x, p.y + by};
    }
    bool inBox(QvlPoint p) const {
        return p.x >= box_.x && p.x < box_.x + box_.width && p.y >= box_.y && p.y < box_.y + box_.height;
    }
    // The box test must come first: it keeps the read of unknown_ inside the image and makes
    // everything beyond the box count as not known.
    bool known(QvlPoint p) const { return inBox(p) && !unknown_.at(p.x, p.y); }
    int i(QvlPoint p) const { return image_.at(p.x, p.y, channel_); }
    float t(QvlPoint p) const { return distance_.at(p.x, p.y); }
    int& g(QvlPoint p, int axis) { return gradient_.at(p.x, p.y, axis); }

    // On a ramp 10, 20, 30 method 0 gives 2 * (30 - 10) = 40, signed; otherwise it is 10 + 10 =
    // 20, without a sign.
    int interior(QvlPoint p, int axis) const {
        const int before = i(moved(p, axis, -1)), after = i(moved(p, axis, 1));
        return method_ == 0 ? 2 * (after - before) : std::abs(i(p) - before) + std::abs(after - i(p));
    }
    // Multiplying by side makes both directions agree in sign: on the same ramp either side gives
    // 10 for method 0 and 20 otherwise.
    int oneSided(QvlPoint p, int axis, int side) const {
        const int difference = inBox(moved(p, axis, side)) ? side * (i(moved(p, axis, side)) - i(p)) : 0;
        return method_ == 0 ? difference : 2 * std::abs(difference);
    }

    void initialGradient(QvlPoint p) {
        for (const int axis : {0, 1}) {
            const QvlPoint before = moved(p, axis, -1), after = moved(p, axis, 1);
            g(p, axis) = !inBox(before)  ? oneSided(p, axis, 1)
                         : !inBox(after) ? oneSided(p, axis, -1)
                                         : interior(p, axis);
            const bool maskBefore = inBox(before) && !known(before),
                       maskAfter = inBox(after) && !known(after);
            // The first choice may have read a masked neighbour, so it is replaced by the side
            // away from the mask. If that side leaves the box, oneSided gives 0.
            if (maskBefore != maskAfter) g(p, axis) = oneSided(p, axis, maskBefore ? 1 : -1);
            if (maskBefore && maskAfter) g(p, axis) = 0;
        }
    }

    void updateGradients(QvlPoint p) {
        for (const int axis : {0, 1}) {
            const bool before = known(moved(p, axis, -1)), after = known(moved(p, axis, 1));
            // With neither neighbour known the entry is still the 0 set in run, as nothing writes
            // it before a neighbour on this axis is known.
            if (before && after) g(p, axis) = interior(p, axis);
            if (before != after) g(p, axis) = oneSided(p, axis, before ? -1 : 1);
            for (const int side : {-1, 1}) {
                const QvlPoint next = moved(p, axis, side);
                // p is known by now, so a known pixel beyond next gives it two known ends.
                // Otherwise next looks back at p, hence -side.
                if (known(moved(next, axis, side))) {
                    g(next, axis) = interior(next, axis);
                } else if (known(next)) {
                    g(next, axis) = oneSided(next, axis, -side);
                }
            }
        }
    }

    // Slope per pixel times 4096, cut towards zero: distances 1 and 3 on the two sides give 2 *
    // 4096 * 0.5 = 4096. At the box edge the span is one pixel, so there is no half.
    int distanceGradient(QvlPoint p, int axis) const {
        const QvlPoint before = moved(p, axis, -1), after = moved(p, axis, 1);
        if (inBox(before) && inBox(after)) return int((t(after) - t(before)) * 4096 * 0.5f);
        if (inBox(after)) return int((t(after) - t(p)) * 4096);
        return inBox(before) ? int((t(p) - t(before)) * 4096) : 0;
    }

    // p is still unknown when value calls this, so q is never p and d2 is at least 1. The whole
    // and clipped formulas are equal on paper but may round differently.
    float weight(QvlPoint p, int dx, int dy, bool whole) {
        const QvlPoint q{p.x + dx, p.y + dy};
        const float d2 = float(dx * dx + dy * dy);
        if (method_ == 0) {
            const float dir = float(-dx * distanceGradient(p, 0) - dy * distanceGradient(p, 1));
            const float dirW = std::max(std::abs(dir), 2.5e-25f);
            // The 1 / 4096 cancels the scale of distanceGradient: slope 4096 along x, equal
            // distances and an offset of (2, 0) give 8192 / 4096 / 8 = 0.25.
            const float lev = (1.0f / 4096) / (std::abs(t(q) - t(p)) + 1), near = 1 / (std::sqrt(d2) * d2);
            return whole ? lev * near * dirW : near * (lev * dirW);
        }
        // cross is 0 for an offset along the gradient of q; when it is not 0, neither is g2, so
        // the division is defined. Offset (2, 0) and gradient (0, 10) give 20 / 10 / (17 * 2),
        // about 0.059.
        const float cross = float(std::abs(dx * g(q, 1) - dy * g(q, 0)));
        const float g2 = float(g(q, 0) * g(q, 0) + g(q, 1) * g(q, 1));
        if (whole)
            return (cross != 0 ? cross / std::sqrt(g2) : 1e-6f) * (1 / ((d2 * d2 + 1) * std::sqrt(d2)));
        return (cross != 0 ? cross / std::sqrt(d2 * g2) : 1e-6f) * (1 / (d2 * d2 + 1));
    }

    int value(QvlPoint p) {
        // A clipped square uses r_ in place of the exact radius: with radius 3.5 the offset (3,
        // 1), square 10, passes 12.25 but not 9.
        const bool whole = inBox({p.x - r_, p.y - r_}) && inBox({p.x + r_, p.y + r_});
        float weights = 1e-30f, sum = 0, gx = 0, gy = 0;
        for (int dy = -r_; dy <= r_; ++dy) {
            for (int dx = -r_; dx <= r_; ++dx) {
                const QvlPoint q{p.x + dx, p.y + dy};
                if (!known(q) || float(dx * dx + dy * dy) > (whole ? radius_ * radius_ : float(r_ * r_)))
                    continue;
                const float w = weight(p, dx, dy, whole);
                weights += w;
                sum += float(i(q)) * w;
                gx += float(dx * g(q, 0)) * w;
                gy += float(dy * g(q, 1)) * w;
            }
        }
        // Almost no weight was found, so the known direct neighbours are averaged, or the diagonal
        // ones if there are none. In the whole case 100 and 110 give 53550 / 510 = 105.
        if (weights < 1e-4) {
            int total = 0, count = 0;
            const QvlPoint above = moved(p, 1, -1), below = moved(p, 1, 1);
            std::array around{above, moved(p, 0, -1), moved(p, 0, 1), below};
            if (std::none_of(around.begin(), around.end(), [&](QvlPoint q) { return known(q); }))
                around = {moved(above, 0, -1), moved(above, 0, 1), moved(below, 0, -1), moved(below, 0, 1)};
            for (const QvlPoint q : around) {
                if (!known(q)) continue;
                total += i(q), ++count;
                if (!whole) sum += float(i(q)), weights += 1;
            }
            if (whole) sum = float(255 * total), weights += float(255 * count);
            gx = gy = 0;
        }
        if (method_ == 1) return int(sum / weights + 0.5f);
        const float s = float(std::sqrt(double(gx) * gx + double(gy) * gy));
        // The slope term adds both parts of a unit vector, so (3, 4) gives 7 / 5 = 1.4. It can
        // push the mean out of 0 to 255, hence the clamp.
        return std::clamp(int(0.5 + sum / weights + (gx + gy) / (s + 1e-20)), 0, 255);
    }

    Image<uint8_t>& image_;
    int channel_;
    Image<uint8_t> unknown_;
    const Image<float>& distance_;
    Image<int> gradient_;
    float radius_;
    // box_ is computed from r_ in the constructor, so r_ must stay declared before it.
    int r_, method_;
    QvlRect box_;
};

}  // namespace qvl::test
