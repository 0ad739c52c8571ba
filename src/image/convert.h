// Images converted from one element type to another.
#pragma once

#include <type_traits>

#include "image/elements.h"
#include "vector/convert.h"

namespace qvl {

// Integers become floats of the same value. The width counts pixels of `channels` elements.
template <int channels = 1, class From = uint8_t>
QvlStatus convertImage(View<const std::type_identity_t<From>> src, View<float> dst, Size roi) {
    // With several channels, the width is checked before the pointers.
    if (channels > 1 && roi.width < 1) return QVL_ERR_SIZE;
    const Check check = checkImagePair(src, dst, roi);
    if (check.failed()) return check.status();
    eachImageElement(src, dst, {roi.width * channels, roi.height},
                     [](From x) { return convertElement<float>(x); });
    return QVL_OK;
}

}  // namespace qvl
