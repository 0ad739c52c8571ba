/*
 * Benchmarks the reduction of a picture by one pyramid layer, with different rates, kernels and
 * sizes. For each case the state is sized and initialised from the kernel, the library is asked
 * for the size of the reduced layer, and the returned function makes one run with that state.
 */
#include "measure.h"

using namespace qvl::bench;

// The size in a name is that of the source.
template <class T, class Tap, class GetSize, class Init, class Run>
static void layerDown(const std::string& name, int channels, GetSize getSize, Init init, Run run) {
    struct Case {
        const char* name;
        float rate;
        std::vector<Tap> kernel;
        QvlSize size;
    };
    const std::vector<Tap> binomial{1, 4, 6, 4, 1};
    // Three cases share a name and are told apart by their size. Kernels are whole numbers with
    // different sums, such as 16 for the binomial one and 20 for 1, 5, 8, 5, 1.
    for (const Case& c :
         {Case{"rate2/binomial", 2, binomial, small}, Case{"rate2/binomial", 2, binomial, {639, 479}},
          Case{"rate2/binomial", 2, binomial, {40, 30}}, Case{"rate2/5", 2, {1, 5, 8, 5, 1}, small},
          Case{"rate1.5/3", 1.5f, {1, 2, 1}, small},
          Case{"rate3/9", 3, {1, 2, 3, 4, 5, 4, 3, 2, 1}, small}}) {
        measure(name + "/" + c.name, c.size, [=] {
            const auto taps = static_cast<int32_t>(c.kernel.size());
            int32_t stateBytes = 0, bufferBytes = 0;
            getSize(c.size, c.rate, taps, &stateBytes, &bufferBytes);
            std::vector<uint8_t> memory(stateBytes), buffer(bufferBytes);
            QvlPyramidLayerDownState* state = nullptr;
            init(&state, c.size, c.rate, c.kernel.data(), taps, QVL_PYRAMID_LINEAR, memory.data(),
                 buffer.data());
            QvlSize level;
            // The destination takes its size from the library, which settles the rounding for odd
            // sources such as 639 x 479.
            qvliGetPyramidDownROI(c.size, &level, c.rate);
            // The memory is moved, not copied: a moved vector keeps its block, so addresses that
            // init derived from it stay valid. The buffer serves init alone and is not captured.
            return [=, memory = std::move(memory), src = Picture<T>(c.size, channels),
                    dst = Picture<T>(level, channels)]() mutable {
                return run(src.data(), src.step(), src.size, dst.data(), dst.step(), dst.size, state);
            };
        });
    }
}

// The form is used both as text for the name and to paste together the three function names, so
// these cannot get out of step.
#define LAYER_DOWN(form, T, Tap, channels)                                                     \
    layerDown<T, Tap>("PyramidLayerDown_" #form, channels, qvliPyramidLayerDownGetSize_##form, \
                      qvliPyramidLayerDownInit_##form, qvliPyramidLayerDown_##form)

static const bool added = add([] {
    LAYER_DOWN(8u_C1R, uint8_t, int16_t, 1);
    LAYER_DOWN(8u_C3R, uint8_t, int16_t, 3);
    LAYER_DOWN(16u_C1R, uint16_t, int16_t, 1);
    LAYER_DOWN(32f_C1R, float, float, 1);
    LAYER_DOWN(32f_C3R, float, float, 3);
});
