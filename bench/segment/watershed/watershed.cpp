#include <cmath>

#include "measure.h"

using namespace qvl::bench;

// Shaded shapes with the little noise that smoothing leaves in a photograph.
template <class T>
static Picture<T> relief(QvlSize size, int channels = 1) {
    Picture<T> picture(size, channels);
    for (size_t i = 0; i < picture.pixels.size(); ++i) {
        const size_t p = i / channels, x = p % size.width, y = p / size.width;
        const double hills = std::sin(x * 0.11) * std::cos(y * 0.07) + std::sin((x + 2 * y) * 0.031);
        picture.pixels[i] = static_cast<T>((hills > 0 ? 150 : 80) + 20 * hills + int(picture.pixels[i]) % 4);
    }
    return picture;
}

// One seed in every block of 32 x 32.
template <class Label>
static Picture<Label> seeds(QvlSize size) {
    Picture<Label> picture(size);
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            const bool isSeed = x % 32 == 16 && y % 32 == 16;
            picture.pixels[size_t(y) * size.width + x] = isSeed ? 1 + (x / 32 + 7 * (y / 32)) % 250 : 0;
        }
    }
    return picture;
}

template <class T, class Label, class Call, class GetSize>
static void segment(const char* name, Call function, GetSize getSize, QvlNorm norm, int flag,
                    int channels = 1) {
    measure(name, small, [=] {
        int32_t bytes = 0;
        getSize(small, &bytes);
        return [=, src = relief<T>(small, channels), markers = seeds<Label>(small),
                labels = seeds<Label>(small), buffer = std::vector<uint8_t>(bytes)]() mutable {
            labels.pixels = markers.pixels;
            return function(src.data(), src.step(), labels.data(), labels.step(), small, norm, flag,
                            buffer.data());
        };
    });
}

// The worst picture for a raster flood: one corridor that winds up and down between walls, with a seed at its
// start. Each pass gets one bend further, and thereby shortens the way over the walls to all pixels beyond
// it.
template <class T, class Label, class Call, class GetSize>
static void serpentine(const char* name, QvlSize size, Call function, GetSize getSize) {
    measure(name, size, [=] {
        Picture<T> src(size);
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                const int gap = x % 4 == 1 ? size.height - 1 : 0;
                src.pixels[size_t(y) * size.width + x] = x % 2 == 1 && y != gap ? 200 : 0;
            }
        }
        int32_t bytes = 0;
        getSize(size, &bytes);
        return [=, labels = Picture<Label>(size), buffer = std::vector<uint8_t>(bytes)]() mutable {
            std::fill(labels.pixels.begin(), labels.pixels.end(), 0);
            labels.pixels[0] = 1;
            return function(src.data(), src.step(), labels.data(), labels.step(), size, QVL_NORM_L1,
                            QVL_WATERSHED_RASTER, buffer.data());
        };
    });
}

static const bool added = add([] {
    for (const QvlSize size : {small, QvlSize{1920, 1080}}) {
        serpentine<uint8_t, uint8_t>("Watershed_8u_raster_serpentine", size, qvliSegmentWatershed_8u_C1IR,
                                     qvliSegmentWatershedGetBufferSize_8u_C1R);
    }
    serpentine<float, uint16_t>("Watershed_32f16u_raster_serpentine", small, qvliSegmentWatershed_32f16u_C1IR,
                                qvliSegmentWatershedGetBufferSize_32f16u_C1R);
    const auto queue = [](const char* name, QvlNorm norm, int flag) {
        segment<uint8_t, uint8_t>(name, qvliSegmentWatershed_8u_C1IR,
                                  qvliSegmentWatershedGetBufferSize_8u_C1R, norm, flag);
    };
    queue("Watershed_8u_queue_norm1", 1, QVL_WATERSHED_QUEUE);
    queue("Watershed_8u_queue_norm0", 0, QVL_WATERSHED_QUEUE);
    queue("Watershed_8u_queue_norm0_lines", 0, QVL_WATERSHED_QUEUE | QVL_WATERSHED_LINES_8);
    for (const QvlNorm norm : {0, 1, 2, 3}) {
        const std::string suffix = "_raster_norm" + std::to_string(norm);
        segment<uint8_t, uint8_t>(("Watershed_8u" + suffix).c_str(), qvliSegmentWatershed_8u_C1IR,
                                  qvliSegmentWatershedGetBufferSize_8u_C1R, norm, QVL_WATERSHED_RASTER);
        segment<float, uint16_t>(("Watershed_32f16u" + suffix).c_str(), qvliSegmentWatershed_32f16u_C1IR,
                                 qvliSegmentWatershedGetBufferSize_32f16u_C1R, norm, QVL_WATERSHED_RASTER);
    }
    segment<uint8_t, uint8_t>("SegmentGradient_8u_C1_norm1", qvliSegmentGradient_8u_C1IR,
                              qvliSegmentGradientGetBufferSize_8u_C1R, 1, 0);
    segment<uint8_t, uint8_t>("SegmentGradient_8u_C1_norm0", qvliSegmentGradient_8u_C1IR,
                              qvliSegmentGradientGetBufferSize_8u_C1R, 0, 0);
    segment<uint8_t, uint8_t>("SegmentGradient_8u_C3_norm1", qvliSegmentGradient_8u_C3IR,
                              qvliSegmentGradientGetBufferSize_8u_C3R, 1, 0, 3);
});
