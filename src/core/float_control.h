// The calling thread's floating-point control: the two registers, and guards that set them for a scope.
#pragma once

#include <xmmintrin.h>

#include <cstdint>

namespace qvl {

// MXCSR, the control and status register of float and double arithmetic.

// No traps, rounding to nearest, denormals not flushed.
inline constexpr uint32_t mxcsrDefault = _MM_MASK_MASK;
// All bits but the exception flags.
inline constexpr uint32_t mxcsrControlBits = 0xFFC0;

inline uint32_t mxcsrGet() { return _mm_getcsr(); }
inline void mxcsrLoad(uint32_t value) { _mm_setcsr(value); }

// The three setters return the whole previous register.
inline uint32_t mxcsrSetMasked(uint32_t value, uint32_t mask) {
    const uint32_t previous = mxcsrGet();
    mxcsrLoad((previous & ~mask) | (value & mask));
    return previous;
}
inline uint32_t mxcsrResetDefault() { return mxcsrSetMasked(mxcsrDefault, ~0u); }

// `mode` is a rounding field, or a whole earlier register whose other bits are then added.
inline uint32_t mxcsrSetRounding(uint32_t mode) {
    const uint32_t previous = mxcsrGet();
    if ((previous & _MM_ROUND_MASK) != mode) mxcsrLoad((previous & ~_MM_ROUND_MASK) | mode);
    return previous;
}

// The control and status words of the x87 unit, which computes with long double.

inline constexpr int32_t fpuPrecisionField = 0x300;  // both bits set: 64-bit significands

inline int32_t fpuGetControlWord() {
    uint16_t word;
    asm volatile("fnstcw %0" : "=m"(word));
    return word;
}
inline void fpuLoadControlWord(int32_t value) {
    const auto word = static_cast<uint16_t>(value);
    asm volatile("fldcw %0" : : "m"(word) : "memory");
}

// Returns the previous word.
inline int32_t fpuSetControlWord(int32_t value, int32_t mask) {
    const int32_t previous = fpuGetControlWord();
    fpuLoadControlWord((previous & ~mask) | (value & mask));
    return previous;
}

// Loads the word only if the field has another value.
inline void fpuSetControlField(int32_t value, int32_t mask) {
    const int32_t previous = fpuGetControlWord();
    if ((previous & mask) != value) fpuLoadControlWord((previous & ~mask) | value);
}

inline int32_t fpuGetStatusWord() {
    uint16_t word;
    asm volatile("fnstsw %0" : "=m"(word) : : "memory");
    return word;
}
inline int32_t fpuGetStatusWordAndClear() {
    const int32_t word = fpuGetStatusWord();
    asm volatile("fnclex" : : : "memory");
    return word;
}

// The same two words in an encoding that does not depend on the processor.

inline constexpr int32_t fpuAbstractInexact = 0x01, fpuAbstractUnderflow = 0x02, fpuAbstractOverflow = 0x04;
inline constexpr int32_t fpuAbstractZeroDivide = 0x08, fpuAbstractInvalid = 0x10,
                         fpuAbstractDenormal = 0x80000;
inline constexpr int32_t fpuAbstract53Bits = 0x10000, fpuAbstract24Bits = 0x20000;  // neither: 64 bits
inline constexpr int32_t fpuAbstractRounding = 0x300, fpuAbstractInfinity = 0x40000;

// The exceptions in the order of their x87 bits.
inline constexpr int32_t fpuAbstractExceptions[] = {fpuAbstractInvalid,    fpuAbstractDenormal,
                                                    fpuAbstractZeroDivide, fpuAbstractOverflow,
                                                    fpuAbstractUnderflow,  fpuAbstractInexact};

constexpr int32_t fpuEncodeExceptions(int32_t word) {
    int32_t encoded = 0;
    for (int bit = 0; bit < 6; ++bit) encoded |= word >> bit & 1 ? fpuAbstractExceptions[bit] : 0;
    return encoded;
}
constexpr int32_t fpuEncodeControl(int32_t word) {
    constexpr int32_t precisions[] = {fpuAbstract24Bits, 0, fpuAbstract53Bits, 0};
    const int32_t precision = precisions[(word & fpuPrecisionField) >> 8];
    const int32_t rounding = word >> 2 & fpuAbstractRounding, infinity = word << 6 & fpuAbstractInfinity;
    return fpuEncodeExceptions(word) | precision | rounding | infinity;
}
constexpr int32_t fpuDecodeControl(int32_t encoded) {
    int32_t exceptions = 0;
    for (int bit = 0; bit < 6; ++bit) exceptions |= encoded & fpuAbstractExceptions[bit] ? 1 << bit : 0;
    const int32_t precision = encoded & fpuAbstract24Bits ? 0 : encoded & fpuAbstract53Bits ? 0x200 : 0x300;
    const int32_t rounding = (encoded & fpuAbstractRounding) << 2;
    const int32_t infinity = (encoded & fpuAbstractInfinity) >> 6;
    return exceptions | precision | rounding | infinity;
}

// Returns the new control word.
inline int32_t fpuControlAbstract(int32_t value, int32_t mask) {
    const int32_t merged = (fpuEncodeControl(fpuGetControlWord()) & ~mask) | (value & mask);
    fpuLoadControlWord(fpuDecodeControl(merged));
    return merged;
}
inline int32_t fpuStatusAbstract() { return fpuEncodeExceptions(fpuGetStatusWord()); }
inline int32_t fpuStatusAbstractAndClear() { return fpuEncodeExceptions(fpuGetStatusWordAndClear()); }

// Sets the MXCSR bits in `mask` to `value` until the end of the scope. Then these bits and the exception
// flags in `hiddenFlags` are the caller's again; other flags that were raised in the scope stay raised.
// Loading the register is slow, so it is loaded only where it must change. Such a load also puts back the
// flags in `flagsLostOnLoad`.
//
// Compilers may move float arithmetic across the switch: keep the loop that needs it in a function of its own
// marked [[gnu::noinline]], or use `runGuarded`.
template <uint32_t value, uint32_t mask, uint32_t hiddenFlags = 0, uint32_t flagsLostOnLoad = 0>
class MxcsrGuard {
  public:
    MxcsrGuard() : callers_(mxcsrGet()) {
        if ((callers_ & mask) != value) mxcsrLoad((callers_ & ~mask) | value);
    }
    ~MxcsrGuard() {
        const bool flagsDiffer = hiddenFlags != 0 && ((mxcsrGet() ^ callers_) & hiddenFlags) != 0;
        if ((callers_ & mask) != value || flagsDiffer)
            mxcsrSetMasked(callers_, mask | hiddenFlags | flagsLostOnLoad);
    }
    MxcsrGuard(const MxcsrGuard&) = delete;
    MxcsrGuard& operator=(const MxcsrGuard&) = delete;

