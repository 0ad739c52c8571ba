/*
 * Checks the copies and fills of whole images, of rows under a mask and of single channels. Most
 * tests fill source and destination from separate value ranges, run one operation and compare each
 * element with the image it should have come from, so that an element wrongly written or wrongly
 * kept shows up. Others cover overlapping images, padded rows, negative steps, sizes beyond the
 * cache and the order of the argument checks.
 */
#include "image/copy.h"

#include <gtest/gtest.h>

#include "support/view.h"

using namespace qvl;

TEST(Copy, MovesRoisAndShiftsRowsInPlace) {
    test::Random random;
    test::Image<uint8_t> src(7, 5, 3), dst(7, 5, 3);
    src.randomise(random, 0, 255);
    copyRoi<Pixel<3>>(pixels<3>(src.data(), src.step()), pixels<3>(dst.data(), dst.step()), src.size());
    // 7 pixels of 3 bytes make 21 bytes a row.
    for (int y = 0; y < 5; ++y) EXPECT_EQ(0, std::memcmp(&src.at(0, y), &dst.at(0, y), 21));

    // Source and destination overlap, shifted by one pixel. A plain forward copy would read pixels
    // it had already overwritten and spread the first one along the row.
    copyRoi<Pixel<3>>(pixels<3>(dst.data(), dst.step()), pixels<3>(&dst.at(1, 0), dst.step()), {6, 5});
    for (int y = 0; y < 5; ++y) EXPECT_EQ(0, std::memcmp(&src.at(0, y), &dst.at(1, y), 18));
}

TEST(Copy, JoinsRowsOnlyWhereBothImagesAreContiguous) {
    const std::vector<uint8_t> src = {1, 2, 3, 4};
    std::vector<uint8_t> padded(5), back(4);
    // Rows of 2 bytes at a step of 3: the gap at index 2 must stay 0. Copying the rows as one run
    // of 4 bytes would give {1, 2, 3, 4, 0}.
    copyRoi<uint8_t>({src.data(), 2}, {padded.data(), 3}, {2, 2});
    EXPECT_EQ((std::vector<uint8_t>{1, 2, 0, 3, 4}), padded);
    // Here only the source has a gap; one joined run would carry the padding along and give {1, 2,
    // 0, 3}.
    copyRoi<uint8_t>({padded.data(), 3}, {back.data(), 2}, {2, 2});
    EXPECT_EQ(src, back);
}

TEST(Copy, FillsWithTheWholePixel) {
    test::Image<uint16_t> dst(9, 4, 3);
    // Three different words make a 6-byte pixel, so a fill that repeated a single word would fail.
    fillRoi(View{reinterpret_cast<std::array<uint16_t, 3>*>(dst.data()), dst.step()}, dst.size(), {1, 2, 3});
    for (int y = 0; y < 4; ++y) {
        for (int x = 0; x < 9; ++x) {
            for (int c = 0; c < 3; ++c) ASSERT_EQ(c + 1, dst.at(x, y, c));
        }
    }
}

// Larger than the caches of most processors, so that non-temporal stores are used there.
TEST(Copy, LargeRoisArriveWhole) {
    // 4000 * 3000 pixels of 4 bytes are 48,000,000 bytes, without padding between rows.
    const int width = 4000, height = 3000;
    std::vector<uint32_t> src(size_t{width} * height), dst(src.size());
    fillRoi(View{src.data(), width * 4}, {width, height}, 0x12345678u);
    // Distinct ends reveal a copy that loses the first or last pixel, which the uniform fill would
    // hide.
    src.front() = 1;
    src.back() = 2;
    copyRoi<uint32_t>({src.data(), width * 4}, {dst.data(), width * 4}, {width, height});
    EXPECT_TRUE(src == dst);
    // The comparison above would pass even if fillRoi had written a wrong value, so the value
    // itself is checked once.
    EXPECT_EQ(0x12345678u, dst[1]);
}

template <size_t N>
void expectCopiedAndSet() {
    using P = Pixel<N>;
    test::Random random(N);
    test::Image<uint8_t> src(21, 3, N), dst(21, 3, N);
    src.randomise(random, 0, 255);
    // Starts at the last row and steps backwards, so source row y lands in row 2 - y of dst.
    const View<P> from = test::pixelsOf<P>(src), bottomUp{test::pixelsOf<P>(dst).row(2), -dst.step()};
    ASSERT_EQ(QVL_OK, copyRoiChecked<P>(from, bottomUp, src.size()));
    EXPECT_TRUE(holds(dst, [&](int64_t x, int64_t y, int64_t c) { return src.at(x, 2 - y, c); }));
    // The value is the source's first pixel, which every pixel of dst must now repeat.
    ASSERT_EQ(QVL_OK, setRoi(*from.data, bottomUp, dst.size()));
    EXPECT_TRUE(holds(dst, [&](int64_t, int64_t, int64_t c) { return src.at(0, 0, c); }));
}

