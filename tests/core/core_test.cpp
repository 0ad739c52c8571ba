// Sizes, argument tests, work buffers and non-temporal stores.
#include <gtest/gtest.h>

#include <cstring>
#include <limits>
#include <vector>

#include "core/check.h"
#include "core/work_buffer.h"
#include "core/write_only.h"
#include "support/image.h"

using namespace qvl;

TEST(Bytes, StaysTooManyInsteadOfWrapping) {
    // Four times 2^62 would wrap to 0 in 64 bits, and twice it is already one past the largest
    // int64_t.
    const Bytes huge = int64_t{1} << 62;
    EXPECT_EQ(Bytes::tooMany, (huge * 4).count);
    EXPECT_EQ(Bytes::tooMany, (huge + huge + 5).count);
    // Once too large, a count stays so through later sums and rounding.
    EXPECT_EQ(Bytes::tooMany, (Bytes(Bytes::tooMany) + 0).roundedUp(16).count);
    EXPECT_EQ(48, (Bytes(33).roundedUp(16)).count);
}

TEST(Bytes, AreReportedOrRefusedWhole) {
    int32_t size = 7;
    int64_t sizeL = 7;
    // One more than an int32_t can hold. A refused size leaves the caller's variable at 7, as
    // checked below.
    EXPECT_EQ(QVL_ERR_SIZE, report(Bytes(0x80000000u), &size));
    EXPECT_EQ(QVL_ERR_SIZE, report(Bytes(Bytes::tooMany), &sizeL));
    EXPECT_EQ(7, size);
    EXPECT_EQ(7, sizeL);
    EXPECT_EQ(QVL_OK, report(Bytes(0x7FFFFFFF), &size));
    EXPECT_EQ(0x7FFFFFFF, size);
}

TEST(Check, KeepsTheFirstFailure) {
    const int x = 0;
    const int* null = nullptr;
    // Runs the tests from left to right on one Check, so where several would fail, the leftmost
    // must decide the status.
    const auto status = [](auto... tests) {
        Check check;
        (tests(check), ...);
        return check.status();
    };
    const auto steps = [](int64_t step, int64_t width) {
        return [=](Check& c) { c.steps(width, 4, 1 << 20, step); };
    };
    const auto aligned = [](int64_t step) { return [=](Check& c) { c.aligned(4, 8, step); }; };
    const auto size = [](int w, int h) { return [=](Check& c) { c.size({w, h}); }; };
    const auto notNull = [&](const int* p) { return [&x, p](Check& c) { c.notNull(&x, p); }; };

    // Three elements of 4 bytes need exactly a step of 12; 11 is refused below.
    EXPECT_EQ(QVL_OK, status(notNull(&x), size(1, 1), steps(12, 3), aligned(12)));
    EXPECT_EQ(QVL_ERR_NULL_PTR, status(notNull(null), size(0, 1)));
    EXPECT_EQ(QVL_ERR_SIZE, status(notNull(&x), size(1, 0), steps(0, 3)));
    EXPECT_EQ(QVL_ERR_STEP, status(steps(11, 3), aligned(11)));
    EXPECT_EQ(QVL_ERR_STEP, status(steps(-12, 3)));
    // In 32 bits, 0x7FFFFFFF * 4 would wrap to -4 and the step would seem long enough.
    EXPECT_EQ(QVL_ERR_STEP, status(steps(0x7FFFFFFF, 0x7FFFFFFF))) << "a row longer than 32 bits can say";
    constexpr int64_t most = std::numeric_limits<int64_t>::max(), least = std::numeric_limits<int64_t>::min();
    EXPECT_EQ(QVL_ERR_STEP, status([=](Check& c) { c.steps(most / 2, 4, most); })) << "or 64 bits";
    // The step test must let a negative width pass, or it would hide the size error that follows.
    EXPECT_EQ(QVL_ERR_SIZE, status(steps(12, least), size(-1, 1))) << "the size is wrong, not the step";
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, status(steps(13, 3), aligned(13)));
    // The condition is passed as a lambda so that it runs only if nothing failed before; evaluated
    // at once, it would dereference the null pointer.
    EXPECT_EQ(QVL_ERR_NULL_PTR, status(notNull(null), [&](Check& c) {
                  c.require([&] { return *null == 0; }, QVL_ERR_BAD_SPEC);
              }));
}

// One layout function serves twice: without memory the buffer only adds up sizes, with memory it
// hands out the places. Both runs must take the same pieces in the same order.
TEST(WorkBuffer, CountsWhatItPlaces) {
    const auto layout = [](WorkBuffer& buffer) {
        auto* bytes = buffer.take<uint8_t>(5);
        auto* floats = buffer.take<float>(3);
        return std::pair(bytes, floats);
    };
    WorkBuffer counted;
    layout(counted);
    // The counted size has to suffice wherever the memory starts, including the bytes skipped to
    // reach an aligned address.
    for (int offset = 0; offset < 17; ++offset) {
        test::Guarded memory(counted.size().count, offset);
        WorkBuffer placed(memory.data());
        const auto [bytes, floats] = layout(placed);
        EXPECT_EQ(0u, reinterpret_cast<uintptr_t>(floats) % WorkBuffer::alignment);
        std::memset(bytes, 1, 5);
        std::fill_n(floats, 3, 2.0f);
        // The floats were written last, so an overlap would have changed this byte.
        EXPECT_EQ(1, bytes[4]);
    }
}

// A call streams when it touches more than the cache holds: the bytes must be the same.
TEST(WriteOnly, WritesTheSameBytesEitherWay) {
    std::vector<uint8_t> from(10000);
    // The period 251 shares no factor with a power of two, so a block copied from the wrong place
    // shows up.
    for (size_t i = 0; i < from.size(); ++i) from[i] = static_cast<uint8_t>(i % 251);
    constexpr int64_t cacheSize = 5000;
    // The limit itself must not stream; one byte more must.
    for (const int64_t touched : {cacheSize, cacheSize + 1}) {
        test::Guarded memory(from.size(), 3);
        auto* to = reinterpret_cast<uint8_t*>(memory.data());
        {
            const WriteOnly out(touched, cacheSize);
            out.copy(to, from.data(), 5);  // ends before the first aligned address
            // The byte after the five still has its earlier value, so the short copy wrote no
            // further.
            EXPECT_EQ(0xCD, to[5]);
            out.copy(to, from.data(), from.size());
            EXPECT_EQ(0, std::memcmp(to, from.data(), from.size()));
            out.row(to, from.size(), [&](int64_t first, int64_t n, uint8_t* p) {
                EXPECT_EQ(touched > cacheSize, p != to + first) << "streamed rows are made in a block first";
                // A row may come in several pieces, so the source is indexed from `first`, while p
                // starts at the piece itself.
                for (int64_t i = 0; i < n; ++i) p[i] = from[first + i] ^ 255;
            });
            for (size_t i = 0; i < from.size(); ++i) ASSERT_EQ(from[i] ^ 255, to[i]) << i;
            // Must act like memmove: copying upward byte by byte would spread to[0] over the whole
            // row.
            out.copy(to + 1, to, from.size() - 1);  // overlapping
        }
        // Checked after `out` is destroyed. Element 0 is left out because the shifted copy starts
        // at 1.
        for (size_t i = 1; i < from.size(); ++i) ASSERT_EQ(from[i - 1] ^ 255, to[i]) << i;
    }
}
