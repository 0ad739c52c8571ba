/*
 * Checks the in-place marking of small regions against a plain answer worked out pixel by pixel.
 * expectSpeckles draws random images, asks for the buffer size, runs the marking and then rebuilds
 * the region around each pixel from a copy taken before the call. The other tests use rows of four
 * pixels for a negative limit and for NaN and infinity, and bad arguments for the order of the
 * error checks.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "qvlcv.h"
#include "support/image.h"
#include "support/region.h"

using namespace qvl::test;

template <class T, class Call>
static void expectSpeckles(Call mark) {
    const double low = std::is_same_v<T, float> ? -5 : std::numeric_limits<T>::min();
    const double high = std::is_same_v<T, float> ? 5 : std::numeric_limits<T>::max();
    // The small gaps at the low end make the limits 0 to 3 behave differently: for bytes the
    // values are 0, 1, 2, 4 and 255, so a step from 1 to 4 passes at limit 3 but not at 2. For
    // int16_t the two ends lie 65535 apart, more than the type can hold.
    const T values[] = {T(low), T(low + 1), T(low + 2), T(low + 4), T(high)};
    Random random;
    const auto any = [&] { return values[random(0, 4)]; };
    // Widths go from 1 to 40 one by one, then 62 and 84.
    for (int width = 1; width <= 84; width += width < 40 ? 1 : 22) {
        Image<T> image(width, 10);
        image.assign([&](int64_t, int64_t, int64_t) { return random(0, 2) ? values[1] : any(); });
        // The call overwrites its image, so the regions have to be traced in this copy.
        const Image<T> before = image;
        const T speckleVal = any(), maxPixDiff = static_cast<T>(random(0, 3));
        const int32_t maxSize = static_cast<int32_t>(random(0, 12));
        int32_t size = 0;
        ASSERT_EQ(QVL_OK, qvliMarkSpecklesGetBufferSize(image.size(), QVL_8U, 1, &size));
        ASSERT_EQ(13 * width * 10 + 64, size);
        Buffer buffer(size);
        ASSERT_EQ(QVL_OK, mark(image.data(), image.step(), image.size(), speckleVal, maxSize, maxPixDiff,
                               QVL_NORM_L1, buffer));
        for (int32_t y = 0; y < 10; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                const auto region = regionOf({x, y}, image.size(), 4, [&](QvlPoint p, QvlPoint q) {
                    const double from = before.at(p.x, p.y), to = before.at(q.x, q.y);
                    // The limit applies to one step, not to the whole region: with limit 1, the
                    // values 0, 1, 2 in a row belong together.
                    return std::abs(from - to) <= maxPixDiff && to != speckleVal;
                });
                const T v = before.at(x, y);
                // A region of exactly maxSize pixels is still marked.
                const bool speckle = v != speckleVal && static_cast<int32_t>(region.size()) <= maxSize;
                ASSERT_EQ(speckle ? speckleVal : v, image.at(x, y))
                    << "width " << width << " at " << x << ", " << y;
            }
        }
    }
}

TEST(MarkSpeckles, EveryType) {
    expectSpeckles<uint8_t>(qvliMarkSpeckles_8u_C1IR);
    expectSpeckles<uint16_t>(qvliMarkSpeckles_16u_C1IR);
    expectSpeckles<int16_t>(qvliMarkSpeckles_16s_C1IR);
    expectSpeckles<float>(qvliMarkSpeckles_32f_C1IR);
}

// Equal pixels differ by 0, which is above -1, so each pixel is a region of one and maxSize 1
// marks all four.
TEST(MarkSpeckles, NegativeDifferenceJoinsNothing) {
    int16_t image[4] = {5, 5, 5, 5};
    Buffer buffer(13 * 4 + 64);
    ASSERT_EQ(QVL_OK, qvliMarkSpeckles_16s_C1IR(image, 8, {4, 1}, 7, 1, -1, QVL_NORM_L1, buffer));
    for (const int16_t v : image) EXPECT_EQ(7, v);
}

TEST(MarkSpeckles, SpecialFloats) {
    const float inf = INFINITY;
    const struct {
        float speckleVal, maxPixDiff;
        int32_t maxSize;
        float before[4], after[4];
    } cases[] = {
        {0, 1, 1, {inf, inf, NAN, 3}, {inf, inf, NAN, 0}},  // equal infinities are one region
        {NAN, 1, 9, {1, 2, 3, NAN}, {1, 2, 3, NAN}},        // a NaN marks nothing
        {0, NAN, 2, {1, 50, NAN, 100}, {0, 0, NAN, 0}},     // and as a difference refuses nothing
        {0, NAN, 1, {1, 50, NAN, 100}, {1, 50, NAN, 0}},
    };
    for (const auto& c : cases) {
        float image[4];
        std::copy(c.before, c.before + 4, image);
        Buffer buffer(13 * 4 + 64);
        ASSERT_EQ(QVL_OK, qvliMarkSpeckles_32f_C1IR(image, 16, {4, 1}, c.speckleVal, c.maxSize, c.maxPixDiff,
                                                    QVL_NORM_L1, buffer));
        for (int i = 0; i < 4; ++i) {
            // NaN does not equal itself, so a pair of NaNs needs its own test.
            EXPECT_TRUE(image[i] == c.after[i] || (std::isnan(image[i]) && std::isnan(c.after[i])))
                << image[i];
        }
    }
}

TEST(MarkSpeckles, FirstFailureDecides) {
    uint8_t image[4] = {}, buffer[128];
    // The calls drop one error at a time: the null buffer is reported before the empty width, and
    // the width before the norm 0.
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliMarkSpeckles_8u_C1IR(image, 2, {0, 2}, 0, 1, 1, 0, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliMarkSpeckles_8u_C1IR(image, 2, {0, 2}, 0, 1, 1, 0, buffer));
    // At 13 bytes a pixel, 400 million pixels need 5.2 billion bytes, more than an int32_t holds.
    EXPECT_EQ(QVL_ERR_SIZE, qvliMarkSpeckles_8u_C1IR(image, 2, {20000, 20000}, 0, 1, 1, 0, buffer));
    EXPECT_EQ(QVL_ERR_NORM, qvliMarkSpeckles_8u_C1IR(image, 2, {2, 2}, 0, 1, 1, 0, buffer));

    int32_t size = 0;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliMarkSpecklesGetBufferSize({0, 2}, 2, 3, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliMarkSpecklesGetBufferSize({0, 2}, 2, 3, &size));
    EXPECT_EQ(QVL_ERR_DATA_TYPE, qvliMarkSpecklesGetBufferSize({2, 2}, QVL_32S, 3, &size));
    EXPECT_EQ(QVL_ERR_SINGLE_CHANNEL, qvliMarkSpecklesGetBufferSize({2, 2}, QVL_32F, 3, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliMarkSpecklesGetBufferSize({20000, 20000}, QVL_32F, 1, &size));
    EXPECT_EQ(0, size);
}
