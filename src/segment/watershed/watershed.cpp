/*
 * Each pair of functions made by the macro at the end floods one combination of pixel types and
 * reports the size of the work buffer for it, from one shared formula. Nonzero values in the
 * marker image are the seeds, and the labels overwrite them in place. Flooding starts only after
 * every argument check has passed, and then the queue flag alone picks the algorithm.
 */
#include "segment/watershed/watershed.h"

#include <concepts>

#include "core/check.h"

namespace qvl {
namespace {

// One size serves every algorithm. The reported size is part of the interface, though less is used.
template <class Source, class Label>
Bytes bufferSize(Size roi) {
    const Bytes w = roi.width, h = roi.height;
    if constexpr (std::same_as<Source, float>) {
        // Nine bytes hold a pixel's 8-byte key and its state byte, and h a flag for each row. A 5
        // x 2 ROI gives 2 * 8 * 9 + 2 + 66 = 212.
        return h * w.roundedUp(4) * 9 + h + 66;
    } else {
        const Bytes forQueue = (w * h + 3) * 16 + (w + 2) * (h + 2) * sizeof(Label);
        const Bytes forRaster = (h * 6 + 2) * (w * sizeof(Label)).roundedUp(32) + h + 66;
        return std::max(forQueue, forRaster);
    }
}

template <class Source, class Label>
QvlStatus watershed(View<const Source> src, View<Label> marker, Size roi, QvlNorm norm, int32_t flag,
                    uint8_t* buffer) {
    const bool isQueue = flag & QVL_WATERSHED_QUEUE, isRaster = flag & QVL_WATERSHED_RASTER;
    Check check;
    check.notNull(src.data, marker.data, buffer);
    check.size(roi);
    check.require([=] { return bufferSize<Source, Label>(roi).template fits<int32_t>(); }, QVL_ERR_SIZE);
    check.steps(roi.width, sizeof(Source), src.step);
    check.steps(roi.width, sizeof(Label), marker.step);
    check.aligned(sizeof(Source), src.step);
    check.aligned(sizeof(Label), marker.step);
    // Float input has no queue form, so the queue flag fails here even when the raster flag is set
    // too.
    if (std::same_as<Source, float>) check.require(!isQueue, QVL_ERR_MODE);
    check.require(isQueue || isRaster, QVL_ERR_BAD_ARG);
    const bool isRasterNorm = norm == QVL_NORM_L2 || norm == QVL_WATERSHED_NORM_EUCLIDEAN;
    // The queue flood would treat these two norms as eight neighbours, since it tests only for L1.
    check.require(norm == QVL_NORM_INF || norm == QVL_NORM_L1 || (isRasterNorm && !isQueue), QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    // No queueWatershed accepts a float source, so this call must vanish at compile time.
    if constexpr (!std::same_as<Source, float>) {
        if (isQueue) {
            queueWatershed(src, marker, roi, norm, flag, buffer);
            return QVL_OK;
        }
    }
    rasterWatershed(src, marker, roi, norm, flag, buffer);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define WATERSHED(forms, Source, Label)                                                                \
    QvlStatus qvliSegmentWatershed_##forms##_C1IR(const Source* pSrc, int32_t srcStep, Label* pMarker, \
                                                  int32_t markerStep, QvlSize roiSize, QvlNorm norm,   \
                                                  int32_t flag, uint8_t* pBuffer) {                    \
        return watershed<Source, Label>({pSrc, srcStep}, {pMarker, markerStep}, roiSize, norm, flag,   \
                                        pBuffer);                                                      \
    }                                                                                                  \
    QvlStatus qvliSegmentWatershedGetBufferSize_##forms##_C1R(QvlSize roiSize, int32_t* pBufferSize) { \
        return reportForRoi(roiSize, bufferSize<Source, Label>(roiSize), pBufferSize);                 \
    }
WATERSHED(8u, uint8_t, uint8_t)
WATERSHED(8u16u, uint8_t, uint16_t)
WATERSHED(32f16u, float, uint16_t)
