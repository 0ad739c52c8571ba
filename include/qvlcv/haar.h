/*
 * One stage of a cascade of Haar classifiers, evaluated on integral images (see integral.h).
 *
 * A stage is a list of classifiers. Each has a feature: a weighted sum of the pixel sums of some rectangles
 * in the detection window. It votes val2 if feature >= its threshold x the window's norm, and val1 otherwise.
 * A window passes if the votes add up to at least the threshold of the stage.
 *
 * Ask for the size, call one of the Init functions, tilt some classifiers if needed, then apply the stage any
 * number of times. A state has float (_32f) or integer (_32s) weights; using it as the other kind is not
 * detected.
 */
#ifndef QVLCV_HAAR_H
#define QVLCV_HAAR_H

#include "types.h"

QVL_BEGIN_DECLS

typedef struct QvlHaarClassifier QvlHaarClassifier;

/*
 * The bytes of a state, plain or tilted, for `num` classifiers with pNum[k] rectangles each. dataType is
 * QVL_32F or QVL_32S. roi is tested and has no other effect.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also num or a pNum[k] below 1), QVL_ERR_DATA_TYPE.
 */
QVL_API QvlStatus QVL_CALL qvliHaarClassifierGetSize(QvlDataType dataType, QvlSize roi, const int32_t* pNum,
                                                     int32_t num, int32_t* pSize);

/*
 * Builds a stage of upright rectangles. pFeature holds x, y, width, height and pWeight one weight for every
 * rectangle, classifier after classifier; pThreshold, pVal1, pVal2 and pNum hold one value for each
 * classifier.
 *
 * The votes are added in this order, which can change the last bits of a float sum: the classifiers of two
 * rectangles, those of three, then the others.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (counts that the size query refuses), QVL_ERR_BAD_ARG (a rectangle
 * with x or y below 0, or width or height below 1).
 */
QVL_API QvlStatus QVL_CALL qvliHaarClassifierInit_32f(QvlHaarClassifier* pState, const int32_t* pFeature,
                                                      const float* pWeight, const float* pThreshold,
                                                      const float* pVal1, const float* pVal2,
                                                      const int32_t* pNum, int32_t num);
QVL_API QvlStatus QVL_CALL qvliHaarClassifierInit_32s(QvlHaarClassifier* pState, const int32_t* pFeature,
                                                      const int32_t* pWeight, const int32_t* pThreshold,
                                                      const int32_t* pVal1, const int32_t* pVal2,
                                                      const int32_t* pNum, int32_t num);

/*
 * Builds a stage of rectangles turned by 45 degrees: (x, y) is the top corner, the width runs down to the
 * right and the height down to the left. The votes are added in the order given.
 * Statuses as above; QVL_ERR_BAD_ARG also for a height above x + 1.
 */
QVL_API QvlStatus QVL_CALL qvliTiltedHaarClassifierInit_32f(QvlHaarClassifier* pState,
                                                            const int32_t* pFeature, const float* pWeight,
                                                            const float* pThreshold, const float* pVal1,
                                                            const float* pVal2, const int32_t* pNum,
                                                            int32_t num);
QVL_API QvlStatus QVL_CALL qvliTiltedHaarClassifierInit_32s(QvlHaarClassifier* pState,
                                                            const int32_t* pFeature, const int32_t* pWeight,
                                                            const int32_t* pThreshold, const int32_t* pVal1,
                                                            const int32_t* pVal2, const int32_t* pNum,
                                                            int32_t num);

/*
 * The values of `flag`: the corner that stays in place when a rectangle {x, y, w, h} is tilted. Any other
 * value counts as QVL_HAAR_TILT_AT_TOP.
 */
enum {
    /* bottom (x, y + h), left (x - h, y), right (x + w, y + h - w), top (x + w - h, y - w) */
    QVL_HAAR_TILT_AT_BOTTOM = 0,
    /* top (x, y), left (x - h, y + h), right (x + w, y + w), bottom (x + w - h, y + w + h) */
    QVL_HAAR_TILT_AT_TOP = 1
};

/*
 * Tilts the rectangles of every classifier k, in the order given to Init, whose pMask[k] is not 0. Corners
 * may come to lie left of or above the window; that is not tested.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_BAD_ARG (the state has a tilted classifier already).
 */
