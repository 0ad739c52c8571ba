// Inpainting: the pixels of a mask are filled in the order of their distances, each from the known pixels
// around it. Coordinates are those of the state's box.
#include "qvlcv/inpaint.h"

#include <algorithm>
#include <bit>

#include "core/check.h"
#include "core/unaligned.h"
#include "image/copy.h"
#include "image/subtract.h"
#include "image/threshold.h"
#include "morph/pixel_rows.h"
#include "segment/distance/inpaint_methods.h"
#include "segment/distance/inpaint_state.h"

namespace qvl {
namespace {

// ---- The run ----

template <template <int> class MethodFor, int channels>
class Inpainter {
  public:
    Inpainter(const InpaintState& state, View<uint8_t> image)
        : state_(state),
          box_(state.geometry.boxSize()),
          image_(image),
          gradients_{image, state.unknown, state.gradients, box_} {}

    // The order of the steps matters: the band is built in the plane of the unknown pixels, so
    // that plane receives the mask only afterwards. From then on a pixel's entry stays non-zero
    // until it is filled, and each filled pixel serves as a known one for those later in the
    // order.
    void run(WorkBuffer work) const {
        computeBandGradients(work);
        copyRoi<uint8_t>(state_.mask, state_.unknown, box_);
        const int64_t reach = state_.geometry.reach;
        const auto width = static_cast<uint32_t>(box_.width);
        for (int64_t i = 0; i < state_.orderCount; ++i) {
            // The cast keeps the low 32 bits of the entry, the pixel's index in the box, and drops
            // the distance above them. In a box 10 wide, index 37 is x = 7, y = 3.
            const auto index = static_cast<uint32_t>(state_.order[i]);
            const int64_t x = index % width, y = index / width;
            // True when the whole square of neighbours lies in the box, so that `gather` can do
            // without bounds checks. With a reach of 3 and a width of 10, that holds for x from 3
            // to 6.
            if (x >= reach && x + reach < box_.width && y >= reach && y + reach < box_.height) {
                fill<false>(x, y);
            } else {
                fill<true>(x, y);
            }
            // Must come after the fill, which relies on the pixel itself still being unknown, and
            // before the update, in which the neighbours' gradients start to use this pixel.
            state_.unknown.row(y)[x] = 0;
            gradients_.updateAround(x, y);
        }
    }

  private:
    using Method = MethodFor<channels>;
    using Gradients = InpaintGradients<typename Method::Differences, channels>;

    // The band is the known pixels within reach of the mask: only their gradients are ever read. It is built
    // in the plane of the unknown pixels, which is not needed yet.
    void computeBandGradients(WorkBuffer work) const {
        const View<uint8_t> band = state_.unknown;
        // The mask holds only 0 and 255, so its dilation less the mask itself is 255 on the known
        // pixels near it and 0 on the masked ones.
        morph<Dilation, 1, uint8_t>(state_.mask, band, box_, StructuringElement(state_.square),
                                    Border{QVL_BORDER_REPLICATE}, nullptr, work);
        subRoiSfs<uint8_t>(state_.mask, band, band, box_);
        // `gradients_` cannot be used here: it reads the plane of unknown pixels, which holds the
        // band at this point. The mask says the same about what is known before the first fill.
        const Gradients initial{image_, state_.mask, state_.gradients, box_};
        for (int64_t y = 0; y < box_.height; ++y) {
            const uint8_t* row = band.row(y);
            for (int64_t x = 0; x < box_.width; ++x) {
                if (row[x]) initial.compute(x, y);
            }
        }
    }

    // Gathers the neighbours once for all channels, then decides for each channel. Where the total
    // weight is below 1e-4, the mean of the nearest known pixels replaces the weighted one,
    // without the correction by gradients that `value` may add. `mean` is a copy, so the fallback
    // leaves the sums in `method` as they are.
    template <bool clipped>
    void fill(int64_t x, int64_t y) const {
        const Method method = clipped ? gatherClipped(x, y) : gather(x, y);
        for (int c = 0; c < channels; ++c) {
            WeightedMean mean = method.mean(c);
            if (mean.isWeak()) {
                mean.fallBack<clipped>(nearestKnown(x, y), c);
                pixel(x, y)[c] = Method::plainValue(mean);
            } else {
                pixel(x, y)[c] = method.value(c);
            }
        }
    }

