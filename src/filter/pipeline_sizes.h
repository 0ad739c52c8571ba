// The buffer sizes that the row and column pipelines report; other filters include them in their own. They
// are part of the interface, though less is used.
#pragma once

#include "core/check.h"

namespace qvl {

// A row pipeline's buffer grows with the number of taps alone.
struct RowPipelineSize {
    int perTap, fixed;

    constexpr Bytes operator()(int32_t taps) const { return Bytes(taps) * perTap + fixed; }
};
inline constexpr RowPipelineSize rowPipeline_16s_C1{48, 112}, rowPipeline_16s_C3{40, 96};
inline constexpr RowPipelineSize rowPipeline_16u_C1{48, 80}, rowPipeline_16u_C3{112, 80};
inline constexpr RowPipelineSize rowPipeline_32f_C1{128, 96}, rowPipeline_32f_C3{192, 64};
inline constexpr RowPipelineSize rowPipeline_8u16s_C1{36, 144}, rowPipeline_8u16s_C3{60, 144};
inline constexpr RowPipelineSize rowPipeline_Low_16s_C1{24, 96}, rowPipeline_Low_16s_C3{208, 96};

// A column pipeline's buffer grows with the width in pixels alone.
struct ColumnPipelineSize {
    int perPixel, widthMultiple, fixed;

    constexpr Bytes operator()(int64_t width) const {
        return Bytes(width).roundedUp(widthMultiple) * perPixel + fixed;
    }
};
// The 16s8u and 16s8s forms report the sizes of 16s.
inline constexpr ColumnPipelineSize columnPipeline_16s_C1{12, 4, 64}, columnPipeline_16s_C3{36, 4, 64};
inline constexpr ColumnPipelineSize columnPipeline_16u{0, 1, 32}, columnPipeline_32f{0, 1, 32};
inline constexpr ColumnPipelineSize columnPipeline_Low_16s_C1{12, 8, 64},
    columnPipeline_Low_16s_C3{36, 8, 64};

// Checks the arguments of a size query of either pipeline, and reports the size.
constexpr QvlStatus reportPipelineSize(Bytes size, QvlSize roi, int32_t kernelSize, int32_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.size(roi);
    check.require(kernelSize >= 1, QVL_ERR_SIZE);
    return check.report(size, pBufferSize);
}

}  // namespace qvl
