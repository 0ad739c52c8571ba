// The state of the optical-flow tracker and its reported size.
#pragma once

#include "core/bytes.h"
#include "filter/derivatives.h"
#include "qvlcv/optical_flow.h"

// The head of the caller's buffer, at any address. The work area follows it.
struct QvlOptFlowPyrLKState {
    int32_t roiWidth, roiHeight;
    int32_t workSlots;  // always 1
    QvlDataType dataType;
    int32_t hint;
    int32_t winSize;
    void* pWork;
};

namespace qvl {

// The reported size is part of the interface, though less is used: four windows of winSize + 2 rows with a
// register to spare in each, and two planes (16u: three) and the derivative buffer of a level smaller than
// the ROI.
constexpr Bytes flowStateSize(int32_t winSize, Size roi, QvlDataType dataType) {
    const Size plane{roi.width + 5, roi.height + 5};
    const Bytes planeSamples = Bytes(plane.width) * plane.height;
    const Bytes windowSamples = (Bytes(winSize) + 3) * (Bytes(winSize) + 3);
    if (dataType == QVL_8U)
        return planeSamples * 4 + windowSamples * 40 + derivativesSize<uint8_t>(plane, 3) * 2 + 130;
    const int planes = dataType == QVL_16U ? 3 : 2;
    return planeSamples * (4 * planes) + windowSamples * 48 + derivativesSize<float>(plane, 3) * 4 + 124;
}

// Whether a state is large enough for a run. For the same arguments, the size grows from 8u to 32f to 16u.
constexpr bool flowStateServes(QvlDataType stateType, QvlDataType runType) {
    return stateType == runType || stateType == QVL_16U || runType == QVL_8U;
}

}  // namespace qvl
