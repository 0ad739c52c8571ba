/*
 * Checks the column filters against results computed here: random kernels against exact sums, then
 * chosen numbers for rounding, saturation and overflow, then buffer sizes and the order of
 * argument checks. The forms take an array of row pointers instead of an image: output row y is
 * the weighted sum of rows[y], rows[y + 1] and so on, so n taps need height + n - 1 pointers. Both
 * expectSums() and column() build such rows and call the form through filter(). The last test
 * chains the row and column pipelines over strips and compares them with the separable filter.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

namespace {

// Calls any form; those for floats have no divisor.
template <class Src, class Dst, class Call>
QvlStatus filter(Call call, const Src* const* rows, Image<Dst>& dst, const std::vector<Src>& taps,
                 int divisor) {
    const QvlSize roi{int(dst.width()), int(dst.height())};
    Buffer buffer(1);  // nothing is kept in it
    // The choice must fall at compile time, because a call with the wrong number of arguments
    // would not compile. The branch not taken is discarded for the given Src.
    if constexpr (std::is_same_v<Src, float>) {
        return call(rows, dst.data(), dst.step(), roi, taps.data(), int(taps.size()), buffer);
    } else {
        return call(rows, dst.data(), dst.step(), roi, taps.data(), int(taps.size()), divisor, buffer);
    }
}

// Compares a form with exact sums over kernels and sizes. round(quotient, taps) makes a result of it. Taps
// and divisor grow up to `gain` times.
template <class Src, class Dst, class Call, class Round>
void expectSums(Call call, int channels, Round round, int gain = 256) {
    Random random(channels);
    for (int size = 1; size <= 9; ++size) {
        // These widths lie on both sides of 4, 8 and 16, so blocks of such lengths occur with and
        // without a remainder.
        for (const int width : {1, 2, 3, 4, 5, 7, 8, 9, 15, 16, 17, 23, 40}) {
            for (const int height : {1, 2, 5}) {
                Image<Src> src(width, 4, channels);
                src.randomise(random, std::is_unsigned_v<Src> ? 0 : -40, 40);
                // Taps and divisor grow by the same factor, so the quotient stays small while the
                // sum behind it outgrows 16 bits: 9 taps of 4 * 256 on elements of 40 add up to
                // 368640.
                const int factor = height == 5 ? gain : 1;
                std::vector<Src> taps(size);
                for (Src& tap : taps) tap = Src(random(std::is_unsigned_v<Src> ? 0 : -3, 4) * factor);
                // Equal ends make kernels of two and three taps symmetric. With four or five taps
                // just the outer pair is sure to match, so kernels that are almost symmetric occur
                // too.
                if (size < 6 && width % 2) taps.back() = taps.front();
                std::vector<const Src*> rows;  // some of them twice, one after the last is not looked at
                // The last output row reads up to rows[height - 1 + size - 1], hence size + height
                // - 1 pointers: 3 taps and 5 rows take 7.
                for (int i = 0; i < size + height - 1; ++i) rows.push_back(&src.at(0, random(0, 3)));
                rows.push_back(nullptr);
                // The divisor is a power of two, 1 to 4 times the factor, so the quotient below is
                // exact in double and a half is really a half when it comes to rounding.
                const int divisor = std::is_same_v<Src, float> ? 1 : factor << random(0, 2);
                Image<Dst> dst(width, height, channels);
                ASSERT_EQ(QVL_OK, filter(call, rows.data(), dst, taps, divisor));
                for (int y = 0; y < height; ++y) {
                    for (int x = 0; x < width * channels; ++x) {
                        double sum = 0;
                        for (int j = 0; j < size; ++j) sum += double(taps[j]) * rows[y + j][x];
                        double expected = round(sum / divisor, size);
                        if constexpr (!std::is_same_v<Dst, float>) {
                            using Limits = std::numeric_limits<Dst>;
                            // With divisor 1 a quotient can reach 9 * 4 * 40 = 1440, beyond both
                            // byte types, so the expected value has to saturate as well. Negative
                            // ones become 0 for unsigned results.
                            expected = std::clamp<double>(expected, Limits::min(), Limits::max());
                        }
                        // The channel index runs over the whole interleaved row, starting from
                        // pixel 0, which matches the plain element index x used on the source
                        // rows.
                        ASSERT_EQ(expected, dst.at(0, y, x))
                            << size << " taps, width " << width << ", divisor " << divisor << ", at " << x
                            << ", " << y;
                    }
                }
            }
        }
    }
}

// Halves go to the even neighbour in the default rounding mode: 2.5 gives 2 and -1.5 gives -2.
double nearest(double v, int) { return std::nearbyint(v); }
// The unsigned 16-bit forms round to nearest with three taps and cut off the fraction with other
// sizes: 5 / 3 gives 2 in the first case and 1 in the second.
double nearestOfThree(double v, int taps) { return taps == 3 ? std::nearbyint(v) : std::trunc(v); }
double same(double v, int) { return v; }
double down(double v, int) { return std::floor(v); }

}  // namespace

TEST(ColumnPipeline, SumsOverEveryKernelAndSize) {
    expectSums<int16_t, int16_t>(qvliFilterColumnPipeline_16s_C1R, 1, nearest);
    expectSums<int16_t, int16_t>(qvliFilterColumnPipeline_16s_C3R, 3, nearest);
    expectSums<int16_t, int8_t>(qvliFilterColumnPipeline_16s8s_C1R, 1, nearest);
    expectSums<int16_t, int8_t>(qvliFilterColumnPipeline_16s8s_C3R, 3, nearest);
    expectSums<int16_t, uint8_t>(qvliFilterColumnPipeline_16s8u_C1R, 1, nearest);
    expectSums<int16_t, uint8_t>(qvliFilterColumnPipeline_16s8u_C3R, 3, nearest);
    expectSums<uint16_t, uint16_t>(qvliFilterColumnPipeline_16u_C1R, 1, nearestOfThree);
    expectSums<uint16_t, uint16_t>(qvliFilterColumnPipeline_16u_C3R, 3, nearestOfThree);
    expectSums<float, float>(qvliFilterColumnPipeline_32f_C1R, 1, same);
    expectSums<float, float>(qvliFilterColumnPipeline_32f_C3R, 3, same);
    // The gain of 1 keeps sums within 1440, where 16-bit arithmetic does not wrap and can be
    // compared with the exact sum. LowFormWraps covers what happens beyond.
    expectSums<int16_t, int16_t>(qvliFilterColumnPipeline_Low_16s_C1R, 1, down, 1);
    expectSums<int16_t, int16_t>(qvliFilterColumnPipeline_Low_16s_C3R, 3, down, 1);
}

namespace {

// One output row from a row of equal elements for each tap; all its elements are the same.
template <class Dst, class Src, class Call>
double column(Call call, std::vector<Src> taps, int divisor, std::vector<Src> column) {
    // 21 is no multiple of 4, 8 or 16, so elements left over after whole blocks are compared with
    // the first one too.
    constexpr int width = 21;
    std::vector<std::vector<Src>> lines;
    std::vector<const Src*> rows;
    for (const Src v : column) lines.emplace_back(width, v);
    // The pointers refer to the storage in lines, which therefore has to live until the call has
    // returned.
    for (const auto& line : lines) rows.push_back(line.data());
    Image<Dst> dst(width, 1);
    EXPECT_EQ(QVL_OK, filter(call, rows.data(), dst, taps, divisor));
    for (int x = 1; x < width; ++x) EXPECT_EQ(dst.at(0, 0), dst.at(x, 0)) << "at " << x;
    return dst.at(0, 0);
}

}  // namespace

TEST(ColumnPipeline, RoundsAndSaturates) {
    const auto shorts = [](std::vector<int16_t> taps, int divisor, std::vector<int16_t> values) {
        return column<int16_t>(qvliFilterColumnPipeline_16s_C1R, taps, divisor, values);
    };
    // 5 / 2 = 2.5 and -3 / 2 = -1.5 both go to the even neighbour. Rounding halves away from zero
    // would give 3 for the first, truncation -1 for the second.
    EXPECT_EQ(2, shorts({1, 0, 0}, 2, {5, 0, 0}));
    EXPECT_EQ(-2, shorts({1, 0, 0}, 2, {-3, 0, 0}));
    // The sum 3 * 32767 * 32767 = 3221028867 exceeds a signed 32-bit integer. It has to saturate
    // and must not come back negative.
    EXPECT_EQ(32767, shorts({32767, 32767, 32767}, 1, {32767, 32767, 32767}));
    // The quotient 32768 is one more than the type can hold.
    EXPECT_EQ(32767, shorts({1}, -1, {-32768}));
    // 1 - 2 + 0 - 4 = -5, and -5 / 3 = -1.67 rounds to -2.
    EXPECT_EQ(-2, shorts({1, 2, 3, 4}, 3, {1, -1, 0, -1}));

    const auto words = [](std::vector<uint16_t> taps, int divisor, std::vector<uint16_t> values) {
        return column<uint16_t>(qvliFilterColumnPipeline_16u_C1R, taps, divisor, values);
    };
    // The same quotient 5 / 3 with three and with four taps shows the two roundings described at
    // nearestOfThree.
    EXPECT_EQ(2, words({1, 1, 1}, 3, {5, 0, 0}));
    EXPECT_EQ(1, words({1, 1, 1, 0}, 3, {5, 0, 0, 0}));
    // 2 * 40000 * 65535 = 5242800000 needs more than 32 bits, yet the quotient is exactly 65535.
    EXPECT_EQ(65535, words({40000, 40000, 0, 0, 0}, 80000, {65535, 65535, 0, 0, 0}));
    // The taps add up to 65537, and 65537 * 65535 = 4294967295 is the largest unsigned 32-bit
    // number. Signed 32-bit sums would break here.
    EXPECT_EQ(65535, words({32767, 3, 32767}, 65537, {65535, 65535, 65535})) << "the sum has 32 bits";
    EXPECT_EQ(0, words({1, 1, 1}, -1, {0, 9, 0}));
}

TEST(ColumnPipeline, HeavyUnsignedSumsAreRoundedOnce) {
    Random random;
    for (const int size : {1, 3, 4, 5, 9, 256, 300}) {
        Image<uint16_t> src(2007, size), dst(2007, 1);
        // The long kernels get nearly the largest taps and pixels: 300 * 65535 * 65535 is about
        // 1.29e12, far over 32 bits.
        src.randomise(random, size > 9 ? 65000 : 0, 65535);
        std::vector<uint16_t> taps;
        std::vector<const uint16_t*> rows;
        int divisor = 0;
        for (int j = 0; j < size; ++j) {
            taps.push_back(uint16_t(size > 9 ? 65535 : random(20000, 65535)));
            rows.push_back(&src.at(0, j));
            // Dividing by the sum of the taps makes the result a weighted mean, which stays in the
            // range of the pixels.
            divisor += taps[j];
        }
        ASSERT_EQ(QVL_OK, filter(qvliFilterColumnPipeline_16u_C1R, rows.data(), dst, taps, divisor));
        for (int x = 0; x < dst.width(); ++x) {
            int64_t sum = 0;
            for (int j = 0; j < size; ++j) sum += int64_t{taps[j]} * rows[j][x];
            // The expected value repeats the arithmetic in single precision: the integer sum is
            // exact, becomes a float in one step and is multiplied by the reciprocal. A true
            // division or a sum gathered in floats can differ in the last place.
            ASSERT_EQ(nearestOfThree(float(sum) * (1 / float(divisor)), size), dst.at(x, 0))
                << size << " taps, at " << x;
        }
    }
}

TEST(ColumnPipeline, SymmetricFloatsAddTheOuterRowsFirst) {
    const auto floats = [](std::vector<float> taps, std::vector<float> values) {
        return column<float>(qvliFilterColumnPipeline_32f_C1R, taps, 1, values);
    };
    // Floats near 1e8 are 8 apart, so 1e8 + 1 is 1e8 again. The 1 survives because the outer rows
    // cancel before it is added.
    EXPECT_EQ(1, floats({1, 1, 1}, {1e8f, 1, -1e8f}));
    // The products are the same as above, but the outer taps differ, so the rows are added in
    // order and the 1 is lost.
    EXPECT_EQ(0, floats({1, 1, 2}, {1e8f, 1, -5e7f}));
    EXPECT_EQ(3, floats({1, 1, 1, 1, 1}, {1e8f, 1, 1, 1, -1e8f}));
    // Without equal outer taps one of the three ones is lost beside 1e8; the symmetric kernel
    // above keeps them all.
    EXPECT_EQ(2, floats({1, 1, 1, 1, 2}, {1e8f, 1, 1, 1, -5e7f}));
}

TEST(ColumnPipeline, LowFormWraps) {
    const auto low = [](std::vector<int16_t> taps, int divisor, std::vector<int16_t> values) {
        return column<int16_t>(qvliFilterColumnPipeline_Low_16s_C1R, taps, divisor, values);
    };
    // 60000 wraps to 60000 - 65536 = -5536. The next line shows that this comes before the
    // division: -5536 / 2 = -2768, where the true quotient is 30000.
    EXPECT_EQ(-5536, low({1, 1, 1}, 1, {20000, 20000, 20000}));
    EXPECT_EQ(-2768, low({1, 1, 1}, 2, {20000, 20000, 20000}));
    // Even an exact quotient of 1 may come out as 0, and -1 as -1. This agrees with a reciprocal a
    // little below 1 / 3 whose product is rounded down.
    EXPECT_EQ(0, low({1, 1, 1}, 3, {1, 1, 1}));
    EXPECT_EQ(-1, low({1, 1, 1}, 3, {-1, -1, -1}));
    EXPECT_EQ(-1, low({1, 2, 3, 2, 1}, 16, {-1, 0, 0, 0, 0}));
    EXPECT_EQ(32767, low({1}, -1, {-32768}));
    // The exact quotient is almost -2, but the result for so large a divisor is 0.
    EXPECT_EQ(0, low({1}, 16385, {-32768}));
}

TEST(ColumnPipeline, ReportsTheSizesOfItsBuffers) {
    // The expected sizes are for rows of 5 and 9 pixels. The 16u and 32f forms ask for 32 bytes at
    // both widths, the others for more as the row grows.
    const struct {
        decltype(&qvliFilterColumnPipelineGetBufferSize_16s_C1R) query;
        int32_t width5, width9;
    } cases[] = {
        {qvliFilterColumnPipelineGetBufferSize_16s_C1R, 160, 208},
        {qvliFilterColumnPipelineGetBufferSize_16s_C3R, 352, 496},
        {qvliFilterColumnPipelineGetBufferSize_16s8s_C1R, 160, 208},
        {qvliFilterColumnPipelineGetBufferSize_16s8s_C3R, 352, 496},
        {qvliFilterColumnPipelineGetBufferSize_16s8u_C1R, 160, 208},
        {qvliFilterColumnPipelineGetBufferSize_16s8u_C3R, 352, 496},
        {qvliFilterColumnPipelineGetBufferSize_16u_C1R, 32, 32},
        {qvliFilterColumnPipelineGetBufferSize_16u_C3R, 32, 32},
        {qvliFilterColumnPipelineGetBufferSize_32f_C1R, 32, 32},
        {qvliFilterColumnPipelineGetBufferSize_32f_C3R, 32, 32},
        {qvliFilterColumnPipelineGetBufferSize_Low_16s_C1R, 160, 256},
        {qvliFilterColumnPipelineGetBufferSize_Low_16s_C3R, 352, 640},
    };
    for (const auto& c : cases) {
        int32_t size = 7;
        EXPECT_EQ(QVL_ERR_NULL_PTR, c.query({0, 1}, 1, nullptr));
        EXPECT_EQ(QVL_ERR_SIZE, c.query({5, 1}, 0, &size));
        EXPECT_EQ(7, size);
        EXPECT_EQ(QVL_OK, c.query({5, 1}, 3, &size));
        EXPECT_EQ(c.width5, size);
        EXPECT_EQ(QVL_OK, c.query({9, 70}, 8, &size));
        EXPECT_EQ(c.width9, size);
    }
    int32_t size = 7;
    // A row of 2^30 pixels with three channels of two bytes takes 6 GiB, which an int32_t cannot
    // express. The output keeps its old value.
    EXPECT_EQ(QVL_ERR_SIZE, qvliFilterColumnPipelineGetBufferSize_16s_C3R({1 << 30, 1}, 3, &size));
    EXPECT_EQ(7, size);
}

TEST(ColumnPipeline, FirstFailureDecides) {
    int16_t p[32] = {};
    uint8_t buffer[1];
    // The third pointer is null, so a case fails on it when height + size - 1 is at least 3. With
    // size 0 a height of 4 reaches it, while a height of 3 does not and gets as far as the kernel
    // size.
    const int16_t* const rows[] = {p, p, nullptr};
    // Most cases hold several errors at once, and the status tells which check comes first: taps,
    // roi, rows, kernel size, step, alignment of the step, buffer, divisor. Five elements need a
    // step of 10 bytes, so 9 is too small and 11 is odd.
    const struct {
        const int16_t* taps;
        QvlSize roi;
        int size, step;
        uint8_t* buffer;
        int divisor;
        QvlStatus status;
    } cases[] = {
        {nullptr, {0, 1}, 0, 0, nullptr, 0, QVL_ERR_NULL_PTR},
        {p, {0, 3}, 1, 0, nullptr, 0, QVL_ERR_SIZE},
        {p, {5, 4}, 0, 0, nullptr, 0, QVL_ERR_NULL_PTR},  // a row, even without a kernel
        {p, {5, 3}, 0, 0, nullptr, 0, QVL_ERR_SIZE},
        {p, {5, 1}, INT32_MIN, 0, nullptr, 0, QVL_ERR_SIZE},
        {p, {5, 2}, 1, 9, nullptr, 0, QVL_ERR_STEP},
        {p, {0x7FFFFFFF, 2}, 1, 10, nullptr, 0, QVL_ERR_STEP},
        {p, {5, 2}, 1, 11, nullptr, 0, QVL_ERR_STEP_ALIGN},
        {p, {5, 2}, 1, 10, nullptr, 0, QVL_ERR_NULL_PTR},
        {p, {5, 2}, 1, 10, buffer, 0, QVL_ERR_BAD_ARG},
        {p, {5, 2}, 1, 10, buffer, -1, QVL_OK},
    };
    int16_t dst[16];
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliFilterColumnPipeline_16s_C1R(rows, dst, c.step, c.roi, c.taps, c.size,
                                                             c.divisor, c.buffer));
    }
}

// What the two pipelines are for: an image filtered strip by strip through a few rows.
TEST(ColumnPipeline, StripsGiveTheSeparableFilter) {
    constexpr int strip = 4;
    const int16_t taps[] = {1, -2, 3, 4, 1}, down[] = {2, 1, -1};
    Random random;
    Image<uint8_t> src(50, 18);
    src.randomise(random, 0, 255);
    // The strip of 4 rows needs one more above and one below for the three vertical taps, hence
    // strip + 2 rows in kept.
    Image<int16_t> dst(50, 18), whole(50, 18), kept(50, strip + 2);
    Buffer buffer(1000), spec(200), filterBuffer(10000);

    for (int top = 0; top < 18; top += strip) {
        const int height = std::min(strip, 18 - top);
        // Rows outside the image are not filtered: the first strip makes rows 0 to 4, the last
        // one, with top 16 and height 2, rows 15 to 17.
        const int first = std::max(top - 1, 0), last = std::min(top + height, 17);
        std::vector<int16_t*> made;
        for (int y = first; y <= last; ++y) made.push_back(&kept.at(0, y - first));
        ASSERT_EQ(QVL_OK, qvliFilterRowBorderPipeline_8u16s_C1R(&src.at(0, first), src.step(), made.data(),
                                                                {50, last - first + 1}, taps, 5, 2,
                                                                QVL_BORDER_REPLICATE, 0, 1, buffer));
        std::vector<const int16_t*> rows;
        // Clamping repeats the pointer of the edge row, which replicates the border vertically
        // without copying pixels. The last strip asks for rows 15 to 18 and gets row 17 twice.
        for (int y = top - 1; y <= top + height; ++y)
            rows.push_back(made[std::clamp(y, first, last) - first]);
        ASSERT_EQ(QVL_OK, qvliFilterColumnPipeline_16s_C1R(rows.data(), &dst.at(0, top), dst.step(),
                                                           {50, height}, down, 3, 1, buffer));
    }

    // The reference filters the whole image in one call with the same taps and the same border, so
    // the results must agree exactly, also where strips meet.
    ASSERT_EQ(QVL_OK, qvliFilterSeparableInit_16s(taps, down, {5, 3}, 1, 0, QVL_8U, 1, spec));
    ASSERT_EQ(QVL_OK, qvliFilterSeparable_8u16s_C1R(src.data(), src.step(), whole.data(), whole.step(),
                                                    src.size(), QVL_BORDER_REPLICATE, 0, spec, filterBuffer));
    for (int y = 0; y < 18; ++y) {
        for (int x = 0; x < 50; ++x) ASSERT_EQ(whole.at(x, y), dst.at(x, y)) << x << ", " << y;
    }
}
