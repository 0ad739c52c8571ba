/*
 * Times filters whose kernels are built into the library: lowpass, Sobel cross derivative and
 * Laplacian. A filter is passed with its own size query, and the pixel types are given by hand
 * because they also decide the pictures. The helper runs the pair for two masks and two picture
 * sizes.
 */
#include "measure.h"

using namespace qvl::bench;

template <class Src, class Dst, class GetBufferSize, class Filter>
static void fixedFilter(const std::string& name, GetBufferSize getBufferSize, Filter filter) {
    for (const QvlMaskSize mask : {QVL_MASK_3X3, QVL_MASK_5X5}) {
        for (const QvlSize size : {small, QvlSize{1920, 1080}}) {
            // The last decimal digit of the mask's value goes into the name: a value of 33 would
            // give 3.
            measure(name + "/" + std::to_string(mask % 10), size, [=] {
                int32_t bytes = 0;
                getBufferSize(size, mask, &bytes);
                return [=, src = Picture<Src>(size), dst = Picture<Dst>(size),
                        buffer = std::vector<uint8_t>(bytes)]() mutable {
                    // The filter is a plain function pointer, so the braces take the type of its
                    // border value parameter: zero for a number, null for a pointer.
                    return filter(src.data(), src.step(), dst.data(), dst.step(), size, mask,
                                  QVL_BORDER_REPLICATE, {}, buffer.data());
                };
            });
        }
    }
}

static const bool added = add([] {
    fixedFilter<uint8_t, uint8_t>("FilterLowpassBorder_8u_C1R", qvliFilterLowpassGetBufferSize_8u_C1R,
                                  qvliFilterLowpassBorder_8u_C1R);
    fixedFilter<float, float>("FilterLowpassBorder_32f_C1R", qvliFilterLowpassGetBufferSize_32f_C1R,
                              qvliFilterLowpassBorder_32f_C1R);
    // Derivatives of bytes can be negative, so these results go to signed 16 bits.
    fixedFilter<uint8_t, int16_t>("FilterSobelCrossBorder_8u16s_C1R",
                                  qvliFilterSobelCrossGetBufferSize_8u16s_C1R,
                                  qvliFilterSobelCrossBorder_8u16s_C1R);
    fixedFilter<uint8_t, int16_t>("FilterLaplacianBorder_8u16s_C1R",
                                  qvliFilterLaplacianGetBufferSize_8u16s_C1R,
                                  qvliFilterLaplacianBorder_8u16s_C1R);
    fixedFilter<float, float>("FilterLaplacianBorder_32f_C1R", qvliFilterLaplacianGetBufferSize_32f_C1R,
                              qvliFilterLaplacianBorder_32f_C1R);
});
