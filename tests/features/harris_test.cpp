/*
 * Compares a Harris corner response and a line suppression with a plain model. Both models start
 * from meansOfProducts, which takes the derivatives of the image, multiplies them in pairs and
 * averages the products over a window. Sources are kept small enough for exact sums, so most
 * results are compared bit for bit, and fractions get a relative tolerance. everyCase supplies the
 * same filters, windows, borders and sizes to all of these tests. The remaining tests pin the
 * order of the argument checks and the exact buffer sizes.
 */
#include <gtest/gtest.h>

#include <array>
#include <ostream>

#include "qvlcv.h"
#include "support/box_window.h"
#include "support/derivative.h"

using namespace qvl::test;

namespace {

// Lies within the range of even the weakest sources, so it does not endanger the exact sums.
constexpr uint8_t borderValue = 5;

struct Case {
    QvlSize roi;
    QvlFilterType filter;
    QvlMaskSize mask;
    int32_t window;
    QvlBorderType border;

    // Lets a failing assertion name the case, as all cases run inside one test.
    friend std::ostream& operator<<(std::ostream& out, const Case& c) {
        return out << c.roi.width << " x " << c.roi.height << ", filter " << c.filter << ", mask " << c.mask
                   << ", window " << c.window << ", border " << c.border;
    }
};

// Crosses each kernel with the borders, small windows and small ROIs, and adds a few larger cases
// outside the grid, since a full product would grow quickly.
std::vector<Case> everyCase() {
    const std::pair<QvlFilterType, QvlMaskSize> kernels[] = {{QVL_FILTER_SOBEL, QVL_MASK_3X3},
                                                             {QVL_FILTER_SOBEL, QVL_MASK_5X5},
                                                             {QVL_FILTER_SCHARR, QVL_MASK_3X3},
                                                             {QVL_FILTER_CENTRAL_DIFFERENCE, QVL_MASK_3X3}};
    std::vector<Case> cases;
    for (const auto& [filter, mask] : kernels) {
        for (const QvlBorderType border : filterBorders()) {
            for (const int window : {1, 2, 3, 4}) {
                // In a ROI of one pixel, nearly everything a window or kernel reads comes from the
                // border.
                for (const QvlSize roi : {QvlSize{1, 1}, {2, 3}, {19, 8}}) {
                    cases.push_back({roi, filter, mask, window, border});
                }
            }
        }
        // In these cases the pixels beyond one side are read from memory while the other sides are
        // extended. The window of 11 is larger than its whole ROI of 5 x 2.
        cases.push_back({{21, 23}, filter, mask, 9, QVL_BORDER_REPLICATE | QVL_BORDER_LEFT_IN_MEMORY});
        cases.push_back({{5, 2}, filter, mask, 11, QVL_BORDER_MIRROR | QVL_BORDER_TOP_IN_MEMORY});
        cases.push_back({{1030, 5}, filter, mask, 3, QVL_BORDER_CONSTANT});
    }
    // The window's factor has more digits than a float.
    cases.push_back({{3, 2}, QVL_FILTER_CENTRAL_DIFFERENCE, QVL_MASK_3X3, 67, QVL_BORDER_REPLICATE});
    return cases;
}

// Pixels are small enough for the window sums to be exact, so that results can be compared bit for bit.
template <class Src>
Image<Src> sourceFor(const Case& c) {
    // A Sobel derivative of bytes is at most 4 * 255 = 1020. Sixteen of its squares sum to
    // 16646400, just below 2^24, up to which a float holds every integer. Larger windows or
    // heavier kernels would pass that limit, so their pixels end at 7: the 5 x 5 Sobel then
    // reaches 336, and 121 squares sum to 13660416.
    const bool isWeak = c.filter != QVL_FILTER_SCHARR && c.mask == QVL_MASK_3X3 && c.window <= 4;
    // How far outside the ROI a result can read: half the window plus the radius of the derivative
    // kernel. A window of 4 with a 5 x 5 mask needs 4 pixels. The image gets this margin if any
    // side is read from memory.
    const int reach = c.window / 2 + (c.mask == QVL_MASK_3X3 ? 1 : 2);
    Random random(c.border);
    Image<Src> src(c.roi.width, c.roi.height, 1, c.border & QVL_BORDER_IN_MEMORY ? reach : 0);
    return src.randomise(random, 0, isWeak ? 255 : 7);
}

// Takes the query as a parameter because both functions under test have one with the same
// signature.
int32_t bufferSize(decltype(qvliHarrisCornerGetBufferSize) query, const Case& c, QvlDataType type) {
    int32_t size = 0;
    EXPECT_EQ(QVL_OK, query(c.roi, c.mask, c.window, type, 1, &size));
    return size;
}

// A, B and C of every pixel, as three channels.
template <class Src>
Image<float> meansOfProducts(const Image<Src>& src, const Case& c, double constant = borderValue) {
    const DerivativeTaps taps(c.filter, c.mask);
    const FilterBorder border{c.border, constant};
    // Beyond a side in memory the window needs true derivatives, so these are computed for half a
    // window outside the ROI as well. For the other borders windowMean extends the products
    // instead.
    Image<float> derivatives(c.roi.width, c.roi.height, 2,
                             c.border & QVL_BORDER_IN_MEMORY ? c.window / 2 : 0);
    derivatives.assign([&](int64_t x, int64_t y, int64_t isDy) {
        return isDy ? taps.dy(src, x, y, border) : taps.dx(src, x, y, border);
    });
    Image<float> means(c.roi.width, c.roi.height, 3);
    // Plane 0 multiplies dx by dx, plane 1 dx by dy and plane 2 dy by dy; the two comparisons
    // choose the channels.
    return means.assign([&](int x, int y, int plane) {
        const auto product = [&](int64_t i, int64_t j) {
            return derivatives.at(i, j, plane == 2) * derivatives.at(i, j, plane > 0);
        };
        // The border constant enters through the derivatives alone; the window itself is given 0.
        return windowMean(product, x, y, c.roi, {c.window, c.window}, c.border, 0);
    });
}

template <class Src, class Harris>
void expectResponses(Harris harris, QvlDataType type) {
    constexpr float k = 0.04f, scale = 0.003f;
    for (const Case& c : everyCase()) {
        const Image<Src> src = sourceFor<Src>(c);
        Image<float> dst(c.roi.width, c.roi.height);
        Buffer buffer(bufferSize(qvliHarrisCornerGetBufferSize, c, type));
        // An assertion that fails here leaves the function and with it all later cases, so the
        // first message is the one to look at.
        ASSERT_EQ(QVL_OK, harris(src.data(), src.step(), dst.data(), dst.step(), c.roi, c.filter, c.mask,
                                 c.window, k, scale, c.border, borderValue, buffer));
        const Image<float> means = meansOfProducts(src, c);
        // The response is quadratic in the sums, and a sum is the mean times the window's area, so
        // the means need the fourth power of the window. For 67 that is 20151121, which no float
        // holds exactly. The product is therefore formed in double and rounded once.
        const float factor = double{scale} * (c.window * c.window * c.window * c.window);
        for (int y = 0; y < c.roi.height; ++y) {
            for (int x = 0; x < c.roi.width; ++x) {
                const float xx = means.at(x, y, 0), xy = means.at(x, y, 1), yy = means.at(x, y, 2);
                // The grouping is part of the expectation: both subtracted terms are added first.
                // Another order can differ in the last bit and fail the exact comparison.
                const float expected = (xx * yy - ((xx + yy) * (xx + yy) * k + xy * xy)) * factor;
                ASSERT_EQ(expected, dst.at(x, y)) << c << " at " << x << ", " << y;
            }
        }
    }
}

}  // namespace

