// The mean of every window of a float image, for masks of any size. Nothing is ever subtracted, so a mean
// depends on the pixels of its own window alone.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>

#include "core/check.h"
#include "filter/gradient_box_sizes.h"
#include "image/border.h"
#include "image/copy.h"
#include "simd/lanes.h"

namespace qvl {

// One direction of an image under a window. An even window reaches further right or down. The image is grown
// by the window's reach on the sides in memory; the border rule holds for the grown image.
struct BoxAxis {
    int64_t before, after;  // the reach of the window
    int64_t first;          // where the grown image begins: 0 or -before
    Axis grown;

    BoxAxis(const Axis& image, int64_t window)
        : before((window - 1) / 2),
          after(window / 2),
          first(image.low > 0 ? -before : 0),
          grown{image.size - first + (image.high > 0 ? after : 0), image.kind} {}

    // The position that is read for position p, or Axis::none.
    int64_t source(int64_t p) const {
        const int64_t inGrown = grown.source(p - first);
        return inGrown == Axis::none ? Axis::none : inGrown + first;
    }
};

// The window sums of one plane, row after row.
//
// Along a row, sums are built by doubling: of 2 pixels, of 4, of 8. Down the columns, the rows of these sums
// come in groups of mask.height, which share a ring. A window is the end of one group and the start of the
// next: ring row 0 holds the total of the group so far, and the rows not yet replaced hold the totals from
// there to the end of the group before.
class BoxSums {
  public:
    // The rows lie without gaps: the size reported for a narrow image has no bytes to spare.
    BoxSums(int64_t width, Size mask, WorkBuffer& work)
        : width_(width),
          mask_(mask),
          scale_(1.0f / (static_cast<float>(mask.height) * static_cast<float>(mask.width))),
          input_(work.take<float>(width + mask.width - 1)),
          ring_(work.take<float>(Bytes(width) * mask.height)) {
        // The first rows give means that nobody uses; leftovers in the buffer could make those slow or trap.
        std::fill_n(ring_, width * mask.height, 0.0f);
    }

    // Where the next row is expected, with its border: width + mask.width - 1 pixels.
    float* input() const { return input_; }

    // Uses up the input row and writes the means of the windows that end in it. `means` may be the input row.
    void push(float* means) {
        const float* terms = input_;
        int64_t count = mask_.width;
        if (count > maxTerms) {
            sumWideWindows(ringRow(phase_));
            terms = ringRow(phase_);
            count = 1;
        }
        withTermCount(count, [&](auto n) { addToColumns<n>(terms, means); });
        if (++phase_ == mask_.height) finishGroup();
    }

  private:
    // One pass over a row adds up to so many terms.
    static constexpr int maxTerms = 8;

    // Calls f with count, 1 .. maxTerms, as a constant.
    template <int n = maxTerms>
    static void withTermCount(int64_t count, auto f) {
        if (count == n) return f(std::integral_constant<int, n>{});
        if constexpr (n > 1) withTermCount<n - 1>(count, f);
    }

    // The sum of `count` terms that lie `stride` apart, in pairs, then pairs of pairs.
    template <int count, class F>
    static F sumOf(F lane, const float* terms, int64_t stride = 1) {
        if constexpr (count == 1) {
            return load<F>(terms);
        } else {
            constexpr int half = std::bit_floor(count - 1u);
            return sumOf<half>(lane, terms, stride) +
                   sumOf<count - half>(lane, terms + half * stride, stride);
        }
    }

    // sums = the sum of `count` terms, or sums += that. Without `flatten`, sumOf stays a call in the loop.
    [[gnu::noinline, gnu::flatten]] static void sumTerms(const float* terms, int64_t count, auto stride,
                                                         float* sums, int64_t width, bool accumulate) {
        withTermCount(count, [=](auto n) {
            eachLane<F16>(width, [=]<class F>(F lane, int64_t x) {
                const F sum = sumOf<n>(lane, terms + x, stride);
                storeFloats(sums + x, accumulate ? load<F>(sums + x) + sum : sum);
            });
        });
    }

