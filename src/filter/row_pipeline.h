// The row pipeline: its loop, for any kind of border, and then the arithmetic of each form.
//
// Most integer forms treat the middle of a row differently from its ends: they round it to nearest and the
// ends toward zero. Where the middle lies differs from form to form, and callers see it in the results.
#pragma once

#include "core/work_buffer.h"
#include "filter/pipeline.h"
#include "filter/row_orders.h"
#include "filter/window.h"

namespace qvl::row_pipeline {

// Pixels from .. to - 1 of a row.
struct Range {
    int64_t from, to;
};

// A Form names its types Src, Dst and Tap and its number of `channels`, and has two functions:
//
//     middle(kernel, width, borderType)       the Range of the middle of a row
//     filter(kernel, src, dst, n, isMiddle)   writes n elements; src is the element under tap 0 of the first
template <class Form>
void run(View<const typename Form::Src> src, typename Form::Dst* const* ppDst, Size roi,
         const Kernel<typename Form::Tap>& kernel, QvlBorderType borderType,
         const typename Form::Src* pBorderValue, uint8_t* pBuffer) {
    using Src = typename Form::Src;
    constexpr int C = Form::channels;
    Src* const ends =
        WorkBuffer(pBuffer).take<Src>(Bytes(C) * stretchScratch(roi.width, kernel.size, kernel.anchor));
    const Axis across = Border{borderType}.across(roi.width);
    const Range middle = Form::middle(kernel, roi.width, borderType);
    for (int64_t y = 0; y < roi.height; ++y) {
        const auto filterStretch = [&](const Src* stretch, int64_t x, int64_t n) {
            const int64_t from = std::clamp<int64_t>(middle.from - x, 0, n);
            const int64_t to = std::clamp<int64_t>(middle.to - x, from, n);
            const auto filterPart = [&](int64_t first, int64_t end, bool isMiddle) {
                if (first == end) return;
                Form::filter(kernel, stretch + first * C, ppDst[y] + (x + first) * C, (end - first) * C,
                             isMiddle);
            };
            filterPart(0, from, false);
            filterPart(from, to, true);
            filterPart(to, n, false);
        };
        eachStretch<C>(src.row(y), across, kernel.size, kernel.anchor, pBorderValue, ends, filterStretch);
    }
}

// The outputs whose kernel stays inside the row.
template <class Tap>
Range interior(const Kernel<Tap>& kernel, int64_t width) {
    return {kernel.anchor, kernel.anchor + std::max<int64_t>(width - kernel.size + 1, 0)};
}

// The types of a form, and the usual middle.
template <class SrcType, class DstType, class TapType, int C>
struct BasicForm {
    using Src = SrcType;
    using Dst = DstType;
    using Tap = TapType;
    static constexpr int channels = C;

    static Range middle(const Kernel<Tap>& kernel, int64_t width, QvlBorderType) {
        return interior(kernel, width);
    }
};

struct Form16sC1 : BasicForm<int16_t, int16_t, int16_t, 1> {
    // Except with 3 or 5 taps, an interior of 16 pixels or fewer counts among the ends.
    static Range middle(const Kernel<Tap>& kernel, int64_t width, QvlBorderType) {
        return isThreeOrFive(kernel.size) || width - kernel.size >= 16 ? interior(kernel, width) : Range{};
    }

    QVL_FLATTEN static void filter(const Kernel<Tap>& kernel, const Src* src, Dst* dst, int64_t n,
                                   bool isMiddle) {
        const Tap* const taps = kernel.taps;
        const int size = kernel.size;
        const float factor = kernel.reciprocal();
        const auto sumDividedTaps = [=](auto order) {
            eachRowSum<1>(src, ScaledTaps<Tap>{taps, factor}, size, n, order,
                          [=](int64_t i, auto sum) { storeRounded(dst + i, sum, isMiddle); });
        };
        const bool sumsFitInt32 = kernel.absoluteSum() < 65535;
        if (isThreeOrFive(size)) {
            if (isMiddle && !sumsFitInt32) return sumDividedTaps(InOrder());
            eachExactSum(kernel, n, UnderRowTap<1, Src>{src},
                         [=](int64_t i, auto sum) { storeRounded(dst + i, sum * factor, isMiddle); });
        } else if (!isMiddle) {
            sumDividedTaps(InFourLanes());
        } else if (!sumsFitInt32 || std::find(taps, taps + size, INT16_MIN) != taps + size) {
            sumDividedTaps(ByThrees());
        } else {
            eachLane<F16>(n, [=](auto lane, int64_t i) {
                storeNearest(dst + i, sumInExactFours<decltype(lane)>(taps, size, src + i) * factor);
            });
        }
    }

    // Exact sums of four products each, and then the remaining products, added as floats.
    template <class F>
    static F sumInExactFours(const Tap* taps, int size, const Src* src) {
        const auto exactSum = [=](int first, int count) {
            const Sums32<int32_t, Src, AnyTaps<const Tap*>> part{{taps + first, count}};
            return part.at<F>(UnderRowTap<1, Src>{src + first}, 0);
        };
        F sum{};
        int j = 0;
        for (; j + 4 <= size; j += 4) sum = sum + exactSum(j, 4);
        for (; j < size; ++j) sum = sum + exactSum(j, 1);
        return sum;
    }
};

struct Form16sC3 : BasicForm<int16_t, int16_t, int16_t, 3> {
    // The interior without its last pixel, cut down to a multiple of four pixels.
    static Range middle(const Kernel<Tap>& kernel, int64_t width, QvlBorderType) {
        return {kernel.anchor, kernel.anchor + std::max<int64_t>(width - kernel.size, 0) / 4 * 4};
    }

