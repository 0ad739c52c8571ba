/*
 * Checks grey-scale dilation and erosion against a plain search: dilation must give the largest
 * sum of pixel and element value, erosion the smallest. Bytes and Floats name the calls and types
 * of one pixel format, and the templates work with either. Calls go from size query to init, which
 * fills a state, and then to the dilate and erode calls that share it. GrayElement takes the first
 * two steps; expectSums takes the last and compares pixel by pixel.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <vector>

#include "qvlcv.h"
#include "support/border.h"
#include "support/image.h"

using namespace qvl::test;

struct Bytes {
    using T = uint8_t;
    using Value = int32_t;
    static constexpr auto getSize = qvliMorphGrayGetSize_8u_C1R;
    static constexpr auto init = qvliMorphGrayInit_8u_C1R;
    static constexpr auto dilate = qvliGrayDilateBorder_8u_C1R, erode = qvliGrayErodeBorder_8u_C1R;
};
struct Floats {
    using T = float;
    using Value = float;
    static constexpr auto getSize = qvliMorphGrayGetSize_32f_C1R;
    static constexpr auto init = qvliMorphGrayInit_32f_C1R;
    static constexpr auto dilate = qvliGrayDilateBorder_32f_C1R, erode = qvliGrayErodeBorder_32f_C1R;
};

// A structuring element and its state, which has exactly the reported size.
template <class Form>
struct GrayElement {
    QvlSize size;
    QvlPoint anchor;
    std::vector<typename Form::Value> values;
    Buffer state;

    // The state is sized by a call that already reads size and values, so both must be declared
    // before it: members are initialised in the order of their declaration, not of this list.
    GrayElement(QvlSize s, QvlPoint a, QvlSize roi, std::vector<typename Form::Value> v)
        : size(s), anchor(a), values(std::move(v)), state(reportedSize(roi)) {
        EXPECT_EQ(QVL_OK, Form::init(state, roi, values.data(), size, anchor));
    }
    int32_t reportedSize(QvlSize roi) const {
        int32_t bytes = 0;
        EXPECT_EQ(QVL_OK, Form::getSize(roi, values.data(), size, &bytes));
        // Elements take four bytes in both formats, after a fixed 32, and the ROI adds nothing: 3
        // x 3 gives 68.
        EXPECT_EQ(32 + 4 * size.width * size.height, bytes);
        return bytes;
    }
};

template <class Form>
void expectSums(const Image<typename Form::T>& src, GrayElement<Form>& element) {
    using T = typename Form::T;
    Image<T> dilated(src.width(), src.height()), eroded(src.width(), src.height());
    ASSERT_EQ(QVL_OK, Form::dilate(src.data(), src.step(), dilated.data(), dilated.step(), src.size(),
                                   QVL_BORDER_REPLICATE, element.state));
    ASSERT_EQ(QVL_OK, Form::erode(src.data(), src.step(), eroded.data(), eroded.step(), src.size(),
                                  QVL_BORDER_REPLICATE, element.state));
    const auto read = [](int64_t p, int64_t n) {
        return *borderSource(p, n, QVL_BORDER_REPLICATE, false, false);
    };
    const double lowest = std::numeric_limits<T>::lowest(), highest = std::numeric_limits<T>::max();
    for (int64_t y = 0; y < src.height(); ++y) {
        for (int64_t x = 0; x < src.width(); ++x) {
            double largest = lowest, smallest = highest;
            for (int64_t j = 0; j < element.size.height; ++j) {
                for (int64_t i = 0; i < element.size.width; ++i) {
                    // The element is not turned around for either operation, and erosion adds its
                    // values too. With anchor (1, 1), pixel (0, 0) and i = j = 0 the position is
                    // (-1, -1), which replication moves to (0, 0).
                    const double sum = double(src.at(read(x + i - element.anchor.x, src.width()),
                                                     read(y + j - element.anchor.y, src.height()))) +
                                       double(element.values[j * element.size.width + i]);
                    largest = std::max(largest, sum);
                    smallest = std::min(smallest, sum);
                }
            }
            // Bytes saturate: 200 + 400 is expected as 255, 10 - 400 as 0. One bound for each
            // result is enough, because the starting values already keep largest from falling
            // below 0 and smallest from rising above 255.
            if (sizeof(T) == 1) {
                largest = std::min(largest, highest);
                smallest = std::max(smallest, lowest);
            }
            ASSERT_EQ(largest, dilated.at(x, y)) << x << ", " << y;
            ASSERT_EQ(smallest, eroded.at(x, y)) << x << ", " << y;
        }
    }
}

template <class Form>
void expectEverySize() {
    // The element 301 wide is broader than six of the seven ROIs; from its anchor it reaches 140
    // columns to the left and 160 to the right.
    const struct {
        QvlSize size;
        QvlPoint anchor;
    } elements[] = {
        {{1, 1}, {0, 0}}, {{3, 3}, {1, 1}}, {{4, 2}, {3, 0}}, {{2, 9}, {0, 8}}, {{301, 2}, {140, 1}}};
    Random random;
    for (const QvlSize roi : {QvlSize{1, 1}, {3, 5}, {33, 4}, {128, 2}, {290, 3}, {460, 2}, {40, 200}}) {
        for (const auto& e : elements) {
            for (const int most : {20, 400}) {  // sums within the range of a byte, and far outside
                SCOPED_TRACE(testing::Message() << roi.width << " x " << roi.height << ", element of "
                                                << e.size.width << " x " << e.size.height << ", to " << most);
                std::vector<typename Form::Value> values(e.size.width * e.size.height);
                for (auto& v : values) v = random(-most, most);
                // Made for a larger ROI than it is used for.
                GrayElement<Form> element(e.size, e.anchor, {roi.width + 1, roi.height + 1}, values);
                Image<typename Form::T> src(roi.width, roi.height);
                src.randomise(random, 0, 255);
                expectSums<Form>(src, element);
            }
        }
    }
}

TEST(GrayMorphology, LargestAndSmallestSums) {
    expectEverySize<Bytes>();
    expectEverySize<Floats>();
}

TEST(GrayMorphology, ExtremeValues) {
    constexpr int32_t lowest = std::numeric_limits<int32_t>::min(),
                      highest = std::numeric_limits<int32_t>::max();
    Image<uint8_t> bytes(3, 1);
    bytes.assign([](int64_t x, int64_t, int64_t) { return uint8_t(x * 127); });
    // The reference adds in double, so 254 + 2147483647 does not wrap. The results must be 255 for
    // the highest value and 0 for the lowest.
    for (const int32_t value : {lowest, highest}) {
        GrayElement<Bytes> element({1, 1}, {0, 0}, {3, 1}, {value});
        expectSums(bytes, element);
    }
    Image<float> floats(3, 1);
    GrayElement<Floats> element({1, 1}, {0, 0}, {3, 1}, {0});
    // With -infinity everywhere, dilation must give the lowest finite float while erosion keeps
    // -infinity. With +infinity the roles swap, and erosion gives the highest finite float.
    for (const float value :
         {-std::numeric_limits<float>::infinity(), std::numeric_limits<float>::infinity()}) {
        floats.assign([&](int64_t, int64_t, int64_t) { return value; });
        expectSums(floats, element);  // the search starts from a finite value
    }
}

// The result means nothing, but the sanitisers must find nothing either.
TEST(GrayMorphology, BytesWithAStateForFloats) {
    GrayElement<Floats> element({1, 1}, {0, 0}, {1, 1}, {-0.0f});  // the bits of the lowest int32
    uint8_t src = 7, dst = 0;
    EXPECT_EQ(QVL_OK, Bytes::dilate(&src, 1, &dst, 1, {1, 1}, QVL_BORDER_REPLICATE, element.state));
}

TEST(GrayMorphology, FirstFailureDecides) {
    const int32_t values[6] = {};
    int32_t bytes = -1;
    Buffer state(32 + 4 * 6);
    // Several rows carry more than one fault, so the status shows which check comes first. The
    // size query takes no anchor and therefore accepts the bad ones. The last row must succeed and
    // stay last: its init leaves the state, made for a ROI of 4 x 2, that the calls below use.
    const struct {
        const int32_t* values;
        QvlSize roi, size;
        QvlPoint anchor;
        QvlStatus getSize, init;
    } prepared[] = {
        {nullptr, {0, 1}, {3, 2}, {0, 0}, QVL_ERR_NULL_PTR, QVL_ERR_NULL_PTR},
        {values, {0, 1}, {3, 2}, {3, 0}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {values, {1, 1}, {3, 0}, {3, 0}, QVL_ERR_SIZE, QVL_ERR_SIZE},
        {values, {1, 1}, {32768, 16384}, {0, 0}, QVL_ERR_SIZE, QVL_ERR_SIZE},  // 2^31 bytes and the start
        {values, {1, 1}, {3, 2}, {3, 0}, QVL_OK, QVL_ERR_ANCHOR},
        {values, {1, 1}, {3, 2}, {-1, 0}, QVL_OK, QVL_ERR_ANCHOR},
        {values, {1, 1}, {3, 2}, {0, 2}, QVL_OK, QVL_ERR_ANCHOR},
        {values, {4, 2}, {3, 2}, {2, 1}, QVL_OK, QVL_OK},
    };
    for (const auto& c : prepared) {
        EXPECT_EQ(c.getSize, qvliMorphGrayGetSize_8u_C1R(c.roi, c.values, c.size, &bytes));
        EXPECT_EQ(c.init, qvliMorphGrayInit_8u_C1R(state, c.roi, c.values, c.size, c.anchor));
    }

    float src[8] = {}, dst[8];
    // Four floats need a step of 16: 15 is too short, while 18 is long enough but no multiple of
    // four. Border 3 is reported after the steps but before the ROI that is too wide. The 2 x 3
    // ROI has fewer pixels than 4 x 2 and still fails, as its height alone exceeds the limit.
    const struct {
        float* dst;
        QvlSize roi;
        int32_t srcStep, dstStep;
        QvlBorderType border;
        QvlStatus status;
    } calls[] = {
        {nullptr, {0, 1}, 16, 16, 1, QVL_ERR_NULL_PTR}, {dst, {0, 1}, 15, 16, 1, QVL_ERR_SIZE},
        {dst, {4, 1}, 18, 15, 1, QVL_ERR_STEP},         {dst, {4, 1}, 18, 16, 3, QVL_ERR_STEP_ALIGN},
        {dst, {5, 1}, 20, 20, 3, QVL_ERR_BAD_ARG},      {dst, {4, 2}, 16, 16, 0x11, QVL_ERR_BAD_ARG},
        {dst, {5, 1}, 20, 20, 1, QVL_ERR_SIZE},  // larger than the state was made for
        {dst, {2, 3}, 8, 8, 1, QVL_ERR_SIZE},           {dst, {4, 2}, 16, 16, 1, QVL_OK},
    };
    for (const auto& c : calls) {
        EXPECT_EQ(c.status,
                  qvliGrayErodeBorder_32f_C1R(src, c.srcStep, c.dst, c.dstStep, c.roi, c.border, state));
    }
}
