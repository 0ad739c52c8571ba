/*
 * Turns a picture into stained glass: smooths it, finds its edges, lets a watershed divide it into pieces
 * that end at the edges, and gives each piece its mean colour.
 *
 *     stained_glass picture.png glass.png [width of a piece]
 */
#include "example.h"

/* Noise would make edges of its own. */
static void smooth(uint8_t* rgb, QvlSize size) {
    const int32_t step = size.width * 3;
    int32_t specSize, bufferSize;
    CALL(qvliFilterGaussianGetBufferSize, size, 5, QVL_8U, 3, &specSize, &bufferSize);
    QvlFilterGaussianSpec* spec = allocate(specSize);
    uint8_t* buffer = allocate(bufferSize);
    CALL(qvliFilterGaussianInit, size, 5, 1.2f, QVL_BORDER_REPLICATE, QVL_8U, 3, spec, buffer);
    CALL(qvliFilterGaussianBorder_8u_C3R, rgb, step, rgb, step, size, NULL, spec, buffer);
    free(buffer);
    free(spec);
}

/* How much the colours differ within 3 x 3 pixels. */
static void findEdges(const uint8_t* rgb, QvlSize size, uint8_t* edges) {
    const int32_t step = size.width * 3;
    const uint8_t mask[9] = {1, 1, 1, 1, 1, 1, 1, 1, 1};
    const QvlSize maskSize = {3, 3};
    int32_t specSize, bufferSize;
    CALL(qvliMorphAdvGetSize_8u_C3R, size, maskSize, &specSize, &bufferSize);
    QvlMorphAdvSpec* spec = allocate(specSize);
    uint8_t* buffer = allocate(bufferSize);
    uint8_t* gradient = allocate((size_t)step * size.height);
    CALL(qvliMorphAdvInit_8u_C3R, size, mask, maskSize, spec, buffer);
    CALL(qvliMorphGradientBorder_8u_C3R, rgb, step, gradient, step, size, QVL_BORDER_REPLICATE, NULL, spec,
         buffer);
    CALL(qvliGradientColorToGray_8u_C3C1R, gradient, step, edges, size.width, size, QVL_NORM_INF);
    free(gradient);
    free(buffer);
    free(spec);
}

/* Labels the pieces from 1 on; what lies between them becomes 65535. Returns the number of pieces. */
static int32_t divide(const uint8_t* edges, QvlSize size, int32_t piece, uint16_t* labels) {
    const int32_t labelStep = size.width * 2;
    int32_t count = 0, bufferSize;
    /* Each piece grows from the flattest spot of its square. */
    for (int32_t y = 0; y + piece <= size.height; y += piece) {
        for (int32_t x = 0; x + piece <= size.width; x += piece) {
            const QvlSize square = {piece, piece};
            QvlPoint flattest;
            CALL(qvliMinMaxIndx_8u_C1R, edges + (size_t)y * size.width + x, size.width, square, NULL, NULL,
                 &flattest, NULL);
            labels[(size_t)(y + flattest.y) * size.width + x + flattest.x] = (uint16_t)++count;
        }
    }
    CALL(qvliSegmentWatershedGetBufferSize_8u16u_C1R, size, &bufferSize);
    uint8_t* buffer = allocate(bufferSize);
    CALL(qvliSegmentWatershed_8u16u_C1IR, edges, size.width, labels, labelStep, size, QVL_NORM_L1,
         QVL_WATERSHED_QUEUE | QVL_WATERSHED_LINES_8, buffer);
    free(buffer);
    return count;
}

/* Gives every piece its mean colour and sets the pieces in lead. */
static void paint(uint8_t* rgb, QvlSize size, const uint16_t* labels, int32_t count) {
    const size_t pixels = (size_t)size.width * size.height;
    const uint8_t lead[3] = {22, 20, 26};
    uint32_t(*sums)[4] = allocate((size_t)(count + 1) * sizeof *sums);
    for (size_t i = 0; i < pixels; ++i) {
        if (labels[i] > count) continue;
        for (int c = 0; c < 3; ++c) sums[labels[i]][c] += rgb[3 * i + c];
        ++sums[labels[i]][3];
    }
    for (size_t i = 0; i < pixels; ++i) {
        const uint32_t* sum = labels[i] > count ? NULL : sums[labels[i]];
        for (int c = 0; c < 3; ++c) rgb[3 * i + c] = sum ? (uint8_t)(sum[c] / sum[3]) : lead[c];
    }
    free(sums);
}

int main(int argc, char** argv) {
    if (argc < 3) {
        fprintf(stderr, "usage: %s picture.png glass.png [width of a piece]\n", argv[0]);
        return 2;
    }
    QvlSize size;
    uint8_t* rgb = readPicture(argv[1], PNG_FORMAT_RGB, &size);

    int32_t piece = argc > 3 && atoi(argv[3]) > 2 ? atoi(argv[3]) : 20;
    while ((int64_t)(size.width / piece) * (size.height / piece) > 65000) ++piece; /* labels have 16 bits */
    uint8_t* edges = allocate((size_t)size.width * size.height);
    uint16_t* labels = allocate((size_t)size.width * size.height * 2);
    smooth(rgb, size);
    findEdges(rgb, size, edges);
    const int32_t count = divide(edges, size, piece, labels);
    paint(rgb, size, labels, count);

    writePicture(argv[2], rgb, size);
    printf("%s: %d pieces of glass\n", argv[2], (int)count);
    return 0;
}
