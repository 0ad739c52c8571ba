// What the row filters can do beyond their exports.
#include "filter/row_kernels.h"

#include <gtest/gtest.h>

#include <cmath>

#include "filter/row_pipeline.h"
#include "support/correlate.h"

using namespace qvl;
using namespace qvl::test;

namespace {

// Gives the expected value as a correlation with a kernel one row high.
template <class T, class Tap>
double rowSum(const Image<T>& src, int64_t x, int64_t y, const std::vector<Tap>& taps, FilterBorder border) {
    return correlate(
        src, x, y, 0, int(taps.size()), 1, [&](int i, int) { return taps[i]; }, border);
}

template <class Form>
void expectEveryKind() {
    using Src = typename Form::Src;
    using Dst = typename Form::Dst;
    using Tap = typename Form::Tap;
    // Symmetric and antisymmetric taps, some with zeros, all whole numbers. Their absolute values
    // add up to 16 at most, so a sum stays within 16 * 255 = 4080, exact in int16_t and float.
    const std::vector<Tap> tapSets[] = {{1, 0, 1},         {0, 8, 0},       {1, 1, 1},      {3, 10, 3},
                                        {1, 0, -1},        {1, 2, 1},       {1, -2, 1},     {1, 0, -2, 0, 1},
                                        {1, 2, 0, -2, -1}, {1, 1, 1, 1, 1}, {1, 4, 6, 4, 1}};
    const Src value = 201;
    Random random;
    for (const std::vector<Tap>& taps : tapSets) {
        const int size = int(taps.size());
        for (const int width : {1, 2, 3, 9, 27}) {
            // The margin of 2 is the reach of five taps to either side.
            Image<Src> src(width, 2, 1, 2);
            src.randomise(random, 0, 255);
            for (const QvlBorderType code : withAnySides({QVL_BORDER_REPLICATE, borderWrap, QVL_BORDER_MIRROR,
                                                          borderMirrorWithEdge, QVL_BORDER_CONSTANT})) {
                Image<Dst> dst(width, 2);
                // Results go out through one pointer per row, not through a start and a step.
                Dst* const rows[] = {&dst.at(0, 0), &dst.at(0, 1)};
                Buffer buffer(64);
                // size / 2 is the index of the middle tap: 1 of three, 2 of five.
                row_pipeline::run<Form>({src.data(), src.step()}, rows, src.size(),
                                        Kernel<Tap>{taps.data(), size, 1, size / 2}, code, &value, buffer);
                // Covers both rows in one loop, column by column: i = 5 is x 2 in row 1.
                for (int i = 0; i < 2 * width; ++i) {
                    ASSERT_EQ(rowSum(src, i / 2, i % 2, taps, {code, double(value)}), dst.at(i / 2, i % 2))
                        << testing::PrintToString(taps) << ", width " << width << ", border " << code;
                }
            }
        }
    }
}

}  // namespace

TEST(RowKernels, FixedTapsWithEveryKindOfBorder) {
    using namespace row_pipeline;
    expectEveryKind<Form8u16s<1>>();
    expectEveryKind<Form32f<1>>();
}

TEST(RowKernels, FloatTaps) {
    // The taps are multiples of 1 / 4 and the sums stay below 2^24 quarters, so float holds them
    // exactly and the order of additions cannot matter.
    const std::vector<float> tapSets[] = {
        {0.5f, 2, -0.25f}, {0.75f, -1, 0.75f}, {1, 0.5f, -2, 0.25f, 3}, {0.25f, -1, 2, -1, 0.25f}};
    constexpr int width = 23;
    Random random;
    for (const std::vector<float>& taps : tapSets) {
        const int size = int(taps.size());
        Image<int16_t> words(width, 1, 1, size / 2), rounded(width, 1);
        Image<float> floats(width, 1, 1, size / 2), exact(width, 1);
        words.randomise(random, -32768, 32767);
        floats.assign([&](int64_t x, int64_t y, int64_t) { return words.at(x, y); });
        // Both functions take a pointer to the pixel under the first tap, not the middle one, so
        // they start size / 2 pixels to the left, in the margin.
        rowPipelineFloatKernel(words.data() - size / 2, rounded.data(), taps.data(), size, width);
        rowPipelineNKernelMain(floats.data() - size / 2, exact.data(), taps.data(), size, width);
        for (int x = 0; x < width; ++x) {
            const double sum = rowSum(words, x, 0, taps, {QVL_BORDER_IN_MEMORY});
            // Such taps often give exact halves; nearbyint, in the default rounding mode, sends
            // them to the even neighbour, so 2.5 becomes 2.
            EXPECT_EQ(std::nearbyint(std::clamp(sum, -32768.0, 32767.0)), rounded.at(x, 0));
            EXPECT_EQ(sum, exact.at(x, 0));
        }
    }
}

TEST(RowKernels, SymmetricTapsScaledByADouble) {
    Random random;
    for (const int width : {1, 4, 19}) {
        // 1 / 16 undoes the taps' total of 16. With -0.3, five pixels of -32768 would give
        // 157286.4, which is capped at 32767.
        for (const double scale : {1.0 / 16, -0.3}) {
            Image<int16_t> src(width, 2), dst(width, 1);
            src.randomise(random, -32768, 32767);
            int16_t* const rows[] = {dst.data(), nullptr};
            const View<const int16_t> view{src.data(), src.step()};
            // Half of the symmetric taps is passed, outermost first: {1, 4, 6} stands for 1 4 6 4
            // 1. The second of the two rows has a null destination and the call returns false, yet
            // the first row is written, as the loop below checks.
            EXPECT_FALSE(rowPipelineLowKernel5SymScale(view, rows, {width, 2}, {1, 4, 6}, scale));
            for (int x = 0; x < width; ++x) {
                const double sum = rowSum(src, x, 0, std::vector{1, 4, 6, 4, 1}, {QVL_BORDER_REPLICATE});
                EXPECT_EQ(std::nearbyint(std::clamp(sum * scale, -32768.0, 32767.0)), dst.at(x, 0));
            }
            // With one row the null pointer is not reached, and the same call returns true.
            EXPECT_TRUE(rowPipelineLowKernel5SymScale(view, rows, {width, 1}, {1, 4, 6}, scale));
        }
    }
}
