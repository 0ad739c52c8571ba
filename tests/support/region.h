// A plain reference for connected regions.
#pragma once

#include <cstdint>
#include <vector>

#include "qvlcv/types.h"

namespace qvl::test {

// The seed and every pixel that can be reached from it in steps to one of the 4 or 8 neighbours. A step from
// p to q is allowed where joins(p, q).
template <class Joins>
std::vector<QvlPoint> regionOf(QvlPoint seed, QvlSize size, int neighbours, Joins joins) {
    std::vector<bool> taken(size.width * size.height);
    taken[seed.y * size.width + seed.x] = true;
    std::vector<QvlPoint> region{seed};
    for (size_t i = 0; i < region.size(); ++i) {
        const QvlPoint p = region[i];
        for (int32_t y = p.y - 1; y <= p.y + 1; ++y) {
            for (int32_t x = p.x - 1; x <= p.x + 1; ++x) {
                if (x < 0 || x >= size.width || y < 0 || y >= size.height) continue;
                if (neighbours == 4 && x != p.x && y != p.y) continue;
                if (taken[y * size.width + x] || !joins(p, QvlPoint{x, y})) continue;
                taken[y * size.width + x] = true;
                region.push_back({x, y});
            }
        }
    }
    return region;
}

}  // namespace qvl::test
