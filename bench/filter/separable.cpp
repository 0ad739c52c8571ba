/*
 * Times separable filters in two groups. lightTaps() runs small integer kernels over bytes, with
 * separate taps for rows and columns. separable() runs kernels of ones in three lengths over
 * several pixel types. Both first size and fill a spec and then hand the closure its own copies of
 * spec and buffer. The lambdas in the registration bring the library's different signatures to the
 * single form that separable() calls.
 */
#include "measure.h"

using namespace qvl::bench;

template <class Tap, class T, class Init, class Filter>
static void separable(const std::string& name, int channels, QvlDataType type, Init init, Filter filter) {
    for (const int taps : {3, 5, 15}) {
        for (const QvlSize size : {small, QvlSize{1920, 1080}}) {
            measure(name + "/" + std::to_string(taps), size, [=] {
                const std::vector<Tap> kernel(taps, Tap(1));
                const QvlSize kernelSize{taps, taps};
                int32_t bytes = 0;
                // The type of the taps is told by their size: two bytes mean int16_t, otherwise
                // they are floats.
                qvliFilterSeparableGetSpecSize(kernelSize, sizeof(Tap) == 2 ? QVL_16S : QVL_32F, channels,
                                               &bytes);
                // The spec must be allocated before the next query, which stores the size of the
                // work buffer in the same variable.
                std::vector<uint8_t> spec(bytes);
                init(kernel.data(), kernelSize, channels, reinterpret_cast<QvlSeparableSpec*>(spec.data()));
                qvliFilterSeparableGetBufferSize(size, kernelSize, type, QVL_32F, channels, &bytes);
                std::vector<uint8_t> buffer(bytes);
                return [=, src = Picture<T>(size, channels), dst = Picture<T>(size, channels)]() mutable {
                    return filter(src.data(), src.step(), dst.data(), dst.step(), size,
                                  reinterpret_cast<QvlSeparableSpec*>(spec.data()), buffer.data());
                };
            });
        }
    }
}

// Bytes under light taps with a power of two as divisor, which are summed in 16 bits.
template <class Dst, class Filter>
static void lightTaps(const std::string& name, Filter filter, std::vector<int16_t> row,
                      std::vector<int16_t> column, int divisor) {
    for (const QvlSize size : {small, QvlSize{131, 97}}) {
        // prepare runs long after lightTaps() has returned, so the taps are captured as copies.
        measure(name, size, [=] {
            // The lengths of the two vectors define the kernel, so row and column may differ in
            // length.
            const QvlSize kernelSize{int(row.size()), int(column.size())};
            int32_t specBytes = 0, bufferBytes = 0;
            qvliFilterSeparableGetSpecSize(kernelSize, QVL_16S, 1, &specBytes);
            qvliFilterSeparableGetBufferSize(size, kernelSize, QVL_8U, QVL_16S, 1, &bufferBytes);
            std::vector<uint8_t> spec(specBytes), buffer(bufferBytes);
            qvliFilterSeparableInit_16s(row.data(), column.data(), kernelSize, divisor, 0, QVL_8U, 1,
                                        reinterpret_cast<QvlSeparableSpec*>(spec.data()));
            return [=, src = Picture<uint8_t>(size), dst = Picture<Dst>(size)]() mutable {
                return filter(src.data(), src.step(), dst.data(), dst.step(), size, QVL_BORDER_REPLICATE, 0,
                              reinterpret_cast<QvlSeparableSpec*>(spec.data()), buffer.data());
            };
        });
    }
}

static const bool added = add([] {
    lightTaps<uint8_t>("FilterSeparable_8u_C1R/binomial3", qvliFilterSeparable_8u_C1R, {1, 2, 1}, {1, 2, 1},
                       4);
    // The taps sum to 16 in each direction, so the undivided sum is at most 16 * 16 * 255 = 65280,
    // just within 16 unsigned bits.
    lightTaps<uint8_t>("FilterSeparable_8u_C1R/binomial5", qvliFilterSeparable_8u_C1R, {1, 4, 6, 4, 1},
                       {1, 4, 6, 4, 1}, 16);
    // The result lies between -1020 and 1020, as 4 * 255 = 1020, so it needs a signed type wider
    // than a byte.
    lightTaps<int16_t>("FilterSeparable_8u16s_C1R/sobel3", qvliFilterSeparable_8u16s_C1R, {-1, 0, 1},
                       {1, 2, 1}, 1);

    // The same taps serve rows and columns. The type is fixed to bytes, so this fits byte pictures
    // alone. As the taps are ones, size.width is also their sum.
    const auto shorts = [](const int16_t* taps, QvlSize size, int channels, QvlSeparableSpec* spec) {
        qvliFilterSeparableInit_16s(taps, taps, size, size.width, 0, QVL_8U, channels, spec);
    };
    const auto floats = [](const float* taps, QvlSize size, int channels, QvlSeparableSpec* spec) {
        qvliFilterSeparableInit_32f(taps, taps, size, QVL_32F, channels, spec);
    };
    // Adds the border arguments that separable() does not pass. The braces become a zero of
    // whatever type the filter takes as its border value.
    const auto replicate = [](auto filter) {
        return [=](auto src, int srcStep, auto dst, int dstStep, QvlSize size, auto spec, uint8_t* buffer) {
            return filter(src, srcStep, dst, dstStep, size, QVL_BORDER_REPLICATE, {}, spec, buffer);
        };
    };
    separable<int16_t, uint8_t>("FilterSeparable_8u_C1R", 1, QVL_8U, shorts,
                                replicate(qvliFilterSeparable_8u_C1R));
    // The float taps are not scaled down, yet the largest sum, 15 * 15 * 255 = 57375, still fits
    // 16 unsigned bits.
    separable<float, uint16_t>("FilterSeparable_16u_C1R", 1, QVL_16U, floats,
                               replicate(qvliFilterSeparable_16u_C1R));
    separable<float, float>("FilterSeparable_32f_C1R", 1, QVL_32F, floats,
                            replicate(qvliFilterSeparable_32f_C1R));
    // Three channels take a pointer to three border values instead of one number, so replicate()
    // is not used here. The lambda owns the vector, which keeps the pointer valid during the
    // calls.
    separable<int16_t, uint8_t>(
        "FilterSeparable_8u_C3R", 3, QVL_8U, shorts,
        [value = std::vector<uint8_t>(3)](auto src, int srcStep, auto dst, int dstStep, QvlSize size,
                                          auto spec, uint8_t* buffer) {
            return qvliFilterSeparable_8u_C3R(src, srcStep, dst, dstStep, size, QVL_BORDER_REPLICATE,
                                              value.data(), spec, buffer);
        });
});
