// What inpainting prepares once for a mask, and the sizes that its query reports.
#pragma once

#include <algorithm>

#include "morph/sizes.h"
#include "qvlcv/inpaint.h"
#include "segment/distance/inpaint_gradients.h"

namespace qvl {

// The number of pixels other than 0 and their bounding box, its right and bottom included.
struct InpaintMaskStats {
    int64_t count = 0;
    int64_t left = INT64_MAX, top = INT64_MAX, right = -1, bottom = -1;
};

inline InpaintMaskStats inpaintMaskStats(View<const uint8_t> mask, Size roi) {
    InpaintMaskStats stats;
    for (int64_t y = 0; y < roi.height; ++y) {
        const uint8_t* row = mask.row(y);
        int32_t count = 0;
        for (int64_t x = 0; x < roi.width; ++x) count += row[x] != 0;
        if (count == 0) continue;
        int64_t first = 0, last = roi.width - 1;
        while (first < stats.left && !row[first]) ++first;
        while (last > stats.right && !row[last]) --last;
        stats = {stats.count + count, first, std::min(stats.top, y), last, y};
    }
    return stats;
}

// All that the sizes depend on.
struct InpaintGeometry {
    int64_t maskCount;
    int32_t method, channels;
    // The whole part of the radius: the neighbours of a pixel lie in a square that reaches so far.
    int32_t reach;
    // All work is done in the box: the mask with its neighbours and theirs, cut by the ROI.
    QvlRect box{};

    InpaintGeometry() = default;
    InpaintGeometry(InpaintMaskStats mask, Size roi, float radius, int32_t flags, int32_t channelCount)
        : maskCount(mask.count),
          method(flags),
          channels(channelCount),
          reach(static_cast<int32_t>(std::min(radius, tooFar))) {
        if (maskCount == 0) return;
        const int64_t margin = reach + 1;
        box.x = static_cast<int32_t>(std::max<int64_t>(mask.left - margin, 0));
        box.y = static_cast<int32_t>(std::max<int64_t>(mask.top - margin, 0));
        box.width = static_cast<int32_t>(std::min(mask.right + 1 + margin, roi.width) - box.x);
        box.height = static_cast<int32_t>(std::min(mask.bottom + 1 + margin, roi.height) - box.y);
    }

    Size boxSize() const { return {box.width, box.height}; }
    Size square() const { return {2 * reach + 1, 2 * reach + 1}; }
    int64_t squareArea() const { return square().width * square().height; }

    // The reported sizes are part of the interface, though less is used.
    static constexpr int64_t emptyStateSize = 192;
    Bytes stateSize() const {
        if (maskCount == 0) return emptyStateSize;
        const Bytes specs = flatSpecSize(square()).roundedUp(16) + flatSpecSize({3, 3}).roundedUp(16);
        const auto plane = [this](int64_t pixelBytes) {
            return (Bytes(box.width) * pixelBytes).roundedUp(64) * box.height;
        };
        const int floatPlanes = method == QVL_INPAINT_ALONG_FRONT_NORMAL ? 2 : 1;
        return (specs + 144).roundedUp(64) + (Bytes(28) * squareArea()).roundedUp(64) +
               (Bytes(8) * maskCount).roundedUp(64) + plane(1) * 2 + plane(4) * floatPlanes +
               plane(4 * channels) + 64;
    }
    Bytes bufferSize() const {
        if (maskCount == 0) return 0;
        return flatBufferSize(boxSize(), square(), 1, 1) + flatBufferSize(boxSize(), {3, 3}, 1, 1) +
               squareArea();
    }
    bool sizesFit() const { return stateSize().fits<int32_t>() && bufferSize().fits<int32_t>(); }

  private:
    // No state fits 32 bits with such a radius, so larger ones need not be told from it.
    static constexpr float tooFar = 65536;
};

// A pixel at (dx, dy) from the one being filled, and the part of its weight that depends on that alone.
struct InpaintNeighbour {
    int32_t dx, dy;
    float weight;
};

// The head of a state, at its first byte. The rest follows, and exists only if the mask is not empty. Planes
// cover the box.
struct InpaintState {
    QvlSize roi;
    InpaintGeometry geometry;

    // The structuring element that covers the neighbours of a pixel.
    std::byte* square;
    // The disc of the radius without its centre, in raster order.
    InpaintNeighbour* neighbours;
    int64_t neighbourCount;
    // The pixels to fill, in order: the bits of the distance above the 32 bits of the pixel's index in the
    // box.
    uint64_t* order;
    int64_t orderCount;
    // 255 or 0.
    View<uint8_t> mask;
    View<float> distance;

    // Each run writes these anew.
    View<uint8_t> unknown;
    View<InpaintGradient> gradients;

    void placeBehind(uint8_t* head) {
        const Size box = geometry.boxSize();
        WorkBuffer work(head + sizeof(InpaintState));
        square = work.take<std::byte>(flatSpecSize(geometry.square()));
        neighbours = work.take<InpaintNeighbour>(geometry.squareArea());
        order = work.take<uint64_t>(geometry.maskCount);
        mask = takeRows<uint8_t>(work, box.height, box.width);
        distance = takeRows<float>(work, box.height, box.width);
        unknown = takeRows<uint8_t>(work, box.height, box.width);
        gradients = takeRows<InpaintGradient>(work, box.height, box.width * geometry.channels);
    }
};
static_assert(sizeof(InpaintState) <= InpaintGeometry::emptyStateSize);

}  // namespace qvl
