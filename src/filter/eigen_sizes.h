// The buffer size that the eigenvalue maps report. It is part of the interface, though far less is used.
#pragma once

#include "filter/derivatives.h"
#include "filter/fixed_filter_sizes.h"

namespace qvl {

// Whole planes of derivatives and products, and the larger of the buffers for differentiating and averaging.
template <class Src>
Bytes eigenBufferBytes(QvlSize roi, int32_t aperture, int32_t averageWindow) {
    const QvlMaskSize window = averageWindow == 3 ? QVL_MASK_3X3 : QVL_MASK_5X5;
    const Bytes averaging = fixed_filter::lowpassSize_32f(roi.width, window);
    const Bytes planes = Bytes(roi.width).roundedUp(16) * roi.height * (std::same_as<Src, float> ? 20 : 16);
    return std::max(derivativesSize<Src>(roi, aperture), averaging) + planes + 224;
}

}  // namespace qvl
