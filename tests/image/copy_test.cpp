#include "image/copy.h"

#include <gtest/gtest.h>

#include "support/image.h"

using namespace qvl;

TEST(Copy, MovesRegionsAndShiftsRowsInPlace) {
    test::Random random;
    test::Image<uint8_t> src(7, 5, 3), dst(7, 5, 3);
    src.randomise(random, 0, 255);
    copyRoi<Pixel<3>>(pixels<3>(src.data(), src.step()), pixels<3>(dst.data(), dst.step()), src.size());
    for (int y = 0; y < 5; ++y) EXPECT_EQ(0, std::memcmp(&src.at(0, y), &dst.at(0, y), 21));

    copyRoi<Pixel<3>>(pixels<3>(dst.data(), dst.step()), pixels<3>(&dst.at(1, 0), dst.step()), {6, 5});
    for (int y = 0; y < 5; ++y) EXPECT_EQ(0, std::memcmp(&src.at(0, y), &dst.at(1, y), 18));
}

TEST(Copy, FillsWithTheWholePixel) {
    test::Image<uint16_t> dst(9, 4, 3);
    fillRoi(View{reinterpret_cast<std::array<uint16_t, 3>*>(dst.data()), dst.step()}, dst.size(), {1, 2, 3});
    for (int y = 0; y < 4; ++y) {
        for (int x = 0; x < 9; ++x) {
            for (int c = 0; c < 3; ++c) ASSERT_EQ(c + 1, dst.at(x, y, c));
        }
    }
}

TEST(Copy, LargeRegionsArriveWhole) {  // beyond the caches of most processors
    const int width = 4000, height = 3000;
    std::vector<uint32_t> src(size_t{width} * height), dst(src.size());
    fillRoi(View{src.data(), width * 4}, {width, height}, 0x12345678u);
    src.front() = 1;
    src.back() = 2;
    copyRoi<uint32_t>({src.data(), width * 4}, {dst.data(), width * 4}, {width, height});
    EXPECT_TRUE(src == dst);
    EXPECT_EQ(0x12345678u, dst[1]);
}
