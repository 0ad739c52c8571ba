/*
 * qvlcv: image-processing and computer-vision primitives on images that lie in the caller's memory.
 *
 * How every function is called:
 *
 *   - An image is a pointer to its first pixel and a step, the distance in bytes from one row to the next;
 *     the size of the region of interest (ROI) follows the images. Widths count pixels.
 *   - Every function returns a QvlStatus: 0 when all is well, a positive warning when a result was written
 *     that deserves a look, a negative error when nothing useful was written. Arguments are tested in a
 *     fixed order, and the first failure is the one reported.
 *   - The library allocates nothing. Where an operation needs working memory or a prepared object, a
 *     function whose name ends in GetSize, GetBufferSize or GetSpecSize says how many bytes to provide, at
 *     any address; an Init function fills a prepared object once for many calls.
 *   - The library keeps no state: any number of threads may call it at once on different data.
 *
 * How the names are built: qvli, the operation, the types of source and destination, and letters for the
 * form:
 *
 *   C1, C3, C4   one, three or four channels, interleaved
 *   C3C          three channels, one of them used: the channel of interest, 1 to 3
 *   R            works on a ROI
 *   I            in place: the last image is read and written
 *   M            with a mask image: pixels take part where their mask byte is not 0
 *   Sfs          the integer result is multiplied by 2^-scaleFactor, rounded and saturated
 *   _L           64-bit sizes and steps
 *
 * Each function lists its statuses in the order in which they decide, with their causes where these are not
 * the usual ones:
 *
 *   QVL_ERR_NULL_PTR     a pointer is null, and not said to be optional
 *   QVL_ERR_SIZE         a width or height is below 1, or a size query cannot hold its result
 *   QVL_ERR_SIZE_64      a width or height of an _L form is above 2^31 - 1
 *   QVL_ERR_STEP         a step is shorter than a row of the ROI
 *   QVL_ERR_STEP_ALIGN   a step is no multiple of the element size
 *   QVL_ERR_COI          the channel of interest is not 1, 2 or 3
 *   QVL_ERR_IN_PLACE     source and destination are the same pointer
 *   QVL_ERR_BORDER, QVL_ERR_MASK_SIZE, QVL_ERR_DATA_TYPE, QVL_ERR_CHANNELS, QVL_ERR_NORM, QVL_ERR_FILTER_TYPE
 *                        that argument is none of those that the description names
 *
 * "Rounded to nearest" follows the rounding mode of the calling thread, which by default takes ties to even,
 * unless a function says that it does not.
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
