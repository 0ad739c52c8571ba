/*
 * Checks the processor queries against made-up CPUID answers, so that the results do not depend on
 * the machine. A fake processor keeps registers by leaf and subleaf and is passed to the queries
 * as the function that reads CPUID. Tests copy it with a few registers changed and compare what
 * the queries make of them. One test runs on the host itself, which must have at least SSSE3 and
 * long mode.
 */
#include "core/cpu.h"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <map>

#include "core/cache.h"

using namespace qvl;

namespace {

// A processor made of its leaves. Like a real one, it answers with rubbish beyond the highest.
struct FakeCpu {
    std::map<std::pair<uint32_t, uint32_t>, CpuidRegisters> leaves;
    uint32_t highest = 4, highestExtended = 0x8000001D;

    // Works on a copy, so the shared blank stays empty and calls can be chained; a second call for
    // the same leaf and subleaf replaces the first.
    FakeCpu with(uint32_t leaf, CpuidRegisters registers, uint32_t subleaf = 0) const {
        FakeCpu cpu = *this;
        cpu.leaves[{leaf, subleaf}] = registers;
        return cpu;
    }
    CpuidRegisters operator()(uint32_t leaf, uint32_t subleaf) const {
        const uint32_t limit = leaf < 0x80000000 ? highest : highestExtended;
        if (leaf == 0 || leaf == 0x80000000) return {limit, 0, 0, 0};
        // All ones would claim every feature, so a query that does not check the highest leaf is
        // caught.
        if (leaf > limit) return {~0u, ~0u, ~0u, ~0u};
        const auto found = leaves.find({leaf, subleaf});
        return found == leaves.end() ? CpuidRegisters{} : found->second;
    }
};

const FakeCpu blank;
constexpr int32_t mebibyte = 1 << 20;

}  // namespace

TEST(Cpu, FindsEachFeatureInItsBitAlone) {
    const struct {
        CpuFeature has;
        uint32_t leaf, ecx, edx;
    } cases[] = {{cpuHasTsc, 1, 0, 1 << 4},    {cpuHasMmx, 1, 0, 1 << 23},
                 {cpuHasSse, 1, 0, 1 << 25},   {cpuHasSse2, 1, 0, 1 << 26},
                 {cpuHasSse3, 1, 1, 0},        {cpuHasSsse3, 1, 1 << 9, 0},
                 {cpuHasSse41, 1, 1 << 19, 0}, {cpuHasSse42, 1, 1 << 20, 0},
                 {cpuHasMovbe, 1, 1 << 22, 0}, {cpuHasLongMode, 0x80000001, 0, 1 << 29}};
    for (const auto& c : cases) {
        // First the bit stands alone, then every bit but this one is set, which catches a query
        // that reads a wrong bit or register.
        EXPECT_TRUE(c.has(blank.with(c.leaf, {0, 0, c.ecx, c.edx})));
        EXPECT_FALSE(c.has(blank.with(c.leaf, {~0u, ~0u, ~c.ecx, ~c.edx})));
    }
    EXPECT_TRUE(cpuHasSmt(blank.with(1, {0, 2 << 16, 0, 1 << 28})));
    EXPECT_FALSE(cpuHasSmt(blank.with(1, {0, 1 << 16, 0, 1 << 28})));
    EXPECT_FALSE(cpuHasSmt(blank.with(1, {0, 2 << 16, 0, 0})));

    // Its limits are 3 and 0x80000000, so leaves 4 and 0x80000001 answer with all ones; the
    // queries have to fall back to one core and no long mode.
    const FakeCpu old = {{}, 3, 0x80000000};
    EXPECT_FALSE(cpuHasLongMode(old));
    EXPECT_EQ(1, cpuCoresPerPackage(old));
}

TEST(Cpu, ReadsXcr0OnlyWhereItExists) {
    const FakeCpu both = blank.with(1, {0, 0, 3 << 27, 0}),
                  withoutOsxsave = blank.with(1, {0, 0, 1 << 28, 0});
    const auto xcr0 = [](uint32_t bits) { return [=] { return bits; }; };
    // XGETBV faults unless the system has set OSXSAVE (bit 27), so without it the reader must not
    // even be called.
    const auto faults = [] {
        ADD_FAILURE();
        return ~0u;
    };
    EXPECT_TRUE(cpuHasAvxState(both, xcr0(0x06)));
    EXPECT_FALSE(cpuHasAvxState(both, xcr0(0xFB)));
    EXPECT_FALSE(cpuHasAvxState(blank.with(1, {0, 0, 1 << 27, 0}), xcr0(0x06)));
    EXPECT_TRUE(cpuHasAvx512State(both, xcr0(0xE0)));
    EXPECT_FALSE(cpuHasAvx512State(both, xcr0(0x7F)));
    EXPECT_FALSE(cpuHasAvxState(withoutOsxsave, faults));
    EXPECT_FALSE(cpuHasAvx512State(withoutOsxsave, faults));
}

