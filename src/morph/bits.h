// Flat dilation and erosion of bit images, 64 pixels at a time.
#pragma once

#include "morph/flat.h"

namespace qvl {

// An image of single bits: pixel x of a row is bit (bit + x) % 8 of byte (bit + x) / 8, lowest bit first.
template <class Byte>
struct BitView {
    Byte* data;
    ptrdiff_t step;
    int64_t bit;  // 0 to 7

    BitView(Byte* bytes, ptrdiff_t rowStep, int64_t offset)
        : data(bytes + offset / 8), step(rowStep), bit(offset % 8) {}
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

// Writes the dilation or erosion of src to dst. All kinds of border but the mirror; the value is read for the
// constant one. A work buffer of bitBufferSize suffices, also one for a larger region.
template <class Op>
void morphBits(BitView<const uint8_t> src, BitView<uint8_t> dst, Size roi, const Element& given,
               Border border, bool value, WorkBuffer work) {
    const Element element = given.empty ? Element() : given;
    const Axis across = border.across(roi.width);
    const bool outside = border.kind() == QVL_BORDER_CONSTANT ? value : Op::neutral;

    // A source row keeps its place within the bytes, after room for the pixels to its left.
    const int64_t room = (element.left + 14) / 8, first = 8 * room + src.bit, end = first + roi.width;
    const int64_t bits = end + element.right(), words = (bits + 63) / 64;
    const int64_t outWords = (dst.bit + roi.width + 63) / 64;
    RowRing<uint64_t> ring(work, border.down(roi.height), element.above, element.below(), words);
    auto* out = work.take<uint64_t>(outWords + 1);  // the shifted rows read a little beyond their last word
    auto* column = work.take<uint64_t>(words + 2);
    if (ring.outside()) std::fill_n(ring.outside(), words, outside ? ~uint64_t{0} : 0);

    const auto read = [&](int64_t s, uint64_t* to) {
        auto* row = reinterpret_cast<uint8_t*>(to);
        const int64_t from = (across.low ? first - element.left : first) / 8;
        const int64_t until = ((across.high ? end + element.right() : end) + 7) / 8;
        std::memcpy(row + from, src.row(s) + (from - room), until - from);
        const auto pixel = [&](int64_t x) {
            return across.kind == QVL_BORDER_REPLICATE ? row[x / 8] >> x % 8 & 1 : outside;
        };
        if (!across.low) fillBits(row, first - element.left, first, pixel(first));
        if (!across.high) fillBits(row, end, end + element.right(), pixel(end - 1));
    };

    const int64_t start =
        first - element.left - dst.bit;  // what lies left-most under the mask at bit 0 of dst
    for (int64_t y = 0; y < roi.height; ++y) {
        ring.advance(y, read);
        const auto row = [&](int64_t j) { return ring.row(y - element.above + j); };
        Combined<Op, uint64_t, ShiftedRow> result(out, outWords);
        if (element.full) {
            Combined<Op, uint64_t> rows(column, words);
            for (int64_t j = 0; j < element.height; ++j) rows.add(row(j));
            rows.finish();
            int64_t done = 1;
            for (; 5 * done < element.width; done *= 5) {
                Combined<Op, uint64_t, ShiftedRow> wider(column, (bits - 5 * done + 64) / 64);
                cover(5 * done, done, [&](int64_t at) { wider.add({column, at}); });
                wider.finish();
            }
            cover(element.width, done, [&](int64_t at) { result.add({column, start + at}); });
        } else {
            for (int64_t j = 0; j < element.height; ++j) {
                for (int64_t i = 0; i < element.width; ++i) {
                    if (element.has(i, j)) result.add({row(j), start + i});
                }
            }
        }
        result.finish();
        copyBits(dst.row(y), dst.bit, dst.bit + roi.width, reinterpret_cast<uint8_t*>(out));
    }
}

}  // namespace qvl
