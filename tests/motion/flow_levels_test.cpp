/*
 * Checks how an image becomes two planes of derivatives for one flow level, and how the row
 * helpers for scaling and conversion round, saturate and refuse. The expected derivatives are
 * worked out in double from pixels whose coordinates are clamped to the image. The integer
 * products are compared with a fixed table.
 */
#include "motion/flow_levels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "support/image.h"

using namespace qvl;
using namespace qvl::test;

template <class Src>
void expectPlanes(int most, double gain) {
    Random random;
    Image<Src> image(19, 5);
    image.randomise(random, 0, most);
    Buffer work(4000);
    const auto planes = prepareFlowLevel<Src>({image.data(), image.step()}, image.size(),
                                              WorkBuffer(static_cast<uint8_t*>(work)));
    // Starting at -1 also reads the row above and the column to the left of each plane, which must
    // hold zeros.
    for (int y = -1; y < 5; ++y) {
        for (int x = -1; x < 19; ++x) {
            const auto at = [&](int right, int down) {
                return double(image.at(std::clamp(x + right, 0, 18), std::clamp(y + down, 0, 4)));
            };
            // The weights 3, 10 and 3 add up to 16, so bytes give at most 16 * 255 = 4080; with
            // the gain of 4 that is 16320, which fits in 16 bits.
            const double dx =
                3 * (at(1, -1) - at(-1, -1) + at(1, 1) - at(-1, 1)) + 10 * (at(1, 0) - at(-1, 0));
            const double dy =
                3 * (at(-1, 1) - at(-1, -1) + at(1, 1) - at(1, -1)) + 10 * (at(0, 1) - at(0, -1));
            const bool isPadding = x < 0 || y < 0;
            ASSERT_EQ(isPadding ? 0 : dx * gain, planes.x.row(y)[x]) << x << ", " << y;
            ASSERT_EQ(isPadding ? 0 : dy * gain, planes.y.row(y)[x]) << x << ", " << y;
        }
    }
}

TEST(FlowLevels, PlanesHoldScharrDerivativesBehindZeros) {
    expectPlanes<uint8_t>(255, 4);
    expectPlanes<uint16_t>(65535, 1.0 / 32);
    expectPlanes<float>(1000, 1.0 / 32);
}

TEST(FlowLevels, IntegerProductsRoundToEvenAndSaturate) {
    using Row = std::array<int16_t, 5>;
    // The result is src * factor / 2^scaleFactor, so a negative scale factor enlarges. Halves go
    // to the even neighbour: 5 / 2 gives 2 and 7 / 2 gives 4. An empty expected row means five
    // zeros; in the last one even 2^30 / 2^31 = 0.5 becomes 0.
    const struct {
        int16_t factor;
        int scaleFactor;
        Row src, expected;
    } cases[] = {
        {4, 0, {-16320, -1, 0, 8192, 16320}, {-32768, -4, 0, 32767, 32767}},
        {1, 0, {-32768, -1, 0, 1, 32767}, {-32768, -1, 0, 1, 32767}},
        {1, 1, {3, 5, -3, -1, 7}, {2, 2, -2, 0, 4}},
        {3, 3, {4, 12, -4, 5, 32767}, {2, 4, -2, 2, 12288}},
        {3, -2, {1, -1, 2730, 2731, -2731}, {12, -12, 32760, 32767, -32768}},
        {-2, -15, {0, 7, -7, 1, -1}, {0, -32768, 32767, -32768, 32767}},
        {0, -3, {1, 2, 3, 4, 5}, {}},
        {-32768, 31, {-32768, 32767, 3, 4, 5}, {}},
    };
    for (const auto& c : cases) {
        Row row = c.src;
        ASSERT_EQ(QVL_OK,
                  optFlowMulCRoi({row.data(), 10}, c.factor, {row.data(), 10}, {5, 1}, c.scaleFactor));
        EXPECT_EQ(c.expected, row);
    }
}

TEST(FlowLevels, Statuses) {
    const uint16_t word = 65535;
    float value = 0;
    EXPECT_EQ(QVL_ERR_NULL_PTR, optFlowConvertRoi({nullptr, 2}, {&value, 0}, {0, 1}));
    EXPECT_EQ(QVL_ERR_SIZE, optFlowConvertRoi({&word, 2}, {&value, 0}, {0, 1}));
    EXPECT_EQ(QVL_ERR_STEP, optFlowConvertRoi({&word, 2}, {&value, 0}, {1, 1}));
    EXPECT_EQ(QVL_OK, optFlowConvertRoi({&word, 1}, {&value, 1}, {1, 1}));
    EXPECT_EQ(QVL_ERR_NULL_PTR, optFlowMulCRoi({&value, 4}, 2, {nullptr, 4}, {1, 0}));
    EXPECT_EQ(QVL_ERR_SIZE, optFlowMulCRoi({&value, 4}, 2, {&value, 4}, {1, 0}));
    // The conversion wrote 65535, and the refused multiplications after it must not have doubled
    // that.
    EXPECT_EQ(65535, value);
}
