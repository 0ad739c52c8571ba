/*
 * Pins down the byte counts that the morphology size queries report and the order in which bad
 * arguments are refused. Memory is allocated from these numbers and then handed to an initialiser,
 * so queries and initialisers must also agree on the status. Further tests cover what one
 * initialiser writes into the buffer, the size for a single pass and the half turn of a stored
 * structuring element.
 */
#include "morph/sizes.h"

#include <gtest/gtest.h>

#include "morph/structuring_element.h"
#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

TEST(MorphSizes, AreFixedNumbers) {
    // The sums show how the combined sizes build on single passes. A 10 x 10 ROI with a 3 x 3 mask
    // takes 9 bytes for the mask, two specs of 193 and 64 more; its buffer is two pass buffers of
    // 272 and 12 rows, 10 + 3 - 1, of 32 bytes. For 1920 columns a row is 1922 bytes rounded up to
    // 1952, a multiple of 32.
    const struct {
        decltype(&qvliMorphologyBorderGetSize_8u_C1R) getSize;
        QvlSize roi, mask;
        int32_t spec, buffer;
    } cases[] = {
        {qvliMorphologyBorderGetSize_8u_C1R, {10, 10}, {3, 3}, 193, 272},
        {qvliMorphologyBorderGetSize_8u_C1R, {10, 10}, {2, 2}, 193, 272},
        {qvliMorphologyBorderGetSize_8u_C1R, {10, 10}, {1, 1}, 145, 144},
        {qvliMorphologyBorderGetSize_8u_C1R, {100, 100}, {99, 1}, 635, 15056},
        {qvliMorphologyBorderGetSize_32f_C3R, {4, 4}, {5, 5}, 281, 64 + 64 + 5 * 64 + 768 + 64},
        {qvliMorphologyBorderGetSize_1u_C1R, {10, 10}, {3, 3}, 160, 788},
        {qvliMorphAdvGetSize_8u_C1R, {10, 10}, {3, 3}, 9 + 2 * 193 + 64, 12 * 32 + 2 * 272},
        {qvliMorphAdvGetSize_32f_C3R, {4, 4}, {5, 5}, 25 + 2 * 281 + 64, 8 * 96 + 2 * 1280},
        {qvliMorphAdvGetSize_1u_C1R, {10, 10}, {3, 3}, 9 + 2 * 160 + 64, 12 * 32 + 2 * 788},
        // Only what is needed where the whole formula leaves 32 bits.
        {qvliMorphologyBorderGetSize_1u_C1R, {1920, 10}, {3, 1100}, 3312 + 144, 2 * 1100 * 7696 + 16},
        {qvliMorphAdvGetSize_1u_C1R,
         {1920, 10},
         {3, 800},
         3 * 801 + 2 * (2400 + 144) + 64,
         810 * 1952 + 2 * (2 * 800 * 7696 + 16)},
        // Here the two passes alone would fit, but not with the image between them.
        {qvliMorphAdvGetSize_1u_C1R,
         {1920, 1200},
         {3, 741},
         3 * 741 + 2 * (2224 + 144) + 64,
         1940 * 1952 + 2 * (2 * 741 * 7696 + 16)},
    };
    for (const auto& c : cases) {
        int32_t spec = 0, buffer = 0;
        EXPECT_EQ(QVL_OK, c.getSize(c.roi, c.mask, &spec, &buffer));
        EXPECT_EQ(c.spec, spec) << c.mask.width << " x " << c.mask.height;
        EXPECT_EQ(c.buffer, buffer) << c.mask.width << " x " << c.mask.height;
    }

    int64_t size = 0;
    EXPECT_EQ(QVL_OK, qvliDilateGetSpecSize_L({100, 100}, {3, 3}, &size));
    EXPECT_EQ(2745, size);
    EXPECT_EQ(QVL_OK, qvliDilateGetBufferSize_L({100, 100}, {3, 3}, QVL_8U, 1, &size));
    EXPECT_EQ(2512, size);
    EXPECT_EQ(QVL_OK, qvliMorphGetSpecSize_L({100, 100}, {3, 3}, QVL_8U, 1, &size));
    EXPECT_EQ(5755, size);
    EXPECT_EQ(QVL_OK, qvliMorphGetBufferSize_L({100, 100}, {3, 3}, QVL_8U, 1, &size));
    EXPECT_EQ(18528, size);
}

