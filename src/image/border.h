// What a neighbourhood reads beyond the edge of an image.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/bytes.h"
#include "image/view.h"

namespace qvl {

// Two more kinds of border, which the engines know and no export accepts.
constexpr QvlBorderType borderWrap = 2;            // b c | a b c
constexpr QvlBorderType borderMirrorWithEdge = 4;  // b a | a b c

// The border rule along a row or a column of `size` pixels: what is read at the positions before 0 and from
// `size` on.
struct Axis {
    // The answer of `source` where the border constant is read.
    static constexpr int64_t none = std::numeric_limits<int64_t>::min();
    // For `low` and `high`: more pixels than any kernel reaches.
    static constexpr int64_t plenty = std::numeric_limits<int32_t>::max();

    int64_t size;
    QvlBorderType kind;
    // How many pixels lie in memory before position 0 and from `size` on. With any, `kind` does not apply to
    // that side.
    int64_t low = 0, high = 0;
    // On a line shorter than the kernel's reach, a mirrored position can lie beyond the opposite side. If
    // that side is in memory, this says whether the pixel is read there or mirrored back into the image.
    bool reflectsIntoMemory = true;

    // The position that is read for position p, or `none`: the constant.
    constexpr int64_t source(int64_t p) const {
        if (p >= 0 && p < size) return p;
        if ((p < 0 ? low : high) > 0) return withinMemory(p);
        if (kind == QVL_BORDER_REPLICATE) return p < 0 ? 0 : size - 1;
        if (kind == borderWrap) return modulo(p, size);
        return mirrors() ? reflected(p) : none;
    }

    // Whether the border is one value for each side: the edge pixel or the constant.
    constexpr bool isUniformOutside() const { return kind != borderWrap && !mirrors(); }

  private:
    static constexpr int64_t modulo(int64_t p, int64_t period) {
        const int64_t rest = p % period;
        return rest < 0 ? rest + period : rest;
    }
    constexpr bool mirrors() const { return kind == QVL_BORDER_MIRROR || kind == borderMirrorWithEdge; }
    constexpr int64_t withinMemory(int64_t p) const { return std::clamp(p, -low, size - 1 + high); }

    constexpr int64_t reflected(int64_t p) const {
        const int64_t repeatedEdge = kind == borderMirrorWithEdge;
        const int64_t once = p < 0 ? -p - repeatedEdge : 2 * (size - 1) + repeatedEdge - p;
        if (once >= 0 && once < size) return once;
        if (reflectsIntoMemory && (p < 0 ? high : low) > 0) return withinMemory(once);

        // Reflected at both ends, the line repeats itself: forwards, then backwards.
        const int64_t period = 2 * (size - 1 + repeatedEdge);
        if (period == 0) return 0;
        const int64_t phase = modulo(p, period);
        return phase < size ? phase : period - repeatedEdge - phase;
    }
};

// A border code taken apart.
struct Border {
    QvlBorderType code;

    constexpr QvlBorderType kind() const { return code & 15; }
    // Whether the code holds a kind and flags of sides, and nothing else.
    constexpr bool isWellFormed() const { return code >= 0 && code <= 0xFF; }
    constexpr bool allSidesInMemory() const { return (code & QVL_BORDER_IN_MEMORY) == QVL_BORDER_IN_MEMORY; }
    constexpr Axis across(int64_t width) const {
        return {width, kind(), inMemory(QVL_BORDER_LEFT_IN_MEMORY), inMemory(QVL_BORDER_RIGHT_IN_MEMORY)};
    }
    constexpr Axis down(int64_t height) const {
        return {height, kind(), inMemory(QVL_BORDER_TOP_IN_MEMORY), inMemory(QVL_BORDER_BOTTOM_IN_MEMORY)};
    }

    constexpr QvlBorderType sidesInMemory() const { return code & QVL_BORDER_IN_MEMORY; }
    constexpr bool isInMemory(QvlBorderType side) const { return (code & side) != 0; }
    // The same sides in memory, and another kind for the others.
    constexpr Border withKind(QvlBorderType other) const { return {other | sidesInMemory()}; }

  private:
    constexpr int64_t inMemory(QvlBorderType side) const { return isInMemory(side) ? Axis::plenty : 0; }
};

// The codes that most filters accept: replicate, mirror or constant with any sides in memory, or all four
// sides in memory and no kind.
constexpr bool isFilterBorder(QvlBorderType code) {
    const QvlBorderType kind = Border{code}.kind();
    return code == QVL_BORDER_IN_MEMORY ||
           (Border{code}.isWellFormed() &&
            (kind == QVL_BORDER_REPLICATE || kind == QVL_BORDER_MIRROR || kind == QVL_BORDER_CONSTANT));
}

// Writes positions first .. first + count - 1 of the extended row to dst. All lie in the same border.
template <class P>
void extendBeyondSide(P* dst, const P* row, int64_t first, int64_t count, const Axis& across,
                      const P& value) {
    const auto pixelAt = [&](int64_t p) {
        const int64_t s = across.source(p);
        return s == Axis::none ? value : row[s];
    };
    // A fill may become a call of memset, which is slower than the loop for fewer pixels.
    constexpr int64_t shortestFill = 4;
    if (count >= shortestFill && across.isUniformOutside()) {
        std::fill_n(dst, count, pixelAt(first));
    } else {
        for (int64_t i = 0; i < count; ++i) dst[i] = pixelAt(first + i);
    }
}

// Writes positions first .. first + count - 1 of the row, extended by its border, to dst. `value` is the
// border constant.
template <class P>
void extendRow(P* dst, const P* row, int64_t first, int64_t count, const Axis& across, const P& value) {
    const int64_t end = first + count;
    // The positions that lie in memory are copied; the border is built before and after them.
    const int64_t innerFrom = across.low > 0 ? first : std::clamp<int64_t>(0, first, end);
    const int64_t innerTo = across.high > 0 ? end : std::clamp(across.size, innerFrom, end);
    extendBeyondSide(dst, row, first, innerFrom - first, across, value);
    std::copy_n(row + innerFrom, innerTo - innerFrom, dst + (innerFrom - first));
    extendBeyondSide(dst + (innerTo - first), row, innerTo, end - innerTo, across, value);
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
