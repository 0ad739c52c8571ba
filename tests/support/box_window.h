// A plain reference for the mean of a window.
#pragma once

#include "support/correlate.h"

namespace qvl::test {

// The mean of pixel(x, y) over the window of (x, y). The border surrounds the ROI and what the windows reach
// beyond its sides in memory.
template <class PixelAt>
float windowMean(PixelAt pixel, int x, int y, QvlSize roi, QvlSize mask, QvlBorderType code, float constant) {
    const auto source = [=](int p, int size, int window, bool lowInMemory, bool highInMemory) {
        const int low = lowInMemory ? (window - 1) / 2 : 0, high = highInMemory ? window / 2 : 0;
        const auto inGrown = borderSource(low + p, low + size + high, Border{code}.kind(), false, false);
        return inGrown ? std::optional(*inGrown - low) : std::nullopt;
    };
    double sum = 0;
    for (int j = -(mask.height - 1) / 2; j <= mask.height / 2; ++j) {
        const auto sy = source(y + j, roi.height, mask.height, code & QVL_BORDER_TOP_IN_MEMORY,
                               code & QVL_BORDER_BOTTOM_IN_MEMORY);
        for (int i = -(mask.width - 1) / 2; i <= mask.width / 2; ++i) {
            const auto sx = source(x + i, roi.width, mask.width, code & QVL_BORDER_LEFT_IN_MEMORY,
                                   code & QVL_BORDER_RIGHT_IN_MEMORY);
            sum += sx && sy ? pixel(*sx, *sy) : constant;
        }
    }
    return static_cast<float>(sum) * (1.0f / (mask.width * mask.height));
}

}  // namespace qvl::test
