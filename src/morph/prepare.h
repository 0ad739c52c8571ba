// What the size queries and the initialisers of morph.cpp and morph_advanced.cpp share.
#pragma once

#include "morph/sizes.h"
#include "morph/structuring_element.h"

namespace qvl {

// A query and its initialiser refuse the same sizes.
Check checkSizes32(Size roi, Size mask, SpecAndBufferSizes sizes, const auto*... pointers) {
    Check check;
    check.notNull(pointers...);
    check.size(roi);
    check.size(mask);
    // The sizes go out through int32_t pointers, so ones that do not fit are refused here, before
    // either is written.
    check.require(sizes.fit(), QVL_ERR_SIZE);
    return check;
}

// Both sizes are written only after all checks pass, so a refused query leaves the outputs as they
// were.
inline QvlStatus reportSizes32(Size roi, Size mask, SpecAndBufferSizes sizes, int32_t* pSpecSize,
                               int32_t* pBufferSize) {
    const Check check = checkSizes32(roi, mask, sizes, pSpecSize, pBufferSize);
    if (check.failed()) return check.status();
    report(sizes.spec, pSpecSize);
    return report(sizes.buffer, pBufferSize);
}

// Here pBuffer only has to be non-null; nothing is read from it or written to it.
inline QvlStatus initSpec32(Size roi, const uint8_t* pMask, Size mask, SpecAndBufferSizes sizes, void* pSpec,
                            const uint8_t* pBuffer) {
    const Check check = checkSizes32(roi, mask, sizes, pMask, pSpec, pBuffer);
    // After a failed check pMask or pSpec may be null, so neither is touched.
    if (!check.failed()) StructuringElement::store(pSpec, pMask, mask);
    return check.status();
}

// Failures are recorded in the caller's check, which the caller must still query.
inline void checkTypeAndChannels(Check& check, QvlDataType type, int32_t channels) {
    check.require(morphElementBytes(type) != 0, QVL_ERR_DATA_TYPE);
    check.require(channels == 1 || channels == 3 || channels == 4, QVL_ERR_CHANNELS);
}

}  // namespace qvl
