/* Opening, closing, top-hat, black-hat and gradient: dilation and erosion put together. */
#ifndef QVLCV_MORPH_ADVANCED_H
#define QVLCV_MORPH_ADVANCED_H

#include "morph.h"

/* Declares a C interface that builds compound morphology from two simple passes, a dilation and an
   erosion, in one family for 32-bit sizes and one for 64-bit sizes. A caller first asks for the
   byte counts, provides the memory for the spec and the work buffer, prepares the spec from the
   mask, may then set its mode, and after that runs operations that take the spec as const and the
   buffer as scratch space. Opening and closing feed the result of one pass to the other; top-hat
   and black-hat subtract that result and the source from each other; the gradient runs both passes
   on the source itself. The two families differ in more than integer width: sides in memory,
   negative results, the turn of the mask and the order of the statuses follow different rules, so
   code moved from one to the other has to be checked against each of these. */
QVL_BEGIN_DECLS

/*
 * How it is used: as dilation and erosion, see morph.h. Masks, border codes and bit images are those
 * described there, and here, too, one spec serves images of every size and type.
 *
 * Opening and closing work in two passes, the second one with the mask turned by 180 degrees: so an opening
 * is never larger than its source and a closing never smaller, apart from what a border adds.
 */

/* Prepared by qvliMorphAdvInit, whichever form, for 32-bit sizes, and by qvliMorphInit_L for 64-bit sizes. */
typedef struct QvlMorphAdvSpec QvlMorphAdvSpec;
/* Both spec types are incomplete here, so a caller can hold a pointer but cannot declare a
   variable, take sizeof or copy the struct by assignment. Its memory has to be reserved by the
   byte count from the size query of the same family. The layout can therefore change without
   changing callers, as long as they ask for the size again. The two are distinct types: a spec of
   one family does not fit the operations of the other. */
typedef struct QvlMorphPairSpec QvlMorphPairSpec;

/* Flags that may be combined. Every new spec has none. */
typedef int32_t QvlMorphMode;
/* The mode type is a plain int32_t and not the enum, so its width does not depend on the compiler.
   The values are separate bits and may be joined by OR: 1 | 4 = 5 asks for both flags. The bit 2
   is not a flag, so the modes 2, 3, 6 and 7 are refused with QVL_ERR_MODE. */
enum {
    QVL_MORPH_DEFAULT = 0,
    /* The turn matters for a mask that is not its own mirror image. Say the erosion takes the
       smaller of a pixel and its right neighbour: the row 0 9 9 0 becomes 0 9 0 0. The turned
       dilation takes the larger of a pixel and its left neighbour and gives 0 9 9 0, the source
       again. With this flag the dilation looks to the right as well and gives 9 9 0 0: the bar has
       moved by one pixel, and the first pixel is now above its source. */
    QVL_MORPH_SAME_MASK = 1,    /* the second pass does not turn the mask */
    /* Concerns 16s and 32f, as the unsigned types cannot hold a value below 0. The 32-bit forms do
       not follow it: there, 16s keeps negative results and 32f sets them to 0, whatever the mode.
       Such results come from a border value or from QVL_MORPH_SAME_MASK. In the example above, the
       top-hat of the first pixel is 0 - 9 = -9. */
    QVL_MORPH_KEEP_NEGATIVE = 4 /* the 64-bit forms of top-hat and black-hat keep results below 0 */
};

/*
 * Sets the mode of a prepared spec, but not while an operation uses it.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_MODE (a flag other than those above).
 */
QVL_API QvlStatus QVL_CALL qvliMorphSetMode(QvlMorphMode mode, QvlMorphAdvSpec* pSpec);
/* Call this after qvliMorphInit_L, since a newly prepared spec has no flags; preparing the same
   memory again therefore loses the mode, and it has to be set once more. Pass the whole
   combination that is wanted, such as 5 for both flags. The operations take the spec as const, so
   a mode stays in force for later calls with that spec, whatever operation they run. */
