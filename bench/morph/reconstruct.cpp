#include "measure.h"

using namespace qvl::bench;

// What reconstruction takes long for is not noise but a scene: shading, things in front of each other, grain.
template <class T>
static Picture<T> scene(QvlSize size) {
    Picture<T> picture(size);
    uint32_t state = 1;
    const auto random = [&](int below) { return int((state = state * 1664525 + 1013904223) >> 8) % below; };
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            picture.pixels[size_t(y) * size.width + x] = T(60 + 60 * x / size.width + 40 * y / size.height);
        }
    }
    for (int thing = 0; thing < 400; ++thing) {
        const int cx = random(size.width), cy = random(size.height), r = 3 + random(size.width / 16);
        const int brighter = random(80) - 40;
        for (int y = std::max(cy - r, 0); y < std::min(cy + r, size.height); ++y) {
            for (int x = std::max(cx - r, 0); x < std::min(cx + r, size.width); ++x) {
                T& p = picture.pixels[size_t(y) * size.width + x];
                const int inside = (x - cx) * (x - cx) + (y - cy) * (y - cy) < r * r;
                if (inside) p = T(std::min(std::max(int(p) + brighter, 10), 240));
            }
        }
    }
    for (T& p : picture.pixels) p = T(p + random(8));
    return picture;
}

// Removes the domes of a scene that are less than 40 high.
template <class T, class Call>
static void reconstruct(const std::string& name, QvlDataType type, Call function) {
    for (const QvlNorm norm : {QVL_NORM_INF, QVL_NORM_L1}) {
        for (const QvlSize size : {small, large}) {
            measure(name + "/norm:" + std::to_string(norm), size, [=] {
                const Picture<T> mask = scene<T>(size);
                Picture<T> start = mask;
                for (T& p : start.pixels) p = T(std::max(int(p) - 40, 0));
                int32_t bytes = 0;
                qvliMorphReconstructGetBufferSize(size, type, 1, &bytes);
                return [=, marker = start, buffer = std::vector<uint8_t>(bytes)]() mutable {
                    marker.pixels = start.pixels;
                    return function(mask.pixels.data(), mask.size.width * sizeof(T), marker.data(),
                                    marker.step(), size, buffer.data(), norm);
                };
            });
        }
    }
}

static const bool added = add([] {
    reconstruct<uint8_t>("MorphReconstructDilate_8u_C1IR", QVL_8U, qvliMorphReconstructDilate_8u_C1IR);
    reconstruct<uint16_t>("MorphReconstructDilate_16u_C1IR", QVL_16U, qvliMorphReconstructDilate_16u_C1IR);
    reconstruct<float>("MorphReconstructDilate_32f_C1IR", QVL_32F, qvliMorphReconstructDilate_32f_C1IR);
    reconstruct<double>("MorphReconstructDilate_64f_C1IR", QVL_64F, qvliMorphReconstructDilate_64f_C1IR);
});
