/*
 * Compares the row filters with sums computed exactly in double precision, then pins down their
 * rounding, saturation, wrapping, buffer sizes and order of argument checks by worked numbers. The
 * sweep asks a form for its buffer size, calls it through an adapter that evens out the
 * signatures, and compares each result with the exact quotient. Expected rounding depends on the
 * pixel's place: the middle of a row, where the whole kernel fits, can round differently from the
 * ends, and each form passes in its own rule for where that middle lies. The later tests filter
 * rows of equal pixels, so a row's expected results shrink to a few runs.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "qvlcv.h"
#include "support/correlate.h"

using namespace qvl::test;

namespace {

// Half open: `from` belongs to the range and `to` does not, so the default {0, 0} stands for a row
// without a middle.
struct Range {
    int from, to;
};
struct Kernel {
    int size, anchor;
    // Counts the positions at which all taps fall inside the row: 3 taps on 12 pixels give 10. A
    // kernel longer than the row gives 0, not a negative count.
    int inner(int width) const { return std::max(width - size + 1, 0); }
    bool isThreeOrFive() const { return size == 3 || size == 5; }
};

// The arguments of all forms alike: border values by pointer, a divisor.
template <int C, class Call>
auto uniform(Call call) {
    // The type of `src` selects the signature, since the float forms take no divisor. It has to be
    // exactly const float*, which is why callers cast the data pointer to const first.
    return [=](auto src, int step, auto dst, QvlSize roi, auto taps, Kernel k, QvlBorderType border,
               auto value, int divisor, uint8_t* buffer) {
        const auto run = [&](auto borderValue) {
            if constexpr (std::is_same_v<decltype(src), const float*>) {
                return call(src, step, dst, roi, taps, k.size, k.anchor, border, borderValue, buffer);
            } else {
                return call(src, step, dst, roi, taps, k.size, k.anchor, border, borderValue, divisor,
                            buffer);
            }
        };
        // One channel takes its border value as a number, several channels take a pointer to one
        // value per channel.
        if constexpr (C == 1) {
            return run(*value);
        } else {
            return run(value);
        }
    };
}

// Works out one result before division by walking the taps from x - anchor rightwards. Tap t meets
// pixel x - anchor + t, or the pixel that the border rule puts in its place, or the constant value
// where borderSource yields no position.
template <class T, class Tap>
double sumAt(const Image<T>& src, int x, int y, int c, Kernel k, const std::vector<Tap>& taps,
             QvlBorderType border, const T* value) {
    // Sides in memory count as far as the kernel itself reaches.
    const int width = int(src.width()), left = k.anchor, right = k.size - 1 - k.anchor;
    double sum = 0;
    for (int t = 0; t < k.size; ++t) {
        // The low four bits name the kind of border, 0x40 and 0x80 mark the left and right sides
        // as present in memory. A flag counts only if taps reach past that side: with anchor 0
        // nothing does on the left, so 0x40 is dropped.
        const auto s =
            borderSource(x - k.anchor + t, width, border & 15, left && border & 0x40, right && border & 0x80);
        // The clamp keeps reads within the pixels that the kernel can touch from inside the row: 5
        // taps with anchor 1 reach from -1 to width + 2.
        sum += double(taps[t]) *
               (s ? src.at(std::clamp<int64_t>(*s, -left, width - 1 + right), y, c) : value[c]);
    }
    return sum;
}

// The buffer size is asked for with a single pixel and the buffer then used for rows of up to 40,
// so the sweep relies on a size that does not grow with the image.
constexpr QvlSize anySize{1, 1};

// Compares a form with exact sums over kernels, anchors, widths and borders. `round` turns an exact quotient
// into a result, told whether it belongs to the middle of the row. Taps and divisor grow up to `gain` times.
template <class Tap, class Src, class Dst, int C, class Size, class Call, class Middle, class Round>
void expectSums(Size bufferSize, Call call, Middle middleOf, Round round, int gain = 256) {
    Random random(C);
    const std::vector<QvlBorderType> borders = filterBorders();
    const int lowest = std::is_unsigned_v<Src> ? 0 : -40, lowestTap = std::is_unsigned_v<Tap> ? 0 : -3;
    const Src value[] = {7, 8, 9};
    size_t next = 0;
    // Steps through every anchor of a size before moving on to the next size: (1, 0), (2, 0), (2,
    // 1), (3, 0) and so on, 36 kernels up to 8 taps.
    for (Kernel k{1, 0}; k.size <= 8; k.anchor + 1 < k.size ? ++k.anchor : (++k.size, k.anchor = 0)) {
        int32_t bytes = 0;
        ASSERT_EQ(QVL_OK, bufferSize(anySize, k.size, &bytes));
        for (const int width : {1, 2, 3, 4, 5, 6, 7, 8, 9, 13, 19, 23, 24, 40}) {
            Image<Src> src(width, 2, C, 8);
            src.randomise(random, lowest, 40);
            // Odd widths enlarge the taps and the divisor by the same factor, so the quotient
            // stays small while the sum grows. With a gain of 256, a tap of 3 over a divisor of
            // 512 still weighs 1.5, but the sums may leave 16 bits.
            const int factor = width % 2 ? gain : 1;
            std::vector<Tap> taps(k.size);
            for (Tap& tap : taps) tap = Tap(random(lowestTap, 4) * factor);
            for (int i = 0; i < 7; ++i) {
                // The index runs on across widths and kernels instead of restarting, so different
                // borders meet different shapes without trying all combinations.
                const QvlBorderType border = borders[next++ % borders.size()];
                // The divisor is the factor times 1, 2 or 4. Such quotients are exact in double,
                // so ties like 1.5 really occur and test the rounding. Float forms have no
                // divisor, hence 1.
                const int divisor = std::is_same_v<Src, float> ? 1 : factor << next % 3;
                Buffer buffer(bytes);
                Image<Dst> dst(width, 2, C);
                Dst* const rows[] = {&dst.at(0, 1), &dst.at(0, 0)};  // in any order
                ASSERT_EQ(QVL_OK,
                          uniform<C>(call)(const_cast<const Src*>(src.data()), src.step(), rows, src.size(),
                                           taps.data(), k, border, value, divisor, buffer));
                const Range middle = middleOf(k, width);
                for (int e = 0; e < 2 * width * C; ++e) {
                    const int c = e % C, x = e / C % width, y = e / C / width;
                    const double exact = sumAt(src, x, y, c, k, taps, border, value) / divisor;
                    // The row pointers were handed over in reverse, so source row y is found in
                    // destination row 1 - y.
                    ASSERT_EQ(round(exact, x >= middle.from && x < middle.to), dst.at(x, 1 - y, c))
                        << k.size << " taps, anchor " << k.anchor << ", width " << width << ", border "
                        << border << ", divisor " << divisor << ", at " << x;
                }
            }
        }
    }
}

Range inner(Kernel k, int width) { return {k.anchor, k.anchor + k.inner(width)}; }

// The default rounding mode sends ties to the even neighbour, so 1.5 and 2.5 both become 2 in the
// middle, while the ends give 1 and 2.
double nearestInside(double v, bool isMiddle) { return isMiddle ? std::nearbyint(v) : std::trunc(v); }
double truncated(double v, bool) { return std::trunc(v); }
double same(double v, bool) { return v; }
double down(double v, bool) { return std::floor(v); }

}  // namespace

// Expands to two arguments, the size query and the filter, which fill the first two parameters of
// expectSums.
#define FORM(name) qvliFilterRowBorderPipelineGetBufferSize_##name, qvliFilterRowBorderPipeline_##name

TEST(RowPipeline, SumsOverEveryKernelWidthAndBorder) {
    expectSums<int16_t, int16_t, int16_t, 1>(
        FORM(16s_C1R),
        [](Kernel k, int width) {
            // Kernels of other sizes than 3 and 5 round only if more than 16 positions hold the
            // whole kernel. Below that the range is empty and the entire row is truncated.
            return k.isThreeOrFive() || k.inner(width) > 16 ? inner(k, width) : Range{};
        },
        nearestInside);
    expectSums<int16_t, int16_t, int16_t, 3>(
        FORM(16s_C3R),
        [](Kernel k, int width) {
            // The rounded pixels come in groups of four, counted from one position fewer than fit:
            // 3 taps on 11 pixels have 9 positions, of which 8 are rounded.
            return Range{k.anchor, k.anchor + std::max(width - k.size, 0) / 4 * 4};
        },
        nearestInside);
    expectSums<uint16_t, uint16_t, uint16_t, 1>(FORM(16u_C1R), inner, truncated);
    expectSums<uint16_t, uint16_t, uint16_t, 3>(FORM(16u_C3R), inner, truncated);
    expectSums<float, float, float, 1>(FORM(32f_C1R), inner, same);
    expectSums<float, float, float, 3>(FORM(32f_C3R), inner, same);
    expectSums<int16_t, uint8_t, int16_t, 1>(FORM(8u16s_C1R), inner, nearestInside);
    expectSums<int16_t, uint8_t, int16_t, 3>(
        FORM(8u16s_C3R),
        [](Kernel k, int width) {
            // Here the groups of four are taken from all positions that fit, so 4 taps on 7 pixels
            // round 4 of them.
            return k.isThreeOrFive() ? inner(k, width) : Range{k.anchor, k.anchor + k.inner(width) / 4 * 4};
        },
        nearestInside);
    // A gain of 1 keeps the sums of these forms well inside 16 bits, 8 x 4 x 40 = 1280 at most for
    // such taps and pixels. Wrapping has a test of its own below.
    expectSums<int16_t, int16_t, int16_t, 1>(FORM(Low_16s_C1R), inner, down, 1);
    expectSums<int16_t, int16_t, int16_t, 3>(FORM(Low_16s_C3R), inner, down, 1);
}

namespace {

// The results of a row of equal pixels.
template <int C = 1, class Src, class Dst, class Tap, class Call>
std::vector<double> flat(Call call, std::vector<Tap> taps, int anchor, int divisor, int width, Src pixel,
                         QvlBorderType border = QVL_BORDER_REPLICATE) {
    Image<Src> src(width, 1, C, 8);
    src.assign([&](int64_t, int64_t, int64_t) { return pixel; });
    Image<Dst> dst(width, 1, C);
    Dst* const rows[] = {dst.data()};
    Buffer buffer(300 * int(taps.size()) + 200);
    const Src value[3] = {};
    EXPECT_EQ(QVL_OK,
              uniform<C>(call)(const_cast<const Src*>(src.data()), src.step(), rows, src.size(), taps.data(),
                               Kernel{int(taps.size()), anchor}, border, value, divisor, buffer));
    std::vector<double> results;
    // The last channel stands for all of them.
    for (int x = 0; x < width; ++x) results.push_back(dst.at(x, 0, C - 1));
    return results;
}

// So many times a value, and so on.
std::vector<double> runs(std::initializer_list<std::pair<int, double>> list) {
    std::vector<double> all;
    for (const auto& [count, value] : list) all.insert(all.end(), count, value);
    return all;
}

}  // namespace

TEST(RowPipeline, RoundsTheMiddleAndTruncatesTheEnds) {
    const auto c1 = [](std::vector<int16_t> taps, int anchor, int divisor, int width, int16_t pixel) {
        return flat<1, int16_t, int16_t>(qvliFilterRowBorderPipeline_16s_C1R, taps, anchor, divisor, width,
                                         pixel);
    };
    const std::vector<int16_t> six(6, 1);
    // 23 / 3 = 7.67 becomes 8 where all three taps fit and 7 at both ends. The negative divisor
    // below mirrors this, since truncation goes towards zero.
    EXPECT_EQ(runs({{1, 7}, {10, 8}, {1, 7}}), c1({5, 7, 11}, 1, 3, 12, 1));
    EXPECT_EQ(runs({{1, -7}, {10, -8}, {1, -7}}), c1({5, 7, 11}, 1, -3, 12, 1));
    // Six taps give 6 / 4 = 1.5. At width 21 only 16 positions fit and everything is truncated,
    // one pixel more makes 17 and they round to 2.
    EXPECT_EQ(runs({{21, 1}}), c1(six, 2, 4, 21, 1));
    EXPECT_EQ(runs({{2, 1}, {17, 2}, {3, 1}}), c1(six, 2, 4, 22, 1));
    EXPECT_EQ(runs({{17, 2}}), c1({3}, 0, 2, 17, 1));
    // The taps add up to 1, so the quotient is 32767 / 1024 = 31.999, just short of 32, although
    // the single products are large.
    EXPECT_EQ(runs({{8, 32}, {4, 31}}), c1({-769, -528, 842, 577, -121}, 0, 1024, 12, 32767));
    // The sum 120000 x 32767 exceeds 32 bits before the division, and the quotient of about 39320
    // saturates.
    EXPECT_EQ(runs({{40, 32767}}), c1(std::vector<int16_t>(6, 20000), 2, 100000, 40, 32767));
    EXPECT_EQ(runs({{12, 32767}}), c1({32767, 32767, 32767}, 1, 1, 12, 32767));
    // 70000 x 100 / 65536 = 106.8, with taps that add up to more than 16 bits can hold.
    EXPECT_EQ(runs({{1, 106}, {10, 107}, {1, 106}}), c1({20000, 30000, 20000}, 1, 65536, 12, 100));
    EXPECT_EQ(runs({{1, 130}, {37, 131}, {2, 130}}), c1({20000, 20000, 20000, 20000}, 1, 65536, 40, 107));
    EXPECT_EQ(runs({{30, 16384}}), c1({-32768, 0, 0, 0}, 1, -2, 30, 1)) << "a tap with no positive twin";

    const auto c3 = [](std::vector<int16_t> taps, int anchor, int divisor, int width) {
        return flat<3, int16_t, int16_t>(qvliFilterRowBorderPipeline_16s_C3R, taps, anchor, divisor, width,
                                         int16_t{1});
    };
    EXPECT_EQ(runs({{1, 1}, {8, 2}, {2, 1}}), c3({1, 1, 1}, 1, 2, 11));
    EXPECT_EQ(runs({{6, 1}}), c3({1, 1, 1}, 1, 2, 6));
    EXPECT_EQ(runs({{4, 2}, {4, 1}}), c3({3}, 0, 2, 8));

    const auto bytes = [](std::vector<int16_t> taps, int anchor, int divisor, int width, uint8_t pixel) {
        return flat<1, uint8_t, int16_t>(qvliFilterRowBorderPipeline_8u16s_C1R, taps, anchor, divisor, width,
                                         pixel);
    };
    EXPECT_EQ(runs({{8, 2}, {2, 1}}), bytes({1, 0, 0}, 0, 2, 10, 3));
    EXPECT_EQ(runs({{10, -32768}}), bytes({32767, 32767, 32767}, 1, -1, 10, 255));
    // 32767 x 255 equals the divisor, so 300 taps give exactly 300, while the sum of 2506675500
    // passes the signed 32-bit limit.
    EXPECT_EQ(runs({{20, 300}}), bytes(std::vector<int16_t>(300, 32767), 150, 8355585, 20, 255))
        << "the sum leaves 32 bits";
}

TEST(RowPipeline, UnsignedTapsAndTheOrderOfFloats) {
    const auto words = [](std::vector<uint16_t> taps, int divisor, uint16_t pixel) {
        return flat<1, uint16_t, uint16_t>(qvliFilterRowBorderPipeline_16u_C1R, taps, 0, divisor, 9, pixel);
    };
    EXPECT_EQ(runs({{9, 1}}), words({65535, 0, 0}, 65535, 1));
    EXPECT_EQ(runs({{9, 4}}), words({1, 1, 1}, 2, 3));
    EXPECT_EQ(runs({{9, 65535}}), words({60000, 60000, 60000}, 1, 60000));
    // The sum is 5 x 65535 x 65535 = 21474181125 and the quotient 53685.45, so neither the sum may
    // be cut to 32 bits nor the quotient rounded up.
    EXPECT_EQ(runs({{9, 53685}}), words(std::vector<uint16_t>(5, 65535), 400000, 65535));

    // 2^24 and 1 add up to 2^24, so each order has a sum of its own.
    const float big = 1 << 24;
    // Borders in memory make all 33 pixels see the same taps on real pixels, so the whole row must
    // show one order of addition.
    const auto sum = [](auto call, std::vector<float> taps) {
        return flat<1, float, float>(call, taps, 0, 1, 33, 1.0f, QVL_BORDER_IN_MEMORY);
    };
    // Adding from left to right loses the 1 and leaves 0. The same order would give 2 for the five
    // taps and 1 for the four taps below, but there the big values cancel without swallowing a 1.
    EXPECT_EQ(runs({{33, 0}}), sum(qvliFilterRowBorderPipeline_32f_C1R, {big, 1, -big}));
    EXPECT_EQ(runs({{33, 3}}), sum(qvliFilterRowBorderPipeline_32f_C1R, {big, 1, -big, 1, 1}));
    EXPECT_EQ(runs({{33, 2}}), sum(qvliFilterRowBorderPipeline_32f_C1R, {big, 1, -big, 1}));
}

TEST(RowPipeline, LowFormsWrapTheirSums) {
    const auto low = [](std::vector<int16_t> taps, int anchor, int divisor, int width, int16_t pixel,
                        QvlBorderType border = QVL_BORDER_REPLICATE) {
        return flat<1, int16_t, int16_t>(qvliFilterRowBorderPipeline_Low_16s_C1R, taps, anchor, divisor,
                                         width, pixel, border);
    };
    // The results match a multiplication by 65536 / 3 cut to 21845: 300 x 21845 / 65536 = 99.998,
    // rounded down to 99, and to -100 for the negative pixel.
    EXPECT_EQ(runs({{9, 99}}), low({1}, 0, 3, 9, 300));
    EXPECT_EQ(runs({{9, -100}}), low({1}, 0, 3, 9, -300));
    EXPECT_EQ(runs({{20, 24464}}), low({1, 1, 1}, 1, 1, 20, 30000));
    // The middle wraps the sum before dividing: 60000 - 65536 = -5536, halved to -2768. The ends
    // divide the full sum and give 30000.
    EXPECT_EQ(runs({{1, 30000}, {18, -2768}, {1, 30000}}), low({1, 1, 1}, 1, 2, 20, 20000));
    // The exact result 32768 does not fit: the ends wrap it to -32768, the middle stops at 32767.
    EXPECT_EQ(runs({{1, -32768}, {10, 32767}, {1, -32768}}), low({0, 1, 0}, 1, -1, 12, -32768));
    EXPECT_EQ(runs({{9, 0}}), low({1, 1, 1}, 1, 16385, 9, 20000));

    // Five symmetric taps, divisor 16 and a plain replicated border divide the row differently.
    const std::vector<int16_t> box(5, 1);
    // A sum of 50000 wraps to -15536 and gives -971, unwrapped it gives 3125. The wrapped part
    // starts at the first pixel here and covers 16 of 24 or 8 of 11 pixels. Width 10 and border
    // 0x11 keep the usual split, with two ends of two pixels.
    EXPECT_EQ(runs({{16, -971}, {8, 3125}}), low(box, 2, 16, 24, 10000));
    EXPECT_EQ(runs({{2, 3125}, {20, -971}, {2, 3125}}), low(box, 2, 16, 24, 10000, 0x11));
    EXPECT_EQ(runs({{2, 3125}, {6, -971}, {2, 3125}}), low(box, 2, 16, 10, 10000));
    EXPECT_EQ(runs({{8, -971}, {3, 3125}}), low(box, 2, 16, 11, 10000));
}

TEST(RowPipeline, ReportsTheSizesThatItNeeds) {
    const struct {
        decltype(&qvliFilterRowBorderPipelineGetBufferSize_16s_C1R) query;
        // Bytes expected for a kernel of one tap and of two taps.
        int32_t one, two;
    } cases[] = {
        {qvliFilterRowBorderPipelineGetBufferSize_16s_C1R, 160, 208},
        {qvliFilterRowBorderPipelineGetBufferSize_16s_C3R, 136, 176},
        {qvliFilterRowBorderPipelineGetBufferSize_16u_C1R, 128, 176},
        {qvliFilterRowBorderPipelineGetBufferSize_16u_C3R, 192, 304},
        {qvliFilterRowBorderPipelineGetBufferSize_32f_C1R, 224, 352},
        {qvliFilterRowBorderPipelineGetBufferSize_32f_C3R, 256, 448},
        {qvliFilterRowBorderPipelineGetBufferSize_8u16s_C1R, 180, 216},
        {qvliFilterRowBorderPipelineGetBufferSize_8u16s_C3R, 204, 264},
        {qvliFilterRowBorderPipelineGetBufferSize_Low_16s_C1R, 120, 144},
        {qvliFilterRowBorderPipelineGetBufferSize_Low_16s_C3R, 304, 512},
    };
    for (const auto& c : cases) {
        // A marker that the failing queries must leave alone, checked before the first success
        // overwrites it.
        int32_t size = 7;
        EXPECT_EQ(QVL_ERR_NULL_PTR, c.query({0, 1}, 1, nullptr));
        EXPECT_EQ(QVL_ERR_SIZE, c.query({1, 0}, 1, &size));
        EXPECT_EQ(QVL_ERR_SIZE, c.query({1, 1}, 0, &size));
        EXPECT_EQ(QVL_ERR_SIZE, c.query({1, 1}, 1 << 30, &size));
        EXPECT_EQ(7, size);
        EXPECT_EQ(QVL_OK, c.query({1, 1}, 1, &size));
        EXPECT_EQ(c.one, size);
        EXPECT_EQ(QVL_OK, c.query({640, 480}, 2, &size));
        EXPECT_EQ(c.two, size);
    }
}

TEST(RowPipeline, FirstFailureDecides) {
    int16_t p[64] = {};
    const int16_t value[3] = {};
    int16_t* const rows[] = {p + 32, nullptr};
    Buffer buffer(1000);
    // Each row mends an earlier fault and keeps later ones, so the status shows which check comes
    // first. The last two columns differ where one and three channels check in a different order.
    const struct {
        const int16_t *src, *value;
        int height, size, anchor, step;
        QvlBorderType border;
        int divisor;
        QvlStatus c1, c3;
    } cases[] = {
        {nullptr, value, 0, 0, 3, 0, 0, 0, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},
        {p, value, 0, 0, 3, 0, 0, 0, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {p, value, 2, 0, 3, 0, 0, 0, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},  // the second row
        {p, nullptr, 1, 0, 3, 0, 0, 0, QVL_ERR_SIZE, QVL_ERR_NULL_PTR},
        {p, value, 1, 0, 3, 0, 0, 0, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {p, value, 1, 3, 3, 0, 0, 0, QVL_ERR_ANCHOR, QVL_ERR_ANCHOR},
        {p, value, 1, 3, -1, 0, 0, 0, QVL_ERR_ANCHOR, QVL_ERR_ANCHOR},
        {p, value, 1, 3, 1, 11, 0, 0, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP},
        {p, value, 1, 3, 1, 13, 0, 0, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP_ALIGN},
        {p, value, 1, 3, 1, 12, 5, 0, QVL_ERR_BAD_ARG, QVL_ERR_BORDER},
        {p, value, 1, 3, 1, 12, 0x70, 1, QVL_ERR_BORDER, QVL_ERR_BORDER},
        {p, value, 1, 3, 1, 12, 1, 0, QVL_ERR_BAD_ARG, QVL_ERR_BAD_ARG},
        {p, value, 1, INT32_MAX, 1, 12, 1, 0, QVL_ERR_BAD_ARG, QVL_ERR_BAD_ARG},
        {p, value, 1, INT32_MAX, 1, 12, 1, 1, QVL_ERR_SIZE, QVL_ERR_SIZE},  // as the size query
        {p, value, 1, 3, 1, 12, 1, -1, QVL_OK, QVL_OK},
    };
    for (const auto& c : cases) {
        // Two pixels take 4 bytes in one channel and 12 in three. A step of 11 is therefore merely
        // odd for the first form but too short for the second.
        const QvlSize roi{2, c.height};
        EXPECT_EQ(c.c1, qvliFilterRowBorderPipeline_16s_C1R(c.src, c.step, rows, roi, p, c.size, c.anchor,
                                                            c.border, 0, c.divisor, buffer));
        EXPECT_EQ(c.c3, qvliFilterRowBorderPipeline_16s_C3R(c.src, c.step, rows, roi, p, c.size, c.anchor,
                                                            c.border, c.value, c.divisor, buffer));
    }
    const uint8_t* bytes = reinterpret_cast<const uint8_t*>(p);
    const auto* words = reinterpret_cast<const uint16_t*>(p);
    auto* const* wordRows = reinterpret_cast<uint16_t* const*>(rows);
    // With both border and divisor wrong, the byte forms answer in the opposite order to the 16s
    // forms: one channel names the border first, three channels the divisor.
    EXPECT_EQ(QVL_ERR_BORDER,
              qvliFilterRowBorderPipeline_8u16s_C1R(bytes, 3, rows, {3, 1}, p, 1, 0, 0, 0, 0, buffer));
    EXPECT_EQ(QVL_ERR_BAD_ARG,
              qvliFilterRowBorderPipeline_8u16s_C3R(bytes, 9, rows, {3, 1}, p, 1, 0, 0, bytes, 0, buffer));
    // A negative divisor is refused for unsigned words, whereas the signed forms above accept -1.
    EXPECT_EQ(QVL_ERR_BAD_ARG,
              qvliFilterRowBorderPipeline_16u_C1R(words, 6, wordRows, {3, 1}, words, 1, 0, 0, 0, -1, buffer));
}