QVL_API QvlStatus QVL_CALL qvliMorphSetMode_L(QvlMorphMode mode, QvlMorphPairSpec* pSpec);

/* ---- 32-bit sizes ---- */

/*
 * The bytes that a spec and the work buffer need. The buffer also serves smaller ROIs.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (of the ROI or the mask).
 */
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_1u_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                      int32_t* pBufferSize);
/* The query belongs to a pixel form, as there is no parameter for type or channels. A prepared
   spec may serve other types, but for the buffer the promise covers smaller ROIs, not other forms.
   So ask the query of the form that will run, with the largest ROI that will be used, and where
   several forms share one buffer, take the largest of their answers. */
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_8u_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                      int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_8u_C3R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                      int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_8u_C4R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                      int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_16u_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_16s_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_32f_C1R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_32f_C3R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);
/* The answers of these queries are int32_t, so they can express at most 2^31 - 1 bytes. One pixel
   of this form has 4 * 4 = 16 bytes, the most of all forms here, so it comes nearest to that range
   for a given ROI. The queries for 64-bit sizes return int64_t instead. */
QVL_API QvlStatus QVL_CALL qvliMorphAdvGetSize_32f_C4R(QvlSize roiSize, QvlSize maskSize, int32_t* pSpecSize,
                                                       int32_t* pBufferSize);

