/*
 * Compares the library's distance transform, float for float, with a slow search for the nearest
 * zero pixel, or with a formula where the image is too long to search. One helper asks for the
 * buffer size, runs the transform and checks each pixel; the tests supply images whose distances
 * strain different number ranges. The last test checks which error wins when a call breaks several
 * rules.
 */
#include <gtest/gtest.h>

#include <cfloat>
#include <climits>

#include "qvlcv.h"
#include "segment/distance/masks.h"

using namespace qvl::test;

// Looks at the columns around the pixel, until they are farther away than a seed already found.
static float nearestSeed(const Image<uint8_t>& src, int64_t x, int64_t y) {
    // Whole numbers decide which seed is nearest, and the float square is only carried along, so
    // rounding can't change the choice. An image without a zero returns the root of FLT_MAX, and
    // the transform has to match that too.
    int64_t least = INT64_MAX;
    float square = FLT_MAX;
    for (int64_t dx = 0; dx < src.width() && dx * dx < least; ++dx) {
        for (const int64_t column : {x - dx, x + dx}) {
            for (int64_t row = 0; row < src.height() && column >= 0 && column < src.width(); ++row) {
                const int64_t dy = row - y;
                if (src.at(column, row) != 0 || dx * dx + dy * dy >= least) continue;
                least = dx * dx + dy * dy;
                square = float(dx * dx) + float(dy * dy);
            }
        }
    }
    return std::sqrt(square);
}

template <class Expected>
static void expectDistances(const Image<uint8_t>& src, Expected expected) {
    int32_t size = 0;
    ASSERT_EQ(QVL_OK, qvliTrueDistanceTransformGetBufferSize_8u32f_C1R(src.size(), &size));
    // The size depends on the longer side, rounded up to a multiple of 4: 50 x 37 gives 52 * 52 +
    // 84 = 2788.
    ASSERT_EQ((std::max(src.width(), src.height()) + 3) / 4 * 4 * 52 + 84, size);
    Buffer buffer(size);
    Image<float> dst(src.width(), src.height());
    ASSERT_EQ(QVL_OK, qvliTrueDistanceTransform_8u32f_C1R(src.data(), src.step(), dst.data(), dst.step(),
                                                          src.size(), buffer));
    for (int64_t y = 0; y < src.height(); ++y) {
        for (int64_t x = 0; x < src.width(); ++x) {
            ASSERT_EQ(expected(src, x, y), dst.at(x, y))
                << src.width() << " x " << src.height() << " at " << x << ", " << y;
        }
    }
}

TEST(TrueDistance, EqualsBruteForce) {
    Random random;
    for (const QvlSize size : {QvlSize{1, 1}, {1, 23}, {23, 1}, {2, 2}, {3, 40}, {17, 9}, {50, 37}}) {
        for (const int64_t oneIn : {1, 2, 7, 30, 400, INT_MAX})
            expectDistances(scatteredZeros(size, random, oneIn), nearestSeed);
        expectDistances(discs(size, random, 4, 15), nearestSeed);
    }
}

// Short and long distances are searched for in different ways, and here rows of both kinds alternate.
TEST(TrueDistance, DistancesAround64) {
    Random random;
    // One size has long rows, the other long columns, so distances can pass 64 along either axis.
    for (const QvlSize size : {QvlSize{200, 8}, {3, 200}}) {
        for (int i = 0; i < 12; ++i)
            expectDistances(scatteredZeros(size, random, size.width * size.height / 5), nearestSeed);
    }
}

TEST(TrueDistance, FarSeedsBesideNearOnesDoNotWrap) {
    Image<uint8_t> src(2, 300);
    // Column 0 is all seeds, column 1 has one at the top. At (1, 256) the answer is 1, but 256 cut
    // to 8 bits, or its square cut to 16, would be 0 and win.
    src.assign([](int64_t x, int64_t y, int64_t) { return x > 0 && y > 0; });
    expectDistances(src, nearestSeed);
}

TEST(TrueDistance, StaysExactWhereFloatsDoNotHoldTheSquares) {
    Random random;
    // A float holds every whole number only up to 4096 * 4096 = 16777216, and 4999 squared is
    // 24990001.
    for (const int64_t oneIn : {1, 3, 100})
        expectDistances(scatteredZeros({5000, 3}, random, oneIn), nearestSeed);
}

TEST(TrueDistance, SquaresBeyond32Bits) {
    for (const QvlSize size : {QvlSize{70000, 1}, {1, 70000}}) {
        Image<uint8_t> src(size.width, size.height);
        // The last two pixels are the seeds. The first pixel is 69998 away, and the square,
        // 4899720004, is more than 32 bits hold.
        src.assign([](int64_t x, int64_t y, int64_t) { return x + y < 69998; });
        expectDistances(src, [](const Image<uint8_t>&, int64_t x, int64_t y) {
            return float(std::max<int64_t>(69998 - x - y, 0));
        });
    }
}

TEST(TrueDistance, FirstFailureDecides) {
    // 292 is the size for 2 x 2: 4 * 52 + 84. Each call but the last breaks more than one rule,
    // which fixes the order: null pointer, size, step, alignment.
    uint8_t src[4] = {}, buffer[292];
    float dst[4];
    const auto transform = qvliTrueDistanceTransform_8u32f_C1R;
    EXPECT_EQ(QVL_ERR_NULL_PTR, transform(src, 1, dst, 7, {0, 2}, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, transform(src, 1, dst, 7, {2, 0}, buffer));
    EXPECT_EQ(QVL_ERR_SIZE, transform(src, 1, dst, 7, {2, 50000000}, buffer));
    EXPECT_EQ(QVL_ERR_STEP, transform(src, 1, dst, 10, {2, 2}, buffer));
    EXPECT_EQ(QVL_ERR_STEP, transform(src, 2, dst, 7, {2, 2}, buffer));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, transform(src, 2, dst, 10, {2, 2}, buffer));

    int32_t size = 0;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliTrueDistanceTransformGetBufferSize_8u32f_C1R({0, 2}, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliTrueDistanceTransformGetBufferSize_8u32f_C1R({0, 2}, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliTrueDistanceTransformGetBufferSize_8u32f_C1R({2, 50000000}, &size));
    EXPECT_EQ(0, size);
}
