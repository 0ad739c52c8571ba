#include "qvlcv/norm.h"

#include <bit>
#include <limits>

#include "stats/distance.h"
#include "stats/gather.h"
#include "stats/reduce.h"

namespace qvl {
namespace {

float magnitude(float value) { return std::fabs(value); }
F4 magnitude(F4 value) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), value); }

double sumOfMagnitudes(const float* values, int64_t n) {
    return sumOfFloats(values, n, [](auto value) { return magnitude(value); });
}
template <std::unsigned_integral T>
uint64_t sumOfMagnitudes(const T* values, int64_t n) {
    return sum(values, n);
}

double largest(const float* values, int64_t n) {
    const double total = sumOfMagnitudes(values, n);
    if (std::isnan(total)) return total;  // the comparisons below would pass over a NaN
    return reduce(
        values, n, 0, [](auto a, auto b) { return b > a ? b : a; },
        [](auto value) { return magnitude(value); });
}
template <std::unsigned_integral T>
double largest(const T* values, int64_t n) {
    T most = 0;
    for (int64_t i = 0; i < n; ++i) most = std::max(most, values[i]);
    return most;
}

// The largest magnitude, the sum of the magnitudes or the sum of the squares of many values.
template <QvlNorm norm, class T>
class Measure {
  public:
    void add(const T* values, int64_t n) {
        if constexpr (norm == QVL_NORM_INF) {
            const double most = largest(values, n);
            if (!(most <= total_ || std::isnan(total_))) total_ = most;  // a NaN stays
        } else if constexpr (norm == QVL_NORM_L1) {
            total_ += sumOfMagnitudes(values, n);
        } else if constexpr (std::same_as<T, uint16_t>) {  // squares in single precision
            total_ += sumOfFloats(values, n, [](auto value) { return value * value; });
        } else {
            total_ += sumOfSquares(values, n);
        }
    }
    // Images of floats are measured in single precision.
    double total() const { return std::same_as<T, float> ? static_cast<float>(total_) : total_; }

  private:
    double total_ = 0;
};

template <QvlNorm norm>
double finish(double total) {
    return norm == QVL_NORM_L2 ? std::sqrt(total) : total;
}

// Gathers |a - b|. Norms always have a mask.
template <class T>
class GatherDifference {
  public:
    GatherDifference(View<const T> a, View<const T> b, const Selection& which)
        : a_(a, {.coi = which.coi}), b_(b, {.coi = which.coi}), mask_(*which.mask) {}

    const T* operator()(int64_t x, int64_t y, int64_t n) {
        const T *a = a_(x, y, n), *b = b_(x, y, n);
        const uint8_t* mask = mask_.row(y) + x;
        for (int64_t i = 0; i < n; ++i) {
            const T apart = distance(a[i], b[i]);
            block_[i] = mask[i] != 0 ? apart : 0;
        }
        return block_;
    }

  private:
    Gather<T> a_, b_;
    View<const uint8_t> mask_;
    alignas(16) T block_[chunkSize];
};

template <QvlNorm kind, class T>
QvlStatus norm(View<const T> src, const Selection& which, Size roi, double* pNorm) {
    Check check;
    check.notNull(src.data, pNorm);
    which.checkMask(check);
    check.size(roi);
    check.steps(roi.width, which.channels() * sizeof(T), src.step);
    check.aligned(sizeof(T), src.step);
    which.checkMaskStep(check, roi);
    which.checkCoi(check);
    if (check.failed()) return check.status();

    Gather<T> gather(src, which);
    Measure<kind, T> values;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) { values.add(gather(x, y, n), n); });
    *pNorm = finish<kind>(values.total());
    return QVL_OK;
}

template <class T>
Check checkPair(View<const T> a, View<const T> b, const Selection& which, Size roi, const double* pNorm) {
    Check check;
    check.notNull(a.data, b.data, pNorm);
    which.checkMask(check);
    check.size(roi);
    check.steps(roi.width, which.channels() * sizeof(T), a.step, b.step);
    which.checkMaskStep(check, roi);
    check.aligned(sizeof(T), a.step, b.step);
    which.checkCoi(check);
    return check;
}

template <QvlNorm kind, class T>
QvlStatus normDiff(View<const T> a, View<const T> b, const Selection& which, Size roi, double* pNorm) {
    if (const Check check = checkPair(a, b, which, roi, pNorm); check.failed()) return check.status();

    GatherDifference<T> gather(a, b, which);
    Measure<kind, T> differences;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) { differences.add(gather(x, y, n), n); });
    *pNorm = finish<kind>(differences.total());
    return QVL_OK;
}

