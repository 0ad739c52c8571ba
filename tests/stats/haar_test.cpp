/*
 * Compares the Haar classifier functions with a slow evaluation written straight from the
 * definition. A Stage describes the classifiers and builds the library's state from them, tilting
 * some features after initialisation where asked; a Scene holds the images, runs the library on
 * them and computes the votes of a window itself. expectDefinition joins the two over many random
 * trials. The remaining tests fix the reported sizes and windows, the memory a call may read, and
 * the order in which bad arguments are refused.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <limits>
#include <memory>
#include <numeric>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

namespace {

constexpr int32_t most = std::numeric_limits<int32_t>::max(), least = std::numeric_limits<int32_t>::min();

// expectDefinition casts trial % 4 to this type, so the values must stay four in number and start
// at 0.
enum class Tilt { none, all, someAtTop, someAtBottom };

// A stage as a caller describes it.
template <class W>
struct Stage {
    static constexpr bool isFloat = std::is_same_v<W, float>;
    // Rectangles and weights run on through all classifiers, and counts[k] tells how many belong
    // to classifier k: with counts {3, 1, 2}, classifier 2 starts at rectangle 4. The other lists
    // have one entry per classifier.
    std::vector<QvlRect> rects;
    std::vector<W> weights, thresholds, val1, val2;
    std::vector<int32_t> counts;
    Tilt tilt = Tilt::none;
    std::vector<uint8_t> tiltMask = {};

    int32_t size() const { return int32_t(counts.size()); }
    // Any nonzero byte selects a feature, which is why randomStage also uses 9 and 255.
    bool isTilted(int k) const { return tilt == Tilt::all || (tilt != Tilt::none && tiltMask[k]); }

    QvlStatus init(QvlHaarClassifier* state) const {
        // The rectangles are handed over as a flat run of int32_t, four to each. The float and
        // integer initialisers take different pointer types, so the branch below has to be settled
        // at compile time.
        const auto call = [&](auto upright, auto tilted) {
            return (tilt == Tilt::all ? tilted : upright)(
                state, reinterpret_cast<const int32_t*>(rects.data()), weights.data(), thresholds.data(),
                val1.data(), val2.data(), counts.data(), size());
        };
        if constexpr (isFloat) {
            return call(qvliHaarClassifierInit_32f, qvliTiltedHaarClassifierInit_32f);
        } else {
            return call(qvliHaarClassifierInit_32s, qvliTiltedHaarClassifierInit_32s);
        }
    }

    std::unique_ptr<Buffer> build() const {
        int32_t bytes = 0;
        EXPECT_EQ(QVL_OK, qvliHaarClassifierGetSize(isFloat ? QVL_32F : QVL_32S, {1, 1}, counts.data(),
                                                    size(), &bytes));
        auto state = std::make_unique<Buffer>(bytes);
        EXPECT_EQ(QVL_OK, init(*state));
        // Partly tilted stages start upright and are tilted in place. -3 is passed for the top
        // variant, so a value other than 1 must work there too.
        if (tilt == Tilt::someAtTop || tilt == Tilt::someAtBottom) {
            const int32_t flag = tilt == Tilt::someAtTop ? -3 : QVL_HAAR_TILT_AT_BOTTOM;
            EXPECT_EQ(QVL_OK, (isFloat ? qvliTiltHaarFeatures_32f : qvliTiltHaarFeatures_32s)(tiltMask.data(),
                                                                                              flag, *state));
        }
        return state;
    }

    // The two corners that are added, then the two that are subtracted.
    std::array<QvlPoint, 4> corners(int k, QvlRect r) const {
        // From the top, a tilted rectangle starts at (x, y); its width runs down to the right and
        // its height down to the left. {4, 2, 3, 2} gives (4, 2) and (5, 7) to add, (2, 4) and (7,
        // 5) to subtract. From the bottom it starts at (x, y + h) and both sides run upwards,
        // giving (4, 4) and (5, 1), then (2, 2) and (7, 1).
        const int x = r.x, y = r.y, w = r.width, h = r.height;
        if (!isTilted(k)) return {{{x, y}, {x + w, y + h}, {x + w, y}, {x, y + h}}};
        if (tilt == Tilt::someAtBottom)
            return {{{x, y + h}, {x + w - h, y - w}, {x - h, y}, {x + w, y + h - w}}};
        return {{{x, y}, {x + w - h, y + w + h}, {x - h, y + h}, {x + w, y + w}}};
    }

    std::vector<int> votingOrder() const {
        std::vector<int> order(size());
        std::iota(order.begin(), order.end(), 0);
        // Classifiers with two rectangles vote first, then those with three, then all others,
        // including those with one. The counts {3, 1, 2, 4, 2, 3, 1, 2} give the order 2, 4, 7, 0,
        // 5, 1, 3, 6. Float sums depend on this order; a fully tilted stage keeps the caller's.
        const auto group = [&](int k) { return counts[k] == 1 ? 4 : std::min(counts[k], 4); };
        if (tilt != Tilt::all)
            std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return group(a) < group(b); });
        return order;
    }
};

template <class W>
Stage<W> oneClassifier(const std::vector<QvlRect>& rects, W threshold = 0) {
    // With the votes 0 and 1, a stage threshold of 1 is met exactly when the single feature
    // reaches its own threshold.
    return {rects, std::vector<W>(rects.size(), 1), {threshold}, {0}, {1}, {int32_t(rects.size())}};
}

// Values up to `range` either way. Float votes have fractions, so that their order shows in the sum.
template <class W>
Stage<W> randomStage(Random& random, Tilt tilt, int32_t range) {
    Stage<W> stage{{}, {}, {}, {}, {}, {3, 1, 2, 4, 2, 3, 1, 2}, tilt, {1, 0, 0, 9, 255, 0, 1, 0}};
    // Doubling half the range and adding 0 or 1 reaches odd and even values. For the largest
    // int32_t this gives 2 * 1073741823 + 1 at most, which is that number again, so nothing leaves
    // the type.
    const auto value = [&] { return W(2 * random(-range / 2, range / 2) + random(0, 1)); };
    for (const int32_t count : stage.counts) {
        for (int i = 0; i < count; ++i) {
            // x is at least 3 and the height at most 4, so x - h never falls below -1, the lowest
            // value the tilted initialiser accepts.
            stage.rects.push_back(
                {int(random(3, 5)), int(random(0, 4)), int(random(1, 4)), int(random(1, 4))});
            stage.weights.push_back(value());
        }
        stage.thresholds.push_back(value());
        stage.val1.push_back(stage.isFloat ? W(random(-999, 999)) / 7 : value());
        stage.val2.push_back(stage.isFloat ? W(random(-999, 999)) / 7 : value());
    }
    return stage;
}

// The images of a call. The tilted integral has another step than the upright one.
template <class T, class W>
struct Scene {
    // Windows are evaluated up to the image edge, so their corners lie outside it. With the
    // rectangles of randomStage a corner lies at most 4 + 4 + 4 = 12 rows down, 13 in the tilted
    // integral.
    static constexpr int margin = 14;
    Image<T> src, tilt;
    Image<W> norm;
    int32_t scaleFactor = 0;

    Scene(int width, int height)
        : src(width, height, 1, margin), tilt(width, height, 1, margin + 1), norm(width, height) {}

    QvlStatus apply(bool mixed, QvlHaarClassifier* state, Image<uint8_t>& mask, W threshold,
                    int32_t* positive) const {
        // Only the integer form takes a scale factor, so it comes as a parameter pack that is
        // empty for the others. The plain form has no tilted integral and reads even tilted
        // features from src.
        const auto call = [&](auto plainForm, auto mixedForm, auto... scale) {
            return mixed ? mixedForm(src.data(), src.step(), tilt.data(), tilt.step(), norm.data(),
                                     norm.step(), mask.data(), mask.step(), mask.size(), positive, threshold,
                                     state, scale...)
                         : plainForm(src.data(), src.step(), norm.data(), norm.step(), mask.data(),
                                     mask.step(), mask.size(), positive, threshold, state, scale...);
        };
        if constexpr (std::is_same_v<T, float>) {
            return call(qvliApplyHaarClassifier_32f_C1R, qvliApplyMixedHaarClassifier_32f_C1R);
        } else if constexpr (std::is_same_v<W, float>) {
            return call(qvliApplyHaarClassifier_32s32f_C1R, qvliApplyMixedHaarClassifier_32s32f_C1R);
        } else {
            return call(qvliApplyHaarClassifier_32s_C1RSfs, qvliApplyMixedHaarClassifier_32s_C1RSfs,
                        scaleFactor);
        }
    }

    // The sum of the votes for one window, by the definition.
    W votes(const Stage<W>& stage, bool mixed, int x, int y) const {
        using Wide = std::conditional_t<Stage<W>::isFloat, float, uint64_t>;
        // Integers are summed as uint64_t because unsigned arithmetic wraps by definition, where
        // signed overflow would be undefined.
        Wide sum = 0;
        for (const int k : stage.votingOrder()) {
            // The tilted integral has one more row and column in front, hence the + 1; a corner at
            // -1 then lands on index 0. The pixels are whole numbers even in float images, so the
            // cast loses nothing.
            const auto at = [&](QvlPoint c) {
                return int64_t(mixed && stage.isTilted(k) ? tilt.at(x + c.x + 1, y + c.y + 1)
                                                          : src.at(x + c.x, y + c.y));
            };
            const int first = std::accumulate(stage.counts.begin(), stage.counts.begin() + k, 0);
            Wide feature = 0;
            for (int r = first; r < first + stage.counts[k]; ++r) {
                const std::array<QvlPoint, 4> c = stage.corners(k, stage.rects[r]);
                // The four corners are reduced to 32 bits before the weight is applied: a sum of
                // 2^31 counts as -2^31. Only the products and their sum use the full 64 bits.
                feature += Wide(stage.weights[r]) * Wide(int32_t(at(c[0]) + at(c[1]) - at(c[2]) - at(c[3])));
            }
            bool reached;
            // The threshold is scaled by the norm of the window, and equality counts as reached.
            if constexpr (Stage<W>::isFloat) {
                reached = feature >= stage.thresholds[k] * norm.at(x, y);
            } else {
                // A negative scale factor shifts the feature left, so a feature of 3 with -5
                // becomes 96. The shift stops at 63: 64 would be undefined, and the smallest
                // int32_t cannot be negated.
                reached = int64_t(feature << -std::max(scaleFactor, -63)) >=
                          int64_t{stage.thresholds[k]} * norm.at(x, y);
            }
            sum += Wide(reached ? stage.val2[k] : stage.val1[k]);
        }
        // For integers this keeps the low 32 bits, so the total wraps like an int32_t sum.
        return W(sum);
    }
};

// Small values often meet a threshold exactly; large ones make every integer wrap.
template <class T, class W>
void expectDefinition(int32_t range) {
    Random random;
    for (int trial = 0; trial < 96; ++trial) {
        SCOPED_TRACE(trial);
        // Eight trials in a row combine both call forms with all four kinds of tilt.
        const bool mixed = trial % 8 < 4;
        // The first 24 trials take the widths 1 to 8 three times each, once for every mask density
        // chosen below; after that the widths are random.
        const int width = trial < 24 ? 1 + trial / 3 : int(random(9, 70)), height = 6;
        const Stage<W> stage = randomStage<W>(random, Tilt(trial % 4), range);
        Scene<T, W> scene(width, height);
        const auto noise = [&](int64_t, int64_t, int64_t) {
            return int32_t(2 * random(-range / 2, range / 2) + random(0, 1));
        };
        scene.src.assign(noise);
        scene.tilt.assign(noise);
        scene.norm.assign(noise);
        // The last two values lie beyond the limit of -63 and must act like it. Only the integer
        // form uses the factor.
        scene.scaleFactor = std::array{0, -1, -5, 0, -63, -64, least}[trial % 7];

        // Either all pixels, about a third or about one in 25 are candidates. Their values vary
        // because a window that passes must keep its own mask value, not become 1 or 255.
        const int oneIn = std::array{1, 3, 25}[trial % 3];
        Image<uint8_t> before(width, height);
        before.assign(
            [&](int64_t, int64_t, int64_t) { return uint8_t(random(1, oneIn) == 1 ? random(1, 255) : 0); });
        Image<uint8_t> mask = before;
        // The stage threshold is the vote sum of the first window, so that window meets it exactly
        // and a comparison with > would fail whenever it is a candidate.
        const W threshold = scene.votes(stage, mixed, 0, 0);
        int32_t positive = -1, passed = 0;
        // The state returned by build is a temporary that lives until the end of this statement,
        // long enough for the call.
        ASSERT_EQ(QVL_OK, scene.apply(mixed, *stage.build(), mask, threshold, &positive));
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const bool passes = before.at(x, y) && scene.votes(stage, mixed, x, y) >= threshold;
                ASSERT_EQ(passes ? before.at(x, y) : 0, mask.at(x, y)) << x << ", " << y;
                passed += passes;
            }
        }
        ASSERT_EQ(passed, positive);
    }
}

std::pair<int, int> windowOf(const QvlHaarClassifier* state, bool isFloat) {
    // The -1 would show up in the comparison if the library left a field unset.
    QvlSize size{-1, -1};
    EXPECT_EQ(QVL_OK,
              (isFloat ? qvliGetHaarClassifierSize_32f : qvliGetHaarClassifierSize_32s)(state, &size));
    return {size.width, size.height};
}

template <class W>
void expectWindowsAndSingleTilt() {
    const auto tiltFeatures = Stage<W>::isFloat ? qvliTiltHaarFeatures_32f : qvliTiltHaarFeatures_32s;
    const uint8_t no = 0, yes = 1;
    // The window reaches to the furthest corner. {4, 2, 3, 2} is 4 + 3 wide and 2 + 2 high when
    // upright, and 2 + 3 + 2 high when tilted from the top. If most + most wraps to -2, the window
    // stays at 0. Tilting is refused once a feature is tilted, but a mask that selected nothing
    // does not count.
    const struct {
        Tilt tilt;
        uint8_t selected;
        std::vector<QvlRect> rects;
        std::pair<int, int> window;
        QvlStatus tiltAgain;
    } cases[] = {
        {Tilt::none, no, {{4, 2, 3, 2}}, {7, 4}, QVL_OK},
        {Tilt::all, no, {{4, 2, 3, 2}}, {7, 7}, QVL_ERR_BAD_ARG},
        {Tilt::someAtTop, yes, {{4, 2, 3, 2}}, {7, 7}, QVL_ERR_BAD_ARG},
        {Tilt::someAtBottom, yes, {{4, 2, 3, 2}}, {7, 4}, QVL_ERR_BAD_ARG},
        {Tilt::someAtTop, no, {{4, 2, 3, 2}}, {7, 4}, QVL_OK},
        // One rectangle gives the width, the other the height.
        {Tilt::none, no, {{4, 2, 3, 2}, {1, 3, 2, 6}}, {7, 9}, QVL_OK},
        // Corners that wrap.
        {Tilt::all, no, {{most, 1, 1, most}}, {0, 0}, QVL_ERR_BAD_ARG},
        {Tilt::none, no, {{most, most, most, most}}, {0, 0}, QVL_OK},
    };
    for (const auto& c : cases) {
        Stage<W> stage = oneClassifier<W>(c.rects);
        stage.tilt = c.tilt;
        stage.tiltMask = {c.selected};
        const auto state = stage.build();
        // The window has to be read before the last call, which tilts a state that is still
        // upright and so may change it.
        EXPECT_EQ(c.window, windowOf(*state, stage.isFloat));
        EXPECT_EQ(QVL_ERR_NULL_PTR, tiltFeatures(nullptr, 1, *state));
        EXPECT_EQ(c.tiltAgain, tiltFeatures(&yes, 1, *state));
    }
}

}  // namespace

// With 100'000, a weight times a corner sum reaches about 4e10, which outgrows 32 bits but not 64,
// a case between the two extremes.
TEST(Haar, EveryFormEqualsTheDefinition) {
    expectDefinition<float, float>(4);
    expectDefinition<int32_t, float>(4);
    expectDefinition<int32_t, float>(most);
    expectDefinition<int32_t, int32_t>(4);
    expectDefinition<int32_t, int32_t>(100'000);
    expectDefinition<int32_t, int32_t>(most);
}

// The rectangle {2, 0, 1, 1}, tilted, covers the pixels (2, 1) and (3, 1) of the window.
TEST(Haar, ReadsTheIntegralsOfThisLibrary) {
    Random random;
    Image<uint8_t> picture(12, 6);
    picture.randomise(random, 0, 9);
    Image<int32_t> upright(13, 7), tilted(14, 8);
    ASSERT_EQ(QVL_OK, qvliIntegral_8u32s_C1R(picture.data(), picture.step(), upright.data(), upright.step(),
                                             picture.size(), 3));
    ASSERT_EQ(QVL_OK, qvliTiltedIntegral_8u32s_C1R(picture.data(), picture.step(), tilted.data(),
                                                   tilted.step(), picture.size(), 3));
    for (const Tilt tilt : {Tilt::none, Tilt::all}) {
        // Mask and norm are all ones and a reached feature votes 1, so the mask stays 1 exactly
        // where the covered pixels add up to at least 6. The 9 x 5 windows are all that fit: the
        // last one reads picture column 8 + 3 = 11 and row 4 + 1 = 5.
        Stage<float> stage = oneClassifier<float>({{2, 0, 1, 1}}, 6);
        stage.tilt = tilt;
        Image<uint8_t> mask(9, 5);
        Image<float> norm(9, 5);
        mask.randomise(random, 1, 1);
        norm.randomise(random, 1, 1);
        int32_t positive = 0;
        ASSERT_EQ(QVL_OK, qvliApplyMixedHaarClassifier_32s32f_C1R(upright.data(), upright.step(),
                                                                  tilted.data(), tilted.step(), norm.data(),
                                                                  norm.step(), mask.data(), mask.step(),
                                                                  mask.size(), &positive, 1, *stage.build()));
        for (int y = 0; y < 5; ++y) {
            for (int x = 0; x < 9; ++x) {
                const int sum = tilt == Tilt::all ? picture.at(x + 2, y + 1) + picture.at(x + 3, y + 1)
                                                  : picture.at(x + 2, y);
                EXPECT_EQ(sum >= 6, mask.at(x, y)) << x << ", " << y;
            }
        }
    }
}

// The integral holds the corners of the candidates only; the sanitisers see any other read.
TEST(Haar, ReadsNoWindowOutsideTheCandidatesOfARow) {
    const auto state = oneClassifier<float>({{0, 0, 1, 1}}).build();
    const int width = 24, first = 9;
    const std::vector<float> norm(width);
    for (int span = 1; span <= 10; ++span) {
        // A candidate at x reads columns x and x + 1 of two rows. The pointer passed below is
        // moved back by first, so column 9 of the upper row is element 0 and column 9 + span of
        // the lower row is element width + span, the last one allocated.
        Guarded integral((width + span + 1) * sizeof(float));
        std::fill_n(reinterpret_cast<float*>(integral.data()), width + span + 1, 0.0f);
        uint8_t mask[width] = {};
        mask[first] = mask[first + span - 1] = 1;
        int32_t positive = 0;
        ASSERT_EQ(QVL_OK, qvliApplyHaarClassifier_32f_C1R(reinterpret_cast<float*>(integral.data()) - first,
                                                          4 * width, norm.data(), 4 * width, mask, width,
                                                          {width, 1}, &positive, 1, *state));
        // For a span of 1 both marks fall on the same pixel.
        EXPECT_EQ(std::min(span, 2), positive);
    }
}

TEST(Haar, WindowsAndTiltingOnlyOnce) {
    expectWindowsAndSingleTilt<float>();
    expectWindowsAndSingleTilt<int32_t>();
    QvlSize size;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliGetHaarClassifierSize_32f(nullptr, &size));
}

TEST(Haar, StateOfZeros) {
    uint8_t zeros[264] = {};
    auto* state = reinterpret_cast<QvlHaarClassifier*>(zeros);
    const uint8_t yes = 1;
    EXPECT_EQ(QVL_OK, qvliTiltHaarFeatures_32f(&yes, 1, state));
    EXPECT_EQ(std::pair(0, 0), windowOf(state, true));
    const Scene<float, float> scene(5, 1);
    Image<uint8_t> mask(5, 1);
    int32_t positive = -1;
    // The plain form refuses a zeroed state, while the mixed form evaluates it: a vote sum of 0
    // meets the threshold 0, so all five windows pass.
    EXPECT_EQ(QVL_ERR_NULL_PTR, scene.apply(false, state, mask, 0, &positive));
    EXPECT_EQ(QVL_OK, scene.apply(true, state, mask, 0, &positive));
    EXPECT_EQ(5, positive);
}

TEST(Haar, ReportedSizes) {
    // A bad ROI or count is reported before a bad data type. The counts {most, most, 4} add up to
    // 2^32 + 2, which in 32 bits would wrap to 2 and pass for a small stage.
    const struct {
        QvlDataType type;
        QvlSize roi;
        std::vector<int32_t> counts;
        QvlStatus status;
        int32_t size;
    } cases[] = {
        {QVL_32S, {1, 1}, {2}, QVL_OK, 264},
        {QVL_32F, {1, 1}, {2}, QVL_OK, 676},
        {QVL_32S, {9, 9}, {3, 2, 4}, QVL_OK, 692},
        {QVL_32F, {9, 9}, {3, 2, 4}, QVL_OK, 1184},
        {QVL_8U, {1, 0}, {2}, QVL_ERR_SIZE, -1},
        {QVL_8U, {1, 1}, {2, 0}, QVL_ERR_SIZE, -1},
        {QVL_8U, {1, 1}, {2}, QVL_ERR_DATA_TYPE, -1},
        {QVL_32F, {1, 1}, {40'000'000}, QVL_ERR_SIZE, -1},
        {QVL_32S, {1, 1}, {most, most, 4}, QVL_ERR_SIZE, -1},
    };
    for (const auto& c : cases) {
        int32_t size = -1;
        EXPECT_EQ(c.status,
                  qvliHaarClassifierGetSize(c.type, c.roi, c.counts.data(), int32_t(c.counts.size()), &size));
        EXPECT_EQ(c.size, size);
    }
    // The same variable serves as the counts and as the result. Without counts the null pointer is
    // reported first, and with a length of 0 the size.
    int32_t size = 1;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliHaarClassifierGetSize(QVL_8U, {0, 0}, nullptr, 0, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliHaarClassifierGetSize(QVL_32F, {1, 1}, &size, 0, &size));
}

TEST(Haar, InitialisersRefuse) {
    // Counts are checked before rectangles, so the first two rows report the size despite x = -1.
    // A tilted rectangle needs x - h >= -1: {1, 0, 2, 2} just fits, while {1, 0, 2, 3} reaches -2.
    // One bad rectangle anywhere refuses the whole stage.
    const struct {
        int32_t count;
        std::vector<QvlRect> rects;
        QvlStatus upright, tilted;
    } cases[] = {
        {0, {{-1, 0, 1, 1}}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {40'000'000, {{-1, 0, 1, 1}}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {1, {{-1, 0, 1, 1}}, QVL_ERR_BAD_ARG, QVL_ERR_BAD_ARG},
        {1, {{0, -1, 1, 1}}, QVL_ERR_BAD_ARG, QVL_ERR_BAD_ARG},
        {1, {{0, 0, 0, 1}}, QVL_ERR_BAD_ARG, QVL_ERR_BAD_ARG},
        {1, {{0, 0, 1, 0}}, QVL_ERR_BAD_ARG, QVL_ERR_BAD_ARG},
        {1, {{1, 0, 2, 3}}, QVL_OK, QVL_ERR_BAD_ARG},
        {1, {{1, 0, 2, 2}}, QVL_OK, QVL_OK},
        {2, {{1, 0, 2, 2}, {0, -1, 1, 1}}, QVL_ERR_BAD_ARG, QVL_ERR_BAD_ARG},
        {2, {{1, 0, 2, 2}, {1, 0, 2, 3}}, QVL_OK, QVL_ERR_BAD_ARG},
    };
    // 676 bytes is the reported size of a float stage with one classifier of two rectangles, the
    // largest that is built here.
    Buffer state(676);
    for (const auto& c : cases) {
        Stage<float> stage = oneClassifier<float>(c.rects);
        // The count is set apart from the rectangles because 40'000'000 claims far more than the
        // list holds; it must be refused before any are read.
        stage.counts = {c.count};
        EXPECT_EQ(QVL_ERR_NULL_PTR, stage.init(nullptr));
        EXPECT_EQ(c.upright, stage.init(state));
        stage.tilt = Tilt::all;
        EXPECT_EQ(c.tilted, stage.init(state));
    }
}

TEST(Haar, FirstFailureOfAnEvaluationDecides) {
    const auto state = oneClassifier<int32_t>({{0, 0, 1, 1}}).build();
    const int32_t p[16] = {};
    uint8_t mask[3] = {};
    int32_t positive = -1;
    // Three int32_t need a step of 12 and three mask bytes a step of 3. All steps are checked for
    // length before any for alignment, and the positive scale factor, present in nearly every row,
    // is reported last. The row that succeeds must stay at the end, because it sets positive to 0
    // and the others expect to find -1.
    const struct {
        const int32_t* tilt;
        int32_t srcStep, tiltStep, normStep, maskStep, width, scaleFactor;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 0, 0, 0, 0, 1, QVL_ERR_NULL_PTR},
        {p, 0, 0, 0, 0, 0, 1, QVL_ERR_SIZE},
        {p, 8, 13, 12, 3, 3, 1, QVL_ERR_STEP},
        {p, 13, 8, 12, 3, 3, 1, QVL_ERR_STEP},
        {p, 13, 12, 8, 3, 3, 1, QVL_ERR_STEP},
        {p, 13, 12, 12, 2, 3, 1, QVL_ERR_STEP},
        {p, 13, 12, 12, 3, 3, 1, QVL_ERR_STEP_ALIGN},
        {p, 12, 13, 12, 3, 3, 1, QVL_ERR_STEP_ALIGN},
        {p, 12, 12, 13, 3, 3, 1, QVL_ERR_STEP_ALIGN},
        {p, 12, 12, 12, 3, 3, 1, QVL_ERR_BAD_ARG},
        {p, 12, 12, 12, 3, 3, 0, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliApplyMixedHaarClassifier_32s_C1RSfs(
                                p, c.srcStep, c.tilt, c.tiltStep, p, c.normStep, mask, c.maskStep,
                                {c.width, 1}, &positive, 0, *state, c.scaleFactor));
        EXPECT_EQ(c.status == QVL_OK ? 0 : -1, positive);
    }
}
