// The caller's work buffer, divided into aligned arrays.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/bytes.h"
#include "core/unaligned.h"

namespace qvl {

// Write a buffer's layout once, as a function that takes its arrays from a WorkBuffer. With the caller's
// buffer, which may start at any address, that function places them; with none, it counts their bytes.
class WorkBuffer {
  public:
    static constexpr int64_t alignment = 16;

    constexpr WorkBuffer() = default;
    explicit WorkBuffer(void* buffer)
        : start_(static_cast<std::byte*>(buffer) + bytesToAlign(buffer, alignment)) {}

    // The next `count` elements, aligned for SIMD; null while only counting.
    template <class T>
    constexpr T* take(Bytes count) {
        const Bytes offset = used_.roundedUp(alignment);
        used_ = offset + count * sizeof(T);
        return start_ ? reinterpret_cast<T*>(start_ + offset.count) : nullptr;
    }

    // The bytes that the arrays taken so far need, wherever the buffer starts.
    constexpr Bytes size() const { return used_ + (alignment - 1); }

  private:
    std::byte* start_ = nullptr;
    Bytes used_ = 0;
};

}  // namespace qvl