TEST(Cpu, FillsTheRecordInItsOrder) {
    // The signature 0x0AB72654 splits into stepping 4, model 5, family 6, type 2, extended model 7
    // and extended family 0xAB, which are stored apart and not added up. In leaf 4, a 7 in the top
    // six bits means 8 cores.
    const FakeCpu cpu = blank.with(1, {0x0AB72654, 2 << 16, 1 << 9 | 1 << 20 | 1 << 28, 0x14800000})
                            .with(2, {11, 0, 0, 12})
                            .with(4, {7u << 26, 0, 0, 0});
    QvlCpuInfo info;
    info.reserved = -5;
    cpuGetInfo(&info, cpu);
    using Fields = std::array<int32_t, 23>;
    // bit_cast compiles only if both types have the same size, so a field added to the record
    // breaks the build here.
    EXPECT_EQ((Fields{6, 4, 5, 2, 0x14800000, 11, 12, 1, -5, 0, 1, 1, 0, 0, 1, 8, 0, 1, 0xAB, 7, 0, 1, 0}),
              std::bit_cast<Fields>(info));

    // Each flag alone, as most of those above have equal values.
    const struct {
        int32_t QvlCpuInfo::*flag;
        uint32_t ecx, edx;
    } flags[] = {{&QvlCpuInfo::mmx, 0, 1 << 23},     {&QvlCpuInfo::sse, 0, 1 << 25},
                 {&QvlCpuInfo::sse2, 0, 1 << 26},    {&QvlCpuInfo::sse3, 1, 0},
                 {&QvlCpuInfo::ssse3, 1 << 9, 0},    {&QvlCpuInfo::sse41, 1 << 19, 0},
                 {&QvlCpuInfo::sse42, 1 << 20, 0},   {&QvlCpuInfo::movbe, 1 << 22, 0},
                 {&QvlCpuInfo::osxsave, 1 << 27, 0}, {&QvlCpuInfo::avx, 1 << 28, 0}};
    for (const auto& c : flags) {
        cpuGetInfo(&info, blank.with(1, {0, 0, c.ecx, c.edx}));
        EXPECT_EQ(1, info.*c.flag) << "ECX " << c.ecx << ", EDX " << c.edx;
    }
}

TEST(Cpu, AsksTheRealProcessor) {
    EXPECT_TRUE(cpuHasCpuid() && cpuHasSsse3() && cpuHasLongMode() && cpuHasDenormalsAreZero());
    EXPECT_EQ(__builtin_cpu_supports("avx") != 0, cpuHasAvxState());
    for (const TscSerialising serialising :
         {TscSerialising::none, TscSerialising::before, TscSerialising::after}) {
        for (const bool ordered : {false, true}) {
            const uint64_t first = cpuReadTsc(serialising, ordered);
            cpuHasTsc();
            EXPECT_NE(first, cpuReadTsc(serialising, ordered));
        }
    }

    // Clearing xmm5 first keeps a leftover value from passing; the AND is -1 only if both halves
    // are all ones.
    std::array<int64_t, 2> ones;
    asm volatile("pxor %%xmm5, %%xmm5" : : : "xmm5");
    cpuFillVectorRegsOnes();
    asm volatile("movups %%xmm5, %0" : "=m"(ones));
    EXPECT_EQ(-1, ones[0] & ones[1]);
}

TEST(Cache, DescriptorsNameTheLargest) {
    // The low byte of EAX must be 01 and is no descriptor: 0x4D02 gives -1. A register with its
    // top bit set is skipped, so 0xEC in EDX does not count and 0xDC in ECX decides.
    const struct {
        CpuidRegisters leaf2;
        int64_t size;
    } cases[] = {{{0xD02C01, 0, 0, 0}, mebibyte / 2},
                 {{0x4301, 0, 0, 0x4D000000}, 16 * mebibyte},
                 {{0x4D01, 0x43, 0, 0}, 16 * mebibyte},
                 {{1, 0, 0xDC, 0x800000EC}, 2 * mebibyte},
                 {{0x4D02, 0, 0, 0}, -1},
                 {{0xFF01, 0, 0, 0}, -1},
                 {{0, 0, 0, 0}, -1}};
    for (const auto& c : cases) EXPECT_EQ(c.size, cpuLeaf2CacheSize(blank.with(2, c.leaf2))) << c.leaf2.eax;

    const CpuDescriptor table[] = {{0x100, 1}, {0x01, 2}, {0x12C, 3}, {0, 0}};
    EXPECT_EQ(3, cpuLookupDescriptor(table, blank.with(2, {0x2C01, 0, 0, 0})));
}

TEST(Cache, SizeComesFromTheFirstLeafThatKnowsIt) {
    const auto size = [](const FakeCpu& cpu) {
        int32_t bytes = -1;
        const QvlStatus status = qvlGetMaxCacheSizeB(&bytes, cpu);
        EXPECT_EQ(bytes < 0, status != QVL_OK);
        return bytes;
    };
    // Eight ways, two partitions and lines of 64 bytes: a set holds one KiB.
    const auto cacheOf = [](uint32_t sets) { return CpuidRegisters{3, 7 << 22 | 1 << 12 | 63, sets - 1, 0}; };
    // Each step adds a source to those before it, and the new one must overrule them even where
    // the size shrinks, as from 3 to 1 MiB.
    FakeCpu cpu;
    EXPECT_EQ(-1, size(cpu));
    EXPECT_EQ(3 * mebibyte, size(cpu = cpu.with(2, {0x4801, 0, 0, 0})));
    EXPECT_EQ(mebibyte, size(cpu = cpu.with(0x80000006, {0, 0, 1024 << 16, 0})));
    // L2 is given in KiB from bit 16 of ECX, L3 in units of 512 KiB from bit 18 of EDX: 10 units
    // are 5 MiB.
    EXPECT_EQ(5 * mebibyte, size(cpu = cpu.with(0x80000006, {0, 0, 1024 << 16, 10 << 18})));
    EXPECT_EQ(2 * mebibyte, size(cpu = cpu.with(0x8000001D, cacheOf(2048))));
    EXPECT_EQ(8 * mebibyte, size(cpu.with(4, cacheOf(32)).with(4, cacheOf(8192), 1).with(4, cacheOf(64), 2)));
}
