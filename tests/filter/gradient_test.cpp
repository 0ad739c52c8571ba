/*
 * Checks gradientBorder against derivatives, lengths and angles computed pixel by pixel with
 * DerivativeTaps. expectDefinition does the comparison for one kernel, pixel type and set of
 * wanted planes, and expectEveryKernel spreads it over the kernels, masks and pixel types. Further
 * tests fix the order of the float additions, the scaling in gradientMagL2, the order in which
 * arguments are refused and the buffer sizes.
 */
#include "filter/gradient.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/derivative.h"

using namespace qvl;
using namespace qvl::test;

namespace {

// One bit for each output, so that an int from 0 to 15 names any subset of the four planes.
enum Plane { dxPlane = 1, dyPlane = 2, magnitudePlane = 4, anglePlane = 8, allPlanes = 15 };

template <class Kernel, class Src>
void expectDefinition(QvlSize roi, QvlMaskSize mask, QvlBorderType code, int32_t norm, int wanted) {
    SCOPED_TRACE(testing::Message() << roi.width << " x " << roi.height << ", mask " << mask << ", border "
                                    << code << ", norm " << norm << ", planes " << wanted);
    using T = Derivative<Src>;
    Random random(code);
    // The image gets a margin just for codes with an in-memory flag, as wide as the kernel's
    // reach; for the others no pixels are provided outside the roi.
    Image<Src> src(roi.width, roi.height, 1, code & QVL_BORDER_IN_MEMORY ? maskTaps(mask) / 2 : 0);
    src.randomise(random, 0, 255);
    Image<T> dx(roi.width, roi.height), dy = dx, magnitude = dx;
    Image<float> angle(roi.width, roi.height);
    // A plane that is not wanted keeps its step but gets a null pointer, which is what marks it as
    // missing.
    const auto given = [=](auto& image, Plane plane) {
        return View{wanted & plane ? image.data() : nullptr, image.step()};
    };
    const GradientPlanes<T> planes{given(dx, dxPlane), given(dy, dyPlane), given(magnitude, magnitudePlane),
                                   given(angle, anglePlane)};
    int32_t size = 0;
    ASSERT_EQ(QVL_OK, gradientBorderGetBufferSize(roi, mask, dataTypeOf<Src>, 1, &size));
    Buffer buffer(size);
    // The extra parentheses keep the comma between the template arguments from splitting the
    // macro's arguments.
    ASSERT_EQ(QVL_OK, (gradientBorder<Kernel, Src>({src.data(), src.step()}, planes, roi, mask, norm, code,
                                                   77, buffer)));

    constexpr bool isSobel = std::same_as<Kernel, SobelGradient>;
    const DerivativeTaps taps(isSobel ? QVL_FILTER_SOBEL : QVL_FILTER_SCHARR, mask);
    for (int y = 0; y < roi.height; ++y) {
        for (int x = 0; x < roi.width; ++x) {
            const float rightMinusLeft = taps.dx(src, x, y, {code, 77});
            // Sobel's dx is left minus right. It is written as 0 - x because on a flat area -x
            // would be -0, and atan2(0, -0) is pi where atan2(0, 0) is 0.
            const float u = isSobel ? 0 - rightMinusLeft : rightMinusLeft, v = taps.dy(src, x, y, {code, 77});
            // For 3 and 4 the L1 length is 7 and the L2 length 5. Float images take the root in
            // float so that the result can be compared exactly; integer ones take it in double and
            // round, so 1 and 1 give 1.41 and then 1.
            const T length = norm == gradientNormL1     ? std::abs(u) + std::abs(v)
                             : std::same_as<Src, float> ? std::sqrt(u * u + v * v)
                                                        : std::round(std::hypot(double{u}, double{v}));
            // A missing plane passes without being compared. Of the four outputs, the angle alone
            // gets a tolerance.
            ASSERT_TRUE(!planes.dx.data || dx.at(x, y) == u) << x << ", " << y;
            ASSERT_TRUE(!planes.dy.data || dy.at(x, y) == v) << x << ", " << y;
            ASSERT_TRUE(!planes.magnitude.data || magnitude.at(x, y) == length) << x << ", " << y;
            ASSERT_TRUE(!planes.angle.data || std::abs(angle.at(x, y) - std::atan2(v, u)) < 1e-6f)
                << x << ", " << y;
        }
    }
}

void expectEveryKernel(QvlSize roi, QvlBorderType code, int32_t norm, int wanted) {
    for (const QvlMaskSize mask : {QVL_MASK_3X3, QVL_MASK_5X5}) {
        expectDefinition<SobelGradient, uint8_t>(roi, mask, code, norm, wanted);
        expectDefinition<SobelGradient, float>(roi, mask, code, norm, wanted);
    }
    // Scharr is tried with 3 x 3 alone, as OrderOfChecks expects QVL_ERR_MASK_SIZE for it with 5 x
    // 5.
    expectDefinition<ScharrGradient, uint8_t>(roi, QVL_MASK_3X3, code, norm, wanted);
    expectDefinition<ScharrGradient, float>(roi, QVL_MASK_3X3, code, norm, wanted);
}

}  // namespace

