// One number scaled by a power of two, rounded and saturated. A scale factor s means "times 2^-s", and any
// int32 is one. Nothing here depends on the caller's rounding mode.
#pragma once

#include <algorithm>
#include <bit>
#include <concepts>
#include <cstdint>
#include <limits>

namespace qvl {

enum class Rounding { towardZero, tiesToEven, tiesAway };

// An integer held within the range of To.
template <std::integral To, std::integral From>
constexpr To saturated(From value) {
    static_assert(sizeof(To) <= 4);
    using Limits = std::numeric_limits<From>;
    constexpr From low = std::max<__int128>(std::numeric_limits<To>::min(), Limits::min());
    constexpr From high = std::min<__int128>(std::numeric_limits<To>::max(), Limits::max());
    return static_cast<To>(value < low ? low : value > high ? high : value);
}

// value x 2^-scaleFactor, rounded and saturated.
template <std::integral To, Rounding rounding = Rounding::tiesToEven>
constexpr To scaleSaturated(int64_t value, int32_t scaleFactor) {
    if (scaleFactor <= 0) {
        // 32 doublings saturate every value but 0.
        const int doublings = -std::max(scaleFactor, -32);
        return saturated<To>(saturated<int32_t>(value) * (int64_t{1} << doublings));
    }
    if (scaleFactor > 64) return 0;
    const uint64_t magnitude = value < 0 ? -static_cast<uint64_t>(value) : value;
    const uint64_t halves = magnitude >> (scaleFactor - 1);
    const bool exact = halves << (scaleFactor - 1) == magnitude;
    int64_t whole = halves / 2;
    if (rounding == Rounding::tiesAway) whole += halves & 1;
    if (rounding == Rounding::tiesToEven) whole += halves & 1 & (exact ? whole : 1);
    return saturated<To>(value < 0 ? -whole : whole);
}

// A number that is no NaN, rounded and saturated. It looks at the exact fraction: adding one half would round
// the number just below one half up.
template <std::integral To, Rounding rounding = Rounding::tiesToEven>
constexpr To roundSaturated(double value) {
    static_assert(std::numeric_limits<To>::max() <= std::numeric_limits<int32_t>::max());
    constexpr double low = std::numeric_limits<To>::min(), high = std::numeric_limits<To>::max();
    value = value > low ? value : low;
    value = value < high ? value : high;
    const auto whole = static_cast<int32_t>(value);
    if (rounding == Rounding::towardZero) return static_cast<To>(whole);
    const double fraction = value - whole;
    const bool tieMoves = rounding == Rounding::tiesAway || whole % 2 != 0;
    const bool up = tieMoves ? fraction >= 0.5 : fraction > 0.5;
    const bool down = tieMoves ? fraction <= -0.5 : fraction < -0.5;
    return static_cast<To>(whole + up - down);
}

// 2^exponent, for the exponents -1022 .. 1023.
constexpr double powerOfTwo(int32_t exponent) {
    return std::bit_cast<double>(static_cast<uint64_t>(exponent + 1023) << 52);
}

// Multiplies by 2^-scaleFactor, exactly wherever the product neither saturates an integer nor rounds to 0.
// That power need not be a double, so it is applied in two steps.
class ScaleFactor {
  public:
    explicit constexpr ScaleFactor(int32_t scaleFactor) {
        const int32_t exponent = -std::clamp(scaleFactor, -decisive, decisive);
        first_ = powerOfTwo(exponent / 2);
        second_ = powerOfTwo(exponent - exponent / 2);
    }
    constexpr double operator()(double value) const { return value * first_ * second_; }

  private:
    // From here on every finite double but 0 ends as 0 or saturated.
    static constexpr int32_t decisive = 1200;
    double first_, second_;
};

}  // namespace qvl