    // Walks the list made by `listNeighbours`, whose weights are already worked out. The list
    // leaves out the pixel itself.
    Method gather(int64_t x, int64_t y) const {
        Method method(state_, x, y);
        for (int64_t i = 0; i < state_.neighbourCount; ++i) {
            const InpaintNeighbour n = state_.neighbours[i];
            if (state_.unknown.row(y + n.dy)[x + n.dx]) continue;
            method.template add<false>(n, pixel(x + n.dx, y + n.dy), gradient(x + n.dx, y + n.dy));
        }
        return method;
    }

    // Visits the part of the square that lies in the box, row by row as in the list. The weights
    // are worked out here because the list holds those of the unclipped form, which can differ.
    Method gatherClipped(int64_t x, int64_t y) const {
        Method method(state_, x, y);
        const int64_t reach = state_.geometry.reach;
        for (int64_t ny = std::max<int64_t>(y - reach, 0); ny <= std::min(y + reach, box_.height - 1); ++ny) {
            for (int64_t nx = std::max<int64_t>(x - reach, 0); nx <= std::min(x + reach, box_.width - 1);
                 ++nx) {
                const auto dx = static_cast<int32_t>(nx - x), dy = static_cast<int32_t>(ny - y);
                const auto square = static_cast<float>(dx * dx + dy * dy);
                // The pixel itself is still marked unknown and so is skipped, which keeps a
                // distance of 0 out of `distanceWeight`. The limit is the reach, not the radius:
                // with radius 2.5 and reach 2, the offset (1, 2) has square 5 and is left out
                // here, but is in the list, as 5 <= 6.25.
                if (square > static_cast<float>(reach * reach) || state_.unknown.row(ny)[nx]) continue;
                const InpaintNeighbour n{dx, dy, Method::template distanceWeight<true>(square)};
                method.template add<true>(n, pixel(nx, ny), gradient(nx, ny));
            }
        }
        return method;
    }

    // With chessboard distances a pixel's turn can come before that of all its direct neighbours. The
    // diagonal ones then take their place.
    KnownNeighbours nearestKnown(int64_t x, int64_t y) const {
        const KnownNeighbours direct = knownAmong(x, y, {{0, -1}, {-1, 0}, {1, 0}, {0, 1}});
        return direct.count > 0 ? direct : knownAmong(x, y, {{-1, -1}, {1, -1}, {-1, 1}, {1, 1}});
    }

    // Pixels outside the box count as unknown, even where the image goes on, so no pointer is made
    // for them. The result can be empty.
    KnownNeighbours knownAmong(int64_t x, int64_t y, const QvlPoint (&offsets)[4]) const {
        KnownNeighbours known;
        for (const QvlPoint d : offsets) {
            if (gradients_.isKnown(x + d.x, y + d.y)) known.pixels[known.count++] = pixel(x + d.x, y + d.y);
        }
        return known;
    }

    uint8_t* pixel(int64_t x, int64_t y) const { return image_.row(y) + x * channels; }
    const InpaintGradient* gradient(int64_t x, int64_t y) const {
        return state_.gradients.row(y) + x * channels;
    }

