/*
 * Checks inpainting against PlainInpaint, a plain form of the same method, and pins its buffer
 * sizes, distance gradients and argument checks. A test makes a mask and a distance image, usually
 * with marched, and Prepared then queries the sizes, allocates the buffers and initialises the
 * state; its run fills an image. The state must be initialised first and its buffer must outlive
 * each run, which Prepared ensures by owning both. Several tests use seeds or pictures in which a
 * single rounding or an unusual neighbourhood decides the result.
 */
#include <gtest/gtest.h>

#include <optional>

#include "qvlcv.h"
#include "segment/distance/inpaint_gradients.h"
#include "segment/distance/masks.h"
#include "segment/distance/plain_inpaint.h"

using namespace qvl::test;

namespace {

// Radius 0 leaves every pixel outside the mask at a distance of 0.
Image<float> marched(const Image<uint8_t>& mask) {
    int32_t size = 0;
    qvliFastMarchingGetBufferSize_8u32f_C1R(mask.size(), &size);
    Buffer buffer(size);
    Image<float> distance(mask.width(), mask.height());
    EXPECT_EQ(QVL_OK, qvliFastMarching_8u32f_C1R(mask.data(), mask.step(), distance.data(), distance.step(),
                                                 mask.size(), 0, buffer));
    return distance;
}

// With both steps at 1 a diagonal neighbour is as near as a direct one, which changes the order of
// filling compared with marched.
Image<float> chessboardDistances(const Image<uint8_t>& mask) {
    const float costs[] = {1, 1};
    Image<float> distance(mask.width(), mask.height());
    EXPECT_EQ(QVL_OK, qvliDistanceTransform_3x3_8u32f_C1R(mask.data(), mask.step(), distance.data(),
                                                          distance.step(), mask.size(), costs));
    return distance;
}

// A state and a work buffer of exactly the reported sizes.
struct Prepared {
    // The buffers are optional because their sizes are known only after the query in the
    // constructor.
    int32_t stateSize = 0, bufferSize = 0;
    std::optional<Buffer> stateBuffer, buffer;
    QvlInpaintState* state = nullptr;

    Prepared(const Image<uint8_t>& mask, const Image<float>& distance, float radius, int method,
             int channels) {
        EXPECT_EQ(QVL_OK, qvliInpaintGetSize(mask.data(), mask.step(), mask.size(), radius, method, channels,
                                             &stateSize, &bufferSize));
        stateBuffer.emplace(stateSize);
        buffer.emplace(bufferSize);
        // The initialiser must match the channel count given to the size query.
        const auto init = channels == 1 ? qvliInpaintInit_8u_C1R : qvliInpaintInit_8u_C3R;
        EXPECT_EQ(QVL_OK, init(&state, distance.data(), distance.step(), mask.data(), mask.step(),
                               mask.size(), radius, method, *stateBuffer, work()));
        // The state lies at the start of stateBuffer, so it is valid only as long as this object
        // lives.
        EXPECT_EQ(static_cast<QvlInpaintState*>(*stateBuffer), state);
    }

    // A reported size of 0 means that no work buffer is needed, and null is passed to show that
    // the library accepts it.
    uint8_t* work() { return bufferSize > 0 ? static_cast<uint8_t*>(*buffer) : nullptr; }

    // The function follows the channels of src, not those given to the constructor. Neither mask
    // nor distances are passed again; the state stands for them.
    QvlStatus run(const Image<uint8_t>& src, Image<uint8_t>& dst) {
        const auto inpaint = src.channels() == 1 ? qvliInpaint_8u_C1R : qvliInpaint_8u_C3R;
        return inpaint(src.data(), src.step(), dst.data(), dst.step(), src.size(), state, work());
    }
};

// One state serves a noisy image, and then in place a nearly flat one, where the weights are weak.
void expectPlainResult(const Image<uint8_t>& mask, const Image<float>& distance, float radius, int method,
                       int channels, Random& random) {
    SCOPED_TRACE(testing::Message() << mask.width() << " x " << mask.height() << ", radius " << radius
                                    << ", method " << method);
    Prepared prepared(mask, distance, radius, method, channels);
    for (const bool flat : {false, true}) {
        Image<uint8_t> src(mask.width(), mask.height(), channels),
            separate(mask.width(), mask.height(), channels, 1);
        src.assign([&](int64_t, int64_t, int64_t c) {
            // The flat image has the levels 0, 90 and 180 in its channels, so mixed-up channels
            // would show, and about one pixel in ten is 1 brighter.
            return flat ? 90 * c + (random(0, 9) == 0) : random(0, 255);
        });
        // The copy has to be taken before the run, because in the flat case dst is src itself.
        Image<uint8_t> expected = src;
        for (int c = 0; c < channels; ++c) PlainInpaint(expected, c, mask, distance, radius, method).run();
        Image<uint8_t>& dst = flat ? src : separate;
        ASSERT_EQ(QVL_OK, prepared.run(src, dst));
        expectSamePixels(expected, dst);
    }
}

void expectPlainResults(const Image<uint8_t>& mask, const Image<float>& distance, Random& random) {
    // The fractional radii check that distances are compared with the radius itself, while
    // ReportedSizes shows that the window follows its whole part: 3 wide for 1.5 and 5 wide for
    // 2.5.
    for (const float radius : {1.0f, 1.5f, 2.5f, 6.0f}) {
        for (const int method : {QVL_INPAINT_ALONG_FRONT_NORMAL, QVL_INPAINT_ALONG_ISOPHOTES}) {
            for (const int channels : {1, 3})
                expectPlainResult(mask, distance, radius, method, channels, random);
        }
    }
}

}  // namespace

