/*
 * Checks the separable filters against a direct two-dimensional correlation computed in double
 * precision. A spec is built first from row and column taps, in memory of exactly the size that
 * the library reports, and is then passed with a work buffer to the filter. The sweep runs this
 * over pixel types, channels, kernels, image sizes and borders, with small whole taps that keep
 * the reference exact. Further tests fix single properties by number: limits of 16-bit sums,
 * filtering in place, signed zeros, denormals, reported sizes and the order of argument checks.
 */
#include <gtest/gtest.h>
#include <xmmintrin.h>

#include <cmath>
#include <limits>
#include <vector>

#include "qvlcv.h"
#include "support/correlate.h"

using namespace qvl::test;

namespace {

// The divisor applies to each of the two passes, so a result is divided by its square.
struct Kernel {
    int width, height, divisor;
};

// A spec of exactly the reported size with small whole taps, so that every sum is exact.
template <class Tap>
struct Spec {
    // The order of the members matters: `size` is computed from the taps in one constructor, and
    // `memory` from `size` in both, so they must be initialised in this sequence.
    std::vector<Tap> row, column;
    QvlSize size;
    int divisor;
    Buffer memory;

    // Draws the taps at random and initialises the spec for them. Float taps have no divisor in
    // their call, so 1 is stored and the reference can divide in the same way for both kinds.
    Spec(Kernel k, int channels, QvlDataType dataType, Random& random)
        : size{k.width, k.height},
          divisor(std::is_same_v<Tap, float> ? 1 : k.divisor),
          memory(bytes(size, channels)) {
        for (int i = 0; i < k.width; ++i) row.push_back(static_cast<Tap>(random(-3, 4)));
        for (int i = 0; i < k.height; ++i) column.push_back(static_cast<Tap>(random(-3, 4)));
        if constexpr (std::is_same_v<Tap, float>) {
            EXPECT_EQ(QVL_OK, qvliFilterSeparableInit_32f(row.data(), column.data(), size, dataType, channels,
                                                          *this));
        } else {
            EXPECT_EQ(QVL_OK, qvliFilterSeparableInit_16s(row.data(), column.data(), size, divisor, 0,
                                                          dataType, channels, *this));
        }
    }
    Spec(std::vector<int16_t> rowTaps, std::vector<int16_t> columnTaps, int d)
        : row(rowTaps),
          column(columnTaps),
          size{int(row.size()), int(column.size())},
          divisor(d),
          memory(bytes(size, 1)) {
        EXPECT_EQ(QVL_OK,
                  qvliFilterSeparableInit_16s(row.data(), column.data(), size, divisor, 0, QVL_8U, 1, *this));
    }
    // Lets a Spec stand wherever the library wants its spec pointer, also inside the constructors,
    // where `memory` already exists when the bodies run.
    operator QvlSeparableSpec*() { return memory; }

    // The type of the taps, not of the pixels. The size queries depend on it.
    static constexpr QvlDataType type = std::is_same_v<Tap, float> ? QVL_32F : QVL_16S;
    static int32_t bytes(QvlSize size, int channels) {
        int32_t n = 0;
        EXPECT_EQ(QVL_OK, qvliFilterSeparableGetSpecSize(size, type, channels, &n));
        return n;
    }
};

// The size of an image for the 32-bit and the _L exports.
struct Roi : QvlSize {
    // The plain exports take the base class, the _L exports this conversion, so one call
    // expression serves both.
    operator QvlSizeL() const { return {width, height}; }
};

// Runs a filter on an image of `size` with every border code and compares with the definition.
template <class Dst, int C, class Tap, class Src, class Filter>
void expectCorrelation(Filter filter, Spec<Tap>& spec, Roi size, const Image<Src>& src, const Src* value) {
    int32_t bytes = 0;
    // The buffer is asked for as if the source were 8u, whatever Src is, so larger pixels have to
    // manage with the same size.
    ASSERT_EQ(QVL_OK, qvliFilterSeparableGetBufferSize(size, spec.size, QVL_8U, spec.type, C, &bytes));
    for (const QvlBorderType code : filterBorders()) {
        // Reflected from a single column, an even kernel reaches beyond the pixels that it may read.
        if (size.width == 1 && spec.size.width % 2 == 0 && (code & 0xCF) == 0x43) continue;
        Buffer buffer(bytes);
        Image<Dst> dst(size.width, size.height, C);
        const auto run = [&](auto borderValue) {
            return filter(src.data(), src.step(), dst.data(), dst.step(), size, code, borderValue, spec,
                          buffer);
        };
        if constexpr (C == 1) {
            ASSERT_EQ(QVL_OK, run(*value));
        } else {
            ASSERT_EQ(QVL_OK, run(value));
        }
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                for (int c = 0; c < C; ++c) {
                    // The weight of a tap in the full kernel is the product of its row and column
                    // taps, so both passes are checked as one.
                    const auto tap = [&](int i, int j) { return double(spec.row[i]) * spec.column[j]; };
                    double expected = correlate(src, x, y, c, spec.size.width, spec.size.height, tap,
                                                {code, double(value[c]), false});
                    // Divides once for each pass, so a divisor of -2 gives 4 and its sign
                    // vanishes. The product is formed in double, since the square of 1 << 20 does
                    // not fit an int.
                    expected /= double(spec.divisor) * spec.divisor;
                    if constexpr (!std::is_same_v<Dst, float>) {
                        using Range = std::numeric_limits<Dst>;
                        // Whole-number results saturate and lose their fraction towards zero: 7 /
                        // 4 gives 1, and -3 / 4 gives 0 even for signed results.
                        expected = std::trunc(std::clamp<double>(expected, Range::min(), Range::max()));
                    }
                    // Float results can be compared for equality because taps and pixels are small
                    // whole numbers. Even 9 x 7 taps reach only 63 x 16 x 40 = 40320, far below
                    // 2^24.
                    ASSERT_EQ(expected, dst.at(x, y, c))
                        << spec.size.width << " + " << spec.size.height << " taps, " << size.width << " x "
                        << size.height << ", border " << code << ", at " << x << ", " << y;
                }
            }
        }
    }
}