// A single pixel with a replicated border is flat: its angle is 0, where a dx of -0 would give pi.
TEST(Gradient, EveryKernelAndBorder) {
    for (const QvlBorderType code : filterBorders()) {
        for (const QvlSize roi : {QvlSize{1, 1}, {2, 3}, {3, 2}, {19, 9}}) {
            expectEveryKernel(roi, code, gradientNormL2, allPlanes);
        }
    }
}

TEST(Gradient, AnyPlaneMayBeMissing) {
    // Starts at 0, so a call with no plane at all has to succeed too.
    for (int wanted = 0; wanted <= allPlanes; ++wanted) {
        for (const int32_t norm : {gradientNormL1, gradientNormL2}) {
            expectEveryKernel({gradientBlockSize + 1, 2}, QVL_BORDER_MIRROR, norm, wanted);
        }
    }
}

TEST(Gradient, FloatSumsOf3x3HaveAFixedOrder) {
    Random random;
    Image<float> src(23, 5, 1, 1), dx(23, 5), dy(23, 5);
    // Values such as 1 / 7 have no exact float form, so another order of additions can show up in
    // the last bits; small whole numbers would hide it.
    src.assign([&](int64_t, int64_t, int64_t) { return random(-9999, 9999) / 7.0f; });
    const GradientPlanes<float> planes{{dx.data(), dx.step()}, {dy.data(), dy.step()}, {}, {}};
    Buffer buffer(1024);
    for (const bool isSobel : {true, false}) {
        const auto gradient =
            isSobel ? gradientBorder<SobelGradient, float> : gradientBorder<ScharrGradient, float>;
        ASSERT_EQ(QVL_OK, gradient({src.data(), src.step()}, planes, src.size(), QVL_MASK_3X3, 0,
                                   QVL_BORDER_IN_MEMORY, 0, buffer));
        for (int y = 0; y < 5; ++y) {
            const auto d = [&](int x) { return src.at(x, y + 1) - src.at(x, y - 1); };
            // The rows above and below are added first and the middle row comes in after, which is
            // the order that the filter must follow. The kernels differ in sign as well: Sobel's
            // dx is left minus right, Scharr's right minus left.
            const auto s = [&](int x) {
                const float outer = src.at(x, y - 1) + src.at(x, y + 1);
                return isSobel ? outer + 2 * src.at(x, y) : 10 * src.at(x, y) + 3 * outer;
            };
            for (int x = 0; x < 23; ++x) {
                ASSERT_EQ(isSobel ? s(x - 1) - s(x + 1) : s(x + 1) - s(x - 1), dx.at(x, y));
                ASSERT_EQ(isSobel ? d(x - 1) + 2 * d(x) + d(x + 1) : 10 * d(x) + 3 * (d(x - 1) + d(x + 1)),
                          dy.at(x, y));
            }
        }
    }
}

TEST(Gradient, MagnitudeWithScaleFactors) {
    const int16_t x[] = {0, 1, 3, -32768, -32768, -32768}, y[] = {0, 0, 4, 0, 1, -32768};
    using Row = std::array<int16_t, 6>;
    // A result is the length times 2 to the power of -scaleFactor, rounded with halves to even and
    // capped at 32767. For 3 and 4 with factor 1, 5 / 2 = 2.5 gives 2. With factor 16, a length of
    // 32768 is exactly one half and gives 0, while the root of 32768 * 32768 + 1 is just above it
    // and gives 1; a sum of squares in float would lose that 1.
    const std::pair<int32_t, Row> cases[] = {
        {-15, {0, 32767, 32767, 32767, 32767, 32767}},
        {-14, {0, 16384, 32767, 32767, 32767, 32767}},
        {1, {0, 0, 2, 16384, 16384, 23170}},
        {16, {0, 0, 0, 0, 1, 1}},
        {17, {}},
    };
    Row dst;
    for (const auto& [scaleFactor, expected] : cases) {
        ASSERT_EQ(QVL_OK, gradientMagL2(x, y, dst.data(), 6, scaleFactor));
        EXPECT_EQ(expected, dst) << scaleFactor;
    }
    float value = 0;
    // Null pointers are reported before the empty length.
    EXPECT_EQ(QVL_ERR_NULL_PTR, gradientMagL2(x, y, nullptr, 0));
    EXPECT_EQ(QVL_ERR_SIZE, gradientMagL2(x, y, dst.data(), 0));
    EXPECT_EQ(QVL_ERR_NULL_PTR, gradientMagL2(&value, nullptr, &value, 0));
    EXPECT_EQ(QVL_ERR_SIZE, gradientMagL2(&value, &value, &value, 0));
}

