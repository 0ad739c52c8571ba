// The circles of the FAST detector, and what is computed from the pixels on them: scores and orientations.
#pragma once

#include <algorithm>
#include <array>
#include <initializer_list>
#include <numbers>

#include "core/unaligned.h"
#include "qvlcv/fast.h"
#include "simd/simd.h"
#include "vector/math.h"
#include "vector/sin_cos.h"

namespace qvl::fast {

// Point 0 lies below the centre; the others follow through the left side, the top and the right side.
struct Circle {
    static constexpr int maxLength = 52;

    int radius, length;
    std::array<QvlPoint, maxLength> points{};

    constexpr Circle(std::initializer_list<QvlPoint> firstQuarter)
        : radius(firstQuarter.begin()->y), length(4 * int(firstQuarter.size())) {
        std::ranges::copy(firstQuarter, points.begin());
        for (int i = length / 4; i < length; ++i) {
            const QvlPoint quarterBefore = points[i - length / 4];
            points[i] = {-quarterBefore.y, quarterBefore.x};
        }
    }
};

// clang-format off
inline constexpr Circle circles[] = {
    {{0, 1}, {-1, 1}},
    {{0, 2}, {-1, 2}, {-2, 1}},
    {{0, 3}, {-1, 3}, {-2, 2}, {-3, 1}},
    {{0, 5}, {-1, 5}, {-2, 5}, {-3, 4}, {-4, 3}, {-5, 2}, {-5, 1}},
    {{0, 7}, {-1, 7}, {-2, 7}, {-3, 6}, {-4, 6}, {-5, 5}, {-6, 4}, {-6, 3}, {-7, 2}, {-7, 1}},
    {{0, 9}, {-1, 9}, {-2, 9}, {-3, 9}, {-4, 8}, {-5, 8}, {-6, 7}, {-7, 6}, {-8, 5}, {-8, 4}, {-9, 3},
     {-9, 2}, {-9, 1}},
};
// clang-format on

// Null if there is none.
constexpr const Circle* circleOfRadius(int radius) {
    const Circle* found = std::ranges::find(circles, radius, &Circle::radius);
    return found == std::end(circles) ? nullptr : found;
}

// A circle in an image: how many bytes each point lies from the centre.
struct CircleOffsets {
    int length;
    std::array<ptrdiff_t, Circle::maxLength> of{};

    CircleOffsets(const Circle& circle, ptrdiff_t step) : length(circle.length) {
        for (int i = 0; i < length; ++i) of[i] = circle.points[i].y * step + circle.points[i].x;
    }
};

// Finds the corners of a row and their scores, sixteen pixels at a time.
class SegmentTest {
  public:
    SegmentTest(const CircleOffsets& circle, int arcLength, uint8_t threshold)
        : circle_(circle), arcLength_(arcLength), threshold_(threshold) {}

    // Writes the score and the type of the corners among `count` pixels. The scores must be 0 before, and
    // stay so for the other pixels, whose types mean nothing.
    void testRow(const uint8_t* pixels, int64_t count, uint8_t* scores, uint8_t* types) const {
        switch (circle_.length) {
            case 8:
                return testRow<8>(pixels, count, scores, types);
            case 12:
                return testRow<12>(pixels, count, scores, types);
            case 16:
                return testRow<16>(pixels, count, scores, types);
            case 28:
                return testRow<28>(pixels, count, scores, types);
            case 40:
                return testRow<40>(pixels, count, scores, types);
            case 52:
                return testRow<52>(pixels, count, scores, types);
        }
    }

  private:
    // The two types of corner. `More` chooses the point that suits an arc of the type better.
    struct Brighter {
        using More = Larger;
        using Less = Smaller;
        static constexpr uint8_t type = QVL_FASTN_BRIGHTER_ARC;
        template <class V>
        static V excess(V point, V centre) {
            return Larger::of(point, centre) - centre;
        }
    };
    struct Darker {
        using More = Smaller;
        using Less = Larger;
        static constexpr uint8_t type = QVL_FASTN_DARKER_ARC;
        template <class V>
        static V excess(V point, V centre) {
            return centre - Smaller::of(point, centre);
        }
    };

    template <int length>
    void testRow(const uint8_t* pixels, int64_t count, uint8_t* scores, uint8_t* types) const {
        constexpr int64_t lanes = laneCount<uint8_t>;
        const auto test = [&]<class V>(V threshold, int64_t x) {
            if (!any(Larger::of(upperBound<length, 2, Brighter, V>(pixels + x),
                                upperBound<length, 2, Darker, V>(pixels + x)) > threshold))
                return;
            testArcs<length, Brighter>(pixels + x, threshold, scores + x, types + x);
            testArcs<length, Darker>(pixels + x, threshold, scores + x, types + x);
        };
        if (count < lanes) {
            for (int64_t x = 0; x < count; ++x) test(threshold_, x);
        } else {
            // The last register overlaps the one before it.
            const Simd<uint8_t> threshold = broadcast(threshold_);
            for (int64_t x = 0; x < count; x += lanes) test(threshold, std::min(x, count - lanes));
        }
    }

