/*
 * Feeds colours to the background model and checks the mask and the learnt background after each
 * frame. Video keeps the state buffer together with its images: the constructor sizes and
 * initialises the state, learn updates it with a frame and then reads the background from it, and
 * see does this for a video of one pixel. Since the state carries over from frame to frame, the
 * order of the calls within a test is part of the test.
 */
#include <gtest/gtest.h>

#include <array>
#include <memory>

#include "qvlcv.h"
#include "support/image.h"

using namespace qvl::test;

using Colour = std::array<uint8_t, 3>;

constexpr Colour grey(uint8_t v) { return {v, v, v}; }

// The values are positional and must follow the field order of QvlFgmmModel. The tests count on
// 127 as the mask value of a shadow.
QvlFgmmModel usual() { return {200, 3, 225, 4, 1125, 16, 0.9f, 9, 0.05f, 127, 1, 0.5f}; }

// A video with its state.
class Video {
  public:
    Video(int width, int height, const QvlFgmmModel& model, int maxComponents = 3)
        : frame(width, height, 3), mask(width, height), background(width, height, 3) {
        // The state can only be allocated once the library has named its size, hence the pointer.
        // Failures are reported with EXPECT because ASSERT returns from the function, which a
        // constructor does not allow.
        int32_t size = 0;
        EXPECT_EQ(QVL_OK, qvliFGMMGetBufferSize_8u_C3R(mask.size(), maxComponents, &size));
        state = std::make_unique<Buffer>(size);
        EXPECT_EQ(QVL_OK, qvliFGMMInit_8u_C3R(mask.size(), maxComponents, &model, *state));
    }

    // The foreground call must come first: it updates the state from which the background is then
    // read. A negative rate leaves the choice of the learning rate to the library.
    void learn(double rate, const QvlFgmmModel* model = nullptr) {
        ASSERT_EQ(QVL_OK, qvliFGMMForeground_8u_C3R(frame.data(), frame.step(), mask.data(), mask.step(),
                                                    mask.size(), *state, model, rate));
        ASSERT_EQ(QVL_OK,
                  qvliFGMMBackground_8u_C3R(background.data(), background.step(), mask.size(), *state));
    }

    // For videos of one pixel: what the mask says of the next colour, and the background.
    int see(const Colour& colour, double rate = -1, const QvlFgmmModel* model = nullptr) {
        frame.assign([&](int64_t, int64_t, int64_t c) { return colour[c]; });
        learn(rate, model);
        return mask.at(0, 0);
    }
    Colour learnt() const { return {background.at(0, 0, 0), background.at(0, 0, 1), background.at(0, 0, 2)}; }

    Image<uint8_t> frame, mask, background;
    std::unique_ptr<Buffer> state;
};

TEST(Background, LearnsWhatStays) {
    Video video(1, 1, usual());
    // Before any frame has been learnt the background is white.
    ASSERT_EQ(QVL_OK, qvliFGMMBackground_8u_C3R(video.background.data(), 3, {1, 1}, *video.state));
    EXPECT_EQ(grey(255), video.learnt());

    EXPECT_EQ(127, video.see({100, 120, 80})) << "the first colour counts as its own shadow";
    // {60, 72, 48} is the learnt colour at 0.6 of its brightness and passes as a shadow; {30, 36,
    // 24}, at 0.3, does not. {102, 119, 80} is close enough to count as the same colour. At a rate
    // of 0.01 none of them shifts the background visibly.
    const struct {
        Colour colour;
        int mask;
    } frames[] = {
        {{100, 120, 80}, 0},  {{60, 72, 48}, 127}, {{30, 36, 24}, 255},  // too dark for a shadow
        {{200, 20, 20}, 255}, {{102, 119, 80}, 0},
    };
    for (const auto& f : frames) EXPECT_EQ(f.mask, video.see(f.colour, 0.01)) << int(f.colour[0]);
    EXPECT_EQ((Colour{100, 120, 80}), video.learnt());

    // Forty frames at 0.1 shrink the share of the old colour to roughly 0.9^40, about 0.015, so
    // the new one takes over as background.
    for (int i = 0; i < 40; ++i) video.see({200, 20, 20}, 0.1);
    EXPECT_EQ(0, video.see({200, 20, 20}));
    EXPECT_EQ((Colour{200, 20, 20}), video.learnt());

    EXPECT_EQ(255, Video(1, 1, usual()).see(grey(0))) << "black is no shadow";

    QvlFgmmModel model = usual();
    model.backgroundWeight = -1;
    Video foreground(1, 1, model);
    foreground.see(grey(50));
    EXPECT_EQ(grey(50), foreground.learnt()) << "the heaviest Gaussian counts in any case";
}