// Every argument starts wrong; each is mended once it has been reported.
TEST(Gradient, OrderOfChecks) {
    float pixel = 0, results[4];
    uint8_t memory[64], *buffer = nullptr;
    View<const float> src{nullptr, -2};
    GradientPlanes<float> planes{{results, -2}, {results + 1, -2}, {results + 2, -2}, {results + 3, -2}};
    Size roi{0, 1};
    int32_t mask = QVL_MASK_5X5, norm = 3, border = 0xF2;
    const auto call = [&] {
        return gradientBorder<ScharrGradient>(src, planes, roi, mask, norm, border, 0.0f, buffer);
    };
    // Takes one step through its two faults: -2 is refused as a step, 6 holds a float but is not a
    // multiple of 4, and 4 passes.
    const auto expectStep = [&](ptrdiff_t& step) {
        EXPECT_EQ(QVL_ERR_STEP, call());
        step = 6;
        EXPECT_EQ(QVL_ERR_STEP_ALIGN, call());
        step = 4;
    };
    EXPECT_EQ(QVL_ERR_BORDER, call());
    border = QVL_BORDER_REPLICATE;
    EXPECT_EQ(QVL_ERR_NULL_PTR, call());
    src.data = &pixel;
    expectStep(src.step);
    EXPECT_EQ(QVL_ERR_NULL_PTR, call());
    buffer = memory;
    expectStep(planes.dx.step);
    expectStep(planes.dy.step);
    expectStep(planes.magnitude.step);
    EXPECT_EQ(QVL_ERR_BAD_ARG, call());
    // Without a magnitude plane the norm no longer matters, so the wrong 3 can stay to the end.
    planes.magnitude = {};
    expectStep(planes.angle.step);
    EXPECT_EQ(QVL_ERR_SIZE, call());
    // This width gets past the first size check, so the mask is reported next. Once the mask is
    // right, the width is refused after all, as it is by the size query in BufferSizes.
    roi.width = 1 << 30;
    EXPECT_EQ(QVL_ERR_MASK_SIZE, call());
    mask = QVL_MASK_3X3;
    EXPECT_EQ(QVL_ERR_SIZE, call());
    roi.width = 1;
    EXPECT_EQ(QVL_OK, call());
}

TEST(Gradient, BufferSizes) {
    // From the zero height on, the rows drop one fault at a time, which shows the order: size,
    // mask, type, channels.
    const struct {
        QvlSize roi;
        int32_t mask, type, channels, sizeOrStatus;
    } cases[] = {
        {{1, 1}, 33, QVL_8U, 1, 13},
        {{10, 3}, 33, QVL_8U, 1, 100},
        {{10, 20}, 33, QVL_8U, 1, 106},
        {{100, 50}, 55, QVL_32F, 1, 3296},
        {{7, 50}, 55, QVL_16S, 3, 54 * 3 * 11 * 2 + 56},
        {{8, 50}, 55, QVL_16U, 3, 54 * 3 * 6 * 2 + 64},
        {{1, 0}, 35, QVL_32S, 4, QVL_ERR_SIZE},
        {{1, 1}, 35, QVL_32S, 4, QVL_ERR_MASK_SIZE},
        {{1, 1}, 33, QVL_32S, 4, QVL_ERR_DATA_TYPE},
        {{1, 1}, 33, QVL_8U, 4, QVL_ERR_SINGLE_CHANNEL},
        {{1 << 30, 1}, 33, QVL_32F, 1, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        int32_t size = 0;
        // A positive entry is a size, expected along with status 0; a negative one is a status,
        // expected with size still at its initial 0. So 100 splits into status 0 and size 100.
        EXPECT_EQ(std::min(c.sizeOrStatus, 0),
                  gradientBorderGetBufferSize(c.roi, c.mask, c.type, c.channels, &size));
        EXPECT_EQ(std::max(c.sizeOrStatus, 0), size);
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, gradientBorderGetBufferSize({0, 0}, 35, QVL_32S, 4, nullptr));
}
