// What the operations that make a smaller and a larger level have in common: kernels and argument checks.
#pragma once

#include <cfloat>
#include <cmath>
#include <cstdint>
#include <type_traits>

#include "core/check.h"
#include "image/view.h"
#include "pyramid/levels.h"

namespace qvl {

// The type of the taps that a caller gives for pixels of type T.
template <class T>
using LayerTap = std::conditional_t<std::same_as<T, float>, float, int16_t>;

// A normalised symmetric kernel in a state. The taps for integer pixels are fixed-point numbers: whole, but
// kept as floats, because those of a sharpening kernel do not fit 16 bits.
struct LayerKernel {
    const float* taps;
    int size;

    int radius() const { return size / 2; }
    float atDistance(int distance) const { return taps[radius() + distance]; }

    // By how much the kernel can amplify a pixel.
    double absoluteSum() const {
        double sum = 0;
        for (int i = 0; i < size; ++i) sum += std::abs(taps[i]);
        return sum;
    }
};

// Sums and phases no larger than the smallest normal float count as zero, and so does a NaN.
inline bool countsAsZero(float value) { return !(std::abs(value) > FLT_MIN); }

// Writes a symmetric kernel: its centre, and side(tap) for each tap of the caller's left half.
template <class Tap, class Side>
void writeSymmetricKernel(float* copy, const Tap* kernel, int size, float centre, Side side) {
    copy[size / 2] = centre;
    for (int i = 0; i < size / 2; ++i) copy[i] = copy[size - 1 - i] = side(kernel[i]);
}

// The same for a kernel whose taps add up to zero: it cannot be normalised.
template <class Tap>
void writeUnscaledKernel(float* copy, const Tap* kernel, int size) {
    writeSymmetricKernel(copy, kernel, size, kernel[size / 2], [](float tap) { return tap; });
}

// The same for float taps with this sum. That only the centre is divided decides last bits.
inline void writeFloatKernel(float* copy, const float* kernel, int size, float sum) {
    if (countsAsZero(sum)) return writeUnscaledKernel(copy, kernel, size);
    const float reciprocal = 1 / sum;
    writeSymmetricKernel(copy, kernel, size, kernel[size / 2] / sum,
                         [=](float tap) { return tap * reciprocal; });
}

// The sum of integer taps, the left half standing for the right one.
inline int64_t symmetricSum(const int16_t* kernel, int size) {
    int64_t sum = kernel[size / 2];
    for (int i = 0; i < size / 2; ++i) sum += 2 * kernel[i];
    return sum;
}

// What an initialiser returns once the state is complete.
template <class Tap>
QvlStatus symmetryStatus(const Tap* kernel, int size) {
    for (int i = 0; i < size / 2; ++i) {
        if (!countsAsZero(kernel[i] - kernel[size - 1 - i])) return QVL_WARN_ASYMMETRIC_KERNEL;
    }
    return QVL_OK;
}

// The checks of the arguments that a state is made for.
constexpr void checkLayerParameters(Check& check, Size srcRoi, float rate, int kernelSize) {
    check.size(srcRoi);
    check.require(isPyramidRate(rate), QVL_ERR_BAD_ARG);
    check.require(kernelSize >= 3 && kernelSize % 2 == 1, QVL_ERR_BAD_ARG);
}

// The checks of a run that come before the state is read.
template <class T, int C>
constexpr void checkLayerImages(Check& check, View<const T> src, Size srcRoi, View<T> dst, Size dstRoi,
                                const void* pState) {
    check.notNull(src.data, dst.data, pState);
    check.size(srcRoi);
    check.steps(srcRoi.width, C * sizeof(T), src.step);
    check.steps(dstRoi.width, C * sizeof(T), dst.step);
    check.aligned(sizeof(T), src.step, dst.step);
}

// The size of a state as an Int. The value of the formula is part of the interface, though a few rows are all
// that is needed; where it is too small, or too large to report, the need takes its place.
template <class Int>
constexpr Bytes layerStateBytes(Bytes formula, Bytes need) {
    return formula.fits<Int>() ? std::max(formula, need) : need;
}

}  // namespace qvl
