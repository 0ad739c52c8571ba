/*
 * Overwrites small connected regions with speckleVal. Neighbours are connected if their values
 * differ by at most maxPixDiff, so the values within a region may drift further apart than that.
 * After the checks, markSpeckles lets Components find the regions, sums their areas in the same
 * buffer, and paints the runs of those that are small enough.
 */
#include "qvlcv/speckles.h"

#include <cmath>
#include <concepts>
#include <type_traits>

#include "core/check.h"
#include "image/data_type.h"
#include "segment/regions/components.h"

namespace qvl {
namespace {

// The reported size is part of the interface, though less is used.
constexpr Bytes speckleBufferSize(Size roi) { return Bytes(13) * roi.width * roi.height + 64; }

// Infinities of one sign are close. The difference of two integers fits the unsigned type of their width.
template <class T>
auto areClose(Simd<T> a, Simd<T> b, T maxDifference) {
    // Equal infinities give a NaN difference, which fails both comparisons and so counts as close.
    // A NaN pixel passes too, and is kept out by takesPart.
    if constexpr (std::same_as<T, float>) {
        return ~((a - b > maxDifference) | (b - a > maxDifference));
    } else {
        using Unsigned = std::make_unsigned_t<T>;
        // For 16 signed bits, 30000 and -30000 become 30000 and 35536, and their difference wraps
        // to the correct 60000.
        const auto high = reinterpret_cast<Simd<Unsigned>>(Larger::of(a, b));
        const auto low = reinterpret_cast<Simd<Unsigned>>(Smaller::of(a, b));
        // A negative limit would turn into a large unsigned one, -1 into 65535, so the second test
        // makes it connect nothing.
        return (high - low <= static_cast<Unsigned>(maxDifference)) & (broadcast(maxDifference) >= 0);
    }
}

template <class T>
QvlStatus markSpeckles(View<T> image, Size roi, T speckleVal, int32_t maxSpeckleSize, T maxPixDiff,
                       QvlNorm norm, uint8_t* buffer) {
    Check check;
    check.notNull(image.data, buffer);
    check.size(roi);
    check.require(speckleBufferSize(roi).fits<int32_t>(), QVL_ERR_SIZE);
    check.require(norm == QVL_NORM_L1, QVL_ERR_NORM);
    if (check.failed()) return check.status();

    // A NaN never takes part.
    const auto takesPart = [=](Simd<T> v) { return (v < speckleVal) | (v > speckleVal); };
    // Both pixels of a link must take part, or a region could spread through pixels that already
    // hold speckleVal.
    const auto connectionsOf = [=](Window2x2<T> window) {
        const uint32_t left =
            bitsOf(takesPart(window.left) & areClose<T>(window.own, window.left, maxPixDiff));
        const uint32_t up = bitsOf(takesPart(window.up) & areClose<T>(window.own, window.up, maxPixDiff));
        const uint32_t own = bitsOf(takesPart(window.own));
        return Connections{own, own & left, own & up};
    };
    WorkBuffer work(buffer);
    const Components regions(View<const T>(image), roi, speckleVal, connectionsOf, work);

    // Taken only now, because the number of regions is not known earlier.
    int32_t* const areas = work.take<int32_t>(regions.count());
    std::fill_n(areas, regions.count(), 0);
    regions.eachRun([=](Run run, uint32_t region) { areas[region] += run.end - run.x; });
    // This needs a second pass, since a region's area is final only after its last run. With a
    // limit of 20, an area of 20 is painted and 21 stays.
    regions.eachRun([=](Run run, uint32_t region) {
        if (areas[region] <= maxSpeckleSize) paintRun(image, run, speckleVal);
    });
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The data type is checked but does not change the size.
QvlStatus qvliMarkSpecklesGetBufferSize(QvlSize roi, QvlDataType dataType, int32_t numChannels,
                                        int32_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.size(roi);
    check.require(isCommonType(dataType), QVL_ERR_DATA_TYPE);
    check.require(numChannels == 1, QVL_ERR_SINGLE_CHANNEL);
    return check.report(speckleBufferSize(roi), pBufferSize);
}

#define MARK_SPECKLES(name, T)                                                                           \
    QvlStatus name(T* pSrcDst, int32_t srcDstStep, QvlSize roi, T speckleVal, int32_t maxSpeckleSize,    \
                   T maxPixDiff, QvlNorm norm, uint8_t* pBuffer) {                                       \
        return markSpeckles<T>({pSrcDst, srcDstStep}, roi, speckleVal, maxSpeckleSize, maxPixDiff, norm, \
                               pBuffer);                                                                 \
    }
MARK_SPECKLES(qvliMarkSpeckles_8u_C1IR, uint8_t)
MARK_SPECKLES(qvliMarkSpeckles_16u_C1IR, uint16_t)
MARK_SPECKLES(qvliMarkSpeckles_16s_C1IR, int16_t)
MARK_SPECKLES(qvliMarkSpeckles_32f_C1IR, float)
