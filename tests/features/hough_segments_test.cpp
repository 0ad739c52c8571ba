/*
 * Checks the probabilistic Hough segment search against a slow reference, and against drawings
 * whose segments are known in advance. The reference repeats the same pseudo-random draws as the
 * library, since the order of the draws decides which segments are found and how they are listed.
 * A library run takes three calls: query the two sizes, initialise the spec, then search with the
 * spec and a work buffer. The last tests pin the memory sizes, the layout of the spec and which
 * error wins when several apply.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <vector>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;
using Segments = std::vector<std::array<int, 4>>;
constexpr float degree = 3.14159265f / 180;

struct Options {
    QvlRhoTheta step;
    // The threshold counts votes, minLength is a distance between end pixels along x or y, and
    // maxGap is how many unset pixels in a row a segment may bridge.
    int threshold, minLength, maxGap;
};

// Takes the mask by value because the search erases pixels from it. Each drawn pixel votes for the
// lines through it, and once a line has enough votes the pixels along it are collected, erased and
// perhaps reported.
static Segments segmentsByDefinition(Image<uint8_t> mask, const Options& o) {
    const int width = int(mask.width()), height = int(mask.height());
    // At least one position must remain when the step is coarse. A 1 x 1 image has 5 positions at
    // a step of 1, but int(5 / 6) is 0 and becomes 1.
    const int rhoCount = std::max(int(float(2 * (width + height) + 1) / o.step.rho), 1);
    std::vector<float> c, s;
    // The angle is a running float sum, so its rounding errors add up and k * theta could give
    // other values. One degree gives int(179.99) + 1 = 180 angles, and a step above pi leaves
    // angle 0 alone.
    for (float angle = 0; int(c.size()) <= int(3.14159 / o.step.theta); angle += o.step.theta) {
        c.push_back(float(std::cos(double(angle)) * (1 / o.step.rho)));
        s.push_back(float(std::sin(double(angle)) * (1 / o.step.rho)));
    }
    std::vector<int> votes(c.size() * rhoCount);
    const auto counter = [&](size_t k, QvlPoint p) -> int& {
        // Rho may be negative, so the middle counter stands for 0. The cast drops the fraction
        // before the shift, which puts -0.9 and 0.9 into the same counter.
        const int r = int(c[k] * float(p.x) + s[k] * float(p.y)) + (rhoCount - 1) / 2;
        return votes[k * rhoCount + std::clamp(r, 0, rhoCount - 1)];
    };
    std::vector<QvlPoint> points;
    for (int i = 0; i < width * height; ++i) {
        if (mask.at(i % width, i / width)) points.push_back({i % width, i / width});
    }

    Segments segments;
    for (uint64_t state = UINT64_MAX; !points.empty(); points.pop_back()) {
        // A multiply-with-carry generator: the low 32 bits are the draw, the high 32 bits the
        // carry into the next one.
        state = uint32_t(state) * uint64_t{0xF83F630A} + (state >> 32);
        // The drawn point moves to the back, where the loop header pops it, also after a
        // `continue`. The swap changes the order of the rest and so the meaning of later draws.
        std::swap(points[uint32_t(state) % points.size()], points.back());
        const QvlPoint drawn = points.back();
        // Pixels erased with an earlier segment are still in the list. They use up a draw but do
        // not vote.
        if (!mask.at(drawn.x, drawn.y)) continue;
        size_t best = 0;
        for (size_t k = 0; k < c.size(); ++k) {
            const int count = ++counter(k, drawn);
            // The strict comparison keeps the smallest angle when several have equally many votes.
            if (count > counter(best, drawn)) best = k;
        }
        if (counter(best, drawn) < o.threshold) continue;

        // The walk moves one whole pixel along the axis in which the line is longer and a 16.16
        // fraction along the other, so it skips no column or row on the way.
        const bool flat = std::abs(s[best]) > std::abs(c[best]);
        const int64_t dx =
            flat ? (s[best] >= 0 ? -65536 : 65536) : int64_t(-s[best] * 65536 / std::abs(c[best]));
        const int64_t dy =
            flat ? int64_t(c[best] * 65536 / std::abs(s[best])) : (c[best] > 0 ? 65536 : -65536);
        std::vector<QvlPoint> met, ends;
        for (const int sign : {1, -1}) {
            // Starting at the pixel's centre makes the shift by 16 round to the nearest pixel. 64
            // bits are needed because coordinates from 32768 on overflow 32 bits once scaled.
            int64_t x = drawn.x * int64_t{65536} + 32768, y = drawn.y * int64_t{65536} + 32768;
            for (int gap = 0; x >= 0 && y >= 0 && x >> 16 < width && y >> 16 < height;
                 x += sign * dx, y += sign * dy) {
                if (mask.at(x >> 16, y >> 16)) {
                    met.push_back({int(x >> 16), int(y >> 16)});
                    gap = 0;
                } else if (gap++ >= o.maxGap) {
                    break;
                }
            }
            // The walk starts on a set pixel, so `met` is never empty here, and its last entry is
            // the last set pixel before the gap or the image edge.
            ends.push_back(met.back());
        }
        const bool isLong =
            std::abs(ends[0].x - ends[1].x) >= o.minLength || std::abs(ends[0].y - ends[1].y) >= o.minLength;
        for (const QvlPoint p : met) {
            // Votes are taken back for pixels not drawn yet as well, so a counter can fall below
            // zero. The drawn pixel is in `met` twice, and the mask test stops its second removal.
            for (size_t k = 0; k < c.size() && isLong && mask.at(p.x, p.y); ++k) --counter(k, p);
            // Pixels of a run that is too short are erased too, but their votes stay.
            mask.at(p.x, p.y) = 0;
        }
        if (isLong) segments.push_back({ends[0].x, ends[0].y, ends[1].x, ends[1].y});
    }
    return segments;
}

static Segments findSegments(const Image<uint8_t>& src, const Options& o, int capacity = 100,
                             QvlStatus expected = QVL_OK) {
    int32_t specBytes = 0, bytes = 0, count = -1;
    EXPECT_EQ(QVL_OK, qvliHoughProbLineGetSize_8u_C1R(src.size(), o.step, &specBytes, &bytes));
    Buffer spec(specBytes), buffer(bytes);
    // The spec is initialised for a 1 x 1 image whatever the size of `src`, so these tests also
    // require that it depends on the steps alone.
    EXPECT_EQ(QVL_OK, qvliHoughProbLineInit_8u32f_C1R({1, 1}, o.step, 0, spec));
    Guarded memory(std::max(capacity, 0) * 2 * sizeof(QvlPoint));
    auto* ends = reinterpret_cast<QvlPoint*>(memory.data());
    EXPECT_EQ(expected,
              qvliHoughProbLine_8u32f_C1R(src.data(), src.step(), src.size(), o.threshold, o.minLength,
                                          o.maxGap, ends, capacity, &count, buffer, spec));
    EXPECT_GE(count, 0);
    Segments segments;
    for (int i = 0; i < count; ++i)
        segments.push_back({ends[2 * i].x, ends[2 * i].y, ends[2 * i + 1].x, ends[2 * i + 1].y});
    return segments;
}

template <class IsSet>
Image<uint8_t> drawing(int width, int height, IsSet isSet) {
    // Set pixels take varied values from 1 to 255, so any nonzero value has to count as set.
    return Image<uint8_t>(width, height).assign([&](int64_t x, int64_t y, int64_t) {
        return uint8_t(isSet(x, y) ? x % 255 + 1 : 0);
    });
}

TEST(HoughSegments, ByDefinition) {
    Random random;
    size_t total = 0;
    for (int i = 0; i < 200; ++i) {
        const int oneIn = int(random(1, 6));
        const auto src = drawing(int(random(1, 40)), int(random(1, i % 4 ? 25 : 2)),
                                 [&](int64_t, int64_t) { return random(1, oneIn) == 1; });
        // Every other step of rho is coarse, up to more than the whole image.
        const QvlRhoTheta step{float(random(3, i % 2 ? 20 : 1000)) / 10,
                               i % 25 ? float(random(3, 200)) * degree : degree / 2};
        const Options o{step, int(random(1, 8)), int(random(0, 8)), i % 7 ? int(random(0, 3)) : INT_MAX};
        Segments expected = segmentsByDefinition(src, o);
        total += expected.size();
        // The capacity is exactly the number of segments, which must not raise the warning, even
        // when both are 0.
        ASSERT_EQ(expected, findSegments(src, o, int(expected.size()))) << "case " << i;
        if (expected.empty()) continue;
        ASSERT_EQ(Segments{}, findSegments(src, o, -1, QVL_WARN_TOO_MANY_ITEMS));
        expected.pop_back();
        // With one place too few, the segments before the last must still arrive, in unchanged
        // order.
        ASSERT_EQ(expected, findSegments(src, o, int(expected.size()), QVL_WARN_TOO_MANY_ITEMS));
    }
    // Guards against random cases that find next to nothing and so compare empty lists.
    EXPECT_GT(total, 500u);
}

TEST(HoughSegments, KnownSegments) {
    // Just under 90 degrees, the step fits twice into 3.14159 and gives angles near 0, 90 and 180.
    const QvlRhoTheta step{1, 89.9999f * degree};
    const auto row =
        drawing(30, 9, [](int64_t x, int64_t y) { return y == 4 && x >= 3 && x != 20 && x != 21; });
    EXPECT_EQ((Segments{{3, 4, 29, 4}}), findSegments(row, {step, 5, 10, 2}));
    // The gap at 20 and 21 is one pixel too wide here. The right piece from 22 to 29 spans only 7,
    // less than 10, and is dropped.
    EXPECT_EQ((Segments{{3, 4, 19, 4}}), findSegments(row, {step, 5, 10, 1}));
    const auto column = drawing(9, 30, [](int64_t x, int64_t y) { return x == 4 && y >= 3; });
    // 27 pixels lie only 26 apart, so a minLength of 26 passes and 27 does not. At angle 0 the
    // walk goes down first, which puts the lower end first.
    EXPECT_EQ((Segments{{4, 29, 4, 3}}), findSegments(column, {step, 5, 26, 0}));
    EXPECT_EQ(Segments{}, findSegments(column, {step, 5, 27, 0}));

    // Ten single pixels come out in the order of the draws: 130063605 % 10, 3133359004 % 9, 2578348940 % 8.
    const auto ten = drawing(10, 1, [](int64_t, int64_t) { return true; });
    // Index 5 takes pixel 5 and moves 9 into its place, index 4 takes pixel 4 and moves 8 there,
    // so the third draw, index 4 again, yields pixel 8.
    EXPECT_EQ((Segments{{5, 0, 5, 0}, {4, 0, 4, 0}, {8, 0, 8, 0}}),
              findSegments(ten, {{1, 4}, 1, 0, 0}, 3, QVL_WARN_TOO_MANY_ITEMS));
}

TEST(HoughSegments, ExtremeSizesAndSteps) {
    // Rows from 32768 on do not fit a signed 16.16 number of 32 bits.
    const auto farDown = drawing(1, 40000, [](int64_t, int64_t y) { return y >= 32000; });
    EXPECT_EQ((Segments{{0, 39999, 0, 32000}}), findSegments(farDown, {{1, 2}, 5, 10, 0}));
    const auto pixel = drawing(1, 1, [](int64_t, int64_t) { return true; });
    for (const float rho : {1.f, 6.f, INFINITY})
        EXPECT_EQ((Segments{{0, 0, 0, 0}}), findSegments(pixel, {{rho, 1}, 1, 0, 0}));
}

TEST(HoughSegments, SizesAndSpec) {
    // The spec takes 12 bytes and 8 per angle, the buffer 9 per pixel and 4 per counter. A side of
    // 15288 needs 2147536656 bytes, just above INT32_MAX.
    const struct {
        QvlSize roi;
        QvlRhoTheta step;
        QvlStatus status;
        int32_t spec, buffer;
    } cases[] = {
        {{640, 480}, {1, degree}, QVL_OK, 8 * 179 + 20, 9 * 640 * 480 + 4 * 2241 * 180},
        {{1, 1}, {6, 4}, QVL_OK, 20, 9 + 4},
        {{0, 1}, {0, 1}, QVL_ERR_SIZE, -1, -1},
        {{1, 1}, {NAN, 1}, QVL_ERR_BAD_ARG, -1, -1},
        {{15288, 15288}, {1, degree}, QVL_ERR_SIZE, -1, -1},
        {{1, 1}, {1e-44f, 1}, QVL_ERR_SIZE, -1, -1},
        {{1, 1}, {6, 1e-8f}, QVL_ERR_SIZE, -1, -1},
    };
    for (const auto& c : cases) {
        int32_t spec = -1, buffer = -1;
        EXPECT_EQ(c.status, qvliHoughProbLineGetSize_8u_C1R(c.roi, c.step, &spec, &buffer));
        EXPECT_EQ(std::pair(c.spec, c.buffer), std::pair(spec, buffer));
        EXPECT_EQ(c.status, qvliHoughProbLineInit_8u32f_C1R(c.roi, c.step, 0, Buffer(std::max(spec, 0))));
        EXPECT_EQ(QVL_ERR_NULL_PTR, qvliHoughProbLineGetSize_8u_C1R(c.roi, c.step, &spec, nullptr));
    }
    // A zero step is reported before the null spec, but the null spec before the excessive number
    // of angles that 1e-30 would need.
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliHoughProbLineInit_8u32f_C1R({1, 1}, {1, 0}, 0, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliHoughProbLineInit_8u32f_C1R({1, 1}, {1, 1e-30f}, 0, nullptr));

    std::array<float, 7> spec;
    ASSERT_EQ(QVL_OK, qvliHoughProbLineInit_8u32f_C1R({1, 1}, {4, 2}, 0x3F800000,
                                                      reinterpret_cast<QvlHoughProbSpec*>(spec.data())));
    // The two steps come first, then the third argument's bits, read here as 1.0f, then cosine and
    // sine over rho for each of the two angles.
    EXPECT_EQ((std::array<float, 7>{4, 2, 1, 0.25f, 0, float(std::cos(2.) / 4), float(std::sin(2.) / 4)}),
              spec);
}

TEST(HoughSegments, FirstFailureDecides) {
    Buffer spec(100);
    ASSERT_EQ(QVL_OK, qvliHoughProbLineInit_8u32f_C1R({1, 1}, {1, 1}, 0, spec));
    // Most rows break several rules at once, so the status shows which check runs first. One byte
    // can serve as image and buffer because each call fails, and the count must stay untouched.
    const struct {
        const QvlHoughProbSpec* spec;
        int side, threshold, minLength, maxGap;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 0, 0, 0, QVL_ERR_NULL_PTR},  {spec, 0, 0, 0, 0, QVL_ERR_SIZE},
        {spec, 1, 0, 0, 0, QVL_ERR_BAD_ARG},      {spec, 1, 1, -1, 0, QVL_ERR_BAD_ARG},
        {spec, 20000, 1, 0, -1, QVL_ERR_BAD_ARG}, {spec, 20000, 1, 0, 0, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        uint8_t byte = 0;
        QvlPoint ends[2];
        int32_t count = -1;
        EXPECT_EQ(c.status, qvliHoughProbLine_8u32f_C1R(&byte, 1, {c.side, c.side}, c.threshold, c.minLength,
                                                        c.maxGap, ends, 1, &count, &byte, c.spec));
        EXPECT_EQ(-1, count);
    }
}
