// Unaligned loads and stores. Specs, states and work buffers start at whatever address the caller chooses.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace qvl {

template <class T>
T loadAt(const void* p) {
    T value;
    std::memcpy(&value, p, sizeof value);
    return value;
}

template <class T>
void storeAt(void* p, const T& value) {
    std::memcpy(p, &value, sizeof value);
}

// How many bytes to skip from p on to reach a multiple of `alignment`, which is a power of two.
inline size_t bytesToAlign(const void* p, size_t alignment) {
    return -reinterpret_cast<uintptr_t>(p) % alignment;
}

// An array of values at any address.
template <class T>
struct ArrayAt {
    const void* start;

    T operator[](ptrdiff_t i) const {
        return loadAt<T>(static_cast<const std::byte*>(start) + i * sizeof(T));
    }
};

}  // namespace qvl
