// The size queries of the gradient and the box mean. The reported sizes are part of the interface, as terms
// in those of the corner and edge detectors, though less is used.
#pragma once

#include <algorithm>

#include "core/check.h"
#include "filter/derivative_kernels.h"
#include "image/data_type.h"

namespace qvl {

// Counts a block along the longer side, widened by taps - 1 in both directions, and a row of 4 or
// 8 bytes per pixel whatever the channels. One QVL_8U channel of 100 x 50 with 3 taps gives 102 *
// 3 + 400 = 706.
constexpr Bytes gradientSize(Size roi, int taps, QvlDataType type, int channels = 1) {
    const int64_t shorter = std::min(roi.width, roi.height), longer = std::max(roi.width, roi.height);
    // A side below 2 * (taps - 1) counts whole, so a larger image can report less: with 3 taps, a
    // shorter side of 3 gives 3, but one of 4 gives 1.
    const int64_t strip = shorter < 2 * (taps - 1) ? shorter : taps / 2;
    const Bytes block = Bytes(longer + taps - 1) * (strip + taps - 1) * (elementBytesOf(type) * channels);
    return block + Bytes(roi.width) * (type == QVL_8U ? 4 : 8);
}

constexpr QvlStatus gradientBorderGetBufferSize(Size roi, QvlMaskSize mask, QvlDataType type,
                                                int32_t channels, int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(isFixedMask(mask), QVL_ERR_MASK_SIZE);
    check.require(isCommonType(type), QVL_ERR_DATA_TYPE);
    check.require(channels == 1 || channels == 3, QVL_ERR_SINGLE_CHANNEL);
    if (check.failed()) return check.status();

    return report(gradientSize(roi, maskTaps(mask), type, channels), pSize);
}

constexpr Bytes boxMeanSize(Size roi, Size mask, QvlDataType type = QVL_32F, int channels = 1) {
    const int pixelBytes = elementBytesOf(type) * channels;
    const Bytes width = roi.width + mask.width - 1, height = roi.height + mask.height - 1;

    // The thickness of the strips along two opposite sides, added up.
    const auto thickness = [](int64_t side) { return 2 * (side + side / 2 - 1) + (side == 2); };
    // A mask side of 1 adds no strips; sides of 2 and 3 have thickness 5 and 6.
    const Bytes strips = (height * thickness(mask.width) + width * thickness(mask.height)) * (4 * channels);
    const Bytes row = (width + 4) * (channels == 1 ? 4 : 16);

    const bool isNarrow = roi.width < 2 * mask.width || roi.height < 2 * mask.height;
    // This case counts a row for the full mask height, the others for half of it, rounded up.
    if (!isNarrow && type == QVL_32F && channels == 1) {
        return strips + row + Bytes(roi.width).roundedUp(4) * mask.height * 4 + 64;
    }
    const Bytes upperRows = (mask.height + 1) / 2;
    const Bytes ring = upperRows * roi.width * pixelBytes + 64;
    const Bytes borderedImage = isNarrow ? width * height * pixelBytes : 0;
    // The ring and the bordered image are alternatives, so only the larger counts. For one QVL_8U
    // channel, a 10 x 10 image and a 3 x 3 mask: 576 + 64 + 84 + 16 = 740.
    return strips + row + std::max(ring, borderedImage) + upperRows * 8;
}

constexpr QvlStatus boxMeanGetBufferSize(Size roi, Size mask, QvlDataType type, int32_t channels,
                                         int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(mask.width >= 1 && mask.height >= 1, QVL_ERR_MASK_SIZE);
    check.require(isCommonType(type), QVL_ERR_DATA_TYPE);
    check.require(channels == 1 || channels == 3 || channels == 4, QVL_ERR_SINGLE_CHANNEL);
    if (check.failed()) return check.status();

    const Bytes size = boxMeanSize(roi, mask, type, channels);
    // A size beyond int32_t has its own status here, and *pSize is then not written.
    return size.fits<int32_t>() ? report(size, pSize) : QVL_ERR_SIZE_64;
}

}  // namespace qvl
