/*
 * Checks conversions between element types, and the scaling of 64-bit integers, against pairs of a
 * source value and its expected result. The templates at the top build such pairs and pass them to
 * expectMaps, which repeats them over many lengths at odd addresses. Saturation and plain
 * conversion use fixed tables, while rounding by an explicit code is compared with a long double
 * calculation. Several tests run the work under a chosen MXCSR, because both the rounding mode and
 * the exception flags there belong to the caller.
 */
#include "vector/convert.h"

#include "support/vector.h"

using namespace qvl;
using namespace qvl::test;

namespace {

constexpr int32_t tiesAway = 2;
template <class T>
constexpr T lowest = std::numeric_limits<T>::lowest();
template <class T>
constexpr T highest = std::numeric_limits<T>::max();

template <class From, class To>
void expectConverts(const Cases<From, To>& cases) {
    expectMaps(cases, vecConvert<From, To>);

    // Each case fills four neighbouring elements, so it also reaches every channel position. Every
    // fourth destination element must keep the 77 it started with.
    const int64_t len = 4 * cases.size();
    OddVector<From> src(len);
    OddVector<To> dst(std::vector<To>(len, 77));
    for (int64_t i = 0; i < len; ++i) src.set(i, cases[i / 4].first);
    vecConvertKeepCh4(src.data(), dst.data(), len);
    for (int64_t i = 0; i < len; ++i) EXPECT_EQ(i % 4 == 3 ? To{77} : cases[i / 4].second, dst[i]) << i;
}

template <class From, class To>
void expectWidens() {
    // The extremes show how the sign is extended: 255 must stay 255 from uint8_t, and -128 must
    // stay -128 from int8_t.
    expectConverts<From, To>({{lowest<From>, lowest<From>}, {5, 5}, {highest<From>, highest<From>}});
}

template <class To>
void expectNarrowsFloats() {
    constexpr To low = lowest<To>, high = highest<To>;
    // Ties go to the even neighbour. `high` is odd for each type used, so 254.5 becomes 254 for
    // uint8_t. 3e9 and the infinities are beyond int32_t too, where the SSE conversion gives
    // INT32_MIN for either sign, so the result must not be taken from that value unchecked.
    expectConverts<float, To>({{-0.5f, 0},
                               {1.5f, 2},
                               {2.5f, 2},
                               {high - 0.5f, high - 1},
                               {high + 0.7f, high},
                               {low - 0.6f, low},
                               {3e9f, high},
                               {-3e9f, low},
                               {inf, high},
                               {-inf, low},
                               {notANumber, high}});
}

// Each code against the definition in long double, for a caller who rounds upward and traps invalid
// operations.
template <class From, class To>
void expectRounds(To nanAway, To negativeNanAway) {
    std::vector<From> values = {0,     0.5,     1.5,     2.5,          5,   127.5, 128.5, 254.5,
                                255.5, 32767.5, 65534.5, 2147483520.0, 3e9, inf};
    // The value just below 0.5 catches rounding done by adding 0.5 and truncating: the sum becomes
    // 1, though the answer is 0. 2147483646.5 is a tie only as a double; as a float it becomes
    // 2147483648 and must saturate.
    values.insert(values.end(), {std::nextafter(From{0.5}, From{0}), static_cast<From>(2147483646.5),
                                 highest<From>, std::numeric_limits<From>::denorm_min()});
    for (const int32_t mode : {0, 1, tiesAway, -1}) {
        for (const int32_t scaleFactor : {0, 1, -1, 24, 127, -128, -150, 1023, -1080, INT32_MAX, INT32_MIN}) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << ", scale factor " << scaleFactor);
            // Every code other than these two, -1 included, is expected to round ties away from
            // zero.
            const bool away = mode != QVL_RND_ZERO && mode != QVL_RND_NEAR;
            // What a NaN gives depends on its sign bit. Except with ties away, a positive one
            // gives 0 and a negated one the lowest value of To, which is 0 again for unsigned
            // types.
            Cases<From, To> cases = {{notANumber, away ? nanAway : 0},
                                     {-notANumber, away ? negativeNanAway : lowest<To>}};
            for (const From magnitude : values) {
                for (const From x : {magnitude, -magnitude}) {
                    // The clamp keeps the negation of INT32_MIN from overflowing. It changes no
                    // result: 2^5000 already takes every finite nonzero value here past the range
                    // of To, and 2^-5000 takes it to where it rounds to 0.
                    const long double v =
                        std::ldexp(static_cast<long double>(x), -std::clamp(scaleFactor, -5000, 5000));
                    // For x = 5 and scale factor 1, v is 2.5, which gives 3 with ties away and 2
                    // otherwise. nearbyint rounds to even because this runs before withMxcsr
                    // changes the mode. Clamping comes before the cast, as casting an out-of-range
                    // value or an infinity is undefined.
                    const long double rounded = away                   ? std::round(v)
                                                : mode == QVL_RND_ZERO ? std::trunc(v)
                                                                       : std::nearbyint(v);
                    cases.emplace_back(
                        x, static_cast<To>(std::clamp<long double>(rounded, lowest<To>, highest<To>)));
                }
            }
            expectMaps(cases, [&](const From* src, To* dst, int64_t n) {
                // With the invalid exception unmasked, a NaN or an out-of-range value converted in
                // the caller's state would raise a signal. withMxcsr also fails if the invalid
                // flag is left raised.
                withMxcsr((noTraps & ~_MM_MASK_INVALID) | _MM_ROUND_UP,
                          [&] { EXPECT_EQ(QVL_OK, vecConvertRoundChecked(src, dst, n, mode, scaleFactor)); });
            });
        }
    }
}

}  // namespace

