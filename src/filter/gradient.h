// Both derivatives of an image, with the magnitude and the angle of the gradient.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "core/check.h"
#include "filter/derivatives.h"
#include "filter/gradient_box_sizes.h"
#include "vector/magnitude.h"
#include "vector/math.h"

namespace qvl {

// The norms of the magnitude. Their codes are not those of QvlNorm.
constexpr int32_t gradientNormL1 = 2, gradientNormL2 = 4;

// The kernel for each mask. Sobel's dx is left minus right and Scharr's right minus left, which shows in the
// angle.
struct SobelGradient {
    using Kernel3 = DxDy<Sobel<3>, DxSign::leftMinusRight>;
    using Kernel5 = DxDy<Sobel<5>, DxSign::leftMinusRight>;
    static constexpr bool accepts(QvlMaskSize mask) { return isFixedMask(mask); }
};
struct ScharrGradient {
    using Kernel3 = DxDy<Scharr>;
    using Kernel5 = Kernel3;
    static constexpr bool accepts(QvlMaskSize mask) { return mask == QVL_MASK_3X3; }
};

// The results, of int16_t or float. A plane whose pointer is null is not written.
template <class T>
struct GradientPlanes {
    View<T> dx, dy, magnitude;
    View<float> angle;  // atan2(dy, dx)
};

// Derivatives of bytes are small enough for their sum to fit.
template <class T>
void gradientMagL1Row(const T* dx, const T* dy, T* dst, int64_t length) {
    for (int64_t i = 0; i < length; ++i) dst[i] = std::abs(dx[i]) + std::abs(dy[i]);
}

// The length times 2^-scaleFactor, rounded to nearest and saturated.
inline QvlStatus gradientMagL2(const int16_t* dx, const int16_t* dy, int16_t* dst, int64_t length,
                               int32_t scaleFactor = 0) {
    const Check check = checkVectors(length, dx, dy, dst);
    if (!check.failed()) vecMagnitude(dx, dy, dst, length, scaleFactor);
    return check.status();
}

inline QvlStatus gradientMagL2(const float* dx, const float* dy, float* dst, int64_t length) {
    const Check check = checkVectors(length, dx, dy, dst);
    if (!check.failed()) eachElement(dx, dy, dst, length, [](float x, float y) { return magnitudeOf(x, y); });
    return check.status();
}

// Rows are done in blocks, so that a missing plane needs no more than the stack.
constexpr int64_t gradientBlockSize = 1024;

inline void gradientAngleRow(const float* dy, const float* dx, float* dst, int64_t length) {
    mathAtan2Array(dy, dx, dst, length);
}

// At most one block.
inline void gradientAngleRow(const int16_t* dy, const int16_t* dx, float* dst, int64_t length) {
    float y[gradientBlockSize], x[gradientBlockSize];
    std::copy_n(dy, length, y);
    std::copy_n(dx, length, x);
    mathAtan2Array(y, x, dst, length);
}

template <class Kernel, class Src>
void gradientEngine(const BorderedImage<Src>& src, const GradientPlanes<Derivative<Src>>& planes,
                    int32_t norm) {
    using T = Derivative<Src>;
    T dxBlock[gradientBlockSize], dyBlock[gradientBlockSize];
    for (int64_t y = 0; y < src.down.size; ++y) {
        for (int64_t x = 0; x < src.across.size; x += gradientBlockSize) {
            const int64_t length = std::min(gradientBlockSize, src.across.size - x);
            T* const dx = planes.dx.data ? planes.dx.row(y) + x : dxBlock;
            T* const dy = planes.dy.data ? planes.dy.row(y) + x : dyBlock;
            differentiateRow<Kernel>(src, y, x, length, dx, dy);
            if (planes.magnitude.data && norm == gradientNormL1) {
                gradientMagL1Row(dx, dy, planes.magnitude.row(y) + x, length);
            } else if (planes.magnitude.data) {
                gradientMagL2(dx, dy, planes.magnitude.row(y) + x, length);
            }
            if (planes.angle.data) gradientAngleRow(dy, dx, planes.angle.row(y) + x, length);
        }
    }
}

// Kernel is SobelGradient or ScharrGradient. The work buffer is required, but not used.
template <class Kernel, class Src>
QvlStatus gradientBorder(View<const Src> src, GradientPlanes<Derivative<Src>> planes, Size roi,
                         QvlMaskSize mask, int32_t norm, QvlBorderType borderType, Src borderValue,
                         uint8_t* pBuffer) {
    Check check;
    const auto checkStep = [&check]<class T>(View<T> image) {
        if (!image.data) return;
        check.require(image.step >= 1, QVL_ERR_STEP);
        check.aligned(sizeof(T), image.step);
    };
    check.require(isFilterBorder(borderType), QVL_ERR_BORDER);
    check.notNull(src.data);
    checkStep(src);
    check.notNull(pBuffer);
    checkStep(planes.dx);
    checkStep(planes.dy);
    checkStep(planes.magnitude);
    check.require(!planes.magnitude.data || norm == gradientNormL1 || norm == gradientNormL2,
                  QVL_ERR_BAD_ARG);
    checkStep(planes.angle);
    check.size(roi);
    check.require(Kernel::accepts(mask), QVL_ERR_MASK_SIZE);
    check.require(gradientSize(roi, maskTaps(mask), dataTypeOf<Src>).template fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    const BorderedImage<Src> image(src, roi, Border{borderType}, borderValue);
    if (mask == QVL_MASK_3X3) {
        gradientEngine<typename Kernel::Kernel3>(image, planes, norm);
    } else {
        gradientEngine<typename Kernel::Kernel5>(image, planes, norm);
    }
    return QVL_OK;
}

}  // namespace qvl
