/*
 * Updates an image of timestamps in place: pixels where the silhouette is nonzero get the current
 * timestamp, and other entries are cleared to 0 once they are older than the given duration.
 */
#include "qvlcv/motion_history.h"

#include "core/check.h"
#include "image/view.h"
#include "simd/lanes.h"

namespace qvl {
namespace {

template <class T>
QvlStatus updateMotionHistory(View<const T> silhouette, View<float> history, Size roi, float timestamp,
                              float duration) {
    Check check;
    check.notNull(silhouette.data, history.data);
    check.size(roi);
    check.steps(roi.width, sizeof(T), silhouette.step);
    check.steps(roi.width, sizeof(float), history.step);
    check.aligned(sizeof(T), silhouette.step);
    check.aligned(sizeof(float), history.step);
    // Written so that a NaN duration fails too, as a comparison with NaN is false.
    check.require(duration >= 0, QVL_ERR_OUT_OF_RANGE);
    if (check.failed()) return check.status();

    // With timestamp 10 and duration 3 this is 7: an entry of 6.5 is cleared, while one of exactly
    // 7 stays.
    const float oldest = timestamp - duration;
    for (int64_t y = 0; y < roi.height; ++y) {
        const T* moving = silhouette.row(y);
        float* times = history.row(y);
        // The type of `lane` sets how many pixels a step handles, so the body must work for every
        // such type and choose by value instead of branching.
        eachLane(roi.width, [&](auto lane, int64_t i) {
            using F = decltype(lane);
            const F last = load<F>(times + i);
            const F kept = last < oldest ? 0.0f : last;
            // The silhouette is compared as floats, so a NaN in it counts as motion. The timestamp
            // wins over `kept`, however old the entry was.
            storeFloats(times + i, load<F>(moving + i) != 0.0f ? timestamp : kept);
        });
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define UPDATE_MOTION_HISTORY(name, T)                                                                 \
    QvlStatus name(const T* pSilhouette, int32_t silhouetteStep, float* pHistory, int32_t historyStep, \
                   QvlSize roi, float timestamp, float duration) {                                     \
        return updateMotionHistory<T>({pSilhouette, silhouetteStep}, {pHistory, historyStep}, roi,     \
                                      timestamp, duration);                                            \
    }
UPDATE_MOTION_HISTORY(qvliUpdateMotionHistory_8u32f_C1IR, uint8_t)
UPDATE_MOTION_HISTORY(qvliUpdateMotionHistory_16u32f_C1IR, uint16_t)
UPDATE_MOTION_HISTORY(qvliUpdateMotionHistory_32f_C1IR, float)
