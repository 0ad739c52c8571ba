/*
 * Times the Harris corner response for byte and float images, and the line suppression that takes
 * the same kind of work buffer. The pictures and the buffer are made once per benchmark run and
 * live in the closure that is timed.
 */
#include "measure.h"
#include "shapes.h"

using namespace qvl::bench;

// The size, window and type must be those of the later call, since the buffer is made exactly as
// large as the library asks for them. The 3x3 mask is fixed here and in both callers.
static std::vector<uint8_t> workBuffer(QvlSize size, int window, QvlDataType type) {
    int32_t bytes = 0;
    qvliHarrisCornerGetBufferSize(size, QVL_MASK_3X3, window, type, 1, &bytes);
    return std::vector<uint8_t>(bytes);
}

template <class Src, class Harris>
static void harris(const std::string& name, Harris harrisCorner, QvlSize size, int window,
                   bool noise = false) {
    // Shapes get no suffix, so the noise run of window 3 is told apart as
    // HarrisCorner_8u32f_C1R/3/noise.
    measure(name + "/" + std::to_string(window) + (noise ? "/noise" : ""), size, [=] {
        return [=, src = noise ? Picture<Src>(size) : shapes<Src>(size), dst = Picture<float>(size),
                buffer = workBuffer(size, window, sizeof(Src) == 1 ? QVL_8U : QVL_32F)]() mutable {
            return harrisCorner(src.data(), src.step(), dst.data(), dst.step(), size, QVL_FILTER_SOBEL,
                                QVL_MASK_3X3, window, 0.04f, 1e-9f, QVL_BORDER_REPLICATE, 0, buffer.data());
        };
    });
}

static const bool added = add([] {
    // 637 is odd, so its rows do not divide evenly into blocks of 2, 4, 8 or more pixels, unlike
    // those of 640.
    for (const QvlSize size : {small, QvlSize{637, 480}, QvlSize{32, 32}, QvlSize{1920, 1080}}) {
        harris<uint8_t>("HarrisCorner_8u32f_C1R", qvliHarrisCorner_8u32f_C1R, size, 3);
    }
    harris<uint8_t>("HarrisCorner_8u32f_C1R", qvliHarrisCorner_8u32f_C1R, small, 3, true);
    harris<uint8_t>("HarrisCorner_8u32f_C1R", qvliHarrisCorner_8u32f_C1R, small, 7);
    harris<float>("HarrisCorner_32f_C1R", qvliHarrisCorner_32f_C1R, small, 3);

    // The prepare function captures nothing, as small is a constant of namespace scope.
    measure("LineSuppression_8u_C1R/3", small, [] {
        return [src = shapes(small), feature = Picture<uint8_t>(small), dst = Picture<uint8_t>(small),
                buffer = workBuffer(small, 3, QVL_8U)]() mutable {
            return qvliLineSuppression_8u_C1R(src.data(), src.step(), feature.data(), feature.step(),
                                              dst.data(), dst.step(), small, QVL_FILTER_SOBEL, QVL_MASK_3X3,
                                              3, 10, QVL_BORDER_REPLICATE, 0, buffer.data());
        };
    });
});
