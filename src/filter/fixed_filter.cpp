#include "qvlcv/fixed_filter.h"

#include <array>

#include "core/check.h"
#include "core/work_buffer.h"
#include "filter/box.h"
#include "filter/derivative_kernels.h"
#include "filter/pipeline_sizes.h"
#include "filter/window.h"

namespace qvl {
namespace {

// A filter is two formulas. row: what a row keeps of the pixels p(i), i steps to the right; one or two
// values. column: the result from r(j, n), value n of the row j steps down. Floats are added in the order
// written here; integers are exact and stay within 16 bits.
template <int k>
struct Lowpass {
    static constexpr int taps = k;
    static auto row(auto p) { return std::array{Box<k>::row(p)}; }
    static auto column(auto r) { return Box<k>::mean(Box<k>::column(r)); }
};

template <int k>
struct SobelCross {
    static constexpr int taps = k;
    static auto row(auto p) {  // left minus right
        return std::array{Sobel<k>::difference([=](int step) { return p(-step); })};
    }
    static auto column(auto r) { return Sobel<k>::difference(r); }
};

struct Laplacian3 {
    static constexpr int taps = 3;
    static auto row(auto p) { return std::array{p(-1) + p(1), p(0)}; }
    static auto column(auto r) { return 2 * (r(-1) + r(1)) - 8 * r(0, 1); }
};

struct Laplacian5 {
    static constexpr int taps = 5;
    static auto row(auto p) { return std::array{Sobel<5>::secondDifference(p), Sobel<5>::smooth(p)}; }
    static auto column(auto r) {
        const auto across = (r(-2) + r(2)) + (4 * (r(-1) + r(1)) + 6 * r(0));
        return across + Sobel<5>::secondDifference([=](int step) { return r(step, 1); });
    }
};

// Value v of the pixel at cells[x] goes to kept[v * pitch + x].
template <class Filter, class Src, class Value>
[[gnu::noinline]] void filterRow(const Src* cells, Value* kept, int64_t pitch, int64_t n) {
#pragma GCC ivdep
    for (int64_t x = 0; x < n; ++x) {
        const auto values = Filter::row([=](int step) { return +cells[x + step]; });
        for (size_t v = 0; v < values.size(); ++v) kept[v * pitch + x] = values[v];
    }
}

template <class Filter, class Value, class Dst>
void filterColumns(const Window<Value>& rows, int64_t pitch, Dst* dst, int64_t n) {
    std::array<const Value*, Filter::taps> window;
    for (int j = 0; j < Filter::taps; ++j) window[j] = rows[j];
#pragma GCC ivdep
    for (int64_t x = 0; x < n; ++x) {
        dst[x] = Filter::column(
            [=](int step, int v = 0) { return +window[Filter::taps / 2 + step][v * pitch + x]; });
    }
}

template <class Filter, class Src, class Dst>
void run(View<const Src> src, View<Dst> dst, Size roi, Border border, Src borderValue, uint8_t* pBuffer) {
    using Value = std::conditional_t<std::same_as<Src, float>, float, int16_t>;
    constexpr int taps = Filter::taps, reach = taps / 2;
    const auto tapSums = Filter::row([](int) { return +Value{1}; });
    const int64_t pitch = Bytes(roi.width).roundedUp(16).count, rowSize = pitch * tapSums.size();
    WorkBuffer buffer(pBuffer);
    Value* const ring = buffer.take<Value>(rowSize * taps);
    Src* const ends = buffer.take<Src>(stretchScratch(roi.width, taps, reach));

    const auto makeRow = [=](int64_t y, Value* kept) {
        eachStretch<1>(src.row(y), border.across(roi.width), taps, reach, &borderValue, ends,
                       [=](const Src* cells, int64_t x, int64_t n) {
                           filterRow<Filter>(cells + reach, kept + x, pitch, n);
                       });
    };
    const auto makeConstant = [=](Value* kept) {
        for (const auto tapSum : tapSums) kept = std::fill_n(kept, pitch, tapSum * borderValue);
    };
    eachWindow(
        border.down(roi.height), taps, ring, rowSize, makeRow, makeConstant,
        [=](int64_t y, Window<Value> rows) { filterColumns<Filter>(rows, pitch, dst.row(y), roi.width); });
}

// What the filters report for their work buffer: far more than run() takes, as callers know it.
struct BufferSize {
    int perTap, fixed, bytesPerPixel;
    RowPipelineSize rowPipeline;
    ColumnPipelineSize columnPipeline;