TEST(Inpaint, EqualsThePlainForm) {
    Random random;
    for (const QvlSize size : {QvlSize{1, 1}, {1, 15}, {15, 1}, {4, 3}, {16, 12}, {45, 31}}) {
        for (const int count : {1, 3, 8}) {
            const Image<uint8_t> mask = discs(size, random, count, 5);
            expectPlainResults(mask, marched(mask), random);
        }
    }
    const Image<uint8_t> speckled = scatteredZeros({23, 17}, random, 2);
    expectPlainResults(speckled, marched(speckled), random);
}

// Rare pictures, found by search, in which the last bit of a float decides a grey level.
TEST(Inpaint, KeepsTheOrderOfTheFloatOperations) {
    const struct {
        int seed, method;
    } cases[] = {
        {262, QVL_INPAINT_ALONG_FRONT_NORMAL},   // the product of a weight at the edge
        {1934, QVL_INPAINT_ALONG_FRONT_NORMAL},  // the same inside
        {27954, QVL_INPAINT_ALONG_ISOPHOTES},    // the weak weights stay in the sum
    };
    // The same generator first draws the mask and then the pictures inside expectPlainResult. An
    // extra or reordered draw anywhere on this path would lose the rare case.
    for (const auto& c : cases) {
        Random random(c.seed);
        const Image<uint8_t> mask = discs({16, 12}, random, 4, 4);
        expectPlainResult(mask, marched(mask), 3, c.method, 3, random);
    }
}

// Distances this flat give sums of weights on both sides of 1e-4.
TEST(Inpaint, WeakWeightsFallBackToTheDirectNeighbours) {
    Random random;
    const Image<uint8_t> mask = discs({24, 20}, random, 5, 4);
    Image<float> distance(24, 20);
    // These distances lie between 1e-5 and 1e-3 and have nothing to do with the shape of the mask.
    distance.assign([&](int64_t, int64_t, int64_t) { return float(random(1, 100)) * 1e-5f; });
    expectPlainResults(mask, distance, random);
}

// The turn of (5, 5) comes when only (6, 6) is known around it. The larger radius makes it a clipped pixel.
TEST(Inpaint, DiagonalNeighboursStandInForUnknownDirectOnes) {
    Image<uint8_t> mask(9, 9), src(9, 9), dst(9, 9), uniform(9, 9);
    // The mask is a 5 x 5 block without its corner (6, 6). All four direct neighbours of (5, 5)
    // are masked, yet its chessboard distance is 1 because of that corner.
    mask.assign([](int64_t x, int64_t y, int64_t) {
        return x >= 2 && x <= 6 && y >= 2 && y <= 6 && !(x == 6 && y == 6);
    });
    // Masked pixels start at 0, so a result below 200 would reveal that an unfilled pixel had been
    // used.
    src.assign([&](int64_t x, int64_t y, int64_t) { return mask.at(x, y) ? 0 : 200; });
    uniform.assign([](int64_t, int64_t, int64_t) { return 200; });
    const Image<float> distance = chessboardDistances(mask);
    for (const int method : {QVL_INPAINT_ALONG_FRONT_NORMAL, QVL_INPAINT_ALONG_ISOPHOTES}) {
        // Radius 4 reaches from (5, 5) to column 9, one past the last column 8; radius 1 stays
        // inside.
        for (const float radius : {1.0f, 4.0f}) {
            ASSERT_EQ(QVL_OK, Prepared(mask, distance, radius, method, 1).run(src, dst));
            expectSamePixels(uniform, dst);
        }
    }
    Random random;
    expectPlainResults(mask, distance, random);
}

