/*
 * Shifts and slightly turns a picture, finds corners in the first frame, tracks them into the second through
 * two pyramids, and draws their motion over the Canny edges. Prints how far the tracked motion is from the
 * true one.
 *
 *     track_corners picture.png motion.png
 */
#include <math.h>
#include <string.h>

#include "example.h"

enum { WINDOW = 21, TOP_LEVEL = 3, SQUARE = 24 };

/* The true motion: a turn by `angle` radians about the origin, then a shift. */
static const float angle = 0.02f, shiftX = 14.5f, shiftY = -12.25f;

static QvlPoint32f turned(float x, float y, float by) {
    return (QvlPoint32f){x * cosf(by) - y * sinf(by), x * sinf(by) + y * cosf(by)};
}

static uint8_t* secondFrame(const uint8_t* first, QvlSize size) {
    uint8_t* second = allocate((size_t)size.width * size.height);
    const QvlSize onePixel = {1, 1};
    QvlPoint validMin, validMax;
    for (int32_t y = 0; y < size.height; ++y) {
        for (int32_t x = 0; x < size.width; ++x) {
            CALL(qvliCopySubpixIntersect_8u_C1R, first, size.width, size, second + (size_t)y * size.width + x,
                 size.width, onePixel, turned(x - shiftX, y - shiftY, -angle), &validMin, &validMax);
        }
    }
    return second;
}

/* The strongest corner of each square of the image, if it has one. Returns their number. */
static int32_t findCorners(const uint8_t* image, QvlSize size, QvlPoint32f* corners) {
    const int32_t responseStep = size.width * sizeof(float);
    float* response = allocate((size_t)responseStep * size.height);
    int32_t count = 0, bufferSize;
    CALL(qvliHarrisCornerGetBufferSize, size, QVL_MASK_3X3, 5, QVL_8U, 1, &bufferSize);
    uint8_t* buffer = allocate(bufferSize);
    CALL(qvliHarrisCorner_8u32f_C1R, image, size.width, response, responseStep, size, QVL_FILTER_SOBEL,
         QVL_MASK_3X3, 5, 0.04f, 1e-8f, QVL_BORDER_REPLICATE, 0, buffer);
    for (int32_t y = SQUARE; y + 2 * SQUARE <= size.height; y += SQUARE) {
        for (int32_t x = SQUARE; x + 2 * SQUARE <= size.width; x += SQUARE) {
            const QvlSize square = {SQUARE, SQUARE};
            float strongest;
            QvlPoint at;
            CALL(qvliMinMaxIndx_32f_C1R, response + (size_t)y * size.width + x, responseStep, square, NULL,
                 &strongest, NULL, &at);
            if (strongest > 1) corners[count++] = (QvlPoint32f){x + at.x, y + at.y};
        }
    }
    free(buffer);
    free(response);
    return count;
}

/* The library works out the sizes of the levels and makes each from the one before; the memory is ours. */
static QvlPyramid* buildPyramid(uint8_t* image, QvlSize size) {
    const float rate = 2;
    const int16_t kernel[5] = {1, 4, 6, 4, 1};
    int32_t recordSize, stateSize, recordBufferSize, stateBufferSize;
    CALL(qvliPyramidGetSize, &recordSize, &recordBufferSize, TOP_LEVEL, size, rate);
    CALL(qvliPyramidLayerDownGetSize_8u_C1R, size, rate, 5, &stateSize, &stateBufferSize);
    uint8_t* buffer = allocate(recordBufferSize > stateBufferSize ? recordBufferSize : stateBufferSize);
    uint8_t* stateMemory = allocate(stateSize);
    QvlPyramid* pyramid;
    QvlPyramidLayerDownState* state;
    CALL(qvliPyramidInit, &pyramid, TOP_LEVEL, size, rate, allocate(recordSize), buffer);
    CALL(qvliPyramidLayerDownInit_8u_C1R, &state, size, rate, kernel, 5, QVL_PYRAMID_LINEAR, stateMemory,
         buffer);
    pyramid->pImage[0] = image;
    pyramid->pStep[0] = size.width;
    for (int32_t i = 1; i <= pyramid->level; ++i) {
        const QvlSize level = pyramid->pRoi[i];
        pyramid->pImage[i] = allocate((size_t)level.width * level.height);
        pyramid->pStep[i] = level.width;
        CALL(qvliPyramidLayerDown_8u_C1R, pyramid->pImage[i - 1], pyramid->pStep[i - 1], pyramid->pRoi[i - 1],
             pyramid->pImage[i], pyramid->pStep[i], level, state);
    }
    free(stateMemory);
    free(buffer);
    return pyramid;
}

