// Test images as the library's own templates take them.
#pragma once

#include "image/view.h"
#include "support/image.h"

namespace qvl::test {

// By elements, or by whole pixels P.
template <class T>
View<T> viewOf(Image<T>& image) {
    return {image.data(), image.step()};
}
template <class P, class T>
View<P> pixelsOf(Image<T>& image) {
    return {reinterpret_cast<P*>(image.data()), image.step()};
}

// Whether every element of the image has the bits of expected(x, y, channel).
template <class T, class Expected>
testing::AssertionResult holds(const Image<T>& image, Expected expected) {
    for (int64_t y = 0; y < image.height(); ++y) {
        for (int64_t x = 0; x < image.width(); ++x) {
            for (int64_t c = 0; c < image.channels(); ++c) {
                const T value = expected(x, y, c);
                if (std::memcmp(&value, &image.at(x, y, c), sizeof value) == 0) continue;
                return testing::AssertionFailure()
                       << +image.at(x, y, c) << " instead of " << +value << " at " << x << ", " << y
                       << ", channel " << c << " of " << image.width() << " x " << image.height() << " x "
                       << image.channels();
            }
        }
    }
    return testing::AssertionSuccess();
}

}  // namespace qvl::test