TEST(Inpaint, FillsOnlyMaskPixelsWithAPositiveDistance) {
    Random random;
    const Image<uint8_t> mask = discs({24, 20}, random, 5, 4);
    Image<float> distance(24, 20);
    // The random distances include values of 0 and below inside the mask. In the second call all
    // are 0, so nothing may be filled.
    expectPlainResults(mask, distance.randomise(random, -1, 3), random);
    expectPlainResults(mask, distance.randomise(random, 0, 0), random);
}

TEST(Inpaint, DistancesThatAreNotFiniteTouchOnlyTheMask) {
    Random random;
    const Image<uint8_t> mask = discs({24, 20}, random, 5, 4);
    Image<float> distance(24, 20);
    distance.assign([&](int64_t x, int64_t y, int64_t) { return (x + y) % 3 ? INFINITY : NAN; });
    Image<uint8_t> src(24, 20), dst(24, 20);
    // The source has no 0, so a 0 in the result cannot have been copied from it. The expected
    // image is made from src only after the run, by clearing its masked pixels.
    ASSERT_EQ(QVL_OK, Prepared(mask, distance, 2, 0, 1).run(src.randomise(random, 1, 255), dst));
    expectSamePixels(
        src.assign([&](int64_t x, int64_t y, int64_t) { return mask.at(x, y) ? 0 : src.at(x, y); }), dst);
}

TEST(Inpaint, UniformSurroundingsGiveTheirValue) {
    Random random;
    // Four discs of radius 4 at most cannot cover 30 x 20 pixels, so there is always a known value
    // to spread.
    const Image<uint8_t> mask = discs({30, 20}, random, 4, 4);
    Image<uint8_t> src(30, 20), dst(30, 20), uniform(30, 20);
    src.assign([&](int64_t x, int64_t y, int64_t) { return mask.at(x, y) ? 0 : 77; });
    for (const int method : {QVL_INPAINT_ALONG_FRONT_NORMAL, QVL_INPAINT_ALONG_ISOPHOTES}) {
        ASSERT_EQ(QVL_OK, Prepared(mask, marched(mask), 3, method, 1).run(src, dst));
        expectSamePixels(uniform.randomise(random, 77, 77), dst);
    }
}

// The correction by the gradients takes some means above 255.
TEST(Inpaint, BrightPixelsSaturate) {
    Random random;
    const Image<uint8_t> mask = discs({30, 20}, random, 4, 4);
    Image<uint8_t> src(30, 20), dst(30, 20);
    // This is a separate copy: the reference fills it in place while src keeps the original for
    // the library.
    Image<uint8_t> expected = src.randomise(random, 254, 255);
    const Image<float> distance = marched(mask);
    PlainInpaint(expected, 0, mask, distance, 3, QVL_INPAINT_ALONG_FRONT_NORMAL).run();
    ASSERT_EQ(QVL_OK, Prepared(mask, distance, 3, QVL_INPAINT_ALONG_FRONT_NORMAL, 1).run(src, dst));
    expectSamePixels(expected, dst);
}

TEST(Inpaint, EmptyMaskCopiesWithoutABuffer) {
    Random random;
    // 1 in 1 makes every pixel 0, so there is nothing to fill. An infinite radius is then
    // accepted, whereas the size query refuses it with QVL_ERR_SIZE once a pixel is masked.
    const Image<uint8_t> mask = scatteredZeros({9, 5}, random, 1);
    Image<uint8_t> src(9, 5, 3), dst(9, 5, 3);
    Prepared prepared(mask, marched(mask), INFINITY, 1, 3);
    EXPECT_EQ(192, prepared.stateSize);
    EXPECT_EQ(0, prepared.bufferSize);
    ASSERT_EQ(QVL_OK, prepared.run(src.randomise(random, 0, 255), dst));
    expectSamePixels(src, dst);
}

