/*
 * Checks the in-place marking of borders between labelled regions against a plain raster scan, for
 * both norms and two pixel types. Random images are marked by both and must agree in every pixel;
 * a second test fixes the order in which bad arguments are reported.
 */
#include <gtest/gtest.h>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

template <class T, class Call>
static void expectBoundaries(Call boundSegments) {
    Random random;
    for (int width = 1; width <= 20; ++width) {
        for (const QvlNorm norm : {QVL_NORM_L1, QVL_NORM_INF}) {
            const T val = std::numeric_limits<T>::max();
            Image<T> image(width, 9);
            // About one pixel in ten is val already; of the others 0 to 7 become label 0, and 8
            // and 9 become label 1.
            image.assign([&](int64_t, int64_t, int64_t) { return random(0, 9) ? T(random(0, 9) / 8) : val; });
            Image<T> expected = image;
            for (int y = 0; y < 9; ++y) {
                for (int x = 0; x < width; ++x) {
                    const T label = expected.at(x, y);
                    const QvlPoint before[] = {{x - 1, y}, {x, y - 1}, {x - 1, y - 1}, {x + 1, y - 1}};
                    // L1 takes only the first two entries, left and above, so their place in the
                    // list matters.
                    for (int i = 0; i < (norm == QVL_NORM_L1 ? 2 : 4); ++i) {
                        const auto [nx, ny] = before[i];
                        if (nx < 0 || nx >= width || ny < 0) continue;
                        const T other = expected.at(nx, ny);
                        // Marks are written into the image being read, and a marked neighbour no
                        // longer counts. In a top row 0 1 0 the second pixel becomes val and the
                        // third stays 0.
                        if (other != val && other != label) expected.at(x, y) = val;
                    }
                }
            }
            ASSERT_EQ(QVL_OK, boundSegments(image.data(), image.step(), image.size(), val, norm));
            for (int y = 0; y < 9; ++y) {
                for (int x = 0; x < width; ++x) {
                    ASSERT_EQ(expected.at(x, y), image.at(x, y))
                        << "width " << width << " at " << x << ", " << y;
                }
            }
        }
    }
}

TEST(BoundSegments, MarksTheLaterOfTwoPixels) {
    expectBoundaries<uint8_t>(qvliBoundSegments_8u_C1IR);
    expectBoundaries<uint16_t>(qvliBoundSegments_16u_C1IR);
}

TEST(BoundSegments, FirstFailureDecides) {
    // Two 16-bit pixels need 4 bytes, so step 3 is too short and step 5 only misaligned.
    uint16_t p[4] = {};
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliBoundSegments_16u_C1IR(nullptr, 3, {0, 2}, 9, 2));
    EXPECT_EQ(QVL_ERR_SIZE, qvliBoundSegments_16u_C1IR(p, 3, {0, 2}, 9, 2));
    EXPECT_EQ(QVL_ERR_STEP, qvliBoundSegments_16u_C1IR(p, 3, {2, 2}, 9, 2));
    EXPECT_EQ(QVL_ERR_STEP_ALIGN, qvliBoundSegments_16u_C1IR(p, 5, {2, 2}, 9, 2));
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliBoundSegments_16u_C1IR(p, 4, {2, 2}, 9, 2));
    EXPECT_EQ(QVL_ERR_BAD_ARG, qvliBoundSegments_16u_C1IR(p, 4, {2, 2}, 9, -1));
}