/*
 * Prepares the spec. The 1u form also writes zeros to a part of the work buffer, which must have the size
 * that the query reports for this ROI and mask; the other forms leave it alone.
 * Statuses: those of the size query.
 */
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_1u_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                   QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* From here on pBuffer is in the signature but is neither read nor written, so what the buffer
   holds survives the call. The 1u form above differs: it writes into the buffer, so there the
   memory must already have its full size at this point, and data that is still needed must not be
   in it. */
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_8u_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                   QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_8u_C3R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                   QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_8u_C4R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                   QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* The mask is an array of uint8_t for each pixel type, also for 16-bit and float images, and
   maskSize counts its elements, not pixels of the image type. That is what lets one mask, and the
   spec made from it, be used for images of different types. */
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_16u_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_16s_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_32f_C1R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_32f_C3R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphAdvInit_32f_C4R(QvlSize roiSize, const uint8_t* pMask, QvlSize maskSize,
                                                    QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = opening: the dilation of the erosion. It removes what is bright and smaller than the mask.
 *
 * Only the first pass reads the sides in memory. The second one follows the kind of border on all four sides,
 * or QVL_BORDER_NEUTRAL if the code is QVL_BORDER_IN_MEMORY alone. The FIRST_PASS flags have no effect. The
 * destination may be the source.
 * Statuses: QVL_ERR_NULL_PTR (pBorderValue only with QVL_BORDER_CONSTANT), QVL_ERR_SIZE (also a bit offset
 * below 0), QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BORDER (a code that morph.h does not list).
 */
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                      int32_t srcBitOffset, uint8_t* pDst, int32_t dstStep,
                                                      int32_t dstBitOffset, QvlSize roiSize,
                                                      QvlBorderType borderType, uint8_t borderValue,
                                                      const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* Example with a mask of 3 x 1, all set, on the row 0 0 9 0 0 5 5 5 0. The erosion takes the
   smallest of three neighbours and gives 0 0 0 0 0 0 5 0 0. The dilation then takes the largest of
   three and gives 0 0 0 0 0 5 5 5 0. The peak of width 1 is gone, while the bar of width 3, into
   which the mask fits, comes back at its full width and height. */
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roiSize,
                                                      QvlBorderType borderType, uint8_t borderValue,
                                                      const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* The forms with several channels take the border value by pointer, those with one channel by
   value. Null is refused for this pointer with QVL_BORDER_CONSTANT; for other kinds of border a
   null pBorderValue is not an error. pSrc, pDst, pSpec and pBuffer have no such exception. */
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                      int32_t dstStep, QvlSize roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* In this family an opening at a side in memory is not that of the larger image. With a mask 5
   wide, the first pass reads 5 / 2 = 2 columns beyond the side. The second pass needs eroded
   values there, but the erosion was made for the ROI alone, so the border rule stands in for them.
   An image that is cut into tiles can therefore differ near the seams from one that is worked as a
   whole. The 64-bit forms read twice the margin for this reason. */
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, uint16_t borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* A constant border enters both passes and can lift the edge above the source. Take the row 7 7 7
   7, a mask of 3 x 1 and the border value 9. The erosion gives 7 7 7 7, but the dilation sees 9
   beside the end pixels and gives 9 7 7 9. With the value 0 the erosion gives 0 7 7 0 and the
   dilation restores 7 7 7 7. For an opening, a value not above the image avoids the bright rim. */
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, int16_t borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, float borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* The operations read the spec through a const pointer and use pBuffer as working memory. Calls
   that run at the same time may thus share one spec, provided that nobody sets its mode meanwhile,
   but each of them needs a work buffer of its own, or they overwrite each other's intermediate
   rows. */
QVL_API QvlStatus QVL_CALL qvliMorphOpenBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = closing: the erosion of the dilation. It removes what is dark and smaller than the mask.
 *
 * Otherwise as for opening, but the form 8u_C1R takes the FIRST_PASS flags as the plain IN_MEMORY flags.
 */
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                       int32_t srcBitOffset, uint8_t* pDst, int32_t dstStep,
                                                       int32_t dstBitOffset, QvlSize roiSize,
                                                       QvlBorderType borderType, uint8_t borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* The FIRST_PASS flags have a real effect in this form, unlike in the other closings of this
   family. A left side marked only with such a flag is read in memory: with a mask 7 wide that is 7
   / 2 = 3 columns left of the ROI, and these must exist. The same code given to 8u_C3R leaves that
   side to the border rule, so the results of the two forms can differ at the edge. */
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, uint8_t borderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* Example with a mask of 3 x 1, all set: in 5 5 1 5 5 the dilation fills the gap and gives 5 5 5 5
   5, which the erosion leaves as it is. In 5 1 1 1 5 the dilation gives 5 5 1 5 5, and the erosion
   widens the dark middle again to 5 1 1 1 5. A gap as wide as the mask thus survives, a narrower
   one is closed. */
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, const uint8_t* pBorderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                       int32_t dstStep, QvlSize roiSize,
                                                       QvlBorderType borderType, const uint8_t* pBorderValue,
                                                       const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* For a closing, the risk of a constant border is the reverse of that for an opening. With a mask
   of 3 x 1, the row 7 7 7 7 and the value 0, the dilation gives 7 7 7 7 and the erosion then 0 7 7
   0, darker than the source at both ends. With the value 9 the dilation gives 9 7 7 9 and the
   erosion 7 7 7 7. So one border value does not suit both operations equally well. */
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, uint16_t borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, int16_t borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, float borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, const float* pBorderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphCloseBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, const float* pBorderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = src - opening, which leaves what the opening removes.
 *
 * Results below 0 become 0, except for 16s. Otherwise as for opening, but the destination may not be the
 * source: QVL_ERR_IN_PLACE follows all other statuses.
 */
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                        int32_t srcBitOffset, uint8_t* pDst, int32_t dstStep,
                                                        int32_t dstBitOffset, QvlSize roiSize,
                                                        QvlBorderType borderType, uint8_t borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* Example with a mask of 3 x 1: the row 20 20 29 20 20 has the opening 20 20 20 20 20, so the
   result is 0 0 9 0 0. The even background cancels out and the narrow peak keeps its height above
   it. The subtraction needs the source next to its opening, so writing over the source is not
   allowed here, although the opening itself permits it. */
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, uint8_t borderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, const uint8_t* pBorderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                        int32_t dstStep, QvlSize roiSize,
                                                        QvlBorderType borderType, const uint8_t* pBorderValue,
                                                        const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* Since QVL_ERR_IN_PLACE comes last, a call with equal source and destination that also has, say,
   a bad step reports the step. A caller who corrects one status may then meet the next; seeing
   another status does not mean that the images are accepted as distinct. */
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                         uint16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, uint16_t borderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* Here a negative difference is stored as it is, and no flag is needed for that. In the opening
   example with the border value 9, the first pixel gives 7 - 9 = -2 in this form, while the
   unsigned forms and 32f store 0. Code that takes the result as a height must expect this near a
   constant border. */
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                         int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, int16_t borderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* Float could hold a negative difference, but this form still stores 0 for it.
   QVL_MORPH_KEEP_NEGATIVE does not change that, as it addresses the 64-bit forms. Whoever needs
   the signed value in 32f has to use those, or subtract the opening from the source separately. */
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                         int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, float borderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                         int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, const float* pBorderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophatBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                         int32_t dstStep, QvlSize roiSize,
                                                         QvlBorderType borderType, const float* pBorderValue,
                                                         const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/* dst = closing - src, which leaves what the closing removes. Otherwise as for closing and top-hat. */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                          int32_t srcBitOffset, uint8_t* pDst,
                                                          int32_t dstStep, int32_t dstBitOffset,
                                                          QvlSize roiSize, QvlBorderType borderType,
                                                          uint8_t borderValue, const QvlMorphAdvSpec* pSpec,
                                                          uint8_t* pBuffer);
