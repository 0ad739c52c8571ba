// |a - b| of two pixel values.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>

namespace qvl {

template <class T>
T absoluteDifference(T a, T b) {
    if constexpr (std::same_as<T, float>) {
        return std::fabs(a - b);
    } else {
        // One of the two differences is 0. This takes fewer instructions than max - min.
        const T larger = std::max(a, b);
        return (larger - a) | (larger - b);
    }
}

}  // namespace qvl
