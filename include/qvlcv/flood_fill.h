/* Flood fills: give a new value to the connected region around a seed pixel. */
#ifndef QVLCV_FLOOD_FILL_H
#define QVLCV_FLOOD_FILL_H

#include "types.h"

/* Declares in-place region fills that differ in how a pixel qualifies: by equality with the seed,
   by a range fixed around the seed value, or by a step from the neighbour it is reached through. A
   caller asks a size query for the ROI, provides a buffer of that size, then passes image, seed,
   new value and buffer to a fill, which reports its result in a QvlConnectedComp. The plain and
   range fills share one query and the gradient fills have their own. The function name fixes
   connectivity, pixel type and channel count, so those are never checked at run time as arguments. */
QVL_BEGIN_DECLS

/* What a fill has done. */
typedef struct QvlConnectedComp {
    /* Counts pixels, not samples, so a three-channel fill of 10 pixels gives 10 and not 30. The
       limit on the work buffer keeps the count far below 2^53, so a double holds it exactly. */
    double area;     /* pixels that received the new value */
    /* A double represents every 8u, 16u, 32s and 32f value exactly, so one struct serves all the
       pixel types without rounding the new value. */
    double value[3]; /* the new value; one-channel forms leave 0 in the others */
    /* Relative to the pixel that pSrcDst points at: if the ROI starts at column 100 of a larger
       image, add 100 to get the column in that image. The box can also enclose pixels that were
       not filled. An L of 3 pixels has a 2 x 2 box, so area may be less than width times height. */
    QvlRect rect;    /* the bounding box of these pixels, in the coordinates of the ROI */
} QvlConnectedComp;

/* The four doubles take 8 + 24 = 32 bytes, which leaves 16 for the rectangle and any padding.
   Adding, widening or removing a member changes the size and breaks this condition, and callers
   built against the old layout would then disagree with the library about where fields lie. */
QVL_LAYOUT(connected_comp, sizeof(QvlConnectedComp) == 48);

/*
 * All fills work in place. 4Con forms join horizontal and vertical neighbours, 8Con forms diagonal ones as
 * well. The C3 forms take the new value and the tolerances minDelta and maxDelta as pointers to three values.
 * *pRegion receives what was filled. One work buffer serves any number of fills whose ROIs are no wider and
 * no higher than the one it was sized for.
 *
 * Statuses of the fills: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also when the work buffer would need more than
 * 2^31 - 1 bytes), QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_OUT_OF_RANGE (the seed lies outside of the ROI).
 * The size queries have the first two.
 */

/* The work buffer of the plain and the range fills: 6 * width * height + 32 bytes. */
QVL_API QvlStatus QVL_CALL qvliFloodFillGetSize(QvlSize roi, int32_t* pBufferSize);

/* The work buffer of the gradient fills: (width + 2) * (height + 2) + 16 * width * height + 64 bytes. */
QVL_API QvlStatus QVL_CALL qvliFloodFillGetSize_Grad(QvlSize roi, int32_t* pBufferSize);

/*
 * Plain: the pixels that equal the seed pixel.
 *
 * When the seed pixel holds the new value already, the call does nothing and leaves *pRegion as it is. In
 * that test alone a NaN counts as equal to every value; otherwise it equals no pixel.
 */
