/*
 * Computes the absolute difference of two images, or of an image and a constant. Macros stamp out
 * the exported functions, which wrap pointers and steps in views and call one of the two
 * templates. Each template checks its arguments, then goes through the rows and hands WriteOnly a
 * lambda that computes a stretch of one row.
 */
#include "qvlcv/abs_diff.h"

#include <algorithm>

#include "core/check.h"
#include "core/write_only.h"
#include "image/view.h"
#include "stats/abs_diff.h"
#include "vector/rounding.h"

namespace qvl {
namespace {

// `roi.width` counts elements, not pixels: the exports have already multiplied it by the number of
// channels.
template <class T>
QvlStatus absDiff(View<const T> a, View<const T> b, View<T> dst, Size roi) {
    Check check;
    check.notNull(a.data, b.data, dst.data);
    check.size(roi);
    check.steps(roi.width, sizeof(T), a.step, b.step, dst.step);
    // A step that is no multiple of the element size, such as 101 for uint16, would start the
    // second row inside an element.
    check.aligned(sizeof(T), a.step, b.step, dst.step);
    if (check.failed()) return check.status();

    // The bytes touched: two sources and one destination, so 6 for each uint16 element.
    const WriteOnly out(Bytes(3 * sizeof(T)) * roi.width * roi.height);
    for (int64_t y = 0; y < roi.height; ++y) {
        // `to` takes element `first` at index 0, so only the sources are indexed with `first + i`.
        out.row(dst.row(y), roi.width, [rowA = a.row(y), rowB = b.row(y)](int64_t first, int64_t n, T* to) {
#pragma GCC ivdep  // the destination may be a source
            for (int64_t i = 0; i < n; ++i) to[i] = absoluteDifference(rowA[first + i], rowB[first + i]);
        });
    }
    return QVL_OK;
}

// `value` is already a T. The integer exports take an int32 and saturate it first, so 300 acts as
// 255 for uint8.
template <class T>
QvlStatus absDiffC(View<const T> src, View<T> dst, Size roi, T value) {
    Check check;
    check.notNull(src.data, dst.data);
    check.size(roi);
    check.steps(roi.width, sizeof(T), src.step, dst.step);
    check.aligned(sizeof(T), src.step, dst.step);
    if (check.failed()) return check.status();

    // The factor is 2 here, as there is one source beside the destination.
    const WriteOnly out(Bytes(2 * sizeof(T)) * roi.width * roi.height);
    for (int64_t y = 0; y < roi.height; ++y) {
        out.row(dst.row(y), roi.width, [row = src.row(y), value](int64_t first, int64_t n, T* to) {
#pragma GCC ivdep  // the destination may be the source
            for (int64_t i = 0; i < n; ++i) to[i] = absoluteDifference(row[first + i], value);
        });
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The channels are widened to int64 before the product, since three times a large int32 width may
// not fit in int32.
#define ABS_DIFF(name, T, channels)                                                             \
    QvlStatus name(const T* pSrc1, int32_t src1Step, const T* pSrc2, int32_t src2Step, T* pDst, \
                   int32_t dstStep, QvlSize roi) {                                              \
        return absDiff<T>({pSrc1, src1Step}, {pSrc2, src2Step}, {pDst, dstStep},                \
                          {int64_t{channels} * roi.width, roi.height});                         \
    }
ABS_DIFF(qvliAbsDiff_8u_C1R, uint8_t, 1)
ABS_DIFF(qvliAbsDiff_8u_C3R, uint8_t, 3)
ABS_DIFF(qvliAbsDiff_16u_C1R, uint16_t, 1)
ABS_DIFF(qvliAbsDiff_32f_C1R, float, 1)

#define ABS_DIFF_C(name, T, Value, saturatedValue)                                                       \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roi, Value value) { \
        return absDiffC<T>({pSrc, srcStep}, {pDst, dstStep}, roi, saturatedValue);                       \
    }
ABS_DIFF_C(qvliAbsDiffC_8u_C1R, uint8_t, int32_t, saturated<uint8_t>(value))
ABS_DIFF_C(qvliAbsDiffC_16u_C1R, uint16_t, int32_t, saturated<uint16_t>(value))
ABS_DIFF_C(qvliAbsDiffC_32f_C1R, float, float, value)
