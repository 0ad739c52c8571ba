/*
 * Compares the derivative filters with a plain correlation. weight() gives the mask of a mode,
 * modes makes the mode, a template argument, selectable at run time, and expectDefinition() asks
 * for the buffer size, runs the filter and checks the pixels against correlate(). The remaining
 * tests cover long rows, the order in which bad arguments are reported and the buffer sizes.
 */
#include "filter/derivatives.h"

#include <gtest/gtest.h>

#include <cmath>
#include <utility>

#include "support/correlate.h"

using namespace qvl;
using namespace qvl::test;

namespace {

// The weight of the pixel in column i and row j of a mode's mask.
double weight(int mode, int taps, int i, int j) {
    // These two modes are diagonal differences in a 3x3 mask: the centre minus the upper left
    // pixel for mode 6, or minus the upper right one for mode 7.
    if (mode == 6 || mode == 7) return (i == 1 && j == 1) - (i == (mode == 6 ? 0 : 2) && j == 0);
    using Line = std::vector<double>;
    // The masks are products of a line across and a line down. The lines of five are those of
    // three convolved with {1, 2, 1}: {-1, 0, 1} becomes {-1, -2, 0, 2, 1}.
    const Line smooth = taps == 3 ? Line{1, 2, 1} : Line{1, 4, 6, 4, 1};
    const Line first = taps == 3 ? Line{-1, 0, 1} : Line{-1, -2, 0, 2, 1};
    const Line second = taps == 3 ? Line{1, -2, 1} : Line{1, 0, -2, 0, 1};
    // This line has three entries, so modes 2 and 3 must not be used with five taps.
    const Line scharr{3, 10, 3};
    switch (mode) {
        case 0:
            return -first[i] * smooth[j];
        case 1:
            return smooth[i] * first[j];
        case 2:
            return first[i] * scharr[j];
        case 3:
            return scharr[i] * first[j];
        case 4:
            // Modes 4 and 5 do not smooth: the same difference counts equally in the three rows or
            // columns.
            return -first[i];
        case 5:
            return first[j];
        case 8:
            return second[i] * smooth[j];
        case 9:
            return smooth[i] * second[j];
        default:
            return first[i] * smooth[j];
    }
}

// Entry m of the array is eigenDerivMode<m, Src> for modes 0 to 10. The lambda is called on the
// spot just to unpack the sequence of mode numbers.
template <class Src>
const auto modes = []<int... mode>(std::integer_sequence<int, mode...>) {
    return std::array{eigenDerivMode<mode, Src>...};
}
(std::make_integer_sequence<int, 11>{});

template <class Src>
void expectDefinition(int mode, QvlMaskSize mask, QvlSize roi, QvlBorderType code) {
    SCOPED_TRACE(testing::Message() << "mode " << mode << ", mask " << mask << ", " << roi.width << " x "
                                    << roi.height << ", border " << code);
    constexpr bool isFloat = std::same_as<Src, float>;
    // Modes 2 to 7 are checked as 3x3 masks even if the caller asks for 5x5.
    const int taps = mask == QVL_MASK_5X5 && (mode < 2 || mode > 7) ? 5 : 3;
    Random random(code + mode);
    // A border in memory is read from real pixels around the image, so the image gets a margin of
    // one pixel for three taps and two for five.
    Image<Src> src(roi.width, roi.height, 1, code & QVL_BORDER_IN_MEMORY ? taps / 2 : 0);
    src.randomise(random, 0, 255);
    Image<Derivative<Src>> dst(roi.width, roi.height);
    int32_t size = 0;
    ASSERT_EQ(QVL_OK, eigenDerivGetBufferSize(roi, mask, isFloat ? QVL_32F : QVL_8U,
                                              isFloat ? QVL_32F : QVL_16S, 1, &size));
    Buffer buffer(size);
    const auto derive = modes<Src>[mode];
    ASSERT_EQ(QVL_OK,
              derive({src.data(), src.step()}, {dst.data(), dst.step()}, roi, mask, code, 77, buffer));

    double weights[5][5];
    // The weights are stored row by row, so tap swaps its arguments: i is the column, j the row.
    for (int i = 0; i < taps * taps; ++i)
        weights[i / taps][i % taps] = weight(mode, taps, i % taps, i / taps);
    const auto tap = [&](int i, int j) { return weights[j][i]; };
    for (int y = 0; y < roi.height; ++y) {
        for (int x = 0; x < roi.width; ++x) {
            // The comparison is exact. The positive weights of the largest mask add up to 3 * 16 =
            // 48, so byte results stay within 48 * 255 = 12240 and fit into 16 bits.
            ASSERT_EQ(correlate(src, x, y, 0, taps, taps, tap, {code, 77, false, false}), dst.at(x, y))
                << x << ", " << y;
        }
    }
    // Only floats have a result of the same type as the source and can run in place. This
    // overwrites src, so it has to come after the comparison above, which still reads it.
    if constexpr (isFloat) {
        ASSERT_EQ(QVL_OK,
                  derive({src.data(), src.step()}, {src.data(), src.step()}, roi, mask, code, 77, buffer));
        for (int y = 0; y < roi.height; ++y) {
            for (int x = 0; x < roi.width; ++x) ASSERT_EQ(dst.at(x, y), src.at(x, y)) << "in place";
        }
    }
}

}  // namespace