template <class Tap, class Src, class Dst, int C, class Filter, class FilterL>
void expectCorrelations(Filter filter, FilterL filterL, QvlDataType dataType) {
    Random random(C);
    const Src value[] = {3, 4, 5, 6};
    // The divisors are powers of two up to sign, so a reciprocal is exact and cannot blur the
    // comparison. Even sizes and long thin kernels test the anchor and the reach across borders.
    for (const Kernel kernel :
         {Kernel{1, 1, 2}, {3, 3, 4}, {5, 5, -2}, {2, 4, 1}, {4, 2, 2}, {1, 9, 4}, {9, 7, 8}}) {
        Spec<Tap> spec(kernel, C, dataType, random);
        for (const Roi size : {Roi{1, 1}, {2, 3}, {5, 2}, {11, 9}, {40, 6}}) {
            Image<Src> src(size.width, size.height, C, 5);
            src.randomise(random, std::is_unsigned_v<Src> ? 0 : -20, 40);
            // One of the two exports is drawn for each size, which covers both without doubling
            // the run.
            if (random(0, 1)) {
                expectCorrelation<Dst, C>(filter, spec, size, src, value);
            } else {
                expectCorrelation<Dst, C>(filterL, spec, size, src, value);
            }
            // A failed ASSERT only leaves the function that contains it, so without this check the
            // sweep would go on and report the same fault many times.
            if (testing::Test::HasFatalFailure()) return;
        }
    }
}

// Pastes the name of a form into its plain and its _L export, which must accept the same
// arguments.
#define EXPECT_CORRELATIONS(form, Tap, Src, Dst, C, type) \
    expectCorrelations<Tap, Src, Dst, C>(qvliFilterSeparable_##form, qvliFilterSeparable_##form##_L, type)

}  // namespace

TEST(Separable, CorrelatesEveryTypeBorderAndKernel) {
    EXPECT_CORRELATIONS(8u_C1R, int16_t, uint8_t, uint8_t, 1, QVL_8U);
    EXPECT_CORRELATIONS(8u_C3R, int16_t, uint8_t, uint8_t, 3, QVL_8U);
    EXPECT_CORRELATIONS(8u_C4R, int16_t, uint8_t, uint8_t, 4, QVL_8U);
    EXPECT_CORRELATIONS(8u16s_C1R, int16_t, uint8_t, int16_t, 1, QVL_8U);
    EXPECT_CORRELATIONS(8u16s_C3R, int16_t, uint8_t, int16_t, 3, QVL_8U);
    EXPECT_CORRELATIONS(8u16s_C4R, int16_t, uint8_t, int16_t, 4, QVL_8U);
    EXPECT_CORRELATIONS(16s_C1R, int16_t, int16_t, int16_t, 1, QVL_16S);
    EXPECT_CORRELATIONS(16s_C3R, int16_t, int16_t, int16_t, 3, QVL_16S);
    EXPECT_CORRELATIONS(16s_C4R, int16_t, int16_t, int16_t, 4, QVL_16S);
    EXPECT_CORRELATIONS(16u_C1R, float, uint16_t, uint16_t, 1, QVL_16U);
    EXPECT_CORRELATIONS(16u_C3R, float, uint16_t, uint16_t, 3, QVL_16U);
    EXPECT_CORRELATIONS(16u_C4R, float, uint16_t, uint16_t, 4, QVL_16U);
    EXPECT_CORRELATIONS(32f_C1R, float, float, float, 1, QVL_32F);
    EXPECT_CORRELATIONS(32f_C3R, float, float, float, 3, QVL_32F);
    EXPECT_CORRELATIONS(32f_C4R, float, float, float, 4, QVL_32F);
}