TEST(Background, LearningRate) {
    QvlFgmmModel model = usual();
    // Without pruning the single Gaussian moves by the rate alone, so the expected colour is old +
    // rate * (new - old).
    model.pruneFactor = 0;
    // In the third channel, which goes from 0 to 16, the rate can be read off: 8 means 1/2 and 4
    // means 1/4. A history of 2 caps the divisor at 2, and a history of 0 takes over the second
    // frame entirely.
    const struct {
        uint32_t history;
        double rate;
        Colour expected;
    } cases[] = {
        {200, 0.5, {100, 102, 8}},                            // 100.5 and 101.5: ties go to the even number
        {200, 0, {100, 101, 0}},   {200, -1, {100, 101, 4}},  // the second frame: 1 / min(4, history)
        {2, -1, {100, 102, 8}},    {0, -1, {101, 102, 16}},
    };
    for (const auto& c : cases) {
        model.history = c.history;
        Video video(1, 1, model);
        video.see({100, 101, 0});
        EXPECT_EQ(0, video.see({101, 102, 16}, c.rate));
        EXPECT_EQ(c.expected, video.learnt()) << "history " << c.history << ", rate " << c.rate;
    }
}

TEST(Background, EveryPixelLearnsForItself) {
    constexpr int width = 7, height = 3;
    Random random;
    Video whole(width, height, usual());
    std::vector<std::unique_ptr<Video>> pixels(width * height);
    // Each pixel of the large video gets a one-pixel twin. The automatic rate depends on the
    // number of frames seen, so every twin has to be shown each frame exactly once.
    for (auto& pixel : pixels) pixel = std::make_unique<Video>(1, 1, usual());
    for (int i = 0; i < 50; ++i) {
        whole.frame.assign([&](int64_t x, int64_t, int64_t c) {
            // Three values in four stay near a level fixed by column and channel, at most 209, and
            // the rest are arbitrary, so background and foreground both occur among neighbours.
            return static_cast<uint8_t>(random(0, 3) ? 20 * x + 40 * c + random(0, 9) : random(0, 255));
        });
        whole.learn(-1);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const auto colour = [&](const Image<uint8_t>& image) -> Colour {
                    return {image.at(x, y, 0), image.at(x, y, 1), image.at(x, y, 2)};
                };
                Video& pixel = *pixels[y * width + x];
                ASSERT_EQ(pixel.see(colour(whole.frame)), whole.mask.at(x, y));
                ASSERT_EQ(pixel.learnt(), colour(whole.background));
            }
        }
    }
}

TEST(Background, FewerGaussiansThanBefore) {
    Video video(1, 1, usual());
    // Three greys far apart occupy all three Gaussians before the model is cut down to one. From
    // then on every change of colour has to replace the only Gaussian left.
    for (const uint8_t v : {0, 100, 200}) video.see(grey(v));
    QvlFgmmModel one = usual();
    one.componentCount = 1;
    for (int i = 0; i < 300; ++i) {
        const Colour colour = grey(i % 2 ? 0 : 100);
        video.see(colour, -1, &one);
        ASSERT_EQ(colour, video.learnt());
    }
}

