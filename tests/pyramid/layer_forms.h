// What the tests of both layer operations share.
#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <type_traits>
#include <vector>

#include "qvlcv.h"
#include "support/border.h"
#include "support/image.h"

namespace qvl::test {

// One pixel type, channel count and width of sizes. LAYER_FORM adds its three exports.
template <class Element, int C, class SizeType>
struct LayerForm {
    using T = Element;
    using Roi = SizeType;
    using Int = decltype(Roi::width);
    static constexpr bool isFloat = std::is_same_v<T, float>, is8u = sizeof(T) == 1;
    using Tap = std::conditional_t<isFloat, float, int16_t>;
    static constexpr int channels = C;

    static Roi roi(QvlSize size) { return {size.width, size.height}; }

    // Floats get fractions, so that the order of a sum shows.
    static Image<T> noise(QvlSize size, Random& random, int64_t margin = 0) {
        Image<T> image(size.width, size.height, C, margin);
        image.assign([&](int64_t, int64_t, int64_t) {
            return isFloat ? static_cast<T>(random(-9000, 9000) / 7.0f)
                           : static_cast<T>(random(0, is8u ? 255 : 65535));
        });
        return image;
    }
};

#define LAYER_FORM(Form, Op, name, T, channels, Roi)                 \
    struct Form : LayerForm<T, channels, Roi> {                      \
        static inline const auto getSize = qvli##Op##GetSize_##name; \
        static inline const auto init = qvli##Op##Init_##name;       \
        static inline const auto run = qvli##Op##_##name;            \
    }
#define LAYER_FORMS(Op)                                        \
    LAYER_FORM(Form8uC1, Op, 8u_C1R, uint8_t, 1, QvlSize);     \
    LAYER_FORM(Form8uC3, Op, 8u_C3R, uint8_t, 3, QvlSize);     \
    LAYER_FORM(Form16uC1, Op, 16u_C1R, uint16_t, 1, QvlSize);  \
    LAYER_FORM(Form16uC3, Op, 16u_C3R, uint16_t, 3, QvlSize);  \
    LAYER_FORM(Form32fC1, Op, 32f_C1R, float, 1, QvlSize);     \
    LAYER_FORM(Form32fC3, Op, 32f_C3R, float, 3, QvlSize);     \
    LAYER_FORM(Form32fC1L, Op, 32f_C1R_L, float, 1, QvlSizeL); \
    using Forms = testing::Types<Form8uC1, Form8uC3, Form16uC1, Form16uC3, Form32fC1, Form32fC3, Form32fC1L>

using Kernel = std::vector<int>;

// Smoothing kernels of each length that has its own code, with sums that are and are not powers of two; then
// sharpening ones, the second with taps beyond 16 bits once normalised; one with zeros at its ends; a zero
// sum.
inline const std::vector<Kernel> kernels = {{1, 2, 1},
                                            {3, 7, 3},
                                            {1, 4, 6, 4, 1},
                                            {2, 8, 12, 8, 2},
                                            {7, 31, 53, 31, 7},
                                            {807, 1499, 2003, 3001, 2003, 1499, 807},
                                            {1, 2, 3, 5, 8, 13, 21, 13, 8, 5, 3, 2, 1},
                                            {-3, 5, 20, 5, -3},
                                            {-2, 5, -2},
                                            {-2, 1, 3, 1, -2},
                                            {0, 1, 0},
                                            {-1000, 2000, -1000}};

struct BadParameters {
    QvlSize size;
    float rate;
    int32_t taps;
    QvlStatus status;
};
inline constexpr BadParameters badParameters[] = {
    {{0, 4}, 0, 0, QVL_ERR_SIZE},          {{4, -1}, 0, 0, QVL_ERR_SIZE},     {{4, 4}, 1, 3, QVL_ERR_BAD_ARG},
    {{4, 4}, 10.001f, 3, QVL_ERR_BAD_ARG}, {{4, 4}, NAN, 3, QVL_ERR_BAD_ARG}, {{4, 4}, 2, 1, QVL_ERR_BAD_ARG},
    {{4, 4}, 2, 4, QVL_ERR_BAD_ARG}};

inline int64_t mirrored(int64_t p, int64_t length) {
    return *borderSource(p, length, QVL_BORDER_MIRROR, false, false);
}

inline std::string describe(QvlSize size, float rate, const Kernel& kernel) {
    return testing::PrintToString(std::tuple(size.width, size.height, rate, kernel));
}

// Rows of elements, as a reference computes them.
using Plane = std::vector<std::vector<double>>;

template <class T>
testing::AssertionResult equals(const Plane& expected, const Image<T>& image) {
    for (int64_t y = 0; y < image.height(); ++y) {
        for (int64_t e = 0; e < image.width() * image.channels(); ++e) {
            if (expected[y][e] != image.at(0, y, e)) {
                return testing::AssertionFailure() << "row " << y << ", element " << e << ": "
                                                   << +image.at(0, y, e) << " instead of " << expected[y][e];
            }
        }
    }
    return testing::AssertionSuccess();
}

// Runs a layer on ever wider sources, from `first` on, and returns the last width before it refuses one. The
// guards of its state see a source that should have been refused. levelOf(size) is the size of the result.
template <class Form, class Layer, class LevelOf>
int32_t widestAccepted(Layer& layer, QvlSize first, LevelOf levelOf) {
    constexpr int32_t farTooWide = 1000;
    Random random;
    for (QvlSize size = first; size.width < farTooWide; ++size.width) {
        const QvlSize level = levelOf(size);
        Image<typename Form::T> dst(level.width, level.height, Form::channels);
        const QvlStatus status = layer.run(Form::noise(size, random), dst);
        if (status == QVL_OK) continue;
        EXPECT_EQ(QVL_ERR_SIZE, status);
        return size.width - 1;
    }
    ADD_FAILURE() << "no source was refused";
    return first.width;
}

// The checks of a run's images, which both operations make in the same order. `state` serves src and dst.
template <class Form, class State>
void expectImageStatuses(State* state, QvlSize srcSize, QvlSize dstSize, QvlSize wrongDstSize) {
    using T = typename Form::T;
    Image<T> src(srcSize.width, srcSize.height, Form::channels),
        dst(dstSize.width, dstSize.height, Form::channels);
    const Image<T> before = dst;
    const auto from = Form::roi(srcSize), to = Form::roi(dstSize);
    const int32_t pixel = Form::channels * sizeof(T);
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::run(nullptr, 0, {}, dst.data(), 0, {}, state));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::run(src.data(), 0, {}, nullptr, 0, {}, state));
    EXPECT_EQ(QVL_ERR_NULL_PTR, Form::run(src.data(), 0, {}, dst.data(), 0, {}, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, Form::run(src.data(), 0, {1, 0}, dst.data(), 0, to, state));
    EXPECT_EQ(QVL_ERR_STEP,
              Form::run(src.data(), srcSize.width * pixel - 1, from, dst.data(), dst.step(), to, state));
    EXPECT_EQ(QVL_ERR_STEP,
              Form::run(src.data(), src.step(), from, dst.data(), dstSize.width * pixel - 1, to, state));
    // The bytes of this row wrap to a small number in 32 bits.
    EXPECT_EQ(QVL_ERR_STEP,
              Form::run(src.data(), src.step(), {Form::channels == 3 ? 1431655766 : INT32_MAX, 1}, dst.data(),
                        dst.step(), to, state));
    if (!Form::is8u) {
        EXPECT_EQ(QVL_ERR_STEP_ALIGN,
                  Form::run(src.data(), src.step(), from, dst.data(), dst.step() + 1, {}, state));
    }
    std::vector<uint8_t> zeros(64);
    EXPECT_EQ(QVL_ERR_BAD_ARG, Form::run(src.data(), src.step(), from, dst.data(), dst.step(), {},
                                         reinterpret_cast<State*>(zeros.data())));
    EXPECT_EQ(QVL_ERR_SIZE,
              Form::run(src.data(), src.step(), from, dst.data(), dst.step(), {0, to.height}, state));
    EXPECT_EQ(QVL_ERR_SIZE, Form::run(src.data(), src.step(), from, dst.data(), dst.step(),
                                      Form::roi(wrongDstSize), state));
    EXPECT_EQ(before.at(0, 0), dst.at(0, 0));
}

}  // namespace qvl::test
