// The size of the processor's caches.
#pragma once

#include <cpuid.h>

#include <algorithm>
#include <cstdint>
#include <limits>

#include "qvlcv/types.h"

namespace qvl {

// Writes the size in bytes of the largest cache. The identification instruction takes microseconds in a
// virtual machine: ask only where much more time than that is at stake.
inline QvlStatus qvlGetMaxCacheSizeB(int32_t* pSize) {
    unsigned a = 0, b = 0, c = 0, d = 0;
    int64_t largest = 0;
    // Two leaves describe one cache a subleaf in the same form, each on the processors of some makers.
    for (const unsigned leaf : {0x4u, 0x8000001Du}) {
        for (unsigned i = 0; i < 8 && __get_cpuid_count(leaf, i, &a, &b, &c, &d) && (a & 31) != 0; ++i) {
            const int64_t ways = (b >> 22) + 1, partitions = (b >> 12 & 1023) + 1, line = (b & 4095) + 1;
            largest = std::max(largest, ways * partitions * line * (int64_t{c} + 1));
        }
    }
    if (largest == 0) return QVL_ERR_OPTION;
    *pSize = static_cast<int32_t>(std::min<int64_t>(largest, std::numeric_limits<int32_t>::max()));
    return QVL_OK;
}

}  // namespace qvl
