// The best few of many items, in memory of a fixed size.
#pragma once

#include <algorithm>
#include <cstdint>

namespace qvl {

// Adds an item to a heap of `count` items whose first is the worst. In a full heap it replaces that one, if
// it is better. std::sort_heap with the same `isBetter` puts the best item first.
template <class T, class IsBetter>
void keepIfAmongBest(const T& item, T* heap, int32_t& count, int32_t capacity, IsBetter isBetter) {
    if (count == capacity) {
        if (!isBetter(item, heap[0])) return;
        std::pop_heap(heap, heap + count--, isBetter);
    }
    heap[count++] = item;
    std::push_heap(heap, heap + count, isBetter);
}

}  // namespace qvl