    constexpr Bytes operator()(int64_t width, QvlMaskSize mask) const {
        const int taps = maskTaps(mask);
        return Bytes(width).roundedUp(16) * bytesPerPixel * (2 * taps + 15) + (perTap * taps + fixed) +
               rowPipeline(taps) + columnPipeline(width);
    }
};
constexpr BufferSize laplacianSize_32f{48, 576, 8, rowPipeline_32f_C1, columnPipeline_32f};
constexpr BufferSize laplacianSize_8u16s{48, 576, 4, rowPipeline_8u16s_C1, columnPipeline_16s_C1};
constexpr BufferSize lowpassSize_32f{24, 304, 4, rowPipeline_32f_C1, columnPipeline_32f};
constexpr BufferSize lowpassSize_8u{24, 368, 2, rowPipeline_8u16s_C1, columnPipeline_16s_C1};
constexpr BufferSize sobelCrossSize_32f{24, 368, 4, rowPipeline_32f_C1, columnPipeline_32f};
constexpr BufferSize sobelCrossSize_8u16s = lowpassSize_8u;

QvlStatus reportSize(BufferSize bufferSize, Size roi, QvlMaskSize mask, int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(isFixedMask(mask), QVL_ERR_MASK_SIZE);
    return check.report(bufferSize(roi.width, mask), pSize);
}

template <class Filter3, class Filter5, class Src, class Dst>
QvlStatus filter(BufferSize bufferSize, View<const Src> src, View<Dst> dst, Size roi, QvlMaskSize mask,
                 QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {
    Check check;
    check.notNull(src.data, dst.data, pBuffer);
    check.size(roi);
    check.steps(roi.width, sizeof(Src), src.step);
    check.steps(roi.width, sizeof(Dst), dst.step);
    check.aligned(sizeof(Src), src.step);
    check.aligned(sizeof(Dst), dst.step);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.require(isFixedMask(mask), QVL_ERR_MASK_SIZE);
    check.require(bufferSize(roi.width, mask).fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    const auto chosen = mask == QVL_MASK_3X3 ? run<Filter3, Src, Dst> : run<Filter5, Src, Dst>;
    chosen(src, dst, roi, Border{borderType}, borderValue, pBuffer);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define GET_BUFFER_SIZE(name, bufferSize)                           \
    QvlStatus name(QvlSize roi, QvlMaskSize mask, int32_t* pSize) { \
        return reportSize(bufferSize, roi, mask, pSize);            \
    }
GET_BUFFER_SIZE(qvliFilterLaplacianGetBufferSize_32f_C1R, laplacianSize_32f)
GET_BUFFER_SIZE(qvliFilterLaplacianGetBufferSize_8u16s_C1R, laplacianSize_8u16s)
GET_BUFFER_SIZE(qvliFilterLowpassGetBufferSize_32f_C1R, lowpassSize_32f)
GET_BUFFER_SIZE(qvliFilterLowpassGetBufferSize_8u_C1R, lowpassSize_8u)
GET_BUFFER_SIZE(qvliFilterSobelCrossGetBufferSize_32f_C1R, sobelCrossSize_32f)
GET_BUFFER_SIZE(qvliFilterSobelCrossGetBufferSize_8u16s_C1R, sobelCrossSize_8u16s)

#define FILTER(name, Src, Dst, Filter3, Filter5, bufferSize)                                               \
    QvlStatus name(const Src* pSrc, int32_t srcStep, Dst* pDst, int32_t dstStep, QvlSize roi,              \
                   QvlMaskSize mask, QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {        \
        return filter<Filter3, Filter5, Src, Dst>(bufferSize, {pSrc, srcStep}, {pDst, dstStep}, roi, mask, \
                                                  borderType, borderValue, pBuffer);                       \
    }
FILTER(qvliFilterLaplacianBorder_32f_C1R, float, float, Laplacian3, Laplacian5, laplacianSize_32f)
FILTER(qvliFilterLaplacianBorder_8u16s_C1R, uint8_t, int16_t, Laplacian3, Laplacian5, laplacianSize_8u16s)
FILTER(qvliFilterLowpassBorder_32f_C1R, float, float, Lowpass<3>, Lowpass<5>, lowpassSize_32f)
FILTER(qvliFilterLowpassBorder_8u_C1R, uint8_t, uint8_t, Lowpass<3>, Lowpass<5>, lowpassSize_8u)
FILTER(qvliFilterSobelCrossBorder_32f_C1R, float, float, SobelCross<3>, SobelCross<5>, sobelCrossSize_32f)
FILTER(qvliFilterSobelCrossBorder_8u16s_C1R, uint8_t, int16_t, SobelCross<3>, SobelCross<5>,
       sobelCrossSize_8u16s)
