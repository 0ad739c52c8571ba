/*
 * Holds the fixed filters to a plain 2D correlation. Whole-number kernels are written out as
 * tables, and expectKernel runs a filter over random images and compares each pixel with what
 * correlate gives for the same table. One helper thus serves the exports and, through
 * expectInnerKinds, the template called directly. The remaining tests pin what a correlation
 * cannot show: filtering in place, the sign of a zero, the reported buffer sizes and the order in
 * which bad arguments are refused.
 */
#include "filter/fixed_filter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "qvlcv.h"
#include "support/correlate.h"

using namespace qvl::test;

namespace {

using Kernel = std::vector<std::vector<int>>;

const Kernel laplacian3{{2, 0, 2}, {0, -8, 0}, {2, 0, 2}};
// The positive weights add up to 56 and the negative ones to -56. On pixels of 0 to 255 a sum
// therefore stays within 56 * 255 = 14280 either way, which fits int16_t and is exact in float.
const Kernel laplacian5{
    {2, 4, 4, 4, 2}, {4, 0, -8, 0, 4}, {4, -8, -24, -8, 4}, {4, 0, -8, 0, 4}, {2, 4, 4, 4, 2}};
const Kernel sobelCross3{{-1, 0, 1}, {0, 0, 0}, {1, 0, -1}};
const Kernel sobelCross5{
    {-1, -2, 0, 2, 1}, {-2, -4, 0, 4, 2}, {0, 0, 0, 0, 0}, {2, 4, 0, -4, -2}, {1, 2, 0, -2, -1}};
// Round brackets make this a count and a row to repeat, so box3 is three rows of three ones.
const Kernel box3(3, {1, 1, 1}), box5(5, {1, 1, 1, 1, 1});

double asItIs(double sum) { return sum; }

// Compares a filter with its kernel on whole numbers, every border code and size.
template <class Src, class Dst, class GetBufferSize, class Filter>
void expectKernel(const Kernel& kernel, GetBufferSize getBufferSize, Filter filter,
                  double (*finish)(double) = asItIs,
                  const std::vector<QvlBorderType>& codes = filterBorders()) {
    // The kernel's size also picks the mask code: 3 taps give 33 and 5 give 55.
    const int taps = int(kernel.size());
    const QvlMaskSize mask = 11 * taps;
    const Src value = 201;
    Random random;
    // Several sizes are smaller than the kernel: at 1 x 1 with five taps, the border supplies 24
    // of the 25 inputs.
    for (const QvlSize size : {QvlSize{1, 1}, {2, 1}, {1, 3}, {2, 2}, {3, 5}, {5, 2}, {17, 4}, {40, 9}}) {
        // The margin holds random data for border codes that read beyond the image: 1 pixel for
        // three taps, 2 for five.
        Image<Src> src(size.width, size.height, 1, taps / 2);
        src.randomise(random, 0, 255);
        int32_t bytes = 0;
        // A failed ASSERT leaves this helper but not the test that called it, which goes on with
        // its next kernel.
        ASSERT_EQ(QVL_OK, getBufferSize(size, mask, &bytes));
        for (const QvlBorderType code : codes) {
            // The buffer is exactly as long as reported, so the size query is tried along with the
            // filter.
            Buffer buffer(bytes);
            Image<Dst> dst(size.width, size.height);
            ASSERT_EQ(QVL_OK, filter(src.data(), src.step(), dst.data(), dst.step(), size, mask, code, value,
                                     buffer));
            for (int y = 0; y < size.height; ++y) {
                for (int x = 0; x < size.width; ++x) {
                    const auto tap = [&](int i, int j) { return kernel[j][i]; };
                    const double sum = correlate(src, x, y, 0, taps, taps, tap, {code, double(value)});
                    // Equality is exact: the sums are whole numbers small enough for float and
                    // double, and finish repeats the scaling and rounding expected of the filter.
                    ASSERT_EQ(finish(sum), dst.at(x, y))
                        << taps << " taps, " << size.width << " x " << size.height << ", border " << code
                        << ", at " << x << ", " << y;
                }
            }
        }
    }
}

// The same for the kinds of border that the exports refuse.
template <class Filter, class Src, class Dst>
void expectInnerKinds(const Kernel& kernel, double (*finish)(double) = asItIs) {
    // Gives run the parameter list of an export, so that expectKernel can call either. The mask is
    // dropped because Filter already fixes the kernel, and QVL_OK is returned to satisfy the
    // ASSERT in expectKernel.
    const auto filter = [](const Src* src, int srcStep, Dst* dst, int dstStep, QvlSize size, QvlMaskSize,
                           QvlBorderType code, Src value, uint8_t* buffer) {
        qvl::fixed_filter::run<Filter, Src, Dst>({src, srcStep}, {dst, dstStep}, size, {code}, value, buffer);
        return QVL_OK;
    };
    expectKernel<Src, Dst>(kernel, qvliFilterLaplacianGetBufferSize_32f_C1R, filter, finish,
                           withAnySides({qvl::borderWrap, qvl::borderMirrorWithEdge}));
}

}  // namespace