TEST(Derivatives, EveryModeMaskAndBorder) {
    for (int mode = 0; mode <= 10; ++mode) {
        for (const QvlMaskSize mask : {QVL_MASK_3X3, QVL_MASK_5X5}) {
            // Both modes have masks of three taps only; OrderOfChecks expects QVL_ERR_MASK_SIZE
            // for mode 2 with 5x5.
            if (mask == QVL_MASK_5X5 && (mode == 2 || mode == 3)) continue;
            for (const QvlBorderType code : filterBorders()) {
                // The small sizes lie within the reach of a mask, so one pixel can need the border
                // on opposite sides.
                for (const QvlSize roi : {QvlSize{1, 1}, {2, 3}, {3, 2}, {21, 6}}) {
                    expectDefinition<uint8_t>(mode, mask, roi, code);
                    expectDefinition<float>(mode, mask, roi, code);
                }
            }
        }
    }
}

TEST(Derivatives, RowsLongerThanABlock) {
    // The widths lie around 1024 and a little past twice that, 2051 = 2 * 1024 + 3, so errors
    // where one block joins the next show up.
    for (const int width : {1023, 1024, 1025, 1026, 2051}) {
        for (const QvlBorderType code : {QVL_BORDER_MIRROR, QVL_BORDER_CONSTANT, QVL_BORDER_IN_MEMORY}) {
            expectDefinition<uint8_t>(0, QVL_MASK_5X5, {width, 3}, code);
            expectDefinition<float>(1, QVL_MASK_3X3, {width, 3}, code);
        }
    }
}

