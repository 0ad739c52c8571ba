#include "qvlcv/eigen.h"

#include <array>
#include <cmath>

#include "core/check.h"
#include "core/work_buffer.h"
#include "filter/box.h"
#include "filter/derivatives.h"
#include "filter/window.h"
#include "qvlcv/fixed_filter.h"

namespace qvl {
namespace {

// A map takes the means of dx * dx, dx * dy and dy * dy, still to be scaled, and gives its results.
struct MinEigenVal {
    static constexpr int results = 1;
    static std::array<float, results> solve(float a, float b, float c, float scale, float) {
        return {((a + c) - std::sqrt((a - c) * (a - c) + (b * b) * 4)) * (scale * 0.5f)};
    }
};

struct EigenValsVecs {
    static constexpr int results = 6;
    static std::array<float, results> solve(float a, float b, float c, float scale, float sign) {
        a *= scale, b *= scale, c *= scale;
        const float root = std::sqrt((b * b) * 4 + (a - c) * (a - c));
        const float value1 = (root + (a + c)) * 0.5f, value2 = ((a + c) - root) * 0.5f;
        const float threshold = (a > c ? a : c) * 0.001f;
        if (!((a < c ? a : c) >= threshold && c * a - b * b >= threshold)) return {};
        if (std::fabs(b) < threshold) {  // the axes themselves
            const float x = a > c, y = !x;
            return {value1, value2, x, y, y, x};
        }
        const auto unit = [&](float value) {
            const float x = b * sign, y = value - a;
            const float length = std::max(std::sqrt(x * x + y * y), 0x1p-23f);
            return std::array{x / length, y / length};
        };
        const auto vector1 = unit(value1), vector2 = unit(value2);
        return {value1, value2, vector1[0], vector1[1], vector2[0], vector2[1]};
    }
};

constexpr bool isOddSize(int32_t size) { return size == 3 || size == 5; }

// sums[x] = the sum of `taps` cells around x
template <int taps>
[[gnu::noinline]] void sumRow(const float* cells, float* sums, int64_t n) {
#pragma GCC ivdep
    for (int64_t x = 0; x < n; ++x) sums[x] = Box<taps>::row([=](int step) { return cells[x + step]; });
}

// A window holds the sums of dx * dx, dx * dy and dy * dy, a plane of `pitch` floats each.
template <class Map, int taps>
[[gnu::noinline]] void solveRow(Window<float> rows, int64_t pitch, float scale, float sign, float* dst,
                                int64_t n) {
    std::array<const float*, taps> window;
    for (int j = 0; j < taps; ++j) window[j] = rows[j];
#pragma GCC ivdep
    for (int64_t x = 0; x < n; ++x) {
        const auto mean = [=](int i) {
            return Box<taps>::column([=](int step) { return window[taps / 2 + step][i * pitch + x]; });
        };
        const auto results = Map::solve(mean(0), mean(1), mean(2), scale, sign);
        for (int i = 0; i < Map::results; ++i) dst[x * Map::results + i] = results[i];
    }
}

template <class Map, int taps, class Src>
void run(View<const Src> src, View<float> dst, Size roi, int32_t kernelType, int32_t aperture, Border border,
         Src borderValue, uint8_t* pBuffer) {
    using Derivative = std::conditional_t<std::same_as<Src, float>, float, int16_t>;
    const int64_t width = roi.width, pitch = Bytes(width).roundedUp(16).count;
    WorkBuffer buffer(pBuffer);
    float* const ring = buffer.take<float>(3 * pitch * taps);
    float* const products = buffer.take<float>(3 * pitch);
    Derivative* const dx = buffer.take<Derivative>(pitch);
    Derivative* const dy = buffer.take<Derivative>(pitch);
    float* const ends = buffer.take<float>(2 * (taps - 1));

    const auto differentiate = kernelType == 1 ? differentiateRow<Scharr, Src, Derivative>
                               : aperture == 3 ? differentiateRow<Sobel<3>, Src, Derivative>
                                               : differentiateRow<Sobel<5>, Src, Derivative>;
    const float scale =
        1.0f / static_cast<float>(255 << (2 * aperture - 2)) * (kernelType == 1 ? 0.6125f : 1);
    const float sign = kernelType == 2 ? -1 : 1;

    // Beyond the image the products follow a border of their own, whose constant is a product as it stands.
    // The dx of kernel type 0 is left minus right by definition, which shows there alone.
    const QvlBorderType kind = border.kind() ? border.kind() : QVL_BORDER_MIRROR;
    const float constant = borderValue;
    const std::array constants{constant, kernelType == 0 ? -constant : constant, constant};

    const auto makeRow = [&](int64_t y, float* sums) {
        differentiate(src, roi, border, borderValue, y, dx, dy);
        for (int64_t x = 0; x < width; ++x) {
            const float right = dx[x], below = dy[x];
            products[x] = right * right;
            products[x + pitch] = right * below;
            products[x + 2 * pitch] = below * below;
        }
        for (int i = 0; i < 3; ++i) {
            eachStretch<1>(products + i * pitch, Axis{width, kind}, taps, taps / 2, &constants[i], ends,
                           [&](const float* cells, int64_t x, int64_t n, Stretch) {
                               sumRow<taps>(cells + taps / 2, sums + i * pitch + x, n);
                           });
        }
    };
    const auto makeConstant = [&](float* sums) {
        for (const float value : constants) sums = std::fill_n(sums, pitch, taps * value);
    };
    eachWindow(Axis{roi.height, kind}, taps, ring, 3 * pitch, makeRow, makeConstant,
               [&](int64_t y, Window<float> rows) {
                   solveRow<Map, taps>(rows, pitch, scale, sign, dst.row(y), width);
               });
}

template <class Src>
QvlStatus reportSize(QvlSize roi, int32_t aperture, int32_t averageWindow, int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(isOddSize(aperture) && isOddSize(averageWindow), QVL_ERR_SIZE);
    if (check.failed()) return check.status();
    int32_t lowpass = 0;
    const QvlStatus status = qvliFilterLowpassGetBufferSize_32f_C1R(roi, 11 * averageWindow, &lowpass);
    if (status != QVL_OK) return status;

    // A tile, strips and work rows of derivatives, or the mean's buffer; and five planes.
    const int reach = aperture / 2;
    const bool isFloat = std::same_as<Src, float>;
    const Bytes longer = std::max(roi.width, roi.height);
    const Bytes tile = (longer + 2 * reach) * ((4 * reach - 1) * sizeof(Src));
    Bytes derivatives = tile.roundedUp(32) + 32;
    if (isFloat) {
        derivatives = derivatives + (Bytes(roi.width) * 4).roundedUp(32) * (2 * reach) +
                      ((Bytes(roi.width) + roi.height) * (8 * reach)).roundedUp(32);
    }
    const Bytes planes = Bytes(roi.width).roundedUp(16) * roi.height * (isFloat ? 20 : 16);
    return report(std::max(derivatives, Bytes(lowpass)) + planes + 224, pSize);
}

template <class Map, class Src>
QvlStatus map(View<const Src> src, View<float> dst, QvlSize roi, int32_t kernelType, int32_t aperture,
              int32_t averageWindow, QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {
    int32_t size = 0;
    Check check;
    check.notNull(src.data, dst.data, pBuffer);
    check.size(roi);
    check.steps(roi.width, sizeof(Src), src.step);
    check.steps(roi.width, Map::results * sizeof(float), dst.step);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(float), dst.step);
    check.require(kernelType >= 0 && kernelType <= 2, QVL_ERR_BAD_ARG);
    check.require(isOddSize(aperture) && !(kernelType == 1 && aperture == 5), QVL_ERR_SIZE);
    check.require(isOddSize(averageWindow), QVL_ERR_SIZE);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.require([&] { return reportSize<Src>(roi, aperture, averageWindow, &size) == QVL_OK; },
                  QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    const auto chosen = averageWindow == 3 ? run<Map, 3, Src> : run<Map, 5, Src>;
    chosen(src, dst, roi, kernelType, aperture, Border{borderType}, borderValue, pBuffer);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define GET_BUFFER_SIZE(name, Src)                                                         \
    QvlStatus name(QvlSize roi, int32_t aperture, int32_t averageWindow, int32_t* pSize) { \
        return reportSize<Src>(roi, aperture, averageWindow, pSize);                       \
    }
GET_BUFFER_SIZE(qvliEigenValsVecsGetBufferSize_32f_C1R, float)
GET_BUFFER_SIZE(qvliEigenValsVecsGetBufferSize_8u32f_C1R, uint8_t)
GET_BUFFER_SIZE(qvliMinEigenValGetBufferSize_32f_C1R, float)
GET_BUFFER_SIZE(qvliMinEigenValGetBufferSize_8u32f_C1R, uint8_t)

#define MAP(name, Map, Src)                                                                              \
    QvlStatus name(const Src* pSrc, int32_t srcStep, float* pDst, int32_t dstStep, QvlSize roi,          \
                   int32_t kernelType, int32_t aperture, int32_t averageWindow, uint8_t* pBuffer) {      \
        return map<Map, Src>({pSrc, srcStep}, {pDst, dstStep}, roi, kernelType, aperture, averageWindow, \
                             QVL_BORDER_REPLICATE, 0, pBuffer);                                          \
    }
MAP(qvliEigenValsVecs_32f_C1R, EigenValsVecs, float)
MAP(qvliEigenValsVecs_8u32f_C1R, EigenValsVecs, uint8_t)
MAP(qvliMinEigenVal_32f_C1R, MinEigenVal, float)
MAP(qvliMinEigenVal_8u32f_C1R, MinEigenVal, uint8_t)

#define MAP_BORDER(name, Map, Src)                                                                        \
    QvlStatus name(const Src* pSrc, int32_t srcStep, float* pDst, int32_t dstStep, QvlSize roi,           \
                   int32_t kernelType, int32_t aperture, int32_t averageWindow, QvlBorderType borderType, \
                   Src borderValue, uint8_t* pBuffer) {                                                   \
        return map<Map, Src>({pSrc, srcStep}, {pDst, dstStep}, roi, kernelType, aperture, averageWindow,  \
                             borderType, borderValue, pBuffer);                                           \
    }
MAP_BORDER(qvliEigenValsVecsBorder_32f_C1R, EigenValsVecs, float)
MAP_BORDER(qvliEigenValsVecsBorder_8u32f_C1R, EigenValsVecs, uint8_t)
MAP_BORDER(qvliMinEigenValBorder_32f_C1R, MinEigenVal, float)
MAP_BORDER(qvliMinEigenValBorder_8u32f_C1R, MinEigenVal, uint8_t)
