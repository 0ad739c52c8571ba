/*
 * Checks the pyramid downscaling layer, for its pixel types and channel counts, against a
 * reference that recomputes each output element. Reference filters along the rows when it is
 * built; level() then filters down the columns and either takes every second pixel or
 * interpolates. It follows a fixed order of float additions and several integer roundings, since a
 * single rounding can decide a pixel. Layer creates a state in memory of the reported size, runs
 * it on noise and compares the two. Other tests cover kernel normalisation, state sizes and status
 * codes.
 */
#include <gtest/gtest.h>

#include "layer_forms.h"
#include "pyramid/down_pipeline.h"

using namespace qvl::test;

namespace {

LAYER_FORMS(PyramidLayerDown);

QvlSize levelBelow(QvlSize size, float rate) {
    QvlSize level{};
    EXPECT_EQ(QVL_OK, qvliGetPyramidDownROI(size, &level, rate));
    return level;
}

// The definition, element by element. Integer pixels are smoothed to eighths.
template <class Form>
class Reference {
  public:
    using T = typename Form::T;
    static constexpr int C = Form::channels;

    // With `rowsInMemory`, the rows above and below the source are read instead of mirrored.
    Reference(const Image<T>& src, const Kernel& kernel, bool rowsInMemory = false)
        : src_(src),
          r_(static_cast<int>(kernel.size()) / 2),
          isSmall_(std::min(src.width(), src.height()) <= 2 * r_ + 1) {
        // Only the first half and the centre are read, and the second half is taken as their
        // mirror image: 1, 4, 6 gives 6 + 2 * 5 = 16.
        int sum = kernel[r_];
        for (int i = 0; i < r_; ++i) sum += 2 * kernel[i];
        for (int j = 0; j <= r_; ++j) {
            const int tap = kernel[r_ - j];
            if (sum == 0) {
                taps_.push_back(tap);
            } else if (Form::isFloat) {
                // The centre is divided, the others are multiplied by a rounded reciprocal. The
                // two ways can differ in the last bit, so they are not interchangeable.
                taps_.push_back(j == 0 ? float(tap) / sum : tap * (1.0f / sum));
            } else {
                // Normalised taps add up to about 8192 for 8 bits and 4096 for 16 bits: 6 of 16
                // becomes 3072 or 1536. The division truncates toward zero but the shift rounds
                // down, so -5 of 13 gives -6301 and then -3151.
                taps_.push_back(tap * 16384 / sum >> (Form::is8u ? 1 : 2));
            }
        }
        // Row y ends up at rows_[r_ + y]. With the r extra rows stored on each side, smoothed()
        // needs no border handling.
        for (int64_t y = -r_; y < src.height() + r_; ++y) {
            rows_.emplace_back();
            for (int64_t e = 0; e < src.width() * C; ++e)
                rows_.back().push_back(alongRow(rowsInMemory ? y : mirrored(y, src.height()), e));
        }
    }

    Plane level(float rate) const {
        const QvlSize size = levelBelow(src_.size(), rate);
        // A rate near 2 is not enough to take every second pixel: the level must also be exactly
        // half the source, rounded up.
        const bool halves = std::abs(rate - 2.0) < 0.00002 && size.width == (src_.width() + 1) / 2 &&
                            size.height == (src_.height() + 1) / 2;
        // With absolute taps adding up to 32896, a row filtered from 8-bit pixels reaches at most
        // 32896 * 255 >> 8 = 32767, which still fits the signed 16-bit halves in fused().
        const bool isFused = halves && Form::is8u && C == 1 && r_ == 2 && !isSmall_ &&
                             std::abs(taps_[0]) + 2 * std::abs(taps_[1]) + 2 * std::abs(taps_[2]) <= 32896;
        Plane level(size.height);
        for (int y = 0; y < size.height; ++y) {
            for (int e = 0; e < size.width * C; ++e) {
                const int x = e / C, c = e % C;
                const auto inRow = [&](int64_t row) {
                    return interpolated(x * rate, src_.width(),
                                        [&](int64_t column) { return smoothed(row, column * C + c); });
                };
                if (isFused) {
                    level[y].push_back(fused(2 * y, x));
                } else {
                    // Interpolates within the two rows first and then between them. Integers are
                    // rounded at both steps, so the order matters.
                    level[y].push_back(toPixel(halves ? smoothed(2 * y, 2 * x * C + c)
                                                      : interpolated(y * rate, src_.height(), inRow)));
                }
            }
        }
        return level;
    }

