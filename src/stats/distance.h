// How far two pixel values lie apart.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>

namespace qvl {

template <class T>
T distance(T a, T b) {
    if constexpr (std::same_as<T, float>) {
        return std::fabs(a - b);
    } else {
        const T more = std::max(a, b);
        return (more - a) | (more - b);  // one of them is 0; fewer instructions than with the lesser value
    }
}

}  // namespace qvl
