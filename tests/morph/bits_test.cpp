/*
 * Runs dilation and erosion on images with one bit per pixel and checks them against the same
 * calls on bytes, in the forms with 32-bit and with 64-bit sizes. expectAsBytes draws a mask and a
 * bit image, unpacks the image into bytes and compares the results bit by bit, so the byte calls
 * are the reference. AgreeWithBytes feeds it masks, regions and borders. FirstFailureDecides
 * passes several bad arguments at once and pins which status comes back.
 */
#include <gtest/gtest.h>

#include "qvlcv.h"
#include "support/morph.h"

using namespace qvl::test;

// A bit image gives what bytes of 0 and 1 give; the bits beside the region stay.
static void expectAsBytes(QvlSize mask, QvlSize roi, QvlBorderType code, int rarity, Random& random) {
    std::vector<uint8_t> elements(mask.width * mask.height);
    // A rarity of 0 sets each element, while 1 << 20 leaves a mask empty but for a very rare draw.
    for (auto& e : elements) e = random(0, rarity) == 0;
    const int32_t srcBit = int(random(0, 19)), dstBit = int(random(0, 19));
    const uint8_t value = uint8_t(random(0, 1));
    // Half the larger side covers the longer reach of an even mask: 4 elements cover one pixel
    // before the anchor and 4 / 2 = 2 after it.
    const int64_t margin = std::max(mask.width, mask.height) / 2;
    Image<uint8_t> src((srcBit + roi.width + 7) / 8, roi.height, 1, margin);
    // Shifts of 8 to 30 fall out of the uint8_t, so 23 of 31 draws give 0 and the rest one set
    // bit. Inverting the image for codes with 0x10 gives erosion rare zeros to spread, as dilation
    // has rare ones.
    src.assign(
        [&](int64_t, int64_t, int64_t) { return uint8_t(1 << random(0, 30)) ^ (code & 0x10 ? 255 : 0); });
    Image<uint8_t> bytes(roi.width, roi.height, 1, margin);
    bytes.assign([&](int64_t x, int64_t y, int64_t) { return bit(src, srcBit + x, y); });
    Image<uint8_t> before((dstBit + roi.width + 7) / 8, roi.height);
    before.randomise(random, 0, 255);

    int32_t specSize = 0, bufferSize = 0, unused = 0, byteBufferSize = 0;
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderGetSize_1u_C1R(roi, mask, &specSize, &bufferSize));
    // The byte calls below run with the spec made for bits, so only the buffer size is used from
    // here.
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderGetSize_8u_C1R(roi, mask, &unused, &byteBufferSize));
    Buffer spec(specSize), buffer(bufferSize), byteBuffer(byteBufferSize);
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderInit_1u_C1R(roi, elements.data(), mask, spec, buffer));
    const QvlSizeL maskL{mask.width, mask.height};
    int64_t specSizeL = 0, bufferSizeL = 0;
    ASSERT_EQ(QVL_OK, qvliDilateGetSpecSize_L(src.sizeL(), maskL, &specSizeL));
    ASSERT_EQ(QVL_OK, qvliDilateGetBufferSize_L(bytes.sizeL(), maskL, QVL_1U, 1, &bufferSizeL));
    Buffer specL(specSizeL), bufferL(bufferSizeL);
    ASSERT_EQ(QVL_OK, qvliErodeInit_L(bytes.sizeL(), elements.data(), maskL, specL));

    for (const bool dilates : {true, false}) {
        Image<uint8_t> dst = before, dstL = before, expected(roi.width, roi.height);
        // value * 7 is 0 or 7, so the 32-bit form must take a border value other than 0 as a one.
        ASSERT_EQ(QVL_OK, (dilates ? qvliDilateBorder_1u_C1R : qvliErodeBorder_1u_C1R)(
                              src.data(), src.step(), srcBit, dst.data(), dst.step(), dstBit, roi, code,
                              value * 7, spec, buffer));
        ASSERT_EQ(QVL_OK, (dilates ? qvliDilate_1u_C1R_L : qvliErode_1u_C1R_L)(
                              src.data(), src.step(), srcBit, dstL.data(), dstL.step(), dstBit, bytes.sizeL(),
                              code, &value, specL, bufferL));
        ASSERT_EQ(QVL_OK, (dilates ? qvliDilateBorder_8u_C1R : qvliErodeBorder_8u_C1R)(
                              bytes.data(), bytes.step(), expected.data(), expected.step(), roi, code, value,
                              spec, byteBuffer));
        for (int64_t y = 0; y < roi.height; ++y) {
            // Covers whole bytes of the row. With dstBit 3 and a width of 5, bits 0 to 2 must
            // equal those in before and bits 3 to 7 the byte result.
            for (int64_t at = 0; at < before.width() * 8; ++at) {
                const int64_t x = at - dstBit;
                const bool one = x >= 0 && x < roi.width ? expected.at(x, y) != 0 : bit(before, at, y);
                ASSERT_EQ(one, bit(dst, at, y))
                    << (dilates ? "dilation" : "erosion") << " at " << x << ", " << y;
                ASSERT_EQ(one, bit(dstL, at, y)) << "64-bit form";
            }
        }
    }
}

