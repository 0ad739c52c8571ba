// The structuring element of flat morphology, as it lies in a caller's spec.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "core/bytes.h"
#include "core/unaligned.h"
#include "qvlcv/morph_advanced.h"

namespace qvl {

// A mask of any size and its anchor, the position that lies on the result pixel. Position (i, j) then covers
// the source pixel i - left columns and j - above rows away: the mask is not reflected.
//
// Every spec of flat morphology holds one, written by `store`, for all types of images and all operations. A
// spec contains no pointer and needs no alignment, so it may start anywhere and may be moved.
class StructuringElement {
  public:
    int64_t width = 1, height = 1;
    // The columns and rows before the anchor.
    int64_t left = 0, above = 0;
    // How many positions are set.
    int64_t count = 1;
    QvlMorphMode mode = QVL_MORPH_DEFAULT;

    // A single position, which leaves an image as it is.
    StructuringElement() = default;

    // Refers to the mask in the spec, without copying it.
    explicit StructuringElement(const void* spec) {
        const auto header = loadAt<SpecHeader>(spec);
        width = header.width;
        height = header.height;
        left = (width - 1) / 2;
        above = (height - 1) / 2;
        count = header.count;
        mode = header.mode;
        first_ = static_cast<const uint8_t*>(spec) + sizeof header;
    }

    static void store(void* spec, const uint8_t* mask, Size size) {
        const int64_t n = size.width * size.height;
        const SpecHeader header{size.width, size.height, n - std::count(mask, mask + n, 0),
                                QVL_MORPH_DEFAULT};
        std::memcpy(static_cast<std::byte*>(spec) + sizeof header, mask, n);
        storeAt(spec, header);
    }
    static void setMode(void* spec, QvlMorphMode mode) {
        storeAt(static_cast<std::byte*>(spec) + offsetof(SpecHeader, mode), mode);
    }

    int64_t right() const { return width - 1 - left; }
    int64_t below() const { return height - 1 - above; }
    bool isFull() const { return count == width * height; }
    bool has(int64_t i, int64_t j) const { return first_[(j * width + i) * step_] != 0; }

    // Turned by 180 degrees about the anchor: the same mask, read backwards.
    StructuringElement turned() const {
        StructuringElement other = *this;
        other.left = right();
        other.above = below();
        other.first_ += (width * height - 1) * step_;
        other.step_ = -step_;
        return other;
    }

    StructuringElement forSecondPass() const { return mode & QVL_MORPH_SAME_MASK ? *this : turned(); }
    bool keepsNegative() const { return (mode & QVL_MORPH_KEEP_NEGATIVE) != 0; }

  private:
    // The bytes of the mask follow it.
    struct SpecHeader {
        int64_t width, height, count;
        QvlMorphMode mode;
    };
    static constexpr uint8_t singlePosition = 1;
    const uint8_t* first_ = &singlePosition;
    ptrdiff_t step_ = 1;
};

}  // namespace qvl
