// What morphology has to know about the maximum and minimum of floats.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <limits>

#include "core/unaligned.h"
#include "simd/simd.h"

namespace qvl {

// The value that loses against every finite one. Op is Larger or Smaller.
template <class Op, class T>
constexpr T finiteNeutral = std::clamp(Op::template neutral<T>, std::numeric_limits<T>::lowest(),
                                       std::numeric_limits<T>::max());

// The extreme of several floats has the same bits in whatever order they are compared, unless there is a NaN
// among them, or zeros of both signs. Faster orders are taken only where the next two functions find none.
// Denormals count too where the caller's floating-point mode treats them as zeros.
template <class T>
bool hasMinusZero(const T* row, int64_t n) {
    bool found = false;
    if constexpr (std::floating_point<T>) {
        eachSimd<T>(n, [&]<class V>(V zero, int64_t i) {
            const V value = loadAt<V>(row + i);
            const V zerosOnly = value == zero ? value : zero;
            found |= std::memcmp(&zerosOnly, &zero, sizeof zero) != 0;
        });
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
