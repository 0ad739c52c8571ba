/*
 * Checks the standard deviation within a rectangle, upright and tilted, in three forms that differ
 * in the types of their integrals and results. Deviations builds the integrals with the library's
 * own functions and runs the forms on them. momentsOf gathers the same pixels directly, and
 * expectedOf turns those moments into results with the rounding of each form. The tests compare
 * both paths exactly, then try a large image, extreme scale factors, hand-made integrals and bad
 * arguments.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

namespace {

constexpr int32_t most = std::numeric_limits<int32_t>::max(), least = std::numeric_limits<int32_t>::min();

// The results of the three forms of one shape. The integer integrals start where they wrap.
struct Deviations {
    Image<float> ofFloats, ofIntegers;
    Image<int32_t> scaled;

    // Uses EXPECT because the ASSERT macros return from the function, which a constructor does not
    // allow.
    Deviations(const Image<uint8_t>& src, bool tilted, QvlSize roi, QvlRect rect, int32_t scaleFactor)
        : ofFloats(roi.width, roi.height), ofIntegers(roi.width, roi.height), scaled(roi.width, roi.height) {
        // An upright integral has one row and one column more than the image, a tilted one two of
        // each.
        const int64_t width = src.width() + 1 + tilted, height = src.height() + 1 + tilted;
        // Tilted forms ask for longer rows than they read.
        const int64_t columns = tilted ? 2 * width : width;
        Image<float> sum32f(columns, height);
        Image<int32_t> sum32s(columns, height), sqr32s(columns, height);
        Image<double> sqr64f(columns, height);
        EXPECT_EQ(QVL_OK, (tilted ? qvliTiltedSqrIntegral_8u32f64f_C1R : qvliSqrIntegral_8u32f64f_C1R)(
                              src.data(), src.step(), sum32f.data(), sum32f.step(), sqr64f.data(),
                              sqr64f.step(), src.size(), 0, 0));
        // Once a sum passes 999 the integral wraps. The sum in a rectangle adds two corners and
        // subtracts two, so the start value cancels and the result is right modulo 2^32.
        EXPECT_EQ(QVL_OK, (tilted ? qvliTiltedSqrIntegral_8u32s_C1R : qvliSqrIntegral_8u32s_C1R)(
                              src.data(), src.step(), sum32s.data(), sum32s.step(), sqr32s.data(),
                              sqr32s.step(), src.size(), most - 999, most - 99999));

        EXPECT_EQ(QVL_OK, (tilted ? qvliTiltedRectStdDev_32f_C1R : qvliRectStdDev_32f_C1R)(
                              sum32f.data(), sum32f.step(), sqr64f.data(), sqr64f.step(), ofFloats.data(),
                              ofFloats.step(), roi, rect));
        // This form mixes the two sets: the wrapping 32-bit sums with the squares in double, which
        // start at 0.
        EXPECT_EQ(QVL_OK, (tilted ? qvliTiltedRectStdDev_32s32f_C1R : qvliRectStdDev_32s32f_C1R)(
                              sum32s.data(), sum32s.step(), sqr64f.data(), sqr64f.step(), ofIntegers.data(),
                              ofIntegers.step(), roi, rect));
        EXPECT_EQ(QVL_OK, (tilted ? qvliTiltedRectStdDev_32s_C1RSfs : qvliRectStdDev_32s_C1RSfs)(
                              sum32s.data(), sum32s.step(), sqr32s.data(), sqr32s.step(), scaled.data(),
                              scaled.step(), roi, rect, scaleFactor));
    }
};

struct Moments {
    double n = 0, sum = 0, squares = 0;
};

// From the pixels. Each unit of a tilted rectangle covers two of them, side by side.
Moments momentsOf(const Image<uint8_t>& src, bool tilted, QvlRect rect, int i, int j) {
    Moments m;
    for (int v = rect.y; v < rect.y + rect.height; ++v) {
        for (int u = rect.x; u < rect.x + rect.width; ++u) {
            for (int left = 0; left <= tilted; ++left) {
                // A step in u moves right and down, a step in v left and down. A tilted rectangle
                // of w x h units therefore holds 2 * w * h pixels.
                const double pixel = tilted ? src.at(i + u - v - left, j + u + v) : src.at(i + u, j + v);
                m = {m.n + 1, m.sum + pixel, m.squares + pixel * pixel};
            }
        }
    }
    return m;
}

struct Expected {
    float ofFloats, ofIntegers;
    double unscaled;
};

Expected expectedOf(Moments m, bool tilted) {
    // A variance that rounding made negative, or a NaN, fails the comparison and gives 0. The root
    // is taken in the type of the argument, so float and double calls round differently.
    const auto root = [](auto variance) { return variance > 0 ? std::sqrt(variance) : 0; };
    // The order and type of each operation below matter because the results are compared for
    // equality: sum * inverse and sum / n may differ in the last bit.
    const float n = float(m.n), sum = float(m.sum), squares = float(m.squares), inverse = 1 / n;
    const double mean64 = m.sum * (1 / m.n), meanSquare64 = m.squares * (1 / m.n);
    const float mean32 = sum * inverse, meanSquare32 = squares * inverse;
    const float ofFloats = root(float(meanSquare64 - mean64 * mean64));
    if (tilted) {
        // The float mean is squared in double here, whereas the upright scaled form squares it in
        // float.
        const double squaredMean = double(mean32) * mean32;
        return {ofFloats, root(float(meanSquare64 - squaredMean)), root(float(meanSquare32 - squaredMean))};
    }
    return {ofFloats, root(squares / n - (sum / n) * (sum / n)),
            root(double(meanSquare32 - mean32 * mean32))};
}

}  // namespace

TEST(RectStdDev, EachFormEqualsItsFormulaAndThePixels) {
    Random random;
    for (int trial = 0; trial < 80; ++trial) {
        const bool tilted = trial % 2;
        // The width grows from 1 to 20, and each width is met by two upright and two tilted
        // trials.
        const QvlSize roi{1 + trial / 4, 3};
        QvlRect rect{int(random(0, 3)), int(random(0, 3)), int(random(1, 7)), int(random(1, 7))};
        // Sums of squares beyond 2^24 show where they are rounded.
        if (trial % 7 == 0) rect = {1, 0, 19, 23};
        // The leftmost pixel lies at column x - y - height, which is the x first drawn and so
        // never negative.
        if (tilted) rect.x += rect.y + rect.height;  // the left corner reaches column 0 at most
        // The image ends exactly at the last pixel that a rectangle of the ROI covers. Tilted
        // rectangles also go down as u grows, hence the extra rows.
        Image<uint8_t> src(roi.width + rect.x + rect.width - 1,
                           roi.height + rect.y + rect.height - 1 + (tilted ? rect.x + rect.width - 1 : 0));
        // Every third trial uses only 254 and 255. Their variance is a small difference of large
        // numbers, where rounding shows most. The 437 pixels of the large upright rectangle then
        // have squares of at least 437 * 64516 = 28193492, beyond 2^24.
        src.randomise(random, trial % 3 ? 0 : 254, 255);
        // Factor -23 multiplies by 2^23 and brings the low bits of the deviation into the integer.
        // The greatest deviation, 127.5, becomes 1069547520 and still fits.
        const int32_t scaleFactor = trial % 5 ? -23 : 1;
        const Deviations actual(src, tilted, roi, rect, scaleFactor);
        for (int y = 0; y < roi.height; ++y) {
            for (int x = 0; x < roi.width; ++x) {
                const Moments m = momentsOf(src, tilted, rect, x, y);
                const Expected expected = expectedOf(m, tilted);
                ASSERT_EQ(expected.ofFloats, actual.ofFloats.at(x, y)) << trial;
                ASSERT_EQ(expected.ofIntegers, actual.ofIntegers.at(x, y)) << trial;
                ASSERT_EQ(int32_t(std::ldexp(expected.unscaled, -scaleFactor) + 0.5), actual.scaled.at(x, y))
                    << trial;
                // The products are whole numbers that a double holds exactly, so this variance is
                // rounded only by the division. It ties the formulas of expectedOf to the true
                // value, not just to the functions.
                const double variance = (m.n * m.squares - m.sum * m.sum) / (m.n * m.n);
                for (const double deviation :
                     {double(expected.ofFloats), double(expected.ofIntegers), expected.unscaled}) {
                    // Near 65025, the greatest mean square, floats lie 1/256 apart, so 0.03 allows
                    // an error of about seven such steps.
                    ASSERT_NEAR(variance, deviation * deviation, 0.03) << trial;
                }
            }
        }
    }
}

TEST(RectStdDev, ErrorDoesNotGrowWithThePosition) {
    Image<uint8_t> src(1000, 1000);
    src.assign([](int64_t, int64_t, int64_t) { return uint8_t{200}; });
    // 981 + 20 - 1 = 1000, so the last window ends at the edge of the image. Its pixels are equal,
    // so any deviation above 0 is error.
    const Deviations actual(src, false, {981, 981}, {0, 0, 20, 20}, 0);
    float largest = 0;
    for (int y = 0; y < 981; ++y) {
        for (int x = 0; x < 981; ++x) largest = std::max(largest, actual.ofIntegers.at(x, y));
    }
    EXPECT_LT(largest, 0.1f);
}

TEST(RectStdDev, AnyScaleFactorRoundsHalfUpAndSaturates) {
    // Both shapes see the pixels 0 and 5 from x = 0 and two equal ones from the others.
    Image<uint8_t> src(8, 2);
    src.assign([](int64_t x, int64_t, int64_t) { return uint8_t(x == 0 ? 0 : 5); });
    // The deviation of 0 and 5 is 2.5. Factor 0 rounds it up to 3, factor 1 gives 1.25 and so 1,
    // and factor -29 gives 5 * 2^28, which still fits, while -30 saturates. The negative of least
    // does not fit into 32 bits.
    const std::pair<int32_t, int32_t> cases[] = {{0, 3},         {1, 1},      {-2, 10},
                                                 {-29, 5 << 28}, {-30, most}, {-200, most},
                                                 {least, most},  {200, 0},    {most, 0}};
    for (const bool tilted : {false, true}) {
        for (const auto& c : cases) {
            const Deviations actual(src, tilted, {5, 1}, tilted ? QvlRect{1, 0, 1, 1} : QvlRect{0, 0, 2, 1},
                                    c.first);
            EXPECT_EQ(c.second, actual.scaled.at(0, 0)) << c.first;
            EXPECT_EQ(0, actual.scaled.at(1, 0)) << c.first;
        }
    }
}

TEST(RectStdDev, NanGivesZeroAndTiltedCornersMayLieLeftOfThePointer) {
    float sum[3][4] = {}, dst = -1;
    double sqr[3][4] = {};
    // The left corner of the tilted unit rectangle lies one element before the pointer passed, and
    // it is subtracted: 8 over 2 pixels is 4, whose root is 2.
    sqr[1][0] = -8;
    ASSERT_EQ(QVL_OK,
              qvliTiltedRectStdDev_32f_C1R(&sum[0][1], 16, &sqr[0][1], 32, &dst, 4, {1, 1}, {0, 0, 1, 1}));
    EXPECT_EQ(2, dst);
    sum[0][0] = NAN;
    ASSERT_EQ(QVL_OK, qvliRectStdDev_32f_C1R(sum[0], 16, sqr[0], 32, &dst, 4, {1, 1}, {0, 0, 1, 1}));
    EXPECT_EQ(0, dst);
}

TEST(RectStdDev, FirstFailureDecides) {
    const int32_t src[64] = {};
    const double sqr[64] = {};
    float dst[2];
    const QvlRect rect{2, 1, 1, 1};  // rows of 5 elements, tilted of 6
    // The 5 upright elements take 20 bytes of sums and 40 of squares, the 6 tilted ones 24 and 48,
    // so steps 20 and 40 pass only upright. The ROI is checked before the steps, the steps before
    // their alignment, and the sides of the rectangle last.
    const struct {
        const double* sqr;
        int32_t srcStep, sqrStep, dstStep, width;
        QvlRect rect;
        QvlStatus upright, tilted;
    } cases[] = {
        {nullptr, 0, 0, 0, 0, rect, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},
        {sqr, 0, 0, 0, 0, rect, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {sqr, 16, 48, 8, 2, rect, QVL_ERR_STEP, QVL_ERR_STEP},
        {sqr, 25, 48, 4, 2, rect, QVL_ERR_STEP, QVL_ERR_STEP},
        {sqr, 20, 48, 8, 2, rect, QVL_OK, QVL_ERR_STEP},
        {sqr, 24, 40, 8, 2, rect, QVL_OK, QVL_ERR_STEP},
        {sqr, 24, 48, 8, 2, rect, QVL_OK, QVL_OK},
        {sqr, 24, 52, 8, 2, {2, 1, 0, 1}, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP_ALIGN},
        {sqr, 25, 48, 8, 2, rect, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP_ALIGN},
        {sqr, 24, 48, 9, 2, rect, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP_ALIGN},
        {sqr, 24, 48, 8, 2, {-1, 1, 1, 1}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {sqr, 24, 48, 8, 2, {2, -1, 1, 1}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {sqr, 24, 48, 8, 2, {2, 1, 0, 1}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {sqr, 24, 48, 8, 2, {2, 1, 1, 0}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {sqr, 24, 48, 8, 2, {most, 0, most, 1}, QVL_ERR_STEP, QVL_ERR_STEP},  // the row length must not wrap
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.upright, qvliRectStdDev_32s32f_C1R(src, c.srcStep, c.sqr, c.sqrStep, dst, c.dstStep,
                                                       {c.width, 1}, c.rect));
        EXPECT_EQ(c.tilted, qvliTiltedRectStdDev_32s32f_C1R(src, c.srcStep, c.sqr, c.sqrStep, dst, c.dstStep,
                                                            {c.width, 1}, c.rect));
    }
}
