/*
 * Checks the integral image functions against sums worked out pixel by pixel. Integer and double
 * elements are compared with the start value plus a direct sum, while a float element is derived
 * from the output rows above it, because its rounding depends on them. Functions with an 8-bit
 * source go through expectSums or expectSumsAndSquares, which run them on sources of many widths
 * and hand the output to expectIntegral. Separate tests cover float sources, a row whose sums
 * outgrow 32-bit integers, and the order in which bad arguments are reported.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <limits>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

namespace {

enum Shape { upright = 1, tilted = 2 };  // and the number of extra rows and columns

// The column just past the right edge counts as 0, which nextFloat relies on when x equals the
// width.
int64_t term(const Image<uint8_t>& src, int64_t x, int64_t y, bool squared) {
    const int64_t pixel = x < src.width() ? src.at(x, y) : 0;
    return squared ? pixel * pixel : pixel;
}

// The sum of the pixels that belong to element (x, y).
int64_t directSum(const Image<uint8_t>& src, Shape shape, int64_t x, int64_t y, bool squared) {
    int64_t sum = 0;
    for (int64_t j = 0; j < src.height(); ++j) {
        for (int64_t i = 0; i < src.width(); ++i) {
            // Source row j adds up to 2 * (y - j - 1) columns around x: for y = 2, row 0 gives
            // pixels x - 1 and x, and for y = 3 it gives x - 2 to x + 1. From j = y - 1 on the
            // right side is negative and nothing is added. A pixel in column 0 counts only when y
            // - x - j is odd, so element (0, 2) leaves out pixel (0, 0), but (1, 2) and (0, 3)
            // include it.
            const bool inCone =
                std::abs(2 * x - 2 * i - 1) <= 2 * y - 2 * j - 3 && (i > 0 || (y - x - j) % 2 != 0);
            if (shape == tilted ? inCone : i < x && j < y) sum += term(src, i, j, squared);
        }
    }
    return sum;
}

// What a float element must be, given the rows above it.
float nextFloat(const Image<uint8_t>& src, Shape shape, const Image<float>& dst, int64_t x, int64_t y,
                float val) {
    // The first row, or the first two when tilted, hold no pixels. Returning here also keeps the
    // reads of rows y - 1 and y - 2 inside dst.
    if (y < shape) return val;
    if (shape == upright) {
        return x == 0 ? val
                      : dst.at(x, y - 1) + float(directSum(src, shape, x, y, false) -
                                                 directSum(src, shape, x, y - 1, false));
    }
    if (x == 0) return dst.at(1, y - 1);
    if (x == src.width() + 1) return dst.at(x - 1, y - 1);
    // Everything is added in double and rounded to float once, at the end. Adding in float could
    // round at each step and end in a different last bit.
    const double left = double(term(src, x - 1, y - 2, false)), right = double(term(src, x, y - 2, false));
    return float(((left + dst.at(x + 1, y - 1)) + (double(dst.at(x - 1, y - 1)) - dst.at(x, y - 2))) + right);
}

// Integers wrap from here, floats must round, and doubles stay exact where floats would not.
template <class T>
constexpr T start = std::is_same_v<T, int32_t> ? T(std::numeric_limits<int32_t>::max() - 300)
                    : std::is_same_v<T, float> ? T(33'554'000)
                                               : T(1e12 + 0.5);

// Goes from the top row down, so the elements that nextFloat reads from dst have already been
// compared themselves. A mismatch ends only this call, and the caller's loop goes on with the next
// source.
template <class T>
void expectIntegral(const Image<uint8_t>& src, Shape shape, const Image<T>& dst, bool squared, T val) {
    for (int64_t y = 0; y < dst.height(); ++y) {
        for (int64_t x = 0; x < dst.width(); ++x) {
            T expected;
            if constexpr (std::is_same_v<T, float>) {
                expected = nextFloat(src, shape, dst, x, y, val);
            } else {
                // For int32_t the sum is formed in 64 bits and then cut to 32, so the start value
                // 2147483347 plus 301 becomes -2147483648.
                expected = T(val + directSum(src, shape, x, y, squared));
            }
            ASSERT_EQ(expected, dst.at(x, y)) << x << ", " << y << " at width " << src.width();
        }
    }
}

// Heights go from 1 to 7 along with the width: width 13 has 7 rows, width 14 has 1.
template <class Test>
void forEachSource(Test test) {
    Random random;
    for (int width = 1; width <= 41; ++width) {
        Image<uint8_t> src(width, 1 + width % 7);
        test(src.randomise(random, width % 3 ? 0 : 250, 255));
    }
}

// Sum selects both the start value and the way of checking, so it must be the element type that
// integral writes.
template <class Sum, class Call>
void expectSums(Call integral, Shape shape) {
    forEachSource([&](const Image<uint8_t>& src) {
        Image<Sum> dst(src.width() + shape, src.height() + shape);
        ASSERT_EQ(QVL_OK, integral(src.data(), src.step(), dst.data(), dst.step(), src.size(), start<Sum>));
        expectIntegral(src, shape, dst, false, start<Sum>);
    });
}

template <class Sum, class Sqr, class Call>
void expectSumsAndSquares(Call integral, Shape shape) {
    forEachSource([&](const Image<uint8_t>& src) {
        Image<Sum> dst(src.width() + shape, src.height() + shape);
        Image<Sqr> sqr(dst.width(), dst.height());
        // The squares start 7 lower, so that mixing up the two start values shows even where both
        // outputs are int32_t.
        ASSERT_EQ(QVL_OK, integral(src.data(), src.step(), dst.data(), dst.step(), sqr.data(), sqr.step(),
                                   src.size(), start<Sum>, start<Sqr> - 7));
        expectIntegral(src, shape, dst, false, start<Sum>);
        expectIntegral(src, shape, sqr, true, start<Sqr> - 7);
    });
}

}  // namespace

TEST(Integral, Upright) {
    expectSums<int32_t>(qvliIntegral_8u32s_C1R, upright);
    expectSums<float>(qvliIntegral_8u32f_C1R, upright);
    expectSumsAndSquares<int32_t, int32_t>(qvliSqrIntegral_8u32s_C1R, upright);
    expectSumsAndSquares<int32_t, double>(qvliSqrIntegral_8u32s64f_C1R, upright);
    expectSumsAndSquares<float, double>(qvliSqrIntegral_8u32f64f_C1R, upright);
}

TEST(Integral, Tilted) {
    expectSums<int32_t>(qvliTiltedIntegral_8u32s_C1R, tilted);
    expectSums<float>(qvliTiltedIntegral_8u32f_C1R, tilted);
    expectSumsAndSquares<int32_t, int32_t>(qvliTiltedSqrIntegral_8u32s_C1R, tilted);
    expectSumsAndSquares<int32_t, double>(qvliTiltedSqrIntegral_8u32s64f_C1R, tilted);
    expectSumsAndSquares<float, double>(qvliTiltedSqrIntegral_8u32f64f_C1R, tilted);
}

TEST(Integral, FloatSourceKeepsARunningSum) {
    Random random;
    for (int height = 1; height <= 9; ++height) {
        Image<float> src(13, height), dst(14, height + 1);
        // Sevenths rarely fit a float exactly, so the order of the additions shows in the result.
        src.assign([&](int64_t, int64_t, int64_t) { return float(random(-9999, 9999)) / 7; });
        ASSERT_EQ(QVL_OK, qvliIntegral_32f_C1R(src.data(), src.step(), dst.data(), dst.step(), src.size()));
        for (int y = 0; y <= height; ++y) {
            float rowSum = 0;
            for (int x = 0; x <= 13; ++x) {
                const bool edge = x == 0 || y == 0;
                // The row is summed in float from the left, and only then added to the element
                // above.
                if (!edge) rowSum += src.at(x - 1, y - 1);
                ASSERT_EQ(edge ? 0 : dst.at(x, y - 1) + rowSum, dst.at(x, y)) << x << ", " << y;
            }
        }
    }
}

TEST(Integral, RowSumsStayExactBeyond31Bits) {
    // At 255 a pixel, the sum passes the int32_t maximum after 8421505 pixels and the sum of
    // squares after 33026.
    const int32_t width = 8'430'000;
    const std::vector<uint8_t> src(width, 255);
    std::vector<float> dst(2 * (width + 1));
    std::vector<double> sqr(dst.size());
    ASSERT_EQ(QVL_OK, qvliSqrIntegral_8u32f64f_C1R(src.data(), width, dst.data(), 4 * (width + 1), sqr.data(),
                                                   8 * (width + 1), {width, 1}, 0, 0));
    int64_t wrong = 0;
    // x has 64 bits so that neither product overflows. Mismatches are counted and reported once,
    // not per element.
    for (int64_t x = 0; x <= width; ++x) {
        wrong += dst[width + 1 + x] != float(255 * x) || sqr[width + 1 + x] != double(255 * 255 * x);
    }
    EXPECT_EQ(0, wrong);
}

TEST(Integral, FirstFailureDecides) {
    const uint8_t src[8] = {};
    int32_t dst[32];
    double sqr[32];
    const int32_t most = std::numeric_limits<int32_t>::max();
    // At width 3 an upright row needs steps of 16 and 32 bytes, a tilted one 20 and 40. Short
    // steps are reported before misaligned ones: with 21 and 24 the second is too short, and that
    // decides.
    const struct {
        double* sqr;
        int32_t srcStep, dstStep, sqrStep;
        QvlSize roi;
        QvlStatus upright, tilted;
    } cases[] = {
        {nullptr, 0, 0, 0, {0, 1}, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},
        {sqr, 0, 0, 0, {3, 0}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {sqr, 2, 20, 40, {3, 1}, QVL_ERR_STEP, QVL_ERR_STEP},
        {sqr, 3, 21, 24, {3, 1}, QVL_ERR_STEP, QVL_ERR_STEP},
        {sqr, 3, 12, 40, {3, 1}, QVL_ERR_STEP, QVL_ERR_STEP},
        {sqr, 3, 16, 40, {3, 1}, QVL_OK, QVL_ERR_STEP},
        {sqr, 3, 20, 32, {3, 1}, QVL_OK, QVL_ERR_STEP},
        {sqr, 3, 22, 40, {3, 1}, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP_ALIGN},
        {sqr, 3, 20, 44, {3, 1}, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP_ALIGN},
        {sqr, 3, 20, 40, {3, 1}, QVL_OK, QVL_OK},
        {sqr, most, 16, 16, {most, 1}, QVL_ERR_STEP, QVL_ERR_STEP},  // width + 1 must not wrap
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.upright, qvliSqrIntegral_8u32s64f_C1R(src, c.srcStep, dst, c.dstStep, c.sqr, c.sqrStep,
                                                          c.roi, 0, 0));
        EXPECT_EQ(c.tilted, qvliTiltedSqrIntegral_8u32s64f_C1R(src, c.srcStep, dst, c.dstStep, c.sqr,
                                                               c.sqrStep, c.roi, 0, 0));
    }
    float floats[16] = {};
    // Three floats take 12 bytes: 8 is too short, while 13 is long enough but no multiple of 4.
    EXPECT_EQ(QVL_ERR_STEP, qvliIntegral_32f_C1R(floats, 8, floats + 4, 16, {3, 1}));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, qvliIntegral_32f_C1R(floats, 13, floats + 4, 16, {3, 1}));
}
