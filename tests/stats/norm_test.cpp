/*
 * Checks the masked norms of one image, of the difference of two, and of that difference relative
 * to the second, against totals taken over the selected pixels. expectNorms receives the six
 * functions of one norm and type, draws two samples that share mask and channel, and compares
 * results for the widths and channels that eachForm supplies. The other tests use small fixed
 * inputs to show where totals are rounded, what a zero or NaN reference gives, and which bad
 * argument is reported first.
 */
#include <gtest/gtest.h>

#include <bit>
#include <cmath>

#include "stats/sample.h"

using namespace qvl::test;

// One norm of one type: all its functions.
template <class T>
struct Functions {
    using One = QvlStatus(const T*, int32_t, const uint8_t*, int32_t, QvlSize, double*);
    using OneC3C = QvlStatus(const T*, int32_t, const uint8_t*, int32_t, QvlSize, int32_t, double*);
    using Two = QvlStatus(const T*, int32_t, const T*, int32_t, const uint8_t*, int32_t, QvlSize, double*);
    using TwoC3C = QvlStatus(const T*, int32_t, const T*, int32_t, const uint8_t*, int32_t, QvlSize, int32_t,
                             double*);
    One* norm;
    OneC3C* normC3C;
    Two *diff, *rel;
    TwoC3C *diffC3C, *relC3C;
};
// The order must match the fields of Functions. The difference and relative functions have the
// same type, so swapping them would still compile and only fail in the comparisons.
#define NORMS(name)                                                                            \
    {                                                                                          \
        qvliNorm_##name##_C1MR, qvliNorm_##name##_C3CMR, qvliNormDiff_##name##_C1MR,           \
            qvliNormRel_##name##_C1MR, qvliNormDiff_##name##_C3CMR, qvliNormRel_##name##_C3CMR \
    }

template <class T>
void expectNorms(QvlNorm kind, Functions<T> f) {
    // Adds one value to a running total: the maximum for Inf, the sum of absolute values for L1,
    // the sum of squares for L2. The root of L2 is left for later.
    const auto add = [kind](double& total, double value) {
        total = kind == QVL_NORM_INF ? std::max(total, std::abs(value))
                                     : total + (kind == QVL_NORM_L1 ? std::abs(value) : value * value);
    };
    // Sums of such floats are exact; squares of 16u are rounded.
    const int64_t most = std::is_same_v<T, float> ? 40 : std::numeric_limits<T>::max();
    // The tolerance is multiplied by the result, so 1e-15 leaves only a few units in the last
    // place of a double, and a norm of 0 must match exactly.
    const double tolerance = std::is_same_v<T, uint16_t> && kind == QVL_NORM_L2 ? 1e-6 : 1e-15;
    Random random;
    eachForm([&](int64_t width, int32_t coi, bool masked) {
        // The functions under test all take a mask, so the unmasked half of the forms has nothing
        // to call.
        if (!masked) return;
        // b copies the mask and channel of a, and fill then redraws only its pixels. Both images
        // thus select the same positions, which the loop below relies on when it reads b at the
        // coordinates of a.
        Sample<T> a(random, width, coi, masked, most), b = a;
        b.fill(random, most);
        double first = 0, second = 0, difference = 0;
        a.each([&](int64_t x, int64_t y, double value) {
            const double other = b.image.at(x, y, b.channel());
            add(first, value), add(second, other), add(difference, value - other);
        });
        // Also serves the quotient of two totals, since the root of a quotient is the quotient of
        // the roots: L2 totals 9 and 4 give 1.5.
        const auto root = [kind](double total) { return kind == QVL_NORM_L2 ? std::sqrt(total) : total; };
        const auto ofTwo = [&](auto* c1m, auto* c3cm, double* result) {
            return coi ? c3cm(a.image.data(), a.image.step(), b.image.data(), b.image.step(), a.mask.data(),
                              a.mask.step(), a.image.size(), coi, result)
                       : c1m(a.image.data(), a.image.step(), b.image.data(), b.image.step(), a.mask.data(),
                             a.mask.step(), a.image.size(), result);
        };
        double norm = -1, diff = -1, rel = -1;
        ASSERT_EQ(QVL_OK, a.callMasked(f.norm, f.normC3C, &norm));
        ASSERT_NEAR(root(first), norm, tolerance * norm) << "width " << width << ", coi " << coi;
        ASSERT_EQ(QVL_OK, ofTwo(f.diff, f.diffC3C, &diff));
        ASSERT_NEAR(root(difference), diff, tolerance * diff) << "width " << width << ", coi " << coi;
        // The reference total is 0 when the mask selects nothing or when the selected pixels of b
        // are all 0. Narrow images make both likely.
        ASSERT_EQ(second > 0 ? QVL_OK : QVL_WARN_ZERO_DIVISOR, ofTwo(f.rel, f.relC3C, &rel));
        if (second > 0) {
            ASSERT_NEAR(root(difference / second), rel, tolerance * rel)
                << "width " << width << ", coi " << coi;
        } else {
            // A positive difference over 0 is infinite, and 0 over 0 is NaN.
            ASSERT_TRUE(difference > 0 ? rel == INFINITY : std::isnan(rel))
                << "width " << width << ", coi " << coi;
        }
    });
}

TEST(Norm, EveryNormTypeAndForm) {
    expectNorms<uint8_t>(QVL_NORM_INF, NORMS(Inf_8u));
    expectNorms<uint8_t>(QVL_NORM_L1, NORMS(L1_8u));
    expectNorms<uint8_t>(QVL_NORM_L2, NORMS(L2_8u));
    expectNorms<uint16_t>(QVL_NORM_INF, NORMS(Inf_16u));
    expectNorms<uint16_t>(QVL_NORM_L1, NORMS(L1_16u));
    expectNorms<uint16_t>(QVL_NORM_L2, NORMS(L2_16u));
    expectNorms<float>(QVL_NORM_INF, NORMS(Inf_32f));
    expectNorms<float>(QVL_NORM_L1, NORMS(L1_32f));
    expectNorms<float>(QVL_NORM_L2, NORMS(L2_32f));
}

