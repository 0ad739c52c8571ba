// Flat dilation and erosion of bit images, 64 pixels at a time.
#pragma once

#include "morph/engine.h"

namespace qvl {

// An image of single bits: pixel x of a row is bit (bit + x) % 8 of byte (bit + x) / 8, lowest bit first.
template <class Byte>
struct BitView {
    Byte* data;
    ptrdiff_t step;
    // 0 to 7.
    int64_t bit;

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
    // The bits of the first and the last byte that lie outside and stay.
    const int head = ~(0xFF << from % 8), tail = 0xFE << (to - 1) % 8;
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

// The rows of a bit image, as engine.h describes them. A source row is copied by whole bytes, without
// shifting its bits, to a place that leaves space for its left border. The one shift to the bit offset of the
// destination is part of the engine's last step.
template <class Op>
struct BitRows {
    using T = uint64_t;
    using Row = ShiftedRow;

    BitView<const uint8_t> src;
    BitView<uint8_t> dst;
    Axis across;
    // The pixel of a constant or neutral border.
    bool outside;
    // How far the mask reaches to the left and to the right.
    int64_t left, right;
    // The bytes before the first byte of the ROI.
    int64_t leadingBytes = (left + 14) / 8;
    // The bit at which the left border begins. It is 7 or more, so resultShift is never negative.
    int64_t start = 8 * leadingBytes + src.bit - left;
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
        // A side in memory is copied with the row; the others are filled.
        const int64_t firstByte = (across.low ? start : first) / 8;
        const int64_t endByte = ((across.high ? end + right : end) + 7) / 8;
        std::memcpy(row + firstByte, src.row(s) + (firstByte - leadingBytes), endByte - firstByte);
        const auto borderBeside = [&](int64_t edge) {
            return across.kind == QVL_BORDER_REPLICATE ? row[edge / 8] >> edge % 8 & 1 : outside;
        };
        if (!across.low) fillBits(row, start, first, borderBeside(first));
        if (!across.high) fillBits(row, end, end + right, borderBeside(end - 1));
    }
    uint64_t* resultRow(int64_t) const { return result; }
    void write(int64_t y, const uint64_t* row) const {
        copyBits(dst.row(y), dst.bit, dst.bit + across.size, reinterpret_cast<const uint8_t*>(row));
    }
};

// Writes the dilation or erosion of src to dst. All kinds of border but the mirror; the border value is read
// for the constant one. A work buffer of bitBufferSize suffices, also one for a larger ROI.
template <class Op>
void morphBits(BitView<const uint8_t> src, BitView<uint8_t> dst, Size roi, const StructuringElement& given,
               Border border, bool borderValue, WorkBuffer work) {
    const StructuringElement element = given.count == 0 ? StructuringElement() : given;
    const bool outside = border.kind() == QVL_BORDER_CONSTANT ? borderValue : Op::neutral;
    BitRows<Op> rows{src, dst, border.across(roi.width), outside, element.left, element.right()};
    rows.result = work.take<uint64_t>(rows.length(roi.width) + 2);
    MorphEngine<Op, BitRows<Op>>(rows, roi, element, border.down(roi.height)).run(work);
}

}  // namespace qvl
