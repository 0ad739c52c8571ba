// Row filters beside those of the row pipeline. No export calls them.
#pragma once

#include "filter/row_orders.h"
#include "filter/window.h"

namespace qvl {

// The order of additions for 3 or 5 float taps on 16s rows.
struct ShortFloatKernelOrder {
    bool isSymmetric;

    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return pixel(j) * taps[j]; };
        if (taps.size() == 3)
            return isSymmetric ? Symmetric()(taps, pixel) : (product(0) + product(2)) + product(1);
        if (isSymmetric)
            return (pixel(0) + pixel(4)) * taps[4] + ((pixel(1) + pixel(3)) * taps[3] + product(2));
        return ((product(0) + product(3)) + product(4)) + (product(1) + product(2));
    }
};

// dst[x] = the sum of taps[t] * src[x + t] for n outputs and 3 or 5 taps, saturated and rounded in the
// caller's mode.
inline void rowPipelineFloatKernel(const int16_t* src, int16_t* dst, const float* taps, int size, int64_t n) {
    const ShortFloatKernelOrder order{isSymmetric(taps, size)};
    eachLane(n, [=](auto lane, int64_t x) {
        const auto pixel = [=](int t) { return load<decltype(lane)>(src + x + t); };
        storeNearest(dst + x, order(AnyTaps<const float*>{taps, size}, pixel));
    });
}

// The same sum of floats for any number of taps.
inline void rowPipelineNKernelMain(const float* src, float* dst, const float* taps, int size, int64_t n) {
    eachRowSum<1>(src, taps, size, n, row_pipeline::ByThrees(),
                  [=](int64_t x, auto sum) { storeFloats(dst + x, sum); });
}

// Filters rows with the taps k0 k1 k2 k1 k0 and a replicated border. The exact sums are multiplied by
// `scale`, saturated and rounded in the caller's mode. Stops at the first null row, and then returns false.
inline bool rowPipelineLowKernel5SymScale(View<const int16_t> src, int16_t* const* ppDst, Size roi,
                                          const std::array<int16_t, 3>& k, double scale) {
    constexpr int taps = 5, anchor = 2;
    int16_t ends[stretchScratch(taps, taps, anchor)];
    const int16_t noConstant = 0;
    for (int64_t y = 0; y < roi.height; ++y) {
        if (!ppDst[y]) return false;
        const auto filter = [&](const int16_t* p, int64_t first, int64_t n) {
            for (int64_t x = first; x < first + n; ++x, ++p) {
                const double sum = double(p[0] + p[4]) * k[0] + double(p[1] + p[3]) * k[1] + p[2] * k[2];
                const double saturated = std::clamp(sum * scale, -32768.0, 32767.0);
                ppDst[y][x] = static_cast<int16_t>(_mm_cvtsd_si32(_mm_set_sd(saturated)));
            }
        };
        eachStretch<1>(src.row(y), {roi.width, QVL_BORDER_REPLICATE}, taps, anchor, &noConstant, ends,
                       filter);
    }
    return true;
}

}  // namespace qvl
