/*
 * Checks the watershed that sweeps over the rows until nothing changes, for 8-bit and float
 * sources and all four norms. Fixed pictures pin down the labels with and without lines, and
 * random images are compared with PlainByteFlood and PlainFloatFlood, which do the same work in
 * the simplest way. The remaining tests cover lines between touching seeds, float values such as
 * NaN and infinity, and a row long enough for distances to outgrow one level. Markers are turned
 * into labels in place throughout, so each comparison starts from a copy.
 */
#include "markers.h"
#include "plain_byte_flood.h"
#include "plain_float_flood.h"

using namespace qvl::test;

struct Expected {
    const char *labels, *lines4, *lines8;  // for norms 0 to 3
};

template <class Source, class Label>
static void expectAll(const char* source, const char* markers, const Expected (&expected)[4]) {
    for (int norm = 0; norm < 4; ++norm) {
        const auto labels = [&](int lines) {
            return watershed<Source, Label>(source, markers, norm, QVL_WATERSHED_RASTER | lines);
        };
        EXPECT_EQ(expected[norm].labels, labels(0)) << "norm " << norm;
        EXPECT_EQ(expected[norm].lines4, labels(QVL_WATERSHED_LINES_4)) << "norm " << norm;
        EXPECT_EQ(expected[norm].lines8, labels(QVL_WATERSHED_LINES_8)) << "norm " << norm;
        // With both line flags set, float sources give the result for eight neighbours and 8-bit
        // sources the one for four.
        const bool follows8 = std::is_same_v<Source, float>;
        EXPECT_EQ(follows8 ? expected[norm].lines8 : expected[norm].lines4,
                  labels(QVL_WATERSHED_LINES_4 | QVL_WATERSHED_LINES_8));
    }
}

// Results that depend on the order of visits, on ties and on which neighbours the first pixel of a row reads.
TEST(WatershedRaster, EveryNormOn8Bit) {
    // Only the levels 0 to 2 occur, so large parts are flat and the distances of each norm decide
    // who gets a pixel.
    const char* source = "1112110 / 0202110 / 1002111 / 0000101 / 1100001 / 1111101";
    const char* markers = "0000020 / 0000000 / 0000403 / 0000000 / 0000000 / 0001000";
    const Expected expected[4] = {
        {"4442222 / 1442222 / 1142443 / 1144443 / 1111144 / 1111111",
         "444L222 / LL4LL2L / 1L4L4L3 / 11L444L / 111LL44 / 11111LL",
         "444L222 / LL4LLL2 / 1L4L4L3 / 1LL44LL / 11LLLL4 / 11111L1"},
        {"4442222 / 4444423 / 4444443 / 4444443 / 1111443 / 1111111",
         "444L222 / 4444L2L / 44444L3 / LLLL4L3 / 1111LL3 / 111111L",
         "444L222 / 444LLLL / 44444L3 / LLLL4L3 / 111LLL3 / 11111L1"},
        {"4442222 / 1442423 / 1144443 / 1144443 / 1111143 / 1111111",
         "L44L222 / 1L4LL2L / 1L444L3 / 1LLL4L3 / 1111LL3 / 111111L",
         "L44L222 / LL4LLLL / 1L444L3 / 1LLL4L3 / 111LLL3 / 11111L1"},
        {"4442222 / 4444423 / 4444443 / 4444443 / 1111143 / 1111111",
         "444L222 / 4444L2L / 44444L3 / LLLL4L3 / 1111LL3 / 111111L",
         "444L222 / 444LLLL / 44444L3 / LLLL4L3 / 111LLL3 / 11111L1"},
    };
    // One table serves both label types, because L stands for 255 in the first and 65535 in the
    // second.
    expectAll<uint8_t, uint8_t>(source, markers, expected);
    expectAll<uint8_t, uint16_t>(source, markers, expected);
}

