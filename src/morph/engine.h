// The engine of flat morphology: combines what lies under a structuring element, row by row, whatever a row
// consists of.
#pragma once

#include "morph/element.h"
#include "morph/rows.h"

namespace qvl {

// The elements in one row of a mask, from the first to the last.
struct MaskRun {
    int32_t row, first, length;
};

// The runs of a mask, the longest first, and whether they have no holes.
struct MaskRuns {
    MaskRun *begin, *end;
    bool solid = true;

    MaskRuns(WorkBuffer& work, const Element& element)
        : begin(work.take<MaskRun>(element.height)), end(begin) {
        for (int32_t j = 0; j < element.height; ++j) {
            MaskRun run{j, 0, 0};
            int32_t count = 0;
            for (int32_t i = 0; i < element.width; ++i) {
                if (!element.has(i, j)) continue;
                if (count++ == 0) run.first = i;
                run.length = i + 1 - run.first;
            }
            if (count > 0) *end++ = run;
            solid = solid && count == run.length;
        }
        std::sort(begin, end, [](const MaskRun& a, const MaskRun& b) { return a.length > b.length; });
    }
};

// Pixel x of out becomes the combination of `width` pixels of the row from `skip` + x on, for n pixels: of up
// to five pixels first, then of up to five such windows, and so on. The row itself holds what lies between.
template <class Op, class Rows, class T>
void slide(const Rows& rows, T* out, T* row, int64_t n, int64_t width, int64_t skip) {
    int64_t done = 1;
    const auto widen = [&](T* to, int64_t next, int64_t from) {
        Combined<Op, T, typename Rows::Row> windows(to, rows.length(n + width - next));
        for (int64_t at = 0; at < next - done; at += done) windows.add(rows.from(row, from + at));
        windows.add(rows.from(row, from + next - done));
        windows.finish();
        done = next;
    };
    while (5 * done < width) widen(row, 5 * done, 0);
    widen(out, width, skip);
}

// Rows says what a row is, where rows come from and where they go:
//   T, Row           the elements of a row; what `from` gives
//   length(n)        the elements that hold n pixels
//   from(row, x)     the row from pixel x on
//   read(s, row)     writes row s of the source, beginning with the first pixel that lies under the mask
//   fill(row, n)     writes n pixels of what lies beyond the constant border
//   out(y), done(y)  where the result of row y is to be written; it is written
//   skip()           where such a result begins, in pixels after the beginning of other rows
template <class Op, class Rows>
class Morph {
  public:
    Morph(const Rows& rows, Size roi, const Element& element, const Axis& down)
        : rows_(rows),
          roi_(roi),
          element_(element),
          down_(down),
          rowLength_(rows.length(roi.width + element.width - 1)) {}

    void run(WorkBuffer work) const {
        // What the border repeats lies in a full window anyway, but for the mirror and an even height.
        const bool closed = element_.height % 2 == 1 || down_.kind != QVL_BORDER_MIRROR;
        if (element_.full() && closed && element_.height > Sum::most) {
            rectangle(work);
        } else {
            anyShape(work);
        }
    }

  private:
    using T = typename Rows::T;
    using Sum = Combined<Op, T, typename Rows::Row>;

    // Any size at the same cost a row. The nearest row stands for a reflected one: both lie in the window.
    void rectangle(WorkBuffer& work) const {
        Axis nearest = down_;
        if (nearest.kind == QVL_BORDER_MIRROR) nearest.kind = QVL_BORDER_REPLICATE;
        LastRows<Op, T> window(work, element_.height, rowLength_);
        for (int64_t p = -element_.above; p < roi_.height + element_.below(); ++p) {
            T* row = window.next();
            const int64_t s = nearest.source(p);
            if (s == Axis::none) {
                rows_.fill(row, roi_.width);
            } else {
                rows_.read(s, row);
                slide<Op>(rows_, row, row, roi_.width, element_.width, rows_.skip());
            }
            const int64_t y = p - element_.below();
            window.advance(y < 0 ? nullptr : rows_.out(y), rows_.length(roi_.width));
            if (y >= 0) rows_.done(y);
        }
    }

    void anyShape(WorkBuffer& work) const {
        // A reflection leads as far up as down.
        const int64_t half = down_.kind == QVL_BORDER_MIRROR ? element_.height / 2 : 0;
        RowRing<T> ring(work, down_, std::max(element_.above, half), std::max(element_.below(), half),
                        rowLength_);
        const MaskRuns runs(work, element_);
        // A mask of one row needs no other: the sum may replace it.
        T* spare = element_.height > 1 ? work.take<T>(rowLength_ + 2) : nullptr;
        for (int64_t y = 0; y < roi_.height; ++y) {
            ring.advance(y, [&](int64_t s, T* row) { rows_.read(s, row); });
            const auto under = [&](const MaskRun& run) { return ring.row(y - element_.above + run.row); };
            const bool beyond =
                (y < element_.above || y + element_.below() >= roi_.height) &&
                std::any_of(runs.begin, runs.end, [&](const MaskRun& run) { return !under(run); });
            if (runs.solid && element_.count > Sum::most) {
                byRuns(runs, under, beyond, spare ? spare : ring.row(y), rows_.out(y));
            } else {
                byElements(runs, under, beyond, rows_.out(y));
            }
            rows_.done(y);
        }
    }

    void byElements(const MaskRuns& runs, auto under, bool beyond, T* out) const {
        Sum sum(out, rows_.length(roi_.width));
        if (beyond) {
            rows_.fill(out, roi_.width);
            sum.add(out);
        }
        for (const MaskRun* run = runs.begin; run < runs.end; ++run) {
            const T* row = under(*run);
            for (int64_t i = run->first; row && i < run->first + run->length; ++i) {
                if (element_.has(i, run->row)) sum.add(rows_.from(row, rows_.skip() + i));
            }
        }
        sum.finish();
    }

    // Combines the rows with the longest run, widens the sum by what that run is longer than the next one,
    // lets the rows of that one join in, and so on. So a disc costs a few operations for each of its rows,
    // not for each of its elements.
    void byRuns(const MaskRuns& runs, auto under, bool beyond, T* sumRow, T* out) const {
        if (beyond) rows_.fill(sumRow, roi_.width + element_.width - 1);
        for (const MaskRun* run = runs.begin; run < runs.end;) {
            const int64_t length = run->length;
            const auto sumUp = [&](auto sum, auto from) {
                if (beyond || run > runs.begin) sum.add(sumRow);
                for (; run < runs.end && run->length == length; ++run) {
                    if (const T* row = under(*run)) sum.add(from(row, run->first));
                }
                sum.finish();
            };
            const int64_t n = rows_.length(roi_.width + length - 1);
            if (length == element_.width) {  // whole rows lie alike
                sumUp(Combined<Op, T, const T*>(sumRow, n), [](const T* row, int64_t) { return row; });
            } else {
                sumUp(Sum(sumRow, n), [&](const T* row, int64_t x) { return rows_.from(row, x); });
            }
            if (run < runs.end) {
                slide<Op>(rows_, sumRow, sumRow, roi_.width + run->length - 1, length - run->length + 1, 0);
            } else {
                slide<Op>(rows_, out, sumRow, roi_.width, length, rows_.skip());
            }
        }
    }

    const Rows& rows_;
    Size roi_;
    const Element& element_;
    Axis down_;
    int64_t rowLength_;
};

}  // namespace qvl
