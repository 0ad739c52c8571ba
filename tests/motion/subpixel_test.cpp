/*
 * Recomputes the output of the subpixel copies sample by sample and demands equality to the last
 * bit. Formulas holds the arithmetic, which expectShifts applies to copies that lie wholly inside
 * the source. For windows that may leave the source, expectWindow first asks Place which samples
 * are valid, then picks the formula for the inside, an edge or a corner. Because the comparison is
 * exact, the order of the float operations is part of the expectation: an equivalent rearrangement
 * can make the tests fail.
 */
#include "motion/subpixel.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

// The formulas for one sample, from the pixels top left, top right, bottom left, bottom right.
template <class Src, class Dst>
struct Formulas {
    static constexpr bool isQ14 = sizeof(Src) == 1 && std::is_integral_v<Dst>;
    float fx, fy;
    int scaleFactor;

    Dst between4(Src a, Src b, Src c, Src d, bool ratioForm = false) const {
        if constexpr (isQ14) {
            const int x = q14(fx), y = q14(fy);
            // The weights belong to a, c, b and d in that order. Each product is cut down to 14
            // bits and gets 1 added, so the sum is 1 to 4 too high, and the largest weight gives
            // up the excess. With x = y = 0 they are 16385, 1, 1, 1 and end as 16381, 1, 1, 1.
            // Among equals max_element takes the first: at half and half, a ends with 4093 and the
            // others with 4097.
            std::array w{(16384 - y) * (16384 - x), (16384 - x) * y, (16384 - y) * x, x * y};
            for (int& weight : w) weight = (weight + 16384) >> 14;
            *std::max_element(w.begin(), w.end()) -= w[0] + w[1] + w[2] + w[3] - 16384;
            return scaled(w[0] * a + w[1] * c + w[2] * b + w[3] * d);
        }
        // The ratio form gets the upper row by scaling the lower weights by (1 - fy) / fy. The
        // value is the same apart from rounding, but fy must not be 0.
        const auto lower = [&](float left, float right) { return (1 - fx) * fy * left + fx * fy * right; };
        const float upper =
            ratioForm ? (1 - fy) / fy * lower(a, b) : (1 - fy) * (1 - fx) * a + (1 - fy) * fx * b;
        return rounded(upper + lower(c, d));
    }
    // Interpolation along a single axis. Fixed-point results ignore `truncated`, which matters for
    // float arithmetic with an integer destination.
    Dst between2(Src a, Src b, float f, bool truncated) const {
        if constexpr (isQ14) return scaled((16384 - q14(f)) * a + q14(f) * b);
        const float value = (1 - f) * a + f * b;
        return truncated ? Dst(value) : rounded(value);
    }

    // Rounds to the nearest unit: 0.3 gives 4915. A slightly negative fraction, which Place can
    // produce, becomes 0.
    static int q14(float f) { return std::max(0, int(f * 16384 + 0.5f)); }
    // Removes the 14 fraction bits and divides by 2 to the scale factor, rounding halves up. The
    // clamp keeps the subtraction from overflowing at INT_MIN. A byte of 255 at factor -8 gives
    // 65280, while at -9 it would be 130560 and saturates at 65535.
    Dst scaled(int sum) const {
        return Dst(
            std::min(65535.0, std::floor(std::ldexp(sum, -14 - std::clamp(scaleFactor, -99, 99)) + 0.5)));
    }
    static Dst rounded(float value) {
        return Dst(std::is_integral_v<Dst> ? std::clamp(std::nearbyint(value), 0.0f, 65535.0f) : value);
    }
};

// Noise with stretches of the highest value.
template <class T>
Image<T> noise(int width, int height) {
    // Columns 0, 1, 11, 12 and so on hold the highest value, so pairs of neighbours take the
    // interpolation to its upper limit.
    Random random;
    const int most = sizeof(T) == 1 ? 255 : 65535;
    return Image<T>(width, height).assign([&](int64_t x, int64_t, int64_t) {
        return T(x % 11 < 2 ? most : random(0, most));
    });
}

using UsesRatio = bool (*)(int width, int height);
// These tell from the size of a copy whether its odd rows follow the ratio form.
constexpr UsesRatio never = [](int, int) { return false; };
constexpr UsesRatio upTo64 = [](int width, int height) { return width <= 64 && height <= 64; };