  private:
    uint32_t callers_;
};

// Ties go to even.
using RoundToNearest = MxcsrGuard<_MM_ROUND_NEAREST, _MM_ROUND_MASK>;

// The next two serve undistortion and the separable filters, whose callers get their whole register back
// if it has to be loaded.
using RoundTowardZero = MxcsrGuard<_MM_ROUND_TOWARD_ZERO, _MM_ROUND_MASK, 0, _MM_EXCEPT_MASK>;
// Denormal operands neither trap nor show in the caller's flags.
using IgnoreDenormals = MxcsrGuard<_MM_MASK_DENORM, _MM_MASK_DENORM, _MM_EXCEPT_DENORM, _MM_EXCEPT_MASK>;

// Nothing traps, and an invalid operation does not show in the caller's flags.
using NoTraps = MxcsrGuard<_MM_MASK_MASK, _MM_MASK_MASK, _MM_EXCEPT_INVALID>;
using NoTrapsToNearest = MxcsrGuard<_MM_MASK_MASK, _MM_MASK_MASK | _MM_ROUND_MASK, _MM_EXCEPT_INVALID>;

// The default of every control bit. Only "inexact" can show in the caller's flags.
using DefaultFloatControl = MxcsrGuard<mxcsrDefault, mxcsrControlBits, _MM_EXCEPT_MASK & ~_MM_EXCEPT_INEXACT>;

// Gives long double its 64-bit significand until the end of the scope. Windows threads start with 53 bits.
class ExtendedPrecision {
  public:
    ExtendedPrecision() : callers_(fpuGetControlWord()) {
        fpuSetControlField(fpuPrecisionField, fpuPrecisionField);
    }
    ~ExtendedPrecision() { fpuSetControlField(callers_ & fpuPrecisionField, fpuPrecisionField); }
    ExtendedPrecision(const ExtendedPrecision&) = delete;
    ExtendedPrecision& operator=(const ExtendedPrecision&) = delete;

  private:
    int32_t callers_;
};

// The empty assembly is a side effect: without one, the compiler may move the whole call.
template <class Work>
[[gnu::noinline]] auto runUninlined(Work work) {
    asm volatile("");
    return work();
}

// Returns work(), all of whose arithmetic runs under the guard.
template <class Guard, class Work>
auto runGuarded(Work work) {
    const Guard guard;
    return runUninlined(work);
}

}  // namespace qvl
