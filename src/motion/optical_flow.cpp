/*
 * Tracks points from one image pyramid to another by repeated Lucas-Kanade steps, from the
 * coarsest level to the finest. After the argument checks, a run carves the windows of one tracker
 * out of the work area and reuses them for all points and levels. Levels smaller than the ROI of
 * the state in both directions come first and treat all waiting points together, with derivatives
 * of the whole level. From the first larger level on, each remaining point goes down to level 0
 * alone, with derivatives of its own windows. Between the two phases only the caller's arrays
 * carry results: the positions in level 0 coordinates, and the status that tells which level a
 * point waits for.
 */
#include "qvlcv/optical_flow.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "core/check.h"
#include "core/unaligned.h"
#include "core/work_buffer.h"
#include "motion/flow_levels.h"
#include "motion/flow_state.h"
#include "motion/flow_sums.h"
#include "motion/flow_windows.h"
#include "motion/subpixel.h"

namespace qvl {
namespace {

// One level of both pyramids.
template <class Src>
struct Level {
    View<const Src> previous, next;
    Size size;
    // Turns coordinates of level 0 into those of this level: at 0.25, 100 becomes 25.
    double scale;
};

// The caller's records and their arrays may lie at any address.
struct PyramidPair {
    QvlPyramid previous, next;

    Size size(int l) const { return ArrayAt<QvlSize>{previous.pRoi}[l]; }
    double scale(int l) const { return ArrayAt<double>{previous.pRate}[l]; }

    template <class Src>
    Level<Src> level(int l) const {
        return {image<Src>(previous, l), image<Src>(next, l), size(l), scale(l)};
    }
    template <class Src>
    static View<const Src> image(const QvlPyramid& pyramid, int l) {
        // Steps are in bytes, as in every View.
        return {ArrayAt<const Src*>{pyramid.pImage}[l], ArrayAt<int32_t>{pyramid.pStep}[l]};
    }
};

// The caller's arrays. Status l + 1 means "waits for level l" during a run, so a point that is lost there
// only has to keep it.
struct Points {
    const QvlPoint32f* previous;
    // Holds the starting estimates on entry and the results afterwards, in coordinates of level 0.
    QvlPoint32f* next;
    int8_t* status;
    float* error;
    int32_t count;

    // A point lost on level 2 ends with status 3. Lower levels look for 2 or less, so they pass
    // over it. The position is left to the caller.
    void lose(int32_t i, int level) const {
        status[i] = static_cast<int8_t>(level + 1);
        error[i] = 0;
    }
};

struct StopCriteria {
    // Counts the steps on one level, not those of the whole run.
    int32_t maxIter;
    float threshold;
};

// A part of a window.
struct Area {
    // Both ends belong to a range, so a whole window of 5 is 0 to 4.
    IndexRange x, y;

    bool isEmpty() const { return x.count() < 1 || y.count() < 1; }
    Size size() const { return {x.count(), y.count()}; }
    // Ranges that do not meet come out reversed: 0 to 4 within 6 to 9 gives 6 to 4, which isEmpty
    // recognizes by its count.
    Area within(QvlPoint min, QvlPoint max) const {
        return {{std::max<int64_t>(x.first, min.x), std::min<int64_t>(x.last, max.x)},
                {std::max<int64_t>(y.first, min.y), std::min<int64_t>(y.last, max.y)}};
    }
    bool operator==(const Area&) const = default;
};

// A displacement in pixels of the current level.
struct Step {
    double x, y;
};

QvlPoint32f scaled(QvlPoint32f p, double factor) {
    return {static_cast<float>(p.x * factor), static_cast<float>(p.y * factor)};
}

QvlPoint32f moved(QvlPoint32f p, double dx, double dy) {
    return {static_cast<float>(p.x + dx), static_cast<float>(p.y + dy)};
}

// Within the square root of FLT_EPSILON.
bool cancelEachOther(Step a, Step b) {
    constexpr double tolerance = 0.0003452669770922512;
    // Two such steps in a row, like (0.3, -0.1) and (-0.3, 0.1), mean that the estimate swings
    // between two places.
    return std::abs(a.x + b.x) < tolerance && std::abs(a.y + b.y) < tolerance;
}

// Both noOverlap and failed give the point up, but only noOverlap makes refineOrLose store the
// estimate reached so far.
enum class Outcome { tracked, noOverlap, failed };

// The windows of one point on one level. Call loadPrevious, one of the two ways to the gradient, refine and
// residual, in this order.
template <class Src>
class PointTracker {
  public:
    using Sample = FlowSample<Src>;

