// The size of the processor's caches.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

#include "core/cpu.h"
#include "qvlcv/types.h"

namespace qvl {

// CPUID leaf 2 names each cache by a descriptor of one byte.
struct CpuDescriptor {
    int32_t descriptor, value;
};

// The caches of 512 KiB and more with their sizes in KiB, the largest first.
inline constexpr CpuDescriptor cacheDescriptorTable[] = {
    {0xEC, 24576}, {0xEB, 18432}, {0x4D, 16384}, {0xEA, 12288}, {0x4C, 12288}, {0xE4, 8192}, {0xDE, 8192},
    {0x4B, 8192},  {0x47, 8192},  {0x4E, 6144},  {0x4A, 6144},  {0xE3, 4096},  {0xDD, 4096}, {0xD8, 4096},
    {0x49, 4096},  {0x29, 4096},  {0x46, 4096},  {0x48, 3072},  {0xE2, 2048},  {0xDC, 2048}, {0xD7, 2048},
    {0xD2, 2048},  {0x25, 2048},  {0x7D, 2048},  {0x85, 2048},  {0x45, 2048},  {0xD6, 1024}, {0xD1, 1024},
    {0x23, 1024},  {0x87, 1024},  {0x7C, 1024},  {0x78, 1024},  {0x84, 1024},  {0x44, 1024}, {0xD0, 512},
    {0x22, 512},   {0x7B, 512},   {0x80, 512},   {0x86, 512},   {0x3E, 512},   {0x7F, 512},  {0x83, 512},
    {0x43, 512},   {0, 0}};

// Whether the processor describes its caches in leaf 2, all in one reading.
template <class Identify = Cpuid>
bool cpuIsDescriptorVendor(Identify identify = {}) {
    return bitField(cpuLeaf(2, 0, identify).eax, 0, 8) == 1;
}

// The value of the first entry whose descriptor the processor names, or -1. The descriptor 0 ends the table.
template <class Identify = Cpuid>
int32_t cpuLookupDescriptor(const CpuDescriptor* table, Identify identify = {}) {
    if (!cpuIsDescriptorVendor(identify)) return -1;
    const CpuidRegisters leaf = cpuLeaf(2, 0, identify);
    for (; table->descriptor != 0; ++table) {
        // The low byte of EAX is the count of readings, and a register with its top bit set holds nothing.
        for (const uint32_t word : {leaf.eax & ~0xFFu, leaf.ebx, leaf.ecx, leaf.edx}) {
            if (bitField(word, 31, 1)) continue;
            for (int first = 0; first < 32; first += 8) {
                const int32_t named = bitField(word, first, 8);
                if (named != 0 && named == (table->descriptor & 0xFF)) return table->value;
            }
        }
    }
    return -1;
}

// The bytes of the largest cache that leaf 2 names, or -1.
template <class Identify = Cpuid>
int64_t cpuLeaf2CacheSize(Identify identify = {}) {
    const int64_t kibibytes = cpuLookupDescriptor(cacheDescriptorTable, identify);
    return kibibytes < 0 ? -1 : kibibytes * 1024;
}

// The bytes of the largest cache in leaf 4 or 0x8000001D, or 0. Both describe one cache in each subleaf.
template <class Identify>
int64_t largestListedCache(uint32_t leaf, Identify identify) {
    int64_t largest = 0;
    CpuidRegisters cache = cpuLeaf(leaf, 0, identify);
    // A cache type of 0 ends the list.
    for (uint32_t subleaf = 0; subleaf < 8 && bitField(cache.eax, 0, 5) != 0; ++subleaf) {
        const int64_t ways = bitField(cache.ebx, 22, 10) + 1, partitions = bitField(cache.ebx, 12, 10) + 1;
        const int64_t lineBytes = bitField(cache.ebx, 0, 12) + 1, sets = int64_t{cache.ecx} + 1;
        largest = std::max(largest, ways * partitions * lineBytes * sets);
        cache = identify(leaf, subleaf + 1);
    }
    return largest;
}

// The bytes of the larger of the L2 and L3 caches in leaf 0x80000006, or 0.
template <class Identify>
int64_t largestExtendedCache(Identify identify) {
    const CpuidRegisters sizes = cpuLeaf(0x80000006, 0, identify);
    return std::max(bitField(sizes.ecx, 16, 16) * int64_t{1024},
                    bitField(sizes.edx, 18, 14) * int64_t{512 * 1024});
}

// Writes the size in bytes of the largest cache, from the first leaf that knows it: virtual machines leave
// some empty. CPUID takes microseconds there, so only calls that take much longer should ask.
template <class Identify = Cpuid>
QvlStatus qvlGetMaxCacheSizeB(int32_t* pSize, Identify identify = {}) {
    int64_t largest = largestListedCache(4, identify);
    if (largest <= 0) largest = largestListedCache(0x8000001D, identify);
    if (largest <= 0) largest = largestExtendedCache(identify);
    if (largest <= 0) largest = cpuLeaf2CacheSize(identify);
    if (largest <= 0) return QVL_ERR_OPTION;
    *pSize = static_cast<int32_t>(std::min<int64_t>(largest, std::numeric_limits<int32_t>::max()));
    return QVL_OK;
}

}  // namespace qvl
