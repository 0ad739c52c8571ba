/* Statuses, sizes, points and the codes that several families share. */
#ifndef QVLCV_TYPES_H
#define QVLCV_TYPES_H

#include <stddef.h>
#include <stdint.h>

#if !defined(_WIN32)
#    define QVL_API __attribute__((visibility("default")))
#elif defined(QVLCV_BUILDING)
#    define QVL_API __declspec(dllexport)
#else
#    define QVL_API __declspec(dllimport)
#endif

/* The calling convention is spelled out, so that a caller's compiler switch cannot change it. */
#ifdef _WIN32
#    define QVL_CALL __cdecl
#else
#    define QVL_CALL
#endif

#ifdef __cplusplus
#    define QVL_BEGIN_DECLS extern "C" {
#    define QVL_END_DECLS }
#else
#    define QVL_BEGIN_DECLS
#    define QVL_END_DECLS
#endif

/* A compile-time check that a struct has the same layout for the caller as for the library. */
#define QVL_LAYOUT(name, holds) typedef char qvl_layout_##name[(holds) ? 1 : -1]

/*
 * What a function reports. Below 0: an error, nothing useful was written. Above 0: a warning. qvlcv.h tells
 * the usual causes, and each function the others.
 */
typedef int32_t QvlStatus;
enum {
    QVL_OK = 0,

    QVL_WARN_NO_PIXEL = 1,           /* the mask selects no pixel */
    QVL_WARN_ZERO_DIVISOR = 2,       /* the reference of a relative norm is 0 */
    QVL_WARN_SQRT_NEGATIVE = 3,      /* internal: no exported function returns it */
    QVL_WARN_SIZE_OVERFLOW = 12,     /* a work buffer of more than 2^31 - 1 bytes (Hough lines only) */
    QVL_WARN_TOO_MANY_ITEMS = 33,    /* more items qualify than the output holds */
    QVL_WARN_ASYMMETRIC_KERNEL = 38, /* the kernel was made symmetric */
    QVL_WARN_ROI_CLIPPED = 48,       /* the ROI does not lie wholly inside the image */

    QVL_ERR_BAD_ARG = -5,         /* an invalid argument; the function tells which */
    QVL_ERR_SIZE = -6,            /* a size or a count that is too small or too large */
    QVL_ERR_EMPTY_RANGE = -7,     /* a low limit above its high limit */
    QVL_ERR_NULL_PTR = -8,        /* a null pointer */
    QVL_ERR_DIV_BY_ZERO = -10,    /* internal: no exported function returns it */
    QVL_ERR_OUT_OF_RANGE = -11,   /* a point outside the ROI, or a number outside its range */
    QVL_ERR_BAD_SPEC = -13,       /* a spec or state that was not prepared for this call */
    QVL_ERR_MODE = -14,           /* a mode or an algorithm that the function does not have */
    QVL_ERR_STEP = -16,           /* a step that is too short */
    QVL_ERR_THRESHOLD = -19,      /* a threshold that is negative or a NaN */
    QVL_ERR_OPTION = -22,         /* internal: no exported function returns it */
    QVL_ERR_MASK_SIZE = -33,      /* a QvlMaskSize that the function does not take */
    QVL_ERR_ANCHOR = -34,         /* an anchor outside the kernel or the structuring element */
    QVL_ERR_CHANNELS = -47,       /* a number of channels that the function does not take */
    QVL_ERR_DIVISOR = -51,        /* a divisor of 0 */
    QVL_ERR_COI = -52,            /* a channel of interest other than 1, 2, 3 */
    QVL_ERR_SINGLE_CHANNEL = -53, /* a number of channels other than 1 */
    QVL_ERR_METRIC = -56,         /* a cost of a distance transform that is not positive */
    QVL_ERR_DATA_TYPE = -59,      /* a QvlDataType that the function does not take */
    QVL_ERR_STEP_ALIGN = -108,    /* a step that is no multiple of the element size */
    QVL_ERR_BORDER = -225,        /* a QvlBorderType that the function does not take */
    QVL_ERR_NORM = -229,          /* a norm that the function does not take */
    QVL_ERR_FILTER_TYPE = -230,   /* a QvlFilterType that the function does not take */
    QVL_ERR_SIZE_64 = -232,       /* a size or a step beyond the function's limit of 32 bits */
    QVL_ERR_IN_PLACE = -9998      /* source and destination are the same and may not be */
};

