#include <gtest/gtest.h>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

// Bit `at` of a row, also before its first byte.
static bool bit(const Image<uint8_t>& image, int64_t at, int64_t y) {
    return image.at(at >> 3, y) >> (at & 7) & 1;
}

// Bit images give what bytes of 0 and 1 give; bits beside the region stay.
TEST(MorphBits, AgreeWithBytes) {
    const QvlSize masks[] = {{1, 1}, {3, 3}, {2, 5}, {7, 1}, {40, 3}, {300, 2}, {4, 9}};
    const QvlSize sizes[] = {{1, 1}, {5, 7}, {64, 3}, {131, 4}};
    Random random;
    for (const QvlSize mask : masks) {
        for (const QvlSize roi : sizes) {
            for (int round = 0; round < 24; ++round) {
                const QvlBorderType kinds[] = {QVL_BORDER_REPLICATE, QVL_BORDER_NEUTRAL, QVL_BORDER_CONSTANT};
                const QvlBorderType code =
                    round == 0 ? QVL_BORDER_IN_MEMORY : kinds[round % 3] | int(random(0, 15)) << 4;
                // All elements, some, none.
                std::vector<uint8_t> elements(mask.width * mask.height);
                for (auto& e : elements) e = round % 4 == 0 || (round != 1 && random(0, 3) == 0);
                const int32_t srcBit = int(random(0, 19)), dstBit = int(random(0, 19));
                const uint8_t value = uint8_t(random(0, 1));

                Image<uint8_t> src((srcBit + roi.width + 7) / 8, roi.height, 1, 152),
                    bytes(roi.width, roi.height, 1, 152);
                const int rarity = int(random(1, 40));
                src.assign([&](int64_t, int64_t, int64_t) {
                    return uint8_t(random(0, rarity) ? (round & 1 ? 255 : 0) : random(0, 255));
                });
                const int64_t reach = 150;
                bytes.assign([&](int64_t x, int64_t y, int64_t) { return uint8_t(bit(src, srcBit + x, y)); });
                Image<uint8_t> before((dstBit + roi.width + 7) / 8, roi.height);
                before.randomise(random, 0, 255);
                (void)reach;

                int32_t specSize = 0, bufferSize = 0, byteSpecSize = 0, byteBufferSize = 0;
                ASSERT_EQ(QVL_OK, qvliMorphologyBorderGetSize_1u_C1R(roi, mask, &specSize, &bufferSize));
                ASSERT_EQ(QVL_OK,
                          qvliMorphologyBorderGetSize_8u_C1R(roi, mask, &byteSpecSize, &byteBufferSize));
                Buffer spec(specSize), buffer(bufferSize), byteBuffer(byteBufferSize);
                ASSERT_EQ(QVL_OK, qvliMorphologyBorderInit_1u_C1R(roi, elements.data(), mask, spec, buffer));
                for (const bool dilates : {true, false}) {
                    Image<uint8_t> dst = before, dstL = before, expected(roi.width, roi.height);
                    ASSERT_EQ(QVL_OK, (dilates ? qvliDilateBorder_1u_C1R : qvliErodeBorder_1u_C1R)(
                                          src.data(), src.step(), srcBit, dst.data(), dst.step(), dstBit, roi,
                                          code, value * 7, spec, buffer));
                    ASSERT_EQ(QVL_OK, (dilates ? qvliDilateBorder_8u_C1R : qvliErodeBorder_8u_C1R)(
                                          bytes.data(), bytes.step(), expected.data(), expected.step(), roi,
                                          code, value, spec, byteBuffer));
                    for (int64_t y = 0; y < roi.height; ++y) {
                        for (int64_t at = 0; at < before.width() * 8; ++at) {
                            const int64_t x = at - dstBit;
                            const bool inside = x >= 0 && x < roi.width;
                            ASSERT_EQ(inside ? expected.at(x, y) != 0 : bit(before, at, y), bit(dst, at, y))
                                << (dilates ? "dilation" : "erosion") << " with " << mask.width << " x "
                                << mask.height << " of " << roi.width << " x " << roi.height << ", code "
                                << code << ", offsets " << srcBit << ", " << dstBit << ", at " << x << ", "
                                << y;
                        }
                    }
                }
            }
        }
    }
}