TEST(Harris, BytesWithEveryFilterWindowAndBorder) {
    expectResponses<uint8_t>(qvliHarrisCorner_8u32f_C1R, QVL_8U);
}
TEST(Harris, FloatsWithEveryFilterWindowAndBorder) {
    expectResponses<float>(qvliHarrisCorner_32f_C1R, QVL_32F);
}

// Sums of fractions are rounded. The terms of the response cancel, so its error is measured against them.
TEST(Harris, FloatsWithFractions) {
    constexpr float k = 0.04f, borderFraction = 0.3f;
    Random random;
    for (const Case& c : everyCase()) {
        // The source below has no margin, so cases that read memory outside the ROI are left out,
        // as are the small ROIs.
        if (c.roi.width < 19 || (c.border & QVL_BORDER_IN_MEMORY)) continue;
        Image<float> src(c.roi.width, c.roi.height), dst = src;
        src.assign([&](int64_t, int64_t, int64_t) { return float(random(-999, 999)) / 999; });
        Buffer buffer(bufferSize(qvliHarrisCornerGetBufferSize, c, QVL_32F));
        ASSERT_EQ(QVL_OK,
                  qvliHarrisCorner_32f_C1R(src.data(), src.step(), dst.data(), dst.step(), c.roi, c.filter,
                                           c.mask, c.window, k, 1, c.border, borderFraction, buffer));
        const Image<float> means = meansOfProducts(src, c, borderFraction);
        // Turns the means back into sums, in double. With a scale of 1 the response is that of the
        // sums.
        const double area = c.window * c.window;
        for (int y = 0; y < c.roi.height; ++y) {
            for (int x = 0; x < c.roi.width; ++x) {
                const double xx = area * means.at(x, y, 0), xy = area * means.at(x, y, 1),
                             yy = area * means.at(x, y, 2), squaredTrace = (xx + yy) * (xx + yy);
                // The product xx * yy is at most a quarter of the squared trace, and xy * xy is no
                // larger than that product. The squared trace thus bounds the terms even where
                // they cancel to almost nothing.
                ASSERT_NEAR(xx * yy - xy * xy - k * squaredTrace, dst.at(x, y), 1e-5 * squaredTrace)
                    << c << " at " << x << ", " << y;
            }
        }
    }
}

