// The derivatives of a whole pyramid level, which the windows of all points on it are cut from.
#pragma once

#include <algorithm>
#include <concepts>

#include "core/check.h"
#include "core/work_buffer.h"
#include "filter/derivatives.h"
#include "image/convert.h"
#include "image/copy.h"
#include "image/elements.h"
#include "image/view.h"
#include "motion/flow_windows.h"
#include "simd/lanes.h"
#include "vector/rounding.h"

namespace qvl {

inline QvlStatus optFlowConvertRoi(View<const uint16_t> src, View<float> dst, Size roi) {
    return convertImage<1, uint16_t>(src, dst, roi);
}

// The destination of both multiplications may be the source.
inline QvlStatus optFlowMulCRoi(View<const float> src, float factor, View<float> dst, Size roi) {
    const Check check = checkRoi(roi, src.data, dst.data);
    if (check.failed()) return check.status();
    eachImageElement(src, dst, roi, [=](float value) { return value * factor; });
    return QVL_OK;
}

// dst = src x factor x 2^-scaleFactor, ties to even, saturated.
inline QvlStatus optFlowMulCRoi(View<const int16_t> src, int16_t factor, View<int16_t> dst, Size roi,
                                int32_t scaleFactor) {
    const Check check = checkRoi(roi, src.data, dst.data);
    if (check.failed()) return check.status();
    if (scaleFactor != 0) {
        eachImageElement(src, dst, roi,
                         [=](int16_t value) { return scaleSaturated<int16_t>(value * factor, scaleFactor); });
        return QVL_OK;
    }
    // Floats are faster, and exact for every product that does not saturate.
    for (int64_t y = 0; y < roi.height; ++y) {
        eachLane<F16>(roi.width, [from = src.row(y), to = dst.row(y), factor](auto lane, int64_t x) {
            storeNearest(to + x, load<decltype(lane)>(from + x) * static_cast<float>(factor));
        });
    }
    return QVL_OK;
}

// A plane with a column -1 and a row -1 of zeros. A window that starts a rounding error before the level
// reads them, with a weight of that size.
template <class T>
View<T> takePaddedPlane(WorkBuffer& work, Size size) {
    const int64_t length = size.width + 1;
    const View<T> padded{work.take<T>(length * (size.height + 1)), length * int64_t{sizeof(T)}};
    std::fill_n(padded.row(0), length, T{0});
    for (int64_t y = 1; y <= size.height; ++y) padded.row(y)[0] = 0;
    return padded.from(1, 1);
}

// The Scharr derivatives of a level in the units of its windows, in planes taken from `work`.
template <class Src>
FlowGradient<FlowSample<Src>> prepareFlowLevel(View<const Src> image, Size size, WorkBuffer work) {
    using Sample = FlowSample<Src>;
    constexpr int scharrX = 2, scharrY = 3, scharrGain = 32;
    const FlowGradient<Sample> planes{takePaddedPlane<Sample>(work, size),
                                      takePaddedPlane<Sample>(work, size)};
    const auto differentiate = [&]<class T>(View<const T> src) {
        uint8_t* buffer = work.take<uint8_t>(derivativesSize<T>(size, 3));
        eigenDerivMode<scharrY, T>(src, planes.y, size, QVL_MASK_3X3, QVL_BORDER_REPLICATE, 0, buffer);
        eigenDerivMode<scharrX, T>(src, planes.x, size, QVL_MASK_3X3, QVL_BORDER_REPLICATE, 0, buffer);
    };

    if constexpr (std::same_as<Src, uint16_t>) {
        const View<float> converted = takeRows<float>(work, size.height, size.width);
        optFlowConvertRoi(image, converted, size);
        optFlowMulCRoi(converted, 1.0f / scharrGain, converted, size);
        differentiate(View<const float>(converted));
    } else {
        differentiate(image);
        for (const View<Sample> plane : {planes.y, planes.x}) {
            if constexpr (std::same_as<Src, float>) {
                optFlowMulCRoi(plane, 1.0f / scharrGain, plane, size);
            } else {
                optFlowMulCRoi(plane, (1 << flowFractionBits<Src>) / scharrGain, plane, size, 0);
            }
        }
    }
    return planes;
}

}  // namespace qvl
