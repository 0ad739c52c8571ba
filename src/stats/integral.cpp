#include "qvlcv/integral.h"

#include <algorithm>
#include <limits>

#include "core/check.h"
#include "core/unaligned.h"
#include "image/view.h"
#include "simd/lanes.h"
#include "simd/simd.h"
#include "stats/wrapping.h"

namespace qvl {
namespace {

// The running sums of eight terms.
struct EightSums {
    Simd<uint32_t> low, high;
};

// What an integral adds up: Pixels or Squares. `runningSums` takes eight pixels of 16 bits each.
struct Pixels {
    static constexpr int32_t largest = 255;

    static int32_t of(uint8_t pixel) { return pixel; }

    static EightSums runningSums(__m128i pixels) {
        __m128i sums = _mm_add_epi16(pixels, _mm_slli_epi64(pixels, 16));
        sums = _mm_add_epi16(sums, _mm_slli_epi64(sums, 32));
        const __m128i fourthToHighHalf =
            _mm_setr_epi8(-1, -1, -1, -1, -1, -1, -1, -1, 6, 7, 6, 7, 6, 7, 6, 7);
        sums = _mm_add_epi16(sums, _mm_shuffle_epi8(sums, fourthToHighHalf));
        const __m128i zero = _mm_setzero_si128();
        return {Simd<uint32_t>(_mm_unpacklo_epi16(sums, zero)),
                Simd<uint32_t>(_mm_unpackhi_epi16(sums, zero))};
    }
};

Simd<uint32_t> broadcastLast(Simd<uint32_t> v) { return __builtin_shufflevector(v, v, 3, 3, 3, 3); }

struct Squares {
    static constexpr int32_t largest = 255 * 255;

    // The cast tells the compiler that a 16-bit multiplication is enough.
    static int32_t of(uint8_t pixel) { return static_cast<uint16_t>(pixel * pixel); }

    // Sums of pairs give the running sums at the odd pixels; less its own square, each gives the one before.
    static EightSums runningSums(__m128i pixels) {
        __m128i odd = _mm_madd_epi16(pixels, pixels);
        odd = _mm_add_epi32(odd, _mm_slli_si128(odd, 4));
        odd = _mm_add_epi32(odd, _mm_slli_si128(odd, 8));
        const __m128i oddPixels = _mm_srli_epi32(pixels, 16);
        const __m128i even = _mm_sub_epi32(odd, _mm_madd_epi16(oddPixels, oddPixels));
        return {Simd<uint32_t>(_mm_unpacklo_epi32(even, odd)), Simd<uint32_t>(_mm_unpackhi_epi32(even, odd))};
    }
};

// out = above + rowSums for four elements. The float forms take row sums below 2^31.
void addFour(const int32_t* above, Simd<uint32_t> rowSums, int32_t* out) {
    storeAt(out, loadAt<Simd<uint32_t>>(above) + rowSums);
}
void addFour(const float* above, Simd<uint32_t> rowSums, float* out) {
    storeAt(out, loadAt<F4>(above) + _mm_cvtepi32_ps(__m128i(rowSums)));
}
void addFour(const double* above, Simd<uint32_t> rowSums, double* out) {
    const __m128i sums = __m128i(rowSums);
    storeAt(out, _mm_loadu_pd(above) + _mm_cvtepi32_pd(sums));
    storeAt(out + 2, _mm_loadu_pd(above + 2) + _mm_cvtepi32_pd(_mm_unpackhi_epi64(sums, sums)));
}

// An integral to be written, and the value that its sums start from.
template <class Term, class Sum>
struct Output {
    View<Sum> image;
    Sum start;
};

// The two shapes of an integral. Each has `margin` more rows and columns than the source; `addRow` writes the
// row of the integral that source row y completes.
struct Upright {
    static constexpr int64_t margin = 1;

    template <class Term, class Sum>
    static void addRow(const uint8_t* src, int64_t width, Output<Term, Sum> dst, int64_t y) {
        dst.image.row(y + 1)[0] = dst.start;
        const Sum* above = dst.image.row(y) + 1;
        Sum* out = dst.image.row(y + 1) + 1;

        // The SIMD loop holds the row sum in 32 bits. The 64-bit loop takes over before it overflows.
        const int64_t simdWidth =
            std::min<int64_t>(width, std::numeric_limits<int32_t>::max() / Term::largest);
        Simd<uint32_t> before{};
        int64_t x = 0;
#pragma GCC unroll 2
        for (; x + 8 <= simdWidth; x += 8) {
            const __m128i pixels = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(src + x));
            const EightSums sums = Term::runningSums(widenLow<uint8_t>(pixels));
            const Simd<uint32_t> low = before + sums.low, high = before + sums.high;
            addFour(above + x, low, out + x);
            addFour(above + x + 4, high, out + x + 4);
            before = broadcastLast(high);
        }
        for (int64_t rowSum = before[0]; x < width; ++x) {
            rowSum += Term::of(src[x]);
            out[x] = Wrapping<Sum>(above[x]) + Wrapping<Sum>(rowSum);
        }
    }
};

struct Tilted {
    static constexpr int64_t margin = 2;