/* The operands are the other way round than in top-hat, because a closing normally lies at or
   above its source. With a mask of 3 x 1 the row 20 20 12 20 20 has the closing 20 20 20 20 20,
   and the result is 0 0 8 0 0. In the order of top-hat the dip would give 12 - 20 = -8 and end as
   0. The first pass is that of a closing, so the special rule of this pixel form for the
   FIRST_PASS flags applies as well. */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType, uint8_t borderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType,
                                                          const uint8_t* pBorderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType,
                                                          const uint8_t* pBorderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* A dark constant border hides details at the edge. In the closing example with the value 0, the
   end pixels give 0 - 7 = -7, which is stored as 0. A real dip in such a pixel can vanish in the
   same way, so a 0 at the rim does not prove that there was nothing to fill. */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                           uint16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, uint16_t borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* As in top-hat, this type keeps what falls below 0: the end pixels of that example are stored as
   -7. A sum or a mean over the whole result therefore includes these negative values, unlike for
   the other types of this family. */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep,
                                                           int16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, int16_t borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, float borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType,
                                                           const float* pBorderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhatBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType,
                                                           const float* pBorderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = dilation - erosion, both of the source and with the mask as it is. Results below 0 become 0, except
 * for 16s.
 *
 * The destination may be the source, except for 16s and bit images.
 * Statuses: as for opening, with QVL_ERR_BORDER also for QVL_BORDER_NEUTRAL and the FIRST_PASS flags; then
 * QVL_ERR_IN_PLACE.
 */
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_1u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                          int32_t srcBitOffset, uint8_t* pDst,
                                                          int32_t dstStep, int32_t dstBitOffset,
                                                          QvlSize roiSize, QvlBorderType borderType,
                                                          uint8_t borderValue, const QvlMorphAdvSpec* pSpec,
                                                          uint8_t* pBuffer);
