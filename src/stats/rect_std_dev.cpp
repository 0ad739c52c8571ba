#include "qvlcv/rect_std_dev.h"

#include <algorithm>
#include <limits>

#include "core/check.h"
#include "image/view.h"
#include "stats/wrapping.h"
#include "vector/math.h"

namespace qvl {
namespace {

// The four elements of an integral around a rectangle. `first` and `last` lie opposite each other.
template <class T>
struct Corners {
    T first, side1, side2, last;
};

struct Position {
    int64_t x, y;
};

// The two shapes of a rectangle: its pixels, its corners for the first pixel of the ROI, the elements that a
// row of the integrals must hold, and its sum.
struct Upright {
    static int64_t area(QvlRect r) { return int64_t{r.width} * r.height; }
    static int64_t rowLength(QvlRect r, Size roi) { return roi.width + r.x + r.width; }

    static Corners<Position> corners(QvlRect r) {
        const int64_t x = r.x, y = r.y;
        return {{x, y}, {x + r.width, y}, {x, y + r.height}, {x + r.width, y + r.height}};
    }

    template <class T>
    static T sum(Corners<T> c) {
        using W = Wrapping<T>;
        return T(W(c.first) - W(c.side1) - W(c.side2) + W(c.last));
    }
    // Differences of neighbouring corners are small, so this order loses the fewest bits.
    static float sum(Corners<float> c) { return (c.first - c.side1) - (c.side2 - c.last); }
};

struct Tilted {
    static int64_t area(QvlRect r) { return 2 * Upright::area(r); }
    static int64_t rowLength(QvlRect r, Size roi) { return roi.width + r.x + r.y + r.width + r.height - 1; }

    static Corners<Position> corners(QvlRect r) {
        const int64_t x = int64_t{r.x} - r.y, y = int64_t{r.x} + r.y;
        return {{x, y},
                {x - r.height, y + r.height},
                {x + r.width, y + r.width},
                {x + r.width - r.height, y + r.width + r.height}};
    }

    template <class T>
    static auto sum(Corners<T> c) {
        using Result = std::conditional_t<std::integral<T>, int32_t, double>;
        using W = Wrapping<Result>;
        return Result(W(c.first) - (W(c.side1) + W(c.side2)) + W(c.last));
    }
};

// Rounding can make a variance negative. A NaN becomes 0 too.
template <class F>
F notNegative(F variance) {
    return variance > 0 ? variance : 0;
}

// Makes an integer of a deviation: times 2^-scaleFactor, rounded half up, saturated.
class Scale {
  public:
    // An infinite factor would make a NaN of 0; 2^127 saturates every other deviation already.
    explicit Scale(int32_t scaleFactor) : factor_(mathPow2Neg(std::max(scaleFactor, -127))) {}

    int32_t operator()(double deviation) const {
        constexpr double largest = std::numeric_limits<int32_t>::max();
        return static_cast<int32_t>(std::min(deviation * factor_ + 0.5, largest));
    }

  private:
    double factor_;
};

// The deviation of n pixels from their sum and the sum of their squares. The six forms round at different
// places, and each of these places shows in the results.
float upright32f(float sum, double squares, int64_t n) {
    const double inverse = 1 / double(float(n));
    const double mean = sum * inverse;
    return mathSqrt(notNegative(float(squares * inverse - mean * mean)));
}

float upright32s32f(int32_t sum, double squares, int64_t n) {
    const float mean = float(sum) / float(n);
    return mathSqrt(notNegative(float(squares) / float(n) - mean * mean));
}

double upright32s(int32_t sum, int32_t squares, int64_t n) {
    const float inverse = 1 / float(n);
    const float mean = float(sum) * inverse;
    return mathSqrt(double(notNegative(float(squares) * inverse - mean * mean)));
}

float tilted32f(double sum, double squares, int64_t n) {
    const double inverse = 1 / double(n);
    const double mean = sum * inverse;
    return mathSqrt(notNegative(float(squares * inverse - mean * mean)));
}

float tilted32s32f(int32_t sum, double squares, int64_t n) {
    const double mean = float(sum) * (1 / float(n));
    return mathSqrt(notNegative(float(squares * (1 / double(float(n))) - mean * mean)));
}

float tilted32s(int32_t sum, int32_t squares, int64_t n) {
    const float inverse = 1 / float(n);
    const double mean = float(sum) * inverse, meanSquare = float(squares) * inverse;
    return mathSqrt(notNegative(float(meanSquare - mean * mean)));
}

// The corners of the rectangles of one row of the ROI.
template <class T>
class CornerRows {
  public:
    CornerRows(View<const T> integral, const Corners<Position>& at, int64_t y)
        : rows_{integral.row(y + at.first.y) + at.first.x, integral.row(y + at.side1.y) + at.side1.x,
                integral.row(y + at.side2.y) + at.side2.x, integral.row(y + at.last.y) + at.last.x} {}

