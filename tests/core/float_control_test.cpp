/*
 * Checks the reading, setting and translating of the x87 and SSE control registers, and the guards
 * that change them for a scope. The fixture loads known values before a test and puts the old ones
 * back after it. Helpers run a guard around code that raises exception flags and compare MXCSR
 * inside the scope and after it.
 */
#include "core/float_control.h"

#include <gtest/gtest.h>

using namespace qvl;

namespace {

// Every test starts from known registers and leaves them as it found them.
class FloatControl : public testing::Test {
    void SetUp() override {
        fpuGetStatusWordAndClear();
        fpuLoadControlWord(0x027F);
        mxcsrLoad(mxcsrDefault);
    }
    void TearDown() override {
        fpuLoadControlWord(controlWord_);
        mxcsrLoad(mxcsr_);
    }

    // These initialisers run at construction, before SetUp loads its own values, so they hold what
    // TearDown has to restore.
    int32_t controlWord_ = fpuGetControlWord();
    uint32_t mxcsr_ = mxcsrGet();
};

template <class Guard>
void expectGuard(uint32_t callers, uint32_t inside, uint32_t hiddenFlags = 0) {
    mxcsrLoad(callers);
    // The setter returns the old register, so seen is what the guard made of it before hiddenFlags
    // were raised. The guard must then drop these flags, or the register would differ from
    // callers.
    const uint32_t seen = runGuarded<Guard>([=] { return mxcsrSetMasked(hiddenFlags, hiddenFlags); });
    EXPECT_EQ(callers, mxcsrResetDefault());
    EXPECT_EQ(inside, seen);
}

// The flags that remain when the scope of a guard has raised them all.
template <class Guard>
uint32_t flagsLeft(uint32_t callers) {
    mxcsrLoad(callers);
    runGuarded<Guard>([] { mxcsrSetMasked(_MM_EXCEPT_MASK, _MM_EXCEPT_MASK); });
    // The callers have no flag raised, so the bits that differ are the flags left.
    return mxcsrResetDefault() ^ callers;
}

}  // namespace

TEST_F(FloatControl, SetsFieldsOfMxcsr) {
    EXPECT_EQ(0x1F80u, mxcsrSetRounding(0x6000));
    EXPECT_EQ(0x7F80u, mxcsrSetMasked(0xFFFF, 0x8020));
    // The argument is not cut to the rounding field: 0xFFA0 without 0x6000 is 0x9FA0, and 0x1F81
    // on top of it gives 0x9FA1.
    EXPECT_EQ(0xFFA0u, mxcsrSetRounding(0x1F81));
    EXPECT_EQ(0x9FA1u, mxcsrResetDefault());
    EXPECT_EQ(0x1F80u, mxcsrGet());
}

TEST_F(FloatControl, SetsFieldsOfTheControlWord) {
    EXPECT_EQ(0x027F, fpuSetControlWord(0xF00, 0x300));
    EXPECT_EQ(0x037F, fpuGetControlWord());
    fpuSetControlField(0x400, 0xC00);
    EXPECT_EQ(0x077F, fpuGetControlWord());
}

TEST_F(FloatControl, EncodesTheControlWord) {
    // Extended precision, 0x300, encodes as 0, so the other fields are shown on top of it, one at
    // a time.
    const struct {
        int32_t word, encoded;
    } cases[] = {{0x0300, 0},       {0x0301, 0x10},  {0x0302, 0x80000}, {0x0304, 0x08},
                 {0x0308, 0x04},    {0x0310, 0x02},  {0x0320, 0x01},    {0x0200, 0x10000},
                 {0x0000, 0x20000}, {0x0700, 0x100}, {0x0B00, 0x200},   {0x1300, 0x40000}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.encoded, fpuEncodeControl(c.word));
        EXPECT_EQ(c.word, fpuDecodeControl(c.encoded));
    }
    // The word 0x027F encodes as 0x9001F. Replacing the bits of 0x30300 by 0x30100 gives 0xB011F,
    // which rounds down and decodes to precision bits of 0.
    EXPECT_EQ(0xB011F, fpuControlAbstract(0x30100, 0x30300));
    EXPECT_EQ(0x043F, fpuGetControlWord() & 0x1F3F);
}

TEST_F(FloatControl, ReadsAndClearsTheStatusWord) {
    // volatile keeps the division for run time, and long double puts it on the x87 unit.
    volatile long double zero = 0;
    zero = 1 / zero;
    EXPECT_EQ(4, fpuGetStatusWord() & 0x3F);
    EXPECT_EQ(fpuAbstractZeroDivide, fpuStatusAbstract());
    EXPECT_EQ(fpuAbstractZeroDivide, fpuStatusAbstractAndClear());
    EXPECT_EQ(0, fpuStatusAbstract());
}

TEST_F(FloatControl, GuardsSetTheirBitsAndGiveBackTheCallers) {
    // This caller rounds upward, flushes denormals, traps everything and has seen an overflow.
    constexpr uint32_t callers = 0xC048;
    expectGuard<RoundToNearest>(callers, 0x8048);
    expectGuard<RoundTowardZero>(callers, 0xE048);
    expectGuard<IgnoreDenormals>(callers, 0xC148, _MM_EXCEPT_DENORM);
    expectGuard<NoTraps>(callers, 0xDFC8, _MM_EXCEPT_INVALID);
    expectGuard<NoTrapsToNearest>(callers, 0x9FC8, _MM_EXCEPT_INVALID);
    expectGuard<DefaultFloatControl>(callers, 0x1F88, _MM_EXCEPT_UNDERFLOW);
    expectGuard<NoTraps>(mxcsrDefault, mxcsrDefault, _MM_EXCEPT_INVALID);

    EXPECT_EQ(0x037F, runGuarded<ExtendedPrecision>(fpuGetControlWord));
    EXPECT_EQ(0x027F, fpuGetControlWord());
}

TEST_F(FloatControl, FlagsStayRaisedUnlessTheGuardHidesThem) {
    constexpr uint32_t all = _MM_EXCEPT_MASK;
    for (const uint32_t callers : {mxcsrDefault, uint32_t{_MM_ROUND_UP}}) {
        EXPECT_EQ(all, flagsLeft<RoundToNearest>(callers));
        EXPECT_EQ(all & ~_MM_EXCEPT_INVALID, flagsLeft<NoTraps>(callers));
        EXPECT_EQ(all & ~_MM_EXCEPT_INVALID, flagsLeft<NoTrapsToNearest>(callers));
        EXPECT_EQ(uint32_t{_MM_EXCEPT_INEXACT}, flagsLeft<DefaultFloatControl>(callers));
        EXPECT_EQ(0u, flagsLeft<RoundTowardZero>(callers));
        EXPECT_EQ(0u, flagsLeft<IgnoreDenormals>(callers));
    }
}

TEST(RoundToNearest, HoldsForItsScopeAndGivesBackEveryBitButInexact) {
    const unsigned before = _mm_getcsr();
    const unsigned callers = before | _MM_ROUND_UP | 0x8040;  // and denormals are zero
    _mm_setcsr(callers);
    int inside = 0;
    {
        const RoundToNearest guard;
        inside = _mm_cvtss_si32(_mm_set_ss(2.1f));
    }
    // Read only after the guard has gone, and restored before the checks so that they run with the
    // usual rounding.
    const unsigned after = _mm_getcsr();
    _mm_setcsr(before);
    EXPECT_EQ(2, inside);
    EXPECT_EQ(callers | _MM_EXCEPT_INEXACT, after | _MM_EXCEPT_INEXACT);
}
