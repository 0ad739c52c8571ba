/*
 * Times flood fills from a seed in the middle of the top row, in plain, range and gradient forms.
 * floodFill makes the picture and the buffer and calls each form with the same seven arguments;
 * within adapts the forms that also take two deltas. The picture carries over from one call to the
 * next.
 */
#include "measure.h"

using namespace qvl::bench;

// Fills the large region between pillars, again and again with another value.
template <class T, class Call>
static void floodFill(const char* name, decltype(qvliFloodFillGetSize) getSize, Call fill) {
    for (const QvlSize size : {small, large}) {
        measure(name, size, [=] {
            int32_t bytes = 0;
            getSize(size, &bytes);
            Picture<T> picture(size);
            for (int y = 0; y < size.height; ++y) {
                for (int x = 0; x < size.width; ++x) {
                    // Pillars cover 51 to 63 of every 64 pixels in x and in y. Row 0 has none, so
                    // the seed always lies in the region between them.
                    picture.data()[y * size.width + x] = x % 64 > 50 && y % 64 > 50 ? 200 : 0;
                }
            }
            return [=, buffer = std::vector<uint8_t>(bytes), value = T{}]() mutable {
                // The value starts at 0 and then runs 1, 2, 1, 2, so it differs each time from
                // what the last fill wrote.
                value = value == 1 ? 2 : 1;
                QvlConnectedComp region;
                return fill(picture.data(), picture.step(), size, {size.width / 2, 0}, value, &region,
                            buffer.data());
            };
        });
    }
}

// T must be named by the caller: from the literals 9, 9 alone it would be deduced as int, and
// image would no longer fit the fill.
template <class T, class Call>
static auto within(Call fill, T minDelta, T maxDelta) {
    return [=](T* image, int32_t step, QvlSize size, QvlPoint seed, T value, QvlConnectedComp* region,
               uint8_t* buffer) {
        return fill(image, step, size, seed, value, minDelta, maxDelta, region, buffer);
    };
}

static const bool added = add([] {
    // The gradient fills have a size function of their own, while the range form shares the plain
    // one.
    const auto plain = qvliFloodFillGetSize, gradient = qvliFloodFillGetSize_Grad;
    floodFill<uint8_t>("FloodFill_4Con_8u_C1IR", plain, qvliFloodFill_4Con_8u_C1IR);
    floodFill<uint8_t>("FloodFill_8Con_8u_C1IR", plain, qvliFloodFill_8Con_8u_C1IR);
    floodFill<uint16_t>("FloodFill_4Con_16u_C1IR", plain, qvliFloodFill_4Con_16u_C1IR);
    floodFill<float>("FloodFill_4Con_32f_C1IR", plain, qvliFloodFill_4Con_32f_C1IR);
    floodFill<uint8_t>("FloodFill_Range4Con_8u_C1IR/inside", plain,
                       within<uint8_t>(qvliFloodFill_Range4Con_8u_C1IR, 9, 9));
    floodFill<uint8_t>("FloodFill_Grad4Con_8u_C1IR", gradient,
                       within<uint8_t>(qvliFloodFill_Grad4Con_8u_C1IR, 9, 9));
    floodFill<uint8_t>("FloodFill_Grad8Con_8u_C1IR", gradient,
                       within<uint8_t>(qvliFloodFill_Grad8Con_8u_C1IR, 9, 9));
    floodFill<float>("FloodFill_Grad4Con_32f_C1IR", gradient,
                     within<float>(qvliFloodFill_Grad4Con_32f_C1IR, 9, 9));
});
