/*
 * Checks lens undistortion in two steps. The map function is compared with the lens equations
 * written out in double precision, and the maps then tell where the direct undistortion calls must
 * have read each pixel, so the second check rests on the first. Further tests settle which pixels
 * stay unwritten, how halves round, which error wins when several arguments are faulty, and what
 * buffer size is reported.
 */
#include <gtest/gtest.h>
#include <xmmintrin.h>

#include <cmath>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

struct Camera {
    float fx, fy, cx, cy, k1, k2, p1 = 0, p2 = 0;
};

struct Maps {
    Image<float> x, y;

    Maps(QvlSize size, const Camera& c) : x(size.width, size.height), y(size.width, size.height, 1, 1) {
        EXPECT_EQ(QVL_OK,
                  qvliCreateMapCameraUndistort_32f_C1R(x.data(), x.step(), y.data(), y.step(), size, c.fx,
                                                       c.fy, c.cx, c.cy, c.k1, c.k2, c.p1, c.p2, nullptr));
    }
};

// Drops the camera's p1 and p2, so a comparison with Maps holds only for cameras that leave both
// at 0.
template <class T, class Call>
QvlStatus undistort(Call call, const Image<T>& src, Image<T>& dst, const Camera& c,
                    uint8_t* buffer = nullptr) {
    return call(src.data(), src.step(), dst.data(), dst.step(), src.size(), c.fx, c.fy, c.cx, c.cy, c.k1,
                c.k2, buffer);
}

TEST(UndistortMaps, FollowTheLensModel) {
    const Camera cameras[] = {{40, -50, 17.5f, 9, -0.3f, 0.1f},
                              {40, 50, 17, 9.25f, 0.2f, -0.1f, 0.02f, 0},
                              {40, 50, 17, 9, 0.2f, 0.1f, -0.03f, 0.04f},
                              {40, 50, 17, 9, 0, 0, 0, 0.04f}};
    for (const Camera& c : cameras) {
        const Maps maps({37, 21}, c);
        for (int y = 0; y < 21; ++y) {
            for (int x = 0; x < 37; ++x) {
                // Pixels are distorted relative to the centre, in units of the focal length, and
                // scaled back. For the last camera, pixel (27, 9) gives u = 0.25, v = 0 and r2 =
                // 0.0625, so x becomes 17 + 40 * (0.25 + 0.04 * 0.1875) = 27.3 while y stays 9.
                const double u = (x - double{c.cx}) / c.fx, v = (y - double{c.cy}) / c.fy, r2 = u * u + v * v;
                const double g = 1 + c.k1 * r2 + c.k2 * r2 * r2;
                ASSERT_NEAR(c.cx + c.fx * (u * g + 2 * c.p1 * u * v + c.p2 * (r2 + 2 * u * u)),
                            maps.x.at(x, y), 1e-5);
                ASSERT_NEAR(c.cy + c.fy * (v * g + 2 * c.p2 * u * v + c.p1 * (r2 + 2 * v * v)),
                            maps.y.at(x, y), 1e-5);
            }
        }
    }
    // The factor of p2 is 0 at both pixels, and 0 * NAN is still NAN, so the term may not be
    // skipped where it vanishes.
    const Maps unknown({5, 1}, {40, 50, 2, 0, 0, 0, 0, NAN});
    EXPECT_TRUE(std::isnan(unknown.x.at(2, 0)) && std::isnan(unknown.y.at(4, 0)));
}

