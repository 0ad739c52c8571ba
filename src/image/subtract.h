// The difference of two images.
#pragma once

#include <functional>

#include "core/check.h"
#include "image/view.h"
#include "vector/elements.h"
#include "vector/rounding.h"

namespace qvl {

// a - b, for integers saturated. It is not widened to int, which would halve the lanes at least.
template <class T>
T saturatedDifference(T a, T b) {
    if constexpr (std::floating_point<T>) {
        return a - b;
    } else if constexpr (std::same_as<T, int16_t>) {
        // The signs tell where the difference has wrapped.
        const T difference = a - b, limit = a >> 15 ^ 0x7FFF;
        return T((a ^ b) & (a ^ difference)) < 0 ? limit : difference;
    } else {
        static_assert(std::unsigned_integral<T>);
        return std::max(a, b) - b;
    }
}

// dst = finish(src2 - src1): the FIRST image is subtracted from the second. Integer differences are
// multiplied by 2^-scaleFactor, rounded to nearest with ties to even, and saturated; floats are not scaled.
// `finish` saves a caller a second pass over the result. The destination may be a source. Steps are not
// checked.
template <class T, int channels = 1, class Finish = std::identity>
QvlStatus subRoiSfs(View<const T> src1, View<const T> src2, View<T> dst, Size roi, int32_t scaleFactor = 0,
                    Finish finish = {}) {
    Check check;
    // With several channels, the width is checked before the pointers.
    check.require(channels == 1 || roi.width >= 1, QVL_ERR_SIZE);
    check.notNull(src1.data, src2.data, dst.data);
    check.size(roi);
    if (check.failed()) return check.status();

    const int64_t length = roi.width * channels;
    const auto unscaled = [=](T a, T b) -> T { return finish(saturatedDifference(a, b)); };
    for (int64_t y = 0; y < roi.height; ++y) {
        if (std::floating_point<T> || scaleFactor == 0) {
            eachElement(src2.row(y), src1.row(y), dst.row(y), length, unscaled);
        } else if constexpr (std::integral<T>) {
            eachElement(src2.row(y), src1.row(y), dst.row(y), length,
                        [=](T a, T b) -> T { return finish(scaleSaturated<T>(a - b, scaleFactor)); });
        }
    }
    return QVL_OK;
}

}  // namespace qvl
