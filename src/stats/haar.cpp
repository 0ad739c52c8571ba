/*
 * Builds, alters and runs a stage of Haar classifiers held in memory that the caller provides.
 * Initialisation turns rectangles into corner positions, so that evaluation only has to add and
 * subtract elements of integral images; tilting rewrites the corners of chosen classifiers, and
 * applying clears the mask bytes of windows that fail. These steps share nothing but the state, so
 * the size is asked for first, then the state is initialised, and only then can it be tilted,
 * measured or applied. Its header does not record the weight type, so the _32f or _32s choice made
 * at initialisation must be kept in later calls.
 */
#include "qvlcv/haar.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "core/check.h"
#include "stats/haar_evaluation.h"
#include "stats/haar_stage.h"

namespace qvl {
namespace {

// The tilted forms differ in which corner (x, y) names: the topmost one or, up to the offset of
// the height, the lowest.
enum class Form { upright, tiltedAtTop, tiltedAtBottom };

// Coordinates beyond int32 wrap; no integral is that large.
QvlPoint point(int64_t x, int64_t y) { return {static_cast<int32_t>(x), static_cast<int32_t>(y)}; }

// The evaluation computes (c0 - c1) - (c2 - c3), so each form must put its corners in these roles:
// c0 is the lowest and c2 the rightmost. With w = h = 2, tiltedAtTop at (3, 0) and tiltedAtBottom
// at (3, 2) both give c0 (3, 4), c1 (1, 2), c2 (5, 2) and c3 (3, 0).
HaarCorners cornersOf(QvlRect rect, Form form) {
    const int64_t x = rect.x, y = rect.y, w = rect.width, h = rect.height;
    switch (form) {
        case Form::tiltedAtTop:
            return {point(x + w - h, y + w + h), point(x - h, y + h), point(x + w, y + w), point(x, y)};
        case Form::tiltedAtBottom:
            return {point(x, y + h), point(x - h, y), point(x + w, y + h - w), point(x + w - h, y - w)};
        default:
            return {point(x + w, y + h), point(x, y + h), point(x + w, y), point(x, y)};
    }
}

// Undoes cornersOf for Form::upright only; tilted corners would give a wrong size. Narrowing the
// 64-bit difference also undoes a wrap: x = 10 and width = 2147483647 store c0.x as -2147483639,
// and the difference -2147483649 narrows to 2147483647 again.
QvlRect uprightRectOf(const HaarCorners& corners) {
    const QvlPoint size = point(int64_t{corners.c0.x} - corners.c3.x, int64_t{corners.c0.y} - corners.c3.y);
    return {corners.c3.x, corners.c3.y, size.x, size.y};
}

bool validCounts(const int32_t* pNum, int32_t num) {
    // num is tested first, since a negative one would give all_of a reversed range.
    return num >= 1 && std::all_of(pNum, pNum + num, [](int32_t count) { return count >= 1; });
}

// The int64_t start value sets the type of the sum; an int there could overflow.
int64_t totalRects(const int32_t* pNum, int32_t num) { return std::accumulate(pNum, pNum + num, int64_t{0}); }

bool validRects(ArrayAt<QvlRect> rects, int64_t count, Form form) {
    for (int64_t i = 0; i < count; ++i) {
        const QvlRect rect = rects[i];
        if (rect.x < 0 || rect.y < 0 || rect.width < 1 || rect.height < 1) return false;
        // The leftmost corner of a tilted rectangle is at x - height. It may be -1, as apply moves
        // the tilted integral one column on, but no less: x = 2 allows a height of 3 and rejects
        // 4.
        if (form != Form::upright && rect.height - 1 > rect.x) return false;
    }
    return true;
}

// Upright classifiers vote in groups: those of two rectangles, those of three, then the others. The order
// shows in float sums.
constexpr int votingGroups = 3;
// Tilted classifiers share group 0 and so vote in the order of the input.
int votingGroup(int32_t numRects, Form form) {
    if (form != Form::upright || numRects == 2) return 0;
    return numRects == 3 ? 1 : 2;
}

template <class Weight>
QvlStatus init(Form form, QvlHaarClassifier* pState, const int32_t* pFeature, const Weight* pWeight,
               const Weight* pThreshold, const Weight* pVal1, const Weight* pVal2, const int32_t* pNum,
               int32_t num) {
    Check check;
    check.notNull(pState, pFeature, pWeight, pThreshold, pVal1, pVal2, pNum);
    // Evaluated in place, this would read the counts even from a null pNum; a callable leaves the
    // decision to Check.
    check.require([&] { return validCounts(pNum, num); }, QVL_ERR_SIZE);
    if (check.failed()) return check.status();
    const int64_t total = totalRects(pNum, num);
    // The size is tested before the rectangles are read and before anything is stored, so a
    // failing call leaves the state as it was.
    const Bytes size = HaarStage<Weight>::reportedSize(num, total);
    if (!size.fits<int32_t>()) return QVL_ERR_SIZE;
    const ArrayAt<QvlRect> rects{pFeature};
    if (!validRects(rects, total, form)) return QVL_ERR_BAD_ARG;

    const bool tilted = form != Form::upright;
    // The stage is given only the pointer, so the header with the counts has to be stored before
    // it is built.
    storeAt(pState, HaarHeader{num, static_cast<int32_t>(total), tilted});
    WritableHaarStage<Weight> stage(pState);
    // Rectangles keep the order of the input. Only classifiers are regrouped, and each finds its
    // rectangles through firstRect.
    for (int64_t i = 0; i < total; ++i) stage.setRect(i, {cornersOf(rects[i], form), pWeight[i]});

    int32_t stored = 0;
    for (int group = 0; group < votingGroups; ++group) {
        // firstRect advances in the loop header, so classifiers of other groups still move it on.
        // For counts 3, 2, 5, 2 the upright order becomes k = 1, 3, 0, 2 with firstRect = 3, 10,
        // 0, 5.
        for (int32_t k = 0, firstRect = 0; k < num; firstRect += pNum[k++]) {
            if (votingGroup(pNum[k], form) != group) continue;
            // k is stored because the position no longer tells which input classifier this is;
            // tiltFeatures needs it to index its mask.
            stage.setClassifier(stored++, {firstRect, pNum[k], pThreshold[k], pVal1[k], pVal2[k], k, tilted});
        }
    }
    return QVL_OK;
}

template <class Weight>
QvlStatus tiltFeatures(const uint8_t* pMask, Form form, QvlHaarClassifier* pState) {
    Check check;
    check.notNull(pState, pMask);
    if (check.failed()) return check.status();
    WritableHaarStage<Weight> stage(pState);
    HaarHeader header = stage.header();
    // The rectangles can be recovered from upright corners only, so a state with a tilted
    // classifier is refused. A call whose mask selects nothing leaves the state unchanged, and
    // another may follow.
    if (header.anyTilted) return QVL_ERR_BAD_ARG;

    for (int32_t i = 0; i < header.numClassifiers; ++i) {
        HaarClassifierRec<Weight> classifier = stage.classifier(i);
        // The mask follows the order in which the caller passed the classifiers, not the stored
        // one.
        if (!pMask[classifier.inputIndex]) continue;
        for (int32_t r = classifier.firstRect; r < classifier.firstRect + classifier.numRects; ++r) {
            const HaarRect<Weight> rect = stage.rect(r);
            stage.setRect(r, {cornersOf(uprightRectOf(rect.corners), form), rect.weight});
        }
        // The header is a local copy, so the flag takes effect only once it is stored back. The
        // classifier returns to its own position, which keeps the voting order from
        // initialisation.
        classifier.tilted = header.anyTilted = true;
        stage.setClassifier(i, classifier);
        storeAt(pState, header);
    }
    return QVL_OK;
}

template <class Weight>
QvlStatus windowSize(const QvlHaarClassifier* pState, QvlSize* pSize) {
    Check check;
    check.notNull(pState, pSize);
    if (check.failed()) return check.status();

    const HaarStage<Weight> stage(pState);
    QvlSize window{0, 0};
    for (int32_t i = 0; i < stage.header().totalRects; ++i) {
        const HaarCorners corners = stage.rect(i).corners;
        // In every form c2 is the rightmost corner and c0 the lowest, so these two suffice. The
        // rectangle x = 2, y = 1, w = 4, h = 3 needs 6 x 4 when upright, but 6 x 8 with
        // tiltedAtTop, where c0.y is y + w + h.
        window = {std::max(window.width, corners.c2.x), std::max(window.height, corners.c0.y)};
    }
    *pSize = window;
    return QVL_OK;
}

// Only the mixed forms have a tilted integral.
template <class T, class Arithmetic, class Weight = typename Arithmetic::Weight>
QvlStatus apply(View<const T> src, std::optional<View<const T>> tilt, View<const Weight> norm,
                View<uint8_t> mask, Size roi, int32_t* pPositive, const QvlHaarClassifier* pState,
                Arithmetic arithmetic) {
    // Without a tilted integral, src stands in, so that the checks below and the batches need no
    // separate case.
    View<const T> tilted = tilt.value_or(src);
    Check check;
    check.notNull(src.data, norm.data, mask.data, tilted.data, pPositive, pState);
    check.size(roi);
    // One element size serves the norms too, as T and Weight both take 4 bytes in each instance
    // below.
    check.steps(roi.width, sizeof(T), src.step, tilted.step, norm.step);
    check.steps(roi.width, 1, mask.step);
    // Batches divide the step of an integral by the element size to address it by index; a
    // remainder would shift every row after the first.
    check.aligned(sizeof(T), src.step, tilted.step, norm.step);
    // Integer votes shift the feature left by -scaleFactor, and a positive factor would make that
    // count negative. The float arithmetic has no such member, hence if constexpr.
    if constexpr (std::integral<Weight>) check.require(arithmetic.scaleFactor <= 0, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();
    const HaarStage<Weight> stage(pState);
    // Only the plain forms refuse an empty stage. In the mixed ones its votes stay 0, so
    // candidates pass where 0 reaches the stage threshold.
    if (!tilt && stage.header().numClassifiers == 0) return QVL_ERR_NULL_PTR;

    // In a tilted integral the origin of a window lies one row and one column further.
    if (tilt) tilted = tilted.from(1, 1);
    // The mask is both input and output: bytes that are 0 are not candidates, failing ones become
    // 0, and passing ones keep their value, so a 7 stays 7.
    const HaarImages<T, Weight> images{src, tilted, norm, mask};
    *pPositive = static_cast<int32_t>(evaluateHaarStage(images, roi, stage, arithmetic));
    return QVL_OK;
}

}  // namespace
}  // namespace qvl

using namespace qvl;

QvlStatus qvliHaarClassifierGetSize(QvlDataType dataType, QvlSize roi, const int32_t* pNum, int32_t num,
                                    int32_t* pSize) {
    Check check;
    check.notNull(pNum, pSize);
    check.size(roi);
    check.require([&] { return validCounts(pNum, num); }, QVL_ERR_SIZE);
    // This is the type of the weights, not of the integral: a state for the 32s32f functions needs
    // QVL_32F. The roi is checked but does not affect the size.
    check.require(dataType == QVL_32S || dataType == QVL_32F, QVL_ERR_DATA_TYPE);
    if (check.failed()) return check.status();

    const int64_t total = totalRects(pNum, num);
    return report(dataType == QVL_32S ? HaarStage<int32_t>::reportedSize(num, total)
                                      : HaarStage<float>::reportedSize(num, total),
                  pSize);
}

// Weight is deduced from the pointers, so the form is all that a wrapper adds.
#define HAAR_INIT(name, Weight, form)                                                                       \
    QvlStatus name(QvlHaarClassifier* pState, const int32_t* pFeature, const Weight* pWeight,               \
                   const Weight* pThreshold, const Weight* pVal1, const Weight* pVal2, const int32_t* pNum, \
                   int32_t num) {                                                                           \
        return init(form, pState, pFeature, pWeight, pThreshold, pVal1, pVal2, pNum, num);                  \
    }
HAAR_INIT(qvliHaarClassifierInit_32f, float, Form::upright)
HAAR_INIT(qvliHaarClassifierInit_32s, int32_t, Form::upright)
HAAR_INIT(qvliTiltedHaarClassifierInit_32f, float, Form::tiltedAtTop)
HAAR_INIT(qvliTiltedHaarClassifierInit_32s, int32_t, Form::tiltedAtTop)

#define TILT_FEATURES(name, Weight)                                                                   \
    QvlStatus name(const uint8_t* pMask, int32_t flag, QvlHaarClassifier* pState) {                   \
        const Form form = flag == QVL_HAAR_TILT_AT_BOTTOM ? Form::tiltedAtBottom : Form::tiltedAtTop; \
        return tiltFeatures<Weight>(pMask, form, pState);                                             \
    }
TILT_FEATURES(qvliTiltHaarFeatures_32f, float)
TILT_FEATURES(qvliTiltHaarFeatures_32s, int32_t)

QvlStatus qvliGetHaarClassifierSize_32f(const QvlHaarClassifier* pState, QvlSize* pSize) {
    return windowSize<float>(pState, pSize);
}
QvlStatus qvliGetHaarClassifierSize_32s(const QvlHaarClassifier* pState, QvlSize* pSize) {
    return windowSize<int32_t>(pState, pSize);
}

// Only the pixel type is named here; Weight follows from the arithmetic.
#define APPLY(name, T)                                                                                   \
    QvlStatus name(const T* pSrc, int32_t srcStep, const float* pNorm, int32_t normStep, uint8_t* pMask, \
                   int32_t maskStep, QvlSize roi, int32_t* pPositive, float threshold,                   \
                   QvlHaarClassifier* pState) {                                                          \
        return apply<T>({pSrc, srcStep}, std::nullopt, View{pNorm, normStep}, {pMask, maskStep}, roi,    \
                        pPositive, pState, HaarFloatArithmetic{threshold});                              \
    }
// With int32_t integrals, corners are subtracted as wrapping integers and only the result becomes
// float. An integral that has wrapped therefore still gives the right sum if that sum fits int32.
APPLY(qvliApplyHaarClassifier_32f_C1R, float)
APPLY(qvliApplyHaarClassifier_32s32f_C1R, int32_t)

#define APPLY_MIXED(name, T)                                                                              \
    QvlStatus name(const T* pSrc, int32_t srcStep, const T* pTilt, int32_t tiltStep, const float* pNorm,  \
                   int32_t normStep, uint8_t* pMask, int32_t maskStep, QvlSize roi, int32_t* pPositive,   \
                   float threshold, QvlHaarClassifier* pState) {                                          \
        return apply<T>({pSrc, srcStep}, View{pTilt, tiltStep}, View{pNorm, normStep}, {pMask, maskStep}, \
                        roi, pPositive, pState, HaarFloatArithmetic{threshold});                          \
    }
APPLY_MIXED(qvliApplyMixedHaarClassifier_32f_C1R, float)
APPLY_MIXED(qvliApplyMixedHaarClassifier_32s32f_C1R, int32_t)

QvlStatus qvliApplyHaarClassifier_32s_C1RSfs(const int32_t* pSrc, int32_t srcStep, const int32_t* pNorm,
                                             int32_t normStep, uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                             int32_t* pPositive, int32_t threshold, QvlHaarClassifier* pState,
                                             int32_t scaleFactor) {
    // With scaleFactor = -2 a feature of 5 counts as 20. Against a norm of 3 and a feature
    // threshold of 7, which give 21, it is below, so the classifier votes val1.
    return apply<int32_t>({pSrc, srcStep}, std::nullopt, View{pNorm, normStep}, {pMask, maskStep}, roi,
                          pPositive, pState, HaarIntegerArithmetic{threshold, scaleFactor});
}

QvlStatus qvliApplyMixedHaarClassifier_32s_C1RSfs(const int32_t* pSrc, int32_t srcStep, const int32_t* pTilt,
                                                  int32_t tiltStep, const int32_t* pNorm, int32_t normStep,
                                                  uint8_t* pMask, int32_t maskStep, QvlSize roi,
                                                  int32_t* pPositive, int32_t threshold,
                                                  QvlHaarClassifier* pState, int32_t scaleFactor) {
    // Both integrals are passed, and the tilted flag of each classifier decides which one it
    // reads, so a stage may mix the two kinds.
    return apply<int32_t>({pSrc, srcStep}, View{pTilt, tiltStep}, View{pNorm, normStep}, {pMask, maskStep},
                          roi, pPositive, pState, HaarIntegerArithmetic{threshold, scaleFactor});
}
