// The rules of vector/threshold.h, applied to images. The destination may be the source.
#pragma once

#include <array>

#include "image/elements.h"
#include "vector/threshold.h"

namespace qvl {

// One rule for all elements.
template <class T, class Rule>
void threshold(View<const T> src, View<T> dst, Size roi, Rule rule) {
    eachImageElement(src, dst, roi, rule);
}

// A rule for each channel. Channels beyond the last rule keep the values that the destination has.
template <size_t channels, class T, class Rule, size_t ruleCount>
void threshold(View<const T> src, View<T> dst, Size roi, const std::array<Rule, ruleCount>& rules) {
    static_assert(ruleCount <= channels);
    using Channels = std::array<T, channels>;
    const auto apply = [rules](Channels from, Channels to) {
        for (size_t c = 0; c < ruleCount; ++c) to[c] = rules[c](from[c]);
        return to;
    };
    for (int64_t y = 0; y < roi.height; ++y) {
        auto* const to = reinterpret_cast<Channels*>(dst.row(y));
        eachElement(reinterpret_cast<const Channels*>(src.row(y)), to, to, roi.width, apply);
    }
}

// Pixels greater than the level become the value.
template <class T>
QvlStatus thresholdGTVal(View<const T> src, View<T> dst, Size roi, std::type_identity_t<T> level,
                         std::type_identity_t<T> value) {
    const Check check = checkImagePair(src, dst, roi);
    if (!check.failed()) threshold(src, dst, roi, ValueRule<T, ThresholdSide::above>{level, value});
    return check.status();
}

// The codes of the two clamps below: elements are raised to the level, or lowered to it.
constexpr int32_t clampRaises = 0, clampLowers = 4;

// Clamps an image to one level, from the side that `code` names.
template <class T>
QvlStatus morphThresholdImage(View<const T> src, View<T> dst, Size roi, std::type_identity_t<T> level,
                              int32_t code = clampRaises) {
    Check check = checkImagePair(src, dst, roi);
    check.require(code == clampRaises || code == clampLowers, QVL_ERR_MODE);
    if (check.failed()) return check.status();

    if (code == clampRaises) {
        threshold(src, dst, roi, ClampRule<T, ThresholdSide::below>{level});
    } else {
        threshold(src, dst, roi, ClampRule<T, ThresholdSide::above>{level});
    }
    return QVL_OK;
}

// The same for a vector, which has another status for an unknown code.
template <class T>
QvlStatus morphThresholdVec(const T* src, T* dst, int64_t len, std::type_identity_t<T> level,
                            int32_t code = clampRaises) {
    constexpr ptrdiff_t anyStep = 1;
    const QvlStatus status = morphThresholdImage<T>({src, anyStep}, {dst, anyStep}, {len, 1}, level, code);
    return status == QVL_ERR_MODE ? QVL_ERR_BAD_ARG : status;
}

}  // namespace qvl
