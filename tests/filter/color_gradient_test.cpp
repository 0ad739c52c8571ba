/*
 * Checks the reduction of three-channel gradients to one gray channel for three pixel types and
 * three norms. Each output pixel must equal a scalar formula that copies the rounding of the type,
 * not just the ideal norm. Two more tests cover the floating-point rounding mode and the order of
 * the error checks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <limits>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

namespace {

// The norm of a pixel as its definition gives it.
template <class T>
double grayOf(double a, double b, double c, QvlNorm norm) {
    const bool real = std::is_same_v<T, float>;
    if (norm == QVL_NORM_INF) return std::max({std::fabs(a), std::fabs(b), std::fabs(c)});
    // Floats take the plain sum of magnitudes, whereas both integer types take a mean.
    if (norm == QVL_NORM_L1 && real) return std::fabs(a) + std::fabs(b) + std::fabs(c);
    // 5461 / 16384 is slightly less than a third, so three times 65535 gives 65531 and not 65535.
    if (norm == QVL_NORM_L1 && sizeof(T) == 2) return std::floor(((a + b + c) * 5461 + 8192) / 16384);
    // A sum over 3 never ends in exactly one half, so the rule for ties does not matter.
    if (norm == QVL_NORM_L1) return std::round((a + b + c) / 3);
    // The root of the mean square is taken in float, because a root in double could round to
    // another value.
    const float root = std::sqrt(float(a * a + b * b + c * c) * (1.0f / 3));
    return real ? root : std::nearbyint(root);
}

template <class T, class Call>
void expectGray(Call toGray, int low, int high) {
    Random random;
    for (const QvlNorm norm : {QVL_NORM_INF, QVL_NORM_L1, QVL_NORM_L2}) {
        for (const int width : {1, 7, 300}) {
            Image<T> src(width, 3, 3), dst(width, 3);
            src.randomise(random, low, high);
            // One pixel has the highest value in all channels, where sums and squares are largest.
            for (int c = 0; c < 3; ++c) src.at(0, 1, c) = T(high);
            ASSERT_EQ(QVL_OK, toGray(src.data(), src.step(), dst.data(), dst.step(), dst.size(), norm));
            for (int y = 0; y < 3; ++y) {
                for (int x = 0; x < width; ++x) {
                    ASSERT_EQ(grayOf<T>(src.at(x, y, 0), src.at(x, y, 1), src.at(x, y, 2), norm),
                              dst.at(x, y))
                        << "norm " << norm << " of " << +src.at(x, y, 0) << " " << +src.at(x, y, 1) << " "
                        << +src.at(x, y, 2);
                }
            }
        }
    }
}

}  // namespace

TEST(ColorGradient, EveryTypeAndNorm) {
    expectGray<uint8_t>(qvliGradientColorToGray_8u_C3C1R, 0, 255);
    expectGray<uint16_t>(qvliGradientColorToGray_16u_C3C1R, 0, 65535);
    expectGray<float>(qvliGradientColorToGray_32f_C3C1R, -2000, 2000);
}

// The mean square is 1400 / 3, its root 21.6. Rounding down would give 21, so 22 shows that the
// caller's mode is not used, and the mode must still be set after the call.
TEST(ColorGradient, RootsAreRoundedToNearestInEveryMode) {
    const uint8_t pixel[] = {10, 20, 30};  // 21.6
    uint8_t gray = 0;
    std::fesetround(FE_DOWNWARD);
    // EXPECT lets the test go on after a failure, so the rounding mode is restored for the tests
    // that follow.
    EXPECT_EQ(QVL_OK, qvliGradientColorToGray_8u_C3C1R(pixel, 3, &gray, 1, {1, 1}, QVL_NORM_L2));
    EXPECT_EQ(FE_DOWNWARD, std::fegetround());
    std::fesetround(FE_TONEAREST);
    EXPECT_EQ(22, gray);
}

TEST(ColorGradient, FirstFailureDecides) {
    uint16_t p[16] = {};
    // Two pixels need 12 source and 4 destination bytes. Both steps are checked for length before
    // the odd 13 is refused, and the norm comes last. The final row is valid and writes into its
    // own source.
    const struct {
        uint16_t* dst;
        int srcStep, dstStep;
        QvlSize roi;
        QvlNorm norm;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, 0, {1, 0}, 3, QVL_ERR_NULL_PTR}, {p, 0, 0, {1, 0}, 3, QVL_ERR_SIZE},
        {p, 11, 5, {2, 1}, 3, QVL_ERR_STEP},          {p, 13, 3, {2, 1}, 3, QVL_ERR_STEP},
        {p, 13, 4, {2, 1}, 3, QVL_ERR_STEP_ALIGN},    {p, 12, 4, {2, 1}, 3, QVL_ERR_BAD_ARG},
        {p, 12, 4, {2, 1}, -1, QVL_ERR_BAD_ARG},      {p, 12, 4, {2, 1}, 2, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliGradientColorToGray_16u_C3C1R(p, c.srcStep, c.dst, c.dstStep, c.roi, c.norm));
    }
}
