/*
 * Compares the tracker's window kernels and block sums with plain arithmetic, without a tolerance.
 * The tests fill small images, hand views of them to a kernel or to a FlowBlock, and read the
 * results back. The views refer to the images' own memory, so the images have to outlive a block
 * built over them.
 */
#include "motion/flow_windows.h"

#include <gtest/gtest.h>

#include <cmath>

#include "motion/flow_sums.h"
#include "support/image.h"
#include "support/view.h"

using namespace qvl;
using namespace qvl::test;

template <class T>
void expectDerivatives(int low, int high) {
    Random random;
    for (int width = 1; width <= 21; ++width) {
        const int height = 1 + width % 7;
        // The block has a border of one pixel on every side for the 3 x 3 neighbourhood, so result
        // (x, y) belongs to block pixel (x + 1, y + 1).
        Image<T> block(width + 2, height + 2), dx(width, height), dy(width, height);
        block.randomise(random, low, high);
        optFlowWindowDeriv<T>(viewOf(block), block.size(), {viewOf(dx), viewOf(dy)});
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const auto at = [&](int right, int down) {
                    return double(block.at(x + 1 + right, y + 1 + down));
                };
                // Integer results round halves to even: a sum of 16 is stored as 0, one of 48 as
                // 2.
                const auto stored = [](double sum) {
                    return std::is_integral_v<T> ? std::nearbyint(sum / 32) : sum / 32;
                };
                ASSERT_EQ(
                    stored(3 * (at(1, -1) - at(-1, -1) + at(1, 1) - at(-1, 1)) + 10 * (at(1, 0) - at(-1, 0))),
                    dx.at(x, y));
                ASSERT_EQ(
                    stored(3 * (at(-1, 1) - at(-1, -1) + at(1, 1) - at(1, -1)) + 10 * (at(0, 1) - at(0, -1))),
                    dy.at(x, y));
            }
        }
    }
}

TEST(FlowWindows, DerivativesAreScharrsOver32) {
    expectDerivatives<float>(-1000, 1000);
    expectDerivatives<int16_t>(0, 32640);
    expectDerivatives<int16_t>(-32768, 32767);
}

TEST(FlowWindows, RampsAndBlocksWithoutAnInterior) {
    Image<int16_t> block(3, 3), dx(1, 1), dy(1, 1);
    block.assign([](int64_t x, int64_t, int64_t) { return int16_t(128 * x); });
    optFlowWindowDeriv<int16_t>(viewOf(block), {3, 3}, {viewOf(dx), viewOf(dy)});
    // A width or height of 2 leaves no interior pixel, so nothing may be written. The outputs are
    // swapped: a stray write would put the ramp's 128 into dy.
    optFlowWindowDeriv<int16_t>(viewOf(block), {2, 3}, {viewOf(dy), viewOf(dx)});
    optFlowWindowDeriv<int16_t>(viewOf(block), {3, 2}, {viewOf(dy), viewOf(dx)});
    EXPECT_EQ(128, dx.at(0, 0));
    EXPECT_EQ(0, dy.at(0, 0));
}

TEST(FlowWindows, InterpolationRoundsHalvesToEven) {
    Image<int16_t> src(14, 2), dst(13, 1);
    src.assign([](int64_t x, int64_t y, int64_t) { return int16_t(x - 5 + 2 * y); });
    optFlowWindowInterp(viewOf(src), viewOf(dst), dst.size(), {0, 0});
    for (int x = 0; x < 13; ++x) EXPECT_EQ(src.at(x, 0), dst.at(x, 0));
    // The mean of four neighbours is x - 3.5, so each sample is a tie: x = 0 gives -3.5 and -4, x
    // = 1 gives -2.5 and -2.
    optFlowWindowInterp(viewOf(src), viewOf(dst), dst.size(), {0.5f, 0.5f});
    for (int x = 0; x < 13; ++x) EXPECT_EQ(std::nearbyint(x - 3.5), dst.at(x, 0));
}

TEST(FlowWindows, IntegerSumsAreExactAtTheirLimits) {
    Image<int16_t> previous(48, 40), next(48, 40), dx(48, 40), dy(48, 40);
    previous.assign([](auto...) { return int16_t{32640}; });
    next.assign([](auto...) { return int16_t{0}; });
    dx.assign([](auto...) { return int16_t{16320}; });
    dy.assign([](auto...) { return int16_t{-16319}; });
    // The block takes 37 of the 48 columns. Two squared differences already make 2130739200, just
    // below the 2147483647 that a signed 32-bit sum can hold.
    const FlowBlock<int16_t> block{viewOf(previous), viewOf(next), {viewOf(dx), viewOf(dy)}, {37, 40}};
    constexpr double n = 37 * 40;
    EXPECT_EQ((std::array{n * 16320 * 16320, n * 16320 * -16319, n * 16319 * 16319}), block.gradientSums());
    EXPECT_EQ((std::array{n * 16320 * 32640, n * -16319 * 32640}), block.mismatchSums());
    EXPECT_EQ(32640.0 * 32640, block.meanSquaredDifference());
}

TEST(FlowWindows, OnlyTheProductsOfTwoDerivativesAreRoundedToFloat) {
    // The exact square is 16785409, which a float rounds to 16785408. The block covers one pixel
    // of the four, so counting the others would show too.
    constexpr float value = 4097;  // its square needs 25 bits
    Image<float> window(4, 1), zeros(4, 1);
    window.assign([=](auto...) { return value; });
    zeros.assign([](auto...) { return 0.0f; });
    const FlowBlock<float> block{viewOf(window), viewOf(zeros), {viewOf(window), viewOf(window)}, {1, 1}};
    EXPECT_EQ(value * value, block.gradientSums()[0]);
    EXPECT_EQ(double{value} * value, block.mismatchSums()[0]);
}