/* Example with a mask of 3 x 1 and the edge pixels repeated outwards: the row 10 10 50 50 has the
   dilation 10 50 50 50 and the erosion 10 10 10 50, so the result is 0 40 40 0. A step shows as a
   line two pixels wide, one on each side of it, with the height of the step. Flat areas give 0. */
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType, uint8_t borderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* Both passes read the source, and neither needs the result of the other beyond the ROI. A margin
   of half the mask is thus enough at a side in memory, and the result there is that of the larger
   image. With a mask 5 wide, 2 columns do, where an opening would need 4 for the same exactness. */
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_8u_C3R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType,
                                                          const uint8_t* pBorderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_8u_C4R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                          int32_t dstStep, QvlSize roiSize,
                                                          QvlBorderType borderType,
                                                          const uint8_t* pBorderValue,
                                                          const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* A border code that works for opening or closing may fail here. QVL_BORDER_NEUTRAL and the
   FIRST_PASS flags are refused, whereas the opening of this family accepts the first and ignores
   the second. Code that passes one border code through to several operations has to remove these
   flags before it calls the gradient. */
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                           uint16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, uint16_t borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
/* Of the forms with whole-byte pixels in this family, this one alone refuses to write over the
   source; 8u, 16u and 32f allow it. Generic code that treats the types alike should therefore give
   the gradient a separate destination. */
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_16s_C1R(const int16_t* pSrc, int32_t srcStep,
                                                           int16_t* pDst, int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, int16_t borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType, float borderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_32f_C3R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType,
                                                           const float* pBorderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradientBorder_32f_C4R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roiSize,
                                                           QvlBorderType borderType,
                                                           const float* pBorderValue,
                                                           const QvlMorphAdvSpec* pSpec, uint8_t* pBuffer);

/* ---- 64-bit sizes ---- */

/*
 * The bytes that the spec and the work buffer need. The buffer also serves smaller ROIs.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_SIZE_64, QVL_ERR_DATA_TYPE (not QVL_1U, QVL_8U, QVL_16U,
 * QVL_16S or QVL_32F), QVL_ERR_CHANNELS (not 1, 3 or 4), QVL_ERR_SIZE_64 (the mask, or the ROI with the
 * margins that both passes read).
 */
QVL_API QvlStatus QVL_CALL qvliMorphGetSpecSize_L(QvlSizeL roiSize, QvlSizeL maskSize, QvlDataType dataType,
                                                  int32_t numChannels, int64_t* pSpecSize);
/* Both queries take the same arguments, and both answers are needed: the spec size before
   qvliMorphInit_L, the buffer size before an operation. Type and channels are parameters here, not
   part of the name, so they must be those of the operation that will use the buffer. The size test
   includes the margins of both passes: with a mask 5 wide these are 5 / 2 * 2 = 4 columns at a
   side, so an ROI just below the limit can still be refused. */
QVL_API QvlStatus QVL_CALL qvliMorphGetBufferSize_L(QvlSizeL roiSize, QvlSizeL maskSize, QvlDataType dataType,
                                                    int32_t numChannels, int64_t* pBufferSize);

/*
 * Prepares the spec. The ROI, the type and the channels are tested, not used.
 * Statuses: those of the size queries, but QVL_ERR_SIZE_64 for the ROI comes first.
 */
QVL_API QvlStatus QVL_CALL qvliMorphInit_L(QvlSizeL roiSize, const uint8_t* pMask, QvlSizeL maskSize,
                                           QvlDataType dataType, int32_t numChannels,
                                           QvlMorphPairSpec* pSpec);

/*
 * dst = opening: the dilation of the erosion.
 *
 * A side in memory counts in both passes: maskSize.width / 2 * 2 columns or maskSize.height / 2 * 2 rows are
 * read there, and the result is that of the larger image. A side with only its FIRST_PASS flag counts in the
 * first pass, which reads half as many. The border value is read for QVL_BORDER_CONSTANT only. The
 * destination may be the source.
 *
 * Statuses, in this order:
 *
 *   QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_SIZE_64, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN
 *   QVL_ERR_BORDER    a code that morph.h does not list; with all four sides in memory any kind passes
 *   QVL_ERR_SIZE_64   a width or height of exactly 2^31 - 1
 *   QVL_ERR_SIZE      a source bit offset below 0
 *   QVL_ERR_STEP      the source step does not also hold maskSize.width / 2 columns for a left side in
 *                     memory, and as many for a right one
 *
 * Last, a bit image is refused for QVL_BORDER_MIRROR (QVL_ERR_BORDER) and for a destination bit offset below
 * 0 (QVL_ERR_SIZE). Other images are refused for a step of 2^31 - 1 or more, with the status that morph.h
 * gives for the first pass (source step) or the second (destination step).
 */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset,
                                                  uint8_t* pDst, int64_t dstStep, int32_t dstBitOffset,
                                                  QvlSizeL roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                  uint8_t* pBuffer);
