/*
 * Checks the functions that compute level sizes and those that size and lay out a pyramid record,
 * in their 32-bit and 64-bit variants. The first tests cover one step down or up: known lengths,
 * the round trip between both directions, and lengths at the end of their type. The later ones
 * compare the reported byte counts with fixed numbers, then initialise a record at differing
 * alignments and follow its pointers to see where each array starts and what it holds. The status
 * tests also show that failed calls leave their outputs alone.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/unaligned.h"
#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

TEST(PyramidLevels, KnownSizes) {
    // Down rounds length / rate up: 7 / 2 gives 4. Up runs from (length - 1) * rate + 1 to length
    // * rate, both rounded down: 5 at rate 1.5 gives 7 and 7. Close to rate 1 a length still
    // changes by one where it can: 100 at 1.0001 gives 99 and 101.
    const struct {
        float rate;
        int32_t length, down, leastUp, greatestUp;
    } cases[] = {{2, 640, 320, 1279, 1280},
                 {2, 7, 4, 13, 14},
                 {2, 2, 1, 3, 4},
                 {1.5f, 5, 4, 7, 7},
                 {1.5f, 17, 12, 25, 25},
                 {3, 10, 4, 28, 30},
                 {10, 1000, 100, 9991, 10000},
                 {1.0001f, 100, 99, 101, 101},
                 {1.01f, 1, 1, 1, 2},
                 {7.5f, 1, 1, 1, 7},
                 {1.99999f, 64, 33, 126, 127}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.length << " at rate " << c.rate);
        QvlSize down, least, greatest;
        ASSERT_EQ(QVL_OK, qvliGetPyramidDownROI({c.length, 1}, &down, c.rate));
        ASSERT_EQ(QVL_OK, qvliGetPyramidUpROI({c.length, 1}, &least, &greatest, c.rate));
        EXPECT_EQ(std::tie(c.down, c.leastUp, c.greatestUp),
                  std::tie(down.width, least.width, greatest.width));
        // The greatest height is left out because it depends on the rate even for a height of 1.
        EXPECT_EQ(std::pair(1, 1), std::pair(down.height, least.height));
        // The 64-bit calls get the length as the height, so both directions are covered.
        QvlSizeL downL, leastL, greatestL;
        ASSERT_EQ(QVL_OK, qvliGetPyramidDownROI_L({1, c.length}, &downL, c.rate));
        ASSERT_EQ(QVL_OK, qvliGetPyramidUpROI_L({1, c.length}, &leastL, &greatestL, c.rate));
        EXPECT_EQ(std::tie(c.down, c.leastUp, c.greatestUp),
                  std::tie(downL.height, leastL.height, greatestL.height));
    }
}

TEST(PyramidLevels, ASizeLiesInTheUpRangeOfItsDownSize) {
    // 16777217 is 2^24 + 1, the first whole number that a float cannot hold. As an example of the
    // round trip, 77 at rate 2 goes down to 39, whose range up is 77 to 78.
    const int64_t lengths[] = {1, 2, 3, 77, 16777217, INT32_MAX, int64_t{1} << 50, INT64_MAX};
    for (const float rate : {1.0000001f, 1.3f, 2.0f, 2.00001f, 9.9f}) {
        for (const int64_t length : lengths) {
            QvlSizeL down, least, greatest;
            ASSERT_EQ(QVL_OK, qvliGetPyramidDownROI_L({length, 1}, &down, rate));
            ASSERT_EQ(QVL_OK, qvliGetPyramidUpROI_L(down, &least, &greatest, rate));
            EXPECT_LE(least.width, length) << rate;
            EXPECT_GE(greatest.width, length) << rate;
        }
    }
}

TEST(PyramidLevels, SizesAtTheEndOfTheirType) {
    QvlSize down, least, greatest;
    ASSERT_EQ(QVL_OK, qvliGetPyramidDownROI({INT32_MAX, 1}, &down, 2));
    EXPECT_EQ((1 << 30) - 32, down.width);  // the least that is 2^30 as a float
    // Doubling would overflow, so both ends stop at the greatest value of the type.
    ASSERT_EQ(QVL_OK, qvliGetPyramidUpROI({INT32_MAX, 1}, &least, &greatest, 2));
    EXPECT_EQ(INT32_MAX, least.width);
    EXPECT_EQ(INT32_MAX, greatest.width);
}

TEST(Pyramid, ReportedSizes) {
    const struct {
        QvlSize roi;
        float rate;
        // The wanted level is capped where the size reaches 1 x 1. 640 x 480 gets there after 10
        // halvings, so 100 levels cost 52 * 10 + 152 = 672 bytes; 1 x 1 has no further level and
        // costs 152. The buffer takes 8 bytes per pixel of the longer side, 640 * 8 = 5120.
        int32_t level, pyramid, buffer;
    } cases[] = {{{640, 480}, 2, 100, 672, 5120},
                 {{480, 640}, 2, 3, 308, 5120},
                 {{1, 1}, 2, 5, 152, 8},
                 {{100, 1}, 1.0001f, 1000, 5300, 800}};
    for (const auto& c : cases) {
        int32_t pyramid = 0, buffer = 0;
        ASSERT_EQ(QVL_OK, qvliPyramidGetSize(&pyramid, &buffer, c.level, c.roi, c.rate));
        EXPECT_EQ(std::pair(c.pyramid, c.buffer), std::pair(pyramid, buffer));
        int64_t pyramidL = 0, bufferL = 0;
        ASSERT_EQ(QVL_OK,
                  qvliPyramidGetSize_L(&pyramidL, &bufferL, c.level, {c.roi.width, c.roi.height}, c.rate));
        EXPECT_EQ(c.pyramid, pyramidL);
        // The 64-bit size type is twice as large, and the buffer grows with it; the record size
        // stays the same.
        EXPECT_EQ(2 * c.buffer, bufferL);
    }
}

// 40 x 10 at rate 3 has the levels 14 x 4, 5 x 2, 2 x 1 and 1 x 1.
template <class Record, class Roi, class Init>
void expectRecord(Init init, int32_t wanted, int32_t level) {
    // The record must work at any address, so each offset within 16 bytes is tried.
    for (int offset = 0; offset < 16; ++offset) {
        Guarded memory(52 * level + 152, offset);
        Buffer work(40 * sizeof(Roi));
        auto* start = reinterpret_cast<uint8_t*>(memory.data());
        QvlPyramid* pyramid = nullptr;
        ASSERT_EQ(QVL_OK, init(&pyramid, wanted, Roi{40, 10}, 3, start, work));
        // The record begins at the given address even if that is unaligned, hence the copy by
        // loadAt.
        ASSERT_EQ(static_cast<void*>(start), pyramid);
        const auto record = qvl::loadAt<Record>(start);
        ASSERT_EQ(level, record.level);
        EXPECT_EQ(nullptr, record.pReserved);

        const auto address = [](const void* p) { return reinterpret_cast<uintptr_t>(p); };
        // The sizes follow the first 48 bytes, rounded up to a multiple of their type. With 8-byte
        // sizes, a start at 1003 gives (1003 + 55) / 8 * 8 = 1056. Each array has room for level +
        // 2 entries.
        const uintptr_t sizes = (address(start) + 48 + sizeof(Roi) - 1) / sizeof(Roi) * sizeof(Roi);
        EXPECT_EQ(sizes, address(record.pRoi));
        EXPECT_EQ(sizes + sizeof(Roi) * (level + 2), address(record.pImage));
        EXPECT_EQ(address(record.pImage) + 8 * level + 16, address(record.pRate));
        EXPECT_EQ(address(record.pRate) + 8 * level + 16, address(record.pStep));

        const Roi expected[] = {{40, 10}, {14, 4}, {5, 2}, {2, 1}, {1, 1}};
        double scale = 1;
        // The scale is compared exactly, so it is built by repeated multiplication; 1.0 / 9
        // computed at once could differ in the last bit.
        for (int i = 0; i <= level; ++i, scale *= 1.0 / 3) {
            EXPECT_EQ(expected[i].width, record.pRoi[i].width);
            EXPECT_EQ(expected[i].height, record.pRoi[i].height);
            EXPECT_EQ(scale, record.pRate[i]);
            EXPECT_EQ(nullptr, record.pImage[i]);
            EXPECT_EQ(0, record.pStep[i]);
        }
    }
}

TEST(Pyramid, RecordAtEveryAddress) {
    expectRecord<QvlPyramid, QvlSize>(qvliPyramidInit, 2, 2);
    // 100 wanted levels are cut to the 4 that lead to 1 x 1.
    expectRecord<QvlPyramid, QvlSize>(qvliPyramidInit, 100, 4);
    expectRecord<QvlPyramidL, QvlSizeL>(qvliPyramidInit_L, 100, 4);
}

TEST(Pyramid, Statuses) {
    QvlSize roi{-1, -1};
    int32_t bytes = -1;
    QvlPyramid* pyramid = nullptr;
    Buffer none(0);
    // Sizes, rates and levels are invalid here as well, so null pointers have to be reported
    // first.
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliGetPyramidDownROI({0, 0}, nullptr, 0));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliGetPyramidUpROI({0, 0}, &roi, nullptr, 0));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliPyramidGetSize(&bytes, nullptr, 0, {0, 0}, 0));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliPyramidInit(&pyramid, 0, {0, 0}, 0, none, nullptr));
    const struct {
        QvlSize size;
        float rate;
        QvlStatus status;
    } cases[] = {{{0, 4}, 0, QVL_ERR_SIZE},
                 {{4, -1}, 0, QVL_ERR_SIZE},
                 {{4, 4}, 1, QVL_ERR_BAD_ARG},
                 {{4, 4}, 10.0001f, QVL_ERR_BAD_ARG},
                 {{4, 4}, NAN, QVL_ERR_BAD_ARG}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliGetPyramidDownROI(c.size, &roi, c.rate));
        EXPECT_EQ(c.status, qvliGetPyramidUpROI(c.size, &roi, &roi, c.rate));
        EXPECT_EQ(c.status, qvliPyramidGetSize(&bytes, &bytes, 1, c.size, c.rate));
        EXPECT_EQ(c.status, qvliPyramidInit(&pyramid, 1, c.size, c.rate, none, none));
    }
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliPyramidGetSize(&bytes, &bytes, 0, {4, 4}, 2));
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliPyramidInit(&pyramid, 0, {4, 4}, 2, none, none));
    // 2^28 pixels at 8 bytes make a buffer of 2^31 bytes, one more than the result can hold.
    EXPECT_EQ(QVL_ERR_SIZE, qvliPyramidGetSize(&bytes, &bytes, 1, {1 << 28, 1}, 2));
    // The outputs still have their first values, so no failed call has written to them.
    EXPECT_EQ(-1, roi.width);
    EXPECT_EQ(-1, bytes);
    EXPECT_EQ(nullptr, pyramid);
}
