/*
 * Times the FAST corner detector on drawn shapes and on noise, for two radii and several modes.
 * The setup follows the order the library needs: ask for the spec size, initialize the spec, then
 * ask that spec for the buffer size. The returned closure owns the spec, the pictures and the
 * buffer for as long as it is called.
 */
#include "measure.h"
#include "shapes.h"

using namespace qvl::bench;

static void measureFast(const std::string& name, QvlSize size, bool noise, int radius, int n, int mode) {
    measure("FastN_8u_C1R/" + name + (noise ? "/noise" : "/shapes"), size, [=] {
        int32_t specBytes = 0, bytes = 0, count = 0;
        qvliFastNGetSize(size, radius, n, 16, mode, QVL_8U, 1, &specBytes);
        std::vector<uint8_t> spec(specBytes);
        qvliFastNInit(size, radius, n, 16, mode, 20, QVL_8U, 1, reinterpret_cast<QvlFastNSpec*>(spec.data()));
        qvliFastNGetBufferSize(reinterpret_cast<QvlFastNSpec*>(spec.data()), size, &bytes);
        // The closure holds its own copy of spec, so the pointer is cast anew from that copy; one
        // taken here would point into a vector that is gone when prepare returns. count is a copy
        // too, and mutable lets the call write to it.
        return [=, src = noise ? Picture<uint8_t>(size) : shapes(size), corners = Picture<uint8_t>(size),
                scores = Picture<uint8_t>(size), buffer = std::vector<uint8_t>(bytes)]() mutable {
            return qvliFastN_8u_C1R(src.data(), src.step(), corners.data(), corners.step(), scores.data(),
                                    scores.step(), &count, {0, 0}, size,
                                    reinterpret_cast<QvlFastNSpec*>(spec.data()), buffer.data());
        };
    });
}

static const bool added = add([] {
    const int suppressed = QVL_FASTN_CORNER | QVL_FASTN_SCORE | QVL_FASTN_NMS;
    for (const bool noise : {false, true}) {
        for (const QvlSize size : {small, QvlSize{61, 61}, QvlSize{19, 19}})
            measureFast("radius3", size, noise, 3, 9, suppressed);
        measureFast("radius3/unsuppressed", small, noise, 3, 9, QVL_FASTN_CORNER);
        measureFast("radius3/oriented", small, noise, 3, 9, suppressed | QVL_FASTN_ORIENTATION);
        measureFast("radius9", small, noise, 9, 27, suppressed);
    }
});
