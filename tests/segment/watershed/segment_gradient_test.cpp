/*
 * Checks the growing of regions by colour difference on small pictures, on random images and with
 * bad arguments. The random test gives the same source and markers to the library, through
 * segment, and to expectedRegions, a slow model that keeps waiting pixels in a sorted map, and
 * then compares the two label images as text. Both work in place on the markers, so each gets its
 * own copy. In both, the outermost ring of pixels becomes a barrier as soon as there is anything
 * to grow.
 */
#include <map>

#include "markers.h"

using namespace qvl::test;

// In 8-bit labels the boundary is 254 and the barrier 255, which the pictures show as B and L.
constexpr int boundary = QVL_SEGMENT_BOUNDARY, barrier = QVL_SEGMENT_BARRIER;

// The three-channel size query serves both channel counts. A failed ASSERT leaves only this
// helper, and the calling test goes on to compare the labels.
static void segment(const Image<uint8_t>& src, Image<uint8_t>& marker, QvlNorm norm, int flag) {
    int32_t size = 0;
    ASSERT_EQ(QVL_OK, qvliSegmentGradientGetBufferSize_8u_C3R(src.size(), &size));
    const auto function = src.channels() == 1 ? qvliSegmentGradient_8u_C1IR : qvliSegmentGradient_8u_C3IR;
    ASSERT_EQ(QVL_OK, function(src.data(), src.step(), marker.data(), marker.step(), src.size(), norm, flag,
                               Buffer(size)));
}

// In the third picture the step from 1 to 5 parts the regions: both free pixels have a neighbour
// at difference 0 and take its label. With lines, the left one is settled first and becomes 1; the
// right one then sees that 1 beside its own label 2 and turns into B.
TEST(SegmentGradient, SmallImages) {
    const struct {
        const char *source, *markers;
        int norm, flag;
        const char* labels;
    } cases[] = {
        {"00 / 00 / 00", "10 / 00 / 02", 0, 0, "10 / 00 / 02"},           // no pixel inside the ring
        {"000 / 000 / 000", "111 / 101 / 111", 0, 0, "111 / 101 / 111"},  // the ring labels nobody
        {"111555 / 111555 / 111555", "000000 / 010020 / 000000", 1, 0, "LLLLLL / L1122L / LLLLLL"},
        {"111555 / 111555 / 111555", "000000 / 010020 / 000000", 1, QVL_WATERSHED_LINES_4,
         "LLLLLL / L11B2L / LLLLLL"},
        {"111555 / 111555 / 111555", "000000 / 010020 / 000000", 0, QVL_WATERSHED_LINES_8,
         "LLLLLL / L11B2L / LLLLLL"},
        {"00000 / 00000 / 00000", "00000 / 01020 / 00000", 1, 0, "LLLLL / L122L / LLLLL"},  // ties: the last
        {"00000 / 00000 / 00000", "00000 / 010B0 / 00000", 1, 0, "LLLLL / L11BL / LLLLL"},  // but no boundary
        {"0000000 / 0000000 / 0000000", "0000000 / 010L000 / 0000000", 1, 0, "LLLLLLL / L11L00L / LLLLLLL"},
    };
    for (const auto& c : cases) {
        Image<uint8_t> marker = picture<uint8_t>(c.markers);
        segment(picture<uint8_t>(c.source), marker, c.norm, c.flag);
        EXPECT_EQ(c.labels, text(marker)) << &c - cases;
    }
}