TEST(Separable, ByteSumsOnBothSidesOfSixteenBits) {
    // With white pixels the sums sit close to a limit: 256 x 255 = 65280 and 257 x 255 = 65535
    // still fit 16 unsigned bits, 258 x 255 = 65790 does not. For signed sums, -128 x 255 = -32640
    // fits and -129 x 255 = -32895 does not.
    Spec<int16_t> specs[] = {
        {{1, 4, 6, 4, 1}, {1, 4, 6, 4, 1}, 16},  // needs all 16 bits
        {{1, 4, 6, 4, 1}, {1, 4, 6, 4, 1}, 1},   // the same, saturated
        {{1}, {128, 129}, 2},
        {{1}, {128, 130}, 2},
        {{-1}, {64, 64}, -2},
        {{-1}, {64, 65}, 2},
        {{127}, {1, 1}, 4},
        {{128}, {1, 1}, 4},
        {{1, 2, 1}, {1, 2, 1}, 1 << 20},
    };
    Random random;
    const uint8_t white = 255;
    const Roi size{45, 6};
    Image<uint8_t> src(size.width, size.height, 1, 5);
    // Values of 254 and 255 keep every sum near its extreme and still differ enough to reveal a
    // misplaced tap. The border value is white for the same reason.
    src.randomise(random, 254, 255);
    for (Spec<int16_t>& spec : specs) {
        expectCorrelation<uint8_t, 1>(qvliFilterSeparable_8u_C1R, spec, size, src, &white);
        expectCorrelation<int16_t, 1>(qvliFilterSeparable_8u16s_C1R, spec, size, src, &white);
    }
}

namespace {

// One call on an 8u image, with taps and a divisor of one's own.
Image<uint8_t> filter8u(const Image<uint8_t>& src, std::vector<int16_t> row, std::vector<int16_t> column,
                        int divisor, QvlBorderType border = QVL_BORDER_REPLICATE) {
    const QvlSize kernel{int(row.size()), int(column.size())};
    int32_t bytes = 0;
    qvliFilterSeparableGetSpecSize(kernel, QVL_16S, 1, &bytes);
    Buffer spec(bytes);
    EXPECT_EQ(QVL_OK,
              qvliFilterSeparableInit_16s(row.data(), column.data(), kernel, divisor, 0, QVL_8U, 1, spec));
    qvliFilterSeparableGetBufferSize(src.size(), kernel, QVL_8U, QVL_16S, 1, &bytes);
    Buffer buffer(bytes);
    // The copy is both source and destination below, so the filter may not read a row again after
    // writing its result there.
    Image<uint8_t> dst = src;  // in place
    EXPECT_EQ(QVL_OK, qvliFilterSeparable_8u_C1R(dst.data(), dst.step(), dst.data(), dst.step(), dst.size(),
                                                 border, 0, spec, buffer));
    return dst;
}

}  // namespace

TEST(Separable, InPlaceAndByTheRoundedReciprocal) {
    Image<uint8_t> src(6, 5);
    src.assign([](int64_t x, int64_t y, int64_t) { return uint8_t(10 * x + y); });
    // Only the first of three column taps counts, so each pixel takes the one above it and the top
    // row repeats itself. At x = 3, row 2 must become 31; reading row 1 after its own result was
    // stored would give 30.
    const Image<uint8_t> up = filter8u(src, {1}, {1, 0, 0}, 1);
    for (int y = 0; y < 5; ++y) EXPECT_EQ(src.at(3, std::max(y - 1, 0)), up.at(3, y));

    src.assign([](int64_t, int64_t, int64_t) { return uint8_t(41); });
    EXPECT_EQ(0, filter8u(src, {1}, {1}, 41).at(0, 0)) << "41 x (1 / 41) lies below 1";

    const uint8_t pixels[] = {255, 255, 255, 218, 250};
    Image<uint8_t> heavy(5, 1);
    heavy.assign([&](int64_t x, int64_t, int64_t) { return pixels[x]; });
    // At x = 2 all five taps meet the five pixels. The first three products add up to 25066755, an
    // odd number above 2^24 that a float cannot hold. The exact quotient by 65536 stays just under
    // 162 and is truncated to 161.
    EXPECT_EQ(161, filter8u(heavy, {32767, 32767, 32767, -32768, -29226}, {1}, 256).at(2, 0))
        << "the exact sum is 162 x 256 x 256 - 1, single precision would round it up on the way";
}