template <QvlNorm kind, class T>
QvlStatus normRel(View<const T> src, View<const T> reference, const Selection& which, Size roi,
                  double* pNorm) {
    if (const Check check = checkPair(src, reference, which, roi, pNorm); check.failed()) {
        return check.status();
    }
    GatherDifference<T> gather(src, reference, which);
    Gather<T> gatherReference(reference, which);
    Measure<kind, T> differences, references;
    eachChunk(roi, [&](int64_t x, int64_t y, int64_t n) {
        differences.add(gather(x, y, n), n);
        references.add(gatherReference(x, y, n), n);
    });
    if (references.total() > 0) {
        *pNorm = finish<kind>(differences.total() / references.total());
        return QVL_OK;
    }
    // 0 or NaN. The NaN that is written is the one that processors make of 0 / 0: its sign bit is set.
    *pNorm = differences.total() > 0 ? std::numeric_limits<double>::infinity()
                                     : std::bit_cast<double>(0xFFF8000000000000);
    return QVL_WARN_ZERO_DIVISOR;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define NORM_C1M(name, kind, T)                                                                         \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   double* pNorm) {                                                                     \
        return norm<kind, T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}}, roi, pNorm);             \
    }
NORM_C1M(qvliNorm_Inf_8u_C1MR, QVL_NORM_INF, uint8_t)
NORM_C1M(qvliNorm_Inf_16u_C1MR, QVL_NORM_INF, uint16_t)
NORM_C1M(qvliNorm_Inf_32f_C1MR, QVL_NORM_INF, float)
NORM_C1M(qvliNorm_L1_8u_C1MR, QVL_NORM_L1, uint8_t)
NORM_C1M(qvliNorm_L1_16u_C1MR, QVL_NORM_L1, uint16_t)
NORM_C1M(qvliNorm_L1_32f_C1MR, QVL_NORM_L1, float)
NORM_C1M(qvliNorm_L2_8u_C1MR, QVL_NORM_L2, uint8_t)
NORM_C1M(qvliNorm_L2_16u_C1MR, QVL_NORM_L2, uint16_t)
NORM_C1M(qvliNorm_L2_32f_C1MR, QVL_NORM_L2, float)

#define NORM_C3CM(name, kind, T)                                                                        \
    QvlStatus name(const T* pSrc, int32_t srcStep, const uint8_t* pMask, int32_t maskStep, QvlSize roi, \
                   int32_t coi, double* pNorm) {                                                        \
        return norm<kind, T>({pSrc, srcStep}, {.mask = View{pMask, maskStep}, .coi = coi}, roi, pNorm); \
    }
NORM_C3CM(qvliNorm_Inf_8u_C3CMR, QVL_NORM_INF, uint8_t)
NORM_C3CM(qvliNorm_Inf_16u_C3CMR, QVL_NORM_INF, uint16_t)
NORM_C3CM(qvliNorm_Inf_32f_C3CMR, QVL_NORM_INF, float)
NORM_C3CM(qvliNorm_L1_8u_C3CMR, QVL_NORM_L1, uint8_t)
NORM_C3CM(qvliNorm_L1_16u_C3CMR, QVL_NORM_L1, uint16_t)
NORM_C3CM(qvliNorm_L1_32f_C3CMR, QVL_NORM_L1, float)
NORM_C3CM(qvliNorm_L2_8u_C3CMR, QVL_NORM_L2, uint8_t)
NORM_C3CM(qvliNorm_L2_16u_C3CMR, QVL_NORM_L2, uint16_t)
NORM_C3CM(qvliNorm_L2_32f_C3CMR, QVL_NORM_L2, float)

#define NORM_OF_TWO_C1M(name, family, kind, T)                                                               \
    QvlStatus name(const T* pSrc1, int32_t src1Step, const T* pSrc2, int32_t src2Step, const uint8_t* pMask, \
                   int32_t maskStep, QvlSize roi, double* pNorm) {                                           \
        return family<kind, T>({pSrc1, src1Step}, {pSrc2, src2Step}, {.mask = View{pMask, maskStep}}, roi,   \
                               pNorm);                                                                       \
    }
