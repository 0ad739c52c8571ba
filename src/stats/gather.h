// The pixels that a statistic selects by mask and channel, gathered into contiguous arrays.
#pragma once

#include <algorithm>
#include <optional>

#include "core/check.h"
#include "image/view.h"
#include "stats/reduce.h"

namespace qvl {

// Rows are processed in chunks of this many pixels. A chunk stays in the L1 cache from one pass over it to
// the next, and its integer sums fit 32 bits.
inline constexpr int64_t chunkSize = 512;

// Which values of an image count.
struct Selection {
    // The pixels whose mask byte is not 0; without a mask, every pixel.
    std::optional<View<const uint8_t>> mask = {};
    // The channel of interest, 1 to 3; without it, the image has one channel.
    std::optional<int32_t> coi = {};

    int64_t channels() const { return coi ? 3 : 1; }

    // Where the value of pixel x lies in its row.
    int64_t element(int64_t x) const { return coi ? 3 * x + *coi - 1 : x; }
    bool selects(int64_t x, int64_t y) const { return !mask || mask->row(y)[x] != 0; }

    // How many of the pixels x .. x + n - 1 of row y, a chunk at most, are selected.
    int64_t count(int64_t x, int64_t y, int64_t n) const {
        if (!mask) return n;
        const ByteArray bytes{mask->row(y) + x};
        return sumBytes(bytes, bytes, n).count;
    }

    // The checks of these arguments are separate, as each family makes them in an order of its own.
    void checkMask(Check& check) const {
        if (mask) check.notNull(mask->data);
    }
    void checkMaskStep(Check& check, Size roi) const {
        if (mask) check.steps(roi.width, 1, mask->step);
    }
    void checkCoi(Check& check) const { check.require(!coi || (*coi >= 1 && *coi <= 3), QVL_ERR_COI); }
};

// Writes the values to `block`, which may hold them already, with `fill` where the mask is 0.
template <class T>
const T* fillUnselected(const T* values, const uint8_t* mask, int64_t n, T fill, T* block) {
#pragma GCC ivdep
    for (int64_t i = 0; i < n; ++i) {
        const T value = values[i];
        block[i] = mask[i] != 0 ? value : fill;
    }
    return block;
}

// Calls use(x, y, n) for the pixels x .. x + n - 1 of row y, chunk by chunk.
// Always inlined, so that the totals of the caller stay in registers.
template <class Use>
[[gnu::always_inline]] inline void eachChunk(Size roi, Use use) {
    for (int64_t y = 0; y < roi.height; ++y) {
        for (int64_t x = 0; x < roi.width; x += chunkSize) use(x, y, std::min(chunkSize, roi.width - x));
    }
}

// Gives a chunk as a contiguous array of its selected channel, with `fill` in place of the pixels that are
// not selected. So one loop over such arrays serves every form of a function. An array is valid until the
// next call.
template <class T>
class Gather {
  public:
    Gather(View<const T> image, const Selection& selection, T fill = 0)
        : image_(image), selection_(selection), fill_(fill) {}

    const T* operator()(int64_t x, int64_t y, int64_t n) {
        const T* values = unmasked(x, y, n);
        return selection_.mask ? fillUnselected(values, selection_.mask->row(y) + x, n, fill_, block_)
                               : values;
    }

    // The sums of a chunk of unsigned bytes, for which the masked array need not be made.
    [[gnu::always_inline]] ByteSums byteSums(int64_t x, int64_t y, int64_t n) {
        const ByteArray values{unmasked(x, y, n)};
        return selection_.mask ? sumBytes(values, ByteArray{selection_.mask->row(y) + x}, n)
                               : sumBytes(values, FullMask(), n);
    }

  private:
    const T* unmasked(int64_t x, int64_t y, int64_t n) {
        const T* values = image_.row(y) + selection_.element(x);
        if (!selection_.coi) return values;
#pragma GCC unroll 2
        for (int64_t i = 0; i < n; ++i) block_[i] = values[3 * i];
        return block_;
    }

    View<const T> image_;
    Selection selection_;
    T fill_;
    alignas(16) T block_[chunkSize];
};

}  // namespace qvl
