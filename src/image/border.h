// What a neighbourhood reads beyond the edge of an image.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/bytes.h"
#include "image/view.h"

namespace qvl {

// One direction of an image that goes on beyond its edges: `size` pixels, and the rule for the positions
// before 0 and from `size` on.
struct Axis {
    static constexpr int64_t none = std::numeric_limits<int64_t>::min();
    static constexpr int64_t plenty = std::numeric_limits<int32_t>::max();

    int64_t size;
    QvlBorderType kind;
    int64_t low = 0, high = 0;  // how many pixels beyond that side lie in memory
    // Where a reflection crosses the whole line and lands beyond a side in memory: whether it is read there,
    // or reflected back into the image. The two differ on lines shorter than the reach only.
    bool reflectsIntoMemory = true;

    // The position that is read for position p, or `none`: the constant.
    constexpr int64_t source(int64_t p) const {
        bool memoryCounts = true;
        while (p < 0 || p >= size) {
            if (memoryCounts && (p < 0 ? low : high) > 0) return std::clamp(p, -low, size - 1 + high);
            if (kind == QVL_BORDER_REPLICATE) return p < 0 ? 0 : size - 1;
            if (kind != QVL_BORDER_MIRROR) return none;
            memoryCounts = reflectsIntoMemory;
            if (size == 1 && !(memoryCounts && low + high > 0)) return 0;
            p = p < 0 ? -p : 2 * (size - 1) - p;
        }
        return p;
    }
};

// A border code taken apart.
struct Border {
    QvlBorderType code;

    constexpr QvlBorderType kind() const { return code & 15; }
    constexpr Axis across(int64_t width) const {
        return {width, kind(), inMemory(QVL_BORDER_LEFT_IN_MEMORY), inMemory(QVL_BORDER_RIGHT_IN_MEMORY)};
    }
    constexpr Axis down(int64_t height) const {
        return {height, kind(), inMemory(QVL_BORDER_TOP_IN_MEMORY), inMemory(QVL_BORDER_BOTTOM_IN_MEMORY)};
    }

  private:
    constexpr int64_t inMemory(QvlBorderType side) const { return code & side ? Axis::plenty : 0; }
};

// The codes that most filters accept: replicate, mirror or constant with any sides in memory, or all four
// sides there.
constexpr bool isFilterBorder(QvlBorderType code) {
    const QvlBorderType kind = Border{code}.kind();
    return code == QVL_BORDER_IN_MEMORY ||
           (code >= 0 && code <= 0xFF &&
            (kind == QVL_BORDER_REPLICATE || kind == QVL_BORDER_MIRROR || kind == QVL_BORDER_CONSTANT));
}

// Writes positions first .. first + count - 1 of the extended row to dst.
template <class P>
void extendRow(P* dst, const P* row, int64_t first, int64_t count, const Axis& across, const P& value) {
    const int64_t end = first + count;
    const int64_t innerFrom = across.low > 0 ? first : std::clamp<int64_t>(0, first, end);
    const int64_t innerTo = across.high > 0 ? end : std::clamp(across.size, innerFrom, end);
    const auto byRule = [&](int64_t from, int64_t to) {
        for (int64_t p = from; p < to; ++p) {
            const int64_t s = across.source(p);
            dst[p - first] = s == Axis::none ? value : row[s];
        }
    };
    byRule(first, innerFrom);
    std::copy_n(row + innerFrom, innerTo - innerFrom, dst + (innerFrom - first));
    byRule(innerTo, end);
}

// Writes the block of the extended image whose first pixel is (x0, y0). Source and destination do not
// overlap.
template <class P>
void copyExtended(View<const P> src, const Axis& across, const Axis& down, int64_t x0, int64_t y0,
                  View<P> dst, Size size, const P& value = {}) {
    for (int64_t y = 0; y < size.height; ++y) {
        const int64_t s = down.source(y0 + y);
        if (s == Axis::none) {
            std::fill_n(dst.row(y), size.width, value);
        } else {
            extendRow(dst.row(y), src.row(s), x0, size.width, across, value);
        }
    }
}

}  // namespace qvl
