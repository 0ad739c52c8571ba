/*
 * Paints the connected region around a seed pixel in place and reports its area, bounding box and
 * new value. Three rules decide what belongs to it: being equal to the seed's old value, lying in
 * a band around that value, or being close enough to a neighbouring pixel. Each fill checks its
 * arguments, views the image as whole pixels and leaves the search to fillRegion or growRegion,
 * which work in the caller's buffer. The exported fills come from macros and only choose the rule,
 * type, channels and connectivity.
 */
#include "qvlcv/flood_fill.h"

#include <cmath>
#include <limits>

#include "core/check.h"
#include "segment/regions/region_grow.h"
#include "segment/regions/scan_fill.h"

namespace qvl {
namespace {

// The reported size is part of the interface, though less is used.
constexpr Bytes gradientBufferSize(Size roi) {
    // For 4 x 3 pixels this is 6 * 5 + 16 * 12 + 64 = 286 bytes. Only the gradient fill goes by
    // this formula; the other two use fillBufferSize.
    return Bytes(roi.width + 2) * (roi.height + 2) + Bytes(16) * roi.width * roi.height + 64;
}

// The argument checks that all fills share. `pointers` are the other arguments that may not be null.
template <size_t channels, class T>
Check checkFill(View<T> image, Size roi, Bytes bufferSize, QvlPoint seed, const auto*... pointers) {
    Check check;
    check.notNull(image.data, pointers...);
    check.size(roi);
    // The caller passes the size, as the fills differ in their formula. A ROI whose buffer size
    // does not fit the int32_t of the size functions is refused by the fills too.
    check.require(bufferSize.fits<int32_t>(), QVL_ERR_SIZE);
    check.steps(roi.width, channels * sizeof(T), image.step);
    check.aligned(sizeof(T), image.step);
    // Two of the fills read the seed's pixel right after the check, so a seed outside of the ROI
    // has to fail here.
    check.require(roi.contains(seed.x, seed.y), QVL_ERR_OUT_OF_RANGE);
    return check;
}

// The same image, with a whole pixel as its element.
template <size_t channels, class T>
View<Values<T, channels>> asPixels(View<T> image) {
    // The step is passed on unchanged, since it counts bytes and not elements.
    return {reinterpret_cast<Values<T, channels>*>(image.data), image.step};
}

template <size_t channels, class T>
Values<T, channels> loadPixel(const T* values) {
    Values<T, channels> v;
    std::copy_n(values, channels, v.begin());
    return v;
}

template <class T, size_t channels>
QvlConnectedComp recordOf(const Region& region, const Values<T, channels>& value) {
    // Entries of the record's value beyond the channels stay 0. The region's right and bottom are
    // exclusive, so left 2 and right 5 give a width of 3.
    QvlConnectedComp record{
        static_cast<double>(region.area),
        {},
        {static_cast<int32_t>(region.left), static_cast<int32_t>(region.top),
         static_cast<int32_t>(region.right - region.left), static_cast<int32_t>(region.bottom - region.top)}};
    std::copy(value.begin(), value.end(), record.value);
    return record;
}

template <int connectivity, size_t channels, class T>
QvlStatus floodFill(View<T> srcDst, Size roi, QvlPoint seed, const T* newVal, QvlConnectedComp* record,
                    uint8_t* buffer) {
    const Check check = checkFill<channels>(srcDst, roi, fillBufferSize(roi), seed, newVal, record, buffer);
    if (check.failed()) return check.status();

    const auto image = asPixels<channels>(srcDst);
    // Both are copies: the fill paints over the seed's pixel, while the band must keep its old
    // value.
    const auto old = image.row(seed.y)[seed.x], value = loadPixel<channels>(newVal);

    // A NaN counts as no difference.
    bool changes = false;
    // One differing channel is enough: a change from (5, 5, 5) to (5, 5, 6) is painted.
    for (size_t c = 0; c < channels; ++c) changes |= value[c] < old[c] || value[c] > old[c];
    // Pixels painted with their old value would still lie in the band and could be found again. So
    // nothing runs in this case, and the record stays as the caller left it.
    if (!changes) return QVL_OK;
    *record = recordOf(fillRegion<connectivity>(image, roi, seed, Band{old, old}, value, buffer), value);
    return QVL_OK;
}

// The limits of each channel, both included, from what the caller allows below and above v.
template <class T, size_t channels>
Band<T, channels> bandAround(const Values<T, channels>& v, const T* below, const T* above) {
    Band<T, channels> band;
    for (size_t c = 0; c < channels; ++c) {
        if constexpr (std::same_as<T, float>) {
            band.low[c] = v[c] - below[c];
            band.high[c] = v[c] + above[c];
        } else {
            // Values of 8 and 16 bits are promoted to int, so the results can leave the range of T
            // and are cut to it before the cast. With 8 bits, 250 + 10 gives 255; the cast alone
            // would turn 260 into 4 and put high below low.
            band.low[c] = static_cast<T>(std::max(v[c] - below[c], 0));
            band.high[c] = static_cast<T>(std::min<int>(v[c] + above[c], std::numeric_limits<T>::max()));
        }
    }
    return band;
}

// For a new value that lies in the band, where painted pixels would be found again. The fill runs on a mask
// of the pixels in the band, and the image is painted afterwards.
template <int connectivity, class T, size_t channels>
Region fillWithinBand(View<Values<T, channels>> image, Size roi, QvlPoint seed, Band<T, channels> band,
                      Values<T, channels> value, uint8_t* buffer) {
    using Mark = Values<uint8_t, 1>;
    // A mask pixel is 0 outside of the band, 1 inside it and 2 once filled. The fill looks for
    // exactly 1, so it cannot take its own pixels for new ones.
    constexpr Mark candidate{1}, filled{2};
    // The mask has no gaps between its rows and takes the first width * height bytes of the
    // buffer. The fill works in the bytes behind it, so the buffer has to hold both.
    const View mask{reinterpret_cast<Mark*>(buffer), static_cast<ptrdiff_t>(roi.width)};
    for (int64_t y = 0; y < roi.height; ++y) {
        const Values<T, channels>* const from = image.row(y);
        Mark* const to = mask.row(y);
        for (int64_t x = 0; x < roi.width; ++x) to[x] = {band.holds(from[x])};
    }
    const Region region = fillRegion<connectivity>(mask, roi, seed, Band{candidate, candidate}, filled,
                                                   buffer + roi.width * roi.height);
    // Only the bounding box can hold filled pixels. Pixels marked 1 may remain in it, which lie in
    // the band but are not connected to the seed; hence the comparison with filled rather than
    // with 0.
    for (int64_t y = region.top; y < region.bottom; ++y) {
        for (int64_t x = region.left; x < region.right; ++x) {
            if (mask.row(y)[x][0] == filled[0]) image.row(y)[x] = value;
        }
    }
    return region;
}

// Unlike floodFill, this does not return early when the new value equals the seed's: the region is
// still searched, and the record is written.
template <int connectivity, size_t channels, class T>
QvlStatus floodFillRange(View<T> srcDst, Size roi, QvlPoint seed, const T* newVal, const T* minDelta,
                         const T* maxDelta, QvlConnectedComp* record, uint8_t* buffer) {
    const Check check = checkFill<channels>(srcDst, roi, fillBufferSize(roi), seed, newVal, minDelta,
                                            maxDelta, record, buffer);
    if (check.failed()) return check.status();

    const auto image = asPixels<channels>(srcDst);
    const auto value = loadPixel<channels>(newVal);
    // The band is taken from the seed before anything is painted, and it stays the same however
    // far the region spreads.
    const auto band = bandAround(image.row(seed.y)[seed.x], minDelta, maxDelta);
    // With a seed of 100 and deltas of 10 the band is 90 to 110. A new value of 200 leaves it, so
    // painting itself marks a pixel as done; 105 would not, and needs the mask.
    const auto fill =
        band.holds(value) ? fillWithinBand<connectivity, T, channels> : fillRegion<connectivity, T, channels>;
    *record = recordOf(fill(image, roi, seed, band, value, buffer), value);
    return QVL_OK;
}

// Whether a pixel may follow its neighbour: from - below <= to <= from + above.
template <class T>
bool follows(T from, T to, T below, T above) {
    // With below 1 and above 3 the middle is 1 and half the width is 2: a difference of 3 passes,
    // as |3 - 1| <= 2, and 4 does not. A NaN in either pixel fails the comparison, so it never
    // joins.
    if constexpr (std::same_as<T, float>) {
        // Measured from the middle of the band. The difference comes first: it is exact for close values, so
        // equal pixels join even where they lie on the band's edge.
        return std::fabs((to - from) + (below - above) * 0.5f) <= (below + above) * 0.5f;
    } else {
        // The differences are taken as int, so a fall is negative and does not wrap: from 10 to 7
        // is -3, which passes if below is at least 3.
        return to - from >= -below && to - from <= above;
    }
}

// Here a pixel is measured against a neighbour and not against the seed, so the values may drift.
// With deltas of 1, the ramp 10 11 12 joins step by step from a seed of 10, while floodFillRange
// would stop before 12.
template <int connectivity, size_t channels, class T>
QvlStatus floodFillGradient(View<T> srcDst, Size roi, QvlPoint seed, const T* newVal, const T* minDelta,
                            const T* maxDelta, QvlConnectedComp* record, uint8_t* buffer) {
    Check check = checkFill<channels>(srcDst, roi, gradientBufferSize(roi), seed, newVal, minDelta, maxDelta,
                                      record, buffer);
    const auto valid = [](const T* deltas) {
        // A NaN delta is not below 0 and passes, but then follows is false for every pair of
        // pixels in that channel.
        return std::none_of(deltas, deltas + channels, [](T delta) { return delta < 0; });
    };
    // Given as a function, because the test reads both delta arrays, and these may be null when an
    // earlier check has failed.
    check.require([=] { return valid(minDelta) && valid(maxDelta); }, QVL_ERR_OUT_OF_RANGE);
    if (check.failed()) return check.status();

    using P = Values<T, channels>;
    const P value = loadPixel<channels>(newVal);
    const P below = loadPixel<channels>(minDelta), above = loadPixel<channels>(maxDelta);
    // All channels must pass. With deltas of 1, (10, 10, 10) does not join (12, 10, 10), though
    // two channels are equal.
    const auto joins = [=](const P& from, const P& to) {
        for (size_t c = 0; c < channels; ++c) {
            if (!follows(from[c], to[c], below[c], above[c])) return false;
        }
        return true;
    };
    *record = recordOf(growRegion<connectivity>(asPixels<channels>(srcDst), roi, seed, joins, value, buffer),
                       value);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// For the plain and the Range fills. The Grad fills check a size of their own, so their buffer
// must come from the function below.
QvlStatus qvliFloodFillGetSize(QvlSize roi, int32_t* pBufferSize) {
    return reportForRoi(roi, fillBufferSize(roi), pBufferSize);
}
QvlStatus qvliFloodFillGetSize_Grad(QvlSize roi, int32_t* pBufferSize) {
    return reportForRoi(roi, gradientBufferSize(roi), pBufferSize);
}

// A single channel takes its new value by value. Its address makes it an array of one element for
// the shared template, which reads it only during the call.
#define FLOOD_FILL_C1(name, T, connectivity)                                                               \
    QvlStatus name(T* pSrcDst, int32_t srcDstStep, QvlSize roi, QvlPoint seed, T newVal,                   \
                   QvlConnectedComp* pRegion, uint8_t* pBuffer) {                                          \
        return floodFill<connectivity, 1, T>({pSrcDst, srcDstStep}, roi, seed, &newVal, pRegion, pBuffer); \
    }
// Only this plain fill of one channel also exists for int32_t. The band and gradient rules take
// differences in int, which would overflow for such values.
FLOOD_FILL_C1(qvliFloodFill_4Con_8u_C1IR, uint8_t, 4)
FLOOD_FILL_C1(qvliFloodFill_8Con_8u_C1IR, uint8_t, 8)
FLOOD_FILL_C1(qvliFloodFill_4Con_16u_C1IR, uint16_t, 4)
FLOOD_FILL_C1(qvliFloodFill_8Con_16u_C1IR, uint16_t, 8)
FLOOD_FILL_C1(qvliFloodFill_4Con_32s_C1IR, int32_t, 4)
FLOOD_FILL_C1(qvliFloodFill_8Con_32s_C1IR, int32_t, 8)
FLOOD_FILL_C1(qvliFloodFill_4Con_32f_C1IR, float, 4)
FLOOD_FILL_C1(qvliFloodFill_8Con_32f_C1IR, float, 8)

#define FLOOD_FILL_C3(name, T, connectivity)                                                              \
    QvlStatus name(T* pSrcDst, int32_t srcDstStep, QvlSize roi, QvlPoint seed, const T newVal[3],         \
                   QvlConnectedComp* pRegion, uint8_t* pBuffer) {                                         \
        return floodFill<connectivity, 3, T>({pSrcDst, srcDstStep}, roi, seed, newVal, pRegion, pBuffer); \
    }
FLOOD_FILL_C3(qvliFloodFill_4Con_8u_C3IR, uint8_t, 4)
FLOOD_FILL_C3(qvliFloodFill_8Con_8u_C3IR, uint8_t, 8)
FLOOD_FILL_C3(qvliFloodFill_4Con_16u_C3IR, uint16_t, 4)
FLOOD_FILL_C3(qvliFloodFill_8Con_16u_C3IR, uint16_t, 8)
FLOOD_FILL_C3(qvliFloodFill_4Con_32f_C3IR, float, 4)
FLOOD_FILL_C3(qvliFloodFill_8Con_32f_C3IR, float, 8)

#define FLOOD_FILL_BAND_C1(name, fill, T, connectivity)                                                  \
    QvlStatus name(T* pSrcDst, int32_t srcDstStep, QvlSize roi, QvlPoint seed, T newVal, T minDelta,     \
                   T maxDelta, QvlConnectedComp* pRegion, uint8_t* pBuffer) {                            \
        return fill<connectivity, 1, T>({pSrcDst, srcDstStep}, roi, seed, &newVal, &minDelta, &maxDelta, \
                                        pRegion, pBuffer);                                               \
    }
FLOOD_FILL_BAND_C1(qvliFloodFill_Range4Con_8u_C1IR, floodFillRange, uint8_t, 4)
FLOOD_FILL_BAND_C1(qvliFloodFill_Range8Con_8u_C1IR, floodFillRange, uint8_t, 8)
FLOOD_FILL_BAND_C1(qvliFloodFill_Range4Con_16u_C1IR, floodFillRange, uint16_t, 4)
FLOOD_FILL_BAND_C1(qvliFloodFill_Range8Con_16u_C1IR, floodFillRange, uint16_t, 8)
FLOOD_FILL_BAND_C1(qvliFloodFill_Range4Con_32f_C1IR, floodFillRange, float, 4)
FLOOD_FILL_BAND_C1(qvliFloodFill_Range8Con_32f_C1IR, floodFillRange, float, 8)
FLOOD_FILL_BAND_C1(qvliFloodFill_Grad4Con_8u_C1IR, floodFillGradient, uint8_t, 4)
FLOOD_FILL_BAND_C1(qvliFloodFill_Grad8Con_8u_C1IR, floodFillGradient, uint8_t, 8)
FLOOD_FILL_BAND_C1(qvliFloodFill_Grad4Con_16u_C1IR, floodFillGradient, uint16_t, 4)
FLOOD_FILL_BAND_C1(qvliFloodFill_Grad8Con_16u_C1IR, floodFillGradient, uint16_t, 8)
FLOOD_FILL_BAND_C1(qvliFloodFill_Grad4Con_32f_C1IR, floodFillGradient, float, 4)
FLOOD_FILL_BAND_C1(qvliFloodFill_Grad8Con_32f_C1IR, floodFillGradient, float, 8)

#define FLOOD_FILL_BAND_C3(name, fill, T, connectivity)                                                     \
    QvlStatus name(T* pSrcDst, int32_t srcDstStep, QvlSize roi, QvlPoint seed, const T newVal[3],           \
                   const T minDelta[3], const T maxDelta[3], QvlConnectedComp* pRegion, uint8_t* pBuffer) { \
        return fill<connectivity, 3, T>({pSrcDst, srcDstStep}, roi, seed, newVal, minDelta, maxDelta,       \
                                        pRegion, pBuffer);                                                  \
    }
FLOOD_FILL_BAND_C3(qvliFloodFill_Range4Con_8u_C3IR, floodFillRange, uint8_t, 4)
FLOOD_FILL_BAND_C3(qvliFloodFill_Range8Con_8u_C3IR, floodFillRange, uint8_t, 8)
FLOOD_FILL_BAND_C3(qvliFloodFill_Range4Con_16u_C3IR, floodFillRange, uint16_t, 4)
FLOOD_FILL_BAND_C3(qvliFloodFill_Range8Con_16u_C3IR, floodFillRange, uint16_t, 8)
FLOOD_FILL_BAND_C3(qvliFloodFill_Range4Con_32f_C3IR, floodFillRange, float, 4)
FLOOD_FILL_BAND_C3(qvliFloodFill_Range8Con_32f_C3IR, floodFillRange, float, 8)
FLOOD_FILL_BAND_C3(qvliFloodFill_Grad4Con_8u_C3IR, floodFillGradient, uint8_t, 4)
FLOOD_FILL_BAND_C3(qvliFloodFill_Grad8Con_8u_C3IR, floodFillGradient, uint8_t, 8)
FLOOD_FILL_BAND_C3(qvliFloodFill_Grad4Con_16u_C3IR, floodFillGradient, uint16_t, 4)
FLOOD_FILL_BAND_C3(qvliFloodFill_Grad8Con_16u_C3IR, floodFillGradient, uint16_t, 8)
FLOOD_FILL_BAND_C3(qvliFloodFill_Grad4Con_32f_C3IR, floodFillGradient, float, 4)
FLOOD_FILL_BAND_C3(qvliFloodFill_Grad8Con_32f_C3IR, floodFillGradient, float, 8)
