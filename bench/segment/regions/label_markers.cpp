/*
 * Times the labelling of connected markers, once in place on 8 bits and once into a separate
 * picture of 32-bit labels. squares and thresholded share one signature, a size and a number, so
 * label can take either as its draw function. It draws the picture anew for each of its two
 * measurements.
 */
#include "measure.h"
#include "shapes.h"

using namespace qvl::bench;

// Squares of the given side, each marked or not at random. Side 1 is noise.
static Picture<uint8_t> squares(QvlSize size, int side) {
    Picture<uint8_t> noise(size), markers(size);
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            // All pixels of a square read one noise sample: with side 16, x from 16 to 31 and y
            // from 0 to 15 all read index 1.
            markers.data()[y * size.width + x] = noise.data()[y / side * size.width + x / side] > 128;
        }
    }
    return markers;
}

// The background of the shapes is noise around 128, so that threshold leaves many small regions.
static Picture<uint8_t> thresholded(QvlSize size, int threshold) {
    Picture<uint8_t> markers = shapes(size);
    for (uint8_t& pixel : markers.pixels) pixel = pixel > threshold;
    return markers;
}

static void label(const std::string& picture, QvlSize size, Picture<uint8_t> (*draw)(QvlSize, int),
                  int parameter) {
    // One size serves both forms, but each measurement allocates its own buffer.
    int32_t bytes = 0;
    qvliLabelMarkersGetBufferSize_8u_C1R(size, &bytes);
    const std::string suffix = picture + " " + std::to_string(parameter);
    measure("LabelMarkers_8u_C1IR/" + suffix, size, [=] {
        // The markers are input and output at once and are not drawn again, so a later call starts
        // from what the one before it left.
        return [=, markers = draw(size, parameter), buffer = std::vector<uint8_t>(bytes)]() mutable {
            int32_t number = 0;
            return qvliLabelMarkers_8u_C1IR(markers.data(), markers.step(), size, 1, 254, QVL_NORM_L1,
                                            &number, buffer.data());
        };
    });
    measure("LabelMarkers_8u32s_C1R/" + suffix, size, [=] {
        return [=, markers = draw(size, parameter), labels = Picture<int32_t>(size),
                buffer = std::vector<uint8_t>(bytes)]() mutable {
            int32_t number = 0;
            return qvliLabelMarkers_8u32s_C1R(markers.data(), markers.step(), labels.data(), labels.step(),
                                              size, 1, INT32_MAX - 1, QVL_NORM_INF, &number, buffer.data());
        };
    });
}

static const bool added = add([] {
    for (const int side : {1, 16}) {
        for (const QvlSize size : {small, large}) label("squares of", size, squares, side);
    }
    // Away from the shapes the background reaches at most 128 + 20 = 148, so 150 clears it and
    // leaves only brighter shapes.
    for (const int threshold : {128, 150}) label("shapes above", small, thresholded, threshold);
});
