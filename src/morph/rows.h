// Combining rows, and keeping those that a window reads.
#pragma once

#include <algorithm>

#include "image/border.h"

namespace qvl {

// out = the first row combined with the others. Out may be one of them, or start before one. A row is a
// pointer or anything else with elements. Not inlined: on its own the loop compiles to the better code.
template <class Op, class T>
[[gnu::noinline]] void combine(T* out, int64_t n, auto first, auto... others) {
#pragma GCC ivdep
    for (int64_t i = 0; i < n; ++i) {
        T value = first[i];
        ((value = Op::of(value, others[i])), ...);
        out[i] = value;
    }
}

// Combines any number of rows, up to five at a time.
template <class Op, class T, class Row>
class Combined {
  public:
    static constexpr int most = 5;

    Combined(T* out, int64_t n) : out_(out), n_(n) {}
    void add(Row row) {
        if (count_ == most) finish();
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
    Row rows_[most];
    int count_ = 0;
};

// The rows of an image that lie under a mask. Each is read once, and before the result row of the same number
// is written: an image may be its own destination.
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

}  // namespace qvl
