/*
 * Checks opening, closing, top hat, black hat and gradient against combinations of plain passes
 * built from extremeUnder(). A Family gathers the exports of one pixel type; expectDefinition()
 * runs an operation through its 32-bit and 64-bit forms and compares with twoPasses() and
 * difference(), while bit images are compared with byte images. The remaining tests use the small
 * OneRowSpec for work in place, the order in which bad arguments are reported, modes, side flags
 * and NaN. A spec is initialised first, then given its mode, then used.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "qvlcv.h"
#include "support/morph.h"

using namespace qvl::test;

// The values index the arrays border and wide of a Family, so the order here must be the order in
// FAMILY.
enum Operation { opening, closing, tophat, blackhat, gradient };

// The exports of one type and number of channels, in the order of the operations.
template <class GetSize, class Border, class Wide>
struct Family {
    QvlDataType type;
    GetSize getSize;
    std::array<Border, 5> border;
    std::array<Wide, 5> wide;
};
// Lets FAMILY leave out the template arguments. Its arrays can be deduced only because the five
// exports of one form share a signature.
template <class GetSize, class Border, class Wide>
Family(QvlDataType, GetSize, std::array<Border, 5>, std::array<Wide, 5>) -> Family<GetSize, Border, Wide>;
// Pastes the form into the names of the exports, so FAMILY(QVL_8U, 8u_C1R) picks
// qvliMorphOpenBorder_8u_C1R and qvliMorphOpen_8u_C1R_L. The type has to fit the form, since the
// 64-bit size queries are given only the type.
#define FAMILY(type, form)                                                                      \
    Family {                                                                                    \
        type, &qvliMorphAdvGetSize_##form,                                                      \
            std::array{&qvliMorphOpenBorder_##form, &qvliMorphCloseBorder_##form,               \
                       &qvliMorphTophatBorder_##form, &qvliMorphBlackhatBorder_##form,          \
                       &qvliMorphGradientBorder_##form},                                        \
            std::array {                                                                        \
            &qvliMorphOpen_##form##_L, &qvliMorphClose_##form##_L, &qvliMorphTophat_##form##_L, \
                &qvliMorphBlackhat_##form##_L, &qvliMorphGradient_##form##_L                    \
        }                                                                                       \
    }

static const std::vector<Mask>& masks() {
    const auto all = [](int, int) { return true; };
    const auto some = [](int i, int j) { return (i * 5 + j * 3) % 7 < 2; };
    // Covers even sides, whose anchor is off centre, masks with holes and, last, one with nothing
    // set. The list is static, so the returned reference stays valid.
    static const std::vector<Mask> list = {
        {1, 1, all},  {3, 3, all},  {4, 2, all},   {1, 9, all},
        {5, 4, some}, {3, 5, some}, {24, 1, some}, {2, 2, [](int, int) { return false; }}};
    return list;
}

// Asks both forms for the sizes of spec and work buffer. Constructors cannot use ASSERT, which
// returns from the function, so failures are recorded with EXPECT and the loops of the tests look
// for them later.
struct Sizes {
    int32_t spec = 0, buffer = 0;
    int64_t specL = 0, bufferL = 0;

    Sizes(const auto& family, int32_t channels, const Mask& mask, QvlSize roi) {
        const QvlSizeL roiL{roi.width, roi.height}, maskL = mask.sizeL();
        EXPECT_EQ(QVL_OK, family.getSize(roi, mask.size(), &spec, &buffer));
        EXPECT_EQ(QVL_OK, qvliMorphGetSpecSize_L(roiL, maskL, family.type, channels, &specL));
        EXPECT_EQ(QVL_OK, qvliMorphGetBufferSize_L(roiL, maskL, family.type, channels, &bufferL));
    }
};

// A mask prepared in both forms, and work buffers of exactly the reported sizes.
struct Prepared {
    Buffer spec, buffer, specL, bufferL;

    Prepared(const Sizes& sizes, const Mask& mask, int32_t mode)
        : spec(sizes.spec), buffer(sizes.buffer), specL(sizes.specL), bufferL(sizes.bufferL) {
        // The init sees neither the later ROI nor the pixel type: 1 x 1 and 8-bit pixels are given
        // in each case, and the real ones only went into Sizes.
        EXPECT_EQ(QVL_OK, qvliMorphAdvInit_8u_C1R({1, 1}, mask.bytes.data(), mask.size(), spec, buffer));
        EXPECT_EQ(QVL_OK, qvliMorphInit_L({1, 1}, mask.bytes.data(), mask.sizeL(), QVL_8U, 1, specL));
        // The mode is kept in the spec, so it is set after the init, and in both specs.
        EXPECT_EQ(QVL_OK, qvliMorphSetMode(mode, spec));
        EXPECT_EQ(QVL_OK, qvliMorphSetMode_L(mode, specL));
    }
};

// One pass over the whole image.
template <class T>
static Image<T> pass(const Image<T>& src, const Mask& mask, QvlBorderType code, const T* value,
                     bool dilates) {
    // The result has no margin, so a further pass over it must not be given side flags.
    Image<T> dst(src.width(), src.height(), src.channels());
    return dst.assign([&](int64_t x, int64_t y, int64_t c) {
        return extremeUnder(mask, src, code, value, dilates, x, y, c);
    });
}

// The definition. On the sides `both` the image goes on for both passes, on those of `first` for the first.
template <class T>
static Image<T> twoPasses(const Image<T>& src, const Mask& mask, const Mask& second, QvlBorderType kind,
                          QvlBorderType both, QvlBorderType first, const T* value, bool closes) {
    // Two passes reach half a mask each beyond a side kept in memory, so the image grows by both
    // halves there. With 5 columns that is 4: ROI pixel 0 lies at column 4, the second pass reads
    // from column 2 and the first from column 0, so the border made up outside does not reach the
    // ROI.
    const int64_t columns = mask.width / 2 * 2, rows = mask.height / 2 * 2;
    const int64_t left = both & QVL_BORDER_LEFT_IN_MEMORY ? columns : 0,
                  right = both & QVL_BORDER_RIGHT_IN_MEMORY ? columns : 0,
                  top = both & QVL_BORDER_TOP_IN_MEMORY ? rows : 0,
                  bottom = both & QVL_BORDER_BOTTOM_IN_MEMORY ? rows : 0;
    const int64_t reach = std::max(mask.width, mask.height) / 2;
    Image<T> all(left + src.width() + right, top + src.height() + bottom, src.channels(), reach);
    all.assign([&](int64_t x, int64_t y, int64_t c) {
        // The enlarged image with its margin can extend 3 * reach beyond the ROI, while src has
        // pixels for 2 * reach. Positions further out get zero instead of a read outside the
        // image.
        const auto within = [&](int64_t p, int64_t n) { return p >= -2 * reach && p < n + 2 * reach; };
        x -= left, y -= top;
        return within(x, src.width()) && within(y, src.height()) ? src.at(x, y, c) : T{};
    });
    // A closing dilates first, an opening erodes first. The second pass has no image beyond the
    // result of the first, so it makes its border from kind alone.
    const Image<T> result = pass(pass(all, mask, kind | first, value, closes), second, kind, value, !closes);
    Image<T> dst(src.width(), src.height(), src.channels());
    return dst.assign([&](int64_t x, int64_t y, int64_t c) { return result.at(left + x, top + y, c); });
}

// a - b, saturated; signed types keep what is below 0 if `negative` says so.
template <class T>
static Image<T> difference(const Image<T>& a, const Image<T>& b, bool negative) {
    Image<T> dst(a.width(), a.height(), a.channels());
    return dst.assign([&](int64_t x, int64_t y, int64_t c) {
        // Small integers are promoted to int, so 3 - 5 of bytes is -2 here and not 254, and the
        // next line can turn it into 0.
        const auto d = a.at(x, y, c) - b.at(x, y, c);
        if (d < 0 && !(negative && std::is_signed_v<T>)) return T{0};
        if constexpr (std::is_floating_point_v<T>) {
            return d;
        } else {
            // For signed 16-bit pixels, 32767 - (-32768) = 65535 is cut to 32767.
            return T(std::clamp<int>(d, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
        }
    });
}

// Checks one operation, mask, ROI and kind of border in both forms. Mode, sides and border values
// are drawn at random, and the expected image is built with the same choices.
template <class T, int channels>
static void expectDefinition(const auto& family, Operation operation, const Mask& mask, QvlSize roi,
                             QvlBorderType kind, Random& random) {
    constexpr bool floats = std::is_floating_point_v<T>;
    T value[channels];
    for (T& v : value) v = static_cast<T>(random(60, 190));
    const int32_t mode = std::array{0, 1, 4, 5}[random(0, 3)];
    // Sides use bits 4 to 7. The 64-bit form takes those for the first pass four bits higher, so a
    // draw of 5 is 0x50 here and 0x500 in the call.
    const QvlBorderType sides = kind == 0 ? QVL_BORDER_IN_MEMORY : int(random(0, 15)) << 4,
                        firstPassSides = random(0, 15) << 4;
    // Kind 0 has no border rule of its own. Where a pass still runs past its input, as the second
    // pass of the 32-bit form does, pixels outside are treated as with the neutral kind.
    const QvlBorderType passKind = kind == 0 ? QVL_BORDER_NEUTRAL : kind;
    const Mask second = mode & QVL_MORPH_SAME_MASK ? mask : mask.turned();
    // Twice half the mask, since with sides in memory for both passes the first one reads that far
    // out.
    Image<T> src(roi.width, roi.height, channels, std::max(mask.width, mask.height) / 2 * 2);
    // Integers span their whole range, so that differences can saturate.
    if (floats)
        src.randomise(random, -250, 250);
    else
        src.randomise(random, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());

    // The buffers serve smaller ROIs than the one they were made for.
    const int more = int(random(0, 1)) * 30;
    Prepared p(Sizes(family, channels, mask, {roi.width + more, roi.height + more / 2}), mask, mode);

    // The sides in both are read from memory for the two passes, those in first for the first pass
    // only. A gradient takes both its passes from src, so it uses first alone, and eroding is the
    // mask of its erosion.
    const auto expected = [&](QvlBorderType both, QvlBorderType first, const Mask& eroding, bool negative) {
        if (operation == gradient) {
            return difference(pass(src, mask, passKind | first, value, true),
                              pass(src, eroding, passKind | first, value, false), negative);
        }
        const bool closes = operation == closing || operation == blackhat;
        const Image<T> result = twoPasses(src, mask, second, passKind, both, first, value, closes);
        if (operation == tophat) return difference(src, result, negative);
        if (operation == blackhat) return difference(result, src, negative);
        return result;
    };

    Image<T> dst(roi.width, roi.height, channels);
    // The 32-bit gradient refuses the neutral border, as FirstFailureDecidesIn32BitForms pins with
    // code 5.
    if (operation != gradient || kind != QVL_BORDER_NEUTRAL) {
        const auto call = [&](auto borderValue) {
            return family.border[operation](src.data(), src.step(), dst.data(), dst.step(), roi, kind | sides,
                                            borderValue, p.spec, p.buffer);
        };
        if constexpr (channels == 1) {
            ASSERT_EQ(QVL_OK, call(value[0]));
        } else {
            ASSERT_EQ(QVL_OK, call(value));
        }
        // In the 32-bit form sides in memory hold for the first pass only, the gradient erodes
        // with the mask as given, and signed integers keep negative differences whatever the mode,
        // while floats are cut at 0.
        expectSamePixels(expected(0, sides, mask, !floats), dst, "32-bit form");
    }

    ASSERT_EQ(QVL_OK, family.wide[operation](src.data(), src.step(), dst.data(), dst.step(), src.sizeL(),
                                             kind | sides | firstPassSides << 4, value, p.specL, p.bufferL));
    if (operation == gradient) {
        // The 64-bit gradient erodes with the turned mask unless the mode asks for the same one.
        // The two passes can then see different pixels, so a result below 0 is possible and is
        // kept.
        expectSamePixels(expected(0, sides, second, true), dst, "64-bit form");
    } else {
        // Here sides in memory hold for both passes, and the first-pass flags matter only on the
        // other sides: sides 0x50 with 0x30 for the first pass leaves 0x20.
        expectSamePixels(
            expected(sides, firstPassSides & ~sides, mask, (mode & QVL_MORPH_KEEP_NEGATIVE) != 0), dst,
            "64-bit form");
    }
}

template <class T, int channels>
static void expectDefinitions(const auto& family) {
    Random random(channels);
    for (const Mask& mask : masks()) {
        for (const QvlSize roi : {QvlSize{1, 1}, QvlSize{5, 4}, QvlSize{19, 7}}) {
            for (const QvlBorderType kind : borderKinds) {
                for (const Operation operation : {opening, closing, tophat, blackhat, gradient}) {
                    expectDefinition<T, channels>(family, operation, mask, roi, kind, random);
                    // Sizes and Prepared report with EXPECT, so HasFailure() is asked and not
                    // HasFatalFailure(). FAIL then leaves the loops and names the combination.
                    if (testing::Test::HasFailure()) {
                        FAIL() << mask.width << " x " << mask.height << " on " << roi.width << " x "
                               << roi.height << ", kind " << kind << ", operation " << operation << ", type "
                               << family.type << ", channels " << channels;
                    }
                }
            }
        }
    }
}

TEST(MorphAdvanced, PutsDilationAndErosionTogether) {
    expectDefinitions<uint8_t, 1>(FAMILY(QVL_8U, 8u_C1R));
    expectDefinitions<uint8_t, 3>(FAMILY(QVL_8U, 8u_C3R));
    expectDefinitions<uint8_t, 4>(FAMILY(QVL_8U, 8u_C4R));
    expectDefinitions<uint16_t, 1>(FAMILY(QVL_16U, 16u_C1R));
    expectDefinitions<int16_t, 1>(FAMILY(QVL_16S, 16s_C1R));
    expectDefinitions<float, 1>(FAMILY(QVL_32F, 32f_C1R));
    expectDefinitions<float, 3>(FAMILY(QVL_32F, 32f_C3R));
    expectDefinitions<float, 4>(FAMILY(QVL_32F, 32f_C4R));
}

// A bit image gives what bytes of 0 and 255 give; the bits beside the ROI stay.
static void expectAsBytes(Operation operation, const Mask& mask, QvlSize roi, QvlBorderType kind,
                          Random& random) {
    static const auto bits = FAMILY(QVL_1U, 1u_C1R);
    static const auto bytes = FAMILY(QVL_8U, 8u_C1R);
    const int32_t mode = int32_t(random(0, 1)), srcBit = int32_t(random(0, 19)),
                  dstBit = int32_t(random(0, 19));
    const QvlBorderType code = kind == 0 ? QVL_BORDER_IN_MEMORY : kind | int(random(0, 15)) << 4;
    const uint8_t value = random(0, 1) ? 255 : 0;
    const int64_t margin = std::max(mask.width, mask.height) / 2 * 2;
    Image<uint8_t> src((srcBit + roi.width + 7) / 8, roi.height, 1, margin);
    src.assign([&](int64_t, int64_t, int64_t) {
        return uint8_t(1 << random(0, 30)) ^ (code & QVL_BORDER_TOP_IN_MEMORY ? 255 : 0);
    });
    Image<uint8_t> byteSrc(roi.width, roi.height, 1, margin), expected(roi.width, roi.height);
    // With 255 for a one, the saturated differences of bytes are 0 or 255 as well, since 0 - 255
    // becomes 0.
    byteSrc.assign([&](int64_t x, int64_t y, int64_t) { return bit(src, srcBit + x, y) ? 255 : 0; });
    Image<uint8_t> before((dstBit + roi.width + 7) / 8, roi.height);
    before.randomise(random, 0, 255);
    Prepared p(Sizes(bits, 1, mask, roi), mask, mode), ofBytes(Sizes(bytes, 1, mask, roi), mask, mode);

    // Reads expected as it stands at the time of the call, so the byte call of the same form has
    // to run just before.
    const auto expectBits = [&](const Image<uint8_t>& dst, const char* what) {
        for (int64_t y = 0; y < roi.height; ++y) {
            for (int64_t at = 0; at < before.width() * 8; ++at) {
                const int64_t x = at - dstBit;
                const bool one = x >= 0 && x < roi.width ? expected.at(x, y) != 0 : bit(before, at, y);
                ASSERT_EQ(one, bit(dst, at, y)) << what << " at " << x << ", " << y;
            }
        }
    };
    if (operation != gradient || kind != QVL_BORDER_NEUTRAL) {
        Image<uint8_t> dst = before;
        ASSERT_EQ(QVL_OK,
                  bytes.border[operation](byteSrc.data(), byteSrc.step(), expected.data(), expected.step(),
                                          roi, code, value, ofBytes.spec, ofBytes.buffer));
        ASSERT_EQ(QVL_OK, bits.border[operation](src.data(), src.step(), srcBit, dst.data(), dst.step(),
                                                 dstBit, roi, code, value, p.spec, p.buffer));
        expectBits(dst, "32-bit form");
    }
    // Bits 8 to 11 name sides for the first pass. They are left out for kind 0, whose sides are in
    // memory for both passes already.
    const QvlBorderType wide = kind == 0 ? code : code | random(0, 15) << 8;
    Image<uint8_t> dst = before;
    ASSERT_EQ(QVL_OK, bytes.wide[operation](byteSrc.data(), byteSrc.step(), expected.data(), expected.step(),
                                            byteSrc.sizeL(), wide, &value, ofBytes.specL, ofBytes.bufferL));
    ASSERT_EQ(QVL_OK, bits.wide[operation](src.data(), src.step(), srcBit, dst.data(), dst.step(), dstBit,
                                           byteSrc.sizeL(), wide, &value, p.specL, p.bufferL));
    expectBits(dst, "64-bit form");
}

TEST(MorphAdvanced, BitsAgreeWithBytes) {
    Random random;
    for (const Mask& mask : masks()) {
        for (const QvlSize roi : {QvlSize{1, 1}, QvlSize{9, 5}, QvlSize{131, 4}}) {
            for (const QvlBorderType kind : bitBorderKinds) {
                for (const Operation operation : {opening, closing, tophat, blackhat, gradient}) {
                    expectAsBytes(operation, mask, roi, kind, random);
                    ASSERT_FALSE(HasFailure())
                        << mask.width << " x " << mask.height << " on " << roi.width << " x " << roi.height
                        << ", kind " << kind << ", operation " << operation;
                }
            }
        }
    }
}

// A ROI of one row with a mask of one row.
struct OneRowSpec {
    uint8_t spec[400], specL[4096], buffer[8192];
    explicit OneRowSpec(std::vector<uint8_t> mask = {1, 1, 1}, int32_t mode = 0) {
        const int32_t width = int32_t(mask.size());
        EXPECT_EQ(QVL_OK, qvliMorphAdvInit_8u_C1R({1, 1}, mask.data(), {width, 1}, *this, buffer));
        EXPECT_EQ(QVL_OK, qvliMorphInit_L({1, 1}, mask.data(), {width, 1}, QVL_8U, 1, *this));
        // Only the 64-bit spec is given the mode. The 32-bit one stays as its init left it.
        EXPECT_EQ(QVL_OK, qvliMorphSetMode_L(mode, *this));
    }
    // The type of the parameter picks the spec, so tests can pass row itself to either form.
    operator QvlMorphAdvSpec*() { return reinterpret_cast<QvlMorphAdvSpec*>(spec); }
    operator QvlMorphPairSpec*() { return reinterpret_cast<QvlMorphPairSpec*>(specL); }
};

TEST(MorphAdvanced, InPlace) {
    OneRowSpec row;
    // The opening of 5 9 5 1 7 by three elements with replicated edges erodes to 5 5 1 1 1 and
    // dilates that to 5 5 5 1 1. The closing goes through 9 9 9 7 7. The gradient subtracts the
    // erosion from the dilation, in the middle 9 - 1 = 8.
    const struct {
        decltype(&qvliMorphOpenBorder_8u_C1R) function;
        std::array<uint8_t, 5> result;
    } cases[] = {
        {qvliMorphOpenBorder_8u_C1R, {5, 5, 5, 1, 1}},
        {qvliMorphCloseBorder_8u_C1R, {9, 9, 7, 7, 7}},
        {qvliMorphGradientBorder_8u_C1R, {4, 4, 8, 6, 6}},
    };
    for (const auto& c : cases) {
        std::array<uint8_t, 5> p{5, 9, 5, 1, 7};
        EXPECT_EQ(QVL_OK,
                  c.function(p.data(), 5, p.data(), 5, {5, 1}, QVL_BORDER_REPLICATE, 0, row, row.buffer));
        EXPECT_EQ(c.result, p);
    }
    int16_t s[2] = {};
    uint8_t bits = 0;
    // For signed 16-bit pixels and for bits the gradient refuses to work in place, in both forms.
    EXPECT_EQ(QVL_ERR_IN_PLACE, qvliMorphGradientBorder_16s_C1R(s, 4, s, 4, {2, 1}, 1, 0, row, row.buffer));
    EXPECT_EQ(QVL_ERR_IN_PLACE, qvliMorphGradient_16s_C1R_L(s, 4, s, 4, {2, 1}, 1, nullptr, row, row.buffer));
    EXPECT_EQ(QVL_ERR_IN_PLACE,
              qvliMorphGradientBorder_1u_C1R(&bits, 1, 0, &bits, 1, 0, {2, 1}, 1, 0, row, row.buffer));
    EXPECT_EQ(QVL_ERR_IN_PLACE,
              qvliMorphGradient_1u_C1R_L(&bits, 1, 0, &bits, 1, 0, {2, 1}, 1, nullptr, row, row.buffer));
}

constexpr int64_t most = 0x7FFFFFFF;

// The calls with other statuses fail the last of the checks that come before.
template <class T, int channels>
static void expectHatsRefuseInPlace(const auto& family) {
    Random random;
    OneRowSpec row;
    Image<T> image(5, 1, channels);
    const Image<T> before = image.randomise(random, 1, 100);
    T* const p = image.data();
    const int32_t step = image.step();
    const std::conditional_t<channels == 1, T, const T*> value{};
    for (const Operation hat : {tophat, blackhat}) {
        SCOPED_TRACE(testing::Message()
                     << "type " << family.type << " x " << channels << ", operation " << hat);
        const auto border = [&](QvlBorderType code) {
            return family.border[hat](p, step, p, step, image.size(), code, value, row, row.buffer);
        };
        const auto wide = [&](int64_t dstStep) {
            return family.wide[hat](p, step, p, dstStep, image.sizeL(), QVL_BORDER_REPLICATE, nullptr, row,
                                    row.buffer);
        };
        EXPECT_EQ(QVL_ERR_BORDER, border(0));
        EXPECT_EQ(QVL_ERR_IN_PLACE, border(QVL_BORDER_REPLICATE));
        // A destination step beyond 32 bits is reported before the shared image, and either status
        // is accepted for it.
        EXPECT_TRUE(wide(most + 1) == QVL_ERR_STEP || wide(most + 1) == QVL_ERR_SIZE_64);
        EXPECT_EQ(QVL_ERR_IN_PLACE, wide(step));
        // A refused call must leave the pixels as they were.
        expectSamePixels(before, image);
    }
}

TEST(MorphAdvanced, HatsRefuseToWorkInPlace) {
    expectHatsRefuseInPlace<uint8_t, 1>(FAMILY(QVL_8U, 8u_C1R));
    expectHatsRefuseInPlace<uint8_t, 3>(FAMILY(QVL_8U, 8u_C3R));
    expectHatsRefuseInPlace<uint8_t, 4>(FAMILY(QVL_8U, 8u_C4R));
    expectHatsRefuseInPlace<uint16_t, 1>(FAMILY(QVL_16U, 16u_C1R));
    expectHatsRefuseInPlace<int16_t, 1>(FAMILY(QVL_16S, 16s_C1R));
    expectHatsRefuseInPlace<float, 1>(FAMILY(QVL_32F, 32f_C1R));
    expectHatsRefuseInPlace<float, 3>(FAMILY(QVL_32F, 32f_C3R));
    expectHatsRefuseInPlace<float, 4>(FAMILY(QVL_32F, 32f_C4R));

    const auto family = FAMILY(QVL_1U, 1u_C1R);
    OneRowSpec row;
    uint8_t bits = 0x5A;
    for (const Operation hat : {tophat, blackhat}) {
        const auto border = [&](QvlBorderType code) {
            return family.border[hat](&bits, 1, 0, &bits, 1, 0, {8, 1}, code, 0, row, row.buffer);
        };
        const auto wide = [&](int32_t dstBitOffset) {
            return family.wide[hat](&bits, 1, 0, &bits, 1, dstBitOffset, {8, 1}, QVL_BORDER_REPLICATE,
                                    nullptr, row, row.buffer);
        };
        EXPECT_EQ(QVL_ERR_BORDER, border(QVL_BORDER_MIRROR));
        EXPECT_EQ(QVL_ERR_IN_PLACE, border(QVL_BORDER_REPLICATE));
        EXPECT_EQ(QVL_ERR_SIZE, wide(-1));
        EXPECT_EQ(QVL_ERR_IN_PLACE, wide(0));
        EXPECT_EQ(0x5A, bits);
    }
}

// What a call gives for a ROI of one row and steps of the same size.
struct Arguments {
    bool null;
    int64_t step, width;
    QvlBorderType code;
    // False passes a null pointer as border value, which has an effect only in forms that take a
    // pointer.
    bool hasValue = true;
    int32_t bitOffset = 0;
};
// T follows from the export, so one row of a table can be tried on several pixel types. The source
// starts 16 elements into memory, which leaves room for a left side read from memory.
template <class T>
static QvlStatus call(QvlStatus (*function)(const T*, int64_t, T*, int64_t, QvlSizeL, QvlBorderType, const T*,
                                            const QvlMorphPairSpec*, uint8_t*),
                      const Arguments& a) {
    OneRowSpec row;
    T memory[64] = {}, dst[16];
    return function(a.null ? nullptr : memory + 16, a.step, dst, a.step, {a.width, 1}, a.code,
                    a.hasValue ? memory : nullptr, row, row.buffer);
}

TEST(MorphAdvanced, FirstFailureDecidesIn64BitForms) {
    // The same arguments go to exports that check in different orders. In the first row, a null
    // source with too large a width, opening and closing report the pointer (-8) but black hat and
    // gradient the size (-232). In the third, a missing value outranks a width of 0 for 16-bit
    // pixels, but not for the float gradients.
    const struct {
        Arguments arguments;
        // The first four columns are for 16-bit pixels. With step 4 and code 0xC1 the sides in
        // memory add 3 / 2 * 2 = 2 pixels to the first pass, so 3 pixels of 2 bytes need 6 bytes
        // and the operations with two passes fail with -16. The gradient needs only the 2 bytes of
        // its one pixel and succeeds.
        QvlStatus open, close, blackhat, gradient, ofFloats, ofThreeFloats;
    } cases[] = {
        {{true, 0, most, 0}, -8, -8, -232, -232, -232, -232},
        {{true, 0, 0, 0}, -8, -8, -8, -8, -8, -8},
        {{false, 0, 0, 6, false}, -8, -8, -8, -8, -6, -6},
        {{false, 0, 0, 0}, -6, -6, -6, -6, -6, -225},
        {{false, 0, 1, 0}, -16, -16, -16, -16, -16, -225},
        {{false, 0, 1, 1}, -16, -16, -16, -16, -16, -16},
        {{false, 13, 1, 0x70}, -108, -108, -108, -108, -108, -225},
        {{false, 16, 1, 0x70}, -225, -225, -225, -225, -225, -225},
        {{false, 16, 1, 0x1001}, -225, -225, -225, -225, -225, -225},
        {{false, 16, 1, 0xF2}, 0, 0, 0, -225, -225, -225},
        {{false, 16, 1, 0x1F0}, 0, 0, 0, 0, 0, 0},
        {{false, 4, 1, 0xC1}, -16, -16, -16, 0, 0, -16},  // three pixels for the first pass
        {{false, 12 * most + 12, most, 0}, -225, -225, -232, -232, -232, -232},
        {{false, 12 * most + 12, most, 1}, -232, -232, -232, -232, -232, -232},
        {{false, most + 1, 1, 1}, -232, -16, -16, -16, -16, -232},
        {{false, most + 1, 1, 6, false}, -8, -8, -8, -8, -16, -8},
        {{false, 16, 1, 6, false}, -8, -8, -8, -8, -8, -8},
    };
    for (const auto& c : cases) {
        // The index works because c is a reference into cases; a copy would have another address.
        const auto row = &c - cases;
        EXPECT_EQ(c.open, call(qvliMorphOpen_16u_C1R_L, c.arguments)) << row;
        EXPECT_EQ(c.close, call(qvliMorphClose_16u_C1R_L, c.arguments)) << row;
        EXPECT_EQ(c.blackhat, call(qvliMorphBlackhat_16u_C1R_L, c.arguments)) << row;
        EXPECT_EQ(c.gradient, call(qvliMorphGradient_16u_C1R_L, c.arguments)) << row;
        EXPECT_EQ(c.ofFloats, call(qvliMorphGradient_32f_C1R_L, c.arguments)) << row;
        EXPECT_EQ(c.ofThreeFloats, call(qvliMorphGradient_32f_C3R_L, c.arguments)) << row;
    }
}

TEST(MorphAdvanced, FirstFailureDecidesIn32BitForms) {
    // A pixel of three floats takes 12 bytes: a step of 11 is too small (-16), and 13 is no
    // multiple of a float (-108). The opening accepts the first-pass flag in 0x101 and the
    // gradient refuses it. Codes 0xF2 and 0x1F0 fail here, although the 64-bit opening of 16-bit
    // pixels takes them.
    const struct {
        Arguments arguments;
        QvlStatus open, gradient;
    } cases[] = {
        {{true, 0, 0, 0}, -8, -8},
        {{false, 0, 0, 6, false}, -8, -8},
        {{false, 0, 0, 0}, -6, -6},
        {{false, 11, 1, 0}, -16, -16},
        {{false, 13, 1, 0}, -108, -108},
        {{false, 12, 1, 0x70}, -225, -225},
        {{false, 12, 1, 0xF2}, -225, -225},
        {{false, 12, 1, 0x1F0}, -225, -225},
        {{false, 12, 1, 0x1001}, -225, -225},
        {{false, 12, 1, 0x101}, 0, -225},
        {{false, 12, 1, 5}, 0, -225},
        {{false, 12, 1, 0xF0}, 0, 0},
    };
    for (const auto& [a, open, gradient] : cases) {
        OneRowSpec row;
        float memory[64] = {}, dst[16];
        // Not all compilers let a lambda capture a structured binding by name, so a is captured as
        // a new reference.
        const auto status = [&, &a = a](auto function) {
            return function(a.null ? nullptr : memory + 16, a.step, dst, a.step, {int(a.width), 1}, a.code,
                            a.hasValue ? memory : nullptr, row, row.buffer);
        };
        EXPECT_EQ(open, status(qvliMorphOpenBorder_32f_C3R)) << "code " << a.code << ", step " << a.step;
        EXPECT_EQ(gradient, status(qvliMorphGradientBorder_32f_C3R))
            << "code " << a.code << ", step " << a.step;
    }
}

TEST(MorphAdvanced, FirstFailureDecidesForBits) {
    // A step of 8 bytes holds 64 bits. With 0x1F0 the first pass of the 64-bit opening needs two
    // pixels more than the ROI: 62 + 2 fits, 64 + 2 = 66 does not and gives -16. A step of 7 bytes
    // holds 56 bits, one too few for 57.
    const struct {
        Arguments arguments;
        QvlStatus openBorder, closeBorder, gradientBorder, open, tophat, gradient;
    } cases[] = {
        {{true, 0, 0, 0}, -8, -8, -8, -8, -8, -8},
        {{true, 0, most, 0}, -8, -8, -8, -8, -232, -232},
        {{false, 0, 1, 6, false, -1}, -6, -16, -6, -8, -8, -6},
        {{false, 0, 1, 0, true, -1}, -6, -16, -6, -16, -16, -6},
        {{false, 8, 64, 0, true, -1}, -6, -6, -6, -225, -225, -6},
        {{false, 8, 64, 3, true, -1}, -6, -6, -6, -6, -6, -6},
        {{false, 8, 64, 3}, -225, -225, -225, -225, -225, -225},
        {{false, 8, 64, 5}, 0, 0, -225, 0, 0, 0},
        {{false, 8, 62, 0x1F0}, -225, -225, -225, 0, 0, -225},
        {{false, 8, 64, 0x1F0}, -225, -225, -225, -16, -16, -225},  // 66 pixels for the first pass
        {{false, 8, 64, 1}, 0, 0, 0, 0, 0, 0},
        {{false, 7, 57, 1}, -16, -16, -16, -16, -16, -16},
    };
    for (const auto& c : cases) {
        const Arguments& a = c.arguments;
        OneRowSpec row;
        uint8_t memory[64] = {}, dst[16] = {};
        const uint8_t* src = a.null ? nullptr : memory + 16;
        // These forms take the border value itself, so hasValue has no effect, and the row without
        // a value reports the offset or the step instead.
        const auto border = [&](auto function) {
            return function(src, a.step, a.bitOffset, dst, a.step, 0, {int(a.width), 1}, a.code, 0, row,
                            row.buffer);
        };
        const auto wide = [&](auto function) {
            return function(src, a.step, a.bitOffset, dst, a.step, 0, {a.width, 1}, a.code,
                            a.hasValue ? memory : nullptr, row, row.buffer);
        };
        const auto line = &c - cases;
        EXPECT_EQ(c.openBorder, border(qvliMorphOpenBorder_1u_C1R)) << line;
        EXPECT_EQ(c.closeBorder, border(qvliMorphCloseBorder_1u_C1R)) << line;
        EXPECT_EQ(c.gradientBorder, border(qvliMorphGradientBorder_1u_C1R)) << line;
        EXPECT_EQ(c.open, wide(qvliMorphOpen_1u_C1R_L)) << line;
        EXPECT_EQ(c.tophat, wide(qvliMorphTophat_1u_C1R_L)) << line;
        EXPECT_EQ(c.gradient, wide(qvliMorphGradient_1u_C1R_L)) << line;
    }
    // The first pass refuses the border before the second one sees the destination.
    OneRowSpec row;
    uint8_t src = 0, dst = 0;
    EXPECT_EQ(QVL_ERR_BORDER, qvliMorphOpen_1u_C1R_L(&src, 1, 0, &dst, 1, -1, {1, 1}, QVL_BORDER_MIRROR,
                                                     nullptr, row, row.buffer));
}

TEST(MorphAdvanced, ModesAreFour) {
    OneRowSpec row;
    for (const int32_t mode : {-1, 0, 1, 2, 3, 4, 5, 6}) {
        // Valid modes combine the flags 1 and 4, so 2, 3 and 6, which contain 2, are refused, as
        // is -1.
        const bool valid = mode == 0 || mode == 1 || mode == 4 || mode == 5;
        EXPECT_EQ(valid ? QVL_OK : QVL_ERR_MODE, qvliMorphSetMode(mode, row)) << mode;
        EXPECT_EQ(valid ? QVL_OK : QVL_ERR_MODE, qvliMorphSetMode_L(mode, row)) << mode;
    }
    // Mode 2 is wrong too, so the null spec has to be checked first.
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliMorphSetMode(2, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliMorphSetMode_L(2, nullptr));
}

TEST(MorphAdvanced, FirstPassFlagsNameSidesInTheClosingOfBytes) {
    OneRowSpec row;
    const uint8_t src[3] = {9, 5, 5};
    const auto result = [&](auto function) -> int {
        uint8_t dst = 0;
        // Code 0x401 replicates the edges but reads the left side from memory in the first pass.
        // The closing then dilates 9, 5, 5 to 9, and eroding that single pixel leaves 9. The
        // opening erodes the same three to 5. A lambda that returns a value cannot use ASSERT,
        // hence EXPECT.
        EXPECT_EQ(QVL_OK, function(src + 1, 1, &dst, 1, {1, 1}, 0x401, 0, row, row.buffer));
        return dst;
    };
    EXPECT_EQ(9, result(qvliMorphCloseBorder_8u_C1R));
    EXPECT_EQ(5, result(qvliMorphOpenBorder_8u_C1R));
}

TEST(MorphAdvanced, TheTophatOfNaNIsZeroUnlessNegativesAreKept) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    const float src = nan;
    // A mask of one element makes the opening equal to src, and NaN - NaN is NaN. A cut written as
    // d < 0, as in difference(), would let it through, since comparisons with NaN are false, but
    // the default mode must give 0.
    for (const int32_t mode : {QVL_MORPH_DEFAULT, QVL_MORPH_KEEP_NEGATIVE}) {
        OneRowSpec row({1}, mode);
        // Starts at 1, which is neither of the expected results, so a call that writes nothing is
        // noticed.
        float dst = 1;
        ASSERT_EQ(QVL_OK, qvliMorphTophat_32f_C1R_L(&src, 4, &dst, 4, {1, 1}, 1, nullptr, row, row.buffer));
        EXPECT_EQ(mode == QVL_MORPH_KEEP_NEGATIVE, std::isnan(dst));
        EXPECT_TRUE(mode == QVL_MORPH_KEEP_NEGATIVE || dst == 0);
    }
}
