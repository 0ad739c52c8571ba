/*
 * Checks the copies that place a region inside a larger image and fill the border round it with a
 * constant, the nearest pixel or a reflection. expectBorders compares the whole destination with a
 * reference that maps each position back to a source pixel, for copies between two images and
 * within one. The last test fixes the order in which bad arguments are reported and that the
 * destination stays untouched.
 */
#include "image/border_copy.h"

#include "support/border.h"
#include "support/view.h"

using namespace qvl;

template <size_t N>
void expectBorders() {
    using P = Pixel<N>;
    // Region, whole, top border, left border; right and bottom are what remains. {{2, 3}, {15,
    // 14}, 6, 7} leaves 15 - 7 - 2 = 6 on the right and 14 - 6 - 3 = 5 below, wider than the
    // region, so the mirror has to reflect repeatedly.
    const BorderLayout layouts[] = {{{3, 2}, {3, 2}, 0, 0},
                                    {{1, 1}, {6, 4}, 1, 2},
                                    {{2, 3}, {15, 14}, 6, 7},
                                    {{19, 4}, {22, 5}, 0, 3},
                                    {{5, 5}, {7, 7}, 2, 0}};
    test::Random random(N);
    for (const BorderLayout& layout : layouts) {
        test::Image<uint8_t> src(layout.roi.width, layout.roi.height, N), value(1, 1, N);
        src.randomise(random, 0, 255);
        value.randomise(random, 0, 255);
        const auto withBorder = [&](QvlBorderType kind) {
            return [&, kind](int64_t x, int64_t y, int64_t c) {
                // Positions count from the region's corner. A missing result on either axis stands
                // for the constant.
                const auto sx = test::borderSource(x - layout.left, src.width(), kind, false, false);
                const auto sy = test::borderSource(y - layout.top, src.height(), kind, false, false);
                return sx && sy ? src.at(*sx, *sy, c) : value.at(0, 0, c);
            };
        };
        test::Image<uint8_t> dst(layout.whole.width, layout.whole.height, N);
        const View<P> from = test::pixelsOf<P>(src), to = test::pixelsOf<P>(dst);
        P* const roiInside = to.row(layout.top) + layout.left;
        for (const QvlBorderType kind : {QVL_BORDER_REPLICATE, QVL_BORDER_MIRROR}) {
            const auto copy = kind == QVL_BORDER_MIRROR ? copyMirrorBorder<P> : copyReplicateBorder<P>;
            // Also puts the region at its place inside dst, where the in-place copy below needs
            // it.
            ASSERT_EQ(QVL_OK, copyConstBorder<P>(from, to, layout, test::pixelsOf<P>(value).data));
            EXPECT_TRUE(holds(dst, withBorder(QVL_BORDER_CONSTANT)));
            // Equal pointers mean in place: both views start at the region, not at the corner of
            // the whole, and a source step of 0 is accepted.
            ASSERT_EQ(QVL_OK, copy({roiInside, 0}, {roiInside, to.step}, layout));
            EXPECT_TRUE(holds(dst, withBorder(kind))) << "in place, kind " << kind;
            // Wipes out the correct result of the in-place copy, which would otherwise hide pixels
            // that the next copy misses.
            dst.randomise(random, 0, 255);
            ASSERT_EQ(QVL_OK, copy(from, to, layout));
            EXPECT_TRUE(holds(dst, withBorder(kind))) << "kind " << kind;
        }
    }
}

TEST(BorderCopy, EveryKindAndPixelSize) {
    expectBorders<1>();
    expectBorders<2>();
    expectBorders<3>();
    expectBorders<4>();
    expectBorders<6>();
    expectBorders<8>();
    expectBorders<12>();
    expectBorders<16>();
}

TEST(BorderCopy, FirstFailureDecidesAndWritesNothing) {
    const uint8_t src = 1;
    uint8_t dst = 0;
    // The pointer is reported before the step, and the step before the layout. In the fourth case
    // the whole width INT64_MIN minus the left border 1 would wrap to a large positive number.
    const struct {
        uint8_t* dst;
        int step;
        BorderLayout layout;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, {{0, 1}, {1, 1}, 0, 0}, QVL_ERR_NULL_PTR},
        {&dst, 0, {{0, 1}, {1, 1}, 0, 0}, QVL_ERR_STEP},
        {&dst, 1, {{0, 1}, {1, 1}, 0, 0}, QVL_ERR_SIZE},
        {&dst, 1, {{1, 1}, {INT64_MIN, 1}, 0, 1}, QVL_ERR_SIZE},
        {&dst, 1, {{1, 1}, {1, 1}, -1, 0}, QVL_ERR_SIZE},
        {&dst, 1, {{1, 1}, {1, 1}, 0, -1}, QVL_ERR_SIZE},
        {&dst, 1, {{1, 1}, {1, 1}, 0, 1}, QVL_ERR_SIZE},
        {&dst, 1, {{1, 1}, {1, 1}, 1, 0}, QVL_ERR_SIZE},
        {&dst, 1, {{1, 1}, {1, 1}, 0, INT64_MAX}, QVL_ERR_SIZE},  // the sum with the width would wrap
    };
    for (const auto& c : cases) {
        const View<uint8_t> to{c.dst, c.step};
        // The constant is null in every case, yet a bad step or layout is reported first.
        EXPECT_EQ(c.status, copyConstBorder<uint8_t>({&src, 1}, to, c.layout, nullptr));
        EXPECT_EQ(c.status, copyReplicateBorder<uint8_t>({&src, 1}, to, c.layout));
        EXPECT_EQ(c.status, copyMirrorBorder<uint8_t>(to, to, c.layout));
    }
    const BorderLayout onePixel{{1, 1}, {1, 1}, 0, 0};
    EXPECT_EQ(QVL_ERR_NULL_PTR, copyMirrorBorder<uint8_t>({nullptr, 0}, {&dst, 1}, onePixel));
    EXPECT_EQ(QVL_ERR_STEP, copyMirrorBorder<uint8_t>({&src, 0}, {&dst, 1}, onePixel));
    EXPECT_EQ(QVL_ERR_NULL_PTR, copyConstBorder<uint8_t>({&src, 1}, {&dst, 1}, onePixel, nullptr));
    EXPECT_EQ(0, dst);
}
