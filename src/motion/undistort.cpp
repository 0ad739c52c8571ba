#include "qvlcv/undistort.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "core/check.h"
#include "core/float_control.h"
#include "core/write_only.h"
#include "image/view.h"
#include "motion/bilinear.h"
#include "simd/lanes.h"
#include "simd/simd.h"

namespace qvl {
namespace {

struct Camera {
    float fx, fy, cx, cy, k1, k2, p1 = 0, p2 = 0;

    bool hasFocalLengths() const { return std::abs(fx) > 0 && std::abs(fy) > 0; }  // false for a NaN
};

// k1 r^2 + k2 r^4 is split into a term of the column, a term of the row and one product of both. The compiler
// takes what depends on y alone out of the loops over x.
class RadialLens {
  public:
    explicit RadialLens(const Camera& camera)
        : cx_(camera.cx),
          cy_(camera.cy),
          k1_(camera.k1),
          k2_(camera.k2),
          twiceK2_(camera.k2 + camera.k2),
          perFx2_(1 / (camera.fx * camera.fx)),
          perFy2_(1 / (camera.fy * camera.fy)) {}

    QvlPoint32f distort(float x, float y) const {
        const float dx = x - cx_, rx2 = dx * dx * perFx2_;
        const float dy = y - cy_, ry2 = dy * dy * perFy2_;
        const float gain = (k2_ * rx2 + k1_) * rx2 + twiceK2_ * ry2 * rx2 + (k2_ * ry2 + k1_) * ry2;
        return {x + dx * gain, y + dy * gain};
    }

  private:
    float cx_, cy_, k1_, k2_, twiceK2_, perFx2_, perFy2_;
};

class RadialTangentialLens {
  public:
    explicit RadialTangentialLens(const Camera& camera)
        : camera_(camera), perFx_(1 / camera.fx), perFy_(1 / camera.fy) {}

    QvlPoint32f distort(float x, float y) const {
        const auto [fx, fy, cx, cy, k1, k2, p1, p2] = camera_;
        const float dx = x - cx, dy = y - cy, u = dx * perFx_, v = dy * perFy_;
        const float r2 = u * u + v * v;
        const float gain = (k2 * r2 + k1) * r2 + 2 * p2 * u + 2 * p1 * v;
        return {x + dx * gain + fx * p2 * r2, y + dy * gain + fy * p1 * r2};
    }

  private:
    Camera camera_;
    float perFx_, perFy_;
};

// A row is done in blocks, and a block in passes: all but the one that reads the source become SIMD loops.
constexpr int32_t blockSize = 128;

// Where the pixels of a block come from. Those without a source point to (0, 0), so that all can be read.
struct Sources {
    int32_t column[blockSize], row[blockSize];
    float fractionX[blockSize], fractionY[blockSize];
    int32_t isInside[blockSize];
    int32_t insideCount = 0;

