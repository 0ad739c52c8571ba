/*
 * Checks scalar math functions against tables of expected results, including signed zeros,
 * infinities, NaN and denormals. The tables go through expectValues where one argument is enough,
 * while the angles table feeds both the scalar and the array form of atan2. Other tests watch the
 * floating point state: which MXCSR flags an exponential leaves behind, and whether the x87
 * precision survives a call. Long sweeps, a digest and an identity between neighbouring angles
 * cover inputs that no table could list.
 */
#include "vector/math.h"

#include "support/vector.h"
#include "vector/sin_cos.h"

using namespace qvl;
using namespace qvl::test;
using std::numbers::pi;

namespace {

// Callers name T explicitly, because mathExp and mathSqrt are passed for both float and double and
// the parameter type selects the form.
template <class T>
void expectValues(T (*function)(T), const Cases<T>& cases) {
    for (const auto& [x, y] : cases)
        EXPECT_TRUE(same(y, function(x))) << x << " gave " << std::hexfloat << function(x);
}

// Runs the work with the x87 precision that Windows threads start with, and expects to find it afterwards.
void with53BitPrecision(const std::function<void()>& work) {
    // In the x87 control word 0x200 selects a 53 bit significand. The call returns the word it
    // replaces, which is kept for restoring.
    const int32_t before = fpuSetControlWord(0x200, fpuPrecisionField);
    work();
    // One call does two jobs: it puts the caller's precision back and returns the word that the
    // work left, whose precision field must still be 0x200.
    EXPECT_EQ(0x200, fpuSetControlWord(before, fpuPrecisionField) & fpuPrecisionField);
}

// Operands are floats so that the array test can use the same rows, and angles are doubles so that
// it can round them itself. The sign of a zero x matters: y = 0 gives 0 for x = 0 but pi for x =
// -0.
const struct {
    float y, x;
    double angle;
} angles[] = {{0, 0, 0},
              {0, -0.0f, pi},
              {0, -1, pi},
              {0, 1, 0},
              {1, 0, pi / 2},
              {1, -0.0f, pi / 2},
              {inf, 1, pi / 2},
              {inf, inf, pi / 4},
              {inf, -inf, 3 * pi / 4},
              {3e38f, inf, 0},
              {1, -inf, pi},
              {1, 1, pi / 4},
              {1, -1, 3 * pi / 4},
              {0x1p-140f, 1, 0x1p-140},
              {0x1p-70f, -1, pi},
              {0x1p-149f, 0x1p-149f, pi / 4},
              {notANumber, 1, notANumber},
              {inf, notANumber, notANumber}};

}  // namespace

TEST(Math, AbsSqrtAndClasses) {
    expectValues<double>(mathAbs, {{-0.0, 0}, {-inf, inf}, {2, 2}});
    expectValues<double>(mathSqrt,
                         {{4, 2}, {-0.0, -0.0}, {inf, inf}, {-1, notANumber}, {2, std::numbers::sqrt2}});
    expectValues<float>(mathSqrt, {{4, 2}, {-0.0f, -0.0f}, {-inf, notANumber}});
    EXPECT_TRUE(mathIsNan(notANumber) && !mathIsNan(inf));
    EXPECT_TRUE(mathIsFinite(1e308) && !mathIsFinite(-inf) && !mathIsFinite(notANumber));
}

TEST(Math, Pow2NegIsExact) {
    // The range runs past both ends of float: n = -128 already gives inf, n = 149 gives the
    // smallest denormal, and 2^-150 is a tie that rounds to 0.
    for (int32_t n = -200; n <= 200; ++n)
        EXPECT_EQ(static_cast<float>(std::ldexp(1.0, -n)), mathPow2Neg(n)) << n;
    // INT32_MIN has no positive counterpart in 32 bits, so the exponent can't be formed by plain
    // negation.
    EXPECT_EQ(inf, mathPow2Neg(INT32_MIN));
    EXPECT_EQ(0, mathPow2Neg(INT32_MAX));
}