    // A window is `count` terms of `length` pixels each, and a rest that is in `sums` already. Each step
    // replaces the input by sums of four times the length.
    void sumWideWindows(float* sums) const {
        int64_t count = mask_.width, length = 1;
        bool accumulate = false;
        while (count > maxTerms) {
            const int64_t rest = count % 4, whole = count - rest;
            if (rest > 0) {
                sumTerms(input_ + whole * length, rest, length, sums, width_, accumulate);
                accumulate = true;
            }
            sumTerms(input_, 4, length, input_, width_ + (whole - 4) * length, false);
            count /= 4;
            length *= 4;
        }
        // Neighbouring registers share most of their terms, once the compiler knows that those lie 4 apart.
        if (length == 4) {
            sumTerms(input_, count, std::integral_constant<int, 4>{}, sums, width_, accumulate);
        } else {
            sumTerms(input_, count, length, sums, width_, accumulate);
        }
    }

    // Enters a row, whose window sums are `count` neighbouring terms, into the ring and writes the means. The
    // first row of a group starts the total; the last completes a window that needs no earlier group.
    template <int count>
    [[gnu::noinline, gnu::flatten]] void addToColumns(const float* terms, float* means) const {
        float* const total = ringRow(0);
        float* const kept = ringRow(phase_);
        const float* const earlier = ringRow(phase_ + 1);
        const auto writeMeans = [=, width = width_, scale = scale_](auto windowSum) {
            eachLane<F16>(width, [=](auto lane, int64_t x) {
                storeFloats(means + x, windowSum(sumOf<count>(lane, terms + x), x) * scale);
            });
        };
        if (mask_.height == 1) {
            writeMeans([](auto row, int64_t) { return row; });
        } else if (phase_ == 0) {
            writeMeans([=]<class F>(F row, int64_t x) {
                storeFloats(total + x, row);
                return row + load<F>(earlier + x);
            });
        } else if (phase_ < mask_.height - 1) {
            writeMeans([=]<class F>(F row, int64_t x) {
                const F sum = load<F>(total + x) + row;
                storeFloats(kept + x, row);
                storeFloats(total + x, sum);
                return sum + load<F>(earlier + x);
            });
        } else {
            writeMeans([=]<class F>(F row, int64_t x) {
                storeFloats(kept + x, row);
                return load<F>(total + x) + row;
            });
        }
    }

    // Turns the rows of a complete group into the totals from each to the group's end.
    void finishGroup() {
        for (int64_t j = mask_.height - 2; j > 0; --j) {
            eachLane<F16>(width_, [row = ringRow(j), below = ringRow(j + 1)]<class F>(F, int64_t x) {
                storeFloats(row + x, load<F>(row + x) + load<F>(below + x));
            });
        }
        phase_ = 0;
    }

    float* ringRow(int64_t j) const { return ring_ + j * width_; }

    int64_t width_;
    Size mask_;
    float scale_;
    float *input_, *ring_;
    int64_t phase_ = 0;  // the next row's place in its group
};

// The row core: takes rows of one or several planes from its caller, builds their border, and hands out the
// rows of means from the top.
template <int planes>
class BoxMean {
  public:
    using Rows = std::array<float*, planes>;

    BoxMean(Size roi, Size mask, Border border, float borderValue, WorkBuffer& work)
        : across_(border.across(roi.width), mask.width),
          down_(border.down(roi.height), mask.height),
          borderValue_(borderValue),
          extendedWidth_(roi.width + mask.width - 1),
          sums_(eachPlane([&](int) { return BoxSums(roi.width, mask, work); })),
          nextInput_(-down_.before) {}

    // The columns that the caller supplies: the ROI's, and those in memory that the windows reach.
    int64_t firstColumn() const { return across_.first; }
    int64_t columnCount() const { return across_.grown.size; }

    // Rows that may take the means, and hold them until the next call.
    Rows scratchRows() const {
        return eachPlane([&](int i) { return sums_[i].input(); });
    }

