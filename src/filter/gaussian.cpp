/*
 * Blurs images with a separable Gaussian kernel in two passes that meet in a ring of float rows.
 * Init writes a spec, a header followed by half of the kernel, and must run before any filter
 * call, which only reads it. For the output rows, eachWindow gathers rows from the ring, which
 * makeRow fills from the source and makeConstant from the border value, and filterColumns combines
 * them into pixels. The size queries tell how much memory the caller must provide for the spec and
 * the work buffer.
 */
#include "qvlcv/gaussian.h"

#include "core/check.h"
#include "core/unaligned.h"
#include "core/work_buffer.h"
#include "filter/gaussian_sizes.h"
#include "filter/sums.h"
#include "filter/window.h"
#include "image/data_type.h"
#include "simd/lanes.h"
#include "vector/math.h"
#include "vector/scale.h"

// The header of a spec. The weights follow: radius + 1 floats, from the outermost to the centre.
struct QvlFilterGaussianSpec {
    // Has to stay the first member: the filters read it by loading an int32_t from the start of
    // the spec.
    int32_t kernelSize;
    int32_t reserved[2];
    // Read by the qvliFilterGaussianBorder_ functions alone; the other filters take the border as
    // an argument.
    QvlBorderType borderType;
};

namespace qvl {
namespace {

using namespace gaussian;

// An odd size gives the kernel a centre, and at least 3 is needed because DownColumn starts from
// the pair at distance 1.
constexpr bool isKernelSize(int32_t k) { return k >= 3 && k % 2 == 1; }

// With all four sides in memory the kind does not matter, and any is accepted.
constexpr QvlBorderType withoutUnusedKind(QvlBorderType code) {
    return Border{code}.isWellFormed() && Border{code}.allSidesInMemory() ? QVL_BORDER_IN_MEMORY : code;
}

// All taps of the kernel from the weights that the spec holds.
struct MirroredTaps {
    ArrayAt<float> weights;
    int radius;

    // With radius 2, the indices 0 to 4 map to the weights 0, 1, 2, 1, 0.
    float operator[](int j) const { return weights[std::min(j, 2 * radius - j)]; }
};

// The pixels at one distance from the centre are added before they are multiplied. Along a row such pairs
// join the centre one by one; down a column they are summed first.
struct AlongRow {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const int radius = static_cast<int>(taps.size()) / 2;
        // Radius 2 gives (t2 * p2 + t1 * (p1 + p3)) + t0 * (p0 + p4). Float addition is not
        // associative, so another grouping could change the last bits.
        auto sum = taps[radius] * pixel(radius);
        for (int d = 1; d <= radius; ++d) {
            sum = sum + taps[radius - d] * (pixel(radius - d) + pixel(radius + d));
        }
        return sum;
    }
};
struct DownColumn {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const int radius = static_cast<int>(taps.size()) / 2;
        const auto pair = [&](int d) { return taps[radius - d] * (pixel(radius - d) + pixel(radius + d)); };
        auto pairs = pair(1);
        for (int d = 2; d <= radius; ++d) pairs = pairs + pair(d);
        // Radius 2 gives t2 * p2 + (t1 * (p1 + p3) + t0 * (p0 + p4)), so the centre joins a
        // finished sum.
        return taps[radius] * pixel(radius) + pairs;
    }
};

template <int C, class T>
QVL_FLATTEN void filterRow(const T* src, const MirroredTaps& taps, float* dst, int64_t n) {
    eachRowSum<C>(src, taps, 2 * taps.radius + 1, n, AlongRow(),
                  [=](int64_t i, auto sum) { storeFloats(dst + i, sum); });
}

// Needs no channel count: values of one channel have the same index in every row, so interleaved
// pixels can be treated as one long row.
template <class T>
QVL_FLATTEN void filterColumns(const Window<float>& rows, const MirroredTaps& taps, T* dst, int64_t n) {
    const auto underTap = [=](int j) { return rows[j]; };
    // Results are rounded to nearest, except that 16s images are truncated with five taps.
    if (std::same_as<T, int16_t> && rows.taps == 5) {
        // A sum of 2.7 in a 16s image thus becomes 2 with five taps, but 3 with three or seven.
        eachSum(taps, rows.taps, n, underTap, DownColumn(),
                [=](int64_t i, auto v) { storeTruncated(dst + i, v); });
    } else {
        eachSum(taps, rows.taps, n, underTap, DownColumn(),
                [=](int64_t i, auto v) { storeMean(dst + i, v); });
    }
}

