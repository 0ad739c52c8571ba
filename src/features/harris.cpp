/*
 * Computes a Harris corner response per pixel, or copies a feature map while zeroing the features
 * that lie on lines. Both entry points check their arguments, then let StructureTensor::eachRow
 * differentiate the source, multiply the derivatives and average the products over the window.
 * Each finished row of means goes through a callback to the one function that differs, respondRow
 * or suppressRow. All scratch rows come from the caller's buffer, whose size the checks and the
 * size queries take from the same HarrisBufferSize.
 */
#include "qvlcv/harris.h"

#include "core/check.h"
#include "features/harris_sizes.h"
#include "filter/box_mean.h"
#include "filter/derivatives.h"

namespace qvl {
namespace {

// Rows of dx * dx, dx * dy and dy * dy, or of their window means A, B and C.
using Products = BoxMean<3>::Rows;

// The determinant of the matrix {A, B; B, C} less k times its squared trace. With k = 0.04, A = C
// = 4 and B = 0 give 16 - 2.56 = 13.44 before the factor, while A = 8 and B = C = 0 give -2.56, so
// an edge comes out negative.
void respondRow(Products means, float k, float factor, float* dst, int64_t width) {
#pragma GCC ivdep
#pragma GCC unroll 4
    for (int64_t x = 0; x < width; ++x) {
        const float a = means[0][x], b = means[1][x], c = means[2][x];
        const float trace = a + c;
        dst[x] = (a * c - ((trace * trace) * k + b * b)) * factor;
    }
}

// Compares squared trace with determinant without dividing, so a determinant of 0 needs no special
// case. With a threshold of 10, A = C = 4 and B = 0 give 64 > 160, and the feature is kept; A = 8
// and B = C = 0 give 64 > 0, and it is cleared. In a flat window 0 > 0 is false, so the feature
// stays.
void suppressRow(Products means, float threshold, const uint8_t* feature, uint8_t* dst, int64_t width) {
#pragma GCC ivdep
#pragma GCC unroll 4
    for (int64_t x = 0; x < width; ++x) {
        const float a = means[0][x], b = means[1][x], c = means[2][x];
        const bool isLine = (a + c) * (a + c) > (a * c - b * b) * threshold;
        const uint8_t kept = feature[x];
        dst[x] = isLine ? 0 : kept;
    }
}

template <class T>
void multiplyRow(const T* dx, const T* dy, Products products, int64_t count) {
#pragma GCC ivdep
#pragma GCC unroll 4
    for (int64_t i = 0; i < count; ++i) {
        // Converted before multiplying, so the products are not limited by the range of T.
        const float x = dx[i], y = dy[i];
        products[0][i] = x * x;
        products[1][i] = x * y;
        products[2][i] = y * y;
    }
}

// The arguments that say how A, B and C are found.
template <class Src>
struct StructureTensor {
    // The entry points fill these members by position, so a change of their order must be made
    // there too.
    View<const Src> src;
    Size roi;
    QvlFilterType filter;
    QvlMaskSize mask;
    int32_t window;
    Border border;
    Src borderValue;

    void checkFilter(Check& check) const {
        const bool isSobel = filter == QVL_FILTER_SOBEL;
        check.require(isSobel || filter == QVL_FILTER_SCHARR || filter == QVL_FILTER_CENTRAL_DIFFERENCE,
                      QVL_ERR_FILTER_TYPE);
        // Only Sobel comes in more than one mask size; the other filters need 3x3.
        check.require(isSobel ? isFixedMask(mask) : mask == QVL_MASK_3X3, QVL_ERR_MASK_SIZE);
    }
    // A step of 0, which repeats a single row, passes for the central difference only.
    bool isSourceStepValid() const { return src.step >= (filter == QVL_FILTER_CENTRAL_DIFFERENCE ? 0 : 1); }
    bool bufferSizeFits() const {
        return HarrisBufferSize(roi, maskTaps(mask), window, dataTypeOf<Src>).fits();
    }

