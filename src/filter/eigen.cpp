#include "qvlcv/eigen.h"

#include <array>

#include "core/check.h"
#include "core/lanes.h"
#include "core/work_buffer.h"
#include "filter/box.h"
#include "filter/derivatives.h"
#include "filter/window.h"
#include "qvlcv/fixed_filter.h"

namespace qvl {
namespace {

// A map takes the sums of dx * dx, dx * dy and dy * dy, still to be scaled, of one pixel or four.
struct MinEigenVal {
    static constexpr int results = 1;
    template <class F>
    static void solve(F a, F b, F c, float scale, float, float* dst) {
        const F root = squareRoot((a - c) * (a - c) + (b * b) * 4.0f);
        storeFloats(dst, ((a + c) - root) * (scale * 0.5f));
    }
};

struct EigenValsVecs {
    static constexpr int results = 6;
    template <class F>
    static void solve(F a, F b, F c, float scale, float sign, float* dst) {
        const F zero{}, one = zero + 1.0f;
        a = a * scale, b = b * scale, c = c * scale;
        const F root = squareRoot((b * b) * 4.0f + (a - c) * (a - c));
        const F value1 = (root + (a + c)) * 0.5f, value2 = ((a + c) - root) * 0.5f;

        const F threshold = (a > c ? a : c) * 0.001f;
        const auto isCorner = ((a < c ? a : c) >= threshold) & (c * a - b * b >= threshold);
        const auto isOblique = (b >= threshold) | (-b >= threshold);
        const F along = a > c ? one : zero, across = one - along;  // the eigenvectors of all others

        const F x = b * sign, y1 = value1 - a, y2 = value2 - a;
        const auto inverseLength = [=](F y) {
            const F length = squareRoot(x * x + y * y), least = zero + 0x1p-23f;
            return one / (length > least ? length : least);
        };
        const F unit1 = inverseLength(y1), unit2 = inverseLength(y2);
        F found[] = {value1,
                     value2,
                     isOblique ? x * unit1 : along,
                     isOblique ? y1 * unit1 : across,
                     isOblique ? x * unit2 : across,
                     isOblique ? y2 * unit2 : along};
        for (F& result : found) result = isCorner ? result : zero;
        storeInterleaved(dst, found);
    }