TEST(Norm, SinglePrecision) {
    const uint8_t mask[] = {1, 1, 1};
    double norm = -1;
    const uint16_t word = 65535;
    ASSERT_EQ(QVL_OK, qvliNorm_L2_16u_C1MR(&word, 2, mask, 1, {1, 1}, &norm));
    // 65535 squared is 4294836225, but floats of this size lie 256 apart, so the nearest one is
    // 4294836224.
    EXPECT_EQ(std::sqrt(4294836224.0), norm) << "the square is rounded";
    const float column[] = {16777216, 1, 1};  // rows meet in double precision, the total is rounded
    ASSERT_EQ(QVL_OK, qvliNorm_L1_32f_C1MR(column, 4, mask, 1, {1, 3}, &norm));
    EXPECT_EQ(16777218, norm);
    // 16777216 + 1 lies halfway between two floats and rounds to the even one, 16777216. With the
    // third row the total 16777218 is a float itself, and it is reached only if the rows are added
    // in double.
    ASSERT_EQ(QVL_OK, qvliNorm_L1_32f_C1MR(column, 4, mask, 1, {1, 2}, &norm));
    EXPECT_EQ(16777216, norm);
    const float reference[] = {0, 2};
    ASSERT_EQ(QVL_OK, qvliNormRel_L1_32f_C1MR(column, 4, reference, 4, mask, 1, {1, 2}, &norm));
    // The differences 16777216 and -1 total 16777217, which becomes 16777216. Dividing the
    // unrounded total by 2 would give 8388608.5 instead.
    EXPECT_EQ(16777216 / 2, norm) << "the totals are rounded before they are divided";
}

TEST(Norm, RelativeToNothing) {
    const uint8_t none = 0, one = 1;
    const float zero = 0, two = 2, nan = NAN;
    // A NaN in the reference also brings the warning, whereas a NaN in the source alone keeps the
    // status OK and shows only in the result.
    const struct {
        const float *src, *reference;
        const uint8_t* mask;
        double expected;
        QvlStatus status;
    } cases[] = {
        {&two, &two, &none, NAN, QVL_WARN_ZERO_DIVISOR},
        {&zero, &zero, &one, NAN, QVL_WARN_ZERO_DIVISOR},
        {&two, &zero, &one, INFINITY, QVL_WARN_ZERO_DIVISOR},
        {&two, &nan, &one, NAN, QVL_WARN_ZERO_DIVISOR},
        {&nan, &two, &one, NAN, QVL_OK},
        {&two, &two, &one, 0, QVL_OK},
    };
    for (const auto& c : cases) {
        // For a single pixel the three norms are all its absolute value, so they share one table
        // of expectations.
        for (auto* normRel : {qvliNormRel_Inf_32f_C1MR, qvliNormRel_L1_32f_C1MR, qvliNormRel_L2_32f_C1MR}) {
            double norm = -1;
            EXPECT_EQ(c.status, normRel(c.src, 4, c.reference, 4, c.mask, 1, {1, 1}, &norm));
            if (!std::isnan(c.expected)) {
                EXPECT_EQ(c.expected, norm);
            } else if (c.status == QVL_OK) {
                EXPECT_TRUE(std::isnan(norm));
            } else {
                // NaN equals nothing, not even itself, so the bits are compared: under the warning
                // the result must be the quiet NaN with its sign bit set.
                EXPECT_EQ(0xFFF8000000000000, std::bit_cast<uint64_t>(norm));
            }
        }
    }
}

TEST(Norm, FirstFailureDecides) {
    uint16_t p[16] = {};
    const uint8_t mask[4] = {};
    double norm = -7;
    // A row of one pixel takes 3 * 2 = 6 bytes, so step 5 is too short and step 7 is long enough
    // but not a multiple of 2. With one image its alignment is reported before a short mask step.
    // With two images the three steps are compared with the row length before any alignment. The
    // channel comes last.
    const struct {
        double* result;
        int step1, step2, maskStep, width, coi;
        QvlStatus ofOne, ofTwo;
    } cases[] = {
        {nullptr, 6, 6, 1, 0, 0, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},
        {&norm, 5, 6, 1, 0, 0, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {&norm, 5, 6, 1, 1, 0, QVL_ERR_STEP, QVL_ERR_STEP},
        {&norm, 7, 5, 1, 1, 0, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP},
        {&norm, 7, 6, 0, 1, 0, QVL_ERR_STEP_ALIGN, QVL_ERR_STEP},  // of two: the mask before the alignment
        {&norm, 6, 7, 1, 1, 0, QVL_ERR_COI, QVL_ERR_STEP_ALIGN},
        {&norm, 6, 6, 1, 1, 4, QVL_ERR_COI, QVL_ERR_COI},
    };
    for (const auto& c : cases) {
        const QvlSize roi = {c.width, 1};
        EXPECT_EQ(c.ofOne, qvliNorm_L1_16u_C3CMR(p, c.step1, mask, c.maskStep, roi, c.coi, c.result));
        for (auto* ofTwo : {qvliNormDiff_L1_16u_C3CMR, qvliNormRel_L1_16u_C3CMR}) {
            EXPECT_EQ(c.ofTwo, ofTwo(p, c.step1, p, c.step2, mask, c.maskStep, roi, c.coi, c.result));
        }
    }
    // Each call above fails, and none may have written to the result.
    EXPECT_EQ(-7, norm);
}
