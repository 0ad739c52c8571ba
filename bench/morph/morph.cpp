/*
 * Benchmarks dilation and erosion with full, sparse and holed masks, on byte, word, float and
 * packed bit pictures. A mask is built first as plain bytes and passed to the common template,
 * which sizes and initialises the spec and returns a function that makes a single library call.
 * Bit pictures go through the same template by means of an adapter with the signature of the byte
 * functions.
 */
#include "measure.h"

using namespace qvl::bench;

// A mask of side x side, set where isSet(i, j) holds.
static std::vector<uint8_t> mask(int side, auto isSet) {
    std::vector<uint8_t> bytes(side * side);
    // The predicate gets the column first, then the row, both from 0 to side - 1; its result is
    // stored as 1 or 0.
    for (int i = 0; i < side * side; ++i) bytes[i] = isSet(i % side, i / side);
    return bytes;
}

// The parameter mask hides the function of that name here. It must hold side * side bytes, and
// side has to be the one it was built with, since nothing else carries the shape.
template <class T>
static void morph(const char* name, auto getSize, auto function, const std::vector<uint8_t>& mask, int side,
                  int channels = 1) {
    for (const QvlSize size : {QvlSize{32, 32}, small, QvlSize{1920, 1080}}) {
        // Capturing by value copies the mask, although it came in by reference. The callers pass
        // temporaries, which are gone once they return.
        measure(name, size, [=] {
            int32_t specSize = 0, bufferSize = 0;
            getSize(size, {side, side}, &specSize, &bufferSize);
            std::vector<uint8_t> spec(specSize), buffer(bufferSize);
            // Takes the vector by reference, so the same helper serves the local spec during
            // initialisation and the closure's own copy in each run.
            const auto pSpec = [](auto& bytes) {
                return reinterpret_cast<QvlMorphBorderSpec*>(bytes.data());
            };
            qvliMorphologyBorderInit_8u_C1R(size, mask.data(), {side, side}, pSpec(spec), buffer.data());
            // The closure must be mutable: in a const one, data() would give const pointers, which
            // the cast to a spec pointer cannot accept.
            return [=, src = Picture<T>(size, channels), dst = Picture<T>(size, channels)]() mutable {
                return function(src.data(), src.step(), dst.data(), dst.step(), size, QVL_BORDER_REPLICATE,
                                {}, pSpec(spec), buffer.data());
            };
        });
    }
}

static void dilate(const char* name, int side, auto isSet) {
    morph<uint8_t>(name, qvliMorphologyBorderGetSize_8u_C1R, qvliDilateBorder_8u_C1R, mask(side, isSet),
                   side);
}

// The bit image lies in the first eighth of a picture of bytes.
static void dilateBits(const char* name, int side) {
    const auto bits = [](const uint8_t* pSrc, int32_t, uint8_t* pDst, int32_t, QvlSize size,
                         QvlBorderType code, uint8_t value, QvlMorphBorderSpec* pSpec, uint8_t* pBuffer) {
        // Rows are packed to whole bytes, so the byte steps passed in are ignored: a width of 1920
        // takes 240 bytes a row.
        const int32_t step = (size.width + 7) / 8;
        return qvliDilateBorder_1u_C1R(pSrc, step, 0, pDst, step, 0, size, code, value, pSpec, pBuffer);
    };
    morph<uint8_t>(name, qvliMorphologyBorderGetSize_1u_C1R, bits, std::vector<uint8_t>(side * side, 1),
                   side);
}

static const bool added = add([] {
    const auto all = [](int, int) { return true; };
    dilate("Dilate_8u_C1R/3x3", 3, all);
    dilate("Dilate_8u_C1R/5x5", 5, all);
    dilate("Dilate_8u_C1R/31x31", 31, all);
    dilate("Dilate_8u_C1R/cross3", 3, [](int i, int j) { return i == 1 || j == 1; });
    // Only the four corners, at a squared distance of 8, fall outside; (2, 1) from the centre
    // gives 5 and stays, which leaves 21 elements.
    dilate("Dilate_8u_C1R/disc5", 5, [](int i, int j) { return (i - 2) * (i - 2) + (j - 2) * (j - 2) < 7; });
    // The outermost rows keep 7 elements: 15 * 15 + 3 * 3 = 234 is below 240, but with 4 the sum
    // is 241.
    dilate("Dilate_8u_C1R/disc31", 31,
           [](int i, int j) { return (i - 15) * (i - 15) + (j - 15) * (j - 15) < 240; });
    // Columns and rows 5, 15 and 25 meet the condition, so just 9 of the 961 elements are set.
    dilate("Dilate_8u_C1R/points31", 31, [](int i, int j) { return i % 10 == 5 && j % 10 == 5; });
    const auto withoutCentre = [](int i, int j) { return i != 15 || j != 15; };
    dilate("Dilate_8u_C1R/hole31", 31, withoutCentre);
    dilateBits("Dilate_1u_C1R/3x3", 3);
    dilateBits("Dilate_1u_C1R/31x31", 31);

    const std::vector<uint8_t> full = mask(3, all);
    morph<uint8_t>("Dilate_8u_C3R/3x3", qvliMorphologyBorderGetSize_8u_C3R, qvliDilateBorder_8u_C3R, full, 3,
                   3);
    morph<uint16_t>("Dilate_16u_C1R/3x3", qvliMorphologyBorderGetSize_16u_C1R, qvliDilateBorder_16u_C1R, full,
                    3);
    morph<uint16_t>("Erode_16u_C1R/3x3", qvliMorphologyBorderGetSize_16u_C1R, qvliErodeBorder_16u_C1R, full,
                    3);
    morph<int16_t>("Dilate_16s_C1R/3x3", qvliMorphologyBorderGetSize_16s_C1R, qvliDilateBorder_16s_C1R, full,
                   3);
    morph<float>("Dilate_32f_C1R/3x3", qvliMorphologyBorderGetSize_32f_C1R, qvliDilateBorder_32f_C1R, full,
                 3);
    morph<float>("Dilate_32f_C1R/hole31", qvliMorphologyBorderGetSize_32f_C1R, qvliDilateBorder_32f_C1R,
                 mask(31, withoutCentre), 31);
});
