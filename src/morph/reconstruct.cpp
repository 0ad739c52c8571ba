#include "qvlcv/reconstruct.h"

#include <algorithm>
#include <limits>

#include "core/check.h"
#include "image/view.h"
#include "morph/extremes.h"
#include "morph/reconstruct_paths.h"
#include "morph/reconstruct_rows.h"
#include "simd/simd.h"

namespace qvl {
namespace {

// Grow and Limit are Larger and Smaller for dilation, and the other way round for erosion. With `corners` a
// pixel has eight neighbours, else four.
//
// Raster passes up and down the image do the work, whole rows at a time. But a marker needs a pass for each
// bend of its path, so where the passes do not end soon, the paths are followed pixel by pixel in between.
template <class Grow, class Limit, class T>
class Reconstruction {
  public:
    Reconstruction(View<const T> mask, View<T> marker, Size roi, bool corners, WorkBuffer work)
        : mask_(mask),
          marker_(marker),
          roi_(roi),
          corners_(corners),
          rowGrew_(work.take<bool>(roi.height)),
          scratchRow_(work.take<T>(roi.width)) {}

    void run() {
        const int64_t workOfPasses = passesBeforePaths * roi_.height * (roi_.width + costOfSkippedRow);
        firstPass();
        while (!settleByPasses(workOfPasses)) {
            // Which of +0 and -0 a pixel gets depends on which arrives first, and the passes define that.
            if (hasMinusZeros()) {
                settleByPasses(std::numeric_limits<int64_t>::max());
                return;
            }
            followPaths();
            firstPass();
        }
    }

  private:
    // A photograph settles within this much work. Passes over wider elements take longer.
    static constexpr int64_t passesBeforePaths = sizeof(T) == 1 ? 32 : 16;
    // Work is counted in pixels.
    static constexpr int64_t costOfSkippedRow = 16;
    enum Direction { up = -1, down = 1 };

    // Lets `row`, which is row y of the marker or a copy of it, grow from the row before it in a pass.
    bool growFromRowBefore(int64_t y, Direction direction, T* row) const {
        const auto grow = corners_ ? growFromRow<Grow, Limit, true, T> : growFromRow<Grow, Limit, false, T>;
        return grow(marker_.row(y - direction), mask_.row(y), row, roi_.width);
    }

    void sweepBothWays(int64_t y) const {
        sweep<Grow, Limit, forward>(mask_.row(y), marker_.row(y), roi_.width);
        sweep<Grow, Limit, backward>(mask_.row(y), marker_.row(y), roi_.width);
    }

    // Down over all rows. After it the marker lies within the mask, and no pixel can grow from its own row or
    // from the one above.
    void firstPass() const {
        const int64_t width = roi_.width;
        for (int64_t y = 0; y < roi_.height; ++y) {
            const T* limit = mask_.row(y);
            T* row = marker_.row(y);
            for (int64_t x = 0; x < width; ++x) row[x] = Limit::of(row[x], limit[x]);
            if (y > 0) growFromRowBefore(y, down, row);
            sweepBothWays(y);
        }
        std::fill_n(rowGrew_, roi_.height, true);
    }

    // A later pass looks at a row only if the row before it has grown, in this pass or in the last one. Tells
    // whether any row grew.
    bool pass(Direction direction, int64_t& workLeft) const {
        bool grew = false, anyGrew = false;
        int64_t y = direction == down ? 0 : roi_.height - 1;
        for (int64_t rowsLeft = roi_.height - 1; rowsLeft > 0; --rowsLeft) {
            const bool mayGrow = grew || rowGrew_[y];
            rowGrew_[y] = grew;
            y += direction;
            grew = mayGrow && growFromRowBefore(y, direction, marker_.row(y));
            if (grew) sweepBothWays(y);
            anyGrew |= grew;
            workLeft -= costOfSkippedRow + (mayGrow ? roi_.width : 0);
        }
        rowGrew_[y] = grew;
        return anyGrew;
    }

    // Tells whether the marker is final. If not, the last pass went down.
    bool settleByPasses(int64_t workLeft) const {
        while (workLeft > 0) {
            if (!pass(up, workLeft) || !pass(down, workLeft)) return true;
        }
        return false;
    }

    bool hasMinusZeros() const {
        for (int64_t y = 0; y < roi_.height; ++y) {
            if (hasMinusZero(mask_.row(y), roi_.width) || hasMinusZero(marker_.row(y), roi_.width))
                return true;
        }
        return false;
    }

