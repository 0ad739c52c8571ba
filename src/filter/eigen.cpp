#include "qvlcv/eigen.h"

#include <array>

#include "core/check.h"
#include "core/work_buffer.h"
#include "filter/box.h"
#include "filter/derivatives.h"
#include "filter/eigen_sizes.h"
#include "filter/kernel.h"
#include "filter/window.h"
#include "simd/lanes.h"

namespace qvl {
namespace {

// How sums become results.
struct Scaling {
    float scale;  // makes the elements of the matrix from the sums
    float xSign;  // of the x components of eigenvectors
};

// A Map writes `results` floats a pixel, for one pixel or four. Its arguments a, b and c are the sums of
// dx * dx, dx * dy and dy * dy over the window.
struct MinEigenVal {
    static constexpr int results = 1;
    template <class F>
    static void solve(F a, F b, F c, Scaling scaling, float* dst) {
        const F root = squareRoot((a - c) * (a - c) + (b * b) * 4.0f);
        storeFloats(dst, ((a + c) - root) * (scaling.scale * 0.5f));
    }
};

struct EigenValsVecs {
    static constexpr int results = 6;
    template <class F>
    static void solve(F a, F b, F c, Scaling scaling, float* dst) {
        const F zero{}, one = zero + 1.0f;
        a = a * scaling.scale, b = b * scaling.scale, c = c * scaling.scale;
        const F root = squareRoot((b * b) * 4.0f + (a - c) * (a - c));
        const F value1 = (root + (a + c)) * 0.5f, value2 = ((a + c) - root) * 0.5f;

        const F threshold = (a > c ? a : c) * 0.001f;
        const auto isCorner = ((a < c ? a : c) >= threshold) & (c * a - b * b >= threshold);
        const auto isOblique = (b >= threshold) | (-b >= threshold);
        // Where the matrix is nearly diagonal, the eigenvectors are the axes: (along, across) and (across,
        // along).
        const F along = a > c ? one : zero, across = one - along;

        // Elsewhere they are (x, y1) and (x, y2), normalised.
        const F x = b * scaling.xSign, y1 = value1 - a, y2 = value2 - a;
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
        // Stores a0 a1 b0 b1 c0 c1 a2 a3 b2 b3 c2 c3.
        const auto twoPixels = [](float* p, F4 a, F4 b, F4 c) {
            _mm_storeu_ps(p, _mm_movelh_ps(a, b));
            _mm_storeu_ps(p + 4, _mm_shuffle_ps(c, a, _MM_SHUFFLE(3, 2, 1, 0)));
            _mm_storeu_ps(p + 8, _mm_movehl_ps(c, b));
        };
        twoPixels(dst, _mm_unpacklo_ps(v[0], v[1]), _mm_unpacklo_ps(v[2], v[3]), _mm_unpacklo_ps(v[4], v[5]));
        twoPixels(dst + 12, _mm_unpackhi_ps(v[0], v[1]), _mm_unpackhi_ps(v[2], v[3]),
                  _mm_unpackhi_ps(v[4], v[5]));
    }
};

// The rows of a derivative that a window covers.
template <class T, int taps>
using Rows = std::array<const T*, taps>;

// The sum of a * b down the window at x, of one pixel or four.
template <class F, int taps>
F sumProducts(const Rows<float, taps>& a, const Rows<float, taps>& b, int64_t x) {
    F sum{};
    for (int j = 0; j < taps; ++j) sum = sum + load<F>(a[j] + x) * load<F>(b[j] + x);
    return sum;
}

// Derivatives of bytes are summed as integers, two rows in one instruction.
template <class F, int taps>
F sumProducts(const Rows<int16_t, taps>& a, const Rows<int16_t, taps>& b, int64_t x) {
    if constexpr (std::same_as<F, float>) {
        int32_t sum = 0;
        for (int j = 0; j < taps; ++j) sum += a[j][x] * b[j][x];
        return static_cast<float>(sum);
    } else {
        const auto pair = [x](const Rows<int16_t, taps>& rows, int j) {
            const auto four = [x](const int16_t* row) {
                return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(row + x));
            };
            return _mm_unpacklo_epi16(four(rows[j]), j + 1 < taps ? four(rows[j + 1]) : _mm_setzero_si128());
        };
        __m128i sum = _mm_setzero_si128();
        for (int j = 0; j < taps; j += 2) sum = _mm_add_epi32(sum, _mm_madd_epi16(pair(a, j), pair(b, j)));
        return _mm_cvtepi32_ps(sum);
    }
}

// Writes three rows of n sums down the window, `sumPitch` apart: of dx * dx, dx * dy and dy * dy. `beyond` is
// what rows of a constant border add to each. A row of the window holds dx and, `pitch` further, dy.
template <int taps, class T>
[[gnu::noinline]] void sumColumns(Window<T> rows, int64_t pitch, std::array<float, 3> beyond, float* sums,
                                  int64_t sumPitch, int64_t n) {
    Rows<T, taps> dx, dy;
    for (int j = 0; j < taps; ++j) {
        dx[j] = rows[(rows.taps - taps) / 2 + j];
        dy[j] = dx[j] + pitch;
    }
    eachLane(n, [=](auto lane, int64_t x) {
        using F = decltype(lane);
        const F xx = sumProducts<F, taps>(dx, dx, x) + beyond[0];
        const F xy = sumProducts<F, taps>(dx, dy, x) + beyond[1];
        const F yy = sumProducts<F, taps>(dy, dy, x) + beyond[2];
        storeFloats(sums + x, xx);
        storeFloats(sums + x + sumPitch, xy);
        storeFloats(sums + x + 2 * sumPitch, yy);
    });
}

// Adds up the sums of neighbouring columns and gives them to the map.
template <class Map, int taps>
[[gnu::noinline]] void solveRow(const float* sums, int64_t pitch, Scaling scaling, float* dst, int64_t n) {
    eachLane(n, [=](auto lane, int64_t x) {
        const auto sum = [=](int plane) {
            return Box<taps>::row(
                [=](int step) { return load<decltype(lane)>(sums + plane * pitch + x + step); });
        };
        Map::solve(sum(0), sum(1), sum(2), scaling, dst + x * Map::results);
    });
}

Scaling scalingFor(QvlEigenKernel kernelType, int32_t aperture, int averageWindow) {
    const float area = averageWindow * averageWindow, range = static_cast<float>(255 << (2 * aperture - 2));
    return {.scale = (kernelType == QVL_EIGEN_SCHARR ? 0.6125f : 1) / (range * area),
            .xSign = kernelType == QVL_EIGEN_SOBEL_NEGATED_X ? -1.0f : 1.0f};
}

// `taps` is the side of the averaging window.
template <class Map, int taps, class Src>
void run(View<const Src> src, View<float> dst, Size roi, QvlEigenKernel kernelType, int32_t aperture,
         Border border, Src borderValue, uint8_t* pBuffer) {
    using Value = Derivative<Src>;
    const auto image = BorderedImage<Src>(src, roi, border, borderValue).reflectedInside();
    const auto differentiate = kernelType == QVL_EIGEN_SCHARR
                                   ? differentiateRow<DxDy<Scharr>, Src, Value, Value>
                               : aperture == 3 ? differentiateRow<DxDy<Sobel<3>>, Src, Value, Value>
                                               : differentiateRow<DxDy<Sobel<5>>, Src, Value, Value>;
    const Scaling scaling = scalingFor(kernelType, aperture, taps);

    // The border applies a second time, to the three products. With a constant border, each product outside
    // the ROI is the border value itself. QVL_EIGEN_SOBEL defines dx as left minus right, while it is
    // computed here as right minus left; so its constant for dx * dy is negated.
    const QvlBorderType kind = border.kind() ? border.kind() : QVL_BORDER_MIRROR;
    const Axis across{roi.width, kind}, down{roi.height, kind};
    const float constant = borderValue;
    const std::array constants{constant, kernelType == QVL_EIGEN_SOBEL ? -constant : constant, constant};

    // With as many rows as a derivative reads, no source row is read after its results are written, and an
    // image may be replaced by its own map.
    const int ringRows = std::max(taps, aperture);
    constexpr int reach = taps / 2, margin = 4;
    const int64_t pitch = Bytes(roi.width).roundedUp(16).count, sumPitch = margin + pitch + margin;
    WorkBuffer buffer(pBuffer);
    Value* const ring = buffer.take<Value>(2 * pitch * ringRows);
    float* const sums = buffer.take<float>(3 * sumPitch) + margin;

    const auto makeRow = [&](int64_t y, Value* row) {
        differentiate(image, y, 0, roi.width, row, row + pitch);
    };
    const auto makeConstant = [&](Value* row) { std::fill_n(row, 2 * pitch, Value{0}); };
    eachWindow(down, ringRows, ring, 2 * pitch, makeRow, makeConstant, [&](int64_t y, Window<Value> rows) {
        std::array<float, 3> beyond{};
        for (int64_t j = y - reach; j <= y + reach; ++j) {
            if (down.source(j) != Axis::none) continue;
            for (int i = 0; i < 3; ++i) beyond[i] += constants[i];
        }
        sumColumns<taps>(rows, pitch, beyond, sums, sumPitch, roi.width);
        for (int i = 0; i < 3; ++i) {
            float* const row = sums + i * sumPitch;
            extendRow(row - reach, row, -reach, reach, across, taps * constants[i]);
            extendRow(row + roi.width, row, roi.width, reach, across, taps * constants[i]);
        }
        solveRow<Map, taps>(sums, sumPitch, scaling, dst.row(y), roi.width);
    });
}

template <class Src>
QvlStatus reportSize(QvlSize roi, int32_t aperture, int32_t averageWindow, int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(isThreeOrFive(aperture) && isThreeOrFive(averageWindow), QVL_ERR_SIZE);
    if (check.failed()) return check.status();
    return report(eigenBufferBytes<Src>(roi, aperture, averageWindow), pSize);
}

template <class Map, class Src>
QvlStatus map(View<const Src> src, View<float> dst, QvlSize roi, QvlEigenKernel kernelType, int32_t aperture,
              int32_t averageWindow, QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {
    int32_t size = 0;
    Check check;
    check.notNull(src.data, dst.data, pBuffer);
    check.size(roi);
    check.steps(roi.width, sizeof(Src), src.step);
    check.steps(roi.width, Map::results * sizeof(float), dst.step);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(float), dst.step);
    check.require(kernelType >= QVL_EIGEN_SOBEL && kernelType <= QVL_EIGEN_SOBEL_NEGATED_X, QVL_ERR_BAD_ARG);
    check.require(isThreeOrFive(aperture) && !(kernelType == QVL_EIGEN_SCHARR && aperture == 5),
                  QVL_ERR_SIZE);
    check.require(isThreeOrFive(averageWindow), QVL_ERR_SIZE);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.require([&] { return reportSize<Src>(roi, aperture, averageWindow, &size) == QVL_OK; },
                  QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    const auto runForWindow = averageWindow == 3 ? run<Map, 3, Src> : run<Map, 5, Src>;
    runForWindow(src, dst, roi, kernelType, aperture, Border{borderType}, borderValue, pBuffer);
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

#define MAP(name, Map, Src)                                                                                \
    QvlStatus name(const Src* pSrc, int32_t srcStep, float* pDst, int32_t dstStep, QvlSize roi,            \
                   QvlEigenKernel kernelType, int32_t aperture, int32_t averageWindow, uint8_t* pBuffer) { \
        return map<Map, Src>({pSrc, srcStep}, {pDst, dstStep}, roi, kernelType, aperture, averageWindow,   \
                             QVL_BORDER_REPLICATE, 0, pBuffer);                                            \
    }
MAP(qvliEigenValsVecs_32f_C1R, EigenValsVecs, float)
MAP(qvliEigenValsVecs_8u32f_C1R, EigenValsVecs, uint8_t)
MAP(qvliMinEigenVal_32f_C1R, MinEigenVal, float)
MAP(qvliMinEigenVal_8u32f_C1R, MinEigenVal, uint8_t)

#define MAP_BORDER(name, Map, Src)                                                                       \
    QvlStatus name(const Src* pSrc, int32_t srcStep, float* pDst, int32_t dstStep, QvlSize roi,          \
                   QvlEigenKernel kernelType, int32_t aperture, int32_t averageWindow,                   \
                   QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {                        \
        return map<Map, Src>({pSrc, srcStep}, {pDst, dstStep}, roi, kernelType, aperture, averageWindow, \
                             borderType, borderValue, pBuffer);                                          \
    }
MAP_BORDER(qvliEigenValsVecsBorder_32f_C1R, EigenValsVecs, float)
MAP_BORDER(qvliEigenValsVecsBorder_8u32f_C1R, EigenValsVecs, uint8_t)
MAP_BORDER(qvliMinEigenValBorder_32f_C1R, MinEigenVal, float)
MAP_BORDER(qvliMinEigenValBorder_8u32f_C1R, MinEigenVal, uint8_t)
