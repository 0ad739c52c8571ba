/*
 * Checks the watershed that floods from a queue, for 8-bit sources with 8-bit and 16-bit labels.
 * Small pictures fix single rules, such as who wins a tie and which pixel becomes a line. For
 * random images expectSameFloods runs expectedFlood, a slow model built on a sorted map, on a copy
 * of the markers and compares its labels with those of the library. The highest value of the label
 * type stands for a line in both.
 */
#include <map>

#include "markers.h"

using namespace qvl::test;

TEST(WatershedQueue, SmallImages) {
    const int lines4 = QVL_WATERSHED_LINES_4, lines8 = QVL_WATERSHED_LINES_8, both = lines4 | lines8;
    const struct {
        const char *source, *markers;
        int norm, flag;
        const char* labels;
    } cases[] = {
        {"7", "0", 1, 0, "0"},
        {"000 / 000", "000 / 000", 0, both, "000 / 000"},
        {"00", "12", 1, 0, "12"},
        {"00", "12", 1, lines8, "L2"},  // the first of a pair becomes the line
        {"000", "102", 1, 0, "112"},
        {"000", "201", 1, 0, "221"},
        {"000", "102", 1, lines4, "1L2"},
        {"509", "100", 1, 0, "111"},
        {"39192", "10002", 1, 0, "11222"},  // the lower seed was first at the upper level
        {"39193", "10002", 1, 0, "11122"},
        {"39193", "10002", 1, lines4, "11L22"},
        {"00 / 00", "10 / 02", 0, lines4, "1L / L2"},
        {"00 / 00", "10 / 02", 1, lines8, "L2 / 22"},
        {"00 / 00", "10 / 02", 1, both, "L2 / 22"},
        {"000 / 000 / 000", "100 / 000 / 002", 0, 0, "111 / 112 / 122"},
        {"000 / 000 / 000", "100 / 000 / 002", 1, lines4, "11L / 1L2 / L22"},
        {"000 / 000 / 000", "100 / 000 / 002", 0, lines8, "111 / 1LL / 1L2"},
        {"000 / 000 / 000", "102 / 000 / 200", 0, lines4, "1L2 / LL2 / 222"},
        {"000 / 000 / 000", "102 / 000 / 200", 1, lines4, "1L2 / L22 / 222"},
        {"000", "L00", 1, 0, "LLL"},
        {"0000", "L003", 1, lines4, "LL33"},
    };
    for (const auto& c : cases) {
        const int flag = c.flag | QVL_WATERSHED_QUEUE | QVL_WATERSHED_RASTER;  // the queue wins
        // The pictures serve both label types, since L is read and printed as the highest value of
        // either.
        EXPECT_EQ(c.labels, (watershed<uint8_t, uint8_t>(c.source, c.markers, c.norm, flag))) << &c - cases;
        EXPECT_EQ(c.labels, (watershed<uint8_t, uint16_t>(c.source, c.markers, c.norm, flag))) << &c - cases;
    }
}

// The flood as one would explain it: a sorted list of waiting pixels, by level and then by arrival.
template <class Label>
static void expectedFlood(const Image<uint8_t>& src, Image<Label>& marker, QvlNorm norm, int flag) {
    const Label line = std::numeric_limits<Label>::max();
    const int dx[] = {-1, 1, 0, 0, -1, 1, -1, 1}, dy[] = {0, 0, -1, 1, -1, -1, 1, 1};
    const bool lines4 = flag & QVL_WATERSHED_LINES_4, lines8 = flag & QVL_WATERSHED_LINES_8;
    // Arrival numbers are unique, so pixels of one level keep their order and none is lost.
    std::map<std::pair<int, int>, QvlPoint> waiting;
    int arrivals = 0;
    const auto at = [&](int x, int y) {
        // Outside the image counts as a line: it is neither free to be flooded nor a region of its
        // own, so the loops need no range checks.
        return x >= 0 && y >= 0 && x < marker.width() && y < marker.height() ? marker.at(x, y) : line;
    };
    // The label of the only region around, `line` for several, 0 for none.
    const auto regions = [&](int x, int y, int count, Label region) {
        for (int i = 0; i < count; ++i) {
            const Label other = at(x + dx[i], y + dy[i]);
            if (other == 0 || other == line || other == region) continue;
            if (region != 0) return line;
            region = other;
        }
        return region;
    };
    const int connectivity = norm == QVL_NORM_L1 ? 4 : 8;
    for (int y = 0; y < marker.height(); ++y) {
        for (int x = 0; x < marker.width(); ++x) {
            if (at(x, y) == 0) continue;
            bool waits = false;
            for (int i = 0; i < connectivity; ++i) waits |= at(x + dx[i], y + dy[i]) == 0;
            if (waits) waiting[{src.at(x, y), arrivals++}] = {x, y};
            // The rewriting happens during the walk, so a later seed already sees the line: of the
            // touching seeds 1 and 2 the first becomes L, and the second then finds no other
            // region and stays 2.
            if ((lines4 || lines8) && at(x, y) != line)
                marker.at(x, y) = regions(x, y, lines8 ? 8 : 4, at(x, y));
        }
    }
    while (!waiting.empty()) {
        const int level = waiting.begin()->first.first;
        // The point is copied, because erasing the entry would leave a reference dangling.
        const QvlPoint p = waiting.begin()->second;
        waiting.erase(waiting.begin());
        for (int i = 0; i < connectivity; ++i) {
            const int x = p.x + dx[i], y = p.y + dy[i];
            if (at(x, y) != 0) continue;
            // The level never falls along a path: from a seed at 5, a pixel of source 0 waits at 5
            // as well, and a 9 behind it at 9.
            waiting[{std::max<int>(level, src.at(x, y)), arrivals++}] = {x, y};
            // With both line flags four neighbours count here, while the seeds above were compared
            // over eight.
            const Label region = regions(x, y, lines4 ? 4 : 8, 0);
            // A pixel gets its label when it joins the queue, not when it leaves, so it cannot
            // join twice. If it has nothing but lines and free pixels around it, it becomes a line
            // too: from L003 the flood makes LL33.
            marker.at(x, y) = !lines4 && !lines8 ? at(p.x, p.y) : region == 0 ? line : region;
        }
    }
}

template <class Label>
static void expectSameFloods() {
    Random random;
    for (int i = 0; i < 400; ++i) {
        const int width = random(1, 40), height = random(1, 20), density = random(2, 60);
        Image<uint8_t> src(width, height);
        Image<Label> marker(width, height);
        // Even images hold only the values 0 to 4, which leaves much of the result to the order of
        // arrival.
        src.randomise(random, 0, i % 2 ? 255 : 4);
        marker.assign([&](int64_t, int64_t, int64_t) -> Label {  // -1 is as high as a line
            return random(0, density) ? 0 : random(0, 5) - 1;
        });
        const QvlNorm norm = random(0, 1);
        const int flag = QVL_WATERSHED_QUEUE | random(0, 3) << 6;
        // The library grows the markers in place, so the model needs its copy before that call.
        Image<Label> expected = marker;
        expectedFlood(src, expected, norm, flag);
        ASSERT_EQ(QVL_OK, grow(src, marker, norm, flag));
        ASSERT_EQ(text(expected), text(marker)) << "image " << i << ", norm " << norm << ", flag " << flag;
    }
}

TEST(WatershedQueue, RandomImages) {
    expectSameFloods<uint8_t>();
    expectSameFloods<uint16_t>();
}
