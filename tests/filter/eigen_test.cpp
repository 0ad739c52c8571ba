/*
 * Tests the maps of eigenvalues and eigenvectors against a slow model in double precision.
 * matrices() builds the averaged 2x2 matrix of derivative products for a pixel, and expectEigen()
 * solves it in closed form and compares six floats, two values and two vectors, together with the
 * result of the map of smaller eigenvalues. expectMaps() drives both through the forms with a
 * border argument, Maps through those without one. Further tests fix exact axes, the spread of
 * NaN, buffer sizes and the order of argument checks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "qvlcv.h"
#include "support/correlate.h"

using namespace qvl::test;

namespace {

// Scharr goes with aperture 3 only, since its smoothing line has three entries.
struct Options {
    int kernelType, aperture, window;
};

// The scaled matrix of a pixel: dx * dx, dx * dy and dy * dy, averaged.
struct Matrix {
    // They stand for the symmetric matrix with rows (a, b) and (b, c).
    double a, b, c;
};

// The matrices of an image as their definition gives them, in double precision.
template <class Src>
std::vector<Matrix> matrices(const Image<Src>& src, Options with, QvlBorderType code, double value) {
    const bool scharr = with.kernelType == QVL_EIGEN_SCHARR;
    const std::vector<int> difference =
        with.aperture == 3 ? std::vector{-1, 0, 1} : std::vector{-1, -2, 0, 2, 1};
    const std::vector<int> smooth = scharr               ? std::vector{3, 10, 3}
                                    : with.aperture == 3 ? std::vector{1, 2, 1}
                                                         : std::vector{1, 4, 6, 4, 1};
    // The products are kept as an image of three channels so that the averaging below can apply a
    // border to them in turn.
    Image<double> products(src.width(), src.height(), 3);
    products.assign([&](int64_t x, int64_t y, int64_t c) {
        const auto derivative = [&](auto tap) {
            return correlate(src, x, y, 0, with.aperture, with.aperture, tap, {code, value, false, false});
        };
        // Here dx is not negated for any kernel type; expectEigen() accounts for the sign.
        const double dx = derivative([&](int i, int j) { return difference[i] * smooth[j]; });
        const double dy = derivative([&](int i, int j) { return smooth[i] * difference[j]; });
        return c == 0 ? dx * dx : c == 1 ? dx * dy : dy * dy;
    });
    // The smoothing lines add up to 4 or 16, and a product holds two derivatives, hence 4 * 4 = 16
    // or 16 * 16 = 256. Aperture 3 and window 3 give 9 * 255 * 16 = 36720.
    const double area = with.window * with.window * 255 * (with.aperture == 3 ? 16 : 256);
    // The products have no pixels in memory outside the image, so the averaging uses just the low
    // four bits of the code, and mirrors if they are zero.
    const QvlBorderType kind = code & 15 ? code & 15 : QVL_BORDER_MIRROR;
    std::vector<Matrix> result;
    for (int64_t y = 0; y < src.height(); ++y) {
        for (int64_t x = 0; x < src.width(); ++x) {
            const auto mean = [&](int c) {
                // With a constant border the products outside count as the constant itself, not as
                // products of constant pixels. For plain Sobel dx * dy takes it negated: a value
                // of 100 gives 100, -100 and 100.
                const double constant = c == 1 && with.kernelType == QVL_EIGEN_SOBEL ? -value : value;
                return correlate(products, x, y, c, with.window, with.window, [](int, int) { return 1; },
                                 {kind, constant}) /
                       area * (scharr ? 0.6125 : 1);
            };
            result.push_back({mean(0), mean(1), mean(2)});
        }
    }
    return result;
}

void expectEigen(Matrix m, int kernelType, const float* result, float least) {
    // The eigenvalues are (a + c + root) / 2 and (a + c - root) / 2. For a = c = 2 and b = 1 the
    // root is 2 and they are 3 and 1.
    const double root = std::hypot(m.a - m.c, 2 * m.b), most = (m.a + m.c + root) / 2;
    const double values[] = {most, (m.a + m.c - root) / 2};
    const double rounding = 2e-6 * std::max(most, 1e-6);
    // The smaller eigenvalue is compared before the early return below, so it is checked for every
    // pixel.
    ASSERT_NEAR(values[1], least, rounding);

    // What decides about the form of the result may round to either side.
    const double greater = std::max(m.a, m.c), threshold = greater * 0.001,
                 determinant = m.a * m.c - m.b * m.b;
    // A form is chosen by the sign of these margins: the smaller diagonal element, the determinant
    // and the size of b, each against a thousandth of the greater diagonal element. Near zero,
    // single precision may choose differently, so the six values are then not compared.
    const double margins[] = {std::min(m.a, m.c) - threshold, (determinant - threshold) / (greater + 1),
                              std::fabs(m.b) - threshold};
    for (const double margin : margins) {
        if (greater > 0 && std::fabs(margin) < 1e-5 * greater) return;
    }
    // A matrix with next to no variation along one axis counts as flat and gives six zeros. With a
    // = 10 and b = 0 the threshold is 0.01, so c = 0.005 is flat although a is large.
    const bool flat = greater == 0 || margins[0] < 0 || margins[1] < 0;
    for (int i = 0; i < 2; ++i) {
        double x = 0, y = 0;
        if (!flat && margins[2] < 0) {
            // A negligible b makes the axes themselves the eigenvectors. The greater value takes
            // the x axis if a > c, else the y axis, also when both are equal.
            x = (m.a > m.c) == (i == 0), y = 1 - x;
        } else if (!flat) {
            // The vector (b, value - a) solves the first row of the equation: for a = c = 2, b = 1
            // the value 3 gives (1, 1) and 1 gives (1, -1). The components are compared with their
            // signs, so a flipped vector fails. Negating the x derivative turns the sign of b and
            // thereby of x.
            x = kernelType == QVL_EIGEN_SOBEL_NEGATED_X ? -m.b : m.b, y = values[i] - m.a;
        }
        // The length 1 avoids dividing 0 by 0 for flat matrices.
        const double length = flat ? 1 : std::hypot(x, y);
        ASSERT_NEAR(flat ? 0 : values[i], result[i], rounding);
        ASSERT_NEAR(x / length, result[2 + 2 * i], 1e-3);
        ASSERT_NEAR(y / length, result[3 + 2 * i], 1e-3);
    }
}

// Compares both maps with the definition for all options and sizes, while the border codes take turns.
template <class Src>
void expectMaps(auto getBufferSize, auto eigenValsVecs, auto minEigenVal) {
    const std::vector<QvlBorderType> codes = filterBorders();
    // The counter runs on over options and sizes, so the small images start at different border
    // codes and meet varying ones.
    size_t turn = 0;
    Random random;
    for (const Options with :
         {Options{0, 3, 3}, {0, 3, 5}, {0, 5, 3}, {0, 5, 5}, {1, 3, 3}, {1, 3, 5}, {2, 3, 3}, {2, 5, 5}}) {
        for (const QvlSize size : {QvlSize{1, 1}, {2, 1}, {1, 4}, {3, 3}, {5, 2}, {19, 6}, {600, 2}}) {
            // A margin of 2 is enough for the border in memory at the larger aperture.
            Image<Src> src(size.width, size.height, 1, 2);
            src.randomise(random, 0, 255);
            int32_t bytes = 0;
            // One queried size has to serve both maps, since the same buffer goes to the two
            // calls.
            ASSERT_EQ(QVL_OK, getBufferSize(size, with.aperture, with.window, &bytes));
            // The wide image is expensive in the model, which recomputes both derivatives for each
            // product, so it takes a single border code.
            for (int i = 0; i < (size.width < 100 ? 11 : 1); ++i) {
                const QvlBorderType code = codes[turn++ % codes.size()];
                Image<float> six(size.width, size.height, 6), one(size.width, size.height);
                Buffer buffer(bytes);
                const auto run = [&](auto map, Image<float>& dst) {
                    return map(src.data(), src.step(), dst.data(), dst.step(), size, with.kernelType,
                               with.aperture, with.window, code, 100, buffer);
                };
                ASSERT_EQ(QVL_OK, run(eigenValsVecs, six));
                ASSERT_EQ(QVL_OK, run(minEigenVal, one));
                const std::vector<Matrix> expected = matrices(src, with, code, 100);
                for (int y = 0; y < size.height; ++y) {
                    for (int x = 0; x < size.width; ++x) {
                        expectEigen(expected[y * size.width + x], with.kernelType, &six.at(x, y),
                                    one.at(x, y));
                        // An ASSERT inside expectEigen() leaves that function alone. This check
                        // stops the loops at the first bad pixel and tells which setting failed.
                        ASSERT_FALSE(testing::Test::HasFatalFailure())
                            << "kernel " << with.kernelType << ", aperture " << with.aperture << ", window "
                            << with.window << ", " << size.width << " x " << size.height << ", border "
                            << code << ", at " << x << ", " << y;
                    }
                }
            }
        }
    }
}

}  // namespace

TEST(Eigen, MapsFollowTheirDefinition) {
    expectMaps<uint8_t>(qvliMinEigenValGetBufferSize_8u32f_C1R, qvliEigenValsVecsBorder_8u32f_C1R,
                        qvliMinEigenValBorder_8u32f_C1R);
    expectMaps<float>(qvliMinEigenValGetBufferSize_32f_C1R, qvliEigenValsVecsBorder_32f_C1R,
                      qvliMinEigenValBorder_32f_C1R);
}

namespace {

// Both maps of an image, and the one of the float image in place.
struct Maps {
    Image<float> six, one;

    // The map of smaller eigenvalues starts from a copy of src and overwrites it, so the source
    // stays intact for the caller. Fatal assertions cannot be used in a constructor, hence EXPECT.
    Maps(const Image<float>& src, Options with) : six(src.width(), src.height(), 6), one(src) {
        int32_t bytes = 0;
        EXPECT_EQ(QVL_OK,
                  qvliEigenValsVecsGetBufferSize_32f_C1R(src.size(), with.aperture, with.window, &bytes));
        Buffer buffer(bytes);
        EXPECT_EQ(QVL_OK,
                  qvliEigenValsVecs_32f_C1R(src.data(), src.step(), six.data(), six.step(), src.size(),
                                            with.kernelType, with.aperture, with.window, buffer));
        EXPECT_EQ(QVL_OK, qvliMinEigenVal_32f_C1R(one.data(), one.step(), one.data(), one.step(), src.size(),
                                                  with.kernelType, with.aperture, with.window, buffer));
    }
};

}  // namespace

TEST(Eigen, WithoutBorderArgumentsReplicatesAndMayRunInPlace) {
    Random random;
    Image<float> src(21, 9);
    src.randomise(random, 0, 255);
    for (const Options with : {Options{0, 3, 3}, {1, 3, 5}, {2, 5, 3}, {0, 5, 5}}) {
        const Maps maps(src, with);
        // The forms without border arguments are compared with the model for a replicated border,
        // where the value 0 plays no part.
        const std::vector<Matrix> expected = matrices(src, with, QVL_BORDER_REPLICATE, 0);
        for (int i = 0; i < 21 * 9; ++i) {
            expectEigen(expected[i], with.kernelType, &maps.six.at(i % 21, i / 21),
                        maps.one.at(i % 21, i / 21));
        }
    }
}

TEST(Eigen, BytesWithoutBorderArgumentsReplicate) {
    Random random;
    Image<uint8_t> src(21, 9);
    Image<float> six(21, 9, 6), one(21, 9);
    src.randomise(random, 0, 255);
    const Options with{0, 3, 5};
    int32_t bytes = 0;
    ASSERT_EQ(QVL_OK,
              qvliEigenValsVecsGetBufferSize_8u32f_C1R(src.size(), with.aperture, with.window, &bytes));
    Buffer buffer(bytes);
    ASSERT_EQ(QVL_OK, qvliEigenValsVecs_8u32f_C1R(src.data(), src.step(), six.data(), six.step(), src.size(),
                                                  with.kernelType, with.aperture, with.window, buffer));
    ASSERT_EQ(QVL_OK, qvliMinEigenVal_8u32f_C1R(src.data(), src.step(), one.data(), one.step(), src.size(),
                                                with.kernelType, with.aperture, with.window, buffer));
    const std::vector<Matrix> expected = matrices(src, with, QVL_BORDER_REPLICATE, 0);
    for (int i = 0; i < 21 * 9; ++i) {
        expectEigen(expected[i], with.kernelType, &six.at(i % 21, i / 21), one.at(i % 21, i / 21));
    }
}

TEST(Eigen, AxesBelongToTheirEigenvalues) {
    const int wave[] = {0, 3, 0, -3};  // its derivatives cancel over three rows, their squares do not
    Image<float> src(12, 12), turned(12, 12), flat(12, 12), edge(12, 12);
    // At (5, 5) dx is 20 * 2 * 4 = 160 throughout, while dy is 24, 0 and -24 in rows 4 to 6. So dx
    // * dy averages to exactly 0, but dy * dy to 384, about 0.015 of dx * dx and enough not to
    // count as flat.
    src.assign([&](int64_t x, int64_t y, int64_t) { return float(20 * x + wave[y % 4]); });
    turned.assign([&](int64_t x, int64_t y, int64_t) { return src.at(y, x); });
    flat.assign([](int64_t, int64_t, int64_t) { return 7.0f; });
    edge.assign([](int64_t x, int64_t, int64_t) { return x < 6 ? 0.0f : 255.0f; });

    const Maps across(src, {0, 3, 3}), down(turned, {0, 3, 3});
    // Channels 2 to 5 hold the vector of the greater eigenvalue and then that of the smaller one.
    // Transposing the image swaps the axes.
    const float xFirst[] = {1, 0, 0, 1}, yFirst[] = {0, 1, 1, 0};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(xFirst[i], across.six.at(5, 5, 2 + i));
        EXPECT_EQ(yFirst[i], down.six.at(5, 5, 2 + i));
    }
    // With aperture 3 the scale is 255 * 16 = 4080 once the window is averaged out.
    EXPECT_NEAR(160 * 160 / 4080.0, across.six.at(5, 5, 0), 1e-4);
    // The edge has a strong dx, with a = 170 at (5, 5), but no dy at all. It is therefore treated
    // like the constant image: even its greater eigenvalue is reported as 0.
    for (const Image<float>* image : {&flat, &edge}) {
        const Maps maps(*image, {0, 3, 3});
        for (int i = 0; i < 6; ++i) EXPECT_EQ(0, maps.six.at(5, 5, i));
        EXPECT_EQ(0, maps.one.at(5, 5));
    }
}

TEST(Eigen, NanStaysWhereItIs) {
    Random random;
    Image<float> src(20, 9), spoilt(20, 9);
    src.randomise(random, 0, 255);
    spoilt.assign([&](int64_t x, int64_t y, int64_t) { return x == 4 && y == 4 ? NAN : src.at(x, y); });
    const Maps sound(src, {0, 3, 3}), maps(spoilt, {0, 3, 3});
    for (int y = 0; y < 9; ++y) {
        for (int x = 0; x < 20; ++x) {
            // The derivative reaches one pixel and the window one more, so the NaN at (4, 4)
            // touches a square of 5 x 5 pixels.
            const bool reached = std::abs(x - 4) <= 2 && std::abs(y - 4) <= 2;
            // The two maps treat NaN differently: the greater eigenvalue becomes 0, the map of
            // smaller ones keeps NaN. Outside the square the results are exactly those of the
            // sound image.
            EXPECT_EQ(reached ? 0 : sound.six.at(x, y), maps.six.at(x, y));
            EXPECT_EQ(reached, std::isnan(maps.one.at(x, y)));
            // The first operand is needed because NaN compares unequal to everything.
            EXPECT_TRUE(reached || sound.one.at(x, y) == maps.one.at(x, y));
        }
    }
}

TEST(Eigen, ReportsItsBufferSize) {
    int32_t size = 7;
    EXPECT_EQ(QVL_OK, qvliEigenValsVecsGetBufferSize_32f_C1R({640, 480}, 3, 3, &size));
    // Float sources take 20 bytes for each pixel and byte sources 16, besides parts that do not
    // grow with the whole area. In the tall images below a row of one pixel counts as 16.
    EXPECT_EQ(54648 + 20 * 640 * 480 + 224, size);
    EXPECT_EQ(QVL_OK, qvliMinEigenValGetBufferSize_8u32f_C1R({640, 480}, 3, 3, &size));
    EXPECT_EQ(54648 + 16 * 640 * 480 + 224, size);
    EXPECT_EQ(QVL_OK, qvliMinEigenValGetBufferSize_32f_C1R({1, 10000}, 5, 3, &size));
    EXPECT_EQ(440320 + 20 * 16 * 10000 + 224, size) << "a tall image: the derivatives decide";
    EXPECT_EQ(QVL_OK, qvliEigenValsVecsGetBufferSize_8u32f_C1R({1, 10000}, 5, 3, &size));
    EXPECT_EQ(70080 + 16 * 16 * 10000 + 224, size);

    size = 7;
    // The null pointer is reported before the empty roi and the even aperture.
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliEigenValsVecsGetBufferSize_32f_C1R({0, 1}, 4, 3, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliEigenValsVecsGetBufferSize_32f_C1R({1, 1}, 4, 3, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliEigenValsVecsGetBufferSize_32f_C1R({1, 1}, 3, 4, &size));
    // 12000 * 9000 * 20 = 2160000000 bytes exceed the largest int32_t, 2147483647.
    EXPECT_EQ(QVL_ERR_SIZE, qvliEigenValsVecsGetBufferSize_32f_C1R({12000, 9000}, 3, 3, &size));
    EXPECT_EQ(7, size) << "a size that does not fit is not written";
}

TEST(Eigen, FirstFailureDecides) {
    uint8_t src[8] = {};
    float dst[64] = {};
    Buffer buffer(20000);
    // The cases drop their errors step by step to show the order of the checks: null pointer, roi,
    // steps, alignment, kernel type, aperture, window, border. Seven pixels need 7 bytes of source
    // and 7 * 6 * 4 = 168 bytes of result, so 167 is too short and 170 is no multiple of 4.
    const struct {
        float* dst;
        int srcStep, dstStep;
        QvlSize roi;
        Options with;
        QvlBorderType border;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 0, {0, 1}, {3, 4, 4}, 5, QVL_ERR_NULL_PTR},
        {dst, 0, 0, {0, 1}, {3, 4, 4}, 5, QVL_ERR_SIZE},
        {dst, 6, 171, {7, 1}, {3, 4, 4}, 5, QVL_ERR_STEP},
        {dst, 7, 167, {7, 1}, {3, 4, 4}, 5, QVL_ERR_STEP},
        {dst, 7, 170, {7, 1}, {3, 4, 4}, 5, QVL_ERR_STEP_ALIGN},
        {dst, 7, 168, {7, 1}, {3, 4, 4}, 5, QVL_ERR_BAD_ARG},
        {dst, 7, 168, {7, 1}, {-1, 4, 4}, 5, QVL_ERR_BAD_ARG},
        {dst, 7, 168, {7, 1}, {0, 4, 3}, 5, QVL_ERR_SIZE},
        {dst, 7, 168, {7, 1}, {1, 5, 3}, 5, QVL_ERR_SIZE},
        {dst, 7, 168, {7, 1}, {1, 3, 4}, 5, QVL_ERR_SIZE},
        {dst, 7, 168, {7, 1}, {1, 3, 3}, 5, QVL_ERR_BORDER},
        {dst, 7, 168, {7, 1}, {1, 3, 3}, 0xF2, QVL_ERR_BORDER},
        {dst, 7, 168, {7, 1}, {1, 3, 3}, 0x101, QVL_ERR_BORDER},
        {dst, 7, 168, {7, 1}, {1, 3, 3}, 1, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliEigenValsVecsBorder_8u32f_C1R(src, c.srcStep, c.dst, c.dstStep, c.roi,
                                                              c.with.kernelType, c.with.aperture,
                                                              c.with.window, c.border, 0, buffer));
    }
    // This map writes one float for each pixel, so a step of 7 * 4 = 28 bytes is just enough.
    EXPECT_EQ(QVL_OK, qvliMinEigenVal_8u32f_C1R(src, 7, dst, 28, {7, 1}, 0, 3, 3, buffer));
}