TEST(Inpaint, ReportedSizes) {
    // Rounds up to a multiple: 90 becomes 128 for 64.
    const auto up = [](int n, int multiple) { return (n + multiple - 1) / multiple * multiple; };
    Random random;
    for (int i = 0; i < 40; ++i) {
        const Image<uint8_t> mask = discs({90, 30}, random, random(1, 3), 9);
        // Four rounds in a row cover both methods with both channel counts. The window side m is
        // 2r + 1.
        const int r = int(random(1, 7)), m = 2 * r + 1, method = i % 2, channels = i % 4 < 2 ? 1 : 3;
        const QvlRect box = workingBox(mask, r);
        int32_t count = 0, s1 = 0, b1 = 0, s2 = 0, b2 = 0, stateSize = 0, bufferSize = 0;
        // Each disc covers at least its centre, so the count is never 0 and the formula for a
        // filled mask applies.
        for (int k = 0; k < 90 * 30; ++k) count += mask.at(k % 90, k / 90) != 0;
        qvliMorphologyBorderGetSize_8u_C1R({box.width, box.height}, {m, m}, &s1, &b1);
        qvliMorphologyBorderGetSize_8u_C1R({box.width, box.height}, {3, 3}, &s2, &b2);
        // The added 0.9 must not change the sizes: a radius of 3.9 still gives a window 7 wide.
        ASSERT_EQ(QVL_OK, qvliInpaintGetSize(mask.data(), mask.step(), mask.size(), r + 0.9f, method,
                                             channels, &stateSize, &bufferSize));
        // Method 0 needs two planes of 4 bytes per pixel where method 1 needs one. Each row is
        // padded to 64 bytes on its own, so the padding is multiplied by the height of the box.
        const int row =
            2 * up(box.width, 64) + (2 - method) * up(4 * box.width, 64) + up(4 * box.width * channels, 64);
        // For r = 3 the term 28 * m * m is 1372, rounded up to 1408.
        EXPECT_EQ(up(up(s1, 16) + up(s2, 16) + 144, 64) + up(28 * m * m, 64) + up(8 * count, 64) +
                      box.height * row + 64,
                  stateSize);
        EXPECT_EQ(b1 + b2 + m * m, bufferSize);
    }
}

TEST(Inpaint, DistanceGradientIsScaledTruncatedAndSaturated) {
    const float distances[] = {0, 1, 2.9f, 100};
    const auto gradient = [&](int x, int exponent) {
        return qvl::inpaintDistanceGradient({distances, 16}, {4, 1}, x, 0, exponent);
    };
    // At an end the difference is one-sided, and the exponent divides by a power of two: (1 - 0) *
    // 2^12 = 4096. With a single row, y has no difference.
    EXPECT_EQ(4096, gradient(0, -12).x);
    EXPECT_EQ(0, gradient(0, -12).y);
    // Inside, half the difference of both neighbours counts: (2.9 - 0) / 2 * 2 = 2.9, cut to 2. At
    // the right end 100 - 2.9 = 97.1 is cut to 97.
    EXPECT_EQ(2, gradient(1, -1).x);
    EXPECT_EQ(97, gradient(3, 0).x);
    // 49.5 * 2^31 is far beyond 16 bits and stops at 32767.
    EXPECT_EQ(32767, gradient(2, -31).x);
    // For the exponent 1 the expected value is 0, not half of 97.1.
    EXPECT_EQ(0, gradient(3, 1).x);
}

TEST(Inpaint, FirstFailureOfTheSizeQueryDecides) {
    const uint8_t mask[4] = {1};
    int32_t size = -1;
    // Each call keeps lower-ranking faults in place, which pins the order: null mask, step, empty
    // size, null results, radius or method, channels, and last a state that is too large.
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliInpaintGetSize(nullptr, 1, {2, 0}, 0, 2, 2, &size, &size));
    EXPECT_EQ(QVL_ERR_STEP, qvliInpaintGetSize(mask, 1, {2, 0}, 0, 2, 2, &size, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliInpaintGetSize(mask, 2, {2, 0}, 0, 2, 2, &size, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliInpaintGetSize(mask, 2, {2, 2}, 0, 2, 2, &size, nullptr));
    for (const float radius : {0.99f, NAN})
        EXPECT_EQ(QVL_ERR_BAD_ARG, qvliInpaintGetSize(mask, 2, {2, 2}, radius, 0, 2, &size, &size));
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliInpaintGetSize(mask, 2, {2, 2}, 1e30f, -1, 2, &size, &size));
    EXPECT_EQ(QVL_ERR_CHANNELS, qvliInpaintGetSize(mask, 2, {2, 2}, 1e30f, 1, 2, &size, &size));
    // Radius 5000 means a window 10001 wide, and 28 bytes for each of its elements make about
    // 2.8e9, more than int32_t holds. Such radii are valid arguments and fail only for the size.
    for (const float radius : {5000.0f, 1e30f, INFINITY})
        EXPECT_EQ(QVL_ERR_SIZE, qvliInpaintGetSize(mask, 2, {2, 2}, radius, 1, 3, &size, &size));
    // Refused queries leave the result untouched.
    EXPECT_EQ(-1, size);
}