TEST(Math, FloatExpKeepsItsBits) {
    // The limits sit close to the edges of float: ln(2^128) is about 88.72, so 88.8 overflows, and
    // e^-104 is less than half the smallest denormal, so it becomes 0.
    expectValues<float>(mathExp, {{0, 1},
                                  {0x1p-29f, 1},
                                  {1, 2.7182817f},
                                  {-1, 0.36787945f},
                                  {-87, 1.6458115e-38f},
                                  {-100, 3.8e-44f},
                                  {-104, 0},
                                  {88.8f, inf},
                                  {128, inf},
                                  {-inf, 0},
                                  {inf, inf},
                                  {notANumber, notANumber}});
    // A digest of results that use every entry of the table: the Gaussian filter's taps depend on them.
    uint32_t digest = 0;
    // Inputs run from -97.65625 to just under 97.66 in steps of 1/1024, so denormal and infinite
    // results are included. As 31 is odd, a change in one single result always changes the digest.
    for (int i = -100000; i < 100000; ++i)
        digest = digest * 31 + std::bit_cast<uint32_t>(mathExp(i / 1024.0f));
    EXPECT_EQ(2419762738u, digest);
}

TEST(Math, ExpRaisesOverflowAndUnderflow) {
    // Finite inputs out of range must raise their flag together with inexact, whereas infinite
    // inputs have exact results and raise nothing. Comparing the whole register also shows that
    // the caller's rounding mode and masks come back unchanged.
    constexpr uint32_t overflow = _MM_EXCEPT_OVERFLOW | _MM_EXCEPT_INEXACT,
                       underflow = _MM_EXCEPT_UNDERFLOW | _MM_EXCEPT_INEXACT;
    const struct {
        float x, result;
        uint32_t flags;
    } cases[] = {{200, inf, overflow}, {-200, 0, underflow}, {inf, inf, 0}, {-inf, 0, 0}};
    for (const auto& c : cases) {
        for (const uint32_t mode : roundingModes) {
            const uint32_t callers = noTraps | mode;
            EXPECT_EQ(callers | c.flags, mxcsrAfter(callers, [&] { EXPECT_EQ(c.result, mathExp(c.x)); }));
            // The factor of 10 makes the argument a double and takes it out of double's range too:
            // e^200 is still finite there, but e^2000 is not.
            EXPECT_EQ(callers | c.flags,
                      mxcsrAfter(callers, [&] { EXPECT_EQ(c.result, mathExp(10.0 * c.x)); }));
        }
    }
}

TEST(Math, DoubleExp) {
    with53BitPrecision([] {
        // ln(2^-1075) is about -745.13, so -745 still rounds up to the smallest denormal and -746
        // gives 0. The result for -720 is denormal, which is why fewer digits are enough to
        // identify it.
        expectValues<double>(mathExp, {{0, 1},
                                       {710, inf},
                                       {1024, inf},
                                       {-745, 0x1p-1074},
                                       {-746, 0},
                                       {-inf, 0},
                                       {notANumber, notANumber},
                                       {1.0, 2.718281828459045},
                                       {-0.69, 0.5015760690660556},
                                       {10.5, 36315.502674246636},
                                       {-300.25, 4.009422364622857e-131},
                                       {709.75, 1.7398368732641605e+308},
                                       {-720.0, 2.0322308024e-313}});
    });
}

TEST(Math, SinAndCosOfEverySize) {
    // The sine of the double nearest to pi is the distance between the two, 1.22e-16, not 0. The
    // value near 5.3e255 lies so close to a multiple of pi/2 that its cosine is only about
    // -4.7e-19, so reduction needs many more bits than a double holds.
    const struct {
        double x, sin, cos;
    } cases[] = {{0, 0, 1},
                 {0x1p-1074, 0x1p-1074, 1},
                 {inf, notANumber, notANumber},
                 {notANumber, notANumber, notANumber},
                 {0.5, 0.479425538604203, 0.8775825618903728},
                 {1.0, 0.8414709848078965, 0.5403023058681398},
                 {2.0, 0.9092974268256817, -0.4161468365471424},
                 {3.0, 0.1411200080598672, -0.9899924966004454},
                 {3.141592653589793, 1.2246467991473532e-16, -1.0},
                 {3.5, -0.35078322768961984, -0.9364566872907963},
                 {4.0, -0.7568024953079282, -0.6536436208636119},
                 {5.0, -0.9589242746631385, 0.28366218546322625},
                 {6.0, -0.27941549819892586, 0.960170286650366},
                 {90112.0, -0.9919310313346129, 0.12677866175130226},
                 {1073741823.0, -0.9955341030193974, -0.09440259384870735},
                 {1e+22, -0.8522008497671888, 0.523214785395139},
                 {5.319372648326541e+255, 1.0, -4.687165924254628e-19},
                 {1.7976931348623157e+308, 0.004961954789184062, -0.9999876894265599}};
    with53BitPrecision([&] {
        for (const auto& c : cases) {
            // Sine is odd and cosine even, so each row also gives the expected results for the
            // negated angle.
            expectValues<double>(mathSin, {{c.x, c.sin}, {-c.x, -c.sin}});
            expectValues<double>(mathCos, {{c.x, c.cos}, {-c.x, c.cos}});
        }
    });
}