NORM_OF_TWO_C1M(qvliNormDiff_Inf_8u_C1MR, normDiff, QVL_NORM_INF, uint8_t)
NORM_OF_TWO_C1M(qvliNormDiff_Inf_16u_C1MR, normDiff, QVL_NORM_INF, uint16_t)
NORM_OF_TWO_C1M(qvliNormDiff_Inf_32f_C1MR, normDiff, QVL_NORM_INF, float)
NORM_OF_TWO_C1M(qvliNormDiff_L1_8u_C1MR, normDiff, QVL_NORM_L1, uint8_t)
NORM_OF_TWO_C1M(qvliNormDiff_L1_16u_C1MR, normDiff, QVL_NORM_L1, uint16_t)
NORM_OF_TWO_C1M(qvliNormDiff_L1_32f_C1MR, normDiff, QVL_NORM_L1, float)
NORM_OF_TWO_C1M(qvliNormDiff_L2_8u_C1MR, normDiff, QVL_NORM_L2, uint8_t)
NORM_OF_TWO_C1M(qvliNormDiff_L2_16u_C1MR, normDiff, QVL_NORM_L2, uint16_t)
NORM_OF_TWO_C1M(qvliNormDiff_L2_32f_C1MR, normDiff, QVL_NORM_L2, float)
NORM_OF_TWO_C1M(qvliNormRel_Inf_8u_C1MR, normRel, QVL_NORM_INF, uint8_t)
NORM_OF_TWO_C1M(qvliNormRel_Inf_16u_C1MR, normRel, QVL_NORM_INF, uint16_t)
NORM_OF_TWO_C1M(qvliNormRel_Inf_32f_C1MR, normRel, QVL_NORM_INF, float)
NORM_OF_TWO_C1M(qvliNormRel_L1_8u_C1MR, normRel, QVL_NORM_L1, uint8_t)
NORM_OF_TWO_C1M(qvliNormRel_L1_16u_C1MR, normRel, QVL_NORM_L1, uint16_t)
NORM_OF_TWO_C1M(qvliNormRel_L1_32f_C1MR, normRel, QVL_NORM_L1, float)
NORM_OF_TWO_C1M(qvliNormRel_L2_8u_C1MR, normRel, QVL_NORM_L2, uint8_t)
NORM_OF_TWO_C1M(qvliNormRel_L2_16u_C1MR, normRel, QVL_NORM_L2, uint16_t)
NORM_OF_TWO_C1M(qvliNormRel_L2_32f_C1MR, normRel, QVL_NORM_L2, float)

#define NORM_OF_TWO_C3CM(name, family, kind, T)                                                              \
    QvlStatus name(const T* pSrc1, int32_t src1Step, const T* pSrc2, int32_t src2Step, const uint8_t* pMask, \
                   int32_t maskStep, QvlSize roi, int32_t coi, double* pNorm) {                              \
        return family<kind, T>({pSrc1, src1Step}, {pSrc2, src2Step},                                         \
                               {.mask = View{pMask, maskStep}, .coi = coi}, roi, pNorm);                     \
    }
NORM_OF_TWO_C3CM(qvliNormDiff_Inf_8u_C3CMR, normDiff, QVL_NORM_INF, uint8_t)
NORM_OF_TWO_C3CM(qvliNormDiff_Inf_16u_C3CMR, normDiff, QVL_NORM_INF, uint16_t)
NORM_OF_TWO_C3CM(qvliNormDiff_Inf_32f_C3CMR, normDiff, QVL_NORM_INF, float)
NORM_OF_TWO_C3CM(qvliNormDiff_L1_8u_C3CMR, normDiff, QVL_NORM_L1, uint8_t)
NORM_OF_TWO_C3CM(qvliNormDiff_L1_16u_C3CMR, normDiff, QVL_NORM_L1, uint16_t)
NORM_OF_TWO_C3CM(qvliNormDiff_L1_32f_C3CMR, normDiff, QVL_NORM_L1, float)
NORM_OF_TWO_C3CM(qvliNormDiff_L2_8u_C3CMR, normDiff, QVL_NORM_L2, uint8_t)
NORM_OF_TWO_C3CM(qvliNormDiff_L2_16u_C3CMR, normDiff, QVL_NORM_L2, uint16_t)
NORM_OF_TWO_C3CM(qvliNormDiff_L2_32f_C3CMR, normDiff, QVL_NORM_L2, float)
NORM_OF_TWO_C3CM(qvliNormRel_Inf_8u_C3CMR, normRel, QVL_NORM_INF, uint8_t)
NORM_OF_TWO_C3CM(qvliNormRel_Inf_16u_C3CMR, normRel, QVL_NORM_INF, uint16_t)
NORM_OF_TWO_C3CM(qvliNormRel_Inf_32f_C3CMR, normRel, QVL_NORM_INF, float)
NORM_OF_TWO_C3CM(qvliNormRel_L1_8u_C3CMR, normRel, QVL_NORM_L1, uint8_t)
NORM_OF_TWO_C3CM(qvliNormRel_L1_16u_C3CMR, normRel, QVL_NORM_L1, uint16_t)
NORM_OF_TWO_C3CM(qvliNormRel_L1_32f_C3CMR, normRel, QVL_NORM_L1, float)
NORM_OF_TWO_C3CM(qvliNormRel_L2_8u_C3CMR, normRel, QVL_NORM_L2, uint8_t)
NORM_OF_TWO_C3CM(qvliNormRel_L2_16u_C3CMR, normRel, QVL_NORM_L2, uint16_t)
NORM_OF_TWO_C3CM(qvliNormRel_L2_32f_C3CMR, normRel, QVL_NORM_L2, float)
