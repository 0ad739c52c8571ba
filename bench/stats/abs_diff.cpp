/*
 * Times the absolute difference of two pictures for three pixel types at two sizes, with inputs
 * and result allocated once per measurement so that the repeated part is the call alone.
 */
#include "measure.h"

using namespace qvl::bench;

template <class T, class Call>
static void absDiff(const char* name, Call function) {
    for (const QvlSize size : {small, large}) {
        measure(name, size, [=] {
            return [=, a = Picture<T>(size), b = Picture<T>(size), dst = Picture<T>(size)]() mutable {
                return function(a.data(), a.step(), b.data(), b.step(), dst.data(), dst.step(), size);
            };
        });
    }
}

static const bool added = add([] {
    absDiff<uint8_t>("AbsDiff_8u_C1R", qvliAbsDiff_8u_C1R);
    absDiff<uint16_t>("AbsDiff_16u_C1R", qvliAbsDiff_16u_C1R);
    absDiff<float>("AbsDiff_32f_C1R", qvliAbsDiff_32f_C1R);
});
