/*
 * Computes the sizes of pyramid levels and builds the record that describes a whole pyramid. The
 * size rules come from levels.h; here they are checked, limited to the caller's integer type and
 * written out. The initialiser calls the size query for its checks, then places four parallel
 * arrays behind the record in the caller's buffer and fills one entry per level, starting with the
 * full size. It attaches no image memory.
 */
#include "qvlcv/pyramid.h"

#include "core/check.h"
#include "core/unaligned.h"
#include "pyramid/levels.h"

namespace qvl {
namespace {

// A size as a QvlSize or a QvlSizeL, held within the range of its members.
template <class Roi>
Roi saturatedRoi(Size size) {
    using Int = decltype(Roi::width);
    // Growing can leave the range of 32 bits: a width of 2^30 at rate 4 would be 2^32 and is
    // reported as 2147483647.
    constexpr int64_t most = std::numeric_limits<Int>::max();
    return {static_cast<Int>(std::min(size.width, most)), static_cast<Int>(std::min(size.height, most))};
}

// Sizes round up: 5 x 1 at rate 2 becomes 3 x 1, and a side of 1 stays 1.
template <class Roi>
QvlStatus pyramidDownRoi(Size src, Roi* pDst, float rate) {
    Check check;
    check.notNull(pDst);
    check.size(src);
    check.require(isPyramidRate(rate), QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    *pDst = saturatedRoi<Roi>(downSize(src, rate));
    return QVL_OK;
}

// Yields the range of sizes that shrink to src: a side of 4 at rate 1.5 gives 5 to 6, as 3 reaches
// only 4.
template <class Roi>
QvlStatus pyramidUpRoi(Size src, Roi* pMin, Roi* pMax, float rate) {
    Check check;
    check.notNull(pMin, pMax);
    check.size(src);
    check.require(isPyramidRate(rate), QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    *pMin = saturatedRoi<Roi>({leastUpLength(src.width, rate), leastUpLength(src.height, rate)});
    *pMax = saturatedRoi<Roi>({greatestUpLength(src.width, rate), greatestUpLength(src.height, rate)});
    return QVL_OK;
}

template <class Int>
QvlStatus pyramidGetSize(Int* pPyrSize, Int* pBufferSize, int32_t level, Size roi, float rate) {
    Check check;
    check.notNull(pPyrSize, pBufferSize);
    check.size(roi);
    check.require(level >= 1 && isPyramidRate(rate), QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    const Bytes buffer = levelListBytes<Int>(roi);
    if (!buffer.fits<Int>()) return QVL_ERR_SIZE;
    // The level count is capped by what the size allows. From 640 x 480 at rate 2, level 3 gives
    // 52 * 3 + 152 = 308 bytes, and level 1000 gives 672, because 1 x 1 is reached after 10
    // levels.
    const Bytes pyramid = Bytes(52) * levelsBelow(roi, rate, level) + 152;
    if (!pyramid.fits<Int>()) return QVL_ERR_SIZE;
    report(buffer, pBufferSize);
    return report(pyramid, pPyrSize);
}

// The next array of a record. Its place is part of the interface: one spare entry follows each array.
template <class Entry>
Entry* takeArray(uint8_t*& next, int64_t entries) {
    Entry* array = reinterpret_cast<Entry*>(next);
    // Four entries of 8 bytes advance next by 5 * 8 = 40 bytes, the spare entry included.
    next += (entries + 1) * sizeof(Entry);
    return array;
}

// Record is QvlPyramid or QvlPyramidL, and Roi the type of its sizes.
template <class Record, class Roi>
QvlStatus pyramidInit(QvlPyramid** ppPyr, int32_t level, Roi roi, float rate, uint8_t* pPyrBuf,
                      const uint8_t* pBuffer) {
    using Int = decltype(Roi::width);
    Check check;
    check.notNull(ppPyr, pPyrBuf, pBuffer);
    if (check.failed()) return check.status();
    Int pyramidBytes = 0, bufferBytes = 0;
    // Checks the region, the rate and the level; the two sizes themselves are not used.
    const QvlStatus status = pyramidGetSize(&pyramidBytes, &bufferBytes, level, roi, rate);
    if (status != QVL_OK) return status;

    Record record{};
    // The record holds the number of levels that exist, which may be less than requested. The
    // arrays have one entry more, for the full size at index 0.
    record.level = static_cast<int32_t>(levelsBelow(roi, rate, level));
    const int64_t entries = int64_t{record.level} + 1;
    uint8_t* next = pPyrBuf + sizeof(Record);
    // Aligning the first array serves the later ones too, as they follow without padding. The
    // steps come last because an odd number of 4-byte entries would misalign pointers or doubles
    // behind them.
    next += bytesToAlign(next, sizeof(Roi));
    record.pRoi = takeArray<Roi>(next, entries);
    record.pImage = takeArray<void*>(next, entries);
    record.pRate = takeArray<double>(next, entries);
    record.pStep = takeArray<Int>(next, entries);

    // Each pRate entry is the scale relative to the full size, not the rate: 1, 0.5, 0.25 at rate
    // 2. Sizes are rounded at each level, so 5 pixels go to 3 and 2, not 2.5 and 1.25.
    double scale = 1;
    for (int64_t i = 0; i < entries; ++i) {
        record.pRoi[i] = roi;
        record.pImage[i] = nullptr;
        record.pRate[i] = scale;
        record.pStep[i] = 0;
        // The size computed in the last round is not stored.
        roi = saturatedRoi<Roi>(downSize(roi, rate));
        scale *= 1.0 / rate;
    }
    // The record points into its own buffer, so a copy of the bytes elsewhere would still refer to
    // the arrays here.
    storeAt(pPyrBuf, record);
    *ppPyr = reinterpret_cast<QvlPyramid*>(pPyrBuf);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// Roi is deduced from the arguments, but Record has to be named, since both forms return a
// QvlPyramid pointer.
#define PYRAMID(suffix, Record, Roi, Int)                                                             \
    QvlStatus qvliGetPyramidDownROI##suffix(Roi srcRoi, Roi* pDstRoi, float rate) {                   \
        return pyramidDownRoi(srcRoi, pDstRoi, rate);                                                 \
    }                                                                                                 \
    QvlStatus qvliGetPyramidUpROI##suffix(Roi srcRoi, Roi* pDstRoiMin, Roi* pDstRoiMax, float rate) { \
        return pyramidUpRoi(srcRoi, pDstRoiMin, pDstRoiMax, rate);                                    \
    }                                                                                                 \
    QvlStatus qvliPyramidGetSize##suffix(Int* pPyrSize, Int* pBufferSize, int32_t level, Roi roi,     \
                                         float rate) {                                                \
        return pyramidGetSize(pPyrSize, pBufferSize, level, roi, rate);                               \
    }                                                                                                 \
    QvlStatus qvliPyramidInit##suffix(QvlPyramid** ppPyr, int32_t level, Roi roi, float rate,         \
                                      uint8_t* pPyrBuf, uint8_t* pBuffer) {                           \
        return pyramidInit<Record>(ppPyr, level, roi, rate, pPyrBuf, pBuffer);                        \
    }
// The empty first argument gives the names without a suffix.
PYRAMID(, QvlPyramid, QvlSize, int32_t)
PYRAMID(_L, QvlPyramidL, QvlSizeL, int64_t)
