/*
 * Finds corners with the FAST segment test, drops those that a neighbour outscores if the mode
 * asks for it, and turns the resulting maps into a list. qvliFastNInit checks the parameters and
 * stores them in the caller's spec; qvliFastN_8u_C1R and qvliFastN2DToVec_8u copy them out and
 * check them again. detect moves down the ROI with three rows of scores in the caller's buffer.
 * The corner map joins type and orientation in one byte, which describe splits by the spec, so
 * both calls need the same mode and bins.
 */
#include "qvlcv/fast.h"

#include <algorithm>
#include <optional>

#include "core/check.h"
#include "core/unaligned.h"
#include "features/fast_circle.h"
#include "features/sparse.h"
#include "image/view.h"
#include "vector/rounding.h"

namespace qvl::fast {
namespace {

// The record in the caller's spec. The first byte of the spec tells how many bytes on it starts: 1 to 8.
struct Spec {
    static constexpr int32_t initialised = 0x4B617390;

    int32_t tag;
    QvlDataType dataType;
    int32_t channels;
    QvlSize image;
    int32_t radius, arcLength, bins, mode, threshold;
    // Part of the layout, but never read: the radius tells the circle, and cannot point anywhere.
    const QvlPoint* circlePoints;

    bool has(int32_t modeBit) const { return mode & modeBit; }
};
constexpr int specAlignment = 8;

// The columns and rows of the image that a call works on; the ends are not included.
struct Bounds {
    int64_t left, top, right, bottom;

    int64_t width() const { return right - left; }
    int64_t height() const { return bottom - top; }
};

// The scores and types of three consecutive rows of the ROI, with one more pixel on each side.
class ScoreRows {
  public:
    // The buffer holds three rows of scores, then three of types, each of width + 2 bytes. With a
    // width of 100, row 0 is in slot 1: its scores start at byte 103 and its types at byte 409.
    ScoreRows(uint8_t* buffer, int64_t width) : buffer_(buffer), length_(width + 2) {}

    // Row y of the image, from -1 on. Element 0 is the first column of the ROI.
    uint8_t* scores(int64_t y) const { return buffer_ + (y + 1) % 3 * length_ + 1; }
    uint8_t* types(int64_t y) const { return scores(y) + 3 * length_; }
    // Clears the extra pixel on both sides too. The types keep their old values, as detect reads a
    // type only where the score is not 0.
    void clearScores(int64_t y) const { std::fill_n(scores(y) - 1, length_, 0); }

