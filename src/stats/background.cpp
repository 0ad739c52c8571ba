#include "qvlcv/background.h"

#include <algorithm>
#include <utility>

#include "core/check.h"
#include "core/work_buffer.h"
#include "image/view.h"
#include "simd/lanes.h"
#include "stats/background_sizes.h"
#include "vector/convert.h"

namespace qvl {
namespace {

using Colour = float[3];

constexpr uint8_t maskBackground = 0, maskForeground = 255;

struct Gaussian {
    float weight, variance;
    Colour mean;
};

// The header of the state in the caller's buffer. Behind it lie the Gaussians, maxComponents for each pixel
// with the heaviest first, and then a byte for each pixel: how many of them are in use.
struct State {
    QvlFgmmModel model;
    uint32_t maxComponents, frames;
    int32_t width, height;

    static State* inBuffer(uint8_t* buffer) { return WorkBuffer(buffer).take<State>(1); }
    Gaussian* gaussians(int64_t pixel) {
        return reinterpret_cast<Gaussian*>(this + 1) + pixel * maxComponents;
    }
    uint8_t* counts() { return reinterpret_cast<uint8_t*>(gaussians(int64_t{width} * height)); }

    bool allows(Size roi) const {
        return roi.width <= width && roi.width * roi.height <= int64_t{width} * height;
    }
    bool allows(const QvlFgmmModel& m) const {
        return m.componentCount >= 1 && m.componentCount <= maxComponents;
    }
};

float squaredLength(const Colour& v) { return v[2] * v[2] + (v[1] * v[1] + v[0] * v[0]); }

// Moves Gaussian i forward past those that are no heavier than `weight`; returns its new place.
int moveForward(Gaussian* g, int i, float weight) {
    for (; i > 0 && weight >= g[i - 1].weight; --i) std::swap(g[i], g[i - 1]);
    return i;
}

// How the Gaussians of a pixel learn from one frame. The mask depends on the last bits of weights, means and
// variances, so the order of the operations is fixed. `g` points to the n Gaussians of a pixel.
struct Learning {
    QvlFgmmModel model;
    // Every weight becomes weight * keep + prune, `prune` being negative; the Gaussian that fits gains
    // `rate`.
    float rate, keep, prune;

    Learning(const QvlFgmmModel& m, double learningRate)
        : model(m),
          rate(static_cast<float>(learningRate)),
          keep(1 - rate),
          prune(static_cast<float>(m.pruneFactor * -learningRate)) {}

    // Returns the byte of the mask.
    uint8_t learn(Gaussian* g, uint8_t& count, const Colour& pixel) const {
        // A new model may allow fewer Gaussians than the pixel has.
        int n = std::min<int>(count, model.componentCount);
        const Match found = match(g, n, pixel);
        if (!found.fits) n = add(g, n, pixel);
        count = static_cast<uint8_t>(n);
        if (found.background) return maskBackground;
        return model.detectShadows && isShadow(g, n, pixel) ? model.shadowValue : maskForeground;
    }

    struct Match {
        bool fits = false, background = false;
    };

    // Ages the weights and moves the first Gaussian that fits toward the pixel.
    Match match(Gaussian* g, int n, const Colour& pixel) const {
        Match found;
        float total = 0;
        for (int j = 0; j < n; ++j) {
            float weight = g[j].weight * keep + prune;
            int place = j;
            if (!found.fits) {
                const Colour offset = {g[j].mean[0] - pixel[0], g[j].mean[1] - pixel[1],
                                       g[j].mean[2] - pixel[2]};
                const float squaredDistance = squaredLength(offset);
                if (squaredDistance < g[j].variance * model.matchThreshold &&
                    total < model.backgroundWeight) {
                    found.background = true;
                }
                if (!(squaredDistance >= g[j].variance * model.fitThreshold)) {
                    found.fits = true;
                    weight += rate;
                    adapt(g[j], offset, squaredDistance, weight);
                    place = moveForward(g, j, weight);
                }
            }
            // A Gaussian that has become too light gets weight 0 but keeps its place. The loop then ends one
            // earlier, so the last Gaussian is not updated in this frame.
            if (weight < -prune) {
                weight = 0;
                --n;
            }
            g[place].weight = weight;
            total += weight;
        }
        if (total > 0) {
            const float scale = 1 / total;
            for (int j = 0; j < n; ++j) g[j].weight *= scale;
        }
        return found;
    }

    void adapt(Gaussian& g, const Colour& offset, float squaredDistance, float weight) const {
        // The weight is 0 where a dropped Gaussian fits at a learning rate of 0.
        const float step = weight != 0 ? rate / weight : 0;
        for (int c = 0; c < 3; ++c) g.mean[c] -= offset[c] * step;
        const float variance = (squaredDistance - g.variance) * step + g.variance;
        g.variance = std::min(std::max(variance, model.minVariance), model.maxVariance);
    }

    // Adds a Gaussian at the pixel's colour, in place of the last if all are in use. Returns the new count.
    int add(Gaussian* g, int n, const Colour& pixel) const {
        const int last = std::min<int>(n, model.componentCount - 1);
        for (int j = 0; j < last; ++j) g[j].weight *= keep;
        g[last] = {last == 0 ? 1 : rate, model.initialVariance, {pixel[0], pixel[1], pixel[2]}};
        moveForward(g, last, rate);
        return last + 1;
    }

