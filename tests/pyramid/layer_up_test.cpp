/*
 * Checks the layer-up exports against plain models that repeat their rounding, so results are
 * compared for equality and not within a tolerance. Typically a test takes noise as the source,
 * asks for the state size, initialises a state in a guarded buffer of that size, runs it to the
 * least and the greatest level and compares both with one expected plane. The plane comes from a
 * general model, or from a separate one for binomial kernels at rate 2. Other tests pin small
 * results worked out by hand, the reported sizes, the sources that a state accepts and the order
 * of the status checks.
 */
#include <gtest/gtest.h>

#include <cfenv>

#include "layer_forms.h"
#include "pyramid/up_pipeline.h"

using namespace qvl::test;

namespace {

LAYER_FORMS(PyramidLayerUp);

using Line = std::vector<double>;

std::pair<QvlSize, QvlSize> levelsAbove(QvlSize size, float rate) {
    QvlSize least{}, greatest{};
    EXPECT_EQ(QVL_OK, qvliGetPyramidUpROI(size, &least, &greatest, rate));
    return {least, greatest};
}

// Applies alongRow(line) to each channel of each row, then downColumn(line) to each column of the result.
template <class T, class AlongRow, class DownColumn>
Plane separably(const Image<T>& src, QvlSize size, AlongRow alongRow, DownColumn downColumn) {
    Plane level(size.height, Line(size.width * src.channels()));
    for (int c = 0; c < src.channels(); ++c) {
        Plane columns(size.width);
        for (int y = 0; y < src.height(); ++y) {
            Line row;
            for (int x = 0; x < src.width(); ++x) row.push_back(src.at(x, y, c));
            // alongRow has to return at least size.width values, and downColumn at least
            // size.height, since they are read without a check.
            row = alongRow(row);
            for (int x = 0; x < size.width; ++x) columns[x].push_back(row[x]);
        }
        for (int x = 0; x < size.width; ++x) {
            const Line column = downColumn(columns[x]);
            for (int y = 0; y < size.height; ++y) level[y][x * src.channels() + c] = column[y];
        }
    }
    return level;
}

// Models the binomial kernel at rate 2. Each pass turns a sample into two sums, previous + 6 *
// here + next and 4 * (here + next), both with a gain of 8, so two passes are divided by 64. In
// the row 1, 2, 3 the first sample gives 10 and 12. If that is the only row, the second pass
// multiplies by 8, and 80 becomes 1.25 as a float and (80 + 32) >> 6 = 1 as an integer.
template <class T>
Plane binomialLevel(const Image<T>& src, QvlSize size) {
    constexpr bool isFloat = std::is_same_v<T, float>;
    // The start of a line is always mirrored, its end only for floats with both sides above 1.
    // Otherwise the last sample is repeated: after 1, 2, 3 comes 3 and not 2.
    const bool mirrorsEnd = isFloat && src.width() > 1 && src.height() > 1;
    const auto doubled = [=](const Line& s) {
        const int n = s.size();
        Line sums;
        for (int i = 0; i < n; ++i) {
            const float previous = s[mirrored(i - 1, n)], here = s[i];
            const float next = s[mirrorsEnd ? mirrored(i + 1, n) : std::min(i + 1, n - 1)];
            sums.insert(sums.end(), {(previous + next) + 6 * here, 4 * (here + next)});
        }
        return sums;
    };
    return separably(src, size, doubled, [&](const Line& column) {
        Line pixels = doubled(column);
        for (double& p : pixels) p = isFloat ? p / 64 : (int(p) + 32) >> 6;
        return pixels;
    });
}

// The definition: every sample is scattered to the coordinates that it reaches.
template <class Form>
class Reference {
  public:
    Reference(const Kernel& kernel, float rate) : r_(static_cast<int>(kernel.size()) / 2), rate_(rate) {
        // Only the first half and the middle tap count, so {1, 2, 3} has the sum 4 and not 6.
        float sum = kernel[r_];
        for (int i = 0; i < r_; ++i) sum += 2 * kernel[i];
        for (int t = 0; t <= 2 * r_; ++t) {
            // Outer taps are multiplied by the reciprocal but the middle one is divided, which can
            // differ in the last bit. Integer forms scale the taps to 8192: {1, 2, 1} gives 0.25 *
            // 16384 = 4096, halved to 2048, and 4096 in the middle. With a zero sum the taps stay
            // as given.
            const float tap = kernel[t], normalised = t == r_ ? tap / sum : tap * (1 / sum);
            k_.push_back(sum == 0 ? tap : Form::isFloat ? normalised : int(16384 * normalised + 0.5f) >> 1);
        }
    }