template <class T, int C>
QvlStatus filter(View<const T> src, View<T> dst, Size roi, QvlBorderType borderType, const T* pBorderValue,
                 const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer) {
    static constexpr T zeros[C] = {};
    const Border border{withoutUnusedKind(borderType)};
    Check check;
    check.notNull(src.data, dst.data, pSpec, pBuffer);
    check.steps(roi.width, C * sizeof(T), src.step, dst.step);
    check.size(roi);
    check.aligned(sizeof(T), src.step, dst.step);
    check.require(Border{borderType}.isWellFormed(), QVL_ERR_BORDER);
    check.require(border.kind() != QVL_BORDER_CONSTANT || pBorderValue != nullptr, QVL_ERR_NULL_PTR);
    check.require(isFilterBorder(border.code), QVL_ERR_BORDER);
    // As a plain argument this would read the spec even when pSpec is null; the lambda leaves it
    // to Check whether to read it.
    check.require([&] { return isKernelSize(loadAt<int32_t>(pSpec)); }, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    const int size = loadAt<int32_t>(pSpec), radius = size / 2;
    const MirroredTaps taps{{pSpec + 1}, radius};
    // A null border value gets this far only if the border is not constant; the zeros then give
    // eachStretch a valid pointer.
    const T* value = pBorderValue ? pBorderValue : zeros;
    const int64_t rowSize = roi.width * C;
    WorkBuffer buffer(pBuffer);
    // One filtered row per tap: a roi 100 pixels wide with three channels and five taps takes 300
    // * 5 = 1500 floats. ringBufferBytes has to cover this block and the next.
    float* const ring = buffer.take<float>(Bytes(rowSize) * size);
    T* const ends = buffer.take<T>(Bytes(C) * stretchScratch(roi.width, size, radius));

    const auto makeRow = [&](int64_t y, float* slot) {
        eachStretch<C>(src.row(y), border.across(roi.width), size, radius, value, ends,
                       [&](const T* stretch, int64_t x, int64_t n) {
                           // The stretch begins radius pixels to the left of pixel x, under tap 0,
                           // so it is passed without an offset. Both x and n count pixels and are
                           // turned into channel values here.
                           filterRow<C>(stretch, taps, slot + x * C, n * C);
                       });
    };
    const auto makeConstant = [&](float* slot) {
        // The weights add up to 1 apart from rounding, so the row pass would leave a constant row
        // as it is and the value can be written directly. The index repeats the channels: 0, 1, 2,
        // 0 for C = 3.
        for (int64_t i = 0; i < rowSize; ++i) slot[i] = value[i % C];
    };
    eachWindow(border.down(roi.height), size, ring, rowSize, makeRow, makeConstant,
               [&](int64_t y, Window<float> rows) { filterColumns(rows, taps, dst.row(y), rowSize); });
    return QVL_OK;
}

// The 32-bit exports check the steps' signs and the spec before the rest.
template <class T, int C>
QvlStatus filter32(View<const T> src, View<T> dst, Size roi, QvlBorderType borderType, const T* pBorderValue,
                   const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer) {
    Check check;
    check.notNull(src.data, dst.data, pSpec, pBuffer);
    check.require(src.step >= 1 && dst.step >= 1, QVL_ERR_STEP);
    check.size(roi);
    check.require([&] { return isKernelSize(loadAt<int32_t>(pSpec)); }, QVL_ERR_BAD_ARG);
    // A spec with a bad kernel size and a malformed border gives QVL_ERR_BAD_ARG, because filter,
    // which looks at the border, is not reached.
    return check.failed() ? check.status()
                          : filter<T, C>(src, dst, roi, borderType, pBorderValue, pSpec, pBuffer);
}

void checkKernel(Check& check, int32_t kernelSize, QvlDataType dataType, int32_t channels) {
    check.require(isKernelSize(kernelSize), QVL_ERR_BAD_ARG);
    check.require(isCommonType(dataType), QVL_ERR_DATA_TYPE);
    check.require(channels == 1 || channels == 3, QVL_ERR_CHANNELS);
}

// Writes half of the kernel: exp(-d * d / (2 sigma * sigma)) for the distances d = radius .. 0, divided by
// the sum of all weights. The filter's results depend on their last bits, so the order of every step is
// fixed.
void writeWeights(std::byte* weights, int32_t radius, float sigma) {
    const float scale = 1.0f / (sigma * sigma);
    // Weight 0 is the outermost.
    const auto weight = [=](int64_t i) {
        const double d = radius - static_cast<double>(i);
        return mathExp(static_cast<float>(-(d * d) / 2) * scale);
    };
    // The sum of both sides without the centre, whose weight is 1.
    float sum = 0;
    int32_t i = 0;
    // Kernels up to size 15 have a radius below 8 and skip this loop. With radius 10, weights 0 to
    // 7 are added as one block, then 8 and 9 singly below.
    for (; i + 8 <= radius; i += 8) {
        const auto twice = [=](int j) { return 2 * weight(i + j); };
        sum +=
            ((twice(7) + twice(3)) + (twice(5) + twice(1))) + ((twice(6) + twice(2)) + (twice(4) + twice(0)));
    }
    for (; i < radius; ++i) sum += 2 * weight(i);
    // The offset is computed in 64 bits because 4 * i leaves the int32_t range from i = 2^29 on,
    // which a large radius can reach.
    for (i = 0; i < radius; ++i) storeAt(weights + int64_t{4} * i, weight(i));
    // Stored as 1 rather than computed: for a tiny sigma such as 1e-30, sigma * sigma underflows
    // to zero and scale becomes infinite, so the centre's 0 * scale would be NaN.
    storeAt(weights + int64_t{4} * radius, 1.0f);
    // The centre joins the sum last. For size 3 and sigma 1 the outer weight is exp(-0.5) = 0.6065
    // and the total 2.2131, which leaves 0.2741 and 0.4519 in the spec.
    vecDivC(sum + 1.0f, reinterpret_cast<float*>(weights), int64_t{radius} + 1);
}

template <class Roi>
QvlStatus init(Roi roi, int32_t kernelSize, float sigma, QvlBorderType borderType, QvlDataType dataType,
               int32_t channels, QvlFilterGaussianSpec* pSpec, const uint8_t* pBuffer) {
    constexpr bool is32 = std::same_as<Roi, QvlSize>;
    Check check;
    check.notNull(pSpec, pBuffer);
    check.size(roi);
    checkKernel(check, kernelSize, dataType, channels);
    // NaN fails this comparison as well. An infinite sigma passes, makes scale zero and gives
    // equal weights.
    check.require(sigma > 0, QVL_ERR_BAD_ARG);
    check.require(isFilterBorder(is32 ? borderType : withoutUnusedKind(borderType)), QVL_ERR_BORDER);
    check.require(!is32 || specBytes32(kernelSize, dataType).fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    // The border is stored as passed, so filter has to drop an unused kind itself. Data type and
    // channels are not recorded; they follow from the filter function that is called.
    storeAt(pSpec, QvlFilterGaussianSpec{kernelSize, {}, borderType});
    writeWeights(reinterpret_cast<std::byte*>(pSpec + 1), kernelSize / 2, sigma);
    return QVL_OK;
}

template <class Int>
QvlStatus reportSpecSize(int32_t kernelSize, QvlDataType dataType, int32_t channels, Int* pSpecSize,
                         Int* pInitBufferSize) {
    Check check;
    check.notNull(pInitBufferSize, pSpecSize);
    checkKernel(check, kernelSize, dataType, channels);
    const QvlStatus status = check.report(specBytes(kernelSize), pSpecSize);
    // Written only on success, so a failed call leaves it untouched.
    if (status == QVL_OK) *pInitBufferSize = initBufferBytes;
    return status;
}

}  // namespace
}  // namespace qvl