    // The buffer comes by reference, so what is taken from it later lies behind these windows.
    // With a threshold of 0 no step counts as short enough, and only steps that cancel each other
    // or maxIter end the loop.
    PointTracker(WorkBuffer& work, int64_t winSize, StopCriteria stop)
        : winSize_(winSize),
          maxIter_(stop.maxIter),
          squaredThreshold_(stop.threshold * stop.threshold),
          framed_(takeWindow(work, winSize + 2)),
          next_(takeWindow(work, winSize)),
          gradient_{takeWindow(work, winSize), takeWindow(work, winSize)} {}

    // Whether windows can be copied from the previous image of the level.
    bool canLoad(const Level<Src>& level) const {
        const QvlPoint unused{};
        // Asks with the same views and sizes as the copy in loadPrevious, which does not look at a
        // status itself. Call this first for each level.
        return checkWindowCopy(level.previous, level.size, copyTarget(framed_), framedSize(), &unused,
                               &unused) == QVL_OK;
    }

    // `point` has the coordinates of level 0.
    void loadPrevious(const Level<Src>& level, QvlPoint32f point) {
        centre_ = scaled(point, level.scale);
        QvlPoint min{}, max{};
        copySubpixIntersect(level.previous, level.size, copyTarget(framed_), framedSize(), centre_, &min,
                            &max, scaleFactor);
        const Area whole{{0, winSize_ - 1}, {0, winSize_ - 1}};
        // The copy reports its bounds in columns and rows of the framed window, which starts one
        // sample earlier. Framed column 3 is therefore column 2 of the window.
        valid_ = whole.within({min.x - 1, min.y - 1}, {max.x - 1, max.y - 1});
    }

    void gradientFromWindow() {
        // Nothing needs to be computed here: any overlap cut from an empty area is empty too, so
        // refine gives up before it reads the gradient.
        if (valid_.isEmpty()) return;
        const int64_t x = valid_.x.first, y = valid_.y.first;
        // Column x of the framed window lies one to the left of column x of the window. For valid
        // columns 0 to 4 the block is framed columns 0 to 6, and losing its outermost columns
        // leaves the five wanted.
        optFlowWindowDeriv<Sample>(framed_.from(x, y), {valid_.x.count() + 2, valid_.y.count() + 2},
                                   gradient_.from(x, y));
    }

    void gradientFromPlanes(FlowGradient<Sample> planes) {
        if (valid_.isEmpty()) return;
        // Half the distance between the first and last of winSize + 2 samples, so `frame` is the
        // position of the first framed sample.
        const float reach = static_cast<float>(winSize_ + 1) * 0.5f;
        const QvlPoint32f frame{centre_.x - reach, centre_.y - reach};
        const FlowGradient<Sample> src =
            planes.from(static_cast<int64_t>(std::floor(frame.x)) + 1 + valid_.x.first,
                        static_cast<int64_t>(std::floor(frame.y)) + 1 + valid_.y.first);
        const FlowGradient<Sample> dst = gradient_.from(valid_.x.first, valid_.y.first);
        interpolate(src.x, dst.x, valid_.size(), frame);
        interpolate(src.y, dst.y, valid_.size(), frame);
    }

