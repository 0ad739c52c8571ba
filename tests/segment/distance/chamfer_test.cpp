/*
 * Checks the chamfer distance transforms against a shortest-path search, and the queries for
 * standard step costs against a table. A random mask goes to expectIntegerForms or
 * expectFloatForms, which run the 3x3 and 5x5 forms through expectShortestPaths, and that compares
 * every pixel with the result of shortestPaths. The reference adds in double and is clamped only
 * at the end, so overflow or early rounding in a transform shows up as a difference. Other tests
 * pass several wrong arguments at once and pin which error is reported.
 */
#include <gtest/gtest.h>

#include <array>
#include <cfloat>
#include <climits>
#include <queue>

#include "qvlcv.h"
#include "segment/distance/masks.h"

using namespace qvl::test;

// The cheapest chain to every pixel, by always going on from the nearest pixel reached.
template <class Metric>
static std::vector<double> shortestPaths(const Image<uint8_t>& src, int maskSize,
                                         std::array<Metric, 3> costs) {
    const int64_t width = src.width(), height = src.height();
    // Infinity marks a pixel that no chain has reached. It remains if the mask has no 0 or if no
    // finite steps lead to the pixel.
    std::vector<double> distance(width * height, INFINITY);
    using Entry = std::pair<double, int64_t>;
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> queue;
    for (int64_t i = 0; i < width * height; ++i) {
        if (src.at(i % width, i / width) == 0) queue.push({distance[i] = 0, i});
    }
    while (!queue.empty()) {
        const auto [reached, i] = queue.top();
        queue.pop();
        // A pixel is pushed again whenever its distance drops, and its older entries stay in the
        // queue. An entry above the stored distance is such a leftover; the neighbours were
        // already served from the better one.
        if (reached > distance[i]) continue;
        for (int dy = -2; dy <= 2; ++dy) {
            for (int dx = -2; dx <= 2; ++dx) {
                const int square = dx * dx + dy * dy;
                const int64_t x = i % width + dx, y = i / width + dy;
                // The squared length tells the steps apart: 1 is straight, 2 is diagonal and 5 is
                // a knight step such as (2, 1), which only the 5x5 mask has. Lengths 0, 4 and 8
                // are not single steps.
                if (square != 1 && square != 2 && !(square == 5 && maskSize == 5)) continue;
                if (x < 0 || x >= width || y < 0 || y >= height) continue;
                // Integer division turns 1, 2 and 5 into the indices 0, 1 and 2.
                const double next = reached + costs[square / 2];
                // A NaN sum compares false, so a step with a NaN cost is never taken, and an
                // infinite sum cannot improve on infinity.
                if (next < distance[y * width + x])
                    queue.push({distance[y * width + x] = next, y * width + x});
            }
        }
    }
    return distance;
}

// Callers name only T; the other types follow from the arguments. The tolerance is relative to the
// expected value, and 0 demands equality. A failed ASSERT leaves just this helper, so the caller
// goes on with its next form.
template <class T, class Metric, class Transform>
static void expectShortestPaths(Transform transform, int maskSize, const Image<uint8_t>& src,
                                std::array<Metric, 3> costs, double tolerance = 0) {
    Image<T> dst(src.width(), src.height());
    ASSERT_EQ(QVL_OK, transform(src.data(), src.step(), dst.data(), dst.step(), src.size(), costs.data()));
    const std::vector<double> paths = shortestPaths(src, maskSize, costs);
    for (int64_t y = 0; y < src.height(); ++y) {
        for (int64_t x = 0; x < src.width(); ++x) {
            // Three steps of 100 must give 255 in 8 bits but 300 in 16 bits. An unreached pixel
            // must hold the largest value of T, which is FLT_MAX for float.
            const double expected =
                std::min<double>(paths[y * src.width() + x], std::numeric_limits<T>::max());
            ASSERT_NEAR(expected, dst.at(x, y), expected * tolerance)
                << "mask " << maskSize << ", costs " << testing::PrintToString(costs) << ", " << src.width()
                << " x " << src.height() << " at " << x << ", " << y;
        }
    }
}