template <class Src, class Dst, class Call, class... Scale>
void expectShifts(Call copy, QvlPoint32f least, UsesRatio usesRatio, Scale... scaleFactor) {
    // Sizes on both sides of 64, of 128 and of 4 rows, where the choice between the two forms
    // changes.
    const QvlSize sizes[] = {{1, 1},   {3, 2},   {4, 1},   {7, 2},   {8, 3},   {21, 4},  {64, 64},
                             {65, 64}, {64, 65}, {128, 3}, {128, 5}, {129, 2}, {129, 5}, {1025, 3}};
    const QvlPoint32f shifts[] = {{0, 0},           {3.25f, -0.75f}, {0.5f, 0.5f},
                                  {0.5f, 0.8f},     {0.9f, 0.5f},    {0.713f, 0.291f},
                                  {-1e-9f, -1e-9f}, {NAN, 0.3f},     {-3e9f, INFINITY}};
    // The whole part of a shift does not move the source, and a shift that is not finite counts as
    // 0. For -1e-9 the difference rounds to 1 in float, which puts the full weight on the right or
    // lower pixel.
    const auto fraction = [](float shift) { return std::isfinite(shift) ? shift - std::floor(shift) : 0; };
    for (const QvlSize size : sizes) {
        const Image<Src> src = noise<Src>(size.width + 1, size.height + 1);
        Image<Dst> dst(size.width, size.height);
        for (const QvlPoint32f shift : shifts) {
            ASSERT_EQ(QVL_OK, copy(src.data(), src.step(), dst.data(), dst.step(), size, shift.x, shift.y,
                                   scaleFactor...));
            // Fractions below `least` are raised to it, which also keeps the ratio form from
            // dividing by 0. Copies without a scale factor get 0 from the empty fold.
            const Formulas<Src, Dst> formulas{std::max(least.x, fraction(shift.x)),
                                              std::max(least.y, fraction(shift.y)), (scaleFactor + ... + 0)};
            for (int y = 0; y < size.height; ++y) {
                const bool ratio = y % 2 == 1 && usesRatio(size.width, size.height);
                for (int x = 0; x < size.width; ++x) {
                    ASSERT_EQ(formulas.between4(src.at(x, y), src.at(x + 1, y), src.at(x, y + 1),
                                                src.at(x + 1, y + 1), ratio),
                              dst.at(x, y))
                        << x << ", " << y << " of " << size.width << " x " << size.height << ", shift "
                        << shift.x << ", " << shift.y;
                }
            }
        }
    }
}

// At 8 a sample of 255 becomes 255/256 and rounds to 1, at 9 it becomes 255/512 and rounds to 0.
constexpr int scaleFactors[] = {INT_MIN, -15, -14, -13, -9, -8, -7, -6, 0, 1, 8, 9, 17, 18, INT_MAX};

TEST(CopySubpix, EqualsItsFormulas) {
    expectShifts<uint8_t, uint8_t>(qvliCopySubpix_8u_C1R, {}, never);
    expectShifts<uint16_t, uint16_t>(qvliCopySubpix_16u_C1R, {}, never);
    expectShifts<uint8_t, float>(qvliCopySubpix_8u32f_C1R, {1e-6f, 1e-9f},
                                 [](int w, int h) { return w > 128 || h >= 4; });
    expectShifts<uint16_t, float>(qvliCopySubpix_16u32f_C1R, {1e-6f, 1e-9f},
                                  [](int w, int h) { return w <= 128 && h >= 4; });
    expectShifts<float, float>(qvliCopySubpix_32f_C1R, {1e-6f, 1e-6f}, upTo64);
    for (const int scaleFactor : scaleFactors) {
        SCOPED_TRACE(scaleFactor);
        expectShifts<uint8_t, uint16_t>(qvliCopySubpix_8u16u_C1R_Sfs, {}, never, scaleFactor);
    }
}

// One axis of a window, sample by sample.
struct Place {
    // Sample i reads source pixels origin + i and the next one, and is valid from first to last,
    // where both exist. Centre 0 with length 11 and source 15 gives origin -5 and the range 5 to
    // 10. A source of one pixel gives last = first - 1, an empty range.
    int origin, srcLength, first = 0, last = -1;
    float fraction;

    Place(float centre, int length, int source) : srcLength(source) {
        const float start = centre - (length - 1) * 0.5f;
        // Adding the length before the cast makes truncation act as a floor for moderately
        // negative starts: -4.5 with length 11 gives 6 - 11 = -5 and a fraction of 0.5.
        origin = int(length + start) - length;
        // Can be negative if the sum above rounds up in float. Centre 2046.9999 with length 21
        // starts just below 2037, the sum becomes 2058, and the origin is 2037.
        fraction = start - origin;
        for (int i = 0; i < length; ++i) {
            first += origin + i < 0;
            last += origin + i + 1 < srcLength;
        }
    }
    bool isValid(int i) const { return i >= first && i <= last; }
    int source(int i) const { return std::clamp(origin + i, 0, srcLength - 1); }
};

