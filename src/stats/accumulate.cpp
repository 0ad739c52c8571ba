/*
 * Adds images into a float accumulator: plain sums, sums of squares or products, and running
 * averages, optionally under a mask. The exported functions differ in pixel type, number of
 * sources and formula. All but one go through a single template, which checks the arguments, loads
 * pixels as floats, applies the formula to them and the old accumulator value, and stores the
 * result in place. The last export blends two float images into a separate destination and has its
 * own function, but shares the running average formula with the others.
 */
#include "qvlcv/accumulate.h"

#include "core/check.h"
#include "core/write_only.h"
#include "image/view.h"
#include "simd/lanes.h"

namespace qvl {
namespace {

// The new value of an accumulator pixel, from the pixels a and b of the sources. Exports with one source pass
// it as both. F is one float or four.
constexpr auto sum = []<class F>(F a, F, F acc) { return a + acc; };
// Gives the sum of squares where an export passes its one source as both a and b: a pixel of 5
// then adds 25.
constexpr auto productSum = []<class F>(F a, F b, F acc) { return a * b + acc; };
// Equals alpha * a + (1 - alpha) * acc with one multiplication. With alpha 0.25, an old value of
// 100 and a pixel of 120 give 20 * 0.25 + 100 = 105. The second source is ignored.
constexpr auto runningAverage(float alpha) {
    return [alpha]<class F>(F a, F, F acc) { return (a - acc) * alpha + acc; };
}

// `masked` is a template parameter, so the unmasked forms carry no test in their inner loop. They
// pass an empty view as `mask`, which is neither checked nor read.
template <bool masked, class T, class Formula>
QvlStatus accumulate(View<const T> a, View<const T> b, View<const uint8_t> mask, View<float> acc, Size roi,
                     Formula next) {
    // The order of these checks matters to callers, as it decides which status they get when
    // several arguments are bad.
    Check check;
    check.notNull(a.data, b.data, acc.data);
    if (masked) check.notNull(mask.data);
    check.size(roi);
    check.steps(roi.width, sizeof(T), a.step, b.step);
    // The 16u forms check the alignment of their sources before the other steps.
    if (sizeof(T) == 2) check.aligned(2, a.step, b.step);
    // The mask has one byte for each pixel whatever T is, so its step is checked against the width
    // alone and needs no alignment.
    if (masked) check.steps(roi.width, 1, mask.step);
    check.steps(roi.width, sizeof(float), acc.step);
    // This is the first alignment check of float sources. For 16-bit ones it repeats the one
    // above.
    check.aligned(sizeof(T), a.step, b.step);
    check.aligned(sizeof(float), acc.step);
    // Returning here, before the first store, leaves the accumulator as it was.
    if (check.failed()) return check.status();

    for (int64_t y = 0; y < roi.height; ++y) {
        const T *rowA = a.row(y), *rowB = b.row(y);
        const uint8_t* maskRow = mask.row(y);
        float* sums = acc.row(y);
        // A width of 10 gives two calls with an F4, at 0 and 4, and two with a float, at 8 and 9.
        // The body must therefore compile for both types.
        eachLane(roi.width, [&](auto lane, int64_t i) {
            using F = decltype(lane);
            // Read before the store below, because the accumulator is both input and output.
            const F old = load<F>(sums + i);
            F value = next(load<F>(rowA + i), load<F>(rowB + i), old);
            // Any mask byte but 0 selects the pixel, 1 as well as 255. For an F4 the comparison
            // and the choice work on each element separately. The formula is computed for
            // masked-out pixels too, but its result is dropped, so even a NaN there does no harm.
            if constexpr (masked) value = load<F>(maskRow + i) != 0.0f ? value : old;
            // Masked-out pixels are written as well, with their old value. Another thread must not
            // update them meanwhile, or its result may be lost.
            storeFloats(sums + i, value);
        });
    }
    return QVL_OK;
}

// Blends into a destination that is not an input of the formula, so rows can go through WriteOnly
// instead of being updated in place as in `accumulate`.
QvlStatus addWeighted(View<const float> a, View<const float> b, View<float> dst, Size roi, float alpha) {
    Check check;
    check.notNull(a.data, b.data, dst.data);
    check.size(roi);
    check.steps(roi.width, sizeof(float), a.step, b.step, dst.step);
    check.aligned(sizeof(float), a.step, b.step, dst.step);
    if (check.failed()) return check.status();

    const auto next = runningAverage(alpha);
    // Two float sources and one float destination make 12 bytes for each pixel, or 3686400 for 640
    // x 480.
    const WriteOnly out(Bytes(3 * sizeof(float)) * roi.width * roi.height);
    for (int64_t y = 0; y < roi.height; ++y) {
        const float *rowA = a.row(y), *rowB = b.row(y);
        out.row(dst.row(y), roi.width, [=](int64_t first, int64_t n, float* to) {
#pragma GCC ivdep  // the destination may be a source
            // `rowB` stands in for the old accumulator and gets the weight 1 - alpha. The 0 only
            // fills the parameter that the running average ignores.
            for (int64_t i = 0; i < n; ++i) to[i] = next(rowA[first + i], 0.0f, rowB[first + i]);
        });
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The source is passed twice, which is what turns `productSum` into a sum of squares. The empty
// braces are the unused mask.
#define ADD(name, T, formula)                                                                         \
    QvlStatus name(const T* pSrc, int32_t srcStep, float* pSrcDst, int32_t srcDstStep, QvlSize roi) { \
        return accumulate<false, T>({pSrc, srcStep}, {pSrc, srcStep}, {}, {pSrcDst, srcDstStep}, roi, \
                                    formula);                                                         \
    }
// Float holds whole numbers exactly up to 16777216. Starting from 0, a sum of 8-bit pixels is thus
// exact for 65793 frames even if they are all 255, but a sum of their squares, 65025 each, for
// only 258.
ADD(qvliAdd_8u32f_C1IR, uint8_t, sum)
ADD(qvliAdd_16u32f_C1IR, uint16_t, sum)
ADD(qvliAddSquare_8u32f_C1IR, uint8_t, productSum)
ADD(qvliAddSquare_16u32f_C1IR, uint16_t, productSum)
ADD(qvliAddSquare_32f_C1IR, float, productSum)

#define ADD_MASKED(name, T, formula)                                                                       \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, float* pSrcDst, \
                   int32_t srcDstStep, QvlSize roi) {                                                      \
        return accumulate<true, T>({pSrc, srcStep}, {pSrc, srcStep}, {pMask, maskStep},                    \
                                   {pSrcDst, srcDstStep}, roi, formula);                                   \
    }
ADD_MASKED(qvliAdd_8u32f_C1IMR, uint8_t, sum)
ADD_MASKED(qvliAdd_16u32f_C1IMR, uint16_t, sum)
ADD_MASKED(qvliAdd_32f_C1IMR, float, sum)
ADD_MASKED(qvliAddSquare_8u32f_C1IMR, uint8_t, productSum)
ADD_MASKED(qvliAddSquare_16u32f_C1IMR, uint16_t, productSum)
ADD_MASKED(qvliAddSquare_32f_C1IMR, float, productSum)

#define ADD_PRODUCT(name, T)                                                                              \
    QvlStatus name(const T* pSrc1, int32_t src1Step, const T* pSrc2, int32_t src2Step, float* pSrcDst,    \
                   int32_t srcDstStep, QvlSize roi) {                                                     \
        return accumulate<false, T>({pSrc1, src1Step}, {pSrc2, src2Step}, {}, {pSrcDst, srcDstStep}, roi, \
                                    productSum);                                                          \
    }
ADD_PRODUCT(qvliAddProduct_8u32f_C1IR, uint8_t)
ADD_PRODUCT(qvliAddProduct_16u32f_C1IR, uint16_t)
ADD_PRODUCT(qvliAddProduct_32f_C1IR, float)

#define ADD_PRODUCT_MASKED(name, T)                                                                          \
    QvlStatus name(const T* pSrc1, int32_t src1Step, const T* pSrc2, int32_t src2Step, const uint8_t* pMask, \
                   int32_t maskStep, float* pSrcDst, int32_t srcDstStep, QvlSize roi) {                      \
        return accumulate<true, T>({pSrc1, src1Step}, {pSrc2, src2Step}, {pMask, maskStep},                  \
                                   {pSrcDst, srcDstStep}, roi, productSum);                                  \
    }
ADD_PRODUCT_MASKED(qvliAddProduct_8u32f_C1IMR, uint8_t)
ADD_PRODUCT_MASKED(qvliAddProduct_16u32f_C1IMR, uint16_t)
ADD_PRODUCT_MASKED(qvliAddProduct_32f_C1IMR, float)

#define ADD_WEIGHTED(name, T)                                                                         \
    QvlStatus name(const T* pSrc, int32_t srcStep, float* pSrcDst, int32_t srcDstStep, QvlSize roi,   \
                   float alpha) {                                                                     \
        return accumulate<false, T>({pSrc, srcStep}, {pSrc, srcStep}, {}, {pSrcDst, srcDstStep}, roi, \
                                    runningAverage(alpha));                                           \
    }
ADD_WEIGHTED(qvliAddWeighted_8u32f_C1IR, uint8_t)
ADD_WEIGHTED(qvliAddWeighted_16u32f_C1IR, uint16_t)
ADD_WEIGHTED(qvliAddWeighted_32f_C1IR, float)

#define ADD_WEIGHTED_MASKED(name, T)                                                                       \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, float* pSrcDst, \
                   int32_t srcDstStep, QvlSize roi, float alpha) {                                         \
        return accumulate<true, T>({pSrc, srcStep}, {pSrc, srcStep}, {pMask, maskStep},                    \
                                   {pSrcDst, srcDstStep}, roi, runningAverage(alpha));                     \
    }
ADD_WEIGHTED_MASKED(qvliAddWeighted_8u32f_C1IMR, uint8_t)
ADD_WEIGHTED_MASKED(qvliAddWeighted_16u32f_C1IMR, uint16_t)
ADD_WEIGHTED_MASKED(qvliAddWeighted_32f_C1IMR, float)

QvlStatus qvliAddWeighted_32f_C1R(const float* pSrc1, int32_t src1Step, const float* pSrc2, int32_t src2Step,
                                  float* pDst, int32_t dstStep, QvlSize roi, float alpha) {
    // The order of the sources matters: alpha weights pSrc1, and pSrc2 gets the rest. An alpha of
    // 0 reproduces finite pixels of pSrc2 if those of pSrc1 are finite and their difference does
    // not overflow.
    return addWeighted({pSrc1, src1Step}, {pSrc2, src2Step}, {pDst, dstStep}, roi, alpha);
}