template <class T, class Call>
void expectReadsAtTheMaps(Call call, int channels, int most) {
    constexpr int width = 261, height = 23;
    constexpr T untouched = 7;
    Random random;
    Image<T> src(width, height, channels);
    src.randomise(random, 8, most);
    int32_t bytes = 0;
    ASSERT_EQ(QVL_OK, qvliUndistortGetSize(src.size(), &bytes));

    // The first reads inside everywhere, the second beyond all four edges.
    for (const Camera& camera :
         {Camera{300, 40, 130.3f, 11.6f, -0.3f, 0.1f}, Camera{150, 30, 120.3f, 11.6f, 0.4f, 0.2f}}) {
        Image<T> dst(width, height, channels);
        dst.assign([&](auto...) { return untouched; });
        Image<T> buffered = dst;
        ASSERT_EQ(QVL_OK, undistort(call, src, dst, camera));
        // The temporary Buffer lives until the call has returned. Lending memory must not change a
        // single pixel.
        ASSERT_EQ(QVL_OK, undistort(call, src, buffered, camera, Buffer(bytes)));
        const Maps maps(src.size(), camera);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const double sx = maps.x.at(x, y), sy = maps.y.at(x, y);
                const int ix = int(std::floor(sx)), iy = int(std::floor(sy));
                // All four neighbours must exist: ix ends at 259 and iy at 21, and a position
                // exactly on the last column or row is already outside.
                const bool inside = ix >= 0 && ix < width - 1 && iy >= 0 && iy < height - 1;
                for (int c = 0; c < channels; ++c) {
                    const auto across = [&](int row) {
                        return std::lerp(src.at(ix, row, c), src.at(ix + 1, row, c), sx - ix);
                    };
                    const double expected =
                        inside ? std::lerp(across(iy), across(iy + 1), sy - iy) : untouched;
                    // Allows for rounding plus a share of the range: 0.5255 for 8 bits, 7.0535 for
                    // 16 bits and 0.1 for floats.
                    const double tolerance = (std::is_integral_v<T> ? 0.5 : 0) + 1e-4 * most;
                    ASSERT_NEAR(expected, dst.at(x, y, c), inside ? tolerance : 0) << x << ", " << y;
                    ASSERT_EQ(dst.at(x, y, c), buffered.at(x, y, c));
                }
            }
        }
    }
}

TEST(Undistort, ReadsAtThePositionsOfTheMaps) {
    expectReadsAtTheMaps<uint8_t>(qvliUndistortRadial_8u_C1R, 1, 255);
    expectReadsAtTheMaps<uint8_t>(qvliUndistortRadial_8u_C3R, 3, 255);
    expectReadsAtTheMaps<uint16_t>(qvliUndistortRadial_16u_C1R, 1, 65535);
    expectReadsAtTheMaps<uint16_t>(qvliUndistortRadial_16u_C3R, 3, 65535);
    expectReadsAtTheMaps<float>(qvliUndistortRadial_32f_C1R, 1, 1000);
    expectReadsAtTheMaps<float>(qvliUndistortRadial_32f_C3R, 3, 1000);
}

TEST(Undistort, WritesOnlyPixelsWithFourSources) {
    const struct {
        QvlSize size;
        Camera camera;
        QvlSize written;
    } cases[] = {
        {{6, 4}, {1, 1, 2, 2, 0, 0}, {5, 3}},
        {{1, 4}, {1, 1, 0, 2, 0, 0}, {0, 0}},
        {{6, 1}, {1, 1, 2, 0, 0, 0}, {0, 0}},
        {{6, 4}, {1, 1, NAN, 2, 0, 0}, {0, 0}},
        // Rounded to nearest, the last column and row would stay where they are; toward zero, they come
        // inside.
        {{6, 4}, {1, 1, 2, 2, -1e-12f, 0}, {6, 4}},
    };
    // Source values start at 1, so 0 marks an unwritten pixel. Without distortion each pixel is
    // read at its own position; in a 6 x 4 image column 5 and row 3 then lack a neighbour, which
    // leaves 5 x 3.
    for (const auto& c : cases) {
        Image<uint8_t> src(c.size.width, c.size.height), dst = src;
        src.assign([](int64_t x, int64_t y, int64_t) { return uint8_t(1 + x + 10 * y); });
        dst.assign([](auto...) { return uint8_t{0}; });
        ASSERT_EQ(QVL_OK, undistort(qvliUndistortRadial_8u_C1R, src, dst, c.camera));
        for (int y = 0; y < c.size.height; ++y) {
            for (int x = 0; x < c.size.width; ++x) {
                const bool stays = x >= c.written.width || y >= c.written.height;
                EXPECT_EQ(stays ? 0 : src.at(x, y), dst.at(x, y))
                    << "case " << &c - cases << " at " << x << ", " << y;
            }
        }
    }
}