TEST(Derivatives, OrderOfChecks) {
    float src[1] = {}, dst[1];
    uint8_t bytes[1] = {}, buffer[1];
    int16_t words[1];
    const QvlSize huge{1 << 30, 1};
    // The calls start with several errors and lose them one by one, so each status shows which
    // check comes next: null pointer, empty roi, alignment of the step, mask, border.
    EXPECT_EQ(QVL_ERR_NULL_PTR, modes<float>[2]({src, 6}, {dst, 4}, {0, 1}, 55, 2, 0, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, modes<float>[2]({src, 6}, {dst, 4}, {0, 1}, 55, 2, 0, buffer));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, modes<float>[2]({src, 6}, {dst, 4}, huge, 55, 2, 0, buffer));
    EXPECT_EQ(QVL_ERR_MASK_SIZE, modes<float>[2]({src, 4}, {dst, 4}, huge, 55, 2, 0, buffer));
    EXPECT_EQ(QVL_ERR_MASK_SIZE, modes<float>[4]({src, 4}, {dst, 4}, huge, 35, 2, 0, buffer));
    EXPECT_EQ(QVL_ERR_BORDER, modes<float>[2]({src, 4}, {dst, 4}, huge, 33, 2, 0, buffer));
    // With valid arguments the huge width fails at last, with the same status as an empty roi,
    // although that one is reported much earlier.
    EXPECT_EQ(QVL_ERR_SIZE, modes<float>[2]({src, 4}, {dst, 4}, huge, 33, 1, 0, buffer));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, modes<uint8_t>[0]({bytes, 7}, {words, 7}, {1, 1}, 33, 1, 0, buffer));
    // For a single row the destination step may even be 0, and a step of 7 is fine for bytes but
    // not for 16-bit words.
    EXPECT_EQ(QVL_OK, modes<uint8_t>[0]({bytes, 7}, {words, 0}, {1, 1}, 33, 1, 0, buffer));
}

TEST(Derivatives, BufferSizes) {
    const struct {
        QvlSize roi;
        int32_t mask, srcType, dstType, channels, sizeOrStatus;
    } cases[] = {
        {{1, 1}, 33, QVL_32F, QVL_32F, 1, 192},
        {{1, 1}, 55, QVL_32F, QVL_32F, 1, 352},
        {{1, 1}, 33, QVL_8U, QVL_16S, 1, 64},
        {{640, 480}, 33, QVL_32F, QVL_32F, 1, 21824},
        {{640, 480}, 55, QVL_32F, QVL_32F, 1, 46240},
        {{640, 480}, 33, QVL_8U, QVL_16S, 1, 1984},
        {{640, 480}, 55, QVL_8U, QVL_16S, 1, 4544},
        {{640, 480}, 33, QVL_16S, QVL_16S, 1, 3872 + 5120 + 4480 + 32},
        {{1, 0}, 35, QVL_32F, QVL_16S, 3, QVL_ERR_SIZE},
        {{1, 1}, 35, QVL_32F, QVL_16S, 3, QVL_ERR_MASK_SIZE},
        {{1, 1}, 33, QVL_32F, QVL_16S, 3, QVL_ERR_DATA_TYPE},
        {{1, 1}, 33, QVL_8U, QVL_32F, 3, QVL_ERR_DATA_TYPE},
        {{1, 1}, 33, QVL_8U, QVL_16S, 3, QVL_ERR_SINGLE_CHANNEL},
        {{1 << 30, 1}, 33, QVL_32F, QVL_32F, 1, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        int32_t size = 0;
        const QvlStatus status =
            eigenDerivGetBufferSize(c.roi, c.mask, c.srcType, c.dstType, c.channels, &size);
        // One column holds both outcomes, which works because errors are negative and QVL_OK is 0:
        // 192 means success with size 192, while an error means that status and a size left at 0.
        EXPECT_EQ(std::min(c.sizeOrStatus, 0), status);
        EXPECT_EQ(std::max(c.sizeOrStatus, 0), size);
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, eigenDerivGetBufferSizeAny({0, 0}, 55, QVL_16S, QVL_16S, 1, nullptr));
    // The restricted queries test their own limit, the data type or the mask, before the null
    // pointer.
    EXPECT_EQ(QVL_ERR_DATA_TYPE, eigenDerivGetBufferSizeNo16s({0, 0}, 55, QVL_16S, QVL_16S, 1, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, eigenDerivGetBufferSizeNo16s({0, 0}, 55, QVL_8U, QVL_16S, 1, nullptr));
    EXPECT_EQ(QVL_ERR_MASK_SIZE, eigenDerivGetBufferSize3x3({0, 0}, 55, QVL_16S, QVL_16S, 1, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, eigenDerivGetBufferSize3x3({0, 0}, 33, QVL_16S, QVL_16S, 1, nullptr));
}
