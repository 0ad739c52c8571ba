// Flips and transposes. Pixels keep their bits.
#pragma once

#include <algorithm>
#include <iterator>

#include "image/copy.h"

namespace qvl {

// The axis that an image is mirrored about. With W x H the size of the destination, dst(x, y) is:
enum class FlipAxis : int32_t {
    horizontal = 0,    // src(x, H - 1 - y)
    vertical = 1,      // src(W - 1 - x, y)
    both = 2,          // src(W - 1 - x, H - 1 - y)
    mainDiagonal = 3,  // src(y, x)
    antiDiagonal = 4,  // src(H - 1 - y, W - 1 - x)
};

// The same rows, the last one first.
template <class P>
View<P> upsideDown(View<P> image, int64_t height) {
    return {image.row(height - 1), -image.step};
}

// About the horizontal or the vertical axis or both, into an image that lies apart.
template <class P>
void flip(View<const P> src, View<P> dst, Size roi, FlipAxis axis) {
    if (axis != FlipAxis::vertical) dst = upsideDown(dst, roi.height);
    if (axis == FlipAxis::horizontal) return copyRoi(src, dst, roi);
    for (int64_t y = 0; y < roi.height; ++y)
        std::reverse_copy(src.row(y), src.row(y) + roi.width, dst.row(y));
}

template <class P>
void flipInPlace(View<P> image, Size roi, FlipAxis axis) {
    const auto reverseRow = [=](int64_t y) { std::reverse(image.row(y), image.row(y) + roi.width); };
    if (axis == FlipAxis::vertical) {
        for (int64_t y = 0; y < roi.height; ++y) reverseRow(y);
        return;
    }
    for (int64_t y = 0; y < roi.height / 2; ++y) {
        P *const upper = image.row(y), *const lower = image.row(roi.height - 1 - y);
        if (axis == FlipAxis::horizontal) {
            std::swap_ranges(upper, upper + roi.width, lower);
        } else {
            std::swap_ranges(upper, upper + roi.width, std::reverse_iterator(lower + roi.width));
        }
    }
    if (axis == FlipAxis::both && roi.height % 2 == 1) reverseRow(roi.height / 2);
}

// About one of the diagonals, into an image that lies apart. `roi` is the size of the destination.
template <class P>
void transpose(View<const P> src, View<P> dst, Size roi, FlipAxis axis) {
    if (axis == FlipAxis::antiDiagonal) {
        src = upsideDown(src, roi.width);
        dst = upsideDown(dst, roi.height);
    }
    // A strip of source rows stays in the L1 cache while its columns are read one after the other.
    constexpr int64_t strip = 64;
    for (int64_t first = 0; first < roi.width; first += strip) {
        const int64_t end = std::min(first + strip, roi.width);
        for (int64_t y = 0; y < roi.height; ++y) {
            for (int64_t x = first; x < end; ++x) dst.row(y)[x] = src.row(x)[y];
        }
    }
}

// Whether two images with positive steps share a byte. ROIs side by side in one buffer do not.
template <class P>
bool imagesOverlap(View<const P> a, Size sizeA, View<const P> b, Size sizeB) {
    const auto address = [](const P* pixel) { return reinterpret_cast<uintptr_t>(pixel); };
    // The rows of each image have ascending addresses, so a row that ends before the other image's current
    // row starts can overlap no later one either.
    for (int64_t i = 0, j = 0; i < sizeA.height && j < sizeB.height;) {
        if (address(a.row(i) + sizeA.width) <= address(b.row(j))) {
            ++i;
        } else if (address(b.row(j) + sizeB.width) <= address(a.row(i))) {
            ++j;
        } else {
            return true;
        }
    }
    return false;
}

template <class P>
QvlStatus transposeChecked(View<const P> src, View<P> dst, Size roi, FlipAxis axis) {
    const auto isWholePixels = [](ptrdiff_t step) { return step >= 1 && step % sizeof(P) == 0; };
    Check check;
    check.notNull(src.data, dst.data);
    check.require(isWholePixels(src.step) && isWholePixels(dst.step), QVL_ERR_STEP);
    check.size(roi);
    check.require([&] { return !imagesOverlap<P>(src, {roi.height, roi.width}, dst, roi); }, QVL_ERR_MODE);
    if (!check.failed()) transpose(src, dst, roi, axis);
    return check.status();
}

// Any axis; the diagonals for one channel only. Equal pointers and steps flip in place. Steps are checked for
// the diagonals alone.
template <int channels, class T>
QvlStatus flipImage(View<const T> src, View<T> dst, Size roi, FlipAxis axis) {
    using P = Pixel<channels * sizeof(T)>;
    const View<const P> from = pixels<sizeof(P)>(src.data, src.step);
    const View<P> to = pixels<sizeof(P)>(dst.data, dst.step);
    if (channels == 1 && (axis == FlipAxis::mainDiagonal || axis == FlipAxis::antiDiagonal)) {
        return transposeChecked(from, to, roi, axis);
    }
    Check check = checkRoi(roi, src.data, dst.data);
    check.require(axis >= FlipAxis::horizontal && axis <= FlipAxis::both, QVL_ERR_OPTION);
    if (check.failed()) return check.status();

    if (src.data == dst.data && src.step == dst.step) {
        flipInPlace(to, roi, axis);
    } else {
        flip(from, to, roi, axis);
    }
    return QVL_OK;
}

}  // namespace qvl