    // After a pass down, pixels can grow only from the row below them. The paths start at those.
    void followPaths() const {
        PathFollower<Grow, Limit, T> paths(mask_, marker_, roi_, corners_);
        for (int32_t y = 0; y + 1 < roi_.height; ++y) {
            if (!rowGrew_[y + 1]) continue;
            const T* row = marker_.row(y);
            std::copy_n(row, roi_.width, scratchRow_);
            if (!growFromRowBefore(y, up, scratchRow_)) continue;
            for (int32_t x = 0; x < roi_.width; ++x) {
                if (Grow::wins(scratchRow_[x], row[x])) paths.offer({scratchRow_[x], {x, y}});
            }
        }
        paths.follow();
    }

    View<const T> mask_;
    View<T> marker_;
    Size roi_;
    bool corners_;
    // For each row, whether it grew in the last pass.
    bool* rowGrew_;
    T* scratchRow_;
};

// The reported size is part of the interface, though only a flag for each row and one row of elements are
// used.
template <class T>
constexpr Bytes bufferSize(Size roi) {
    constexpr int perRow = sizeof(T) == 2 ? 2 : 1, fixed = sizeof(T) == 2 ? 322 : 160 + sizeof(T);
    return Bytes(4 * sizeof(T)) * roi.width + Bytes(perRow) * roi.height + fixed;
}

QvlStatus getBufferSize(Size roi, QvlDataType type, int32_t channels, int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(type == QVL_8U || type == QVL_16U || type == QVL_32F || type == QVL_64F, QVL_ERR_DATA_TYPE);
    check.require(channels == 1, QVL_ERR_SINGLE_CHANNEL);
    if (check.failed()) return check.status();

    if (type == QVL_8U) return report(bufferSize<uint8_t>(roi), pSize);
    if (type == QVL_16U) return report(bufferSize<uint16_t>(roi), pSize);
    if (type == QVL_32F) return report(bufferSize<float>(roi), pSize);
    return report(bufferSize<double>(roi), pSize);
}

template <class Grow, class Limit, class T>
QvlStatus reconstruct(View<const T> mask, View<T> marker, Size roi, uint8_t* pBuffer, QvlNorm norm) {
    Check check;
    check.notNull(mask.data, marker.data, pBuffer);
    check.size(roi);
    check.require(bufferSize<T>(roi).template fits<int32_t>(), QVL_ERR_SIZE);
    check.steps(roi.width, sizeof(T), mask.step, marker.step);
    check.aligned(sizeof(T), mask.step, marker.step);
    check.require(norm == QVL_NORM_INF || norm == QVL_NORM_L1, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    Reconstruction<Grow, Limit, T>(mask, marker, roi, norm == QVL_NORM_INF, WorkBuffer(pBuffer)).run();
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliMorphReconstructGetBufferSize(QvlSize roi, QvlDataType dataType, int32_t channels,
                                            int32_t* pSize) {
    return getBufferSize(roi, dataType, channels, pSize);
}

#define RECONSTRUCT(name, T, Grow, Limit)                                                                 \
    QvlStatus name(const T* pMask, int32_t maskStep, T* pMarker, int32_t markerStep, QvlSize roi,         \
                   uint8_t* pBuffer, QvlNorm norm) {                                                      \
        return reconstruct<Grow, Limit, T>({pMask, maskStep}, {pMarker, markerStep}, roi, pBuffer, norm); \
    }
RECONSTRUCT(qvliMorphReconstructDilate_8u_C1IR, uint8_t, Larger, Smaller)
RECONSTRUCT(qvliMorphReconstructDilate_16u_C1IR, uint16_t, Larger, Smaller)
RECONSTRUCT(qvliMorphReconstructDilate_32f_C1IR, float, Larger, Smaller)
RECONSTRUCT(qvliMorphReconstructDilate_64f_C1IR, double, Larger, Smaller)
RECONSTRUCT(qvliMorphReconstructErode_8u_C1IR, uint8_t, Smaller, Larger)
RECONSTRUCT(qvliMorphReconstructErode_16u_C1IR, uint16_t, Smaller, Larger)
RECONSTRUCT(qvliMorphReconstructErode_32f_C1IR, float, Smaller, Larger)
RECONSTRUCT(qvliMorphReconstructErode_64f_C1IR, double, Smaller, Larger)
