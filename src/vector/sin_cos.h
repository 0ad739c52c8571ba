// Sine and cosine, within one unit in the last place for every double. They are our own because the DLL's run
// time reduces its argument with 66 bits of pi, which leaves five correct digits of sin(pi).
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <numbers>

#include "core/float_control.h"

namespace qvl {

inline constexpr long double quarterOfPi = std::numbers::pi_v<long double> / 4;

// 64 bits of 4/pi. Bit 63 is its units digit; bits are counted from the left.
inline uint64_t bitsOf4OverPi(int firstBit) {
    static constexpr uint64_t words[] = {
        0x0000000000000001, 0x45F306DC9C882A53, 0xF84EAFA3EA69BB81, 0xB6C52B3278872083, 0xFCA2C757BD778AC3,
        0x6E48DC74849BA5C0, 0x0C925DD413A32439, 0xFC3BD63962534E7D, 0xD1046BEA5D768909, 0xD338E04D68BEFC82,
        0x7323AC7306A673E9, 0x3908BF177BF25076, 0x3FF12FFFBC0B301F, 0xDE5E2316B414DA3E, 0xDA6CFD9E4F96136E,
        0x9E8C7ECD3CBFD45A, 0xEA4F758FD7CBE2F6, 0x7A0E73EF14A525D4, 0xD7F6BF623F1ABA10, 0xAC06608DF8F6D757};
    const int word = firstBit / 64, shift = firstBit % 64;
    return shift == 0 ? words[word] : words[word] << shift | words[word + 1] >> (64 - shift);
}

// An angle as (octant rounded up to even) x pi/4 + rest, without its whole turns.
struct ReducedAngle {
    int32_t octant;    // floor(angle x 4/pi) modulo 8
    long double rest;  // -pi/4 .. pi/4
};

// For a finite x of 0 or more, under ExtendedPrecision. The significand is multiplied in integers by the 192
// bits of 4/pi that matter: earlier ones add whole turns, later ones too little.
inline ReducedAngle mathReducePiOver4(double x) {
    if (x < quarterOfPi) return {0, x};
    using Uint128 = unsigned __int128;
    constexpr uint64_t hiddenBit = uint64_t{1} << 52;
    const auto bits = std::bit_cast<uint64_t>(x);
    const Uint128 significand = bits % hiddenBit + hiddenBit;
    const int exponent = static_cast<int>(bits >> 52) - 1075;  // x = significand x 2^exponent

    // The product modulo 2^192 has three bits of octant, then the fraction.
    const int firstBit = 61 + exponent;
    const Uint128 low = significand * bitsOf4OverPi(firstBit + 128);
    const Uint128 high = (significand * bitsOf4OverPi(firstBit) << 64) +
                         significand * bitsOf4OverPi(firstBit + 64) + (low >> 64);
    const auto octant = static_cast<int32_t>(high >> 125);
    const Uint128 fraction = high << 3 | static_cast<uint64_t>(low) >> 61;

    const bool odd = octant % 2 != 0;
    const Uint128 distance = odd ? -fraction : fraction;
    const long double octants =
        static_cast<uint64_t>(distance >> 64) * 0x1p-64L + static_cast<uint64_t>(distance) * 0x1p-128L;
    return {octant, (odd ? -octants : octants) * quarterOfPi};
}

// 1 - r^2 / (n (n + 1)) (1 - r^2 / ((n + 2) (n + 3)) (1 - ...)), the Taylor series of cos r for n = 1 and of
// sin r / r for n = 2.
template <int n>
inline long double sinCosSeries(long double square) {
    if constexpr (n > 18) {
        return 1;
    } else {
        constexpr long double reciprocal = 1.0L / (n * (n + 1));
        return 1 - square * reciprocal * sinCosSeries<n + 2>(square);
    }
}

struct SinCos {
    double sin, cos;
};

inline SinCos mathSinCos(double x) {
    if (!std::isfinite(x)) return {x - x, x - x};
    return runGuarded<ExtendedPrecision>([x] {
        const ReducedAngle angle = mathReducePiOver4(std::fabs(x));
        const long double square = angle.rest * angle.rest;
        SinCos result = {static_cast<double>(angle.rest * sinCosSeries<2>(square)),
                         static_cast<double>(sinCosSeries<1>(square))};
        const int32_t quarterTurns = (angle.octant + 1) / 2;
        if (quarterTurns & 1) result = {result.cos, -result.sin};
        if (quarterTurns & 2) result = {-result.sin, -result.cos};
        if (std::signbit(x)) result.sin = -result.sin;
        return result;
    });
}

inline double mathSin(double x) { return mathSinCos(x).sin; }
inline double mathCos(double x) { return mathSinCos(x).cos; }

}  // namespace qvl
