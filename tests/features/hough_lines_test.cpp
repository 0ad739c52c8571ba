/*
 * Checks a Hough transform for lines against a model that counts votes in a map instead of a
 * bounded accumulator. Every nonzero pixel votes once per angle for a distance index; cells above
 * the threshold that beat their neighbours become lines, strongest first. There are two library
 * functions, one for all lines and one for a region of distances and angles, and they round
 * differently, so the model follows both. expectDefinition runs the library with a list that is
 * long enough and with shorter ones and demands identical floats.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <map>
#include <optional>
#include <vector>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;
using Lines = std::vector<std::pair<float, float>>;
using Region = std::optional<std::array<QvlRhoTheta, 2>>;
constexpr float degree = 3.14159265f / 180;
// The widest region the library knows. It should restrict nothing, yet it selects the function
// with the other rounding.
constexpr std::array<QvlRhoTheta, 2> everything{{{-INFINITY, 0}, {INFINITY, 3.14159f}}};

// All lines, from an accumulator without bounds.
static Lines linesByDefinition(const Image<uint8_t>& src, QvlRhoTheta step, int threshold,
                               const Region& region) {
    // The index that stands for rho = 0, in the middle of the range. A 60 x 40 image with step 1
    // has 201 indices, so the offset is 100.
    const int64_t offset = (int64_t(float(2 * (src.width() + src.height()) + 1) / step.rho) - 1) / 2;
    // Stays a float, so the infinite limits of a region remain infinite and compare correctly.
    const auto indexOf = [&](float rho) { return std::trunc(rho * (1 / step.rho) + float(offset)); };
    std::map<std::pair<int, int64_t>, int> votes;
    // The angle for sine and cosine is summed up step by step, while the region check and the
    // reported theta use k * step. The two can differ in their last bits, and exact results need
    // each in its place.
    float angle = 0;
    // The last angle is included. Steps of 10 degrees give k from 0 to 17.
    for (int k = 0; k <= int(3.14159 / step.theta); ++k, angle += step.theta) {
        if (region &&
            (float(k) * step.theta < (*region)[0].theta || float(k) * step.theta > (*region)[1].theta))
            continue;
        // Sine and cosine become whole numbers with ten fractional bits, already divided by the
        // step of rho.
        const double q = 1024. * (1 / step.rho);
        const double c = std::trunc(std::cos(double(angle)) * q), s = std::trunc(std::sin(double(angle)) * q);
        for (int y = 0; y < src.height(); ++y) {
            for (int x = 0; x < src.width(); ++x) {
                if (src.at(x, y) == 0) continue;
                // With a region the sum is exact; without one it is made of floats, which lose low
                // bits above 2^24. FineStepsOfRho relies on the difference.
                const double p =
                    region ? c * x + s * y : std::nearbyint(float(c) * float(x) + float(s) * float(y));
                // Removes the ten fractional bits and rounds halves upwards before the index is
                // shifted.
                const double r = std::floor(p / 1024 + 0.5) + double(offset);
                // Votes outside the region are not counted at all, so a cell at its edge sees 0
                // behind the edge and can be a peak there.
                if (!region || (r >= indexOf((*region)[0].rho) && r <= indexOf((*region)[1].rho)))
                    ++votes[{k, int64_t(r)}];
            }
        }
    }
    const auto at = [&](int k, int64_t r) { return votes.count({k, r}) ? votes.at({k, r}) : 0; };
    // Sorted by falling votes. Equal keys keep the order of insertion, which is by angle and then
    // by rho because the map of votes is walked in that order.
    std::multimap<int, Lines::value_type, std::greater<>> peaks;
    for (const auto& [cell, v] : votes) {
        const auto [k, r] = cell;
        // Strict towards lower indices and not strict towards higher ones, so of two equal
        // neighbours just the first is a peak, not both or neither.
        if (v > threshold && v > at(k, r - 1) && v >= at(k, r + 1) && v > at(k - 1, r) && v >= at(k + 1, r)) {
            peaks.insert({v, {float(r - offset) * step.rho, float(k) * step.theta}});
        }
    }
    Lines lines;
    for (const auto& peak : peaks) lines.push_back(peak.second);
    return lines;
}

static std::pair<QvlStatus, Lines> findLines(const Image<uint8_t>& src, QvlRhoTheta step, int threshold,
                                             Region region, int capacity) {
    int32_t bytes = 0, count = -1;
    EXPECT_EQ(QVL_OK, qvliHoughLineGetSize_8u_C1R(src.size(), step, capacity, &bytes));
    Buffer buffer(bytes);
    // Has room for exactly the given capacity, so there is no slack behind the last line that may
    // be filled.
    Guarded memory(capacity * sizeof(QvlRhoTheta));
    auto* found = reinterpret_cast<QvlRhoTheta*>(memory.data());
    // The region came in by value, because the call may write clamped angles into it.
    const QvlStatus status =
        region ? qvliHoughLine_Region_8u32f_C1R(src.data(), src.step(), src.size(), found, region->data(),
                                                capacity, &count, step, threshold, buffer)
               : qvliHoughLine_8u32f_C1R(src.data(), src.step(), src.size(), step, threshold, found, capacity,
                                         &count, buffer);
    Lines lines;
    // A count that is still -1 gives no lines.
    for (int i = 0; i < count; ++i) lines.emplace_back(found[i].rho, found[i].theta);
    return {status, lines};
}

// With a list that just holds all lines, and with a shorter one. Returns the lines.
static Lines expectDefinition(const Image<uint8_t>& src, QvlRhoTheta step, int threshold,
                              const Region& region = {}) {
    SCOPED_TRACE(testing::Message() << src.width() << " x " << src.height() << ", steps " << step.rho << ", "
                                    << step.theta << (region ? ", region" : ""));
    const Lines all = linesByDefinition(src, step, threshold, region);
    const int count = int(all.size());
    // The capacity is at least 1 even if no line is expected, since 0 is refused as an error.
    EXPECT_EQ(std::pair(QvlStatus{QVL_OK}, all), findLines(src, step, threshold, region, std::max(count, 1)));
    // A list that is too short must hold the strongest lines and return a warning.
    for (const int capacity : {count / 3, count - 1}) {
        if (capacity < 1) continue;
        EXPECT_EQ(std::pair(QvlStatus{QVL_WARN_TOO_MANY_ITEMS}, Lines(all.begin(), all.begin() + capacity)),
                  findLines(src, step, threshold, region, capacity));
    }
    return all;
}

static Image<uint8_t> randomPoints(Random& random, int width, int height, int oneIn) {
    return Image<uint8_t>(width, height).assign([&](int64_t, int64_t, int64_t) {
        return uint8_t(random(1, oneIn) == 1 ? random(1, 255) : 0);
    });
}

TEST(HoughLines, FindsARowAndAColumn) {
    Image<uint8_t> src(60, 40);
    src.assign([](int64_t x, int64_t y, int64_t) { return uint8_t(x == 17 || y == 9); });
    // The row has 60 votes and the column 40, so the row comes first. Its angle is index 9 of 10
    // degree steps.
    EXPECT_EQ((Lines{{9, 9 * (10 * degree)}, {17, 0}}), expectDefinition(src, {1, 10 * degree}, 30));
    // 40 votes do not exceed a threshold of 40, and the column disappears.
    EXPECT_EQ((Lines{{9, 9 * (10 * degree)}}), expectDefinition(src, {1, 10 * degree}, 40));
}

TEST(HoughLines, ByDefinition) {
    Random random;
    for (int i = 0; i < 100 && !HasFailure(); ++i) {
        const Image<uint8_t> src = randomPoints(random, int(random(1, 70)), int(random(1, 20)), 5);
        // Every twentieth round uses steps of one degree; the others are coarser and have few
        // angles.
        const QvlRhoTheta step{float(random(2, 20)) / 10, i % 20 ? float(random(5, 100)) * degree : degree};
        const int threshold = int(random(1, 4));
        // Limits at multiples of half a step fall both on angles and between them.
        const QvlRhoTheta low{float(random(-300, 100)) / 7, float(random(0, 3)) * step.theta / 2};
        const QvlRhoTheta high{low.rho + float(random(0, 900)) / 7,
                               std::min(low.theta + float(random(0, 9)) * step.theta, 3.14159f)};
        expectDefinition(src, step, threshold);
        expectDefinition(src, step, threshold, Region{{low, high}});
    }
}

TEST(HoughLines, RegionsOfOneAngleOrNone) {
    Random random;
    const Image<uint8_t> src = randomPoints(random, 30, 20, 3);
    const QvlRhoTheta step{1, 7 * degree};
    const auto linesBetween = [&](float low, float high) {
        return expectDefinition(src, step, 3, Region{{{{-INFINITY, low}, {INFINITY, high}}}});
    };
    for (int k = 0; k <= 25; ++k) {
        const float theta = float(k) * step.theta, next = float(k + 1) * step.theta;
        // Both limits are inclusive, so a region of a single angle still finds lines there. The
        // next line leaves out both ends and must find nothing.
        EXPECT_NE(Lines{}, linesBetween(theta, theta)) << k;
        EXPECT_EQ(Lines{}, linesBetween(std::nextafter(theta, next), std::nextafter(next, theta))) << k;
    }
}

// The indices of rho then reach from -1 to one behind the last.
TEST(HoughLines, CoarseStepsOfRho) {
    Random random;
    const Image<uint8_t> src = randomPoints(random, 33, 1, 1);
    // Goes up to 34, the sum of width and height, which is the largest step allowed. The angle
    // step just below 3.14159 gives two angles, 0 and almost a half turn, and the second makes rho
    // negative.
    for (float rho = 0.71f; rho < 34; ++rho) {
        for (const Region& region : {Region{}, Region{everything}}) {
            expectDefinition(src, {rho, std::nextafter(3.14159f, 0.f)}, 1, region);
        }
    }
    // Of seven indices, 3 stands for rho = 0.
    Image<uint8_t> rightEnd(33, 1);
    rightEnd.assign([](int64_t x, int64_t, int64_t) { return uint8_t(x >= 31); });
    // Both pixels round to 4 steps of 8.71 and vote for index 3 + 4 = 7, one behind the last of
    // the indices 0 to 6.
    EXPECT_EQ(std::pair(4 * 8.71f, 0.f), expectDefinition(rightEnd, {8.71f, 3}, 1).at(0));

    // Limits this far away exceed any integer index once divided by the step, and must not wrap
    // round into the image.
    for (const float distant : {-1e30f, 1e30f})
        EXPECT_EQ(Lines{}, expectDefinition(src, {8.71f, 3}, 1, Region{{{{distant, 0}, {distant, 3}}}}));
}

TEST(HoughLines, FineStepsOfRho) {
    Random random;
    // Sums above 2^31.
    const Image<uint8_t> full = randomPoints(random, 220, 2, 1);
    // The scale is 1024 / 0.0001, so column 219 reaches about 2.24e9. Each of the 220 columns has
    // two votes at angle 0 and is a line of its own.
    for (const Region& region : {Region{}, Region{everything}}) {
        EXPECT_EQ(220u, expectDefinition(full, {0.0001f, 2}, 1, region).size());
    }
    // Sums above 2^24, where floats and integers part.
    const Image<uint8_t> wide = randomPoints(random, 9000, 3, 2);
    // The sums reach about 92 million. The results have to differ, which shows that each function
    // keeps its own rounding.
    EXPECT_NE(expectDefinition(wide, {0.1f, 1.3f}, 1), expectDefinition(wide, {0.1f, 1.3f}, 1, everything));
}

TEST(HoughLines, TheRegionIsClampedOrRefused) {
    // The region is written back with its angles clamped to 0 and 3.14159, and a NaN as the lower
    // angle becomes 0. An empty region is refused and keeps its values.
    const struct {
        QvlRhoTheta low, high;
        QvlStatus status;
        float lowAfter, highAfter;
    } cases[] = {
        {{0, -1}, {0, 4}, QVL_OK, 0, 3.14159f},          {{0, NAN}, {0, 1}, QVL_OK, 0, 1},
        {{0, 5}, {0, 4}, QVL_ERR_EMPTY_RANGE, 5, 4},     {{1, -1}, {0, 4}, QVL_ERR_EMPTY_RANGE, -1, 4},
        {{0, -1}, {NAN, 4}, QVL_ERR_EMPTY_RANGE, -1, 4},
    };
    for (const auto& c : cases) {
        const uint8_t pixel = 1;
        QvlRhoTheta line, region[] = {c.low, c.high};
        int32_t count = -1;
        EXPECT_EQ(c.status, qvliHoughLine_Region_8u32f_C1R(&pixel, 1, {1, 1}, &line, region, 1, &count,
                                                           {1, 1}, 1, Buffer(1000)));
        // The count is 0 in the accepted cases too, because one pixel gives one vote and the
        // threshold is 1.
        EXPECT_EQ(std::tuple(0, c.lowAfter, c.highAfter),
                  std::tuple(count, region[0].theta, region[1].theta));
    }
}

TEST(HoughLines, BufferSize) {
    const struct {
        QvlSize roi;
        QvlRhoTheta step;
        QvlStatus status;
        // Negative counts are taken as they are: -22 lowers the size by 352 to 12 bytes, and -23
        // would make it negative, which is an error.
        int32_t size, maxLineCount = 10;
    } cases[] = {
        {{640, 480}, {1, degree}, QVL_OK, 16 * 2245 + 480 * 2624 + 16 * 10 + 8 * 179 + 232},
        {{1, 1}, {9, 9}, QVL_OK, 16 * 4 + 68 + 16 * 10 + 232},
        {{1, 1}, {9, 9}, QVL_OK, 16 * 4 + 68 - 16 * 22 + 232, -22},
        {{1, 1}, {9, 9}, QVL_ERR_SIZE, -1, -23},
        {{1, 1}, {9, 9}, QVL_ERR_SIZE, -1, INT_MIN},
        {{1, 0}, {0, 1}, QVL_ERR_SIZE, -1},
        {{1, 1}, {1, NAN}, QVL_ERR_BAD_ARG, -1},
        {{INT_MAX, INT_MAX}, {1, 1}, QVL_WARN_SIZE_OVERFLOW, INT_MAX},
        {{1, 1}, {1e-44f, 1}, QVL_WARN_SIZE_OVERFLOW, INT_MAX},
        {{1, 1}, {1, 1e-30f}, QVL_WARN_SIZE_OVERFLOW, INT_MAX},
    };
    for (const auto& c : cases) {
        // Errors leave this -1 in place, whereas an overflow is a warning and stores INT_MAX.
        int32_t size = -1;
        EXPECT_EQ(c.status, qvliHoughLineGetSize_8u_C1R(c.roi, c.step, c.maxLineCount, &size));
        EXPECT_EQ(c.size, size);
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliHoughLineGetSize_8u_C1R({0, 0}, {0, 0}, 0, nullptr));
}

TEST(HoughLines, FirstFailureDecides) {
    uint8_t byte = 0;
    // Ordered by check: pointers, source step, ROI, capacity, steps of rho and theta, threshold,
    // and last the size of the accumulator. For a width of 4 and a height of 1, rho may be 5 but
    // not 5.01.
    const struct {
        uint8_t* buffer;
        int srcStep, width, capacity;
        QvlRhoTheta step;
        int threshold;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 0, 1, {1, 1}, 1, QVL_ERR_NULL_PTR},
        {&byte, 0, 0, 1, {1, 1}, 1, QVL_ERR_STEP},
        {&byte, 1, 0, 1, {0, 1}, 1, QVL_ERR_SIZE},
        {&byte, 1, 4, 0, {0, 1}, 1, QVL_ERR_SIZE},
        {&byte, 1, 4, 1, {0, 1}, 1, QVL_ERR_BAD_ARG},
        {&byte, 1, 4, 1, {5.01f, 1}, 1, QVL_ERR_BAD_ARG},
        {&byte, 1, 4, 1, {5, 3.14159f}, 1, QVL_ERR_BAD_ARG},
        {&byte, 1, 4, 1, {5, 1e-30f}, 0, QVL_ERR_BAD_ARG},
        {&byte, 1, 4, 1, {5, 1e-30f}, 1, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // The lower angle of -1 would be clamped in a valid call. It must survive here, so the
        // region may be changed only after these checks.
        QvlRhoTheta line, region[] = {{0, -1}, {9, 9}};
        int32_t count = -1;
        const auto inRegion = [&](QvlRhoTheta* pRegion) {
            return qvliHoughLine_Region_8u32f_C1R(&byte, c.srcStep, {c.width, 1}, &line, pRegion, c.capacity,
                                                  &count, c.step, c.threshold, c.buffer);
        };
        EXPECT_EQ(c.status, qvliHoughLine_8u32f_C1R(&byte, c.srcStep, {c.width, 1}, c.step, c.threshold,
                                                    &line, c.capacity, &count, c.buffer));
        EXPECT_EQ(c.status, inRegion(region));
        EXPECT_EQ(QVL_ERR_NULL_PTR, inRegion(nullptr));
        // A failure of these kinds leaves the count alone, unlike an empty region, which sets it
        // to 0.
        EXPECT_EQ(std::pair(-1, -1.f), std::pair(count, region[0].theta));
    }
}
