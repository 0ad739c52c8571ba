/*
 * Times watershed segmentation in its raster and queue modes. measureOnSerpentine gives the raster
 * mode its slow case, one long path with a single seed, while measureOnRelief gives both modes
 * hills with a seed in each block. Both put the labels back before every call, because the
 * function grows them in place.
 */
#include "relief.h"
#include "serpentine.h"

using namespace qvl::bench;

// With a seed at the start of the path. Each bend that a pass gains also shortens the way over the walls to
// all pixels beyond it.
template <class T, class Label, class Call, class GetSize>
static void measureOnSerpentine(const char* name, QvlSize size, Call function, GetSize getSize) {
    measure(name, size, [=] {
        Picture<T> src = serpentine<T>(size, 0, 200);
        int32_t bytes = 0;
        getSize(size, &bytes);
        return [=, labels = Picture<Label>(size), buffer = std::vector<uint8_t>(bytes)]() mutable {
            // Without this reset the second call would start from a finished result. It runs
            // inside the inner lambda and so counts in the time. The one seed sits at (0, 0),
            // where the path begins.
            std::fill(labels.pixels.begin(), labels.pixels.end(), 0);
            labels.pixels[0] = 1;
            return function(src.data(), src.step(), labels.data(), labels.step(), size, QVL_NORM_L1,
                            QVL_WATERSHED_RASTER, buffer.data());
        };
    });
}

static const bool added = add([] {
    for (const QvlSize size : {small, QvlSize{1920, 1080}}) {
        measureOnSerpentine<uint8_t, uint8_t>("Watershed_8u_raster_serpentine", size,
                                              qvliSegmentWatershed_8u_C1IR,
                                              qvliSegmentWatershedGetBufferSize_8u_C1R);
    }
    // The float form runs only at the small size.
    measureOnSerpentine<float, uint16_t>("Watershed_32f16u_raster_serpentine", small,
                                         qvliSegmentWatershed_32f16u_C1IR,
                                         qvliSegmentWatershedGetBufferSize_32f16u_C1R);

    // lines is combined with the queue mode by OR, so 0 leaves the mode as it is.
    const auto queue = [](const char* name, QvlNorm norm, int lines) {
        measureOnRelief<uint8_t, uint8_t>(name, qvliSegmentWatershed_8u_C1IR,
                                          qvliSegmentWatershedGetBufferSize_8u_C1R, norm,
                                          QVL_WATERSHED_QUEUE | lines);
    };
    queue("Watershed_8u_queue_norm1", QVL_NORM_L1, 0);
    queue("Watershed_8u_queue_norm0", QVL_NORM_INF, 0);
    queue("Watershed_8u_queue_norm0_lines", QVL_NORM_INF, QVL_WATERSHED_LINES_8);

    // The number goes straight into the name: 2 gives Watershed_8u_raster_norm2 and
    // Watershed_32f16u_raster_norm2. Four norms on two types make eight measurements.
    for (const QvlNorm norm : {0, 1, 2, 3}) {
        const std::string suffix = "_raster_norm" + std::to_string(norm);
        measureOnRelief<uint8_t, uint8_t>("Watershed_8u" + suffix, qvliSegmentWatershed_8u_C1IR,
                                          qvliSegmentWatershedGetBufferSize_8u_C1R, norm,
                                          QVL_WATERSHED_RASTER);
        measureOnRelief<float, uint16_t>("Watershed_32f16u" + suffix, qvliSegmentWatershed_32f16u_C1IR,
                                         qvliSegmentWatershedGetBufferSize_32f16u_C1R, norm,
                                         QVL_WATERSHED_RASTER);
    }
});
