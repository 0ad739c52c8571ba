/*
 * Checks the 3 x 3 peak search for floats and integers against a direct reading of its rules, on
 * random images small enough to contain many ties. A shared helper queries the buffer size, runs
 * the variant for the pixel type and turns the result into a list of coordinates in row order.
 * Further tests cover the limits of the number types, NaN and infinity, the buffer size and the
 * order of the error checks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cfloat>
#include <climits>
#include <cmath>
#include <utility>
#include <vector>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;
using Points = std::vector<std::pair<int, int>>;

template <class T>
Points findPeaks(const Image<T>& src, T threshold, QvlNorm norm = QVL_NORM_INF, int border = 1,
                 int capacity = 500) {
    int32_t bytes = 0, count = -1;
    // The size query for floats serves the integer search too. The buffer test holds both queries
    // to the same formula.
    EXPECT_EQ(QVL_OK, qvliFindPeaks3x3GetBufferSize_32f_C1R(src.size().width, &bytes));
    Buffer buffer(bytes);
    // One entry more than the capacity, all at -1, reveals a write behind the last peak.
    std::vector<QvlPoint> peaks(capacity + 1, {-1, -1});
    if constexpr (std::is_same_v<T, float>) {
        EXPECT_EQ(QVL_OK, qvliFindPeaks3x3_32f_C1R(src.data(), src.step(), src.size(), threshold,
                                                   peaks.data(), capacity, &count, norm, border, buffer));
    } else {
        EXPECT_EQ(QVL_OK, qvliFindPeaks3x3_32s_C1R(src.data(), src.step(), src.size(), threshold,
                                                   peaks.data(), capacity, &count, norm, border, buffer));
    }
    // `at` throws if the count is negative or beyond the capacity, so a wrong count cannot lead to
    // a read outside the list.
    EXPECT_EQ(-1, peaks.at(count).x) << "written behind the last peak";
    Points points;
    for (int i = 0; i < count; ++i) points.emplace_back(peaks[i].x, peaks[i].y);
    return points;
}

// A positive value must be no smaller than its neighbours, a negative one or zero no larger. Ties
// are allowed, so every pixel of a flat area can be a peak.
template <class T>
Points peaksByDefinition(const Image<T>& src, T threshold, QvlNorm norm, int border) {
    Points points;
    for (int y = border; y < src.height() - border; ++y) {
        for (int x = border; x < src.width() - border; ++x) {
            // In double, the magnitude of INT_MIN is exact, where an int would overflow.
            const double v = src.at(x, y);
            bool peak = std::abs(v) > threshold;
            for (int j = -1; j <= 1; ++j) {
                for (int i = -1; i <= 1; ++i) {
                    // The L1 norm leaves out the diagonals and compares four neighbours instead of
                    // eight.
                    if (norm == QVL_NORM_L1 && i != 0 && j != 0) continue;
                    peak &= v > 0 ? src.at(x + i, y + j) <= v : src.at(x + i, y + j) >= v;
                }
            }
            if (peak) points.emplace_back(x, y);
        }
    }
    return points;
}

template <class T>
void expectDefinition() {
    Random random;
    for (int width = 2; width <= 45; ++width) {
        for (const QvlNorm norm : {QVL_NORM_INF, QVL_NORM_L1}) {
            Image<T> src(width, 9);
            src.randomise(random, width % 3 == 0 ? 0 : -6, 6);
            // A negative threshold lets zeros through as well, which then count as minima.
            const T threshold = T(random(-2, 5));
            // A border of half the width is still valid and leaves no column to search, as with
            // width 2 and border 1.
            const int border = int(random(1, std::min(width / 2, 3)));
            Points expected = peaksByDefinition(src, threshold, norm, border);
            ASSERT_EQ(expected, findPeaks(src, threshold, norm, border)) << "width " << width;
            if (expected.size() < 2) continue;
            // A full list ends the search with QVL_OK, not with a warning, and holds the first
            // peaks in row order.
            expected.resize(expected.size() / 2);
            ASSERT_EQ(expected, findPeaks(src, threshold, norm, border, int(expected.size())))
                << "a full list";
        }
    }
}

TEST(Peaks, FloatsByDefinition) { expectDefinition<float>(); }
TEST(Peaks, IntegersByDefinition) { expectDefinition<int32_t>(); }

// Whether `value` is a peak beside `neighbour`, at the start of a row and at its end.
template <class T>
void expectPeak(bool expected, T value, T neighbour, T threshold) {
    // With a border of 1, columns 1 and 17 are the first and last that a row of 19 searches. The
    // neighbour lies above the value, and all other pixels are zero.
    for (const int column : {1, 17}) {
        Image<T> src(19, 3);
        src.assign([&](int64_t x, int64_t y, int64_t) {
            return x != column || y == 2 ? T{} : y == 1 ? value : neighbour;
        });
        EXPECT_EQ(expected, std::ranges::count(findPeaks(src, threshold), std::pair(column, 1)))
            << value << " beside " << neighbour;
    }
}

TEST(Peaks, ExtremeValues) {
    // The magnitude of INT_MIN is 2147483648, one above the threshold, while INT_MAX only equals
    // it and fails.
    expectPeak<int32_t>(true, INT_MIN, 0, INT_MAX);
    expectPeak<int32_t>(false, INT_MAX, 0, INT_MAX);
    expectPeak<int32_t>(true, 0, 1, INT_MIN);
    // Floats have a tolerance: a neighbour larger by one FLT_MIN does not hide the peak, one
    // larger by two does.
    expectPeak<float>(true, FLT_MIN, 2 * FLT_MIN, 0);
    expectPeak<float>(false, FLT_MIN, 3 * FLT_MIN, 0);
    // Equal infinities count as a tie, although their difference is NaN.
    expectPeak<float>(true, -INFINITY, -INFINITY, FLT_MAX);
    expectPeak<float>(false, NAN, 0, -1);
    expectPeak<float>(true, 1, NAN, 0);

    // A NaN does not hide a larger neighbour, wherever the two lie.
    for (const int larger : {0, 1, 2, 3, 5, 6, 7, 8}) {
        Image<float> src(3, 3);
        src.assign([&](int64_t x, int64_t y, int64_t) { return 3 * y + x == larger ? 2 : NAN; });
        src.at(1, 1) = 1;
        EXPECT_TRUE(findPeaks(src, 0.f).empty()) << larger;
    }
}

TEST(Peaks, BufferSize) {
    for (const auto query : {qvliFindPeaks3x3GetBufferSize_32f_C1R, qvliFindPeaks3x3GetBufferSize_32s_C1R}) {
        int32_t size = 0;
        for (int width = 1; width <= 9; ++width) {
            ASSERT_EQ(QVL_OK, query(width, &size));
            // Widths 1 and 2 give 128 + 32 = 160 bytes, and width 3 already gives 256 + 32 = 288.
            EXPECT_EQ(((32 * width + 160) & ~127) + 32, size);
        }
        EXPECT_EQ(QVL_ERR_NULL_PTR, query(0, nullptr));
        EXPECT_EQ(QVL_ERR_SIZE, query(0, &size));
        // 32 bytes for each of 2^26 columns make 2^31, one more than an int32_t holds.
        EXPECT_EQ(QVL_ERR_SIZE, query(1 << 26, &size));
    }
}

TEST(Peaks, FirstFailureDecides) {
    const float src[64] = {};
    QvlPoint peak;
    uint8_t buffer[512];
    // Each row shows which error comes first. Five floats need a step of 20, so 19 is too short
    // and 22 is no multiple of 4. The last two rows differ only in the norm, which is checked
    // before the buffer size can overflow.
    const struct {
        uint8_t* buffer;
        QvlSize roi;
        int capacity, border, step, norm;
        QvlStatus status;
    } cases[] = {
        {nullptr, {0, 5}, 1, 1, 20, 0, QVL_ERR_NULL_PTR},
        {buffer, {5, 5}, 0, 1, 1, 0, QVL_ERR_SIZE},
        {buffer, {5, 5}, 1, 0, 1, 0, QVL_ERR_SIZE},
        {buffer, {5, 6}, 1, 3, 1, 0, QVL_ERR_SIZE},
        {buffer, {6, 5}, 1, 3, 1, 0, QVL_ERR_SIZE},
        {buffer, {5, 5}, 1, 1, 19, 2, QVL_ERR_STEP},
        {buffer, {5, 5}, 1, 1, 22, 2, QVL_ERR_STEP_ALIGN},
        {buffer, {1 << 26, 2}, 1, 1, 1 << 28, 2, QVL_ERR_BAD_ARG},
        {buffer, {1 << 26, 2}, 1, 1, 1 << 28, 0, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        int32_t count = -1;
        EXPECT_EQ(c.status, qvliFindPeaks3x3_32f_C1R(src, c.step, c.roi, 0, &peak, c.capacity, &count, c.norm,
                                                     c.border, c.buffer))
            << "case " << &c - cases;
        EXPECT_EQ(-1, count);
    }
}