using namespace qvl;
using namespace qvl::gaussian;

QvlStatus qvliFilterGaussianGetSpecSize(int32_t kernelSize, QvlDataType dataType, int32_t channels,
                                        int32_t* pSpecSize, int32_t* pInitBufferSize) {
    return reportSpecSize(kernelSize, dataType, channels, pSpecSize, pInitBufferSize);
}
QvlStatus qvliFilterGaussianGetSpecSize_L(int32_t kernelSize, QvlDataType dataType, int32_t channels,
                                          int64_t* pSpecSize, int64_t* pInitBufferSize) {
    return reportSpecSize(kernelSize, dataType, channels, pSpecSize, pInitBufferSize);
}

QvlStatus qvliFilterGaussianGetBufferSize(QvlSize roi, int32_t kernelSize, QvlDataType dataType,
                                          int32_t channels, int32_t* pSpecSize, int32_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize, pSpecSize);
    check.size(roi);
    checkKernel(check, kernelSize, dataType, channels);
    if (check.failed()) return check.status();

    const Bytes needed = ringBufferBytes(roi.width, kernelSize, channels);
    const Bytes forPipelines = pipelinesBufferBytes(roi, kernelSize, dataType, channels);
    const Bytes spec = specBytes32(kernelSize, dataType);
    if (!needed.fits<int32_t>() || !spec.fits<int32_t>()) return QVL_ERR_SIZE;
    report(spec, pSpecSize);
    // Both sizes were tested before the first output was written. If the pipelines' size does not
    // fit 32 bits, the call still succeeds with the ring's size, and the maximum keeps the result
    // from falling below that.
    return report(forPipelines.fits<int32_t>() ? std::max(needed, forPipelines) : needed, pBufferSize);
}
QvlStatus qvliFilterGaussianGetBufferSize_L(QvlSizeL roi, int32_t kernelSize, QvlDataType dataType,
                                            QvlBorderType borderType, int32_t channels,
                                            int64_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.size(roi);
    checkKernel(check, kernelSize, dataType, channels);
    check.require(isFilterBorder(withoutUnusedKind(borderType)), QVL_ERR_BORDER);
    return check.failed() ? check.status()
                          : report(ringBufferBytes(roi.width, kernelSize, channels), pBufferSize);
}

