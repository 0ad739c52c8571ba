/*
 * Checks the absolute difference of two images, and of an image and a constant, against plain
 * scalar arithmetic. One template covers the pixel types and channel counts, both into a separate
 * destination and in place. The other tests cover what random pixels would not show: constants
 * outside the pixel range, float sign bits, the order of argument checks and row offsets beyond 32
 * bits.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

template <class T, class Call>
void expectDifferences(Call absDiff, int channels = 1) {
    Random random;
    const int64_t most = std::is_same_v<T, float> ? 1000 : std::numeric_limits<T>::max();
    for (int width = 1; width <= 40; ++width) {
        Image<T> a(width, 2, channels), b(width, 2, channels), dst(width, 2, channels);
        a.randomise(random, 0, most);
        b.randomise(random, 0, most);
        ASSERT_EQ(QVL_OK, absDiff(a.data(), a.step(), b.data(), b.step(), dst.data(), dst.step(), a.size()));
        // The in-place run works on a copy because the expected values below are still computed
        // from a.
        Image<T> inPlace = a;
        ASSERT_EQ(QVL_OK, absDiff(inPlace.data(), inPlace.step(), b.data(), b.step(), inPlace.data(),
                                  inPlace.step(), a.size()));
        for (int y = 0; y < 2; ++y) {
            // The channel index runs over the whole row, so three-channel rows are compared as one
            // flat run of 3 x width values.
            for (int x = 0; x < width * channels; ++x) {
                const double expected = std::abs(double(a.at(0, y, x)) - double(b.at(0, y, x)));
                ASSERT_EQ(expected, dst.at(0, y, x)) << "width " << width;
                ASSERT_EQ(expected, inPlace.at(0, y, x)) << "width " << width;
            }
        }
    }
}

TEST(AbsDiff, EveryTypeAndWidth) {
    expectDifferences<uint8_t>(qvliAbsDiff_8u_C1R);
    expectDifferences<uint8_t>(qvliAbsDiff_8u_C3R, 3);
    expectDifferences<uint16_t>(qvliAbsDiff_16u_C1R);
    expectDifferences<float>(qvliAbsDiff_32f_C1R);
}

TEST(AbsDiff, ConstantIsHeldWithinThePixelRange) {
    Image<uint8_t> a(5, 1), dst(5, 1);
    Image<uint16_t> a16(5, 1), dst16(5, 1);
    a.assign([](int64_t x, int64_t, int64_t) { return uint8_t(x * 60); });
    a16.assign([](int64_t x, int64_t, int64_t) { return uint16_t(x * 16000); });
    // 300 becomes 255 for bytes but stays 300 for 16-bit pixels: the byte 240 must give 15, not
    // 60. 70000 is cut in both types, and -7 counts as 0.
    const int values[] = {100, 300, -7, 70000};
    for (const int value : values) {
        ASSERT_EQ(QVL_OK, qvliAbsDiffC_8u_C1R(a.data(), a.step(), dst.data(), dst.step(), a.size(), value));
        ASSERT_EQ(QVL_OK,
                  qvliAbsDiffC_16u_C1R(a16.data(), a16.step(), dst16.data(), dst16.step(), a.size(), value));
        for (int x = 0; x < 5; ++x) {
            EXPECT_EQ(std::abs(x * 60 - std::min(std::max(value, 0), 255)), dst.at(x, 0));
            EXPECT_EQ(std::abs(x * 16000 - std::min(std::max(value, 0), 65535)), dst16.at(x, 0));
        }
    }
}

TEST(AbsDiff, FloatsLoseTheirSignBitOnly) {
    Image<float> a(5, 1), dst(5, 1);
    const float values[] = {-0.0f, 0.0f, -NAN, -INFINITY, -2.5f};
    a.assign([&](int64_t x, int64_t, int64_t) { return values[x]; });
    ASSERT_EQ(QVL_OK, qvliAbsDiffC_32f_C1R(a.data(), a.step(), dst.data(), dst.step(), a.size(), 0));
    // The sign bit is tested directly because -0.0f == 0.0f would hide a sign that was kept.
    for (int x = 0; x < 5; ++x) EXPECT_FALSE(std::signbit(dst.at(x, 0))) << values[x];
    EXPECT_TRUE(std::isnan(dst.at(2, 0)));
    EXPECT_EQ(INFINITY, dst.at(3, 0));
    EXPECT_EQ(2.5f, dst.at(4, 0));
}

TEST(AbsDiff, FirstFailureDecides) {
    uint16_t p[8] = {};
    // A row of three 16-bit pixels takes 6 bytes, so 7 is only misaligned while 5 is too short.
    // For the width 0x7FFFFFFF the row takes 4294967294 bytes, which as a signed 32-bit number
    // would be -2 and let a step of 8 pass.
    const struct {
        uint16_t* dst;
        int step1, step2;
        QvlSize roi;
        QvlStatus status;
    } cases[] = {
        {nullptr, 2, 2, {0, 1}, QVL_ERR_NULL_PTR}, {p, 2, 2, {0, 1}, QVL_ERR_SIZE},
        {p, 7, 5, {3, 1}, QVL_ERR_STEP},  // all steps before any alignment
        {p, 7, 8, {3, 1}, QVL_ERR_STEP_ALIGN},     {p, 8, 8, {0x7FFFFFFF, 1}, QVL_ERR_STEP},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliAbsDiff_16u_C1R(p, c.step1, p, c.step2, c.dst, 8, c.roi));
    }
    uint8_t bytes[15] = {};
    EXPECT_EQ(QVL_ERR_STEP, qvliAbsDiff_8u_C3R(bytes, 15, bytes, 14, bytes, 15, {5, 1}))
        << "rows of 3 x width bytes";
}

TEST(AbsDiff, RowsBeyondTwoGigabytes) {
    // Row 2 starts at byte 2147483650, just past the largest int32_t, although the step itself
    // still fits. Plain new leaves the bytes unset; make_unique would zero them and so touch the
    // whole block.
    constexpr int64_t step = (1 << 30) + 1;
    const std::unique_ptr<uint8_t[]> image(new uint8_t[2 * step + 1]);  // only three pages are touched
    for (int y = 0; y < 3; ++y) image[y * step] = uint8_t(y);
    ASSERT_EQ(QVL_OK, qvliAbsDiffC_8u_C1R(image.get(), step, image.get(), step, {1, 3}, 10));
    for (int y = 0; y < 3; ++y) EXPECT_EQ(10 - y, image[y * step]);
}
