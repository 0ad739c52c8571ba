// Copies of a ROI into a larger image, with a border around it. Pixels of any size keep their bits.
#pragma once

#include "core/check.h"
#include "image/border.h"

namespace qvl {

// The sizes of a ROI and of the whole bordered image, and the rows above and the pixels before the ROI.
struct BorderLayout {
    Size roi, whole;
    int64_t top, left;

    constexpr int64_t right() const { return whole.width - left - roi.width; }
    constexpr int64_t bottom() const { return whole.height - top - roi.height; }
};

// The argument checks of all border copies. The steps need only be positive.
template <class P>
constexpr Check checkBorderCopy(View<const P> src, View<P> dst, const BorderLayout& layout) {
    Check check;
    check.notNull(src.data, dst.data);
    check.require(src.step >= 1 && dst.step >= 1, QVL_ERR_STEP);
    check.size(layout.roi);
    check.size(layout.whole);
    check.require(layout.top >= 0 && layout.left >= 0, QVL_ERR_SIZE);
    check.require([&] { return layout.roi.width <= layout.whole.width - layout.left; }, QVL_ERR_SIZE);
    check.require([&] { return layout.roi.height <= layout.whole.height - layout.top; }, QVL_ERR_SIZE);
    return check;
}

// Writes the border around a ROI that lies in its place already. `roi` points to the ROI's first pixel.
template <class P>
void fillBorderInPlace(View<P> roi, const BorderLayout& layout, QvlBorderType kind) {
    const auto [width, height] = layout.roi;
    const Axis across{width, kind}, down{height, kind};
    const auto fillBlock = [&](int64_t x, int64_t y, Size size) {
        copyExtended<P>(roi, across, down, x, y, roi.from(x, y), size);
    };
    fillBlock(-layout.left, -layout.top, {layout.whole.width, layout.top});
    fillBlock(-layout.left, 0, {layout.left, height});
    fillBlock(width, 0, {layout.right(), height});
    fillBlock(-layout.left, height, {layout.whole.width, layout.bottom()});
}

// For the kinds whose border is made of the ROI's own pixels. `dst` points to the corner of the bordered
// image, unless it equals `src`: then both point to the ROI inside it, and only the step of `dst` counts.
template <class P>
QvlStatus copyWithBorder(View<const P> src, View<P> dst, const BorderLayout& layout, QvlBorderType kind) {
    const bool inPlace = src.data == dst.data;
    const Check check = checkBorderCopy<P>(inPlace ? dst : src, dst, layout);
    if (check.failed()) return check.status();

    if (inPlace) {
        fillBorderInPlace(dst, layout, kind);
    } else {
        copyExtended(src, {layout.roi.width, kind}, {layout.roi.height, kind}, -layout.left, -layout.top, dst,
                     layout.whole);
    }
    return QVL_OK;
}

template <class P>
QvlStatus copyReplicateBorder(View<const P> src, View<P> dst, const BorderLayout& layout) {
    return copyWithBorder(src, dst, layout, QVL_BORDER_REPLICATE);
}

template <class P>
QvlStatus copyMirrorBorder(View<const P> src, View<P> dst, const BorderLayout& layout) {
    return copyWithBorder(src, dst, layout, QVL_BORDER_MIRROR);
}

// This kind has no in-place form: source and destination lie apart.
template <class P>
QvlStatus copyConstBorder(View<const P> src, View<P> dst, const BorderLayout& layout, const P* pValue) {
    Check check = checkBorderCopy(src, dst, layout);
    check.notNull(pValue);
    if (check.failed()) return check.status();

    const Axis across{layout.roi.width, QVL_BORDER_CONSTANT}, down{layout.roi.height, QVL_BORDER_CONSTANT};
    copyExtended(src, across, down, -layout.left, -layout.top, dst, layout.whole, *pValue);
    return QVL_OK;
}

}  // namespace qvl