    template <class Term, class Sum>
    static void addRow(const uint8_t* src, int64_t width, Output<Term, Sum> dst, int64_t y) {
        using Wide = std::conditional_t<std::integral<Sum>, uint32_t, double>;
        const Sum* twoAbove = dst.image.row(y);
        const Sum* above = dst.image.row(y + 1);
        Sum* out = dst.image.row(y + 2);
        const auto withoutRightPixel = [=](int64_t x) {
            return (Wide(Term::of(src[x - 1])) + Wide(above[x + 1])) +
                   (Wide(above[x - 1]) - Wide(twoAbove[x]));
        };

        out[0] = above[1];
#pragma GCC ivdep
        for (int64_t x = 1; x < width; ++x) out[x] = Sum(withoutRightPixel(x) + Wide(Term::of(src[x])));
        out[width] = Sum(withoutRightPixel(width));
        out[width + 1] = above[width];
    }
};

template <class Shape, class T, class... Sum>
QvlStatus checkImages(View<const T> src, Size roi, View<Sum>... dst) {
    Check check;
    check.notNull(src.data, dst.data...);
    check.size(roi);
    check.steps(roi.width, sizeof(T), src.step);
    (check.steps(roi.width + Shape::margin, sizeof(Sum), dst.step), ...);
    check.aligned(sizeof(T), src.step);
    (check.aligned(sizeof(Sum), dst.step), ...);
    return check.status();
}

// Writes one or two integrals in a single pass over the source.
template <class Shape, class... Outputs>
QvlStatus integral(View<const uint8_t> src, Size roi, Outputs... dst) {
    if (const QvlStatus status = checkImages<Shape>(src, roi, dst.image...); status != QVL_OK) return status;

    for (int64_t y = 0; y < Shape::margin; ++y) {
        (std::fill_n(dst.image.row(y), roi.width + Shape::margin, dst.start), ...);
    }
    for (int64_t y = 0; y < roi.height; ++y) (Shape::addRow(src.row(y), roi.width, dst, y), ...);
    return QVL_OK;
}

// Each addition of a running float sum waits for the one before, so several rows are summed side by side.
template <int rows>
void addFloatRows(View<const float> src, View<float> dst, int64_t width, int64_t y) {
    float rowSums[rows] = {};
    for (int i = 0; i < rows; ++i) dst.row(y + i + 1)[0] = 0;
    for (int64_t x = 0; x < width; ++x) {
        float element = dst.row(y)[x + 1];
        for (int i = 0; i < rows; ++i) {
            rowSums[i] += src.row(y + i)[x];
            element += rowSums[i];
            dst.row(y + i + 1)[x + 1] = element;
        }
    }
}

QvlStatus floatIntegral(View<const float> src, View<float> dst, Size roi) {
    if (const QvlStatus status = checkImages<Upright>(src, roi, dst); status != QVL_OK) return status;

    std::fill_n(dst.data, roi.width + 1, 0.0f);
    int64_t y = 0;
    for (; y + 4 <= roi.height; y += 4) addFloatRows<4>(src, dst, roi.width, y);
    for (; y < roi.height; ++y) addFloatRows<1>(src, dst, roi.width, y);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliIntegral_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst, int32_t dstStep,
                               QvlSize roi) {
    return floatIntegral({pSrc, srcStep}, {pDst, dstStep}, roi);
}

#define INTEGRAL(name, Shape, Sum)                                                                           \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, Sum* pDst, int32_t dstStep, QvlSize roi, Sum val) { \
        return integral<Shape>({pSrc, srcStep}, roi, Output<Pixels, Sum>{{pDst, dstStep}, val});             \
    }
INTEGRAL(qvliIntegral_8u32s_C1R, Upright, int32_t)
INTEGRAL(qvliIntegral_8u32f_C1R, Upright, float)
INTEGRAL(qvliTiltedIntegral_8u32s_C1R, Tilted, int32_t)
INTEGRAL(qvliTiltedIntegral_8u32f_C1R, Tilted, float)

#define SQR_INTEGRAL(name, Shape, Sum, Sqr)                                                     \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, Sum* pDst, int32_t dstStep, Sqr* pSqr, \
                   int32_t sqrStep, QvlSize roi, Sum val, Sqr valSqr) {                         \
        return integral<Shape>({pSrc, srcStep}, roi, Output<Pixels, Sum>{{pDst, dstStep}, val}, \
                               Output<Squares, Sqr>{{pSqr, sqrStep}, valSqr});                  \
    }
SQR_INTEGRAL(qvliSqrIntegral_8u32s_C1R, Upright, int32_t, int32_t)
SQR_INTEGRAL(qvliSqrIntegral_8u32s64f_C1R, Upright, int32_t, double)
SQR_INTEGRAL(qvliSqrIntegral_8u32f64f_C1R, Upright, float, double)
SQR_INTEGRAL(qvliTiltedSqrIntegral_8u32s_C1R, Tilted, int32_t, int32_t)
SQR_INTEGRAL(qvliTiltedSqrIntegral_8u32s64f_C1R, Tilted, int32_t, double)
SQR_INTEGRAL(qvliTiltedSqrIntegral_8u32f64f_C1R, Tilted, float, double)