TEST(Convert, WidensExactly) {
    expectWidens<uint8_t, uint16_t>();
    expectWidens<uint8_t, int32_t>();
    expectWidens<int8_t, int32_t>();
    expectWidens<uint8_t, float>();
    expectWidens<int8_t, float>();
    expectWidens<uint16_t, float>();
    expectWidens<int16_t, float>();
    expectWidens<int32_t, double>();
}

TEST(Convert, Saturates) {
    expectConverts<int16_t, uint8_t>({{-1, 0}, {0, 0}, {255, 255}, {256, 255}, {-32768, 0}});
    // The low 16 bits of 65536 are zero, so cutting to 16 bits before saturating would give 0
    // instead of 255.
    expectConverts<int32_t, uint8_t>({{INT32_MIN, 0}, {200, 200}, {65536, 255}});
    expectConverts<int32_t, int8_t>({{-129, -128}, {-128, -128}, {127, 127}, {128, 127}, {INT32_MAX, 127}});
    expectNarrowsFloats<uint8_t>();
    expectNarrowsFloats<int8_t>();
    expectNarrowsFloats<uint16_t>();
    expectNarrowsFloats<int16_t>();
}

TEST(Convert, RoundsInTheCallersMode) {
    // 16777217 is 2^24 + 1, halfway between two floats. Rounding to nearest picks the even
    // 16777216, and rounding upward must pick 16777218.
    expectConverts<int32_t, float>({{16777217, 16777216.0f}});
    withMxcsr(noTraps | _MM_ROUND_UP, [] {
        expectConverts<int32_t, float>({{16777217, 16777218.0f}});
        expectConverts<float, int16_t>({{2.1f, 3}, {-2.9f, -2}});
    });
}

TEST(ConvertRound, FollowsItsCodeForEveryScaleFactor) {
    // The arguments are the results for a positive and a negated NaN with ties away. They depend
    // on the destination, and for int32_t on the source too: only float gives a different value
    // for each sign.
    expectRounds<float, uint8_t>(255, 255);
    expectRounds<float, int8_t>(127, 127);
    expectRounds<float, uint16_t>(0, 0);
    expectRounds<float, int16_t>(32767, 32767);
    expectRounds<float, int32_t>(INT32_MAX, INT32_MIN);
    expectRounds<double, int32_t>(INT32_MAX, INT32_MAX);
}

