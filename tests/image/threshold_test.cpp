/*
 * Checks the threshold rules, which replace elements below or above a level, and the entry points
 * built for images and vectors. expectRule runs one rule through four channel layouts, and
 * expectLayout compares the result with a plain definition of the rule, both out of place and in
 * place. The typed test does this for each rule and element type. The entry tests then cover exact
 * levels, NaN and signed zeros, and the order of the argument checks.
 */
#include "image/threshold.h"

#include "support/view.h"

using namespace qvl;
using enum ThresholdSide;

namespace {

// The constants of a channel.
template <class T>
struct Levels {
    // Every constant shifts with the channel number, so a rule applied to the wrong channel gives
    // a different value.
    T low, high, lowValue, highValue;

    explicit Levels(int64_t c)
        : low(T(20 + c)), high(T(40 + c)), lowValue(T(100 + c)), highValue(T(200 + c)) {}
};

// makeRule(levels) against its definition(element, levels), out of place and in place.
template <class T, size_t channels, size_t ruleCount, class MakeRule, class Definition>
void expectLayout(MakeRule makeRule, Definition definition) {
    // The array is filled after its creation, so a rule type needs a default constructor.
    std::array<decltype(makeRule(Levels<T>(0))), ruleCount> rules;
    for (size_t c = 0; c < ruleCount; ++c) rules[c] = makeRule(Levels<T>(c));
    test::Random random;
    for (const int width : {1, 7, 37}) {
        test::Image<T> src(width, 3, channels), other(width, 3, channels);
        // The range spans both levels, about 20 and 40, so elements fall below, between and above
        // them.
        src.randomise(random, -10, 60);  // unsigned types also get their highest values
        other.randomise(random, 0, 99);
        for (const bool inPlace : {false, true}) {
            // What dst holds beforehand, and so what a channel without a rule must still hold
            // afterwards.
            const test::Image<T>& before = inPlace ? src : other;
            test::Image<T> dst = before;
            // In place, source and destination are both dst, and src stays intact for the
            // comparison below.
            const View<const T> from = viewOf(inPlace ? dst : src);
            // A single channel takes the rule itself, several channels take an array with one rule
            // each.
            if constexpr (channels == 1) {
                threshold(from, viewOf(dst), dst.size(), rules[0]);
            } else {
                threshold<channels>(from, viewOf(dst), dst.size(), rules);
            }
            EXPECT_TRUE(holds(dst, [&](int64_t x, int64_t y, size_t c) {
                return c < ruleCount ? definition(src.at(x, y, c), Levels<T>(c)) : before.at(x, y, c);
            }));
        }
    }
}

template <class T>
void expectRule(auto makeRule, auto definition) {
    expectLayout<T, 1, 1>(makeRule, definition);
    expectLayout<T, 3, 3>(makeRule, definition);
    expectLayout<T, 4, 4>(makeRule, definition);
    // Four channels with three rules: the fourth must be left alone.
    expectLayout<T, 4, 3>(makeRule, definition);
}

template <class T>
struct Threshold : testing::Test {};
using Types = testing::Types<uint8_t, uint16_t, int16_t, float>;
TYPED_TEST_SUITE(Threshold, Types);

}  // namespace

TYPED_TEST(Threshold, EveryRuleAndLayout) {
    using T = TypeParam;
    using L = Levels<T>;
    // Clamping what lies below a level raises it to the level, hence the maximum; clamping from
    // above is the minimum.
    expectRule<T>([](L l) { return ClampRule<T, below>{l.low}; },
                  [](T v, L l) { return std::max(v, l.low); });
    expectRule<T>([](L l) { return ClampRule<T, above>{l.high}; },
                  [](T v, L l) { return std::min(v, l.high); });
    expectRule<T>(
        [](L l) {
            return ValueRule<T, below>{l.low, l.lowValue};
        },
        [](T v, L l) { return v < l.low ? l.lowValue : v; });
    expectRule<T>(
        [](L l) {
            return ValueRule<T, above>{l.high, l.highValue};
        },
        [](T v, L l) { return v > l.high ? l.highValue : v; });
    // Each low level lies below its high level, so at most one side applies to an element.
    expectRule<T>(
        [](L l) {
            return TwoSidedRule<T>{{l.low, l.lowValue}, {l.high, l.highValue}};
        },
        [](T v, L l) { return v < l.low    ? l.lowValue
                              : v > l.high ? l.highValue
                                           : v; });
}

