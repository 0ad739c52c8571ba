// What the exports of flat morphology have in common: arguments and the first tests.
#pragma once

#include <limits>

#include "core/check.h"
#include "image/border.h"
#include "image/view.h"

namespace qvl {

constexpr int64_t most32 = std::numeric_limits<int32_t>::max();
constexpr bool within32(Size s) { return s.width <= most32 && s.height <= most32; }

// Whether a border code names a kind that morphology knows.
constexpr bool hasKind(QvlBorderType code) {
    const QvlBorderType kind = Border{code}.kind();
    return kind == QVL_BORDER_REPLICATE || kind == QVL_BORDER_MIRROR || kind == QVL_BORDER_NEUTRAL ||
           kind == QVL_BORDER_CONSTANT;
}

// The flags 0x100 to 0x800 as 0x10 to 0x80; those above are dropped.
constexpr QvlBorderType foldSides(QvlBorderType code) { return (code & 0xFF) | (code >> 4 & 0xF0); }

template <int channels, class T>
struct MorphArguments {
    View<const T> src;
    View<T> dst;
    Size roi;
    QvlBorderType code;
    const T* value;  // one element for each channel
    const void* spec;
    uint8_t* buffer;

    bool lacksValue() const { return !value && Border{code}.kind() == QVL_BORDER_CONSTANT; }

    // The tests before that of the border code. One value is tested later, if it comes as a pointer at all.
    Check check() const {
        Check check;
        check.notNull(src.data, dst.data, spec, buffer);
        check.require(channels == 1 || !lacksValue(), QVL_ERR_NULL_PTR);
        check.size(roi);
        check.require(within32(roi), QVL_ERR_SIZE_64);
        check.steps(roi.width, channels * sizeof(T), src.step, dst.step);
        check.aligned(sizeof(T), src.step, dst.step);
        return check;
    }
};

}  // namespace qvl
