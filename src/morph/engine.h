// The engine of flat morphology: takes the extreme under a structuring element, row by row, for rows of
// pixels and rows of bits alike.
//
// Its parameter Op has `of(a, b)`, the extreme of two elements. Its parameter Rows describes the rows:
//   T, Row             the elements of a row; the type that `from` returns
//   length(n)          how many elements hold n pixels
//   pixelsIn(n)        how many pixels n elements hold
//   from(row, x)       the row from pixel x on
//   read(s, row)       writes row s of the source, beginning with the first pixel that lies under the mask
//   fill(row, n)       writes n pixels of the constant border
//   orderMatters(row)  whether the order of comparisons can show in the extremes of a row that was read
//   resultRow(y)       where result row y is best computed
//   resultShift()      how many pixels later than in other rows the first pixel of a result is taken
//   write(y, result)   takes result row y, wherever it was computed
#pragma once

#include "morph/rows.h"
#include "morph/runs.h"
#include "morph/strips.h"
#include "morph/structuring_element.h"

namespace qvl {

// The sliding extreme along a row: pixel x of `out` becomes the extreme of the `window` pixels of `row` from
// shift + x on, for n pixels. The row is overwritten, and may be `out` itself.
//
// A pass joins up to five windows that lie side by side, so the window grows 1, 5, 25, ... pixels wide.
template <class Op, class Rows, class T>
void slidingExtreme(const Rows& rows, T* out, T* row, int64_t n, int64_t window, int64_t shift) {
    using Extreme = ExtremeOfRows<Op, T, typename Rows::Row>;
    // Each pixel of the row holds the extreme of `covered` pixels from itself on.
    int64_t covered = 1;
    const auto widen = [&](T* to, int64_t wider, int64_t firstPixel) {
        Extreme extreme(to, rows.length(n + window - wider));
        // The last part ends with the wider window, and may overlap the part before it.
        const int64_t lastPart = wider - covered;
        for (int64_t part = 0; part < lastPart; part += covered) {
            extreme.add(rows.from(row, firstPixel + part));
        }
        extreme.add(rows.from(row, firstPixel + lastPart));
        extreme.finish();
        covered = wider;
    };
    while (Extreme::mostRows * covered < window) widen(row, Extreme::mostRows * covered, 0);
    widen(out, window, shift);
}

template <class Op, class Rows>
class MorphEngine {
  public:
    MorphEngine(const Rows& rows, Size roi, const StructuringElement& element, const Axis& down)
        : rows_(rows),
          roi_(roi),
          element_(element),
          down_(down),
          rowLength_(rows.length(roi.width + element.width - 1)) {}

    void run(WorkBuffer work) {
        const Strips<T> strips(rowLength_, element_.height);
        const bool inStrips = strips.holdShortRows(element_.height) && stripsSuit();
        if (!inStrips && isTallRectangle()) return walkRectangle(work);

        MaskRun splitRuns[mostSplitRuns];
        extents_ = rowExtents(element_, work);
        hasHoles_ = totalLength(extents_) > element_.count;
        runs_ = hasHoles_ ? splitAtHoles(element_, extents_, splitRuns) : extents_;
        usesRuns_ = runsPay();
        if (inStrips) {
            walkStrips(strips);
        } else {
            walkRows(work);
        }
    }

  private:
    using T = typename Rows::T;
    using Extreme = ExtremeOfRows<Op, T, typename Rows::Row>;

    // The runs of a mask with holes lie on the stack: the work buffer has space for only one a row.
    static constexpr int mostSplitRuns = 512;

    // One result row to compute, or a strip of them as one long row.
    struct Target {
        T* out;
        int64_t width;
        // A row for the steps between, as long as the source rows.
        T* scratch;
        // Whether a row under the mask is missing because it lies in the constant border.
        bool touchesConstant;
    };

