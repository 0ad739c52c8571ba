/*
 * Benchmarks opening, top-hat and gradient, which work with an advanced spec in place of the plain
 * one, under full square masks. Each case queries the sizes, initialises the spec in raw bytes and
 * returns a function that makes one library call on its own pictures. The bit versions are wrapped
 * to look like byte versions, so that one template drives them all.
 */
#include "measure.h"

using namespace qvl::bench;

template <class T>
static void advanced(const char* name, auto getSize, auto function, int side, int channels = 1) {
    for (const QvlSize size : {small, QvlSize{1920, 1080}}) {
        measure(name, size, [=] {
            int32_t specSize = 0, bufferSize = 0;
            getSize(size, {side, side}, &specSize, &bufferSize);
            // The mask is full: side * side bytes of 1, so 9 for side 3 and 961 for side 31. It is
            // needed for the initialisation alone and is not captured by the returned function.
            std::vector<uint8_t> spec(specSize), buffer(bufferSize), mask(side * side, 1);
            const auto pSpec = [](auto& bytes) { return reinterpret_cast<QvlMorphAdvSpec*>(bytes.data()); };
            qvliMorphAdvInit_8u_C1R(size, mask.data(), {side, side}, pSpec(spec), buffer.data());
            // Spec and buffer are captured by copy after the initialisation, so each closure
            // carries a spec that is ready for use. The copy is also why its address has to be
            // worked out again inside.
            return [=, src = Picture<T>(size, channels), dst = Picture<T>(size, channels)]() mutable {
                return function(src.data(), src.step(), dst.data(), dst.step(), size, QVL_BORDER_REPLICATE,
                                {}, pSpec(spec), buffer.data());
            };
        });
    }
}

// The bit image lies in the first eighth of a picture of bytes.
template <auto function>
static QvlStatus bits(const uint8_t* pSrc, int32_t, uint8_t* pDst, int32_t, QvlSize size, QvlBorderType code,
                      uint8_t value, QvlMorphAdvSpec* pSpec, uint8_t* pBuffer) {
    // Packed rows are rounded up to whole bytes: 1920 pixels take 240 bytes. The steps of the byte
    // pictures, which are unnamed parameters above, do not apply to them.
    const int32_t step = (size.width + 7) / 8;
    return function(pSrc, step, 0, pDst, step, 0, size, code, value, pSpec, pBuffer);
}

static const bool added = add([] {
    advanced<uint8_t>("MorphOpen_8u_C1R/3x3", qvliMorphAdvGetSize_8u_C1R, qvliMorphOpenBorder_8u_C1R, 3);
    advanced<uint8_t>("MorphOpen_8u_C1R/31x31", qvliMorphAdvGetSize_8u_C1R, qvliMorphOpenBorder_8u_C1R, 31);
    advanced<uint8_t>("MorphTophat_8u_C1R/3x3", qvliMorphAdvGetSize_8u_C1R, qvliMorphTophatBorder_8u_C1R, 3);
    advanced<uint8_t>("MorphGradient_8u_C1R/3x3", qvliMorphAdvGetSize_8u_C1R, qvliMorphGradientBorder_8u_C1R,
                      3);
    advanced<uint16_t>("MorphOpen_16u_C1R/3x3", qvliMorphAdvGetSize_16u_C1R, qvliMorphOpenBorder_16u_C1R, 3);
    advanced<uint16_t>("MorphTophat_16u_C1R/3x3", qvliMorphAdvGetSize_16u_C1R, qvliMorphTophatBorder_16u_C1R,
                       3);
    advanced<int16_t>("MorphOpen_16s_C1R/3x3", qvliMorphAdvGetSize_16s_C1R, qvliMorphOpenBorder_16s_C1R, 3);
    advanced<int16_t>("MorphTophat_16s_C1R/3x3", qvliMorphAdvGetSize_16s_C1R, qvliMorphTophatBorder_16s_C1R,
                      3);
    advanced<float>("MorphOpen_32f_C1R/3x3", qvliMorphAdvGetSize_32f_C1R, qvliMorphOpenBorder_32f_C1R, 3);
    advanced<float>("MorphTophat_32f_C1R/3x3", qvliMorphAdvGetSize_32f_C1R, qvliMorphTophatBorder_32f_C1R, 3);
    // The pixel type stays uint8_t, as the pictures are only storage for the bits. The library
    // function is a template argument, so the wrapper is an ordinary function that can be passed
    // on like the others.
    advanced<uint8_t>("MorphOpen_1u_C1R/3x3", qvliMorphAdvGetSize_1u_C1R, bits<qvliMorphOpenBorder_1u_C1R>,
                      3);
    advanced<uint8_t>("MorphTophat_1u_C1R/3x3", qvliMorphAdvGetSize_1u_C1R,
                      bits<qvliMorphTophatBorder_1u_C1R>, 3);
});
