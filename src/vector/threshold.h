// Thresholds of real elements: the rules, which images use too, and their loop over a vector.
//
//     vecThreshold(src, dst, len, ClampRule<float, ThresholdSide::below>{0});
#pragma once

#include <cmath>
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

}  // namespace qvl
