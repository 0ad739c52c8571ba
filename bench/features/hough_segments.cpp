/*
 * Times the probabilistic Hough transform, which returns line segments, on shapes and on noise,
 * with a spec that is initialized once before the timing and then reused by the calls.
 */
#include "features/edge_points.h"
#include "measure.h"

using namespace qvl::bench;

static const bool added = add([] {
    for (const bool noise : {false, true}) {
        measure(std::string("HoughProbLine_8u32f_C1R") + (noise ? "/noise" : "/shapes"), small, [=] {
            constexpr int32_t capacity = 5000;
            int32_t specBytes = 0, bytes = 0, count = 0;
            qvliHoughProbLineGetSize_8u_C1R(small, pixelAndDegree, &specBytes, &bytes);
            std::vector<uint8_t> spec(specBytes);
            qvliHoughProbLineInit_8u32f_C1R(small, pixelAndDegree, 0,
                                            reinterpret_cast<QvlHoughProbSpec*>(spec.data()));
            // A segment takes two points, its ends, so 5000 segments need room for 10000 points.
            // The copies of spec and count in the closure outlive this function, which its locals
            // do not.
            return [=, src = edgePoints(small, noise), ends = std::vector<QvlPoint>(2 * capacity),
                    buffer = std::vector<uint8_t>(bytes)]() mutable {
                return qvliHoughProbLine_8u32f_C1R(src.data(), src.step(), small, 30, 20, 2, ends.data(),
                                                   capacity, &count, buffer.data(),
                                                   reinterpret_cast<QvlHoughProbSpec*>(spec.data()));
            };
        });
    }
});
