#include <limits>

#include "core/check.h"
#include "image/threshold.h"
#include "qvlcv/flood_fill.h"
#include "qvlcv/label.h"
#include "segment/regions/scan_fill.h"
#include "vector/extremes.h"

namespace qvl {
namespace {

// Marks the pixels of the source that are not 0 in `image`, which may be the source, and fills the regions of
// marked pixels one after another.
template <class T, class S>
QvlStatus labelMarkers(View<const S> src, View<T> image, Size roi, int32_t minLabel, int32_t maxLabel,
                       QvlNorm norm, int32_t* pNumber, uint8_t* buffer) {
    constexpr T marker = std::numeric_limits<T>::max();
    Check check;
    check.notNull(src.data, image.data, pNumber, buffer);
    check.size(roi);
    check.require(fillBufferSize(roi).fits<int32_t>(), QVL_ERR_SIZE);
    check.steps(roi.width, sizeof(S), src.step);
    check.steps(roi.width, sizeof(T), image.step);
    check.aligned(sizeof(T), image.step);
    check.require(1 <= minLabel && minLabel <= maxLabel && maxLabel < marker, QVL_ERR_BAD_ARG);
    check.require(norm == QVL_NORM_L1 || norm == QVL_NORM_INF, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    if constexpr (std::same_as<S, T>) {
        thresholdGTVal(src, image, roi, 0, marker);
    } else {
        for (int64_t y = 0; y < roi.height; ++y) {
            eachElement(src.row(y), image.row(y), roi.width, [](S pixel) { return pixel != 0 ? marker : 0; });
        }
    }

    using Pixel = Values<T, 1>;
    const View<Pixel> pixels{reinterpret_cast<Pixel*>(image.data), image.step};
    constexpr Band<T, 1> marked{{marker}, {marker}};
    const auto fill = norm == QVL_NORM_L1 ? fillRegion<4, T, 1> : fillRegion<8, T, 1>;
    const auto isMarked = [](T v) { return v == marker; };
    int32_t count = 0, label = minLabel;
    for (int32_t y = 0; y < roi.height; ++y) {
        int64_t x = 0;
        while ((x = findFirst(image.row(y), x, roi.width, isMarked)) < roi.width) {
            fill(pixels, roi, {static_cast<int32_t>(x), y}, marked, {static_cast<T>(label)}, buffer);
            ++count;
            label = label == maxLabel ? minLabel : label + 1;
        }
    }
    *pNumber = count;
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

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
