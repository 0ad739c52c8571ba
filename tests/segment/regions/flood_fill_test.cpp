/*
 * Checks every flood fill form against a region grown from the definition of its rule. Fill hides
 * the differing signatures behind one call, and expectFill runs it on a copy, then compares the
 * pixels and the reported area, value and rectangle. Random images, awkward shapes and special
 * floats all go through that wrapper; only the random images and shapes also go through
 * expectFill. The remaining tests call the library directly, to fix the order of errors and the
 * buffer sizes.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <limits>

#include "qvlcv.h"
#include "support/image.h"
#include "support/region.h"

using namespace qvl::test;

// One value per channel. Forms with one channel read only the first entry.
template <class T>
using Triple = std::array<T, 3>;

// One way to call all forms.
template <class T>
struct Fill {
    // The constructors are not explicit, so a library function can be passed wherever a Fill is
    // expected. Its signature picks the constructor, which also settles the channel count: values
    // passed as T mean one channel, as pointers three.
    int channels;
    std::function<QvlStatus(Image<T>&, QvlPoint seed, Triple<T> newVal, Triple<T> minDelta,
                            Triple<T> maxDelta, QvlConnectedComp*, uint8_t* buffer)>
        call;

    // Plain forms have no tolerances, so the lambda drops minDelta and maxDelta. They must then
    // not matter to the expected result either, and expectFill ignores them for this rule.
    Fill(QvlStatus (*f)(T*, int32_t, QvlSize, QvlPoint, T, QvlConnectedComp*, uint8_t*))
        : channels(1), call([f](auto& i, auto seed, auto v, auto, auto, auto* region, uint8_t* buffer) {
              return f(i.data(), i.step(), i.size(), seed, v[0], region, buffer);
          }) {}
    Fill(QvlStatus (*f)(T*, int32_t, QvlSize, QvlPoint, const T*, QvlConnectedComp*, uint8_t*))
        : channels(3), call([f](auto& i, auto seed, auto v, auto, auto, auto* region, uint8_t* buffer) {
              return f(i.data(), i.step(), i.size(), seed, v.data(), region, buffer);
          }) {}
    Fill(QvlStatus (*f)(T*, int32_t, QvlSize, QvlPoint, T, T, T, QvlConnectedComp*, uint8_t*))
        : channels(1),
          call([f](auto& i, auto seed, auto v, auto low, auto high, auto* region, uint8_t* buffer) {
              return f(i.data(), i.step(), i.size(), seed, v[0], low[0], high[0], region, buffer);
          }) {}
    // The pointers handed on point into the lambda's own copies of the triples, which live until
    // the library call returns.
    Fill(QvlStatus (*f)(T*, int32_t, QvlSize, QvlPoint, const T*, const T*, const T*, QvlConnectedComp*,
                        uint8_t*))
        : channels(3),
          call([f](auto& i, auto seed, auto v, auto low, auto high, auto* region, uint8_t* buffer) {
              return f(i.data(), i.step(), i.size(), seed, v.data(), low.data(), high.data(), region, buffer);
          }) {}
};

// plain joins pixels equal to the seed, range those within the tolerances around the seed, and
// gradient those within the tolerances around the neighbour they are reached from.
enum Rule { plain, range, gradient };

static int32_t bufferSize(Rule rule, QvlSize size) {
    int32_t bytes = 0;
    // The gradient forms have a size function of their own, which asks for more: 89 bytes against
    // 38 for a single pixel.
    EXPECT_EQ(QVL_OK, (rule == gradient ? qvliFloodFillGetSize_Grad : qvliFloodFillGetSize)(size, &bytes));
    return bytes;
}

// Fills an image from the seed and compares pixels and record with the definition.
template <class T>
void expectFill(const Fill<T>& fill, Rule rule, int neighbours, const Image<T>& before, QvlPoint seed,
                Triple<T> newVal, Triple<T> minDelta, Triple<T> maxDelta) {
    const int channels = fill.channels;
    const auto region = regionOf(seed, before.size(), neighbours, [&](QvlPoint p, QvlPoint q) {
        // Except for gradient, the comparison is with the seed, however far the region has grown.
        // With values 1, 2, 3 and tolerances of 1, range stops after 2 while gradient reaches 3.
        if (rule != gradient) p = seed;
        for (int c = 0; c < channels; ++c) {
            // In double the difference of two 32-bit integers is exact, where int32_t itself could
            // overflow.
            const double difference = double(before.at(q.x, q.y, c)) - double(before.at(p.x, p.y, c));
            if (rule == plain && difference != 0) return false;
            // Written as a negated "inside", so that a NaN difference fails both comparisons and
            // keeps the pixel out. Testing for "outside" instead would let NaN in.
            if (rule != plain && !(difference >= -double(minDelta[c]) && difference <= maxDelta[c]))
                return false;
        }
        return true;
    });

    Image<T> image = before, expected = before;
    Buffer buffer(bufferSize(rule, before.size()));
    // The area starts at -1, a value no fill can report, so a record that was left alone can be
    // told from one that was written.
    QvlConnectedComp record{-1, {}, {}};
    ASSERT_EQ(QVL_OK, fill.call(image, seed, newVal, minDelta, maxDelta, &record, buffer));

    // The box starts at the seed and takes in each pixel of the region. Its edges are inclusive,
    // hence the + 1 when width and height are compared.
    int32_t left = seed.x, right = seed.x, top = seed.y, bottom = seed.y;
    for (const QvlPoint p : region) {
        for (int c = 0; c < channels; ++c) expected.at(p.x, p.y, c) = newVal[c];
        left = std::min(left, p.x), right = std::max(right, p.x);
        top = std::min(top, p.y), bottom = std::max(bottom, p.y);
    }
    // Range and gradient forms report a region even when the seed has the new value already. A
    // plain fill then does nothing and leaves the record alone. In three channels one differing
    // channel is enough for a change.
    bool changes = rule != plain;
    for (int c = 0; c < channels; ++c) changes |= before.at(seed.x, seed.y, c) != newVal[c];
    ASSERT_EQ(changes ? double(region.size()) : -1, record.area)
        << before.width() << " x " << before.height();
    if (changes) {
        // Entries of the record's value beyond the image's channels have to be 0.
        for (int c = 0; c < 3; ++c) ASSERT_EQ(c < channels ? newVal[c] : 0, record.value[c]);
        ASSERT_EQ(left, record.rect.x);
        ASSERT_EQ(top, record.rect.y);
        ASSERT_EQ(right - left + 1, record.rect.width);
        ASSERT_EQ(bottom - top + 1, record.rect.height);
    }
    for (int y = 0; y < before.height(); ++y) {
        for (int x = 0; x < before.width() * channels; ++x) {
            // x counts single values along the row and is passed as the channel of pixel 0, which
            // relies on channels lying next to each other: with three channels, x = 7 is channel 1
            // of pixel 2.
            ASSERT_EQ(expected.at(0, y, x), image.at(0, y, x))
                << before.width() << " x " << before.height() << " at " << x << ", " << y;
        }
    }
}

template <class T>
void expectRandomFills(const Fill<T>& fill, Rule rule, int neighbours) {
    // Few values, at both ends of the type; the new value is often one of them.
    const T top = std::is_same_v<T, float> ? T(1000) : std::numeric_limits<T>::max();
    // For integer types top is the largest value, so seed plus tolerance passes the end of the
    // type and a sum that wraps would show up as a wrong region.
    const T values[] = {0, 1, 2, T(top - 1), top}, deltas[] = {0, 1, 2, top};
    Random random;
    // any returns a function that draws a fresh value on every call, and triple calls it three
    // times, so the channels differ independently.
    const auto any = [&](const auto& from) { return [&] { return from[random(0, std::size(from) - 1)]; }; };
    const auto triple = [](auto one) { return Triple<T>{one(), one(), one()}; };
    for (int width = 1; width <= 50; ++width) {
        for (const int height : {1, 2, 9}) {
            Image<T> image(width, height, fill.channels);
            // With 0 every pixel is drawn from values; with 12 about 12 in 13 are set to 1
            // outright, which gives long runs.
            const int mostly = static_cast<int>(random(0, 12));  // runs of every length
            image.assign([&](int64_t, int64_t, int64_t) { return random(0, mostly) ? T(1) : any(values)(); });
            const QvlPoint seed{static_cast<int32_t>(random(0, width - 1)),
                                static_cast<int32_t>(random(0, height - 1))};
            expectFill(fill, rule, neighbours, image, seed, triple(any(values)), triple(any(deltas)),
                       triple(any(deltas)));
            // A failed ASSERT only leaves expectFill, so without this line the loops would go on
            // and repeat the failure for other sizes.
            if (testing::Test::HasFatalFailure()) return;
        }
    }
}

// C1 and C3 are separate because the signatures differ with the channel count. T can't be deduced
// through the conversion to Fill, so it is named in each call.
template <class T, class C1, class C3>
void expectFamily(Rule rule, C1 four1, C1 eight1, C3 four3, C3 eight3) {
    expectRandomFills<T>(four1, rule, 4);
    expectRandomFills<T>(eight1, rule, 8);
    expectRandomFills<T>(four3, rule, 4);
    expectRandomFills<T>(eight3, rule, 8);
}

TEST(FloodFill, Plain) {
    expectFamily<uint8_t>(plain, qvliFloodFill_4Con_8u_C1IR, qvliFloodFill_8Con_8u_C1IR,
                          qvliFloodFill_4Con_8u_C3IR, qvliFloodFill_8Con_8u_C3IR);
    expectFamily<uint16_t>(plain, qvliFloodFill_4Con_16u_C1IR, qvliFloodFill_8Con_16u_C1IR,
                           qvliFloodFill_4Con_16u_C3IR, qvliFloodFill_8Con_16u_C3IR);
    expectFamily<float>(plain, qvliFloodFill_4Con_32f_C1IR, qvliFloodFill_8Con_32f_C1IR,
                        qvliFloodFill_4Con_32f_C3IR, qvliFloodFill_8Con_32f_C3IR);
    // The 32s forms tested here have one channel only, so they do not fit expectFamily.
    expectRandomFills<int32_t>(qvliFloodFill_4Con_32s_C1IR, plain, 4);
    expectRandomFills<int32_t>(qvliFloodFill_8Con_32s_C1IR, plain, 8);
}

TEST(FloodFill, Range) {
    expectFamily<uint8_t>(range, qvliFloodFill_Range4Con_8u_C1IR, qvliFloodFill_Range8Con_8u_C1IR,
                          qvliFloodFill_Range4Con_8u_C3IR, qvliFloodFill_Range8Con_8u_C3IR);
    expectFamily<uint16_t>(range, qvliFloodFill_Range4Con_16u_C1IR, qvliFloodFill_Range8Con_16u_C1IR,
                           qvliFloodFill_Range4Con_16u_C3IR, qvliFloodFill_Range8Con_16u_C3IR);
    expectFamily<float>(range, qvliFloodFill_Range4Con_32f_C1IR, qvliFloodFill_Range8Con_32f_C1IR,
                        qvliFloodFill_Range4Con_32f_C3IR, qvliFloodFill_Range8Con_32f_C3IR);
}

TEST(FloodFill, Gradient) {
    expectFamily<uint8_t>(gradient, qvliFloodFill_Grad4Con_8u_C1IR, qvliFloodFill_Grad8Con_8u_C1IR,
                          qvliFloodFill_Grad4Con_8u_C3IR, qvliFloodFill_Grad8Con_8u_C3IR);
    expectFamily<uint16_t>(gradient, qvliFloodFill_Grad4Con_16u_C1IR, qvliFloodFill_Grad8Con_16u_C1IR,
                           qvliFloodFill_Grad4Con_16u_C3IR, qvliFloodFill_Grad8Con_16u_C3IR);
    expectFamily<float>(gradient, qvliFloodFill_Grad4Con_32f_C1IR, qvliFloodFill_Grad8Con_32f_C1IR,
                        qvliFloodFill_Grad4Con_32f_C3IR, qvliFloodFill_Grad8Con_32f_C3IR);
}

// Shapes of which many runs wait at the same time, in a buffer of exactly the reported size.
TEST(FloodFill, BufferHoldsEveryShape) {
    // In the checkerboard each pixel is alone with 4 neighbours but joined through corners with 8.
    // The comb's teeth hang from row 0 and the grids add cross bars. In the last shape even rows
    // are full, and odd rows hold x = 2 and, for y = 1, 5, 9, also x = 0; the 1000 is beyond every
    // width used, so y = 3 gets no such pixel.
    bool (*const shapes[])(int64_t x, int64_t y) = {
        [](int64_t x, int64_t y) { return (x + y) % 2 == 0; },          // checkerboard
        [](int64_t x, int64_t y) { return x % 2 == 0 || y == 0; },      // comb
        [](int64_t x, int64_t y) { return x % 2 == 0 || y % 3 == 0; },  // grids
        [](int64_t x, int64_t y) { return x % 2 == 0 || y % 4 == 0; },  //
        [](int64_t x, int64_t y) { return x % 2 == 0 ? y != 0 : y % 2 == 0; },
        [](int64_t x, int64_t y) { return y % 2 == 0 || x == y / 2 % 2 * 1000 || x == 2; },
    };
    for (const auto& shape : shapes) {
        for (const int width : {1, 2, 3, 5, 8, 33}) {
            for (const int height : {3, 40}) {
                Image<uint8_t> image(width, height);
                image.assign([&](int64_t x, int64_t y, int64_t) { return shape(x, y) ? 1 : 9; });
                // Either seed may fall on the shape or on its background of 9, so both are filled.
                for (const QvlPoint seed : {QvlPoint{0, 0}, QvlPoint{width / 2, height / 2}}) {
                    expectFill<uint8_t>(qvliFloodFill_4Con_8u_C1IR, plain, 4, image, seed, {5}, {}, {});
                    expectFill<uint8_t>(qvliFloodFill_8Con_8u_C1IR, plain, 8, image, seed, {5}, {}, {});
                    // The new value 1 is what the shape holds already, so a filled pixel looks the
                    // same as an unfilled one and the fill can't tell by the image where it has
                    // been. The band 0 to 2 keeps the background out.
                    expectFill<uint8_t>(qvliFloodFill_Range4Con_8u_C1IR, range, 4, image, seed, {1}, {1},
                                        {1});
                    expectFill<uint8_t>(qvliFloodFill_Range8Con_8u_C1IR, range, 8, image, seed, {1}, {1},
                                        {1});
                    expectFill<uint8_t>(qvliFloodFill_Grad8Con_8u_C1IR, gradient, 8, image, seed, {1}, {1},
                                        {1});
                }
            }
        }
    }
}

TEST(FloodFill, SpecialFloats) {
    const float nan = NAN, inf = INFINITY;
    // The seed is filled even where its own band leaves it out: seed 10 with tolerances -1 and 5
    // accepts 11 to 15, so 12 joins, the last 10 does not, and the area is 2. With -1 and -1
    // nothing can join, and the seed alone is filled.
    const struct {
        const char* what;
        Fill<float> fill;
        float newVal, minDelta, maxDelta;
        Triple<float> row;  // the seed is the first pixel
        double area;        // -1: nothing happens
    } cases[] = {
        {"zeros are equal", qvliFloodFill_4Con_32f_C1IR, 1, 0, 0, {0.0f, -0.0f, 0.0f}, 3},
        {"zero holds zero already", qvliFloodFill_4Con_32f_C1IR, -0.0f, 0, 0, {0, 0, 0}, -1},
        {"NaN as the new value", qvliFloodFill_4Con_32f_C1IR, nan, 0, 0, {0, 0, 0}, -1},
        {"NaN as the seed", qvliFloodFill_4Con_32f_C1IR, 1, 0, 0, {nan, nan, 0}, -1},
        {"an empty band", qvliFloodFill_Range4Con_32f_C1IR, 1, -1, -1, {0, 0, 0}, 1},
        {"a band without the seed", qvliFloodFill_Range4Con_32f_C1IR, 0, -1, 5, {10, 12, 10}, 2},
        {"a band without the seed, new value inside",
         qvliFloodFill_Range4Con_32f_C1IR,
         13,
         -1,
         5,
         {10, 12, 10},
         2},
        {"NaN lies in no band", qvliFloodFill_Range4Con_32f_C1IR, 1, 9, 9, {0, nan, 0}, 1},
        {"a band to infinity", qvliFloodFill_Range4Con_32f_C1IR, 1, 0, inf, {0, inf, 3}, 3},
        {"NaN joins no neighbour", qvliFloodFill_Grad4Con_32f_C1IR, 1, 9, 9, {0, nan, 0}, 1},
        {"equal pixels on the band's edge", qvliFloodFill_Grad4Con_32f_C1IR, 2, 0, 0.1f, {1, 1, 1}, 3},
        {"minus zero is a tolerance", qvliFloodFill_Grad4Con_32f_C1IR, 1, -0.0f, 0, {0, 0, 3}, 2},
    };
    for (const auto& c : cases) {
        Image<float> image(3, 1);
        image.assign([&](int64_t x, int64_t, int64_t) { return c.row[x]; });
        // The gradient size serves all three kinds of fill in this table.
        Buffer buffer(bufferSize(gradient, image.size()));
        QvlConnectedComp record{-1, {}, {}};
        ASSERT_EQ(QVL_OK,
                  c.fill.call(image, {0, 0}, {c.newVal}, {c.minDelta}, {c.maxDelta}, &record, buffer));
        EXPECT_EQ(c.area, record.area) << c.what;
        // Bytes are compared because == calls 0 and -0 equal and NaN unequal to itself. The seed's
        // bytes must stay the same exactly when no fill is expected.
        EXPECT_EQ(c.area < 0, std::memcmp(&image.at(0, 0), &c.row[0], sizeof(float)) == 0) << c.what;
    }
}

TEST(FloodFill, FirstFailureDecides) {
    uint16_t p[64] = {};
    uint8_t buffer[256];
    QvlConnectedComp record;
    const struct {
        QvlConnectedComp* record;
        int step;
        QvlSize roi;
        QvlPoint seed;
        QvlStatus status;
    } cases[] = {
        {nullptr, 3, {0, 2}, {9, 9}, QVL_ERR_NULL_PTR},
        {&record, 3, {0, 2}, {9, 9}, QVL_ERR_SIZE},
        {&record, 3, {20000, 20000}, {9, 9}, QVL_ERR_SIZE},  // needs too large a buffer
        {&record, 11, {2, 2}, {9, 9}, QVL_ERR_STEP},
        {&record, 13, {2, 2}, {9, 9}, QVL_ERR_STEP_ALIGN},
        {&record, 12, {2, 2}, {2, 0}, QVL_ERR_OUT_OF_RANGE},
        {&record, 12, {2, 2}, {0, -1}, QVL_ERR_OUT_OF_RANGE},
        {&record, 12, {2, 2}, {1, 1}, QVL_OK},
    };
    const uint16_t three[3] = {};
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliFloodFill_4Con_16u_C3IR(p, c.step, c.roi, c.seed, three, c.record, buffer));
        EXPECT_EQ(c.status, qvliFloodFill_Range4Con_16u_C3IR(p, c.step, c.roi, c.seed, three, three, three,
                                                             c.record, buffer));
        EXPECT_EQ(c.status, qvliFloodFill_Grad4Con_16u_C3IR(p, c.step, c.roi, c.seed, three, three, three,
                                                            c.record, buffer));
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFloodFill_4Con_16u_C3IR(p, 12, {2, 2}, {}, nullptr, &record, buffer));
    EXPECT_EQ(QVL_ERR_NULL_PTR,
              qvliFloodFill_Grad4Con_16u_C3IR(p, 12, {2, 2}, {}, three, three, nullptr, &record, buffer));

    float f[3] = {};
    // Gradient forms refuse a tolerance below zero, here even if only the third channel has one.
    // The range forms accept it, as the special floats show.
    const float zero[3] = {}, negative[3] = {0, 0, -1};
    EXPECT_EQ(QVL_ERR_OUT_OF_RANGE,
              qvliFloodFill_Grad4Con_32f_C1IR(f, 12, {1, 1}, {}, 0, -1, 0, &record, buffer));
    EXPECT_EQ(QVL_ERR_OUT_OF_RANGE,
              qvliFloodFill_Grad4Con_32f_C3IR(f, 12, {1, 1}, {}, zero, zero, negative, &record, buffer));
}

TEST(FloodFill, BufferSizes) {
    const struct {
        QvlSize roi;
        int32_t plain, gradient;  // 0: refused
    } cases[] = {
        {{1, 1}, 38, 89},
        {{5, 5}, 182, 513},
        {{0, 5}, 0, 0},
        {{18918, 18918}, 2147344376, 0},
        {{18919, 18919}, 0, 0},
        {{11239, 11239}, 757890758, 2147402081},
        {{11240, 11240}, 758025632, 0},
        {{INT32_MAX, INT32_MAX}, 0, 0},
    };
    for (const auto& c : cases) {
        int32_t size = 0;
        EXPECT_EQ(c.plain ? QVL_OK : QVL_ERR_SIZE, qvliFloodFillGetSize(c.roi, &size));
        EXPECT_EQ(c.plain, size);
        // Reset, because a refused call has to leave the 0 in place and the plain size would
        // otherwise still be there.
        size = 0;
        EXPECT_EQ(c.gradient ? QVL_OK : QVL_ERR_SIZE, qvliFloodFillGetSize_Grad(c.roi, &size));
        EXPECT_EQ(c.gradient, size);
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFloodFillGetSize({0, 0}, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFloodFillGetSize_Grad({0, 0}, nullptr));
}
