// Flat dilation and erosion: the maximum or minimum of the pixels that a structuring element covers.
#pragma once

#include <limits>

#include "image/copy.h"
#include "morph/element.h"
#include "morph/row_ring.h"

namespace qvl {

// The two operations. `neutral` loses against every number, `nothing` against infinity as well.
struct Dilation {
    template <class T>
    static constexpr T neutral = std::numeric_limits<T>::lowest();
    template <class T>
    static constexpr T nothing = std::floating_point<T> ? -std::numeric_limits<T>::infinity() : neutral<T>;
    template <class T>
    static T of(T a, T b) {
        return a > b ? a : b;
    }
};
struct Erosion {
    template <class T>
    static constexpr T neutral = std::numeric_limits<T>::max();
    template <class T>
    static constexpr T nothing = std::floating_point<T> ? std::numeric_limits<T>::infinity() : neutral<T>;
    template <class T>
    static T of(T a, T b) {
        return a < b ? a : b;
    }
};

// out = the first row combined with the others. Out may be one of them, or start before one. A row is a
// pointer or anything else with elements.
template <class Op, class T>
void combine(T* out, int64_t n, auto first, auto... others) {
#pragma GCC ivdep
    for (int64_t i = 0; i < n; ++i) {
        T value = first[i];
        ((value = Op::of(value, others[i])), ...);
        out[i] = value;
    }
}

// Combines any number of rows, up to five at a time.
template <class Op, class T, class Row = const T*>
class Combined {
  public:
    static constexpr int most = 5;

    Combined(T* out, int64_t n) : out_(out), n_(n) {}
    bool empty() const { return count_ == 0; }
    void add(Row row) {
        if (count_ == most) finish();
        rows_[count_++] = row;
    }
    void finish() {
        const auto& r = rows_;
        switch (count_) {
            case 1:
                combine<Op>(out_, n_, r[0]);
                break;
            case 2:
                combine<Op>(out_, n_, r[0], r[1]);
                break;
            case 3:
                combine<Op>(out_, n_, r[0], r[1], r[2]);
                break;
            case 4:
                combine<Op>(out_, n_, r[0], r[1], r[2], r[3]);
                break;
            case 5:
                combine<Op>(out_, n_, r[0], r[1], r[2], r[3], r[4]);
                break;
        }
        rows_[0] = out_;
        count_ = 1;
    }

  private:
    T* out_;
    int64_t n_;
    Row rows_[most];
    int count_ = 0;
};

// Calls add(at) for windows of `narrow` pixels that together cover `wide`.
void cover(int64_t wide, int64_t narrow, auto add) {
    for (int64_t at = 0; at < wide - narrow; at += narrow) add(at);
    add(wide - narrow);
}

// Each of the first n elements becomes the combination of `width` pixels from its own on: of up to five
// pixels first, then of up to five such windows, and so on.
template <class Op, int channels, class T>
void slide(T* row, int64_t n, int64_t width) {
    for (int64_t done = 1, next; done < width; done = next) {
        next = std::min(5 * done, width);
        Combined<Op, T> result(row, n + channels * (width - next));
        cover(next, done, [&](int64_t at) { result.add(row + channels * at); });
        result.finish();
    }
}

// The combination of the last `height` rows, at the cost of three rows whatever the height. The rows come in
// blocks of `height`: the last ones are the newer rows of a block and the end of the block before.
template <class Op, class T>
class LastRows {
  public:
    LastRows(WorkBuffer& work, int64_t height, int64_t rowLength)
        : height_(height), rows_(takeRows<T>(work, height, rowLength)), newer_(work.take<T>(rowLength)) {}

    // Where the next row is to be written.
    T* next() const { return rows_.row(at_); }

    // Takes in that row, and writes n elements of the combination unless out is null.
    void advance(T* out, int64_t n) {
        if (at_ + 1 < height_) {
            combine<Op>(newer_, n, next(), at_ == 0 ? next() : newer_);
            ++at_;
            if (out) combine<Op>(out, n, newer_, next());
        } else {  // the block is complete: each row becomes the combination of all from its own on
            for (; at_ > 0; --at_) combine<Op>(rows_.row(at_ - 1), n, rows_.row(at_ - 1), next());
            if (out) std::copy_n(next(), n, out);
        }
    }

  private:
    int64_t height_;
    View<T> rows_;
    T* newer_;
    int64_t at_ = 0;
};

// Writes the dilation or erosion of src to dst, which may be the same image. The value is read for the
// constant border only, one element for each channel. A work buffer of flatBufferSize suffices, also one for
// a larger region.
template <class Op, int channels, class T>
void morph(View<const T> src, View<T> dst, Size roi, const Element& element, Border border, const T* value,
           WorkBuffer work) {
    using P = Pixel<channels * sizeof(T)>;
    const View<const P> source = pixels<sizeof(P)>(src.data, src.step);
    if (element.empty || (element.full && element.width * element.height == 1)) {
        return copyRoi(source, pixels<sizeof(P)>(dst.data, dst.step), roi);
    }

    T outside[channels];
    for (int c = 0; c < channels; ++c) {
        outside[c] = border.kind() == QVL_BORDER_CONSTANT  ? value[c]
                     : border.kind() == QVL_BORDER_NEUTRAL ? Op::template neutral<T>
                                                           : Op::template nothing<T>;
    }
    const P& outsidePixel = reinterpret_cast<const P&>(outside);
    const Axis across = border.across(roi.width), down = border.down(roi.height);
    const int64_t n = roi.width * channels, width = roi.width + element.width - 1;
    const auto fill = [&](T* row) { std::fill_n(reinterpret_cast<P*>(row), width, outsidePixel); };
    const auto read = [&](int64_t s, T* row) {
        extendRow(reinterpret_cast<P*>(row), source.row(s), -element.left, width, across, outsidePixel);
        if (element.full) slide<Op, channels>(row, n, element.width);
    };

    const bool centred = element.full && element.width % 2 == 1 && element.height % 2 == 1;
    if (centred && element.height > Combined<Op, T>::most) {
        // What the border repeats above or below lies in the window anyway.
        const Axis rows{roi.height, QVL_BORDER_NEUTRAL, down.low, down.high};
        LastRows<Op, T> window(work, element.height, width * channels);
        for (int64_t p = -element.above; p < roi.height + element.below(); ++p) {
            rows.source(p) == p ? read(p, window.next()) : fill(window.next());
            const int64_t y = p - element.below();
            window.advance(y >= 0 ? dst.row(y) : nullptr, n);
        }
        return;
    }

    const int64_t reach = element.height / 2;  // a reflection reaches as far up as down
    RowRing<T> ring(work, down, reach, reach, width * channels);
    if (ring.outside()) fill(ring.outside());
    for (int64_t y = 0; y < roi.height; ++y) {
        ring.advance(y, read);
        Combined<Op, T> result(dst.row(y), n);
        for (int64_t j = 0; j < element.height; ++j) {
            const T* row = ring.row(y - element.above + j);
            for (int64_t i = 0; i < (element.full ? 1 : element.width); ++i) {
                if (element.has(i, j)) result.add(row + i * channels);
            }
        }
        result.finish();
        if (std::floating_point<T> && !centred) {  // infinities lose against the neutral value here
            for (T* p = dst.row(y); p < dst.row(y) + n; ++p) *p = Op::of(*p, Op::template neutral<T>);
        }
    }
}

}  // namespace qvl