TEST(ThresholdEntries, GreaterThanBecomesTheValue) {
    std::array<uint16_t, 4> row = {0, 100, 101, 65535};
    // The comparison is strict: 100 stays and 101 becomes 7. A step of 1 byte is accepted for this
    // single row.
    ASSERT_EQ(QVL_OK, thresholdGTVal<uint16_t>({row.data(), 1}, {row.data(), 1}, {4, 1}, 100, 7));
    EXPECT_EQ((std::array<uint16_t, 4>{0, 100, 7, 7}), row);
}

TEST(ThresholdEntries, ClampsWriteTheLevelForNotANumberAndForZeros) {
    // Six elements, read as two rows of three by the image entry and as one run by the vector
    // entry.
    const float src[] = {-3.5f, NAN, -0.0f, -INFINITY, 2, INFINITY};
    const struct {
        int32_t code;
        float expected[6];
    } cases[] = {{0, {0, 0, 0, 0, 2, INFINITY}}, {4, {-3.5f, 0, 0, -INFINITY, 0, 0}}};
    // Code 0 keeps only what is greater than the level and code 4 only what is less. NaN compares
    // false either way, and -0.0 equals the level 0, so both become the level.
    for (const auto& c : cases) {
        float image[6], vector[6];
        ASSERT_EQ(QVL_OK, morphThresholdImage<float>({src, 12}, {image, 12}, {3, 2}, 0, c.code));
        ASSERT_EQ(QVL_OK, morphThresholdVec(src, vector, 6, 0, c.code));
        // Compares bytes because -0.0 == 0.0 would hide a zero with the wrong sign.
        EXPECT_EQ(0, std::memcmp(c.expected, image, sizeof image)) << "code " << c.code;
        EXPECT_EQ(0, std::memcmp(c.expected, vector, sizeof vector)) << "code " << c.code;
    }
    std::array<int16_t, 2> words = {-32768, 5};
    // Without a code the call clamps from below, as code 0 does: -32768 rises to -3.
    ASSERT_EQ(QVL_OK, morphThresholdImage<int16_t>({words.data(), 4}, {words.data(), 4}, {2, 1}, -3));
    EXPECT_EQ((std::array<int16_t, 2>{-3, 5}), words);
}

TEST(ThresholdEntries, FirstFailureDecidesAndWritesNothing) {
    const float src = 1;
    float dst = 0;
    // Code 2 is refused by both entries, with different statuses. The vector entry takes no step,
    // so its third case already fails on the code.
    const struct {
        float* dst;
        int width, step;
        QvlStatus image, vector;
    } cases[] = {
        {nullptr, 0, 0, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},
        {&dst, 0, 0, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {&dst, 1, 0, QVL_ERR_STEP, QVL_ERR_BAD_ARG},
        {&dst, 1, 4, QVL_ERR_MODE, QVL_ERR_BAD_ARG},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.image, morphThresholdImage<float>({&src, c.step}, {c.dst, 4}, {c.width, 1}, 0, 2));
        EXPECT_EQ(c.vector, morphThresholdVec(&src, c.dst, c.width, 0, 2));
        // thresholdGTVal takes no code, so this case would succeed there and write 2 into dst.
        if (c.image == QVL_ERR_MODE) continue;
        EXPECT_EQ(c.image, thresholdGTVal<float>({&src, c.step}, {c.dst, 4}, {c.width, 1}, 0, 2));
    }
    EXPECT_EQ(0, dst);
}
