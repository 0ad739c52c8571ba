// Vectors filled, copied and looked up in a table. Elements keep their bits.
#pragma once

#include <type_traits>

#include "core/write_only.h"
#include "vector/elements.h"

namespace qvl {

// The plain loop of every fill, for any address.
template <class T>
void setElements(T value, T* dst, int64_t len) {
    for (int64_t i = 0; i < len; ++i) storeAt(dst + i, value);
}

// Only dst decides T, so vecZero can pass a plain 0 for a uint8_t vector and a value of another
// type converts.
template <class T>
void vecSet(std::type_identity_t<T> value, T* dst, int64_t len) {
    const WriteOnly out(Bytes(len) * sizeof(T));
    // Elements must go to `to`, not to dst, because a streamed row is first made in a block. The
    // index is ignored since all elements are alike.
    out.row(dst, len, [value](int64_t, int64_t count, T* to) { setElements(value, to, count); });
}

template <class T>
void vecZero(T* dst, int64_t len) {
    // Works on bytes, so three floats become twelve zero bytes, each a part of +0.
    vecSet(0, reinterpret_cast<uint8_t*>(dst), len * sizeof(T));
}

template <class T>
void vecCopy(const T* src, T* dst, int64_t len) {
    // Source and destination both count as touched: 1000 floats make 8000 bytes.
    const WriteOnly out(Bytes(len) * (2 * sizeof(T)));
    out.copy(dst, src, len * sizeof(T));
}

// The table has 256 entries.
inline void vecLookup(const uint8_t* src, uint8_t* dst, int64_t len, const uint8_t* table) {
    eachElement(src, dst, len, [table](uint8_t x) { return table[x]; });
}

// When a check fails, dst is left unwritten and the status says why.
template <class T>
QvlStatus vecSetChecked(std::type_identity_t<T> value, T* dst, int64_t len) {
    const Check check = checkVectors(len, dst);
    if (!check.failed()) vecSet(value, dst, len);
    return check.status();
}

template <class T>
QvlStatus vecZeroChecked(T* dst, int64_t len) {
    const Check check = checkVectors(len, dst);
    if (!check.failed()) vecZero(dst, len);
    return check.status();
}

template <class T>
QvlStatus vecCopyChecked(const T* src, T* dst, int64_t len) {
    const Check check = checkVectors(len, src, dst);
    if (!check.failed()) vecCopy(src, dst, len);
    return check.status();
}

}  // namespace qvl