// What the tracker's copy does differently.
struct ValidRangeOnly {
    float leastFy;
    UsesRatio usesRatio;
};

template <class Src, class Dst, class Call, class... Scale>
void expectWindow(Call copy, const ValidRangeOnly* validOnly, const Image<Src>& src, QvlSize size,
                  QvlPoint32f centre, Scale... scaleFactor) {
    // Marks samples that the tracker's form must leave alone.
    constexpr Dst untouched = 77;
    Image<Dst> dst(size.width, size.height);
    dst.assign([&](auto...) { return untouched; });
    QvlPoint min{}, max{};
    ASSERT_EQ(QVL_OK, copy(src.data(), src.step(), src.size(), dst.data(), dst.step(), size, centre, &min,
                           &max, scaleFactor...));
    const Place px(centre.x, size.width, src.width()), py(centre.y, size.height, src.height());
    ASSERT_EQ((std::array{px.first, py.first, px.last, py.last}), (std::array{min.x, min.y, max.x, max.y}));

    const Formulas<Src, Dst> formulas{px.fraction,
                                      validOnly ? std::max(py.fraction, validOnly->leastFy) : py.fraction,
                                      (scaleFactor + ... + 0)};
    // The size of the valid range decides here, not that of the window, and the odd rows are
    // counted from the first valid one.
    const bool ratio = validOnly && validOnly->usesRatio(max.x - min.x + 1, max.y - min.y + 1);
    const auto expected = [&](int x, int y) -> Dst {
        const auto at = [&](int right, int down) {
            return src.at(px.source(x + right), py.source(y + down));
        };
        if (px.isValid(x) && py.isValid(y))
            return formulas.between4(at(0, 0), at(1, 0), at(0, 1), at(1, 1), ratio && (y - min.y) % 2 == 1);
        if (validOnly) return untouched;
        // Left or right of the valid range the edge column repeats and rows are still
        // interpolated, with rounding. Above or below it columns are interpolated with truncation,
        // and a corner gets fraction 0, a plain copy of the nearest pixel.
        if (py.isValid(y)) return formulas.between2(at(0, 0), at(0, 1), py.fraction, false);
        return formulas.between2(at(0, 0), at(1, 0), px.isValid(x) ? px.fraction : 0, true);
    };
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            ASSERT_EQ(expected(x, y), dst.at(x, y))
                << x << ", " << y << " around " << centre.x << ", " << centre.y;
        }
    }
}

template <class Src, class Dst, class Call, class... Scale>
void expectWindows(Call copy, const ValidRangeOnly* validOnly, Scale... scaleFactor) {
    // The window is 11 x 4, so one centre lands differently on the two axes: 7 starts at 2 along x
    // but at 5.5 along y.
    const float centres[] = {-30, -6.3f, -5, 0, 1.7f, 7, 7.6f, 12.25f, 18.5f, 19, 40};
    for (const QvlSize srcSize : {QvlSize{15, 14}, QvlSize{3, 2}, QvlSize{1, 1}}) {
        const Image<Src> src = noise<Src>(srcSize.width, srcSize.height);
        for (const float x : centres) {
            for (const float y : centres) {
                // A failed ASSERT leaves just the helper, so this macro is needed to end the loops
                // as well. The extra parentheses protect the commas of the template arguments.
                ASSERT_NO_FATAL_FAILURE(
                    (expectWindow<Src, Dst>(copy, validOnly, src, {11, 4}, {x, y}, scaleFactor...)));
            }
        }
    }
    // 64 and 65 valid columns of a wider window.
    for (const int width : {65, 66})
        expectWindow<Src, Dst>(copy, validOnly, noise<Src>(width, 9), {71, 5}, {32.3f, 4.3f}, scaleFactor...);
    // The origin of these windows is rounded up, which makes the fraction negative.
    expectWindow<Src, Dst>(copy, validOnly, noise<Src>(2060, 4), {21, 2}, {2046.9999f, 1.8f}, scaleFactor...);
    expectWindow<Src, Dst>(copy, validOnly, noise<Src>(4, 2060), {2, 21}, {1.8f, 2046.9999f}, scaleFactor...);
}

