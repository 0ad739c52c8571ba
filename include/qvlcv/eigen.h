/* Eigenvalues of the gradient covariance around every pixel, from which corners and edges are found. */
#ifndef QVLCV_EIGEN_H
#define QVLCV_EIGEN_H

#include "types.h"

QVL_BEGIN_DECLS

/* The derivative kernel of the maps. These are not the codes of QvlFilterType. */
typedef int32_t QvlEigenKernel;
enum {
    QVL_EIGEN_SOBEL = 0,
    QVL_EIGEN_SCHARR = 1,         /* aperture 3 only */
    QVL_EIGEN_SOBEL_NEGATED_X = 2 /* Sobel, with the opposite sign in the x components of eigenvectors */
};

/*
 * All maps look at the matrix
 *
 *      | a  b |        a = mean(dx * dx), b = mean(dx * dy), c = mean(dy * dy)
 *      | b  c |
 *
 * where dx and dy are the derivatives of the image, x to the right and y down, and the means are taken over
 * the averageWindow x averageWindow pixels around each (3 or 5).
 *
 * aperture: the size of the derivative kernel, 3 or 5. The means are multiplied by 1 / (255 * 16) for
 * aperture 3, by 1 / (255 * 256) for aperture 5, and for Scharr also by 0.6125. This holds for float images
 * too.
 *
 * The Border forms take a border for the image: replicate, mirror or constant with any sides in memory, or
 * QVL_BORDER_IN_MEMORY. Beyond the ROI, the products dx * dx, dx * dy and dy * dy get a border of the same
 * kind (mirror for QVL_BORDER_IN_MEMORY) on all four sides, in memory or not. With a constant border each
 * product there is borderValue itself, negated for dx * dy with QVL_EIGEN_SOBEL. The other forms replicate
 * the image and the products.
 *
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE, QVL_ERR_STEP, QVL_ERR_STEP_ALIGN, QVL_ERR_BAD_ARG (kernelType),
 * QVL_ERR_SIZE (aperture, also 5 with Scharr; averageWindow), QVL_ERR_BORDER, QVL_ERR_SIZE (a ROI that the
 * size query refuses).
 */

/*
 * The size of the work buffer for this ROI, whatever the kernel type.
 * Statuses: QVL_ERR_NULL_PTR, QVL_ERR_SIZE (also aperture and averageWindow).
 */
QVL_API QvlStatus QVL_CALL qvliEigenValsVecsGetBufferSize_32f_C1R(QvlSize roi, int32_t aperture,
                                                                  int32_t averageWindow, int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliEigenValsVecsGetBufferSize_8u32f_C1R(QvlSize roi, int32_t aperture,
                                                                    int32_t averageWindow, int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliMinEigenValGetBufferSize_32f_C1R(QvlSize roi, int32_t aperture,
                                                                int32_t averageWindow, int32_t* pSize);
QVL_API QvlStatus QVL_CALL qvliMinEigenValGetBufferSize_8u32f_C1R(QvlSize roi, int32_t aperture,
                                                                  int32_t averageWindow, int32_t* pSize);

/*
 * Six floats a pixel: both eigenvalues, the greater first, then the unit eigenvector (x, y) of each. All six
 * are 0 where the smaller diagonal element or the determinant is below a thousandth of the greater diagonal
 * element: in flat areas and along straight edges.
 *
 * That test depends on the scale of the image and expects values of 0 .. 255. A photograph scaled to 0 .. 1
 * gives only zeros: multiply it by 255 first.
 */
QVL_API QvlStatus QVL_CALL qvliEigenValsVecs_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                     int32_t dstStep, QvlSize roi, QvlEigenKernel kernelType,
                                                     int32_t aperture, int32_t averageWindow,
                                                     uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliEigenValsVecs_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                       int32_t dstStep, QvlSize roi,
                                                       QvlEigenKernel kernelType, int32_t aperture,
                                                       int32_t averageWindow, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliEigenValsVecsBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roi,
                                                           QvlEigenKernel kernelType, int32_t aperture,
                                                           int32_t averageWindow, QvlBorderType borderType,
                                                           float borderValue, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliEigenValsVecsBorder_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                             float* pDst, int32_t dstStep, QvlSize roi,
                                                             QvlEigenKernel kernelType, int32_t aperture,
                                                             int32_t averageWindow, QvlBorderType borderType,
                                                             uint8_t borderValue, uint8_t* pBuffer);

/*
 * One float a pixel: the smaller eigenvalue. Rounding can leave it a little below 0. In the 32f forms the
 * destination may be the source.
 */
QVL_API QvlStatus QVL_CALL qvliMinEigenVal_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                   int32_t dstStep, QvlSize roi, QvlEigenKernel kernelType,
                                                   int32_t aperture, int32_t averageWindow, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMinEigenVal_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                     int32_t dstStep, QvlSize roi, QvlEigenKernel kernelType,
                                                     int32_t aperture, int32_t averageWindow,
                                                     uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMinEigenValBorder_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                         int32_t dstStep, QvlSize roi,
                                                         QvlEigenKernel kernelType, int32_t aperture,
                                                         int32_t averageWindow, QvlBorderType borderType,
                                                         float borderValue, uint8_t* pBuffer);
QVL_API QvlStatus QVL_CALL qvliMinEigenValBorder_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, float* pDst,
                                                           int32_t dstStep, QvlSize roi,
                                                           QvlEigenKernel kernelType, int32_t aperture,
                                                           int32_t averageWindow, QvlBorderType borderType,
                                                           uint8_t borderValue, uint8_t* pBuffer);

QVL_END_DECLS

#endif
