/*
 * Benchmarks the enlargement of a picture by one pyramid layer, with different rates, kernels and
 * sizes. Each case starts from the wanted destination and works back to the source layer, for
 * which the state is then sized and initialised. The returned function makes one run with that
 * state.
 */
#include "measure.h"

using namespace qvl::bench;

// The size in a name is that of the destination.
template <class T, class Tap, class GetSize, class Init, class Run>
static void layerUp(const std::string& name, int channels, GetSize getSize, Init init, Run run) {
    struct Case {
        const char* name;
        float rate;
        std::vector<Tap> kernel;
        QvlSize size;
    };
    const std::vector<Tap> binomial{1, 4, 6, 4, 1};
    for (const Case& c :
         {Case{"rate2/binomial", 2, binomial, small}, Case{"rate2/binomial", 2, binomial, {639, 479}},
          Case{"rate2/binomial", 2, binomial, {40, 30}}, Case{"rate2/3", 2, {1, 2, 1}, small},
          Case{"rate1.37/5", 1.37f, binomial, small},
          Case{"rate2/sharpening", 2, {-1, 4, 10, 4, -1}, small}}) {
        measure(name + "/" + c.name, c.size, [=] {
            const auto taps = static_cast<int32_t>(c.kernel.size());
            QvlSize level;
            // Must come before getSize and init, which take the size of the small layer. Deriving
            // it from the destination keeps the two sizes consistent, also for odd ones and for a
            // rate of 1.37.
            qvliGetPyramidDownROI(c.size, &level, c.rate);
            int32_t stateBytes = 0;
            getSize(level, c.rate, taps, &stateBytes);
            std::vector<uint8_t> memory(stateBytes);
            QvlPyramidLayerUpState* state = nullptr;
            init(&state, level, c.rate, c.kernel.data(), taps, QVL_PYRAMID_LINEAR, memory.data());
            // Moving keeps the block of memory where it is, so the state pointer set by init
            // remains usable in the closure.
            return [=, memory = std::move(memory), src = Picture<T>(level, channels),
                    dst = Picture<T>(c.size, channels)]() mutable {
                return run(src.data(), src.step(), src.size, dst.data(), dst.step(), dst.size, state);
            };
        });
    }
}

#define LAYER_UP(form, T, Tap, channels)                                                 \
    layerUp<T, Tap>("PyramidLayerUp_" #form, channels, qvliPyramidLayerUpGetSize_##form, \
                    qvliPyramidLayerUpInit_##form, qvliPyramidLayerUp_##form)

static const bool added = add([] {
    LAYER_UP(8u_C1R, uint8_t, int16_t, 1);
    LAYER_UP(8u_C3R, uint8_t, int16_t, 3);
    LAYER_UP(16u_C1R, uint16_t, int16_t, 1);
    LAYER_UP(32f_C1R, float, float, 1);
    LAYER_UP(32f_C3R, float, float, 3);
});
