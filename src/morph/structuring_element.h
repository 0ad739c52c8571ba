// The structuring element of flat morphology, and the sizes that its queries report.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <limits>

#include "core/check.h"

namespace qvl {

constexpr int64_t most32 = std::numeric_limits<int32_t>::max();
constexpr bool within32(Size s) { return s.width <= most32 && s.height <= most32; }
constexpr bool below32(Size s) { return s.width < most32 && s.height < most32; }

// A mask of any size and its anchor, the position that lies on the result pixel. Position (i, j) then covers
// the source pixel i - left columns and j - above rows away: the mask is not reflected.
//
// Every spec of flat morphology holds one element, written by `store`, for all types of images and all
// operations. Nothing in it points or is aligned, so a spec may start anywhere and may be moved.
class Element {
  public:
    int64_t width = 1, height = 1;
    int64_t left = 0, above = 0;  // columns and rows before the anchor
    int64_t count = 1;            // positions that are set
    int32_t mode = 0;             // 0, 1, 4 or 5, for the operations of two passes

    Element() = default;  // a single pixel, which changes nothing

    int64_t right() const { return width - 1 - left; }
    int64_t below() const { return height - 1 - above; }
    bool full() const { return count == width * height; }
    bool has(int64_t i, int64_t j) const { return first_[(j * width + i) * step_] != 0; }

    static void store(void* spec, const uint8_t* mask, Size size) {
        const int64_t n = size.width * size.height;
        const Record record{size.width, size.height, n - std::count(mask, mask + n, 0), 0};
        std::memcpy(static_cast<std::byte*>(spec) + sizeof(Record), mask, n);
        std::memcpy(spec, &record, sizeof(Record));
    }
    static void setMode(void* spec, int32_t mode) {
        std::memcpy(static_cast<std::byte*>(spec) + offsetof(Record, mode), &mode, sizeof(mode));
    }

    explicit Element(const void* spec) {
        Record r;
        std::memcpy(&r, spec, sizeof(Record));
        width = r.width;
        height = r.height;
        left = (width - 1) / 2;
        above = (height - 1) / 2;
        count = r.count;
        mode = r.mode;
        first_ = static_cast<const uint8_t*>(spec) + sizeof(Record);
    }

    // Turned by 180 degrees about the anchor.
    Element turned() const {
        Element other = *this;
        other.left = right();
        other.above = below();
        other.first_ += (width * height - 1) * step_;
        other.step_ = -step_;
        return other;
    }

    // What operations of two passes use in the second one: the turned element, or in modes 1 and 5 the same.
    Element second() const { return mode & 1 ? *this : turned(); }
    // In modes 4 and 5 some of them leave differences below 0 as they are.
    bool keepsNegative() const { return (mode & 4) != 0; }

  private:
    struct Record {  // the mask follows
        int64_t width, height, count;
        int32_t mode;
    };
    static constexpr uint8_t point = 1;
    const uint8_t* first_ = &point;
    ptrdiff_t step_ = 1;
};

// The reported sizes. Callers may have them written down, so they are fixed numbers; the operations need
// less.

constexpr Size odd(Size mask) { return {mask.width | 1, mask.height | 1}; }

// The region with the margins that so many passes over it need.
constexpr Size grown(Size roi, Size mask, int passes) {
    return {roi.width + passes * (mask.width & ~1), roi.height + passes * (mask.height & ~1)};
}

constexpr Bytes flatSpecSize(Size mask) {
    const Size m = odd(mask);
    return Bytes(m.height) * (Bytes(m.width) * 5 + 4) + 136;
}

// The bytes of an element, or 0 for types that morphology does not know.
constexpr int64_t morphElementBytes(QvlDataType type) {
    if (type == QVL_1U || type == QVL_8U) return 1;
    if (type == QVL_16U || type == QVL_16S) return 2;
    return type == QVL_32F ? 4 : 0;
}

// What the buffers of one pass have in common: a row of the mask, the rows under it, and either the largest
// strip along an edge with its border or, under a large mask, the whole region with its border.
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
    return passAreasSize(roi, odd(mask), elementBytes * channels) + (16 * elementBytes + 64);
}

// For one pass with the mask as it is given, not made odd.
constexpr Bytes morphAdvBufferSize(Size roi, Size mask, QvlDataType type, int64_t channels) {
    return passAreasSize(roi, mask, morphElementBytes(type) * channels) + (type == QVL_32F ? 96 : 32);
}
constexpr QvlStatus morphAdvGetBufferSize(QvlSize roi, QvlSize mask, QvlDataType type, int32_t channels,
                                          int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(mask.width >= 1 && mask.height >= 1, QVL_ERR_MASK_SIZE);
    check.require(channels == 1 || channels == 3 || channels == 4, QVL_ERR_SINGLE_CHANNEL);
    check.require(type != QVL_1U && morphElementBytes(type) != 0, QVL_ERR_DATA_TYPE);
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

// For the operations of two passes, from what one pass needs and the size of the image between the passes.
constexpr Bytes advancedSpecSize(Size mask, Bytes spec) {
    const Size m = odd(mask);
    return Bytes(m.width) * m.height + spec * 2 + 64;
}
constexpr Bytes advancedBufferSize(Size between, int64_t pixelBytes, Bytes pass) {
    return (Bytes(between.width) * pixelBytes).roundedUp(32) * between.height + pass * 2;
}

// The specs and buffers of the 64-bit forms serve all types of images, bit images included.
constexpr Bytes specSizeL(Size roi, Size mask) {
    return flatSpecSize(mask) + bitBufferSize(roi.width, mask) + 40;
}
constexpr Bytes bufferSizeL(Size roi, Size mask, int64_t elementBytes, int64_t channels) {
    return std::max(flatBufferSize(roi, mask, elementBytes, channels), bitBufferSize(roi.width, mask));
}

}  // namespace qvl
