#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "qvlcv.h"
#include "support/correlate.h"

using namespace qvl::test;

namespace {

struct Options {
    int kernelType, aperture, window;
};

// The scaled matrix of a pixel: dx * dx, dx * dy and dy * dy, averaged.
struct Matrix {
    double a, b, c;
};

// The matrices of an image as their definition gives them, in double precision.
template <class Src>
std::vector<Matrix> matrices(const Image<Src>& src, Options with, QvlBorderType code, double value) {
    const bool scharr = with.kernelType == 1;
    const std::vector<int> difference =
        with.aperture == 3 ? std::vector{-1, 0, 1} : std::vector{-1, -2, 0, 2, 1};
    const std::vector<int> smooth = scharr               ? std::vector{3, 10, 3}
                                    : with.aperture == 3 ? std::vector{1, 2, 1}
                                                         : std::vector{1, 4, 6, 4, 1};
    Image<double> products(src.width(), src.height(), 3);
    products.assign([&](int64_t x, int64_t y, int64_t c) {
        const auto derivative = [&](auto tap) {
            return correlate(src, x, y, 0, with.aperture, with.aperture, tap, {code, value, false, false});
        };
        const double dx = derivative([&](int i, int j) { return difference[i] * smooth[j]; });
        const double dy = derivative([&](int i, int j) { return smooth[i] * difference[j]; });
        return c == 0 ? dx * dx : c == 1 ? dx * dy : dy * dy;
    });
    const double area = with.window * with.window * 255 * (with.aperture == 3 ? 16 : 256);
    const QvlBorderType kind = code & 15 ? code & 15 : QVL_BORDER_MIRROR;
    std::vector<Matrix> result;
    for (int64_t y = 0; y < src.height(); ++y) {
        for (int64_t x = 0; x < src.width(); ++x) {
            const auto mean = [&](int c) {
                const double constant = c == 1 && with.kernelType == 0 ? -value : value;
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
    const double root = std::hypot(m.a - m.c, 2 * m.b), most = (m.a + m.c + root) / 2;
    const double values[] = {most, (m.a + m.c - root) / 2};
    const double rounding = 2e-6 * std::max(most, 1e-6);
    ASSERT_NEAR(values[1], least, rounding);

    // What decides about the form of the result may round to either side.
    const double greater = std::max(m.a, m.c), threshold = greater * 0.001,
                 determinant = m.a * m.c - m.b * m.b;
    const double margins[] = {std::min(m.a, m.c) - threshold, (determinant - threshold) / (greater + 1),
                              std::fabs(m.b) - threshold};
    for (const double margin : margins) {
        if (greater > 0 && std::fabs(margin) < 1e-5 * greater) return;
    }
    const bool flat = greater == 0 || margins[0] < 0 || margins[1] < 0;
    for (int i = 0; i < 2; ++i) {
        double x = 0, y = 0;
        if (!flat && margins[2] < 0) {
            x = (m.a > m.c) == (i == 0), y = 1 - x;
        } else if (!flat) {
            x = kernelType == 2 ? -m.b : m.b, y = values[i] - m.a;
        }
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
    size_t turn = 0;
    Random random;
    for (const Options with :
         {Options{0, 3, 3}, {0, 3, 5}, {0, 5, 3}, {0, 5, 5}, {1, 3, 3}, {1, 3, 5}, {2, 3, 3}, {2, 5, 5}}) {
        for (const QvlSize size : {QvlSize{1, 1}, {2, 1}, {1, 4}, {3, 3}, {5, 2}, {19, 6}, {600, 2}}) {
            Image<Src> src(size.width, size.height, 1, 2);
            src.randomise(random, 0, 255);
            int32_t bytes = 0;
            ASSERT_EQ(QVL_OK, getBufferSize(size, with.aperture, with.window, &bytes));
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