    Corners<T> operator[](int64_t x) const {
        return {rows_.first[x], rows_.side1[x], rows_.side2[x], rows_.last[x]};
    }

  private:
    Corners<const T*> rows_;
};

template <class Shape, auto deviation, class Sum, class Sqr, class Dst>
QvlStatus rectStdDev(View<const Sum> src, View<const Sqr> sqr, View<Dst> dst, Size roi, QvlRect rect,
                     int32_t scaleFactor = 0) {
    Check check;
    check.notNull(src.data, dst.data, sqr.data);
    check.size(roi);
    check.steps(Shape::rowLength(rect, roi), sizeof(Sum), src.step);
    check.steps(roi.width, sizeof(Dst), dst.step);
    check.steps(Shape::rowLength(rect, roi), sizeof(Sqr), sqr.step);
    check.aligned(sizeof(Sqr), sqr.step);
    check.aligned(sizeof(Dst), dst.step);
    check.aligned(sizeof(Sum), src.step);
    check.require(rect.x >= 0 && rect.y >= 0, QVL_ERR_SIZE);
    check.size({rect.width, rect.height});
    if (check.failed()) return check.status();

    const Corners<Position> corners = Shape::corners(rect);
    const int64_t n = Shape::area(rect);
    const Scale scale(scaleFactor);
    for (int64_t y = 0; y < roi.height; ++y) {
        const CornerRows<Sum> sums(src, corners, y);
        const CornerRows<Sqr> squares(sqr, corners, y);
        Dst* out = dst.row(y);
#pragma GCC ivdep
        for (int64_t x = 0; x < roi.width; ++x) {
            const auto result = deviation(Shape::sum(sums[x]), Shape::sum(squares[x]), n);
            if constexpr (std::integral<Dst>) {
                out[x] = scale(result);
            } else {
                out[x] = result;
            }
        }
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

#define RECT_STD_DEV(name, Shape, deviation, Sum)                                                          \
    QvlStatus name(const Sum* pSrc, int32_t srcStep, const double* pSqr, int32_t sqrStep, float* pDst,     \
                   int32_t dstStep, QvlSize roi, QvlRect rect) {                                           \
        return rectStdDev<Shape, deviation>(View{pSrc, srcStep}, View{pSqr, sqrStep}, View{pDst, dstStep}, \
                                            roi, rect);                                                    \
    }
RECT_STD_DEV(qvliRectStdDev_32f_C1R, Upright, upright32f, float)
RECT_STD_DEV(qvliRectStdDev_32s32f_C1R, Upright, upright32s32f, int32_t)
RECT_STD_DEV(qvliTiltedRectStdDev_32f_C1R, Tilted, tilted32f, float)
RECT_STD_DEV(qvliTiltedRectStdDev_32s32f_C1R, Tilted, tilted32s32f, int32_t)

#define RECT_STD_DEV_SCALED(name, Shape, deviation)                                                        \
    QvlStatus name(const int32_t* pSrc, int32_t srcStep, const int32_t* pSqr, int32_t sqrStep,             \
                   int32_t* pDst, int32_t dstStep, QvlSize roi, QvlRect rect, int32_t scaleFactor) {       \
        return rectStdDev<Shape, deviation>(View{pSrc, srcStep}, View{pSqr, sqrStep}, View{pDst, dstStep}, \
                                            roi, rect, scaleFactor);                                       \
    }
RECT_STD_DEV_SCALED(qvliRectStdDev_32s_C1RSfs, Upright, upright32s)
RECT_STD_DEV_SCALED(qvliTiltedRectStdDev_32s_C1RSfs, Tilted, tilted32s)
