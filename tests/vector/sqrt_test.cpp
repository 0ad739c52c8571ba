/*
 * Checks array square roots of real and complex elements, both floating point and scaled integer,
 * against tables worked out by hand. The tables run under several MXCSR settings, since neither
 * the caller's rounding mode nor its exception masks may influence a result. Return values are
 * checked separately, because they report whether a negative element was met.
 */
#include "vector/sqrt.h"

#include "support/vector.h"

using namespace qvl;
using namespace qvl::test;

TEST(Sqrt, OfFloatsNeitherTrapsNorFlags) {
    const Cases<float> cases = {
        {4, 2},           {-1, notANumber},         {-0.0f, -0.0f},       {inf, inf}, {-inf, notANumber},
        {2, 1.41421354f}, {notANumber, notANumber}, {0x1p-140f, 0x1p-70f}};
    // With MXCSR at 0 no exception is masked, so an invalid operation on -1 would trap instead of
    // quietly giving NaN.
    for (const uint32_t callers : {0u, noTraps, noTraps | _MM_EXCEPT_INVALID}) {
        expectMaps(cases, [&](const float* src, float* dst, int64_t n) {
            withMxcsr(callers, [&] {
                // The table has 4 first and -1 second, so the warning is due as soon as n exceeds
                // 1.
                EXPECT_EQ(n > 1 ? QVL_WARN_SQRT_NEGATIVE : QVL_OK, vecSqrtChecked(src, dst, n));
            });
        });
    }
    // Neither -0 nor a NaN with its sign bit set compares less than zero, so neither counts as
    // negative.
    float notNegative[] = {-0.0f, -notANumber};
    EXPECT_EQ(QVL_OK, vecSqrtChecked(notNegative, notNegative, 2));
    // Null pointers are reported before a zero length, the reverse of mathAtan2Array.
    EXPECT_EQ(QVL_ERR_NULL_PTR, vecSqrtChecked(nullptr, notNegative, 0));
    EXPECT_EQ(QVL_ERR_NULL_PTR, vecSqrtChecked(notNegative, nullptr, 0));
    EXPECT_EQ(QVL_ERR_SIZE, vecSqrtChecked(notNegative, notNegative, 0));
}

// The expected value is the root times 2^-scaleFactor, rounded to nearest with ties to even and
// saturated to To.
template <class From, class To>
static void expectRoots(int32_t scaleFactor, const Cases<From, To>& cases) {
    SCOPED_TRACE(scaleFactor);
    for (const uint32_t mode : roundingModes) {
        expectMaps(cases, [&](const From* src, To* dst, int64_t n) {
            withMxcsr(noTraps | mode, [&] { vecSqrtSfs(src, dst, n, scaleFactor); });
        });
    }
}

TEST(Sqrt, OfIntegersIsRoundedExactly) {
    expectRoots<int16_t, int16_t>(0, {{2, 1}, {3, 2}, {6, 2}, {7, 3}, {32767, 181}, {-1, 0}, {-32768, 0}});
    // The halves show the ties: 1, 9, 25 and 49 give 0.5, 1.5, 2.5 and 3.5, which become 0, 2, 2
    // and 4.
    expectRoots<int16_t, int16_t>(1, {{1, 0}, {9, 2}, {25, 2}, {49, 4}, {4, 1}});
    expectRoots<int16_t, int16_t>(-9, {{1, 512}, {5, 1145}, {16383, 32767}});
    expectRoots<int16_t, int16_t>(INT32_MIN, {{0, 0}, {1, 32767}, {-1, 0}});
    expectRoots<uint16_t, uint16_t>(0, {{65535, 256}, {65280, 255}});
    expectRoots<uint16_t, uint16_t>(8, {{16384, 0}, {16385, 1}});
    expectRoots<uint16_t, uint16_t>(-9, {{16383, 65534}, {16384, 65535}});
    expectRoots<int32_t, int16_t>(1, {{INT32_MAX, 23170}, {INT32_MIN, 0}});
    // The root of 2^30 scales to exactly 0.5 and goes to 0, while one more must give 1. A float
    // can't tell these two inputs apart.
    expectRoots<int32_t, int16_t>(16, {{1073741824, 0}, {1073741825, 1}});
    expectRoots<int32_t, int16_t>(-1, {{268402689, 32766}, {268435456, 32767}});
    expectRoots<int32_t, int16_t>(INT32_MAX, {{INT32_MAX, 0}});

    const int16_t values[] = {0, 4, -1, 9};
    int16_t roots[4];
    // The first two values hold no negative, and -1 comes third, so only the longer call returns
    // true.
    EXPECT_FALSE(vecSqrtSfs(values, roots, 2, 0));
    EXPECT_TRUE(vecSqrtSfs(values, roots, 4, 0));
}

TEST(Sqrt, OfComplexElementsIsThePrincipalOne) {
    using Z = Complex<int16_t>;
    // The principal root has a real part that isn't negative, and its imaginary part takes the
    // sign of the input's.
    expectRoots<Z, Z>(0, {{{3, 4}, {2, 1}},
                          {{-3, -4}, {1, -2}},
                          {{-4, 0}, {0, 2}},
                          {{0, -2}, {1, -1}},
                          {{0, 0}, {0, 0}},
                          {{-32768, -32768}, {82, -199}}});
    expectRoots<Z, Z>(2, {{{4, 0}, {0, 0}}, {{36, 0}, {2, 0}}});
    // The root of the last element is about 82.38 - 198.88i. Times 256 the real part is 21089, and
    // the imaginary part saturates.
    expectRoots<Z, Z>(-8, {{{3, 4}, {512, 256}}, {{-32768, -32768}, {21089, -32768}}});

    using F = Complex<float>;
    // The sign of a zero imaginary part picks the root of -4. Squaring 3 * 2^100 would overflow,
    // and 1 + 2^-40i loses its imaginary part if the magnitude is simply compared with 1.
    expectMaps<F>({{{-4, 0}, {0, 2}},
                   {{-4, -0.0f}, {0, -2}},
                   {{4, -0.0f}, {2, 0}},
                   {{3, 4}, {2, 1}},
                   {{-3, -4}, {1, -2}},
                   {{0, 0}, {0, 0}},
                   {{1, notANumber}, {notANumber, notANumber}},
                   {{0x3p100f, 0x4p100f}, {0x2p50f, 0x1p50f}},
                   {{1, 0x1p-40f}, {1, 0x1p-41f}}},
                  [](const F* src, F* dst, int64_t n) { withMxcsr(0, [&] { vecSqrt(src, dst, n); }); });
}