    bool isTallRectangle() const {
        // walkRectangle replicates where it should mirror. Both rows lie in the window anyway, unless its
        // height is even.
        const bool mayReplicate = element_.height % 2 == 1 || down_.kind != QVL_BORDER_MIRROR;
        return element_.isFull() && element_.height > Extreme::mostRows && mayReplicate;
    }
    bool stripsSuit() const {
        if constexpr (std::floating_point<T>) {
            // Strips would compare in another order here, which shows with NaNs and zeros of both signs.
            const bool hasConstantRows =
                down_.source(-1) == Axis::none || down_.source(roi_.height) == Axis::none;
            return !hasConstantRows && !isTallRectangle();
        }
        // In a strip every row of the mask costs time, in walkRectangle it does not.
        const bool isSmall = rowLength_ * sizeof(T) <= 128 && element_.height <= 21;
        return isSmall || !isTallRectangle();
    }
    bool runsPay() const {
        if (!hasHoles_) return element_.count > Extreme::mostRows;
        // A mask of one row has no scratch row but its source row, which several runs would have to share.
        if (element_.height == 1) return false;
        constexpr int64_t shortestMeanRun = 3;
        return !runs_.empty() && element_.count >= shortestMeanRun * std::ssize(runs_);
    }

    // ---- Three ways down the image ----

    // Separable: the sliding extreme along each row, then down the columns. The cost of a row does not depend
    // on the height of the mask.
    void walkRectangle(WorkBuffer& work) const {
        Axis replicating = down_;
        if (replicating.kind == QVL_BORDER_MIRROR) replicating.kind = QVL_BORDER_REPLICATE;
        SlidingColumns<Op, T> window(work, element_.height, rowLength_);
        for (int64_t p = -element_.above; p < roi_.height + element_.below(); ++p) {
            T* row = window.next();
            const int64_t s = replicating.source(p);
            if (s == Axis::none) {
                rows_.fill(row, roi_.width);
            } else {
                rows_.read(s, row);
                slidingExtreme<Op>(rows_, row, row, roi_.width, element_.width, rows_.resultShift());
            }
            const int64_t y = p - element_.below();
            window.advance(y < 0 ? nullptr : rows_.resultRow(y), rows_.length(roi_.width));
            if (y >= 0) rows_.write(y, rows_.resultRow(y));
        }
    }

    // One row at a time, from a ring of the source rows under the mask.
    void walkRows(WorkBuffer& work) {
        // A mirror reads as far above the anchor as the mask reaches below it, and the other way round.
        const int64_t mirrorReach = down_.kind == QVL_BORDER_MIRROR ? element_.height / 2 : 0;
        RowRing<T> ring(work, down_, std::max(element_.above, mirrorReach),
                        std::max(element_.below(), mirrorReach), rowLength_);
        // A mask of one row needs its source row only once, so that serves as the scratch row.
        T* const scratch = element_.height > 1 ? work.take<T>(rowLength_ + 2) : nullptr;
        for (int64_t y = 0; y < roi_.height; ++y) {
            ring.advance(y, [&](int64_t s, T* row) { read(s, row); });
            const auto rowUnder = [&](const MaskRun& run) { return ring.row(y - element_.above + run.row); };
            const bool nearEdge = y < element_.above || y + element_.below() >= roi_.height;
            const bool touchesConstant = nearEdge && !std::all_of(extents_.begin(), extents_.end(), rowUnder);
            T* const out = rows_.resultRow(y);
            compute(rowUnder, {out, roi_.width, scratch ? scratch : ring.row(y), touchesConstant});
            rows_.write(y, out);
        }
    }

    // Many short rows at a time.
    void walkStrips(const Strips<T>& strips) {
        const auto readRow = [&](int64_t i, T* row) {
            const int64_t s = down_.source(i - element_.above);
            if (s == Axis::none) {
                rows_.fill(row, roi_.width + element_.width - 1);
            } else {
                read(s, row);
            }
        };
        const auto computeStrip = [&](const T* source, T* result, int64_t count) {
            const auto rowUnder = [&](const MaskRun& run) { return source + run.row * rowLength_; };
            const int64_t width = rows_.pixelsIn((count - 1) * rowLength_) + roi_.width;
            compute(rowUnder, {result, width, result, false});
        };
        strips.walk(roi_.height, readRow, computeStrip,
                    [&](int64_t y, const T* row) { rows_.write(y, row); });
    }

