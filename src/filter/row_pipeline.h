// The row pipeline's arithmetic and its loop, for any kind of border.
#pragma once

#include "core/work_buffer.h"
#include "filter/pipeline.h"
#include "filter/window.h"

namespace qvl::row_pipeline {

// (l0 + l2) + (l1 + l3), where l0 is the sum of products 0, 4, 8 ..., and then the products that fill no four
struct InFourLanes {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        const int size = taps.size(), whole = size / 4 * 4;
        if (size < 4) return sumInOrder(taps, product);
        const auto lane = [&](int first) {
            auto s = product(first);
            for (int j = first + 4; j < whole; j += 4) s = s + product(j);
            return s;
        };
        auto s = (lane(0) + lane(2)) + (lane(1) + lane(3));
        for (int j = whole; j < size; ++j) s = s + product(j);
        return s;
    }
};

// (s + p0) + (p1 + p2) for every three products, and then the rest
struct ByThrees {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        const int size = taps.size();
        decltype(product(0)) s{};
        int j = 0;
        for (; j + 3 <= size; j += 3) s = (s + product(j)) + (product(j + 1) + product(j + 2));
        for (; j < size; ++j) s = s + product(j);
        return s;
    }
};

// ((p0 + p2) + p4) + (p1 + p3)
struct EvenAndOdd {
    template <class Taps, class Pixel>
    auto operator()(const Taps& taps, Pixel pixel) const {
        const auto product = [&](int j) { return taps[j] * pixel(j); };
        return ((product(0) + product(2)) + product(4)) + (product(1) + product(3));
    }
};

// The middle of a row is rounded to nearest, the rest toward zero. How far the middle goes differs from form
// to form, and results show it.
struct Range {
    int64_t from, to;
};

constexpr bool isUsual(int32_t taps) { return taps == 3 || taps == 5; }

// All outputs that read no pixel beyond the row.
template <class Tap>
Range inner(const Kernel<Tap>& kernel, int64_t width, QvlBorderType) {
    return {kernel.anchor, kernel.anchor + std::max<int64_t>(width - kernel.size + 1, 0)};
}
inline Range innerIfLong(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType border) {
    return isUsual(kernel.size) || width - kernel.size >= 16 ? inner(kernel, width, border) : Range{};
}
inline Range innerFours(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType border) {
    const auto [from, to] = inner(kernel, width, border);
    return {from, isUsual(kernel.size) ? to : from + (to - from) / 4 * 4};
}
inline Range innerFoursButLast(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType) {
    return {kernel.anchor, kernel.anchor + std::max<int64_t>(width - kernel.size, 0) / 4 * 4};
}
inline Range innerOrBinomial(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType border) {
    const bool isBinomial = border == QVL_BORDER_REPLICATE && kernel.size == 5 && kernel.anchor == 2 &&
                            kernel.divisor == 16 && isSymmetric(kernel.taps, 5) && width >= 11;
    return isBinomial ? Range{0, (width - 2) / 8 * 8} : inner(kernel, width, border);
}

// The arithmetic of each form makes n elements from the cells under tap 0. These functions are static so that
// the compiler inlines the sums that only they use; otherwise a row takes up to 40 % longer.

static inline void filter16sC1(const Kernel<int16_t>& kernel, const int16_t* cells, int16_t* dst, int64_t n,
                               bool isMiddle) {
    const int16_t* const taps = kernel.taps;
    const int size = kernel.size;
    const float factor = kernel.reciprocal();
    const auto divideTaps = [=](auto order) {
        eachRowSum<1>(cells, ScaledTaps<int16_t>{taps, factor}, size, n, order,
                      [=](int64_t i, auto sum) { store(dst + i, sum, isMiddle); });
    };
    const bool isLight = absoluteSum(taps, size) < 65535;
    if (isUsual(size)) {
        if (isMiddle && !isLight) return divideTaps(InOrder());
        eachExactSum(
            taps, size, n, [=](int j) { return cells + j; },
            [=](int64_t i, auto sum) { store(dst + i, sum * factor, isMiddle); });
    } else if (!isMiddle) {
        divideTaps(InFourLanes());
    } else if (!isLight || std::find(taps, taps + size, -32768) != taps + size) {
        divideTaps(ByThrees());
    } else {
        eachLane<F16>(n, [=](auto lane, int64_t i) {  // exact sums of four products, added as floats
            using F = decltype(lane);
            const auto under = [=](int j) { return cells + i + j; };
            F sum{};
            int j = 0;
            for (; j + 4 <= size; j += 4) sum = sum + exactSum<F, int32_t>(taps, j, j + 4, under);
            for (; j < size; ++j) sum = sum + exactSum<F, int32_t>(taps, j, j + 1, under);
            storeNearest(dst + i, sum * factor);
        });
    }
}