QvlStatus qvliFilterGaussianInit(QvlSize roi, int32_t kernelSize, float sigma, QvlBorderType borderType,
                                 QvlDataType dataType, int32_t channels, QvlFilterGaussianSpec* pSpec,
                                 uint8_t* pBuffer) {
    // The type of roi selects the rules in init: QvlSize brings the 32-bit limit on the spec size
    // and judges the border code as passed, while QvlSizeL drops an unused kind first.
    return init(roi, kernelSize, sigma, borderType, dataType, channels, pSpec, pBuffer);
}
QvlStatus qvliFilterGaussianInit_L(QvlSizeL roi, int32_t kernelSize, float sigma, QvlBorderType borderType,
                                   QvlDataType dataType, int32_t channels, QvlFilterGaussianSpec* pSpec,
                                   uint8_t* pInitBuffer) {
    return init(roi, kernelSize, sigma, borderType, dataType, channels, pSpec, pInitBuffer);
}

// Each line defines the 32-bit form, the _L form and the one that takes its border from the spec.
#define FILTER(name, T, C, BorderValue, pValue)                                                            \
    QvlStatus qvliFilterGaussian_##name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep,          \
                                        QvlSize roi, QvlBorderType borderType, const T* pBorderValue,      \
                                        const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer) {            \
        return filter32<T, C>({pSrc, srcStep}, {pDst, dstStep}, roi, borderType, pBorderValue, pSpec,      \
                              pBuffer);                                                                    \
    }                                                                                                      \
    QvlStatus qvliFilterGaussian_##name##_L(const T* pSrc, int64_t srcStep, T* pDst, int64_t dstStep,      \
                                            QvlSizeL roi, QvlBorderType borderType, const T* pBorderValue, \
                                            const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer) {        \
        return filter<T, C>({pSrc, srcStep}, {pDst, dstStep}, roi, borderType, pBorderValue, pSpec,        \
                            pBuffer);                                                                      \
    }                                                                                                      \
    QvlStatus qvliFilterGaussianBorder_##name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep,    \
                                              QvlSize roi, BorderValue borderValue,                        \
                                              const QvlFilterGaussianSpec* pSpec, uint8_t* pBuffer) {      \
        if (!pSpec) return QVL_ERR_NULL_PTR;                                                               \
        const QvlBorderType borderType = loadAt<QvlFilterGaussianSpec>(pSpec).borderType;                  \
        return filter32<T, C>({pSrc, srcStep}, {pDst, dstStep}, roi, borderType, pValue, pSpec, pBuffer);  \
    }
// One-channel forms take the border value by copy and pass its address, which is never null.
// Three-channel forms pass the caller's pointer on, so a constant border with a null pointer is
// refused in filter. The form that takes its border from the spec tests pSpec itself, as it loads
// the header before filter32 can check it.
FILTER(8u_C1R, uint8_t, 1, uint8_t, &borderValue)
FILTER(8u_C3R, uint8_t, 3, const uint8_t*, borderValue)
FILTER(16u_C1R, uint16_t, 1, uint16_t, &borderValue)
FILTER(16u_C3R, uint16_t, 3, const uint16_t*, borderValue)
FILTER(16s_C1R, int16_t, 1, int16_t, &borderValue)
FILTER(16s_C3R, int16_t, 3, const int16_t*, borderValue)
FILTER(32f_C1R, float, 1, float, &borderValue)
FILTER(32f_C3R, float, 3, const float*, borderValue)
