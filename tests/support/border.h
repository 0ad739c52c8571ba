// A plain reference for the border rule.
#pragma once

#include <cstdint>
#include <optional>

#include "image/border.h"

namespace qvl::test {

// Which pixel of a line of n is read at position p; empty where the constant is read. `low` and `high` say
// that the pixels beyond that side lie in memory. With `intoMemory`, a reflection that crosses the whole line
// is read from the memory beyond it.
inline std::optional<int64_t> borderSource(int64_t p, int64_t n, QvlBorderType kind, bool low, bool high,
                                           bool intoMemory = true) {
    if ((p >= 0 || low) && (p < n || high)) return p;
    if (kind == QVL_BORDER_REPLICATE) return p < 0 ? 0 : n - 1;
    if (kind == QVL_BORDER_CONSTANT) return {};
    if (kind == borderWrap) return (p % n + n) % n;
    if (kind == borderMirrorWithEdge) {
        const int64_t reflected = p < 0 ? -1 - p : 2 * n - 1 - p;
        return borderSource(reflected, n, kind, low && intoMemory, high && intoMemory);
    }
    // Walk along the line from its end, turning round at each end that has no pixels beyond it.
    int64_t at = p < 0 ? 0 : n - 1, direction = p < 0 ? 1 : -1;
    if (!intoMemory) low = high = false;
    for (int64_t steps = p < 0 ? -p : p - (n - 1); steps > 0; --steps) {
        if (n == 1 && !low && !high) return 0;
        if (at == 0 && direction < 0 && !low) direction = 1;
        if (at == n - 1 && direction > 0 && !high) direction = -1;
        at += direction;
    }
    return at;
}

}  // namespace qvl::test
