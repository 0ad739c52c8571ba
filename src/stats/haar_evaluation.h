// Applies a stage of Haar classifiers to the candidates of a mask.
//
// Candidates are taken in blocks of neighbouring pixels, whose corners are neighbours too and so fill one
// register. Blocks are collected in batches, and each classifier runs over a whole batch: the addresses of
// its corners are then formed once for many windows, however sparse the mask is.
#pragma once

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>

#include "image/view.h"
#include "stats/haar_arithmetic.h"
#include "stats/haar_stage.h"
#include "vector/extremes.h"

namespace qvl {

// The images of a call. Tilted classifiers read `tilted`, with the window's origin at its first element.
template <class T, class Weight>
struct HaarImages {
    View<const T> upright, tilted;
    View<const Weight> norm;
    View<uint8_t> mask;
};

// Blocks of `pixels` windows that wait for their evaluation.
template <class T, class Arithmetic, int pixels>
class HaarBatch {
    using Weight = typename Arithmetic::Weight;
    using Feature = typename Arithmetic::Feature;
    using Values = typename Arithmetic::Values;
    using Classifier = HaarClassifierRec<Weight>;

  public:
    HaarBatch(const HaarImages<T, Weight>& images, HaarStage<Weight> stage, Arithmetic arithmetic)
        : images_(images), stage_(stage), arithmetic_(arithmetic) {}

    // Adds the block that starts at (x, y). Its first `overlap` pixels belong to the block before it too.
    void add(int64_t x, int64_t y, int64_t overlap = 0) {
        Block& block = blocks_[size_++];
        block.norm = load(images_.norm.row(y) + x);
        block.votes = Values{};
        block.origin[0] = elementIndex(images_.upright, x, y);
        block.origin[1] = elementIndex(images_.tilted, x, y);
        block.mask = images_.mask.row(y) + x;
        block.overlap = overlap;
        if (size_ == capacity) evaluate();
    }

    // Evaluates what is left and returns the number of all windows that have passed.
    int64_t finish() {
        if (size_ > 0) evaluate();
        return passed_;
    }

  private:
    // Larger batches gain little and cost stack.
    static constexpr int capacity = 64;

    struct Block {
        Values norm, votes;
        // The element index of the first window in the upright and in the tilted integral.
        ptrdiff_t origin[2];
        uint8_t* mask;
        int64_t overlap;
    };

    // A rectangle of the window at the first element of an integral.
    struct PlacedRect {
        const T *c0, *c1, *c2, *c3;
        Weight weight;
    };

    static F4 load(const float* p) { return pixels == 1 ? F4{*p} : loadAt<F4>(p); }
    static U4 load(const int32_t* p) { return pixels == 1 ? U4{uint32_t(*p)} : loadAt<U4>(p); }

    static ptrdiff_t elementIndex(View<const T> integral, int64_t x, int64_t y) {
        return y * (integral.step / ptrdiff_t{sizeof(T)}) + x;
    }

    PlacedRect place(const Classifier& classifier, int32_t i) const {
        const View<const T> integral = classifier.tilted ? images_.tilted : images_.upright;
        const HaarRect<Weight> rect = stage_.rect(classifier.firstRect + i);
        const HaarCorners& c = rect.corners;
        return {integral.row(c.c0.y) + c.c0.x, integral.row(c.c1.y) + c.c1.x, integral.row(c.c2.y) + c.c2.x,
                integral.row(c.c3.y) + c.c3.x, rect.weight};
    }

    static Feature weightedSum(const PlacedRect& rect, ptrdiff_t origin) {
        const auto lower = load(rect.c0 + origin) - load(rect.c1 + origin);
        const auto upper = load(rect.c2 + origin) - load(rect.c3 + origin);
        return Arithmetic::weighted(lower - upper, rect.weight);
    }

    // Nearly all classifiers have two or three rectangles, whose corners then stay in registers.
    template <std::same_as<PlacedRect>... Rects>
    void addVotesOfFew(const Classifier classifier, const Rects... rects) {
        for (Block& block : std::span(blocks_, size_)) {
            const Feature feature = (... + weightedSum(rects, block.origin[classifier.tilted]));
            block.votes += arithmetic_.vote(feature, block.norm, classifier);
        }
    }

