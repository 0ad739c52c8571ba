/*
 * Benchmarks dilation, and one erosion, under masks of several shapes and sides, for several pixel
 * types at two picture sizes. The template asks the library how large the spec and the buffer must
 * be, allocates both, initialises the spec from the mask and returns a function that makes the one
 * call under test. The spec has to be complete before that function is built, since the function
 * takes over its bytes. The cases are handed to add while the program's static objects are
 * initialised.
 */
#include <cmath>

#include "measure.h"

using namespace qvl::bench;

// The mask: full, or those elements for which inside(x, y) holds, both from -1 to 1.
template <class T, class Call, class GetSize, class Shape>
static void dilate(const std::string& name, GetSize getSize, Call function, int side, Shape inside,
                   int channels = 1) {
    for (const QvlSize size : {small, QvlSize{1920, 1080}}) {
        measure(name, size, size_t(size.width) * size.height * channels * sizeof(T), [=] {
            std::vector<uint8_t> mask(side * side);
            // The integer division is exact for odd sides, and all sides used here are odd: 3
            // gives 1, 31 gives 15. A side of 1 would give 0, by which the next lines divide.
            const double middle = (side - 1) / 2;
            for (int i = 0; i < side * side; ++i) {
                // Elements run row by row: with side 3, i = 5 is column 2 of row 1, so x = 1 and y
                // = 0.
                mask[i] = inside((i % side - middle) / middle, (i / side - middle) / middle);
            }
            int32_t specSize = 0, bufferSize = 0;
            getSize(size, {side, side}, &specSize, &bufferSize);
            std::vector<uint8_t> spec(specSize), buffer(bufferSize);
            auto* pSpec = reinterpret_cast<QvlMorphBorderSpec*>(spec.data());
            qvliMorphologyBorderInit_8u_C1R(size, mask.data(), {side, side}, pSpec, buffer.data());
            return [=, src = Picture<T>(size, channels), dst = Picture<T>(size, channels),
                    spec = std::move(spec), buffer = std::move(buffer)]() mutable {
                // The spec pointer is taken anew in each call, so it points into the bytes that
                // this closure owns.
                return function(src.data(), src.step(), dst.data(), dst.step(), size, QVL_BORDER_REPLICATE,
                                {}, reinterpret_cast<QvlMorphBorderSpec*>(spec.data()), buffer.data());
            };
        });
    }
}

static const bool added = add([] {
    const auto all = [](double, double) { return true; };
    const auto cross = [](double x, double y) { return x == 0 || y == 0; };
    // With side 5, (1, 0) gives 1 and belongs to the disc, while (1, 0.5) gives 1.25 and does not;
    // 13 of the 25 elements are set.
    const auto disc = [](double x, double y) { return x * x + y * y <= 1.1; };
    const auto of8u = [](const char* name, int side, auto inside) {
        dilate<uint8_t>(name, qvliMorphologyBorderGetSize_8u_C1R, qvliDilateBorder_8u_C1R, side, inside);
    };
    of8u("Dilate_8u_C1R_3x3", 3, all);
    of8u("Dilate_8u_C1R_5x5", 5, all);
    of8u("Dilate_8u_C1R_31x31", 31, all);
    of8u("Dilate_8u_C1R_99x99", 99, all);
    of8u("Dilate_8u_C1R_cross3", 3, cross);
    of8u("Dilate_8u_C1R_disc5", 5, disc);
    of8u("Dilate_8u_C1R_disc31", 31, disc);
    dilate<uint16_t>("Dilate_16u_C1R_3x3", qvliMorphologyBorderGetSize_16u_C1R, qvliDilateBorder_16u_C1R, 3,
                     all);
    dilate<uint16_t>("Erode_16u_C1R_3x3", qvliMorphologyBorderGetSize_16u_C1R, qvliErodeBorder_16u_C1R, 3,
                     all);
    dilate<int16_t>("Dilate_16s_C1R_3x3", qvliMorphologyBorderGetSize_16s_C1R, qvliDilateBorder_16s_C1R, 3,
                    all);
    dilate<float>("Dilate_32f_C1R_3x3", qvliMorphologyBorderGetSize_32f_C1R, qvliDilateBorder_32f_C1R, 3,
                  all);
    dilate<uint8_t>("Dilate_8u_C3R_3x3", qvliMorphologyBorderGetSize_8u_C3R, qvliDilateBorder_8u_C3R, 3, all,
                    3);
});
