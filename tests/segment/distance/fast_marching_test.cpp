/*
 * Checks the fast marching distance transform bit by bit against PlainSweeps, a direct version
 * that sweeps over all rows until nothing changes. Pixels other than 0 get a positive distance to
 * the zeros; with a positive radius, zeros near them get negative distances in a band. march
 * queries the buffer size, runs the library and returns its image, and expectPlainSweeps compares
 * that with the reference for several radii. Further tests use values worked out by hand and pin
 * the order of the argument checks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <climits>
#include <optional>

#include "qvlcv.h"
#include "segment/distance/masks.h"

using namespace qvl::test;

namespace {

// Sweeps over every pixel, with each case of the rules written out.
class PlainSweeps {
  public:
    // Holds the finished distances once the constructor returns. A 0 means a zero pixel that the
    // band has not reached.
    Image<float> t;

    PlainSweeps(const Image<uint8_t>& src, float radius)
        : t(src.width(), src.height()), src_(src), radius_(radius) {
        const int64_t w = src.width(), h = src.height();
        // The corner has no earlier neighbour, so it starts from a large finite value. In a mask
        // without zeros this remains, and the distances count up from it: 999999, then 1000000
        // beside it.
        t.at(0, 0) = src.at(0, 0) ? 999999.0f : 0;
        for (int64_t x = 1; x < w; ++x) update(x, 0, t.at(x - 1, 0), {}, Pass::assigning);
        for (int64_t x = w - 2; x >= 0; --x) update(x, 0, t.at(x + 1, 0), {}, Pass::later);
        for (int64_t y = 1; y < h; ++y) row(y, 1, Pass::assigning);
        // The sweeps alternate, the first one running upwards with each row looking at the row
        // below. They end after a sweep without a change; an image of one row ends at once.
        for (int d = -1, sweeps = 0;; d = -d, ++sweeps) {
            changed_ = false;
            for (int64_t i = 1; i < h; ++i)
                row(d > 0 ? i : h - 1 - i, d, sweeps == 0 ? Pass::firstUp : Pass::later);
            if (!changed_) break;
        }
    }

  private:
    enum class Pass { assigning, firstUp, later };

    // Solves (t - a)^2 + (t - b)^2 = 1 for the larger t. For a = b = 1 this is (2 + sqrt(2)) / 2 =
    // 1.7071068. If a and b are 1 or more apart, only the nearer one counts. The order of the
    // float operations matters, since the results are compared by their bits.
    static float eik(float a, float b) {
        return std::abs(a - b) >= 1 ? std::min(a, b) + 1 : (a + b + std::sqrt(2 - (a - b) * (a - b))) * 0.5f;
    }
    // The mirror image for the band: a = b = -1 gives -1.7071068.
    static float eikNeg(float a, float b) {
        return std::abs(a - b) >= 1 ? std::max(a, b) - 1 : (a + b - std::sqrt(2 - (a - b) * (a - b))) * 0.5f;
    }

    void row(int64_t y, int d, Pass pass) {
        update(0, y, t.at(0, y - d), {}, pass);
        for (int64_t x = 1; x < t.width(); ++x) update(x, y, t.at(x, y - d), t.at(x - 1, y), pass);
        // The way back must not assign again, or it would discard what the way forward has just
        // found.
        if (pass == Pass::assigning) pass = Pass::later;
        for (int64_t x = t.width() - 2; x >= 0; --x) update(x, y, t.at(x, y - d), t.at(x + 1, y), pass);
    }

    void update(int64_t x, int64_t y, float a, std::optional<float> second, Pass pass) {
        float& value = t.at(x, y);
        const float b = second.value_or(0);
        if (pass == Pass::assigning) value = src_.at(x, y) ? INFINITY : 0;
        if (src_.at(x, y)) {
            // Negative neighbours belong to the band and count as 0 here, so the band does not
            // influence the positive distances.
            const float c = second ? eik(std::max(a, 0.0f), std::max(b, 0.0f)) : std::max(a, 0.0f) + 1;
            if (c < value) value = c, changed_ = true;
        } else if (radius_ > 0 && (a > 0 || b > 0)) {
            // A zero pixel beside a positive one is the edge of the band. Its tiny negative value
            // sets it apart from an unreached 0. It is written anew in every sweep, so reporting a
            // change each time would keep the sweeps from ending; only the first upward sweep
            // does.
            value = -1e-10f;
            changed_ |= pass == Pass::firstUp;
        } else if (radius_ > 0 && (a < 0 || b < 0)) {
            // A neighbour of 0 is not yet in the band, so the negative one alone decides. Values
            // only move towards 0, and those beyond the radius are dropped.
            const float c = a != 0 && b != 0 ? eikNeg(a, b) : std::min(a, b) - 1;
            if (c >= -(radius_ + 1e-5f) && (value == 0 || c > value)) value = c, changed_ = true;
        }
    }

    const Image<uint8_t>& src_;
    float radius_;
    bool changed_ = false;
};

Image<float> march(const Image<uint8_t>& src, float radius) {
    int32_t size = 0;
    EXPECT_EQ(QVL_OK, qvliFastMarchingGetBufferSize_8u32f_C1R(src.size(), &size));
    // For 2 x 2 this is 36 * 37 + 40 = 1372, the size of the array in FirstFailureDecides.
    EXPECT_EQ((src.height() + 34) * ((src.width() + 31) / 32 * 32 + 5) + 40, size);
    Buffer buffer(size);
    Image<float> dst(src.width(), src.height());
    EXPECT_EQ(QVL_OK, qvliFastMarching_8u32f_C1R(src.data(), src.step(), dst.data(), dst.step(), src.size(),
                                                 radius, buffer));
    return dst;
}

void expectPlainSweeps(const Image<uint8_t>& src) {
    // Radius 0 gives no band. With 0.5 only its edge remains, because the next values, about
    // -0.707 or -1, are already too far out.
    for (const float radius : {0.0f, 0.5f, 3.0f, INFINITY}) {
        const Image<float> dst = march(src, radius);
        const PlainSweeps plain(src, radius);
        for (int64_t y = 0; y < src.height(); ++y) {
            for (int64_t x = 0; x < src.width(); ++x) {
                // Comparing bits also tells 0 from -0.
                ASSERT_EQ(std::bit_cast<uint32_t>(plain.t.at(x, y)), std::bit_cast<uint32_t>(dst.at(x, y)))
                    << "radius " << radius << ", " << src.width() << " x " << src.height() << " at " << x
                    << ", " << y;
            }
        }
    }
}

}  // namespace

TEST(FastMarching, EqualsPlainSweeps) {
    Random random;
    for (const QvlSize size : {QvlSize{1, 1}, {1, 20}, {20, 1}, {2, 2}, {4, 9}, {5, 3}, {19, 14}, {64, 45}}) {
        // 1 in 1 makes every pixel 0, and INT_MAX leaves practically none. The discs below add
        // large areas of zeros, where the band has room to grow.
        for (const int64_t oneIn : {1, 2, 10, 60, 900, INT_MAX})
            expectPlainSweeps(scatteredZeros(size, random, oneIn));
        for (int count = 1; count <= 6; ++count) expectPlainSweeps(discs(size, random, count, 14));
    }
}

// Rare masks, found by search: a late change of one row alters the last bit of a row that had settled. In the
// second the change is at the end of the row, in the third it is in a predicted pass.
TEST(FastMarching, RevisitsTheNeighboursOfAChangedRow) {
    // The masks follow from the seed and the order of the draws in scatteredZeros. A change to
    // either would replace these rare cases with ordinary ones.
    for (const int seed : {14747, 69, 633}) {
        Random random(seed);
        expectPlainSweeps(scatteredZeros({24, 16}, random, 6));
    }
}

TEST(FastMarching, KnownValues) {
    Image<uint8_t> src(7, 3);
    src.assign([](int64_t x, int64_t y, int64_t) { return x != 1 || y != 1; });
    const Image<float> aroundZero = march(src, 0);
    EXPECT_EQ(0, aroundZero.at(1, 1));
    EXPECT_EQ(1, aroundZero.at(1, 0));
    EXPECT_FLOAT_EQ(1.7071068f, aroundZero.at(0, 0));

    src.assign([](int64_t x, int64_t, int64_t) { return x < 2; });
    // The limit is about -2.000005, so -2 is accepted and -3 is not.
    const Image<float> band = march(src, 2 - 5e-6f);  // the band has a tolerance of 1e-5
    const float expected[] = {2, 1, -1e-10f, -1, -2, 0, 0};
    for (int x = 0; x < 7; ++x) EXPECT_EQ(expected[x], band.at(x, 1));
}

TEST(FastMarching, FirstFailureDecides) {
    uint8_t src[4] = {}, buffer[1372];
    float dst[4];
    const auto call = qvliFastMarching_8u32f_C1R;
    EXPECT_EQ(QVL_ERR_NULL_PTR, call(src, 1, dst, 7, {0, 2}, -1, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, call(src, 1, dst, 7, {2, 0}, -1, buffer));
    // The buffer for 50000 x 50000 would exceed INT32_MAX. This ranks before the short steps, so
    // no pixel is read.
    EXPECT_EQ(QVL_ERR_SIZE, call(src, 1, dst, 7, {50000, 50000}, -1, buffer));
    EXPECT_EQ(QVL_ERR_STEP, call(src, 1, dst, 10, {2, 2}, -1, buffer));
    EXPECT_EQ(QVL_ERR_STEP, call(src, 2, dst, 7, {2, 2}, -1, buffer));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, call(src, 2, dst, 10, {2, 2}, -1, buffer));
    EXPECT_EQ(QVL_ERR_BAD_ARG, call(src, 2, dst, 8, {2, 2}, -1, buffer));
    EXPECT_EQ(QVL_ERR_BAD_ARG, call(src, 2, dst, 8, {2, 2}, NAN, buffer));

    int32_t size = 0;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFastMarchingGetBufferSize_8u32f_C1R({0, 2}, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliFastMarchingGetBufferSize_8u32f_C1R({0, 2}, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliFastMarchingGetBufferSize_8u32f_C1R({50000, 50000}, &size));
    EXPECT_EQ(0, size);
}