// An in-place form with the arguments of the others.
template <auto transform>
static QvlStatus inPlace(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, QvlSize roi,
                         const int32_t* costs) {
    // The two steps may differ, so the copy goes row by row. The transform then works on dst
    // alone, and src stays intact for the reference.
    for (int y = 0; y < roi.height; ++y) std::memcpy(dst + y * dstStep, src + y * srcStep, roi.width);
    return transform(dst, dstStep, roi, costs);
}

// The 3x3 forms also receive three costs, but the reference leaves the third out for them.
static void expectIntegerForms(const Image<uint8_t>& src, std::array<int32_t, 3> costs) {
    expectShortestPaths<uint8_t>(qvliDistanceTransform_3x3_8u_C1R, 3, src, costs);
    expectShortestPaths<uint8_t>(qvliDistanceTransform_5x5_8u_C1R, 5, src, costs);
    expectShortestPaths<uint8_t>(inPlace<qvliDistanceTransform_3x3_8u_C1IR>, 3, src, costs);
    expectShortestPaths<uint8_t>(inPlace<qvliDistanceTransform_5x5_8u_C1IR>, 5, src, costs);
    expectShortestPaths<uint16_t>(qvliDistanceTransform_3x3_8u16u_C1R, 3, src, costs);
    expectShortestPaths<uint16_t>(qvliDistanceTransform_5x5_8u16u_C1R, 5, src, costs);
}

static void expectFloatForms(const Image<uint8_t>& src, std::array<float, 3> costs, double tolerance = 0) {
    expectShortestPaths<float>(qvliDistanceTransform_3x3_8u32f_C1R, 3, src, costs, tolerance);
    expectShortestPaths<float>(qvliDistanceTransform_5x5_8u32f_C1R, 5, src, costs, tolerance);
}

// Single rows and columns have no room for diagonal steps. Images 2 wide allow a knight step only
// with one column and two rows.
constexpr QvlSize sizes[] = {{1, 1}, {1, 9}, {40, 1}, {3, 2},  {2, 17}, {3, 30}, {4, 4},
                             {6, 5}, {8, 4}, {18, 3}, {20, 7}, {21, 2}, {70, 4}, {37, 19}};

TEST(Chamfer, EqualsShortestPaths) {
    // With {30, 1, 2} a good chain may lead away first: in the 5x5 mask a knight step to (2, 1)
    // and a diagonal back to (1, 0) cost 3, where the straight step costs 30. With {5000, 7000,
    // 11000} 13 straight steps make 65000, and the 14th saturates 16 bits.
    const std::array<int32_t, 3> metrics[] = {
        {1, 1, 2},       {1, 2, 3},       {2, 3, 9},           {1, 5, 4},   // knight steps do not help
        {5, 7, 11},      {20, 28, 44},    {5000, 7000, 11000},              // regular, also saturated
        {10, 19, 5},     {10, 30, 9},     {7, 7, 13},          {8, 9, 14},  // irregular
        {5, 2, 6},       {5, 2, 7},       {30, 1, 2},                       // cheap diagonals
        {300, 400, 500}, {300, 2, 40000},                                   // steps beyond the range
    };
    Random random;
    for (const QvlSize size : sizes) {
        for (const std::array<int32_t, 3>& costs : metrics) {
            // This aims at about one to four zeros per image, and + 1 keeps oneIn from becoming 0.
            // For 37 x 19 it is 704 with the divisor 1 and 176 with 4, so a mask may also have no
            // zero.
            const Image<uint8_t> src =
                scatteredZeros(size, random, size.width * size.height / random(1, 4) + 1);
            expectIntegerForms(src, costs);
            // Quarters of whole numbers this small, and their sums, are exact in float, so the
            // tolerance can stay 0.
            expectFloatForms(src, {costs[0] / 4.0f, costs[1] / 4.0f, costs[2] / 4.0f});
        }
    }
}

