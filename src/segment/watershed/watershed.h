// The watershed algorithms. watershed.cpp checks the arguments and chooses one.
#pragma once

#include "core/bytes.h"
#include "image/view.h"
#include "qvlcv/watershed.h"

namespace qvl {

// Takes its seeds from marker and writes the labels back there. Any norm but L1 floods through
// eight neighbours.
template <class Label>
void queueWatershed(View<const uint8_t> src, View<Label> marker, Size roi, QvlNorm norm, int32_t flag,
                    uint8_t* buffer);

template <class Label>
void rasterWatershed(View<const uint8_t> src, View<Label> marker, Size roi, QvlNorm norm, int32_t flag,
                     uint8_t* buffer);
// A NaN in src counts as the lowest level, below every number.
void rasterWatershed(View<const float> src, View<uint16_t> marker, Size roi, QvlNorm norm, int32_t flag,
                     uint8_t* buffer);

}  // namespace qvl