    Plane level(const Image<typename Form::T>& src, QvlSize size) const {
        const auto alongRow = [&](const Line& row) {
            Line out = normalisedSums(row, size.width, 0.5);
            // The 8-bit row pass leaves 128 times the sample. A flat 200 becomes 200 * 32768 =
            // 6553600, then (6553600 + 128) >> 8 = 25600. The column pass makes 25600 * 32768 of
            // it, adds half of 2^22 and scales by 2^-22, which gives 200.5 and, rounded down, 200.
            for (double& v : out) v = Form::is8u ? int(float(v) + 128) >> 8 : v;
            return out;
        };
        return separably(src, size, alongRow, [&](const Line& column) {
            Line out = normalisedSums(column, size.height, 0);
            for (double& v : out) {
                if (Form::is8u) v = std::clamp(std::floor(std::ldexp(float(v) + 2097152, -22)), 0.0f, 255.0f);
                // 16-bit results are cut off, not rounded; 8-bit ones are whole already.
                if (!Form::isFloat) v = std::trunc(std::clamp(v, 0.0, 65535.0));
            }
            return out;
        });
    }

  private:
    // Scatters a line, extended by mirrored samples, and divides each target by the weights that
    // it received. Sources are taken in ascending order, because a float sum depends on its order.
    // rounding8u is added to interpolated 8-bit products before they are truncated: 0.5 along
    // rows, 0 down columns.
    Line normalisedSums(const Line& line, int length, double rounding8u) const {
        constexpr bool byDifference = sizeof(typename Form::Int) == 8;
        Line sums(length);
        std::vector<float> weights(length);
        // Mirrored samples up to this far outside can matter: 3 taps give int(0.5 + 0.5) = 1 at
        // rate 2 and int(0.8) = 0 at rate 3.3. Samples past the far end that reach nothing are
        // dropped by the test of d.
        const int reach = int(r_ / rate_ + 0.5);
        for (int i = -reach; i < length + reach; ++i) {
            const float position = i * rate_, sample = line[mirrored(i, line.size())];
            // Adding 100 first makes the conversion round down for negative positions too: -1.5
            // gives int(98.5) - 100 = -2, so that f is 0.5.
            const int centre = int(position + 100.0f) - 100;
            const float f = position - centre;
            // Target d lies at index t - f of the kernel, between taps t - 1 and t, so t = 0 has
            // no left neighbour unless f is 0. At rate 1.5 with 3 taps, sample 1 lies at 1.5 and
            // reaches targets 1 and 2, each with the mean of two adjacent taps.
            for (int t = f == 0 ? 0 : 1; t <= 2 * r_; ++t) {
                const int d = centre - r_ + t;
                if (d < 0 || d >= length) continue;
                const float change = f == 0 ? 0 : (k_[t - 1] - k_[t]) * f;
                const float weight =
                    f == 0 || byDifference ? k_[t] + change : k_[t] * (1 - f) + k_[t - 1] * f;
                // Both ways are the same interpolation but round differently. The form with 64-bit
                // sizes adds the tap and its change to the sum one after the other.
                weights[d] = byDifference ? (k_[t] + weights[d]) + change : weights[d] + weight;
                if (Form::is8u) {
                    sums[d] += f == 0 ? double{sample} * weight : std::trunc(sample * weight + rounding8u);
                } else {
                    sums[d] = float(sums[d]) + sample * weight;
                }
            }
        }
        // A target without weight becomes 0 instead of dividing by zero.
        for (int d = 0; d < length; ++d)
            sums[d] = float(sums[d]) * (weights[d] == 0 ? 0 : (Form::is8u ? 32768 : 1) / weights[d]);
        return sums;
    }

