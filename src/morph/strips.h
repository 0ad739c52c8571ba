// A short row costs more to begin and to end than to compute. Such rows are therefore laid end to end, with
// their borders, in a strip on the stack, and computed as one long row.
#pragma once

#include <algorithm>
#include <cstdint>

namespace qvl {

// Walks down an image whose rows, with their left and right borders, have `rowLength` elements of type T.
template <class T>
class Strips {
  public:
    Strips(int64_t rowLength, int64_t maskHeight)
        : rowLength_(rowLength),
          maskHeight_(maskHeight),
          resultRows_(capacity / rowLength - (maskHeight - 1)) {}

    // Whether the rows are short enough to gain, and a strip gives at least so many result rows.
    bool holdShortRows(int64_t count) const { return rowLength_ <= longestRow && resultRows_ >= count; }

    // For each strip:
    //   read(i, row)                   writes source row i with its border, counted from the first row under
    //                                  the mask of result row 0
    //   compute(source, result, rows)  computes so many result rows, rowLength apart like the source rows;
    //                                  the elements between them are ignored
    //   write(y, row)                  takes result row y
    //
    // A strip is written after the next one has been read. So an image may be its own destination, if a strip
    // gives at least as many rows as the mask has.
    void walk(int64_t height, auto read, auto compute, auto write) const {
        alignas(16) T source[capacity + overreach], result[capacity + overreach];
        const auto rowsFrom = [&](int64_t y) { return std::min(resultRows_, height - y); };
        const auto readStrip = [&](int64_t y) {
            const int64_t count = rowsFrom(y) + maskHeight_ - 1;
            for (int64_t i = 0; i < count; ++i) read(y + i, source + i * rowLength_);
        };
        readStrip(0);
        for (int64_t y = 0; y < height; y += resultRows_) {
            const int64_t rows = rowsFrom(y);
            compute(source, result, rows);
            if (y + rows < height) readStrip(y + rows);
            for (int64_t i = 0; i < rows; ++i) write(y + i, result + i * rowLength_);
        }
    }

  private:
    // Both strips together take half of an L1 cache.
    static constexpr int64_t capacity = 8192 / sizeof(T);
    // Longer rows gain less than the copy of their results costs.
    static constexpr int64_t longestRow = 448 / sizeof(T);
    // Shifted rows of bits are read up to two words beyond their end.
    static constexpr int64_t overreach = 2;

    int64_t rowLength_, maskHeight_, resultRows_;
};

}  // namespace qvl
