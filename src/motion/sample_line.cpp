/*
 * Copies the pixels on a straight line between two points of an image into a packed array, without
 * interpolation. The exported functions reduce each element type to a pixel size in bytes and
 * share one template, which checks its arguments, then walks the longer axis one pixel at a time
 * and steps along the shorter one when an integer error term turns negative.
 */
#include "qvlcv/sample_line.h"

#include <cstdlib>
#include <utility>

#include "core/check.h"
#include "image/view.h"

namespace qvl {
namespace {

// How far a line goes along one axis, and the bytes that one pixel of that way moves the address.
struct Leg {
    int64_t length, step;

    // `forward` is signed, so a pixel size passed as size_t can be negated: three bytes per pixel
    // going left give a step of -3.
    Leg(int64_t distance, int64_t forward)
        : length(std::abs(distance)), step(distance < 0 ? -forward : forward) {}
};

// `dst` must hold max(|dx|, |dy|) + 1 pixels, as both end points are written; equal points give
// one pixel.
template <size_t N>
QvlStatus sampleLine(View<const Pixel<N>> src, int64_t elementBytes, Size roi, Pixel<N>* dst, QvlPoint from,
                     QvlPoint to) {
    Check check;
    check.notNull(src.data, dst);
    check.size(roi);
    check.steps(roi.width, N, src.step);
    check.aligned(elementBytes, src.step);
    check.require(roi.contains(from.x, from.y) && roi.contains(to.x, to.y), QVL_ERR_OUT_OF_RANGE);
    if (check.failed()) return check.status();

    Leg major(to.y - from.y, src.step), minor(to.x - from.x, N);
    if (minor.length > major.length) std::swap(major, minor);

    const auto* start = reinterpret_cast<const std::byte*>(src.row(from.y) + from.x);
    // Starting at half of 2 * major.length rounds to the nearest pixel, and ties stay on the old
    // line. From (0, 0) to (4, 2) the error runs 4, 0, 4, 0, 4, which gives x = 0 .. 4 with y = 0,
    // 0, 1, 1, 2.
    int64_t offset = 0, error = major.length;
    for (int64_t i = 0; i <= major.length; ++i) {
        dst[i] = *reinterpret_cast<const Pixel<N>*>(start + offset);
        error -= 2 * minor.length;
        // A mask instead of a branch, which most slopes would make hard to predict.
        const int64_t takesMinorStep = error < 0 ? -1 : 0;
        error += takesMinorStep & (2 * major.length);
        offset += major.step + (takesMinorStep & minor.step);
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define SAMPLE_LINE(name, T, channels)                                                                 \
    QvlStatus name(const T* pSrc, int32_t srcStep, QvlSize roi, T* pDst, QvlPoint pt1, QvlPoint pt2) { \
        constexpr size_t bytes = channels * sizeof(T);                                                 \
        return sampleLine(pixels<bytes>(pSrc, srcStep), sizeof(T), roi,                                \
                          reinterpret_cast<Pixel<bytes>*>(pDst), pt1, pt2);                            \
    }
SAMPLE_LINE(qvliSampleLine_8u_C1R, uint8_t, 1)
SAMPLE_LINE(qvliSampleLine_8u_C3R, uint8_t, 3)
SAMPLE_LINE(qvliSampleLine_16u_C1R, uint16_t, 1)
SAMPLE_LINE(qvliSampleLine_16u_C3R, uint16_t, 3)
SAMPLE_LINE(qvliSampleLine_32f_C1R, float, 1)
SAMPLE_LINE(qvliSampleLine_32f_C3R, float, 3)
