/* What both examples need: checked calls, memory and PNG files. A failure ends the program. */
#ifndef EXAMPLE_H
#define EXAMPLE_H

#include <png.h>
#include <qvlcv.h>
#include <stdio.h>
#include <stdlib.h>

static inline void fail(const char* what, const char* why) {
    fprintf(stderr, "%s: %s\n", what, why);
    exit(1);
}

/* Every function of the library reports whether it worked. */
static inline void check(QvlStatus status, const char* function) {
    if (status < 0) {
        fprintf(stderr, "%s failed with status %d\n", function, (int)status);
        exit(1);
    }
}
#define CALL(function, ...) check(function(__VA_ARGS__), #function)

static inline void* allocate(size_t bytes) {
    void* memory = calloc(bytes ? bytes : 1, 1);
    if (!memory) fail("calloc", "out of memory");
    return memory;
}

/* `format` is PNG_FORMAT_RGB or PNG_FORMAT_GRAY. The rows have no gaps. */
static inline uint8_t* readPicture(const char* path, png_uint_32 format, QvlSize* size) {
    png_image picture = {.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_file(&picture, path)) fail(path, picture.message);
    picture.format = format;
    *size = (QvlSize){(int32_t)picture.width, (int32_t)picture.height};
    uint8_t* pixels = allocate(PNG_IMAGE_SIZE(picture));
    const png_color behindTransparent = {255, 255, 255};
    if (!png_image_finish_read(&picture, &behindTransparent, pixels, 0, NULL)) fail(path, picture.message);
    return pixels;
}

static inline void writePicture(const char* path, const uint8_t* rgb, QvlSize size) {
    png_image picture = {
        .version = PNG_IMAGE_VERSION, .width = size.width, .height = size.height, .format = PNG_FORMAT_RGB};
    if (!png_image_write_to_file(&picture, path, 0, rgb, 0, NULL)) fail(path, picture.message);
}

#endif
