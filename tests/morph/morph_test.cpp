/*
 * Checks dilation and erosion with flat masks, on pixel and bit images, through the 32-bit calls
 * and their _L counterparts. The main path runs from a table of masks through ROIs and border
 * codes to expectDefinition, which queries sizes, initialises specs, runs the calls and compares
 * each pixel with what extremeUnder finds. Bit images are compared with byte images of 0 and 1
 * instead. Size query, init and call come in that order, the spec and work buffer passing from one
 * to the next. Smaller tests pin down the order of error checks, the border flags, infinities and
 * NaN.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "qvlcv.h"
#include "support/morph.h"

using namespace qvl::test;

// The masks differ in how their rows split into runs. Some are full, slope has one run that moves
// and grows (columns 0 to 1 in row 0, 4 to 9 in row 4), others have holes, and one is empty.
static const std::vector<Mask>& masks() {
    const auto all = [](int, int) { return true; };
    const auto none = [](int, int) { return false; };
    const auto cross = [](int i, int j) { return i == 1 || j == 1; };
    // The bound of 17 keeps (3, 0), at 1 + 16, and drops (2, 0), at 4 + 16, so the top row has
    // three elements.
    const auto disc = [](int i, int j) { return (i - 4) * (i - 4) + (j - 4) * (j - 4) <= 17; };
    const auto slope = [](int i, int j) { return i >= j && i < 2 * j + 2; };
    const auto some = [](int i, int j) { return (i * 5 + j * 3) % 7 < 2; };
    // Taking column 4 out of rows 3 to 5 leaves two runs in those rows and one in the others.
    const auto ring = [&](int i, int j) { return disc(i, j) && (i != 4 || j < 3 || j > 5); };
    static const std::vector<Mask> list = {
        {1, 1, all},  {3, 3, all},  {5, 1, all},   {2, 2, all},   {4, 6, all},  {3, 7, all},
        {31, 1, all}, {1, 9, all},  {13, 15, all}, {3, 3, cross}, {9, 9, disc}, {12, 5, slope},
        {9, 7, some}, {6, 4, some}, {40, 3, some}, {1, 8, some},  {3, 3, none}, {9, 9, ring}};
    return list;
}

// The exports of one type and number of channels.
template <class GetSize, class Border, class Wide>
struct Family {
    QvlDataType type;
    GetSize getSize;
    Border dilate, erode;
    Wide dilateL, erodeL;
};
// Parameters taken by value turn the function names into pointers. Dilation and erosion share one
// template parameter, so both exports of a pair must have the same signature.
template <class GetSize, class Border, class Wide>
Family(QvlDataType, GetSize, Border, Border, Wide, Wide) -> Family<GetSize, Border, Wide>;

// One mask, ROI and border: dilation and erosion by both widths of exports, and in place.
template <class T, int channels>
static void expectDefinition(const auto& family, const Mask& mask, QvlSize roi, QvlBorderType code,
                             Random& random) {
    // These values fit all the pixel types and lie inside the range of the image, so a constant
    // border can win or lose against the pixels.
    T value[channels];
    for (T& v : value) v = static_cast<T>(random(60, 190));
    // The margin holds real pixels around the ROI for borders that are read from memory; a 40 x 3
    // mask gets 20 on each side.
    Image<T> src(roi.width, roi.height, channels, std::max(mask.width, mask.height) / 2);
    src.randomise(random, std::is_signed_v<T> ? -250 : 0, 250);

    // The buffer serves smaller ROIs than the one it was made for.
    const QvlSize sized{roi.width + int(random(0, 40)), roi.height + int(random(0, 40))};
    int32_t specSize = 0, bufferSize = 0;
    ASSERT_EQ(QVL_OK, family.getSize(sized, mask.size(), &specSize, &bufferSize));
    Buffer made(specSize), spec(specSize), buffer(bufferSize);
    // The 8-bit init serves families of all types here: the spec describes the mask, while the
    // sizes come from the family's own query.
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderInit_8u_C1R(sized, mask.bytes.data(), mask.size(), made, buffer));
    std::memcpy(static_cast<void*>(spec), made, specSize);  // specs may be moved
    int64_t specSizeL = 0, bufferSizeL = 0;
    // Size comes from the erosion call and init from the dilation call on purpose of the check
    // below, where one spec serves both operations.
    ASSERT_EQ(QVL_OK, qvliErodeGetSpecSize_L(src.sizeL(), mask.sizeL(), &specSizeL));
    ASSERT_EQ(QVL_OK,
              qvliErodeGetBufferSize_L(src.sizeL(), mask.sizeL(), family.type, channels, &bufferSizeL));
    Buffer specL(specSizeL), bufferL(bufferSizeL);
    ASSERT_EQ(QVL_OK, qvliDilateInit_L(src.sizeL(), mask.bytes.data(), mask.sizeL(), specL));

    for (const bool dilates : {true, false}) {
        const auto run = [&](Image<T>& from, Image<T>& to) {
            const auto call = [&](auto borderValue) {
                return (dilates ? family.dilate : family.erode)(
                    from.data(), from.step(), to.data(), to.step(), roi, code, borderValue, spec, buffer);
            };
            // Exports for one channel take the border value itself, the others a pointer to one
            // value per channel. The choice has to be made at compile time, since the unused call
            // would not compile.
            if constexpr (channels == 1)
                return call(value[0]);
            else
                return call(value);
        };
        // The in-place image is a copy of the source with its margin, so borders in memory are
        // there for it as well; the separate destinations have none.
        Image<T> dst(roi.width, roi.height, channels), dstL = dst, inPlace = src;
        ASSERT_EQ(QVL_OK, run(src, dst));
        ASSERT_EQ(QVL_OK,
                  (dilates ? family.dilateL : family.erodeL)(src.data(), src.step(), dstL.data(), dstL.step(),
                                                             src.sizeL(), code, value, specL, bufferL));
        // Signed 16-bit calls refuse to work in place, and so does unsigned 16-bit erosion, but
        // not its dilation. After a refusal the image must be unchanged, which the last comparison
        // in the loop checks.
        const bool apart = std::is_same_v<T, int16_t> || (std::is_same_v<T, uint16_t> && !dilates);
        ASSERT_EQ(apart ? QVL_ERR_IN_PLACE : QVL_OK, run(inPlace, inPlace));
        for (int64_t i = 0; i < int64_t{roi.width} * roi.height * channels; ++i) {
            // The index runs over channels, then columns, then rows. With 3 channels and width 5,
            // i = 17 gives c = 2, x = 5 % 5 = 0 and y = 5 / 5 = 1.
            const int64_t c = i % channels, x = i / channels % roi.width, y = i / channels / roi.width;
            const T pixel = extremeUnder(mask, src, code, value, dilates, x, y, c);
            ASSERT_EQ(pixel, dst.at(x, y, c))
                << (dilates ? "dilation" : "erosion") << " at " << x << ", " << y;
            ASSERT_EQ(pixel, dstL.at(x, y, c)) << "64-bit form";
            ASSERT_EQ(apart ? src.at(x, y, c) : pixel, inPlace.at(x, y, c)) << "in place";
        }
    }
}

template <class T, int channels>
static void expectDefinitions(const auto& family) {
    Random random;
    for (const Mask& mask : masks()) {
        for (const QvlSize roi :
             {QvlSize{1, 1}, QvlSize{5, 4}, QvlSize{18, 3}, QvlSize{6, 21}, QvlSize{37, 12}}) {
            for (const QvlBorderType kind : borderKinds) {
                // The shift binds tighter than the or, so the random number fills bits 4 to 7, the
                // flags for the sides in memory: kind 1 with 5 gives 0x51.
                const QvlBorderType code = kind == 0 ? QVL_BORDER_IN_MEMORY : kind | int(random(0, 15)) << 4;
                expectDefinition<T, channels>(family, mask, roi, code, random);
                // A fatal assertion returns from the helper alone, so the loops have to ask for
                // it; they stop at the first failing case and name it.
                if (testing::Test::HasFatalFailure()) {
                    FAIL() << mask.width << " x " << mask.height << " on " << roi.width << " x " << roi.height
                           << ", code " << code << ", type " << family.type << ", channels " << channels;
                }
            }
        }
    }
}

TEST(Morph, GivesTheExtremeUnderTheMask) {
    // The channel count is not part of the family, so the template arguments must agree with the
    // exports listed: the count also goes into the 64-bit buffer query.
    expectDefinitions<uint8_t, 1>(Family{QVL_8U, qvliMorphologyBorderGetSize_8u_C1R, qvliDilateBorder_8u_C1R,
                                         qvliErodeBorder_8u_C1R, qvliDilate_8u_C1R_L, qvliErode_8u_C1R_L});
    expectDefinitions<uint8_t, 3>(Family{QVL_8U, qvliMorphologyBorderGetSize_8u_C3R, qvliDilateBorder_8u_C3R,
                                         qvliErodeBorder_8u_C3R, qvliDilate_8u_C3R_L, qvliErode_8u_C3R_L});
    expectDefinitions<uint8_t, 4>(Family{QVL_8U, qvliMorphologyBorderGetSize_8u_C4R, qvliDilateBorder_8u_C4R,
                                         qvliErodeBorder_8u_C4R, qvliDilate_8u_C4R_L, qvliErode_8u_C4R_L});
    expectDefinitions<uint16_t, 1>(Family{QVL_16U, qvliMorphologyBorderGetSize_16u_C1R,
                                          qvliDilateBorder_16u_C1R, qvliErodeBorder_16u_C1R,
                                          qvliDilate_16u_C1R_L, qvliErode_16u_C1R_L});
    expectDefinitions<int16_t, 1>(Family{QVL_16S, qvliMorphologyBorderGetSize_16s_C1R,
                                         qvliDilateBorder_16s_C1R, qvliErodeBorder_16s_C1R,
                                         qvliDilate_16s_C1R_L, qvliErode_16s_C1R_L});
    expectDefinitions<float, 1>(Family{QVL_32F, qvliMorphologyBorderGetSize_32f_C1R, qvliDilateBorder_32f_C1R,
                                       qvliErodeBorder_32f_C1R, qvliDilate_32f_C1R_L, qvliErode_32f_C1R_L});
    expectDefinitions<float, 3>(Family{QVL_32F, qvliMorphologyBorderGetSize_32f_C3R, qvliDilateBorder_32f_C3R,
                                       qvliErodeBorder_32f_C3R, qvliDilate_32f_C3R_L, qvliErode_32f_C3R_L});
    expectDefinitions<float, 4>(Family{QVL_32F, qvliMorphologyBorderGetSize_32f_C4R, qvliDilateBorder_32f_C4R,
                                       qvliErodeBorder_32f_C4R, qvliDilate_32f_C4R_L, qvliErode_32f_C4R_L});
}

// Short rows are computed many at a time, long ones singly.
TEST(Morph, LongRowsAndManyShortOnes) {
    const Family bytes{QVL_8U,
                       qvliMorphologyBorderGetSize_8u_C1R,
                       qvliDilateBorder_8u_C1R,
                       qvliErodeBorder_8u_C1R,
                       qvliDilate_8u_C1R_L,
                       qvliErode_8u_C1R_L};
    Random random;
    for (const Mask& mask : masks()) {
        for (const QvlBorderType kind : {QVL_BORDER_MIRROR, QVL_BORDER_CONSTANT}) {
            SCOPED_TRACE(testing::Message() << mask.width << " x " << mask.height << ", kind " << kind);
            expectDefinition<uint8_t, 1>(bytes, mask, {450, 7}, kind | int(random(0, 15)) << 4, random);
            // The last strip has one row, and the mirror reads rows that the strip before it replaces.
            const int32_t rowsInStrip = 8192 / (100 + mask.width - 1) - (mask.height - 1);
            if (mask.width <= 5)
                expectDefinition<uint8_t, 1>(bytes, mask, {100, rowsInStrip + 1}, kind, random);
        }
    }
    // Each of the 31 rows has 17 runs of three elements, 527 in all.
    const Mask tooManyRuns{68, 31, [](int i, int) { return i % 4 != 3; }};
    expectDefinition<uint8_t, 1>(bytes, tooManyRuns, {3, 2}, QVL_BORDER_IN_MEMORY, random);
}

// A mask of one row and what calls need, for small cases.
struct OneRowSpec {
    uint8_t border[400], wide[4096], buffer[4096];
    // The arrays have fixed sizes and no size query is made, so a larger mask would need them
    // checked again; the tests here pass at most three elements.
    explicit OneRowSpec(std::vector<uint8_t> mask = {1, 1, 1}) {
        const int32_t width = int32_t(mask.size());
        // Here the object converts to a pointer to its own border array, and in the next call to
        // its wide array, so one mask prepares both forms.
        EXPECT_EQ(QVL_OK, qvliMorphologyBorderInit_8u_C1R({1, 1}, mask.data(), {width, 1}, *this, buffer));
        EXPECT_EQ(QVL_OK, qvliErodeInit_L({1, 1}, mask.data(), {width, 1}, *this));
    }
    // The parameter type of the called function picks the conversion, which lets tests pass the
    // same object to the 32-bit and the 64-bit forms.
    operator QvlMorphBorderSpec*() { return reinterpret_cast<QvlMorphBorderSpec*>(border); }
    operator QvlMorphSpec*() { return reinterpret_cast<QvlMorphSpec*>(wide); }
};

TEST(Morph, FirstFailureDecides) {
    OneRowSpec row;
    int16_t a[64] = {}, b[64] = {};
    // The checks run in the order of the rows: null pointer, size, step, alignment, border, in
    // place. Four 16-bit pixels take 8 bytes, so 7 is too short and 9 misaligned. In the last row
    // the width in bytes must be computed in more than 32 bits: 2 * 0x7FFFFFFF would wrap to -2,
    // and a step of 8 would seem long enough.
    const struct {
        int16_t* dst;
        int step;
        QvlSize roi;
        QvlBorderType code;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, {0, 0}, 0, QVL_ERR_NULL_PTR},
        {a, 0, {0, 1}, 0, QVL_ERR_SIZE},
        {a, 7, {4, 1}, 0, QVL_ERR_STEP},
        {a, 9, {4, 1}, 0, QVL_ERR_STEP_ALIGN},
        {a, 8, {4, 1}, 0x70, QVL_ERR_BORDER},
        {a, 8, {4, 1}, QVL_BORDER_IN_MEMORY, QVL_ERR_IN_PLACE},
        {b, 8, {4, 1}, QVL_BORDER_REPLICATE, QVL_OK},
        {b, 8, {0x7FFFFFFF, 1}, 0, QVL_ERR_STEP},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status,
                  qvliErodeBorder_16s_C1R(a, c.step, c.dst, c.step, c.roi, c.code, 0, row, row.buffer));
        const QvlSizeL roi{c.roi.width, c.roi.height};
        // The border value is a null pointer here, which the replicating row accepts because no
        // constant is needed.
        EXPECT_EQ(c.status,
                  qvliDilate_16s_C1R_L(a, c.step, c.dst, c.step, roi, c.code, nullptr, row, row.buffer));
    }
    // The value of the constant border: the first test for three channels, the last one for one.
    uint8_t p[8] = {};
    // The empty ROI is an error too, so this status shows that the value pointer is tested before
    // the size.
    EXPECT_EQ(QVL_ERR_NULL_PTR,
              qvliDilateBorder_8u_C3R(p, 8, p, 8, {0, 1}, 0x1006, nullptr, row, row.buffer));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliDilate_8u_C3R_L(p, 8, p, 8, {0, 1}, 6, nullptr, row, row.buffer));
    // With one channel the same null pointer is reported after the in-place check, and the next
    // call, with separate images, reaches it.
    EXPECT_EQ(QVL_ERR_IN_PLACE, qvliDilate_16s_C1R_L(a, 8, a, 8, {4, 1}, 6, nullptr, row, row.buffer));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliDilate_16s_C1R_L(a, 8, b, 8, {4, 1}, 6, nullptr, row, row.buffer));
}

TEST(Morph, LimitsOfThe64BitForms) {
    OneRowSpec row;
    uint8_t p[64] = {};
    // A step of four times the greatest width is long enough for any of the forms, even with four
    // channels, so the step cannot be what fails first.
    constexpr int64_t most = 0x7FFFFFFF, far = most * 4;
    // The forms disagree on the status for large sizes and steps, so the table holds one pair for
    // each. Erosion of three channels goes with the single-channel forms, dilation of three with
    // the four-channel ones.
    const struct {
        decltype(&qvliDilate_8u_C1R_L) function;
        QvlStatus size, step;
    } cases[] = {
        {qvliDilate_8u_C1R_L, QVL_ERR_SIZE, QVL_ERR_STEP},
        {qvliDilate_8u_C3R_L, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64},
        {qvliDilate_8u_C4R_L, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64},
        {qvliErode_8u_C1R_L, QVL_ERR_SIZE, QVL_ERR_STEP},
        {qvliErode_8u_C3R_L, QVL_ERR_SIZE, QVL_ERR_STEP},
        {qvliErode_8u_C4R_L, QVL_ERR_SIZE_64, QVL_ERR_SIZE_64},
    };
    for (const auto& c : cases) {
        // A width past 31 bits is reported ahead of the short step and the bad border code 0. All
        // calls in this loop must fail before they touch pixels, since p has just 64 bytes.
        EXPECT_EQ(QVL_ERR_SIZE_64, c.function(p, 1, p, 1, {most + 1, 1}, 0, p, row, row.buffer));
        EXPECT_EQ(QVL_ERR_BORDER, c.function(p, far, p, far, {most, 1}, 0, p, row, row.buffer));
        // Only the border code differs from the call above, so the limit on large images is tested
        // after the border.
        EXPECT_EQ(c.size, c.function(p, far, p, far, {most, 1}, 1, p, row, row.buffer));
        // With a single pixel, the long destination step is what remains to cause the failure.
        EXPECT_EQ(c.step, c.function(p, 8, p, most, {1, 1}, 1, p, row, row.buffer));
    }
}

TEST(Morph, FirstPassFlagsNameSidesInSomeForms) {
    OneRowSpec row;
    // The ROI is the middle pixel. The mask of three reaches both neighbours, so a side read from
    // memory brings in a value that replication of the 5 would not.
    uint8_t src[3] = {0, 5, 0}, dst = 0;
    // The result of a pixel with zeros beside it, or a status.
    const auto border = [&](auto function, QvlBorderType code) {
        const QvlStatus status = function(src + 1, 1, &dst, 1, {1, 1}, code, 0, row, row.buffer);
        return status == QVL_OK ? dst : status;
    };
    const auto wide = [&](QvlBorderType code) {
        const QvlStatus status =
            qvliErode_8u_C1R_L(src + 1, 1, &dst, 1, {1, 1}, code, nullptr, row, row.buffer);
        return status == QVL_OK ? dst : status;
    };
    // Flag 0x40 has a neighbour read from memory, and its 0 wins the erosion; a flag without
    // effect leaves 5, as in the next line.
    EXPECT_EQ(0, border(qvliErodeBorder_8u_C1R, 0x41));
    EXPECT_EQ(5, border(qvliErodeBorder_8u_C1R, 0x401)) << "ignored";
    EXPECT_EQ(QVL_ERR_BORDER, border(qvliErodeBorder_8u_C1R, 0x1F0));
    EXPECT_EQ(QVL_ERR_BORDER, border(qvliErodeBorder_8u_C1R, 0x1001));
    // The 64-bit erosion acts on flags that the 32-bit one ignores, and takes 0xF00 with no border
    // kind below it. It also accepts 0x1000, which the 32-bit call refuses.
    EXPECT_EQ(0, wide(0x401));
    EXPECT_EQ(0, wide(0xF00));
    EXPECT_EQ(5, wide(0x1001)) << "dropped";
    src[0] = 9;
    // With 9 on the left and 0 on the right, 0x401 giving 9 shows that 0x400 opens the left side.
    // Under 0x801 the left stays replicated and the 5 wins.
    EXPECT_EQ(9, border(qvliDilateBorder_8u_C1R, 0x401));
    EXPECT_EQ(5, border(qvliDilateBorder_8u_C1R, 0x801));
    EXPECT_EQ(QVL_ERR_BORDER, border(qvliDilateBorder_8u_C1R, 0xF00));
}

TEST(Morph, OnlyAFullWindowOfOddSizeGivesInfinity) {
    constexpr float infinity = std::numeric_limits<float>::infinity(),
                    lowest = std::numeric_limits<float>::lowest();
    // The source is one pixel of -infinity, so a dilation that also compares with the lowest
    // finite float returns that float. The neutral border, a hole and an even width all lead
    // there; full masks of odd width and the empty mask keep -infinity.
    const struct {
        std::vector<uint8_t> mask;
        QvlBorderType code;
        float result;
    } cases[] = {
        {{1, 1, 1}, QVL_BORDER_REPLICATE, -infinity}, {{1, 1, 1}, QVL_BORDER_NEUTRAL, lowest},
        {{1, 0, 1}, QVL_BORDER_REPLICATE, lowest},    {{1, 1}, QVL_BORDER_REPLICATE, lowest},
        {{1}, QVL_BORDER_REPLICATE, -infinity},       {{0, 0, 0}, QVL_BORDER_REPLICATE, -infinity},
    };
    for (const auto& c : cases) {
        OneRowSpec row(c.mask);
        const float src = -infinity;
        float dst = 0;
        ASSERT_EQ(QVL_OK, qvliDilateBorder_32f_C1R(&src, 4, &dst, 4, {1, 1}, c.code, 0, row, row.buffer));
        EXPECT_EQ(c.result, dst) << c.mask.size() << " elements, code " << c.code;
    }
}

// The last of equal zeros wins, and a NaN hides all before it. By runs, the short first one would come last.
TEST(Morph, AMaskWithHolesComparesFloatsPositionByPosition) {
    // Row 0 has a run of one element and a run of seven, split by the hole in column 1; row 1 has
    // a single run of eight.
    const Mask mask{9, 2, [](int i, int j) { return j == 0 ? i != 1 : i > 0; }};
    const struct { float first, second, rest, result; } cases[] = {{-0.0f, -1, 0.0f, 0.0f}, {5, NAN, 1, 1}};
    for (const auto& c : cases) {
        Image<float> src(1, 1, 1, 4);
        // In the second case the NaN displaces the 5, and the 1 that follows displaces the NaN, so
        // the result is 1 although 5 is the largest number.
        src.assign([&](int64_t x, int64_t y, int64_t) {
            return y == 0 && x == -4 ? c.first : y == 0 && x == -2 ? c.second : c.rest;
        });
        Buffer spec(400), buffer(4096);
        ASSERT_EQ(QVL_OK,
                  qvliMorphologyBorderInit_32f_C1R({1, 1}, mask.bytes.data(), mask.size(), spec, buffer));
        float dst = -1;
        ASSERT_EQ(QVL_OK, qvliDilateBorder_32f_C1R(src.data(), src.step(), &dst, 4, {1, 1},
                                                   QVL_BORDER_IN_MEMORY, 0, spec, buffer));
        EXPECT_EQ(c.result, dst);
        // 0.0f and -0.0f compare equal, so the check above cannot tell which zero won; the sign
        // bit can.
        EXPECT_FALSE(std::signbit(dst));
    }
}

// Masks with holes or of even width give a finite result for -infinity in the test above, yet NaN
// has to come through all of them.
TEST(Morph, ImagesOfNaNStayNaN) {
    for (const Mask& mask : masks()) {
        Image<float> src(5, 9), dst(5, 9);
        src.assign([](int64_t, int64_t, int64_t) { return std::numeric_limits<float>::quiet_NaN(); });
        int32_t specSize = 0, bufferSize = 0;
        ASSERT_EQ(QVL_OK,
                  qvliMorphologyBorderGetSize_32f_C1R(src.size(), mask.size(), &specSize, &bufferSize));
        Buffer spec(specSize), buffer(bufferSize);
        ASSERT_EQ(QVL_OK,
                  qvliMorphologyBorderInit_32f_C1R(src.size(), mask.bytes.data(), mask.size(), spec, buffer));
        for (const auto function : {qvliDilateBorder_32f_C1R, qvliErodeBorder_32f_C1R}) {
            // Replication brings in no other values, so NaN is all that a mask can meet, at the
            // edges too.
            ASSERT_EQ(QVL_OK, function(src.data(), src.step(), dst.data(), dst.step(), src.size(),
                                       QVL_BORDER_REPLICATE, 0, spec, buffer));
            for (int64_t i = 0; i < 5 * 9; ++i) {
                ASSERT_TRUE(std::isnan(dst.at(i % 5, i / 5))) << mask.width << " x " << mask.height;
            }
        }
    }
}

// ---- Bit images ----

// A bit image gives what bytes of 0 and 1 give; the bits beside the ROI stay.
static void expectAsBytes(QvlSize mask, QvlSize roi, QvlBorderType code, int rarity, Random& random) {
    std::vector<uint8_t> elements(mask.width * mask.height);
    // A rarity of 0 sets every element, 3 sets about one in four, and 1 << 20 leaves the mask
    // practically empty.
    for (auto& e : elements) e = random(0, rarity) == 0;
    // Offsets go up to 19, so the first pixel may lie whole bytes into the row as well as inside a
    // byte.
    const int32_t srcBit = int(random(0, 19)), dstBit = int(random(0, 19));
    const uint8_t value = uint8_t(random(0, 1));
    const int64_t margin = std::max(mask.width, mask.height) / 2;
    // The width is in bytes, rounded up: offset 19 and 5 pixels take (19 + 5 + 7) / 8 = 3. The
    // margin is in bytes too, eight times as many pixels as the byte image gets.
    Image<uint8_t> src((srcBit + roi.width + 7) / 8, roi.height, 1, margin);
    // Shifts of 8 to 30 vanish in the cast, so most bytes are 0 and the rest have one bit set. The
    // xor turns this into mostly ones for about half of the flag choices. Denser noise would make
    // large masks give a uniform image.
    src.assign([&](int64_t, int64_t, int64_t) {
        return uint8_t(1 << random(0, 30)) ^ (code & QVL_BORDER_TOP_IN_MEMORY ? 255 : 0);
    });
    Image<uint8_t> bytes(roi.width, roi.height, 1, margin);
    // Negative positions are filled as well, so both images agree in the margin that borders in
    // memory read.
    bytes.assign([&](int64_t x, int64_t y, int64_t) { return bit(src, srcBit + x, y); });
    // Both destinations start as copies of this noise, which makes a change to a bit outside the
    // ROI visible.
    Image<uint8_t> before((dstBit + roi.width + 7) / 8, roi.height);
    before.randomise(random, 0, 255);

    int32_t specSize = 0, bufferSize = 0, unused = 0, byteBufferSize = 0;
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderGetSize_1u_C1R(roi, mask, &specSize, &bufferSize));
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderGetSize_8u_C1R(roi, mask, &unused, &byteBufferSize));
    Buffer spec(specSize), buffer(bufferSize), byteBuffer(byteBufferSize);
    // The spec from the 1-bit init is later passed to the 8-bit calls as well, which need just a
    // buffer of their own size.
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderInit_1u_C1R(roi, elements.data(), mask, spec, buffer));
    const QvlSizeL maskL{mask.width, mask.height};
    int64_t specSizeL = 0, bufferSizeL = 0;
    ASSERT_EQ(QVL_OK, qvliDilateGetSpecSize_L(src.sizeL(), maskL, &specSizeL));
    ASSERT_EQ(QVL_OK, qvliDilateGetBufferSize_L(bytes.sizeL(), maskL, QVL_1U, 1, &bufferSizeL));
    Buffer specL(specSizeL), bufferL(bufferSizeL);
    ASSERT_EQ(QVL_OK, qvliErodeInit_L(bytes.sizeL(), elements.data(), maskL, specL));

    for (const bool dilates : {true, false}) {
        Image<uint8_t> dst = before, dstL = before, expected(roi.width, roi.height);
        // The 32-bit form gets 0 or 7 as its border value and the others 0 or 1: any nonzero value
        // must count as a one.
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
            // The loop covers whole bytes of the destination. With offset 19 and width 5, bits 0
            // to 18 must be as before and bits 19 to 23 hold the pixels.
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
            for (const QvlBorderType kind : bitBorderKinds) {
                for (const int rarity : {0, 3, 3, 1 << 20}) {  // full masks, masks with holes, empty ones
                    const QvlBorderType code =
                        kind == 0 ? QVL_BORDER_IN_MEMORY : kind | int(random(0, 15)) << 4;
                    expectAsBytes(mask, roi, code, rarity, random);
                    // A fatal failure in the helper would not end this test by itself.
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
    // The two specs share one array, 2048 bytes for each.
    auto* pSpecL = reinterpret_cast<QvlMorphSpec*>(spec + 2048);
    ASSERT_EQ(QVL_OK, qvliMorphologyBorderInit_1u_C1R({9, 1}, &mask, {1, 1}, pSpec, buffer));
    ASSERT_EQ(QVL_OK, qvliDilateInit_L({9, 1}, &mask, {1, 1}, pSpecL));
    // A negative bit offset counts as a size error and is found before the short step; 9 pixels
    // need 2 bytes. Both bit forms refuse 0xF00 and 0x1001, unlike the 64-bit erosion of bytes.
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
    // This width must be refused before it is rounded up to bytes, as INT64_MAX + 7 would
    // overflow.
    EXPECT_EQ(QVL_ERR_SIZE_64,
              qvliDilate_1u_C1R_L(a, 1, 0, a, 1, 0, {INT64_MAX, 1}, 1, nullptr, pSpecL, buffer));
    // Given the same arguments, dilation reports the shared image first and erosion the missing
    // border value.
    EXPECT_EQ(QVL_ERR_IN_PLACE, qvliDilate_1u_C1R_L(a, 2, 0, a, 2, 0, {9, 1}, 6, nullptr, pSpecL, buffer));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliErode_1u_C1R_L(a, 2, 0, a, 2, 0, {9, 1}, 6, nullptr, pSpecL, buffer));
}
