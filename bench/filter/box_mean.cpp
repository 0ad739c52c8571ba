/*
 * Times the box mean of float pictures for windows from 3 to 31 pixels wide, so that the reports
 * show how the cost grows with the window.
 */
#include "filter/box_mean.h"

#include "measure.h"

using namespace qvl::bench;

static const bool added = add([] {
    for (const int side : {3, 5, 9, 31}) {
        for (const QvlSize size : {small, QvlSize{637, 480}, QvlSize{32, 32}}) {
            measure("boxMeanBorder/" + std::to_string(side), size, [=] {
                int32_t bytes = 0;
                // The size, window and type must match the call below, which works in this buffer.
                qvl::boxMeanGetBufferSize(size, {side, side}, QVL_32F, 1, &bytes);
                return [=, src = Picture<float>(size), dst = Picture<float>(size),
                        buffer = std::vector<uint8_t>(bytes)]() mutable {
                    return qvl::boxMeanBorder({src.data(), src.step()}, {dst.data(), dst.step()}, size,
                                              {side, side}, QVL_BORDER_REPLICATE, nullptr, buffer.data());
                };
            });
        }
    }
});
