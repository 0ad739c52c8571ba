// What every form of a statistic is tested on.
#pragma once

#include <limits>

#include "qvlcv.h"
#include "support/image.h"

namespace qvl::test {

// An image with one channel (coi 0) or with three of which one counts, and a mask that selects about half of
// the pixels with various bytes.
template <class T>
struct Sample {
    Image<uint8_t> mask;
    int32_t coi;
    bool masked;
    Image<T> image;

    Sample(Random& random, int64_t width, int32_t channelOfInterest, bool underMask, int64_t most)
        : mask(width, 3), coi(channelOfInterest), masked(underMask), image(width, 3, coi ? 3 : 1) {
        mask.assign([&](int64_t, int64_t, int64_t) { return uint8_t(random(0, 1) * random(1, 255)); });
        fill(random, most);
    }

    // Whole numbers up to `most`, and where nothing counts also the greatest value or NaN.
    void fill(Random& random, int64_t most) {
        using Limits = std::numeric_limits<T>;
        const T other = Limits::has_quiet_NaN ? Limits::quiet_NaN() : Limits::max();
        image.assign([&](int64_t x, int64_t y, int64_t c) {
            const int64_t value = random(Limits::is_signed ? -most : 0, most);
            const bool counts = c == channel() && selects(x, y);
            return counts || random(0, 1) ? T(value) : other;
        });
    }

    int64_t channel() const { return coi ? coi - 1 : 0; }
    bool selects(int64_t x, int64_t y) const { return !masked || mask.at(x, y) != 0; }

    // Calls use(x, y, value) for all that counts, row by row.
    template <class Use>
    void each(Use use) const {
        for (int64_t y = 0; y < image.height(); ++y) {
            for (int64_t x = 0; x < image.width(); ++x) {
                if (selects(x, y)) use(x, y, image.at(x, y, channel()));
            }
        }
    }

    // Calls the form for this sample.
    template <class C1, class C3C, class... Results>
    QvlStatus callPlain(C1 c1, C3C c3c, Results*... results) {
        return coi ? c3c(image.data(), image.step(), image.size(), coi, results...)
                   : c1(image.data(), image.step(), image.size(), results...);
    }
    template <class C1M, class C3CM, class... Results>
    QvlStatus callMasked(C1M c1m, C3CM c3cm, Results*... results) {
        return coi ? c3cm(image.data(), image.step(), mask.data(), mask.step(), image.size(), coi, results...)
                   : c1m(image.data(), image.step(), mask.data(), mask.step(), image.size(), results...);
    }
};

// Calls use(width, coi, masked) for widths around the size of vectors, and beyond that of the chunks in which
// rows are read.
template <class Use>
void eachForm(Use use) {
    for (int64_t width = 1; width <= 1100; width += width < 40 ? 1 : 530) {
        for (int32_t coi = 0; coi <= 3; ++coi) {
            for (const bool masked : {false, true}) use(width, coi, masked);
        }
    }
}

}  // namespace qvl::test
