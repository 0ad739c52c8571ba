#include "qvlcv/color_gradient.h"

#include <cmath>

#include "core/check.h"
#include "core/float_control.h"
#include "image/view.h"
#include "vector/convert.h"
#include "vector/math.h"

namespace qvl {
namespace {

template <class T>
void infinityNorms(const T* src, T* dst, int64_t n) {
    const auto magnitude = [](T v) { return std::same_as<T, float> ? static_cast<T>(std::fabs(v)) : v; };
    for (int64_t x = 0; x < n; ++x) {
        const T a = magnitude(src[3 * x]), b = magnitude(src[3 * x + 1]), c = magnitude(src[3 * x + 2]);
        const T ab = a > b ? a : b;
        dst[x] = ab > c ? ab : c;
    }
}

// Integer pixels give the mean of their channels, by a fixed-point third, so that it fits; floats give the
// sum.
uint8_t l1Norm(uint8_t a, uint8_t b, uint8_t c) { return ((a + b + c) * 1365u + 2048) >> 12; }
uint16_t l1Norm(uint16_t a, uint16_t b, uint16_t c) { return ((a + b + c) * 5461u + 8192) >> 14; }
float l1Norm(float a, float b, float c) { return (std::fabs(a) + std::fabs(b)) + std::fabs(c); }

template <class T>
void l1Norms(const T* src, T* dst, int64_t n) {
    for (int64_t x = 0; x < n; ++x) dst[x] = l1Norm(src[3 * x], src[3 * x + 1], src[3 * x + 2]);
}

// The root of the mean square of the channels. The roots are taken in the same loop as the squares, where
// their latency is hidden; a separate pass of vecSqrt takes a quarter longer. Not inlined, so that the
// compiler cannot move the arithmetic out of the scope of the rounding mode.
template <class T>
[[gnu::noinline]] void l2Norms(const T* src, T* dst, int64_t n) {
    // Holds the sum of three squared integers exactly.
    using Square = std::conditional_t<std::same_as<T, uint16_t>, double, float>;
    constexpr int64_t blockSize = 256;
    float block[blockSize];
    for (; n > 0; n -= blockSize, src += 3 * blockSize, dst += blockSize) {
        const int64_t count = std::min(n, blockSize);
        for (int64_t x = 0; x < count; ++x) {
            const Square a = src[3 * x], b = src[3 * x + 1], c = src[3 * x + 2];
            block[x] = mathSqrt(static_cast<float>((a * a + b * b) + c * c) * (1.0f / 3));
        }
        if constexpr (std::same_as<T, float>) {
            std::copy_n(block, count, dst);
        } else {
            vecConvertRound(block, dst, count, QVL_RND_NEAR, 0);
        }
    }
}

template <class T>
QvlStatus toGray(View<const T> src, View<T> dst, Size roi, QvlNorm norm) {
    Check check;
    check.notNull(src.data, dst.data);
    check.size(roi);
    check.steps(roi.width, 3 * sizeof(T), src.step);
    check.steps(roi.width, sizeof(T), dst.step);
    check.aligned(sizeof(T), src.step, dst.step);
    check.require(norm >= QVL_NORM_INF && norm <= QVL_NORM_L2, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    const auto eachRow = [&](auto convert) {
        for (int64_t y = 0; y < roi.height; ++y) convert(src.row(y), dst.row(y), roi.width);
    };
    if (norm == QVL_NORM_INF) eachRow(infinityNorms<T>);
    if (norm == QVL_NORM_L1) eachRow(l1Norms<T>);
    if (norm == QVL_NORM_L2) {
        const RoundToNearest rounding;
        eachRow(l2Norms<T>);
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define TO_GRAY(name, T)                                                                                  \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roi, QvlNorm norm) { \
        return toGray<T>({pSrc, srcStep}, {pDst, dstStep}, roi, norm);                                    \
    }
TO_GRAY(qvliGradientColorToGray_8u_C3C1R, uint8_t)
TO_GRAY(qvliGradientColorToGray_16u_C3C1R, uint16_t)
TO_GRAY(qvliGradientColorToGray_32f_C3C1R, float)
