/*
 * Checks the searches for the smallest, largest and first matching element of a vector. Minimum
 * and maximum are compared with a scalar loop over random vectors full of repeats, and the match
 * search with positions known in advance.
 */
#include "vector/extremes.h"

#include <algorithm>

#include "support/vector.h"

using namespace qvl;
using namespace qvl::test;

// Few different values, so that they repeat; floats have both zeros and NaNs among them.
template <class T>
static void expectFirstExtremes(const std::vector<T>& choices) {
    Random random;
    for (int round = 0; round < 2000; ++round) {
        // Drawing from a random part of the choices makes some vectors nearly uniform, even all
        // NaN. The element replaced below may then be the only different one.
        const int64_t len = 1 + round % 50, from = random(0, choices.size() - 1),
                      to = random(from, choices.size() - 1);
        std::vector<T> values(len);
        for (T& value : values) value = choices[random(from, to)];
        values[random(0, len - 1)] = choices[random(0, choices.size() - 1)];

        int64_t min = 0, max = 0;
        for (int64_t i = 0; i < len; ++i) {
            if (std::isnan(values[i])) continue;
            // The negated comparison is also true while values[min] is a NaN, so the first number
            // replaces a NaN at index 0. Equal values, +0 and -0 among them, keep the earlier
            // index, and a vector of NaNs keeps 0.
            if (!(values[min] <= values[i])) min = i;
            if (!(values[max] >= values[i])) max = i;
        }
        OddVector<T> src(values);
        ASSERT_EQ(min, vecMinIndx(src.data(), len).index) << testing::PrintToString(values);
        ASSERT_EQ(max, vecMaxIndx(src.data(), len).index) << testing::PrintToString(values);
        ASSERT_TRUE(same(values[min], vecMin(src.data(), len)));
        ASSERT_TRUE(same(values[max], vecMax(src.data(), len)));
    }
}

TEST(Extremes, AreTheFirstOfEqualsAndNeverANan) {
    expectFirstExtremes<int16_t>({-32768, -1, 0, 5, 32767});
    expectFirstExtremes<float>({-inf, -2, -0.0f, 0, notANumber, 7, inf});
    expectFirstExtremes<double>({-inf, -2, -0.0, 0, notANumber, 7, inf});
}

template <class T>
static void expectFinds(T sought, T other) {
    for (int64_t len = 1; len <= 40; ++len) {
        OddVector<T> src(std::vector<T>(len, other));
        EXPECT_EQ(len, vecFindFirst(src.data(), len, sought));
        // Going backwards leaves sought values in all places after `at`, so only the first match
        // is right.
        for (int64_t at = len - 1; at >= 0; --at) {
            src.set(at, sought);
            ASSERT_EQ(at, vecFindFirst(src.data(), len, sought));
        }
    }
}

TEST(FindFirst, ComparesBitsAndEndsWithTheVector) {
    // -2 and 254 share their low byte, and 0x10001 and 1 their low 16 bits. The zeros and the NaNs
    // differ only in the sign bit.
    expectFinds<int16_t>(-2, 254);
    expectFinds<int32_t>(0x10001, 1);
    expectFinds<float>(-0.0f, 0);
    expectFinds<float>(notANumber, -notANumber);
}