static void freePyramid(QvlPyramid* pyramid) {
    for (int32_t i = 1; i <= pyramid->level; ++i) free(pyramid->pImage[i]);
    free(pyramid);
}

/* Finds the points `from` of the first frame in the second. `lost` is 0 where that worked. */
static void track(uint8_t* first, uint8_t* second, QvlSize size, const QvlPoint32f* from, int32_t count,
                  QvlPoint32f* to, int8_t* lost) {
    QvlPyramid *before = buildPyramid(first, size), *after = buildPyramid(second, size);
    const QvlSize noWholeLevel = {1, 1};
    int32_t stateSize;
    CALL(qvliOpticalFlowPyrLKGetSize, WINDOW, noWholeLevel, QVL_8U, 0, &stateSize);
    QvlOptFlowPyrLKState* state;
    CALL(qvliOpticalFlowPyrLKInit_8u_C1R, &state, noWholeLevel, WINDOW, 0, allocate(stateSize));
    float* residuals = allocate(count * sizeof(float));
    /* The first estimate is that nothing has moved. */
    memcpy(to, from, count * sizeof *to);
    CALL(qvliOpticalFlowPyrLK_8u_C1R, before, after, from, to, lost, residuals, count, WINDOW, before->level,
         20, 0.01f, state);
    free(residuals);
    free(state);
    freePyramid(after);
    freePyramid(before);
}

/* Returns an RGB image with the edges in grey. */
static uint8_t* drawEdges(const uint8_t* image, QvlSize size) {
    const size_t pixels = (size_t)size.width * size.height;
    int32_t bufferSize;
    CALL(qvliCannyBorderGetSize, size, QVL_FILTER_SOBEL, QVL_MASK_3X3, 0, &bufferSize);
    uint8_t *buffer = allocate(bufferSize), *edges = allocate(pixels), *rgb = allocate(3 * pixels);
    CALL(qvliCannyBorder_8u_C1R, image, size.width, edges, size.width, size, QVL_FILTER_SOBEL, QVL_MASK_3X3,
         QVL_BORDER_REPLICATE, 0, 20, 50, QVL_CANNY_NORM_L2, buffer);
    for (size_t i = 0; i < 3 * pixels; ++i) rgb[i] = edges[i / 3] ? 130 : 20;
    free(edges);
    free(buffer);
    return rgb;
}

/* A line two pixels wide that turns from red at its start to yellow at its end. */
static void drawMotion(uint8_t* rgb, QvlSize size, QvlPoint32f from, QvlPoint32f to) {
    for (int i = 0; i < 256; ++i) {
        const float x = from.x + (to.x - from.x) * i / 255, y = from.y + (to.y - from.y) * i / 255;
        if (!(x >= 0 && x < size.width - 1 && y >= 0 && y < size.height - 1)) return;
        const uint8_t twoPixels[6] = {255, i, 40, 255, i, 40};
        for (size_t row = y; row < (size_t)y + 2; ++row)
            memcpy(rgb + 3 * (row * size.width + (size_t)x), twoPixels, 6);
    }
}

static int ascending(const void* a, const void* b) {
    return (*(const float*)a > *(const float*)b) - (*(const float*)a < *(const float*)b);
}

int main(int argc, char** argv) {
    if (argc != 3) fail("usage", "track_corners picture.png motion.png");
    QvlSize size;
    uint8_t* first = readPicture(argv[1], PNG_FORMAT_GRAY, &size);
    uint8_t* second = secondFrame(first, size);

    const size_t squares = (size_t)(size.width / SQUARE) * (size.height / SQUARE);
    QvlPoint32f *from = allocate(squares * sizeof *from), *to = allocate(squares * sizeof *to);
    int8_t* lost = allocate(squares);
    const int32_t count = findCorners(first, size, from);
    if (count > 0) track(first, second, size, from, count, to, lost);

    uint8_t* rgb = drawEdges(first, size);
    float* errors = allocate(squares * sizeof *errors);
    int tracked = 0;
    for (int32_t i = 0; i < count; ++i) {
        if (lost[i]) continue;
        const QvlPoint32f truth = turned(from[i].x, from[i].y, angle);
        errors[tracked++] = hypotf(truth.x + shiftX - to[i].x, truth.y + shiftY - to[i].y);
        drawMotion(rgb, size, from[i], to[i]);
    }
    writePicture(argv[2], rgb, size);

    qsort(errors, tracked, sizeof *errors, ascending);
    printf("%s: %d of %d corners tracked\n", argv[2], tracked, (int)count);
    if (tracked > 0) {
        printf("pixels from the true motion: median %.2f, nine in ten below %.2f, worst %.2f\n",
               errors[tracked / 2], errors[tracked * 9 / 10], errors[tracked - 1]);
    }
    return 0;
}
