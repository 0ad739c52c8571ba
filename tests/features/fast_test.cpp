/*
 * Holds a corner detector to a slow model of itself, pixel by pixel. The model reads a circle of
 * points round each pixel, looks for an arc that is brighter or darker than the centre throughout,
 * and may turn the differences into an angle bin. Detection makes the library calls in the order
 * they need: size of the spec, initialisation, size of the buffer, detector. expectDefinition then
 * compares the map, the scores, the list made from them and both counts with the model. The later
 * tests need no model: they pin hand-made arcs, the order of the argument checks and the bytes of
 * the spec.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <map>
#include <vector>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

constexpr int plain = QVL_FASTN_CORNER, oriented = plain | QVL_FASTN_ORIENTATION,
              scored = plain | QVL_FASTN_SCORE;
// Suppression appears only with scores, which it compares; FirstFailureOfTheOptionsDecides expects
// the combination without scores to be refused.
constexpr int modes[] = {
    plain, oriented, scored, scored | oriented, scored | QVL_FASTN_NMS, scored | oriented | QVL_FASTN_NMS};

// The tests also fill this by position, as in {radius, n, 16, oriented}, so the order of the
// fields matters. The defaults ask for 9 of the 16 points of radius 3.
struct Options {
    int radius = 3, n = 9, bins = 16, mode = scored;
    float threshold = 10;
};

// Lists the points clockwise as seen on the screen, from the one straight below the centre by way
// of the left, the top and the right. Bins and start indices depend on this order. For radius 3
// the first quarter is (0, 3), (-1, 3), (-2, 2), (-3, 1), and point 4 is (-3, 0).
static std::vector<QvlPoint> circle(int radius) {
    // How far below the centre the circle lies at x = 0, -1, ..., up to the diagonal; the rest is symmetric.
    static const std::map<int, std::vector<int>> octants = {{1, {1, 1}},
                                                            {2, {2, 2}},
                                                            {3, {3, 3, 2}},
                                                            {5, {5, 5, 5, 4}},
                                                            {7, {7, 7, 7, 6, 6, 5}},
                                                            {9, {9, 9, 9, 9, 8, 8, 7}}};
    // Throws for a radius that is not in the table.
    const std::vector<int>& y = octants.at(radius);
    std::vector<QvlPoint> points;
    for (int x = 0; x < int(y.size()); ++x) points.push_back({-x, y[x]});
    // The second half of the quarter mirrors the first at the diagonal. A point on the diagonal
    // itself, such as (-2, 2) for radius 3, would come twice and is skipped. The loop ends before
    // x = 0 because that point opens the next quarter.
    for (int x = int(y.size()) - 1; x > 0; --x) {
        if (y[x] != x) points.push_back({-y[x], x});
    }
    // Each further point is the one a quarter earlier, turned by 90 degrees, so the loop reads
    // points it has appended itself. The length of the quarter must be taken before the vector
    // grows.
    for (size_t i = 0, quarter = points.size(); i < 3 * quarter; ++i)
        points.push_back({-points[i].y, points[i].x});
    return points;
}

// The code is 0 for no corner, else 64 for a brighter or 128 for a darker arc, with the bin in the
// low six bits.
struct Corner {
    int code = 0, score = 0;
};

// Weights the differences with the cosine and sine of their place on the circle, which gives a
// downward part a and a leftward part b, and divides the angle of that vector into bins.
static int binByDefinition(const std::vector<int>& d, int bins) {
    const int length = int(d.size());
    float a = 0, b = 0;
    // Sixteen points have a formula of their own, which groups the four points that share a sine
    // or cosine up to the sign. The order of the float additions matters: another grouping may
    // round differently and move an angle across the edge of a bin. The small term keeps b from
    // being 0 when the differences cancel.
    if (length == 16) {
        const float s1 = 6.2831855f / 16;
        const double t[] = {s1, s1 + s1, 3 * s1};
        b = ((float(std::sin(t[2]) * (d[5] + d[3] - d[13] - d[11])) +
              float(std::sin(t[1]) * (d[6] + d[2] - d[14] - d[10]))) +
             (float(std::sin(t[0]) * (d[7] + d[1] - d[15] - d[9])) + float(d[4] - d[12]))) +
            1e-6f;
        a = (float(std::cos(t[2]) * (d[13] + d[3] - d[11] - d[5])) +
             float(std::cos(t[1]) * (d[14] + d[2] - d[10] - d[6]))) +
            (float(std::cos(t[0]) * (d[15] + d[1] - d[9] - d[7])) + float(d[0] - d[8]));
    } else {
        // Other lengths add point by point, and each product is rounded to float before it is
        // added.
        for (int i = 0; i < length; ++i) {
            const double t = float(i) * (6.2831855f / float(length));
            a += float(d[i] * std::cos(t));
            b += float(d[i] * std::sin(t));
        }
    }
    // With a as the first argument the angle is 0 towards the left point and a quarter turn
    // towards the bottom one.
    const float angle = float(std::atan2(double(a), double(b)));
    // A tiny negative angle can round to the full turn when 2 pi is added. The quotient may then
    // reach the number of bins, and the remainder brings it back to 0.
    return int((angle < 0 ? angle + 6.2831855f : angle) * float(bins * 0.15915494309189535)) % bins;
}

// Before the suppression.
static Corner cornerByDefinition(const Image<uint8_t>& src, int x, int y, const Options& o) {
    // The margin is that of the whole image, not of a ROI: a pixel at the edge of a ROI is still
    // tested if its circle lies in the image.
    if (std::min(x, y) < o.radius || x >= src.width() - o.radius || y >= src.height() - o.radius) return {};
    std::vector<int> d;
    for (const QvlPoint p : circle(o.radius)) d.push_back(src.at(x + p.x, y + p.y) - src.at(x, y));
    Corner best;
    // The score of an arc is its smallest difference in the direction of the sign, and the pixel
    // gets the best score of all starts. The arcs in these tests are longer than half the circle,
    // so a pixel cannot have both a brighter and a darker one, and the order of the signs has no
    // effect.
    for (const int sign : {1, -1}) {
        for (size_t start = 0; start < d.size(); ++start) {
            int score = 255;
            for (int i = 0; i < o.n && score > 0; ++i)
                score = std::min(score, sign * d[(start + i) % d.size()]);
            // Both comparisons are strict. With threshold 0 a score of 0 is therefore still no
            // corner, as it does not exceed the initial best score. The threshold stays a float
            // because it may have a fraction or be infinite.
            if (float(score) > o.threshold && score > best.score) best = {sign > 0 ? 64 : 128, score};
        }
    }
    // The bin fits below bit 6 since at most 64 bins are allowed.
    if (best.code && o.mode & QVL_FASTN_ORIENTATION) best.code |= binByDefinition(d, o.bins);
    return best;
}

// Also pins the size itself: the 16 points of radius 3 give 8 * 16 + 68 = 196 bytes, whatever the
// image, mode and bins.
static int32_t specSize(QvlSize image, const Options& o) {
    int32_t size = 0;
    EXPECT_EQ(QVL_OK, qvliFastNGetSize(image, o.radius, o.n, o.bins, o.mode, QVL_8U, 1, &size));
    EXPECT_EQ(8 * int(circle(o.radius).size()) + 68, size);
    return size;
}

// A call of the detector; the maps have the size of the clipped ROI.
struct Detection {
    Buffer spec;
    Image<uint8_t> corners, scores;
    // Still -1 after a call that does not write the count, which the test of ROIs outside the
    // image relies on.
    int32_t count = -1;
    QvlStatus status;

    // The caller works out the clipped size, because the maps and the working buffer are made for
    // it while the detector gets the unclipped ROI.
    Detection(const Image<uint8_t>& src, const Options& o, QvlPoint offset, QvlSize roi, QvlSize clipped)
        : spec(specSize(src.size(), o)),
          corners(clipped.width, clipped.height),
          scores(clipped.width, clipped.height) {
        EXPECT_EQ(QVL_OK,
                  qvliFastNInit(src.size(), o.radius, o.n, o.bins, o.mode, o.threshold, QVL_8U, 1, spec));
        int32_t bytes = 0;
        EXPECT_EQ(QVL_OK, qvliFastNGetBufferSize(spec, clipped, &bytes));
        // Depends on the width alone; a width of 1 gives the 642 bytes that DamagedSpecs uses
        // directly.
        EXPECT_EQ(6 * clipped.width + 636, bytes);
        // Modes without scores pass no score map, so the one held here must keep its initial
        // bytes.
        status = qvliFastN_8u_C1R(src.data(), src.step(), corners.data(), corners.step(),
                                  o.mode & QVL_FASTN_SCORE ? scores.data() : nullptr, scores.step(), &count,
                                  offset, roi, spec, Buffer(bytes));
    }
    Detection(const Image<uint8_t>& src, const Options& o)
        : Detection(src, o, {0, 0}, src.size(), src.size()) {}
};

// Returns the number of corners.
static int expectDefinition(const Image<uint8_t>& src, const Options& o, QvlPoint offset, QvlSize roi) {
    // Clips the ROI to the image. An offset of -5 with a width of 35 leaves columns 0 to 29. The
    // sums would overflow for sizes near INT_MAX, so such ROIs have to go to Detection directly.
    const int left = std::max(offset.x, 0), top = std::max(offset.y, 0);
    const QvlSize clipped{std::min(offset.x + roi.width, src.size().width) - left,
                          std::min(offset.y + roi.height, src.size().height) - top};
    Detection found(src, o, offset, roi, clipped);
    // Clipping is reported as a warning, and the results are still compared in full.
    EXPECT_EQ(clipped.width == roi.width && clipped.height == roi.height ? QVL_OK : QVL_WARN_ROI_CLIPPED,
              found.status);
    std::vector<QvlFastNCorner> list(clipped.width * clipped.height);
    int32_t listed = -1, count = 0;
    EXPECT_EQ(QVL_OK, qvliFastN2DToVec_8u(found.corners.data(), found.corners.step(), found.scores.data(),
                                          found.scores.step(), list.data(), clipped, int(list.size()),
                                          &listed, found.spec));

    const bool hasBins = o.mode & QVL_FASTN_ORIENTATION, hasScores = o.mode & QVL_FASTN_SCORE;
    // Stops after the first row with a failure, so that one fault does not fill the log.
    for (int y = 0; y < clipped.height && !testing::Test::HasFailure(); ++y) {
        for (int x = 0; x < clipped.width; ++x) {
            Corner c = cornerByDefinition(src, left + x, top + y, o);
            // Visits the 3 x 3 neighbourhood, with i = 4 as the pixel itself. Only a higher score
            // suppresses, so neighbours with equal scores both remain. Neighbours outside the ROI
            // but inside the image count too.
            for (int i = 0; i < 9 && c.code && o.mode & QVL_FASTN_NMS; ++i) {
                if (cornerByDefinition(src, left + x + i % 3 - 1, top + y + i / 3 - 1, o).score > c.score)
                    c = {};
            }
            EXPECT_EQ(c.code, found.corners.at(x, y)) << x << ", " << y;
            // 0xCD is the byte an untouched map is expected to hold.
            EXPECT_EQ(hasScores ? c.score : 0xCD, found.scores.at(x, y)) << x << ", " << y;
            if (c.code == 0) continue;
            // The list must follow the map row by row, from left to right.
            const QvlFastNCorner& r = list[count++];
            const int bin = hasBins ? c.code & 63 : -1;
            // The angle is the lower edge of the bin in degrees: bin 4 of 16 gives 90. The factor
            // is written as a product with the reciprocal because the comparison is exact.
            const float angle = hasBins ? float(bin) * 360.f * (1.f / float(o.bins)) : -1;
            // Bit 7 separates the types: 64 plus any bin gives type 0, and 128 plus any bin gives
            // type 1. What the mode does not provide is listed as -1.
            EXPECT_EQ(std::tuple(x, y, c.code >> 7, bin, angle, float(hasScores ? c.score : -1)),
                      std::tuple(r.x, r.y, r.type, r.bin, r.angle, r.score));
        }
    }
    EXPECT_EQ(count, found.count);
    EXPECT_EQ(count, listed);
    return count;
}

TEST(Fast, EveryRadiusAndMode) {
    Random random;
    for (const int radius : {1, 2, 3, 5, 7, 9}) {
        const int length = int(circle(radius).size());
        for (const int mode : modes) {
            int corners = 0;
            // Counts the columns left between the two margins. With 0 the image is just two radii
            // wide and no pixel can be a corner.
            for (const int testedColumns : {0, 7, 16, 37, 70}) {
                Image<uint8_t> src(2 * radius + testedColumns, 2 * radius + 6);
                // Values up to 5 produce many equal scores, which test how suppression treats
                // ties.
                src.randomise(random, 0, mode & QVL_FASTN_NMS && testedColumns == 37 ? 5 : 255);
                // Arcs take between half and three quarters of the circle, and at one width the
                // whole circle, which is the longest n allowed.
                const int n = testedColumns == 16 ? length : int(random(length / 2 + 1, length * 3 / 4));
                const Options o{radius, n, int(random(1, 64)), mode,
                                testedColumns == 37 ? 0 : float(random(0, 99)) / 4};
                SCOPED_TRACE(testing::Message() << "radius " << radius << ", n " << n << ", mode " << mode
                                                << ", width " << src.width());
                corners += expectDefinition(src, o, {0, 0}, src.size());
            }
            // Without this the test would also pass if neither side found anything.
            EXPECT_GT(corners, 10);
        }
    }
}

TEST(Fast, RoisInsideAndAcrossTheEdges) {
    Random random;
    Image<uint8_t> src(50, 16);
    src.randomise(random, 0, 255);
    for (int i = 0; i < 120; ++i) {
        // A negative offset is added to the size again, so at least one row and one column stay
        // inside the image.
        const QvlPoint offset{int(random(-5, 49)), int(random(-3, 15))};
        const QvlSize roi{int(random(1, 30)) - std::min(offset.x, 0),
                          int(random(1, 8)) - std::min(offset.y, 0)};
        expectDefinition(src, {.mode = modes[i % 6]}, offset, roi);
    }
    // The ROI ends where the image does: 50 - 10 columns and 16 - 4 rows remain. Adding the offset
    // to INT_MAX must not overflow in the library.
    const Detection toTheEnd(src, {}, {10, 4}, {INT_MAX, INT_MAX}, {40, 12});
    EXPECT_EQ(QVL_WARN_ROI_CLIPPED, toTheEnd.status);
    EXPECT_EQ(expectDefinition(src, {}, {10, 4}, {40, 12}), toTheEnd.count);

    // These ROIs miss the image altogether. The third one, nine columns from -9 on, ends just
    // before column 0.
    for (const QvlPoint outside : {QvlPoint{50, 0}, {0, 16}, {-9, 0}, {0, INT_MIN}, {INT_MAX, 0}}) {
        const Detection none(src, {}, outside, {9, 9}, {1, 1});
        // Such a call gives a warning, not an error, and writes neither the count nor the map.
        EXPECT_EQ(std::tuple(int(QVL_WARN_ROI_CLIPPED), -1, 0xCD),
                  std::tuple(none.status, none.count, none.corners.at(0, 0)));
    }
}

// The map byte and the score of a pixel of 100 whose circle has these values from point `start` on, else 100.
static std::pair<int, int> centreOfArc(const Options& o, int start, const std::vector<int>& values) {
    // The smallest image in which a pixel has its whole circle, so the centre is the one pixel
    // that can be a corner.
    Image<uint8_t> src(2 * o.radius + 1, 2 * o.radius + 1);
    src.assign([](int64_t, int64_t, int64_t) { return uint8_t{100}; });
    const std::vector<QvlPoint> points = circle(o.radius);
    // Runs on past the last point to the first: start 12 with nine values covers points 12 to 15
    // and 0 to 4.
    for (const int value : values) {
        const QvlPoint p = points[start++ % points.size()];
        src.at(o.radius + p.x, o.radius + p.y) = uint8_t(value);
    }
    const Detection found(src, o);
    return {found.corners.at(o.radius, o.radius), found.scores.at(o.radius, o.radius)};
}

TEST(Fast, KnownArcs) {
    using Values = std::vector<int>;
    // The difference of 11 exceeds 10.9 and becomes the score.
    EXPECT_EQ(std::pair(64, 11), centreOfArc({.threshold = 10.9f}, 12, Values(9, 111)));
    // A difference equal to the threshold of 10 is not enough, and neither are eight points in the
    // next line.
    EXPECT_EQ(std::pair(0, 0), centreOfArc({}, 0, Values(9, 110)));
    EXPECT_EQ(std::pair(0, 0), centreOfArc({}, 0, Values(8, 111)));
    // Ten points are dark enough. The arc with 89 scores 11, the one of nine 50s scores 50, and
    // the better one counts.
    EXPECT_EQ(std::pair(128, 50), centreOfArc({}, 3, {89, 50, 50, 50, 50, 50, 50, 50, 50, 50}));
    // The threshold must not be cut to a byte: 256 would become 0 and let the difference of 155
    // pass.
    EXPECT_EQ(std::pair(0, 0), centreOfArc({.threshold = 256}, 0, Values(9, 255)));
    EXPECT_EQ(std::pair(0, 0), centreOfArc({.threshold = INFINITY}, 0, Values(9, 255)));
    // Nine points from start on are centred on point start + 4. Start 0 points to the left, angle
    // 0; start 12 points down, a quarter turn or bin 16 of 64; start 2 gives 315 degrees or bin
    // 56.
    for (const auto& [start, bin] : {std::pair(0, 0), {2, 56}, {4, 48}, {12, 16}}) {
        EXPECT_EQ(64 + bin / 4, centreOfArc({.bins = 16, .mode = oriented}, start, Values(9, 150)).first);
        EXPECT_EQ(64 + bin, centreOfArc({.bins = 64, .mode = oriented}, start, Values(9, 150)).first);
    }
}

// An arc that is symmetric about the left point has the angle 0 but for rounding errors of either sign.
TEST(Fast, AFullTurnIsBinZero) {
    // Radius 3 is absent because it takes the formula for sixteen points; KnownArcs expects
    // exactly bin 0 there.
    for (const int radius : {1, 2, 5, 7, 9}) {
        // With 8 points n is 5, so the arc covers points 0 to 4 around point 2, the left one.
        const int n = int(circle(radius).size()) / 2 + 1;
        for (int value = 120; value < 140; ++value) {
            const int code = centreOfArc({radius, n, 16, oriented}, 0, std::vector<int>(n, value)).first;
            ASSERT_TRUE(code == 64 || code == 64 + 15) << code << " for radius " << radius;
        }
    }
}

TEST(Fast, TheListingCountsBeyondItsCapacity) {
    Random random;
    Image<uint8_t> src(30, 12);
    Detection found(src.randomise(random, 0, 255), {.mode = plain});
    // The capacity of 3 below has to be too small for the test to mean anything.
    ASSERT_GT(found.count, 3);
    // The list has room for just as many records as the capacity says, yet the count must be that
    // of all corners.
    for (const int capacity : {0, 3}) {
        int32_t count = 0;
        Guarded list(capacity * sizeof(QvlFastNCorner));
        EXPECT_EQ(QVL_OK, qvliFastN2DToVec_8u(found.corners.data(), found.corners.step(), nullptr, 0,
                                              reinterpret_cast<QvlFastNCorner*>(list.data()), src.size(),
                                              capacity, &count, found.spec));
        EXPECT_EQ(found.count, count);
    }
}

// Most rows break several options at once and expect the status of the one checked first. The
// order is size, data type, channels, mode, bins, radius, n. Without orientation the bins are not
// checked, which is why 0 passes in the plain rows.
TEST(Fast, FirstFailureOfTheOptionsDecides) {
    const struct {
        int width;
        QvlDataType type;
        int channels, mode, bins, radius, n;
        QvlStatus status;
    } cases[] = {
        {0, QVL_16U, 3, 0, 0, 4, 0, QVL_ERR_SIZE},
        {9, QVL_16U, 3, 0, 0, 4, 0, QVL_ERR_DATA_TYPE},
        {9, QVL_8U, 3, 0, 0, 4, 0, QVL_ERR_SINGLE_CHANNEL},
        {9, QVL_8U, 1, QVL_FASTN_ORIENTATION, 0, 3, 0, QVL_ERR_BAD_ARG},
        {9, QVL_8U, 1, oriented | 8, 0, 3, 0, QVL_ERR_BAD_ARG},
        {9, QVL_8U, 1, oriented | QVL_FASTN_NMS, 0, 3, 0, QVL_ERR_BAD_ARG},
        {9, QVL_8U, 1, oriented, 0, 4, 9, QVL_ERR_OUT_OF_RANGE},
        {9, QVL_8U, 1, oriented, 65, 4, 9, QVL_ERR_OUT_OF_RANGE},
        {9, QVL_8U, 1, plain, 0, 4, 0, QVL_ERR_BAD_ARG},
        {9, QVL_8U, 1, plain, 0, 3, 8, QVL_ERR_OUT_OF_RANGE},
        {9, QVL_8U, 1, plain, 0, 3, 17, QVL_ERR_OUT_OF_RANGE},
    };
    int32_t size = 0;
    // Has no bytes, so a refused initialisation has no room to write in.
    Buffer spec(0);
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const auto init = [&](float threshold, QvlFastNSpec* pSpec) {
            return qvliFastNInit({c.width, 9}, c.radius, c.n, c.bins, c.mode, threshold, c.type, c.channels,
                                 pSpec);
        };
        EXPECT_EQ(c.status,
                  qvliFastNGetSize({c.width, 9}, c.radius, c.n, c.bins, c.mode, c.type, c.channels, &size));
        EXPECT_EQ(c.status, init(0, spec));
        // The threshold is checked right after the size and before the data type; both NaN and
        // negative values are refused.
        EXPECT_EQ(c.width ? QVL_ERR_THRESHOLD : QVL_ERR_SIZE, init(c.bins ? NAN : -1, spec));
        EXPECT_EQ(QVL_ERR_NULL_PTR, init(-1, nullptr));
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFastNGetSize({0, 0}, 3, 9, 0, plain, QVL_8U, 1, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFastNGetBufferSize(nullptr, {0, 1}, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliFastNGetBufferSize(spec, {1, 0}, &size));
    // Six times this width still fits in 32 bits, but the constant part of the buffer size does
    // not fit on top.
    EXPECT_EQ(QVL_ERR_SIZE, qvliFastNGetBufferSize(spec, {INT_MAX / 6, 1}, &size));
}

TEST(Fast, TheLayoutOfTheSpec) {
    alignas(8) uint8_t memory[256];
    // The spec may start at any address. The record inside it is aligned to 8 bytes, so it lies at
    // memory + 8 for every start.
    for (int start = 0; start < 8; ++start) {
        auto* spec = reinterpret_cast<QvlFastNSpec*>(memory + start);
        ASSERT_EQ(QVL_OK, qvliFastNInit({INT_MAX, 20}, 3, 9, 8, oriented, 10.9f, QVL_8U, 1, spec));
        struct {
            std::array<int32_t, 10> fields;
            const QvlPoint* circle;
        } record;
        // The first byte holds the distance from the spec to its record: 5 for start 3, and 8 for
        // an aligned spec.
        ASSERT_EQ(8 - start, memory[start]);
        std::memcpy(&record, memory + 8, sizeof record);
        // The threshold is stored as 10 instead of 10.9, which changes nothing for whole
        // differences: more than either means at least 11.
        EXPECT_EQ((std::array<int32_t, 10>{0x4B617390, QVL_8U, 1, INT_MAX, 20, 3, 9, 8, oriented, 10}),
                  record.fields);
        ASSERT_NE(nullptr, record.circle);
        EXPECT_EQ(std::pair(1, 3), std::pair(record.circle[15].x, record.circle[15].y));

        uint8_t byte = 0;
        int32_t count = 0;
        // The image and the buffer are a single byte each, so the call has to fail before it
        // touches a pixel.
        const auto detectInWholeRow = [&] {
            return qvliFastN_8u_C1R(&byte, 1, &byte, 1, nullptr, 0, &count, {0, 0}, {INT_MAX, 1}, spec,
                                    &byte);
        };
        EXPECT_EQ(QVL_ERR_SIZE, detectInWholeRow());

        // A record further on than the initialiser would put it is not read.
        memory[start] = 9;
        std::memcpy(memory + start + 9, &record, sizeof record);
        EXPECT_EQ(QVL_ERR_BAD_SPEC, detectInWholeRow());
    }
}

TEST(Fast, DamagedSpecs) {
    // The names up to bins and mode are positions of 32-bit fields in the record. firstByte stands
    // for the byte in front and must not be used as such a position.
    enum Field { tag, dataType, channels, width, height, radius, n, bins, mode, firstByte };
    // The listing has no use for the image size, the radius or n, and accepts specs in which these
    // are damaged.
    const struct {
        Field field;
        int32_t value;
        QvlStatus ofDetector, ofListing;
    } cases[] = {
        {firstByte, 0, QVL_ERR_BAD_SPEC, QVL_ERR_BAD_SPEC},
        {firstByte, 255, QVL_ERR_BAD_SPEC, QVL_ERR_BAD_SPEC},
        {tag, 0, QVL_ERR_BAD_SPEC, QVL_ERR_BAD_SPEC},
        {dataType, QVL_32F, QVL_ERR_DATA_TYPE, QVL_ERR_DATA_TYPE},
        {channels, 3, QVL_ERR_SINGLE_CHANNEL, QVL_ERR_SINGLE_CHANNEL},
        {height, 0, QVL_ERR_SIZE, QVL_OK},
        {mode, 0, QVL_ERR_BAD_ARG, QVL_ERR_BAD_ARG},
        {bins, 0, QVL_ERR_OUT_OF_RANGE, QVL_ERR_OUT_OF_RANGE},
        {mode, scored, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},  // no score map is given
        {radius, 4, QVL_ERR_BAD_ARG, QVL_OK},
        {n, 17, QVL_ERR_OUT_OF_RANGE, QVL_OK},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Buffer spec(specSize({1, 1}, {})), buffer(642);
        ASSERT_EQ(QVL_OK, qvliFastNInit({1, 1}, 3, 9, 8, oriented, 10, QVL_8U, 1, spec));
        uint8_t* bytes = spec;
        if (c.field == firstByte) {
            bytes[0] = uint8_t(c.value);
        } else {
            // Finds the record by the distance in the first byte. Copying the bytes avoids an
            // access through a pointer of the wrong type.
            std::memcpy(bytes + bytes[0] + 4 * c.field, &c.value, 4);
        }
        uint8_t pixel = 0, map = 0;
        QvlFastNCorner corner;
        int32_t count = 0;
        EXPECT_EQ(c.ofDetector,
                  qvliFastN_8u_C1R(&pixel, 1, &map, 1, nullptr, 0, &count, {0, 0}, {1, 1}, spec, buffer));
        EXPECT_EQ(c.ofListing, qvliFastN2DToVec_8u(&map, 1, nullptr, 0, &corner, {1, 1}, 1, &count, spec));
        // Bad arguments of the call itself are reported before the damage in the spec, and a null
        // spec before those.
        EXPECT_EQ(QVL_ERR_SIZE,
                  qvliFastN_8u_C1R(&pixel, 1, &map, 1, nullptr, 0, &count, {0, 0}, {0, 1}, spec, buffer));
        EXPECT_EQ(QVL_ERR_SIZE, qvliFastN2DToVec_8u(&map, 1, nullptr, 0, &corner, {1, 1}, -1, &count, spec));
        EXPECT_EQ(QVL_ERR_NULL_PTR,
                  qvliFastN_8u_C1R(&pixel, 1, &map, 1, nullptr, 0, &count, {0, 0}, {0, 1}, nullptr, buffer));
        EXPECT_EQ(QVL_ERR_NULL_PTR,
                  qvliFastN2DToVec_8u(&map, 1, nullptr, 0, &corner, {1, 1}, -1, &count, nullptr));
    }
}
