/*
 * Checks flipImage on every axis, element type and channel count, both between images and in
 * place, and imagesOverlap, which tells whether two views share a byte. Expected pixels come from
 * the coordinate formula of each axis. Flips about a diagonal swap width and height, take one
 * channel and refuse overlapping images, so they are tested apart from the other three. The
 * remaining tests cover equal pointers with different steps and the order of the argument checks.
 */
#include "image/flip.h"

#include <set>

#include "support/view.h"

using namespace qvl;
using enum FlipAxis;

template <class T, int channels>
void expectFlips() {
    test::Random random(channels);
    for (const QvlSize roi : {QvlSize{1, 1}, {1, 4}, {5, 1}, {4, 3}, {67, 6}}) {
        const int64_t lastX = roi.width - 1, lastY = roi.height - 1;
        // Sized with width and height swapped, as source for the diagonal flips, whose roi is the
        // size of the destination.
        test::Image<T> src(roi.width, roi.height, channels), turned(roi.height, roi.width, channels),
            dst = src;
        src.randomise(random, 0, 255);
        turned.randomise(random, 0, 255);
        for (const FlipAxis axis : {horizontal, vertical, both}) {
            const auto flipped = [&](int64_t x, int64_t y, int64_t c) {
                // The axis names the line that stays in place: horizontal keeps x and reverses the
                // rows, vertical keeps y and reverses the columns.
                return src.at(axis == horizontal ? x : lastX - x, axis == vertical ? y : lastY - y, c);
            };
            ASSERT_EQ(QVL_OK, (flipImage<channels, T>(viewOf(src), viewOf(dst), roi, axis)));
            EXPECT_TRUE(holds(dst, flipped)) << "axis " << int(axis);
            // A fresh copy each time, as the flip destroys its source. With 3 rows, flipping both
            // ways must also reverse the middle row within itself.
            test::Image<T> inPlace = src;
            ASSERT_EQ(QVL_OK, (flipImage<channels, T>(viewOf(inPlace), viewOf(inPlace), roi, axis)));
            EXPECT_TRUE(holds(inPlace, flipped)) << "in place, axis " << int(axis);
        }
        for (const FlipAxis axis : {mainDiagonal, antiDiagonal}) {
            // Several channels are refused for the diagonals, which leaves no result to compare.
            ASSERT_EQ(channels == 1 ? QVL_OK : QVL_ERR_OPTION,
                      (flipImage<channels, T>(viewOf(turned), viewOf(dst), roi, axis)));
            if (channels > 1) continue;
            EXPECT_TRUE(holds(dst,
                              [&](int64_t x, int64_t y, int64_t) {
                                  // For a 4 x 3 destination the source is 3 x 4: the main diagonal
                                  // takes (x, y) from (y, x), while the other takes (0, 0) from
                                  // (2, 3), the last source pixel.
                                  return axis == mainDiagonal ? turned.at(y, x)
                                                              : turned.at(lastY - y, lastX - x);
                              }))
                << "axis " << int(axis);
        }
    }
}

TEST(Flip, EveryAxisTypeAndChannelCount) {
    expectFlips<uint8_t, 1>();
    expectFlips<uint8_t, 3>();
    expectFlips<uint8_t, 4>();
    expectFlips<uint16_t, 1>();
    expectFlips<uint16_t, 3>();
    expectFlips<uint16_t, 4>();
    expectFlips<float, 1>();
    expectFlips<float, 3>();
    expectFlips<float, 4>();
}

