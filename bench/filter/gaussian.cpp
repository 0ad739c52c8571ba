/*
 * Times Gaussian filters of three sizes for several pixel types and channel counts. The library
 * first reports the sizes of spec and buffer, then fills the spec, which the timed calls reuse.
 */
#include "measure.h"

using namespace qvl::bench;

// T is not deduced, and type and channels are passed separately, so all three must agree with the
// filter.
template <class T, class Filter>
static void gaussian(const std::string& name, int channels, QvlDataType type, Filter filter) {
    for (const int k : {3, 5, 15}) {
        for (const QvlSize size : {small, QvlSize{1920, 1080}}) {
            measure(name + "/" + std::to_string(k), size, [=] {
                int32_t specBytes = 0, bufferBytes = 0;
                qvliFilterGaussianGetBufferSize(size, k, type, channels, &specBytes, &bufferBytes);
                std::vector<uint8_t> spec(specBytes), buffer(bufferBytes);
                // Sigma grows with the kernel: 0.9, 1.5 and 4.5 for sizes 3, 5 and 15. The
                // initialization needs the work buffer as well, so both vectors must exist before
                // it.
                qvliFilterGaussianInit(size, k, 0.3f * k, QVL_BORDER_REPLICATE, type, channels,
                                       reinterpret_cast<QvlFilterGaussianSpec*>(spec.data()), buffer.data());
                return [=, src = Picture<T>(size, channels), dst = Picture<T>(size, channels)]() mutable {
                    return filter(src.data(), src.step(), dst.data(), dst.step(), size, QVL_BORDER_REPLICATE,
                                  nullptr, reinterpret_cast<QvlFilterGaussianSpec*>(spec.data()),
                                  buffer.data());
                };
            });
        }
    }
}

static const bool added = add([] {
    gaussian<uint8_t>("FilterGaussian_8u_C1R", 1, QVL_8U, qvliFilterGaussian_8u_C1R);
    gaussian<uint8_t>("FilterGaussian_8u_C3R", 3, QVL_8U, qvliFilterGaussian_8u_C3R);
    gaussian<uint16_t>("FilterGaussian_16u_C1R", 1, QVL_16U, qvliFilterGaussian_16u_C1R);
    gaussian<float>("FilterGaussian_32f_C1R", 1, QVL_32F, qvliFilterGaussian_32f_C1R);
});
