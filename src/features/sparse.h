// Finding the few elements of a row that matter: peaks, corners, edge pixels.
#pragma once

#include <algorithm>
#include <bit>

#include "core/unaligned.h"
#include "simd/simd.h"

namespace qvl {

// Calls visit(i) for every element i of n that passes a test, in rising order. test(lane, i) is a comparison,
// written as a formula for `eachSimd`. Up to 64 elements are tested before the first of them is visited,
// which saves most of the mispredicted branches.
template <class T, class Test, class Visit>
void eachWhere(int64_t n, Test test, Visit visit) {
    for (int64_t first = 0; first < n; first += 64) {
        uint64_t passed = 0;
        const auto note = [&](auto lane, int64_t i) {
            passed |= uint64_t{bitsOf(test(lane, first + i))} << i;
        };
        if (n - first >= 64) {
            eachSimd<T>(64, note);
        } else {
            eachSimd<T>(n - first, note);
        }
        for (; passed != 0; passed &= passed - 1) visit(first + std::countr_zero(passed));
    }
}

template <class Visit>
void eachNonZero(const uint8_t* row, int64_t width, Visit visit) {
    eachWhere<uint8_t>(
        width, [row]<class V>(V, int64_t x) { return loadAt<V>(row + x) != 0; }, visit);
}

// The largest of the 3 x 3 bytes around the one at `centre`, or of those around each lane of a register.
template <class V>
V largestAround(const uint8_t* above, const uint8_t* centre, const uint8_t* below) {
    const auto ofThree = [](const uint8_t* p) {
        return Larger::of(Larger::of(loadAt<V>(p - 1), loadAt<V>(p)), loadAt<V>(p + 1));
    };
    return Larger::of(Larger::of(ofThree(above), ofThree(centre)), ofThree(below));
}

}  // namespace qvl
