/*
 * Tracks points between pairs of synthetic image pyramids and compares positions, statuses and
 * errors with known shifts or with a reference step computed in double. A test usually builds two
 * Pyramids from a scene function, creates a State for a ROI and a window, and passes both with its
 * starting points through track(), which returns the updated points. The ROI decides which levels
 * the tracker treats as whole, so many tests repeat their checks with several ROIs. The remaining
 * tests call the entry points directly to pin down the record and state layouts, the reported
 * sizes and the order of the argument checks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <utility>
#include <vector>

#include "core/unaligned.h"
#include "motion/flow_state.h"
#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

// Ties a pixel type to its data type constant and entry points. Its objects are empty and serve as
// tags from which State deduces the type.
template <class T>
struct Form;
template <>
struct Form<uint8_t> {
    static constexpr QvlDataType type = QVL_8U;
    static inline const auto init = qvliOpticalFlowPyrLKInit_8u_C1R;
    static inline const auto run = qvliOpticalFlowPyrLK_8u_C1R;
};
template <>
struct Form<uint16_t> {
    static constexpr QvlDataType type = QVL_16U;
    static inline const auto init = qvliOpticalFlowPyrLKInit_16u_C1R;
    static inline const auto run = qvliOpticalFlowPyrLK_16u_C1R;
};
template <>
struct Form<float> {
    static constexpr QvlDataType type = QVL_32F;
    static inline const auto init = qvliOpticalFlowPyrLKInit_32f_C1R;
    static inline const auto run = qvliOpticalFlowPyrLK_32f_C1R;
};

// A state of exactly the reported size at an odd address. Its work area starts as NaNs.
struct State {
    int winSize;
    // Must stay declared before the buffer: members are initialised in that order, and the
    // buffer's initialiser writes the size here before it allocates.
    int32_t bytes = 0;
    Buffer buffer;
    QvlOptFlowPyrLKState* state = nullptr;

    template <class T>
    State(Form<T>, QvlSize roi, int window)
        : winSize(window),
          buffer((qvliOpticalFlowPyrLKGetSize(window, roi, Form<T>::type, 0, &bytes), bytes)) {
        // The fill has to come before init, which writes the state's header into the same buffer.
        std::fill_n<uint8_t*>(buffer, bytes, 0xFF);
        EXPECT_EQ(QVL_OK, Form<T>::init(&state, roi, winSize, 0, buffer));
    }
};

constexpr QvlSize imageSize{160, 120};
// A level is whole if it is smaller than the ROI in both directions. The levels measure 160 x 120,
// 80 x 60 and 40 x 30, so {80, 61} admits just the last: level 1 fails because 80 is not below 80.
constexpr QvlSize noWholeLevel{1, 1}, oneWholeLevel{80, 61}, allWholeLevels{161, 121};

// Three levels of scene(x, y), the smaller two blurred, in a record filled by hand whose `level` is 0.
template <class T>
struct Pyramid {
    // A deque leaves its elements in place as it grows, so the pointers taken from earlier levels
    // stay valid.
    std::deque<Image<T>> images;
    void* pointers[3];
    QvlSize sizes[3];
    double scales[3];
    int32_t steps[3];
    // The record points into the arrays above. Tests can therefore change a level after
    // construction, but a copied Pyramid would still refer to the arrays of the original, so
    // pyramids are passed by reference.
    QvlPyramid record{pointers, sizes, scales, steps, nullptr, 0};

    template <class Scene>
    explicit Pyramid(Scene scene, QvlSize size = imageSize) {
        for (int l = 0; l < 3; ++l) {
            Image<T>& image =
                images.emplace_back(std::max(size.width >> l, 1), std::max(size.height >> l, 1));
            // A pixel of a smaller level is the mean of 5 x 5 scene samples, spaced by that
            // level's pixel distance. Column 30 of level 1 averages the scene at x = 56, 58, 60,
            // 62 and 64.
            const int side = l == 0 ? 1 : 5, spacing = 1 << l;
            image.assign([&](int64_t x, int64_t y, int64_t) {
                double sum = 0;
                for (int i = 0; i < side * side; ++i)
                    sum += scene((x + i % side - side / 2) * spacing, (y + i / side - side / 2) * spacing);
                // The cast truncates, so integer types get 0.5 added first to round to the nearest
                // value.
                return T(sum / (side * side) + (std::is_integral_v<T> ? 0.5 : 0));
            });
            pointers[l] = image.data();
            sizes[l] = image.size();
            scales[l] = 1.0 / (1 << l);
            steps[l] = image.step();
        }
    }
};

// Long waves that guide the small levels and shorter ones that make the large levels exact, moved by `shift`.
auto waves(QvlPoint32f shift = {}) {
    // Subtracting the shift moves the picture by +shift: what lies at x in the unshifted scene
    // appears at x + shift.x. The amplitudes add up to 124 around 128, so the values stay between
    // 4 and 252 and fit in a byte.
    return [=](double x, double y) {
        x -= shift.x;
        y -= shift.y;
        return 128 + 40 * std::sin(x / 21 + y / 41) + 40 * std::cos(y / 15 - x / 37) +
               22 * std::sin(x / 3.9 + y / 11) + 22 * std::sin(y / 3.7 - x / 9);
    };
}

struct Track {
    // `to` is both the starting estimate and the result. With one point given, the search starts
    // at `from`.
    QvlPoint32f from, to = from;
    int8_t status = -1;
    float error = -1;
};

// Runs one call over the points and returns them with their results, so the output can be fed back
// in as the start of another call. The call must succeed even when points are lost, because a loss
// is reported in the point's status.
template <class T>
std::vector<Track> track(const Pyramid<T>& a, const Pyramid<T>& b, const State& state,
                         std::vector<Track> tracks, int maxLev = 2, int maxIter = 30,
                         float threshold = 0.001f) {
    const int n = int(tracks.size());
    std::vector<QvlPoint32f> from, to;
    for (const Track& t : tracks) {
        from.push_back(t.from);
        to.push_back(t.to);
    }
    // The -1 marks show afterwards which entries the call left unwritten.
    std::vector<int8_t> status(n, -1);
    std::vector<float> error(n, -1);
    EXPECT_EQ(QVL_OK, Form<T>::run(&a.record, &b.record, from.data(), to.data(), status.data(), error.data(),
                                   n, state.winSize, maxLev, maxIter, threshold, state.state));
    for (int i = 0; i < n; ++i) tracks[i] = {from[i], to[i], status[i], error[i]};
    return tracks;
}

// A lost point reports an error of 0. The default tolerance of 0 demands that `to` is exactly the
// given point.
void expectLost(const Track& t, int status, QvlPoint32f to, float tolerance = 0) {
    EXPECT_EQ(status, t.status);
    EXPECT_EQ(0, t.error);
    EXPECT_NEAR(to.x, t.to.x, tolerance);
    EXPECT_NEAR(to.y, t.to.y, tolerance);
}

template <class T>
class OpticalFlow : public testing::Test {};
using Types = testing::Types<uint8_t, uint16_t, float>;
TYPED_TEST_SUITE(OpticalFlow, Types);

TYPED_TEST(OpticalFlow, FindsKnownShifts) {
    const Pyramid<TypeParam> first(waves());
    // The windows of the last three cross edges; that of the last starts a rounding error before the image.
    const std::vector<Track> points{{{60, 60}},   {{71.3f, 48.8f}}, {{90.5f, 70.25f}},
                                    {{2.5f, 60}}, {{120, 113}},     {{9.999999f, 9.999999f}}};
    // The shift of 22.4 is more than twice the half window of 10, but on level 2 it is just 5.6
    // pixels. The small levels have to bring the estimate close enough for level 0.
    for (const QvlPoint32f shift :
         {QvlPoint32f{0.3f, -0.6f}, QvlPoint32f{2.75f, 1.5f}, QvlPoint32f{22.4f, -3.2f}}) {
        const Pyramid<TypeParam> second(waves(shift));
        for (const QvlSize roi : {noWholeLevel, oneWholeLevel, allWholeLevels}) {
            for (const Track& t : track(first, second, State(Form<TypeParam>{}, roi, 21), points)) {
                SCOPED_TRACE(testing::Message()
                             << "point " << t.from.x << ", shift " << shift.x << ", ROI " << roi.width);
                EXPECT_EQ(0, t.status);
                EXPECT_NEAR(t.from.x + shift.x, t.to.x, 0.02);
                EXPECT_NEAR(t.from.y + shift.y, t.to.y, 0.02);
                EXPECT_LT(t.error, 1);
            }
        }
    }
}

// The image between its pixels; beyond its edges they repeat.
template <class T>
double interpolated(const Image<T>& image, double x, double y) {
    // A floor rather than a truncation keeps the weights between 0 and 1 left of the image: x =
    // -0.5 lies halfway between columns -1 and 0, both of which read column 0.
    const double left = std::floor(x), top = std::floor(y);
    const auto pixel = [&](double column, double row) -> double {
        return image.at(std::clamp<int>(column, 0, image.width() - 1),
                        std::clamp<int>(row, 0, image.height() - 1));
    };
    const auto across = [&](double row) {
        return std::lerp(pixel(left, row), pixel(left + 1, row), x - left);
    };
    return std::lerp(across(top), across(top + 1), y - top);
}

// The offsets from both centres at which both windows lie before the last pixel of an axis.
std::pair<int, int> overlap(float a, float b, int reach, int length) {
    // Offset c is usable if floor(centre) + c is at least 0 and at most length - 2, so that the
    // right neighbour exists too. Centres 40 and 6 with a reach of 10 and a length of 160 give -6
    // to 10. Centres 40 and -10 leave just 10.
    return {std::max<int>(-reach, -std::floor(std::min(a, b))),
            std::min<int>(reach, length - 2 - std::floor(std::max(a, b)))};
}

// One step by its definition, in double.
template <class T>
Track stepped(const Image<T>& first, const Image<T>& second, Track t, int window) {
    const auto [left, right] = overlap(t.from.x, t.to.x, window / 2, first.width());
    const auto [top, bottom] = overlap(t.from.y, t.to.y, window / 2, first.height());
    double gxx = 0, gxy = 0, gyy = 0, bx = 0, by = 0, squares = 0;
    for (int r = top; r <= bottom; ++r) {
        for (int c = left; c <= right; ++c) {
            const auto at = [&](int x, int y) {
                return interpolated(first, t.from.x + c + x, t.from.y + r + y);
            };
            const double ix =
                (3 * (at(1, -1) - at(-1, -1) + at(1, 1) - at(-1, 1)) + 10 * (at(1, 0) - at(-1, 0))) / 32;
            const double iy =
                (3 * (at(-1, 1) - at(-1, -1) + at(1, 1) - at(1, -1)) + 10 * (at(0, 1) - at(0, -1))) / 32;
            // The difference is first minus second, which gives the step its sign. Where the first
            // image rises by 1 per pixel and the second is the same moved right by 1, ix and d are
            // both 1 and the step along that axis is +1.
            const double d = at(0, 0) - interpolated(second, t.to.x + c, t.to.y + r);
            gxx += ix * ix, gxy += ix * iy, gyy += iy * iy, bx += ix * d, by += iy * d;
            // The error leaves out the last row and column of the overlap, although the sums of
            // the system include them. The divisor below counts the same smaller area.
            if (r < bottom && c < right) squares += d * d;
        }
    }
    // Cramer's rule for the symmetric 2 x 2 system of the step. A picture without gradients in two
    // directions would make the determinant 0, so the scenes used here vary along both axes.
    const double det = gxx * gyy - gxy * gxy;
    t.to.x += (gyy * bx - gxy * by) / det;
    t.to.y += (gxx * by - gxy * bx) / det;
    // An overlap of one column adds no squares and would divide by 0. The check turns that case
    // into an error of 0.
    t.error = squares > 0 ? std::sqrt(squares / ((bottom - top) * (right - left))) : 0;
    return t;
}

// Further steps would make up for wrong derivatives or a wrong overlap; a single one shows them. With stripes
// and a strong contrast, the products of a row of bytes add up to more than 32 bits hold.
TYPED_TEST(OpticalFlow, OneStepSolvesTheSystemOverTheOverlap) {
    // The values 0, 50, 200 and 250 leave room for the up to 3 that the other scene adds, so level
    // 0 still fits in a byte.
    const auto stripes = [](int64_t x, int64_t y) { return 200.0 * (y / 2 % 2) + 50 * (x / 3 % 2); };
    const auto other = [&](int64_t x, int64_t y) { return stripes(x + y / 9, y + 1) + x % 4; };
    const Pyramid<TypeParam> first(stripes), second(other);
    constexpr int window = 21;
    const Track starts[] = {
        {{40, 50}, {6, 50}},              // the second window crosses an edge
        {{3.25f, 4.875f}, {40, 50.5f}},   // the first crosses the left and the top
        {{155.75f, 113.125f}, {40, 50}},  // and the right and the bottom
        {{40, 50}, {-10, 50}},            // one column in common
    };
    for (const QvlSize roi : {noWholeLevel, allWholeLevels}) {
        const State state(Form<TypeParam>{}, roi, window);
        for (const Track& start : starts) {
            SCOPED_TRACE(testing::Message() << "start " << &start - starts << ", ROI " << roi.width);
            // Level 0 is the sole level used here, because maxLev is 0 in both calls below.
            const Track expected = stepped(first.images[0], second.images[0], start, window);
            // One step, by the count and by the threshold.
            for (const Track& t : {track(first, second, state, {start}, 0, 1, 0)[0],
                                   track(first, second, state, {start}, 0, 9, 50)[0]}) {
                EXPECT_EQ(0, t.status);
                EXPECT_NEAR(expected.to.x, t.to.x, 2e-3);
                EXPECT_NEAR(expected.to.y, t.to.y, 2e-3);
                // A Q14 weight is off by up to 3 units, which is 0.05 at this contrast.
                EXPECT_NEAR(expected.error, t.error, 0.05);
            }
        }
    }
}

TEST(OpticalFlow, TheThresholdIsTheLengthOfAStep) {
    const Pyramid<float> first(waves()), second(waves({2, 2}));
    const State state(Form<float>{}, noWholeLevel, 9);
    const Track one = track(first, second, state, {{{60, 60}}}, 0, 1)[0];
    // Two steps are allowed in both calls below. A limit 1 percent above the length stops the
    // search after the first, so the result equals that of one step; a limit 1 percent below lets
    // the second step move the point on.
    const float length = std::hypot(one.to.x - 60, one.to.y - 60);
    EXPECT_EQ(one.to.x, track(first, second, state, {{{60, 60}}}, 0, 2, 1.01f * length)[0].to.x);
    EXPECT_NE(one.to.x, track(first, second, state, {{{60, 60}}}, 0, 2, 0.99f * length)[0].to.x);
}

// The window of the estimate crosses the left edge, so the first step changes the overlap.
TYPED_TEST(OpticalFlow, TwoStepsAreOneStepTwice) {
    // The content at x = 20 moves to x = 5. The estimate of 2.5 allows offsets from -2 upwards,
    // and getting closer to 5 adds columns on the left.
    const Pyramid<TypeParam> first(waves()), second(waves({-15, 0}));
    const State state(Form<TypeParam>{}, noWholeLevel, 15);
    const std::vector<Track> start{{{20, 60}, {2.5f, 60}}};
    // The inner call's result is the outer call's start. The comparison is exact, so sums kept
    // from the first overlap would show up in the second step.
    const Track twice = track(first, second, state, track(first, second, state, start, 0, 1), 0, 1)[0];
    const Track two = track(first, second, state, start, 0, 2)[0];
    EXPECT_EQ(0, two.status);
    EXPECT_EQ((std::array{twice.to.x, twice.to.y, twice.error}), (std::array{two.to.x, two.to.y, two.error}));
}

// The next image is twice as steep, so every step goes twice as far as it should.
TYPED_TEST(OpticalFlow, StepsThatCancelEndHalfway) {
    const auto saddle = [](double gain) {
        // The clamp holds the steeper picture between 8 and 248, within a byte. The window stays
        // well inside the unclamped part.
        return [=](double x, double y) { return 128 + gain * std::clamp((x - 20) * (y - 20), -60.0, 60.0); };
    };
    const Pyramid<TypeParam> first(saddle(1)), second(saddle(2));
    // The first step is -2, from 21 to 19, and the second +2, back to 21. They add up to 0, which
    // ends the search in the middle, at 20. Without that rule the threshold of 0 would let the
    // point swing until the 30 steps ran out.
    const Track t =
        track(first, second, State(Form<TypeParam>{}, noWholeLevel, 5), {{{20, 20}, {21, 20}}}, 0, 30, 0)[0];
    EXPECT_EQ(0, t.status);
    EXPECT_NEAR(20, t.to.x, 1e-3);
    EXPECT_NEAR(20, t.to.y, 1e-3);
}

// The picture is symmetric across the motion, so the steps along that axis are 0 and cancel each other.
TEST(OpticalFlow, StepsMustCancelOnBothAxes) {
    // If a sum of 0 on one axis were enough, the search would end after its second step, short of
    // the shift. Trying both directions covers either axis.
    for (const QvlPoint32f shift : {QvlPoint32f{3, 0}, QvlPoint32f{0, 3}}) {
        const auto hill = [](QvlPoint32f top) {
            return [=](double x, double y) { return std::cos((x - top.x) / 3) + std::cos((y - top.y) / 3); };
        };
        const Pyramid<float> first(hill({60, 60})), second(hill({60 + shift.x, 60 + shift.y}));
        const Track t = track(first, second, State(Form<float>{}, noWholeLevel, 9), {{{60, 60}}}, 0)[0];
        EXPECT_NEAR(60 + shift.x, t.to.x, 1e-3);
        EXPECT_NEAR(60 + shift.y, t.to.y, 1e-3);
    }
}

TEST(OpticalFlow, TheScalesAreThoseOfThePyramid) {
    Pyramid<float> first(waves()), second(waves({7, 5}));
    for (Pyramid<float>* p : {&first, &second}) {
        // Level 1 becomes a second name for the 40 x 30 image at scale 0.25. The point (60, 60)
        // then lies at (15, 15) on it, whereas an assumed halving per level would look at (30,
        // 30).
        p->pointers[1] = p->pointers[2];
        p->sizes[1] = p->sizes[2];
        p->scales[1] = p->scales[2];
        p->steps[1] = p->steps[2];
    }
    for (const QvlSize roi : {noWholeLevel, allWholeLevels}) {
        const Track t = track(first, second, State(Form<float>{}, roi, 9), {{{60, 60}}}, 1)[0];
        EXPECT_NEAR(67, t.to.x, 0.02);
        EXPECT_NEAR(65, t.to.y, 0.02);
    }
}

// The point is lost on level 0 and keeps the estimate of level 1, 80 x 60, only if that was a whole level.
TEST(OpticalFlow, AWholeLevelIsSmallerThanTheRoiInBothDirections) {
    Pyramid<float> first(waves()), second(waves({4, 0}));
    // A null image makes the level unreadable without failing the call, so `to` shows what level 1
    // left behind.
    second.pointers[0] = nullptr;
    const auto lostWith = [&](QvlSize roi) {
        return track(first, second, State(Form<float>{}, roi, 9), {{{60, 60}}}, 1)[0];
    };
    // Both sides exceed 80 x 60 here. In the next two calls one side is merely equal, which is not
    // enough.
    expectLost(lostWith({81, 61}), 1, {64, 60}, 0.1f);
    expectLost(lostWith({80, 61}), 1, {60, 60});
    expectLost(lostWith({81, 60}), 1, {60, 60});
}

// The determinants are about 1e-10 and 1e-22.
TEST(OpticalFlow, FaintPicturesAreTrackedDownToDblEpsilon) {
    // The determinant grows with the fourth power of the gain, so a factor of 1000 between the
    // gains is one of 1e12 between the determinants. DBL_EPSILON, about 2.2e-16, lies between
    // them.
    for (const auto& [gain, status] : {std::pair{1e-4, 0}, std::pair{1e-7, 1}}) {
        const Pyramid<float> faint([factor = gain](double x, double y) { return factor * waves()(x, y); });
        EXPECT_EQ(status,
                  track(faint, faint, State(Form<float>{}, noWholeLevel, 9), {{{60, 60}}}, 0)[0].status);
    }
}

TYPED_TEST(OpticalFlow, LostPoints) {
    // The pictures differ by 4 pixels along x, so `found` is where a successful search ends.
    constexpr QvlPoint32f from{60, 60}, found{64, 60};
    for (const QvlSize roi : {noWholeLevel, allWholeLevels}) {
        SCOPED_TRACE(roi.width);
        const State state(Form<TypeParam>{}, roi, 9);
        Pyramid<TypeParam> first(waves()), second(waves({4, 0}));
        // Only whole levels write their estimates back.
        const QvlPoint32f kept = roi.width == 1 ? from : found;

        // The first four points have no overlap even on level 2, which gives status 3. The fifth
        // is a good point and shows that its lost neighbours do not disturb it.
        const auto outside = track(
            first, second, state,
            {{{-90, 60}, from}, {from, {60, 900}}, {{NAN, 1e30f}, from}, {from, {INFINITY, NAN}}, {from}});
        expectLost(outside[0], 3, from);
        expectLost(outside[1], 3, {60, 900});
        expectLost(outside[2], 3, from);
        // Its `to` contains a NaN, which would fail a comparison even with itself, so the status
        // alone is checked.
        EXPECT_EQ(3, outside[3].status);
        EXPECT_EQ(0, outside[4].status);

        // No overlap on level 0 alone: the point gets the estimate of level 1.
        first.sizes[0].height = 20;
        // With 20 rows left, a window around row 60 misses level 0, while on level 1 it still lies
        // around row 30 of 60.
        expectLost(track(first, second, state, {{from}})[0], 1, found, 0.1f);
        first.sizes[0] = imageSize;

        second.pointers[1] = nullptr;
        expectLost(track(first, second, state, {{from}})[0], 2, kept, 0.1f);
        second.pointers[1] = second.images[1].data();

        // A constant image has no gradients, so the determinant is 0 on level 0; the smaller
        // levels keep their pictures. These last two changes need no undoing, because the pyramids
        // are rebuilt for the next ROI.
        first.images[0].assign([](auto...) { return TypeParam{9}; });
        expectLost(track(first, second, state, {{from}})[0], 1, kept, 0.1f);

        first.pointers[0] = nullptr;
        const auto unread = track(first, second, state, {{from}, {from}});
        expectLost(unread[0], 1, kept, 0.1f);
        EXPECT_EQ(1, unread[1].status);
    }
}

TEST(OpticalFlow, AStepThatIsNotFiniteLosesThePoint) {
    constexpr QvlPoint32f from{60, 60}, estimate{60.5f, 60}, elsewhere{100, 30};
    const Pyramid<float> first(waves());
    for (const float value : {NAN, INFINITY, -INFINITY}) {
        for (const int level : {0, 1}) {
            Pyramid<float> second(waves());
            // The pixel (62, 58), or (31, 29) on level 1, lies within the window of 11 around the
            // first point but far from the window around the second.
            second.images[level].at(62 >> level, 58 >> level) = value;
            for (const QvlSize roi : {noWholeLevel, allWholeLevels}) {
                SCOPED_TRACE(testing::Message() << value << " on level " << level << ", ROI " << roi.width);
                const State state(Form<float>{}, roi, 11);
                const auto tracks = track(first, second, state, {{from, estimate}, {elsewhere}}, level);
                // The search starts on the damaged level, so the point is lost in its first step
                // and keeps its estimate exactly.
                expectLost(tracks[0], level + 1, estimate);
                EXPECT_EQ(0, tracks[1].status);
            }
        }
    }
}

TEST(OpticalFlow, ASmallLevelThatCannotBeRead) {
    Pyramid<uint8_t> first(waves()), second(waves());
    // A step of 1 byte is shorter than the 40 bytes of a row on level 2. Without whole levels both
    // points report 2, unlike points without an overlap on that level, which report 3.
    first.steps[2] = 1;
    const std::vector<Track> points{{{60, 60}}, {{70, 60}}};
    for (const Track& t : track(first, second, State(Form<uint8_t>{}, noWholeLevel, 9), points))
        expectLost(t, 2, t.from);

    // A whole level lets its first point pass.
    const auto tracks = track(first, second, State(Form<uint8_t>{}, oneWholeLevel, 9), points);
    EXPECT_EQ(0, tracks[0].status);
    EXPECT_EQ(3, tracks[1].status);
    // The error is still the mark set by track(), so it was not written for this point.
    EXPECT_EQ(-1, tracks[1].error);
}

// The buffers of the states notice every byte outside of them.
TYPED_TEST(OpticalFlow, TheReportedSizeIsEnough) {
    // The tracks themselves are not compared: the call has to succeed and stay inside its buffer.
    // The sizes include levels of a single pixel, and the windows include even ones and one larger
    // than some images. The points lie near opposite corners.
    for (const QvlSize size :
         {QvlSize{1, 1}, QvlSize{2, 2}, QvlSize{3, 300}, QvlSize{301, 2}, QvlSize{45, 43}}) {
        const Pyramid<TypeParam> pyramid(waves(), size);
        for (const int window : {1, 2, 7, 40}) {
            for (const QvlSize roi : {noWholeLevel, QvlSize{size.width + 1, size.height + 1}}) {
                track(pyramid, pyramid, State(Form<TypeParam>{}, roi, window),
                      {{{0.5f, 0.5f}}, {{size.width - 1.5f, size.height - 1.5f}}}, 0);
            }
        }
    }
}

TYPED_TEST(OpticalFlow, AStateServesTheTypesThatFit) {
    // The state of a byte image serves bytes alone, that of a float image also serves floats, and
    // that of a 16-bit image serves the three types. This agrees with the sizes below, which grow
    // in the same order: 1042, 2332, 2476.
    const Pyramid<TypeParam> pyramid(waves());
    const auto statusWith = [&](auto form) {
        Track t{{60, 60}};
        return Form<TypeParam>::run(&pyramid.record, &pyramid.record, &t.from, &t.to, &t.status, &t.error, 1,
                                    5, 2, 3, 0, State(form, allWholeLevels, 5).state);
    };
    EXPECT_EQ(Form<TypeParam>::type == QVL_8U ? QVL_OK : QVL_ERR_BAD_SPEC, statusWith(Form<uint8_t>{}));
    EXPECT_EQ(Form<TypeParam>::type == QVL_16U ? QVL_ERR_BAD_SPEC : QVL_OK, statusWith(Form<float>{}));
    EXPECT_EQ(QVL_OK, statusWith(Form<uint16_t>{}));
}

TEST(OpticalFlow, ReadsTheRecordOfPyramidInitAtAnyAddress) {
    int32_t bytes = 0, workBytes = 0;
    ASSERT_EQ(QVL_OK, qvliPyramidGetSize(&bytes, &workBytes, 2, imageSize, 2));
    Buffer memory(bytes);
    QvlPyramid* built = nullptr;
    // The work buffer is a temporary that is gone after this statement, so the finished record
    // must not depend on it.
    ASSERT_EQ(QVL_OK, qvliPyramidInit(&built, 2, imageSize, 2, memory, Buffer(workBytes)));
    const Pyramid<float> first(waves()), second(waves({7, 5}));
    // The record and its arrays may be unaligned, hence loadAt and memcpy instead of plain member
    // access. Just the image pointers and steps are filled in; the sizes and scales are those that
    // init computed.
    std::memcpy(qvl::loadAt<QvlPyramid>(built).pImage, first.pointers, sizeof first.pointers);
    std::memcpy(qvl::loadAt<QvlPyramid>(built).pStep, first.steps, sizeof first.steps);

    Track t{{60, 60}};
    ASSERT_EQ(QVL_OK,
              qvliOpticalFlowPyrLK_32f_C1R(built, &second.record, &t.from, &t.to, &t.status, &t.error, 1, 9,
                                           2, 30, 0.001f, State(Form<float>{}, oneWholeLevel, 9).state));
    EXPECT_NEAR(67, t.to.x, 0.02);
    EXPECT_NEAR(65, t.to.y, 0.02);
}

TEST(OpticalFlow, FirstFailureDecides) {
    const Pyramid<float> pyramid(waves());
    // A state for bytes does not serve floats, so a call that passes the other checks still ends
    // in QVL_ERR_BAD_SPEC.
    const State tooSmall(Form<uint8_t>{}, noWholeLevel, 5);
    Track t{{60, 60}};
    // Most rows break later rules too, so they fix the order: null pointers, then the count and
    // window, then the levels, iterations and threshold, then the state's type. A window of 7
    // fails against the state's 5. A maxLev of 126 passes its check while 127 does not.
    const struct {
        float* error;
        int count, window, maxLev, maxIter;
        float threshold;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 5, -1, 1, 0, QVL_ERR_NULL_PTR},   {&t.error, 0, 5, -1, 1, 0, QVL_ERR_SIZE},
        {&t.error, 1, 7, -1, 1, 0, QVL_ERR_SIZE},      {&t.error, 1, 5, -1, 1, 0, QVL_ERR_BAD_ARG},
        {&t.error, 1, 5, 127, 1, 0, QVL_ERR_BAD_ARG},  {&t.error, 1, 5, 0, 0, 0, QVL_ERR_BAD_ARG},
        {&t.error, 1, 5, 0, 1, -1, QVL_ERR_BAD_ARG},   {&t.error, 1, 5, 0, 1, NAN, QVL_ERR_BAD_ARG},
        {&t.error, 1, 5, 126, 1, 0, QVL_ERR_BAD_SPEC},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliOpticalFlowPyrLK_32f_C1R(&pyramid.record, &pyramid.record, &t.from, &t.to,
                                                         &t.status, c.error, c.count, c.window, c.maxLev,
                                                         c.maxIter, c.threshold, tooSmall.state));
    }
    // The failed calls have left the point's status untouched.
    EXPECT_EQ(-1, t.status);
}

TEST(OpticalFlowState, Sizes) {
    // A positive last column is the expected size and a negative one the expected status. The min
    // and max below split the two, so a failing call must also leave the size at 0.
    const struct {
        int window;
        QvlSize roi;
        QvlDataType type;
        int32_t sizeOrStatus;
    } cases[] = {
        {1, {1, 1}, QVL_8U, 1042},
        {1, {1, 1}, QVL_32F, 2332},
        {1, {1, 1}, QVL_16U, 2476},
        {21, {640, 480}, QVL_8U, 4 * 645 * 485 + 40 * 24 * 24 + 2 * 1984 + 130},
        {0, {1, 1}, QVL_16S, QVL_ERR_SIZE},
        {1, {1, 0}, QVL_16S, QVL_ERR_SIZE},
        {1, {1, 1}, QVL_16S, QVL_ERR_DATA_TYPE},
        {INT32_MAX, {1, 1}, QVL_8U, QVL_ERR_SIZE},
        {1, {INT32_MAX, INT32_MAX}, QVL_16U, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        int32_t size = 0;
        EXPECT_EQ(std::min(c.sizeOrStatus, 0),
                  qvliOpticalFlowPyrLKGetSize(c.window, c.roi, c.type, 0, &size));
        EXPECT_EQ(std::max(c.sizeOrStatus, 0), size);
    }
    // An unsupported type is reported before a null result pointer.
    EXPECT_EQ(QVL_ERR_DATA_TYPE, qvliOpticalFlowPyrLKGetSize(1, {1, 1}, QVL_1U, 0, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliOpticalFlowPyrLKGetSize(1, {1, 1}, QVL_8U, 0, nullptr));
}

TEST(OpticalFlowState, Init) {
    // Far smaller than the reported size: init has to succeed while touching no more than the
    // header.
    Buffer buffer(64);
    QvlOptFlowPyrLKState* state = nullptr;
    // Bad sizes are reported even though the state pointer is null, so they are checked first.
    EXPECT_EQ(QVL_ERR_SIZE, qvliOpticalFlowPyrLKInit_16u_C1R(nullptr, {3, 4}, 0, 0, buffer));
    EXPECT_EQ(QVL_ERR_SIZE, qvliOpticalFlowPyrLKInit_16u_C1R(nullptr, {0, 4}, 5, 0, buffer));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliOpticalFlowPyrLKInit_16u_C1R(&state, {3, 4}, 5, 0, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliOpticalFlowPyrLKInit_16u_C1R(&state, {15000, 15000}, 5, 0, buffer));
    EXPECT_EQ(nullptr, state);

    ASSERT_EQ(QVL_OK, qvliOpticalFlowPyrLKInit_16u_C1R(&state, {3, 4}, 5, 9, buffer));
    ASSERT_EQ(static_cast<QvlOptFlowPyrLKState*>(buffer), state);
    // The six leading fields are the ROI, 1, the data type, the hint of 9 passed above and the
    // window.
    EXPECT_EQ((std::array{3, 4, 1, int{QVL_16U}, 9, 5}), (qvl::loadAt<std::array<int32_t, 6>>(state)));
    const uintptr_t end = reinterpret_cast<uintptr_t>(state) + sizeof *state;
    // The work area starts at the first multiple of 16 at or after the end of the header: an end
    // of 65 gives 80, and 64 stays 64.
    EXPECT_EQ((end + 15) / 16 * 16,
              reinterpret_cast<uintptr_t>(qvl::loadAt<QvlOptFlowPyrLKState>(state).pWork));
}
