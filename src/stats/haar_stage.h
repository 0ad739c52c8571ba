// A stage of Haar classifiers as it lies in the caller's state buffer.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>

#include "core/bytes.h"
#include "core/unaligned.h"

namespace qvl {

struct HaarHeader {
    int32_t numClassifiers, totalRects;
    bool anyTilted;
};

template <class Weight>
struct HaarClassifierRec {
    int32_t firstRect, numRects;
    Weight featureThreshold, val1, val2;
    int32_t inputIndex;
    bool tilted;
};

// The sum of a rectangle is c0 - c1 - c2 + c3. Upright, these are the bottom right, bottom left, top right
// and top left corner; tilted, the bottom, left, right and top corner.
struct HaarCorners {
    QvlPoint c0, c1, c2, c3;
};

template <class Weight>
struct HaarRect {
    HaarCorners corners;
    Weight weight;
};

// The header, the classifiers in the order in which they vote, then the rectangles in the order of the input.
// The buffer may lie at any address, so all are copied in and out.
template <class Weight>
class HaarStage {
  public:
    using Classifier = HaarClassifierRec<Weight>;
    using Rect = HaarRect<Weight>;

    explicit HaarStage(const void* state)
        : state_(static_cast<const std::byte*>(state)), header_(loadAt<HaarHeader>(state)) {}

    const HaarHeader& header() const { return header_; }
    Classifier classifier(int64_t i) const { return loadAt<Classifier>(state_ + classifierOffset(i)); }
    Rect rect(int64_t i) const { return loadAt<Rect>(state_ + rectOffset(i)); }

    // The reported size is part of the interface, though less is used.
    static Bytes reportedSize(Bytes classifiers, Bytes rects) {
        static_assert(sizeof(HaarHeader) <= 64 && sizeof(Classifier) <= 32 && sizeof(Rect) <= 36);
        const Bytes common = classifiers * 32 + rects * 36 + 64;
        return common + (std::integral<Weight> ? rects * 16 + 64 : rects * 24 + classifiers * 12 + 448);
    }

  protected:
    static int64_t classifierOffset(int64_t i) { return sizeof(HaarHeader) + i * sizeof(Classifier); }
    int64_t rectOffset(int64_t i) const {
        return classifierOffset(header_.numClassifiers) + i * sizeof(Rect);
    }

  private:
    const std::byte* state_;
    HaarHeader header_;
};

// The same for writing, in a buffer whose header holds the counts already.
template <class Weight>
class WritableHaarStage : public HaarStage<Weight> {
  public:
    explicit WritableHaarStage(void* state)
        : HaarStage<Weight>(state), writable_(static_cast<std::byte*>(state)) {}

    void setClassifier(int64_t i, const HaarClassifierRec<Weight>& classifier) {
        storeAt(writable_ + this->classifierOffset(i), classifier);
    }
    void setRect(int64_t i, const HaarRect<Weight>& rect) { storeAt(writable_ + this->rectOffset(i), rect); }

  private:
    std::byte* writable_;
};

}  // namespace qvl