TEST(Chamfer, AnyCosts) {
    Random random;
    for (int i = 0; i < 400; ++i) {
        const QvlSize size{int32_t(random(1, 26)), int32_t(random(1, 9))};
        // The costs are independent, so a knight step may be cheaper than a straight one. Braced
        // lists are evaluated from left to right, which fixes the order of the draws.
        const std::array<int32_t, 3> costs{int32_t(random(1, 12)), int32_t(random(1, 18)),
                                           int32_t(random(1, 28))};
        expectIntegerForms(scatteredZeros(size, random, random(2, 80)), costs);
    }
}

TEST(Chamfer, InexactFloatsDifferByRoundingOnly) {
    Random random;
    const Image<uint8_t> src = scatteredZeros({45, 31}, random, 300);
    // 1.4 and 2.1969 have no exact float form, so a sum depends on the order of its additions. A
    // single rounding is off by at most about 6e-8 of the value, so 1e-6 leaves room for some 16
    // of them.
    expectFloatForms(src, {1, 1.4f, 2.1969f}, 1e-6);
    expectFloatForms(src, {0.955f, 1.3693f, 0.7f}, 1e-6);

    // Where knight steps do not help, the 5x5 form has the bits of the 3x3 form.
    const float costs[] = {0.955f, 1.3693f, 0.955f + 1.3693f};
    Image<float> three(45, 31), five(45, 31);
    qvliDistanceTransform_3x3_8u32f_C1R(src.data(), src.step(), three.data(), three.step(), src.size(),
                                        costs);
    qvliDistanceTransform_5x5_8u32f_C1R(src.data(), src.step(), five.data(), five.step(), src.size(), costs);
    for (int y = 0; y < 31; ++y)
        EXPECT_EQ(0, std::memcmp(&three.at(0, y), &five.at(0, y), 45 * sizeof(float)));
}

TEST(Chamfer, HugeCostsAndMissingSeedsSaturate) {
    Random random;
    // Of 150 pixels, 40 leaves about four zeros and INT_MAX practically none, in which case the
    // whole image must saturate.
    for (const int64_t oneIn : {40, INT_MAX}) {
        const Image<uint8_t> src = scatteredZeros({25, 6}, random, oneIn);
        expectIntegerForms(src, {5, 7, 11});
        // Two such steps exceed int32_t, while the double sums of the reference remain exact.
        expectIntegerForms(src, {INT_MAX, INT_MAX, INT_MAX});
        expectIntegerForms(src, {INT_MAX, 3, 1 << 30});
        expectIntegerForms(src, {1 << 30, INT_MAX, 2});
        // One step of 3e38 fits into a float, but two exceed FLT_MAX, about 3.4e38, and must be
        // clamped to it.
        expectFloatForms(src, {3e38f, 3e38f, 3e38f});
        // Only diagonals are finite here, and they keep the parity of x + y. A pixel whose parity
        // differs from that of every zero must therefore hold FLT_MAX.
        expectFloatForms(src, {INFINITY, 1, INFINITY});
        expectFloatForms(src, {NAN, 1, 2});  // no chain takes such a step
        expectFloatForms(src, {1, NAN, 2});
    }
}

