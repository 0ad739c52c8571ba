/*
 * Runs the accumulating functions on random images and compares each pixel exactly with a one-line
 * formula. The library functions differ in their argument lists, so small adapters turn each into
 * a callable on (a, b, mask, acc), which expectFormula fills, runs and checks. The last test fixes
 * the order in which bad arguments are reported, which is not the same for 16-bit and float
 * sources.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

using Formula = float (*)(float a, float b, float acc);
constexpr float alpha = 0.3f;
constexpr Formula sum = [](float a, float, float acc) { return a + acc; };
// The product is rounded to float before acc is added. 65535 * 65535 = 4294836225 needs 32
// significant bits and a float has 24, so the library must round at the same point for the exact
// comparison to hold.
constexpr Formula squareSum = [](float a, float, float acc) { return a * a + acc; };
constexpr Formula productSum = [](float a, float b, float acc) { return a * b + acc; };
// The form of the expression matters: a * alpha + acc * (1 - alpha) is the same in algebra but
// rounds differently, and the results are compared for equality.
constexpr Formula average = [](float a, float, float acc) { return (a - acc) * alpha + acc; };

// The argument lists of all forms as one; `more` is what follows the size.
template <class Call, class... More>
auto plain(Call call, More... more) {
    // The captures are copies, so the returned callable stays valid after plain has returned. The
    // unnamed parameters are the images this form has no use for.
    return [=](auto& a, auto&, auto&, auto& acc) {
        return call(a.data(), a.step(), acc.data(), acc.step(), acc.size(), more...);
    };
}
template <class Call, class... More>
auto masked(Call call, More... more) {
    return [=](auto& a, auto&, auto& mask, auto& acc) {
        return call(a.data(), a.step(), mask.data(), mask.step(), acc.data(), acc.step(), acc.size(),
                    more...);
    };
}
template <class Call>
auto plainProduct(Call call) {
    return [=](auto& a, auto& b, auto&, auto& acc) {
        return call(a.data(), a.step(), b.data(), b.step(), acc.data(), acc.step(), acc.size());
    };
}
template <class Call>
auto maskedProduct(Call call) {
    return [=](auto& a, auto& b, auto& mask, auto& acc) {
        return call(a.data(), a.step(), b.data(), b.step(), mask.data(), mask.step(), acc.data(), acc.step(),
                    acc.size());
    };
}

template <class T, class Call>
void expectFormula(Formula formula, bool hasMask, Call call) {
    constexpr bool isFloat = std::is_same_v<T, float>;
    Random random;
    // Widths 1 to 40 pass through full vector steps as well as every short remainder, and the
    // second row brings the steps into play.
    for (int width = 1; width <= 40; ++width) {
        Image<T> a(width, 2), b(width, 2);
        Image<uint8_t> mask(width, 2);
        Image<float> acc(width, 2);
        // About half the mask is zero and the rest is anything from 1 to 255, so a function that
        // looks for 255 or at a single bit would fail.
        mask.assign([&](int64_t, int64_t, int64_t) { return random(0, 1) * random(1, 255); });
        const auto source = [&](int64_t x, int64_t y, int64_t) -> T {
            // Masked-out float sources are NaN. A function that multiplied by a zero mask instead
            // of skipping the pixel would carry the NaN into the accumulator. This lambda reads
            // the mask, which therefore has to be filled first.
            if (isFloat) return hasMask && !mask.at(x, y) ? T(NAN) : T(random(-9999, 9999) / 7.0f);
            // For bytes the cast keeps the low eight bits, so the whole range of either type
            // occurs.
            return T(random(0, 65535));
        };
        a.assign(source);
        b.assign(source);
        acc.assign([&](int64_t, int64_t, int64_t) { return random(-9999, 9999) / 3.0f; });
        // The call overwrites acc, and both the formula and the masked-out pixels need the old
        // value.
        const Image<float> before = acc;
        ASSERT_EQ(QVL_OK, call(a, b, mask, acc));
        for (int y = 0; y < 2; ++y) {
            for (int x = 0; x < width; ++x) {
                const float old = before.at(x, y);
                const float expected = hasMask && !mask.at(x, y) ? old : formula(a.at(x, y), b.at(x, y), old);
                ASSERT_EQ(expected, acc.at(x, y)) << "width " << width << ", x " << x;
            }
        }
    }
}

TEST(Accumulate, Add) {
    expectFormula<uint8_t>(sum, false, plain(qvliAdd_8u32f_C1IR));
    expectFormula<uint16_t>(sum, false, plain(qvliAdd_16u32f_C1IR));
    expectFormula<uint8_t>(sum, true, masked(qvliAdd_8u32f_C1IMR));
    expectFormula<uint16_t>(sum, true, masked(qvliAdd_16u32f_C1IMR));
    expectFormula<float>(sum, true, masked(qvliAdd_32f_C1IMR));
}

TEST(Accumulate, AddSquare) {
    expectFormula<uint8_t>(squareSum, false, plain(qvliAddSquare_8u32f_C1IR));
    expectFormula<uint16_t>(squareSum, false, plain(qvliAddSquare_16u32f_C1IR));
    expectFormula<float>(squareSum, false, plain(qvliAddSquare_32f_C1IR));
    expectFormula<uint8_t>(squareSum, true, masked(qvliAddSquare_8u32f_C1IMR));
    expectFormula<uint16_t>(squareSum, true, masked(qvliAddSquare_16u32f_C1IMR));
    expectFormula<float>(squareSum, true, masked(qvliAddSquare_32f_C1IMR));
}

TEST(Accumulate, AddProduct) {
    expectFormula<uint8_t>(productSum, false, plainProduct(qvliAddProduct_8u32f_C1IR));
    expectFormula<uint16_t>(productSum, false, plainProduct(qvliAddProduct_16u32f_C1IR));
    expectFormula<float>(productSum, false, plainProduct(qvliAddProduct_32f_C1IR));
    expectFormula<uint8_t>(productSum, true, maskedProduct(qvliAddProduct_8u32f_C1IMR));
    expectFormula<uint16_t>(productSum, true, maskedProduct(qvliAddProduct_16u32f_C1IMR));
    expectFormula<float>(productSum, true, maskedProduct(qvliAddProduct_32f_C1IMR));
}

TEST(Accumulate, AddWeighted) {
    expectFormula<uint8_t>(average, false, plain(qvliAddWeighted_8u32f_C1IR, alpha));
    expectFormula<uint16_t>(average, false, plain(qvliAddWeighted_16u32f_C1IR, alpha));
    expectFormula<float>(average, false, plain(qvliAddWeighted_32f_C1IR, alpha));
    expectFormula<uint8_t>(average, true, masked(qvliAddWeighted_8u32f_C1IMR, alpha));
    expectFormula<uint16_t>(average, true, masked(qvliAddWeighted_16u32f_C1IMR, alpha));
    expectFormula<float>(average, true, masked(qvliAddWeighted_32f_C1IMR, alpha));
    // The form with a destination of its own, which may also be a source.
    expectFormula<float>(average, false, [](auto& a, auto& b, auto&, auto& acc) {
        const auto blend = [&](auto& dst) {
            return qvliAddWeighted_32f_C1R(a.data(), a.step(), acc.data(), acc.step(), dst.data(), dst.step(),
                                           acc.size(), alpha);
        };
        // Writing to b comes first because the second call overwrites acc, one of the two sources.
        // b is free to serve as destination since average ignores it. The two results are compared
        // here, and expectFormula then checks acc itself.
        EXPECT_EQ(QVL_OK, blend(b));
        const QvlStatus status = blend(acc);
        for (int x = 0; x < acc.width(); ++x) EXPECT_EQ(acc.at(x, 1), b.at(x, 1));
        return status;
    });
}

TEST(Accumulate, FirstFailureDecides) {
    uint16_t p[16] = {};
    float f[16] = {};
    uint8_t m[16] = {};
    // For a width of 3 the smallest steps are 6 for the sources, 3 for the mask and 12 for the
    // accumulator. Most rows hold a second error further along, which must not be the one
    // reported.
    const struct {
        const uint8_t* mask;
        int width, src1Step, src2Step, maskStep, accStep;
        QvlStatus status;
    } words[] = {
        {nullptr, 0, 6, 6, 3, 12, QVL_ERR_NULL_PTR}, {m, 0, 6, 6, 3, 12, QVL_ERR_SIZE},
        {m, 3, 7, 5, 3, 12, QVL_ERR_STEP},        // both sources first,
        {m, 3, 6, 7, 2, 11, QVL_ERR_STEP_ALIGN},  // with their alignment,
        {m, 3, 6, 6, 2, 13, QVL_ERR_STEP},        // then the mask
        {m, 3, 6, 6, 3, 11, QVL_ERR_STEP},        // and the accumulator
        {m, 3, 6, 6, 3, 13, QVL_ERR_STEP_ALIGN},
    };
    for (const auto& c : words) {
        EXPECT_EQ(c.status, qvliAddProduct_16u32f_C1IMR(p, c.src1Step, p, c.src2Step, c.mask, c.maskStep, f,
                                                        c.accStep, {c.width, 1}));
    }
    // Unlike the 16-bit sources above, the misaligned float source gives way to the mask step of
    // 2, which is too short. Once the mask step is 3, the 13 is reported.
    EXPECT_EQ(QVL_ERR_STEP, qvliAdd_32f_C1IMR(f, 13, m, 2, f, 12, {3, 1})) << "floats are aligned last";
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, qvliAdd_32f_C1IMR(f, 13, m, 3, f, 12, {3, 1}));
    EXPECT_EQ(QVL_ERR_STEP, qvliAddWeighted_32f_C1R(f, 13, f, 12, f, 8, {3, 1}, 1));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, qvliAddWeighted_32f_C1R(f, 12, f, 13, f, 12, {3, 1}, 1));
}