QVL_API QvlStatus QVL_CALL qvliFloodFill_4Con_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                      QvlPoint seed, uint8_t newVal,
                                                      QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* Take the rows 5 9 and 9 5 with the seed at the top left. The two fives touch only at a corner,
   so the 4Con form fills one pixel, while this one fills both and reports area 2 with a 2 x 2 box. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_8Con_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                      QvlPoint seed, uint8_t newVal,
                                                      QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* The size query takes neither a pixel type nor a channel count, so the buffer for a given ROI is
   the same as for the 8u form. For 640 x 480 it is 6 * 307200 + 32 = 1843232 bytes. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_4Con_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, uint16_t newVal,
                                                       QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* The buffer limit also bounds the ROI. For a square, 18918 x 18918 is the largest that still fits
   in 2^31 - 1 bytes; one more row and column gives QVL_ERR_SIZE. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_8Con_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, uint16_t newVal,
                                                       QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* 32s pixels are offered for the plain fill with one channel only; the range and gradient fills
   have no 32s form. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_4Con_32s_C1IR(int32_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, int32_t newVal,
                                                       QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_8Con_32s_C1IR(int32_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, int32_t newVal,
                                                       QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* Because of the NaN rule, a call with a NaN as newVal, or with a seed pixel that is a NaN,
   changes nothing and leaves *pRegion unwritten. A caller that reads the region afterwards should
   set it beforehand, for instance area to 0, to recognise this case. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_4Con_32f_C1IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, float newVal, QvlConnectedComp* pRegion,
                                                       uint8_t* pBuffer);
/* Equality has no tolerance here: from a seed of 1.0 a neighbour of 1.001 stops the fill. The
   range form with deltas of 0.01 would take it. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_8Con_32f_C1IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, float newVal, QvlConnectedComp* pRegion,
                                                       uint8_t* pBuffer);
/* A pixel joins when all three channels match. From a seed of (10, 20, 30), a neighbour of (10,
   20, 31) stays out. C does not enforce the bound in newVal[3], so the caller must make sure that
   three values can be read. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_4Con_8u_C3IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                      QvlPoint seed, const uint8_t newVal[3],
                                                      QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_8Con_8u_C3IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                      QvlPoint seed, const uint8_t newVal[3],
                                                      QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* The seed counts as already holding the new value only when all three channels do. A new value
   that differs from the seed in one channel still starts a fill. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_4Con_16u_C3IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, const uint16_t newVal[3],
                                                       QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_8Con_16u_C3IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, const uint16_t newVal[3],
                                                       QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* As in the one-channel float form, a pixel with a NaN in a channel never equals the seed pixel,
   so it acts as a wall to the fill. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_4Con_32f_C3IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, const float newVal[3],
                                                       QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_8Con_32f_C3IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                       QvlPoint seed, const float newVal[3],
                                                       QvlConnectedComp* pRegion, uint8_t* pBuffer);

/*
 * Range: the pixels from seed value - minDelta to seed value + maxDelta, both included, in every channel.
 *
 * The seed pixel itself is always filled. Float tolerances may be negative.
 */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range4Con_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, uint8_t newVal, uint8_t minDelta,
                                                           uint8_t maxDelta, QvlConnectedComp* pRegion,
                                                           uint8_t* pBuffer);
/* The limits stay tied to the seed however far the fill has spread. With a seed of 100, minDelta 5
   and maxDelta 10, values from 95 to 110 join. In a row 100, 108, 112 the last pixel stays out,
   although it is only 4 above its neighbour. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range8Con_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, uint8_t newVal, uint8_t minDelta,
                                                           uint8_t maxDelta, QvlConnectedComp* pRegion,
                                                           uint8_t* pBuffer);
/* Since the seed pixel is always filled, a successful range fill reports an area of at least 1,
   even where the seed already held newVal. A plain fill would leave *pRegion alone in that case. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range4Con_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep,
                                                            QvlSize roi, QvlPoint seed, uint16_t newVal,
                                                            uint16_t minDelta, uint16_t maxDelta,
                                                            QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* Both deltas are unsigned distances, not limits: minDelta is how far below the seed value a pixel
   may lie. With both at 0, the condition reduces to equality with the seed. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range8Con_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep,
                                                            QvlSize roi, QvlPoint seed, uint16_t newVal,
                                                            uint16_t minDelta, uint16_t maxDelta,
                                                            QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* Negative tolerances move the range away from the seed value. With a seed of 10, minDelta -1 and
   maxDelta 3, neighbours from 11 to 13 join, and the seed is filled although 10 lies outside that
   range. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range4Con_32f_C1IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                            QvlPoint seed, float newVal, float minDelta,
                                                            float maxDelta, QvlConnectedComp* pRegion,
                                                            uint8_t* pBuffer);
/* When minDelta + maxDelta is below 0 the range is empty and only the seed is filled. A seed of 10
   with minDelta -5 and maxDelta 1 asks for values from 15 to 11. This is not an error here,
   whereas the gradient fills refuse a negative tolerance. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range8Con_32f_C1IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                            QvlPoint seed, float newVal, float minDelta,
                                                            float maxDelta, QvlConnectedComp* pRegion,
                                                            uint8_t* pBuffer);
/* Each channel has its own limits and all must hold. With deltas of 5 throughout and a seed of
   (100, 50, 20), the pixel (104, 46, 25) joins and (104, 46, 26) does not, because its last
   channel is 6 away. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range4Con_8u_C3IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, const uint8_t newVal[3],
                                                           const uint8_t minDelta[3],
                                                           const uint8_t maxDelta[3],
                                                           QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range8Con_8u_C3IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, const uint8_t newVal[3],
                                                           const uint8_t minDelta[3],
                                                           const uint8_t maxDelta[3],
                                                           QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* A delta of 0 in one channel demands an exact match there while the others keep their tolerance,
   which is useful when one channel must not vary across the region. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range4Con_16u_C3IR(
    uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi, QvlPoint seed, const uint16_t newVal[3],
    const uint16_t minDelta[3], const uint16_t maxDelta[3], QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range8Con_16u_C3IR(
    uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi, QvlPoint seed, const uint16_t newVal[3],
    const uint16_t minDelta[3], const uint16_t maxDelta[3], QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* Negative deltas can be given for single channels. A channel whose range is empty keeps every
   pixel but the seed out, whatever the other two allow. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range4Con_32f_C3IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                            QvlPoint seed, const float newVal[3],
                                                            const float minDelta[3], const float maxDelta[3],
                                                            QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_Range8Con_32f_C3IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                            QvlPoint seed, const float newVal[3],
                                                            const float minDelta[3], const float maxDelta[3],
                                                            QvlConnectedComp* pRegion, uint8_t* pBuffer);

/*
 * Gradient: the pixels that lie from p - minDelta to p + maxDelta in every channel, where p is the neighbour
 * through which they are reached. All comparisons use the values from before the fill.
 *
 * Float tolerances must be finite. One more status: QVL_ERR_OUT_OF_RANGE (a tolerance below 0).
 */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad4Con_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                          QvlPoint seed, uint8_t newVal, uint8_t minDelta,
                                                          uint8_t maxDelta, QvlConnectedComp* pRegion,
                                                          uint8_t* pBuffer);
