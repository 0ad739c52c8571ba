// Copy and fill a region of any pixel size.
#pragma once

#include <algorithm>

#include "core/write_only.h"
#include "image/view.h"

namespace qvl {

// Rows may overlap their own copies.
template <class P>
void copyRoi(View<const P> src, View<P> dst, Size size) {
    ptrdiff_t rowBytes = size.width * sizeof(P), rows = size.height;
    if (rowBytes == src.step && rowBytes == dst.step) {  // one long row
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
        out.row(dst.row(y), size.width, [&](int64_t, int64_t n, P* p) { std::fill_n(p, n, value); });
    }
}

}  // namespace qvl
