// What the exports of flat morphology have in common: their arguments, and the tests that they put in order.
#pragma once

#include "core/check.h"
#include "morph/bit_rows.h"
#include "morph/pixel_rows.h"

namespace qvl {

// Whether a border code names a kind that morphology knows.
constexpr bool hasKind(QvlBorderType code) {
    const QvlBorderType kind = Border{code}.kind();
    return kind == QVL_BORDER_REPLICATE || kind == QVL_BORDER_MIRROR || kind == QVL_BORDER_NEUTRAL ||
           kind == QVL_BORDER_CONSTANT;
}

// The flags 0x100 to 0x800 as 0x10 to 0x80; those above are dropped.
constexpr QvlBorderType foldSides(QvlBorderType code) { return (code & 0xFF) | (code >> 4 & 0xF0); }

// The codes of the 32-bit forms and of bit images.
constexpr bool isMorphBorder(QvlBorderType code) {
    return (code & ~0xFFF) == 0 && (code == QVL_BORDER_IN_MEMORY || hasKind(code));
}

template <int channels, class T>
struct MorphArguments {
    View<const T> src;
    View<T> dst;
    Size roi;
    QvlBorderType code;
    const T* value;  // one element for each channel
    const void* spec;
    uint8_t* buffer;

    void checkPointers(Check& check) const { check.notNull(src.data, dst.data, spec, buffer); }
    void checkValue(Check& check) const {
        check.require(value || Border{code}.kind() != QVL_BORDER_CONSTANT, QVL_ERR_NULL_PTR);
    }
    void checkRegion(Check& check) const {
        check.size(roi);
        check.require(within32(roi), QVL_ERR_SIZE_64);
        check.steps(roi.width, channels * sizeof(T), src.step, dst.step);
        check.aligned(sizeof(T), src.step, dst.step);
    }
    // What most forms begin with. One value is tested later, if it comes as a pointer at all.
    Check check() const {
        Check check;
        checkPointers(check);
        if (channels > 1) checkValue(check);
        checkRegion(check);
        return check;
    }

    // Some forms refuse to work in place.
    template <class Op>
    void checkPlace(Check& check) const {
        constexpr bool apart =
            std::same_as<T, int16_t> || (std::same_as<T, uint16_t> && std::same_as<Op, Erosion>);
        check.require(!apart || src.data != dst.data, QVL_ERR_IN_PLACE);
    }

    // What sizes and steps of 2^31 - 1 give in the 64-bit forms, which end below.
    template <class Op>
    static constexpr bool plainLimits =
        std::same_as<Op, Dilation> ? channels == 1 : std::same_as<T, uint8_t>&& channels != 4;
    template <class Op>
    static constexpr QvlStatus sizeLimit = plainLimits<Op> ? QVL_ERR_SIZE : QVL_ERR_SIZE_64;
    template <class Op>
    static constexpr QvlStatus stepLimit = plainLimits<Op> ? QVL_ERR_STEP : QVL_ERR_SIZE_64;

    // The border code of the 32-bit forms. One of them alone takes the high flags for sides as well.
    template <class Op>
    QvlBorderType borderCode() const {
        constexpr bool folds = std::same_as<Op, Dilation> && std::same_as<T, uint8_t> && channels == 1;
        return folds ? foldSides(code) : code;
    }
};

// An image of bits as callers give it.
template <class Byte>
struct BitImage {
    Byte* data;
    int64_t step;
    int32_t offset;
    template <class Other>
    operator BitView<Other>() const {
        return {data, step, offset};
    }
};
template <class Byte>
BitImage(Byte*, int64_t, int32_t) -> BitImage<Byte>;

struct BitArguments {
    BitImage<const uint8_t> src;
    BitImage<uint8_t> dst;
    Size roi;
    QvlBorderType code;
    const uint8_t* value;
    const void* spec;
    uint8_t* buffer;

    bool constant() const { return Border{code}.kind() == QVL_BORDER_CONSTANT; }
    bool outside() const { return constant() && *value; }

    void checkPointers(Check& check) const { check.notNull(src.data, dst.data, spec, buffer); }
    void checkValue(Check& check) const { check.require(value || !constant(), QVL_ERR_NULL_PTR); }
    void checkOffsets(Check& check) const { check.require(src.offset >= 0 && dst.offset >= 0, QVL_ERR_SIZE); }
    void checkRegion(Check& check) const {
        check.size(roi);
        check.require(within32(roi), QVL_ERR_SIZE_64);
        check.steps(roi.width / 8 + (roi.width % 8 > 0), 1, src.step, dst.step);
    }
    void checkBorder(Check& check) const {
        check.require(isMorphBorder(code) && Border{code}.kind() != QVL_BORDER_MIRROR, QVL_ERR_BORDER);
    }
    void checkPlace(Check& check) const { check.require(src.data != dst.data, QVL_ERR_IN_PLACE); }
};

}  // namespace qvl
