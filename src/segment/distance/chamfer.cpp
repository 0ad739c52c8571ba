// Chamfer distances: a pass down the image and a pass up, in which every pixel takes the cheapest step from
// the neighbours that the pass has already visited.
#include "qvlcv/chamfer.h"

#include <algorithm>
#include <cmath>

#include "core/check.h"
#include "image/view.h"
#include "segment/distance/chamfer_pass.h"

namespace qvl {
namespace {

template <class T>
void markSeeds(const uint8_t* src, T* dst, int64_t width) {
#pragma GCC ivdep  // the destination may be the source
    for (int64_t x = 0; x < width; ++x) dst[x] = src[x] == 0 ? 0 : unreached<T>;
}

// Where diagonal steps are the cheaper ones, a chain along the bottom row zigzags through the row above. The
// passes cannot follow it there, so two diagonal steps are taken as one.
template <class T>
void zigzagAlongRow(T* row, int64_t width, Costs<T> costs) {
    const T zigzag = addCost(costs.diagonal, costs.diagonal);
    for (int64_t x = 1; x < width; ++x) {
        row[x] = std::min(row[x], addCost(row[x - 1], costs.orthogonal));
        if (x >= 2) row[x] = std::min(row[x], addCost(row[x - 2], zigzag));
    }
    for (int64_t x = width - 2; x >= 0; --x) {
        row[x] = std::min(row[x], addCost(row[x + 1], costs.orthogonal));
        if (x + 2 < width) row[x] = std::min(row[x], addCost(row[x + 2], zigzag));
    }
}

template <int maskSize, class T>
void twoPasses(View<const uint8_t> src, View<T> dst, Size roi, Costs<T> costs) {
    const ChamferPass<forward, maskSize, T> down(dst, roi, costs);
    for (int64_t y = 0; y < roi.height; ++y) {
        markSeeds(src.row(y), dst.row(y), roi.width);
        down.lowerRow(y);
    }
    if (costs.diagonal < costs.orthogonal && roi.height > 1) {
        zigzagAlongRow(dst.row(roi.height - 1), roi.width, costs);
    }
    const ChamferPass<backward, maskSize, T> up(dst, roi, costs);
    for (int64_t y = roi.height - 1; y >= 0; --y) up.lowerRow(y);
}

// Lowers every pixel once, and tells whether one has changed. A chain that zigzags along a narrow ROI would
// take a pass for each turn, unless the pass advances along the longer side.
template <int direction, class T>
bool passAlongLongerSide(View<T> dst, Size roi, Costs<T> costs) {
    const bool byColumns = roi.width > roi.height;
    const int64_t lines = std::max(roi.width, roi.height), length = std::min(roi.width, roi.height);
    const ChamferPass<direction, 5, T> pass(dst, roi, costs);
    bool changed = false;
    for (int64_t i = 0; i < lines; ++i) {
        for (int64_t j = 0; j < length; ++j) {
            const int64_t line = inPassOrder<direction>(i, lines), place = inPassOrder<direction>(j, length);
            changed |= byColumns ? pass.template lowerPixel<true>(line, place) : pass.lowerPixel(place, line);
        }
    }
    return changed;
}

template <class T>
void passesUntilStable(View<const uint8_t> src, View<T> dst, Size roi, Costs<T> costs) {
    for (int64_t y = 0; y < roi.height; ++y) markSeeds(src.row(y), dst.row(y), roi.width);
    passAlongLongerSide<forward>(dst, roi, costs);
    // A pass leaves nothing for itself to do, so all is done once the opposite pass changes nothing.
    while (passAlongLongerSide<backward>(dst, roi, costs) && passAlongLongerSide<forward>(dst, roi, costs)) {
    }
}

// Below by more than a rounding error. For the integer costs, which have 16 bits at most, simply below.
bool clearlyBelow(float a, float b) { return a - b <= -1e-7 * b; }

// Whether a knight step is cheaper than the two or three shorter steps that lead to the same pixel.
bool knightHelps(float orthogonal, float diagonal, float knight) {
    return clearlyBelow(knight, orthogonal + std::min(diagonal, 2 * orthogonal));
}

// Whether the costs have the proportions of lengths. A cheapest chain then never turns back, and two passes
// find it.
bool isRegular(float orthogonal, float diagonal, float knight) {
    return clearlyBelow(orthogonal, diagonal) && clearlyBelow(2 * orthogonal, knight) &&
           1.5 * diagonal - knight <= -1e-7 * knight;
}

// No result is above `unreached`, so no cost needs to be. A NaN becomes `unreached` too.
template <class T, class Metric>
T limitedCost(Metric metric) {
    return metric < unreached<T> ? static_cast<T>(metric) : unreached<T>;
}

template <int maskSize, class T, class Metric>
QvlStatus distanceTransform(View<const uint8_t> src, View<T> dst, Size roi, const Metric* metrics) {
    Check check;
    check.notNull(src.data, dst.data, metrics);
    check.size(roi);
    check.steps(roi.width, 1, src.step);
    check.steps(roi.width, sizeof(T), dst.step);
    check.aligned(sizeof(T), dst.step);
    // A NaN passes as one of the first two costs, but not as the third.
    check.require([=] { return !(metrics[0] <= 0 || metrics[1] <= 0); }, QVL_ERR_METRIC);
    check.require([=] { return maskSize == 3 || metrics[2] > 0; }, QVL_ERR_METRIC);
    if (check.failed()) return check.status();

    const Costs<T> costs{limitedCost<T>(metrics[0]), limitedCost<T>(metrics[1]),
                         maskSize == 5 ? limitedCost<T>(metrics[2]) : unreached<T>};
    if (maskSize == 3 || !knightHelps(costs.orthogonal, costs.diagonal, costs.knight)) {
        twoPasses<3>(src, dst, roi, costs);
    } else if (isRegular(costs.orthogonal, costs.diagonal, costs.knight)) {
        twoPasses<5>(src, dst, roi, costs);
    } else {
        passesUntilStable(src, dst, roi, costs);
    }
    return QVL_OK;
}

// For each norm, in the order of their codes.
template <class Metric>
struct StandardMetrics {
    Metric mask3[3][2], mask5[3][3];
};
constexpr StandardMetrics<float> floatMetrics{{{1, 1}, {1, 2}, {0.955f, 1.3693f}},
                                              {{1, 1, 2}, {1, 2, 3}, {1, 1.4f, 2.1969f}}};
constexpr StandardMetrics<int32_t> integerMetrics{{{1, 1}, {1, 2}, {2, 3}},
                                                  {{1, 1, 2}, {1, 2, 3}, {5, 7, 11}}};

template <class Metric>
QvlStatus getMetrics(const StandardMetrics<Metric>& standard, uint32_t maskSize, uint32_t norm,
                     Metric* metrics) {
    Check check;
    check.notNull(metrics);
    check.require(maskSize == 3 || maskSize == 5, QVL_ERR_SIZE);
    check.require(norm <= QVL_NORM_L2, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    if (maskSize == 3) {
        std::ranges::copy(standard.mask3[norm], metrics);
    } else {
        std::ranges::copy(standard.mask5[norm], metrics);
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define CHAMFER(name, maskSize, T, Metric)                                                          \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roiSize, \
                   const Metric* pMetrics) {                                                        \
        return distanceTransform<maskSize, T>({pSrc, srcStep}, {pDst, dstStep}, roiSize, pMetrics); \
    }
CHAMFER(qvliDistanceTransform_3x3_8u_C1R, 3, uint8_t, int32_t)
CHAMFER(qvliDistanceTransform_5x5_8u_C1R, 5, uint8_t, int32_t)
CHAMFER(qvliDistanceTransform_3x3_8u16u_C1R, 3, uint16_t, int32_t)
CHAMFER(qvliDistanceTransform_5x5_8u16u_C1R, 5, uint16_t, int32_t)
CHAMFER(qvliDistanceTransform_3x3_8u32f_C1R, 3, float, float)
CHAMFER(qvliDistanceTransform_5x5_8u32f_C1R, 5, float, float)

#define CHAMFER_IN_PLACE(name, maskSize)                                                                   \
    QvlStatus name(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roiSize, const int32_t* pMetrics) {       \
        return distanceTransform<maskSize, uint8_t>({pSrcDst, srcDstStep}, {pSrcDst, srcDstStep}, roiSize, \
                                                    pMetrics);                                             \
    }
CHAMFER_IN_PLACE(qvliDistanceTransform_3x3_8u_C1IR, 3)
CHAMFER_IN_PLACE(qvliDistanceTransform_5x5_8u_C1IR, 5)

QvlStatus qvliGetDistanceTransformMask_32f(uint32_t kerSize, uint32_t norm, float* pMetrics) {
    return getMetrics(floatMetrics, kerSize, norm, pMetrics);
}

QvlStatus qvliGetDistanceTransformMask_32s(uint32_t kerSize, uint32_t norm, int32_t* pMetrics) {
    return getMetrics(integerMetrics, kerSize, norm, pMetrics);
}

QvlStatus qvliGetDistanceTransformMask(QvlDistanceMaskCode maskType, float* pMetrics) {
    const uint32_t norm = maskType % 10;
    if (norm > QVL_NORM_L2) return QVL_ERR_BAD_ARG;
    return getMetrics(floatMetrics, maskType / 10, norm, pMetrics);
}
