// The largest and the smallest element of a vector, and searches. A NaN is never an extreme.
#pragma once

#include <emmintrin.h>

#include <bit>
#include <concepts>
#include <cstdint>
#include <type_traits>

#include "core/unaligned.h"
#include "simd/simd.h"

namespace qvl {

// The range of no values is empty: any value widens it. Either zero may stand for both.
template <class T>
struct ValueRange {
    T low = Smaller::neutral<T>, high = Larger::neutral<T>;

    void widen(T otherLow, T otherHigh) {
        low = Smaller::of(otherLow, low);
        high = Larger::of(otherHigh, high);
    }
};

template <std::integral T>
ValueRange<T> rangeOf(const T* values, int64_t n) {
    // SSSE3 has no minimum and maximum of unsigned words, so those are compared with the top bit flipped.
    constexpr bool shifted = std::same_as<T, uint16_t>;
    using Ordered = std::conditional_t<shifted, int16_t, T>;
    constexpr T shift = shifted ? 0x8000 : 0;
    ValueRange<Ordered> range;
    for (int64_t i = 0; i < n; ++i) {
        const auto value = static_cast<Ordered>(loadAt<T>(values + i) ^ shift);
        range.widen(value, value);
    }
    return {static_cast<T>(range.low ^ shift), static_cast<T>(range.high ^ shift)};
}

// The compiler does not vectorise this for floats. Two registers a step keep the comparisons from waiting
// for each other.
template <std::floating_point T>
ValueRange<T> rangeOf(const T* values, int64_t n) {
    constexpr int64_t lanes = laneCount<T>;
    ValueRange<T> range;
    Simd<T> lowA = broadcast(range.low), lowB = lowA, highA = broadcast(range.high), highB = highA;
    int64_t i = 0;
    for (; i + 2 * lanes <= n; i += 2 * lanes) {
        const auto a = loadAt<Simd<T>>(values + i), b = loadAt<Simd<T>>(values + i + lanes);
        lowA = Smaller::of(a, lowA);
        lowB = Smaller::of(b, lowB);
        highA = Larger::of(a, highA);
        highB = Larger::of(b, highB);
    }
    const Simd<T> lows = Smaller::of(lowA, lowB), highs = Larger::of(highA, highB);
    for (int lane = 0; lane < lanes; ++lane) range.widen(lows[lane], highs[lane]);
    for (; i < n; ++i) range.widen(loadAt<T>(values + i), loadAt<T>(values + i));
    return range;
}

// A bit for each of 16 elements: whether it passes the test.
template <class P, class Test>
uint32_t passing16(const P* elements, Test test) {
    alignas(16) uint8_t passes[16];
    for (int i = 0; i < 16; ++i) passes[i] = test(elements[i]) ? 255 : 0;
    return _mm_movemask_epi8(_mm_load_si128(reinterpret_cast<const __m128i*>(passes)));
}

// The first position from `from` on whose element passes the test; `end` when there is none before it. Tests
// without branches run on 16 elements at a time.
template <class P, class Test>
int64_t findFirst(const P* row, int64_t from, int64_t end, Test test) {
    for (; from + 16 <= end; from += 16) {
        if (const uint32_t found = passing16(row + from, test)) return from + std::countr_zero(found);
    }
    if (from < end && end >= 16) {
        // Test the last 16 elements, and drop the bits of those before `from`.
        const uint32_t found = passing16(row + end - 16, test) >> (from - (end - 16));
        return found != 0 ? from + std::countr_zero(found) : end;
    }
    while (from < end && !test(row[from])) ++from;
    return from;
}

// The first element that compares equal to the value, in a vector at any address; `len` when there is none.
template <class T>
int64_t findFirstEqual(const void* src, int64_t len, T value) {
    struct [[gnu::packed, gnu::may_alias]] Unaligned {
        T value;
    };
    return findFirst(static_cast<const Unaligned*>(src), 0, len,
                     [value](const Unaligned& element) { return element.value == value; });
}

// The first element with exactly the bits of the value; `len` when there is none.
template <class T>
int64_t vecFindFirst(const T* src, int64_t len, std::type_identity_t<T> value) {
    using Bits = std::conditional_t<sizeof(T) == 2, uint16_t, uint32_t>;
    return findFirstEqual(src, len, std::bit_cast<Bits>(value));
}

template <class T>
struct IndexedValue {
    T value;
    int64_t index;
};

// The first element equal to an end of the vector's range; the very first where all are NaN.
template <class T>
IndexedValue<T> firstOccurrence(const T* src, int64_t len, T extreme) {
    const int64_t found = findFirstEqual(src, len, extreme);
    const int64_t index = found < len ? found : 0;
    return {loadAt<T>(src + index), index};
}

// These four need one element at least. Of equal elements, such as the two zeros, the first wins.
template <class T>
IndexedValue<T> vecMaxIndx(const T* src, int64_t len) {
    return firstOccurrence(src, len, rangeOf(src, len).high);
}
template <class T>
IndexedValue<T> vecMinIndx(const T* src, int64_t len) {
    return firstOccurrence(src, len, rangeOf(src, len).low);
}
template <class T>
T vecMax(const T* src, int64_t len) {
    return vecMaxIndx(src, len).value;
}
template <class T>
T vecMin(const T* src, int64_t len) {
    return vecMinIndx(src, len).value;
}

}  // namespace qvl
