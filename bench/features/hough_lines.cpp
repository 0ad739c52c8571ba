/*
 * Times the Hough transform for lines over sparse edge pictures, with and without a region that
 * bounds the distance and angle of the lines. The helpers size the buffer from the picture, the
 * step and the line capacity, and the closure keeps it along with the edges and the count. One
 * extra case uses steps far finer than a degree.
 */
#include "features/edge_points.h"
#include "measure.h"

using namespace qvl::bench;

static void measureLines(QvlSize size, bool noise, bool inRegion) {
    const std::string name = inRegion ? "HoughLine_Region_8u32f_C1R/30degrees" : "HoughLine_8u32f_C1R";
    measure(name + (noise ? "/noise" : "/shapes"), size, [=] {
        constexpr int32_t capacity = 100;
        int32_t bytes = 0, count = 0;
        // The query knows nothing of the region, so the buffer has the same size whether or not
        // the search is limited.
        qvliHoughLineGetSize_8u_C1R(size, pixelAndDegree, capacity, &bytes);
        return [=, src = edgePoints(size, noise), buffer = std::vector<uint8_t>(bytes)]() mutable {
            // Angles run from 1 to 1 + 30 * pi / 180, about 1.52 radians. The distances, -1000 to
            // 1000, exclude no line through the picture, as the diagonal of 640 x 480 is 800.
            QvlRhoTheta lines[capacity], region[] = {{-1000, 1}, {1000, 1 + 30 * pixelAndDegree.theta}};
            // The threshold shrinks with the picture, since a shorter line gathers fewer points:
            // 640 / 12 gives 53 and 61 / 12 gives 5.
            const int32_t threshold = size.width / 12;
            return inRegion
                       ? qvliHoughLine_Region_8u32f_C1R(src.data(), src.step(), size, lines, region, capacity,
                                                        &count, pixelAndDegree, threshold, buffer.data())
                       : qvliHoughLine_8u32f_C1R(src.data(), src.step(), size, pixelAndDegree, threshold,
                                                 lines, capacity, &count, buffer.data());
        };
    });
}

// Fine steps in a narrow region, as when a line is refined: the other 17,900 angles must cost nothing.
static void measureRefinement() {
    measure("HoughLine_Region_8u32f_C1R/1degree in fine steps/shapes", small, [] {
        constexpr int32_t capacity = 100;
        // A step of 0.01 degrees makes 18,000 angles of the half circle, of which the region of
        // one degree below covers about 100.
        const QvlRhoTheta step{0.1f, 0.01f * pixelAndDegree.theta};
        int32_t bytes = 0, count = 0;
        qvliHoughLineGetSize_8u_C1R(small, step, capacity, &bytes);
        return [=, src = edgePoints(small, false), buffer = std::vector<uint8_t>(bytes)]() mutable {
            QvlRhoTheta lines[capacity], region[] = {{-1000, 1}, {1000, 1 + pixelAndDegree.theta}};
            return qvliHoughLine_Region_8u32f_C1R(src.data(), src.step(), small, lines, region, capacity,
                                                  &count, step, 10, buffer.data());
        };
    });
}

static const bool added = add([] {
    measureRefinement();
    for (const bool noise : {false, true}) {
        for (const QvlSize size : {small, QvlSize{61, 61}}) measureLines(size, noise, false);
        measureLines(small, noise, true);
    }
});
