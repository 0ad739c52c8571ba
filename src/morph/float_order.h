// The extreme of several floats has the same bits in whatever order they are compared, unless there is a NaN
// among them, or zeros of both signs. Faster orders are taken only where these tests allow it.
#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>

namespace qvl {

// A negative denormal counts too if the caller's floating-point mode treats it as zero.
template <class T>
bool hasMinusZero(const T* row, int64_t n) {
    int found = 0;
    if constexpr (std::floating_point<T>) {
        for (int64_t i = 0; i < n; ++i) found |= (row[i] == 0) & std::signbit(row[i]);
    }
    return found;
}

template <class T>
bool hasNanOrMinusZero(const T* row, int64_t n) {
    int found = hasMinusZero(row, n);
    if constexpr (std::floating_point<T>) {
        for (int64_t i = 0; i < n; ++i) found |= std::isnan(row[i]);
    }
    return found;
}

}  // namespace qvl
