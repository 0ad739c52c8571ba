// Values at any address: prepared objects lie wherever the caller puts them.
#pragma once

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

}  // namespace qvl
