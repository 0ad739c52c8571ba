// A view of an image: it points to pixels and does not own them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "core/work_buffer.h"

namespace qvl {

// A pointer to the first pixel and the distance in bytes from row to row. T is what one step along a row
// moves over: an element, or a whole Pixel.
template <class T>
struct View {
    T* data;
    ptrdiff_t step;

    T* row(ptrdiff_t y) const {
        using Byte = std::conditional_t<std::is_const_v<T>, const std::byte, std::byte>;
        return reinterpret_cast<T*>(reinterpret_cast<Byte*>(data) + y * step);
    }
    // The part of the image whose first pixel is (x, y).
    View from(ptrdiff_t x, ptrdiff_t y) const { return {row(y) + x, step}; }
    operator View<const T>() const { return {data, step}; }
};
template <class T>
View(T*, ptrdiff_t) -> View<T>;

// Takes `count` rows of `length` elements from a work buffer, each aligned for SIMD.
template <class T>
View<T> takeRows(WorkBuffer& work, Bytes count, Bytes length) {
    const Bytes step = (length * sizeof(T)).roundedUp(WorkBuffer::alignment);
    return {reinterpret_cast<T*>(work.take<std::byte>(step * count)), step.count};
}

// All channels of a pixel, moved bit for bit from and to any address: one instantiation serves every element
// type and channel count of the same size (1, 2, 3, 4, 6, 8, 12 or 16 bytes).
template <size_t N>
struct Pixel {
    std::byte bytes[N];
};

// An image of any type, viewed as pixels of N bytes.
template <size_t N>
View<const Pixel<N>> pixels(const void* data, ptrdiff_t step) {
    return {static_cast<const Pixel<N>*>(data), step};
}
template <size_t N>
View<Pixel<N>> pixels(void* data, ptrdiff_t step) {
    return {static_cast<Pixel<N>*>(data), step};
}

}  // namespace qvl
