// Sums of products in a fixed order. A filter passes in product(i), tap i times pixel i, of sixteen, four or one floats,
// so rows and columns share them.
#pragma once

#include <algorithm>
#include <array>

namespace qvl {

// Taps of a number that is known only when the filter runs.
struct AnyTaps {
    const float* taps;
    int count;

    int size() const { return count; }
    float operator[](int i) const { return taps[i]; }
};

// Calls f with the taps: as an array where their number is one of the usual, so that loops over them are unrolled and
// the taps stay in registers.
template <class F>
void withTaps(const float* taps, int count, F f) {
    const auto asArray = [&](auto array) {
        std::copy_n(taps, array.size(), array.begin());
        f(array);
    };
    if (count == 3) {
        asArray(std::array<float, 3>());
    } else if (count == 5) {
        asArray(std::array<float, 5>());
    } else {
        f(AnyTaps{taps, count});
    }
}

// ((p0 + p1) + p2) + ...
template <class Taps, class Product>
inline auto sumInOrder(const Taps& taps, Product product) {
    auto s = product(0);
    for (int i = 1; i < static_cast<int>(taps.size()); ++i) s = s + product(i);
    return s;
}

}  // namespace qvl
