/*
 * Times the update of a float picture of times from an 8-bit picture of moves; the times carry
 * over from call to call.
 */
#include "measure.h"

using namespace qvl::bench;

static const bool added = add([] {
    for (const QvlSize size : {small, large}) {
        measure("UpdateMotionHistory_8u32f_C1IR", size, [=] {
            return [=, moves = Picture<uint8_t>(size), times = Picture<float>(size)]() mutable {
                return qvliUpdateMotionHistory_8u32f_C1IR(moves.data(), moves.step(), times.data(),
                                                          times.step(), size, 200, 100);
            };
        });
    }
});
