/*
 * Benchmarks grey dilation and erosion, where the mask has a value for each element and not just a
 * shape. For two mask sides and four picture sizes, a state is sized and initialised from the
 * mask, then used by the returned function.
 */
#include "measure.h"

using namespace qvl::bench;

template <class T, class Value, class GetSize, class Init, class Call>
static void gray(const std::string& name, GetSize getSize, Init init, Call function) {
    for (const int side : {3, 9}) {
        for (const QvlSize size : {QvlSize{130, 480}, small, QvlSize{641, 480}, large}) {
            measure(name + "/mask:" + std::to_string(side), size, [=] {
                // Value is the type of the mask elements and may differ from that of the pixels:
                // the byte version takes int32_t. The mask must exist before getSize, which reads
                // it too.
                const Picture<Value> mask({side, side});
                int32_t bytes = 0;
                getSize(size, mask.pixels.data(), mask.size, &bytes);
                std::vector<char> memory(bytes);
                // The last argument is the middle of the mask: (1, 1) for side 3 and (4, 4) for
                // side 9.
                init(reinterpret_cast<QvlMorphGrayState*>(memory.data()), size, mask.pixels.data(), mask.size,
                     {side / 2, side / 2});
                return [=, src = Picture<T>(size), dst = Picture<T>(size)]() mutable {
                    return function(src.data(), src.step(), dst.data(), dst.step(), size,
                                    QVL_BORDER_REPLICATE,
                                    reinterpret_cast<const QvlMorphGrayState*>(memory.data()));
                };
            });
        }
    }
}

static const bool added = add([] {
    gray<uint8_t, int32_t>("GrayDilateBorder_8u_C1R", qvliMorphGrayGetSize_8u_C1R, qvliMorphGrayInit_8u_C1R,
                           qvliGrayDilateBorder_8u_C1R);
    gray<float, float>("GrayErodeBorder_32f_C1R", qvliMorphGrayGetSize_32f_C1R, qvliMorphGrayInit_32f_C1R,
                       qvliGrayErodeBorder_32f_C1R);
});