TEST(Copy, EveryPixelSizeWithANegativeStep) {
    expectCopiedAndSet<1>();
    expectCopiedAndSet<2>();
    expectCopiedAndSet<3>();
    expectCopiedAndSet<4>();
    expectCopiedAndSet<6>();
    expectCopiedAndSet<8>();
    expectCopiedAndSet<12>();
    expectCopiedAndSet<16>();
}

TEST(Copy, SetsWordsAtAnOddAddress) {
    test::Buffer memory(2 * 33);
    // 33 words take 66 bytes. For this single row a step of 0 is accepted.
    ASSERT_EQ(QVL_OK, setRoi<uint16_t>(0x1234, {memory, 0}, {33, 1}));
    // ArrayAt reads the words, since dereferencing a misaligned uint16_t pointer is undefined.
    for (int i = 0; i < 33; ++i) EXPECT_EQ(0x1234, ArrayAt<uint16_t>{static_cast<uint8_t*>(memory)}[i]);
}

template <class T>
void expectFourthChannelKept() {
    test::Random random;
    test::Image<T> src(9, 2, 4), before(9, 2, 4);
    src.randomise(random, 0, 99);
    // dst is a copy, so before keeps the old values to compare the fourth channel with. They start
    // at 100 while the source ends at 99, so the two cannot be confused.
    test::Image<T> dst = before.randomise(random, 100, 255);
    ASSERT_EQ(QVL_OK, copyRoiKeepCh4<T>(viewOf(src), viewOf(dst), src.size()));
    EXPECT_TRUE(
        holds(dst, [&](int64_t x, int64_t y, int64_t c) { return (c < 3 ? src : before).at(x, y, c); }));
}

TEST(Copy, KeepsTheFourthChannel) {
    expectFourthChannelKept<uint8_t>();
    expectFourthChannelKept<uint16_t>();
    expectFourthChannelKept<float>();
}

template <class P>
void expectMasked() {
    constexpr int width = 37;
    test::Random random;
    test::Image<uint8_t> mask(width, 1), src(width, 1, sizeof(P)), before(width, 1, sizeof(P));
    // About half the entries are 0 and the rest lie anywhere from 1 to 255, because any nonzero
    // byte selects a pixel, not just 255.
    mask.assign([&](int64_t, int64_t, int64_t) { return uint8_t(random(0, 1) * random(1, 255)); });
    src.randomise(random, 0, 99);
    test::Image<uint8_t> copied = before.randomise(random, 100, 255), set = before;
    const P* const from = test::pixelsOf<P>(src).data;
    rowCopyMasked(from, test::pixelsOf<P>(copied).data, width, mask.data());
    // Writes the first source pixel wherever the mask is set, so it is compared with column 0
    // below.
    rowSetMasked(*from, test::pixelsOf<P>(set).data, width, mask.data());
    EXPECT_TRUE(holds(
        copied, [&](int64_t x, int64_t, int64_t c) { return (mask.at(x, 0) ? src : before).at(x, 0, c); }));
    EXPECT_TRUE(holds(set, [&](int64_t x, int64_t, int64_t c) {
        return mask.at(x, 0) ? src.at(0, 0, c) : before.at(x, 0, c);
    }));
}

TEST(Copy, RowsUnderAMask) {
    expectMasked<uint8_t>();
    expectMasked<Pixel<3>>();
}

TEST(Copy, ScattersAndGathersOneChannelOfFour) {
    test::Random random;
    test::Image<uint8_t> plane(19, 1), back(19, 1), before(19, 1, 4);
    plane.randomise(random, 0, 99);
    test::Image<uint8_t> four = before.randomise(random, 100, 255);
    // Writes byte 0 of each group of four and leaves the other three as they were; the gather
    // below picks the same byte out again.
    rowScatter4(plane.data(), four.data(), 19);
    EXPECT_TRUE(
        holds(four, [&](int64_t x, int64_t, int64_t c) { return (c == 0 ? plane : before).at(x, 0, c); }));
    rowGather4(four.data(), back.data(), 19);
    EXPECT_TRUE(holds(back, [&](int64_t x, int64_t, int64_t) { return plane.at(x, 0); }));
}

TEST(Copy, FirstFailureDecidesAndWritesNothing) {
    const uint8_t src[4] = {1};
    uint8_t dst[4] = {};
    // The null pointer is reported before the empty width. Zero and negative sizes are both
    // refused.
    const struct {
        uint8_t* dst;
        Size roi;
        QvlStatus status;
    } cases[] = {
        {nullptr, {0, 1}, QVL_ERR_NULL_PTR}, {dst, {0, 1}, QVL_ERR_SIZE}, {dst, {1, -1}, QVL_ERR_SIZE}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, copyRoiChecked<uint8_t>({src, 4}, {c.dst, 4}, c.roi));
        EXPECT_EQ(c.status, copyRoiKeepCh4<uint8_t>({src, 4}, {c.dst, 4}, c.roi));
        EXPECT_EQ(c.status, setRoi<uint8_t>(1, {c.dst, 4}, c.roi));
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, copyRoiChecked<uint8_t>({nullptr, 4}, {dst, 4}, {1, 1}));
    // The copies and the fill would each have put a 1 here.
    EXPECT_EQ(0, dst[0]);
}
