// Row filters beside those of the row pipeline. No export calls them.
#pragma once

#include "filter/row_pipeline.h"

namespace qvl {

// dst[x] = the sum of taps[t] * src[x + t] for n outputs and 3 or 5 taps, saturated and rounded in the
// caller's mode.
inline void rowPipelineFloatKernel(const int16_t* src, int16_t* dst, const float* taps, int size, int64_t n) {
    const bool symmetric = isSymmetric(taps, size);
    const auto order = [=](const auto& k, auto s) {
        if (size == 3) return symmetric ? Symmetric()(k, s) : (s(0) * k[0] + s(2) * k[2]) + s(1) * k[1];
        if (symmetric) return (s(0) + s(4)) * k[4] + ((s(1) + s(3)) * k[3] + s(2) * k[2]);
        return ((s(0) * k[0] + s(3) * k[3]) + s(4) * k[4]) + (s(1) * k[1] + s(2) * k[2]);
    };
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
                const double held = std::clamp(sum * scale, -32768.0, 32767.0);
                ppDst[y][x] = static_cast<int16_t>(_mm_cvtsd_si32(_mm_set_sd(held)));
            }
        };
        eachStretch<1>(src.row(y), {roi.width, QVL_BORDER_REPLICATE}, taps, anchor, &noConstant, ends,
                       filter);
    }
    return true;
}

}  // namespace qvl
