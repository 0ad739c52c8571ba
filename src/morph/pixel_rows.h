// Flat dilation and erosion: the maximum or minimum of the pixels that a structuring element covers.
#pragma once

#include <array>
#include <bit>
#include <limits>

#include "image/copy.h"
#include "morph/engine.h"
#include "morph/float_order.h"

namespace qvl {

// The two operations: `b` where one is a NaN. `neutral` loses against every number but an infinity.
struct Dilation {
    template <class T>
    static constexpr T neutral = std::numeric_limits<T>::lowest();
    template <class T>
    static T of(T a, T b) {
        return a > b ? a : b;
    }
};
struct Erosion {
    template <class T>
    static constexpr T neutral = std::numeric_limits<T>::max();
    template <class T>
    static T of(T a, T b) {
        if constexpr (std::same_as<T, uint16_t>) {  // vectors have a minimum of signed words only
            const int16_t x = a ^ 0x8000, y = b ^ 0x8000;
            return (x < y ? x : y) ^ 0x8000;
        } else {
            return a < b ? a : b;
        }
    }
};

// The rows of an image of pixels.
template <class Op, int channels, class Value>
struct PixelRows {
    using T = Value;
    using Row = const T*;
    using P = Pixel<channels * sizeof(T)>;

    View<const P> src;
    View<T> dst;
    const Element& element;
    Axis across;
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
        // Only a full window around its pixel gives infinities; any other starts from the neutral value,
        // which comes first here as well: a NaN must not turn into it.
        if (std::floating_point<T> && !(element.full() && element.width % 2 && element.height % 2)) {
            for (T* p = row; p < row + length(across.size); ++p) *p = Op::of(Op::template neutral<T>, *p);
        }
    }
};

// Writes the dilation or erosion of src to dst, which may be the same image. The value is read for the
// constant border only, one element for each channel. A work buffer of flatBufferSize suffices, also one for
// a larger region.
template <class Op, int channels, class T>
void morph(View<const T> src, View<T> dst, Size roi, const Element& element, Border border, const T* value,
           WorkBuffer work) {
    using Rows = PixelRows<Op, channels, T>;
    using P = typename Rows::P;
    const View<const P> source = pixels<sizeof(P)>(src.data, src.step);
    if (element.count == 0 || element.width * element.height == 1) {
        return copyRoi(source, pixels<sizeof(P)>(dst.data, dst.step), roi);
    }
    T outside[channels];
    for (int c = 0; c < channels; ++c) {
        outside[c] = border.kind() == QVL_BORDER_CONSTANT ? value[c] : Op::template neutral<T>;
    }
    const Rows rows{source, dst, element, border.across(roi.width), reinterpret_cast<const P&>(outside)};
    Morph<Op, Rows>(rows, roi, element, border.down(roi.height)).run(work);
}

}  // namespace qvl
