// Flat dilation and erosion: the maximum or minimum of the pixels that a structuring element covers.
#pragma once

#include <array>
#include <bit>

#include "image/copy.h"
#include "morph/engine.h"
#include "morph/extremes.h"

namespace qvl {

using Dilation = Larger;
using Erosion = Smaller;

// The rows of an image of pixels, as engine.h describes them.
template <class Op, int channels, class Value>
struct PixelRows {
    using T = Value;
    using Row = const T*;
    using P = Pixel<channels * sizeof(T)>;

    View<const P> src;
    View<T> dst;
    const StructuringElement& element;
    Axis across;
    // The pixel of a constant or neutral border.
    P outside;

    static int64_t resultShift() { return 0; }
    static int64_t length(int64_t n) { return n * channels; }
    static int64_t pixelsIn(int64_t elements) { return elements / channels; }
    static const T* from(const T* row, int64_t x) { return row + x * channels; }
    void fill(T* row, int64_t n) const { std::fill_n(reinterpret_cast<P*>(row), n, outside); }
    void read(int64_t s, T* row) const {
        extendRow(reinterpret_cast<P*>(row), src.row(s), -element.left, across.size + element.width - 1,
                  across, outside);
    }
    bool orderMatters(const T* row) const {
        const auto constant = std::bit_cast<std::array<T, channels>>(outside);
        return hasNanOrMinusZero(row, length(across.size + element.width - 1)) ||
               hasNanOrMinusZero(constant.data(), channels);
    }
    T* resultRow(int64_t y) const { return dst.row(y); }
    void write(int64_t y, const T* result) const {
        T* const row = dst.row(y);
        if (result != row) std::copy_n(result, length(across.size), row);
        // Only a full mask of odd sides may give the losing infinity; with any other it becomes finite. The
        // order of the operands lets a NaN stay a NaN.
        if (std::floating_point<T> && !(element.isFull() && element.width % 2 && element.height % 2)) {
            for (T* p = row; p < row + length(across.size); ++p) *p = Op::of(finiteNeutral<Op, T>, *p);
        }
    }
};

// Writes the dilation or erosion of src to dst, which may be the same image. The border value is read for the
// constant border only, one element for each channel. A work buffer of flatBufferSize suffices, also one for
// a larger ROI.
template <class Op, int channels, class T>
void morph(View<const T> src, View<T> dst, Size roi, const StructuringElement& element, Border border,
           const T* borderValue, WorkBuffer work) {
    using Rows = PixelRows<Op, channels, T>;
    using P = typename Rows::P;
    const View<const P> source = pixels<sizeof(P)>(src.data, src.step);
    if (element.count == 0 || element.width * element.height == 1) {
        return copyRoi(source, pixels<sizeof(P)>(dst.data, dst.step), roi);
    }
    T outside[channels];
    for (int c = 0; c < channels; ++c) {
        outside[c] = border.kind() == QVL_BORDER_CONSTANT ? borderValue[c] : finiteNeutral<Op, T>;
    }
    const Rows rows{source, dst, element, border.across(roi.width), reinterpret_cast<const P&>(outside)};
    MorphEngine<Op, Rows>(rows, roi, element, border.down(roi.height)).run(work);
}

}  // namespace qvl
