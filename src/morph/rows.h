// The extreme across several rows, and the buffers that keep the rows under a mask.
#pragma once

#include <algorithm>

#include "core/unaligned.h"
#include "image/border.h"
#include "simd/simd.h"

namespace qvl {

// out[i] = Op::of element i of all the rows, from the first to the last. `out` may be one of them, or start
// before one. A row is a pointer or anything else that can be indexed. Inlined, the loop compiles to slower
// code.
template <class Op, class T>
[[gnu::noinline]] void combine(T* out, int64_t n, auto first, auto... others) {
    int64_t done = 0;
    // SSSE3 has no minimum of unsigned words, and the compiler does not find the short form that Smaller has.
    if constexpr (std::same_as<T, uint16_t> && std::same_as<Op, Smaller>) {
        for (constexpr int64_t lanes = laneCount<T>; done + lanes <= n; done += lanes) {
            auto value = loadAt<Simd<T>>(first + done);
            ((value = Op::of(value, loadAt<Simd<T>>(others + done))), ...);
            storeAt(out + done, value);
        }
    }
#pragma GCC ivdep
    for (int64_t i = done; i < n; ++i) {
        T value = first[i];
        ((value = Op::of(value, others[i])), ...);
        out[i] = value;
    }
}

// The extreme across any number of rows: `add` them, then `finish`. One pass over `out` takes up to five
// rows, of which the first is the result so far.
template <class Op, class T, class Row>
class ExtremeOfRows {
  public:
    static constexpr int mostRows = 5;

    ExtremeOfRows(T* out, int64_t n) : out_(out), n_(n) {}
    void add(Row row) {
        if (count_ == mostRows) finish();
        rows_[count_++] = row;
    }
    void finish() {
        const auto& r = rows_;
        if (count_ == 1) combine<Op>(out_, n_, r[0]);
        if (count_ == 2) combine<Op>(out_, n_, r[0], r[1]);
        if (count_ == 3) combine<Op>(out_, n_, r[0], r[1], r[2]);
        if (count_ == 4) combine<Op>(out_, n_, r[0], r[1], r[2], r[3]);
        if (count_ == 5) combine<Op>(out_, n_, r[0], r[1], r[2], r[3], r[4]);
        rows_[0] = out_;
        count_ = 1;
    }

  private:
    T* out_;
    int64_t n_;
    Row rows_[mostRows];
    int count_ = 0;
};

// A ring buffer of the rows of an image that lie under a mask. Each is read once, and before the result row
// of the same number is written: an image may be its own destination.
template <class T>
class RowRing {
  public:
    RowRing(WorkBuffer& work, const Axis& down, int64_t above, int64_t below, int64_t rowLength)
        : down_(down),
          above_(above),
          below_(below),
          count_(above + 1 + below),
          rows_(takeRows<T>(work, count_, rowLength)),
          next_(down.low ? -above : 0) {}

    // Goes on to row y, one row after the last, and calls read(s, row) for each source row s that comes in.
    void advance(int64_t y, auto read) {
        y_ = y;
        first_ = y % count_;
        const int64_t last = down_.high ? y + below_ : std::min(y + below_, down_.size - 1);
        for (; next_ <= last; ++next_) read(next_, slot(next_));
    }

    // Row p of the extended image, at most `above` before or `below` after the current one; null for the
    // constant. The border rule never leads to a row that is farther away than p itself.
    T* row(int64_t p) const {
        if (p >= 0 && p < down_.size) return slot(p);
        const int64_t s = down_.source(p);
        return s == Axis::none ? nullptr : slot(s);
    }

  private:
    T* slot(int64_t s) const {
        const int64_t i = first_ + s - (y_ - above_);
        return rows_.row(i < count_ ? i : i - count_);
    }

    Axis down_;
    int64_t above_, below_, count_;
    View<T> rows_;
    int64_t next_, y_ = 0, first_ = 0;
};

// The sliding extreme down the columns, in three passes for each row whatever the height of the window. The
// rows come in blocks of `height`, so a window is the end of the last block and the beginning of the current
// one. For the former, rows_ holds the extreme from each row to the end of its block; for the latter, newer_
// holds the extreme so far. Each new row replaces the one that has just left the window.
template <class Op, class T>
class SlidingColumns {
  public:
    SlidingColumns(WorkBuffer& work, int64_t height, int64_t rowLength)
        : height_(height), rows_(takeRows<T>(work, height, rowLength)), newer_(work.take<T>(rowLength)) {}

    // Where the next row is to be written.
    T* next() const { return rows_.row(at_); }

    // Takes in that row, and writes n elements of the window's extreme unless out is null.
    void advance(T* out, int64_t n) {
        if (at_ + 1 < height_) {
            combine<Op>(newer_, n, next(), at_ == 0 ? next() : newer_);
            ++at_;
            if (out) combine<Op>(out, n, newer_, next());
        } else {
            // The block is complete: each row becomes the extreme from itself to the end.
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

}  // namespace qvl
