/*
 * Compares edge detection, from ready derivatives and straight from an image, with a slow
 * reference that follows the definition. The reference finds local maxima of the magnitude, starts
 * from those above the high threshold and spreads to neighbouring maxima that the low one kept.
 * Helpers ask for the buffer size, call the library and return the pixels as a flat vector. Random
 * images cover many sizes, norms, kernels and borders, while fixed cases pin extreme values,
 * buffer sizes and the order of errors.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <functional>
#include <vector>

#include "qvlcv.h"
#include "support/correlate.h"
#include "support/image.h"

using namespace qvl::test;
using Edges = std::vector<uint8_t>;
// shortForm is no norm: it makes fromDerivatives call the function that has no norm argument, and
// the magnitude expected is then the sum of absolute values, as with l1.
constexpr QvlCannyNorm l1 = QVL_CANNY_NORM_L1, l2 = QVL_CANNY_NORM_L2, shortForm = 0;

static Edges pixelsOf(const Image<uint8_t>& image) {
    Edges pixels;
    for (int y = 0; y < image.height(); ++y)
        pixels.insert(pixels.end(), &image.at(0, y), &image.at(image.width(), y));
    return pixels;
}

// kept(dx, dy) is the magnitude, or 0 if the low threshold drops it.
template <class T>
Edges edgesByDefinition(const Image<T>& dx, const Image<T>& dy, const std::function<double(T, T)>& kept,
                        double high) {
    const int width = int(dx.width()), height = int(dx.height());
    const auto inside = [&](int x, int y) { return x >= 0 && x < width && y >= 0 && y < height; };
    // Pixels outside count as 0, so one at the border can still be a maximum.
    const auto m = [&](int x, int y) { return inside(x, y) ? kept(dx.at(x, y), dy.at(x, y)) : 0; };
    // The bounds are the tangents of 22.5 and 67.5 degrees. Along a row or column one side is
    // strict and the other is not, so of two equal neighbours the left or upper one stays: with 5,
    // 5 the right pixel fails 5 < 5. On a diagonal both of such a pair are lost. A pixel dropped
    // by the low threshold has 0, which exceeds no neighbour, so it is never a candidate.
    const auto isCandidate = [&](int x, int y) {
        const float ax = std::abs(float(dx.at(x, y))), ay = std::abs(float(dy.at(x, y)));
        if (ay < ax * 0.41421357f) return m(x - 1, y) < m(x, y) && m(x + 1, y) <= m(x, y);
        if (ay > ax * 2.4142137f) return m(x, y - 1) < m(x, y) && m(x, y + 1) <= m(x, y);
        // Derivatives of equal sign point along the diagonal from upper left to lower right,
        // others along the opposite one.
        const int side = (dx.at(x, y) < 0) == (dy.at(x, y) < 0) ? 1 : -1;
        return m(x - side, y - 1) < m(x, y) && m(x + side, y + 1) < m(x, y);
    };
    std::vector<QvlPoint> open;
    for (int i = 0; i < width * height; ++i) {
        if (m(i % width, i / width) > high) open.push_back({i % width, i / width});
    }
    Edges edges(width * height);
    while (!open.empty()) {
        const auto [x, y] = open.back();
        open.pop_back();
        // The bounds test comes first as it protects the index after it. The test for a pixel
        // already set ends the walk, since each edge pushes itself again as the fifth of its nine
        // entries.
        if (!inside(x, y) || edges[y * width + x] || !isCandidate(x, y)) continue;
        edges[y * width + x] = 255;
        for (int i = 0; i < 9; ++i) open.push_back({x + i % 3 - 1, y + i / 3 - 1});
    }
    return edges;
}

// norm: that of the 64-bit form, or shortForm.
template <class T>
Edges fromDerivatives(const Image<T>& dx, const Image<T>& dy, float low, float high, QvlCannyNorm norm) {
    int32_t bytes = 0;
    int64_t bytesL = 0;
    EXPECT_EQ(QVL_OK, qvliCannyGetSize(dx.size(), &bytes));
    EXPECT_EQ(QVL_OK, qvliCannyGetSize_L(dx.sizeL(), &bytesL));
    EXPECT_EQ(bytes, bytesL);
    Buffer buffer(bytes);
    Image<uint8_t> dst(dx.width(), dx.height());
    const auto call = [&](auto canny, auto cannyL) {
        return norm == shortForm ? canny(dx.data(), dx.step(), dy.data(), dy.step(), dst.data(), dst.step(),
                                         dx.size(), low, high, buffer)
                                 : cannyL(dx.data(), dx.step(), dy.data(), dy.step(), dst.data(), dst.step(),
                                          dx.sizeL(), low, high, norm, buffer);
    };
    if constexpr (std::is_same_v<T, float>) {
        EXPECT_EQ(QVL_OK, call(qvliCanny_32f8u_C1R, qvliCanny_32f8u_C1R_L));
    } else {
        EXPECT_EQ(QVL_OK, call(qvliCanny_16s8u_C1R, qvliCanny_16s8u_C1R_L));
    }
    return pixelsOf(dst);
}

template <class T>
void expectFromDerivatives(Random& random, int width, int height, QvlCannyNorm norm) {
    // Small values tie often, with each other and with the thresholds.
    const int most = width % 2 ? 5 : 1000;
    Image<T> dx(width, height), dy(width, height, 1, 1);
    dx.randomise(random, -most, most);
    dy.randomise(random, -most, most);
    // Wide rows are flat but for a few pixels.
    for (int i = 0; i < width * height && width > 100; ++i) {
        if (random(0, 30) != 0) dx.at(i % width, i / width) = dy.at(i % width, i / width) = 0;
    }
    // High is low plus something that is not negative, as the library refuses a low above high.
    // Halves put the thresholds both on and between whole magnitudes.
    const float low = float(random(0, 2 * most)) / 2, high = low + float(random(0, 2 * most)) / 2;
    // Only the short form for floats keeps a magnitude equal to the low threshold; the others want
    // it to be larger.
    const bool keepsLow = std::is_same_v<T, float> && norm == shortForm;
    const auto kept = [&](T x, T y) {
        // For l2 the squares are compared, so both thresholds are squared too and no root can blur
        // a tie.
        const double m = norm == l2 ? x * x + y * y : std::abs(x) + std::abs(y);
        return m > (norm == l2 ? low * low : low) || (keepsLow && m == low) ? m : 0;
    };
    ASSERT_EQ(edgesByDefinition<T>(dx, dy, kept, norm == l2 ? high * high : high),
              fromDerivatives(dx, dy, low, high, norm))
        << width << " x " << height << ", norm " << norm;
}

TEST(Canny, FromDerivativesByDefinition) {
    Random random;
    for (const QvlCannyNorm norm : {shortForm, l1, l2}) {
        for (int width = 1; width <= 40; ++width) {
            for (const int height : {1, 2, 13}) {
                expectFromDerivatives<int16_t>(random, width, height, norm);
                expectFromDerivatives<float>(random, width, height, norm);
            }
        }
    }
    expectFromDerivatives<float>(random, 1000, 5, l2);
    expectFromDerivatives<int16_t>(random, 99, 700, shortForm);
    // A side of 65533 is the first for which BufferSizes expects nine bytes a pixel instead of
    // five.
    expectFromDerivatives<int16_t>(random, 65533, 2, l1);
}

// Whether a pixel is an edge beside a right neighbour with a gradient of (rightDx, 0) and a lower one with
// (0, lowerDy); it is tried at the start of a row and at its end.
template <class T>
bool isEdge(T dxValue, T dyValue, float low, float high, QvlCannyNorm norm, T rightDx = 0, T lowerDy = 0) {
    Image<T> dx(11, 2);
    dx.assign([](int64_t, int64_t, int64_t) { return T{}; });
    Image<T> dy = dx;
    for (const int x : {0, 9}) {
        dx.at(x, 0) = dxValue;
        dy.at(x, 0) = dyValue;
        dx.at(x + 1, 0) = rightDx;
        dy.at(x, 1) = lowerDy;
    }
    const Edges edges = fromDerivatives(dx, dy, low, high, norm);
    EXPECT_EQ(edges[0], edges[9]);
    return edges[0];
}

TEST(Canny, ExtremeValues) {
    // The magnitude is 65536, one above both thresholds and one more than 16 bits can hold.
    EXPECT_TRUE(isEdge<int16_t>(-32768, -32768, 65535, 65535, shortForm));
    // The squares add up to 2^31, one more than an int32_t holds; 46339 is the last whole high
    // threshold that this pixel passes.
    EXPECT_TRUE(isEdge<int16_t>(-32768, -32768, 0, 46339, l2));
    EXPECT_FALSE(isEdge<int16_t>(-32768, -32768, 0, 46340, l2));
    EXPECT_FALSE(isEdge<int16_t>(-32768, -32768, 0, 50000, l2));
    EXPECT_FALSE(isEdge<int16_t>(100, 0, 0, INFINITY, shortForm));
    EXPECT_TRUE(isEdge<int16_t>(5, 0, -3, 4, l2));
    EXPECT_TRUE(isEdge<float>(INFINITY, 1, -0.f, 1, l1));
    EXPECT_FALSE(isEdge<float>(NAN, 1, 0, 0, shortForm));
    // A NaN beside the pixel suppresses it in the short form but counts as nothing in the 64-bit
    // one.
    EXPECT_FALSE(isEdge<float>(1, 0, 0, 0, shortForm, NAN));
    EXPECT_TRUE(isEdge<float>(1, 0, 0, 0, l1, NAN));
    // Exactly at 22.5 degrees the gradient is diagonal, so the larger right neighbour does not count.
    EXPECT_TRUE(isEdge<float>(1, 0.41421357f, 0, 0, l1, 9));
    // One float lower the gradient counts as horizontal, and the neighbour's 9 beats about 1.41.
    EXPECT_FALSE(isEdge<float>(1, std::nextafter(0.41421357f, 0.f), 0, 0, l1, 9));
    // The same at 67.5 degrees with the lower neighbour.
    EXPECT_TRUE(isEdge<float>(1, 2.4142137f, 0, 0, l1, 0, 9));
    EXPECT_FALSE(isEdge<float>(1, std::nextafter(2.4142137f, 3.f), 0, 0, l1, 0, 9));
}

struct Kernel {
    QvlFilterType filter;
    QvlMaskSize mask;
    // The weights of dx are the product of difference across and smooth down, those of dy the
    // reverse.
    std::vector<int> smooth, difference;
};
static const Kernel kernels[] = {
    {QVL_FILTER_SOBEL, QVL_MASK_3X3, {1, 2, 1}, {-1, 0, 1}},
    {QVL_FILTER_SCHARR, QVL_MASK_3X3, {3, 10, 3}, {-1, 0, 1}},
    {QVL_FILTER_SOBEL, QVL_MASK_5X5, {1, 4, 6, 4, 1}, {-1, -2, 0, 2, 1}},
};

// Returns the edges, which are also found in place.
static Edges expectFromImage(const Image<uint8_t>& src, const Kernel& k, QvlBorderType border, float low,
                             float high, QvlCannyNorm norm) {
    constexpr uint8_t borderValue = 77;
    const auto derivative = [&](const std::vector<int>& across, const std::vector<int>& down) {
        const auto tap = [&](int i, int j) { return across[i] * down[j]; };
        const int taps = int(across.size());
        return Image<float>(src.width(), src.height()).assign([&](int64_t x, int64_t y, int64_t) {
            return float(correlate(src, x, y, 0, taps, taps, tap, {border, borderValue}));
        });
    };
    // Here l2 is the root itself, rounded to float, and not its square, so the thresholds go in as
    // they are and ties are decided on the rounded value.
    const auto kept = [&](float x, float y) {
        const float m = norm == l1 ? std::abs(x) + std::abs(y) : float(std::sqrt(double(x * x + y * y)));
        return m > low ? m : 0;
    };
    const Edges expected = edgesByDefinition<float>(derivative(k.difference, k.smooth),
                                                    derivative(k.smooth, k.difference), kept, high);

    int32_t bytes = 0;
    EXPECT_EQ(QVL_OK, qvliCannyBorderGetSize(src.size(), k.filter, k.mask, 0, &bytes));
    Image<uint8_t> dst(src.width(), src.height()), inPlace = src;
    // The order matters: both runs read inPlace, and the second one overwrites it.
    for (Image<uint8_t>* to : {&dst, &inPlace}) {
        EXPECT_EQ(QVL_OK, qvliCannyBorder_8u_C1R(inPlace.data(), inPlace.step(), to->data(), to->step(),
                                                 src.size(), k.filter, k.mask, border, borderValue, low, high,
                                                 norm, Buffer(bytes)));
        EXPECT_EQ(expected, pixelsOf(*to)) << src.width() << " x " << src.height() << ", border " << border
                                           << ", norm " << norm << ", kernel " << &k - kernels;
    }
    return expected;
}

TEST(Canny, FromTheImageByDefinition) {
    Random random;
    for (const Kernel& kernel : kernels) {
        // Thresholds grow with the kernel: a step from 0 to 255 gives 4 * 255 = 1020 with Sobel
        // 3x3 but 16 * 255 = 4080, four times as much, with Scharr.
        const int gain = kernel.mask == QVL_MASK_5X5 ? 8 : kernel.filter == QVL_FILTER_SCHARR ? 4 : 1;
        for (const QvlBorderType border : filterBorders()) {
            if ((border & 15) == QVL_BORDER_MIRROR) continue;
            for (const QvlSize size :
                 {QvlSize{1, 1}, {2, 7}, {10, 3}, {int(random(3, 70)), int(random(1, 12))}}) {
                Image<uint8_t> src(size.width, size.height, 1, 2);
                src.randomise(random, 0, 255);
                const float low = float(gain * random(0, 400)), high = low + float(gain * random(0, 400));
                for (const QvlCannyNorm norm : {l1, l2})
                    expectFromImage(src, kernel, border, low, high, norm);
                if (HasFailure()) return;
            }
        }
    }
}

TEST(Canny, AStepHasItsEdgeOnTheLeftSide) {
    Image<uint8_t> src(6, 2);
    src.assign([](int64_t x, int64_t, int64_t) { return uint8_t(x < 3 ? 0 : 255); });
    // Columns 2 and 3 both have a magnitude of 1020, and the tie leaves the left one. A high
    // threshold of 1019 lets it start an edge, while 1020 does not, as it has to be exceeded.
    EXPECT_EQ((Edges{0, 0, 255, 0, 0, 0, 0, 0, 255, 0, 0, 0}),
              expectFromImage(src, kernels[0], QVL_BORDER_REPLICATE, 0, 1019, l2));
    EXPECT_EQ(Edges(12), expectFromImage(src, kernels[0], QVL_BORDER_REPLICATE, 0, 1020, l2));
    // 65536 needs 17 bits; cut to 16 it would be 0 and let the edge through.
    EXPECT_EQ(Edges(12), expectFromImage(src, kernels[0], QVL_BORDER_REPLICATE, 0, 65536, l1));
}

TEST(Canny, ATextureWithMoreEdgesThanBackgroundFitsTheBuffer) {
    const uint8_t texture[6][6] = {{208, 148, 199, 86, 50, 255}, {210, 255, 128, 119, 53, 0},
                                   {148, 131, 124, 12, 20, 105}, {59, 7, 81, 243, 200, 66},
                                   {255, 142, 1, 147, 73, 126},  {147, 84, 128, 132, 252, 255}};
    Image<uint8_t> src(24, 24);
    src.assign([&](int64_t x, int64_t y, int64_t) { return texture[y % 6][x % 6]; });
    EXPECT_EQ(401, std::ranges::count(expectFromImage(src, kernels[0], QVL_BORDER_REPLICATE, 0, 0, l1), 255));
    // Now most of them are reached from a few others.
    for (const float high : {700.f, 900.f})
        expectFromImage(src, kernels[0], QVL_BORDER_REPLICATE, 0, high, l1);
}

TEST(Canny, TheStepOfTheImageMayBeNegative) {
    const uint8_t src[] = {255, 255, 255, 0, 0, 0};
    Edges dst(6);
    // The first row is the one at src + 3, so the image is black above white. Both rows have a
    // magnitude of 1020 and the tie leaves the upper one.
    ASSERT_EQ(QVL_OK, qvliCannyBorder_8u_C1R(src + 3, -3, dst.data(), 3, {3, 2}, QVL_FILTER_SOBEL,
                                             QVL_MASK_3X3, QVL_BORDER_REPLICATE, 0, 10, 10, l1, Buffer(512)));
    EXPECT_EQ((Edges{255, 255, 255, 0, 0, 0}), dst);
}

TEST(Canny, BufferSizes) {
    const struct {
        QvlSize roi;
        QvlMaskSize mask;
        int32_t sizeOrStatus;
    } cases[] = {
        {{10, 10}, 33, 992},
        {{2, 10}, 33, 448},
        {{3, 10}, 33, 480},
        {{100, 50}, 55, 29824},
        {{4, 3}, 55, 544},
        {{0, 1}, 35, QVL_ERR_SIZE},
        {{20721, 20721}, 35, QVL_ERR_MASK_SIZE},
        {{20721, 20721}, 33, QVL_ERR_SIZE},
    };
    int32_t size = 0;
    // A zero width is reported before a wrong mask, and a wrong mask before a buffer size that
    // overflows.
    for (const auto& c : cases) {
        const QvlStatus status = qvliCannyBorderGetSize(c.roi, QVL_FILTER_SCHARR, c.mask, 0, &size);
        EXPECT_EQ(c.sizeOrStatus, status == QVL_OK ? size : status);
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliCannyBorderGetSize({0, 0}, 0, 0, 0, nullptr));

    const auto sizeL = [](int64_t width, int64_t height) {
        int64_t bytes = 0;
        const QvlStatus status = qvliCannyGetSize_L({width, height}, &bytes);
        return status == QVL_OK ? bytes : status;
    };
    // For width w and height h this is 5 * (w + 2) * (h + 2) + 16 * w + 160, which counts a frame
    // of one pixel around the image. With a side of 65533, as in the next line, the 5 becomes 9.
    EXPECT_EQ(5 * 65534 * 3 + 16 * 65532 + 160, sizeL(65532, 1));
    EXPECT_EQ(int64_t{9} * 65535 * 40002 + 16 * 40000 + 160, sizeL(40000, 65533));
    EXPECT_EQ(QVL_ERR_SIZE, sizeL(INT_MAX, INT_MAX));
    EXPECT_EQ(QVL_ERR_SIZE, sizeL(0, 1));
    EXPECT_EQ(QVL_ERR_SIZE_64, sizeL(0, int64_t{1} << 31));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliCannyGetSize_L({0, 0}, nullptr));
    // By the formula above, 5 * 20723 * 20723 + 16 * 20721 + 160 = 2147545341, just past the
    // largest int32_t, 2147483647.
    EXPECT_EQ(QVL_ERR_SIZE, qvliCannyGetSize({20721, 20721}, &size));
}

TEST(Canny, FirstFailureFromDerivativesDecides) {
    constexpr int64_t big = int64_t{1} << 31;
    uint8_t byte = 0;
    const float src = 0;
    // Rows carry several errors to show which check comes first: a dy step of 9 with a dst step of
    // 1 is both misaligned and too short for two pixels, and the length wins. The pointers lead to
    // single values, so a call has to fail before it touches pixels.
    const struct {
        uint8_t* dst;
        QvlSizeL roi;
        int64_t dyStep, dstStep;
        float low, high;
        QvlCannyNorm norm;
        QvlStatus status;
    } cases[] = {
        {nullptr, {big, 0}, 8, 2, 0, 0, 3, QVL_ERR_NULL_PTR},
        {&byte, {big, 0}, 8, 2, 0, 0, 3, QVL_ERR_SIZE_64},
        {&byte, {2, 0}, 8, big, 0, 0, 3, QVL_ERR_SIZE_64},
        {&byte, {2, 0}, big, 2, 0, 0, 3, QVL_ERR_SIZE_64},
        {&byte, {2, 0}, 7, 2, 0, 0, 3, QVL_ERR_SIZE},
        {&byte, {2, 1}, 7, 2, 0, 0, 3, QVL_ERR_STEP},
        {&byte, {3, 1}, 12, 3, 0, 0, 3, QVL_ERR_STEP},  // that of dx
        {&byte, {2, 1}, 9, 1, 0, 0, 3, QVL_ERR_STEP},
        {&byte, {2, 1}, 10, 2, -1, 0, 3, QVL_ERR_STEP_ALIGN},
        {&byte, {2, 1}, 8, 2, -1, 0, 3, QVL_ERR_BAD_ARG},
        {&byte, {2, 1}, 8, 2, -3, 4, l2, QVL_ERR_BAD_ARG},
        {&byte, {2, 1}, 8, 2, 1, NAN, l1, QVL_ERR_BAD_ARG},
        {&byte, {2, 1}, 8, 2, 0, 0, 3, QVL_ERR_NORM},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliCanny_32f8u_C1R_L(&src, 8, &src, c.dyStep, c.dst, c.dstStep, c.roi, c.low,
                                                  c.high, c.norm, &byte))
            << "case " << &c - cases;
    }
    const int16_t src16 = 0;
    EXPECT_EQ(QVL_ERR_BAD_ARG,
              qvliCanny_16s8u_C1R_L(&src16, 2, &src16, 2, &byte, 1, {1, 1}, 3, -2, l2, &byte));
    // A row of 20721 16-bit values takes 41442 bytes, so the steps of 50000 are long enough and it
    // is the buffer size that fails.
    EXPECT_EQ(QVL_ERR_SIZE,
              qvliCanny_16s8u_C1R(&src16, 50000, &src16, 50000, &byte, 50000, {20721, 20721}, 0, 0, &byte));
}

TEST(Canny, FirstFailureFromTheImageDecides) {
    uint8_t byte = 0;
    // The mask is checked before the pointers and the size, and the border before the buffer size
    // can overflow: a side of 20721 gives the border error with 0xF3 and the size error with 0xF0.
    // A wrong norm is a bad argument here, not QVL_ERR_NORM as with derivatives. High is 5
    // throughout, so a low of 6 is above it.
    const struct {
        int filter, mask;
        uint8_t* buffer;
        int side, norm;
        float low;
        int border;
        QvlStatus status;
    } cases[] = {
        {QVL_FILTER_SCHARR, 55, nullptr, 0, l1, 0, 1, QVL_ERR_MASK_SIZE},
        {QVL_FILTER_SOBEL, 34, nullptr, 0, l1, 0, 1, QVL_ERR_MASK_SIZE},
        {0, 55, nullptr, 0, l1, 0, 1, QVL_ERR_NULL_PTR},
        {0, 55, &byte, 0, l1, 0, 1, QVL_ERR_SIZE},
        {QVL_FILTER_CENTRAL_DIFFERENCE, 33, &byte, 1, l1, 0, 0, QVL_ERR_BAD_ARG},
        {QVL_FILTER_SOBEL, 33, &byte, 1, 3, 0, 0, QVL_ERR_BAD_ARG},
        {QVL_FILTER_SOBEL, 33, &byte, 1, l1, 6, 0, QVL_ERR_BAD_ARG},
        {QVL_FILTER_SOBEL, 33, &byte, 1, l1, 0, 0x10, QVL_ERR_BORDER},
        {QVL_FILTER_SOBEL, 33, &byte, 1, l1, 0, 0x101, QVL_ERR_BORDER},
        {QVL_FILTER_SOBEL, 33, &byte, 20721, l1, 0, 0xF3, QVL_ERR_BORDER},
        {QVL_FILTER_SOBEL, 33, &byte, 20721, l1, 0, 0xF0, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliCannyBorder_8u_C1R(&byte, 1, &byte, 1, {c.side, c.side}, c.filter, c.mask,
                                                   c.border, 0, c.low, 5, c.norm, c.buffer))
            << "case " << &c - cases;
    }
}
