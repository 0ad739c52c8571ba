// Thresholds: the rules for real elements, which images use too, then those for complex magnitudes.
//
//     vecThreshold(src, dst, len, ClampRule<float, ThresholdSide::below>{0});
#pragma once

#include <algorithm>
#include <cmath>
#include <compare>
#include <concepts>

#include "vector/elements.h"

namespace qvl {

// Which elements a rule changes: those below its level or those above it.
enum class ThresholdSide { below, above };

// Elements beyond the level become the level. So do a NaN and the zero of the other sign.
template <class T, ThresholdSide side>
struct ClampRule {
    T level;

    constexpr T operator()(T x) const {
        if constexpr (side == ThresholdSide::below) {
            return x > level ? x : level;
        } else {
            return x < level ? x : level;
        }
    }
};

// Elements beyond the threshold become the value. A NaN counts as below every threshold.
template <class T, ThresholdSide side>
struct ValueRule {
    T threshold, value;

    constexpr bool selects(T x) const {
        return side == ThresholdSide::below ? !(x >= threshold) : x > threshold;
    }
    constexpr T operator()(T x) const { return selects(x) ? value : x; }
};

// Both value rules at once. Where the thresholds cross and both apply, the lower one wins.
template <class T>
struct TwoSidedRule {
    ValueRule<T, ThresholdSide::below> below;
    ValueRule<T, ThresholdSide::above> above;

    constexpr T operator()(T x) const {
        const T otherwise = above(x);
        return below.selects(x) ? below.value : otherwise;
    }
};

// Elements whose magnitude is beyond the level become the level, with their own sign. With a negative level,
// `below` changes nothing and `above` makes every element minus the level.
template <class T, ThresholdSide side>
struct AbsRule {
    T level;

    constexpr T operator()(T x) const {
        using Raise = ClampRule<T, ThresholdSide::below>;
        using Lower = ClampRule<T, ThresholdSide::above>;
        if constexpr (side == ThresholdSide::above) {
            return Raise{negatedLevel()}(Lower{level}(x));
        } else if constexpr (std::floating_point<T>) {
            const T magnitude = Raise{level}(std::fabs(x));
            return std::signbit(x) ? -std::fabs(magnitude) : magnitude;
        } else {
            if (level < 0) return x;
            return x >= 0 ? Raise{level}(x) : Lower{negatedLevel()}(x);
        }
    }

    // The lowest integer has no negative and stays as it is.
    constexpr T negatedLevel() const {
        using Wide = std::conditional_t<std::integral<T>, int64_t, T>;
        return static_cast<T>(Wide{0} - level);
    }
};

template <class T, class Rule>
void vecThreshold(const T* src, T* dst, int64_t len, Rule rule) {
    eachElement(src, dst, len, rule);
}

// How the magnitude of z compares with that of the level; unordered where there is a NaN. The squares decide,
// in the element's own type, unless one has left the normal range.
template <class T>
std::partial_ordering compareMagnitude(Complex<T> z, T level) {
    using Wide = std::conditional_t<std::integral<T>, int64_t, T>;
    const Wide square = Wide{z.re} * z.re + Wide{z.im} * z.im, levelSquare = Wide{level} * level;
    if constexpr (std::floating_point<T>) {
        if (!std::isnan(square) && !(std::isnormal(square) && std::isnormal(levelSquare))) {
            return std::hypot(double{z.re}, double{z.im}) <=> std::fabs(double{level});
        }
    }
    return square <=> levelSquare;
}

// z, which is not 0, with the magnitude of the level. The parts are rounded away from 0 when they grow and
// toward it when they shrink, so that the result is not beyond the level again. The biases stay clear of
// whole numbers by more than the rounding errors.
inline Complex<int16_t> movedOntoLevel(Complex<int16_t> z, int16_t level, ThresholdSide side) {
    const double re = z.re, im = z.im;
    const double factor = std::sqrt(level * level / (re * re + im * im));
    const double bias = side == ThresholdSide::above ? 1.25e-11 : 0.9999999999582077;
    const auto scaled = [=](double part) {
        const double magnitude = std::min(std::fabs(part) * factor + bias, 32767.0);
        return static_cast<int16_t>(std::copysign(magnitude, part));
    };
    return {scaled(re), scaled(im)};
}

template <std::floating_point T>
Complex<T> movedOntoLevel(Complex<T> z, T level, ThresholdSide) {
    double re = z.re, im = z.im;
    const double square = re * re + im * im, levelSquare = double{level} * level;
    double factor = 0;
    if (std::isnormal(square) && std::isnormal(levelSquare) && std::isnormal(levelSquare / square)) {
        factor = std::sqrt(levelSquare / square);
    } else {
        // With the larger part brought to 1, even from infinity, nothing leaves the range.
        const double larger = std::max(std::fabs(re), std::fabs(im));
        re = std::isinf(re) ? std::copysign(1.0, re) : re / larger;
        im = std::isinf(im) ? std::copysign(1.0, im) : im / larger;
        factor = std::fabs(double{level}) / std::hypot(re, im);
    }
    return {static_cast<T>(re * factor), static_cast<T>(im * factor)};
}

// Elements whose magnitude is beyond the level move onto it and keep their phase; 0 moves along the real
// axis, to the level itself. For all others the level's sign does not count. An element with a NaN part
// stays.
template <class T>
void vecThresholdMag(const Complex<T>* src, Complex<T>* dst, int64_t len, ThresholdSide side,
                     std::type_identity_t<T> level) {
    eachElement(src, dst, len, [=](Complex<T> z) {
        const std::partial_ordering order = compareMagnitude(z, level);
        const bool selected = side == ThresholdSide::below ? order < 0 : order > 0;
        if (!selected) return z;
        return z.re == 0 && z.im == 0 ? Complex<T>{level, z.im} : movedOntoLevel(z, level, side);
    });
}

// Elements whose magnitude is beyond the level become the value. Unlike a real NaN, an element with a NaN
// part counts as above every level.
template <class T>
void vecThresholdMag(const Complex<T>* src, Complex<T>* dst, int64_t len, ThresholdSide side,
                     std::type_identity_t<T> level, Complex<T> value) {
    eachElement(src, dst, len, [=](Complex<T> z) {
        const std::partial_ordering order = compareMagnitude(z, level);
        const bool selected = side == ThresholdSide::below ? order < 0 : !(order <= 0);
        return selected ? value : z;
    });
}

}  // namespace qvl
