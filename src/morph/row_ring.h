// The rows that a structuring element covers.
#pragma once

#include <algorithm>

#include "image/border.h"

namespace qvl {

// Holds `above` rows before and `below` rows after the current one, prepared for reading. Each row of the
// image is prepared once, and before the result row of the same number is written: an image may be its own
// destination.
template <class T>
class RowRing {
  public:
    RowRing(WorkBuffer& work, const Axis& down, int64_t above, int64_t below, int64_t rowLength)
        : down_(down),
          above_(above),
          below_(below),
          count_(above + 1 + below),
          rows_(takeRows<T>(work, count_, rowLength)),
          outside_(count_ > 1 ? work.take<T>(rowLength) : nullptr),
          next_(down.low ? -above : 0) {}

    // What the constant border reads above and below the image.
    T* outside() const { return outside_; }

    // Goes on to row y, one row after the last, and calls prepare(s, row) for each source row s that comes
    // in.
    template <class Prepare>
    void advance(int64_t y, Prepare prepare) {
        y_ = y;
        first_ = y % count_;
        const int64_t last = down_.high ? y + below_ : std::min(y + below_, down_.size - 1);
        for (; next_ <= last; ++next_) prepare(next_, slot(next_));
    }

    // Row p of the extended image, at most `above` before or `below` after the current one. The border rule
    // never leads to a row that is farther away than p itself.
    const T* row(int64_t p) const {
        const int64_t s = down_.source(p);
        return s == Axis::none ? outside_ : slot(s);
    }

  private:
    T* slot(int64_t s) const {
        const int64_t i = first_ + s - (y_ - above_);
        return rows_.row(i < count_ ? i : i - count_);
    }

    Axis down_;
    int64_t above_, below_, count_;
    View<T> rows_;
    T* outside_;
    int64_t next_, y_ = 0, first_ = 0;
};

}  // namespace qvl
