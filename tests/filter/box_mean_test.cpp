/*
 * Compares the box mean filter with a mean computed window by window, for many masks, image sizes
 * and border types, both into a second image and in place. The helper asks for the buffer size
 * first and passes a buffer of that size to the filter. Separate tests make sure that one extreme
 * pixel disturbs only the windows containing it, that a 1 x 1 mask keeps every bit, and that
 * errors and buffer sizes come out as fixed.
 */
#include "filter/box_mean.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>

#include "support/box_window.h"

using namespace qvl;
using namespace qvl::test;

namespace {

constexpr float borderValue = 77;

void boxMean(const Image<float>& src, Image<float>& dst, QvlSize mask, QvlBorderType code) {
    int32_t size = 0;
    ASSERT_EQ(QVL_OK, boxMeanGetBufferSize(src.size(), mask, QVL_32F, 1, &size));
    Buffer buffer(size);
    // A step of 4 is too short for any row wider than one pixel, so the in-place run fails if the
    // filter uses the source step.
    const int32_t srcStep = &src == &dst ? 4 : src.step();  // in place it does not count
    ASSERT_EQ(QVL_OK, boxMeanBorder({src.data(), srcStep}, {dst.data(), dst.step()}, src.size(), mask, code,
                                    &borderValue, buffer));
}

void expectDefinition(QvlSize roi, QvlSize mask, QvlBorderType code) {
    SCOPED_TRACE(testing::Message() << roi.width << " x " << roi.height << ", mask " << mask.width << " x "
                                    << mask.height << ", border " << code);
    Random random(code);
    // An even mask reaches further to the right and down: side 4 covers one pixel before and two
    // after. Half the longer side is therefore enough margin on all sides.
    const int margin = code & QVL_BORDER_IN_MEMORY ? std::max(mask.width, mask.height) / 2 : 0;
    Image<float> src(roi.width, roi.height, 1, margin), dst(roi.width, roi.height);
    src.randomise(random, -255, 255);
    // The in-place run overwrites its input, so it works on a copy while `src` stays intact for
    // the expected values.
    Image<float> inPlace = src;
    boxMean(src, dst, mask, code);
    boxMean(inPlace, inPlace, mask, code);
    const auto pixel = [&](int64_t x, int64_t y) { return src.at(x, y); };
    for (int y = 0; y < roi.height; ++y) {
        for (int x = 0; x < roi.width; ++x) {
            const float expected = windowMean(pixel, x, y, roi, mask, code, borderValue);
            // The comparison is exact, so the filter has to round just as the reference does.
            ASSERT_EQ(expected, dst.at(x, y)) << x << ", " << y;
            ASSERT_EQ(expected, inPlace.at(x, y)) << x << ", " << y << " in place";
        }
    }
}

}  // namespace

TEST(BoxMean, EveryBorderOnImagesSmallerAndLargerThanTheMask) {
    for (const QvlBorderType code : filterBorders()) {
        // Masks such as 10 x 6 on a 1 x 1 image reach past both edges at once, so one window needs
        // several border pixels on either side.
        for (const QvlSize mask : {QvlSize{1, 1}, {1, 2}, {2, 1}, {2, 2}, {3, 3}, {5, 4}, {4, 7}, {10, 6}}) {
            for (const QvlSize roi : {QvlSize{1, 1}, {1, 4}, {3, 1}, {2, 2}, {3, 3}, {13, 15}}) {
                expectDefinition(roi, mask, code);
            }
        }
    }
}

TEST(BoxMean, EveryMaskWidthAndHeight) {
    for (int side = 1; side <= 150; ++side) {
        // The in-memory border supplies real pixels around the 7 x 4 image, up to 75 on each side
        // for the widest mask.
        expectDefinition({7, 4}, {side, 1 + side % 4}, QVL_BORDER_IN_MEMORY);
        // Tall masks of width 1 run over 43 rows, so the window moves on many times even at height
        // 20.
        if (side <= 20) expectDefinition({1 + side % 5, 43}, {1, side}, QVL_BORDER_MIRROR);
    }
}

// A sum carried along by adding the entering and subtracting the leaving pixel would stay NaN
// after a NaN or an infinity, and 1e30 would swallow the ones added to it.
TEST(BoxMean, AMeanDependsOnItsOwnWindowAlone) {
    for (const float outlier : {NAN, INFINITY, 1e30f}) {
        for (const int side : {2, 3, 6, 11}) {
            Image<float> src(30, 30), dst(30, 30);
            src.assign([=](int64_t x, int64_t y, int64_t) { return x == 9 && y == 8 ? outlier : 1.0f; });
            boxMean(src, dst, {side, side}, QVL_BORDER_REPLICATE);
            const auto reaches = [=](int from, int to) {
                // For side 6 the window runs from 2 before to 3 after, for side 11 from 5 before
                // to 5 after.
                return to >= from - (side - 1) / 2 && to <= from + side / 2;
            };
            for (int y = 0; y < 30; ++y) {
                for (int x = 0; x < 30; ++x) {
                    // A window of ones sums to side * side and is multiplied by the rounded
                    // reciprocal, so the product is the expected value, which need not be exactly
                    // 1.
                    const bool isUnchanged = dst.at(x, y) == side * side * (1.0f / (side * side));
                    ASSERT_EQ(!(reaches(x, 9) && reaches(y, 8)), isUnchanged) << x << ", " << y;
                }
            }
        }
    }
}

