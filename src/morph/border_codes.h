// What morphology adds to the border codes: the neutral kind, and flags of sides for a first pass.
#pragma once

#include "image/border.h"

namespace qvl {

constexpr Border withoutFirstPassFlags(Border border) {
    return {border.code & ~QVL_BORDER_FIRST_PASS_IN_MEMORY};
}

// The border that a first pass sees: a side is in memory if either of its two flags says so. Unknown flags
// are dropped.
constexpr Border firstPassBorder(Border border) {
    constexpr int toPlainFlags = QVL_BORDER_FIRST_PASS_IN_MEMORY / QVL_BORDER_IN_MEMORY;
    const QvlBorderType firstPassSides = (border.code & QVL_BORDER_FIRST_PASS_IN_MEMORY) / toPlainFlags;
    return {border.kind() | border.sidesInMemory() | firstPassSides};
}

constexpr bool hasMorphKind(Border border) {
    const QvlBorderType kind = border.kind();
    return kind == QVL_BORDER_REPLICATE || kind == QVL_BORDER_MIRROR || kind == QVL_BORDER_NEUTRAL ||
           kind == QVL_BORDER_CONSTANT;
}

constexpr bool hasOnlyMorphFlags(Border border) { return withoutFirstPassFlags(border).isWellFormed(); }

// The codes that most forms accept: a known kind with known flags, or QVL_BORDER_IN_MEMORY alone.
constexpr bool isMorphBorder(Border border) {
    return hasOnlyMorphFlags(border) && (border.code == QVL_BORDER_IN_MEMORY || hasMorphKind(border));
}

}  // namespace qvl
