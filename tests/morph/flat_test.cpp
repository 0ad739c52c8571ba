/*
 * Checks dilation and erosion of integer and float pixels against a slow, direct definition.
 * expected() lays the mask over one pixel, looks up the source of each set element and keeps the
 * maximum or minimum. expectDefinition() crosses masks, region sizes and border kinds, runs the
 * 32-bit, 64-bit and in-place calls on the same random image and compares the results with
 * expected(). The test at the end supplies the exports for each type and number of channels.
 */
#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "qvlcv.h"
#include "support/border.h"
#include "support/image.h"

using namespace qvl::test;

// A mask as the calls take it: width * height bytes, row after row, where 0 leaves an element out.
struct Mask {
    int width, height;
    std::vector<uint8_t> bytes;

    Mask(int w, int h, std::function<bool(int, int)> isSet) : width(w), height(h) {
        for (int j = 0; j < h; ++j) {
            // Set elements hold 1 + i rather than 1, so code that takes only the value 1 for set
            // would fail.
            for (int i = 0; i < w; ++i) bytes.push_back(isSet(i, j) ? 1 + i : 0);
        }
    }
    QvlSize size() const { return {width, height}; }
    QvlSizeL sizeL() const { return {width, height}; }
};

static const auto all = [](int, int) { return true; };
static const auto none = [](int, int) { return false; };
static const auto cross = [](int i, int j) { return i == 1 || j == 1; };
// Gives an irregular pattern: in row 0 of a mask 9 wide, only columns 0, 3 and 7 are set.
static const auto some = [](int i, int j) { return (i * 5 + j * 3) % 7 < 2; };

// The definition. Kind 5 and a window beyond the image give the value that loses.
template <class T>
static T expected(const Image<T>& src, const Mask& mask, QvlBorderType code, const T* value, bool dilates,
                  int64_t x, int64_t y, int64_t c) {
    // A mask with nothing set copies the pixel. The loop below would return its starting value
    // instead.
    if (std::count(mask.bytes.begin(), mask.bytes.end(), 0) == mask.width * mask.height)
        return src.at(x, y, c);
    const auto better = [&](T a, T b) { return dilates ? std::max(a, b) : std::min(a, b); };
    // borderSource() is given neutral borders as constant ones. The real kind is asked for again
    // below, so that value counts for a constant border only.
    const QvlBorderType kind = (code & 15) == QVL_BORDER_NEUTRAL ? QVL_BORDER_CONSTANT : code & 15;
    // Starts from the value that cannot win, for bytes 0 in a dilation and 255 in an erosion. It
    // is also the result if no element finds a pixel.
    T best = dilates ? std::numeric_limits<T>::lowest() : std::numeric_limits<T>::max();
    for (int j = 0; j < mask.height; ++j) {
        for (int i = 0; i < mask.width; ++i) {
            if (!mask.bytes[j * mask.width + i]) continue;
            // The anchor is (size - 1) / 2, so a mask 4 wide covers x - 1 to x + 2. Flags 0x40 and
            // 0x80 concern columns, 0x10 and 0x20 rows.
            const auto sx =
                borderSource(x + i - (mask.width - 1) / 2, src.width(), kind, code & 0x40, code & 0x80);
            const auto sy =
                borderSource(y + j - (mask.height - 1) / 2, src.height(), kind, code & 0x10, code & 0x20);
            // A pixel needs a source in both directions: one missing coordinate is enough to make
            // it border.
            if (sx && sy) {
                best = better(best, src.at(*sx, *sy, c));
            } else if ((code & 15) == QVL_BORDER_CONSTANT) {
                best = better(best, value[c]);
            }
        }
    }
    return best;
}

