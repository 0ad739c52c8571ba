/*
 * Benchmarks pyramidal Lucas-Kanade tracking on two views of one drawing, offset against each
 * other by a known amount. Each view is a four-level pyramid averaged straight from the drawing,
 * and a fixed grid of points is followed from the first view to the second. The pyramids are built
 * once per case, while the state is initialised and the points are reset in every run.
 */
#include <memory>

#include "measure.h"
#include "shapes.h"

using namespace qvl::bench;

constexpr int levels = 4, points = 500;

// The part of a larger drawing from (x0, y0) on, and its means over 2 x 2, 4 x 4 and 8 x 8 pixels.
template <class T>
struct Frame {
    std::vector<Picture<T>> pictures;
    void* images[levels];
    QvlSize sizes[levels];
    double scales[levels];
    int32_t steps[levels];
    // Points to the arrays of this same object, so a Frame must not be copied or moved. Being
    // declared after them, it finds them already in place; the last value is the index of the top
    // level.
    QvlPyramid pyramid{images, sizes, scales, steps, nullptr, levels - 1};

    Frame(int x0, int y0) {
        // The 16 spare pixels each way leave room for the offsets, which may be from 0 to 16; with
        // more, the means would read past the drawing.
        const Picture<T> scene = shapes<T>({small.width + 16, small.height + 16});
        // Reserving keeps the vector from reallocating, which would invalidate the reference to
        // the level being filled.
        pictures.reserve(levels);
        for (int l = 0, side = 1; l < levels; ++l, side *= 2) {
            Picture<T>& level = pictures.emplace_back(QvlSize{small.width / side, small.height / side});
            for (size_t i = 0; i < level.pixels.size(); ++i) {
                // Finds the top left corner of the block: with offset (11, 5) and side 4, column 3
                // of row 2 starts at (23, 13).
                const int x = x0 + i % level.size.width * side, y = y0 + i / level.size.width * side;
                float sum = 0;
                for (int j = 0; j < side * side; ++j)
                    sum += scene.pixels[(y + j / side) * scene.size.width + x + j % side];
                // Integer types drop the fraction: a sum of 10 over 4 pixels gives 2.
                level.pixels[i] = static_cast<T>(sum / (side * side));
            }
            images[l] = level.data();
            sizes[l] = level.size;
            scales[l] = 1.0 / side;
            steps[l] = level.step();
        }
    }
};

// A grid of points that move by (11, 5). The size in the name is the ROI of the state: it makes no, two or
// all levels whole levels.
template <class T, class Init, class Run>
static void track(const std::string& name, QvlDataType type, Init init, Run run, int winSize) {
    for (const QvlSize roi : {QvlSize{1, 1}, QvlSize{200, 200}, QvlSize{641, 481}}) {
        measure(name + "/window" + std::to_string(winSize), roi, [=] {
            int32_t bytes = 0;
            qvliOpticalFlowPyrLKGetSize(winSize, roi, type, 0, &bytes);
            std::vector<QvlPoint32f> from;
            // Makes 25 columns by 20 rows, from (20.3, 20.6) to (608.3, 448.1).
            for (int i = 0; i < points; ++i) from.push_back({20.3f + i % 25 * 24.5f, 20.6f + i / 25 * 22.5f});
            // What lies at (x, y) in the first view lies at (x + 11, y + 5) in the second. The
            // frames are held by pointer so that their addresses survive a move of the closure,
            // which can therefore be moved but not copied.
            return [=, first = std::make_unique<Frame<T>>(11, 5), second = std::make_unique<Frame<T>>(0, 0),
                    buffer = std::vector<uint8_t>(bytes)]() mutable {
                QvlOptFlowPyrLKState* state = nullptr;
                init(&state, roi, winSize, 0, buffer.data());
                // Every run begins with the unmoved points as its guess, not with the positions
                // found by the run before.
                std::vector<QvlPoint32f> to = from;
                int8_t status[points];
                float error[points];
                return run(&first->pyramid, &second->pyramid, from.data(), to.data(), status, error, points,
                           winSize, levels - 1, 30, 0.01f, state);
            };
        });
    }
}

static const bool added = add([] {
    for (const int winSize : {21, 7}) {
        track<uint8_t>("OpticalFlowPyrLK_8u_C1R", QVL_8U, qvliOpticalFlowPyrLKInit_8u_C1R,
                       qvliOpticalFlowPyrLK_8u_C1R, winSize);
    }
    track<uint16_t>("OpticalFlowPyrLK_16u_C1R", QVL_16U, qvliOpticalFlowPyrLKInit_16u_C1R,
                    qvliOpticalFlowPyrLK_16u_C1R, 21);
    track<float>("OpticalFlowPyrLK_32f_C1R", QVL_32F, qvliOpticalFlowPyrLKInit_32f_C1R,
                 qvliOpticalFlowPyrLK_32f_C1R, 21);
});