TEST(Inpaint, FirstFailureOfTheInitialiserDecides) {
    const uint8_t mask[4] = {1};
    const float distance[4] = {1};
    QvlInpaintState* state = nullptr;
    // Serves as a non-null pointer without room behind it. This suffices because each call is
    // refused before it uses the buffer.
    Buffer untouched(0);
    const auto init = qvliInpaintInit_8u_C1R;
    EXPECT_EQ(QVL_ERR_NULL_PTR, init(&state, distance, 7, nullptr, 1, {2, 0}, 0, 2, untouched, untouched));
    // Here an empty size ranks before a short mask step, the reverse of the size query.
    EXPECT_EQ(QVL_ERR_SIZE, init(&state, nullptr, 7, mask, 1, {2, 0}, 0, 2, nullptr, nullptr));
    EXPECT_EQ(QVL_ERR_STEP, init(&state, nullptr, 7, mask, 1, {2, 2}, 0, 2, nullptr, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, init(&state, nullptr, 7, mask, 2, {2, 2}, 0, 2, untouched, untouched));
    EXPECT_EQ(QVL_ERR_NULL_PTR, init(nullptr, distance, 7, mask, 2, {2, 2}, 0, 2, untouched, untouched));
    // The distance step is checked before the null buffers: 7 is too short for two floats, and 9
    // is long enough but no multiple of 4.
    EXPECT_EQ(QVL_ERR_STEP, init(&state, distance, 7, mask, 2, {2, 2}, 0, 2, nullptr, nullptr));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, init(&state, distance, 9, mask, 2, {2, 2}, 0, 2, nullptr, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, init(&state, distance, 8, mask, 2, {2, 2}, 0, 2, nullptr, untouched));
    EXPECT_EQ(QVL_ERR_NULL_PTR, init(&state, distance, 8, mask, 2, {2, 2}, 0, 2, untouched, nullptr));
    EXPECT_EQ(QVL_ERR_BAD_ARG, init(&state, distance, 8, mask, 2, {2, 2}, NAN, 0, untouched, untouched));
    EXPECT_EQ(QVL_ERR_BAD_ARG, init(&state, distance, 8, mask, 2, {2, 2}, 1e30f, 2, untouched, untouched));
    EXPECT_EQ(QVL_ERR_SIZE, init(&state, distance, 8, mask, 2, {2, 2}, 1e30f, 0, untouched, untouched));
    // A refused initialisation must not hand out a state.
    EXPECT_EQ(nullptr, state);
}

TEST(Inpaint, FirstFailureOfTheRunDecides) {
    Random random;
    // Radius 0 masks exactly one pixel, so a work buffer is needed and a null one is an error,
    // unlike with an empty mask.
    const Image<uint8_t> mask = discs({2, 2}, random, 1, 0);
    Prepared grey(mask, marched(mask), 1, 0, 1), colour(mask, marched(mask), 1, 0, 3);
    const uint8_t src[12] = {};
    Buffer untouched(0);
    const auto run = qvliInpaint_8u_C3R;
    EXPECT_EQ(QVL_ERR_NULL_PTR, run(src, 5, untouched, 5, {0, 2}, nullptr, nullptr));
    // The state was made for 2 x 2, and any other size is refused, even before the steps are
    // checked.
    EXPECT_EQ(QVL_ERR_SIZE, run(src, 5, untouched, 5, {2, 1}, grey.state, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, run(src, 5, untouched, 5, {3, 2}, grey.state, nullptr));
    EXPECT_EQ(QVL_ERR_STEP, run(src, 6, untouched, 5, {2, 2}, grey.state, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, run(src, 6, untouched, 6, {2, 2}, grey.state, nullptr));
    // The wrong channel count ranks last and is refused in both directions, a grey state in the
    // colour form and a colour state in the grey one.
    EXPECT_EQ(QVL_ERR_CHANNELS, run(src, 6, untouched, 6, {2, 2}, grey.state, grey.work()));
    EXPECT_EQ(QVL_ERR_CHANNELS,
              qvliInpaint_8u_C1R(src, 2, untouched, 2, {2, 2}, colour.state, colour.work()));
}
