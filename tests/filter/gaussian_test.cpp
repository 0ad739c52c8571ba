/*
 * Compares the Gaussian filters with a kernel worked out in double from the exponential, for four
 * pixel types, one and three channels and the codes that filterBorders lists. Filtering takes
 * three steps: ask for the sizes, let Init fill the spec, then filter with that spec and a work
 * buffer. The Gaussian struct does the first two and expectSmooth the third, through three entry
 * points that must agree exactly. The other tests cover rounding, long kernels, size arithmetic
 * and the order of the checks.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "qvlcv.h"
#include "support/correlate.h"

using namespace qvl::test;

namespace {

// A prepared filter for the 32-bit functions.
struct Gaussian {
    // Static because it runs in the constructor's initialiser list, before spec exists. It uses
    // EXPECT since ASSERT needs a function that returns void. The buffer size is dropped, as
    // callers bring their own work buffer.
    static int32_t specBytes(QvlSize size, int k, QvlDataType type, int channels) {
        int32_t spec = 0, buffer = 0;
        EXPECT_EQ(QVL_OK, qvliFilterGaussianGetBufferSize(size, k, type, channels, &spec, &buffer));
        return spec;
    }
    Gaussian(QvlSize size, int k, float sigma, QvlBorderType border, QvlDataType type, int channels)
        : spec(specBytes(size, k, type, channels)) {
        EXPECT_EQ(QVL_OK, qvliFilterGaussianInit(size, k, sigma, border, type, channels, spec, spec));
    }
    // The filter calls are given neither k nor sigma, so what they need of these comes from this
    // memory, which has to outlive the calls.
    Buffer spec;
};

template <class T, int C, class Filter, class FilterL, class FilterBorder>
void expectSmooth(QvlDataType type, Filter filter, FilterL filterL, FilterBorder filterBorder) {
    Random random(type);
    using Range = std::numeric_limits<T>;
    constexpr bool isFloat = std::is_same_v<T, float>;
    const T value[] = {100, 50, 7};
    for (const int k : {3, 5, 7, 9}) {
        // With k = 3, sigma is 1.2 and the outer weight is exp(-1 / 2.88) = 0.707; divided by the
        // sum 2.413, the taps become 0.293, 0.414, 0.293.
        const float sigma = 0.4f * k;
        std::vector<double> weights;
        double sum = 0;
        for (int i = 0; i < k; ++i) {
            const double d = i - k / 2;
            weights.push_back(std::exp(-d * d / (2.0 * sigma * sigma)));
            sum += weights.back();
        }
        for (const QvlSize size : {QvlSize{1, 1}, {2, 5}, {16, 2}, {37, 11}}) {
            // The margin of 5 covers the 4 pixels that nine taps reach beyond the image.
            Image<T> src(size.width, size.height, C, 5);
            // Integer images use the full range of T. For float, Range::min() is the smallest
            // positive normal number, not the lowest value, so fixed limits are given.
            src.randomise(random, isFloat ? -1000 : Range::min(), isFloat ? 1000 : Range::max());
            int64_t bytes = 0;
            // The 1 is a border code, which the 32-bit query does not take; this one size then
            // serves for all the codes below.
            ASSERT_EQ(QVL_OK,
                      qvliFilterGaussianGetBufferSize_L({size.width, size.height}, k, type, 1, C, &bytes));
            for (const QvlBorderType code : filterBorders()) {
                // Each border code needs its own spec because filterBorder is not passed the code
                // and has to learn it from the spec.
                Gaussian gaussian(size, k, sigma, code, type, C);
                Buffer buffer(bytes);  // the smaller of the two families' sizes
                Image<T> dst(size.width, size.height, C), dstL = dst, dstBorder = dst;
                ASSERT_EQ(QVL_OK, filter(src.data(), src.step(), dst.data(), dst.step(), size, code, value,
                                         gaussian.spec, buffer));
                ASSERT_EQ(QVL_OK, filterL(src.data(), src.step(), dstL.data(), dstL.step(), src.sizeL(), code,
                                          value, gaussian.spec, buffer));
                // The one-channel function takes the constant by value, the three-channel one as
                // an array. With if constexpr, the call that does not fit this C is not compiled.
                if constexpr (C == 1) {
                    ASSERT_EQ(QVL_OK, filterBorder(src.data(), src.step(), dstBorder.data(), dstBorder.step(),
                                                   size, *value, gaussian.spec, buffer));
                } else {
                    ASSERT_EQ(QVL_OK, filterBorder(src.data(), src.step(), dstBorder.data(), dstBorder.step(),
                                                   size, value, gaussian.spec, buffer));
                }
                for (int y = 0; y < size.height; ++y) {
                    for (int x = 0; x < size.width; ++x) {
                        for (int c = 0; c < C; ++c) {
                            // A 2D weight is the product of a column's and a row's weight, so the
                            // total to divide by is sum * sum.
                            const auto tap = [&](int i, int j) {
                                return weights[i] * weights[j] / (sum * sum);
                            };
                            const double expected =
                                correlate(src, x, y, c, k, k, tap, {code, double(value[c])});
                            // Halves may fall to either side; 16s images are truncated with five taps.
                            const double off = isFloat                                ? 1e-3
                                               : std::is_same_v<T, int16_t> && k == 5 ? 1.01
                                                                                      : 0.51;
                            // Rounding to nearest is off by at most 0.5 and truncation by less
                            // than 1; the extra 0.01 leaves room for small errors in the weights.
                            ASSERT_NEAR(expected, dst.at(x, y, c), off) << "k " << k << ", border " << code;
                            // The other two entry points are held to equality with the first one,
                            // not to the tolerance.
                            ASSERT_EQ(dst.at(x, y, c), dstL.at(x, y, c));
                            ASSERT_EQ(dst.at(x, y, c), dstBorder.at(x, y, c));
                        }
                    }
                }
            }
        }
    }
}

// Pastes one name into three function names: 8u_C1R gives qvliFilterGaussian_8u_C1R, the same with
// _L, and qvliFilterGaussianBorder_8u_C1R. T, C and type must describe that same form.
#define EXPECT_SMOOTH(name, T, C, type)                                                \
    expectSmooth<T, C>(type, qvliFilterGaussian_##name, qvliFilterGaussian_##name##_L, \
                       qvliFilterGaussianBorder_##name)

}  // namespace

TEST(Gaussian, SmoothsEveryTypeWithEveryBorder) {
    EXPECT_SMOOTH(8u_C1R, uint8_t, 1, QVL_8U);
    EXPECT_SMOOTH(8u_C3R, uint8_t, 3, QVL_8U);
    EXPECT_SMOOTH(16u_C1R, uint16_t, 1, QVL_16U);
    EXPECT_SMOOTH(16u_C3R, uint16_t, 3, QVL_16U);
    EXPECT_SMOOTH(16s_C1R, int16_t, 1, QVL_16S);
    EXPECT_SMOOTH(16s_C3R, int16_t, 3, QVL_16S);
    EXPECT_SMOOTH(32f_C1R, float, 1, QVL_32F);
    EXPECT_SMOOTH(32f_C3R, float, 3, QVL_32F);
}

TEST(Gaussian, RoundsToNearestAndTruncatesOneForm) {
    // With next to no sigma the kernel is 1 in the middle, with a huge one it is flat.
    const QvlSize size{5, 5};
    Image<int16_t> src(5, 5), dst(5, 5);
    // Around the centre of a 5 x 5 image both kernel sizes lie fully inside, so the flat result
    // there is -92 / (k * k) whatever the border.
    src.assign([](int64_t x, int64_t y, int64_t) { return x == 2 && y == 2 ? -92 : 0; });
    Buffer buffer(10000);
    const struct {
        int k;
        int16_t result;
    } cases[] = {{3, -10}, {5, -3}};  // -92 / 9 = -10.2, -92 / 25 = -3.68
    for (const auto& c : cases) {
        Gaussian flat(size, c.k, 1e30f, QVL_BORDER_REPLICATE, QVL_16S, 1);
        ASSERT_EQ(QVL_OK, qvliFilterGaussianBorder_16s_C1R(src.data(), src.step(), dst.data(), dst.step(),
                                                           size, 0, flat.spec, buffer));
        // With five taps, -3.68 becomes -3 where rounding to nearest would give -4; this tells the
        // truncating form from the others.
        EXPECT_EQ(c.result, dst.at(2, 2));
        // Reads the flat filter's output, so it has to come second. Under truncation, a middle
        // weight slightly below 1 could turn -3 into -2.
        Gaussian sharp(size, c.k, 1e-30f, QVL_BORDER_REPLICATE, QVL_16S, 1);  // in place
        ASSERT_EQ(QVL_OK, qvliFilterGaussianBorder_16s_C1R(dst.data(), dst.step(), dst.data(), dst.step(),
                                                           size, 0, sharp.spec, buffer));
        EXPECT_EQ(c.result, dst.at(2, 2));
    }
}

TEST(Gaussian, LongKernelsKeepTheBrightness) {  // their weights are summed eight at a time
    // At 3 x 2 nearly all the inputs come from the replicated border, and a flat 100 stays 100 if
    // the weights add up to 1. In groups of eight, 17 taps leave one over and 37 leave five.
    Image<float> image(3, 2);
    Buffer buffer(10000);
    for (const int k : {17, 37}) {
        // Filled again for each k because the filter works in place.
        image.assign([](int64_t, int64_t, int64_t) { return 100.0f; });
        Gaussian gaussian(image.size(), k, 0.3f * k, QVL_BORDER_REPLICATE, QVL_32F, 1);
        ASSERT_EQ(QVL_OK,
                  qvliFilterGaussianBorder_32f_C1R(image.data(), image.step(), image.data(), image.step(),
                                                   image.size(), 0, gaussian.spec, buffer));
        EXPECT_NEAR(100, image.at(1, 1), 1e-3) << k << " taps";
    }
}

TEST(Gaussian, ReportsSizes) {
    int32_t spec = 0, buffer = 0;
    int64_t bufferL = 0;
    EXPECT_EQ(QVL_OK, qvliFilterGaussianGetBufferSize({100, 50}, 5, QVL_8U, 1, &spec, &buffer));
    EXPECT_EQ(192, spec);
    EXPECT_EQ(5356, buffer);
    EXPECT_EQ(QVL_OK, qvliFilterGaussianGetSpecSize(5, QVL_32F, 3, &spec, &buffer));
    EXPECT_EQ(140, spec);
    EXPECT_EQ(64, buffer);
    int64_t specL = 0;
    EXPECT_EQ(QVL_OK, qvliFilterGaussianGetSpecSize_L(5, QVL_32F, 3, &specL, &bufferL));
    EXPECT_EQ(140, specL);
    EXPECT_EQ(64, bufferL);
    EXPECT_EQ(QVL_OK, qvliFilterGaussianGetBufferSize_L({1, 1}, 3, QVL_8U, 0xF5, 1, &bufferL));
    EXPECT_EQ(356, bufferL);

    // The part that no filter uses is left out where it does not fit; the ring buffer must fit.
    EXPECT_EQ(QVL_OK, qvliFilterGaussianGetBufferSize({1 << 24, 1 << 28}, 3, QVL_8U, 1, &spec, &buffer));
    // This is 16 bytes for each of the 1 << 24 columns plus 100, which int32_t holds. At 16 bytes
    // a column, 1 << 29 columns would take 2^33.
    EXPECT_EQ((4 << 26) + 100, buffer);
    EXPECT_EQ(QVL_ERR_SIZE, qvliFilterGaussianGetBufferSize({1 << 29, 1}, 3, QVL_8U, 1, &spec, &buffer));
    EXPECT_EQ(QVL_ERR_SIZE, qvliFilterGaussianGetSpecSize(0x7FFFFFFF, QVL_8U, 1, &spec, &buffer));
    EXPECT_EQ((4 << 26) + 100, buffer) << "nothing is written beside a size that does not fit";
}

TEST(Gaussian, FirstFailureDecides) {
    const QvlSize size{4, 4};
    Buffer spec(300), buffer(5000);
    // The first calls keep faults that are checked later, which shows the order: k, type,
    // channels, sigma, border.
    const auto init = [&](int k, float sigma, QvlBorderType border, QvlDataType type, int channels) {
        return qvliFilterGaussianInit(size, k, sigma, border, type, channels, spec, buffer);
    };
    EXPECT_EQ(QVL_ERR_BAD_ARG, init(4, 1, 0, 0, 0));
    EXPECT_EQ(QVL_ERR_DATA_TYPE, init(3, 0, 0, 0, 0));
    EXPECT_EQ(QVL_ERR_CHANNELS, init(3, 0, 0, QVL_8U, 4));
    // NaN is false in every ordered comparison, so a plain check for sigma <= 0 would let it pass.
    EXPECT_EQ(QVL_ERR_BAD_ARG, init(3, NAN, 0, QVL_8U, 1));
    EXPECT_EQ(QVL_ERR_BORDER, init(3, 1, 0xF5, QVL_8U, 1));
    EXPECT_EQ(QVL_ERR_SIZE, init(0x7FFFFFFF, 1, 1, QVL_8U, 1)) << "no size is reported for such a spec";
    // Init_L accepts the 0xF5 that Init refused. It also leaves the spec filled for the filter
    // calls below, so it has to come before them.
    EXPECT_EQ(QVL_OK, qvliFilterGaussianInit_L({4, 4}, 3, 1, 0xF5, QVL_8U, 1, spec, buffer));

    int16_t p[100] = {};
    // The first two rows show where the families differ. The 32-bit function reports a zero step
    // before a zero width, but a zero height before a step of 18 that is short of the 20 bytes in
    // a row; the _L function does the reverse in both. A null value is refused with border 0x16
    // and accepted with 0xF6.
    const struct {
        int srcStep, dstStep;
        QvlSize roi;
        QvlBorderType border;
        const int16_t* value;
        QvlStatus status, statusL;
    } cases[] = {
        {0, 20, {0, 1}, 1, p, QVL_ERR_STEP, QVL_ERR_SIZE},
        {18, 20, {10, 0}, 1, p, QVL_ERR_SIZE, QVL_ERR_STEP},
        {21, 20, {10, 1}, 0x100, p, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP_ALIGN},
        {20, 20, {10, 1}, 0x106, nullptr, QVL_ERR_BORDER, QVL_ERR_BORDER},
        {20, 20, {10, 1}, 0x16, nullptr, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},
        {20, 20, {10, 1}, 2, nullptr, QVL_ERR_BORDER, QVL_ERR_BORDER},
        {20, 20, {8, 1}, 0xF6, nullptr, QVL_OK, QVL_OK},
    };
    // Leaves elements on both sides for a border that is read from memory: with a 20-byte step,
    // the rows above and below start at p + 30 and p + 50.
    int16_t* const middle = p + 40;
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliFilterGaussian_16s_C1R(middle, c.srcStep, middle, c.dstStep, c.roi, c.border,
                                                       c.value, spec, buffer));
        EXPECT_EQ(c.statusL,
                  qvliFilterGaussian_16s_C1R_L(middle, c.srcStep, middle, c.dstStep,
                                               {c.roi.width, c.roi.height}, c.border, c.value, spec, buffer));
    }
}