/* The division comes first and drops the remainder: a mask 5 wide gives 5 / 2 * 2 = 4 columns at a
   side, one 4 wide also 4, one 3 wide 2 and one 1 wide none. The margin is doubled because the
   dilation at the edge of the ROI needs eroded values half a mask outside, and each of those needs
   source pixels half a mask further out. The caller must own all of these pixels. */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                  int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                  uint8_t* pBuffer);
/* The FIRST_PASS flags suit a source that has less around the ROI than both passes would read.
   With a mask 5 wide, a left side with only that flag is read 2 columns deep instead of 4. The
   price is that the second pass has no real values beyond that side, so the result there need not
   be that of the larger image. */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                  int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                  uint8_t* pBuffer);
/* The step test counts half a mask for each side in memory. For an ROI 100 wide, a mask 5 wide and
   both the left and the right side in memory, the source step must hold 100 + 2 + 2 = 104 pixels,
   which are 416 bytes in this form. The two passes together read up to 4 columns at each side, so
   passing the test does not take the place of counting the margin that the image really has. */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                  int64_t dstStep, QvlSizeL roiSize, QvlBorderType borderType,
                                                  const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                  uint8_t* pBuffer);
/* Here the border value is passed by pointer even for one channel, whereas the 32-bit forms with
   one channel take it by value. For kinds of border other than QVL_BORDER_CONSTANT the pointer is
   not followed, so there is no need to prepare a value for them. */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const uint16_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* QVL_ERR_SIZE_64 stands twice in the order, so which status is seen depends on the exact size.
   With a width of 2^31 - 1 = 2147483647 and an unknown border code, QVL_ERR_BORDER comes first. If
   all four sides are in memory, the unknown kind passes and the size is what is reported. Tests
   that expect a certain status should therefore spoil one argument at a time. */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const int16_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* An int64_t step does not mean that each such value is accepted: from 2^31 - 1 on it is refused,
   and so is a width or height of that size. What the 64-bit family gains is the total extent.
   40000 rows with a step of 100000 bytes span 4000000000 bytes, more than an int32_t can count,
   although each single argument is small. */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const float* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* Writing over the source is allowed within one call, but it does not go together with tiles that
   take their margins from memory. The first tile would replace pixels by their opening, and the
   next tile would then read these as its margin in place of the source. Tiles with sides in memory
   therefore need a destination apart from the source. */
QVL_API QvlStatus QVL_CALL qvliMorphOpen_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const float* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphOpen_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const float* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

/* dst = closing: the erosion of the dilation. Otherwise as for opening. */
QVL_API QvlStatus QVL_CALL qvliMorphClose_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep, int32_t srcBitOffset,
                                                   uint8_t* pDst, int64_t dstStep, int32_t dstBitOffset,
                                                   QvlSizeL roiSize, QvlBorderType borderType,
                                                   const uint8_t* pBorderValue, const QvlMorphPairSpec* pSpec,
                                                   uint8_t* pBuffer);
/* The exception that the 32-bit family makes for closing in 8u_C1R does not exist here. In this
   family a FIRST_PASS flag and a plain flag for a side in memory mean different depths for each
   pixel form: half the mask once, or twice. */
QVL_API QvlStatus QVL_CALL qvliMorphClose_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const uint8_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const uint8_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                   int64_t dstStep, QvlSizeL roiSize,
                                                   QvlBorderType borderType, const uint8_t* pBorderValue,
                                                   const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* Opening and closing mirror each other, which gives a handy test: the closing of an image equals
   65535 minus the opening of 65535 minus the image, if a constant border value is inverted too.
   Take 100 100 40 100 100 with a mask of 3 x 1. Inverted it has a peak of 65495 among values of
   65435; the opening flattens that to 65435, and inverting again gives 100 everywhere, just as the
   closing does. */
