// The border rule, and the copies that use it.
#include "image/border.h"

#include <gtest/gtest.h>

#include <cstring>

#include "support/border.h"
#include "support/image.h"

using namespace qvl;

// Every kind x sides in memory x image size 1 to 5 x reach 0 to 7, the same rule across and down.
template <size_t N>
void expectExtended() {
    // Beyond the largest image size, so that even there positions reach past the opposite side
    // when reflected.
    constexpr int64_t most = 7;
    test::Random random(N);
    Pixel<N> value;
    for (auto& b : value.bytes) b = static_cast<std::byte>(random(0, 255));
    for (const QvlBorderType kind :
         std::initializer_list<QvlBorderType>{QVL_BORDER_REPLICATE, QVL_BORDER_MIRROR, QVL_BORDER_CONSTANT,
                                              borderWrap, borderMirrorWithEdge}) {
        // Steps of 0x10 leave the low four bits zero, so OR-ing sides into kind does not disturb
        // those bits of kind.
        for (QvlBorderType sides = 0; sides <= QVL_BORDER_IN_MEMORY; sides += 0x10) {
            // Width n goes with height 6 - n, so five rounds take both axes through every size.
            for (int64_t n = 1; n <= 5; ++n) {
                // A reflection may land in the memory on the far side, as far out as the reach.
                test::Image<uint8_t> src(n, 6 - n, N, most);
                src.randomise(random, 0, 255);
                const Border border{kind | sides};
                const Axis across = border.across(src.width()), down = border.down(src.height());
                for (int64_t reach = 0; reach <= most; ++reach) {
                    test::Image<uint8_t> dst(src.width() + 2 * reach, src.height() + 2 * reach, N);
                    // The copy starts at source position (-reach, -reach), so dst pixel (reach,
                    // reach) holds source pixel (0, 0).
                    copyExtended<Pixel<N>>(pixels<N>(src.data(), src.step()), across, down, -reach, -reach,
                                           pixels<N>(dst.data(), dst.step()), dst.size(), value);
                    for (int64_t y = 0; y < dst.height(); ++y) {
                        for (int64_t x = 0; x < dst.width(); ++x) {
                            // low and high tell the reference which sides lie in memory; there the
                            // source position may fall outside the image itself.
                            const auto sx =
                                test::borderSource(x - reach, src.width(), kind, across.low, across.high);
                            const auto sy =
                                test::borderSource(y - reach, src.height(), kind, down.low, down.high);
                            const void* expected = sx && sy ? static_cast<void*>(&src.at(*sx, *sy)) : &value;
                            ASSERT_EQ(0, std::memcmp(expected, &dst.at(x, y), N))
                                << "code " << border.code << ", " << src.width() << " x " << src.height()
                                << ", reach " << reach << ", at " << x << ", " << y;
                        }
                    }
                }
            }
        }
    }
}

TEST(Border, CopiesFollowTheRuleForEveryPixelSize) {
    expectExtended<1>();
    expectExtended<2>();
    expectExtended<3>();
    expectExtended<4>();
    expectExtended<6>();
    expectExtended<8>();
    expectExtended<12>();
    expectExtended<16>();
}

TEST(Border, ReflectionsIntoMemoryStayWhereItWasPromised) {
    // Two pixels, with two more in memory on the high side, so 3 is the last readable position. -3
    // reflects about 0 to 3, and -9 would reach 9 but is held at 3.
    Axis axis{2, QVL_BORDER_MIRROR, 0, 2};
    EXPECT_EQ(3, axis.source(-3));
    EXPECT_EQ(3, axis.source(-9)) << "the outermost pixel";
    // Now the reflection must end inside the image: -3 goes to 3, then about pixel 1 to -1, then
    // about 0 to 1.
    axis.reflectsIntoMemory = false;
    EXPECT_EQ(1, axis.source(-3));
    EXPECT_EQ(3, axis.source(3)) << "the side in memory itself";
    // A single pixel has no neighbour to reflect onto, and the mirror period 2 * (size - 1) would
    // be 0.
    axis.size = 1;
    EXPECT_EQ(0, axis.source(-3));
}

TEST(Border, FarPositionsTakeNoLongerThanNearOnes) {
    // For size 3 the periods are 4 for the mirror, 6 with the edge repeated and 3 for wrapping.
    // Walking there one period at a time would take more than 10^17 steps.
    constexpr int64_t far = int64_t{12} << 56;  // a multiple of every period below
    // Without the multiple of the period, 3 reflects about pixel 2 to 1, -4 is 2 modulo 6, and -1
    // is 2 modulo 3.
    EXPECT_EQ(1, (Axis{3, QVL_BORDER_MIRROR}.source(far + 3)));
    EXPECT_EQ(2, (Axis{3, borderMirrorWithEdge}.source(-far - 4)));
    EXPECT_EQ(2, (Axis{3, borderWrap}.source(-far - 1)));
}
