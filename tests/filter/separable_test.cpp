#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "qvlcv.h"
#include "support/correlate.h"

using namespace qvl::test;

namespace {

struct Kernel {
    int width, height, divisor;
};

// A spec of exactly the reported size with small whole taps, so that every sum is exact.
template <class Tap>
struct Spec {
    std::vector<Tap> row, column;
    QvlSize size;
    int divisor;
    Buffer memory;

    Spec(Kernel k, int channels, QvlDataType dataType, Random& random)
        : size{k.width, k.height}, divisor(std::is_same_v<Tap, float> ? 1 : k.divisor), memory(bytes(size, channels)) {
        for (int i = 0; i < k.width; ++i) row.push_back(static_cast<Tap>(random(-3, 4)));
        for (int i = 0; i < k.height; ++i) column.push_back(static_cast<Tap>(random(-3, 4)));
        if constexpr (std::is_same_v<Tap, float>) {
            EXPECT_EQ(QVL_OK, qvliFilterSeparableInit_32f(row.data(), column.data(), size, dataType, channels, *this));
        } else {
            EXPECT_EQ(QVL_OK, qvliFilterSeparableInit_16s(row.data(), column.data(), size, divisor, 0, dataType,
                                                          channels, *this));
        }
    }
    operator QvlSeparableSpec*() { return memory; }

    static constexpr QvlDataType type = std::is_same_v<Tap, float> ? QVL_32F : QVL_16S;
    static int32_t bytes(QvlSize size, int channels) {
        int32_t n = 0;
        EXPECT_EQ(QVL_OK, qvliFilterSeparableGetSpecSize(size, type, channels, &n));
        return n;
    }
};

// The size of an image for the 32-bit and the _L exports.
struct Roi : QvlSize {
    operator QvlSizeL() const { return {width, height}; }
};

// Runs a filter on an image of `size` with every border code and compares with the definition.
template <class Dst, int C, class Tap, class Src, class Filter>
void expectCorrelation(Filter filter, Spec<Tap>& spec, Roi size, const Image<Src>& src, const Src* value) {
    int32_t bytes = 0;
    ASSERT_EQ(QVL_OK, qvliFilterSeparableGetBufferSize(size, spec.size, QVL_8U, spec.type, C, &bytes));
    for (const QvlBorderType code : filterBorders()) {
        // Reflected from a single column, an even kernel reaches beyond the pixels that it may read.
        if (size.width == 1 && spec.size.width % 2 == 0 && (code & 0xCF) == 0x43) continue;
        Buffer buffer(bytes);
        Image<Dst> dst(size.width, size.height, C);
        const auto run = [&](auto borderValue) {
            return filter(src.data(), src.step(), dst.data(), dst.step(), size, code, borderValue, spec, buffer);
        };
        if constexpr (C == 1) {
            ASSERT_EQ(QVL_OK, run(*value));
        } else {
            ASSERT_EQ(QVL_OK, run(value));
        }
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                for (int c = 0; c < C; ++c) {
                    const auto tap = [&](int i, int j) { return double(spec.row[i]) * spec.column[j]; };
                    double expected = correlate(src, x, y, c, spec.size.width, spec.size.height, tap,
                                                {code, double(value[c]), false});
                    expected /= double(spec.divisor) * spec.divisor;
                    if constexpr (!std::is_same_v<Dst, float>) {
                        using Range = std::numeric_limits<Dst>;
                        expected = std::trunc(std::clamp<double>(expected, Range::min(), Range::max()));
                    }
                    ASSERT_EQ(expected, dst.at(x, y, c))
                        << spec.size.width << " + " << spec.size.height << " taps, " << size.width << " x "
                        << size.height << ", border " << code << ", at " << x << ", " << y;
                }
            }
        }
    }
}

template <class Tap, class Src, class Dst, int C, class Filter>
void expectCorrelations(Filter filter, QvlDataType dataType) {
    Random random(C);
    const Src value[] = {3, 4, 5, 6};
    for (const Kernel kernel : {Kernel{1, 1, 2}, {3, 3, 4}, {5, 5, -2}, {2, 4, 1}, {4, 2, 2}, {1, 9, 4}, {9, 7, 8}}) {
        Spec<Tap> spec(kernel, C, dataType, random);
        for (const Roi size : {Roi{1, 1}, {2, 3}, {5, 2}, {11, 9}, {40, 6}}) {
            Image<Src> src(size.width, size.height, C, 5);
            src.randomise(random, std::is_unsigned_v<Src> ? 0 : -20, 40);
            expectCorrelation<Dst, C>(filter, spec, size, src, value);
            if (testing::Test::HasFatalFailure()) return;
        }
    }
}

}  // namespace

TEST(Separable, CorrelatesEveryTypeBorderAndKernel) {
    expectCorrelations<int16_t, uint8_t, uint8_t, 1>(qvliFilterSeparable_8u_C1R, QVL_8U);
    expectCorrelations<int16_t, uint8_t, uint8_t, 3>(qvliFilterSeparable_8u_C3R_L, QVL_8U);
    expectCorrelations<int16_t, uint8_t, uint8_t, 4>(qvliFilterSeparable_8u_C4R, QVL_8U);
    expectCorrelations<int16_t, uint8_t, int16_t, 1>(qvliFilterSeparable_8u16s_C1R_L, QVL_8U);
    expectCorrelations<int16_t, uint8_t, int16_t, 3>(qvliFilterSeparable_8u16s_C3R, QVL_8U);
    expectCorrelations<int16_t, uint8_t, int16_t, 4>(qvliFilterSeparable_8u16s_C4R_L, QVL_8U);
    expectCorrelations<int16_t, int16_t, int16_t, 1>(qvliFilterSeparable_16s_C1R, QVL_16S);
    expectCorrelations<int16_t, int16_t, int16_t, 3>(qvliFilterSeparable_16s_C3R_L, QVL_16S);
    expectCorrelations<int16_t, int16_t, int16_t, 4>(qvliFilterSeparable_16s_C4R, QVL_16S);
    expectCorrelations<float, uint16_t, uint16_t, 1>(qvliFilterSeparable_16u_C1R_L, QVL_16U);
    expectCorrelations<float, uint16_t, uint16_t, 3>(qvliFilterSeparable_16u_C3R, QVL_16U);
    expectCorrelations<float, uint16_t, uint16_t, 4>(qvliFilterSeparable_16u_C4R_L, QVL_16U);
    expectCorrelations<float, float, float, 1>(qvliFilterSeparable_32f_C1R, QVL_32F);
    expectCorrelations<float, float, float, 3>(qvliFilterSeparable_32f_C3R_L, QVL_32F);
    expectCorrelations<float, float, float, 4>(qvliFilterSeparable_32f_C4R, QVL_32F);
}