TEST(Chamfer, FirstFailureDecides) {
    const uint8_t src[4] = {};
    float dst[4] = {7};
    const float good[] = {1, 1, 1}, bad[] = {1, 0, 1}, noKnight[] = {1, 1, NAN};
    const auto transform = qvliDistanceTransform_5x5_8u32f_C1R;
    // Each call also carries faults that rank lower, which pins the order: null pointer, size,
    // step too short, step not a multiple of 4, costs.
    EXPECT_EQ(QVL_ERR_NULL_PTR, transform(src, 1, dst, 7, {0, 2}, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, transform(src, 1, dst, 7, {2, 0}, bad));
    EXPECT_EQ(QVL_ERR_STEP, transform(src, 1, dst, 9, {2, 2}, bad));
    EXPECT_EQ(QVL_ERR_STEP, transform(src, 2, dst, 7, {2, 2}, good));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, transform(src, 2, dst, 9, {2, 2}, bad));
    EXPECT_EQ(QVL_ERR_METRIC, transform(src, 2, dst, 8, {2, 2}, bad));
    // The 5x5 form refuses NaN as the knight cost, whereas HugeCostsAndMissingSeedsSaturate
    // expects it to accept NaN as the first or second cost.
    EXPECT_EQ(QVL_ERR_METRIC, transform(src, 2, dst, 8, {2, 2}, noKnight));
    EXPECT_EQ(7, dst[0]);

    uint8_t image[4] = {};
    // The 3x3 form must ignore a third cost of 0 that the 5x5 form refuses. `negative` has only
    // two elements, so the 3x3 form may read no more than two.
    const int32_t freeKnight[] = {1, 1, 0}, negative[] = {-1, 1};
    EXPECT_EQ(QVL_ERR_METRIC, qvliDistanceTransform_5x5_8u_C1IR(image, 2, {2, 2}, freeKnight));
    EXPECT_EQ(QVL_OK, qvliDistanceTransform_3x3_8u_C1IR(image, 2, {2, 2}, freeKnight));
    EXPECT_EQ(QVL_ERR_METRIC, qvliDistanceTransform_3x3_8u_C1IR(image, 2, {2, 2}, negative));
}

TEST(DistanceMask, StandardCosts) {
    const struct {
        QvlDistanceMaskCode code;
        std::array<float, 3> floats;  // -1: not written
        std::array<int32_t, 3> integers;
    } cases[] = {
        {QVL_DISTANCE_3X3_INF, {1, 1, -1}, {1, 1, -1}},
        {QVL_DISTANCE_3X3_L1, {1, 2, -1}, {1, 2, -1}},
        {QVL_DISTANCE_3X3_L2, {0.955f, 1.3693f, -1}, {2, 3, -1}},
        {QVL_DISTANCE_5X5_INF, {1, 1, 2}, {1, 1, 2}},
        {QVL_DISTANCE_5X5_L1, {1, 2, 3}, {1, 2, 3}},
        {QVL_DISTANCE_5X5_L2, {1, 1.4f, 2.1969f}, {5, 7, 11}},
    };
    for (const auto& c : cases) {
        // Everything starts at -1, so a 3x3 query that wrote a third cost would be noticed.
        std::array<float, 3> byCode{-1, -1, -1}, floats = byCode;
        std::array<int32_t, 3> integers{-1, -1, -1};
        EXPECT_EQ(QVL_OK, qvliGetDistanceTransformMask(c.code, byCode.data()));
        // The tens digit of a code is the mask size and the units digit selects the norm.
        EXPECT_EQ(QVL_OK, qvliGetDistanceTransformMask_32f(c.code / 10, c.code % 10, floats.data()));
        EXPECT_EQ(QVL_OK, qvliGetDistanceTransformMask_32s(c.code / 10, c.code % 10, integers.data()));
        EXPECT_EQ(c.floats, byCode);
        EXPECT_EQ(c.floats, floats);
        EXPECT_EQ(c.integers, integers);
    }
}

TEST(DistanceMask, FirstFailureDecides) {
    float costs[3];
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliGetDistanceTransformMask_32s(4, 3, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliGetDistanceTransformMask_32f(4, 3, costs));
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliGetDistanceTransformMask_32f(3, 0x80000000, costs));
    // The query by code checks in another order than the two above: 33 fails for its units digit
    // before the null pointer counts, while 42 passes that check, then fails for the pointer, and
    // last for the size 4.
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliGetDistanceTransformMask(33, nullptr));
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliGetDistanceTransformMask(-1, costs));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliGetDistanceTransformMask(42, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliGetDistanceTransformMask(42, costs));
}
