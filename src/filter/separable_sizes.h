// The sizes that the separable filter reports. They are part of the interface, though less is used.
#pragma once

#include "core/bytes.h"
#include "image/data_type.h"

namespace qvl::separable {

constexpr Bytes specBytes(QvlSize kernel, QvlDataType kernelType) {
    return (Bytes(kernel.width) + kernel.height) * elementBytesOf(kernelType) + 127;
}

// Enough for the taps as floats, a ring of filtered rows and the bordered ends of a row.
constexpr Bytes bufferBytes(Size roi, QvlSize kernel, QvlDataType kernelType, int32_t channels) {
    const Bytes ends = Bytes(kernel.width) * elementBytesOf(kernelType);
    const Bytes ring = (Bytes(roi.width) + (int64_t{kernel.width} - 1)) * kernel.height;
    return (ends + ring) * sizeof(float) * channels + Bytes(kernel.height) * 8 + 64;
}

}  // namespace qvl::separable
