// The codes by which callers name the type of an element.
#pragma once

#include <concepts>
#include <cstdint>

#include "qvlcv/types.h"

namespace qvl {

// The bytes of an element of the four types that most families take; 0 for every other code.
constexpr int elementBytesOf(QvlDataType type) {
    if (type == QVL_8U) return 1;
    if (type == QVL_16U || type == QVL_16S) return 2;
    return type == QVL_32F ? 4 : 0;
}

constexpr bool isCommonType(QvlDataType type) { return elementBytesOf(type) != 0; }

// The code of one of these four types.
template <class T>
constexpr QvlDataType dataTypeOf = [] {
    static_assert(sizeof(T) <= 2 || std::same_as<T, float>);
    if (std::same_as<T, uint8_t>) return QVL_8U;
    if (std::same_as<T, uint16_t>) return QVL_16U;
    return std::same_as<T, int16_t> ? QVL_16S : QVL_32F;
}();

}  // namespace qvl
