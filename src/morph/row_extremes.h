// Maxima and minima along one row and across two. Op is Larger or Smaller. No export calls them:
// reconstruction does both in one step.
#pragma once

#include "morph/engine.h"
#include "simd/simd.h"
#include "vector/elements.h"

namespace qvl {

// What `slidingExtreme` needs to know of a row with one element for each pixel.
template <class T>
struct PlainRows {
    using Row = const T*;
    static int64_t length(int64_t n) { return n; }
    static Row from(Row row, int64_t x) { return row + x; }
};

// dst[x] = the extreme of those of src[x - anchor] .. src[x - anchor + window - 1] that lie in the row.
// `scratch` holds length + window - 1 elements. A window with a NaN gives one of its elements.
template <class Op, class T>
void morphReconstructRow(const T* src, T* dst, int64_t length, int64_t window, int64_t anchor, T* scratch) {
    // A window that reaches beyond an end holds that end's pixel, so replicating it changes nothing.
    extendRow(scratch, src, -anchor, length + window - 1, {length, QVL_BORDER_REPLICATE}, T{});
    slidingExtreme<Op>(PlainRows<T>(), dst, scratch, length, window, 0);
}

// dst[i] = the extreme of a[i] and b[i]; b[i] where they are equal or one is a NaN. The rows may lie at any
// address, and dst may be one of the others.
template <class Op, class T>
QvlStatus reconstructVec(const T* a, const T* b, T* dst, int64_t length) {
    const Check check = checkVectors(length, a, b, dst);
    if (!check.failed()) eachElement(a, b, dst, length, [](T x, T y) { return Op::of(x, y); });
    return check.status();
}

}  // namespace qvl
