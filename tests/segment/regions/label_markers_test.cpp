/*
 * Checks the numbering of connected regions of nonzero pixels, for three combinations of input and
 * output type. Each random image is labelled by the library and compared with labels given by a
 * plain raster scan, including the return to the lowest label when the range runs out. Further
 * tests fix which error is reported first and which labels each form accepts.
 */
#include <gtest/gtest.h>

#include "qvlcv.h"
#include "support/image.h"
#include "support/region.h"

using namespace qvl::test;

template <class T>
static void expectLabels(const Image<uint8_t>& markers, int32_t minLabel, int32_t maxLabel, QvlNorm norm,
                         const Image<T>& labels, int32_t count) {
    Image<int32_t> expected(markers.width(), markers.height());
    expected.assign([](int64_t, int64_t, int64_t) { return 0; });
    int32_t regions = 0;
    for (int32_t y = 0; y < markers.height(); ++y) {
        for (int32_t x = 0; x < markers.width(); ++x) {
            // 0 means not labelled yet, so minLabel must be above 0, or a finished region would be
            // counted again. Going row by row, a region gets its number from its first pixel.
            if (markers.at(x, y) != 0 && expected.at(x, y) == 0) {
                const auto joins = [&](QvlPoint, QvlPoint q) { return markers.at(q.x, q.y) != 0; };
                for (const QvlPoint p :
                     regionOf({x, y}, markers.size(), norm == QVL_NORM_L1 ? 4 : 8, joins)) {
                    // Labels start again after maxLabel: from 250 to 254, regions 0 to 5 get 250,
                    // 251, 252, 253, 254 and 250.
                    expected.at(p.x, p.y) = minLabel + regions % (maxLabel - minLabel + 1);
                }
                ++regions;
            }
        }
    }
    // The count is the number of regions, not the highest label used, and may exceed the size of
    // the label range.
    ASSERT_EQ(regions, count);
    for (int y = 0; y < markers.height(); ++y) {
        for (int x = 0; x < markers.width(); ++x) {
            ASSERT_EQ(expected.at(x, y), labels.at(x, y))
                << "width " << markers.width() << " at " << x << ", " << y;
        }
    }
}

TEST(LabelMarkers, NumbersRegionsInRasterOrder) {
    Random random;
    // The wide images, 128 among them, have runs that cross blocks of 64 pixels.
    for (int width = 1; width <= 200; width += width < 40 ? 1 : 11) {
        for (const QvlNorm norm : {QVL_NORM_L1, QVL_NORM_INF}) {
            // Two forms overwrite their input, so they work on in8 and in16 while markers stays as
            // the reference for all three checks.
            Image<uint8_t> markers(width, 12), in8(width, 12);
            Image<uint16_t> in16(width, 12);
            Image<int32_t> in32(width, 12);
            const int64_t few = random(0, 3);
            markers.assign([&](int64_t, int64_t y, int64_t) {
                // Rows 5 and 11 are almost fully marked, which gives long runs with rare gaps.
                // Elsewhere few = 0 marks everything and few = 3 about one pixel in four.
                const bool marked = y == 5 || y == 11 ? random(0, 99) != 0 : random(0, few) == 0;
                return marked ? random(1, 255) : 0;
            });
            in8.assign([&](int64_t x, int64_t y, int64_t) { return markers.at(x, y); });
            // 257 repeats the byte in both halves: 1 becomes 257 and 255 becomes 65535, so markers
            // stay nonzero and fit in 16 bits.
            in16.assign([&](int64_t x, int64_t y, int64_t) { return markers.at(x, y) * 257; });
            int32_t size = 0, count = 0;
            ASSERT_EQ(QVL_OK, qvliLabelMarkersGetBufferSize_8u_C1R(markers.size(), &size));
            // The 8u size, 6 bytes a pixel and 32 more, also has to do for the 16u and 8u32s calls
            // below.
            ASSERT_EQ(6 * width * 12 + 32, size);
            Buffer buffer(size);

            ASSERT_EQ(QVL_OK, qvliLabelMarkers_8u_C1IR(in8.data(), in8.step(), in8.size(), 250, 254, norm,
                                                       &count, buffer));
            expectLabels(markers, 250, 254, norm, in8, count);
            ASSERT_EQ(QVL_OK, qvliLabelMarkers_16u_C1IR(in16.data(), in16.step(), in16.size(), 1, 65534, norm,
                                                        &count, buffer));
            expectLabels(markers, 1, 65534, norm, in16, count);
            // With equal bounds every region gets the same label, the highest this form takes, so
            // only the count tells regions apart.
            ASSERT_EQ(QVL_OK,
                      qvliLabelMarkers_8u32s_C1R(markers.data(), markers.step(), in32.data(), in32.step(),
                                                 in32.size(), 0x7FFFFFFE, 0x7FFFFFFE, norm, &count, buffer));
            expectLabels(markers, 0x7FFFFFFE, 0x7FFFFFFE, norm, in32, count);
            if (HasFatalFailure()) return;
        }
    }
}