  private:
    uint8_t* buffer_;
    int64_t length_;
};

// Three rows of scores and types take 6 x (width + 2) bytes. The rest is part of the interface, though
// unused.
Bytes bufferSize(int64_t width) { return Bytes(width) * 6 + 636; }

// Returns the number of corners.
int32_t detect(View<const uint8_t> src, View<uint8_t> cornerMap, View<uint8_t> scoreMap, Bounds roi,
               const Spec& spec, uint8_t* buffer) {
    const CircleOffsets circle(*circleOfRadius(spec.radius), src.step);
    const SegmentTest segmentTest(circle, spec.arcLength, saturated<uint8_t>(spec.threshold));
    std::optional<Orientation> orientation;
    if (spec.has(QVL_FASTN_ORIENTATION)) orientation.emplace(circle, spec.bins);
    const bool suppress = spec.has(QVL_FASTN_NMS), withScores = spec.has(QVL_FASTN_SCORE);

    // Suppression needs the scores of one more pixel around the ROI. No circle may leave the image.
    const int64_t reach = suppress ? 1 : 0, radius = spec.radius;
    // For an image 100 wide, radius 3 and suppression, an ROI over the full width is tested from 3
    // up to 97, and one from 10 to 20 is tested from 9 to 21. The result is empty if the ROI lies
    // wholly in the margin.
    const Bounds tested{std::max(roi.left - reach, radius), std::max(roi.top - reach, radius),
                        std::min(roi.right + reach, spec.image.width - radius),
                        std::min(roi.bottom + reach, spec.image.height - radius)};
    const ScoreRows rows(buffer, roi.width());
    const auto scoreRow = [&](int64_t y) {
        // Pixels that are not tested keep a score of 0, so they are no corners and outscore no
        // neighbour.
        rows.clearScores(y);
        if (y < tested.top || y >= tested.bottom || tested.width() <= 0) return;
        const int64_t first = tested.left - roi.left;
        segmentTest.testRow(src.row(y) + tested.left, tested.width(), rows.scores(y) + first,
                            rows.types(y) + first);
    };

    int64_t count = 0;
    // Two rows are scored in advance, and the loop adds row y + 1, which takes the slot of row y -
    // 2. So the rows on both sides are complete when row y is judged, and each row is scored once.
    scoreRow(roi.top - 1);
    scoreRow(roi.top);
    for (int64_t y = roi.top; y < roi.bottom; ++y) {
        scoreRow(y + 1);
        const uint8_t *above = rows.scores(y - 1), *scores = rows.scores(y), *below = rows.scores(y + 1);
        const uint8_t *types = rows.types(y), *pixels = src.row(y) + roi.left;
        uint8_t* cornersOut = cornerMap.row(y - roi.top);
        uint8_t* scoresOut = withScores ? scoreMap.row(y - roi.top) : nullptr;
        std::fill_n(cornersOut, roi.width(), 0);
        if (withScores) std::fill_n(scoresOut, roi.width(), 0);

        const auto isCorner = [=]<class V>(V, int64_t x) {
            const V score = loadAt<V>(scores + x);
            if (!suppress) return score != 0;
            // Of two neighbours with the same score, say 40, both can stay corners: only a larger
            // score drops a pixel.
            return score != 0 && score >= largestAround<V>(above + x, scores + x, below + x);
        };
        eachWhere<uint8_t>(roi.width(), isCorner, [&](int64_t x) {
            // A bin of 0 leaves the type alone in the byte, so the type of a corner must not be 0:
            // qvliFastN2DToVec_8u finds corners as the bytes that are not 0.
            cornersOut[x] = uint8_t(types[x] | (orientation ? orientation->bin(pixels + x) : 0));
            if (withScores) scoresOut[x] = scores[x];
            ++count;
        });
    }
    return saturated<int32_t>(count);
}

QvlFastNCorner describe(int64_t x, int64_t y, View<const uint8_t> cornerMap, View<const uint8_t> scoreMap,
                        const Spec& spec) {
    const uint8_t code = cornerMap.row(y)[x];
    const int32_t type = code & QVL_FASTN_DARKER_ARC ? QVL_FASTN_TYPE_DARKER : QVL_FASTN_TYPE_BRIGHTER;
    QvlFastNCorner corner{int32_t(x), int32_t(y), type, -1, -1, -1};
    if (spec.has(QVL_FASTN_ORIENTATION)) {
        corner.bin = code & QVL_FASTN_BIN_MASK;
        // Bin 3 of 8 gives 3 x 360 x 0.125 = 135 degrees. Dividing by the bins instead could round
        // differently where 1 / bins is not exact.
        corner.angle = (float(corner.bin) * 360) * (1 / float(spec.bins));
    }
    if (spec.has(QVL_FASTN_SCORE)) corner.score = scoreMap.row(y)[x];
    return corner;
}

// A record without a tag where there is none to read.
Spec readSpec(const QvlFastNSpec* pSpec) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(pSpec);
    // The callers read the spec before they check their pointers, so null must be handled here. An
    // offset outside 1 to 8 is not followed; the empty record then fails the test of the tag.
    const bool located = bytes != nullptr && bytes[0] >= 1 && bytes[0] <= specAlignment;
    return located ? loadAt<Spec>(bytes + bytes[0]) : Spec{};
}

void checkPixels(Check& check, const Spec& spec) {
    check.require(spec.dataType == QVL_8U, QVL_ERR_DATA_TYPE);
    check.require(spec.channels == 1, QVL_ERR_SINGLE_CHANNEL);
}

void checkMode(Check& check, const Spec& spec) {
    constexpr int32_t known = QVL_FASTN_CORNER | QVL_FASTN_ORIENTATION | QVL_FASTN_SCORE | QVL_FASTN_NMS;
    check.require((spec.mode & ~known) == 0 && spec.has(QVL_FASTN_CORNER), QVL_ERR_BAD_ARG);
    check.require(!spec.has(QVL_FASTN_NMS) || spec.has(QVL_FASTN_SCORE), QVL_ERR_BAD_ARG);
    check.require(!spec.has(QVL_FASTN_ORIENTATION) || (spec.bins >= 1 && spec.bins <= 64),
                  QVL_ERR_OUT_OF_RANGE);
}

void checkCircle(Check& check, const Spec& spec) {
    const Circle* circle = circleOfRadius(spec.radius);
    check.require(circle != nullptr, QVL_ERR_BAD_ARG);
    // On a circle of 16 points the arc may have 9 to 16, and two separate arcs that long do not
    // fit. The test is a lambda because circle is null for an unknown radius, and it must not run
    // then.
    check.require([&] { return spec.arcLength > circle->length / 2 && spec.arcLength <= circle->length; },
                  QVL_ERR_OUT_OF_RANGE);
}

}  // namespace
}  // namespace qvl::fast

using namespace qvl;
using namespace qvl::fast;

QvlStatus qvliFastNGetSize(QvlSize imageSize, int32_t radius, int32_t n, int32_t bins, int32_t mode,
                           QvlDataType dataType, int32_t numChannels, int32_t* pSpecSize) {
    const Spec spec{Spec::initialised, dataType, numChannels, imageSize, radius, n, bins, mode, 0, nullptr};
    Check check;
    check.notNull(pSpecSize);
    check.size(imageSize);
    checkPixels(check, spec);
    checkMode(check, spec);
    checkCircle(check, spec);
    if (check.failed()) return check.status();

    // The reported size is part of the interface, though less is used.
    return report(8 * circleOfRadius(radius)->length + 68, pSpecSize);
}