TEST(WatershedRaster, EveryNormOnFloat) {
    const Expected expected[4] = {
        {"4444443 / 4444443 / 4444443 / 4421433 / 2221133 / 1111133",
         "444444L / 44444L3 / 44LL4L3 / 4LL1L33 / LLL1L33 / 11111L3",
         "444444L / 44444LL / 44LLLL3 / LLL1L33 / LLL1L33 / 1111LL3"},
        {"4444443 / 4444443 / 2224443 / 2221433 / 2221133 / 2221133",
         "444444L / 4LL44L3 / L22L4L3 / 22L1L33 / 22L1L33 / 22L1L33",
         "44444LL / 4LL44L3 / LLLLLL3 / 22L1L33 / 22L1L33 / 22L1L33"},
        {"4444443 / 4144443 / 1114443 / 1121333 / 1221133 / 1111133",
         "444444L / 4LL44L3 / L11L4L3 / 1LL1L33 / 1LL1L33 / 11111L3",
         "44444LL / 4LL44L3 / LLLLLL3 / 1LL1L33 / 1LL1L33 / 1111LL3"},
        {"4444443 / 4444443 / 1111433 / 2221333 / 2221133 / 1111333",
         "444444L / 44L44L3 / LLLL4L3 / 22L1L33 / 22L1L33 / LL1L333",
         "44444LL / 4LL44L3 / LLLLLL3 / 22L1L33 / 22L1L33 / LLLLL33"},
    };
    // Float sources run with 16-bit labels only, the one pairing that grow offers for them.
    expectAll<float, uint16_t>("1110202 / 1221010 / 2211110 / 0210100 / 2220102 / 0102111",
                               "0000000 / 0000400 / 0000003 / 0020000 / 0001000 / 0000000", expected);
}

TEST(WatershedRaster, Random8BitImages) {
    Random random;
    for (int i = 0; i < 1000; ++i) {
        // Every fifth image uses the full range of bytes, the others at most seven values, which
        // makes ties common. As 5 and 4 share no factor, the full range meets all four norms.
        const int64_t highest = i % 5 == 0 ? 255 : random(1, 6), density = random(5, 100);
        // The plain flood needs a width of two or more, so narrower images are left out here.
        Image<uint8_t> src(random(2, 40), random(1, 16));
        Image<uint8_t> marker(src.width(), src.height());
        src.randomise(random, 0, highest);
        marker.assign([&](int64_t, int64_t, int64_t) { return random(0, density) ? 0 : random(1, 9); });
        // Both floods write into their markers, so the copy has to be made before either runs.
        Image<uint8_t> expected = marker;
        PlainByteFlood(src, expected, i % 4).run();
        ASSERT_EQ(QVL_OK, grow(src, marker, i % 4, QVL_WATERSHED_RASTER));
        ASSERT_EQ(text(expected), text(marker)) << "image " << i;
    }
}

// The visits that the library leaves out would change nothing, also between the two zeros.
TEST(WatershedRaster, RandomFloatImages) {
    Random random;
    for (int i = 0; i < 1000; ++i) {
        const float values[] = {-0.0f, 0, 1, -1.5f, 2, -3, 1e30f};
        // The range first to last picks a stretch of the values. From 0 to 1 it holds just the two
        // zeros, which compare equal but are separate levels to the plain flood; starting at 1
        // leaves minus zero out.
        const int64_t first = random(0, 1), last = random(1, 6), density = random(5, 100);
        Image<float> src(random(2, 40), random(1, 16));
        Image<uint16_t> marker(src.width(), src.height());
        src.assign([&](int64_t, int64_t, int64_t) { return values[random(first, last)]; });
        marker.assign([&](int64_t, int64_t, int64_t) { return random(0, density) ? 0 : random(1, 9); });
        Image<uint16_t> expected = marker;
        PlainFloatFlood(src, expected, i % 4).run();
        ASSERT_EQ(QVL_OK, grow(src, marker, i % 4, QVL_WATERSHED_RASTER));
        ASSERT_EQ(text(expected), text(marker)) << "image " << i;
    }
}