static inline void filter16sC3(const Kernel<int16_t>& kernel, const int16_t* cells, int16_t* dst, int64_t n,
                               bool isMiddle) {
    const float factor = kernel.reciprocal();
    const auto dividedSum = [=](int64_t i, auto sum) { store(dst + i, sum * factor, isMiddle); };
    if (isExactInFloats(kernel)) {
        eachExactSum(
            kernel.taps, kernel.size, n, [=](int j) { return cells + 3 * j; }, dividedSum);
    } else if (isMiddle) {
        eachRowSum<3>(cells, ScaledTaps<int16_t>{kernel.taps, factor}, kernel.size, n, InOrder(),
                      [=](int64_t i, auto sum) { storeNearest(dst + i, sum); });
    } else {
        eachRowSum<3>(cells, ScaledTaps<int16_t>{kernel.taps, 1}, kernel.size, n, InOrder(), dividedSum);
    }
}

template <int C>
static void filter16u(const Kernel<uint16_t>& kernel, const uint16_t* cells, uint16_t* dst, int64_t n, bool) {
    eachRowSum<C>(
        cells, ScaledTaps<uint16_t>{kernel.taps, 1}, kernel.size, n, InOrder(),
        [=, factor = kernel.reciprocal()](int64_t i, auto sum) { storeTruncated(dst + i, sum * factor); });
}

template <int C>
static void filter32f(const Kernel<float>& kernel, const float* cells, float* dst, int64_t n, bool) {
    const auto filter = [=](auto order) {
        eachRowSum<C>(cells, kernel.taps, kernel.size, n, order,
                      [=](int64_t i, auto sum) { storeFloats(dst + i, sum); });
    };
    if (C == 3 || kernel.size == 3) {
        filter(InOrder());
    } else if (kernel.size != 5) {
        filter(InFourLanes());
    } else if (isSymmetric(kernel.taps, 5)) {
        filter(Symmetric());
    } else {
        filter(EvenAndOdd());
    }
}

template <int C>
static void filter8u16s(const Kernel<int16_t>& kernel, const uint8_t* cells, int16_t* dst, int64_t n,
                        bool isMiddle) {
    eachExactSum(
        kernel.taps, kernel.size, n, [=](int64_t j) { return cells + j * C; },
        [=, factor = kernel.reciprocal()](int64_t i, auto sum) { store(dst + i, sum * factor, isMiddle); });
}

// Sums wrap to 16 bits in the middle of a row and to 32 bits elsewhere.
template <int C>
static void filterLow(const Kernel<int16_t>& kernel, const int16_t* cells, int16_t* dst, int64_t n,
                      bool isMiddle) {
    const auto under = [=](int64_t j) { return cells + j * C; };
    if (isMiddle) return filterLow(kernel, n, under, dst);
    for (int64_t i = 0; i < n; ++i) {
        const uint32_t product =
            wrappedSum(kernel.taps, kernel.size, i, under) * lowReciprocal(kernel.divisor);
        dst[i] = static_cast<int16_t>(static_cast<int32_t>(product) >> 14);
    }
}

// In what the forms differ.
template <class Src, class Dst, class Tap>
struct Form {
    Range (*middle)(const Kernel<Tap>& kernel, int64_t width, QvlBorderType border);
    void (*filter)(const Kernel<Tap>& kernel, const Src* cells, Dst* dst, int64_t n, bool isMiddle);
};

template <int C, class Src, class Dst, class Tap>
static void run(View<const Src> src, Dst* const* ppDst, Size roi, const Kernel<Tap>& kernel,
                QvlBorderType borderType, const Src* pBorderValue, uint8_t* pBuffer,
                const Form<Src, Dst, Tap>& form) {
    Src* const ends =
        WorkBuffer(pBuffer).take<Src>(Bytes(C) * stretchScratch(roi.width, kernel.size, kernel.anchor));
    const Axis across = Border{borderType}.across(roi.width);
    const Range middle = form.middle(kernel, roi.width, borderType);
    for (int64_t y = 0; y < roi.height; ++y) {
        const auto filterStretch = [&](const Src* cells, int64_t x, int64_t n) {
            const int64_t from = std::clamp<int64_t>(middle.from - x, 0, n);
            const int64_t to = std::clamp<int64_t>(middle.to - x, from, n);
            const auto part = [&](int64_t first, int64_t last, bool isMiddle) {
                if (first == last) return;
                form.filter(kernel, cells + first * C, ppDst[y] + (x + first) * C, (last - first) * C,
                            isMiddle);
            };
            part(0, from, false);
            part(from, to, true);
            part(to, n, false);
        };
        eachStretch<C>(src.row(y), across, kernel.size, kernel.anchor, pBorderValue, ends, filterStretch);
    }
}

}  // namespace qvl::row_pipeline