QvlStatus qvliFastNInit(QvlSize imageSize, int32_t radius, int32_t n, int32_t bins, int32_t mode,
                        float threshold, QvlDataType dataType, int32_t numChannels, QvlFastNSpec* pSpec) {
    Spec spec{Spec::initialised, dataType, numChannels, imageSize, radius, n, bins, mode, 0, nullptr};
    Check check;
    check.notNull(pSpec);
    check.size(imageSize);
    check.require(threshold >= 0, QVL_ERR_THRESHOLD);
    checkPixels(check, spec);
    checkMode(check, spec);
    checkCircle(check, spec);
    if (check.failed()) return check.status();

    // The fraction is dropped, so 10.7 becomes 10. The cap comes before the cast, which is
    // undefined for values beyond int32_t, and is taken in double because a float cannot hold
    // INT32_MAX exactly.
    spec.threshold = int32_t(std::min<double>(threshold, INT32_MAX));
    spec.circlePoints = circleOfRadius(radius)->points.data();
    auto* bytes = reinterpret_cast<uint8_t*>(pSpec);
    // An address 5 past a multiple of 8 gives 3, and a multiple of 8 gives 8. The offset is never
    // 0, so the record leaves the first byte free. Readers go by the stored offset, so a spec
    // copied to another alignment is still found.
    bytes[0] = uint8_t(specAlignment - reinterpret_cast<uintptr_t>(bytes) % specAlignment);
    storeAt(bytes + bytes[0], spec);
    return QVL_OK;
}

QvlStatus qvliFastNGetBufferSize(const QvlFastNSpec* pSpec, QvlSize roi, int32_t* pBufferSize) {
    if (pSpec == nullptr) return QVL_ERR_NULL_PTR;
    return reportForRoi(roi, bufferSize(roi.width), pBufferSize);
}

QvlStatus qvliFastN_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pCorner, int32_t cornerStep,
                           uint8_t* pScore, int32_t scoreStep, int32_t* pNumCorner, QvlPoint roiOffset,
                           QvlSize roiSize, const QvlFastNSpec* pSpec, uint8_t* pBuffer) {
    const Spec spec = readSpec(pSpec);
    Check check;
    check.notNull(pSrc, pCorner, pSpec, pBuffer, pNumCorner);
    check.size(roiSize);
    check.require(spec.tag == Spec::initialised, QVL_ERR_BAD_SPEC);
    checkPixels(check, spec);
    check.size(spec.image);
    checkMode(check, spec);
    if (spec.has(QVL_FASTN_SCORE)) check.notNull(pScore);
    checkCircle(check, spec);
    if (check.failed()) return check.status();

    // An offset of -5 with a width of 20 leaves columns 0 to 14. The sums are made in 64 bits, as
    // offset plus size can exceed int32_t.
    const Bounds roi{std::max(roiOffset.x, 0), std::max(roiOffset.y, 0),
                     std::min<int64_t>(int64_t{roiOffset.x} + roiSize.width, spec.image.width),
                     std::min<int64_t>(int64_t{roiOffset.y} + roiSize.height, spec.image.height)};
    // Nothing is written in this case, not even the number of corners.
    if (roi.width() <= 0 || roi.height() <= 0) return QVL_WARN_ROI_CLIPPED;
    if (!bufferSize(roi.width()).fits<int32_t>()) return QVL_ERR_SIZE;

    *pNumCorner = detect({pSrc, srcStep}, {pCorner, cornerStep}, {pScore, scoreStep}, roi, spec, pBuffer);
    return roi.width() == roiSize.width && roi.height() == roiSize.height ? QVL_OK : QVL_WARN_ROI_CLIPPED;
}

QvlStatus qvliFastN2DToVec_8u(const uint8_t* pCorner, int32_t cornerStep, const uint8_t* pScore,
                              int32_t scoreStep, QvlFastNCorner* pDst, QvlSize roi, int32_t maxLen,
                              int32_t* pNumCorner, const QvlFastNSpec* pSpec) {
    const Spec spec = readSpec(pSpec);
    Check check;
    check.notNull(pDst, pCorner, pNumCorner, pSpec);
    check.size(roi);
    check.require(maxLen >= 0, QVL_ERR_SIZE);
    check.require(spec.tag == Spec::initialised, QVL_ERR_BAD_SPEC);
    checkPixels(check, spec);
    checkMode(check, spec);
    if (spec.has(QVL_FASTN_SCORE)) check.notNull(pScore);
    if (check.failed()) return check.status();

    const View cornerMap{pCorner, cornerStep}, scoreMap{pScore, scoreStep};
    int64_t count = 0;
    for (int64_t y = 0; y < roi.height; ++y) {
        eachNonZero(cornerMap.row(y), roi.width, [&](int64_t x) {
            // Corners beyond maxLen are counted but not stored: with 25 corners and a maxLen of
            // 10, ten records are written and the reported number is 25. A maxLen of 0 only
            // counts.
            if (count < maxLen) pDst[count] = describe(x, y, cornerMap, scoreMap, spec);
            ++count;
        });
    }
    *pNumCorner = saturated<int32_t>(count);
    return QVL_OK;
}