TEST(ConvertRound, KeepsTheCallersState) {
    for (const int32_t mode : {0, 1, tiesAway}) {
        // Flags that were raised before the call must still be raised after it. When none were,
        // the NaN and the 3e9 must not leave invalid behind.
        for (const uint32_t flags : {0u, uint32_t{_MM_EXCEPT_INVALID | _MM_EXCEPT_DIV_ZERO}}) {
            expectMaps<float, uint16_t>({{notANumber, 0}, {3e9f, 65535}},
                                        [&](const float* src, uint16_t* dst, int64_t n) {
                                            withMxcsr(noTraps | denormalsAreZero | _MM_ROUND_DOWN | flags,
                                                      [&] { vecConvertRound(src, dst, n, mode, 0); });
                                        });
        }
    }
}

TEST(ConvertRound, InexactStaysRaised) {
    constexpr uint32_t callers = noTraps | _MM_ROUND_UP;
    OddVector<float> src(std::vector{2.5f});
    OddVector<uint8_t> bytes(1);
    OddVector<int32_t> words(1);
    // 2.5 becomes 2, which is inexact. mxcsrAfter is used directly because withMxcsr would ignore
    // that flag.
    EXPECT_EQ(callers | _MM_EXCEPT_INEXACT,
              mxcsrAfter(callers, [&] { vecConvertRound(src.data(), bytes.data(), 1, QVL_RND_NEAR, 0); }));
    EXPECT_EQ(callers | _MM_EXCEPT_INEXACT,
              mxcsrAfter(callers, [&] { vecConvertRound(src.data(), words.data(), 1, QVL_RND_NEAR, 0); }));
}

TEST(ConvertRound, TestsPointersThenLength) {
    const float x = 1;
    uint8_t y = 9;
    // The length is wrong in these calls as well, so the status shows that the pointers are tested
    // first.
    EXPECT_EQ(QVL_ERR_NULL_PTR, (vecConvertRoundChecked<float, uint8_t>(nullptr, &y, 0, 1, 0)));
    EXPECT_EQ(QVL_ERR_NULL_PTR, (vecConvertRoundChecked<float, uint8_t>(&x, nullptr, 0, 1, 0)));
    EXPECT_EQ(QVL_ERR_SIZE, vecConvertRoundChecked(&x, &y, 0, 1, 0));
    EXPECT_EQ(9, y);
}

TEST(ScaleSaturated, RoundsTheExactQuotient) {
    // `even` is the result of scaleSaturated and `away` that of vecConvertSfs; they differ only at
    // ties. -5 by 1 is -2.5, giving -2 and -3. INT64_MIN by 64 is -0.5, giving 0 and -1, while by
    // 65 it is -0.25 and gives 0 in both.
    const struct {
        int64_t value;
        int32_t scaleFactor, even, away;
    } cases[] = {{1, 1, 0, 1},
                 {-1, 1, 0, -1},
                 {3, 1, 2, 2},
                 {-5, 1, -2, -3},
                 {9, 2, 2, 2},
                 {-11, 2, -3, -3},
                 {-7, 0, -7, -7},
                 {3, -4, 48, 48},
                 {1, -30, 1 << 30, 1 << 30},
                 {1, -31, INT32_MAX, INT32_MAX},
                 {0, INT32_MIN, 0, 0},
                 {INT64_MIN, INT32_MIN, INT32_MIN, INT32_MIN},
                 {INT64_MAX, 1, INT32_MAX, INT32_MAX},
                 {INT64_MAX, 32, INT32_MAX, INT32_MAX},
                 {INT64_MIN, 1, INT32_MIN, INT32_MIN},
                 {INT64_MAX, 63, 1, 1},
                 {INT64_MIN, 64, 0, -1},
                 {INT64_MIN, 65, 0, 0},
                 {INT64_MAX, INT32_MAX, 0, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.value << " by " << c.scaleFactor);
        EXPECT_EQ(c.even, scaleSaturated<int32_t>(c.value, c.scaleFactor));
        // Clamping the int32_t result again equals saturating to uint8_t directly: 48 stays 48, 1
        // << 30 becomes 255 and -7 becomes 0.
        EXPECT_EQ(std::clamp(c.even, 0, 255), scaleSaturated<uint8_t>(c.value, c.scaleFactor));
        expectMaps<int64_t, int32_t>({{c.value, c.away}}, [&](const int64_t* src, int32_t* dst, int64_t n) {
            vecConvertSfs(src, dst, n, c.scaleFactor);
        });
    }
}