// Masks x region sizes x kinds of border, with changing sides in memory; both widths of sizes, in place as
// well.
template <class T, int channels>
static void expectDefinition(QvlDataType type, auto getSize, auto dilate, auto erode, auto dilateL,
                             auto erodeL) {
    const Mask masks[] = {{1, 1, all},  {3, 3, all},  {5, 1, all},  {2, 2, all},   {4, 6, all},
                          {3, 7, all},  {31, 1, all}, {1, 9, all},  {13, 15, all}, {3, 3, cross},
                          {9, 7, some}, {6, 4, some}, {1, 8, some}, {3, 3, none}};
    const QvlSize sizes[] = {{1, 1}, {5, 4}, {18, 3}, {6, 21}, {37, 12}};
    Random random;
    T value[channels];
    // Values from 60 to 190 lie inside the range of the pixels, so a constant border can win in
    // some windows and lose in others.
    for (T& v : value) v = static_cast<T>(random(60, 190));
    for (const Mask& mask : masks) {
        for (const QvlSize roi : sizes) {
            for (const QvlBorderType kind : {1, 3, 5, 6, 0}) {
                const QvlBorderType code = kind == 0 ? QVL_BORDER_IN_MEMORY : kind | int(random(0, 15)) << 4;
                // The margin must hold what sides in memory read. The widest mask has 31 elements
                // and reaches 15 pixels, within the 16 given.
                Image<T> src(roi.width, roi.height, channels, 16);
                src.randomise(random, std::is_signed_v<T> ? -250 : 0, 250);
                // The buffer serves smaller regions than the one it was made for.
                const QvlSize sized{roi.width + int(random(0, 40)), roi.height + int(random(0, 40))};
                int32_t specSize = 0, bufferSize = 0;
                ASSERT_EQ(QVL_OK, getSize(sized, mask.size(), &specSize, &bufferSize));
                Buffer spec(specSize), buffer(bufferSize);
                // The spec from the 8u_C1R init is used for each type and number of channels
                // tested here.
                ASSERT_EQ(QVL_OK, qvliMorphologyBorderInit_8u_C1R(sized, mask.bytes.data(), mask.size(), spec,
                                                                  buffer));
                int64_t specSizeL = 0, bufferSizeL = 0;
                // Sizes come from the erosion calls and the init from dilation, and the one spec
                // then serves both operations.
                ASSERT_EQ(QVL_OK, qvliErodeGetSpecSize_L(src.sizeL(), mask.sizeL(), &specSizeL));
                ASSERT_EQ(QVL_OK,
                          qvliErodeGetBufferSize_L(src.sizeL(), mask.sizeL(), type, channels, &bufferSizeL));
                Buffer specL(specSizeL), bufferL(bufferSizeL);
                ASSERT_EQ(QVL_OK, qvliDilateInit_L(src.sizeL(), mask.bytes.data(), mask.sizeL(), specL));

                for (const bool dilates : {true, false}) {
                    Image<T> dst(roi.width, roi.height, channels), dstL = dst, inPlace = src;
                    const auto run = [&](auto function, Image<T>& from, Image<T>& to) {
                        // Exports for one channel take the border value itself, those for several
                        // a pointer to one value per channel.
                        if constexpr (channels == 1) {
                            return function(from.data(), from.step(), to.data(), to.step(), roi, code,
                                            value[0], spec, buffer);
                        } else {
                            return function(from.data(), from.step(), to.data(), to.step(), roi, code, value,
                                            spec, buffer);
                        }
                    };
                    ASSERT_EQ(QVL_OK, run(dilates ? dilate : erode, src, dst));
                    ASSERT_EQ(QVL_OK,
                              (dilates ? dilateL : erodeL)(src.data(), src.step(), dstL.data(), dstL.step(),
                                                           src.sizeL(), code, value, specL, bufferL));
                    // Signed 16-bit calls refuse to work in place, and so does erosion of unsigned
                    // 16-bit pixels. Their inPlace image is then not compared.
                    const bool apart =
                        std::is_same_v<T, int16_t> || (std::is_same_v<T, uint16_t> && !dilates);
                    ASSERT_EQ(apart ? QVL_ERR_IN_PLACE : QVL_OK,
                              run(dilates ? dilate : erode, inPlace, inPlace));
                    for (int y = 0; y < roi.height; ++y) {
                        for (int x = 0; x < roi.width; ++x) {
                            for (int c = 0; c < channels; ++c) {
                                const T pixel = expected(src, mask, code, value, dilates, x, y, c);
                                // In the message, double() makes bytes print as numbers and not as
                                // characters.
                                ASSERT_TRUE(pixel == dst.at(x, y, c) && pixel == dstL.at(x, y, c) &&
                                            (apart || pixel == inPlace.at(x, y, c)))
                                    << (dilates ? "dilation" : "erosion") << " with " << mask.width << " x "
                                    << mask.height << " of " << roi.width << " x " << roi.height << ", code "
                                    << code << ", at " << x << ", " << y << ", " << c << ": " << double(pixel)
                                    << ", not " << double(dst.at(x, y, c)) << ", " << double(dstL.at(x, y, c))
                                    << ", " << double(inPlace.at(x, y, c));
                            }
                        }
                    }
                }
            }
        }
    }
}

// A failed ASSERT leaves expectDefinition() for that type only, so the remaining types still run.
TEST(Morph, IsTheExtremeUnderTheMask) {
    expectDefinition<uint8_t, 1>(QVL_8U, qvliMorphologyBorderGetSize_8u_C1R, qvliDilateBorder_8u_C1R,
                                 qvliErodeBorder_8u_C1R, qvliDilate_8u_C1R_L, qvliErode_8u_C1R_L);
    expectDefinition<uint8_t, 3>(QVL_8U, qvliMorphologyBorderGetSize_8u_C3R, qvliDilateBorder_8u_C3R,
                                 qvliErodeBorder_8u_C3R, qvliDilate_8u_C3R_L, qvliErode_8u_C3R_L);
    expectDefinition<uint8_t, 4>(QVL_8U, qvliMorphologyBorderGetSize_8u_C4R, qvliDilateBorder_8u_C4R,
                                 qvliErodeBorder_8u_C4R, qvliDilate_8u_C4R_L, qvliErode_8u_C4R_L);
    expectDefinition<uint16_t, 1>(QVL_16U, qvliMorphologyBorderGetSize_16u_C1R, qvliDilateBorder_16u_C1R,
                                  qvliErodeBorder_16u_C1R, qvliDilate_16u_C1R_L, qvliErode_16u_C1R_L);
    expectDefinition<int16_t, 1>(QVL_16S, qvliMorphologyBorderGetSize_16s_C1R, qvliDilateBorder_16s_C1R,
                                 qvliErodeBorder_16s_C1R, qvliDilate_16s_C1R_L, qvliErode_16s_C1R_L);
    expectDefinition<float, 1>(QVL_32F, qvliMorphologyBorderGetSize_32f_C1R, qvliDilateBorder_32f_C1R,
                               qvliErodeBorder_32f_C1R, qvliDilate_32f_C1R_L, qvliErode_32f_C1R_L);
    expectDefinition<float, 3>(QVL_32F, qvliMorphologyBorderGetSize_32f_C3R, qvliDilateBorder_32f_C3R,
                               qvliErodeBorder_32f_C3R, qvliDilate_32f_C3R_L, qvliErode_32f_C3R_L);
    expectDefinition<float, 4>(QVL_32F, qvliMorphologyBorderGetSize_32f_C4R, qvliDilateBorder_32f_C4R,
                               qvliErodeBorder_32f_C4R, qvliDilate_32f_C4R_L, qvliErode_32f_C4R_L);
}
