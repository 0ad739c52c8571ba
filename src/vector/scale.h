// Float vectors multiplied and divided by a constant, in place.
#pragma once

#include "vector/fill.h"

namespace qvl {

// The factor 1 keeps every bit, and the factor 0 gives +0 even for a NaN or an infinity.
inline void vecMulC(float factor, float* srcDst, int64_t len) {
    if (factor == 1) return;
    if (factor == 0) return vecZero(srcDst, len);
    eachElement(srcDst, srcDst, len, [factor](float x) { return x * factor; });
}

inline QvlStatus vecMulCChecked(float factor, float* srcDst, int64_t len) {
    const Check check = checkVectors(len, srcDst);
    if (!check.failed()) vecMulC(factor, srcDst, len);
    return check.status();
}

// Multiplies by the rounded reciprocal, so the last bit may differ from that of the quotient.
inline QvlStatus vecDivC(float divisor, float* srcDst, int64_t len) {
    Check check = checkVectors(len, srcDst);
    check.require(divisor != 0, QVL_ERR_DIV_BY_ZERO);
    if (!check.failed()) vecMulC(1 / divisor, srcDst, len);
    return check.status();
}

}  // namespace qvl
