// Sizes that cannot wrap.
#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <limits>

#include "qvlcv/types.h"

namespace qvl {

// A width and height in 64 bits, so that one template serves the exports with 32-bit and with 64-bit sizes.
struct Size {
    int64_t width, height;
    constexpr Size(int64_t w, int64_t h) : width(w), height(h) {}
    constexpr Size(QvlSize s) : width(s.width), height(s.height) {}
    constexpr Size(QvlSizeL s) : width(s.width), height(s.height) {}

    constexpr bool contains(int64_t x, int64_t y) const {
        return x >= 0 && x < width && y >= 0 && y < height;
    }
};

// A count of bytes, 0 or more. Arithmetic that leaves 64 bits stays at `tooMany` from then on.
struct Bytes {
    static constexpr int64_t tooMany = std::numeric_limits<int64_t>::max();
    int64_t count;

    constexpr Bytes(std::integral auto n) : count(static_cast<int64_t>(n)) {}

    friend constexpr Bytes operator+(Bytes a, Bytes b) {
        int64_t sum = 0;
        return __builtin_add_overflow(a.count, b.count, &sum) ? tooMany : sum;
    }
    friend constexpr Bytes operator*(Bytes a, Bytes b) {
        int64_t product = 0;
        return __builtin_mul_overflow(a.count, b.count, &product) ? tooMany : product;
    }
    friend constexpr auto operator<=>(Bytes, Bytes) = default;

    constexpr Bytes roundedUp(int64_t multiple) const {
        const Bytes up = *this + (multiple - 1);
        return up == tooMany ? tooMany : up.count - up.count % multiple;
    }

    // Whether a size query can report this many as an Int.
    template <std::signed_integral Int>
    constexpr bool fits() const {
        return count != tooMany && count <= std::numeric_limits<Int>::max();
    }
};

// Writes the result of a size query, or returns QVL_ERR_SIZE and writes nothing where it does not fit.
template <std::signed_integral Int>
constexpr QvlStatus report(Bytes size, Int* pSize) {
    if (!size.fits<Int>()) return QVL_ERR_SIZE;
    *pSize = static_cast<Int>(size.count);
    return QVL_OK;
}

}  // namespace qvl