TEST(Separable, SumsStartFromZero) {
    const float tap = 1;
    Buffer spec(200), buffer(1000);
    ASSERT_EQ(QVL_OK, qvliFilterSeparableInit_32f(&tap, &tap, {1, 1}, QVL_32F, 1, spec));
    Image<float> image(21, 1);  // in place, through vectors and single pixels
    // The product of -0.0 and a positive tap is -0.0, but adding it to a sum that starts at +0.0
    // gives +0.0.
    image.assign([](int64_t, int64_t, int64_t) { return -0.0f; });
    ASSERT_EQ(QVL_OK, qvliFilterSeparable_32f_C1R(image.data(), image.step(), image.data(), image.step(),
                                                  image.size(), QVL_BORDER_REPLICATE, 0, spec, buffer));
    // The sign bit is tested directly, since -0.0 and 0.0 compare as equal.
    for (int x = 0; x < 21; ++x) EXPECT_FALSE(std::signbit(image.at(x, 0))) << x;
}

TEST(Separable, DenormalsNeitherTrapNorRaiseTheirFlag) {
    const float tap = 1;
    Buffer spec(200), buffer(1000);
    ASSERT_EQ(QVL_OK, qvliFilterSeparableInit_32f(&tap, &tap, {1, 1}, QVL_32F, 1, spec));
    // Starts with all sticky exception flags cleared. Clearing the denormal mask bit as well
    // enables the trap, so in the second round touching a denormal carelessly would stop the
    // program.
    const unsigned usual = _mm_getcsr() & ~_MM_EXCEPT_MASK, trapping = usual & ~_MM_MASK_DENORM;
    for (const unsigned control : {usual, trapping}) {
        const float src = std::numeric_limits<float>::denorm_min();
        float dst = 0;
        _mm_setcsr(control);
        const QvlStatus status =
            qvliFilterSeparable_32f_C1R(&src, 4, &dst, 4, {1, 1}, QVL_BORDER_REPLICATE, 0, spec, buffer);
        const unsigned after = _mm_getcsr();
        // The usual state has to return before the checks, because comparing the denormal values
        // with the trap enabled would itself raise the exception.
        _mm_setcsr(usual);
        EXPECT_EQ(QVL_OK, status);
        // Equality covers both halves: no sticky flag was set, and the caller's masks and modes
        // came back unchanged.
        EXPECT_EQ(control, after);
        // The smallest denormal must come through as it is, not flushed to zero.
        EXPECT_EQ(src, dst);
    }
}