  private:
    double alongRow(int64_t y, int64_t e) const {
        const auto s = [&](int j) { return src_.at(mirrored(e / C + j, src_.width()), y, e % C); };
        if constexpr (Form::isFloat) {
            const auto p = [&](int j) { return j <= r_ ? taps_[j] * (s(-j) + s(j)) : 0; };
            const float centre = taps_[0] * s(0);
            if (C == 3 && r_ == 1) return (centre + taps_[1] * s(-1)) + taps_[1] * s(1);
            // Float addition is not associative, so the bracketing is part of the result. The
            // inner pairs are grouped with the centre, then the others follow from the outermost
            // inwards; smoothed() goes outwards instead.
            float sum = C == 1 ? ((centre + p(1)) + p(3)) + p(2) : centre + (p(1) + p(2));
            for (int j = r_; j >= (C == 1 ? 4 : 3); --j) sum += p(j);
            return sum;
        } else {
            const int shift = Form::is8u ? 8 : 10;
            int64_t sum = 0;
            // Small sources round each product down, others only the sum. With taps 3150, 5671 and
            // -3151 and all pixels 1, the products give 12 + 2 * 22 - 2 * 13 = 30, but 8190 >> 8
            // is 31.
            for (int j = -r_; j <= r_; ++j)
                sum += int64_t(taps_[std::abs(j)]) * s(j) >> (isSmall_ ? shift : 0);
            return isSmall_ ? sum : sum >> shift;
        }
    }

    float smoothed(int64_t y, int64_t e) const {
        const auto row = [&](int j) { return rows_[r_ + y + j][e]; };
        const auto p = [&](int j) { return j <= r_ ? taps_[j] * float(row(-j) + row(j)) : 0; };
        const float centre = taps_[0] * float(row(0));
        if (Form::isFloat) {
            float sum = r_ == 2 ? (centre + p(1)) + p(2) : centre + (p(1) + (p(2) + p(3)));
            for (int j = 4; j <= r_; ++j) sum += p(j);
            return sum;
        }
        float sum = centre;
        for (int j = 1; j <= r_; ++j) sum += p(j);
        if (r_ == 2) sum = (p(2) + p(1)) + centre;
        int64_t exact = 0;
        for (int j = -r_; j <= r_; ++j) exact += int64_t(taps_[std::abs(j)]) * int64_t(row(j));

        const int shift = Form::is8u ? 15 : 11, half = 1 << (shift - 1);
        // Elements left over after whole groups of eight round halves up, whereas the groups round
        // halves to even: for 8 bits a sum of 16384 becomes 1 here and 0 on the next line. At
        // width 37 with one channel, columns 32 to 36 are left over.
        int64_t eighths = ((r_ <= 2 ? int64_t(sum) : exact) + half) >> shift;
        if (e < src_.width() * C / 8 * 8) eighths = std::llrint(std::ldexp(sum, -shift));
        // Small sources override both roundings: the integer sum is rounded for one channel but
        // only shifted down for three.
        if (isSmall_) eighths = (exact + (C == 1 ? half : 0)) >> shift;
        return Form::is8u ? std::clamp<int64_t>(eighths, -32768, 32767) : eighths;
    }

