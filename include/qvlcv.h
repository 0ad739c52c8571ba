/*
 * qvlcv: image-processing and computer-vision primitives on images that lie in the caller's memory.
 *
 * How the functions are called:
 *
 *   - An image is a pointer to the first pixel of its region of interest (ROI) and a step, the distance in
 *     bytes from one row to the next. The size of the ROI follows the images; widths count pixels. x runs to
 *     the right and y down, and raster order is row by row from the top, each row from the left.
 *   - Every qvli function returns a QvlStatus: QVL_OK (0), a positive warning when the result deserves a
 *     look, or a negative error when nothing useful was written.
 *   - The library allocates nothing and has no global variables: any number of threads may call it at once
 *     on different data.
 *
 * The caller provides three kinds of memory. A size query, a function with GetSize, GetBufferSize or
 * GetSpecSize in its name, tells how many bytes each needs; they may start at any address.
 *
 *   work buffer   pBuffer: scratch memory. It needs no initialisation and serves one call at a time.
 *   spec          pSpec: parameters that an Init function prepares once. Operations only read a spec, so
 *                 threads may share it.
 *   state         pState: also prepared by an Init function. Unless its header says otherwise, operations
 *                 write to it, so it serves one call at a time, and it must not be moved or copied.
 *
 * A name consists of qvli, the operation, the element type, and letters for the form. Two types, as in 8u32f,
 * are those of the source and of the destination.
 *
 *   8u, 16s, 32f   the bits of an element, and unsigned, signed or floating point; 1u is a bit image
 *   C1, C3, C4     one, three or four channels, interleaved; C3C1: three in the source, one in the result
 *   C3C            three channels, of which one is used: the channel of interest `coi`, 1 to 3
 *   R              works on a ROI
 *   I              in place: the last image is read and written
 *   M              with a mask image: pixels take part where their mask byte is not 0
 *   Sfs            an integer result is multiplied by 2^-scaleFactor; the function tells how it is rounded
 *   _L             64-bit sizes and steps
 *
 * Arguments are tested in a fixed order, and the first failure is reported. Each function lists its statuses
 * in that order. Where a list serves many forms, some may test the steps image by image, or the pointer to a
 * border value later than the other pointers. A cause is given in brackets unless it is the usual one:
 *
 *   QVL_ERR_NULL_PTR         a pointer is null, and not said to be optional
 *   QVL_ERR_SIZE             a width or height is below 1; in a size query also, after all other tests, a
 *                            result that does not fit its type (more than 2^31 - 1 bytes for int32_t)
 *   QVL_ERR_SIZE_64          a width or height is above 2^31 - 1, in an _L form that has this limit
 *   QVL_ERR_STEP             a step is shorter than a row of the ROI, or negative
 *   QVL_ERR_STEP_ALIGN       a step is no multiple of the element size
 *   QVL_ERR_COI              the channel of interest is not 1, 2 or 3
 *   QVL_ERR_IN_PLACE         source and destination are the same pointer
 *   QVL_ERR_SINGLE_CHANNEL   the number of channels is not 1
 *
 * QVL_ERR_BORDER, QVL_ERR_CHANNELS, QVL_ERR_DATA_TYPE, QVL_ERR_FILTER_TYPE, QVL_ERR_MASK_SIZE and
 * QVL_ERR_NORM mean that this argument has none of the values that the description names.
 *
 * "Rounded to nearest" follows the floating-point rounding mode of the calling thread, unless a function says
 * that it does not. The default mode takes ties to even; under another mode the results change.
 */
#ifndef QVLCV_H
#define QVLCV_H

#include "qvlcv/abs_diff.h"
#include "qvlcv/accumulate.h"
#include "qvlcv/background.h"
#include "qvlcv/bound_segments.h"
#include "qvlcv/canny.h"
#include "qvlcv/chamfer.h"
#include "qvlcv/color_gradient.h"
#include "qvlcv/column_pipeline.h"
#include "qvlcv/eigen.h"
#include "qvlcv/fast.h"
#include "qvlcv/fast_marching.h"
#include "qvlcv/fixed_filter.h"
#include "qvlcv/flood_fill.h"
#include "qvlcv/gaussian.h"
#include "qvlcv/haar.h"
#include "qvlcv/harris.h"
#include "qvlcv/hough_lines.h"
#include "qvlcv/hough_segments.h"
#include "qvlcv/inpaint.h"
#include "qvlcv/integral.h"
#include "qvlcv/label_markers.h"
#include "qvlcv/layer_down.h"
#include "qvlcv/layer_up.h"
#include "qvlcv/mean.h"
#include "qvlcv/min_max.h"
#include "qvlcv/morph.h"
#include "qvlcv/morph_advanced.h"
#include "qvlcv/morph_gray.h"
#include "qvlcv/motion_history.h"
#include "qvlcv/norm.h"
#include "qvlcv/optical_flow.h"
#include "qvlcv/peaks.h"
#include "qvlcv/pyramid.h"
#include "qvlcv/reconstruct.h"
#include "qvlcv/rect_std_dev.h"
#include "qvlcv/row_pipeline.h"
#include "qvlcv/sample_line.h"
#include "qvlcv/segment_gradient.h"
#include "qvlcv/separable.h"
#include "qvlcv/sobel_kernel.h"
#include "qvlcv/speckles.h"
#include "qvlcv/subpixel.h"
#include "qvlcv/true_distance.h"
#include "qvlcv/types.h"
#include "qvlcv/undistort.h"
#include "qvlcv/version.h"
#include "qvlcv/watershed.h"

#endif
