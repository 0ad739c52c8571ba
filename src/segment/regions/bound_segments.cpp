/*
 * Draws lines between touching segments of a label image, in place: a pixel that meets a label
 * other than its own becomes val. One pass in raster order looks only at the neighbours that come
 * earlier, to the left and above, and sees them as already rewritten. A line thus takes the later
 * of two touching pixels.
 */
#include "qvlcv/bound_segments.h"

#include "core/check.h"
#include "image/view.h"

namespace qvl {
namespace {

template <class T>
QvlStatus boundSegments(View<T> image, Size roi, T val, QvlNorm norm) {
    Check check;
    check.notNull(image.data);
    check.size(roi);
    check.steps(roi.width, sizeof(T), image.step);
    check.aligned(sizeof(T), image.step);
    check.require(norm == QVL_NORM_L1 || norm == QVL_NORM_INF, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    const bool diagonal = norm == QVL_NORM_INF;
    for (int64_t y = 0; y < roi.height; ++y) {
        // A neighbour that holds val causes no line, so val also stands for those outside of the ROI.
        T* const row = image.row(y);
        const T* const above = y > 0 ? image.row(y - 1) : nullptr;
        const auto upper = [=](int64_t x) { return above != nullptr && x < roi.width ? above[x] : val; };
        T left = val, upperLeft = val, up = upper(0);
        for (int64_t x = 0; x < roi.width; ++x) {
            const T label = row[x], upperRight = upper(x + 1);
            const auto differs = [=](T neighbour) { return (neighbour != val) & (neighbour != label); };
            const bool isLine =
                differs(left) | differs(up) | (diagonal & (differs(upperLeft) | differs(upperRight)));
            // The next pixel is compared with what is written here, not with the old label. With
            // val 0, a first row 1 1 2 2 becomes 1 1 0 2: the first 2 meets a 1, the second only
            // the new 0.
            left = isLine ? val : label;
            row[x] = left;
            upperLeft = up;
            up = upperRight;
        }
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define BOUND_SEGMENTS(name, T)                                                        \
    QvlStatus name(T* pMarker, int32_t markerStep, QvlSize roi, T val, QvlNorm norm) { \
        return boundSegments<T>({pMarker, markerStep}, roi, val, norm);                \
    }
BOUND_SEGMENTS(qvliBoundSegments_8u_C1IR, uint8_t)
BOUND_SEGMENTS(qvliBoundSegments_16u_C1IR, uint16_t)
