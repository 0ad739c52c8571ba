// Small images as text, and calls that grow markers.
#pragma once

#include <cmath>
#include <limits>
#include <string>

#include "qvlcv.h"
#include "support/image.h"

namespace qvl::test {

// One character a pixel, rows apart by " / ". Digits are values, L is the highest value of the type, B the
// one below it; in float images M is the largest number, I infinity and N no number.
template <class T>
Image<T> picture(const std::string& text) {
    const int64_t width = std::min(text.find(' '), text.size()), height = (text.size() + 3) / (width + 3);
    Image<T> image(width, height);
    image.assign([&](int64_t x, int64_t y, int64_t) -> T {
        const char c = text[y * (width + 3) + x];
        if (c == 'I') return std::numeric_limits<T>::infinity();
        if (c == 'N') return std::numeric_limits<T>::quiet_NaN();
        if (c == 'L' || c == 'M') return std::numeric_limits<T>::max();
        return c == 'B' ? std::numeric_limits<T>::max() - 1 : c - '0';
    });
    return image;
}

template <class T>
std::string text(const Image<T>& image) {
    const T highest = std::numeric_limits<T>::max();
    std::string text;
    for (int64_t y = 0; y < image.height(); ++y) {
        if (y > 0) text += " / ";
        for (int64_t x = 0; x < image.width(); ++x) {
            const T v = image.at(x, y);
            text += v == highest ? 'L' : v == highest - 1 ? 'B' : static_cast<char>('0' + v);
        }
    }
    return text;
}

inline QvlStatus grow(const Image<uint8_t>& src, Image<uint8_t>& marker, QvlNorm norm, int flag) {
    int32_t size = 0;
    EXPECT_EQ(QVL_OK, qvliSegmentWatershedGetBufferSize_8u_C1R(src.size(), &size));
    return qvliSegmentWatershed_8u_C1IR(src.data(), src.step(), marker.data(), marker.step(), src.size(),
                                        norm, flag, Buffer(size));
}
inline QvlStatus grow(const Image<uint8_t>& src, Image<uint16_t>& marker, QvlNorm norm, int flag) {
    int32_t size = 0;
    EXPECT_EQ(QVL_OK, qvliSegmentWatershedGetBufferSize_8u16u_C1R(src.size(), &size));
    return qvliSegmentWatershed_8u16u_C1IR(src.data(), src.step(), marker.data(), marker.step(), src.size(),
                                           norm, flag, Buffer(size));
}
inline QvlStatus grow(const Image<float>& src, Image<uint16_t>& marker, QvlNorm norm, int flag) {
    int32_t size = 0;
    EXPECT_EQ(QVL_OK, qvliSegmentWatershedGetBufferSize_32f16u_C1R(src.size(), &size));
    return qvliSegmentWatershed_32f16u_C1IR(src.data(), src.step(), marker.data(), marker.step(), src.size(),
                                            norm, flag, Buffer(size));
}

// What the watershed makes of a source and markers.
template <class Source, class Label>
std::string watershed(const std::string& source, const std::string& markers, QvlNorm norm, int flag) {
    Image<Label> marker = picture<Label>(markers);
    EXPECT_EQ(QVL_OK, grow(picture<Source>(source), marker, norm, flag));
    return text(marker);
}

}  // namespace qvl::test
