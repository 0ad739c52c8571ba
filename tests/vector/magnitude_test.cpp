/*
 * Checks the lengths of vectors given as complex elements or as two separate arrays of parts.
 * Scaled 16-bit results are compared with an exact integer search, and the 32-bit and
 * floating-point ones with chosen cases. The integer tests change the caller's rounding mode to
 * show that it has no effect on the result.
 */
#include "vector/magnitude.h"

#include "support/vector.h"

using namespace qvl;
using namespace qvl::test;

namespace {

// In integers: the smallest r that the scaled length does not round beyond.
int16_t exactMagnitude(int64_t x, int64_t y, int32_t scaleFactor) {
    // Both sides of the comparison are squared and multiplied by 2^34 to avoid fractions: the
    // length / 2^scaleFactor against r + 1/2 becomes this against (2r + 1)^2 * 2^32. The shift
    // must not be negative, so scaleFactor can be 17 at most.
    const __int128 square = static_cast<__int128>(x * x + y * y) << (34 - 2 * scaleFactor);
    int64_t low = 0, high = 32767;
    while (low < high) {
        const int64_t r = (low + high) / 2;
        const __int128 tie = static_cast<__int128>((2 * r + 1) * (2 * r + 1)) << 32;
        // On a tie an even r is kept and an odd one moves up. For (3, 0) with scale factor 1 the
        // length is 1.5: at r = 1 both sides are 9 * 2^32, so the answer is 2. 32767 is never
        // tested itself, so longer lengths end there.
        if (square < tie || (square == tie && r % 2 == 0)) {
            high = r;
        } else {
            low = r + 1;
        }
    }
    return static_cast<int16_t>(low);
}

// Runs an operation on two vectors over the parts of complex elements.
template <class T, class Operation>
void onParts(const Complex<T>* src, int64_t len, Operation operation) {
    // The parts are copied into vectors of their own at odd addresses, so this form is tested
    // unaligned too.
    OddVector<T> x(len), y(len);
    for (int64_t i = 0; i < len; ++i) {
        x.set(i, loadAt<Complex<T>>(src + i).re);
        y.set(i, loadAt<Complex<T>>(src + i).im);
    }
    operation(x.data(), y.data());
}

}  // namespace

TEST(Magnitude, Of16BitPairsIsExactInEveryRoundingMode) {
    using Z = Complex<int16_t>;
    std::vector<Z> pairs = {{0, 0},       {1, 0},           {3, 0},      {3, 4},
                            {1635, 1545}, {-32768, -32768}, {-32768, 0}, {32767, 32767}};
    Random random;
    for (int i = 0; i < 1000; ++i) {
        // The range shrinks from 32767 to 15 over twelve rounds, so short vectors occur as well as
        // long ones.
        const int64_t most = 32767 >> i % 12;
        pairs.push_back(
            {static_cast<int16_t>(random(-most, most)), static_cast<int16_t>(random(-most, most))});
    }
    // The sums of squares m^2 + m and m^2 + m + 1 lie just on either side of a tie.
    for (int16_t k = 1; k <= 181; ++k) {
        // With m = k^2 the sum is m^2 + m, just below the tie at m^2 + m + 1/4; with m = k^2 - 1
        // the next pair gives m^2 + m + 1. For k = 2, (4, 2) has length 4.47 and (3, 2) has 3.61,
        // so both give 4. k stops at 181 because 182^2 exceeds int16_t.
        pairs.push_back({static_cast<int16_t>(k * k), k});
        pairs.push_back({static_cast<int16_t>(k * k - 1), k});
    }
    for (const int32_t scaleFactor : {0, 1, 3, 15, -1, -14}) {
        SCOPED_TRACE(scaleFactor);
        Cases<Z, int16_t> cases;
        for (const Z z : pairs) cases.emplace_back(z, exactMagnitude(z.re, z.im, scaleFactor));
        for (const uint32_t mode : roundingModes) {
            withMxcsr(noTraps | mode, [&] {
                expectMaps(cases, [&](const Z* src, int16_t* dst, int64_t n) {
                    vecMagnitude(src, dst, n, scaleFactor);
                });
                expectMaps(cases, [&](const Z* src, int16_t* dst, int64_t n) {
                    onParts(src, n, [&](int16_t* x, int16_t* y) { vecMagnitude(x, y, dst, n, scaleFactor); });
                });
            });
        }
    }
}

TEST(Magnitude, Of32BitPairsRoundsToNearest) {
    using Z = Complex<int32_t>;
    const auto expect = [](int32_t scaleFactor, const Cases<Z, int32_t>& cases) {
        expectMaps(cases, [&](const Z* src, int32_t* dst, int64_t n) {
            // The caller truncates, yet (2, 2) with its length of 2.83 must give 3.
            withMxcsr(noTraps | _MM_ROUND_TOWARD_ZERO, [&] { vecMagnitude(src, dst, n, scaleFactor); });
        });
    };
    expect(0, {{{3, 4}, 5}, {{2, 2}, 3}, {{INT32_MIN, INT32_MIN}, INT32_MAX}});
    // The root is just below 9001^2 + 1/2. Rounded to the nearest double it is that tie.
    expect(0, {{{9001 * 9001, 9001}, 9001 * 9001 + 1}});
    // 0.5 and 1.5 are ties and go to the even 0 and 2. The last length exceeds INT32_MAX before
    // scaling but fits once halved, so saturation must come after the scaling.
    expect(1, {{{1, 0}, 0}, {{3, 0}, 2}, {{INT32_MIN, INT32_MIN}, 1518500250}});
    expect(INT32_MIN, {{{0, 0}, 0}, {{0, -1}, INT32_MAX}});
}

TEST(Magnitude, AsFloatsIsNotRescaled) {
    const auto magnitudes = [](const auto* src, float* dst, int64_t n) { vecMagnitude(src, dst, n); };
    expectMaps<Complex<int16_t>, float>({{{0, 0}, 0}, {{3, -4}, 5}, {{-32768, -32768}, 46340.95f}},
                                        magnitudes);
    // The squares are formed in float itself: 2^64 squared overflows to infinity although the
    // length would fit, while 2^-70 squared is a denormal that is still exact. In double, 1e-200
    // squared underflows to 0.
    expectMaps<Complex<float>, float>({{{-0.0f, 0}, 0},
                                       {{3, 4}, 5},
                                       {{0x1p-70f, 0}, 0x1p-70f},
                                       {{0x1p64f, 0}, inf},
                                       {{1, notANumber}, notANumber}},
                                      magnitudes);
    expectMaps<Complex<double>, double>(
        {{{3, 4}, 5}, {{1e200, 1e200}, inf}, {{1e-200, 0}, 0}, {{notANumber, 0}, notANumber}},
        [](const Complex<double>* src, double* dst, int64_t n) {
            onParts(src, n, [&](double* x, double* y) { vecMagnitude(x, y, dst, n); });
        });
}
