// The filters with fixed kernels and their loop, for any kind of border.
#pragma once

#include <array>

#include "core/work_buffer.h"
#include "filter/box.h"
#include "filter/derivatives.h"
#include "filter/window.h"

namespace qvl::fixed_filter {

// A filter is a pass along the rows and a pass down the columns:
//
//     row(p)      one or two intermediate values for a pixel; p(i) is the pixel i steps to the right
//     column(r)   the result; r(j, v) is intermediate value v of the pixel j rows down, r(j) value 0
//
// Floats are added in the order written here; integers are exact and stay within 16 bits.
template <int k>
struct Lowpass {
    static constexpr int taps = k;
    static auto row(auto p) { return std::array{Box<k>::row(p)}; }
    static auto column(auto r) { return Box<k>::mean(Box<k>::column(r)); }
};

template <int k>
struct SobelCross {
    static constexpr int taps = k;
    // Left minus right.
    static auto row(auto p) {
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

// Intermediate value v of the pixel src[x] goes to filtered[v * pitch + x].
template <class Filter, class Src, class Value>
[[gnu::noinline]] void filterRow(const Src* src, Value* filtered, int64_t pitch, int64_t n) {
#pragma GCC ivdep
    for (int64_t x = 0; x < n; ++x) {
        const auto values = Filter::row([=](int step) { return +src[x + step]; });
        for (size_t v = 0; v < values.size(); ++v) filtered[v * pitch + x] = values[v];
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
    // The intermediate values of a row of ones; times the border value, those of a constant row.
    const auto tapSums = Filter::row([](int) { return +Value{1}; });
    const int64_t pitch = Bytes(roi.width).roundedUp(16).count, rowSize = pitch * tapSums.size();
    WorkBuffer buffer(pBuffer);
    Value* const ring = buffer.take<Value>(rowSize * taps);
    Src* const ends = buffer.take<Src>(stretchScratch(roi.width, taps, reach));

    const auto makeRow = [=](int64_t y, Value* filtered) {
        eachStretch<1>(src.row(y), border.across(roi.width), taps, reach, &borderValue, ends,
                       [=](const Src* stretch, int64_t x, int64_t n) {
                           filterRow<Filter>(stretch + reach, filtered + x, pitch, n);
                       });
    };
    const auto makeConstant = [=](Value* filtered) {
        for (const auto tapSum : tapSums) filtered = std::fill_n(filtered, pitch, tapSum * borderValue);
    };
    eachWindow(
        border.down(roi.height), taps, ring, rowSize, makeRow, makeConstant,
        [=](int64_t y, Window<Value> rows) { filterColumns<Filter>(rows, pitch, dst.row(y), roi.width); });
}

}  // namespace qvl::fixed_filter