TEST(MorphBits, AgreeWithBytes) {
    Random random;
    for (const QvlSize mask :
         {QvlSize{1, 1}, QvlSize{3, 3}, QvlSize{2, 4}, QvlSize{40, 3}, QvlSize{300, 2}, QvlSize{4, 9}}) {
        for (const QvlSize roi :
             {QvlSize{1, 1}, QvlSize{5, 7}, QvlSize{64, 3}, QvlSize{131, 4}, QvlSize{3600, 2}}) {
            for (const QvlBorderType kind : {1, 5, 6, 0}) {
                for (const int rarity : {0, 3, 3, 1 << 20}) {  // full masks, masks with holes, empty ones
                    const QvlBorderType code =
                        kind == 0 ? QVL_BORDER_IN_MEMORY : kind | int(random(0, 15)) << 4;
                    expectAsBytes(mask, roi, code, rarity, random);
                    // An ASSERT in the helper only leaves the helper, so the loops have to ask for
                    // the failure themselves.
                    ASSERT_FALSE(HasFatalFailure())
                        << mask.width << " x " << mask.height << " on " << roi.width << " x " << roi.height
                        << ", code " << code << ", rarity " << rarity;
                }
            }
        }
    }
}

TEST(MorphBits, FirstFailureDecides) {
    uint8_t spec[4096], buffer[4096], a[8] = {}, b[8] = {};
    const uint8_t mask = 1;
    auto* pSpec = reinterpret_cast<QvlMorphBorderSpec*>(spec);
    auto* pSpecL = reinterpret_cast<QvlMorphSpec*>(spec + 2048);
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderInit_1u_C1R({9, 1}, &mask, {1, 1}, pSpec, buffer));
    ASSERT_EQ(QVL_OK, qvliDilateInit_L({9, 1}, &mask, {1, 1}, pSpecL));
    // The rows follow the order of the checks: null pointer, size, step, border, in place. The
    // first row also has a bad offset, width and border, and must still report the pointer.
    const struct {
        uint8_t* dst;
        int step, bitOffset;
        int64_t width;
        QvlBorderType code;
        QvlStatus status;
    } cases[] = {
        {nullptr, 1, -1, 0, 3, QVL_ERR_NULL_PTR},
        {a, 1, -1, 9, 3, QVL_ERR_SIZE},
        {a, 1, 0, 0, 3, QVL_ERR_SIZE},
        {a, 1, 0, 9, 3, QVL_ERR_STEP},
        {a, 2, 0, 9, QVL_BORDER_MIRROR, QVL_ERR_BORDER},
        {a, 2, 0, 9, 0xF00, QVL_ERR_BORDER},
        {a, 2, 0, 9, 0x1001, QVL_ERR_BORDER},
        {a, 2, 0, 9, QVL_BORDER_IN_MEMORY, QVL_ERR_IN_PLACE},
        {b, 2, 7, 9, QVL_BORDER_REPLICATE, QVL_OK},  // the step holds the pixels without their offset
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliErodeBorder_1u_C1R(a, c.step, 0, c.dst, c.step, c.bitOffset,
                                                   {int(c.width), 1}, c.code, 0, pSpec, buffer));
        EXPECT_EQ(c.status, qvliDilate_1u_C1R_L(a, c.step, 0, c.dst, c.step, c.bitOffset, {c.width, 1},
                                                c.code, nullptr, pSpecL, buffer));
    }
    EXPECT_EQ(QVL_ERR_SIZE_64,
              qvliDilate_1u_C1R_L(a, 1, 0, a, 1, 0, {INT64_MAX, 1}, 1, nullptr, pSpecL, buffer));
    // Both calls lack the value that code 6 needs and also work in place. Dilation reports the
    // shared image and erosion the missing value, so the order of these two checks differs.
    EXPECT_EQ(QVL_ERR_IN_PLACE, qvliDilate_1u_C1R_L(a, 2, 0, a, 2, 0, {9, 1}, 6, nullptr, pSpecL, buffer));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliErode_1u_C1R_L(a, 2, 0, a, 2, 0, {9, 1}, 6, nullptr, pSpecL, buffer));
}
