/*
 * Times the row pass of a separable filter, which writes its results through a list of row
 * pointers. One helper calls all forms with the same arguments, among them a pointer to the border
 * value and a divisor. Two adapters reshape that call for the functions that take the value itself
 * or no divisor.
 */
#include "measure.h"

using namespace qvl::bench;

template <class Src, class Dst, class Tap, class Call>
static void rowPipeline(const std::string& form, int channels, Call call) {
    for (const int taps : {3, 5, 9}) {
        measure("FilterRowBorderPipeline_" + form + "/" + std::to_string(taps), small, [=] {
            // The kernel is 1, 2, 2 and so on, so nine taps over bytes sum to at most 17 * 255 =
            // 4335, which still fits 16 bits.
            std::vector<Tap> kernel(taps, Tap(2));
            kernel[0] = 1;
            std::vector<Src> value(channels);
            std::vector<uint8_t> buffer(10000);
            return [=, src = Picture<Src>(small, channels), dst = Picture<Dst>(small, channels),
                    rows = std::vector<Dst*>(small.height)]() mutable {
                // The list is set in the call because it must point into the closure's own dst.
                // Rows are counted in elements, not bytes: with three channels row 1 starts at 640
                // * 3 = 1920.
                for (int y = 0; y < small.height; ++y) {
                    rows[y] = dst.data() + size_t(y) * small.width * channels;
                }
                // taps / 2 anchors the kernel at its middle tap: 1, 2 and 4 for 3, 5 and 9 taps.
                return call(src.data(), src.step(), rows.data(), small, kernel.data(), taps, taps / 2,
                            QVL_BORDER_REPLICATE, value.data(), 16, buffer.data());
            };
        });
    }
}

// The border value of one channel is no pointer; floats have no divisor.
template <class Call>
static auto oneValue(Call call) {
    // rest carries the divisor and the buffer, or the buffer alone when noDivisor has already
    // dropped the divisor. This lets the adapters be nested.
    return [=](auto src, int step, auto rows, QvlSize roi, auto kernel, int taps, int anchor,
               QvlBorderType border, auto value, auto... rest) {
        return call(src, step, rows, roi, kernel, taps, anchor, border, *value, rest...);
    };
}
template <class Call>
static auto noDivisor(Call call) {
    return [=](auto src, int step, auto rows, QvlSize roi, auto kernel, int taps, int anchor,
               QvlBorderType border, auto value, int, uint8_t* buffer) {
        return call(src, step, rows, roi, kernel, taps, anchor, border, value, buffer);
    };
}

static const bool added = add([] {
    using S = int16_t;
    using U = uint16_t;
    rowPipeline<S, S, S>("16s_C1R", 1, oneValue(qvliFilterRowBorderPipeline_16s_C1R));
    rowPipeline<S, S, S>("16s_C3R", 3, qvliFilterRowBorderPipeline_16s_C3R);
    rowPipeline<U, U, U>("16u_C1R", 1, oneValue(qvliFilterRowBorderPipeline_16u_C1R));
    rowPipeline<U, U, U>("16u_C3R", 3, qvliFilterRowBorderPipeline_16u_C3R);
    // The outer adapter drops the divisor and passes the pointer on; the inner one then reads the
    // value through it.
    rowPipeline<float, float, float>("32f_C1R", 1, noDivisor(oneValue(qvliFilterRowBorderPipeline_32f_C1R)));
    rowPipeline<float, float, float>("32f_C3R", 3, noDivisor(qvliFilterRowBorderPipeline_32f_C3R));
    rowPipeline<uint8_t, S, S>("8u16s_C1R", 1, oneValue(qvliFilterRowBorderPipeline_8u16s_C1R));
    rowPipeline<uint8_t, S, S>("8u16s_C3R", 3, qvliFilterRowBorderPipeline_8u16s_C3R);
    rowPipeline<S, S, S>("Low_16s_C1R", 1, oneValue(qvliFilterRowBorderPipeline_Low_16s_C1R));
    rowPipeline<S, S, S>("Low_16s_C3R", 3, qvliFilterRowBorderPipeline_Low_16s_C3R);
});
