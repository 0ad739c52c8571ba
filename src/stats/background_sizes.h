// The size that the background model reports for its state. It is part of the interface, though less is used.
#pragma once

#include "core/bytes.h"

namespace qvl {

constexpr Bytes backgroundStateBytes(Size roi, int64_t components) {
    const Bytes row = Bytes(roi.width) * components, image = row * roi.height;
    return Bytes(416) + (row * 12).roundedUp(32) + (Bytes(roi.width) * roi.height).roundedUp(32) +
           (image * 12).roundedUp(32) + (image * 8).roundedUp(32);
}

}  // namespace qvl