TEST(FixedFilter, CorrelatesWithItsKernel) {
    expectKernel<uint8_t, int16_t>(laplacian3, qvliFilterLaplacianGetBufferSize_8u16s_C1R,
                                   qvliFilterLaplacianBorder_8u16s_C1R);
    expectKernel<uint8_t, int16_t>(laplacian5, qvliFilterLaplacianGetBufferSize_8u16s_C1R,
                                   qvliFilterLaplacianBorder_8u16s_C1R);
    expectKernel<float, float>(laplacian3, qvliFilterLaplacianGetBufferSize_32f_C1R,
                               qvliFilterLaplacianBorder_32f_C1R);
    expectKernel<float, float>(laplacian5, qvliFilterLaplacianGetBufferSize_32f_C1R,
                               qvliFilterLaplacianBorder_32f_C1R);
    expectKernel<uint8_t, int16_t>(sobelCross3, qvliFilterSobelCrossGetBufferSize_8u16s_C1R,
                                   qvliFilterSobelCrossBorder_8u16s_C1R);
    expectKernel<uint8_t, int16_t>(sobelCross5, qvliFilterSobelCrossGetBufferSize_8u16s_C1R,
                                   qvliFilterSobelCrossBorder_8u16s_C1R);
    expectKernel<float, float>(sobelCross3, qvliFilterSobelCrossGetBufferSize_32f_C1R,
                               qvliFilterSobelCrossBorder_32f_C1R);
    expectKernel<float, float>(sobelCross5, qvliFilterSobelCrossGetBufferSize_32f_C1R,
                               qvliFilterSobelCrossBorder_32f_C1R);
}

TEST(FixedFilter, LowpassIsTheMean) {
    // The expected value is one float product with 0.11111111f, as a division by 9 could differ in
    // the last bit. The lambda names its return type because that product is a float, and without
    // it the lambda would not convert to double (*)(double).
    expectKernel<float, float>(box3, qvliFilterLowpassGetBufferSize_32f_C1R, qvliFilterLowpassBorder_32f_C1R,
                               [](double sum) -> double { return float(sum) * 0.11111111f; });
    expectKernel<float, float>(box5, qvliFilterLowpassGetBufferSize_32f_C1R, qvliFilterLowpassBorder_32f_C1R,
                               [](double sum) -> double { return float(sum) * 0.04f; });
    // A whole number over 9 never ends in exactly one half, so it does not matter how round treats
    // halves.
    expectKernel<uint8_t, uint8_t>(box3, qvliFilterLowpassGetBufferSize_8u_C1R,
                                   qvliFilterLowpassBorder_8u_C1R,
                                   [](double sum) { return std::round(sum / 9); });
    // This form multiplies by 2621 / 65536, slightly under 1 / 25, and cuts off the fraction. A
    // flat image of 255 sums to 6375, and 6375 * 2621 / 65536 = 254.96, so 254 is expected.
    expectKernel<uint8_t, uint8_t>(box5, qvliFilterLowpassGetBufferSize_8u_C1R,
                                   qvliFilterLowpassBorder_8u_C1R,
                                   [](double sum) { return std::floor(sum * 2621 / 65536); });
}

