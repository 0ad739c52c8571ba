// The calling thread's floating-point control.
#pragma once

#include <xmmintrin.h>

namespace qvl {

// Rounds to nearest, ties to even, until the end of the scope, whatever the caller has set; then every
// control bit is the caller's again. Compilers may move float arithmetic across the switch: keep the loop
// that needs it in a function of its own marked [[gnu::noinline]].
class RoundToNearest {
  public:
    RoundToNearest() : callers_(_mm_getcsr()) {
        if (callers_ & _MM_ROUND_MASK) _mm_setcsr(callers_ & ~_MM_ROUND_MASK);
    }
    ~RoundToNearest() {
        if (callers_ & _MM_ROUND_MASK) _mm_setcsr(callers_);
    }
    RoundToNearest(const RoundToNearest&) = delete;
    RoundToNearest& operator=(const RoundToNearest&) = delete;

  private:
    unsigned callers_;
};

// Keeps denormal operands from trapping until the end of the scope, and from showing in the caller's flags
// after it.
class IgnoreDenormals {
  public:
    IgnoreDenormals() : callers_(_mm_getcsr()) {
        if (!(callers_ & _MM_MASK_DENORM)) _mm_setcsr(callers_ | _MM_MASK_DENORM);
    }
    ~IgnoreDenormals() {
        if ((_mm_getcsr() ^ callers_) & (_MM_MASK_DENORM | _MM_EXCEPT_DENORM)) _mm_setcsr(callers_);
    }
    IgnoreDenormals(const IgnoreDenormals&) = delete;
    IgnoreDenormals& operator=(const IgnoreDenormals&) = delete;

  private:
    unsigned callers_;
};

}  // namespace qvl
