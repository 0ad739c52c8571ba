/*
 * Times the eigenvalue maps of an image, either the smaller value alone or all values with their
 * vectors. The library function and its matching size query come in as a pair, and the helper runs
 * them for two kernel lengths and two picture sizes.
 */
#include "measure.h"

using namespace qvl::bench;

template <class Src, class GetBufferSize, class Map>
static void eigen(const std::string& name, int results, GetBufferSize getBufferSize, Map map) {
    for (const int taps : {3, 5}) {
        for (const QvlSize size : {small, QvlSize{1920, 1080}}) {
            measure(name + "/" + std::to_string(taps), size, [=] {
                int32_t bytes = 0;
                getBufferSize(size, taps, taps, &bytes);
                // results is the number of floats per pixel: with 6 of them a row of 640 pixels
                // takes 640 * 6 * 4 = 15360 bytes.
                return [=, src = Picture<Src>(size), dst = Picture<float>(size, results),
                        buffer = std::vector<uint8_t>(bytes)]() mutable {
                    return map(src.data(), src.step(), dst.data(), dst.step(), size, QVL_EIGEN_SOBEL, taps,
                               taps, buffer.data());
                };
            });
        }
    }
}

static const bool added = add([] {
    eigen<uint8_t>("MinEigenVal_8u32f_C1R", 1, qvliMinEigenValGetBufferSize_8u32f_C1R,
                   qvliMinEigenVal_8u32f_C1R);
    eigen<float>("MinEigenVal_32f_C1R", 1, qvliMinEigenValGetBufferSize_32f_C1R, qvliMinEigenVal_32f_C1R);
    eigen<uint8_t>("EigenValsVecs_8u32f_C1R", 6, qvliEigenValsVecsGetBufferSize_8u32f_C1R,
                   qvliEigenValsVecs_8u32f_C1R);
});
