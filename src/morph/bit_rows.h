// Flat dilation and erosion of bit images, 64 pixels at a time.
#pragma once

#include "morph/engine.h"

namespace qvl {

// An image of single bits: pixel x of a row is bit (bit + x) % 8 of byte (bit + x) / 8, lowest bit first.
template <class Byte>
struct BitView {
    Byte* data;
    ptrdiff_t step;
    int64_t bit;  // 0 to 7

    BitView(Byte* bytes, ptrdiff_t rowStep, int64_t offset)
        : data(bytes + (offset >> 3)), step(rowStep), bit(offset & 7) {}
    operator BitView<const Byte>() const { return {data, step, bit}; }
    Byte* row(int64_t y) const { return data + y * step; }
};

struct BitDilation {
    static constexpr bool neutral = false;
    static uint64_t of(uint64_t a, uint64_t b) { return a | b; }
};
struct BitErosion {
    static constexpr bool neutral = true;
    static uint64_t of(uint64_t a, uint64_t b) { return a & b; }
};

// Bits from .. to - 1 of a row become `set`.
inline void fillBits(uint8_t* row, int64_t from, int64_t to, bool set) {
    for (int64_t next; from < to; from = next) {
        next = std::min((from | 7) + 1, to);
        const int mask = (0xFF << from % 8) & (0xFF >> (7 - (next - 1) % 8));
        row[from / 8] = set ? row[from / 8] | mask : row[from / 8] & ~mask;
    }
}

// Bits from .. to - 1 of a row become those of `bits` at the same positions.
inline void copyBits(uint8_t* row, int64_t from, int64_t to, const uint8_t* bits) {
    const int64_t first = from / 8, last = (to - 1) / 8;
    const int head = ~(0xFF << from % 8), tail = 0xFE << (to - 1) % 8;  // what stays of both bytes
    const int before = row[first] & head, after = row[last] & tail;
    std::memcpy(row + first, bits + first, last + 1 - first);
    row[first] = (row[first] & ~head) | before;
    row[last] = (row[last] & ~tail) | after;
}

// The bits of a row from position `at` on, as words. Reading word i touches the first byte of word i + 1.
struct ShiftedRow {
    const std::byte* from;
    int shift;

    ShiftedRow() = default;
    ShiftedRow(const uint64_t* row, int64_t at = 0)
        : from(reinterpret_cast<const std::byte*>(row) + at / 8), shift(at % 8) {}
    uint64_t operator[](int64_t i) const {
        uint64_t low, high;
        std::memcpy(&low, from + 8 * i, 8);
        std::memcpy(&high, from + 8 * i + 1, 8);
        return low >> shift | high << (8 - shift);
    }
};

// The rows of a bit image. The pixels of a source row keep their places within the bytes, after room for
// those to their left.
template <class Op>
struct BitRows {
    using T = uint64_t;
    using Row = ShiftedRow;

    BitView<const uint8_t> src;
    BitView<uint8_t> dst;
    Axis across;
    bool outside;
    int64_t left, right;                        // pixels under the mask beside the one it stands for
    int64_t room = (left + 14) / 8;             // bytes
    int64_t start = 8 * room + src.bit - left;  // the bit where a row begins, 7 or more
    uint64_t* result = nullptr;

    int64_t resultShift() const { return start - dst.bit; }
    int64_t length(int64_t n) const { return (start + n + 63) / 64; }
    static int64_t pixelsIn(int64_t words) { return 64 * words; }
    static bool orderMatters(const uint64_t*) { return false; }
    static ShiftedRow from(const uint64_t* row, int64_t x) { return {row, x}; }
    void fill(uint64_t* row, int64_t n) const { std::fill_n(row, length(n), outside ? ~uint64_t{0} : 0); }
    void read(int64_t s, uint64_t* to) const {
        auto* row = reinterpret_cast<uint8_t*>(to);
        const int64_t first = start + left, end = first + across.size;
        const int64_t from = (across.low ? start : first) / 8,
                      until = ((across.high ? end + right : end) + 7) / 8;
        std::memcpy(row + from, src.row(s) + (from - room), until - from);
        const auto beyond = [&](int64_t edge) {
            return across.kind == QVL_BORDER_REPLICATE ? row[edge / 8] >> edge % 8 & 1 : outside;
        };
        if (!across.low) fillBits(row, start, first, beyond(first));
        if (!across.high) fillBits(row, end, end + right, beyond(end - 1));
    }
    uint64_t* resultRow(int64_t) const { return result; }
    void write(int64_t y, const uint64_t* row) const {
        copyBits(dst.row(y), dst.bit, dst.bit + across.size, reinterpret_cast<const uint8_t*>(row));
    }
};

// Writes the dilation or erosion of src to dst. All kinds of border but the mirror; the value is read for the
// constant one. A work buffer of bitBufferSize suffices, also one for a larger region.
template <class Op>
void morphBits(BitView<const uint8_t> src, BitView<uint8_t> dst, Size roi, const Element& given,
               Border border, bool value, WorkBuffer work) {
    const Element element = given.count == 0 ? Element() : given;
    const bool outside = border.kind() == QVL_BORDER_CONSTANT ? value : Op::neutral;
    BitRows<Op> rows{src, dst, border.across(roi.width), outside, element.left, element.right()};
    rows.result = work.take<uint64_t>(rows.length(roi.width) + 2);
    Morph<Op, BitRows<Op>>(rows, roi, element, border.down(roi.height)).run(work);
}

}  // namespace qvl
