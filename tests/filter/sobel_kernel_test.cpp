/*
 * Checks the taps that the 16-bit and float Sobel generators write for a size, derivative order
 * and sign, and the sizes and orders they refuse.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "qvlcv.h"

TEST(SobelKernel, SmoothsAndDifferentiates) {
    const struct {
        int order, sign;
        // The taps convolve order copies of {-1, 1} with size - 1 - order copies of {1, 1}: size 5
        // and order 2 give {1, 0, -2, 0, 1}. A negative sign negates them, whatever its magnitude.
        std::vector<int> taps;
    } cases[] = {
        {0, 0, {1}},
        {0, -1, {-1}},
        {0, 1, {1, 2, 1}},
        {1, 1, {-1, 0, 1}},
        {2, 0, {1, -2, 1}},
        {0, 0, {1, 4, 6, 4, 1}},
        {1, -7, {1, 2, 0, -2, -1}},
        {2, 0, {1, 0, -2, 0, 1}},
        {3, 0, {-1, 0, 3, 0, -3, 0, 1}},
    };
    for (const auto& c : cases) {
        std::vector<int16_t> shorts(c.taps.size(), 99);
        std::vector<float> floats(c.taps.size(), 99);
        EXPECT_EQ(QVL_OK, qvliGenSobelKernel_16s(shorts.data(), int(shorts.size()), c.order, c.sign));
        EXPECT_EQ(QVL_OK, qvliGenSobelKernel_32f(floats.data(), int(floats.size()), c.order, c.sign));
        EXPECT_EQ(c.taps, std::vector<int>(shorts.begin(), shorts.end()));
        EXPECT_EQ(c.taps, std::vector<int>(floats.begin(), floats.end()));
    }
}

TEST(SobelKernel, KeepsLowBitsAndNegativeZero) {
    int16_t shorts[19];
    float floats[3];
    EXPECT_EQ(QVL_OK, qvliGenSobelKernel_16s(shorts, 19, 0, 0));
    // The middle tap is 18 choose 9 = 48620, of which the low 16 bits read as -16916.
    EXPECT_EQ(48620 - 65536, shorts[9]);
    EXPECT_EQ(QVL_OK, qvliGenSobelKernel_32f(floats, 3, 1, -1));
    // -0.0 compares equal to 0, so the sign bit has to be tested.
    EXPECT_TRUE(std::signbit(floats[1]));
}

TEST(SobelKernel, RefusesBadSizesAndOrders) {
    float taps[5];
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliGenSobelKernel_32f(nullptr, 4, 9, 0));
    // {-1, -2} is odd and has its order below its size, so only its being negative rules it out.
    const struct { int size, order; } cases[] = {{1, 1}, {3, 3}, {4, 1}, {0, -1}, {3, -1}, {-1, -2}};
    for (const auto& c : cases) EXPECT_EQ(QVL_ERR_SIZE, qvliGenSobelKernel_32f(taps, c.size, c.order, 0));
}