TEST(Flip, ImagesOverlapWhereTheyShareAByte) {
    uint8_t memory[128] = {};
    test::Random random;
    for (int round = 0; round < 2000; ++round) {
        View<const uint8_t> views[2];
        Size sizes[2] = {{0, 0}, {0, 0}};
        std::set<const uint8_t*> bytes[2];
        for (int i = 0; i < 2; ++i) {
            // The furthest byte is 30 + 4 * 16 + 4 = 98, within the 128. Steps may be smaller than
            // the width, so the rows of one view can overlap each other.
            views[i] = {memory + random(0, 30), random(1, 16)};
            sizes[i] = {random(1, 5), random(1, 5)};
            for (int64_t y = 0; y < sizes[i].height; ++y) {
                for (int64_t x = 0; x < sizes[i].width; ++x) bytes[i].insert(views[i].row(y) + x);
            }
        }
        // The reference compares the actual addresses of both views.
        const bool shared = std::any_of(bytes[0].begin(), bytes[0].end(),
                                        [&](const uint8_t* p) { return bytes[1].contains(p); });
        ASSERT_EQ(shared, imagesOverlap(views[0], sizes[0], views[1], sizes[1])) << "round " << round;
    }
    // The roi is the destination's, 2 x 4, so the source is 4 x 2. It covers bytes 8 to 11 and 16
    // to 19, the destination 1, 2, 9, 10, 17, 18, 25 and 26, so they share four.
    EXPECT_EQ(QVL_ERR_MODE, (flipImage<1, uint8_t>({memory + 8, 8}, {memory + 1, 8}, {2, 4}, mainDiagonal)))
        << "crossed, with no corner of one in the other";
    EXPECT_EQ(QVL_OK, (flipImage<1, uint8_t>({memory + 8, 8}, {memory + 4, 8}, {2, 4}, mainDiagonal)))
        << "side by side";
    // Bytes 3 and 11 are shared, which a source width of 2 taken from the roi would miss.
    EXPECT_EQ(QVL_ERR_MODE, (flipImage<1, uint8_t>({memory, 8}, {memory + 3, 8}, {2, 4}, mainDiagonal)))
        << "the source is as wide as the destination is high";
}

TEST(Flip, EqualPointersWithDifferentStepsAreNotInPlace) {
    std::array<uint8_t, 3> column = {1, 2, 3};
    // One column has nothing to reverse, so this is a copy of rows at offsets 0 and 2 to offsets 0
    // and 1. Treated as in place it would leave the 2 standing.
    ASSERT_EQ(QVL_OK, (flipImage<1, uint8_t>({column.data(), 2}, {column.data(), 1}, {1, 2}, vertical)));
    EXPECT_EQ((std::array<uint8_t, 3>{1, 3, 3}), column);
}

TEST(Flip, FirstFailureDecidesAndWritesNothing) {
    float src[2] = {1, 2}, dst[2] = {};
    // Axes 3 and 4 check pointer, step, size and then overlap, and refuse a step of 6 because it
    // is no multiple of a float's 4 bytes. The invalid axes -1 and 5 are reported after pointer
    // and size, without regard to the step.
    const struct {
        float* dst;
        int step, width, axis;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 0, -1, QVL_ERR_NULL_PTR}, {dst, 0, 0, -1, QVL_ERR_SIZE},
        {dst, 0, 1, -1, QVL_ERR_OPTION},       {dst, 4, 1, 5, QVL_ERR_OPTION},
        {src, 4, 1, 5, QVL_ERR_OPTION},        {nullptr, 0, 0, 3, QVL_ERR_NULL_PTR},
        {dst, 0, 0, 3, QVL_ERR_STEP},          {dst, 6, 0, 4, QVL_ERR_STEP},
        {src, 4, 0, 3, QVL_ERR_SIZE},          {src, 4, 1, 4, QVL_ERR_MODE},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, (flipImage<1, float>({src, 4}, {c.dst, c.step}, {c.width, 1}, FlipAxis(c.axis))));
    }
    EXPECT_EQ(QVL_ERR_STEP, (flipImage<1, float>({src, 6}, {dst, 4}, {1, 1}, mainDiagonal)));
    EXPECT_EQ(0, dst[0]);
    EXPECT_EQ(QVL_OK, (flipImage<1, float>({src, 0}, {dst, -3}, {2, 1}, vertical))) << "any step will do";
    EXPECT_EQ(2, dst[0]);
}
