// Inputs of the Hough transforms.
#pragma once

#include "measure.h"
#include "shapes.h"

namespace qvl::bench {

inline constexpr QvlRhoTheta pixelAndDegree{1, 3.14159265f / 180};

// One pixel of 15.36 is set, which makes 20,000 of 640 x 480: the first edges of drawn shapes, or pixels at
// random.
inline Picture<uint8_t> edgePoints(QvlSize size, bool noise) {
    Picture<uint8_t> edges = noise ? Picture<uint8_t>(size) : shapes(size);
    if (noise) {
        for (uint8_t& p : edges.pixels) p = p < 17;
    } else {
        int32_t bytes = 0;
        qvliCannyBorderGetSize(size, QVL_FILTER_SOBEL, QVL_MASK_3X3, 0, &bytes);
        qvliCannyBorder_8u_C1R(edges.data(), edges.step(), edges.data(), edges.step(), size, QVL_FILTER_SOBEL,
                               QVL_MASK_3X3, QVL_BORDER_REPLICATE, 0, 40, 80, QVL_CANNY_NORM_L1,
                               std::vector<uint8_t>(bytes).data());
    }
    int64_t wanted = int64_t(edges.pixels.size()) * 100 / 1536;
    for (uint8_t& p : edges.pixels) p = p != 0 && wanted-- > 0;
    return edges;
}

}  // namespace qvl::bench
