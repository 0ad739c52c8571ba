/*
 * Checks sliding-window extremes along one row and pairwise extremes of two rows, in both orders,
 * against the standard library. The typed tests run for each listed pixel type, with random values
 * up to 255 for bytes and up to 65535 for the others. A last test fixes which operand survives
 * when neither is strictly better.
 */
#include "morph/row_extremes.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/image.h"

using namespace qvl;

template <class T>
struct RowExtremes : testing::Test {};
using Types = testing::Types<uint8_t, uint16_t, float, double>;
TYPED_TEST_SUITE(RowExtremes, Types);

TYPED_TEST(RowExtremes, OfAWindowCutAtTheEnds) {
    using T = TypeParam;
    test::Random random;
    for (const int length : {1, 2, 3, 4, 17, 200}) {
        for (const int window : {2, 3, 10, 63, 100}) {
            for (const int anchor : {0, window / 2, window - 1}) {
                test::Image<T> src(length, 1), most(length, 1), least(length, 1),
                    scratch(length + window - 1, 1);
                src.randomise(random, 0, sizeof(T) == 1 ? 255 : 65535);
                morphReconstructRow<Larger>(src.data(), most.data(), length, window, anchor, scratch.data());
                // The scratch row is shared, so this call starts from whatever the previous one
                // left in it.
                morphReconstructRow<Smaller>(src.data(), least.data(), length, window, anchor,
                                             scratch.data());
                for (int x = 0; x < length; ++x) {
                    // The window begins anchor pixels before x and is cut to the row. It still
                    // contains x itself, so the range is never empty: with window 3 and anchor 2,
                    // x = 0 leaves just pixel 0.
                    const auto [low, high] =
                        std::minmax_element(src.data() + std::max(x - anchor, 0),
                                            src.data() + std::min(x - anchor + window, length));
                    ASSERT_EQ(*high, most.at(x, 0))
                        << length << ", window " << window << ", anchor " << anchor;
                    ASSERT_EQ(*low, least.at(x, 0))
                        << length << ", window " << window << ", anchor " << anchor;
                }
            }
        }
    }
}

TYPED_TEST(RowExtremes, OfTwoRows) {
    using T = TypeParam;
    constexpr int length = 47;
    test::Random random;
    test::Image<T> a(length, 1), b(length, 1);
    a.randomise(random, 0, sizeof(T) == 1 ? 255 : 65535);
    b.randomise(random, 0, sizeof(T) == 1 ? 255 : 65535);
    test::Buffer atOddAddress(length * sizeof(T));
    test::Image<T> inPlace = b;
    ASSERT_EQ(QVL_OK, (reconstructVec<Larger, T>(a.data(), b.data(), atOddAddress, length)));
    // The destination is also the second source here.
    ASSERT_EQ(QVL_OK, reconstructVec<Smaller>(a.data(), inPlace.data(), inPlace.data(), length));
    for (int x = 0; x < length; ++x) {
        EXPECT_EQ(std::max(a.at(x, 0), b.at(x, 0)), ArrayAt<T>{static_cast<T*>(atOddAddress)}[x]);
        EXPECT_EQ(std::min(a.at(x, 0), b.at(x, 0)), inPlace.at(x, 0));
    }
    // The null pointer is reported ahead of the zero length.
    EXPECT_EQ(QVL_ERR_NULL_PTR, (reconstructVec<Larger, T>(a.data(), nullptr, b.data(), 0)));
    EXPECT_EQ(QVL_ERR_SIZE, reconstructVec<Larger>(a.data(), b.data(), b.data(), 0));
}

TEST(RowExtremesOfFloats, TheSecondRowWinsTiesAndNotANumber) {
    const float a[] = {NAN, 1, -0.0f, 0.0f}, b[] = {1, NAN, 0.0f, -0.0f};
    for (const auto extremes : {reconstructVec<Larger, float>, reconstructVec<Smaller, float>}) {
        float dst[4];
        ASSERT_EQ(QVL_OK, extremes(a, b, dst, 4));
        // Comparing bytes is necessary because NaN differs from itself and the two zeros compare
        // equal.
        EXPECT_EQ(0, std::memcmp(b, dst, sizeof dst));
    }
}
