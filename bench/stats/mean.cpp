#include "measure.h"

using namespace qvl::bench;

template <class T, class Call>
static void meanStdDev(const char* name, int channels, Call function) {
    for (const QvlSize size : {small, large}) {
        measure(name, size, size_t(size.width) * size.height * channels * sizeof(T), [=] {
            return [=, src = Picture<T>(size, channels), mask = Picture<uint8_t>(size)]() mutable {
                double mean, deviation;
                return function(src, mask, size, &mean, &deviation);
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
    meanStdDev<uint8_t>("Mean_StdDev_8u_C1R", 1, PLAIN(qvliMean_StdDev_8u_C1R));
    meanStdDev<uint8_t>("Mean_StdDev_8u_C1MR", 1, MASKED(qvliMean_StdDev_8u_C1MR));
    meanStdDev<uint8_t>("Mean_StdDev_8u_C3CR", 3, CHANNEL(qvliMean_StdDev_8u_C3CR));
    meanStdDev<uint8_t>("Mean_StdDev_8u_C3CMR", 3, MASKED_CHANNEL(qvliMean_StdDev_8u_C3CMR));
    meanStdDev<uint16_t>("Mean_StdDev_16u_C1R", 1, PLAIN(qvliMean_StdDev_16u_C1R));
    meanStdDev<uint16_t>("Mean_StdDev_16u_C1MR", 1, MASKED(qvliMean_StdDev_16u_C1MR));
    meanStdDev<uint16_t>("Mean_StdDev_16u_C3CMR", 3, MASKED_CHANNEL(qvliMean_StdDev_16u_C3CMR));
    meanStdDev<float>("Mean_StdDev_32f_C1R", 1, PLAIN(qvliMean_StdDev_32f_C1R));
    meanStdDev<float>("Mean_StdDev_32f_C1MR", 1, MASKED(qvliMean_StdDev_32f_C1MR));
    meanStdDev<float>("Mean_StdDev_32f_C3CMR", 3, MASKED_CHANNEL(qvliMean_StdDev_32f_C3CMR));
});