    // Moves `estimate`, which has the coordinates of the level, to where the next image fits the window.
    Outcome refine(const Level<Src>& level, QvlPoint32f& estimate) {
        const auto longerThanAny = static_cast<double>(level.size.width + level.size.height);
        // There is no earlier step yet. On a level of 640 x 480 this stands for 1120 pixels each
        // way, so that an ordinary first step cannot cancel it.
        Step lastStep{longerThanAny, longerThanAny};
        std::array<double, 3> gradientSums{};
        for (int32_t iteration = 0; iteration < maxIter_; ++iteration) {
            QvlPoint min, max;
            const QvlStatus copied =
                optFlowCopySubpixIntersect(level.next, level.size, copyTarget(next_), {winSize_, winSize_},
                                           estimate, &min, &max, scaleFactor);
            if (copied != QVL_OK) return Outcome::failed;
            // The window of the next image has no frame, so its bounds are used without the shift
            // by 1 that loadPrevious needs.
            const Area overlap = valid_.within(min, max);
            if (overlap.isEmpty()) return Outcome::noOverlap;
            // These sums depend on the previous image and the area alone, so they are kept while
            // the area stays the same. The first iteration must compute them, because overlap_ may
            // still be that of another point or level.
            if (iteration == 0 || overlap != overlap_) gradientSums = block(overlap).gradientSums();
            overlap_ = overlap;

            const auto [gxx, gxy, gyy] = gradientSums;
            const double determinant = gxx * gyy - gxy * gxy;
            // Written as a negation so that a NaN fails too. Sums like 4, 2 and 1, from a window
            // with gradients in one direction only, give 4 * 1 - 2 * 2 = 0 and no unique step.
            if (!(determinant >= DBL_EPSILON)) return Outcome::failed;
            const auto [bx, by] = block(overlap).mismatchSums();
            const double inverse = 1 / determinant;
            // Solves the 2 x 2 system with the inverse matrix. For gxx 4, gxy 0, gyy 2, bx 2 and
            // by 1, the determinant is 8 and the step (0.5, 0.5). The factor 128 of byte windows
            // is in both kinds of sums and cancels, so the step is in pixels.
            const Step step{inverse * (gyy * bx - gxy * by), inverse * (gxx * by - gxy * bx)};
            // The determinant does not see a NaN or an infinity in the next image.
            if (!std::isfinite(step.x) || !std::isfinite(step.y)) return Outcome::failed;
            estimate = moved(estimate, step.x, step.y);

            // Tested after the move, so the last short step still counts.
            if (step.x * step.x + step.y * step.y < squaredThreshold_) break;
            if (cancelEachOther(lastStep, step)) {
                // Settles halfway between the two places: from 10.0 over 10.3 back to 10.0, half
                // of the last step is taken back, which gives 10.15.
                estimate = moved(estimate, -step.x / 2, -step.y / 2);
                break;
            }
            lastStep = step;
        }
        // Running out of iterations counts as tracked as well.
        return Outcome::tracked;
    }

    // In grey levels, between the windows of the last step.
    float residual() const {
        // The next window is not copied again after the last move, so this describes the position
        // before it. Bytes that differ by 2 everywhere differ by 256 in the windows, and 256 / 128
        // is 2 again.
        return static_cast<float>(std::sqrt(block(overlap_).meanSquaredDifference()) /
                                  (1 << flowFractionBits<Src>));
    }

  private:
    // Copies multiply by 2^-scaleFactor, so -7 gives the factor 128 for bytes, and 0 leaves the
    // other types as they are.
    static constexpr int32_t scaleFactor = -flowFractionBits<Src>;

    // The sums read whole registers from any column on.
    static View<Sample> takeWindow(WorkBuffer& work, int64_t side) {
        // A row of 5 int16 samples gets 12 elements: a register loaded at column 4 reaches up to
        // column 11.
        return takeRows<Sample>(work, side, side + laneCount<Sample> - 1);
    }

    // The copies write integers as unsigned; their values fit both types.
    static View<float> copyTarget(View<float> window) { return window; }
    static View<uint16_t> copyTarget(View<int16_t> window) {
        return {reinterpret_cast<uint16_t*>(window.data), window.step};
    }

    // The views already start at the right whole pixel. The frame lies exactly one pixel before
    // the window, so both have the same fraction.
    static void interpolate(View<const Sample> plane, View<Sample> window, Size size, QvlPoint32f shift) {
        if constexpr (std::same_as<Sample, float>) {
            copySubpix(plane, window, size, shift.x, shift.y);
        } else {
            optFlowWindowInterp(plane, window, size, {fractionOf(shift.x), fractionOf(shift.y)});
        }
    }

    Size framedSize() const { return {winSize_ + 2, winSize_ + 2}; }

    FlowBlock<Sample> block(const Area& area) const {
        const int64_t x = area.x.first, y = area.y.first;
        // All four views start at the same pixel of the window, which the framed one holds one
        // column and one row further on.
        return {framed_.from(x + 1, y + 1), next_.from(x, y), gradient_.from(x, y), area.size()};
    }

    int64_t winSize_;
    int32_t maxIter_;
    double squaredThreshold_;
    View<Sample> framed_;  // the window of the previous image, with one more sample on every side
    View<Sample> next_;
    // Filled inside valid_ only. The sums stay there because every overlap is cut from valid_.
    FlowGradient<Sample> gradient_;