/* The reference moves with the fill, so values may drift far from the seed. With minDelta 5 and
   maxDelta 10, the row 100, 108, 112 is filled whole, since 112 is judged against 108; the range
   fill with the same deltas stops before it. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad8Con_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                          QvlPoint seed, uint8_t newVal, uint8_t minDelta,
                                                          uint8_t maxDelta, QvlConnectedComp* pRegion,
                                                          uint8_t* pBuffer);
/* Comparing with the values from before the fill matters: in a row 10, 12, 14 with deltas of 2 and
   newVal 200, testing 14 against an already overwritten 200 would shut it out. This work buffer is
   larger than that of the plain fills, so one sized by qvliFloodFillGetSize is too small here: 640
   x 480 needs 309444 + 4915200 + 64 = 5224708 bytes. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad4Con_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, uint16_t newVal, uint16_t minDelta,
                                                           uint16_t maxDelta, QvlConnectedComp* pRegion,
                                                           uint8_t* pBuffer);
/* One failed comparison does not settle a pixel: it may still be reached through another neighbour
   whose value is closer. Diagonal neighbours add such routes, so this form fills at least what the
   4Con form fills. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad8Con_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, uint16_t newVal, uint16_t minDelta,
                                                           uint16_t maxDelta, QvlConnectedComp* pRegion,
                                                           uint8_t* pBuffer);
/* Unequal deltas make the result depend on where the seed lies. With minDelta 0 and maxDelta 5, a
   seed on the 10 of a row 10, 14 fills both, but a seed on the 14 fills only itself, because 10 is
   below 14. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad4Con_32f_C1IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, float newVal, float minDelta,
                                                           float maxDelta, QvlConnectedComp* pRegion,
                                                           uint8_t* pBuffer);
/* QVL_ERR_OUT_OF_RANGE stands both for a seed outside the ROI and for a negative tolerance, so the
   status alone does not tell a caller which argument was refused. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad8Con_32f_C1IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, float newVal, float minDelta,
                                                           float maxDelta, QvlConnectedComp* pRegion,
                                                           uint8_t* pBuffer);
/* All three channels are judged against the same neighbour p. A pixel that fits one neighbour in
   the first channel and another in the remaining two is not reached through either. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad4Con_8u_C3IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                          QvlPoint seed, const uint8_t newVal[3],
                                                          const uint8_t minDelta[3],
                                                          const uint8_t maxDelta[3],
                                                          QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad8Con_8u_C3IR(uint8_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                          QvlPoint seed, const uint8_t newVal[3],
                                                          const uint8_t minDelta[3],
                                                          const uint8_t maxDelta[3],
                                                          QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* The gradient query depends on the ROI alone, so three channels need no more buffer than one. The
   largest square ROI it allows is 11239 x 11239. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad4Con_16u_C3IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, const uint16_t newVal[3],
                                                           const uint16_t minDelta[3],
                                                           const uint16_t maxDelta[3],
                                                           QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad8Con_16u_C3IR(uint16_t* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, const uint16_t newVal[3],
                                                           const uint16_t minDelta[3],
                                                           const uint16_t maxDelta[3],
                                                           QvlConnectedComp* pRegion, uint8_t* pBuffer);
/* A tolerance below 0 in one channel is enough for QVL_ERR_OUT_OF_RANGE, unlike in the range form,
   which accepts it. */
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad4Con_32f_C3IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, const float newVal[3],
                                                           const float minDelta[3], const float maxDelta[3],
                                                           QvlConnectedComp* pRegion, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliFloodFill_Grad8Con_32f_C3IR(float* pSrcDst, int32_t srcDstStep, QvlSize roi,
                                                           QvlPoint seed, const float newVal[3],
                                                           const float minDelta[3], const float maxDelta[3],
                                                           QvlConnectedComp* pRegion, uint8_t* pBuffer);

QVL_END_DECLS

#endif
