// Exact Euclidean distances. Each column first gives the vertical distance v to its nearest seed. Along a
// row, the squared distance to the seed of column c is then the parabola (x - c)^2 + v^2, and the lowest
// parabola at x belongs to the nearest seed. Where seeds are near, all columns within reach are tried;
// elsewhere the lower envelope of the parabolas is built, whose cost does not grow with the distances.
#include "qvlcv/true_distance.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>

#include "core/check.h"
#include "core/unaligned.h"
#include "image/view.h"
#include "vector/extremes.h"

namespace qvl {
namespace {

// The reported size is part of the interface, though less is used.
constexpr Bytes trueDistanceBufferSize(Size roi) {
    return Bytes(std::max(roi.width, roi.height)).roundedUp(4) * 52 + 84;
}

// Without the term x^2, which all parabolas share, it is the line offset - 2 column x. Doubles hold the
// squares of every size exactly; floats would mistake the nearest seed beyond 4096 columns.
struct Parabola {
    double column, offset;
};

// Whether `middle` is nowhere below both of the others: `right` crosses it no later than it crosses `left`.
bool isHidden(Parabola left, Parabola middle, Parabola right) {
    return (right.offset - middle.offset) * (middle.column - left.column) <=
           (middle.offset - left.offset) * (right.column - middle.column);
}

// The parabolas that are the lowest somewhere, from left to right; returns their number. A vertical distance
// of the ROI's height or more stands for a column without a seed.
int64_t lowerEnvelope(const int32_t* vertical, Size roi, Parabola* envelope) {
    int64_t count = 0;
    for (int64_t x = 0; x < roi.width; ++x) {
        const int64_t v = vertical[x];
        if (v >= roi.height) continue;
        const Parabola next{static_cast<double>(x), static_cast<double>(x * x + v * v)};
        while (count >= 2 && isHidden(envelope[count - 2], envelope[count - 1], next)) --count;
        envelope[count++] = next;
    }
    return count;
}

// For each pixel of a row, the column of its nearest seed.
void findNearestColumns(const Parabola* envelope, int64_t count, int64_t width, int32_t* nearest) {
    // Each column is noted at the first pixel where it wins, and then carried to the right. Filling each
    // range by itself would mispredict a branch for each.
    std::fill_n(nearest, width + 1, static_cast<int32_t>(envelope[0].column));
    for (int64_t k = 1; k < count; ++k) {
        const Parabola left = envelope[k - 1], right = envelope[k];
        const double crossing = (right.offset - left.offset) / (2 * (right.column - left.column));
        const int64_t first = std::clamp<int64_t>(static_cast<int64_t>(crossing + 1), 0, width);
        nearest[first] = static_cast<int32_t>(right.column);
    }
    int32_t column = 0;
    for (int64_t x = 0; x < width; ++x) nearest[x] = column = std::max(column, nearest[x]);
}

void writeDistances(const int32_t* vertical, const int32_t* nearest, int32_t width, float* __restrict dst) {
    for (int32_t x = 0; x < width; ++x) {
        const double dx = x - nearest[x], dy = vertical[nearest[x]];
        dst[x] = std::sqrt(static_cast<float>(dy * dy) + static_cast<float>(dx * dx));
    }
}

// Finds the distances of a row, however long they are.
class EnvelopeSearch {
  public:
    EnvelopeSearch(Size roi, WorkBuffer& work)
        : roi_(roi), nearest_(work.take<int32_t>(roi.width + 1)), envelope_(work.take<Parabola>(roi.width)) {}

    void run(const int32_t* vertical, float* dst) const {
        const int64_t count = lowerEnvelope(vertical, roi_, envelope_);
        if (count == 0) {
            std::fill_n(dst, roi_.width, std::sqrt(FLT_MAX));
        } else {
            findNearestColumns(envelope_, count, roi_.width, nearest_);
            writeDistances(vertical, nearest_, static_cast<int32_t>(roi_.width), dst);
        }
    }

  private:
    Size roi_;
    int32_t* nearest_;
    Parabola* envelope_;
};

// Finds the distances of a row if all are known to be below `limit`. Their squares fit 16 bits, and the
// search has no branches that depend on the picture.
class DirectSearch {
  public:
    // From about this distance on the envelope is faster.
    static constexpr int32_t limit = 64;

