/*
 * Times the true distance transform from 8-bit masks to float. The outer lambda finds the buffer
 * size and makes mask, result and buffer; the inner one only makes the call, so setup stays out of
 * what is repeated.
 */
#include "segment/distance/pictures.h"

using namespace qvl::bench;

static void measureDistance(const std::string& maskName, QvlSize size,
                            Picture<uint8_t> (*makeMask)(QvlSize)) {
    measure("TrueDistanceTransform_8u32f_C1R/" + maskName, size, [=] {
        int32_t bytes = 0;
        qvliTrueDistanceTransformGetBufferSize_8u32f_C1R(size, &bytes);
        return [=, src = makeMask(size), dst = Picture<float>(size),
                buffer = std::vector<uint8_t>(bytes)]() mutable {
            return qvliTrueDistanceTransform_8u32f_C1R(src.data(), src.step(), dst.data(), dst.step(), size,
                                                       buffer.data());
        };
    });
}

// The worst picture: a long distance in every row calls for the envelope, and noise makes that slow.
static Picture<uint8_t> noiseWithGap(QvlSize size) {
    // Columns 0 to 69 pass whatever the noise, so no zero lies nearer than 70 columns to x = 0 in
    // its row.
    return maskOf(size, [](int x, int, int value) { return x < 70 || value < 128; });
}

static const bool added = add([] {
    forEachMask(measureDistance);
    measureDistance("noiseWithGap", small, noiseWithGap);
});