    // Whether the pixel is a background colour with less light.
    bool isShadow(const Gaussian* g, int n, const Colour& pixel) const {
        float total = 0;
        for (int j = 0; j < n; ++j) {
            const Colour& mean = g[j].mean;
            const float square = squaredLength(mean);
            if (!(square > 0)) return false;
            const float product = (mean[2] * pixel[2] + mean[0] * pixel[0]) + mean[1] * pixel[1];
            if (product <= square && product >= square * model.shadowRatio) {
                const float brightness = product / square;
                const Colour offset = {brightness * mean[0] - pixel[0], brightness * mean[1] - pixel[1],
                                       brightness * mean[2] - pixel[2]};
                if (squaredLength(offset) < brightness * brightness * (g[j].variance * model.matchThreshold))
                    return true;
            }
            total += g[j].weight;
            if (total > model.backgroundWeight) return false;
        }
        return false;
    }
};

// Writes the weighted mean of the heaviest Gaussians, up to a total of `backgroundWeight`.
void writeBackground(const Gaussian* g, int n, float backgroundWeight, uint8_t* to) {
    float weight = 0;
    Colour sum = {};
    for (int j = 0; j < n; ++j) {
        weight += g[j].weight;
        for (int c = 0; c < 3; ++c) sum[c] += g[j].mean[c] * g[j].weight;
        if (weight > backgroundWeight) break;
    }
    const float scale = 1 / weight;
    for (int c = 0; c < 3; ++c) {
        const float value = sum[c] * scale;
        // Where nothing was learnt the value is NaN, which becomes white.
        storeNearest(to + c, value < 255 ? value : 255);
    }
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliFGMMGetBufferSize_8u_C3R(QvlSize roi, int32_t maxComponents, int32_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.size(roi);
    check.require(maxComponents >= 1 && maxComponents <= 255, QVL_ERR_BAD_ARG);
    return check.report(backgroundStateBytes(roi, maxComponents), pBufferSize);
}

QvlStatus qvliFGMMInit_8u_C3R(QvlSize roi, int32_t maxComponents, const QvlFgmmModel* pModel,
                              uint8_t* pState) {
    if (!pModel || !pState) return QVL_ERR_NULL_PTR;
    int32_t size;
    const QvlStatus status = qvliFGMMGetBufferSize_8u_C3R(roi, maxComponents, &size);
    if (status != QVL_OK) return status;

    State* const state = State::inBuffer(pState);
    *state = {*pModel, uint32_t(maxComponents), 0, roi.width, roi.height};
    state->model.componentCount = maxComponents;
    std::fill_n(state->counts(), int64_t{roi.width} * roi.height, uint8_t{0});
    return QVL_OK;
}

QvlStatus qvliFGMMForeground_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst, int32_t dstStep,
                                    QvlSize roi, uint8_t* pState, const QvlFgmmModel* pModel,
                                    double learningRate) {
    State* const state = State::inBuffer(pState);
    Check check;
    check.notNull(pSrc, pDst, pState);
    check.require(srcStep >= 1 && dstStep >= 1, QVL_ERR_STEP);
    check.size(roi);
    check.require([&] { return state->allows(roi); }, QVL_ERR_SIZE);
    if (pModel) check.require([&] { return state->allows(*pModel); }, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    if (pModel) state->model = *pModel;
    if (state->frames < UINT32_MAX) ++state->frames;
    if (!(learningRate >= 0)) {
        const int64_t frames = std::min<int64_t>(int64_t{2} * state->frames, state->model.history);
        learningRate = 1.0 / std::max<int64_t>(frames, 1);
    }

    const Learning learning(state->model, learningRate);
    for (int64_t y = 0, p = 0; y < roi.height; ++y) {
        const uint8_t* from = View{pSrc, srcStep}.row(y);
        uint8_t* mask = View{pDst, dstStep}.row(y);
        for (int64_t x = 0; x < roi.width; ++x, ++p, from += 3) {
            Colour pixel;
            vecConvert(from, pixel, 3);
            mask[x] = learning.learn(state->gaussians(p), state->counts()[p], pixel);
        }
    }
    return QVL_OK;
}

QvlStatus qvliFGMMBackground_8u_C3R(uint8_t* pDst, int32_t dstStep, QvlSize roi, uint8_t* pState) {
    State* const state = State::inBuffer(pState);
    Check check;
    check.notNull(pDst, pState);
    check.require(dstStep >= 1, QVL_ERR_STEP);
    check.size(roi);
    check.require([&] { return state->allows(roi); }, QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    for (int64_t y = 0, p = 0; y < roi.height; ++y) {
        uint8_t* to = View{pDst, dstStep}.row(y);
        for (int64_t x = 0; x < roi.width; ++x, ++p, to += 3) {
            const int n = std::min<int>(state->counts()[p], state->model.componentCount);
            writeBackground(state->gaussians(p), n, state->model.backgroundWeight, to);
        }
    }
    return QVL_OK;
}
