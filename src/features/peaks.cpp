/*
 * Lists the local extrema of a float or int32 image: pixels above a threshold in magnitude that no
 * neighbour beats. The generated entry points pass their arguments to findPeaks, which checks them
 * and turns the norm into a neighbour count. listPeaks then tests each row through eachWhere,
 * first for magnitude and then against the neighbours. Peaks come out row by row, from left to
 * right, until the caller's array is full.
 */
#include "qvlcv/peaks.h"

#include <algorithm>
#include <cfloat>

#include "core/check.h"
#include "core/unaligned.h"
#include "features/sparse.h"
#include "image/neighbours.h"
#include "image/view.h"
#include "simd/lanes.h"

namespace qvl {
namespace {

// Whether |v| > threshold. An int32 cannot always hold |v|.
template <class V, class T>
auto exceedsInMagnitude(V v, T threshold) {
    if constexpr (std::same_as<V, Simd<float>>) {
        return absolute(v) > threshold;
    } else {
        // With threshold -1 this reads v > -1 || v < 1, which holds for every integer, 0 included.
        return v > threshold || v < -threshold;
    }
}

// Whether a is larger than b by enough to count.
template <class T, class V>
auto isAbove(V a, V b) {
    if constexpr (std::same_as<T, float>) {
        // Floats that differ by no more than the smallest normal number count as equal.
        return a - b > FLT_MIN;
    } else {
        return a > b;
    }
}

// Whether a pixel, or each pixel of a SIMD register, is the extremum that its sign asks for.
template <int neighbourCount, class V, class T>
auto isExtremum(const T* pixel, const Neighbours& neighbour) {
    const V value = loadAt<V>(pixel);
    // Both start at the pixel itself, so they equal it unless a neighbour lies beyond it.
    V largest = value, smallest = value;
    for (int i = 0; i < neighbourCount; ++i) {
        const V other = loadAt<V>(pixel + neighbour[i]);
        largest = Larger::of(other, largest);
        smallest = Smaller::of(other, smallest);
    }
    // A positive pixel must be a maximum, any other a minimum. Ties pass: two adjacent pixels of 7
    // among smaller ones are both peaks.
    return value > 0 ? !isAbove<T>(largest, value) : !isAbove<T>(value, smallest);
}

// Returns the number of peaks written.
template <int neighbourCount, class T>
int32_t listPeaks(View<const T> src, Size roi, int64_t border, T threshold, QvlPoint* peaks,
                  int32_t capacity) {
    // The offsets are added to T pointers, so the step is converted from bytes to elements.
    const Neighbours neighbour = neighbours(src.step / sizeof(T));
    int32_t count = 0;
    for (int64_t y = border; y < roi.height - border && count < capacity; ++y) {
        const T* row = src.row(y) + border;
        const auto isPeak = [&]<class V>(V, int64_t x) {
            const auto strong = exceedsInMagnitude(loadAt<V>(row + x), threshold);
            // Neighbours are loaded only if some lane passed the threshold; otherwise the
            // all-false result is returned as it is.
            return bitsOf(strong) != 0 ? strong && isExtremum<neighbourCount, V>(row + x, neighbour) : strong;
        };
        eachWhere<T>(roi.width - 2 * border, isPeak, [&](int64_t x) {
            // The row loop checks the capacity only between rows, so further peaks of the same row
            // are dropped here.
            if (count < capacity) peaks[count++] = {int32_t(border + x), int32_t(y)};
        });
    }
    return count;
}

// The reported size is part of the interface, though the search needs no buffer.
Bytes bufferSize(int32_t width) { return (Bytes(width) + 2).roundedUp(4) * 32 + 32; }

// *pCount is written only once all checks have passed. A full array still gives QVL_OK, so a count
// equal to capacity can mean that peaks were left out.
template <class T>
QvlStatus findPeaks(View<const T> src, QvlSize roi, T threshold, QvlPoint* peaks, int32_t capacity,
                    int32_t* pCount, QvlNorm norm, int32_t border, const uint8_t* buffer) {
    Check check;
    check.notNull(src.data, peaks, pCount, buffer);
    check.size(roi);
    // A border of at least 1 keeps the neighbour reads inside the ROI.
    check.require(capacity >= 1 && border >= 1, QVL_ERR_SIZE);
    // Exactly half is allowed: a ROI 4 wide with border 2 leaves 4 - 2 * 2 = 0 columns and gives
    // no peaks.
    check.require(float(border) <= 0.5f * float(std::min(roi.width, roi.height)), QVL_ERR_SIZE);
    check.steps(roi.width, sizeof(T), src.step);
    check.aligned(sizeof(T), src.step);
    check.require(norm == QVL_NORM_INF || norm == QVL_NORM_L1, QVL_ERR_BAD_ARG);
    check.require(bufferSize(roi.width).fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    // All negative thresholds mean the same, and -1, unlike the lowest int32, can be negated.
    if (threshold < 0) threshold = -1;
    *pCount = norm == QVL_NORM_INF ? listPeaks<8>(src, roi, border, threshold, peaks, capacity)
                                   : listPeaks<4>(src, roi, border, threshold, peaks, capacity);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// Defines the search and its size query for one pixel type. The size depends on the width alone,
// so a height of 1 serves for the ROI check.
#define FIND_PEAKS(name, sizeName, T)                                                                        \
    QvlStatus name(const T* pSrc, int32_t srcStep, QvlSize roi, T threshold, QvlPoint* pPeaks,               \
                   int32_t maxPeakCount, int32_t* pPeakCount, QvlNorm norm, int32_t border,                  \
                   uint8_t* pBuffer) {                                                                       \
        return findPeaks<T>({pSrc, srcStep}, roi, threshold, pPeaks, maxPeakCount, pPeakCount, norm, border, \
                            pBuffer);                                                                        \
    }                                                                                                        \
    QvlStatus sizeName(int32_t roiWidth, int32_t* pBufferSize) {                                             \
        return reportForRoi({roiWidth, 1}, bufferSize(roiWidth), pBufferSize);                               \
    }
FIND_PEAKS(qvliFindPeaks3x3_32f_C1R, qvliFindPeaks3x3GetBufferSize_32f_C1R, float)
FIND_PEAKS(qvliFindPeaks3x3_32s_C1R, qvliFindPeaks3x3GetBufferSize_32s_C1R, int32_t)
