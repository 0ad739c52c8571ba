/*
 * Stores floats as 8-bit and 16-bit integers through vector lanes, once rounded to nearest and
 * once truncated, and loads the rounded ones back. Ties go to the even number, values out of range
 * stop at the nearer limit, and NaN becomes 0 for unsigned and the minimum for signed types.
 */
#include "simd/lanes.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

using namespace qvl;

// 23 elements take one step of sixteen, one of four and three single ones.
template <class T>
void expectStores(std::array<float, 5> values, std::array<int, 5> nearest, std::array<int, 5> truncated) {
    constexpr int size = 23;
    T near[size], cut[size];
    float row[size], back[size];
    // Elements 16 to 19 hold values 1 to 4 and the single ones values 0 to 2, so a value in slot 1
    // or 2 meets every lane width.
    for (int i = 0; i < size; ++i) row[i] = values[i % 5];
    eachLane<F16>(size, [&](auto lane, int64_t i) {
        storeNearest(near + i, load<decltype(lane)>(row + i));
        storeTruncated(cut + i, load<decltype(lane)>(row + i));
    });
    eachLane<F16>(size,
                  [&](auto lane, int64_t i) { storeNearest(back + i, load<decltype(lane)>(near + i)); });
    for (int i = 0; i < size; ++i) {
        EXPECT_EQ(nearest[i % 5], near[i]) << row[i];
        EXPECT_EQ(truncated[i % 5], cut[i]) << row[i];
        EXPECT_EQ(nearest[i % 5], back[i]);
    }
}

TEST(Lanes, RoundAndSaturate) {
    expectStores<uint8_t>({0.5f, 1.5f, 254.5f, NAN, 254.5f}, {0, 2, 254, 0, 254}, {0, 1, 254, 0, 254});
    expectStores<uint8_t>({-3, 300, 1e20f, -INFINITY, 1e20f}, {0, 255, 255, 0, 255}, {0, 255, 255, 0, 255});
    expectStores<int8_t>({-3.5f, 127.5f, -1e20f, -2.5f, NAN}, {-4, 127, -128, -2, -128},
                         {-3, 127, -128, -2, -128});
    expectStores<int16_t>({-3.7f, 32767.4f, 1e20f, NAN, -4e4f}, {-4, 32767, 32767, -32768, -32768},
                          {-3, 32767, 32767, -32768, -32768});
    expectStores<uint16_t>({40000.6f, 65535.4f, 1e20f, NAN, 50000.5f}, {40001, 65535, 65535, 0, 50000},
                           {40000, 65535, 65535, 0, 50000});
}
