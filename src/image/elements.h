// The loop of the vector operations, over the rows of an image.
#pragma once

#include "core/write_only.h"
#include "image/view.h"
#include "vector/elements.h"

namespace qvl {

// dst(x, y) = rule(src(x, y)). The destination is the source itself or lies apart from it.
template <class From, class To, class Rule>
void eachImageElement(View<const From> src, View<To> dst, Size roi, Rule rule, const WriteOnly& out) {
    for (int64_t y = 0; y < roi.height; ++y) {
        out.row(dst.row(y), roi.width, [row = src.row(y), rule](int64_t first, int64_t n, To* to) {
            eachElement(row + first, to, n, rule);
        });
    }
}

// The same, with non-temporal stores for images larger than the cache.
template <class From, class To, class Rule>
void eachImageElement(View<const From> src, View<To> dst, Size roi, Rule rule) {
    // In place the rows are in the cache already, and non-temporal stores would only evict them.
    const bool inPlace = static_cast<const void*>(src.data) == dst.data;
    const Bytes touched = inPlace ? 0 : Bytes(roi.width) * roi.height * (sizeof(From) + sizeof(To));
    eachImageElement(src, dst, roi, rule, WriteOnly(touched));
}

// The checks of thresholds and conversions. Their steps need only be positive.
template <class From, class To>
constexpr Check checkImagePair(View<const From> src, View<To> dst, Size roi) {
    Check check;
    check.notNull(src.data, dst.data);
    check.size(roi);
    check.require(src.step >= 1 && dst.step >= 1, QVL_ERR_STEP);
    return check;
}

}  // namespace qvl
