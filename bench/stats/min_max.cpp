#include "measure.h"

using namespace qvl::bench;

template <class T, class Call>
static void minMaxIndx(const char* name, int channels, Call function) {
    for (const QvlSize size : {small, large}) {
        measure(name, size, size_t(size.width) * size.height * channels * sizeof(T), [=] {
            return [=, src = Picture<T>(size, channels), mask = Picture<uint8_t>(size)]() mutable {
                float min, max;
                QvlPoint minAt, maxAt;
                return function(src, mask, size, &min, &max, &minAt, &maxAt);
            };
        });
    }
}

#define PLAIN(f) [](auto& a, auto&, QvlSize size, auto... out) { return f(a.data(), a.step(), size, out...); }
#define MASKED(f)                                                             \
    [](auto& a, auto& mask, QvlSize size, auto... out) {                      \
        return f(a.data(), a.step(), mask.data(), mask.step(), size, out...); \
    }
#define CHANNEL(f) \
    [](auto& a, auto&, QvlSize size, auto... out) { return f(a.data(), a.step(), size, 2, out...); }
#define MASKED_CHANNEL(f)                                                        \
    [](auto& a, auto& mask, QvlSize size, auto... out) {                         \
        return f(a.data(), a.step(), mask.data(), mask.step(), size, 2, out...); \
    }

static const bool added = add([] {
    minMaxIndx<uint8_t>("MinMaxIndx_8u_C1R", 1, PLAIN(qvliMinMaxIndx_8u_C1R));
    minMaxIndx<uint8_t>("MinMaxIndx_8u_C1MR", 1, MASKED(qvliMinMaxIndx_8u_C1MR));
    minMaxIndx<uint8_t>("MinMaxIndx_8u_C3CR", 3, CHANNEL(qvliMinMaxIndx_8u_C3CR));
    minMaxIndx<uint8_t>("MinMaxIndx_8u_C3CMR", 3, MASKED_CHANNEL(qvliMinMaxIndx_8u_C3CMR));
    minMaxIndx<uint16_t>("MinMaxIndx_16u_C1R", 1, PLAIN(qvliMinMaxIndx_16u_C1R));
    minMaxIndx<uint16_t>("MinMaxIndx_16u_C1MR", 1, MASKED(qvliMinMaxIndx_16u_C1MR));
    minMaxIndx<uint16_t>("MinMaxIndx_16u_C3CMR", 3, MASKED_CHANNEL(qvliMinMaxIndx_16u_C3CMR));
    minMaxIndx<float>("MinMaxIndx_32f_C1R", 1, PLAIN(qvliMinMaxIndx_32f_C1R));
    minMaxIndx<float>("MinMaxIndx_32f_C1MR", 1, MASKED(qvliMinMaxIndx_32f_C1MR));
    minMaxIndx<float>("MinMaxIndx_32f_C3CMR", 3, MASKED_CHANNEL(qvliMinMaxIndx_32f_C3CMR));
});
