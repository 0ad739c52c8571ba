// Times functions that measure one image, in any form.
#pragma once

#include <tuple>

#include "measure.h"

namespace qvl::bench {

// The four forms of call are told apart by the signature of f alone. R is deduced from f and from
// the results, so the two must agree exactly. The mask is unnamed here but still taken, so that
// statistic can pass the same arguments to every form.
template <class T, class... R>
QvlStatus call(QvlStatus (*f)(const T*, int32_t, QvlSize, R*...), Picture<T>& src, Picture<uint8_t>&,
               R&... results) {
    return f(src.data(), src.step(), src.size, &results...);
}
// The number after the size selects the channel; 2 goes with pictures of three channels.
template <class T, class... R>
QvlStatus call(QvlStatus (*f)(const T*, int32_t, QvlSize, int32_t, R*...), Picture<T>& src, Picture<uint8_t>&,
               R&... results) {
    return f(src.data(), src.step(), src.size, 2, &results...);
}
// f gets one size for both pictures, so the mask must be as large as src.
template <class T, class... R>
QvlStatus call(QvlStatus (*f)(const T*, int32_t, const uint8_t*, int32_t, QvlSize, R*...), Picture<T>& src,
               Picture<uint8_t>& mask, R&... results) {
    return f(src.data(), src.step(), mask.data(), mask.step(), src.size, &results...);
}
template <class T, class... R>
QvlStatus call(QvlStatus (*f)(const T*, int32_t, const uint8_t*, int32_t, QvlSize, int32_t, R*...),
               Picture<T>& src, Picture<uint8_t>& mask, R&... results) {
    return f(src.data(), src.step(), mask.data(), mask.step(), src.size, 2, &results...);
}

// Results: the types that the function writes.
template <class T, class... Results, class Function>
void statistic(const char* name, int channels, Function* function) {
    // Callers name T and the results; Function stands after the pack and is deduced from the
    // argument.
    for (const QvlSize size : {small, large}) {
        measure(name, size, [=] {
            return [=, src = Picture<T>(size, channels), mask = Picture<uint8_t>(size),
                    results = std::tuple<Results...>()]() mutable {
                // apply hands out references into the tuple, so the function writes to results
                // that live as long as the lambda.
                return std::apply([&](auto&... r) { return call(function, src, mask, r...); }, results);
            };
        });
    }
}

}  // namespace qvl::bench
