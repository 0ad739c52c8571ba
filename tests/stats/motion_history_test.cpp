/*
 * Checks three in-place motion history updates against the rule worked out pixel by pixel, and the
 * order in which bad arguments are reported. expectHistory fills a silhouette and a history with
 * random picks from short lists, keeps a copy of the history because the update overwrites it, and
 * compares pixel by pixel. The second test passes several faults at once, so the status tells
 * which check comes first.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

// Timestamp 10, duration 3: times before 7 are forgotten.
template <class T, class Call>
void expectHistory(Call update, std::vector<T> silhouettes) {
    // The limit is 10 - 3 = 7: 6.999999f lies just below it and becomes 0, while 7 itself stays.
    // NaN is neither below the limit nor equal to itself, so it has its own branch below.
    const float times[] = {0, 6.999999f, 7, 9, NAN};
    Random random;
    for (int width = 1; width <= 20; ++width) {
        Image<T> silhouette(width, 3);
        Image<float> history(width, 3);
        silhouette.assign(
            [&](int64_t, int64_t, int64_t) { return silhouettes[random(0, silhouettes.size() - 1)]; });
        history.assign([&](int64_t, int64_t, int64_t) { return times[random(0, 4)]; });
        const Image<float> before = history;
        ASSERT_EQ(QVL_OK, update(silhouette.data(), silhouette.step(), history.data(), history.step(),
                                 history.size(), 10, 3));
        for (int y = 0; y < 3; ++y) {
            for (int x = 0; x < width; ++x) {
                const float old = before.at(x, y), now = history.at(x, y);
                if (silhouette.at(x, y) != 0) {
                    ASSERT_EQ(10, now);
                } else if (std::isnan(old)) {
                    ASSERT_TRUE(std::isnan(now));
                } else {
                    ASSERT_EQ(old < 7 ? 0 : old, now);
                }
            }
        }
    }
}

TEST(MotionHistory, MovesStaysOrIsForgotten) {
    expectHistory<uint8_t>(qvliUpdateMotionHistory_8u32f_C1IR, {0, 0, 1, 255});
    expectHistory<uint16_t>(qvliUpdateMotionHistory_16u32f_C1IR, {0, 0, 1, 0x8000});
    // -0.0f equals zero and leaves the pixel to its age, while NaN and the tiny 1e-40f differ from
    // zero and set it to 10.
    expectHistory<float>(qvliUpdateMotionHistory_32f_C1IR, {0, -0.0f, NAN, 1e-40f});
}

TEST(MotionHistory, FirstFailureDecides) {
    uint16_t s[8] = {};
    float h[8] = {};
    const struct {
        float* history;
        int width, silhouetteStep, historyStep;
        float duration;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 6, 12, -1, QVL_ERR_NULL_PTR},
        {h, 0, 6, 12, -1, QVL_ERR_SIZE},
        {h, 3, 7, 11, -1, QVL_ERR_STEP},  // both steps before any alignment
        {h, 3, 7, 12, -1, QVL_ERR_STEP_ALIGN},
        {h, 3, 6, 13, -1, QVL_ERR_STEP_ALIGN},
        {h, 3, 6, 12, -1, QVL_ERR_OUT_OF_RANGE},
        {h, 3, 6, 12, NAN, QVL_ERR_OUT_OF_RANGE},
        {h, 3, 6, 12, 0, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliUpdateMotionHistory_16u32f_C1IR(s, c.silhouetteStep, c.history, c.historyStep,
                                                                {c.width, 1}, 10, c.duration));
    }
}
