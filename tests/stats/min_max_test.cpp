/*
 * Checks the functions that find the smallest and largest pixel and their positions.
 * expectExtremes scans each sample itself and compares status, values and positions for the plain
 * and masked forms of three pixel types. Further tests fix what happens with NaNs and infinities,
 * with outputs that are not wanted, and with several bad arguments at once.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "stats/sample.h"

using namespace qvl::test;

// ASSERT_EQ needs this to compare points, and the operator below lets it print their coordinates
// on a mismatch.
static bool operator==(QvlPoint a, QvlPoint b) { return a.x == b.x && a.y == b.y; }
static std::ostream& operator<<(std::ostream& out, QvlPoint p) {
    return out << "(" << p.x << ", " << p.y << ")";
}

// The -7 marks what a call has not written, as the pixels tested here never have that value or
// position.
struct Result {
    float min = -7, max = -7;
    QvlPoint minAt = {-7, -7}, maxAt = {-7, -7};
};

template <class T>
void expectExtremes(auto c1, auto c3c, auto c1m, auto c3cm) {
    Random random;
    eachForm([&](int64_t width, int32_t coi, bool masked) {
        for (const int64_t most : {1, 250}) {  // many equal pixels, and few
            Sample<T> sample(random, width, coi, masked, most);
            Result expected = {INFINITY, -INFINITY, {}, {}}, r;
            sample.each([&](int32_t x, int32_t y, float value) {
                // Strict comparisons keep the first of several equal pixels, which matters most
                // when the samples are made with most = 1.
                if (value < expected.min) expected.min = value, expected.minAt = {x, y};
                if (value > expected.max) expected.max = value, expected.maxAt = {x, y};
            });
            // If no pixel was visited, the minimum is still INFINITY and the maximum -INFINITY, so
            // this is false. The call must then return the warning and write zeros over the -7s.
            const bool any = expected.min <= expected.max;
            if (!any) expected = {0, 0, {0, 0}, {0, 0}};
            ASSERT_EQ(any ? QVL_OK : QVL_WARN_NO_PIXEL,
                      masked ? sample.callMasked(c1m, c3cm, &r.min, &r.max, &r.minAt, &r.maxAt)
                             : sample.callPlain(c1, c3c, &r.min, &r.max, &r.minAt, &r.maxAt));
            ASSERT_EQ(expected.min, r.min) << "width " << width << ", coi " << coi;
            ASSERT_EQ(expected.max, r.max) << "width " << width << ", coi " << coi;
            ASSERT_EQ(expected.minAt, r.minAt) << "width " << width << ", coi " << coi;
            ASSERT_EQ(expected.maxAt, r.maxAt) << "width " << width << ", coi " << coi;
        }
    });
}

TEST(MinMaxIndx, EveryTypeAndForm) {
    expectExtremes<uint8_t>(qvliMinMaxIndx_8u_C1R, qvliMinMaxIndx_8u_C3CR, qvliMinMaxIndx_8u_C1MR,
                            qvliMinMaxIndx_8u_C3CMR);
    expectExtremes<uint16_t>(qvliMinMaxIndx_16u_C1R, qvliMinMaxIndx_16u_C3CR, qvliMinMaxIndx_16u_C1MR,
                             qvliMinMaxIndx_16u_C3CMR);
    expectExtremes<float>(qvliMinMaxIndx_32f_C1R, qvliMinMaxIndx_32f_C3CR, qvliMinMaxIndx_32f_C1MR,
                          qvliMinMaxIndx_32f_C3CMR);
}

TEST(MinMaxIndx, NaNsAndInfinities) {
    // NaNs are passed over. If nothing else is there, the values stay at INFINITY and -INFINITY
    // with position (-1, 0), yet the status is QVL_OK. In the second case the only number is
    // INFINITY, and its position (1, 2) must be found although it is not below the initial
    // minimum.
    const struct {
        float a, b;
        Result expected;
    } cases[] = {
        {NAN, NAN, {INFINITY, -INFINITY, {-1, 0}, {-1, 0}}},
        {NAN, INFINITY, {INFINITY, INFINITY, {1, 2}, {1, 2}}},
        {-INFINITY, NAN, {-INFINITY, -INFINITY, {0, 0}, {0, 0}}},
    };
    for (const auto& c : cases) {  // a everywhere, b in one pixel
        Image<float> image(9, 4);
        image.assign([&](int64_t x, int64_t y, int64_t) { return x == 1 && y == 2 ? c.b : c.a; });
        Result r;
        ASSERT_EQ(QVL_OK, qvliMinMaxIndx_32f_C1R(image.data(), image.step(), image.size(), &r.min, &r.max,
                                                 &r.minAt, &r.maxAt));
        EXPECT_EQ(c.expected.min, r.min);
        EXPECT_EQ(c.expected.max, r.max);
        EXPECT_EQ(c.expected.minAt, r.minAt);
        EXPECT_EQ(c.expected.maxAt, r.maxAt);
    }
}

TEST(MinMaxIndx, WritesWhatIsAskedFor) {
    uint8_t pixels[] = {3, 9, 1, 9}, mask[] = {1, 1, 1, 1};
    QvlPoint at = {-7, -7};
    EXPECT_EQ(QVL_OK, qvliMinMaxIndx_8u_C1R(pixels, 4, {4, 1}, nullptr, nullptr, nullptr, &at));
    // The 9 occurs at x = 1 and x = 3, and the first one counts.
    EXPECT_EQ((QvlPoint{1, 0}), at);
    EXPECT_EQ(QVL_OK, qvliMinMaxIndx_8u_C1R(pixels, 4, {4, 1}, nullptr, nullptr, nullptr, nullptr));
    // With no output requested, the masked form returns the warning even though the mask selects
    // all four pixels, while the plain form above returns QVL_OK.
    EXPECT_EQ(QVL_WARN_NO_PIXEL,
              qvliMinMaxIndx_8u_C1MR(pixels, 4, mask, 4, {4, 1}, nullptr, nullptr, nullptr, nullptr));
}

TEST(MinMaxIndx, FirstFailureDecides) {
    uint16_t p[16] = {};
    uint8_t mask[4] = {};
    // Each row mends the fault reported for the row before, so the next check in order decides. A
    // pixel takes 6 bytes: 5 is too short, and 7 is long enough but odd.
    const struct {
        const uint8_t* mask;
        int srcStep, maskStep, width, coi;
        QvlStatus status;
    } cases[] = {
        {nullptr, 6, 1, 0, 0, QVL_ERR_NULL_PTR},
        {mask, 6, 1, 0, 0, QVL_ERR_SIZE},
        {mask, 5, 1, 1, 0, QVL_ERR_STEP},
        {mask, 7, 0, 1, 0, QVL_ERR_STEP},  // of the mask before the alignment
        {mask, 7, 1, 1, 0, QVL_ERR_STEP_ALIGN},
        {mask, 6, 1, 1, 0, QVL_ERR_COI},
    };
    Result r;
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliMinMaxIndx_16u_C3CMR(p, c.srcStep, c.mask, c.maskStep, {c.width, 1}, c.coi,
                                                     &r.min, &r.max, &r.minAt, &r.maxAt));
    }
    // None of the failed calls may have written the minimum.
    EXPECT_EQ(-7, r.min);
}
