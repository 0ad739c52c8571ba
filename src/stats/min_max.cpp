/*
 * Finds the lowest and highest selected pixel of an image and where each first occurs in row
 * order. `minMaxIndx` checks the arguments, looks for a first selected pixel, and lets
 * `findExtremeRows` determine the two values and a row to start from. `firstEqual` then scans from
 * that row for the exact position. The fast pass thus never has to track columns, and the slow
 * scan begins close to its target.
 */
#include "qvlcv/min_max.h"

#include "stats/min_max.h"

namespace qvl {
namespace {

// An extreme as it is reported. Bytes and 16-bit values fit a float exactly, so the conversion
// loses nothing.
struct Extreme {
    float value;
    QvlPoint at;
};

// The first selected pixel from row y on that equals the value; at {-1, 0} if there is none.
template <class T>
Extreme firstEqual(T value, int64_t y, View<const T> src, const Selection& selection, Size roi) {
    for (; y < roi.height; ++y) {
        for (int64_t x = 0; x < roi.width; ++x) {
            // `x` counts pixels, whereas `element` turns it into an index into the row, which
            // holds several values per pixel in images with more channels.
            const T pixel = src.row(y)[selection.element(x)];
            // The selection must be tested as well, because an unselected pixel may happen to hold
            // the same value.
            if (pixel == value && selection.selects(x, y)) {
                return {static_cast<float>(pixel), {int32_t(x), int32_t(y)}};
            }
        }
    }
    // Reached when no selected pixel compares equal. A NaN does so always, since it is unequal
    // even to itself.
    return {static_cast<float>(value), {-1, 0}};
}

// The first selected pixel. Empty chunks are skipped whole, as a mask may select very few pixels.
std::optional<QvlPoint> firstSelected(const Selection& selection, Size roi) {
    for (int64_t y = 0; y < roi.height; ++y) {
        for (int64_t x = 0; x < roi.width; x += chunkSize) {
            // The last chunk of a row is cut to the pixels that remain. A count above 0 also
            // guarantees that the loop below stops inside this chunk, as it has no bound of its
            // own.
            if (selection.count(x, y, std::min(chunkSize, roi.width - x)) == 0) continue;
            while (!selection.selects(x, y)) ++x;
            return QvlPoint{int32_t(x), int32_t(y)};
        }
    }
    // An empty result means that no pixel of the region is selected.
    return {};
}

template <class T>
QvlStatus minMaxIndx(View<const T> src, const Selection& selection, Size roi, float* pMinVal, float* pMaxVal,
                     QvlPoint* pMinIndex, QvlPoint* pMaxIndex) {
    Check check;
    check.notNull(src.data);
    selection.checkMask(check);
    check.size(roi);
    check.steps(roi.width, selection.channels() * sizeof(T), src.step);
    selection.checkMaskStep(check, roi);
    check.aligned(sizeof(T), src.step);
    selection.checkCoi(check);
    if (check.failed()) return check.status();

    // These zeros at {0, 0} are what the caller receives if nothing is selected, unlike the {-1,
    // 0} of `firstEqual`.
    Extreme min = {0, {0, 0}}, max = min;
    const std::optional<QvlPoint> first = firstSelected(selection, roi);
    if (first) {
        // Unselected pixels are replaced by a selected value, which cannot change the extremes.
        Gather<T> gather(src, selection, src.row(first->y)[selection.element(first->x)]);
        // The rows found are only lower bounds. If the mask selects nothing but a 7 in row 2, the
        // fill makes every gathered value 7, so `lowRow` is 0, and `firstEqual` moves on to row 2.
        // A row can be too early in this way but not too late. Without a mask, rows {5, 3} and {3,
        // 9} give the low 3 from row 0, at {1, 0}, and the high 9 from row 1, at {1, 1}.
        const ExtremeRows<T> found = findExtremeRows(gather, roi);
        min = firstEqual(found.range.low, found.lowRow, src, selection, roi);
        max = firstEqual(found.range.high, found.highRow, src, selection, roi);
    }
    // Each result is optional. They are written before the status is chosen, so they are set even
    // when the warning is returned.
    if (pMinVal) *pMinVal = min.value;
    if (pMaxVal) *pMaxVal = max.value;
    if (pMinIndex) *pMinIndex = min.at;
    if (pMaxIndex) *pMaxIndex = max.at;
    // The masked forms also warn when no result is asked for.
    const bool isAnyWanted = pMinVal || pMaxVal || pMinIndex || pMaxIndex;
    return first && (isAnyWanted || !selection.mask) ? QVL_OK : QVL_WARN_NO_PIXEL;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The variants differ only in the Selection they build: empty, with a mask, with a channel, or
// with both.
#define MIN_MAX_INDX_C1(name, T)                                                                \
    QvlStatus name(const T* pSrc, int32_t srcStep, QvlSize roi, float* pMinVal, float* pMaxVal, \
                   QvlPoint* pMinIndex, QvlPoint* pMaxIndex) {                                  \
        return minMaxIndx<T>({pSrc, srcStep}, {}, roi, pMinVal, pMaxVal, pMinIndex, pMaxIndex); \
    }
MIN_MAX_INDX_C1(qvliMinMaxIndx_8u_C1R, uint8_t)
MIN_MAX_INDX_C1(qvliMinMaxIndx_16u_C1R, uint16_t)
MIN_MAX_INDX_C1(qvliMinMaxIndx_32f_C1R, float)

#define MIN_MAX_INDX_C1M(name, T)                                                                       \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   float* pMinVal, float* pMaxVal, QvlPoint* pMinIndex, QvlPoint* pMaxIndex) {          \
        return minMaxIndx<T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}}, roi, pMinVal, pMaxVal,   \
                             pMinIndex, pMaxIndex);                                                     \
    }
MIN_MAX_INDX_C1M(qvliMinMaxIndx_8u_C1MR, uint8_t)
MIN_MAX_INDX_C1M(qvliMinMaxIndx_16u_C1MR, uint16_t)
MIN_MAX_INDX_C1M(qvliMinMaxIndx_32f_C1MR, float)

#define MIN_MAX_INDX_C3C(name, T)                                                                            \
    QvlStatus name(const T* pSrc, int32_t srcStep, QvlSize roi, int32_t coi, float* pMinVal, float* pMaxVal, \
                   QvlPoint* pMinIndex, QvlPoint* pMaxIndex) {                                               \
        return minMaxIndx<T>({pSrc, srcStep}, {.coi = coi}, roi, pMinVal, pMaxVal, pMinIndex, pMaxIndex);    \
    }
MIN_MAX_INDX_C3C(qvliMinMaxIndx_8u_C3CR, uint8_t)
MIN_MAX_INDX_C3C(qvliMinMaxIndx_16u_C3CR, uint16_t)
MIN_MAX_INDX_C3C(qvliMinMaxIndx_32f_C3CR, float)

#define MIN_MAX_INDX_C3CM(name, T)                                                                          \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi,     \
                   int32_t coi, float* pMinVal, float* pMaxVal, QvlPoint* pMinIndex, QvlPoint* pMaxIndex) { \
        return minMaxIndx<T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}, .coi = coi}, roi, pMinVal,    \
                             pMaxVal, pMinIndex, pMaxIndex);                                                \
    }
MIN_MAX_INDX_C3CM(qvliMinMaxIndx_8u_C3CMR, uint8_t)
MIN_MAX_INDX_C3CM(qvliMinMaxIndx_16u_C3CMR, uint16_t)
MIN_MAX_INDX_C3CM(qvliMinMaxIndx_32f_C3CMR, float)
