// Copies and fills of a ROI of any pixel size, or of some of its pixels or channels. Steps may be negative.
#pragma once

#include <algorithm>

#include "core/write_only.h"
#include "image/view.h"
#include "vector/fill.h"

namespace qvl {

// A source row may overlap its own destination row.
template <class P>
void copyRoi(View<const P> src, View<P> dst, Size size) {
    ptrdiff_t rowBytes = size.width * sizeof(P), rows = size.height;
    // Contiguous images are copied as one long row.
    if (rowBytes == src.step && rowBytes == dst.step) {
        rowBytes *= rows;
        rows = 1;
    }
    const WriteOnly out(Bytes(2) * rowBytes * rows);
    for (ptrdiff_t y = 0; y < rows; ++y) out.copy(dst.row(y), src.row(y), rowBytes);
}

template <class P>
void fillRoi(View<P> dst, Size size, P value) {
    const WriteOnly out(Bytes(size.width) * size.height * sizeof(P));
    for (ptrdiff_t y = 0; y < size.height; ++y) {
        out.row(dst.row(y), size.width, [value](int64_t, int64_t n, P* to) { setElements(value, to, n); });
    }
}

// The checks of the checked copies and fills: the pointers, then the size.
constexpr Check checkRoi(Size roi, const auto*... pointers) {
    Check check;
    check.notNull(pointers...);
    check.size(roi);
    return check;
}

template <class P>
QvlStatus copyRoiChecked(View<const P> src, View<P> dst, Size roi) {
    const Check check = checkRoi(roi, src.data, dst.data);
    if (!check.failed()) copyRoi(src, dst, roi);
    return check.status();
}

template <class P>
QvlStatus setRoi(std::type_identity_t<P> value, View<P> dst, Size roi) {
    const Check check = checkRoi(roi, dst.data);
    if (!check.failed()) fillRoi(dst, roi, value);
    return check.status();
}

// Copies the first three channels of pixels that have four elements T.
template <class T>
QvlStatus copyRoiKeepCh4(View<const T> src, View<T> dst, Size roi) {
    const Check check = checkRoi(roi, src.data, dst.data);
    if (check.failed()) return check.status();

    using ThreeChannels = Pixel<3 * sizeof(T)>;
    for (int64_t y = 0; y < roi.height; ++y) {
        const T* from = src.row(y);
        T* to = dst.row(y);
        for (int64_t x = 0; x < roi.width; ++x) storeAt(to + 4 * x, loadAt<ThreeChannels>(from + 4 * x));
    }
    return QVL_OK;
}

// These two write the pixels of a row whose mask byte is not 0.
template <class P>
void rowSetMasked(std::type_identity_t<P> value, P* dst, int64_t count, const uint8_t* mask) {
    eachElement(mask, dst, dst, count, [value](uint8_t selected, P old) { return selected ? value : old; });
}
template <class P>
void rowCopyMasked(const P* src, P* dst, int64_t count, const uint8_t* mask) {
    for (int64_t i = 0; i < count; ++i) {
        if (mask[i] != 0) dst[i] = src[i];
    }
}

// A row of one channel into the first channel of four, and back.
template <class T>
void rowScatter4(const T* src, T* dst, int64_t count) {
    for (int64_t i = 0; i < count; ++i) dst[4 * i] = src[i];
}
template <class T>
void rowGather4(const T* src, T* dst, int64_t count) {
    for (int64_t i = 0; i < count; ++i) dst[i] = src[4 * i];
}

}  // namespace qvl
