// Opening, closing, top-hat, black-hat and gradient: two passes of dilation and erosion, and a difference.
// Pixels and Bits know how one pass and the difference are done; what follows them is written once for both.
#pragma once

#include "image/subtract.h"
#include "morph/arguments.h"
#include "vector/threshold.h"

namespace qvl {

template <int channels, class T>
struct Pixels : MorphArguments<channels, T> {
    static constexpr bool floats = std::floating_point<T>;

    static View<T> take(WorkBuffer& work, Size size) {
        return takeRows<T>(work, size.height, Bytes(size.width) * channels);
    }
    static View<const T> at(View<const T> image, int64_t x, int64_t y) {
        return {image.row(y) + x * channels, image.step};
    }

    template <class Op>
    void pass(View<const T> from, View<T> to, Size size, const Element& element, Border border,
              WorkBuffer work) const {
        morph<Op, channels>(from, to, size, element, border, this->value, work);
    }

    // Destination = a - b, saturated; it may be one of them. Differences below 0 become 0 unless `negative`
    // lets a signed type keep them.
    void subtract(View<const T> a, View<const T> b, bool negative, WorkBuffer) const {
        if (negative || std::is_unsigned_v<T>) {
            subRoiSfs<T, channels>(b, a, this->dst, this->roi);
        } else {
            subRoiSfs<T, channels>(b, a, this->dst, this->roi, 0, ClampRule<T, ThresholdSide::below>{0});
        }
    }
};

struct BitDifference {
    static uint64_t of(uint64_t a, uint64_t b) { return a & ~b; }
};

struct Bits : BitArguments {
    static constexpr bool floats = false;

    template <class>
    QvlBorderType borderCode() const {
        return code;
    }

    static BitView<uint8_t> take(WorkBuffer& work, Size size) {
        const View<uint8_t> rows = takeRows<uint8_t>(work, size.height, (size.width + 7) / 8);
        return {rows.data, rows.step, 0};
    }
    static BitView<const uint8_t> at(BitView<const uint8_t> image, int64_t x, int64_t y) {
        return {image.row(y), image.step, image.bit + x};
    }

    template <class Op>
    void pass(BitView<const uint8_t> from, BitView<uint8_t> to, Size size, const Element& element,
              Border border, WorkBuffer work) const {
        using BitOp = std::conditional_t<std::same_as<Op, Dilation>, BitDilation, BitErosion>;
        morphBits<BitOp>(from, to, size, element, border, outside(), work);
    }

    void subtract(BitView<const uint8_t> a, BitView<const uint8_t> b, bool, WorkBuffer work) const {
        const BitView<uint8_t> to = dst;
        const int64_t words = (to.bit + roi.width + 63) / 64;
        uint64_t* const result = work.take<uint64_t>(words);
        // A row of an image, copied to where whole words may be read, with its bits in the places of the
        // result.
        const auto row = [&](const BitView<const uint8_t>& image, int64_t y, uint64_t* copy) {
            std::memcpy(copy + 1, image.row(y), (image.bit + roi.width + 7) / 8);
            return ShiftedRow(copy, 64 + image.bit - to.bit);
        };
        uint64_t *const copyA = work.take<uint64_t>(words + 2), *const copyB = work.take<uint64_t>(words + 2);
        for (int64_t y = 0; y < roi.height; ++y) {
            combine<BitDifference>(result, words, row(a, y, copyA), row(b, y, copyB));
            copyBits(to.row(y), to.bit, to.bit + roi.width, reinterpret_cast<uint8_t*>(result));
        }
    }
};

// How far the image between two passes goes on beyond the region: by half a mask on the sides where the
// second pass finds pixels in memory. A turned mask may reach less far, but a reflection on a narrow image
// does not.
struct Margins {
    int64_t left, right, top, bottom;

    Margins(const Element& element, QvlBorderType second)
        : left(second & QVL_BORDER_LEFT_IN_MEMORY ? element.width / 2 : 0),
          right(second & QVL_BORDER_RIGHT_IN_MEMORY ? element.width / 2 : 0),
          top(second & QVL_BORDER_TOP_IN_MEMORY ? element.height / 2 : 0),
          bottom(second & QVL_BORDER_BOTTOM_IN_MEMORY ? element.height / 2 : 0) {}
    Size around(Size roi) const { return {left + roi.width + right, top + roi.height + bottom}; }
};

// First from the source to an image in the work buffer, Second from there to the destination.
template <class First, class Second>
void twoPasses(const auto& a, Border first, Border second) {
    const Element element(a.spec);
    const Margins margins(element, second.code);
    const Size all = margins.around(a.roi);
    WorkBuffer work(a.buffer);
    const auto between = a.take(work, all);
    a.template pass<First>(a.at(a.src, -margins.left, -margins.top), between, all, element, first, work);
    a.template pass<Second>(a.at(between, margins.left, margins.top), a.dst, a.roi, element.second(), second,
                            work);
}

// Dilation minus erosion. The destination may be the source: it is written last.
void gradient(const auto& a, const Element& eroding, Border border, bool negative) {
    WorkBuffer work(a.buffer);
    const auto eroded = a.take(work, a.roi);
    a.template pass<Erosion>(a.src, eroded, a.roi, eroding, border, work);
    a.template pass<Dilation>(a.src, a.dst, a.roi, Element(a.spec), border, work);
    a.subtract(a.dst, eroded, negative, work);
}

}  // namespace qvl