TEST(BoxMean, AMaskOfOnePixelCopiesBits) {
    // Arithmetic on a signalling NaN sets its quiet bit, so these bits survive only if the pixel
    // is copied and not multiplied by 1.
    constexpr uint32_t signallingNan = 0x7F800001;
    Image<float> src(1, 1), dst(1, 1);
    src.at(0, 0) = std::bit_cast<float>(signallingNan);
    boxMean(src, dst, {1, 1}, QVL_BORDER_REPLICATE);
    EXPECT_EQ(signallingNan, std::bit_cast<uint32_t>(dst.at(0, 0)));
}

TEST(BoxMean, OrderOfChecks) {
    float src[1] = {}, dst[1];
    uint8_t buffer[128];
    const QvlSize huge{1 << 30, 1};
    // From here on each call repairs the fault that the one before reported, so the next check in
    // the order becomes visible.
    EXPECT_EQ(QVL_ERR_NULL_PTR, boxMeanBorder({src, 0}, {dst, 4}, {0, 1}, {1, 0}, 2, nullptr, nullptr));
    EXPECT_EQ(QVL_ERR_STEP, boxMeanBorder({src, 0}, {dst, 4}, {0, 1}, {1, 0}, 2, nullptr, buffer));
    EXPECT_EQ(QVL_ERR_SIZE, boxMeanBorder({src, 4}, {dst, 4}, {0, 1}, {1, 0}, 2, nullptr, buffer));
    EXPECT_EQ(QVL_ERR_MASK_SIZE, boxMeanBorder({src, 4}, {dst, 4}, huge, {1, 0}, 2, nullptr, buffer));
    EXPECT_EQ(QVL_ERR_BORDER, boxMeanBorder({src, 4}, {dst, 4}, huge, {1, 1}, 0x106, nullptr, buffer));
    // Border 0xF6 needs the border value and refuses a null pointer, while 0xF0 below accepts one.
    EXPECT_EQ(QVL_ERR_NULL_PTR, boxMeanBorder({src, 4}, {dst, 4}, huge, {1, 1}, 0xF6, nullptr, buffer));
    EXPECT_EQ(QVL_ERR_SIZE, boxMeanBorder({src, 4}, {dst, 4}, huge, {1, 1}, 0xF0, nullptr, buffer));
    // This call does run: a single pixel needs 5 * 4 + 68 + 8 = 96 bytes, which fit into the 128
    // of the buffer.
    EXPECT_EQ(QVL_OK, boxMeanBorder({src, 4}, {dst, 4}, {1, 1}, {1, 1}, 0xF0, nullptr, buffer));
}

TEST(BoxMean, BufferSizes) {
    const struct {
        QvlSize roi, mask;
        // One field holds either a positive size or a negative status. The minimum with 0 gives
        // the expected status, the maximum the expected size, which stays 0 after a failure.
        int32_t type, channels, sizeOrStatus;
    } cases[] = {
        {{641, 480}, {5, 5}, QVL_32F, 1, 8 * (6 * 484 + 6 * 645) + 649 * 4 + (5 * 644 * 4 + 64)},
        {{10, 20}, {2, 3}, QVL_8U, 3, (12 * 22 + 24 * (2 * 22 + 3 * 11)) + 15 * 16 + (2 * 30 + 64) + 16},
        {{10, 20}, {3, 2}, QVL_32F, 4, (16 * 12 + 32 * (3 * 21 + 2 * 12)) + 16 * 16 + (160 + 64) + 8},
        {{9, 20}, {5, 5}, QVL_16S, 1, 8 * (6 * 24 + 6 * 13) + 17 * 4 + 13 * 24 * 2 + 24},
        {{10, 10}, {5, 5}, QVL_32F, 1, 8 * (6 * 14 + 6 * 14) + 18 * 4 + (5 * 12 * 4 + 64)},
        {{1, 1}, {1, 1}, QVL_32F, 1, 5 * 4 + (4 + 64) + 8},
        {{1, 0}, {0, 1}, 2, 2, QVL_ERR_SIZE},
        {{1, 1}, {0, 1}, 2, 2, QVL_ERR_MASK_SIZE},
        {{1, 1}, {1, 1}, 2, 2, QVL_ERR_DATA_TYPE},
        {{1, 1}, {1, 1}, QVL_16U, 2, QVL_ERR_SINGLE_CHANNEL},
        {{INT32_MAX, INT32_MAX}, {INT32_MAX, INT32_MAX}, QVL_32F, 4, QVL_ERR_SIZE_64},
    };
    for (const auto& c : cases) {
        int32_t size = 0;
        EXPECT_EQ(std::min(c.sizeOrStatus, 0),
                  boxMeanGetBufferSize(c.roi, c.mask, c.type, c.channels, &size));
        EXPECT_EQ(std::max(c.sizeOrStatus, 0), size);
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, boxMeanGetBufferSize({0, 0}, {0, 0}, 2, 2, nullptr));
}
