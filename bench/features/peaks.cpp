/*
 * Times the search for local peaks in float and integer pictures. Noise is searched as it is,
 * while the shapes first go through response(), which turns them into a sparse map of peaks.
 */
#include "measure.h"
#include "shapes.h"

using namespace qvl::bench;

// Like a corner response, this is close to 0 but for the corners and slanted edges of the picture.
template <class T>
static Picture<T> response(QvlSize size) {
    Picture<T> picture = shapes<T>(size), result(size);
    const T* p = picture.data();
    // The mixed difference cancels along straight horizontal and vertical edges: 10, 200 over 10,
    // 200 gives 10 - 200 - 10 + 200 = 0, but a corner of 10, 10 over 10, 200 gives 190.
    for (size_t i = 0, below = size.width; i < picture.pixels.size(); ++i) {
        // Without this test the last row and the pixel before it would read past the end; they
        // become 0.
        const bool inside = i + below + 1 < picture.pixels.size();
        result.pixels[i] = inside ? p[i] - p[i + 1] - p[i + below] + p[i + below + 1] : 0;
    }
    return result;
}

template <class T, class Find>
static void measurePeaks(const std::string& name, Find find) {
    for (const QvlSize size : {small, QvlSize{61, 61}}) {
        for (const bool noise : {false, true}) {
            measure(name + (noise ? "/noise" : "/shapes"), size, [=] {
                int32_t bytes = 0, count = 0;
                qvliFindPeaks3x3GetBufferSize_32f_C1R(size.width, &bytes);
                // With one entry per pixel the list of peaks cannot fill up, even in noise.
                return [=, src = noise ? Picture<T>(size) : response<T>(size),
                        buffer = std::vector<uint8_t>(bytes),
                        peaks = std::vector<QvlPoint>(size.width * size.height)]() mutable {
                    return find(src.data(), src.step(), size, 20, peaks.data(), int32_t(peaks.size()), &count,
                                QVL_NORM_INF, 1, buffer.data());
                };
            });
        }
    }
}

static const bool added = add([] {
    measurePeaks<float>("FindPeaks3x3_32f_C1R", qvliFindPeaks3x3_32f_C1R);
    measurePeaks<int32_t>("FindPeaks3x3_32s_C1R", qvliFindPeaks3x3_32s_C1R);
});
