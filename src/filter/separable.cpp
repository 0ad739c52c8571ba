#include "qvlcv/separable.h"

#include <cmath>
#include <numeric>
#include <optional>

#include "core/check.h"
#include "core/float_control.h"
#include "core/unaligned.h"
#include "core/work_buffer.h"
#include "filter/pipeline.h"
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

template <class Tap>
struct Kernels {
    Kernel<Tap> row, column;
};

// The kernels of a spec, which may lie at any address, with their taps as aligned arrays of Tap. A float
// holds a 16-bit tap exactly.
template <class Tap, class StoredTap>
Kernels<Tap> copyKernels(const QvlSeparableSpec* pSpec, WorkBuffer& buffer) {
    const auto spec = loadAt<QvlSeparableSpec>(pSpec);
    const ArrayAt<StoredTap> stored{reinterpret_cast<const std::byte*>(pSpec) + QvlSeparableSpec::tapsAt};
    const int64_t count = int64_t{spec.width} + spec.height;
    Tap* const taps = buffer.take<Tap>(count);
    for (int64_t i = 0; i < count; ++i) taps[i] = stored[i];
    return {{taps, spec.width, spec.divisor}, {taps + spec.width, spec.height, spec.divisor}};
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

// The two passes in floats, for any image and any taps. Each pass multiplies by the divisor's reciprocal.
template <class Src, class Dst, int C>
struct FloatPasses {
    using Value = float;
    Kernel<float> row, column;
    float reciprocal = row.reciprocal();

    void filterRow(const Src* cells, float* dst, int64_t n) const {
        if constexpr (sizeof(Src) == 1) {
            if (row.size == 5 && filterFiveHeavyTaps<C>(cells, row.taps, reciprocal, dst, n)) return;
        }
        eachRowSum<C>(
            cells, row.taps, row.size, n, InOrder(),
            [dst, factor = reciprocal](int64_t i, auto sum) { storeFloats(dst + i, divided(sum, factor)); });
    }

    void filterConstantRow(const Src* pixel, float* dst, int64_t n) const {
        float tapSum = 0;
        for (int j = 0; j < row.size; ++j) tapSum += row.taps[j];
        for (int64_t i = 0; i < n; ++i) {
            const float weighted = tapSum * static_cast<float>(pixel[i % C]);
            dst[i] = C == 1 ? weighted / static_cast<float>(row.divisor) : weighted * reciprocal;
        }
    }

    // Integer results are truncated. Sums of floats start from 0: none is -0.
    void filterColumns(const Window<float>& rows, Dst* dst, int64_t n) const {
        const auto cells = [=](int j) { return rows[j]; };
        eachSum(column.taps, column.size, n, cells, InOrder(),
                [dst, factor = reciprocal](int64_t i, auto sum) {
                    if constexpr (std::same_as<Dst, float>) {
                        storeFloats(dst + i, sum + decltype(sum){});
                    } else {
                        storeTruncated(dst + i, divided(sum, factor));
                    }
                });
    }

    // Float taps have no divisor.
    template <class F>
    static F divided(F sum, float factor) {
        return takesFloatTaps<Src> ? sum : sum * factor;
    }
};

// The division of 16-bit sums by 2^shift, toward zero.
struct WordDivision {
    int shift;
    bool isSigned;
};

// Of one sum or of eight.
int16_t unsignedQuotient(int16_t sum, int shift) {
    return static_cast<int16_t>(static_cast<uint16_t>(sum) >> shift);
}
__m128i unsignedQuotient(__m128i sums, int shift) { return _mm_srli_epi16(sums, shift); }
int16_t signedQuotient(int16_t sum, int shift) {
    return static_cast<int16_t>(sum < 0 ? -(-sum >> shift) : sum >> shift);
}
__m128i signedQuotient(__m128i sums, int shift) {
    return _mm_sign_epi16(_mm_srli_epi16(_mm_abs_epi16(sums), shift), sums);
}

bool hasNegativeTap(const Kernel<int16_t>& kernel) {
    return *std::min_element(kernel.taps, kernel.taps + kernel.size) < 0;
}

// The division by the divisor's square, if the divisor is a power of two and every sum of bytes fits 16 bits.
// Sums that cannot be negative may use all 16, where the division brings them back into the range of int16_t.
std::optional<WordDivision> exactWordDivision(const Kernels<int16_t>& kernels) {
    const auto& [row, column] = kernels;
    const int64_t rowWeight = absoluteSum(row.taps, row.size);
    if (!row.dividesByPowerOfTwo() || rowWeight > INT8_MAX) return {};
    const int shift = std::min(2 * std::countr_zero(static_cast<uint32_t>(row.divisor)), 16);
    const bool isSigned = shift == 0 || hasNegativeTap(row) || hasNegativeTap(column);
    const Bytes largestSum = Bytes(255) * rowWeight * absoluteSum(column.taps, column.size);
    if (largestSum > (isSigned ? INT16_MAX : UINT16_MAX)) return {};
    return WordDivision{shift, isSigned};
}

// Stores one or eight 16-bit results, saturated.
void storeWords(uint8_t* p, int16_t v) { *p = static_cast<uint8_t>(std::clamp<int>(v, 0, 255)); }
void storeWords(uint8_t* p, __m128i v) {
    _mm_storel_epi64(reinterpret_cast<__m128i*>(p), _mm_packus_epi16(v, v));
}
void storeWords(int16_t* p, auto v) { storeAt(p, v); }

// Sixteen outputs of a row. One instruction multiplies and adds two taps, which have to fit int8_t.
template <int C, class Taps>
void filterSixteenBytes(const uint8_t* cells, const Taps& taps, int16_t* dst) {
    const int count = taps.size();
    __m128i low = _mm_setzero_si128(), high = low;
    for (int j = 0; j < count; j += 2) {
        const int next = std::min(j + 1, count - 1), nextTap = next > j ? taps[next] : 0;
        const __m128i pair =
            _mm_set1_epi16(static_cast<int16_t>(static_cast<uint8_t>(taps[j]) | nextTap << 8));
        const auto a = loadAt<__m128i>(cells + int64_t{j} * C),
                   b = loadAt<__m128i>(cells + int64_t{next} * C);
        low = _mm_add_epi16(low, _mm_maddubs_epi16(_mm_unpacklo_epi8(a, b), pair));
        high = _mm_add_epi16(high, _mm_maddubs_epi16(_mm_unpackhi_epi8(a, b), pair));
    }
    storeAt(dst, low);
    storeAt(dst + 8, high);
}

// The two passes in 16-bit integers, for bytes under light taps whose divisor is a power of two. Floats would
// hold every step exactly, so dividing once at the end gives the same results, more than twice as fast.
template <class Dst, int C>
struct WordPasses {
    using Value = int16_t;
    Kernel<int16_t> row, column;
    WordDivision division;

    [[gnu::flatten]] void filterRow(const uint8_t* cells, int16_t* dst, int64_t n) const {
        const auto under = [=](int64_t j) { return cells + j * C; };
        withTaps(row.taps, row.size, [=](auto taps) {
            if (n < 16) {
                for (int64_t i = 0; i < n; ++i)
                    dst[i] = static_cast<int16_t>(wrappedSum(taps, taps.size(), i, under));
                return;
            }
#pragma GCC unroll 2
            for (int64_t i = 0; i < n - 16; i += 16) filterSixteenBytes<C>(cells + i, taps, dst + i);
            filterSixteenBytes<C>(cells + n - 16, taps, dst + n - 16);
        });
    }

    void filterConstantRow(const uint8_t* pixel, int16_t* dst, int64_t n) const {
        const int64_t tapSum = std::accumulate(row.taps, row.taps + row.size, int64_t{0});
        for (int64_t i = 0; i < n; ++i) dst[i] = static_cast<int16_t>(tapSum * pixel[i % C]);
    }

    [[gnu::flatten]] void filterColumns(const Window<int16_t>& rows, Dst* dst, int64_t n) const {
        const auto cells = [=](int j) { return rows[j]; };
        const int shift = division.shift;
        if (shift == 0) {
            eachWordSum(column, n, cells, [=](int64_t i, auto sum) { storeWords(dst + i, sum); });
        } else if (division.isSigned) {
            eachWordSum(column, n, cells,
                        [=](int64_t i, auto sum) { storeWords(dst + i, signedQuotient(sum, shift)); });
        } else {
            eachWordSum(column, n, cells,
                        [=](int64_t i, auto sum) { storeWords(dst + i, unsignedQuotient(sum, shift)); });
        }
    }
};

template <int C, class Src, class Dst, class Passes>
void run(View<const Src> src, View<Dst> dst, Size roi, Border border, const Src* pBorderValue,
         const Passes& passes, WorkBuffer buffer) {
    using Value = typename Passes::Value;
    const int width = passes.row.size, height = passes.column.size, anchor = (width - 1) / 2;
    const int64_t rowSize = roi.width * C;
    Value* const ring = buffer.take<Value>(Bytes(rowSize) * height);
    Src* const ends = buffer.take<Src>(Bytes(C) * stretchScratch(roi.width, width, anchor));

    const Axis across = border.across(roi.width);
    Axis down = border.down(roi.height);
    down.reflectsIntoMemory = false;
    const auto makeRow = [&](int64_t y, Value* slot) {
        eachStretch<C>(
            src.row(y), across, width, anchor, pBorderValue, ends,
            [&](const Src* cells, int64_t x, int64_t n) { passes.filterRow(cells, slot + x * C, n * C); });
    };
    const auto makeConstant = [&](Value* slot) { passes.filterConstantRow(pBorderValue, slot, rowSize); };
    eachWindow(down, height, ring, rowSize, makeRow, makeConstant,
               [&](int64_t y, Window<Value> rows) { passes.filterColumns(rows, dst.row(y), rowSize); });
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

    if constexpr (std::same_as<Src, uint8_t>) {
        WorkBuffer buffer(pBuffer);
        const Kernels<int16_t> kernels = copyKernels<int16_t, int16_t>(pSpec, buffer);
        if (const std::optional<WordDivision> division = exactWordDivision(kernels)) {
            run<C>(src, dst, roi, Border{borderType}, pBorderValue,
                   WordPasses<Dst, C>{kernels.row, kernels.column, *division}, buffer);
            return QVL_OK;
        }
    }
    WorkBuffer buffer(pBuffer);
    const Kernels<float> kernels =
        copyKernels<float, std::conditional_t<takesFloatTaps<Src>, float, int16_t>>(pSpec, buffer);
    run<C>(src, dst, roi, Border{borderType}, pBorderValue,
           FloatPasses<Src, Dst, C>{kernels.row, kernels.column}, buffer);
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
