// What the processor says about itself. Every function that decodes CPUID takes the instruction as its last
// argument, so that tests can supply the registers of other processors. Nothing is remembered between calls.
#pragma once

#include <cpuid.h>
#include <emmintrin.h>

#include <cstdint>

#include "core/unaligned.h"

namespace qvl {

struct CpuidRegisters {
    uint32_t eax, ebx, ecx, edx;
};

// The instruction itself. It takes microseconds in a virtual machine.
struct Cpuid {
    CpuidRegisters operator()(uint32_t leaf, uint32_t subleaf) const {
        CpuidRegisters r;
        __cpuid_count(leaf, subleaf, r.eax, r.ebx, r.ecx, r.edx);
        return r;
    }
};

// All zero for a leaf that the processor lacks; the instruction would answer with another leaf's data.
template <class Identify>
CpuidRegisters cpuLeaf(uint32_t leaf, uint32_t subleaf, Identify identify) {
    const uint32_t highest = identify(leaf & 0x80000000, 0).eax;
    return leaf <= highest ? identify(leaf, subleaf) : CpuidRegisters{};
}

constexpr int32_t bitField(uint32_t word, int first, int count) {
    return word >> first & ((1u << count) - 1);
}

// A feature that one bit announces, called like a function: cpuHasSsse3().
struct CpuFeature {
    uint32_t leaf;
    uint32_t CpuidRegisters::*word;
    int bit;

