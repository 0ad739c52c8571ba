/*
 * Checks the conversion of byte images to float, with ordinary and with non-temporal stores, and
 * the order in which bad arguments are reported.
 */
#include "image/convert.h"

#include "support/view.h"

using namespace qvl;

TEST(ConvertImage, BytesBecomeFloats) {
    test::Random random;
    // With three channels the rows have 3, 15 and 111 elements, none divisible by 4, so a loop
    // over vectors leaves a tail.
    for (const int width : {1, 5, 37}) {
        test::Image<uint8_t> src(width, 3, 3);
        test::Image<float> dst(width, 3, 3);
        src.randomise(random, 0, 255);
        ASSERT_EQ(QVL_OK, convertImage<3>(viewOf(src), viewOf(dst), src.size()));
        EXPECT_TRUE(holds(dst, [&](int64_t x, int64_t y, int64_t c) { return src.at(x, y, c); }));
    }
}

TEST(ConvertImage, NonTemporalStoresGiveTheSameValues) {
    test::Random random;
    test::Image<uint8_t> src(2500, 2);  // rows of several blocks
    test::Image<float> dst(2500, 2);
    src.randomise(random, 0, 255);
    // Claiming more bytes touched than the cache holds selects non-temporal stores, however small
    // the image is.
    const Bytes touched = 2, cacheSize = 1;
    eachImageElement<uint8_t>(viewOf(src), viewOf(dst), src.size(), convertElement<float, uint8_t>,
                              WriteOnly(touched, cacheSize));
    EXPECT_TRUE(holds(dst, [&](int64_t x, int64_t y, int64_t) { return src.at(x, y); }));
}

TEST(ConvertImage, FirstFailureDecides) {
    const uint8_t src[2] = {7, 8};
    float dst[2] = {};
    // With one channel the pointers are checked before the size. With three, an empty width comes
    // before the pointers and an empty height after them.
    EXPECT_EQ(QVL_ERR_NULL_PTR, convertImage({nullptr, 0}, {dst, 0}, {0, 1}));
    EXPECT_EQ(QVL_ERR_SIZE, convertImage<3>({nullptr, 0}, {dst, 0}, {0, 1}));
    EXPECT_EQ(QVL_ERR_NULL_PTR, convertImage<3>({src, 0}, {nullptr, 0}, {1, 0}));
    EXPECT_EQ(QVL_ERR_SIZE, convertImage({src, 0}, {dst, 0}, {0, 1}));
    EXPECT_EQ(QVL_ERR_STEP, convertImage({src, 1}, {dst, 0}, {2, 1}));
    EXPECT_EQ(0, dst[0]);
    EXPECT_EQ(QVL_OK, convertImage({src, 1}, {dst, 1}, {2, 1})) << "steps need only be positive";
    EXPECT_EQ(8, dst[1]);
}
