// The sizes that the Gaussian filter reports. They are part of the interface, though less is used.
#pragma once

#include "core/bytes.h"
#include "filter/pipeline_sizes.h"

namespace qvl::gaussian {

inline constexpr int initBufferBytes = 64;

// The spec as GetSpecSize reports it: half of the kernel as floats, and a header.
constexpr Bytes specBytes(int32_t kernelSize) { return (Bytes(kernelSize) + 1).count / 2 * 4 + 128; }

// The spec as the 32-bit GetBufferSize reports it.
constexpr Bytes specBytes32(int32_t kernelSize, QvlDataType dataType) {
    const Bytes unused = dataType == QVL_32F ? (Bytes(kernelSize) * 4).roundedUp(16) + 32
                                             : (Bytes(kernelSize) * 2).roundedUp(8) + 36;
    return unused + specBytes(kernelSize);
}

// The work buffer that the filter needs: a ring of float rows, and one more row for the bordered ends of a
// row.
constexpr Bytes ringBufferBytes(int64_t width, int32_t kernelSize, int32_t channels) {
    const Bytes row = (Bytes(width) * 4 * channels).roundedUp(64);
    return row * (Bytes(kernelSize) + 1) + Bytes(12) * kernelSize + 64;
}

constexpr RowPipelineSize rowPipelineFor(QvlDataType dataType, int32_t channels) {
    if (dataType == QVL_8U) return channels == 1 ? rowPipeline_8u16s_C1 : rowPipeline_8u16s_C3;
    if (dataType == QVL_16U) return channels == 1 ? rowPipeline_16u_C1 : rowPipeline_16u_C3;
    if (dataType == QVL_16S) return channels == 1 ? rowPipeline_16s_C1 : rowPipeline_16s_C3;
    return channels == 1 ? rowPipeline_32f_C1 : rowPipeline_32f_C3;
}

constexpr ColumnPipelineSize columnPipelineFor(QvlDataType dataType, int32_t channels) {
    if (dataType == QVL_32F) return columnPipeline_32f;
    if (dataType == QVL_16U) return columnPipeline_16u;
    return channels == 1 ? columnPipeline_16s_C1 : columnPipeline_16s_C3;
}

// What filtering with a row and a column pipeline would need. The 32-bit GetBufferSize reports this where it
// is more than the ring and fits an int32_t.
constexpr Bytes pipelinesBufferBytes(Size roi, int32_t kernelSize, QvlDataType dataType, int32_t channels) {
    const bool isFloat = dataType == QVL_32F;
    const int64_t stripHeight = std::min<int64_t>(roi.height, kernelSize);
    const Bytes rowBytes = ((Bytes(roi.width) + kernelSize) * channels).roundedUp(8) * (isFloat ? 4 : 2);
    const Bytes rowCount = Bytes(isFloat ? kernelSize : kernelSize - 1) + stripHeight + kernelSize;
    const Bytes rowPointers = Bytes(8) * ((isFloat ? stripHeight : roi.height) + kernelSize);
    return rowBytes * rowCount + rowPointers + rowPipelineFor(dataType, channels)(kernelSize) +
           columnPipelineFor(dataType, channels)(roi.width) + 192;
}

}  // namespace qvl::gaussian