    template <int length, class Arc, class V>
    void testArcs(const uint8_t* centre, V threshold, uint8_t* scores, uint8_t* types) const {
        if (!any(upperBound<length, length / 2, Arc, V>(centre) > threshold)) return;
        const V score = bestArc<length, Arc, V>(centre);
        storeAt<V>(scores, score > threshold ? score : loadAt<V>(scores));
        storeAt<V>(types, score > threshold ? V{} + Arc::type : loadAt<V>(types));
    }

    // No score is higher than this, as an arc of more than half the circle holds one of any two opposite
    // points. More pairs cost more and give a tighter bound.
    template <int length, int pairs, class Arc, class V>
    V upperBound(const uint8_t* centre) const {
        constexpr int half = length / 2;
        V weakest = Arc::More::of(point<V>(centre, 0), point<V>(centre, half));
        for (int i = half / pairs; i < half; i += half / pairs) {
            weakest = Arc::Less::of(weakest, Arc::More::of(point<V>(centre, i), point<V>(centre, i + half)));
        }
        return Arc::excess(weakest, loadAt<V>(centre));
    }

    // The smallest excess on an arc, for the arc where that is largest.
    template <int length, class Arc, class V>
    V bestArc(const uint8_t* centre) const {
        constexpr int half = length / 2;

        // weakest[i] is the weakest of the `half` points from i on: the end of one half of the circle and the
        // start of the other.
        V weakest[length + half];
        for (const int first : {0, half}) {
            V ofEnd = point<V>(centre, first + half - 1), ofStart = point<V>(centre, half - first);
            for (int i = half - 1; i >= 0; --i) {
                weakest[first + i] = ofEnd = Arc::Less::of(ofEnd, point<V>(centre, first + i));
            }
            for (int i = 1; i < half; ++i) {
                weakest[first + i] = Arc::Less::of(weakest[first + i], ofStart);
                ofStart = Arc::Less::of(ofStart, point<V>(centre, half - first + i));
            }
        }
        std::copy_n(weakest, half, weakest + length);

        // Two such half circles overlap to make an arc.
        const V* later = weakest + (arcLength_ - half);
        V best = Arc::Less::of(weakest[0], later[0]);
        for (int i = 1; i < length; ++i) best = Arc::More::of(best, Arc::Less::of(weakest[i], later[i]));
        return Arc::excess(best, loadAt<V>(centre));
    }

    template <class V>
    V point(const uint8_t* centre, int i) const {
        return loadAt<V>(centre + circle_.of[i]);
    }

    const CircleOffsets& circle_;
    int arcLength_;
    uint8_t threshold_;
};

// Finds the orientation bin of a corner. The precision and the order of every operation show in the bins.
class Orientation {
  public:
    Orientation(const CircleOffsets& circle, int bins)
        : circle_(circle), bins_(bins), binsPerRadian_(float(bins * (std::numbers::inv_pi / 2))) {
        for (int i = 0; i < circle.length; ++i) {
            const float angle = float(i) * (fullTurn / float(circle.length));
            cos_[i] = mathCos(double{angle});
            sin_[i] = mathSin(double{angle});
        }
    }

    int bin(const uint8_t* centre) const {
        const Sums sums = circle_.length == 16 ? sumSymmetricPoints(centre) : sumPoints(centre);
        float angle = float(mathAtan2(sums.cos, sums.sin));
        if (angle < 0) angle += fullTurn;
        // An angle just below 0 may have been rounded to the full turn.
        const int found = int(angle * binsPerRadian_);
        return found < bins_ ? found : 0;
    }

  private:
    static constexpr float fullTurn = 2 * std::numbers::pi_v<float>;
    struct Sums {
        float cos, sin;
    };

    Sums sumPoints(const uint8_t* centre) const {
        Sums sums{0, 0};
        for (int i = 0; i < circle_.length; ++i) {
            const int difference = centre[circle_.of[i]] - *centre;
            sums.cos += float(difference * cos_[i]);
            sums.sin += float(difference * sin_[i]);
        }
        return sums;
    }

    // For the circle of 16 points.
    Sums sumSymmetricPoints(const uint8_t* centre) const {
        const auto p = [&](int i) -> int { return centre[circle_.of[i]]; };
        const auto c = [&](int i) { return float(cos_[i] * (p(16 - i) + p(i) - p(8 + i) - p(8 - i))); };
        const auto s = [&](int i) { return float(sin_[i] * (p(8 - i) + p(i) - p(16 - i) - p(8 + i))); };
        return {(c(3) + c(2)) + (c(1) + float(p(0) - p(8))),
                ((s(3) + s(2)) + (s(1) + float(p(4) - p(12)))) + 1e-6f};
    }

    const CircleOffsets& circle_;
    int bins_;
    float binsPerRadian_;
    double cos_[Circle::maxLength], sin_[Circle::maxLength];
};

}  // namespace qvl::fast