    int r_;
    float rate_;
    std::vector<float> k_;
};

template <class Form>
int64_t stateSize(QvlSize size, float rate, int taps) {
    typename Form::Int bytes = -1;
    EXPECT_EQ(QVL_OK, Form::getSize(Form::roi(size), rate, taps, &bytes));
    return bytes;
}

// A state of exactly the reported size between guards.
template <class Form>
struct Layer {
    using T = typename Form::T;
    Buffer memory;
    QvlPyramidLayerUpState* state = nullptr;
    QvlStatus status;

    // Keeps the status without checking it, so that a test can expect a warning.
    Layer(QvlSize size, float rate, const Kernel& kernel)
        : memory(stateSize<Form>(size, rate, kernel.size())) {
        const std::vector<typename Form::Tap> taps(kernel.begin(), kernel.end());
        status =
            Form::init(&state, Form::roi(size), rate, taps.data(), taps.size(), QVL_PYRAMID_LINEAR, memory);
    }

    QvlStatus run(const Image<T>& src, Image<T>& dst) {
        return Form::run(src.data(), src.step(), Form::roi(src.size()), dst.data(), dst.step(),
                         Form::roi(dst.size()), state);
    }

    // Checks the least and the greatest level.
    void expectLevels(QvlSize size, float rate, const Kernel& kernel, Random& random) {
        const Image<T> src = Form::noise(size, random);
        const auto [least, greatest] = levelsAbove(size, rate);
        // The remaining forms follow the general model even for these kernels. It differs in
        // rounding and in how a line ends, so the choice here has to match the exports exactly.
        const bool isBinomial =
            rate == 2 && Form::channels == 1 &&
            (kernel == Kernel{1, 4, 6, 4, 1} ? sizeof(T) != 2
                                             : kernel == Kernel{2, 8, 12, 8, 2} && Form::isFloat);
        const Plane expected =
            isBinomial ? binomialLevel(src, greatest) : Reference<Form>(kernel, rate).level(src, greatest);
        // One plane serves both levels, since equals walks only the pixels of the image: the least
        // level must be the upper left part of the greatest.
        for (const QvlSize level : {least, greatest}) {
            Image<T> dst(level.width, level.height, Form::channels);
            ASSERT_EQ(QVL_OK, run(src, dst)) << describe(size, rate, kernel);
            EXPECT_TRUE(equals(expected, dst)) << describe(size, rate, kernel);
        }
    }
};

template <class Form>
class LayerUp : public testing::Test {};
TYPED_TEST_SUITE(LayerUp, Forms);

TYPED_TEST(LayerUp, MatchesTheDefinition) {
    Random random;
    for (const Kernel& kernel : kernels) {
        for (const float rate : {1.0001f, 1.1f, 1.5f, 2.0f, 3.3f, 10.0f}) {
            for (const QvlSize size :
                 {QvlSize{1, 1}, {1, 5}, {35, 1}, {2, 2}, {2, 23}, {rate > 2 ? 5 : 19, rate > 2 ? 4 : 15}}) {
                Layer<TypeParam> layer(size, rate, kernel);
                ASSERT_EQ(QVL_OK, layer.status);
                layer.expectLevels(size, rate, kernel, random);
            }
        }
        // Ends after the first kernel that fails, to keep the output short.
        if (this->HasFailure()) return;
    }
}

// A long row needs the most memory beside what the formula gives, and more than that at high rates.
TYPED_TEST(LayerUp, LongRowsStayInsideTheState) {
    Random random;
    for (const float rate : {1.3f, 2.0f, 10.0f})
        Layer<TypeParam>({400, 1}, rate, kernels[0]).expectLevels({400, 1}, rate, kernels[0], random);
}

// Just beside rate 2, these taps leave every second column with tiny weights. The division by their sum
// magnifies the rounding of each product, and the sums down the columns pass 32 bits.
TEST(LayerUpValues, TinyWeightsInEveryRoundingMode) {
    Random random;
    const Kernel kernel{0, 1, 0, 1, 0};
    // The nearest mode comes last, so the loop leaves the default rounding to later tests.
    for (const int mode : {FE_DOWNWARD, FE_UPWARD, FE_TOWARDZERO, FE_TONEAREST}) {
        std::fesetround(mode);
        for (const float rate : {1.99999833f, 2.00000095f})
            Layer<Form8uC1>({40, 20}, rate, kernel).expectLevels({40, 20}, rate, kernel, random);
    }
}

// A product that loses its last bits shows in one pixel of some hundred thousand.
TEST(LayerUpValues, ProductsOnTheGridAreExact) {
    // At rate 2 each position is whole, so only the untruncated products of the reference take
    // part, over 800 x 600 results.
    Random random;
    for (const Kernel& kernel : {kernels[1], kernels[5]})
        Layer<Form8uC1>({400, 300}, 2, kernel).expectLevels({400, 300}, 2, kernel, random);
}

TEST(LayerUpValues, BinomialRow) {
    Image<uint8_t> src(3, 1), dst(6, 2);
    Image<float> srcFloat(3, 1), dstFloat(6, 1);
    for (int x = 0; x < 3; ++x) srcFloat.at(x, 0) = src.at(x, 0) = x + 1;
    ASSERT_EQ(QVL_OK, Layer<Form8uC1>({3, 1}, 2, {1, 4, 6, 4, 1}).run(src, dst));
    EXPECT_TRUE(equals({{1, 2, 2, 3, 3, 3}, {1, 2, 2, 3, 3, 3}}, dst));
    ASSERT_EQ(QVL_OK, Layer<Form32fC1>({3, 1}, 2, {1, 4, 6, 4, 1}).run(srcFloat, dstFloat));
    // The last sample gives 2 + 3 + 6 * 3 = 23 and 4 * (3 + 3) = 24, as a single row repeats its
    // end; 23 * 8 / 64 is 2.875.
    EXPECT_TRUE(equals({{1.25, 1.5, 2, 2.5, 2.875, 3}}, dstFloat));
}

// Zero times infinity is NaN, so multiplying by the zero outer taps would show in column 1. It
// must be 0, as no weight reaches it.
TEST(LayerUpValues, PixelsReachOnlyAsFarAsTheirTaps) {
    Image<float> src(2, 1), dst(4, 1);
    src.at(0, 0) = INFINITY;
    src.at(1, 0) = 5;
    ASSERT_EQ(QVL_OK, Layer<Form32fC1>({2, 1}, 2, {0, 1, 0}).run(src, dst));
    EXPECT_TRUE(equals({{INFINITY, 0, 5, 0}}, dst));
}

TEST(LayerUpValues, AKernelOfRatePlusOneTapsLeavesNoGap) {
    Image<uint8_t> flat(60, 2);
    flat.assign([](int64_t, int64_t, int64_t) { return 200; });
    const auto staysFlat = [&](int taps, float rate) {
        const QvlSize level = levelsAbove(flat.size(), rate).second;
        Image<uint8_t> dst(level.width, level.height);
        EXPECT_EQ(QVL_OK, Layer<Form8uC1>(flat.size(), rate, Kernel(taps, 1)).run(flat, dst));
        return bool(equals(Plane(level.height, Line(level.width, 200)), dst));
    };
    for (const int taps : {3, 5, 7, 9}) {
        for (int tenths = 11; tenths <= 10 * (taps - 1); ++tenths)
            EXPECT_TRUE(staysFlat(taps, tenths / 10.0f)) << taps << " taps, rate " << tenths / 10.0f;
        // A gap shows as 0. With 3 taps at rate 2.7, sample 1 lies at 2.7 and reaches columns 2
        // and 3, sample 2 lies at 5.4 and reaches 5 and 6, so column 4 gets nothing.
        EXPECT_FALSE(staysFlat(taps, taps - 0.3f)) << taps;
    }
}

// The exports mirror without the edge pixel; the pipeline can also repeat it.
TEST(LayerUpValues, MirrorThatRepeatsTheEdge) {
    Image<float> src(2, 2), dst(4, 4);
    src.assign([](int64_t x, int64_t y, int64_t) { return 2.0f * x + 20 * y; });
    const float taps[] = {0.25, 0.5, 0.25};
    const qvl::Axis axis{2, qvl::borderMirrorWithEdge};
    Buffer memory(1000);
    qvl::WorkBuffer work(static_cast<uint8_t*>(memory));
    qvl::UpPipeline<float, 1>(work, {taps, 3}, src.size(), 4)
        .run({src.data(), src.step()}, axis, axis, 2, qvl::TapInterpolation::twoProducts,
             {dst.data(), dst.step()}, 4);
    // The last column is the mean of 2 and the repeated 2. Mirroring without the edge would take 0
    // instead and give 1.
    EXPECT_TRUE(equals({{0, 1, 2, 2}, {10, 11, 12, 12}, {20, 21, 22, 22}, {20, 21, 22, 22}}, dst));
}

TYPED_TEST(LayerUp, OneStateServesEverySourceThatFits) {
    Random random;
    Layer<TypeParam> layer({20, 15}, 2, kernels[2]);
    // The last source is higher than the one the state was made for but has as many pixels, and it
    // must still fit.
    for (const QvlSize size : {QvlSize{20, 15}, {10, 8}, {15, 20}})
        layer.expectLevels(size, 2, kernels[2], random);
    const auto wide = TypeParam::noise({1000, 3}, random);
    auto dst = TypeParam::noise({2000, 6}, random);
    EXPECT_EQ(QVL_ERR_SIZE, layer.run(wide, dst));
}

// At a rate close to 1 a run uses its memory up to the end.
TYPED_TEST(LayerUp, TheWidestSourceStaysInsideTheState) {
    constexpr float rate = 1.01f;
    Random random;
    for (int32_t width = 8; width < 16; ++width) {
        Layer<TypeParam> layer({width, 6}, rate, kernels[0]);
        const int32_t widest = widestAccepted<TypeParam>(
            layer, {width, 6}, [](QvlSize size) { return levelsAbove(size, rate).second; });
        // A state that refuses the very size it was made for yields width - 1 and fails here.
        ASSERT_GE(widest, width);
        layer.expectLevels({widest, 6}, rate, kernels[0], random);
    }
}

// The half before the middle replaces the one after it, and the state stays usable despite the
// warning.
TYPED_TEST(LayerUp, AsymmetricKernelWarnsAndIsMirrored) {
    const struct {
        Kernel given, used;
    } cases[] = {{{1, 2, 3}, {1, 2, 1}}, {{1, 4, 6, 5, 1}, {1, 4, 6, 4, 1}}};
    Random random;
    for (const auto& c : cases) {
        Layer<TypeParam> layer({9, 4}, 1.5f, c.given);
        EXPECT_EQ(QVL_WARN_ASYMMETRIC_KERNEL, layer.status);
        layer.expectLevels({9, 4}, 1.5f, c.used, random);
    }
}

TYPED_TEST(LayerUp, UpToRateTwoTheSizeIsTheFormula) {
    const int64_t c = TypeParam::channels, fixed = sizeof(typename TypeParam::Int) == 8 ? 320 : 304;
    for (const int k : {3, 5, 7, 15, 63}) {
        for (const int w : {1, 2, 3, 4, 5, 6, 7, 10, 17, 640, 40000}) {
            for (const int h : {1, 2, 3, 4, 5, 7, 8, 9, 64, 480}) {
                // For Form8uC1 with a 1 x 1 source and 3 taps, area is 9 and line is 3, so the
                // size is 304 + 90 + 48 + 12 = 454. The rate must not change it in this range.
                const int64_t area = c * (w + k - 1) * (h + k - 1), line = c * (std::max(w, h) + k - 1);
                const int64_t formula = fixed + (TypeParam::isFloat ? 12 * area + 8 * line + 8 * k
                                                                    : 10 * area + 16 * line + 4 * k);
                for (const float rate : {1.0001f, 1.5f, 1.9999f, 2.0f}) {
                    ASSERT_EQ(formula, stateSize<TypeParam>({w, h}, rate, k)) << describe({w, h}, rate, {k});
                }
            }
        }
    }
}

TEST(LayerUpSizes, BeyondTheRangeOfTheResult) {
    const QvlSize huge{10000, 10000};
    // The formula would give about 3.0e9 bytes, beyond INT32_MAX. A far smaller size is reported
    // instead, and its state still has to serve a flat source of the full width.
    EXPECT_LT(stateSize<Form8uC3>(huge, 2, 3), 10'000'000);
    Random random;
    Layer<Form8uC3>(huge, 2, kernels[0]).expectLevels({10000, 3}, 2, kernels[0], random);
    EXPECT_GT(stateSize<Form32fC1L>({40000, 40000}, 2, 3), 19'200'000'000);

    int32_t bytes = -1;
    int64_t bytesL = -1;
    QvlPyramidLayerUpState* state = nullptr;
    const int16_t taps[] = {1, 2, 1};
    EXPECT_EQ(QVL_ERR_SIZE, qvliPyramidLayerUpGetSize_8u_C1R({100'000'000, 9}, 2, 3, &bytes));
    // The buffer has no bytes, so the size has to be refused before anything is written.
    EXPECT_EQ(QVL_ERR_SIZE,
              qvliPyramidLayerUpInit_8u_C1R(&state, {100'000'000, 9}, 2, taps, 3, 2, Buffer(0)));
    EXPECT_EQ(QVL_ERR_SIZE, qvliPyramidLayerUpGetSize_32f_C1R_L({INT64_MAX, 1}, 2, 3, &bytesL));
    EXPECT_EQ(-1, bytes);
}

TYPED_TEST(LayerUp, Statuses) {
    using Form = TypeParam;
    QvlPyramidLayerUpState* state = nullptr;
    const typename Form::Tap taps[] = {1, 2, 1};
    Buffer none(0);
    // All pointers are null here, so size, rate and taps have to be checked before them.
    for (const BadParameters& bad : badParameters) {
        EXPECT_EQ(bad.status, Form::getSize(Form::roi(bad.size), bad.rate, bad.taps, nullptr));
        EXPECT_EQ(bad.status,
                  Form::init(nullptr, Form::roi(bad.size), bad.rate, nullptr, bad.taps, 2, nullptr));
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::getSize({4, 4}, 2, 3, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::init(nullptr, {4, 4}, 2, taps, 3, 1, none));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::init(&state, {4, 4}, 2, nullptr, 3, 1, none));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::init(&state, {4, 4}, 2, taps, 3, 1, nullptr));
    // Mode 1 is refused, but only after the pointers: the calls above pass it too and report the
    // null pointer.
    EXPECT_EQ(QVL_ERR_BAD_ARG, Form::init(&state, {4, 4}, 2, taps, 3, 1, none));
    EXPECT_EQ(nullptr, state);

    Layer<Form> layer({5, 4}, 2, kernels[0]);
    // The greatest level of 5 x 4 is 10 x 8 and the least 9 x 7; these are too narrow, too low and
    // too high.
    for (const QvlSize wrong : {QvlSize{8, 8}, {10, 6}, {10, 9}})
        expectImageStatuses<Form>(layer.state, {5, 4}, {10, 8}, wrong);
    // Here the image itself is too wide, so the step errors must be found before the level size is
    // compared.
    expectImageStatuses<Form>(layer.state, {5, 4}, {11, 8}, {11, 8});
}

}  // namespace