// One pixel of 1 has four central differences of 1, two in each direction: the determinant of the sums is 4.
TEST(Harris, TheWindowFactorPasses32Bits) {
    // 256 to the fourth power is 2^32, one more than an unsigned 32-bit integer can hold; a
    // product in 32 bits would be 0.
    const Case c{{5, 5}, QVL_FILTER_CENTRAL_DIFFERENCE, QVL_MASK_3X3, 256, QVL_BORDER_CONSTANT};
    Image<uint8_t> src(5, 5);
    Image<float> dst(5, 5);
    src.assign([](int64_t x, int64_t y, int64_t) { return x == 2 && y == 2; });
    Buffer buffer(bufferSize(qvliHarrisCornerGetBufferSize, c, QVL_8U));
    ASSERT_EQ(QVL_OK, qvliHarrisCorner_8u32f_C1R(src.data(), src.step(), dst.data(), dst.step(), c.roi,
                                                 c.filter, c.mask, c.window, 0, 1, c.border, 0, buffer));
    // The window covers the whole image from any pixel, so a corner serves as well as the centre.
    // Each mean is 2 / 65536, and their product times 2^32 is 4 without rounding.
    EXPECT_EQ(4, dst.at(0, 4));
}

TEST(LineSuppression, EveryFilterWindowAndBorder) {
    Random random;
    for (const Case& c : everyCase()) {
        // The low four bits are the border type without the flags for sides in memory, so mirrored
        // cases with such flags are skipped too.
        if ((c.border & 15) == QVL_BORDER_MIRROR) continue;
        const float threshold = random(4, 7);  // with 4, and in flat areas, both sides may be equal
        const Image<uint8_t> src = sourceFor<uint8_t>(c);
        Image<uint8_t> feature(c.roi.width, c.roi.height), dst = feature;
        // Starts at 1, so that a 0 in the result can come only from suppression.
        feature.randomise(random, 1, 255);
        Buffer buffer(bufferSize(qvliLineSuppressionGetBufferSize, c, QVL_8U));
        ASSERT_EQ(QVL_OK, qvliLineSuppression_8u_C1R(src.data(), src.step(), feature.data(), feature.step(),
                                                     dst.data(), dst.step(), c.roi, c.filter, c.mask,
                                                     c.window, threshold, c.border, borderValue, buffer));
        const Image<float> means = meansOfProducts(src, c);
        for (int y = 0; y < c.roi.height; ++y) {
            for (int x = 0; x < c.roi.width; ++x) {
                const float xx = means.at(x, y, 0), xy = means.at(x, y, 1), yy = means.at(x, y, 2);
                // Compares the ratio of squared trace to determinant with the threshold, but
                // without dividing. Flat areas give 0 <= 0 and keep their feature. With threshold
                // 4 the sides are equal just when xx equals yy and xy is 0.
                const bool isKept = (xx + yy) * (xx + yy) <= (xx * yy - xy * xy) * threshold;
                ASSERT_EQ(isKept ? feature.at(x, y) : 0, dst.at(x, y)) << c << " at " << x << ", " << y;
            }
        }
    }
}