TEST(FixedFilter, WrapsAndMirrorsWithTheEdge) {
    using namespace qvl::fixed_filter;
    // The table has to be the kernel that the Filter argument stands for, as nothing else ties the
    // two together.
    expectInnerKinds<Laplacian3, uint8_t, int16_t>(laplacian3);
    expectInnerKinds<Laplacian5, float, float>(laplacian5);
    expectInnerKinds<SobelCross<3>, float, float>(sobelCross3);
    expectInnerKinds<SobelCross<5>, uint8_t, int16_t>(sobelCross5);
    expectInnerKinds<Lowpass<3>, uint8_t, uint8_t>(box3, [](double sum) { return std::round(sum / 9); });
}

TEST(FixedFilter, FloatImagesInPlace) {
    Random random;
    Image<float> src(19, 7);
    src.randomise(random, -999, 999);
    Buffer buffer(20000);
    // In place, a finished row overwrites pixels that the rows below it still need, so the filter
    // must have kept them. The reference is the same filter writing to a separate image.
    for (const auto filter : {qvliFilterLowpassBorder_32f_C1R, qvliFilterLaplacianBorder_32f_C1R,
                              qvliFilterSobelCrossBorder_32f_C1R}) {
        for (const QvlMaskSize mask : {QVL_MASK_3X3, QVL_MASK_5X5}) {
            for (const QvlBorderType code : {QVL_BORDER_REPLICATE, QVL_BORDER_MIRROR}) {
                // The copy is made anew each time, as the run in place destroys its input.
                Image<float> apart(19, 7), inPlace = src;
                ASSERT_EQ(QVL_OK, filter(src.data(), src.step(), apart.data(), apart.step(), src.size(), mask,
                                         code, 0, buffer));
                ASSERT_EQ(QVL_OK, filter(inPlace.data(), inPlace.step(), inPlace.data(), inPlace.step(),
                                         src.size(), mask, code, 0, buffer));
                for (int y = 0; y < 7; ++y) {
                    for (int x = 0; x < 19; ++x) ASSERT_EQ(apart.at(x, y), inPlace.at(x, y));
                }
            }
        }
    }
}

TEST(FixedFilter, SobelCrossKeepsTheSignOfZero) {
    // Left minus right is 0 within the flat image and -0 in the rows of a negative constant around it.
    Image<float> src(3, 2), dst(3, 2);
    src.assign([](int64_t, int64_t, int64_t) { return 7.0f; });
    Buffer buffer(5000);
    ASSERT_EQ(QVL_OK,
              qvliFilterSobelCrossBorder_32f_C1R(src.data(), src.step(), dst.data(), dst.step(), src.size(),
                                                 QVL_MASK_3X3, QVL_BORDER_CONSTANT, -1, buffer));
    // EXPECT_EQ takes 0 and -0 as equal, so the sign bit is read instead. Column 1 is the one
    // whose neighbours on both sides lie inside the image. The kernel takes the lower row's
    // difference less the upper one's; for row 0 the upper row is border, for row 1 the lower one
    // is.
    EXPECT_FALSE(std::signbit(dst.at(1, 0))) << "0 - -0";
    EXPECT_TRUE(std::signbit(dst.at(1, 1))) << "-0 - 0";
}

