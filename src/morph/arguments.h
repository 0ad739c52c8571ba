// The arguments of the exports of flat morphology, and their checks.
#pragma once

#include "core/check.h"
#include "morph/bit_rows.h"
#include "morph/border_codes.h"
#include "morph/pixel_rows.h"
#include "morph/sizes.h"

namespace qvl {

// Which status comes first differs from form to form, so the exports put these checks in order themselves.
template <int channels, class T>
struct PixelArguments {
    View<const T> src;
    View<T> dst;
    Size roi;
    Border border;
    // One element for each channel.
    const T* borderValue;
    const void* spec;
    uint8_t* buffer;

    void checkPointers(Check& check) const { check.notNull(src.data, dst.data, spec, buffer); }
    void checkBorderValue(Check& check) const {
        check.require(borderValue || border.kind() != QVL_BORDER_CONSTANT, QVL_ERR_NULL_PTR);
    }
    void checkRoi(Check& check) const {
        check.size(roi);
        check.require(within32(roi), QVL_ERR_SIZE_64);
        check.steps(roi.width, channels * sizeof(T), src.step, dst.step);
        check.aligned(sizeof(T), src.step, dst.step);
    }
    // What most forms begin with. The border value of a single channel is checked later, if it is a pointer.
    Check firstChecks() const {
        Check check;
        checkPointers(check);
        if (channels > 1) checkBorderValue(check);
        checkRoi(check);
        return check;
    }

    // Some forms refuse to work in place.
    template <class Op>
    void checkInPlace(Check& check) const {
        constexpr bool needsTwoImages =
            std::same_as<T, int16_t> || (std::same_as<T, uint16_t> && std::same_as<Op, Erosion>);
        check.require(!needsTwoImages || src.data != dst.data, QVL_ERR_IN_PLACE);
    }

    // The 64-bit forms refuse a size or a step of 2^31 - 1 already. Some have a status of their own for that.
    template <class Op>
    static constexpr bool reportsSize64() {
        if (std::same_as<Op, Dilation>) return channels > 1;
        return !std::same_as<T, uint8_t> || channels == 4;
    }
    template <class Op>
    static constexpr QvlStatus sizeTooLarge = reportsSize64<Op>() ? QVL_ERR_SIZE_64 : QVL_ERR_SIZE;
    template <class Op>
    static constexpr QvlStatus stepTooLarge = reportsSize64<Op>() ? QVL_ERR_SIZE_64 : QVL_ERR_STEP;

    // Of the 32-bit forms, only the dilation of 8u_C1R heeds the flags for a first pass.
    template <class Op>
    Border borderOf32BitForm() const {
        constexpr bool heedsFlags = std::same_as<Op, Dilation> && std::same_as<T, uint8_t> && channels == 1;
        return heedsFlags ? firstPassBorder(border) : border;
    }
};

// An image of bits as callers give it: the offset is not yet checked, and may be more than 7.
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
    Border border;
    const uint8_t* borderValue;
    const void* spec;
    uint8_t* buffer;

    bool hasConstantBorder() const { return border.kind() == QVL_BORDER_CONSTANT; }
    bool borderBit() const { return hasConstantBorder() && *borderValue; }

    void checkPointers(Check& check) const { check.notNull(src.data, dst.data, spec, buffer); }
    void checkBorderValue(Check& check) const {
        check.require(borderValue || !hasConstantBorder(), QVL_ERR_NULL_PTR);
    }
    void checkOffsets(Check& check) const { check.require(src.offset >= 0 && dst.offset >= 0, QVL_ERR_SIZE); }
    void checkRoi(Check& check) const {
        check.size(roi);
        check.require(within32(roi), QVL_ERR_SIZE_64);
        check.steps(roi.width / 8 + (roi.width % 8 > 0), 1, src.step, dst.step);
    }
    void checkBorder(Check& check) const {
        check.require(isMorphBorder(border) && border.kind() != QVL_BORDER_MIRROR, QVL_ERR_BORDER);
    }
    void checkInPlace(Check& check) const { check.require(src.data != dst.data, QVL_ERR_IN_PLACE); }
};

}  // namespace qvl