TEST(Undistort, RoundsHalvesUpAndKeepsTheCallersRoundingMode) {
    Image<uint8_t> src(3, 2), dst(3, 2);
    src.assign([](int64_t x, int64_t, int64_t) { return uint8_t(10 + x); });
    // Nearest has to stay last: it is the default mode, and the loop leaves it set for the tests
    // that follow.
    for (const unsigned mode : {_MM_ROUND_UP, _MM_ROUND_DOWN, _MM_ROUND_NEAREST}) {
        _MM_SET_ROUNDING_MODE(mode);
        // Pixel (1, 0) has r2 = 1 and a factor of 0.5, so it is read halfway between 10 and 11.
        // Rounding 10.5 to even would give 10.
        EXPECT_EQ(QVL_OK, undistort(qvliUndistortRadial_8u_C1R, src, dst, {1, 1, 0, 0, -0.5f, 0}));
        EXPECT_EQ(mode, _MM_GET_ROUNDING_MODE());
        EXPECT_EQ(11, dst.at(1, 0)) << "read at 0.5";
    }
}

TEST(Undistort, FirstFailureDecides) {
    float src[16] = {}, dst[16];
    // Down to the focal lengths, each row mends the fault of the row above and keeps the later
    // ones, which fixes the order of the checks. Three floats take 12 bytes: a step of 11 is too
    // short, 14 is long enough but not a multiple of 4.
    const struct {
        float* dst;
        int step;
        QvlSize roi;
        float fx, fy;
        QvlStatus status;
    } cases[] = {
        {nullptr, 1, {0, 1}, 0, 1, QVL_ERR_NULL_PTR},
        {dst, 1, {3, 0}, 0, 1, QVL_ERR_SIZE},
        {dst, 11, {3, 2}, 0, 1, QVL_ERR_STEP},
        {dst, 14, {3, 2}, 0, 1, QVL_ERR_STEP_ALIGN},
        {dst, 12, {3, 2}, -0.0f, 1, QVL_ERR_BAD_ARG},
        {dst, 12, {3, 2}, 1, NAN, QVL_ERR_BAD_ARG},
        {dst, 12, {3, 2}, -1, 1, QVL_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliUndistortRadial_32f_C1R(src, 12, c.dst, c.step, c.roi, c.fx, c.fy, 0, 0, 0, 0,
                                                        nullptr));
        EXPECT_EQ(c.status, qvliCreateMapCameraUndistort_32f_C1R(src, 12, c.dst, c.step, c.roi, c.fx, c.fy, 0,
                                                                 0, 0, 0, 0, 0, nullptr));
    }
    EXPECT_EQ(QVL_ERR_STEP, qvliUndistortRadial_32f_C3R(src, 20, dst, 24, {2, 2}, 1, 1, 0, 0, 0, 0, nullptr));
}

TEST(Undistort, BufferSize) {
    int32_t size = 0;
    EXPECT_EQ(QVL_OK, qvliUndistortGetSize({1, 9}, &size));
    EXPECT_EQ(128, size);
    EXPECT_EQ(QVL_OK, qvliUndistortGetSize({5, 1}, &size));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliUndistortGetSize({0, 1}, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliUndistortGetSize({1, 0}, &size));
    EXPECT_EQ(QVL_ERR_SIZE, qvliUndistortGetSize({100'000'000, 1}, &size));
    // Still the value for 5 x 1, as the refused calls in between left it alone.
    EXPECT_EQ(224, size);
}
