#include <cmath>
#include <cstdlib>

#include "core/check.h"
#include "qvlcv/label.h"
#include "segment/regions/region_grow.h"

namespace qvl {
namespace {

constexpr Bytes speckleBufferSize(Size roi) { return Bytes(13) * roi.width * roi.height + 64; }

template <class T>
QvlStatus markSpeckles(View<T> image, Size roi, T speckleVal, int32_t maxSpeckleSize, T maxPixDiff,
                       QvlNorm norm, uint8_t* buffer) {
    Check check;
    check.notNull(image.data, buffer);
    check.size(roi);
    check.require(speckleBufferSize(roi).fits<int32_t>(), QVL_ERR_SIZE);
    check.require(norm == QVL_NORM_L1, QVL_ERR_NORM);
    if (check.failed()) return check.status();

    const auto takesPart = [=](T v) { return v < speckleVal || v > speckleVal; };  // a NaN never does
    const auto joins = [=](T from, T to) {
        return !(std::abs(from - to) > maxPixDiff) && takesPart(to);  // infinities of one sign join
    };
    RegionGrower grower(roi, buffer);
    for (int32_t y = 0; y < roi.height; ++y) {
        for (int32_t x = 0; x < roi.width; ++x) {
            if (grower.isTaken(x, y) || !takesPart(image.row(y)[x])) continue;
            const Region region = grower.grow<4, T>(image, {x, y}, joins);
            if (region.area <= maxSpeckleSize) grower.paint(image, speckleVal);
        }
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliMarkSpecklesGetBufferSize(QvlSize roi, QvlDataType dataType, int32_t numChannels,
                                        int32_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.size(roi);
    check.require(dataType == QVL_8U || dataType == QVL_16U || dataType == QVL_16S || dataType == QVL_32F,
                  QVL_ERR_DATA_TYPE);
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
