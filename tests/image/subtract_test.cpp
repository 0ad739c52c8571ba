/*
 * Checks subRoiSfs, which subtracts its first image from its second and divides by two to the
 * power of the scale factor, rounding halves to even and saturating integers. Bytes are tested
 * exhaustively against a separate reference. Words and floats use chosen cases, each run in place
 * into either source. The last test fixes the order of the argument checks.
 */
#include "image/subtract.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/view.h"

using namespace qvl;

// A reference for bytes, written with shifts.
static int scaledDifference(int from, int less, int scaleFactor) {
    // Negative differences saturate to 0 before scaling, so the shifts below only see 0 to 255.
    const int d = std::max(from - less, 0), s = scaleFactor;
    // From a shift of 8 on, even a difference of 1 becomes 256 and saturates. Returning early also
    // avoids oversized shifts.
    if (s < -7) return d > 0 ? 255 : 0;
    if (s <= 0) return std::min(d << -s, 255);
    // Adding half less one, plus one if the quotient is odd, rounds halves to even: at s = 1, 3
    // gives (3 + 0 + 1) >> 1 = 2 and 5 gives (5 + 0 + 0) >> 1 = 2. From 9 on, 255 / 512 is below a
    // half, so the result is 0.
    return s >= 9 ? 0 : (d + (1 << (s - 1)) - 1 + (d >> s & 1)) >> s;
}

TEST(Subtract, EveryPairOfBytesAtEveryScale) {
    // 256 columns by 256 rows hold every pair. The three extra columns make the row length odd, so
    // it does not end on a vector boundary.
    test::Image<uint8_t> less(259, 256), from(259, 256), dst(259, 256);
    less.assign([](int64_t, int64_t y, int64_t) { return y; });
    from.assign([](int64_t x, int64_t, int64_t) { return x % 256; });
    // Goes past both limits of the reference, below -7 and from 9 up.
    for (int scaleFactor = -9; scaleFactor <= 10; ++scaleFactor) {
        ASSERT_EQ(QVL_OK,
                  subRoiSfs<uint8_t>(viewOf(less), viewOf(from), viewOf(dst), dst.size(), scaleFactor));
        for (int y = 0; y < 256; ++y) {
            for (int x = 0; x < 259; ++x) {
                ASSERT_EQ(scaledDifference(x % 256, y, scaleFactor), dst.at(x, y))
                    << x << " - " << y << ", scale factor " << scaleFactor;
            }
        }
    }
}

template <class T>
struct Case {
    T from, less;
    int32_t scaleFactor;
    T expected;
};

// In place, into either source.
template <class T, int channels = 1>
static void expectCases(std::initializer_list<Case<T>> cases) {
    for (const Case<T>& c : cases) {
        for (const bool intoFirst : {false, true}) {
            test::Image<T> less(19, 2, channels), from(19, 2, channels);
            less.assign([&](int64_t, int64_t, int64_t) { return c.less; });
            from.assign([&](int64_t, int64_t, int64_t) { return c.from; });
            // A reference, not a copy: the result overwrites one of the operands while it is being
            // read.
            test::Image<T>& dst = intoFirst ? less : from;
            ASSERT_EQ(QVL_OK, (subRoiSfs<T, channels>(viewOf(less), viewOf(from), viewOf(dst), dst.size(),
                                                      c.scaleFactor)));
            // Looks at the second row, so the steps must have been followed as well.
            for (int i = 0; i < 19 * channels; ++i) {
                ASSERT_EQ(c.expected, (&dst.at(0, 1))[i])
                    << c.from << " - " << c.less << ", scale factor " << c.scaleFactor;
            }
        }
    }
}

TEST(Subtract, SignedWords) {
    // At scale 16, 32768 / 65536 is exactly a half and rounds to the even 0, while 32769 gives 1.
    // At scale 1, 65535 / 2 rounds up to 32768 and only then saturates to 32767.
    expectCases<int16_t>({{32767, -32768, 0, 32767},
                          {-32768, 32767, 0, -32768},
                          {3, 5, 0, -2},
                          {1, 0, -16, 32767},
                          {0, 1, -16, -32768},
                          {4, 4, -16, 0},
                          {0, 3, -2, -12},
                          {0, -32768, 16, 0},
                          {1, -32768, 16, 1},
                          {-32768, 0, 16, 0},
                          {-32768, 32767, 16, -1},
                          {32767, -32768, 1, 32767},
                          {0, 3, 1, -2},
                          {0, 1, 1, 0},
                          {32767, -32768, 17, 0}});
}

TEST(Subtract, UnsignedWords) {
    // 8191 * 8 = 65528 still fits, 8192 * 8 = 65536 saturates. At scale 2, 2 / 4 rounds to 0 and 6
    // / 4 to 2, both even.
    expectCases<uint16_t>({{1, 2, 0, 0},
                           {1, 2, -16, 0},
                           {0, 65535, 3, 0},
                           {65535, 1, 0, 65534},
                           {8191, 0, -3, 65528},
                           {8192, 0, -3, 65535},
                           {1, 0, 2, 0},
                           {2, 0, 2, 0},
                           {3, 0, 2, 1},
                           {5, 0, 2, 1},
                           {6, 0, 2, 2},
                           {65535, 0, 17, 0}});
}

TEST(Subtract, Floats) {
    // Floats do not saturate: -6e38 is beyond their range and becomes minus infinity.
    expectCases<float>({{1, 2.5f, 0, -1.5f}, {-3e38f, 3e38f, 0, -INFINITY}});
    expectCases<float, 3>({{1, 2.5f, 0, -1.5f}});
    expectCases<float, 4>({{1, 2.5f, 0, -1.5f}});
}

TEST(Subtract, FirstFailureDecides) {
    float pixel = 0;
    uint16_t word = 0;
    EXPECT_EQ(QVL_ERR_NULL_PTR, subRoiSfs<float>({}, {}, {}, {0, 1}));
    // With three channels the empty width is reported before the null pointers, but an empty
    // height after them.
    EXPECT_EQ(QVL_ERR_SIZE, (subRoiSfs<float, 3>({}, {}, {}, {0, 1})));
    EXPECT_EQ(QVL_ERR_NULL_PTR, (subRoiSfs<float, 3>({}, {}, {}, {1, 0})));
    EXPECT_EQ(QVL_ERR_SIZE, subRoiSfs<float>({&pixel, 4}, {&pixel, 4}, {&pixel, 4}, {1, 0}));
    // At scale 17 every word would give 0 without being read, yet a null source is still refused.
    EXPECT_EQ(QVL_ERR_NULL_PTR, subRoiSfs<uint16_t>({}, {&word, 2}, {&word, 2}, {1, 1}, 17));
}
