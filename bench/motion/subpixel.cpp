/*
 * Benchmarks copying at fractional positions, both for a whole picture and for many small windows.
 * Functions with a scale factor and those without share the templates through a parameter pack,
 * which is empty for the latter.
 */
#include "measure.h"

using namespace qvl::bench;

template <class Src, class Dst, class Call, class... Scale>
static void shift(const char* name, Call function, Scale... scaleFactor) {
    for (const QvlSize size : {small, QvlSize{637, 480}, large}) {
        measure(name, size, [=] {
            // The source is one pixel wider and higher than the copy, because a shift of 0.3 and
            // 0.6 also draws on the pixels to the right and below.
            return [=, src = Picture<Src>({size.width + 1, size.height + 1}),
                    dst = Picture<Dst>(size)]() mutable {
                return function(src.data(), src.step(), dst.data(), dst.step(), size, 0.3f, 0.6f,
                                scaleFactor...);
            };
        });
    }
}

// 500 windows along the diagonal of the picture; the first and the last cross its edges.
template <class Src, class Dst, class Call, class... Scale>
static void windows(const char* name, Call function, Scale... scaleFactor) {
    for (const QvlSize size : {QvlSize{7, 7}, QvlSize{21, 21}}) {
        measure(name, size, [=] {
            return [=, src = Picture<Src>(small), dst = Picture<Dst>(size)]() mutable {
                // The statuses are combined with OR, so that a later success does not hide an
                // earlier failure.
                QvlStatus status = QVL_OK;
                QvlPoint min, max;
                for (int i = 0; i < 500; ++i) {
                    status |= function(src.data(), src.step(), small, dst.data(), dst.step(), size,
                                       {i * 1.28f, i * 0.96f}, &min, &max, scaleFactor...);
                }
                return status;
            };
        });
    }
}

static const bool added = add([] {
    shift<uint8_t, uint8_t>("CopySubpix_8u_C1R", qvliCopySubpix_8u_C1R);
    shift<uint8_t, uint16_t>("CopySubpix_8u16u_C1R_Sfs", qvliCopySubpix_8u16u_C1R_Sfs, -7);
    shift<uint8_t, float>("CopySubpix_8u32f_C1R", qvliCopySubpix_8u32f_C1R);
    shift<uint16_t, uint16_t>("CopySubpix_16u_C1R", qvliCopySubpix_16u_C1R);
    shift<float, float>("CopySubpix_32f_C1R", qvliCopySubpix_32f_C1R);
    windows<uint8_t, uint8_t>("CopySubpixIntersect_8u_C1R/500", qvliCopySubpixIntersect_8u_C1R);
    windows<float, float>("CopySubpixIntersect_32f_C1R/500", qvliCopySubpixIntersect_32f_C1R);
});
