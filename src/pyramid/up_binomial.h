// A larger level at rate 2 with the kernel 1, 4, 6, 4, 1, for one channel of 8u or 32f. The weights are
// fixed: 1, 6, 1 on a source pixel and 4, 4 between two, in each direction, 64 in all.
#pragma once

#include <algorithm>
#include <type_traits>

#include "core/work_buffer.h"
#include "image/view.h"

namespace qvl {

template <class T>
class BinomialDoubling {
  public:
    // Takes three rows of twice the source's width.
    BinomialDoubling(WorkBuffer& work, Size src)
        : src_(src),
          mirrorsFarEdge_(std::same_as<T, float> && src.width > 1 && src.height > 1),
          ring_(takeRows<Sum>(work, 3, Bytes(2) * src.width)) {}

    // The destination has at most twice the size.
    void run(View<const T> src, View<T> dst, Size dstSize) const {
        const auto doubled = [&](int64_t y) { return ring_.row(y % 3); };
        doubleRow(src.row(0), doubled(0));
        for (int64_t y = 0; 2 * y < dstSize.height; ++y) {
            if (y + 1 < src_.height) doubleRow(src.row(y + 1), doubled(y + 1));
            const Sum* above = doubled(before(y, src_.height));
            const Sum* centre = doubled(y);
            const Sum* below = doubled(after(y, src_.height));

            T* even = dst.row(2 * y);
            for (int64_t x = 0; x < dstSize.width; ++x)
                even[x] = toPixel(onPixel(above[x], centre[x], below[x]));
            if (2 * y + 1 == dstSize.height) break;
            T* odd = dst.row(2 * y + 1);
            for (int64_t x = 0; x < dstSize.width; ++x) odd[x] = toPixel(betweenPixels(centre[x], below[x]));
        }
    }

  private:
    using Sum = std::conditional_t<std::same_as<T, float>, float, uint16_t>;

    static Sum onPixel(Sum previous, Sum centre, Sum next) {
        return static_cast<Sum>((previous + next) + 6 * centre);
    }
    static Sum betweenPixels(Sum first, Sum second) { return static_cast<Sum>(4 * (first + second)); }

    static T toPixel(Sum sum) {
        if constexpr (std::same_as<T, float>) {
            return sum / 64;
        } else {
            return static_cast<T>(static_cast<Sum>(sum + 32) >> 6);
        }
    }

    // The neighbours of position p in a line. Its start is mirrored; its end is mirrored or repeated.
    static int64_t before(int64_t p, int64_t length) {
        return p > 0 ? p - 1 : std::min<int64_t>(1, length - 1);
    }
    int64_t after(int64_t p, int64_t length) const {
        return p + 1 < length ? p + 1 : mirrorsFarEdge_ ? p - 1 : p;
    }

    void doubleRow(const T* __restrict row, Sum* __restrict out) const {
        const int64_t width = src_.width;
        for (int64_t x = 1; x < width - 1; ++x) {
            out[2 * x] = onPixel(row[x - 1], row[x], row[x + 1]);
            out[2 * x + 1] = betweenPixels(row[x], row[x + 1]);
        }
        for (const int64_t x : {int64_t{0}, width - 1}) {
            out[2 * x] = onPixel(row[before(x, width)], row[x], row[after(x, width)]);
            out[2 * x + 1] = betweenPixels(row[x], row[after(x, width)]);
        }
    }

    Size src_;
    bool mirrorsFarEdge_;
    View<Sum> ring_;
};

}  // namespace qvl