    DirectSearch(Size roi, WorkBuffer& work) : roi_(roi), least_(work.take<int16_t>(roi.width)) {
        const int64_t margin = std::min<int64_t>(limit, roi.width), length = roi.width + 2 * margin;
        squares_ = work.take<int16_t>(length) + margin;
        std::fill_n(squares_ - margin, length, noSeed);
    }

    // No nearest seed is more than `reach` columns away.
    void run(const int32_t* vertical, int32_t reach, float* dst) const {
        const int64_t width = roi_.width;
        // A column whose seed is missing or lies beyond the limit cannot win.
        const auto tooFar = static_cast<int32_t>(std::min<int64_t>(roi_.height, limit));
        for (int64_t x = 0; x < width; ++x) {
            const auto v = static_cast<int16_t>(vertical[x]);
            least_[x] = squares_[x] = vertical[x] < tooFar ? static_cast<int16_t>(v * v) : noSeed;
        }
        for (int64_t dx = 1; dx <= std::min<int64_t>(reach, width); ++dx) {
#pragma GCC ivdep
#pragma GCC unroll 4
            for (int64_t x = 0; x < width; ++x) {
                const int16_t nearer = std::min(squares_[x - dx], squares_[x + dx]);
                least_[x] = std::min(least_[x], static_cast<int16_t>(nearer + dx * dx));
            }
        }
        for (int64_t x = 0; x < width; ++x) dst[x] = std::sqrt(static_cast<float>(least_[x]));
    }

  private:
    static constexpr int16_t noSeed = limit * limit;

    Size roi_;
    // For each pixel the least squared distance so far.
    int16_t* least_;
    // The squared vertical distances, with columns without a seed on both sides.
    int16_t* squares_;
};

QvlStatus trueDistance(View<const uint8_t> src, View<float> dst, Size roi, uint8_t* buffer) {
    Check check;
    check.notNull(src.data, dst.data, buffer);
    check.size(roi);
    check.require(trueDistanceBufferSize(roi).fits<int32_t>(), QVL_ERR_SIZE);
    check.steps(roi.width, 1, src.step);
    check.steps(roi.width, sizeof(float), dst.step);
    check.aligned(sizeof(float), dst.step);
    if (check.failed()) return check.status();

    WorkBuffer work(buffer);
    int32_t* const vertical = work.take<int32_t>(roi.width);
    const EnvelopeSearch byEnvelope(roi, work);
    const DirectSearch direct(roi, work);

    // Downwards: the distance to the nearest seed above. The destination keeps these integers for the way up.
    std::fill_n(vertical, roi.width, static_cast<int32_t>(roi.height));
    for (int64_t y = 0; y < roi.height; ++y) {
        const uint8_t* row = src.row(y);
        for (int64_t x = 0; x < roi.width; ++x) vertical[x] = (vertical[x] + 1) & -(row[x] != 0);
        std::memcpy(dst.row(y), vertical, roi.width * sizeof(int32_t));
    }

    // Upwards. No distance is more than 1 above that of the pixel below, which bounds those of the next row.
    float bound = FLT_MAX;
    for (int64_t y = roi.height - 1; y >= 0; --y) {
        float* const row = dst.row(y);
        const ArrayAt<int32_t> toSeedAbove{row};
        for (int64_t x = 0; x < roi.width; ++x) vertical[x] = std::min(vertical[x] + 1, toSeedAbove[x]);
        if (bound < DirectSearch::limit) {
            direct.run(vertical, static_cast<int32_t>(bound), row);
        } else {
            byEnvelope.run(vertical, row);
        }
        bound = rangeOf<float>(row, roi.width).high + 1;
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliTrueDistanceTransformGetBufferSize_8u32f_C1R(QvlSize roiSize, int32_t* pBufferSize) {
    return reportForRoi(roiSize, trueDistanceBufferSize(roiSize), pBufferSize);
}

QvlStatus qvliTrueDistanceTransform_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                              int32_t dstStep, QvlSize roiSize, uint8_t* pBuffer) {
    return trueDistance({pSrc, srcStep}, {pDst, dstStep}, roiSize, pBuffer);
}
