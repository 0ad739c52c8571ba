// For the tests of vector operations: vectors at odd addresses, and the caller's floating-point settings.
#pragma once

#include <xmmintrin.h>

#include <cmath>
#include <functional>
#include <limits>
#include <type_traits>
#include <utility>

#include "core/unaligned.h"
#include "support/image.h"
#include "vector/elements.h"

namespace qvl::test {

// Whether two values have the same bits, so that +0 and -0 differ. Any two NaNs count as the same.
template <class T>
bool same(T a, T b) {
    if constexpr (std::is_floating_point_v<T>) {
        if (std::isnan(a) && std::isnan(b)) return true;
    }
    return std::memcmp(&a, &b, sizeof a) == 0;
}
template <class T>
bool same(Complex<T> a, Complex<T> b) {
    return same(a.re, b.re) && same(a.im, b.im);
}

// Elements between guards, at an odd address.
template <class T>
class OddVector {
  public:
    explicit OddVector(int64_t len) : memory_(len * sizeof(T), 1) {}
    OddVector(const std::vector<T>& values) : OddVector(static_cast<int64_t>(values.size())) {
        std::memcpy(memory_.data(), values.data(), values.size() * sizeof(T));
    }

    T* data() { return reinterpret_cast<T*>(memory_.data()); }
    T operator[](int64_t i) { return loadAt<T>(data() + i); }
    void set(int64_t i, T value) { storeAt(data() + i, value); }

  private:
    Guarded memory_;
};

template <class From, class To = From>
using Cases = std::vector<std::pair<From, To>>;

// Expects operation(src, dst, len) to turn the first of each pair into the second, at lengths that put every
// case into SIMD loops and into their tails, and in place too where the types agree.
template <class From, class To = From>
void expectMaps(const Cases<From, To>& cases,
                const std::type_identity_t<std::function<void(const From*, To*, int64_t)>>& operation) {
    const auto count = static_cast<int64_t>(cases.size());
    for (int64_t len = 1; len <= count + 40; len = len == 40 ? count + 40 : len + 1) {
        OddVector<From> src(len);
        OddVector<To> dst(len);
        for (int64_t i = 0; i < len; ++i) src.set(i, cases[i % count].first);
        operation(src.data(), dst.data(), len);
        if constexpr (std::is_same_v<From, To>) operation(src.data(), src.data(), len);
        for (int64_t i = 0; i < len; ++i) {
            ASSERT_TRUE(same(cases[i % count].second, dst[i]))
                << "case " << i % count << " at length " << len << ": "
                << testing::PrintToString(cases[i % count]) << " gave " << testing::PrintToString(dst[i]);
            if constexpr (std::is_same_v<From, To>) {
                ASSERT_TRUE(same(dst[i], src[i])) << "in place, case " << i % count << " at length " << len;
            }
        }
    }
}

// Runs the work with this MXCSR and returns what it leaves there.
inline uint32_t mxcsrAfter(uint32_t callers, const std::function<void()>& work) {
    const uint32_t before = _mm_getcsr();
    _mm_setcsr(callers);
    work();
    const uint32_t after = _mm_getcsr();
    _mm_setcsr(before);
    return after;
}

// Runs the work with this MXCSR and expects to find it unchanged afterwards, except that the exception flags
// in `mayRaise` may have been raised.
inline void withMxcsr(uint32_t callers, const std::function<void()>& work,
                      uint32_t mayRaise = _MM_EXCEPT_MASK & ~_MM_EXCEPT_INVALID) {
    EXPECT_EQ(callers, mxcsrAfter(callers, work) & (callers | ~mayRaise));
}

inline constexpr uint32_t noTraps = _MM_MASK_MASK, denormalsAreZero = 0x8040;
inline constexpr uint32_t roundingModes[] = {_MM_ROUND_NEAREST, _MM_ROUND_DOWN, _MM_ROUND_UP,
                                             _MM_ROUND_TOWARD_ZERO};
inline constexpr float inf = std::numeric_limits<float>::infinity(),
                       notANumber = std::numeric_limits<float>::quiet_NaN();

}  // namespace qvl::test