    template <class At>
    static float interpolated(float position, int64_t length, At at) {
        const int i = int(position);
        const float f = position - i;
        // The last pixel has no neighbour to blend with, and at(i + 1) would read past the end.
        if (i + 1 == length) return at(i);
        // Adding a half and truncating rounds to nearest only for positive values: 4.7 becomes 5,
        // but -4.7 becomes -4.
        return Form::isFloat ? at(i) * (1 - f) + at(i + 1) * f
                             : std::trunc(at(i + 1) * f + 0.5f + at(i) * (1 - f));
    }

    static double toPixel(float value) {
        return Form::isFloat ? value : double(std::clamp((int(value) + 4) >> 3, 0, Form::is8u ? 255 : 65535));
    }

    // In groups of eight, two columns share the 32-bit sums of the 16-bit halves of their products.
    int fused(int64_t y, int64_t x) const {
        int32_t sum = 0;
        // Sixteen source columns make a group of eight level columns. At width 37, level columns 0
        // to 15 are in groups and the rest are summed directly.
        if (x >= src_.width() / 16 * 8) {
            for (int j = -2; j <= 2; ++j) sum += int(taps_[std::abs(j)]) * int(rows_[2 + y + j][2 * x]);
        } else {
            // Packs the source columns of an even level column and of the odd one after it: x = 4
            // and x = 5 both fetch columns 8 and 10.
            const auto both = [&](int j) {
                const auto& row = rows_[2 + y + j];
                return uint16_t(int(row[x / 2 * 4])) | uint32_t(int(row[x / 2 * 4 + 2])) << 16;
            };
            uint32_t low = 0, high = 0;
            for (int j = 0; j <= 2; ++j) {
                // The lower half can carry into the upper: -1 + -1 leaves -2 below and adds 1 to
                // the odd column.
                const uint32_t rows = j == 0 ? both(0) : both(-j) + both(j);
                const uint32_t even = int16_t(rows) * int(taps_[j]),
                               odd = int16_t(rows >> 16) * int(taps_[j]);
                // When the low halves of the even column overflow, that column loses 65536 and the
                // odd one gains 1.
                low += (even & 0xFFFF) | odd << 16;
                high += even >> 16 | (odd & 0xFFFF0000);
            }
            sum = x % 2 == 0 ? high << 16 | (low & 0xFFFF) : (high & 0xFFFF0000) | low >> 16;
        }
        // With taps adding up to 8192, one pixel value is 2^18: 13 bits from each pass less the 8
        // shifted out along the row. Adding 196608, three quarters of that, turns 4.25 into 5,
        // whereas toPixel() turns 34 eighths into 4.
        return std::clamp((sum + 196608) >> 18, 0, 255);
    }

    const Image<T>& src_;
    int r_;
    bool isSmall_;
    std::vector<float> taps_;  // centre first
    Plane rows_;               // rows -r .. height + r - 1, filtered along the row
};

template <class Form>
std::pair<int64_t, int64_t> reportedSizes(QvlSize size, float rate, int taps) {
    typename Form::Int state = -1, buffer = -1;
    EXPECT_EQ(QVL_OK, Form::getSize(Form::roi(size), rate, taps, &state, &buffer));
    return {state, buffer};
}

// A state of exactly the reported size between guards.
template <class Form>
struct Layer {
    using T = typename Form::T;
    Buffer memory;
    QvlPyramidLayerDownState* state = nullptr;
    QvlStatus status;

    template <class Taps = Kernel>
    Layer(QvlSize size, float rate, const Taps& kernel)
        : memory(reportedSizes<Form>(size, rate, kernel.size()).first) {
        const std::vector<typename Form::Tap> taps(kernel.begin(), kernel.end());
        const int64_t bufferBytes = reportedSizes<Form>(size, rate, taps.size()).second;
        // This buffer is gone once the constructor ends, so run() has to manage with the state
        // alone. If the reported size is 0, init must accept a null pointer.
        Buffer buffer(bufferBytes);
        status = Form::init(&state, Form::roi(size), rate, taps.data(), taps.size(), QVL_PYRAMID_LINEAR,
                            memory, bufferBytes > 0 ? static_cast<uint8_t*>(buffer) : nullptr);
    }