    static void storeInterleaved(float* dst, const float (&v)[6]) { std::copy_n(v, 6, dst); }
    static void storeInterleaved(float* dst, const F4 (&v)[6]) {
        const auto twoPixels = [](float* p, F4 a, F4 b, F4 c) {  // a0 a1 b0 b1 c0 c1 a2 a3 b2 b3 c2 c3
            _mm_storeu_ps(p, _mm_movelh_ps(a, b));
            _mm_storeu_ps(p + 4, _mm_shuffle_ps(c, a, _MM_SHUFFLE(3, 2, 1, 0)));
            _mm_storeu_ps(p + 8, _mm_movehl_ps(c, b));
        };
        twoPixels(dst, _mm_unpacklo_ps(v[0], v[1]), _mm_unpacklo_ps(v[2], v[3]), _mm_unpacklo_ps(v[4], v[5]));
        twoPixels(dst + 12, _mm_unpackhi_ps(v[0], v[1]), _mm_unpackhi_ps(v[2], v[3]),
                  _mm_unpackhi_ps(v[4], v[5]));
    }
};

constexpr bool isOddSize(int32_t size) { return size == 3 || size == 5; }

// Planes of dx * dx, dx * dy and dy * dy
template <class T>
[[gnu::noinline]] void multiplyRows(const T* dx, const T* dy, float* products, int64_t pitch, int64_t n) {
#pragma GCC ivdep
    for (int64_t x = 0; x < n; ++x) {
        const float across = dx[x], down = dy[x];
        products[x] = across * across;
        products[x + pitch] = across * down;
        products[x + 2 * pitch] = down * down;
    }
}

// sums[x] = the sum of `taps` cells around x
template <int taps>
[[gnu::noinline]] void sumRow(const float* cells, float* sums, int64_t n) {
    eachLane(n, [=](auto lane, int64_t x) {
        storeFloats(sums + x,
                    Box<taps>::row([=](int step) { return load<decltype(lane)>(cells + x + step); }));
    });
}

// The window holds the sums of dx * dx, dx * dy and dy * dy, a plane of `pitch` floats each.
template <class Map, int taps>
[[gnu::noinline]] void solveRow(Window<float> rows, int64_t pitch, float scale, float sign, float* dst,
                                int64_t n) {
    std::array<const float*, taps> around;
    for (int j = 0; j < taps; ++j) around[j] = rows[(rows.taps - taps) / 2 + j];
    eachLane<F4>(n, [=](auto lane, int64_t x) {
        const auto sum = [=](int plane) {
            return Box<taps>::column(
                [=](int step) { return load<decltype(lane)>(around[taps / 2 + step] + plane * pitch + x); });
        };
        Map::solve(sum(0), sum(1), sum(2), scale, sign, dst + x * Map::results);
    });
}

template <class Map, int taps, class Src>
void run(View<const Src> src, View<float> dst, Size roi, int32_t kernelType, int32_t aperture, Border border,
         Src borderValue, uint8_t* pBuffer) {
    using Derivative = std::conditional_t<std::same_as<Src, float>, float, int16_t>;
    const auto differentiate = kernelType == 1 ? differentiateRow<Scharr, Src, Derivative>
                               : aperture == 3 ? differentiateRow<Sobel<3>, Src, Derivative>
                                               : differentiateRow<Sobel<5>, Src, Derivative>;
    const float area = taps * taps, range = static_cast<float>(255 << (2 * aperture - 2));
    const float scale = (kernelType == 1 ? 0.6125f : 1) / (range * area);
    const float sign = kernelType == 2 ? -1 : 1;

    // Beyond the image the products follow a border of their own, whose constant is a product as it stands.
    // Kernel type 0 takes dx as left minus right: the constant is the one place where that shows.
    const QvlBorderType kind = border.kind() ? border.kind() : QVL_BORDER_MIRROR;
    const float constant = borderValue;
    const std::array constants{constant, kernelType == 0 ? -constant : constant, constant};

    // With as many rows as a derivative reads, no source row is read after its results are written, and an
    // image may be replaced by its own map.
    const int ringRows = std::max(taps, aperture);
    const int64_t width = roi.width, pitch = Bytes(width).roundedUp(16).count;
    constexpr int reach = taps / 2, margin = 4;
    const int64_t productPitch = margin + pitch + margin;
    WorkBuffer buffer(pBuffer);
    float* const ring = buffer.take<float>(3 * pitch * ringRows);
    float* const products = buffer.take<float>(3 * productPitch) + margin;
    Derivative* const dx = buffer.take<Derivative>(pitch);
    Derivative* const dy = buffer.take<Derivative>(pitch);

    const auto makeRow = [&](int64_t y, float* sums) {
        differentiate(src, roi, border, borderValue, y, dx, dy);
        multiplyRows(dx, dy, products, productPitch, width);
        const Axis across{width, kind};
        for (int plane = 0; plane < 3; ++plane) {
            float* const row = products + plane * productPitch;
            extendRow(row - reach, row, -reach, reach, across, constants[plane]);
            extendRow(row + width, row, width, reach, across, constants[plane]);
            sumRow<taps>(row, sums + plane * pitch, width);
        }
    };
    const auto makeConstant = [&](float* sums) {
        for (const float value : constants) sums = std::fill_n(sums, pitch, taps * value);
    };
    eachWindow(Axis{roi.height, kind}, ringRows, ring, 3 * pitch, makeRow, makeConstant,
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

    const Bytes planes = Bytes(roi.width).roundedUp(16) * roi.height * (std::same_as<Src, float> ? 20 : 16);
    return report(std::max(derivativesSize<Src>(roi, aperture), Bytes(lowpass)) + planes + 224, pSize);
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