TEST(Separable, ReportsTheSizesThatItNeeds) {
    int32_t size = 0;
    int64_t sizeL = 0;
    EXPECT_EQ(QVL_OK, qvliFilterSeparableGetSpecSize({3, 5}, QVL_16S, 1, &size));
    EXPECT_EQ(143, size);
    EXPECT_EQ(QVL_OK, qvliFilterSeparableGetSpecSize_L({3, 5}, QVL_32F, 1, &size));
    // The 3 + 5 taps take two bytes more each as floats, which accounts for the 16 bytes over the
    // size above.
    EXPECT_EQ(159, size);
    EXPECT_EQ(QVL_OK, qvliFilterSeparableGetBufferSize({100, 50}, {5, 3}, QVL_8U, QVL_16S, 1, &size));
    EXPECT_EQ(1376, size);
    EXPECT_EQ(QVL_OK, qvliFilterSeparableGetBufferSize_L({100, 50}, {5, 3}, QVL_32F, QVL_32F, 3, &sizeL));
    EXPECT_EQ(4072, sizeL);

    size = 7;
    EXPECT_EQ(QVL_ERR_SIZE,
              qvliFilterSeparableGetBufferSize({1 << 30, 1}, {1, 3}, QVL_8U, QVL_16S, 1, &size));
    // Both extents are positive, but their float taps alone need more bytes than a 32-bit size can
    // express.
    EXPECT_EQ(QVL_ERR_SIZE, qvliFilterSeparableGetSpecSize({1 << 30, 1 << 30}, QVL_32F, 1, &size));
    EXPECT_EQ(7, size) << "a size that does not fit is not written";
    // With an empty size and a null result at once, the status shows the order: the plain queries
    // look at the pointer first, the _L queries at the size.
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFilterSeparableGetSpecSize({0, 1}, QVL_16S, 1, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliFilterSeparableGetSpecSize_L({0, 1}, QVL_16S, 1, nullptr))
        << "the other order";
    EXPECT_EQ(QVL_ERR_NULL_PTR,
              qvliFilterSeparableGetBufferSize({0, 1}, {1, 1}, QVL_8U, QVL_16S, 1, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliFilterSeparableGetBufferSize_L({0, 1}, {1, 1}, QVL_8U, QVL_16S, 1, nullptr));
    // Two channels are invalid here as well, so the data type is checked before the channels.
    EXPECT_EQ(QVL_ERR_DATA_TYPE, qvliFilterSeparableGetSpecSize({1, 1}, QVL_16U, 2, &size));
    EXPECT_EQ(QVL_ERR_CHANNELS, qvliFilterSeparableGetSpecSize({1, 1}, QVL_16S, 2, &size));
}

TEST(Separable, FirstFailureDecides) {
    const int16_t taps[] = {1, 2, 1};
    const float floats[] = {1, 2, 1};
    Buffer spec(200), floatSpec(200), buffer(1000);
    // Three faults at once, of which one is mended in each following call: data type first, then
    // channels, then divisor.
    EXPECT_EQ(QVL_ERR_DATA_TYPE, qvliFilterSeparableInit_16s(taps, taps, {3, 3}, 0, 0, QVL_32F, 2, spec));
    EXPECT_EQ(QVL_ERR_CHANNELS, qvliFilterSeparableInit_16s(taps, taps, {3, 3}, 0, 0, QVL_8U, 2, spec));
    EXPECT_EQ(QVL_ERR_DIVISOR, qvliFilterSeparableInit_16s_L(taps, taps, {3, 3}, 0, 0, QVL_8U, 3, spec));
    // This spec matches the 16s three-channel filter called below. The float spec is valid in
    // itself but made for 8u and one channel, so that filter must reject it.
    ASSERT_EQ(QVL_OK, qvliFilterSeparableInit_16s(taps, taps, {3, 3}, 4, 0, QVL_16S, 3, spec));
    ASSERT_EQ(QVL_OK, qvliFilterSeparableInit_32f_L(floats, floats, {3, 3}, QVL_8U, 1, floatSpec));

    int16_t p[64] = {};
    const int16_t value[3] = {};
    // Each row removes an earlier fault and leaves later ones in place. Three pixels of three
    // 16-bit channels take 18 bytes, so a step of 17 is too short, and 19 is long enough but odd.
    // The float spec paired with a bad border shows that the border is judged before the spec. The
    // huge image must be refused before any pixel is read, as `p` holds just 64 elements.
    const struct {
        int16_t* dst;
        const int16_t* value;
        int srcStep, dstStep;
        QvlSize roi;
        QvlBorderType border;
        QvlSeparableSpec* spec;
        QvlStatus status;
    } cases[] = {
        {nullptr, nullptr, 0, 0, {0, 1}, 0, spec, QVL_ERR_NULL_PTR},
        {p, nullptr, 0, 0, {0, 1}, 0, spec, QVL_ERR_SIZE},
        {p, nullptr, 0, 0, {3, 1}, 0, spec, QVL_ERR_NULL_PTR},  // the border value, wanted for every border
        {p, value, 19, 17, {3, 1}, 0, spec, QVL_ERR_STEP},
        {p, value, 19, 18, {3, 1}, 0, spec, QVL_ERR_STEP_ALIGN},
        {p, value, 18, 18, {3, 1}, 0x10, floatSpec, QVL_ERR_BORDER},
        {p, value, 18, 18, {3, 1}, 0x101, spec, QVL_ERR_BORDER},
        {p, value, 18, 18, {3, 1}, 5, spec, QVL_ERR_BORDER},
        {p, value, 18, 18, {3, 1}, 1, floatSpec, QVL_ERR_BAD_SPEC},
        {p, value, 600000000, 600000000, {100000000, 1}, 1, spec, QVL_ERR_SIZE},  // as the size query
        {p, value, 18, 18, {3, 1}, 1, spec, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliFilterSeparable_16s_C3R(p, c.srcStep, c.dst, c.dstStep, c.roi, c.border,
                                                        c.value, c.spec, buffer));
    }
}
