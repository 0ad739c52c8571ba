/* Sparse optical flow: points followed from one image to the next by the pyramidal Lucas-Kanade method. */
#ifndef QVLCV_OPTICAL_FLOW_H
#define QVLCV_OPTICAL_FLOW_H

#include "pyramid.h"
#include "types.h"

QVL_BEGIN_DECLS

/* The tracker's window size and working memory. It serves one call at a time and must not be moved. */
typedef struct QvlOptFlowPyrLKState QvlOptFlowPyrLKState;

/*
 * The bytes of a state for windows of winSize x winSize pixels and images of dataType: QVL_8U, QVL_16U or
 * QVL_32F. `hint` has no effect.
 *
 * `roi` does not limit the size of the images; it only chooses how derivatives are computed. A level whose
 * width and height are both below those of `roi` gets them once for all points, in the state. On larger
 * levels they are computed for each window, which rounds differently but is no slower: 1 x 1 is a good
 * choice.
 *
 * Statuses: QVL_ERR_SIZE (winSize or roi below 1), QVL_ERR_DATA_TYPE, QVL_ERR_NULL_PTR.
 */
QVL_API QvlStatus QVL_CALL qvliOpticalFlowPyrLKGetSize(int32_t winSize, QvlSize roi, QvlDataType dataType,
                                                       int32_t hint, int32_t* pStateSize);

/*
 * Builds the state in pStateBuf, which has the size reported for the same arguments, and stores that address
 * in *ppState.
 *
 * Statuses: QVL_ERR_SIZE (winSize or roi below 1), QVL_ERR_NULL_PTR, QVL_ERR_SIZE (arguments that the size
 * query refuses).
 */
QVL_API QvlStatus QVL_CALL qvliOpticalFlowPyrLKInit_8u_C1R(QvlOptFlowPyrLKState** ppState, QvlSize roi,
                                                           int32_t winSize, int32_t hint, uint8_t* pStateBuf);
QVL_API QvlStatus QVL_CALL qvliOpticalFlowPyrLKInit_16u_C1R(QvlOptFlowPyrLKState** ppState, QvlSize roi,
                                                            int32_t winSize, int32_t hint,
                                                            uint8_t* pStateBuf);
QVL_API QvlStatus QVL_CALL qvliOpticalFlowPyrLKInit_32f_C1R(QvlOptFlowPyrLKState** ppState, QvlSize roi,
                                                            int32_t winSize, int32_t hint,
                                                            uint8_t* pStateBuf);

/* The highest maxLev: the status of a point, up to maxLev + 1, must fit int8_t. */
enum { QVL_OPT_FLOW_MAX_LEVEL = 126 };

/*
 * Finds the numFeat points pPrev of the image in pPyr1 again in the image in pPyr2, from level maxLev down to
 * level 0. All coordinates are those of level 0.
 *
 * On each level, with I and J the windows around the point and around its estimate, Ix and Iy the Scharr
 * derivatives of I, and sums over the part that lies inside the level in both windows, the estimate moves by
 * the solution d of
 *
 *     | sum Ix Ix   sum Ix Iy |       | sum Ix (I - J) |
 *     | sum Ix Iy   sum Iy Iy | d  =  | sum Iy (I - J) |
 *
 * This is repeated until d is shorter than `threshold` pixels of that level, two successive moves cancel each
 * other, or maxIter iterations are done.
 *
 * pNext is read and written. It holds the first estimates (a copy of pPrev if there are none) and receives
 * the positions found.
 *
 * pStatus receives 0 for a point that was tracked, and l + 1 for one that was lost on level l: its windows
 * have no part in common, the determinant is below DBL_EPSILON, as in a flat area, or d is not finite, as
 * with a NaN or an infinity under a window. Status 0 does not say that the iteration converged or that the
 * position lies inside the image; judge it by pError.
 *
 * pError receives the root mean square of I - J in pixel values, before the last move and without the last
 * column and row of the summed part; 0 for a lost point. So windows that share only one row or column can
 * give status 0 and a pError of 0, however badly they match.
 *
 * A point whose windows have no part in common gets its last estimate in pNext. For other lost points pNext
 * holds the first estimate or that of a smaller level.
 *
 * The entries 0 .. maxLev of both pyramids must exist. Their `level` is not read, and qvliPyramidInit may
 * make fewer levels than it was asked for. Sizes and scales are those of pPyr1 for both. Do not pass a
 * QvlPyramidL; that is not detected.
 *
 * A level with a null image, a bad size or a bad step is no error of the call: the points that reach it get a
 * status above 0. If it is a level of pPyr1 that is smaller than the ROI of the state, their pError may be
 * left unwritten, and above level 0 the first of them skips the level and can still be tracked.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (numFeat below 1, or winSize is not that of the state),
 * QVL_ERR_BAD_ARG (maxLev outside 0 .. QVL_OPT_FLOW_MAX_LEVEL, maxIter below 1, threshold negative or a NaN),
 * QVL_ERR_BAD_SPEC (the state is too small: one for 16u serves all types, one for 32f also 8u).
 */
QVL_API QvlStatus QVL_CALL qvliOpticalFlowPyrLK_8u_C1R(const QvlPyramid* pPyr1, const QvlPyramid* pPyr2,
                                                       const QvlPoint32f* pPrev, QvlPoint32f* pNext,
                                                       int8_t* pStatus, float* pError, int32_t numFeat,
                                                       int32_t winSize, int32_t maxLev, int32_t maxIter,
                                                       float threshold, QvlOptFlowPyrLKState* pState);
QVL_API QvlStatus QVL_CALL qvliOpticalFlowPyrLK_16u_C1R(const QvlPyramid* pPyr1, const QvlPyramid* pPyr2,
                                                        const QvlPoint32f* pPrev, QvlPoint32f* pNext,
                                                        int8_t* pStatus, float* pError, int32_t numFeat,
                                                        int32_t winSize, int32_t maxLev, int32_t maxIter,
                                                        float threshold, QvlOptFlowPyrLKState* pState);
QVL_API QvlStatus QVL_CALL qvliOpticalFlowPyrLK_32f_C1R(const QvlPyramid* pPyr1, const QvlPyramid* pPyr2,
                                                        const QvlPoint32f* pPrev, QvlPoint32f* pNext,
                                                        int8_t* pStatus, float* pError, int32_t numFeat,
                                                        int32_t winSize, int32_t maxLev, int32_t maxIter,
                                                        float threshold, QvlOptFlowPyrLKState* pState);

QVL_END_DECLS

#endif
