/*
 * Exports bilinear copies from fractional positions for fixed pairs of source and destination
 * types. One family shifts a block by a fraction of a pixel; the other cuts a window around a
 * centre, repeats the source's edge pixels where the window leaves it, and reports which samples
 * needed no such repetition. Each function only wraps its pointers and steps into views and passes
 * them to a template, which checks them before any pixel is written.
 */
#include "qvlcv/subpixel.h"

#include "motion/subpixel.h"

using namespace qvl;

// Only the fractional parts of dx and dy count: 2.25 acts as 0.25, and -0.25 as 0.75.
#define COPY_SUBPIX(name, Src, Dst)                                                                     \
    QvlStatus name(const Src* pSrc, int32_t srcStep, Dst* pDst, int32_t dstStep, QvlSize roi, float dx, \
                   float dy) {                                                                          \
        return copySubpix<Src, Dst>({pSrc, srcStep}, {pDst, dstStep}, roi, dx, dy);                     \
    }
COPY_SUBPIX(qvliCopySubpix_8u_C1R, uint8_t, uint8_t)
COPY_SUBPIX(qvliCopySubpix_8u32f_C1R, uint8_t, float)
COPY_SUBPIX(qvliCopySubpix_16u_C1R, uint16_t, uint16_t)
COPY_SUBPIX(qvliCopySubpix_16u32f_C1R, uint16_t, float)
COPY_SUBPIX(qvliCopySubpix_32f_C1R, float, float)

QvlStatus qvliCopySubpix_8u16u_C1R_Sfs(const uint8_t* pSrc, int32_t srcStep, uint16_t* pDst, int32_t dstStep,
                                       QvlSize roi, float dx, float dy, int32_t scaleFactor) {
    // The scale factor takes effect because 8-bit sources with integer results use the Q14
    // arithmetic; the float arithmetic ignores it.
    return copySubpix<uint8_t, uint16_t>({pSrc, srcStep}, {pDst, dstStep}, roi, dx, dy, scaleFactor);
}

// pMin and pMax are inclusive window coordinates, written only on success. With 4 columns around x
// = 1 on a source 10 wide, sampling starts at -0.5, so column 0 repeats the edge and the range is
// 1 .. 3.
#define COPY_SUBPIX_INTERSECT(name, Src, Dst)                                                               \
    QvlStatus name(const Src* pSrc, int32_t srcStep, QvlSize srcRoi, Dst* pDst, int32_t dstStep,            \
                   QvlSize dstRoi, QvlPoint32f point, QvlPoint* pMin, QvlPoint* pMax) {                     \
        return copySubpixIntersect<Src, Dst>({pSrc, srcStep}, srcRoi, {pDst, dstStep}, dstRoi, point, pMin, \
                                             pMax);                                                         \
    }
// A window wholly outside the source is still filled and returns QVL_OK; its range is then empty,
// with pMax one below pMin on that axis.
COPY_SUBPIX_INTERSECT(qvliCopySubpixIntersect_8u_C1R, uint8_t, uint8_t)
COPY_SUBPIX_INTERSECT(qvliCopySubpixIntersect_8u32f_C1R, uint8_t, float)
COPY_SUBPIX_INTERSECT(qvliCopySubpixIntersect_16u_C1R, uint16_t, uint16_t)
COPY_SUBPIX_INTERSECT(qvliCopySubpixIntersect_16u32f_C1R, uint16_t, float)
COPY_SUBPIX_INTERSECT(qvliCopySubpixIntersect_32f_C1R, float, float)

QvlStatus qvliCopySubpixIntersect_8u16u_C1R_Sfs(const uint8_t* pSrc, int32_t srcStep, QvlSize srcRoi,
                                                uint16_t* pDst, int32_t dstStep, QvlSize dstRoi,
                                                QvlPoint32f point, QvlPoint* pMin, QvlPoint* pMax,
                                                int32_t scaleFactor) {
    return copySubpixIntersect<uint8_t, uint16_t>({pSrc, srcStep}, srcRoi, {pDst, dstStep}, dstRoi, point,
                                                  pMin, pMax, scaleFactor);
}
