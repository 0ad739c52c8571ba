// The lines of the raster watersheds, drawn after the flood.
#pragma once

#include <limits>

#include "core/bytes.h"
#include "image/view.h"

namespace qvl {

// Draws a line wherever neighbours carry different labels: the higher of the two, or the later one where none
// is higher, becomes the highest value of its type. firstIsHigher(x1, y1, x2, y2) compares two pixels.
// Earlier pairs decide which later ones still count, so the order below is part of the result.
template <class Label, class Compare>
void markLines(View<Label> labels, Size size, bool diagonals, Compare firstIsHigher) {
    constexpr Label line = std::numeric_limits<Label>::max();
    // Both return whether the second pixel became a line.
    const auto separate = [&](int64_t x1, int64_t y1, int64_t x2, int64_t y2) {
        Label &first = labels.row(y1)[x1], &second = labels.row(y2)[x2];
        if (first == second) return false;
        const bool higher = firstIsHigher(x1, y1, x2, y2);
        (higher ? first : second) = line;
        return !higher;
    };
    const auto separateFromAbove = [&](int64_t above, int64_t x, int64_t y) {
        return y > 0 && labels.row(y - 1)[above] != line && separate(above, y - 1, x, y);
    };

    const int64_t last = size.width - 1;
    for (int64_t y = 0; y < size.height; ++y) {
        // Vertical and horizontal pairs. A pixel that has just become a line starts no further pair.
        int64_t x = 0;
        while (x < last) {
            if (separateFromAbove(x, x, y)) {
                x += 1;
            } else {
                x += separate(x, y, x + 1, y) ? 2 : 1;
            }
        }
        if (!diagonals || last == 0) {
            if (x == last) separateFromAbove(x, x, y);
            continue;
        }
        // Diagonal pairs.
        for (x = 0; x <= last; ++x) {
            if (labels.row(y)[x] == line) continue;
            if (x > 0 && separateFromAbove(x - 1, x, y)) continue;
            if (x < last) separateFromAbove(x + 1, x, y);
        }
    }
}

}  // namespace qvl