    void addVotesOfAny(const Classifier classifier) {
        Feature features[capacity];
        std::fill_n(features, size_, Feature{});
        for (int32_t r = 0; r < classifier.numRects; ++r) {
            const PlacedRect rect = place(classifier, r);
            for (int i = 0; i < size_; ++i) {
                features[i] = features[i] + weightedSum(rect, blocks_[i].origin[classifier.tilted]);
            }
        }
        for (int i = 0; i < size_; ++i) {
            blocks_[i].votes += arithmetic_.vote(features[i], blocks_[i].norm, classifier);
        }
    }

    void addVotes(const Classifier& classifier) {
        if (classifier.numRects == 2) {
            addVotesOfFew(classifier, place(classifier, 0), place(classifier, 1));
        } else if (classifier.numRects == 3) {
            addVotesOfFew(classifier, place(classifier, 0), place(classifier, 1), place(classifier, 2));
        } else {
            addVotesOfAny(classifier);
        }
    }

    // The comparison gives 1 in each byte that is not 0, and the product adds these up in its top byte.
    static uint32_t countNonZeroBytes(uint32_t bytes) {
        const Simd<uint8_t> ones = (Simd<uint8_t>(_mm_cvtsi32_si128(bytes)) != 0) & 1;
        return uint32_t(_mm_cvtsi128_si32(__m128i(ones))) * 0x01010101 >> 24;
    }

    void updateMask(const Block& block) {
        const __m128i passes = __m128i(arithmetic_.passes(block.votes));
        const __m128i words = _mm_packs_epi32(passes, passes);
        uint32_t bytes = 0;
        std::memcpy(&bytes, block.mask, pixels);
        bytes &= _mm_cvtsi128_si32(_mm_packs_epi16(words, words));
        std::memcpy(block.mask, &bytes, pixels);
        passed_ += countNonZeroBytes(bytes >> 8 * block.overlap);
    }

    [[gnu::noinline]] void evaluate() {
        for (int32_t i = 0; i < stage_.header().numClassifiers; ++i) addVotes(stage_.classifier(i));
        for (int i = 0; i < size_; ++i) updateMask(blocks_[i]);
        size_ = 0;
    }

    const HaarImages<T, Weight> images_;
    const HaarStage<Weight> stage_;
    const Arithmetic arithmetic_;
    Block blocks_[capacity];
    int size_ = 0;
    int64_t passed_ = 0;
};

// The first candidate from x on; `end` or more if there is none. In a dense mask it is the very next byte.
inline int64_t nextCandidate(const uint8_t* mask, int64_t x, int64_t end) {
    if (x < end && mask[x]) return x;
    return findFirst(mask, x, end, [](uint8_t byte) { return byte != 0; });
}

// The position after the last candidate of a row, or 0.
inline int64_t endOfCandidates(const uint8_t* mask, int64_t width) {
    int64_t end = width;
    for (; end >= 16; end -= 16) {
        const auto bits = static_cast<uint16_t>(bitsOf(loadAt<Simd<uint8_t>>(mask + end - 16) != 0));
        if (bits != 0) return end - std::countl_zero(bits);
    }
    while (end > 0 && !mask[end - 1]) --end;
    return end;
}

// Clears the candidates that fail and returns the number of the others.
//
// No block reaches before the first or past the last candidate of its row, as the mask may be all that keeps
// the corners inside the caller's integral. So the last block of a row moves back, and a row whose candidates
// span less than a block is taken pixel by pixel.
template <class T, class Arithmetic, class Weight>
int64_t evaluateHaarStage(const HaarImages<T, Weight>& images, Size roi, HaarStage<Weight> stage,
                          Arithmetic arithmetic) {
    constexpr int blockPixels = 4;
    HaarBatch<T, Arithmetic, blockPixels> blocks(images, stage, arithmetic);
    HaarBatch<T, Arithmetic, 1> singles(images, stage, arithmetic);
    for (int64_t y = 0; y < roi.height; ++y) {
        const uint8_t* mask = images.mask.row(y);
        const int64_t end = endOfCandidates(mask, roi.width);
        int64_t x = nextCandidate(mask, 0, end);
        if (end - x < blockPixels) {
            for (; x < end; x = nextCandidate(mask, x + 1, end)) singles.add(x, y);
        } else {
            for (; x < end; x = nextCandidate(mask, x + blockPixels, end)) {
                const int64_t overlap = std::max<int64_t>(x + blockPixels - end, 0);
                blocks.add(x - overlap, y, overlap);
            }
        }
    }
    return blocks.finish() + singles.finish();
}

}  // namespace qvl