QVL_API QvlStatus QVL_CALL qvliMorphClose_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint16_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const int16_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const float* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphClose_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const float* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* A spec that was prepared for QVL_8U and one channel also works here, as the preparation tests
   type and channels but does not use them. The work buffer is another matter: its size has to come
   from qvliMorphGetBufferSize_L with QVL_32F and 4 channels. Opening and closing can share the
   spec too, since which pass comes first is chosen by the function and not stored in it. */
QVL_API QvlStatus QVL_CALL qvliMorphClose_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const float* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = src - opening. Results below 0 become 0, or remain for 16s and 32f with QVL_MORPH_KEEP_NEGATIVE. A
 * width or height of 2^31 - 1 or more (QVL_ERR_SIZE_64) is tested first. Otherwise as for opening, but the
 * destination may not be the source: QVL_ERR_IN_PLACE follows all other statuses.
 */
QVL_API QvlStatus QVL_CALL qvliMorphTophat_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep,
                                                    int32_t srcBitOffset, uint8_t* pDst, int64_t dstStep,
                                                    int32_t dstBitOffset, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint8_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* The size test comes before the test for null pointers here, unlike in the opening. A call with a
   null source and a width of 2^31 - 1 returns QVL_ERR_SIZE_64 from this function, but
   QVL_ERR_NULL_PTR from qvliMorphOpen_8u_C1R_L. Code that tells these cases apart cannot treat the
   two functions alike. */
QVL_API QvlStatus QVL_CALL qvliMorphTophat_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint8_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint8_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* The opening inside reads sides in memory for both passes, so the source needs the doubled
   margin, although the subtraction itself uses the ROI alone. In return the result at such a side
   is that of the larger image, and tiles put together show no seams. That holds for the plain
   flags, not for a side with only its FIRST_PASS flag. */
QVL_API QvlStatus QVL_CALL qvliMorphTophat_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                    int64_t dstStep, QvlSizeL roiSize,
                                                    QvlBorderType borderType, const uint8_t* pBorderValue,
                                                    const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const uint16_t* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* The default here is the opposite of the 32-bit form for the same type. For a difference of 7 - 9
   = -2 this function stores 0, while qvliMorphTophatBorder_16s_C1R stores -2. When code moves from
   that form to this one, QVL_MORPH_KEEP_NEGATIVE must be set with qvliMorphSetMode_L to retain the
   negative results. */
QVL_API QvlStatus QVL_CALL qvliMorphTophat_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const int16_t* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* Without a flag this matches the 32-bit float form, which also stores 0 for negative differences.
   With QVL_MORPH_KEEP_NEGATIVE the sign remains, which that form cannot offer. As the mode sits in
   the spec, 16s and 32f calls that share one spec change together. */
QVL_API QvlStatus QVL_CALL qvliMorphTophat_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const float* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const float* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphTophat_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                     int64_t dstStep, QvlSizeL roiSize,
                                                     QvlBorderType borderType, const float* pBorderValue,
                                                     const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

/* dst = closing - src. Otherwise as for top-hat. */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep,
                                                      int32_t srcBitOffset, uint8_t* pDst, int64_t dstStep,
                                                      int32_t dstBitOffset, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* The closing stands first in the subtraction, so a dark detail gives a positive result: 20 20 12
   20 20 with a mask of 3 x 1 yields 0 0 8 0 0. If a border value or the mask mode brings the
   closing below the source, this type stores 0, with or without QVL_MORPH_KEEP_NEGATIVE. */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const uint16_t* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* Example with both flags, mode 5. Let both passes look at a pixel and its right neighbour, on the
   row 9 0 0 9 9. The dilation gives 9 0 9 9 9, and the erosion with the same mask turns this into
   0 0 9 9 9. The first pixel then yields 0 - 9 = -9, which is kept; with QVL_MORPH_SAME_MASK alone
   it becomes 0. With the turned mask the closing keeps the 9 there and the result is 0. */
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const int16_t* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphBlackhat_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