// Each call in the chain repairs the fault that the one before reported and leaves later ones in
// place, so the statuses show the order of the checks. Reordering the lines would hide that.
TEST(Harris, OrderOfChecks) {
    float src[1] = {}, dst[1];
    uint8_t bytes[1] = {}, buffer[512];
    // A window this large passes the check for positive sizes and fails at the very end, where the
    // buffer would be too big. It keeps one fault in reserve while steps and pointers are tested.
    const int huge = 20000;
    const auto floats = [&](float* pDst, int srcStep, int dstStep, int width, int filter, int mask,
                            int border, int window) {
        return qvliHarrisCorner_32f_C1R(src, srcStep, pDst, dstStep, {width, 1}, filter, mask, window, 0, 1,
                                        border, 0, buffer);
    };
    EXPECT_EQ(QVL_ERR_NULL_PTR, floats(nullptr, -6, -4, 0, 3, 55, 0x70, 0));
    EXPECT_EQ(QVL_ERR_SIZE, floats(src, -6, -4, 0, 3, 55, 0x70, 0));
    // -6 is no multiple of the size of a float. -4 is one, so it passes this check and is refused
    // as a step much later.
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, floats(src, -6, -4, 1, 3, 55, 0x70, 0));
    EXPECT_EQ(QVL_ERR_FILTER_TYPE, floats(src, -4, -4, 1, 3, 55, 0x70, 0));
    EXPECT_EQ(QVL_ERR_MASK_SIZE, floats(src, -4, -4, 1, 5, 55, 0x70, 0));
    EXPECT_EQ(QVL_ERR_MASK_SIZE, floats(src, -4, -4, 1, 2, 35, 0x70, 0));
    EXPECT_EQ(QVL_ERR_BORDER, floats(src, -4, -4, 1, 5, 33, 0x70, 0));
    EXPECT_EQ(QVL_ERR_SIZE, floats(src, -4, -4, 1, 5, 33, 1, 0));
    EXPECT_EQ(QVL_ERR_STEP, floats(src, -4, 0, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_STEP, floats(src, 4, -4, 1, 8, 33, 1, huge));
    // A step of 0 is refused with filter 5 but accepted with filter 8, whose call gets as far as
    // the comparison of the pointers.
    EXPECT_EQ(QVL_ERR_STEP, floats(src, 0, 0, 1, 5, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_IN_PLACE, floats(src, 0, 0, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_SIZE, floats(dst, 0, 0, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_OK, floats(dst, 0, 0, 1, 8, 33, 1, 1));

    const auto ofBytes = [&](int srcStep, int dstStep) {
        return qvliHarrisCorner_8u32f_C1R(bytes, srcStep, dst, dstStep, {1, 1}, 2, 33, 1, 0, 1, 1, 0, buffer);
    };
    // Alignment matters for the float destination. The source consists of bytes, and its step of 7
    // is accepted below.
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, ofBytes(0, 6));
    EXPECT_EQ(QVL_ERR_STEP, ofBytes(0, 4));
    EXPECT_EQ(QVL_OK, ofBytes(7, 4));
}

// The same kind of chain with three images. There is no alignment check, and the destination must
// differ from both the source and the features.
TEST(LineSuppression, OrderOfChecks) {
    uint8_t src[1] = {}, feature[1] = {}, dst[1], buffer[512];
    const int huge = 20000;
    const auto call = [&](uint8_t* pDst, std::array<int, 3> steps, int width, int filter, int mask,
                          int border, int window) {
        return qvliLineSuppression_8u_C1R(src, steps[0], feature, steps[1], pDst, steps[2], {width, 1},
                                          filter, mask, window, 4, border, 0, buffer);
    };
    EXPECT_EQ(QVL_ERR_NULL_PTR, call(nullptr, {-1, 0, 0}, 0, -1, 55, 3, 0));
    EXPECT_EQ(QVL_ERR_SIZE, call(src, {-1, 0, 0}, 0, -1, 55, 3, 0));
    EXPECT_EQ(QVL_ERR_FILTER_TYPE, call(src, {-1, 0, 0}, 1, -1, 55, 3, 0));
    EXPECT_EQ(QVL_ERR_MASK_SIZE, call(src, {-1, 0, 0}, 1, 8, 55, 3, 0));
    EXPECT_EQ(QVL_ERR_BORDER, call(src, {-1, 0, 0}, 1, 8, 33, 0xF3, 0));
    EXPECT_EQ(QVL_ERR_SIZE, call(src, {-1, 0, 0}, 1, 8, 33, 1, 0));
    // A negative step is refused in each of the three places in turn.
    EXPECT_EQ(QVL_ERR_STEP, call(src, {-1, 0, 0}, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_STEP, call(src, {0, -1, 0}, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_STEP, call(src, {0, 0, -1}, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_STEP, call(src, {0, 0, 0}, 1, 2, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_IN_PLACE, call(src, {0, 0, 0}, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_IN_PLACE, call(feature, {0, 0, 0}, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_ERR_SIZE, call(dst, {0, 0, 0}, 1, 8, 33, 1, huge));
    EXPECT_EQ(QVL_OK, call(dst, {0, 0, 0}, 1, 8, 33, 1, 1));
}

TEST(Harris, BufferSizes) {
    const struct {
        QvlSize roi;
        // The last column holds a size if positive and a status if negative. The loop separates
        // the two with min and max, which works because QVL_OK is 0 and errors are negative.
        int32_t mask, window, type, channels, sizeOrStatus;
    } cases[] = {
        {{1, 1}, 33, 1, QVL_8U, 1, 352},
        {{4, 100}, 33, 3, QVL_32F, 1, 24744},
        {{5, 5}, 33, 3, QVL_8U, 1, 1832},
        {{640, 480}, 33, 3, QVL_8U, 1, 158840},
        {{640, 480}, 33, 3, QVL_32F, 1, 155528},
        {{100, 90}, 33, 1, QVL_32F, 1, 144088},
        {{4000, 3000}, 55, 4, QVL_8U, 1, 849936},
        {{30, 3000}, 55, 2, QVL_32F, 1, 684412},
        {{1000, 1000}, 33, 100, QVL_8U, 1, 15498860},
        {{1, 0}, 35, 0, QVL_16S, 3, QVL_ERR_SIZE},
        {{1, 1}, 35, 0, QVL_16S, 3, QVL_ERR_MASK_SIZE},
        {{1, 1}, 33, 0, QVL_16S, 3, QVL_ERR_DATA_TYPE},
        {{1, 1}, 33, 0, QVL_8U, 3, QVL_ERR_SINGLE_CHANNEL},
        {{1, 1}, 33, 0, QVL_8U, 1, QVL_ERR_SIZE},
        {{20000000, 100}, 33, 3, QVL_32F, 1, QVL_ERR_SIZE},
        {{1, 1}, 33, 9000, QVL_8U, 1, QVL_ERR_SIZE_64},
        {{INT32_MAX, INT32_MAX}, 55, INT32_MAX, QVL_32F, 1, QVL_ERR_SIZE_64},
    };
    // Both functions must report the same sizes and errors for every row.
    for (const auto query : {qvliHarrisCornerGetBufferSize, qvliLineSuppressionGetBufferSize}) {
        for (const auto& c : cases) {
            int32_t size = 0;
            EXPECT_EQ(std::min(c.sizeOrStatus, 0), query(c.roi, c.mask, c.window, c.type, c.channels, &size));
            // After a failure the size must be 0, its value before the call.
            EXPECT_EQ(std::max(c.sizeOrStatus, 0), size);
        }
        // A null result pointer is reported before any of the other faults, all of which are
        // present here.
        EXPECT_EQ(QVL_ERR_NULL_PTR, query({0, 0}, 35, 0, QVL_16S, 3, nullptr));
    }
}
