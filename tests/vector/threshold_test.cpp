/*
 * Checks thresholding of real elements by rule objects and of complex elements by magnitude. The
 * same rule tables serve integers and floats, and the float types add signed zeros and NaN on top.
 * Magnitude tests cover two outcomes, moving an element onto the level along its own direction or
 * replacing it with a given value.
 */
#include "vector/threshold.h"

#include "support/vector.h"

using namespace qvl;
using namespace qvl::test;

namespace {

// The side names the elements that get changed: with below and level 10, 9 is altered and 10
// itself stays.
constexpr ThresholdSide below = ThresholdSide::below, above = ThresholdSide::above;

template <class T, class Rule>
void expectRule(Rule rule, const Cases<T>& cases) {
    expectMaps(cases, [&](const T* src, T* dst, int64_t n) { vecThreshold(src, dst, n, rule); });
}

// With a value the rule replaces; without one it moves onto the level.
template <class T>
void expectMag(ThresholdSide side, T level, const Cases<Complex<T>>& cases, auto... value) {
    expectMaps(cases, [&](const Complex<T>* src, Complex<T>* dst, int64_t n) {
        vecThresholdMag(src, dst, n, side, level, value...);
    });
}

template <class T>
void expectRealRules() {
    constexpr T lowest = std::numeric_limits<T>::lowest();
    expectRule<T>(ClampRule<T, below>{-100}, {{lowest, -100}, {-100, -100}, {5, 5}});
    expectRule<T>(ClampRule<T, above>{7}, {{8, 7}, {7, 7}, {-1, -1}});
    expectRule<T>(ValueRule<T, below>{10, 99}, {{9, 99}, {10, 10}, {11, 11}});
    expectRule<T>(ValueRule<T, above>{10, 99}, {{9, 9}, {10, 10}, {11, 99}});
    // An element is replaced once at most: -6 becomes 1000, which isn't then tested against the
    // upper level 5.
    expectRule<T>(TwoSidedRule<T>{{-5, 1000}, {5, -1000}},
                  {{-6, 1000}, {-5, -5}, {0, 0}, {5, 5}, {6, -1000}});
    // With crossed levels 0 is both below 5 and above -5, and the lower test wins, giving 1.
    expectRule<T>(TwoSidedRule<T>{{5, 1}, {-5, 2}}, {{-6, 1}, {0, 1}, {6, 2}});
    // The absolute value of the lowest integer doesn't fit its own type, yet it must still count
    // as above 100.
    expectRule<T>(AbsRule<T, above>{100}, {{lowest, -100}, {-50, -50}, {150, 100}});
    expectRule<T>(AbsRule<T, above>{-3}, {{-9, 3}, {0, 3}, {9, 3}});
    expectRule<T>(AbsRule<T, below>{3}, {{0, 3}, {-1, -3}, {2, 3}, {-3, -3}, {4, 4}, {lowest, lowest}});
    // No absolute value is below zero, so a level of 0 or less leaves elements alone.
    for (const T level : {T{0}, T{-3}, lowest})
        expectRule<T>(AbsRule<T, below>{level}, {{0, 0}, {-1, -1}, {2, 2}});
}

template <class T>
void expectFloatRules() {
    expectRealRules<T>();
    // Equal zeros and NaN both yield the level, as the SSE max and min instructions do when the
    // level is their second operand.
    expectRule<T>(ClampRule<T, below>{0}, {{-0.0, 0}, {notANumber, 0}});
    expectRule<T>(ClampRule<T, above>{-0.0}, {{0, -0.0}, {notANumber, -0.0}});
    // NaN counts as below the level but not as above it, and -0 equals 0, so it stays.
    expectRule<T>(ValueRule<T, below>{0, 99}, {{notANumber, 99}, {-0.0, -0.0}});
    expectRule<T>(ValueRule<T, above>{0, 99}, {{notANumber, notANumber}});
    expectRule<T>(TwoSidedRule<T>{{0, 1}, {5, 2}}, {{notANumber, 1}});
    expectRule<T>(AbsRule<T, above>{2}, {{notANumber, 2}});
    // The sign bit decides which level is taken, even for -0 and NaN.
    expectRule<T>(AbsRule<T, below>{2}, {{-0.0, -2}, {notANumber, 2}, {-notANumber, -2}});
}

// The squares of `huge` and of its reciprocal leave the range of T.
template <class T>
void expectFloatMagnitudes(T huge) {
    // Exact, since huge is a power of two. For float the squares would be 2^200 and 2^-200, which
    // become inf and 0.
    const T tiny = 1 / huge;
    const Complex<T> value = {7, 7}, withNan = {notANumber, 1};
    expectMag<T>(above, 5,
                 {{{-6, 8}, {-3, 4}},
                  {{3, 4}, {3, 4}},
                  {{-0.0, tiny}, {-0.0, tiny}},
                  {withNan, withNan},
                  {{huge, 0}, {5, 0}},
                  {{3 * huge, -4 * huge}, {3, -4}},
                  {{1, -inf}, {0, -5}}});
    // A zero element has no direction, so it moves along the real axis to 10.
    expectMag<T>(below, 10,
                 {{{3, -4}, {6, -8}},
                  {{0, -0.0}, {10, -0.0}},
                  {{0, -tiny}, {0, -10}},
                  {withNan, withNan},
                  {{huge, 1}, {huge, 1}}});
    // A negative level acts through its absolute value: -6 + 8i has magnitude 10 and is halved, as
    // for level 5.
    expectMag<T>(above, -5, {{{-6, 8}, {-3, 4}}, {{huge, 0}, {5, 0}}, {{tiny, 0}, {tiny, 0}}});
    expectMag<T>(above, huge, {{{2 * huge, 0}, {huge, 0}}, {{huge / 2, 0}, {huge / 2, 0}}});
    expectMag<T>(above, tiny, {{{huge, 0}, {tiny, 0}}, {{2 * tiny, 0}, {tiny, 0}}});
    // Here both squares are in range, but their quotient isn't: for float it would be 2^-100 /
    // 2^100.
    expectMag<T>(above, std::sqrt(tiny), {{{std::sqrt(huge), 0}, {std::sqrt(tiny), 0}}});
    expectMag<T>(below, 5, {{{1, 1}, value}, {{3, 4}, {3, 4}}, {withNan, withNan}}, value);
    // NaN is replaced on this side and kept on the other, the opposite of ValueRule.
    expectMag<T>(above, 5, {{{4, 4}, value}, {{3, 4}, {3, 4}}, {withNan, value}}, value);
}

}  // namespace

