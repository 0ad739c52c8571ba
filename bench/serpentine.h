// The worst picture for operations that repeat raster passes: each pass gets only one bend further.
#pragma once

#include "measure.h"

namespace qvl::bench {

// One path that starts at (0, 0) and winds down and up every second column, between walls.
template <class T>
Picture<T> serpentine(QvlSize size, T path, T wall) {
    Picture<T> picture(size);
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            const bool onPath = x % 2 == 0 || y == (x % 4 == 1 ? size.height - 1 : 0);
            picture.pixels[size_t(y) * size.width + x] = onPath ? path : wall;
        }
    }
    return picture;
}

}  // namespace qvl::bench
