// Arithmetic on the elements of integral images.
#pragma once

#include <concepts>
#include <cstdint>
#include <type_traits>

namespace qvl {

// The type in which elements of type T are added. Integer integrals wrap on purpose, which only unsigned
// types may do.
template <class T>
using Wrapping = std::conditional_t<std::same_as<T, int32_t>, uint32_t, T>;

}  // namespace qvl
