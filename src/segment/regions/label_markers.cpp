/*
 * Gives each connected group of nonzero markers one label and sets the other pixels to 0. The
 * exported functions pass their arguments to labelMarkers, which checks them before it touches an
 * image. Components then finds the regions in the caller's buffer, with Marked to tell which
 * pixels touch, and the labels are painted run by run.
 */
#include "qvlcv/label_markers.h"

#include <limits>

#include "core/check.h"
#include "qvlcv/flood_fill.h"
#include "segment/regions/components.h"
#include "segment/regions/scan_fill.h"

namespace qvl {
namespace {

// Connects the pixels that are not 0.
template <int connectivity>
struct Marked {
    template <class T>
    Connections operator()(Window2x2<T> window) const {
        const auto marked = [](Simd<T> pixels) { return bitsOf(pixels != 0); };
        const uint32_t own = marked(window.own), left = marked(window.left), up = marked(window.up);
        // Two runs touch at least diagonally if they overlap when both are made one pixel longer.
        const uint32_t joinsUp =
            connectivity == 4 ? own & up : (own | left) & (up | marked(window.upperLeft));
        // For pixel x, left tells about pixel x - 1. With 8 neighbours, a mark at 3 below one at 4
        // sets 3 and 4 in own | left, and 4 and 5 in the upper row. They meet at 4, where own may
        // be 0, so joinsUp must not be masked with own.
        return {own, own & left, joinsUp};
    }
};

// The destination may be the source.
template <class T, class S>
QvlStatus labelMarkers(View<const S> src, View<T> dst, Size roi, int32_t minLabel, int32_t maxLabel,
                       QvlNorm norm, int32_t* pNumber, uint8_t* buffer) {
    Check check;
    check.notNull(src.data, dst.data, pNumber, buffer);
    check.size(roi);
    check.require(fillBufferSize(roi).fits<int32_t>(), QVL_ERR_SIZE);
    check.steps(roi.width, sizeof(S), src.step);
    check.steps(roi.width, sizeof(T), dst.step);
    check.aligned(sizeof(T), dst.step);
    // Label 0 is kept for the background, and the highest value of T is refused too, so 254 is the
    // last label for 8 bits.
    check.require(1 <= minLabel && minLabel <= maxLabel && maxLabel < std::numeric_limits<T>::max(),
                  QVL_ERR_BAD_ARG);
    check.require(norm == QVL_NORM_L1 || norm == QVL_NORM_INF, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    WorkBuffer work(buffer);
    const Components regions = norm == QVL_NORM_L1 ? Components(src, roi, S{0}, Marked<4>{}, work)
                                                   : Components(src, roi, S{0}, Marked<8>{}, work);
    // Labels start again when they run out: from 10 to 12 there are 3, so regions 0 to 4 get 10,
    // 11, 12, 10 and 11. *pNumber still counts all five.
    const uint32_t labelCount = maxLabel - minLabel + 1;
    // A separate destination holds old values between the runs. A row must be cleared before its
    // runs are painted, or the labels would be lost.
    const auto clearRow = [=](int64_t y) { std::fill_n(dst.row(y), roi.width, T{0}); };
    const auto labelRun = [=](Run run, uint32_t region) {
        paintRun(dst, run, static_cast<T>(minLabel + region % labelCount));
    };
    regions.eachRun(labelRun, clearRow);
    *pNumber = static_cast<int32_t>(regions.count());
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The pixel type does not change the size.
QvlStatus qvliLabelMarkersGetBufferSize_8u_C1R(QvlSize roi, int32_t* pBufferSize) {
    return qvliFloodFillGetSize(roi, pBufferSize);
}
QvlStatus qvliLabelMarkersGetBufferSize_16u_C1R(QvlSize roi, int32_t* pBufferSize) {
    return qvliFloodFillGetSize(roi, pBufferSize);
}
QvlStatus qvliLabelMarkersGetBufferSize_8u32s_C1R(QvlSize roi, int32_t* pBufferSize) {
    return qvliFloodFillGetSize(roi, pBufferSize);
}

#define LABEL_MARKERS_IN_PLACE(name, T)                                                                  \
    QvlStatus name(T* pMarker, int32_t markerStep, QvlSize roi, int32_t minLabel, int32_t maxLabel,      \
                   QvlNorm norm, int32_t* pNumber, uint8_t* pBuffer) {                                   \
        return labelMarkers<T, T>({pMarker, markerStep}, {pMarker, markerStep}, roi, minLabel, maxLabel, \
                                  norm, pNumber, pBuffer);                                               \
    }
LABEL_MARKERS_IN_PLACE(qvliLabelMarkers_8u_C1IR, uint8_t)
LABEL_MARKERS_IN_PLACE(qvliLabelMarkers_16u_C1IR, uint16_t)

QvlStatus qvliLabelMarkers_8u32s_C1R(const uint8_t* pSrcMarker, int32_t srcMarkerStep, int32_t* pDstMarker,
                                     int32_t dstMarkerStep, QvlSize roi, int32_t minLabel, int32_t maxLabel,
                                     QvlNorm norm, int32_t* pNumber, uint8_t* pBuffer) {
    return labelMarkers<int32_t, uint8_t>({pSrcMarker, srcMarkerStep}, {pDstMarker, dstMarkerStep}, roi,
                                          minLabel, maxLabel, norm, pNumber, pBuffer);
}
