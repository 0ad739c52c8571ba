/*
 * Samples images along lines and compares the copied pixels, in order from start to end with both
 * ends included, with lists written by hand. A second test fixes the order in which bad arguments
 * are reported.
 */
#include <gtest/gtest.h>

#include <vector>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

// The first and last pixel of a list are the end points passed to the call, and its length is the
// width of the destination.
template <class T, class Call>
void expectLines(Call sampleLine, int channels) {
    const std::vector<QvlPoint> lines[] = {
        {{3, 2}},
        {{0, 3}, {1, 3}, {2, 3}, {3, 3}, {4, 3}},
        {{2, 4}, {2, 3}, {2, 2}, {2, 1}, {2, 0}},
        {{0, 0}, {1, 1}, {2, 2}, {3, 3}},
        {{0, 0}, {1, 0}, {2, 1}, {3, 1}, {4, 2}, {5, 2}},
        {{5, 0}, {5, 1}, {4, 2}, {4, 3}, {3, 4}, {3, 5}},
        {{0, 0}, {1, 0}, {2, 1}},  // a tie stays on the side of the start
        {{2, 1}, {1, 1}, {0, 0}},
    };
    Image<T> src(6, 6, channels);
    // Each sample gets its own value, at most 3 * 35 + 2 = 107, so a byte holds it and a wrong
    // pixel or channel shows.
    src.assign([](int64_t x, int64_t y, int64_t c) { return T(3 * (6 * y + x) + c); });
    for (const auto& line : lines) {
        Image<T> dst(line.size(), 1, channels);
        ASSERT_EQ(QVL_OK,
                  sampleLine(src.data(), src.step(), src.size(), dst.data(), line.front(), line.back()));
        for (size_t i = 0; i < line.size(); ++i) {
            for (int c = 0; c < channels; ++c)
                EXPECT_EQ(src.at(line[i].x, line[i].y, c), dst.at(i, 0, c)) << "line " << &line - lines;
        }
    }
}

TEST(SampleLine, VisitsBresenhamsPixels) {
    expectLines<uint8_t>(qvliSampleLine_8u_C1R, 1);
    expectLines<uint8_t>(qvliSampleLine_8u_C3R, 3);
    expectLines<uint16_t>(qvliSampleLine_16u_C1R, 1);
    expectLines<uint16_t>(qvliSampleLine_16u_C3R, 3);
    expectLines<float>(qvliSampleLine_32f_C1R, 1);
    expectLines<float>(qvliSampleLine_32f_C3R, 3);
}

TEST(SampleLine, FirstFailureDecides) {
    uint16_t src[40] = {}, dst[12];
    // A row of 3 pixels with 3 channels of 2 bytes takes 18 bytes: 17 is too short, 19 is not a
    // multiple of 2, and 20 passes.
    const struct {
        uint16_t* dst;
        int step;
        QvlSize roi;
        QvlPoint point;
        QvlStatus status;
    } cases[] = {
        {nullptr, 1, {0, 2}, {9, 9}, QVL_ERR_NULL_PTR},
        {dst, 1, {3, 0}, {9, 9}, QVL_ERR_SIZE},
        {dst, 17, {3, 2}, {9, 9}, QVL_ERR_STEP},
        {dst, 19, {3, 2}, {9, 9}, QVL_ERR_STEP_ALIGN},
        {dst, 20, {3, 2}, {3, 0}, QVL_ERR_OUT_OF_RANGE},
        {dst, 20, {3, 2}, {0, 2}, QVL_ERR_OUT_OF_RANGE},
        {dst, 20, {3, 2}, {-1, 0}, QVL_ERR_OUT_OF_RANGE},
        {dst, 20, {3, 2}, {0, -1}, QVL_ERR_OUT_OF_RANGE},
        {dst, 20, {3, 2}, {2, 1}, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliSampleLine_16u_C3R(src, c.step, c.roi, c.dst, c.point, {0, 0}));
        // Both end points must be checked, so the same point is tried at either end.
        EXPECT_EQ(c.status, qvliSampleLine_16u_C3R(src, c.step, c.roi, c.dst, {0, 0}, c.point));
    }
}