    // `last` is the last pixel of the ROI: a position must lie before it to have four pixels around it.
    Sources(const RadialLens lens, QvlPoint32f last, int32_t first, int32_t count, float y) {
        for (int32_t i = 0; i < count; ++i) {
            const QvlPoint32f at = lens.distort(static_cast<float>(first + i), y);
            const bool inside = (at.x >= 0) & (at.x < last.x) & (at.y >= 0) & (at.y < last.y);
            const float sx = inside ? at.x : 0, sy = inside ? at.y : 0;
            column[i] = static_cast<int32_t>(sx);
            row[i] = static_cast<int32_t>(sy);
            fractionX[i] = sx - static_cast<float>(column[i]);
            fractionY[i] = sy - static_cast<float>(row[i]);
            isInside[i] = inside;
            insideCount += inside;
        }
    }
};

// Interpolates `count` pixels. With three channels, one element more is written to `out`.
template <class T, int channels>
void interpolate(View<const T> src, const Sources& sources, int32_t count, T* out) {
    // The left and the right pixel of each source. Three channels are read as four lanes, hence one more.
    constexpr int pair = 2 * channels;
    T top[blockSize * pair + 1], bottom[blockSize * pair + 1];
    for (int32_t i = 0; i < count; ++i) {
        const View<const T> corner = src.from(int64_t{sources.column[i]} * channels, sources.row[i]);
        std::memcpy(top + i * pair, corner.row(0), pair * sizeof(T));
        std::memcpy(bottom + i * pair, corner.row(1), pair * sizeof(T));
    }
    top[count * pair] = bottom[count * pair] = 0;

    using F = std::conditional_t<channels == 1, float, Simd<float>>;
    for (int32_t i = 0; i < count; ++i) {
        const BilinearWeights<float> w = bilinearWeights({sources.fractionX[i], sources.fractionY[i]});
        const int32_t left = i * pair, right = left + channels;
        F sum = w.topLeft * load<F>(top + left) + w.topRight * load<F>(top + right) +
                w.bottomLeft * load<F>(bottom + left) + w.bottomRight * load<F>(bottom + right);
        // Halves round up: the sum lies within the range of T, and both stores truncate in this rounding
        // mode.
        if constexpr (std::integral<T>) sum += 0.5f;
        if constexpr (channels == 1) {
            out[i] = static_cast<T>(sum);
        } else {
            storeMean(out + i * channels, sum);
        }
    }
}

template <class T, int channels>
void undistortRows(View<const T> src, View<T> dst, Size roi, const RadialLens& lens, QvlPoint32f last) {
    for (int64_t y = 0; y < roi.height; ++y) {
        for (int64_t first = 0; first < roi.width; first += blockSize) {
            const int32_t count = std::min<int64_t>(blockSize, roi.width - first);
            const Sources sources(lens, last, first, count, y);
            if (sources.insideCount == 0) continue;
            T values[blockSize * channels + 1];
            interpolate<T, channels>(src, sources, count, values);

            T* out = dst.row(y) + first * channels;
            if (sources.insideCount == count) {
                std::copy_n(values, count * channels, out);
                continue;
            }
            for (int32_t i = 0; i < count; ++i) {
                if (sources.isInside[i])
                    std::memcpy(out + i * channels, values + i * channels, channels * sizeof(T));
            }
        }
    }
}

// Not inlined, so that the arguments are computed in the caller's rounding mode.
template <class T, int channels>
[[gnu::noinline]] void undistortTowardZero(View<const T> src, View<T> dst, Size roi, RadialLens lens,
                                           QvlPoint32f last) {
    runGuarded<RoundTowardZero>([=] { undistortRows<T, channels>(src, dst, roi, lens, last); });
}

template <class T, int channels>
QvlStatus undistortRadial(View<const T> src, View<T> dst, Size roi, const Camera& camera) {
    Check check;
    check.notNull(src.data, dst.data);
    check.size(roi);
    check.steps(roi.width, channels * sizeof(T), src.step, dst.step);
    check.aligned(sizeof(T), src.step, dst.step);
    check.require(camera.hasFocalLengths(), QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    const QvlPoint32f last{static_cast<float>(roi.width - 1), static_cast<float>(roi.height - 1)};
    undistortTowardZero<T, channels>(src, dst, roi, RadialLens(camera), last);
    return QVL_OK;
}

// Writes the positions of the pixels first .. first + count - 1 of row y.
template <class Lens>
void mapRow(const Lens lens, int32_t first, int32_t count, float y, float* xs, float* ys) {
    for (int32_t i = 0; i < count; ++i) {
        const QvlPoint32f at = lens.distort(static_cast<float>(first + i), y);
        xs[i] = at.x;
        ys[i] = at.y;
    }
}

template <class Lens>
void writeMaps(View<float> xMap, View<float> yMap, Size roi, const Lens& lens) {
    const WriteOnly out(Bytes(2 * sizeof(float)) * roi.width * roi.height);
    for (int64_t y = 0; y < roi.height; ++y) {
        out.row(xMap.row(y), roi.width, [&](int64_t first, int64_t count, float* xs) {
            out.row(yMap.row(y) + first, count, [&](int64_t offset, int64_t n, float* ys) {
                mapRow(lens, first + offset, n, y, xs + offset, ys);
            });
        });
    }
}

QvlStatus createMapCameraUndistort(View<float> xMap, View<float> yMap, Size roi, const Camera& camera) {
    Check check;
    check.notNull(xMap.data, yMap.data);
    check.size(roi);
    check.steps(roi.width, sizeof(float), xMap.step, yMap.step);
    check.aligned(sizeof(float), xMap.step, yMap.step);
    check.require(camera.hasFocalLengths(), QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    if (camera.p1 == 0 && camera.p2 == 0) {
        writeMaps(xMap, yMap, roi, RadialLens(camera));
    } else {
        writeMaps(xMap, yMap, roi, RadialTangentialLens(camera));
    }
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

// The reported size is part of the interface, though the buffer is not used.
QvlStatus qvliUndistortGetSize(QvlSize roi, int32_t* pBufSize) {
    return reportForRoi(roi, Bytes(roi.width).roundedUp(4) * 24 + 32, pBufSize);
}

#define UNDISTORT_RADIAL(name, T, channels)                                                         \
    QvlStatus name(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, QvlSize roi, float fx, \
                   float fy, float cx, float cy, float k1, float k2, uint8_t*) {                    \
        return undistortRadial<T, channels>({pSrc, srcStep}, {pDst, dstStep}, roi,                  \
                                            {fx, fy, cx, cy, k1, k2});                              \
    }
UNDISTORT_RADIAL(qvliUndistortRadial_8u_C1R, uint8_t, 1)
UNDISTORT_RADIAL(qvliUndistortRadial_8u_C3R, uint8_t, 3)
UNDISTORT_RADIAL(qvliUndistortRadial_16u_C1R, uint16_t, 1)
UNDISTORT_RADIAL(qvliUndistortRadial_16u_C3R, uint16_t, 3)
UNDISTORT_RADIAL(qvliUndistortRadial_32f_C1R, float, 1)
UNDISTORT_RADIAL(qvliUndistortRadial_32f_C3R, float, 3)

QvlStatus qvliCreateMapCameraUndistort_32f_C1R(float* pxMap, int32_t xStep, float* pyMap, int32_t yStep,
                                               QvlSize roi, float fx, float fy, float cx, float cy, float k1,
                                               float k2, float p1, float p2, uint8_t*) {
    return createMapCameraUndistort({pxMap, xStep}, {pyMap, yStep}, roi, {fx, fy, cx, cy, k1, k2, p1, p2});
}