TEST(Threshold, RulesForIntegers) {
    expectRealRules<int16_t>();
    expectRealRules<int32_t>();
}

TEST(Threshold, RulesForFloats) {
    expectFloatRules<float>();
    expectFloatRules<double>();
}

TEST(ThresholdMag, RoundsIntegersAwayFromTheSideItClears) {
    const Complex<int16_t> value = {9, 9}, largest = {-32768, -32768};
    // Components are cut toward zero here, so the result can't exceed the level: 5 / sqrt(2) is
    // 3.54 and becomes 3. For below they go away from zero, to 4.
    expectMag<int16_t>(above, 5,
                       {{{-6, 8}, {-3, 4}}, {{3, 4}, {3, 4}}, {largest, {-3, -3}}, {{0, 49}, {0, 5}}});
    expectMag<int16_t>(
        below, 5,
        {{{0, 0}, {5, 0}}, {{1, 0}, {5, 0}}, {{0, -2}, {0, -5}}, {{1, -1}, {4, -4}}, {largest, largest}});
    // In doubles the first product is just below 1 and the second just above 21.
    expectMag<int16_t>(above, 1, {{{65, 0}, {1, 0}}});
    // The magnitude of 1 + 20i is about 20.02, so it scales to 1.05 and 20.97, and both round up.
    expectMag<int16_t>(below, 21, {{{19, 0}, {21, 0}}, {{1, 20}, {2, 21}}});
    // The level's absolute value, 32768, doesn't fit int16_t, so the expected component stops at
    // 32767.
    expectMag<int16_t>(below, -32768, {{{-1, 0}, {-32767, 0}}});
    // The squared magnitude of the largest element is 2^31, one more than int32_t can hold.
    expectMag<int16_t>(above, 5, {{{3, 4}, {3, 4}}, {{4, 4}, value}, {largest, value}}, value);
    expectMag<int16_t>(below, 1, {{{0, 0}, value}, {{0, 1}, {0, 1}}, {largest, largest}}, value);
}

TEST(ThresholdMag, SurvivesSquaresOutOfRange) {
    expectFloatMagnitudes<float>(0x1p100f);
    expectFloatMagnitudes<double>(0x1p700);
}