TEST(MorphSizes, FirstFailureDecidesAndWritesNothing) {
    constexpr int64_t big = int64_t{1} << 31;
    // A value still at 7 shows that the output was not written.
    int32_t spec = 7, buffer = 7;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliMorphologyBorderGetSize_8u_C1R({0, 1}, {1, 1}, &spec, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliMorphologyBorderGetSize_8u_C1R({1, 1}, {1, 0}, &spec, &buffer));
    // The image alone takes 11585 * 11585 * 16 = 2147395600 bytes, which would still fit in 32
    // bits; the whole requirement does not.
    EXPECT_EQ(QVL_ERR_SIZE, qvliMorphologyBorderGetSize_32f_C4R({11585, 11585}, {11585, 1}, &spec, &buffer))
        << "beyond 2^31 - 1";
    EXPECT_EQ(7, spec);
    EXPECT_EQ(7, buffer);

    // The functions differ in which fault comes first: for a ROI both too wide and empty, the
    // single spec and buffer queries and the pair initialiser report -232, the others -6. The
    // single spec query and initialiser take no data type, so they accept rows that the others
    // refuse for it. In the last row a width of 2^31 - 1 passes for the single forms, but not for
    // the pair, where the mask's two extra columns would exceed that limit.
    const struct {
        QvlSizeL roi, mask;
        QvlDataType type;
        int32_t channels;
        QvlStatus spec, buffer, init, pairSpec, pairBuffer, pairInit;
    } cases[] = {
        {{big, 0}, {1, 1}, 2, 2, -232, -232, -6, -6, -6, -232},
        {{big, 1}, {1, 1}, 2, 2, -232, -232, -232, -232, -232, -232},
        {{1, 1}, {1, 0}, 2, 2, -6, -6, -6, -6, -6, -6},
        {{1, 1}, {1, 1}, QVL_32S, 2, 0, -59, 0, -59, -59, -59},
        {{1, 1}, {1, 1}, QVL_1U, 2, 0, -47, 0, -47, -47, -47},
        {{1, 1}, {big, 1}, QVL_8U, 1, -6, -6, -6, -232, -232, -232},
        {{1, 1}, {INT64_MAX, INT64_MAX}, QVL_8U, 1, -6, -6, -6, -232, -232, -232},
        {{big - 1, 1}, {3, 1}, QVL_8U, 1, 0, 0, 0, -232, -232, -232},
    };
    // Three elements are enough for the masks that are accepted; the huge ones have to be refused
    // before their elements are read.
    const uint8_t mask[3] = {1, 1, 1};
    for (const auto& c : cases) {
        int64_t size = 7;
        // The spec and the pair spec can share this memory because no pair call in the table
        // succeeds.
        alignas(8) std::byte memory[256];
        auto* pSpec = reinterpret_cast<QvlMorphSpec*>(memory);
        auto* pPair = reinterpret_cast<QvlMorphPairSpec*>(memory);
        EXPECT_EQ(c.spec, qvliErodeGetSpecSize_L(c.roi, c.mask, &size));
        // The size must change exactly when the call succeeds, so the marker value is set again
        // before the next query.
        EXPECT_EQ(c.spec == 0, size != 7);
        size = 7;
        EXPECT_EQ(c.buffer, qvliErodeGetBufferSize_L(c.roi, c.mask, c.type, c.channels, &size));
        EXPECT_EQ(c.buffer == 0, size != 7);
        EXPECT_EQ(c.init, qvliErodeInit_L(c.roi, mask, c.mask, pSpec));
        EXPECT_EQ(c.pairSpec, qvliMorphGetSpecSize_L(c.roi, c.mask, c.type, c.channels, &size));
        EXPECT_EQ(c.pairBuffer, qvliMorphGetBufferSize_L(c.roi, c.mask, c.type, c.channels, &size));
        EXPECT_EQ(c.pairInit, qvliMorphInit_L(c.roi, mask, c.mask, c.type, c.channels, pPair));
    }
    // With a null pointer and a ROI that is too wide, the pair initialiser reports the size and
    // the single one the pointer.
    EXPECT_EQ(QVL_ERR_SIZE_64, qvliMorphInit_L({big, 1}, nullptr, {1, 1}, QVL_8U, 1, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliErodeInit_L({big, 1}, nullptr, {1, 1}, nullptr));
}

template <class GetSize, class Init>
static void expectSameRefusals(GetSize getSize, Init init) {
    const std::vector<uint8_t> elements(9, 1);
    // The product of two INT32_MIN sides is positive in 64 bits, so a check of the area alone
    // would not notice the last row.
    const struct {
        QvlSize roi, mask;
        QvlStatus status;
    } cases[] = {
        {{10, 5}, {3, 3}, QVL_OK},
        {{10, 5}, {INT32_MAX, 3}, QVL_ERR_SIZE},
        {{INT32_MAX, 5}, {3, 3}, QVL_ERR_SIZE},
        {{INT32_MIN, INT32_MIN}, {INT32_MIN, INT32_MIN}, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        int32_t specSize = 0, bufferSize = 0;
        EXPECT_EQ(c.status, getSize(c.roi, c.mask, &specSize, &bufferSize));
        // The memory is as large as the query said, so the successful row also runs the
        // initialiser on exactly the reported sizes.
        Buffer spec(specSize), buffer(bufferSize);
        EXPECT_EQ(c.status, init(c.roi, elements.data(), c.mask, spec, buffer));
    }
}
// The form is pasted onto the function names and must be a bare suffix such as 8u_C1R. The macro
// expands to two statements, so it cannot be the unbraced body of an if.
#define EXPECT_SAME_REFUSALS(form)                                                           \
    expectSameRefusals(qvliMorphologyBorderGetSize_##form, qvliMorphologyBorderInit_##form); \
    expectSameRefusals(qvliMorphAdvGetSize_##form, qvliMorphAdvInit_##form)

TEST(MorphSizes, InitialisersRefuseWhatTheirQueriesRefuse) {
    EXPECT_SAME_REFUSALS(1u_C1R);
    EXPECT_SAME_REFUSALS(8u_C1R);
    EXPECT_SAME_REFUSALS(8u_C3R);
    EXPECT_SAME_REFUSALS(8u_C4R);
    EXPECT_SAME_REFUSALS(16u_C1R);
    EXPECT_SAME_REFUSALS(16s_C1R);
    EXPECT_SAME_REFUSALS(32f_C1R);
    EXPECT_SAME_REFUSALS(32f_C3R);
    EXPECT_SAME_REFUSALS(32f_C4R);
}

TEST(MorphSizes, BitInitialiserClearsTheTemporaryImage) {
    const uint8_t elements[9] = {1};
    // Two pass buffers of 788 bytes come first, then the temporary image with 5 + 3 - 1 = 7 rows
    // of 32 bytes. The extra byte at the end and the pass buffers must keep their 7.
    constexpr int passes = 2 * 788, temporary = 32 * 7;
    Buffer spec(400);
    std::vector<uint8_t> buffer(passes + temporary + 1, 7), expected = buffer;
    std::fill_n(&expected[passes], temporary, 0);
    ASSERT_EQ(QVL_OK, qvliMorphAdvInit_1u_C1R({10, 5}, elements, {3, 3}, spec, buffer.data()));
    EXPECT_EQ(expected, buffer);
}

TEST(MorphSizes, OfOnePassWithTheMaskAsGiven) {
    // The first term is the packed strip rounded up to a multiple of 32: 5 x 101 pixels of 6 bytes
    // are 3030 bytes, hence 3040. The refusals are ordered ROI, mask, channels, data type.
    const struct {
        QvlSize roi, mask;
        QvlDataType type;
        int32_t channels, sizeOrStatus;
    } cases[] = {
        {{10, 1}, {3, 3}, QVL_8U, 1, 64 + 3 * 32 + 32 + 32},        // the whole ROI: 12 x 3
        {{100, 10}, {2, 4}, QVL_16S, 3, 3040 + 4 * 608 + 32 + 32},  // the top strip: 5 x 101
        {{10, 100}, {4, 1}, QVL_16U, 1, 1024 + 32 + 32 + 32},       // the side strip: 5 x 100
        {{10, 10}, {1, 1}, QVL_32F, 4, 160 + 32 + 96},
        {{0, 1}, {0, 1}, QVL_1U, 2, QVL_ERR_SIZE},
        {{1, 1}, {1, 0}, QVL_1U, 2, QVL_ERR_MASK_SIZE},
        {{1, 1}, {1, 1}, QVL_1U, 2, QVL_ERR_SINGLE_CHANNEL},
        {{1, 1}, {1, 1}, QVL_1U, 1, QVL_ERR_DATA_TYPE},
        {{1, 1}, {1, 1}, QVL_32S, 1, QVL_ERR_DATA_TYPE},
        {{INT32_MAX, 1}, {1, 1}, QVL_8U, 1, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        int32_t size = 0;
        // Positive entries are sizes and negative ones statuses, which relies on QVL_OK being 0. A
        // refused call has to leave the size at 0.
        EXPECT_EQ(std::min(c.sizeOrStatus, 0),
                  qvl::morphAdvGetBufferSize(c.roi, c.mask, c.type, c.channels, &size));
        EXPECT_EQ(std::max(c.sizeOrStatus, 0), size);
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvl::morphAdvGetBufferSize({0, 1}, {1, 1}, QVL_8U, 1, nullptr));
}

TEST(StructuringElement, TurnsAboutItsAnchor) {
    // Both sides are even, so there is no centre pixel to serve as a fixed anchor. The 7 shows
    // that a nonzero element counts whatever its value.
    const uint8_t mask[] = {1, 0, 0, 7, 0, 0, 1, 0};  // 4 x 2
    Buffer spec(64);
    qvl::StructuringElement::store(spec, mask, {4, 2});
    qvl::StructuringElement::setMode(spec, 5);
    const qvl::StructuringElement element(spec), turned = element.turned();
    EXPECT_EQ(3, turned.count);
    EXPECT_EQ(5, turned.mode);
    for (int j = 0; j < 2; ++j) {
        for (int i = 0; i < 4; ++i) {
            EXPECT_EQ(mask[j * 4 + i] != 0, element.has(i, j));
            EXPECT_EQ(element.has(i, j), turned.has(3 - i, 1 - j));
            // Offsets from the anchor change sign in the turn, so the two anchors add up to 3
            // across and to 1 down.
            EXPECT_EQ(element.left - i, (3 - i) - turned.left);
            EXPECT_EQ(element.above - j, (1 - j) - turned.above);
        }
    }
}