// Doubling the angle moves the window over 4/pi by one bit, so a wrong bit anywhere breaks this identity.
TEST(Math, SinOfTheDoubledAngle) {
    // Doubling is exact, so no rounding error enters the angle. The bound keeps 2 * x below
    // 1.6e308 and therefore finite.
    for (double x = 0.0123456789; x < 8e307; x *= 2) {
        const SinCos half = mathSinCos(x);
        ASSERT_NEAR(2 * half.sin * half.cos, mathSin(2 * x), 5e-16) << x;
    }
}

TEST(Math, Atan2SpecialValues) {
    for (const auto& c : angles) {
        EXPECT_TRUE(same(c.angle, mathAtan2(c.y, c.x))) << c.y << ", " << c.x;
        // Negating y mirrors the angle, even for zeros: y = -0 with x = -1 must give -pi.
        EXPECT_TRUE(same(-c.angle, mathAtan2(-c.y, c.x))) << -c.y << ", " << c.x;
    }
}

TEST(Math, Atan2ArrayIsRoundedOnceWhateverTheCallerHasSet) {
    Cases<Complex<float>, float> cases;
    for (const auto& c : angles) {
        // The real part carries x and the imaginary part y, so one source element holds both
        // operands.
        cases.push_back({{c.x, c.y}, static_cast<float>(c.angle)});
        cases.push_back({{c.x, -c.y}, static_cast<float>(-c.angle)});
    }
    Random random;
    for (int i = 0; i < 20000; ++i) {
        const float y = random(-32768, 32767), x = random(-32768, 32767);
        cases.push_back({{x, y}, static_cast<float>(std::atan2(double{y}, double{x}))});
    }
    // A flag already raised, truncation or denormals read as zero must not alter results. With the
    // last setting in force, the row with y = 2^-140 would otherwise lose its operand.
    for (const uint32_t callers :
         {noTraps, noTraps | _MM_EXCEPT_OVERFLOW, denormalsAreZero | _MM_ROUND_TOWARD_ZERO}) {
        expectMaps(cases, [&](const Complex<float>* src, float* dst, int64_t n) {
            // The y values are put into dst itself, so the call runs in place and must read each y
            // before overwriting it.
            OddVector<float> x(n);
            for (int64_t i = 0; i < n; ++i) {
                x.set(i, loadAt<Complex<float>>(src + i).re);
                storeAt(dst + i, loadAt<Complex<float>>(src + i).im);
            }
            withMxcsr(
                callers, [&] { EXPECT_EQ(QVL_OK, mathAtan2Array(dst, x.data(), dst, n)); },
                _MM_EXCEPT_INEXACT);
        });
    }
}

TEST(Math, Atan2ArrayTestsTheLengthFirst) {
    float v = 1;
    // A zero length is reported even though a pointer is null as well, which fixes the order of
    // the two checks.
    EXPECT_EQ(QVL_ERR_SIZE, mathAtan2Array(nullptr, &v, &v, 0));
    EXPECT_EQ(QVL_ERR_NULL_PTR, mathAtan2Array(nullptr, &v, &v, 1));
    EXPECT_EQ(QVL_ERR_NULL_PTR, mathAtan2Array(&v, nullptr, &v, 1));
    EXPECT_EQ(QVL_ERR_NULL_PTR, mathAtan2Array(&v, &v, nullptr, 1));
    // The rejected calls above must not have written to their output.
    EXPECT_EQ(1, v);
}
