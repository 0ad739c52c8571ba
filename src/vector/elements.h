// The loop of the vector operations. A vector is `len` elements side by side, at any address.
#pragma once

#include <cstdint>

#include "core/check.h"
#include "core/unaligned.h"

namespace qvl {

template <class T>
struct Complex {
    T re, im;
};

// dst[i] = rule(src[i]). The destination is the source itself or lies apart from it. The loop vectorises
// where the rule has no branches but choices between values.
template <class From, class To, class Rule>
inline void eachElement(const From* src, To* dst, int64_t len, Rule rule) {
#pragma GCC ivdep
    for (int64_t i = 0; i < len; ++i) storeAt<To>(dst + i, rule(loadAt<From>(src + i)));
}

// dst[i] = rule(a[i], b[i]), likewise.
template <class A, class B, class To, class Rule>
inline void eachElement(const A* a, const B* b, To* dst, int64_t len, Rule rule) {
#pragma GCC ivdep
    for (int64_t i = 0; i < len; ++i) storeAt<To>(dst + i, rule(loadAt<A>(a + i), loadAt<B>(b + i)));
}

// The checks of the operations named ...Checked: the pointers, then the length. The others check nothing.
constexpr Check checkVectors(int64_t len, const auto*... pointers) {
    Check check;
    check.notNull(pointers...);
    check.require(len >= 1, QVL_ERR_SIZE);
    return check;
}

}  // namespace qvl