    // A mask with holes is defined to compare position by position. Its runs give the same bits only until a
    // row comes in which the order matters.
    void read(int64_t s, T* row) {
        rows_.read(s, row);
        if (hasHoles_ && usesRuns_ && rows_.orderMatters(row)) usesRuns_ = false;
    }

    // ---- Two ways to a result ----

    // rowUnder(run) is the source row under a run, or null in the constant border.
    void compute(auto rowUnder, const Target& target) const {
        if (usesRuns_) {
            byRuns(rowUnder, target);
        } else {
            byPositions(rowUnder, target);
        }
    }

    // One shifted source row for each set position of the mask.
    void byPositions(auto rowUnder, const Target& target) const {
        Extreme extreme(target.out, rows_.length(target.width));
        if (target.touchesConstant) {
            rows_.fill(target.out, target.width);
            extreme.add(target.out);
        }
        for (const MaskRun& extent : extents_) {
            const T* row = rowUnder(extent);
            for (int64_t i = extent.first; row && i < extent.first + extent.length; ++i) {
                if (element_.has(i, extent.row)) extreme.add(rows_.from(row, rows_.resultShift() + i));
            }
        }
        extreme.finish();
    }

    // One shifted source row for each run, so a disc costs a few operations for each of its rows. The runs
    // share their sliding extreme: the longest are gathered in the scratch row first, and slide by what they
    // are longer than the next ones; then those join them, and so on.
    void byRuns(auto rowUnder, const Target& target) const {
        T* const gathered = target.scratch;
        bool holdsRows = target.touchesConstant;
        if (holdsRows) rows_.fill(gathered, target.width + element_.width - 1);
        for (MaskRuns rest = runs_;; holdsRows = true) {
            const int64_t length = rest.front().length;
            const auto isShorter = [&](const MaskRun& run) { return run.length < length; };
            const MaskRuns longest(rest.begin(), std::find_if(rest.begin(), rest.end(), isShorter));
            rest = rest.subspan(longest.size());

            // After this, a window of `length` pixels on the gathered row covers all runs so far.
            gather(longest, rowUnder, gathered, rows_.length(target.width + length - 1), holdsRows);
            if (rest.empty()) {
                return slidingExtreme<Op>(rows_, target.out, gathered, target.width, length,
                                          rows_.resultShift());
            }
            // And after this, a window of the next length does.
            const int64_t next = rest.front().length;
            slidingExtreme<Op>(rows_, gathered, gathered, target.width + next - 1, length - next + 1, 0);
        }
    }

    // n elements of `gathered` become the extreme of the source rows under runs of one length, each from its
    // run's first column on, and of themselves if they hold rows already.
    void gather(MaskRuns runs, auto rowUnder, T* gathered, int64_t n, bool holdsRows) const {
        const auto gatherWith = [&](auto extreme, auto from) {
            if (holdsRows) extreme.add(gathered);
            for (const MaskRun& run : runs) {
                if (const T* row = rowUnder(run)) extreme.add(from(row, run.first));
            }
            extreme.finish();
        };
        if (runs.front().length == element_.width) {
            // These runs all begin in column 0, so rows of bits need no shift.
            gatherWith(ExtremeOfRows<Op, T, const T*>(gathered, n),
                       [](const T* row, int64_t) { return row; });
        } else {
            gatherWith(Extreme(gathered, n), [](const T* row, int64_t x) { return Rows::from(row, x); });
        }
    }

    const Rows& rows_;
    Size roi_;
    const StructuringElement& element_;
    Axis down_;
    int64_t rowLength_;
    // Without holes in the mask, both are the same.
    MaskRuns extents_, runs_;
    bool hasHoles_ = false, usesRuns_ = false;
};

}  // namespace qvl
