/*
 * Compares the library's in-place reconstruction by dilation and erosion with a slow reference
 * that sweeps the whole image until no pixel changes. The helpers build a mask and a marker, run
 * the reference on a copy of the marker, call the library on the marker itself and compare the
 * two. Both operations share the helpers through a strict order, wins, which also mirrors the test
 * levels. The remaining tests fix what this comparison leaves open: the signs of zeros, buffer
 * sizes and the order in which bad arguments are reported.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

// The definition: every pixel again and again, until nothing changes. wins(a, b): a is the one that spreads.
template <class T, class Wins>
void spread(const Image<T>& mask, Image<T>& marker, QvlNorm norm, Wins wins) {
    // On a tie the limit is returned, so a zero takes the sign found in the mask. NaN on either
    // side also returns the limit: a NaN marker becomes the mask value, and a NaN in the mask
    // makes the pixel NaN.
    const auto limited = [&](T v, T limit) { return wins(limit, v) ? v : limit; };
    for (int64_t y = 0; y < mask.height(); ++y) {
        for (int64_t x = 0; x < mask.width(); ++x) marker.at(x, y) = limited(marker.at(x, y), mask.at(x, y));
    }
    for (bool changed = true; changed;) {
        changed = false;
        for (int64_t y = 0; y < mask.height(); ++y) {
            for (int64_t x = 0; x < mask.width(); ++x) {
                T best = marker.at(x, y);
                for (int64_t v = std::max<int64_t>(y - 1, 0); v <= std::min(y + 1, mask.height() - 1); ++v) {
                    for (int64_t u = std::max<int64_t>(x - 1, 0); u <= std::min(x + 1, mask.width() - 1);
                         ++u) {
                        // QVL_NORM_INF admits all eight neighbours; otherwise a pixel must share
                        // the row or the column, which leaves four.
                        const bool neighbour = norm == QVL_NORM_INF || u == x || v == y;
                        if (neighbour && wins(marker.at(u, v), best)) best = marker.at(u, v);
                    }
                }
                best = limited(best, mask.at(x, y));
                // Strict improvement ends the outer loop: a pixel moves in one direction, never
                // past its mask, and equal values count as no change. Nothing beats NaN, so a NaN
                // pixel stays as it is.
                if (wins(best, marker.at(x, y))) {
                    marker.at(x, y) = best;
                    changed = true;
                }
            }
        }
    }
}

// Masks of few heights, with long paths through them, and markers of which only some stand out.
template <class T, class Call, class Wins>
void expectReconstructed(QvlDataType type, Call reconstruct, Wins wins, bool specialValues = false) {
    Random random;
    // Dilation starts from a background of 0 with peaks of 255, erosion from 255 with peaks of 0.
    const T low = wins(T{1}, T{0}) ? 0 : 255, high = T(255 - low);
    // Steps of 40 lead away from the background: step 6 is 240 for dilation and 15 for erosion.
    // The mask thus stays short of high, and a marker that stands out must first be cut down to
    // it.
    const auto toward = [&](int64_t steps) { return T(low < high ? low + steps * 40 : low - steps * 40); };
    for (const QvlNorm norm : {QVL_NORM_INF, QVL_NORM_L1}) {
        // Widths 1 to 36 are all tried, then 44 and 52.
        for (int width = 1; width <= 52; width += width < 36 ? 1 : 8) {
            for (const int height : {1, 2, 3, 20}) {
                Image<T> mask(width, height), marker(width, height);
                mask.assign(
                    [&](int64_t, int64_t, int64_t) { return toward(random(0, 9) < 4 ? 1 : random(4, 6)); });
                marker.assign([&](int64_t, int64_t, int64_t) { return random(0, 60) ? low : high; });
                if constexpr (std::is_floating_point_v<T>) {
                    const T special[] = {T(NAN), T(INFINITY), T(-INFINITY)};
                    // One special value for eight pixels, alternating between marker and mask;
                    // images of fewer than eight pixels get none.
                    for (int i = 0; specialValues && i < width * height / 8; ++i) {
                        Image<T>& image = i & 1 ? mask : marker;
                        image.at(random(0, width - 1), random(0, height - 1)) = special[random(0, 2)];
                    }
                }
                // The copy must be taken before the call, which overwrites the marker with its
                // result.
                Image<T> expected = marker;
                spread(mask, expected, norm, wins);

                int32_t bytes = 0;
                ASSERT_EQ(QVL_OK, qvliMorphReconstructGetBufferSize(mask.size(), type, 1, &bytes));
                Buffer buffer(bytes);
                ASSERT_EQ(QVL_OK, reconstruct(mask.data(), mask.step(), marker.data(), marker.step(),
                                              mask.size(), buffer, norm));
                for (int y = 0; y < height; ++y) {
                    for (int x = 0; x < width; ++x) {
                        const T a = expected.at(x, y), b = marker.at(x, y);
                        // NaN equals nothing, so a pair of NaNs is accepted explicitly, while
                        // zeros of opposite sign pass as equal. The unary plus prints uint8_t as a
                        // number instead of a character.
                        ASSERT_TRUE(a == b || (a != a && b != b))
                            << +a << " became " << +b << " at " << x << ", " << y << " of " << width << " x "
                            << height << ", norm " << norm;
                    }
                }
            }
        }
    }
}

// The order has to match the operation, larger with Dilate and smaller with Erode, because it
// drives both the reference and the test levels.
constexpr auto larger = [](auto a, auto b) { return a > b; };
constexpr auto smaller = [](auto a, auto b) { return a < b; };

TEST(MorphReconstruct, EveryTypeAndWidth) {
    expectReconstructed<uint8_t>(QVL_8U, qvliMorphReconstructDilate_8u_C1IR, larger);
    expectReconstructed<uint16_t>(QVL_16U, qvliMorphReconstructDilate_16u_C1IR, larger);
    expectReconstructed<float>(QVL_32F, qvliMorphReconstructDilate_32f_C1IR, larger);
    expectReconstructed<double>(QVL_64F, qvliMorphReconstructDilate_64f_C1IR, larger);
    expectReconstructed<uint8_t>(QVL_8U, qvliMorphReconstructErode_8u_C1IR, smaller);
    expectReconstructed<uint16_t>(QVL_16U, qvliMorphReconstructErode_16u_C1IR, smaller);
    expectReconstructed<float>(QVL_32F, qvliMorphReconstructErode_32f_C1IR, smaller);
    expectReconstructed<double>(QVL_64F, qvliMorphReconstructErode_64f_C1IR, smaller);
}

TEST(MorphReconstruct, NothingSpreadsThroughNaN) {
    expectReconstructed<float>(QVL_32F, qvliMorphReconstructDilate_32f_C1IR, larger, true);
    expectReconstructed<double>(QVL_64F, qvliMorphReconstructErode_64f_C1IR, smaller, true);
}

// Up and down every second column: far more bends than the raster passes take before paths are followed.
static bool onSerpentine(int64_t x, int64_t y, int64_t height) {
    // Even columns belong to the path in full. Odd ones hold a single connecting pixel, at the
    // bottom for x = 1, 5, 9 and at the top for x = 3, 7, 11.
    return x % 2 == 0 || y == (x % 4 == 1 ? height - 1 : 0);
}

template <class T, class Call, class Wins>
void expectSerpentineFollowed(QvlDataType type, Call reconstruct, Wins wins) {
    constexpr int width = 601, height = 4;
    const auto level = [&](int64_t strength) { return T(wins(1, 0) ? strength : 255 - strength); };
    Image<T> mask(width, height), marker(width, height);
    // The path sinks slowly, and has a bottleneck near its end.
    mask.assign([&](int64_t x, int64_t y, int64_t) {
        // On the path the mask falls from 250 at x = 0 to 184 at x = 600, apart from 100 in the
        // whole of column 500. The strong marker therefore yields 250 - x / 9 up to column 499 and
        // 100 from there on.
        return level(!onSerpentine(x, y, height) ? 0 : x == 500 ? 100 : 250 - x / 9);
    });
    int32_t bytes = 0;
    // The query takes no norm, so one size serves both runs.
    ASSERT_EQ(QVL_OK, qvliMorphReconstructGetBufferSize(mask.size(), type, 1, &bytes));
    for (const QvlNorm norm : {QVL_NORM_INF, QVL_NORM_L1}) {
        // One strong marker, and weaker ones in every bend.
        marker.assign([&](int64_t x, int64_t y, int64_t) { return level(x + y == 0 ? 255 : 160 - x / 4); });
        // On the path the weaker values all lose to the one from the corner: at x = 100 the marker
        // holds 135 and the result is 239.
        Image<T> expected = marker;
        spread(mask, expected, norm, wins);
        Buffer buffer(bytes);
        ASSERT_EQ(QVL_OK, reconstruct(mask.data(), mask.step(), marker.data(), marker.step(), mask.size(),
                                      buffer, norm));
        for (int y = 0; y < height; ++y) {
            EXPECT_EQ(0, std::memcmp(&expected.at(0, y), &marker.at(0, y), width * sizeof(T)));
        }
    }
}

TEST(MorphReconstruct, FollowsAWindingMask) {
    expectSerpentineFollowed<uint8_t>(QVL_8U, qvliMorphReconstructDilate_8u_C1IR, larger);
    expectSerpentineFollowed<uint16_t>(QVL_16U, qvliMorphReconstructErode_16u_C1IR, smaller);
    expectSerpentineFollowed<double>(QVL_64F, qvliMorphReconstructDilate_64f_C1IR, larger);
}

// Zeros of opposite sign compare equal, so neither replaces the other and a pixel keeps the one
// that reached it first. Starting from columns 0 and 400 at the same pace, they meet near column
// 200.
TEST(MorphReconstruct, ZerosOfBothSignsMeetHalfwayAlongAWindingMask) {
    Image<float> mask(401, 4), marker(401, 4);
    mask.assign([](int64_t x, int64_t y, int64_t) { return onSerpentine(x, y, 4) ? 1.0f : -1.0f; });
    marker.assign([](int64_t x, int64_t, int64_t) { return x == 0 ? 0.0f : x == 400 ? -0.0f : -1.0f; });
    // For 32f this is 16 bytes per column, one per row and 164 more; 1 x 1 gives the 181 listed in
    // the BufferSize test.
    Buffer buffer(16 * 401 + 4 + 164);
    ASSERT_EQ(QVL_OK, qvliMorphReconstructDilate_32f_C1IR(mask.data(), mask.step(), marker.data(),
                                                          marker.step(), mask.size(), buffer, QVL_NORM_L1));
    for (const int x : {190, 210}) {
        EXPECT_EQ(0, marker.at(x, 1));
        // The comparison with 0 accepts both signs, so the sign bit is checked on its own.
        EXPECT_EQ(x > 200, std::signbit(marker.at(x, 1)));
    }
}

// Under L1 the neighbours of a pixel all hold zeros of the other sign in the mask, so merely
// copying a neighbour's value would give the wrong sign at each step.
TEST(MorphReconstruct, ZerosHaveTheSignOfTheMask) {
    Image<float> mask(9, 2), marker(9, 2);  // vectors, single pixels and a second row
    mask.assign([](int64_t x, int64_t y, int64_t) { return (x + y) % 2 ? -0.0f : 0.0f; });
    marker.assign([](int64_t x, int64_t y, int64_t) { return x + y == 0 ? 1.0f : -1.0f; });
    Buffer buffer(16 * 9 + 2 + 164);
    ASSERT_EQ(QVL_OK, qvliMorphReconstructDilate_32f_C1IR(mask.data(), mask.step(), marker.data(),
                                                          marker.step(), mask.size(), buffer, QVL_NORM_L1));
    for (int y = 0; y < 2; ++y) {
        for (int x = 0; x < 9; ++x) {
            EXPECT_EQ(0, marker.at(x, y));
            EXPECT_EQ(std::signbit(mask.at(x, y)), std::signbit(marker.at(x, y))) << x << ", " << y;
        }
    }
}

TEST(MorphReconstruct, BufferSize) {
    constexpr int32_t untouched = -1, many = 0x7FFFFFFF;
    const struct {
        QvlSize roi;
        QvlDataType type;
        int32_t channels;
        QvlStatus status;
        int32_t bytes;
    } cases[] = {
        {{1, 1}, QVL_8U, 1, QVL_OK, 166},
        {{1, 1}, QVL_16U, 1, QVL_OK, 332},
        {{1, 1}, QVL_32F, 1, QVL_OK, 181},
        {{1, 1}, QVL_64F, 1, QVL_OK, 201},
        {{640, 480}, QVL_16U, 1, QVL_OK, 6402},
        {{0, 1}, QVL_16S, 3, QVL_ERR_SIZE, untouched},
        {{1, 1}, QVL_16S, 3, QVL_ERR_DATA_TYPE, untouched},
        {{1, 1}, QVL_8U, 3, QVL_ERR_SINGLE_CHANNEL, untouched},
        {{many, 1}, QVL_8U, 1, QVL_ERR_SIZE, untouched},
    };
    // The refusals also fix the order of checks: size, data type, channel count. For 640 x 480
    // pixels of 16 bits the size is 2 * (4 * 640 + 480) + 322 = 6402.
    for (const auto& c : cases) {
        int32_t bytes = untouched;
        EXPECT_EQ(c.status, qvliMorphReconstructGetBufferSize(c.roi, c.type, c.channels, &bytes));
        EXPECT_EQ(c.bytes, bytes);
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliMorphReconstructGetBufferSize({0, 1}, QVL_8U, 1, nullptr));
}

TEST(MorphReconstruct, FirstFailureDecides) {
    uint16_t mask[8] = {}, marker[8] = {};
    Buffer buffer(2 * (4 * 4 + 2) + 322);
    const struct {
        uint8_t* buffer;
        QvlSize roi;
        int32_t maskStep, markerStep;
        QvlNorm norm;
        QvlStatus status;
    } cases[] = {
        {nullptr, {0, 1}, 8, 8, 0, QVL_ERR_NULL_PTR},
        {buffer, {4, 0}, 7, 8, 0, QVL_ERR_SIZE},
        {buffer, {0x10000000, 1}, 8, 8, 0, QVL_ERR_SIZE},  // no buffer size can be reported
        {buffer, {4, 2}, 9, 7, 2, QVL_ERR_STEP},
        {buffer, {3, 2}, 8, 7, 2, QVL_ERR_STEP_ALIGN},
        {buffer, {4, 2}, 8, 8, 2, QVL_ERR_BAD_ARG},
        {buffer, {4, 2}, 8, 8, -1, QVL_ERR_BAD_ARG},
        {buffer, {4, 2}, 8, 8, 1, QVL_OK},
    };
    // Several rows carry a later fault as well, and the status must name the first: pointer, size,
    // step, alignment, norm. Three pixels need 6 bytes, so a step of 7 is long enough but odd, and
    // it fails before the norm of 2 is reported.
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliMorphReconstructErode_16u_C1IR(mask, c.maskStep, marker, c.markerStep, c.roi,
                                                               c.buffer, c.norm));
    }
}