    QvlStatus run(const Image<T>& src, Image<T>& dst) {
        return Form::run(src.data(), src.step(), Form::roi(src.size()), dst.data(), dst.step(),
                         Form::roi(dst.size()), state);
    }

    // The state already fixes rate and kernel. The arguments only steer the reference and must
    // describe the same layer, while the size may differ from the one the state was made for.
    void expectLevel(QvlSize size, float rate, const Kernel& kernel, Random& random) {
        const Image<T> src = Form::noise(size, random);
        const QvlSize level = levelBelow(size, rate);
        Image<T> dst(level.width, level.height, Form::channels);
        ASSERT_EQ(QVL_OK, run(src, dst)) << describe(size, rate, kernel);
        EXPECT_TRUE(equals(Reference<Form>(src, kernel).level(rate), dst)) << describe(size, rate, kernel);
    }
};

template <class Form>
class LayerDown : public testing::Test {};
TYPED_TEST_SUITE(LayerDown, Forms);

TYPED_TEST(LayerDown, MatchesTheDefinition) {
    Random random;
    for (const Kernel& kernel : kernels) {
        // The sizes lie on both sides of the limit for small sources: with 5 taps, 5 x 5 is small
        // and 6 x 6 is not.
        for (const QvlSize size : {QvlSize{1, 1},
                                   {2, 9},
                                   {21, 1},
                                   {5, 5},
                                   {6, 6},
                                   {15, 7},
                                   {16, 8},
                                   {19, 14},
                                   {20, 6},
                                   {37, 15},
                                   {66, 9}}) {
            for (const float rate : {1.0001f, 1.5f, 2.0f, 2.7f, 10.0f}) {
                Layer<TypeParam> layer(size, rate, kernel);
                ASSERT_EQ(QVL_OK, layer.status);
                layer.expectLevel(size, rate, kernel, random);
            }
        }
        // The ASSERT in expectLevel() leaves only that function, so without this check the loops
        // would run on through the remaining kernels.
        if (this->HasFailure()) return;
    }
}

// The order of a float sum of integers shows in about one pixel of thousands.
TYPED_TEST(LayerDown, RareRoundings) {
    Random random;
    for (const Kernel& kernel : {kernels[4], kernels[5]}) {
        Layer<TypeParam>({207, 60}, 1.01f, kernel).expectLevel({207, 60}, 1.01f, kernel, random);
    }
}

// Negative taps make one column carry into the next, which rarely reaches a pixel. The second kernel's taps
// are multiples of 256 once normalised.
TEST(LayerDownFused, CarriesBetweenColumns) {
    Random random;
    for (const Kernel& kernel : {Kernel{-5, 9, 5, 9, -5}, Kernel{-4, 6, 12, 6, -4}}) {
        // 320 / 16 * 8 is 160, so each level column is computed in a group and none by the direct
        // sum.
        Layer<Form8uC1>({320, 200}, 2, kernel).expectLevel({320, 200}, 2, kernel, random);
    }
}

// At the first rate 64 shrinks to 33, which every second pixel does not fill; 63 does halve.
TYPED_TEST(LayerDown, RatesBesideTwo) {
    Random random;
    // The first two rates count as 2. The last two lie just outside the limit of 0.00002, since
    // 1.99998 as a float is 0.0000200272 below 2.
    for (const float rate : {1.99999f, 2.00001f, 1.99998f, 2.00002f}) {
        for (const QvlSize size : {QvlSize{64, 7}, {63, 8}, {63, 7}}) {
            Layer<TypeParam>(size, rate, kernels[2]).expectLevel(size, rate, kernels[2], random);
        }
    }
}

TEST(LayerDownWide, RateAboveTwoGivesLessThanHalf) {
    const QvlSize size{300001, 1};
    // The rate passes as 2, but the level is narrower than an exact half and so is interpolated.
    // Beyond 262144, float positions advance in steps of 1/32, which affects the blending.
    ASSERT_LT(levelBelow(size, 2.00001f).width, 150001);
    Random random;
    Layer<Form8uC1>(size, 2.00001f, kernels[0]).expectLevel(size, 2.00001f, kernels[0], random);
}

TYPED_TEST(LayerDown, NarrowAndTallSourcesStayInsideTheState) {
    Random random;
    for (const QvlSize size : {QvlSize{3, 700}, {4, 700}, {700, 1}, {700, 4}}) {
        Layer<TypeParam>(size, 1.2f, kernels[0]).expectLevel(size, 1.2f, kernels[0], random);
    }
}

TYPED_TEST(LayerDown, OneStateServesEverySourceThatFits) {
    Random random;
    Layer<TypeParam> layer({40, 30}, 2, kernels[2]);
    // 30 x 40 and 50 x 20 exceed the 40 x 30 of the state in one direction and must still run.
    for (const QvlSize size : {QvlSize{40, 30}, {20, 15}, {5, 4}, {1, 1}, {30, 40}, {50, 20}}) {
        layer.expectLevel(size, 2, kernels[2], random);
    }
    const auto wide = TypeParam::noise({2000, 6}, random);
    auto dst = TypeParam::noise({1000, 3}, random);
    EXPECT_EQ(QVL_ERR_SIZE, layer.run(wide, dst));
    EXPECT_EQ(QVL_ERR_SIZE, Layer<TypeParam>({3, 3}, 2, kernels[2]).run(wide, dst));
}

// At a rate close to 1 a run uses its memory up to the end.
TYPED_TEST(LayerDown, TheWidestSourceStaysInsideTheState) {
    constexpr float rate = 1.01f;
    Random random;
    for (int32_t width = 8; width < 16; ++width) {
        Layer<TypeParam> layer({width, 6}, rate, kernels[0]);
        const int32_t widest =
            widestAccepted<TypeParam>(layer, {width, 6}, [](QvlSize size) { return levelBelow(size, rate); });
        ASSERT_GE(widest, width);
        layer.expectLevel({widest, 6}, rate, kernels[0], random);
    }
}

TYPED_TEST(LayerDown, AsymmetricKernelWarnsAndIsMirrored) {
    Random random;
    for (const Kernel& kernel : {Kernel{1, 4, 6, 4, 2}, Kernel{1, 4, 6, 5, 1}}) {
        Layer<TypeParam> layer({20, 9}, 2, kernel);
        EXPECT_EQ(QVL_WARN_ASYMMETRIC_KERNEL, layer.status);
        // The first half of the taps decides, so both kernels act like the symmetric one given to
        // the reference.
        layer.expectLevel({20, 9}, 2, {1, 4, 6, 4, 1}, random);
    }
}

// In four lanes the small taps add up to 2 before they meet the centre; one by one they would be lost.
TEST(LayerDownKernel, LongFloatKernelsAreSummedInLanes) {
    const float centre = 0x1p24f, small = 0.25f;
    Layer<Form32fC1> layer({1, 1}, 2,
                           std::vector{small, small, small, small, centre, small, small, small, small});
    // Each tap reads the only pixel, so the result is the sum of the normalised taps. Had
    // normalising lost the small taps, the centre tap would be exactly 1 and the result not below
    // 1.
    Image<float> src(1, 1), dst(1, 1);
    src.at(0, 0) = 1;
    ASSERT_EQ(QVL_OK, layer.run(src, dst));
    // The centre tap is 1 - 2^-23. The pass along the row adds the pairs one by one, which loses them too.
    EXPECT_LT(dst.at(0, 0), 1);
}

// Lanes 0 and 2 cancel before they meet the others, so the sum is 8 and the centre tap a half.
TEST(LayerDownKernel, AlternateLanesAreAddedFirst) {
    const float big = 0x1p24f;
    Layer<Form32fC1> layer({10, 10}, 10, std::vector<float>{big, 1, -big, 1, 4, 1, -big, 1, big});
    Image<float> impulse(10, 10), dst(1, 1);
    impulse.assign([](int64_t x, int64_t y, int64_t) { return x + y == 0 ? 1.0f : 0.0f; });
    ASSERT_EQ(QVL_OK, layer.run(impulse, dst));
    // Mirroring does not repeat the corner pixel, so only the centre tap meets the impulse: 0.5 *
    // 0.5.
    EXPECT_EQ(0.25f, dst.at(0, 0));
}

// The exports always mirror; the pipeline can also read the rows above and below from memory.
TYPED_TEST(LayerDown, RowsInMemory) {
    using T = typename TypeParam::T;
    if constexpr (TypeParam::channels == 1 && sizeof(typename TypeParam::Int) == 4) {
        // The pipeline takes taps that are already normalised: 16 units make 1 for floats, 8192
        // for 8 bits and 4096 for 16 bits, as in Reference.
        const float unit = TypeParam::isFloat ? 1 / 16.0f : TypeParam::is8u ? 512 : 256;
        const float taps[] = {unit, 4 * unit, 6 * unit, 4 * unit, unit};
        Random random;
        for (const int sides : {0x30, 0x10, 0x20}) {
            Image<T> src = TypeParam::noise({20, 9}, random, 2), dst(10, 5), expected = src;
            const qvl::Axis down = qvl::Border{QVL_BORDER_MIRROR | sides}.down(9);
            // Rows outside the source receive what the border setting reads there, their own
            // memory or a mirrored row. Reference can then read them all from memory.
            expected.assign([&](int64_t x, int64_t y, int64_t) {
                return src.at(x, *borderSource(y, 9, QVL_BORDER_MIRROR, sides & QVL_BORDER_TOP_IN_MEMORY,
                                               sides & QVL_BORDER_BOTTOM_IN_MEMORY));
            });
            Buffer memory(1000);
            qvl::WorkBuffer work(static_cast<uint8_t*>(memory));
            qvl::DownPipeline<T, 1>(work, {taps, 5}, 20)
                .run({src.data(), src.step()}, down, 2, {dst.data(), dst.step()}, dst.size());
            EXPECT_TRUE(equals(Reference<TypeParam>(expected, kernels[2], true).level(2), dst)) << sides;
        }
    }
}

template <class Form>
void expectStateSizes(int64_t normal, int64_t small) {
    const int64_t entry = 2 * sizeof(typename Form::Int);
    EXPECT_EQ(std::pair(normal, 40 * entry), reportedSizes<Form>({40, 30}, 2, 5));
    // A small source needs no buffer for init, while 40 x 30 needs 320 bytes with 32-bit sizes and
    // 640 with 64-bit ones.
    EXPECT_EQ(std::pair(small, int64_t{0}), reportedSizes<Form>({3, 300}, 2, 5));
}

TEST(LayerDownSizes, ReportedValues) {
    expectStateSizes<Form8uC1>(4718, 17932);
    expectStateSizes<Form8uC3>(11558, 30392);
    expectStateSizes<Form16uC1>(7178, 18002);
    expectStateSizes<Form16uC3>(18938, 30602);
    expectStateSizes<Form32fC1>(7356, 13192);
    expectStateSizes<Form32fC3>(19356, 26072);
    expectStateSizes<Form32fC1L>(7420, 13200);
    EXPECT_EQ(66008, reportedSizes<Form32fC1>({7, 1000}, 2, 7).first);
    EXPECT_EQ(31032, reportedSizes<Form32fC3>({5, 300}, 2, 5).first);
}

// The rows that a run uses never make a state larger than its formula.
TYPED_TEST(LayerDown, TheSizeIsTheFormula) {
    using Form = TypeParam;
    for (const int k : {3, 5, 7, 15, 63}) {
        for (const int w : {1, 2, 3, 4, 5, 6, 7, 8, 17, 64, 641, 40000}) {
            for (const int h : {1, 2, 4, 6, 8, 64}) {
                const qvl::Bytes formula =
                    qvl::layerDownFormula<typename Form::T, Form::channels, typename Form::Int>({w, h}, 10,
                                                                                                k);
                ASSERT_EQ(formula.count, reportedSizes<Form>({w, h}, 10, k).first)
                    << describe({w, h}, 10, {k});
            }
        }
    }
}

TEST(LayerDownSizes, BeyondTheRangeOfTheResult) {
    // A float for each element would take 20000 * 20000 * 12 = 4.8 billion bytes, beyond a 32-bit
    // result. The call still succeeds with less than 10 million, and the state has to work within
    // that.
    const QvlSize huge{20000, 20000};
    EXPECT_LT(reportedSizes<Form32fC3>(huge, 2, 5).first, 10'000'000);
    Random random;
    Layer<Form32fC3>(huge, 2, kernels[2]).expectLevel({20000, 2}, 2, kernels[2], random);
    EXPECT_GT(reportedSizes<Form32fC1L>({40000, 40000}, 2, 5).first, 6'400'000'000);

    int32_t state = -1, buffer = -1;
    EXPECT_EQ(QVL_ERR_SIZE, qvliPyramidLayerDownGetSize_32f_C3R({100'000'000, 9}, 2, 5, &state, &buffer));
    EXPECT_EQ(QVL_ERR_SIZE, qvliPyramidLayerDownGetSize_8u_C1R({9, INT32_MAX}, 2, 5, &state, &buffer));
    EXPECT_EQ(QVL_ERR_SIZE, qvliPyramidLayerDownGetSize_8u_C1R({9, 9}, 2, INT32_MAX, &state, &buffer));
    // Refused calls leave both results at their initial values.
    EXPECT_EQ(std::pair(-1, -1), std::pair(state, buffer));
    int64_t stateL = -1;
    EXPECT_EQ(QVL_ERR_SIZE, qvliPyramidLayerDownGetSize_32f_C1R_L({INT64_MAX, 1}, 2, 5, &stateL, &stateL));
}

TYPED_TEST(LayerDown, Statuses) {
    using Form = TypeParam;
    typename Form::Int bytes = -1;
    QvlPyramidLayerDownState* state = nullptr;
    const typename Form::Tap taps[] = {1, 2, 1};
    // Not null but without usable bytes, so init must refuse a call before it writes a state.
    Buffer none(0);
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::getSize({}, 0, 0, nullptr, &bytes));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::getSize({}, 0, 0, &bytes, nullptr));
    // The mode is checked first: 1 is refused although the pointers are null too. Null pointers
    // come next, ahead of size, rate and tap count.
    EXPECT_EQ(QVL_ERR_BAD_ARG, Form::init(nullptr, {}, 0, nullptr, 0, 1, nullptr, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::init(nullptr, {}, 0, taps, 0, 2, none, none));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::init(&state, {}, 0, nullptr, 0, 2, none, none));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::init(&state, {}, 0, taps, 0, 2, nullptr, none));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::init(&state, {5, 5}, 0, taps, 4, 2, none, nullptr));
    for (const BadParameters& bad : badParameters) {
        EXPECT_EQ(bad.status, Form::getSize(Form::roi(bad.size), bad.rate, bad.taps, &bytes, &bytes));
        EXPECT_EQ(bad.status,
                  Form::init(&state, Form::roi(bad.size), bad.rate, taps, bad.taps, 2, none, none));
    }
    EXPECT_EQ(-1, bytes);
    EXPECT_EQ(nullptr, state);

    // The temporary Layer lives until the helper returns, which keeps the memory of the state
    // valid.
    expectImageStatuses<Form>(Layer<Form>({16, 12}, 2, kernels[0]).state, {16, 12}, {8, 6}, {8, 7});
}

}  // namespace
