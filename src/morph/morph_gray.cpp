#include "qvlcv/morph_gray.h"

#include <algorithm>
#include <cstring>

#include "core/check.h"
#include "core/unaligned.h"
#include "image/border.h"
#include "morph/extremes.h"
#include "morph/strips.h"
#include "simd/simd.h"

namespace qvl {
namespace {

// The start of the state; the values of the structuring element follow it, four bytes each. The state may lie
// at any address, so its parts are copied in and out.
struct StateHeader {
    QvlSize mask;
    QvlPoint anchor;
    QvlSize largestRoi;
    // The size of the state is part of the interface.
    int64_t unused;
};

// A structuring element with a value at every position, row after row.
struct GrayElement {
    QvlSize size;
    QvlPoint anchor;
    const std::byte* values;
};

// A value of the element, added to 16 bytes of pixels. Bytes saturate in each sum, which leaves the same
// extreme as saturating at the end. The value may be any int32, as a state made for floats is not refused.
struct ByteSum {
    __m128i up, down;
    explicit ByteSum(int32_t value)
        : up(_mm_set1_epi8(static_cast<char>(std::max(value, 0)))),
          down(_mm_set1_epi8(static_cast<char>(std::max(-int64_t{value}, int64_t{0})))) {}
    Simd<uint8_t> operator()(const uint8_t* p) const {
        return reinterpret_cast<Simd<uint8_t>>(_mm_subs_epu8(_mm_adds_epu8(loadAt<__m128i>(p), up), down));
    }
};
struct FloatSum {
    float value;
    Simd<float> operator()(const float* p) const { return loadAt<Simd<float>>(p) + value; }
};

// Pixels first .. first + count - 1 of the extended row: in place, or in `copy` if they reach into the
// border.
template <class T>
const T* extendedPixels(const T* row, int64_t first, int64_t count, const Axis& across, T* copy) {
    if (first >= 0 && first + count <= across.size) return row + first;
    extendRow(copy, row, first, count, across, T{});
    return copy;
}

// The results of a block, a part of a row, stay in eight SIMD registers while the whole element passes over
// it.
template <class T>
constexpr int64_t blockSize = 128 / sizeof(T);

// Writes the results of the block that begins at (x, y). Op is Larger for dilation, Smaller for erosion.
template <class Op, class T>
void morphBlock(View<const T> src, const Axis& across, const Axis& down, int64_t x, int64_t y,
                const GrayElement& element, T* dst) {
    using Value = std::conditional_t<std::same_as<T, float>, float, int32_t>;
    using Sum = std::conditional_t<std::same_as<T, float>, FloatSum, ByteSum>;
    constexpr int64_t block = blockSize<T>, lanes = laneCount<T>;
    const std::byte* values = element.values;

    Simd<T> best[block / lanes];
    std::fill_n(best, block / lanes, broadcast(finiteNeutral<Op, T>));
    for (int64_t j = 0; j < element.size.height; ++j) {
        const T* row = src.row(down.source(y + j - element.anchor.y));
        // A row of the element is taken in pieces, so that the pixels under one piece fit into `copy`.
        for (int64_t i = 0; i < element.size.width; i += block) {
            const int64_t positions = std::min(block, element.size.width - i);
            T copy[2 * block];
            const T* p = extendedPixels(row, x + i - element.anchor.x, block + positions - 1, across, copy);
            for (int64_t k = 0; k < positions; ++k, values += sizeof(Value)) {
                const Sum sum{loadAt<Value>(values)};
                for (int64_t v = 0; v < block / lanes; ++v) {
                    best[v] = Op::of(sum(p + k + v * lanes), best[v]);
                }
            }
        }
    }
    // A copy of variable length can take as long as the sums of a 3 x 3 element, so whole blocks avoid it.
    if (x + block <= across.size) {
        storeAt(dst, best);
    } else {
        std::memcpy(dst, best, (across.size - x) * sizeof(T));
    }
}

// Writes the results of row y from column `firstX` on.
template <class Op, class T>
void morphRow(View<const T> src, Size size, int64_t firstX, int64_t y, const GrayElement& element, T* dst) {
    const Axis across{size.width, QVL_BORDER_REPLICATE}, down{size.height, QVL_BORDER_REPLICATE};
    for (int64_t x = firstX; x < size.width; x += blockSize<T>) {
        morphBlock<Op>(src, across, down, x, y, element, dst + (x - firstX));
    }
}

template <class Op, class T>
void morphImage(View<const T> src, View<T> dst, Size roi, const GrayElement& element) {
    // Row by row, the rest of the last block is computed in vain; in strips, the border between the rows is.
    const int64_t rowLength = roi.width + element.size.width - 1;
    const bool stripsPay = rowLength <= Bytes(roi.width).roundedUp(blockSize<T>) + blockSize<T> / 8;
    const Strips<T> strips(rowLength, element.size.height);
    constexpr int64_t fewestRows = 8;
    if (!stripsPay || !strips.holdShortRows(fewestRows)) {
        for (int64_t y = 0; y < roi.height; ++y) morphRow<Op>(src, roi, 0, y, element, dst.row(y));
        return;
    }

    const QvlPoint anchor = element.anchor;
    const Axis across{roi.width, QVL_BORDER_REPLICATE}, down{roi.height, QVL_BORDER_REPLICATE};
    const auto read = [&](int64_t i, T* row) {
        extendRow(row, src.row(down.source(i - anchor.y)), -anchor.x, rowLength, across, T{});
    };
    const auto compute = [&](const T* source, T* result, int64_t rows) {
        // The strip as an image of long rows that overlap, one under each row of the mask.
        const View<const T> longRows{source, rowLength * int64_t{sizeof(T)}};
        morphRow<Op>(longRows, {rows * rowLength, element.size.height}, anchor.x, anchor.y, element, result);
    };
    const auto write = [&](int64_t y, const T* row) { std::copy_n(row, roi.width, dst.row(y)); };
    strips.walk(roi.height, read, compute, write);
}

template <class Op, class T>
QvlStatus morphGray(View<const T> src, View<T> dst, Size roi, QvlBorderType border,
                    const QvlMorphGrayState* pState) {
    Check check;
    check.notNull(src.data, dst.data, pState);
    check.size(roi);
    check.steps(roi.width, sizeof(T), src.step, dst.step);
    check.aligned(sizeof(T), src.step, dst.step);
    check.require(border == QVL_BORDER_REPLICATE, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();
    const auto header = loadAt<StateHeader>(pState);
    if (header.largestRoi.width < roi.width || header.largestRoi.height < roi.height) return QVL_ERR_SIZE;

    const GrayElement element{header.mask, header.anchor,
                              reinterpret_cast<const std::byte*>(pState) + sizeof header};
    morphImage<Op>(src, dst, roi, element);
    return QVL_OK;
}

// ---- Preparing the state ----

Bytes stateSize(QvlSize mask) { return Bytes(mask.width) * mask.height * 4 + sizeof(StateHeader); }

QvlStatus getSize(QvlSize roi, const void* pMask, QvlSize mask, int32_t* pSize) {
    Check check;
    check.notNull(pMask, pSize);
    check.size(roi);
    check.size(mask);
    return check.report(stateSize(mask), pSize);
}

// With a value of 255 or -255 every byte saturates, so larger ones are stored as those.
int32_t stored(int32_t value) { return std::clamp(value, -255, 255); }
float stored(float value) { return value; }

template <class Value>
QvlStatus init(QvlMorphGrayState* pState, QvlSize roi, const Value* pMask, QvlSize mask, QvlPoint anchor) {
    Check check;
    check.notNull(pMask, pState);
    check.size(roi);
    check.size(mask);
    check.require(stateSize(mask).fits<int32_t>(), QVL_ERR_SIZE);
    check.require(Size(mask).contains(anchor.x, anchor.y), QVL_ERR_ANCHOR);
    if (check.failed()) return check.status();

    const StateHeader header{mask, anchor, roi, 0};
    auto* out = reinterpret_cast<std::byte*>(pState);
    storeAt(out, header);
    out += sizeof header;
    for (int64_t i = 0; i < int64_t{mask.width} * mask.height; ++i) {
        storeAt(out + i * sizeof(Value), stored(pMask[i]));
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define GRAY_GET_SIZE(name, Value)                                                  \
    QvlStatus name(QvlSize roi, const Value* pMask, QvlSize mask, int32_t* pSize) { \
        return getSize(roi, pMask, mask, pSize);                                    \
    }
GRAY_GET_SIZE(qvliMorphGrayGetSize_8u_C1R, int32_t)
GRAY_GET_SIZE(qvliMorphGrayGetSize_32f_C1R, float)

#define GRAY_INIT(name, Value)                                                               \
    QvlStatus name(QvlMorphGrayState* pState, QvlSize roi, const Value* pMask, QvlSize mask, \
                   QvlPoint anchor) {                                                        \
        return init(pState, roi, pMask, mask, anchor);                                       \
    }
GRAY_INIT(qvliMorphGrayInit_8u_C1R, int32_t)
GRAY_INIT(qvliMorphGrayInit_32f_C1R, float)

#define GRAY_MORPH(name, T, Op)                                                           \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roi, \
                   QvlBorderType border, const QvlMorphGrayState* pState) {               \
        return morphGray<Op, T>({pSrc, srcStep}, {pDst, dstStep}, roi, border, pState);   \
    }
GRAY_MORPH(qvliGrayDilateBorder_8u_C1R, uint8_t, Larger)
GRAY_MORPH(qvliGrayDilateBorder_32f_C1R, float, Larger)
GRAY_MORPH(qvliGrayErodeBorder_8u_C1R, uint8_t, Smaller)
GRAY_MORPH(qvliGrayErodeBorder_32f_C1R, float, Smaller)
