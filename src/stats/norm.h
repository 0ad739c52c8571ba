// The maxima and sums behind the norms, before any root or quotient is taken.
#pragma once

#include "simd/lanes.h"
#include "stats/abs_diff.h"
#include "stats/gather.h"
#include "stats/reduce.h"

namespace qvl::norms {

inline double sumOfMagnitudes(const float* values, int64_t n) {
    return sumOfFloats(values, n, [](auto value) { return absolute(value); });
}
template <std::unsigned_integral T>
uint64_t sumOfMagnitudes(const T* values, int64_t n) {
    return sum(values, n);
}

inline double largestMagnitude(const float* values, int64_t n) {
    const double total = sumOfMagnitudes(values, n);
    // The sum reveals a NaN, which the comparisons would pass over.
    if (std::isnan(total)) return total;
    return reduce(
        values, n, 0, [](auto a, auto b) { return Larger::of(b, a); },
        [](auto value) { return absolute(value); });
}
template <std::unsigned_integral T>
double largestMagnitude(const T* values, int64_t n) {
    T largest = 0;
    for (int64_t i = 0; i < n; ++i) largest = std::max(largest, values[i]);
    return largest;
}

// Images of floats are measured in single precision.
template <class T>
using Measured = std::conditional_t<std::same_as<T, float>, float, double>;

// The largest magnitude, the sum of the magnitudes or the sum of the squares of many values.
template <QvlNorm norm, class T>
class NormTotal {
  public:
    // Adds a chunk from a Gather or a GatherDifference.
    template <class Source>
    void addChunk(Source& gather, int64_t x, int64_t y, int64_t n) {
        if constexpr (std::same_as<T, uint8_t> && norm != QVL_NORM_INF) {
            const ByteSums sums = gather.byteSums(x, y, n);
            total_ += norm == QVL_NORM_L1 ? sums.total : sums.squares;
        } else {
            add(gather(x, y, n), n);
        }
    }

    Measured<T> total() const { return static_cast<Measured<T>>(total_); }

  private:
    template <class Value>
    void add(const Value* values, int64_t n) {
        if constexpr (std::same_as<Value, int8_t>) {
            uint8_t magnitudes[chunkSize];
            for (int64_t i = 0; i < n; ++i) magnitudes[i] = static_cast<uint8_t>(std::abs(values[i]));
            add(magnitudes, n);
        } else if constexpr (norm == QVL_NORM_INF) {
            const double largest = largestMagnitude(values, n);
            // Once the total is a NaN, it stays one.
            if (!(largest <= total_ || std::isnan(total_))) total_ = largest;
        } else if constexpr (norm == QVL_NORM_L1) {
            total_ += sumOfMagnitudes(values, n);
        } else if constexpr (std::same_as<T, uint16_t>) {
            // Squares of 16u are rounded to single precision.
            total_ += sumOfFloats(values, n, [](auto value) { return value * value; });
        } else {
            total_ += sumOfSquares(values, n);
        }
    }

    double total_ = 0;
};

// Like Gather, for |a - b|. The selection must have a mask, as those of all norms do.
template <class T>
class GatherDifference {
  public:
    // Two signed bytes differ by up to 255.
    using Difference = std::conditional_t<std::same_as<T, int8_t>, uint8_t, T>;

    GatherDifference(View<const T> a, View<const T> b, const Selection& selection)
        : a_(a, {.coi = selection.coi}), b_(b, {.coi = selection.coi}), mask_(*selection.mask) {}

    const Difference* operator()(int64_t x, int64_t y, int64_t n) {
        const T *a = a_(x, y, n), *b = b_(x, y, n);
        const uint8_t* mask = mask_.row(y) + x;
        for (int64_t i = 0; i < n; ++i) {
            const Difference difference = absoluteDifference(a[i], b[i]);
            block_[i] = mask[i] != 0 ? difference : 0;
        }
        return block_;
    }

    [[gnu::always_inline]] ByteSums byteSums(int64_t x, int64_t y, int64_t n) {
        return sumBytes(ByteDifferences{{a_(x, y, n)}, {b_(x, y, n)}}, ByteArray{mask_.row(y) + x}, n);
    }

  private:
    Gather<T> a_, b_;
    View<const uint8_t> mask_;
    alignas(16) Difference block_[chunkSize];
};

// Not two doubles for every T: GCC 12 vectorises such a pair and then drops the rounding to float.
template <class T>
struct RelativeTotals {
    Measured<T> difference, reference;
};

template <QvlNorm kind, class T>
RelativeTotals<T> measureRelative(View<const T> src, View<const T> reference, const Selection& selection,
                                  Size roi) {
    GatherDifference<T> gather(src, reference, selection);
    Gather<T> gatherReference(reference, selection);
    NormTotal<kind, T> differences, references;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) {
        differences.addChunk(gather, x, y, n);
        references.addChunk(gatherReference, x, y, n);
    });
    return {differences.total(), references.total()};
}

}  // namespace qvl::norms