    // The middle divides the taps, the ends divide the sum.
    QVL_FLATTEN static void filter(const Kernel<Tap>& kernel, const Src* src, Dst* dst, int64_t n,
                                   bool isMiddle) {
        const float factor = kernel.reciprocal();
        const auto storeDivided = [=](int64_t i, auto sum) { storeRounded(dst + i, sum * factor, isMiddle); };
        if (isExactInFloats(kernel)) {
            eachExactSum(kernel, n, UnderRowTap<3, Src>{src}, storeDivided);
        } else if (isMiddle) {
            eachRowSum<3>(src, ScaledTaps<Tap>{kernel.taps, factor}, kernel.size, n, InOrder(),
                          [=](int64_t i, auto sum) { storeNearest(dst + i, sum); });
        } else {
            eachRowSum<3>(src, ScaledTaps<Tap>{kernel.taps, 1}, kernel.size, n, InOrder(), storeDivided);
        }
    }
};

template <int C>
struct Form8u16s : BasicForm<uint8_t, int16_t, int16_t, C> {
    // With three channels and other than 3 or 5 taps, the interior is cut down to a multiple of four pixels.
    static Range middle(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType) {
        const auto [from, to] = interior(kernel, width);
        return {from, C == 1 || isThreeOrFive(kernel.size) ? to : from + (to - from) / 4 * 4};
    }

    QVL_FLATTEN static void filter(const Kernel<int16_t>& kernel, const uint8_t* src, int16_t* dst, int64_t n,
                                   bool isMiddle) {
        const float factor = kernel.reciprocal();
        eachExactSum(kernel, n, UnderRowTap<C, uint8_t>{src},
                     [=](int64_t i, auto sum) { storeRounded(dst + i, sum * factor, isMiddle); });
    }
};

// The whole row is rounded toward zero.
template <int C>
struct Form16u : BasicForm<uint16_t, uint16_t, uint16_t, C> {
    QVL_FLATTEN static void filter(const Kernel<uint16_t>& kernel, const uint16_t* src, uint16_t* dst,
                                   int64_t n, bool) {
        const float factor = kernel.reciprocal();
        eachRowSum<C>(src, ScaledTaps<uint16_t>{kernel.taps, 1}, kernel.size, n, InOrder(),
                      [=](int64_t i, auto sum) { storeTruncated(dst + i, sum * factor); });
    }
};

template <int C>
struct Form32f : BasicForm<float, float, float, C> {
    QVL_FLATTEN static void filter(const Kernel<float>& kernel, const float* src, float* dst, int64_t n,
                                   bool) {
        const auto storeSums = [=](auto order) {
            eachRowSum<C>(src, kernel.taps, kernel.size, n, order,
                          [=](int64_t i, auto sum) { storeFloats(dst + i, sum); });
        };
        if (C == 3 || kernel.size == 3) {
            storeSums(InOrder());
        } else if (kernel.size != 5) {
            storeSums(InFourLanes());
        } else if (isSymmetric(kernel.taps, 5)) {
            storeSums(Symmetric());
        } else {
            storeSums(EvenAndOdd());
        }
    }
};

// Sums wrap around to 16 bits in the middle of a row and to 32 bits at its ends.
template <int C>
struct FormLow16s : BasicForm<int16_t, int16_t, int16_t, C> {
    // The interior, with one exception, in which the middle begins at pixel 0 and is a multiple of eight
    // pixels long. It is meant for 1 4 6 4 1, but the values of the taps are not looked at.
    static Range middle(const Kernel<int16_t>& kernel, int64_t width, QvlBorderType borderType) {
        const bool isSymmetricFiveBy16 =
            kernel.size == 5 && kernel.anchor == 2 && kernel.divisor == 16 && isSymmetric(kernel.taps, 5);
        const bool beginsAtZero =
            C == 1 && isSymmetricFiveBy16 && borderType == QVL_BORDER_REPLICATE && width >= 11;
        return beginsAtZero ? Range{0, (width - 2) / 8 * 8} : interior(kernel, width);
    }

    QVL_FLATTEN static void filter(const Kernel<int16_t>& kernel, const int16_t* src, int16_t* dst, int64_t n,
                                   bool isMiddle) {
        const UnderRowTap<C, int16_t> underTap{src};
        if (isMiddle) return storeLowQuotients(kernel, n, underTap, dst);
        const AnyTaps<const int16_t*> taps{kernel.taps, kernel.size};
        for (int64_t i = 0; i < n; ++i) {
            const uint32_t product = wrappedSum(taps, underTap, i) * lowReciprocal(kernel.divisor);
            dst[i] = static_cast<int16_t>(static_cast<int32_t>(product) >> lowFractionBits);
        }
    }
};

}  // namespace qvl::row_pipeline