    // Writes the next row of means. makeRow(y, rows) is asked for the rows that are still missing, and writes
    // columnCount() pixels of each plane. y lies in the ROI or beyond a side in memory; a row that the border
    // repeats is asked for again.
    template <class MakeRow>
    void nextRow(MakeRow makeRow, Rows means) {
        const int64_t lastInput = nextOutput_ + down_.after;
        for (; nextInput_ <= lastInput; ++nextInput_) {
            makeExtendedRow(makeRow, down_.source(nextInput_));
            const Rows dst = nextInput_ == lastInput ? means : scratchRows();
            for (int i = 0; i < planes; ++i) sums_[i].push(dst[i]);
        }
        ++nextOutput_;
    }

  private:
    // The array of f(0), f(1), ...
    static auto eachPlane(auto f) {
        return [&]<int... i>(std::integer_sequence<int, i...>) { return std::array{f(i)...}; }
        (std::make_integer_sequence<int, planes>{});
    }

    void makeExtendedRow(auto makeRow, int64_t y) {
        if (y == Axis::none) {
            for (float* row : scratchRows()) std::fill_n(row, extendedWidth_, borderValue_);
            return;
        }
        const int64_t left = across_.before + across_.first, count = columnCount();
        const Rows rows = eachPlane([&](int i) { return sums_[i].input() + left; });
        makeRow(y, rows);
        for (float* row : rows) {
            extendBeyondSide(row - left, row, -left, left, across_.grown, borderValue_);
            extendBeyondSide(row + count, row, count, extendedWidth_ - left - count, across_.grown,
                             borderValue_);
        }
    }

    BoxAxis across_, down_;
    float borderValue_;
    int64_t extendedWidth_;
    std::array<BoxSums, planes> sums_;
    int64_t nextInput_, nextOutput_ = 0;
};

// The box mean of a whole image, which may be replaced by its means; the destination's step holds then.
// pBorderValue is read for a constant border only.
inline QvlStatus boxMeanBorder(View<const float> src, View<float> dst, Size roi, Size mask,
                               QvlBorderType borderType, const float* pBorderValue, uint8_t* pBuffer) {
    const Border border{borderType};
    const bool isConstant = border.kind() == QVL_BORDER_CONSTANT;
    Check check;
    check.notNull(src.data, dst.data, pBuffer);
    check.require(src.step >= 1 && dst.step >= 1, QVL_ERR_STEP);
    check.size(roi);
    check.require(mask.width >= 1 && mask.height >= 1, QVL_ERR_MASK_SIZE);
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    if (isConstant) check.notNull(pBorderValue);
    check.require([&] { return boxMeanSize(roi, mask).fits<int32_t>(); }, QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    const bool inPlace = src.data == dst.data;
    if (mask.width == 1 && mask.height == 1) {
        if (!inPlace) copyRoi(src, dst, roi);
        return QVL_OK;
    }
    if (inPlace) src = dst;

    WorkBuffer work(pBuffer);
    BoxMean<1> box(roi, mask, border, isConstant ? *pBorderValue : 0.0f, work);
    const View<const float> grown = src.from(box.firstColumn(), 0);
    const int64_t columns = box.columnCount();

    // In place, a mirrored bottom reads rows that hold means by then, so those rows are saved first. The last
    // row is overwritten only at the very end.
    const int64_t savedRows = inPlace ? std::min(mask.height / 2, roi.height - 1) : 0;
    const int64_t firstSaved = roi.height - 1 - savedRows;
    float* const saved = work.take<float>(savedRows * columns);
    for (int64_t j = 0; j < savedRows; ++j)
        std::copy_n(grown.row(firstSaved + j), columns, saved + j * columns);

    const auto copyRow = [&](int64_t y, BoxMean<1>::Rows rows) {
        const bool isSaved = y >= firstSaved && y < firstSaved + savedRows;
        std::copy_n(isSaved ? saved + (y - firstSaved) * columns : grown.row(y), columns, rows[0]);
    };
    for (int64_t y = 0; y < roi.height; ++y) box.nextRow(copyRow, {dst.row(y)});
    return QVL_OK;
}

}  // namespace qvl
