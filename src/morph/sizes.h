// The sizes of specs and work buffers that flat morphology reports. They are part of the interface, constants
// included, though less is used: a spec holds a StructuringElement, a buffer the rows under the mask and the
// image between two passes.
#pragma once

#include <algorithm>
#include <limits>

#include "core/check.h"
#include "image/data_type.h"

namespace qvl {

constexpr int64_t most32 = std::numeric_limits<int32_t>::max();
constexpr bool within32(Size s) { return s.width <= most32 && s.height <= most32; }
constexpr bool below32(Size s) { return s.width < most32 && s.height < most32; }

// ---- One dilation or erosion ----

constexpr Size madeOdd(Size mask) { return {mask.width | 1, mask.height | 1}; }

// The ROI with the margins that so many passes over it read.
constexpr Size grown(Size roi, Size mask, int passes) {
    return {roi.width + passes * (mask.width & ~1), roi.height + passes * (mask.height & ~1)};
}

constexpr Bytes flatSpecSize(Size mask) {
    const Size m = madeOdd(mask);
    return Bytes(m.height) * (Bytes(m.width) * 5 + 4) + 136;
}

// The bytes of an element, or 0 for types that morphology does not know.
constexpr int64_t morphElementBytes(QvlDataType type) { return type == QVL_1U ? 1 : elementBytesOf(type); }

// What the buffers of one pass have in common: a row of the mask, the rows under it, and either the largest
// strip along an edge with its border or, under a large mask, the whole ROI with its border.
constexpr Bytes passAreasSize(Size roi, Size mask, int64_t pixelBytes) {
    const Size all{roi.width + mask.width - 1, roi.height + mask.height - 1};
    const Bytes topStrip = Bytes(mask.height - 1 + mask.height / 2) * all.width;
    const Bytes sideStrip = Bytes(mask.width - 1 + mask.width / 2) * all.height;
    const bool inStrips = mask.width < roi.width && mask.height < roi.height;
    const Bytes bordered = inStrips ? std::max(topStrip, sideStrip) : Bytes(all.width) * all.height;
    const Bytes rows = (Bytes(roi.width) * pixelBytes).roundedUp(32) * mask.height;
    return (Bytes(mask.width) * pixelBytes).roundedUp(32) + rows + (bordered * pixelBytes).roundedUp(32);
}

// For one dilation or erosion of elements of 1, 2 or 4 bytes.
constexpr Bytes flatBufferSize(Size roi, Size mask, int64_t elementBytes, int64_t channels) {
    return passAreasSize(roi, madeOdd(mask), elementBytes * channels) + (16 * elementBytes + 64);
}

// For one pass with the mask as it is given, not made odd.
constexpr Bytes morphAdvBufferSize(Size roi, Size mask, QvlDataType type, int64_t channels) {
    return passAreasSize(roi, mask, morphElementBytes(type) * channels) + (type == QVL_32F ? 96 : 32);
}

// The same as a size query. No export calls it.
constexpr QvlStatus morphAdvGetBufferSize(QvlSize roi, QvlSize mask, QvlDataType type, int32_t channels,
                                          int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(mask.width >= 1 && mask.height >= 1, QVL_ERR_MASK_SIZE);
    check.require(channels == 1 || channels == 3 || channels == 4, QVL_ERR_SINGLE_CHANNEL);
    check.require(isCommonType(type), QVL_ERR_DATA_TYPE);
    return check.report(morphAdvBufferSize(roi, mask, type, channels), pSize);
}

constexpr Bytes bitSpecSize(Size mask) { return (Bytes(mask.width) * mask.height).roundedUp(16) + 144; }

// What one dilation or erosion of a bit image needs.
constexpr Bytes bitBufferNeeded(int64_t roiWidth, Size mask) {
    return ((Bytes(mask.width) + roiWidth) * 4).roundedUp(16) * mask.height * 2 + 16;
}

// What is reported for it. The sum grows with the square of the mask's height; where it leaves 32 bits, only
// what is needed is reported.
constexpr Bytes bitBufferSize(int64_t roiWidth, Size mask) {
    const Bytes w = mask.width, h = mask.height, needed = bitBufferNeeded(roiWidth, mask);
    const Bytes byRows = morphAdvBufferSize({roiWidth, 1}, mask, QVL_8U, 1);
    const Bytes bySquare = h * 40 + 8 + (h * h + 1) * (roiWidth + 32) + 32;
    const Bytes all =
        h * 16 + 64 + (h * 24).roundedUp(16) + std::max(byRows, bySquare) + (w * h).roundedUp(16);
    return all.fits<int32_t>() ? std::max(needed, all) : needed;
}

// ---- Two passes ----

// From what one pass needs and the size of the image between the passes.
constexpr Bytes advancedSpecSize(Size mask, Bytes spec) {
    const Size m = madeOdd(mask);
    return Bytes(m.width) * m.height + spec * 2 + 64;
}
constexpr Bytes advancedBufferSize(Size between, int64_t pixelBytes, Bytes pass) {
    return (Bytes(between.width) * pixelBytes).roundedUp(32) * between.height + pass * 2;
}

// ---- The forms with 64-bit sizes, whose specs and buffers also serve bit images ----

constexpr Bytes specSizeL(Size roi, Size mask) {
    return flatSpecSize(mask) + bitBufferSize(roi.width, mask) + 40;
}
constexpr Bytes bufferSizeL(Size roi, Size mask, int64_t elementBytes, int64_t channels) {
    return std::max(flatBufferSize(roi, mask, elementBytes, channels), bitBufferSize(roi.width, mask));
}

// ---- The forms with 32-bit sizes, which report both sizes at once ----

struct SpecAndBufferSizes {
    Bytes spec, buffer;

    constexpr bool fit() const { return spec.fits<int32_t>() && buffer.fits<int32_t>(); }
};

// For dilation and erosion.
constexpr SpecAndBufferSizes onePassSizes(Size roi, Size mask, QvlDataType type, int64_t channels) {
    if (type == QVL_1U) return {bitSpecSize(mask), bitBufferSize(roi.width, mask)};
    return {flatSpecSize(mask), flatBufferSize(roi, mask, morphElementBytes(type), channels)};
}

// The work buffer of each of two passes over a bit image: only what is needed where the total would leave 32
// bits.
constexpr Bytes bitPassSize(Size roi, Size mask) {
    const Bytes reported = bitBufferSize(roi.width, mask);
    const bool totalFits = advancedBufferSize(grown(roi, mask, 1), 1, reported).fits<int32_t>();
    return totalFits ? reported : bitBufferNeeded(roi.width, mask);
}

// For opening, closing and the like.
constexpr SpecAndBufferSizes twoPassSizes(Size roi, Size mask, QvlDataType type, int64_t channels) {
    const SpecAndBufferSizes one = onePassSizes(roi, mask, type, channels);
    const Bytes pass = type == QVL_1U ? bitPassSize(roi, mask) : one.buffer;
    return {advancedSpecSize(mask, one.spec),
            advancedBufferSize(grown(roi, mask, 1), morphElementBytes(type) * channels, pass)};
}

}  // namespace qvl
