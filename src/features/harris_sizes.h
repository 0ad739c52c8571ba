// The size of the work buffer that the Harris response and the line suppression report. It is part of the
// interface, though less is used: it would hold the planes of any tile of the ROI or strip along its sides.
#pragma once

#include <algorithm>

#include "filter/gradient_box_sizes.h"

namespace qvl {

// A tile that, grown by the window, has about `area` pixels.
constexpr Size harrisTileSize(Size roi, int64_t window, QvlDataType type) {
    const int64_t area = type == QVL_32F ? 7111 : 8827, rootOfArea = type == QVL_32F ? 84 : 93;
    const int64_t growth = window - 1;
    const int64_t width = Bytes(std::max<int64_t>(rootOfArea - growth, 0)).roundedUp(16).count;
    const int64_t height = area / (width + growth) - growth;
    return {std::min(std::max(width, 8 * window), roi.width),
            std::min(std::max(height, 8 * window), roi.height)};
}

class HarrisBufferSize {
  public:
    // The arguments have passed their checks.
    constexpr HarrisBufferSize(Size roi, int taps, int64_t window, QvlDataType type)
        : taps_(taps), window_(window), type_(type) {
        const int64_t before = (window - 1) / 2 + taps / 2, after = window / 2 + taps / 2;
        if (before + after >= std::min(roi.width, roi.height)) {
            include(roi, Piece::strip);
            return;
        }
        const Size tile = harrisTileSize(roi, window, type);
        for (const int64_t width : {tile.width, roi.width % tile.width}) {
            for (const int64_t height : {tile.height, roi.height % tile.height}) {
                if (width > 0 && height > 0) include({width, height}, Piece::tile);
            }
        }
        for (const int64_t thickness : {before, after}) {
            include({roi.width, thickness}, Piece::strip);
            include({thickness, roi.height}, Piece::strip);
        }
    }

    constexpr bool fits() const { return bytes_.fits<int32_t>(); }

    // Where the box mean's term alone is too large, the status is that of its query.
    constexpr QvlStatus report(int32_t* pSize) const {
        return boxMeanFits_ ? qvl::report(bytes_, pSize) : QVL_ERR_SIZE_64;
    }

  private:
    // A strip has a bordered copy of one product plane besides.
    enum class Piece { tile, strip };

    constexpr void include(Size size, Piece piece) {
        const Size grown{size.width + window_ - 1, size.height + window_ - 1};
        const Bytes productPlane = Bytes(grown.width * 4).roundedUp(32) * grown.height;
        const Bytes derivativePlane =
            Bytes(grown.width * (type_ == QVL_32F ? 4 : 2)).roundedUp(32) * grown.height;
        const Bytes boxMean = boxMeanSize(size, {window_, window_});
        const Bytes averaging = piece == Piece::strip ? productPlane + boxMean : boxMean;
        const Bytes scratch = std::max(averaging, gradientSize(grown, taps_, type_));
        bytes_ = std::max(bytes_, scratch + productPlane * 3 + derivativePlane * 2 + 64);
        boxMeanFits_ = boxMeanFits_ && boxMean.fits<int32_t>();
    }

    int taps_;
    int64_t window_;
    QvlDataType type_;
    Bytes bytes_ = 0;
    bool boxMeanFits_ = true;
};

}  // namespace qvl
