// The buffer sizes that the fixed filters report. They are part of the interface, though far less is used.
#pragma once

#include "filter/derivative_kernels.h"
#include "filter/pipeline_sizes.h"

namespace qvl::fixed_filter {

struct BufferSize {
    int perTap, fixed, bytesPerPixel;
    RowPipelineSize rowPipeline;
    ColumnPipelineSize columnPipeline;

    constexpr Bytes operator()(int64_t width, QvlMaskSize mask) const {
        const int taps = maskTaps(mask);
        // For lowpassSize_8u, width 100 and three taps, the width is rounded up to 112, so the
        // first terms are 112 * 2 * 21 = 4704 and 24 * 3 + 368 = 440.
        return Bytes(width).roundedUp(16) * bytesPerPixel * (2 * taps + 15) + (perTap * taps + fixed) +
               rowPipeline(taps) + columnPipeline(width);
    }
};
// The third number matches what run stores per pixel: the Laplacians' row pass yields two
// intermediate values, hence 8 bytes as floats and 4 as int16_t, twice the other filters' figures.
inline constexpr BufferSize laplacianSize_32f{48, 576, 8, rowPipeline_32f_C1, columnPipeline_32f};
inline constexpr BufferSize laplacianSize_8u16s{48, 576, 4, rowPipeline_8u16s_C1, columnPipeline_16s_C1};
inline constexpr BufferSize lowpassSize_32f{24, 304, 4, rowPipeline_32f_C1, columnPipeline_32f};
inline constexpr BufferSize lowpassSize_8u{24, 368, 2, rowPipeline_8u16s_C1, columnPipeline_16s_C1};
inline constexpr BufferSize sobelCrossSize_32f{24, 368, 4, rowPipeline_32f_C1, columnPipeline_32f};
inline constexpr BufferSize sobelCrossSize_8u16s = lowpassSize_8u;

}  // namespace qvl::fixed_filter