TEST(LabelMarkers, FirstFailureDecides) {
    const struct {
        bool hasNumber;
        int step;
        QvlSize roi;
        int32_t minLabel, maxLabel;
        QvlNorm norm;
        QvlStatus status;
    } cases[] = {
        {false, 3, {0, 2}, 0, 65535, 2, QVL_ERR_NULL_PTR},
        {true, 3, {0, 2}, 0, 65535, 2, QVL_ERR_SIZE},
        {true, 3, {20000, 20000}, 0, 65535, 2, QVL_ERR_SIZE},
        {true, 3, {2, 2}, 0, 65535, 2, QVL_ERR_STEP},
        {true, 5, {2, 2}, 0, 65535, 2, QVL_ERR_STEP_ALIGN},
        {true, 4, {2, 2}, 0, 9, 1, QVL_ERR_BAD_ARG},
        {true, 4, {2, 2}, 1, 65535, 1, QVL_ERR_BAD_ARG},
        {true, 4, {2, 2}, 2, 1, 1, QVL_ERR_BAD_ARG},
        {true, 4, {2, 2}, 1, 2, 2, QVL_ERR_BAD_ARG},
        {true, 4, {2, 2}, 1, 2, -1, QVL_ERR_BAD_ARG},
        {true, 4, {2, 2}, 1, 65534, 0, QVL_OK},
    };
    uint16_t markers[4] = {};
    // Enough for 2 x 2, which needs 6 * 4 + 32 = 56 bytes.
    uint8_t buffer[64];
    int32_t number = 0;
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliLabelMarkers_16u_C1IR(markers, c.step, c.roi, c.minLabel, c.maxLabel, c.norm,
                                                      c.hasNumber ? &number : nullptr, buffer));
    }
    // Each form has its own highest label.
    uint8_t bytes[4] = {};
    int32_t labels[4] = {};
    // The type's largest value is refused as a label, while 254 and 0x7FFFFFFE are accepted in the
    // test above.
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliLabelMarkers_8u_C1IR(bytes, 2, {2, 2}, 1, 255, 1, &number, buffer));
    EXPECT_EQ(QVL_ERR_BAD_ARG,
              qvliLabelMarkers_8u32s_C1R(bytes, 2, labels, 8, {2, 2}, 1, INT32_MAX, 1, &number, buffer));

    for (const auto getSize : {qvliLabelMarkersGetBufferSize_8u_C1R, qvliLabelMarkersGetBufferSize_16u_C1R,
                               qvliLabelMarkersGetBufferSize_8u32s_C1R}) {
        EXPECT_EQ(QVL_ERR_NULL_PTR, getSize({0, 0}, nullptr));
        EXPECT_EQ(QVL_ERR_SIZE, getSize({2, 0}, &number));
        EXPECT_EQ(QVL_ERR_SIZE, getSize({20000, 20000}, &number));
        // number is still 0 from the one successful call, on an image without markers, so this
        // shows that a refused size writes nothing.
        EXPECT_EQ(0, number);
    }
}
