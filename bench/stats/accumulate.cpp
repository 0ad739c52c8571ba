/*
 * Times adding a picture with weight 0.25 to a float accumulator, for three source types, with and
 * without a mask. The accumulator is read and written by each call and is not reset between calls.
 */
#include "measure.h"

using namespace qvl::bench;

template <class T, class Call, class MaskedCall>
static void addWeighted(const std::string& types, Call plain, MaskedCall masked) {
    for (const QvlSize size : {small, large}) {
        measure("AddWeighted_" + types + "_C1IR", size, [=] {
            return [=, src = Picture<T>(size), acc = Picture<float>(size)]() mutable {
                return plain(src.data(), src.step(), acc.data(), acc.step(), size, 0.25f);
            };
        });
        measure("AddWeighted_" + types + "_C1IMR", size, [=] {
            // The mask is used as Picture makes it, so the pixels that count follow no pattern
            // that the loop could profit from.
            return [=, src = Picture<T>(size), mask = Picture<uint8_t>(size),
                    acc = Picture<float>(size)]() mutable {
                return masked(src.data(), src.step(), mask.data(), mask.step(), acc.data(), acc.step(), size,
                              0.25f);
            };
        });
    }
}

static const bool added = add([] {
    addWeighted<uint8_t>("8u32f", qvliAddWeighted_8u32f_C1IR, qvliAddWeighted_8u32f_C1IMR);
    addWeighted<uint16_t>("16u32f", qvliAddWeighted_16u32f_C1IR, qvliAddWeighted_16u32f_C1IMR);
    addWeighted<float>("32f", qvliAddWeighted_32f_C1IR, qvliAddWeighted_32f_C1IMR);
});