typedef struct QvlSize {
    int32_t width, height;
} QvlSize;

typedef struct QvlSizeL {
    int64_t width, height;
} QvlSizeL;

typedef struct QvlPoint {
    int32_t x, y;
} QvlPoint;

typedef struct QvlPoint32f {
    float x, y;
} QvlPoint32f;

typedef struct QvlRect {
    int32_t x, y, width, height;
} QvlRect;

/* The line x cos(theta) + y sin(theta) = rho, or the resolution of a Hough transform. theta is in radians. */
typedef struct QvlRhoTheta {
    float rho, theta;
} QvlRhoTheta;

QVL_LAYOUT(size, sizeof(QvlSize) == 8);
QVL_LAYOUT(size_l, sizeof(QvlSizeL) == 16);
QVL_LAYOUT(point, sizeof(QvlPoint) == 8);
QVL_LAYOUT(point_32f, sizeof(QvlPoint32f) == 8);
QVL_LAYOUT(rect, sizeof(QvlRect) == 16);
QVL_LAYOUT(rho_theta, sizeof(QvlRhoTheta) == 8);

/* Element types, for the few functions that take one as an argument. */
typedef int32_t QvlDataType;
enum {
    QVL_1U = 0, /* bit image: eight pixels a byte, lowest bit first */
    QVL_8U = 1,
    QVL_16U = 5,
    QVL_16S = 7,
    QVL_32S = 11,
    QVL_32F = 13,
    QVL_64F = 19
};

/*
 * What a filter reads beyond the edge of the ROI. A code is one kind of border, combined with a flag for each
 * side that is "in memory": there the ROI is part of a larger image, whose pixels are read instead, as far as
 * the kernel reaches. For the top tile of an image, for example:
 *
 *     QVL_BORDER_REPLICATE | QVL_BORDER_BOTTOM_IN_MEMORY
 *
 * QVL_BORDER_IN_MEMORY needs no kind. Each family tells which codes it accepts.
 */
typedef int32_t QvlBorderType;
enum {
    QVL_BORDER_REPLICATE = 1, /* the edge pixel repeated:                a a | a b c */
    QVL_BORDER_MIRROR = 3,    /* reflected, the edge pixel not repeated: c b | a b c */
    QVL_BORDER_NEUTRAL = 5,   /* morphology: pixels outside never decide the result */
    QVL_BORDER_CONSTANT = 6,  /* the argument borderValue or pBorderValue */

    QVL_BORDER_TOP_IN_MEMORY = 0x10,
    QVL_BORDER_BOTTOM_IN_MEMORY = 0x20,
    QVL_BORDER_LEFT_IN_MEMORY = 0x40,
    QVL_BORDER_RIGHT_IN_MEMORY = 0x80,
    QVL_BORDER_IN_MEMORY = 0xF0, /* all four sides */

    /* Morphology: sides that are in memory only for the first of two passes. */
    QVL_BORDER_FIRST_PASS_TOP_IN_MEMORY = 0x100,
    QVL_BORDER_FIRST_PASS_BOTTOM_IN_MEMORY = 0x200,
    QVL_BORDER_FIRST_PASS_LEFT_IN_MEMORY = 0x400,
    QVL_BORDER_FIRST_PASS_RIGHT_IN_MEMORY = 0x800,
    QVL_BORDER_FIRST_PASS_IN_MEMORY = 0xF00
};

/* The size of a fixed filter kernel: the argument `mask` of the filters and detectors. */
typedef int32_t QvlMaskSize;
enum { QVL_MASK_3X3 = 33, QVL_MASK_5X5 = 55 };

/* The derivative kernel of canny.h and harris.h. eigen.h has codes of its own. */
typedef int32_t QvlFilterType;
enum {
    QVL_FILTER_SOBEL = 2,             /* 3 x 3 or 5 x 5 */
    QVL_FILTER_SCHARR = 5,            /* 3 x 3 */
    QVL_FILTER_CENTRAL_DIFFERENCE = 8 /* 3 x 3, without smoothing */
};

/*
 * Norms. Where a norm chooses a neighbourhood, QVL_NORM_INF means the 8 neighbours of a pixel and QVL_NORM_L1
 * the 4 horizontal and vertical ones. canny.h has codes of its own.
 */
typedef int32_t QvlNorm;
enum { QVL_NORM_INF = 0, QVL_NORM_L1 = 1, QVL_NORM_L2 = 2 };

#endif
