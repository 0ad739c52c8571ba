// The arithmetic of derivatives. Nothing is scaled. Floats are added in the order written here; sums of bytes
// are exact and stay within 16 bits.
#pragma once

#include <array>
#include <concepts>

#include "qvlcv/types.h"

namespace qvl {

// The two fixed masks, and the length of a side.
constexpr bool isFixedMask(QvlMaskSize mask) { return mask == QVL_MASK_3X3 || mask == QVL_MASK_5X5; }
constexpr int maskTaps(QvlMaskSize mask) { return mask == QVL_MASK_3X3 ? 3 : 5; }

// A filter's formulas on a line: `difference` and `secondDifference` along the direction of the derivative,
// `smooth` across it. v(i) is the value i steps to the right or down.
template <int taps>
struct Sobel;

template <>
struct Sobel<3> {
    static constexpr int taps = 3;
    static auto difference(auto v) { return v(1) - v(-1); }
    static auto secondDifference(auto v) { return (v(-1) + v(1)) - 2 * v(0); }
    static auto smooth(auto v) { return 2 * v(0) + (v(-1) + v(1)); }
};

template <>
struct Sobel<5> {
    static constexpr int taps = 5;
    static auto difference(auto v) { return 2 * (v(1) - v(-1)) + (v(2) - v(-2)); }
    static auto secondDifference(auto v) { return (v(-2) + v(2)) - 2 * v(0); }
    static auto smooth(auto v) { return (6 * v(0) + (v(-2) + v(2))) + 4 * (v(-1) + v(1)); }
};

struct Scharr {
    static constexpr int taps = 3;
    static auto difference(auto v) { return v(1) - v(-1); }
    static auto smooth(auto v) { return 10 * v(0) + 3 * (v(-1) + v(1)); }
};

struct Prewitt {
    static constexpr int taps = 3;
    static auto difference(auto v) { return v(1) - v(-1); }
    static auto smooth(auto v) { return v(0) + (v(-1) + v(1)); }
};

struct CentralDifference {
    static constexpr int taps = 3;
    static auto difference(auto v) { return v(1) - v(-1); }
    static auto smooth(auto v) { return v(0); }
};

// Along a row, the 3 x 3 Sobel filter adds from left to right. The last bit of float results depends on it.
template <class Filter>
auto smoothAlongRow(auto v) {
    if constexpr (std::same_as<Filter, Sobel<3>>) {
        return (v(-1) + 2 * v(0)) + v(1);
    } else {
        return Filter::smooth(v);
    }
}

// A kernel is two formulas. `column` gives the one or two values that a column keeps of its pixels p(j), j
// rows down. `row` gives the one or two results from c(i, n), value n of the column i steps to the right.

enum class DxSign { rightMinusLeft, leftMinusRight };

template <class Filter, DxSign sign = DxSign::rightMinusLeft>
struct Dx {
    static constexpr int taps = Filter::taps;
    static auto column(auto p) { return std::array{Filter::smooth(p)}; }

    // The operands are swapped for the other sign: a negated result would be -0 in flat areas.
    static auto row(auto c) {
        constexpr int direction = sign == DxSign::rightMinusLeft ? 1 : -1;
        return std::array{Filter::difference([=](int step) { return c(direction * step); })};
    }
};

// Bottom minus top.
template <class Filter>
struct Dy {
    static constexpr int taps = Filter::taps;
    static auto column(auto p) { return std::array{Filter::difference(p)}; }
    static auto row(auto c) { return std::array{smoothAlongRow<Filter>(c)}; }
};

// Two results from one pass over the pixels: dx, then dy.
template <class Filter, DxSign sign = DxSign::rightMinusLeft>
struct DxDy {
    static constexpr int taps = Filter::taps;
    static auto column(auto p) { return std::array{Dx<Filter>::column(p)[0], Dy<Filter>::column(p)[0]}; }
    static auto row(auto c) {
        const auto secondValue = [=](int step) { return c(step, 1); };
        return std::array{Dx<Filter, sign>::row(c)[0], Dy<Filter>::row(secondValue)[0]};
    }
};

template <class Filter>
struct Dxx {
    static constexpr int taps = Filter::taps;
    static auto column(auto p) { return std::array{Filter::smooth(p)}; }
    static auto row(auto c) { return std::array{Filter::secondDifference(c)}; }
};

template <class Filter>
struct Dyy {
    static constexpr int taps = Filter::taps;
    static auto column(auto p) { return std::array{Filter::secondDifference(p)}; }
    static auto row(auto c) { return std::array{smoothAlongRow<Filter>(c)}; }
};

// A pixel minus its neighbour in the row above, to the left (side -1) or to the right (side 1).
template <int side>
struct DiagonalDifference {
    static constexpr int taps = 3;
    static auto column(auto p) { return std::array{p(0), p(-1)}; }
    static auto row(auto c) { return std::array{c(0, 0) - c(side, 1)}; }
};

}  // namespace qvl