TEST(CopySubpixIntersect, EqualsItsFormulas) {
    expectWindows<uint8_t, uint8_t>(qvliCopySubpixIntersect_8u_C1R, nullptr);
    expectWindows<uint8_t, float>(qvliCopySubpixIntersect_8u32f_C1R, nullptr);
    expectWindows<uint16_t, uint16_t>(qvliCopySubpixIntersect_16u_C1R, nullptr);
    expectWindows<uint16_t, float>(qvliCopySubpixIntersect_16u32f_C1R, nullptr);
    expectWindows<float, float>(qvliCopySubpixIntersect_32f_C1R, nullptr);
    for (const int scaleFactor : scaleFactors) {
        SCOPED_TRACE(scaleFactor);
        expectWindows<uint8_t, uint16_t>(qvliCopySubpixIntersect_8u16u_C1R_Sfs, nullptr, scaleFactor);
    }
}

TEST(CopySubpixIntersect, TheTrackersFormWritesTheValidRangeOnly) {
    const auto copy = []<class Src, class Dst>(const Src* src, int srcStep, QvlSize srcRoi, Dst* dst,
                                               int dstStep, auto... rest) {
        return qvl::optFlowCopySubpixIntersect<Src, Dst>({src, srcStep}, srcRoi, {dst, dstStep}, rest...);
    };
    // The factor of -7 turns a byte of 255 into 32640.
    const ValidRangeOnly bytes{0, never}, words{1e-9f, never}, floats{1e-6f, upTo64};
    expectWindows<uint8_t, uint16_t>(copy, &bytes, -7);
    expectWindows<uint16_t, float>(copy, &words);
    expectWindows<float, float>(copy, &floats);
}

TEST(CopySubpixIntersect, HugeCentresLieOutside) {
    const Image<uint8_t> src = noise<uint8_t>(6, 4);
    Image<uint8_t> dst(3, 1);
    for (const float x : {NAN, -INFINITY, -3e9f, 3e9f, 1e30f, INFINITY}) {
        QvlPoint min, max;
        ASSERT_EQ(QVL_OK, qvliCopySubpixIntersect_8u_C1R(src.data(), src.step(), src.size(), dst.data(),
                                                         dst.step(), dst.size(), {x, 2}, &min, &max));
        // NaN compares false and is expected on the left, like the negative centres. The valid
        // range is empty on either side, and the samples repeat the nearest edge pixel of row 2.
        EXPECT_EQ(x > 0 ? 0 : 3, min.x);
        EXPECT_EQ(min.x - 1, max.x);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(src.at(x > 0 ? 5 : 0, 2), dst.at(i, 0)) << x;
    }
}

TEST(CopySubpix, FirstFailureDecides) {
    uint16_t src[16] = {};
    float dst[16];
    QvlPoint range;
    // A row takes 6 bytes of source and 12 of destination. Steps of 5 and 8 are too short; 7 and
    // 14 are long enough but not multiples of 2 and 4.
    const struct {
        float* dst;
        QvlSize roi;
        int srcStep, dstStep;
        QvlStatus status;
    } cases[] = {
        {nullptr, {0, 1}, 5, 12, QVL_ERR_NULL_PTR},
        {dst, {3, 0}, 5, 12, QVL_ERR_SIZE},
        {dst, {3, 1}, 5, 12, QVL_ERR_STEP},
        {dst, {3, 1}, 7, 8, QVL_ERR_STEP},
        {dst, {3, 1}, 7, 12, QVL_ERR_STEP_ALIGN},
        {dst, {3, 1}, 6, 14, QVL_ERR_STEP_ALIGN},
        {dst, {3, 1}, 6, 12, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliCopySubpix_16u32f_C1R(src, c.srcStep, c.dst, c.dstStep, c.roi, 0, 0));
        EXPECT_EQ(c.status, qvliCopySubpixIntersect_16u32f_C1R(src, c.srcStep, {3, 1}, c.dst, c.dstStep,
                                                               c.roi, {}, &range, &range));
    }
    // A null range pointer is reported before the empty source ROI, and that in turn before the
    // short destination step.
    EXPECT_EQ(QVL_ERR_NULL_PTR,
              qvliCopySubpixIntersect_16u32f_C1R(src, 6, {0, 1}, dst, 12, {3, 1}, {}, &range, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE,
              qvliCopySubpixIntersect_16u32f_C1R(src, 6, {0, 1}, dst, 1, {3, 1}, {}, &range, &range));
}