TEST(FixedFilter, ReportsItsBufferSize) {
    const auto size = [](auto getBufferSize, QvlSize roi, QvlMaskSize mask) {
        // EXPECT is used since ASSERT cannot stand in a function that returns a value; the -1
        // makes the comparison fail if nothing was written.
        int32_t bytes = -1;
        EXPECT_EQ(QVL_OK, getBufferSize(roi, mask, &bytes));
        return bytes;
    };
    const QvlSize roi{100, 7};  // rows of 112 pixels
    // The product carries the 112-pixel rows; here the total is 720 + 18816 + 480 + 32 = 20048
    // bytes.
    EXPECT_EQ(720 + 21 * 8 * 112 + 480 + 32, size(qvliFilterLaplacianGetBufferSize_32f_C1R, roi, 33));
    EXPECT_EQ(816 + 25 * 4 * 112 + 324 + 1264, size(qvliFilterLaplacianGetBufferSize_8u16s_C1R, roi, 55));
    EXPECT_EQ(424 + 25 * 4 * 112 + 736 + 32, size(qvliFilterLowpassGetBufferSize_32f_C1R, roi, 55));
    EXPECT_EQ(488 + 25 * 4 * 112 + 736 + 32, size(qvliFilterSobelCrossGetBufferSize_32f_C1R, roi, 55));
    EXPECT_EQ(440 + 21 * 2 * 112 + 252 + 1264, size(qvliFilterLowpassGetBufferSize_8u_C1R, roi, 33));
    EXPECT_EQ(440 + 21 * 2 * 112 + 252 + 1264, size(qvliFilterSobelCrossGetBufferSize_8u16s_C1R, roi, 33));

    // The 7 marks a size that was not written. The null pointer is reported ahead of the empty
    // roi, and that ahead of mask 3.
    int32_t bytes = 7;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFilterLowpassGetBufferSize_8u_C1R({0, 1}, 3, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliFilterLowpassGetBufferSize_8u_C1R({0, 1}, 3, &bytes));
    EXPECT_EQ(QVL_ERR_MASK_SIZE, qvliFilterLowpassGetBufferSize_8u_C1R({1, 1}, 3, &bytes));
    EXPECT_EQ(QVL_ERR_SIZE, qvliFilterLaplacianGetBufferSize_32f_C1R({1 << 24, 1}, 55, &bytes));
    EXPECT_EQ(7, bytes) << "a size that does not fit is not written";
}

TEST(FixedFilter, FirstFailureDecides) {
    uint8_t src[32] = {};
    int16_t dst[32] = {};
    Buffer buffer(5000);
    // Rows keep faults that are checked later, such as mask 35, so the status tells which check
    // comes first. Three pixels take 3 bytes in src and 6 in dst: a dstStep of 5 is too short,
    // while 7 is long enough but odd. In the last row 0x40000000 pixels need 0x80000000 bytes in
    // dst, more than dstStep and more than a 32-bit int holds.
    const struct {
        int16_t* dst;
        int srcStep, dstStep;
        QvlSize roi;
        QvlMaskSize mask;
        QvlBorderType border;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 0, {0, 1}, 35, 2, QVL_ERR_NULL_PTR},
        {dst, 0, 0, {0, 1}, 35, 2, QVL_ERR_SIZE},
        {dst, 2, 7, {3, 1}, 35, 2, QVL_ERR_STEP},
        {dst, 3, 5, {3, 1}, 35, 2, QVL_ERR_STEP},
        {dst, 3, 7, {3, 1}, 35, 2, QVL_ERR_STEP_ALIGN},
        {dst, 3, 6, {3, 1}, 35, 0x10, QVL_ERR_BORDER},
        {dst, 3, 6, {3, 1}, 35, 0x101, QVL_ERR_BORDER},
        {dst, 3, 6, {3, 1}, 35, 1, QVL_ERR_MASK_SIZE},
        {dst, 3, 6, {3, 1}, 33, 1, QVL_OK},
        {dst, 0x7FFFFFFF, 0x7FFFFFFE, {0x40000000, 1}, 33, 1, QVL_ERR_STEP},
    };
    for (const auto& c : cases) {
        for (const auto filter :
             {qvliFilterLaplacianBorder_8u16s_C1R, qvliFilterSobelCrossBorder_8u16s_C1R}) {
            EXPECT_EQ(c.status, filter(src, c.srcStep, c.dst, c.dstStep, c.roi, c.mask, c.border, 0, buffer));
        }
    }
}