    template <class Identify = Cpuid>
    bool operator()(Identify identify = {}) const {
        return bitField(cpuLeaf(leaf, 0, identify).*word, bit, 1);
    }
};

inline constexpr CpuFeature cpuHasTsc = {1, &CpuidRegisters::edx, 4};
inline constexpr CpuFeature cpuHasMmx = {1, &CpuidRegisters::edx, 23};
inline constexpr CpuFeature cpuHasSse = {1, &CpuidRegisters::edx, 25};
inline constexpr CpuFeature cpuHasSse2 = {1, &CpuidRegisters::edx, 26};
inline constexpr CpuFeature cpuHasLogicalCount = {1, &CpuidRegisters::edx, 28};
inline constexpr CpuFeature cpuHasSse3 = {1, &CpuidRegisters::ecx, 0};
inline constexpr CpuFeature cpuHasSsse3 = {1, &CpuidRegisters::ecx, 9};
inline constexpr CpuFeature cpuHasSse41 = {1, &CpuidRegisters::ecx, 19};
inline constexpr CpuFeature cpuHasSse42 = {1, &CpuidRegisters::ecx, 20};
inline constexpr CpuFeature cpuHasMovbe = {1, &CpuidRegisters::ecx, 22};
inline constexpr CpuFeature cpuHasOsxsave = {1, &CpuidRegisters::ecx, 27};
inline constexpr CpuFeature cpuHasAvx = {1, &CpuidRegisters::ecx, 28};
inline constexpr CpuFeature cpuHasOrderedTsc = {0x80000001, &CpuidRegisters::edx, 27};
inline constexpr CpuFeature cpuHasLongMode = {0x80000001, &CpuidRegisters::edx, 29};

// Every x86-64 processor has the CPUID instruction.
constexpr bool cpuHasCpuid() { return true; }

template <class Identify = Cpuid>
bool cpuHasSmt(Identify identify = {}) {
    return cpuHasLogicalCount(identify) && bitField(cpuLeaf(1, 0, identify).ebx, 16, 8) > 1;
}

template <class Identify = Cpuid>
int32_t cpuCoresPerPackage(Identify identify = {}) {
    return bitField(cpuLeaf(4, 0, identify).eax, 26, 6) + 1;
}

// Reads extended control register 0, a bit for each set of registers that the operating system saves. The
// instruction faults without cpuHasOsxsave.
struct ReadXcr0 {
    uint32_t operator()() const {
        uint32_t low, high;
        asm volatile("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
        return low;
    }
};

template <class Identify = Cpuid, class Read = ReadXcr0>
bool cpuHasAvxState(Identify identify = {}, Read xcr0 = {}) {
    return cpuHasOsxsave(identify) && cpuHasAvx(identify) && bitField(xcr0(), 1, 2) == 0b11;
}

template <class Identify = Cpuid, class Read = ReadXcr0>
bool cpuHasAvx512State(Identify identify = {}, Read xcr0 = {}) {
    return cpuHasOsxsave(identify) && bitField(xcr0(), 5, 3) == 0b111;
}

// The state that FXSAVE writes holds a mask of the bits of MXCSR that can be set.
inline bool cpuHasDenormalsAreZero() {
    constexpr int mxcsrMaskOffset = 28;
    alignas(16) uint8_t state[512] = {};
    asm volatile("fxsave %0" : "+m"(state));
    return bitField(loadAt<uint32_t>(state + mxcsrMaskOffset), 6, 1);
}

struct QvlCpuInfo {
    int32_t family, stepping, model, type;
    int32_t leaf1Edx, leaf2Eax, leaf2Edx;
    int32_t mmx;
    int32_t reserved;  // never written
    int32_t sse, sse2, smt, sse3, longMode, ssse3, coresPerPackage, sse41, sse42;
    int32_t extendedFamily, extendedModel;
    int32_t movbe, avx, osxsave;
};

template <class Identify = Cpuid>
void cpuGetInfo(QvlCpuInfo* info, Identify identify = {}) {
    const CpuidRegisters leaf1 = cpuLeaf(1, 0, identify), leaf2 = cpuLeaf(2, 0, identify);
    info->family = bitField(leaf1.eax, 8, 4);
    info->stepping = bitField(leaf1.eax, 0, 4);
    info->model = bitField(leaf1.eax, 4, 4);
    info->type = bitField(leaf1.eax, 12, 2);
    info->leaf1Edx = leaf1.edx;
    info->leaf2Eax = leaf2.eax;
    info->leaf2Edx = leaf2.edx;
    info->mmx = cpuHasMmx(identify);
    info->sse = cpuHasSse(identify);
    info->sse2 = cpuHasSse2(identify);
    info->smt = cpuHasSmt(identify);
    info->sse3 = cpuHasSse3(identify);
    info->longMode = cpuHasLongMode(identify);
    info->ssse3 = cpuHasSsse3(identify);
    info->coresPerPackage = cpuCoresPerPackage(identify);
    info->sse41 = cpuHasSse41(identify);
    info->sse42 = cpuHasSse42(identify);
    info->extendedFamily = bitField(leaf1.eax, 20, 8);
    info->extendedModel = bitField(leaf1.eax, 16, 4);
    info->movbe = cpuHasMovbe(identify);
    info->avx = cpuHasAvx(identify);
    info->osxsave = cpuHasOsxsave(identify);
}

// Whether a CPUID, which waits for all earlier instructions, is issued before or after the counter is read.
enum class TscSerialising { none, before, after };

// The time-stamp counter. The `ordered` read waits for earlier instructions itself; a fence does that on a
// processor without it.
inline uint64_t cpuReadTsc(TscSerialising serialising = TscSerialising::none, bool ordered = false) {
    const auto serialise = [] {
        uint32_t leaf = 0;
        asm volatile("cpuid" : "+a"(leaf) : : "rbx", "rcx", "rdx", "memory");
    };
    const bool hasOrderedRead = ordered && cpuHasOrderedTsc();
    if (serialising == TscSerialising::before) serialise();
    if (ordered && !hasOrderedRead) _mm_lfence();
    unsigned processor = 0;
    const uint64_t count = hasOrderedRead ? __builtin_ia32_rdtscp(&processor) : __builtin_ia32_rdtsc();
    if (serialising == TscSerialising::after) serialise();
    return count;
}

// Sets every bit of the vector registers that a called function may change on Windows. The library must not
// call it: it would then hold instructions above SSSE3.
[[gnu::noinline]] inline void cpuFillVectorRegsOnes() {
#define QVL_FOR_REGISTERS(numbers, instructions)               \
    asm volatile(".irp n," numbers "\n" instructions "\n.endr" \
                 :                                             \
                 :                                             \
                 : "xmm0", "xmm1", "xmm2", "xmm3", "xmm4", "xmm5")
    if (cpuHasAvx512State()) {
        QVL_FOR_REGISTERS("0,1,2,3,4,5,16,17,18,19,20,21,22,23,24,25,26,27,28,29,30,31",
                          "vpternlogd $0xFF, %%zmm\\n, %%zmm\\n, %%zmm\\n");
    } else if (cpuHasAvxState()) {
        QVL_FOR_REGISTERS("0,1,2,3,4,5", "vpcmpeqd %%xmm\\n, %%xmm\\n, %%xmm\\n");
        asm volatile("vzeroupper");
    } else {
        QVL_FOR_REGISTERS("0,1,2,3,4,5", "pcmpeqd %%xmm\\n, %%xmm\\n");
    }
#undef QVL_FOR_REGISTERS
}

}  // namespace qvl