    // In coordinates of the level; gradientFromPlanes needs it from loadPrevious.
    QvlPoint32f centre_{};
    Area valid_{};    // where the previous window lies inside the level
    Area overlap_{};  // where both did in the last step
};

// Refines the estimate of point i on level l, or gives the point up and returns false.
template <class Src>
bool refineOrLose(PointTracker<Src>& tracker, const Level<Src>& level, int l, const Points& points, int32_t i,
                  QvlPoint32f& estimate) {
    const Outcome outcome = tracker.refine(level, estimate);
    if (outcome == Outcome::noOverlap) points.next[i] = scaled(estimate, 1 / level.scale);
    if (outcome != Outcome::tracked) points.lose(i, l);
    return outcome == Outcome::tracked;
}

// All waiting points on one small level, with the derivatives of the whole level.
template <class Src>
void trackOnWholeLevel(PointTracker<Src>& tracker, const Level<Src>& level, int l, const Points& points,
                       WorkBuffer work) {
    if (!tracker.canLoad(level)) {
        // The first waiting point passes on to the next level, if there is one. The others stay behind.
        const int32_t first = std::find(points.status, points.status + points.count, l + 1) - points.status;
        if (first == points.count) return;
        points.status[first] = static_cast<int8_t>(l);
        // Status 0 would mean tracked, so on the last level the point gets 1 instead.
        if (l == 0) points.lose(first, l);
        return;
    }

    // `work` is a copy, so every level takes its planes from the same place behind the windows of
    // the tracker.
    const FlowGradient<FlowSample<Src>> planes = prepareFlowLevel(level.previous, level.size, work);
    for (int32_t i = 0; i < points.count; ++i) {
        if (points.status[i] != l + 1) continue;
        tracker.loadPrevious(level, points.previous[i]);
        tracker.gradientFromPlanes(planes);
        QvlPoint32f estimate = scaled(points.next[i], level.scale);
        if (!refineOrLose(tracker, level, l, points, i, estimate)) continue;
        // Now the point waits for level l - 1; on level 0 the same number says that it is tracked.
        points.status[i] = static_cast<int8_t>(l);
        // At a scale of 0.25, a stored 100 starts as 25 here, and a result of 26 is stored as 104.
        points.next[i] = l > 0 ? scaled(estimate, 1 / level.scale) : estimate;
        // Each level overwrites this, so the value of the finest one remains.
        points.error[i] = tracker.residual();
    }
}

// One point through the levels `top` down to 0, with the derivatives of its own windows.
template <class Src>
void trackWindowByWindow(PointTracker<Src>& tracker, const PyramidPair& pyramids, int top,
                         const Points& points, int32_t i) {
    QvlPoint32f estimate = scaled(points.next[i], pyramids.scale(top));
    for (int l = top; l >= 0; --l) {
        const Level<Src> level = pyramids.level<Src>(l);
        // A level that cannot be read gives its own number as the status, but never 0, which means tracked.
        if (!tracker.canLoad(level)) return points.lose(i, std::max(l - 1, 0));
        tracker.loadPrevious(level, points.previous[i]);
        tracker.gradientFromWindow();
        if (!refineOrLose(tracker, level, l, points, i, estimate)) return;
        // Here the estimate goes straight from level to level, by the ratio between levels 1 and
        // 0. This expects the same ratio between all neighbouring levels.
        if (l > 0) estimate = scaled(estimate, 1 / pyramids.scale(1));
    }
    // Results are stored after level 0 only. A point whose outcome is failed on the way keeps the
    // position it had before this function.
    points.status[i] = 0;
    points.next[i] = estimate;
    points.error[i] = tracker.residual();
}

template <class Src>
QvlStatus opticalFlowPyrLK(QvlDataType dataType, const QvlPyramid* pPyr1, const QvlPyramid* pPyr2,
                           const Points& points, int32_t winSize, int32_t maxLev, StopCriteria stop,
                           const QvlOptFlowPyrLKState* pState) {
    Check check;
    check.notNull(pPyr1, pPyr2, pState, points.previous, points.next, points.status, points.error);
    if (check.failed()) return check.status();
    // Read only after the null checks, and as a copy, since the state may lie at any address.
    const auto state = loadAt<QvlOptFlowPyrLKState>(pState);
    // The work area was sized for the window given at initialization, so no other size is
    // accepted.
    check.require(points.count >= 1 && winSize >= 1 && winSize == state.winSize, QVL_ERR_SIZE);
    check.require(maxLev >= 0 && maxLev <= QVL_OPT_FLOW_MAX_LEVEL, QVL_ERR_BAD_ARG);
    check.require(stop.maxIter >= 1 && stop.threshold >= 0, QVL_ERR_BAD_ARG);
    // A 16u state serves every type, a 32f state also 8u, and an 8u state 8u alone.
    check.require(flowStateServes(state.dataType, dataType), QVL_ERR_BAD_SPEC);
    if (check.failed()) return check.status();

    const PyramidPair pyramids{loadAt<QvlPyramid>(pPyr1), loadAt<QvlPyramid>(pPyr2)};
    // The address was stored at initialization, so the buffer must stay where it was. Runs write
    // to this area, so two at the same time need a state each.
    WorkBuffer work(state.pWork);
    PointTracker<Src> tracker(work, winSize, stop);
    std::fill_n(points.status, points.count, static_cast<int8_t>(maxLev + 1));

    int l = maxLev;
    // For a ROI of 640 x 480 and levels that halve it, levels 2 and 1 (160 x 120 and 320 x 240)
    // are treated whole, and level 0 window by window. The work area has room for the planes of
    // such smaller levels only.
    for (; l >= 0 && pyramids.size(l).width < state.roiWidth && pyramids.size(l).height < state.roiHeight;
         --l) {
        trackOnWholeLevel(tracker, pyramids.level<Src>(l), l, points, work);
    }
    if (l < 0) return QVL_OK;
    for (int32_t i = 0; i < points.count; ++i) {
        // Points lost on a higher level have a larger status and are skipped.
        if (points.status[i] == l + 1) trackWindowByWindow(tracker, pyramids, l, points, i);
    }
    return QVL_OK;
}

QvlStatus opticalFlowPyrLKInit(QvlDataType dataType, QvlOptFlowPyrLKState** ppState, QvlSize roi,
                               int32_t winSize, int32_t hint, uint8_t* pStateBuf) {
    Check check;
    check.require(winSize >= 1, QVL_ERR_SIZE);
    check.size(roi);
    check.notNull(ppState, pStateBuf);
    // The size is reported as an int32, so arguments whose size does not fit are refused here too.
    check.require(flowStateSize(winSize, roi, dataType).fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    // Taking 0 bytes gives the address where the work area starts without using any of it.
    void* pWork = WorkBuffer(pStateBuf + sizeof(QvlOptFlowPyrLKState)).take<std::byte>(0);
    storeAt(pStateBuf, QvlOptFlowPyrLKState{roi.width, roi.height, 1, dataType, hint, winSize, pWork});
    *ppState = reinterpret_cast<QvlOptFlowPyrLKState*>(pStateBuf);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliOpticalFlowPyrLKGetSize(int32_t winSize, QvlSize roi, QvlDataType dataType, int32_t,
                                      int32_t* pStateSize) {
    Check check;
    check.require(winSize >= 1, QVL_ERR_SIZE);
    check.size(roi);
    // Needed because flowStateSize treats every type other than 8u and 16u as 32f.
    check.require(dataType == QVL_8U || dataType == QVL_16U || dataType == QVL_32F, QVL_ERR_DATA_TYPE);
    check.notNull(pStateSize);
    return check.report(flowStateSize(winSize, roi, dataType), pStateSize);
}

// `Src` selects the code and `dataType` is what gets recorded in the state and compared with it,
// so the two must name the same type.
#define OPTICAL_FLOW(init, run, Src, dataType)                                                          \
    QvlStatus init(QvlOptFlowPyrLKState** ppState, QvlSize roi, int32_t winSize, int32_t hint,          \
                   uint8_t* pStateBuf) {                                                                \
        return opticalFlowPyrLKInit(dataType, ppState, roi, winSize, hint, pStateBuf);                  \
    }                                                                                                   \
    QvlStatus run(const QvlPyramid* pPyr1, const QvlPyramid* pPyr2, const QvlPoint32f* pPrev,           \
                  QvlPoint32f* pNext, int8_t* pStatus, float* pError, int32_t numFeat, int32_t winSize, \
                  int32_t maxLev, int32_t maxIter, float threshold, QvlOptFlowPyrLKState* pState) {     \
        return opticalFlowPyrLK<Src>(dataType, pPyr1, pPyr2, {pPrev, pNext, pStatus, pError, numFeat},  \
                                     winSize, maxLev, {maxIter, threshold}, pState);                    \
    }
OPTICAL_FLOW(qvliOpticalFlowPyrLKInit_8u_C1R, qvliOpticalFlowPyrLK_8u_C1R, uint8_t, QVL_8U)
OPTICAL_FLOW(qvliOpticalFlowPyrLKInit_16u_C1R, qvliOpticalFlowPyrLK_16u_C1R, uint16_t, QVL_16U)
OPTICAL_FLOW(qvliOpticalFlowPyrLKInit_32f_C1R, qvliOpticalFlowPyrLK_32f_C1R, float, QVL_32F)
