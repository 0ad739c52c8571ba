/*
 * Times integral images, upright and tilted, alone or together with the integral of squares.
 * margin says how many rows and columns the result has beyond the source: 1 for the upright forms
 * and 2 for the tilted ones. integral learns its types from the function pointer, whereas
 * sqrIntegral has to be told them.
 */
#include "measure.h"

using namespace qvl::bench;

// The widths 637 and 31 are odd, so a loop that takes pixels by twos or fours has some left over.
static constexpr QvlSize sizes[] = {small, {637, 480}, {31, 31}, large};

// A source of 637 x 480 with margin 1 gets a result of 638 x 481.
template <class Sum>
static Picture<Sum> integralFor(QvlSize size, int margin) {
    return Picture<Sum>({size.width + margin, size.height + margin});
}

// Start gathers whatever parameters follow the size, and Start{}... passes a zero for each, so
// functions with different numbers of start values fit.
template <class T, class Sum, class... Start>
static void integral(const char* name, int margin,
                     QvlStatus (*function)(const T*, int32_t, Sum*, int32_t, QvlSize, Start...)) {
    for (const QvlSize size : sizes) {
        measure(name, size, [=] {
            return [=, src = Picture<T>(size), dst = integralFor<Sum>(size, margin)]() mutable {
                return function(src.data(), src.step(), dst.data(), dst.step(), size, Start{}...);
            };
        });
    }
}

// Here the two zeros at the end are written out, so each function must take exactly two values
// after the size.
template <class Sum, class Sqr, class Call>
static void sqrIntegral(const char* name, int margin, Call function) {
    for (const QvlSize size : sizes) {
        measure(name, size, [=] {
            return [=, src = Picture<uint8_t>(size), dst = integralFor<Sum>(size, margin),
                    sqr = integralFor<Sqr>(size, margin)]() mutable {
                return function(src.data(), src.step(), dst.data(), dst.step(), sqr.data(), sqr.step(), size,
                                0, 0);
            };
        });
    }
}

static const bool added = add([] {
    integral("Integral_8u32s_C1R", 1, qvliIntegral_8u32s_C1R);
    integral("Integral_8u32f_C1R", 1, qvliIntegral_8u32f_C1R);
    integral("Integral_32f_C1R", 1, qvliIntegral_32f_C1R);
    integral("TiltedIntegral_8u32s_C1R", 2, qvliTiltedIntegral_8u32s_C1R);
    integral("TiltedIntegral_8u32f_C1R", 2, qvliTiltedIntegral_8u32f_C1R);
    sqrIntegral<int32_t, int32_t>("SqrIntegral_8u32s_C1R", 1, qvliSqrIntegral_8u32s_C1R);
    sqrIntegral<int32_t, double>("SqrIntegral_8u32s64f_C1R", 1, qvliSqrIntegral_8u32s64f_C1R);
    sqrIntegral<int32_t, int32_t>("TiltedSqrIntegral_8u32s_C1R", 2, qvliTiltedSqrIntegral_8u32s_C1R);
    sqrIntegral<int32_t, double>("TiltedSqrIntegral_8u32s64f_C1R", 2, qvliTiltedSqrIntegral_8u32s64f_C1R);
});
