// The caller's working memory, handed out in pieces.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/bytes.h"

namespace qvl {

// Write a layout once, as a function that takes from a WorkBuffer: with the caller's buffer, which may start
// at any address, it places the pieces; with none, it counts the bytes that they need.
class WorkBuffer {
  public:
    static constexpr int64_t alignment = 16;

    constexpr WorkBuffer() = default;
    explicit WorkBuffer(void* buffer)
        : start_(static_cast<std::byte*>(buffer) + (-reinterpret_cast<intptr_t>(buffer) & (alignment - 1))) {}

    // Room for `count` elements, aligned for vectors.
    template <class T>
    constexpr T* take(Bytes count) {
        const Bytes offset = used_.roundedUp(alignment);
        used_ = offset + count * sizeof(T);
        return start_ ? reinterpret_cast<T*>(start_ + offset.count) : nullptr;
    }

    // What the pieces taken so far need, wherever the buffer starts.
    constexpr Bytes size() const { return used_ + (alignment - 1); }

  private:
    std::byte* start_ = nullptr;
    Bytes used_ = 0;
};

}  // namespace qvl