TEST(Background, RecoversWhenEveryGaussianWasDropped) {
    QvlFgmmModel model = usual();
    model.detectShadows = 0;
    Video video(1, 1, model);
    // A rate of 1 gives all the weight to the newest colour, so the earlier ones are dropped. With
    // shadows off, the first colour gives 255 instead of 127.
    for (const uint8_t v : {0, 100, 200}) EXPECT_EQ(255, video.see(grey(v), 1.0));
    EXPECT_EQ(0, video.see(grey(200), 0.01));
    EXPECT_EQ(grey(200), video.learnt());

    EXPECT_EQ(255, video.see(grey(100), 0)) << "fits a dropped one, and nothing may be learnt";
    for (int i = 0; i < 20; ++i) video.see(grey(100), 0.5);
    EXPECT_EQ(0, video.see(grey(100)));
    EXPECT_EQ(grey(100), video.learnt());
}

TEST(Background, SizeOfTheState) {
    int32_t size = 0;
    EXPECT_EQ(QVL_OK, qvliFGMMGetBufferSize_8u_C3R({2, 2}, 3, &size));
    EXPECT_EQ(800, size);
    const QvlFgmmModel model = usual();
    Buffer state(800);
    // The size query and the initialiser must refuse the same arguments in the same order: first
    // the size, then the number of components. 40000 x 40000 pixels of five Gaussians are 8
    // billion, far beyond what an int32_t can count.
    const struct {
        QvlSize roi;
        int maxComponents;
        QvlStatus status;
    } cases[] = {
        {{0, 2}, 0, QVL_ERR_SIZE},
        {{2, 2}, 0, QVL_ERR_BAD_ARG},
        {{2, 2}, 256, QVL_ERR_BAD_ARG},
        {{40000, 40000}, 5, QVL_ERR_SIZE},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status, qvliFGMMGetBufferSize_8u_C3R(c.roi, c.maxComponents, &size));
        EXPECT_EQ(c.status, qvliFGMMInit_8u_C3R(c.roi, c.maxComponents, &model, state));
    }
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFGMMGetBufferSize_8u_C3R({0, 0}, 0, nullptr));
    EXPECT_EQ(QVL_ERR_NULL_PTR, qvliFGMMInit_8u_C3R({0, 0}, 0, nullptr, state));
}

TEST(Background, FirstFailureDecides) {
    Video video(4, 2, usual());
    uint8_t pixels[36] = {}, mask[12] = {};
    QvlFgmmModel model = usual();
    // The state was made for three Gaussians, so a model that asks for four is refused, as is one
    // that asks for none further down.
    model.componentCount = 4;
    const struct {
        uint8_t* dst;
        int step;
        QvlSize roi;
        QvlStatus status;
    } cases[] = {
        {nullptr, 0, {0, 1}, QVL_ERR_NULL_PTR}, {mask, 0, {0, 1}, QVL_ERR_STEP},  // before the size
        {mask, 1, {0, 1}, QVL_ERR_SIZE},        {mask, 1, {5, 1}, QVL_ERR_SIZE},  // wider than the state
        {mask, 1, {4, 3}, QVL_ERR_SIZE},        {mask, 1, {4, 2}, QVL_ERR_BAD_ARG},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.status,
                  qvliFGMMForeground_8u_C3R(pixels, 12, c.dst, c.step, c.roi, *video.state, &model, -1));
        // The background call takes no model, so the row that fails only because of the model
        // succeeds here.
        const QvlStatus withoutModel = c.status == QVL_ERR_BAD_ARG ? QVL_OK : c.status;
        EXPECT_EQ(withoutModel,
                  qvliFGMMBackground_8u_C3R(c.dst ? pixels : nullptr, c.step, c.roi, *video.state));
    }
    model.componentCount = 0;
    EXPECT_EQ(QVL_ERR_BAD_ARG,
              qvliFGMMForeground_8u_C3R(pixels, 12, mask, 4, {4, 2}, *video.state, &model, -1));
    // An ROI smaller than the state is accepted.
    EXPECT_EQ(QVL_OK, qvliFGMMForeground_8u_C3R(pixels, 12, mask, 4, {2, 2}, *video.state, nullptr, -1));
}