// The rules as one would explain them: a sorted list of waiting pixels, by difference and then by arrival.
static void expectedRegions(const Image<uint8_t>& src, Image<uint8_t>& marker, QvlNorm norm, int flag) {
    // The straight neighbours come first, so a count of 4 or 8 selects the neighbourhood. The
    // order also settles ties and arrivals and must not change.
    const int dx[] = {-1, 1, 0, 0, -1, 1, -1, 1}, dy[] = {0, 0, -1, 1, -1, -1, 1, 1};
    const int connectivity = norm == QVL_NORM_L1 ? 4 : 8, width = marker.width(), height = marker.height();
    // The arrival number makes every key unique, so no pixel replaces another of equal difference.
    std::map<std::pair<int, int>, QvlPoint> waiting;
    int arrivals = 0;
    // The channel that differs most decides: (10, 20, 30) and (13, 20, 25) are 5 apart.
    const auto difference = [&](int x, int y, int i) {
        int most = 0;
        for (int c = 0; c < src.channels(); ++c) {
            most = std::max(most, std::abs(src.at(x, y, c) - src.at(x + dx[i], y + dy[i], c)));
        }
        return most;
    };
    // The ring is overwritten below, and this copy brings it back if nothing can grow.
    const Image<uint8_t> before = marker;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (x == 0 || y == 0 || x == width - 1 || y == height - 1) marker.at(x, y) = barrier;
        }
    }
    for (int y = 1; y < height - 1; ++y) {
        for (int x = 1; x < width - 1; ++x) {
            // One more than the largest difference of two bytes, so 256 means that no labelled
            // neighbour was found.
            int least = 256;
            for (int i = 0; i < connectivity && marker.at(x, y) == 0; ++i) {
                const int other = marker.at(x + dx[i], y + dy[i]);
                if (other != 0 && other != barrier) least = std::min(least, difference(x, y, i));
            }
            if (least == 256) continue;
            waiting[{least, arrivals++}] = {x, y};
            // A waiting pixel poses as a barrier: it is not queued twice and lends no label to its
            // neighbours until its turn comes.
            marker.at(x, y) = barrier;
        }
    }
    if (waiting.empty()) {
        marker.assign([&](int64_t x, int64_t y, int64_t) { return before.at(x, y); });
        return;
    }
    while (!waiting.empty()) {
        const auto [x, y] = waiting.begin()->second;
        waiting.erase(waiting.begin());
        int least = 256, label = 0;
        for (int i = 0; i < connectivity; ++i) {
            const int other = marker.at(x + dx[i], y + dy[i]), d = difference(x, y, i);
            // Among equal differences the last neighbour wins, but a boundary does not displace a
            // label found before it.
            if (other == 0 || other == barrier || d > least || (d == least && other == boundary)) continue;
            least = d;
            label = other;
        }
        // With both flags set, eight neighbours are examined. This count does not depend on the
        // norm, so pixels can grow over four neighbours and still draw lines over eight.
        for (int i = 0; i < (flag & QVL_WATERSHED_LINES_8 ? 8 : flag & QVL_WATERSHED_LINES_4 ? 4 : 0); ++i) {
            const int other = marker.at(x + dx[i], y + dy[i]);
            if (other != 0 && other < boundary && other != label) label = boundary;
        }
        marker.at(x, y) = label;
        for (int i = 0; i < connectivity; ++i) {
            uint8_t& other = marker.at(x + dx[i], y + dy[i]);
            if (other != 0) continue;
            // Here the difference to the pixel just settled counts, not the least one over all
            // labelled neighbours as at the start. Boundary pixels pass growth on too.
            waiting[{difference(x, y, i), arrivals++}] = {x + dx[i], y + dy[i]};
            other = barrier;
        }
    }
}

TEST(SegmentGradient, RandomImages) {
    Random random;
    for (int i = 0; i < 600; ++i) {
        const int width = random(1, 30), height = random(1, 20), density = random(2, 60);
        Image<uint8_t> src(width, height, i % 2 ? 3 : 1), marker(width, height);
        // Every third image holds only the values 0 to 3, so equal differences are common and the
        // order of arrival matters.
        src.randomise(random, 0, i % 3 ? 255 : 3);
        marker.assign([&](int64_t, int64_t, int64_t) -> uint8_t {  // -1 is a barrier, -2 a boundary
            return random(0, density) ? 0 : random(-2, 4);
        });
        const QvlNorm norm = random(0, 1);
        const int flag = random(0, 3) << 6;
        Image<uint8_t> expected = marker;
        expectedRegions(src, expected, norm, flag);
        segment(src, marker, norm, flag);
        ASSERT_EQ(text(expected), text(marker)) << "image " << i << ", norm " << norm << ", flag " << flag;
    }
}

TEST(SegmentGradient, FirstFailureDecides) {
    int32_t size = -1;
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliSegmentGradientGetBufferSize_8u_C1R({0, 1}, nullptr));
    EXPECT_EQ(QVL_ERR_SIZE, qvliSegmentGradientGetBufferSize_8u_C1R({0, 1}, &size));
    // 144 million pixels at 17 bytes each come to 2,448,000,000 bytes, beyond the range of
    // int32_t.
    EXPECT_EQ(QVL_ERR_SIZE, qvliSegmentGradientGetBufferSize_8u_C3R({12000, 12000}, &size));
    EXPECT_EQ(-1, size);
    EXPECT_EQ(QVL_OK, qvliSegmentGradientGetBufferSize_8u_C1R({5, 4}, &size));
    EXPECT_EQ(17 * 20 + 115, size);

    uint8_t src[30] = {}, marker[10] = {}, buffer[500];
    const struct {
        uint8_t* buffer;
        QvlSize roi;
        int srcStep, markerStep, norm;
        QvlStatus status;
    } cases[] = {
        {nullptr, {0, 1}, 0, 0, 2, QVL_ERR_NULL_PTR},    {buffer, {5, 0}, 0, 0, 2, QVL_ERR_SIZE},
        {buffer, {12000, 12000}, 0, 0, 2, QVL_ERR_SIZE}, {buffer, {5, 2}, 14, 5, 2, QVL_ERR_STEP},
        {buffer, {5, 2}, 15, 4, 2, QVL_ERR_STEP},        {buffer, {5, 2}, 15, 5, 2, QVL_ERR_BAD_ARG},
        {buffer, {5, 2}, 15, 5, -1, QVL_ERR_BAD_ARG},    {buffer, {5, 2}, 15, 5, 1, QVL_OK},
    };
    // Each case mends the error reported before it: null pointer, size, source step, marker step,
    // norm. A source row needs 5 x 3 = 15 bytes, a marker row 5.
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliSegmentGradient_8u_C3IR(src, c.srcStep, marker, c.markerStep, c.roi, c.norm,
                                                        0, c.buffer))
            << &c - cases;
    }
}
