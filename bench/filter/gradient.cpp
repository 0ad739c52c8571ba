/*
 * Times the computation of both Sobel derivatives through the C++ templates of the library rather
 * than its C functions. The pixel type decides the type of the derivatives and the value passed to
 * the size query.
 */
#include "filter/gradient.h"

#include "measure.h"

using namespace qvl::bench;

// Both Sobel derivatives, without magnitude and angle.
template <class Src>
static void sobel(const std::string& name) {
    using T = qvl::Derivative<Src>;
    for (const QvlMaskSize mask : {QVL_MASK_3X3, QVL_MASK_5X5}) {
        for (const QvlSize size : {small, QvlSize{637, 480}, QvlSize{32, 32}}) {
            measure(name + "/" + std::to_string(qvl::maskTaps(mask)), size, [=] {
                int32_t bytes = 0;
                qvl::gradientBorderGetBufferSize(size, mask, qvl::dataTypeOf<Src>, 1, &bytes);
                return [=, src = Picture<Src>(size), dx = Picture<T>(size), dy = Picture<T>(size),
                        buffer = std::vector<uint8_t>(bytes)]() mutable {
                    // The four outputs are given in a fixed order. The last two are left empty, so
                    // only dx and dy have memory behind them.
                    return qvl::gradientBorder<qvl::SobelGradient, Src>(
                        {src.data(), src.step()}, {{dx.data(), dx.step()}, {dy.data(), dy.step()}, {}, {}},
                        size, mask, 0, QVL_BORDER_REPLICATE, 0, buffer.data());
                };
            });
        }
    }
}

static const bool added = add([] {
    sobel<uint8_t>("gradientBorder_8u16s");
    sobel<float>("gradientBorder_32f");
});
