/*
 * Times the column pass of a separable filter, which reads its source through a list of row
 * pointers instead of a step. The helper builds the kernel, the source and the list for three
 * kernel lengths, and the type of the source decides whether a divisor is passed.
 */
#include "measure.h"

using namespace qvl::bench;

// The C3R forms are the same on rows three times as long.
template <class Src, class Dst, class Call>
static void columnPipeline(const std::string& form, Call call, Src tap = 2) {
    for (const int taps : {3, 5, 9}) {
        measure("FilterColumnPipeline_" + form + "/" + std::to_string(taps), small, [=] {
            std::vector<Src> kernel(taps, tap);
            // The first tap differs from the last, so the kernel is not symmetric. Nine taps sum
            // to 17 and pixels reach 255, which makes at most 4335; with taps of 40000 even one
            // product needs more than 16 bits.
            kernel[0] = 1;
            // No border is made up here: 480 output rows under 5 taps read 484 source rows.
            const QvlSize source{small.width, small.height + taps - 1};
            return [=, src = Picture<Src>(source), dst = Picture<Dst>(small),
                    rows = std::vector<const Src*>(source.height),
                    buffer = std::vector<uint8_t>(10000)]() mutable {
                // The pointers must lead into the copy of src that this closure owns, so they are
                // set inside the call.
                for (int y = 0; y < source.height; ++y) rows[y] = src.data() + size_t(y) * source.width;
                if constexpr (std::is_same_v<Src, float>) {
                    return call(rows.data(), dst.data(), dst.step(), small, kernel.data(), taps,
                                buffer.data());
                } else {
                    return call(rows.data(), dst.data(), dst.step(), small, kernel.data(), taps, 16,
                                buffer.data());
                }
            };
        });
    }
}

static const bool added = add([] {
    columnPipeline<int16_t, int16_t>("16s_C1R", qvliFilterColumnPipeline_16s_C1R);
    columnPipeline<int16_t, int8_t>("16s8s_C1R", qvliFilterColumnPipeline_16s8s_C1R);
    columnPipeline<int16_t, uint8_t>("16s8u_C1R", qvliFilterColumnPipeline_16s8u_C1R);
    columnPipeline<uint16_t, uint16_t>("16u_C1R", qvliFilterColumnPipeline_16u_C1R);
    columnPipeline<uint16_t, uint16_t>("16u_C1R/heavy", qvliFilterColumnPipeline_16u_C1R, 40000);
    columnPipeline<float, float>("32f_C1R", qvliFilterColumnPipeline_32f_C1R);
    columnPipeline<int16_t, int16_t>("Low_16s_C1R", qvliFilterColumnPipeline_Low_16s_C1R);
});
