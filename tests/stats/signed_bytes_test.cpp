// The statistics of signed bytes, which no export has.
#include <gtest/gtest.h>

#include "stats/mean.h"
#include "stats/min_max.h"
#include "stats/norm.h"
#include "stats/sample.h"

using namespace qvl;
using namespace qvl::test;

namespace {

// A sample with values over the whole range.
struct SignedSample : Sample<int8_t> {
    // The base class draws the mask and fills the image with a limit of 0. The pixels are then
    // overwritten, including those that do not count, so a wrongly included pixel usually changes
    // the result.
    SignedSample(Random& random, int64_t width, int32_t channelOfInterest, bool underMask)
        : Sample(random, width, channelOfInterest, underMask, 0) {
        image.randomise(random, -128, 127);
    }
    View<const int8_t> view() const { return {image.data(), image.step()}; }
    // Sets the mask and the channel only where the sample uses them, and leaves the defaults of
    // Selection otherwise.
    Selection selection() const {
        Selection which;
        if (masked) which.mask = View{mask.data(), mask.step()};
        if (coi) which.coi = coi;
        return which;
    }
};

template <QvlNorm kind>
void expectRelative(const SignedSample& a, const SignedSample& b) {
    const auto add = [](int64_t& total, int value) {
        const int64_t term = kind == QVL_NORM_L2 ? value * value : std::abs(value);
        total = kind == QVL_NORM_INF ? std::max(total, term) : total + term;
    };
    int64_t difference = 0, reference = 0;
    a.each([&](int64_t x, int64_t y, int value) {
        // The subtraction is done in int, so 127 - -128 = 255 does not wrap as it would in 8 bits.
        add(difference, value - b.image.at(x, y, b.channel()));
        add(reference, b.image.at(x, y, b.channel()));
    });
    // The totals are compared before any root or division. They are whole numbers, so they must be
    // equal, with no tolerance.
    const auto totals = norms::measureRelative<kind>(a.view(), b.view(), a.selection(), a.image.size());
    EXPECT_EQ(difference, totals.difference) << "norm " << kind << ", width " << a.image.width();
    EXPECT_EQ(reference, totals.reference) << "norm " << kind << ", width " << a.image.width();
}

}  // namespace

TEST(SignedBytes, Sums) {
    Random random;
    eachForm([&](int64_t width, int32_t coi, bool masked) {
        const SignedSample sample(random, width, coi, masked);
        int64_t count = 0, total = 0, squares = 0;
        sample.each([&](int64_t, int64_t, int v) { count += 1, total += v, squares += v * v; });
        const auto plain = sumSelected(sample.view(), sample.selection(), sample.image.size());
        const auto both = sumSelectedWithSquares(sample.view(), sample.selection(), sample.image.size());
        // The count is compared along with the total, because an empty selection and one whose
        // values cancel both total 0.
        ASSERT_EQ(std::tie(total, count), std::tie(plain.total, plain.count));
        ASSERT_EQ(std::tie(total, squares, count), std::tie(both.total, both.squares, both.count));
    });
}

TEST(SignedBytes, RelativeNorms) {
    Random random;
    eachForm([&](int64_t width, int32_t coi, bool masked) {
        if (!masked) return;
        const SignedSample a(random, width, coi, masked), b(random, width, coi, masked);
        expectRelative<QVL_NORM_INF>(a, b);
        expectRelative<QVL_NORM_L1>(a, b);
        expectRelative<QVL_NORM_L2>(a, b);
    });
}

TEST(SignedBytes, RowsOfTheExtremes) {
    Image<int8_t> image(37, 4);
    // The ramp runs from -18 to 18 in each row, so the values set below are the extremes. Both
    // occur again in row 3, which must not displace the earlier rows 1 and 2.
    image.assign([](int64_t x, int64_t, int64_t) { return int8_t(x - 18); });
    image.at(3, 1) = image.at(0, 3) = -128;
    image.at(36, 2) = image.at(5, 3) = 100;
    Gather<int8_t> gather({image.data(), image.step()}, {});
    const auto found = [&](ExtremeRows<int8_t> start) {
        const auto [range, lowRow, highRow] = findExtremeRows(gather, image.size(), start);
        return std::vector<int64_t>{range.low, lowRow, range.high, highRow};
    };
    EXPECT_EQ((std::vector<int64_t>{-128, 1, 100, 2}), found({}));
    // The start already holds 100 as the high value with row 9, and the 100 in row 2 does not
    // replace it. The low value 0 gives way to -128 in row 1.
    EXPECT_EQ((std::vector<int64_t>{-128, 1, 100, 9}), found({{0, 100}, 9, 9}))
        << "an equal value replaces nothing";
}