// Every pixel is a seed, so nothing grows and the pictures show the lines alone. For 533 with
// seeds 123, the first pixel is higher than the second and becomes L; the second and third are
// equal, so the later one does.
TEST(WatershedRaster, Lines) {
    const struct {
        const char *source, *seeds, *lines4, *lines8;
    } cases[] = {
        {"00", "12", "1L", "1L"},  // the later one, unless the first is higher
        {"533", "123", "L2L", "L2L"},
        {"353", "123", "1L3", "1L3"},
        {"0 / 0", "1 / 2", "1 / L", "1 / L"},
        {"000 / 000", "111 / 222", "111 / LLL", "111 / LLL"},
        {"50 / 90", "11 / 12", "11 / LL", "L1 / L2"},
    };
    for (const auto& c : cases) {
        // Both instances have the same signature and can share one loop, although their sources
        // and labels differ in type.
        for (const auto run : {watershed<uint8_t, uint8_t>, watershed<float, uint16_t>}) {
            EXPECT_EQ(c.lines4,
                      run(c.source, c.seeds, QVL_NORM_L1, QVL_WATERSHED_RASTER | QVL_WATERSHED_LINES_4))
                << &c - cases;
            EXPECT_EQ(c.lines8,
                      run(c.source, c.seeds, QVL_NORM_L1, QVL_WATERSHED_RASTER | QVL_WATERSHED_LINES_8))
                << &c - cases;
        }
    }
}

// Depth and height images mark missing data with such values. They must cause neither an endless loop nor a
// hole.
TEST(WatershedRaster, ValuesThatAreNoLevels) {
    // The only marker lies on the NaN, so its label has to spread from a pixel whose value fails
    // every ordered comparison.
    EXPECT_EQ("1 / 1 / 1",
              (watershed<float, uint16_t>("2 / 2 / N", "0 / 0 / 1", QVL_NORM_L1, QVL_WATERSHED_RASTER)));
    Random random;
    for (int i = 0; i < 2000; ++i) {
        const float values[] = {0,         1,          2,   -0.0f,
                                HUGE_VALF, -HUGE_VALF, NAN, std::numeric_limits<float>::max()};
        // No plain flood runs here, so images one pixel wide can take part.
        Image<float> src(random(1, 8), random(1, 8));
        Image<uint16_t> marker(src.width(), src.height());
        src.assign([&](int64_t, int64_t, int64_t) { return values[random(0, 7)]; });
        marker.assign([&](int64_t, int64_t, int64_t) { return random(0, 5) ? 0 : random(1, 9); });
        // At least one marker is needed, or an image without any would rightly stay full of zeros.
        marker.at(0, 0) = 1;
        ASSERT_EQ(QVL_OK, grow(src, marker, i % 4, QVL_WATERSHED_RASTER));
        // Which label a pixel gets is left open; the test asks only that none stays 0.
        ASSERT_EQ(std::string::npos, text(marker).find('0')) << "image " << i << ": " << text(marker);
    }
}

// Distances on one level end before the next level begins.
TEST(WatershedRaster, LongPlateau) {
    // In the key of PlainByteFlood a level is 2 to the power of 23, or 8,388,608, and a straight
    // Euclidean step is 64, so 131072 steps fill one level. This row is longer than that.
    Image<uint8_t> src(140000, 1), marker(140000, 1);
    src.assign([](int64_t x, int64_t, int64_t) { return x == 139999 ? 1 : 0; });
    marker.assign([](int64_t x, int64_t, int64_t) { return x == 0 ? 1 : x == 139999 ? 2 : 0; });
    ASSERT_EQ(QVL_OK, grow(src, marker, QVL_WATERSHED_NORM_EUCLIDEAN, QVL_WATERSHED_RASTER));
    // This pixel lies 139998 x 64 = 8,959,872 from the first marker, more than a whole level,
    // while marker 2 is next to it but one level higher. The lower level must still win.
    EXPECT_EQ(1, marker.at(139998, 0));

    // At the highest level the same distance would give a key of 255 x 8,388,608 + 139999 x 64 =
    // 2,148,054,976, above both the int32_t range and the unreached key of the plain flood. The
    // label must still arrive at the far end.
    src.assign([](int64_t, int64_t, int64_t) { return 255; });
    marker.assign([](int64_t x, int64_t, int64_t) { return x == 0; });
    ASSERT_EQ(QVL_OK, grow(src, marker, QVL_WATERSHED_NORM_EUCLIDEAN, QVL_WATERSHED_RASTER));
    EXPECT_EQ(1, marker.at(139999, 0));
}
