// The sums behind means and standard deviations.
#pragma once

#include "stats/gather.h"
#include "stats/reduce.h"

namespace qvl {

// The type of a sum over an image: exact for integers.
template <class T>
using Total = std::conditional_t<std::floating_point<T>, double,
                                 std::conditional_t<std::is_signed_v<T>, int64_t, uint64_t>>;

template <class T>
struct SelectedSum {
    Total<T> total = 0;
    int64_t count = 0;
};

// Walks the region in chunks and adds up each. For bytes, one call yields both the total and the
// count; other types take the count from the selection.
template <class T>
SelectedSum<T> sumSelected(View<const T> src, const Selection& selection, Size roi) {
    Gather<T> gather(src, selection);
    SelectedSum<T> result;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) {
        if constexpr (std::same_as<T, uint8_t>) {
            const ByteSums sums = gather.byteSums(x, y, n);
            result.total += sums.total;
            result.count += sums.count;
        } else {
            // `sum` receives all n values and no mask, so keeping unselected pixels out of the
            // total is up to `gather`.
            const T* values = gather(x, y, n);
            if constexpr (std::same_as<T, float>) {
                // The form with a channel of interest promises double precision throughout.
                result.total += selection.coi ? sumInDouble(values, n) : sum(values, n);
            } else {
                result.total += sum(values, n);
            }
            result.count += selection.count(x, y, n);
        }
    });
    return result;
}

template <class T>
struct SelectedSums {
    // A 16-bit square is below 2^32, so the 64-bit sum has room for the squares of 2^32 pixels.
    Total<T> total = 0, squares = 0;
    int64_t count = 0;
};

// Works like `sumSelected` but gathers each chunk once for both sums. Float totals use `sum` even
// with a channel of interest, where `sumSelected` uses `sumInDouble`, so the two totals may differ
// in rounding.
template <class T>
SelectedSums<T> sumSelectedWithSquares(View<const T> src, const Selection& selection, Size roi) {
    Gather<T> gather(src, selection);
    SelectedSums<T> result;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) {
        if constexpr (std::same_as<T, uint8_t>) {
            const ByteSums sums = gather.byteSums(x, y, n);
            result.total += sums.total;
            result.squares += sums.squares;
            result.count += sums.count;
        } else {
            const T* values = gather(x, y, n);
            result.total += sum(values, n);
            result.squares += sumOfSquares(values, n);
            result.count += selection.count(x, y, n);
        }
    });
    return result;
}

}  // namespace qvl
