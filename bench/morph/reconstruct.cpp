/*
 * Benchmarks morphological reconstruction by dilation, which works in place on a marker under a
 * mask. Two kinds of task feed it: a synthetic scene with its domes cut, and a winding path along
 * which one marked pixel has to spread. Each task is built once per case, and the marker is
 * restored before every run because the library overwrites it.
 */
#include "measure.h"
#include "serpentine.h"

using namespace qvl::bench;

// Like a photograph, which takes more passes than noise: shading, overlapping discs, grain.
template <class T>
static Picture<T> scene(QvlSize size) {
    Picture<T> picture(size);
    Random random;
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            // The division is done in integers, so the shading runs in whole steps from 60 at the
            // top left to 158 at the bottom right.
            picture.pixels[size_t(y) * size.width + x] = T(60 + 60 * x / size.width + 40 * y / size.height);
        }
    }
    for (int thing = 0; thing < 400; ++thing) {
        // The width must be at least 16, or the range for the radius would be empty.
        const int cx = random.below(size.width), cy = random.below(size.height),
                  r = 3 + random.below(size.width / 16);
        const int brighter = random.below(80) - 40;
        for (int y = std::max(cy - r, 0); y < std::min(cy + r, size.height); ++y) {
            for (int x = std::max(cx - r, 0); x < std::min(cx + r, size.width); ++x) {
                T& p = picture.pixels[size_t(y) * size.width + x];
                const int inside = (x - cx) * (x - cx) + (y - cy) * (y - cy) < r * r;
                // The sum is formed as int and clamped to 10 to 240, so that a dark disc cannot
                // wrap below 0 in an unsigned type. The grain added later, up to 7, then still
                // fits a byte: 240 + 7 = 247.
                if (inside) p = T(std::min(std::max(int(p) + brighter, 10), 240));
            }
        }
    }
    for (T& p : picture.pixels) p = T(p + random.below(8));
    return picture;
}

template <class T>
struct Task {
    Picture<T> mask, marker;
};

// Removes the domes of a scene that are less than 40 high.
template <class T>
static Task<T> domes(QvlSize size) {
    // Mask and marker have to start as the same picture. This relies on a newly made Random giving
    // the same sequence in both calls.
    Task<T> task{scene<T>(size), scene<T>(size)};
    // Stops at 0 where 40 would go below it: 100 becomes 60, 30 becomes 0. The marker thus stays
    // at or below the mask.
    for (T& p : task.marker.pixels) p = T(std::max(int(p) - 40, 0));
    return task;
}

// A winding path, marked at its start.
template <class T>
static Task<T> windingPath(QvlSize size) {
    Task<T> task{serpentine<T>(size, 200, 0), Picture<T>(size)};
    // The marker has to be 0 everywhere but at the start, or the path would be filled from other
    // places as well.
    std::ranges::fill(task.marker.pixels, 0);
    task.marker.pixels[0] = 200;
    return task;
}

template <class T, class Call>
static void measureTask(const std::string& name, QvlDataType type, Call function,
                        Task<T> (*makeTask)(QvlSize), QvlSize size) {
    for (const QvlNorm norm : {QVL_NORM_INF, QVL_NORM_L1}) {
        measure(name + "/norm:" + std::to_string(norm), size, [=] {
            Task<T> task = makeTask(size);
            int32_t bytes = 0;
            qvliMorphReconstructGetBufferSize(size, type, 1, &bytes);
            return [=, marker = task.marker, buffer = std::vector<uint8_t>(bytes)]() mutable {
                // Runs start from the untouched marker in task; otherwise a second run would find
                // the finished result and have nothing left to spread. The copying is part of each
                // run.
                marker.pixels = task.marker.pixels;
                return function(task.mask.data(), task.mask.step(), marker.data(), marker.step(), size,
                                buffer.data(), norm);
            };
        });
    }
}

template <class T, class Call>
static void reconstruct(const std::string& name, QvlDataType type, Call function) {
    for (const QvlSize size : {small, large}) measureTask(name, type, function, domes<T>, size);
    for (const int side : {512, 2048}) {
        measureTask(name + "/serpentine", type, function, windingPath<T>, {side, side});
    }
}

static const bool added = add([] {
    reconstruct<uint8_t>("MorphReconstructDilate_8u_C1IR", QVL_8U, qvliMorphReconstructDilate_8u_C1IR);
    reconstruct<uint16_t>("MorphReconstructDilate_16u_C1IR", QVL_16U, qvliMorphReconstructDilate_16u_C1IR);
    reconstruct<float>("MorphReconstructDilate_32f_C1IR", QVL_32F, qvliMorphReconstructDilate_32f_C1IR);
    reconstruct<double>("MorphReconstructDilate_64f_C1IR", QVL_64F, qvliMorphReconstructDilate_64f_C1IR);
});
