/*
 * Pins down the watershed functions: the exact buffer sizes they report, that they succeed on many
 * image shapes, and which status wins when several arguments are bad at once. The shape test goes
 * through grow, while the other two tests call the library directly. Rows of the failure table
 * often carry a second, later error, so the order of the checks is itself under test.
 */
#include "qvlcv/watershed.h"

#include "markers.h"

using namespace qvl::test;

TEST(Watershed, BufferSizes) {
    // The 31 x 1 strip is the case that tells the byte forms apart: 742 bytes with 16-bit markers,
    // 643 with 8-bit ones.
    const struct {
        QvlSize roi;
        int32_t float16, byte16, byte8;
    } cases[] = {{{1, 1}, 103, 323, 323}, {{2, 3}, 177, 709, 709}, {{31, 1}, 355, 742, 643}};
    for (const auto& c : cases) {
        int32_t size = 0;
        EXPECT_EQ(QVL_OK, qvliSegmentWatershedGetBufferSize_32f16u_C1R(c.roi, &size));
        EXPECT_EQ(c.float16, size);
        EXPECT_EQ(QVL_OK, qvliSegmentWatershedGetBufferSize_8u16u_C1R(c.roi, &size));
        EXPECT_EQ(c.byte16, size);
        EXPECT_EQ(QVL_OK, qvliSegmentWatershedGetBufferSize_8u_C1R(c.roi, &size));
        EXPECT_EQ(c.byte8, size);
    }
    // This -1 has to survive every failing query below, since an error must not write a size.
    // 0x7FFFFFFF squared is close to 2^62, so the pixel count cannot be formed in 32 bits.
    int32_t size = -1;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliSegmentWatershedGetBufferSize_8u_C1R({0, 1}, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliSegmentWatershedGetBufferSize_8u_C1R({1, 0}, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliSegmentWatershedGetBufferSize_8u_C1R({12000, 12000}, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliSegmentWatershedGetBufferSize_8u16u_C1R({0x7FFFFFFF, 0x7FFFFFFF}, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliSegmentWatershedGetBufferSize_32f16u_C1R({16000, 16000}, &size));
    EXPECT_EQ(-1, size);
}

// Every layout fits the reported size, whatever the shape: buffers notice a byte too many.
TEST(Watershed, EveryShape) {
    Random random;
    for (int height = 1; height <= 40; ++height) {
        for (int width = 1; width <= 40; ++width) {
            // Shapes with a side of at most 4 all run; of the larger ones only those whose sides
            // add up to a multiple of 7, such as 5 x 9.
            if (width > 4 && height > 4 && (width + height) % 7 != 0) continue;
            Image<uint8_t> src(width, height), marker8(width, height);
            Image<float> floats(width, height);
            Image<uint16_t> marker16(width, height);
            src.randomise(random, 0, 3);
            floats.randomise(random, 0, 3);
            for (const int flag : std::initializer_list<int>{QVL_WATERSHED_QUEUE, QVL_WATERSHED_RASTER,
                                                             QVL_WATERSHED_RASTER | QVL_WATERSHED_LINES_8}) {
                marker8.randomise(random, 0, 1);
                marker16.randomise(random, 0, 1);
                const QvlNorm norm = random(0, flag == QVL_WATERSHED_QUEUE ? 1 : 3);
                ASSERT_EQ(QVL_OK, grow(src, marker8, norm, flag));
                ASSERT_EQ(QVL_OK, grow(src, marker16, norm, flag));
                if (flag != QVL_WATERSHED_QUEUE) {
                    ASSERT_EQ(QVL_OK, grow(floats, marker16, norm, flag));
                }
            }
        }
    }
}

TEST(Watershed, FirstFailureDecides) {
    uint8_t src[16] = {}, buffer[1000];
    uint16_t marker[8] = {};
    // In a 4 x 2 image a source row takes 4 bytes and a marker row 8. Steps 3 and 9 are therefore
    // too short and misaligned at once, and the short one is reported; 5 and 9 are both long
    // enough, so the odd marker step shows.
    const struct {
        uint8_t* buffer;
        QvlSize roi;
        int srcStep, markerStep, norm, flag;
        QvlStatus status;
    } cases[] = {
        {nullptr, {0, 1}, 0, 0, 0, 0, QVL_ERR_NULL_PTR},
        {buffer, {0, 1}, 0, 0, 0, 0, QVL_ERR_SIZE},
        {buffer, {12000, 12000}, 0, 0, 0, 0, QVL_ERR_SIZE},
        {buffer, {4, 2}, 3, 9, 0, 0, QVL_ERR_STEP},
        {buffer, {4, 2}, 4, 7, 0, 0, QVL_ERR_STEP},
        {buffer, {4, 2}, 5, 9, 0, 0, QVL_ERR_STEP_ALIGN},
        {buffer, {4, 2}, 4, 8, 0, QVL_WATERSHED_LINES_4, QVL_ERR_BAD_ARG},  // no algorithm
        {buffer, {4, 2}, 4, 8, 2, QVL_WATERSHED_QUEUE | QVL_WATERSHED_RASTER, QVL_ERR_BAD_ARG},
        {buffer, {4, 2}, 4, 8, 4, QVL_WATERSHED_RASTER, QVL_ERR_BAD_ARG},
        {buffer, {4, 2}, 4, 8, -1, QVL_WATERSHED_RASTER, QVL_ERR_BAD_ARG},
        {buffer, {4, 2}, 4, 8, QVL_WATERSHED_NORM_EUCLIDEAN, QVL_WATERSHED_RASTER, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliSegmentWatershed_8u16u_C1IR(src, c.srcStep, marker, c.markerStep, c.roi,
                                                            c.norm, c.flag, c.buffer))
            << &c - cases;
    }

    float floats[4] = {};
    // A row of two floats takes 8 bytes: a step of 7 is too short, 10 is long enough but no
    // multiple of 4.
    const auto call = [&](int srcStep, int markerStep, int norm, int flag) {
        return qvliSegmentWatershed_32f16u_C1IR(floats, srcStep, marker, markerStep, {2, 1}, norm, flag,
                                                buffer);
    };
    EXPECT_EQ(QVL_ERR_STEP, call(7, 4, 0, 1));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, call(10, 4, 0, 1));
    EXPECT_EQ(QVL_ERR_MODE, call(8, 4, 9, QVL_WATERSHED_QUEUE | QVL_WATERSHED_RASTER));
    EXPECT_EQ(QVL_ERR_BAD_ARG, call(8, 4, 0, 0));
}