    // Calls sink(y, means) for every row from the top.
    template <class Sink>
    void eachRow(uint8_t* pBuffer, Sink sink) const {
        using T = Derivative<Src>;
        const BorderedImage<Src> image(src, roi, border, borderValue);
        const DxDyRow<Src> differentiate = chooseDxDyRow<Src>(filter, mask);

        // The products have a border of their own, whose constant is 0: beyond a side that is not in memory
        // they are never computed from the source's border.
        WorkBuffer work(pBuffer);
        BoxMean<3> box(roi, {window, window}, border, 0.0f, work);
        // One row of each derivative is enough, as makeProducts turns it into products before it
        // returns. Element 0 belongs to box.firstColumn(), not to column 0 of the ROI.
        T* const dx = work.take<T>(box.columnCount());
        T* const dy = work.take<T>(box.columnCount());
        const auto makeProducts = [&](int64_t y, Products products) {
            differentiate(image, y, box.firstColumn(), box.columnCount(), dx, dy);
            multiplyRow(dx, dy, products, box.columnCount());
        };
        // The same rows are overwritten for each y, so a sink must use the means before it
        // returns.
        const Products means = box.scratchRows();
        for (int64_t y = 0; y < roi.height; ++y) {
            // nextRow is given no row number: it has to be called once per row, from the top down.
            box.nextRow(makeProducts, means);
            sink(y, means);
        }
    }
};

template <class Src>
QvlStatus harrisCorner(const StructureTensor<Src>& tensor, View<float> dst, float k, float scale,
                       uint8_t* pBuffer) {
    Check check;
    check.notNull(tensor.src.data, dst.data, pBuffer);
    check.size(tensor.roi);
    check.aligned(sizeof(Src), tensor.src.step);
    check.aligned(sizeof(float), dst.step);
    tensor.checkFilter(check);
    check.require(isFilterBorder(tensor.border.code), QVL_ERR_BORDER);
    check.require(tensor.window >= 1, QVL_ERR_SIZE);
    check.require(tensor.isSourceStepValid() && dst.step >= 0, QVL_ERR_STEP);
    // Source rows are still read after the first results are written, so the two images must not
    // share memory. For 8-bit sources the pointer types differ and cannot be compared.
    if constexpr (std::same_as<Src, float>) check.require(tensor.src.data != dst.data, QVL_ERR_IN_PLACE);
    // HarrisBufferSize expects checked arguments, so this comes last and as a callable instead of
    // a computed value.
    check.require([&] { return tensor.bufferSizeFits(); }, QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    // The response is one of window sums; the squared area turns that of the means into it.
    const int64_t area = int64_t{tensor.window} * tensor.window;
    // A window of 3 gives 81 * scale. The square cannot overflow: the buffer holds at least 12 *
    // window * window bytes, which had to fit in 31 bits, so area is below 2^28.
    const auto factor = static_cast<float>(static_cast<double>(area * area) * scale);
    tensor.eachRow(pBuffer, [&](int64_t y, Products means) {
        respondRow(means, k, factor, dst.row(y), tensor.roi.width);
    });
    return QVL_OK;
}

QvlStatus lineSuppression(const StructureTensor<uint8_t>& tensor, View<const uint8_t> feature,
                          View<uint8_t> dst, float threshold, uint8_t* pBuffer) {
    Check check;
    check.notNull(tensor.src.data, feature.data, dst.data, pBuffer);
    check.size(tensor.roi);
    tensor.checkFilter(check);
    // Stricter than harrisCorner, which does not single out the mirror border.
    check.require(isFilterBorder(tensor.border.code) && tensor.border.kind() != QVL_BORDER_MIRROR,
                  QVL_ERR_BORDER);
    check.require(tensor.window >= 1, QVL_ERR_SIZE);
    check.require(tensor.isSourceStepValid() && feature.step >= 0 && dst.step >= 0, QVL_ERR_STEP);
    // dst is written row by row while later rows of the source are still to be read.
    check.require(feature.data != dst.data && tensor.src.data != dst.data, QVL_ERR_IN_PLACE);
    check.require([&] { return tensor.bufferSizeFits(); }, QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    tensor.eachRow(pBuffer, [&](int64_t y, Products means) {
        suppressRow(means, threshold, feature.row(y), dst.row(y), tensor.roi.width);
    });
    return QVL_OK;
}

QvlStatus reportSize(Size roi, QvlMaskSize mask, int32_t window, QvlDataType type, int32_t channels,
                     int32_t* pSize) {
    Check check;
    check.notNull(pSize);
    check.size(roi);
    check.require(isFixedMask(mask), QVL_ERR_MASK_SIZE);
    check.require(type == QVL_8U || type == QVL_32F, QVL_ERR_DATA_TYPE);
    check.require(channels == 1, QVL_ERR_SINGLE_CHANNEL);
    check.require(window >= 1, QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    // The type matters for the size: it selects the tile area and whether a derivative takes 4
    // bytes or 2.
    return HarrisBufferSize(roi, maskTaps(mask), window, type).report(pSize);
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define GET_BUFFER_SIZE(name)                                                                 \
    QvlStatus name(QvlSize roi, QvlMaskSize mask, int32_t averageWindow, QvlDataType srcType, \
                   int32_t channels, int32_t* pSize) {                                        \
        return reportSize(roi, mask, averageWindow, srcType, channels, pSize);                \
    }
GET_BUFFER_SIZE(qvliHarrisCornerGetBufferSize)
GET_BUFFER_SIZE(qvliLineSuppressionGetBufferSize)

#define HARRIS_CORNER(name, Src)                                                                            \
    QvlStatus name(const Src* pSrc, int32_t srcStep, float* pDst, int32_t dstStep, QvlSize roi,             \
                   QvlFilterType filterType, QvlMaskSize mask, int32_t averageWindow, float k, float scale, \
                   QvlBorderType borderType, Src borderValue, uint8_t* pBuffer) {                           \
        return harrisCorner<Src>(                                                                           \
            {{pSrc, srcStep}, roi, filterType, mask, averageWindow, {borderType}, borderValue},             \
            {pDst, dstStep}, k, scale, pBuffer);                                                            \
    }
HARRIS_CORNER(qvliHarrisCorner_32f_C1R, float)
HARRIS_CORNER(qvliHarrisCorner_8u32f_C1R, uint8_t)

QvlStatus qvliLineSuppression_8u_C1R(const uint8_t* pSrc, int32_t srcStep, const uint8_t* pFeature,
                                     int32_t featureStep, uint8_t* pDst, int32_t dstStep, QvlSize roi,
                                     QvlFilterType filterType, QvlMaskSize mask, int32_t averageWindow,
                                     float threshold, QvlBorderType borderType, uint8_t borderValue,
                                     uint8_t* pBuffer) {
    return lineSuppression({{pSrc, srcStep}, roi, filterType, mask, averageWindow, {borderType}, borderValue},
                           {pFeature, featureStep}, {pDst, dstStep}, threshold, pBuffer);
}