/*
 * dst = dilation - erosion, both of the source. The erosion uses the turned mask, or with QVL_MORPH_SAME_MASK
 * the mask as it is. Results below 0 remain for 16s and 32f.
 *
 * A side in memory holds maskSize.width / 2 columns or maskSize.height / 2 rows; the FIRST_PASS flags have no
 * effect. The destination may be the source, except for 16s and bit images.
 * Statuses: as for top-hat, but the steps need to hold only the ROI, no unknown kind of border passes, and
 * QVL_ERR_IN_PLACE is for 16s and bit images only.
 */
QVL_API QvlStatus QVL_CALL qvliMorphGradient_1u_C1R_L(const uint8_t* pSrc, int64_t srcStep,
                                                      int32_t srcBitOffset, uint8_t* pDst, int64_t dstStep,
                                                      int32_t dstBitOffset, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* By default the erosion turns the mask here, while the gradient of the 32-bit family uses it as
   it is in both passes. For a mask with odd sides that looks the same after a turn of 180 degrees,
   such as a full 3 x 3 one, this makes no difference. For others, QVL_MORPH_SAME_MASK has to be
   set to get what the 32-bit form computes. */
QVL_API QvlStatus QVL_CALL qvliMorphGradient_8u_C1R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_8u_C3R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* The passes do not build on each other, so a side in memory needs half the margin of an opening:
   with a mask 5 wide, 2 columns and not 4. The source step is tested for the ROI alone, 100 pixels
   for an ROI 100 wide. Whether the columns beside it exist is for the caller to ensure. */
QVL_API QvlStatus QVL_CALL qvliMorphGradient_8u_C4R_L(const uint8_t* pSrc, int64_t srcStep, uint8_t* pDst,
                                                      int64_t dstStep, QvlSizeL roiSize,
                                                      QvlBorderType borderType, const uint8_t* pBorderValue,
                                                      const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* An unknown kind of border is refused here even if all four sides are in memory, where opening,
   closing and the hats let it pass. A code made for those may thus fail in the gradient although
   no border would have to be filled in. */
QVL_API QvlStatus QVL_CALL qvliMorphGradient_16u_C1R_L(const uint16_t* pSrc, int64_t srcStep, uint16_t* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const uint16_t* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* Negative results arise when the turned mask makes the two passes look at different pixels. Let
   the mask pick just the right neighbour: the dilation then reads the pixel to the right, the
   erosion the one to the left. In 30 20 10 the middle gives 10 - 30 = -20, and in 10 20 30 it
   gives 20. With QVL_MORPH_SAME_MASK both read the same pixel and the result is 0. No flag is
   needed to keep the sign here. */
QVL_API QvlStatus QVL_CALL qvliMorphGradient_16s_C1R_L(const int16_t* pSrc, int64_t srcStep, int16_t* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const int16_t* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* Two points differ from the 32-bit float form: results below 0 remain, where that form stores 0,
   and the mask is turned for the erosion. Writing over the source is allowed in both. Code that
   takes a root or a logarithm of the result must be ready for values below 0. */
QVL_API QvlStatus QVL_CALL qvliMorphGradient_32f_C1R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
/* The FIRST_PASS flags are accepted and ignored here, so a side that has only such a flag follows
   the kind of border and is not read in memory. The gradient of the 32-bit family refuses the same
   code with QVL_ERR_BORDER. */
QVL_API QvlStatus QVL_CALL qvliMorphGradient_32f_C3R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMorphGradient_32f_C4R_L(const float* pSrc, int64_t srcStep, float* pDst,
                                                       int64_t dstStep, QvlSizeL roiSize,
                                                       QvlBorderType borderType, const float* pBorderValue,
                                                       const QvlMorphPairSpec* pSpec, uint8_t* pBuffer);

QVL_END_DECLS

#endif