QVL_API QvlStatus QVL_CALL qvliTiltHaarFeatures_32f(const uint8_t* pMask, int32_t flag,
                                                    QvlHaarClassifier* pState);
QVL_API QvlStatus QVL_CALL qvliTiltHaarFeatures_32s(const uint8_t* pMask, int32_t flag,
                                                    QvlHaarClassifier* pState);

/*
 * The window that the stage spans: the largest x and the largest y of any corner.
 * Statuses: QVL_ERR_NULL_PTR.
 */
QVL_API QvlStatus QVL_CALL qvliGetHaarClassifierSize_32f(const QvlHaarClassifier* pState, QvlSize* pSize);
QVL_API QvlStatus QVL_CALL qvliGetHaarClassifierSize_32s(const QvlHaarClassifier* pState, QvlSize* pSize);

/*
 * Applies the stage to every candidate, the window at each pixel (i, j) of the ROI whose mask byte is not 0.
 * The byte of a window that fails becomes 0, that of a window that passes stays as it is, and *pPositive is
 * the number that pass. `threshold` is that of the stage. The stages of a cascade are applied one after
 * another to the same mask.
 *
 * A corner (x, y) is read from the integral at (i + x, j + y), also that of a tilted classifier; the window's
 * norm is pixel (i, j) of pNorm, usually its standard deviation (see rect_std_dev.h). The integral must hold
 * every corner of every candidate, which is not tested. No window before the first or after the last
 * candidate of a row is read. The state is only read, so threads may share it.
 *
 * With a float state, features and votes are added in float. The _Sfs form takes an integer state: it
 * compares feature x 2^-scaleFactor with threshold x norm in 64 bits and adds the votes in 32 bits; both
 * wrap. A scaleFactor below -63 counts as -63. The sum of one rectangle of an integer integral must fit
 * int32.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (a scaleFactor
 * above 0), QVL_ERR_NULL_PTR (a state that holds only zeros).
 */
QVL_API QvlStatus QVL_CALL qvliApplyHaarClassifier_32f_C1R(const float* pSrc, int32_t srcStep,
                                                           const float* pNorm, int32_t normStep,
                                                           uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                           int32_t* pPositive, float threshold,
                                                           QvlHaarClassifier* pState);
QVL_API QvlStatus QVL_CALL qvliApplyHaarClassifier_32s32f_C1R(const int32_t* pSrc, int32_t srcStep,
                                                              const float* pNorm, int32_t normStep,
                                                              uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                              int32_t* pPositive, float threshold,
                                                              QvlHaarClassifier* pState);
QVL_API QvlStatus QVL_CALL qvliApplyHaarClassifier_32s_C1RSfs(const int32_t* pSrc, int32_t srcStep,
                                                              const int32_t* pNorm, int32_t normStep,
                                                              uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                              int32_t* pPositive, int32_t threshold,
                                                              QvlHaarClassifier* pState, int32_t scaleFactor);

/*
 * The same, but a corner (x, y) of a tilted classifier is read from the tilted integral at
 * (i + x + 1, j + y + 1). pTilt is required even if no classifier is tilted. A state that holds only zeros is
 * a stage without classifiers.
 */
QVL_API QvlStatus QVL_CALL qvliApplyMixedHaarClassifier_32f_C1R(const float* pSrc, int32_t srcStep,
                                                                const float* pTilt, int32_t tiltStep,
                                                                const float* pNorm, int32_t normStep,
                                                                uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                                int32_t* pPositive, float threshold,
                                                                QvlHaarClassifier* pState);
QVL_API QvlStatus QVL_CALL qvliApplyMixedHaarClassifier_32s32f_C1R(
    const int32_t* pSrc, int32_t srcStep, const int32_t* pTilt, int32_t tiltStep, const float* pNorm,
    int32_t normStep, uint8_t* pMask, int32_t maskStep, QvlSize roi, int32_t* pPositive, float threshold,
    QvlHaarClassifier* pState);
QVL_API QvlStatus QVL_CALL qvliApplyMixedHaarClassifier_32s_C1RSfs(
    const int32_t* pSrc, int32_t srcStep, const int32_t* pTilt, int32_t tiltStep, const int32_t* pNorm,
    int32_t normStep, uint8_t* pMask, int32_t maskStep, QvlSize roi, int32_t* pPositive, int32_t threshold,
    QvlHaarClassifier* pState, int32_t scaleFactor);

QVL_END_DECLS

#endif