    // `box_` has to be declared before `gradients_`, which is initialized from it.
    InpaintState state_;
    Size box_;
    View<uint8_t> image_;
    Gradients gradients_;
};

template <int channels>
QvlStatus inpaint(View<const uint8_t> src, View<uint8_t> dst, Size roi, QvlInpaintState* pState,
                  uint8_t* buffer) {
    Check check;
    check.notNull(src.data, dst.data, pState);
    check.size(roi);
    if (check.failed()) return check.status();
    // Copies only the struct. Its planes stay in the caller's state buffer and are written during
    // the run, so two calls must not use one state at the same time. Later calls can reuse it, as
    // each run sets up the unknown pixels and the band's gradients anew.
    const auto state = loadAt<InpaintState>(pState);
    const InpaintGeometry& geometry = state.geometry;
    check.require(roi.width == state.roi.width && roi.height == state.roi.height, QVL_ERR_SIZE);
    check.steps(roi.width, channels, src.step, dst.step);
    check.require(buffer || geometry.maskCount == 0, QVL_ERR_NULL_PTR);
    check.require(geometry.channels == channels, QVL_ERR_CHANNELS);
    if (check.failed()) return check.status();

    // The whole image is copied first and then filled in place, so pixels that are not filled keep
    // their source values. The width is in bytes: 100 pixels of 3 channels are 300.
    copyRoi(src, dst, {roi.width * channels, roi.height});
    // For an empty mask, `inpaintInit` has placed no planes in the state, so nothing below may
    // run.
    if (geometry.maskCount == 0) return QVL_OK;
    const View<uint8_t> box = dst.from(int64_t{geometry.box.x} * channels, geometry.box.y);
    if (geometry.method == QVL_INPAINT_ALONG_FRONT_NORMAL) {
        Inpainter<AlongFrontNormal, channels>(state, box).run(WorkBuffer(buffer));
    } else {
        Inpainter<AlongIsophotes, channels>(state, box).run(WorkBuffer(buffer));
    }
    return QVL_OK;
}

// ---- The state ----

void listNeighbours(InpaintState& state, float radius) {
    // The weight does not depend on the number of channels, so the form for one channel serves for
    // all.
    const auto weight = state.geometry.method == QVL_INPAINT_ALONG_FRONT_NORMAL
                            ? AlongFrontNormal<1>::distanceWeight<false>
                            : AlongIsophotes<1>::distanceWeight<false>;
    const int32_t reach = state.geometry.reach;
    for (int32_t dy = -reach; dy <= reach; ++dy) {
        for (int32_t dx = -reach; dx <= reach; ++dx) {
            const auto square = static_cast<float>(dx * dx + dy * dy);
            // The centre would divide by 0 in the weight along the front normal. Radius 1 leaves
            // the 4 direct neighbours, radius 1.5 all 8, since 2 <= 2.25.
            if (square == 0 || square > radius * radius) continue;
            state.neighbours[state.neighbourCount++] = {dx, dy, weight(square)};
        }
    }
}

// Positive floats have the order of their bits. A NaN is listed too, after all numbers.
void listFillOrder(InpaintState& state) {
    const Size box = state.geometry.boxSize();
    uint64_t* end = state.order;
    for (int64_t y = 0; y < box.height; ++y) {
        const uint8_t* mask = state.mask.row(y);
        const float* distance = state.distance.row(y);
        for (int64_t x = 0; x < box.width; ++x) {
            // A masked pixel with a distance of 0 or less gets no turn: it keeps its source value
            // and stays unknown for the whole run, so no other pixel draws on it. For the rest,
            // the distance's bits go above the index: distance 1.0 at index 37 gives
            // 0x3F80000000000025.
            if (!mask[x] || distance[x] <= 0) continue;
            *end++ = uint64_t{std::bit_cast<uint32_t>(distance[x])} << 32 | (y * box.width + x);
        }
    }
    // Equal distances are ordered by index, from top to bottom and left to right. No two entries
    // are equal, so the order is fully determined.
    std::sort(state.order, end);
    state.orderCount = end - state.order;
}

// Written as `radius >= 1`, the test also turns away a NaN.
void checkRadiusAndMethod(Check& check, float radius, int32_t method) {
    check.require(radius >= 1, QVL_ERR_BAD_ARG);
    check.require(method == QVL_INPAINT_ALONG_FRONT_NORMAL || method == QVL_INPAINT_ALONG_ISOPHOTES,
                  QVL_ERR_BAD_ARG);
}

// Builds the state in a local struct and stores it at the start of the state buffer at the end.
// `*ppState` is set only on success. Mask and distances are copied for the box, so a run does not
// need the caller's planes again.
QvlStatus inpaintInit(QvlInpaintState** ppState, View<const float> distance, View<const uint8_t> mask,
                      QvlSize roi, float radius, int32_t method, int32_t channels, uint8_t* stateBuffer,
                      uint8_t* buffer) {
    Check check;
    check.notNull(mask.data);
    check.size(roi);
    check.steps(roi.width, 1, mask.step);
    check.notNull(distance.data, ppState);
    check.steps(roi.width, sizeof(float), distance.step);
    check.aligned(sizeof(float), distance.step);
    check.notNull(stateBuffer);
    // The pointers and steps have to be checked by now, because the next line reads the mask.
    // Whether a buffer is needed is known only from its count.
    if (check.failed()) return check.status();
    const InpaintMaskStats stats = inpaintMaskStats(mask, roi);
    check.require(buffer || stats.count == 0, QVL_ERR_NULL_PTR);
    checkRadiusAndMethod(check, radius, method);
    if (check.failed()) return check.status();
    const InpaintGeometry geometry(stats, roi, radius, method, channels);
    if (!geometry.sizesFit()) return QVL_ERR_SIZE;

    InpaintState state{};
    state.roi = roi;
    state.geometry = geometry;
    if (geometry.maskCount > 0) {
        const QvlRect box = geometry.box;
        // Gives the planes and lists their places in the state buffer, so it has to precede every
        // write to them below.
        state.placeBehind(stateBuffer);
        // The work buffer briefly holds a square of ones, from which the structuring element for
        // the band's dilation is made.
        std::fill_n(buffer, geometry.squareArea(), 1);
        StructuringElement::store(state.square, buffer, geometry.square());
        // Any non-zero mask value becomes 255, so 1 and 200 mean the same. The subtraction that
        // makes the band relies on this.
        thresholdGTVal(mask.from(box.x, box.y), state.mask, geometry.boxSize(), 0, 255);
        copyRoi(distance.from(box.x, box.y), state.distance, geometry.boxSize());
        listNeighbours(state, radius);
        listFillOrder(state);
    }
    // Comes last, because the two lists set their counts in the local struct.
    storeAt(stateBuffer, state);
    *ppState = reinterpret_cast<QvlInpaintState*>(stateBuffer);
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliInpaintGetSize(const uint8_t* pMask, int32_t maskStep, QvlSize roiSize, float radius,
                             int32_t flags, int32_t channels, int32_t* pStateSize, int32_t* pBufferSize) {
    Check check;
    check.notNull(pMask);
    check.steps(roiSize.width, 1, maskStep);
    check.size(roiSize);
    check.notNull(pStateSize, pBufferSize);
    checkRadiusAndMethod(check, radius, flags);
    check.require(channels == 1 || channels == 3, QVL_ERR_CHANNELS);
    if (check.failed()) return check.status();

    // The sizes depend on the contents of the mask as well as on the other arguments, so they hold
    // only for an initialization with the same ones.
    const InpaintGeometry geometry(inpaintMaskStats({pMask, maskStep}, roiSize), roiSize, radius, flags,
                                   channels);
    if (!geometry.sizesFit()) return QVL_ERR_SIZE;
    report(geometry.stateSize(), pStateSize);
    return report(geometry.bufferSize(), pBufferSize);
}

#define INPAINT_INIT(name, channels)                                                                        \
    QvlStatus name(QvlInpaintState** ppState, const float* pDist, int32_t distStep, const uint8_t* pMask,   \
                   int32_t maskStep, QvlSize roiSize, float radius, int32_t flags, uint8_t* pStateBuf,      \
                   uint8_t* pBuffer) {                                                                      \
        return inpaintInit(ppState, {pDist, distStep}, {pMask, maskStep}, roiSize, radius, flags, channels, \
                           pStateBuf, pBuffer);                                                             \
    }
// The channel count is kept in the state, and a run with a different count is refused with
// QVL_ERR_CHANNELS.
INPAINT_INIT(qvliInpaintInit_8u_C1R, 1)
INPAINT_INIT(qvliInpaintInit_8u_C3R, 3)

#define INPAINT(name, channels)                                                                           \
    QvlStatus name(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst, int32_t dstStep, QvlSize roiSize, \
                   QvlInpaintState* pState, uint8_t* pBuffer) {                                           \
        return inpaint<channels>({pSrc, srcStep}, {pDst, dstStep}, roiSize, pState, pBuffer);             \
    }
INPAINT(qvliInpaint_8u_C1R, 1)
INPAINT(qvliInpaint_8u_C3R, 3)
