/*
 * Checks setting, zeroing, copying, table lookup and scaling by a constant, with the order in
 * which bad arguments are reported. Most results go through expectMaps, whose in-place run gives
 * the operations that ignore their source a destination with known old contents.
 */
#include "vector/fill.h"

#include "support/vector.h"
#include "vector/scale.h"

using namespace qvl;
using namespace qvl::test;

template <class T>
static void expectFills(T value, T other) {
    expectMaps<T>({{other, value}},
                  [&](const T*, T* dst, int64_t n) { EXPECT_EQ(QVL_OK, vecSetChecked(value, dst, n)); });
    expectMaps<T>({{other, T{}}},
                  [](const T*, T* dst, int64_t n) { EXPECT_EQ(QVL_OK, vecZeroChecked(dst, n)); });
    expectMaps<T>({{value, value}, {other, other}},
                  [](const T* src, T* dst, int64_t n) { EXPECT_EQ(QVL_OK, vecCopyChecked(src, dst, n)); });
}

TEST(Fill, SetsZeroesAndCopiesEverySize) {
    expectFills<uint8_t>(7, 200);
    expectFills<int16_t>(0x1234, -2);
    expectFills<float>(-0.0f, 3);
    expectFills<int64_t>(0x0102030405060708, -1);
    expectFills<Complex<double>>({0.1, -0.3}, {5, 6});
}

TEST(Fill, LooksBytesUp) {
    uint8_t table[256];
    Cases<uint8_t> cases;
    // Multiplying by the odd 7 modulo 256 makes all entries distinct, so any wrong index shows.
    // The assignment yields the stored byte: for 40, 283 wraps to 27.
    for (int i = 0; i < 256; ++i) cases.emplace_back(i, table[i] = i * 7 + 3);
    expectMaps(cases, [&](const uint8_t* src, uint8_t* dst, int64_t n) { vecLookup(src, dst, n, table); });
}

TEST(Fill, TestsPointersThenLengthThenDivisor) {
    float x = 5, y = 6, *null = nullptr;
    // Each call also has a bad length, and vecDivC a zero divisor too, so the status shows that
    // the pointer is tested first.
    for (const QvlStatus status :
         {vecSetChecked(1, null, 0), vecZeroChecked(null, 0), vecCopyChecked(null, &x, 0),
          vecCopyChecked(&y, null, 0), vecMulCChecked(2, null, 0), vecDivC(0, null, 0)}) {
        EXPECT_EQ(QVL_ERR_NULL_PTR, status);
    }
    for (const QvlStatus status : {vecSetChecked(1, &x, 0), vecZeroChecked(&x, -1),
                                   vecCopyChecked(&y, &x, -1), vecMulCChecked(2, &x, 0), vecDivC(0, &x, 0)}) {
        EXPECT_EQ(QVL_ERR_SIZE, status);
    }
    EXPECT_EQ(QVL_ERR_DIV_BY_ZERO, vecDivC(0, &x, 1));
    EXPECT_EQ(QVL_ERR_DIV_BY_ZERO, vecDivC(-0.0f, &x, 1));
    // None of the failed calls may have written to x.
    EXPECT_EQ(5, x);
}

TEST(Scale, MultipliesAndDividesByTheReciprocal) {
    const auto expect = [](auto operation, float constant, const Cases<float>& cases) {
        expectMaps(cases, [&](const float* src, float* dst, int64_t n) {
            // The operations work in place, so the source is copied to the destination first.
            vecCopy(src, dst, n);
            EXPECT_EQ(QVL_OK, operation(constant, dst, n));
        });
    };
    expect(vecMulCChecked, -2, {{3, -6}, {0, -0.0f}, {inf, -inf}});
    // A zero constant must give +0 everywhere. Real multiplication would give -0 for 3 and NaN for
    // the other two.
    expect(vecMulCChecked, -0.0f, {{3, 0}, {notANumber, 0}, {-inf, 0}});
    // The reciprocal of 3 is rounded up to a float before the multiplication, so the result is one
    // float above the correctly rounded 5 / 3.
    expect(vecDivC, 3, {{5, std::nextafter(5.0f / 3, 2.0f)}});
    expect(vecDivC, inf, {{-5, 0}, {notANumber, 0}});
    expect(vecDivC, notANumber, {{5, notANumber}});

    // Arithmetic, even multiplying by 1, would set the quiet bit of this NaN. Finding its bits
    // unchanged shows that dividing by 1 leaves the elements alone. The volatile keeps the divisor
    // from being a compile-time constant.
    const uint32_t signallingNan = 0x7F800001;
    OddVector<float> kept(1);
    storeAt(kept.data(), signallingNan);
    volatile float one = 1;
    vecDivC(one, kept.data(), 1);
    EXPECT_EQ(signallingNan, loadAt<uint32_t>(kept.data()));
}
