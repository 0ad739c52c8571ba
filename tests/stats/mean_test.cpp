/*
 * Checks the mean and standard deviation functions for 8-bit, 16-bit and float pixels. expectMeans
 * computes count, sum and sum of squares in double over each sample and compares the library's
 * results with them, exactly for the functions that give a mean alone and within a tolerance for
 * those that also give a deviation. The other tests pin down rounding, sums too large for narrow
 * types, and which of several bad arguments is reported.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "stats/sample.h"

using namespace qvl::test;

template <class T>
void expectMeans(int64_t most, auto meanC1M, auto meanC3CM, auto c1, auto c3c, auto c1m, auto c3cm) {
    Random random;
    eachForm([&](int64_t width, int32_t coi, bool masked) {
        Sample<T> sample(random, width, coi, masked, most);
        double count = 0, sum = 0, squares = 0;
        sample.each([&](int64_t, int64_t, double v) { count += 1, sum += v, squares += v * v; });
        // When no pixel is visited, mean and deviation are both expected to be 0, and the calls
        // must still return QVL_OK.
        const double expected = count ? sum / count : 0;
        const double variance = count ? squares / count - expected * expected : 0;

        double mean = -1, deviation = -1;
        ASSERT_EQ(QVL_OK, masked ? sample.callMasked(c1m, c3cm, &mean, &deviation)
                                 : sample.callPlain(c1, c3c, &mean, &deviation));
        ASSERT_NEAR(expected, mean, 1e-15 * most) << "width " << width << ", coi " << coi;
        // Variances are compared, not deviations, since a root magnifies errors near 0 and
        // rounding can leave the reference variance slightly negative.
        ASSERT_NEAR(variance, deviation * deviation, 1e-7 * most * most)
            << "width " << width << ", coi " << coi;
        // The functions for the mean alone are passed only in masked forms. Their result must
        // equal sum / count to the last bit.
        if (!masked) return;
        ASSERT_EQ(QVL_OK, sample.callMasked(meanC1M, meanC3CM, &mean));
        ASSERT_EQ(expected, mean) << "width " << width << ", coi " << coi;
    });
}

TEST(Mean, EveryTypeAndForm) {
    expectMeans<uint8_t>(255, qvliMean_8u_C1MR, qvliMean_8u_C3CMR, qvliMean_StdDev_8u_C1R,
                         qvliMean_StdDev_8u_C3CR, qvliMean_StdDev_8u_C1MR, qvliMean_StdDev_8u_C3CMR);
    expectMeans<uint16_t>(65535, qvliMean_16u_C1MR, qvliMean_16u_C3CMR, qvliMean_StdDev_16u_C1R,
                          qvliMean_StdDev_16u_C3CR, qvliMean_StdDev_16u_C1MR, qvliMean_StdDev_16u_C3CMR);
    expectMeans<float>(100, qvliMean_32f_C1MR, qvliMean_32f_C3CMR, qvliMean_StdDev_32f_C1R,
                       qvliMean_StdDev_32f_C3CR, qvliMean_StdDev_32f_C1MR, qvliMean_StdDev_32f_C3CMR);
}

TEST(Mean, StdDevOfLittleChange) {
    double mean = -1, deviation = -1;
    Image<uint8_t> ones(7, 7);
    ones.assign([](int64_t, int64_t, int64_t) { return uint8_t{1}; });
    // The image serves as its own mask, since its pixels are all 1.
    ASSERT_EQ(QVL_OK,
              qvliMean_8u_C1MR(ones.data(), ones.step(), ones.data(), ones.step(), ones.size(), &mean));
    EXPECT_EQ(1.0, mean);
    ASSERT_EQ(QVL_OK, qvliMean_StdDev_8u_C1R(ones.data(), ones.step(), ones.size(), &mean, &deviation));
    EXPECT_EQ(0.9999999999999999, mean) << "the sum times 1/49";
    // The squares times 1/49 give 1 - 2^-53 and the squared mean rounds to 1 - 2^-52. The
    // difference is 2^-53, and this is its root.
    EXPECT_EQ(1.0536712127723509e-08, deviation);

    // Floats are measured a second time, from their mean.
    Image<float> image(2, 2);
    // The pixels lie 0.125 to either side of their mean, 100000.125. Their squares are near 1e10,
    // where neighbouring floats are 1024 apart.
    image.assign([](int64_t x, int64_t, int64_t) { return 1e5f + float(x) / 4; });
    ASSERT_EQ(QVL_OK, qvliMean_StdDev_32f_C1R(image.data(), image.step(), image.size(), nullptr, &deviation));
    EXPECT_EQ(0.125, deviation);
}

TEST(Mean, OfAFloatChannelIsSummedInDouble) {
    // In float, 1e8 + 1 is 1e8 again and the first mean would be 0, while nine times 3e38 would
    // overflow to infinity.
    const struct {
        std::vector<float> values;
        double mean;
    } cases[] = {{{1e8f, 1, -1e8f}, 1.0 / 3}, {std::vector(9, 3e38f), 3e38f}};
    for (const auto& c : cases) {
        const int width = int(c.values.size());
        Image<float> image(width, 1, 3);
        image.assign([&](int64_t x, int64_t, int64_t) { return c.values[x]; });
        const std::vector<uint8_t> mask(width, 1);
        double mean = -1;
        ASSERT_EQ(QVL_OK,
                  qvliMean_32f_C3CMR(image.data(), image.step(), mask.data(), width, image.size(), 2, &mean));
        EXPECT_EQ(c.mean, mean);
    }
}

TEST(Mean, LongRowsOfGreatValues) {
    // A row adds up to 9174900000, which is more than 32 bits hold, and just two squares already
    // exceed them.
    Image<uint16_t> image(140000, 2);
    Image<uint8_t> mask(140000, 2);
    image.assign([](int64_t, int64_t, int64_t) { return uint16_t{65535}; });
    mask.assign([](int64_t, int64_t, int64_t) { return uint8_t{1}; });
    double mean = -1, deviation = -1;
    ASSERT_EQ(QVL_OK,
              qvliMean_16u_C1MR(image.data(), image.step(), mask.data(), mask.step(), image.size(), &mean));
    EXPECT_EQ(65535, mean);
    ASSERT_EQ(QVL_OK, qvliMean_StdDev_16u_C1R(image.data(), image.step(), image.size(), &mean, &deviation));
    EXPECT_NEAR(65535, mean, 1e-10);
    // The mean square is near 4.3e9, where doubles are 2^-21 apart. An error of one such step has
    // a root of about 7e-4, hence the wide tolerance.
    EXPECT_NEAR(0, deviation, 1e-2);
}

TEST(Mean, FirstFailureDecides) {
    alignas(4) uint8_t p[64] = {};
    double mean = -7;
    // One pixel takes 3, 6 or 12 bytes, depending on the type. In the last case a row of floats
    // takes 12 * 0x60000000 bytes, whose low 32 bits are negative as an int, so a size computed in
    // 32 bits would let the step of 12 pass.
    const struct {
        int srcStep, maskStep, width, coi;
        QvlStatus bytes, words, floats;
    } cases[] = {
        {12, 1, 0, 0, QVL_ERR_SIZE, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {2, 0, 1, 0, QVL_ERR_STEP, QVL_ERR_STEP, QVL_ERR_STEP},
        {13, 0, 1, 0, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP},  // 16u: alignment first
        {13, 1, 1, 0, QVL_ERR_COI, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP_ALIGN},
        {12, 1, 1, 4, QVL_ERR_COI, QVL_ERR_COI, QVL_ERR_COI},
        {12, 0x7FFFFFFF, 0x60000000, 1, QVL_ERR_STEP, QVL_ERR_STEP, QVL_ERR_STEP},
    };
    for (const auto& c : cases) {
        const QvlSize roi = {c.width, 1};
        const auto* words = reinterpret_cast<const uint16_t*>(p);
        const auto* floats = reinterpret_cast<const float*>(p);
        EXPECT_EQ(c.bytes, qvliMean_8u_C3CMR(p, c.srcStep, p, c.maskStep, roi, c.coi, &mean));
        EXPECT_EQ(c.words, qvliMean_16u_C3CMR(words, c.srcStep, p, c.maskStep, roi, c.coi, &mean));
        EXPECT_EQ(c.floats, qvliMean_32f_C3CMR(floats, c.srcStep, p, c.maskStep, roi, c.coi, &mean));
        EXPECT_EQ(c.words,
                  qvliMean_StdDev_16u_C3CMR(words, c.srcStep, p, c.maskStep, roi, c.coi, &mean, &mean));
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliMean_8u_C3CMR(p, 3, nullptr, 1, {0, 1}, 0, &mean));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliMean_8u_C3CMR(p, 3, p, 1, {0, 1}, 0, nullptr));
    // Both results may be left out. The mean must still be -7 afterwards, so the failed calls
    // above may not write to it.
    EXPECT_EQ(QVL_OK, qvliMean_StdDev_8u_C3CMR(p, 3, p, 1, {1, 1}, 1, nullptr, nullptr));
    EXPECT_EQ(-7, mean);
}
