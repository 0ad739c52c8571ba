// A plain reference for first derivatives.
#pragma once

#include <vector>

#include "support/correlate.h"

namespace qvl::test {

// Forms a first-derivative kernel as the product of two rows of taps: `along` takes the difference
// in the direction of the derivative and `across` smooths at right angles to it. dx and dy hand
// correlate the same products with i and j swapped, so one kernel is the transpose of the other.
struct DerivativeTaps {
    std::vector<double> along{-1, 0, 1}, across{0, 1, 0};

    DerivativeTaps(QvlFilterType filter, QvlMaskSize mask) {
        if (filter == QVL_FILTER_SOBEL) across = {1, 2, 1};
        if (filter == QVL_FILTER_SCHARR) across = {3, 10, 3};
        // Replaces both rows whatever the filter, so their lengths stay equal; size() measures
        // `along` alone but bounds `across` too.
        if (mask == QVL_MASK_5X5) along = {-1, -2, 0, 2, 1}, across = {1, 4, 6, 4, 1};
    }
    int size() const { return static_cast<int>(along.size()); }

    // Right minus left.
    template <class T>
    double dx(const Image<T>& src, int64_t x, int64_t y, const FilterBorder& border) const {
        const auto tap = [this](int i, int j) { return along[i] * across[j]; };
        return correlate(src, x, y, 0, size(), size(), tap, border);
    }
    // Bottom minus top.
    template <class T>
    double dy(const Image<T>& src, int64_t x, int64_t y, const FilterBorder& border) const {
        const auto tap = [this](int i, int j) { return across[i] * along[j]; };
        return correlate(src, x, y, 0, size(), size(), tap, border);
    }
};

}  // namespace qvl::test
