// Opening, closing, top-hat, black-hat and gradient: two passes of dilation and erosion, and a difference.
// PixelPasses and BitPasses say how one pass and a difference are done; the rest is written once for both.
#pragma once

#include "image/subtract.h"
#include "morph/arguments.h"
#include "vector/threshold.h"

namespace qvl {

// The arguments of a call, with the steps that the operations are made of:
//   takeImage(work, size)          an image in the work buffer
//   partFrom(image, x, y)          the part of an image whose first pixel is (x, y)
//   pass<Op>(from, to, ...)        one dilation or erosion, with the call's border value
//   subtract(a, b, ...)            destination = a - b, saturated; the destination may be a or b
template <class Arguments>
concept MorphPasses = requires(const Arguments& args, WorkBuffer& work) {
    args.subtract(args.partFrom(args.src, 0, 0), args.takeImage(work, args.roi), false, work);
};

template <int channels, class T>
struct PixelPasses : PixelArguments<channels, T> {
    static constexpr bool isFloat = std::floating_point<T>;

    static View<T> takeImage(WorkBuffer& work, Size size) {
        return takeRows<T>(work, size.height, Bytes(size.width) * channels);
    }
    static View<const T> partFrom(View<const T> image, int64_t x, int64_t y) {
        return image.from(x * channels, y);
    }

    template <class Op>
    void pass(View<const T> from, View<T> to, Size size, const StructuringElement& element, Border passBorder,
              WorkBuffer work) const {
        morph<Op, channels>(from, to, size, element, passBorder, this->borderValue, work);
    }

    // Differences below 0 become 0, unless the type is signed and keeps them.
    void subtract(View<const T> a, View<const T> b, bool keepNegative, WorkBuffer) const {
        if (keepNegative || std::is_unsigned_v<T>) {
            subRoiSfs<T, channels>(b, a, this->dst, this->roi);
        } else {
            subRoiSfs<T, channels>(b, a, this->dst, this->roi, 0, ClampRule<T, ThresholdSide::below>{0});
        }
    }
};

struct BitDifference {
    static uint64_t of(uint64_t a, uint64_t b) { return a & ~b; }
};

struct BitPasses : BitArguments {
    static constexpr bool isFloat = false;

    template <class>
    Border borderOf32BitForm() const {
        return border;
    }

    static BitView<uint8_t> takeImage(WorkBuffer& work, Size size) {
        const View<uint8_t> rows = takeRows<uint8_t>(work, size.height, (size.width + 7) / 8);
        return {rows.data, rows.step, 0};
    }
    static BitView<const uint8_t> partFrom(BitView<const uint8_t> image, int64_t x, int64_t y) {
        return {image.row(y), image.step, image.bit + x};
    }

    template <class Op>
    void pass(BitView<const uint8_t> from, BitView<uint8_t> to, Size size, const StructuringElement& element,
              Border passBorder, WorkBuffer work) const {
        using BitOp = std::conditional_t<std::same_as<Op, Dilation>, BitDilation, BitErosion>;
        morphBits<BitOp>(from, to, size, element, passBorder, borderBit(), work);
    }

    void subtract(BitView<const uint8_t> a, BitView<const uint8_t> b, bool, WorkBuffer work) const {
        const BitView<uint8_t> to = dst;
        const int64_t words = (to.bit + roi.width + 63) / 64;
        uint64_t* const result = work.take<uint64_t>(words);
        uint64_t* const copyA = work.take<uint64_t>(words + 2);
        uint64_t* const copyB = work.take<uint64_t>(words + 2);
        // Copies a row to where whole words may be read, and shifts its bits to those of the destination.
        const auto alignedRow = [&](const BitView<const uint8_t>& image, int64_t y, uint64_t* copy) {
            std::memcpy(copy + 1, image.row(y), (image.bit + roi.width + 7) / 8);
            return ShiftedRow(copy, 64 + image.bit - to.bit);
        };
        for (int64_t y = 0; y < roi.height; ++y) {
            combine<BitDifference>(result, words, alignedRow(a, y, copyA), alignedRow(b, y, copyB));
            copyBits(to.row(y), to.bit, to.bit + roi.width, reinterpret_cast<uint8_t*>(result));
        }
    }
};

// How far the image between two passes extends beyond the ROI: by half a mask on the sides where the second
// pass reads pixels in memory. A turned mask may reach less far, but a mirror on a narrow image does not.
struct Margins {
    int64_t left, right, top, bottom;

    Margins(const StructuringElement& element, Border second)
        : left(second.isInMemory(QVL_BORDER_LEFT_IN_MEMORY) ? element.width / 2 : 0),
          right(second.isInMemory(QVL_BORDER_RIGHT_IN_MEMORY) ? element.width / 2 : 0),
          top(second.isInMemory(QVL_BORDER_TOP_IN_MEMORY) ? element.height / 2 : 0),
          bottom(second.isInMemory(QVL_BORDER_BOTTOM_IN_MEMORY) ? element.height / 2 : 0) {}
    Size around(Size roi) const { return {left + roi.width + right, top + roi.height + bottom}; }
};

// First from the source to an image in the work buffer, Second from there to the destination.
template <class First, class Second, MorphPasses Passes>
void twoPasses(const Passes& args, Border first, Border second) {
    const StructuringElement element(args.spec);
    const Margins margins(element, second);
    const Size withMargins = margins.around(args.roi);
    WorkBuffer work(args.buffer);
    const auto between = args.takeImage(work, withMargins);
    args.template pass<First>(args.partFrom(args.src, -margins.left, -margins.top), between, withMargins,
                              element, first, work);
    args.template pass<Second>(args.partFrom(between, margins.left, margins.top), args.dst, args.roi,
                               element.forSecondPass(), second, work);
}

// Dilation minus erosion. The destination may be the source: the erosion goes to the work buffer first.
template <MorphPasses Passes>
void dilationMinusErosion(const Passes& args, const StructuringElement& eroding, Border border,
                          bool keepNegative) {
    WorkBuffer work(args.buffer);
    const auto eroded = args.takeImage(work, args.roi);
    args.template pass<Erosion>(args.src, eroded, args.roi, eroding, border, work);
    args.template pass<Dilation>(args.src, args.dst, args.roi, StructuringElement(args.spec), border, work);
    args.subtract(args.dst, eroded, keepNegative, work);
}

}  // namespace qvl
