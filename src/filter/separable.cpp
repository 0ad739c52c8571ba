#include "qvlcv/separable.h"

#include <cmath>

#include "core/check.h"
#include "core/float_control.h"
#include "core/unaligned.h"
#include "core/work_buffer.h"
#include "filter/sums.h"
#include "filter/window.h"
#include "simd/lanes.h"

// The taps follow the header, the row's before the column's.
struct QvlSeparableSpec {
    QvlDataType tapType;  // QVL_16S or QVL_32F
    int32_t width, height;
    int32_t divisor;  // 1 for float taps

    static constexpr int64_t tapsAt = 64;
};

namespace qvl {
namespace {

// What images of T are filtered with; the others take 16-bit taps.
template <class T>
constexpr bool takesFloatTaps = std::same_as<T, uint16_t> || std::same_as<T, float>;

constexpr bool isKernelType(QvlDataType type) { return type == QVL_16S || type == QVL_32F; }
constexpr bool isChannelCount(int32_t channels) { return channels == 1 || channels == 3 || channels == 4; }

QvlStatus specSize(QvlSize kernel, QvlDataType kernelType, int32_t channels, int32_t* pSize) {
    Check check;
    check.size(kernel);
    check.notNull(pSize);
    check.require(isKernelType(kernelType), QVL_ERR_DATA_TYPE);
    check.require(isChannelCount(channels), QVL_ERR_CHANNELS);
    return check.report((Bytes(kernel.width) + kernel.height) * (kernelType == QVL_16S ? 2 : 4) + 127, pSize);
}

template <class Tap>
QvlStatus init(const Tap* pRowKernel, const Tap* pColumnKernel, QvlSize kernel, int32_t divisor,
               bool isDataType, int32_t channels, QvlSeparableSpec* pSpec) {
    constexpr QvlDataType tapType = std::same_as<Tap, float> ? QVL_32F : QVL_16S;
    Check check;
    check.notNull(pRowKernel, pSpec, pColumnKernel);
    check.size(kernel);
    check.require(isDataType, QVL_ERR_DATA_TYPE);
    check.require(isChannelCount(channels), QVL_ERR_CHANNELS);
    check.require(divisor != 0, QVL_ERR_DIVISOR);
    int32_t size = 0;
    check.require([&] { return specSize(kernel, tapType, channels, &size) == QVL_OK; }, QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    storeAt(pSpec, QvlSeparableSpec{tapType, kernel.width, kernel.height, divisor});
    auto* taps = reinterpret_cast<std::byte*>(pSpec) + QvlSeparableSpec::tapsAt;
    std::memcpy(taps, pRowKernel, kernel.width * sizeof(Tap));
    std::memcpy(taps + kernel.width * sizeof(Tap), pColumnKernel, kernel.height * sizeof(Tap));
    return QVL_OK;
}

constexpr Bytes bufferBytes(Size roi, QvlSize kernel, QvlDataType kernelType, int32_t channels) {
    const Bytes ends = Bytes(kernel.width) * (kernelType == QVL_16S ? 2 : 4);
    const Bytes ring = (Bytes(roi.width) + (int64_t{kernel.width} - 1)) * kernel.height;
    return (ends + ring) * 4 * channels + Bytes(kernel.height) * 8 + 64;
}

template <class Int>
QvlStatus bufferSize(Size roi, QvlSize kernel, QvlDataType dataType, QvlDataType kernelType, int32_t channels,
                     Int* pSize) {
    const bool isDataType =
        dataType == QVL_8U || dataType == QVL_16U || dataType == QVL_16S || dataType == QVL_32F;
    Check check;
    check.size(roi);
    check.size(kernel);
    check.notNull(pSize);
    check.require(isDataType && isKernelType(kernelType), QVL_ERR_DATA_TYPE);
    check.require(isChannelCount(channels), QVL_ERR_CHANNELS);
    return check.report(bufferBytes(roi, kernel, kernelType, channels), pSize);
}

// The spec's taps as floats, whatever they are there. A float holds a 16-bit tap exactly.
const float* floatTaps(const QvlSeparableSpec* pSpec, const QvlSeparableSpec& spec, float* taps) {
    const auto* stored = reinterpret_cast<const std::byte*>(pSpec) + QvlSeparableSpec::tapsAt;
    for (int64_t i = 0; i < int64_t{spec.width} + spec.height; ++i) {
        taps[i] = spec.tapType == QVL_32F ? loadAt<float>(stored + 4 * i) : loadAt<int16_t>(stored + 2 * i);
    }
    return taps;
}

// Five taps on bytes promise their exact sum, rounded once. Floats keep that unless the taps are so heavy
// that a sum on the way can pass 2^24.
template <int C>
bool filterFiveHeavyTaps(const uint8_t* cells, const float* taps, float reciprocal, float* dst, int64_t n) {
    float total = 0;
    for (int j = 0; j < 5; ++j) total += std::fabs(taps[j]);
    if (255 * total <= 1 << 24) return false;
    for (int64_t i = 0; i < n; ++i) {
        double sum = 0;
        for (int j = 0; j < 5; ++j) sum += static_cast<double>(taps[j]) * cells[i + j * C];
        dst[i] = static_cast<float>(sum) * reciprocal;
    }
    return true;
}

// Float taps have no divisor.
template <class T, class F>
F divided(F sum, float reciprocal) {
    return takesFloatTaps<T> ? sum : sum * reciprocal;
}

// dst[i] = reciprocal * sum of taps[j] * cells[i + j * C]
template <int C, class Src>
void filterRow(const Src* cells, const float* taps, int count, float reciprocal, float* dst, int64_t size) {
    if constexpr (sizeof(Src) == 1) {
        if (count == 5 && filterFiveHeavyTaps<C>(cells, taps, reciprocal, dst, size)) return;
    }
    eachRowSum<C>(cells, taps, count, size, InOrder(),
                  [=](int64_t i, auto sum) { storeFloats(dst + i, divided<Src>(sum, reciprocal)); });
}

// dst[i] = reciprocal * sum of taps[j] * rows[j][i], truncated. Sums of floats start from 0: none is -0.
template <class Dst>
void filterColumns(const Window<float>& rows, const float* taps, float reciprocal, Dst* dst, int64_t n) {
    const auto cells = [=](int j) { return rows[j]; };
    eachSum(taps, rows.taps, n, cells, InOrder(), [=](int64_t i, auto sum) {
        if constexpr (std::same_as<Dst, float>) {
            storeFloats(dst + i, sum + decltype(sum){});
        } else {
            storeTruncated(dst + i, divided<Dst>(sum, reciprocal));
        }
    });
}

// `largestBuffer` is the most that the size query of the same width reports.
template <class Src, class Dst, int C>
QvlStatus filter(View<const Src> src, View<Dst> dst, Size roi, QvlBorderType borderType,
                 const Src* pBorderValue, const QvlSeparableSpec* pSpec, uint8_t* pBuffer,
                 int64_t largestBuffer) {
    constexpr QvlDataType tapType = takesFloatTaps<Src> ? QVL_32F : QVL_16S;
    const IgnoreDenormals control;
    Check check;
    check.notNull(src.data, dst.data, pSpec, pBuffer);
    check.size(roi);
    check.notNull(pBorderValue);
    check.steps(roi.width, C * sizeof(Src), src.step);
    check.steps(roi.width, C * sizeof(Dst), dst.step);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(Dst), dst.step);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.require([&] { return loadAt<QvlSeparableSpec>(pSpec).tapType == tapType; }, QVL_ERR_BAD_SPEC);
    if (check.failed()) return check.status();

    const auto spec = loadAt<QvlSeparableSpec>(pSpec);
    const Bytes needed = bufferBytes(roi, {spec.width, spec.height}, tapType, C);
    if (!needed.fits<int64_t>() || needed > largestBuffer) return QVL_ERR_SIZE;

    const float reciprocal = 1.0f / static_cast<float>(spec.divisor);
    const int anchor = (spec.width - 1) / 2;
    const int64_t rowSize = roi.width * C;
    WorkBuffer buffer(pBuffer);
    const float* const rowTaps = floatTaps(pSpec, spec, buffer.take<float>(Bytes(spec.width) + spec.height));
    const float* const columnTaps = rowTaps + spec.width;
    float* const ring = buffer.take<float>(Bytes(rowSize) * spec.height);
    Src* const ends = buffer.take<Src>(Bytes(C) * stretchScratch(roi.width, spec.width, anchor));

    const Border border{borderType};
    Axis down = border.down(roi.height);
    down.reflectsIntoMemory = false;
    const auto makeRow = [&](int64_t y, float* slot) {
        eachStretch<C>(src.row(y), border.across(roi.width), spec.width, anchor, pBorderValue, ends,
                       [&](const Src* cells, int64_t x, int64_t n) {
                           filterRow<C>(cells, rowTaps, spec.width, reciprocal, slot + x * C, n * C);
                       });
    };
    const auto makeConstant = [&](float* slot) {
        float tapSum = 0;
        for (int i = 0; i < spec.width; ++i) tapSum += rowTaps[i];
        for (int64_t i = 0; i < rowSize; ++i) {
            const float weighted = tapSum * static_cast<float>(pBorderValue[i % C]);
            slot[i] = C == 1 ? weighted / static_cast<float>(spec.divisor) : weighted * reciprocal;
        }
    };
    eachWindow(down, spec.height, ring, rowSize, makeRow, makeConstant, [&](int64_t y, Window<float> rows) {
        filterColumns(rows, columnTaps, reciprocal, dst.row(y), rowSize);
    });
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliFilterSeparableGetSpecSize(QvlSize kernelSize, QvlDataType kernelType, int32_t channels,
                                         int32_t* pSize) {
    return pSize ? specSize(kernelSize, kernelType, channels, pSize) : QVL_ERR_NULL_PTR;
}
QvlStatus qvliFilterSeparableGetSpecSize_L(QvlSize kernelSize, QvlDataType kernelType, int32_t channels,
                                           int32_t* pSize) {
    return specSize(kernelSize, kernelType, channels, pSize);
}

#define INIT_16S(name)                                                                          \
    QvlStatus name(const int16_t* pRowKernel, const int16_t* pColumnKernel, QvlSize kernelSize, \
                   int32_t divisor, int32_t, QvlDataType dataType, int32_t channels,            \
                   QvlSeparableSpec* pSpec) {                                                   \
        return init(pRowKernel, pColumnKernel, kernelSize, divisor,                             \
                    dataType == QVL_16S || dataType == QVL_8U, channels, pSpec);                \
    }
INIT_16S(qvliFilterSeparableInit_16s)
INIT_16S(qvliFilterSeparableInit_16s_L)

#define INIT_32F(name)                                                                                  \
    QvlStatus name(const float* pRowKernel, const float* pColumnKernel, QvlSize kernelSize,             \
                   QvlDataType dataType, int32_t channels, QvlSeparableSpec* pSpec) {                   \
        return init(pRowKernel, pColumnKernel, kernelSize, 1,                                           \
                    dataType == QVL_8U || dataType == QVL_16U || dataType == QVL_32F, channels, pSpec); \
    }
INIT_32F(qvliFilterSeparableInit_32f)
INIT_32F(qvliFilterSeparableInit_32f_L)

QvlStatus qvliFilterSeparableGetBufferSize(QvlSize roi, QvlSize kernelSize, QvlDataType dataType,
                                           QvlDataType kernelType, int32_t channels, int32_t* pSize) {
    if (!pSize) return QVL_ERR_NULL_PTR;
    return bufferSize(roi, kernelSize, dataType, kernelType, channels, pSize);
}
QvlStatus qvliFilterSeparableGetBufferSize_L(QvlSizeL roi, QvlSize kernelSize, QvlDataType dataType,
                                             QvlDataType kernelType, int32_t channels, int64_t* pSize) {
    return bufferSize(roi, kernelSize, dataType, kernelType, channels, pSize);
}

// Each line defines the 32-bit and the _L form. The border value is one value, or a pointer to one for each
// channel.
#define FILTER_FORM(name, Src, Dst, C, Step, Roi, BorderValue, pBorderValue)                               \
    QvlStatus name(const Src* pSrc, Step srcStep, Dst* pDst, Step dstStep, Roi roi,                        \
                   QvlBorderType borderType, BorderValue borderValue, const QvlSeparableSpec* pSpec,       \
                   uint8_t* pBuffer) {                                                                     \
        return filter<Src, Dst, C>({pSrc, srcStep}, {pDst, dstStep}, roi, borderType, pBorderValue, pSpec, \
                                   pBuffer, std::numeric_limits<Step>::max());                             \
    }
#define FILTER_C1(name, Src, Dst)                                       \
    FILTER_FORM(name, Src, Dst, 1, int32_t, QvlSize, Src, &borderValue) \
    FILTER_FORM(name##_L, Src, Dst, 1, int64_t, QvlSizeL, Src, &borderValue)
#define FILTER_CN(name, Src, Dst, C)                                          \
    FILTER_FORM(name, Src, Dst, C, int32_t, QvlSize, const Src*, borderValue) \
    FILTER_FORM(name##_L, Src, Dst, C, int64_t, QvlSizeL, const Src*, borderValue)
FILTER_C1(qvliFilterSeparable_8u_C1R, uint8_t, uint8_t)
FILTER_CN(qvliFilterSeparable_8u_C3R, uint8_t, uint8_t, 3)
FILTER_CN(qvliFilterSeparable_8u_C4R, uint8_t, uint8_t, 4)
FILTER_C1(qvliFilterSeparable_8u16s_C1R, uint8_t, int16_t)
FILTER_CN(qvliFilterSeparable_8u16s_C3R, uint8_t, int16_t, 3)
FILTER_CN(qvliFilterSeparable_8u16s_C4R, uint8_t, int16_t, 4)
FILTER_C1(qvliFilterSeparable_16s_C1R, int16_t, int16_t)
FILTER_CN(qvliFilterSeparable_16s_C3R, int16_t, int16_t, 3)
FILTER_CN(qvliFilterSeparable_16s_C4R, int16_t, int16_t, 4)
FILTER_C1(qvliFilterSeparable_16u_C1R, uint16_t, uint16_t)
FILTER_CN(qvliFilterSeparable_16u_C3R, uint16_t, uint16_t, 3)
FILTER_CN(qvliFilterSeparable_16u_C4R, uint16_t, uint16_t, 4)
FILTER_C1(qvliFilterSeparable_32f_C1R, float, float)
FILTER_CN(qvliFilterSeparable_32f_C3R, float, float, 3)
FILTER_CN(qvliFilterSeparable_32f_C4R, float, float, 4)
