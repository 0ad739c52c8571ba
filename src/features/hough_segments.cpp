#include "qvlcv/hough_segments.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "core/check.h"
#include "core/unaligned.h"
#include "features/hough_space.h"
#include "features/sparse.h"
#include "image/view.h"

namespace qvl::hough {
namespace {

// The caller's spec, at any address: a header, then the normal of each angle.
struct SpecHeader {
    QvlRhoTheta step;
    int32_t hint;
};

// The cosine and sine of an angle, divided by the step of rho.
struct Normal {
    float cos, sin;
};

// The pseudo-random numbers that choose the next pixel: multiply with carry.
class Generator {
  public:
    uint32_t next() {
        state_ = (state_ & 0xFFFFFFFF) * 4164903690u + (state_ >> 32);
        return uint32_t(state_);
    }

  private:
    uint64_t state_ = ~uint64_t{0};
};

// The votes for every line.
class Accumulator {
  public:
    static constexpr int64_t noAngle = -1;

    Accumulator(const Space& space, ArrayAt<Normal> normals, int32_t* counters)
        : space_(space), normals_(normals), counters_(counters) {
        std::fill_n(counters, space.angleCount * space.rhoCount, 0);
    }

    // Returns the first angle at which the pixel's line has the most votes, if they reach the threshold.
    int64_t vote(QvlPoint pixel, int32_t threshold) {
        int64_t bestAngle = noAngle;
        int32_t mostVotes = threshold - 1;
        eachCounter(pixel, [&](int64_t angle, int32_t& votes) {
            if (++votes <= mostVotes) [[likely]]
                return;
            mostVotes = votes;
            bestAngle = angle;
        });
        return bestAngle;
    }

    void takeBack(QvlPoint pixel) {
        eachCounter(pixel, [](int64_t, int32_t& votes) { --votes; });
    }

  private:
    // Calls visit(angle, counter) for the lines through a pixel. Their indices are computed in blocks, a
    // loop that vectorises.
    template <class Visit>
    void eachCounter(QvlPoint pixel, Visit visit) {
        constexpr int64_t blockSize = 256;
        const float x = float(pixel.x), y = float(pixel.y);
        const int64_t angleCount = space_.angleCount, rhoCount = space_.rhoCount;
        const int32_t origin = int32_t(space_.rhoOrigin()), last = int32_t(rhoCount - 1);
        const ArrayAt<float> cosAndSin{normals_.start};
        int32_t rho[blockSize];
        for (int64_t first = 0; first < angleCount; first += blockSize) {
            const int64_t count = std::min(blockSize, angleCount - first);
            for (int64_t i = 0; i < count; ++i) {
                const float cos = cosAndSin[2 * (first + i)], sin = cosAndSin[2 * (first + i) + 1];
                // With coarse steps the index can lie outside the row.
                rho[i] = std::clamp(int32_t(cos * x + sin * y) + origin, 0, last);
            }
            int32_t* row = counters_ + first * rhoCount;
            for (int64_t i = 0; i < count; ++i, row += rhoCount) visit(first + i, row[rho[i]]);
        }
    }

    Space space_;
    ArrayAt<Normal> normals_;
    int32_t* counters_;
};

// The pixels of a line, one for each row or column along its main direction.
class Line {
  public:
    Line(QvlPoint start, Normal normal) : x_(start.x * one + one / 2), y_(start.y * one + one / 2) {
        if (std::abs(normal.sin) > std::abs(normal.cos)) {
            stepX_ = normal.sin >= 0 ? -one : one;
            stepY_ = slope(normal.cos, normal.sin);
        } else {
            stepX_ = slope(-normal.sin, normal.cos);
            stepY_ = normal.cos > 0 ? one : -one;
        }
    }

    // The pixel so many steps forward from the start.
    QvlPoint operator[](int64_t steps) const {
        return {int32_t((x_ + steps * stepX_) >> fractionBits),
                int32_t((y_ + steps * stepY_) >> fractionBits)};
    }

  private:
    static constexpr int fractionBits = 16;
    static constexpr int64_t one = 1 << fractionBits;

    // An infinite step of rho leaves no direction.
    static int64_t slope(float minor, float major) {
        return major == 0 ? 0 : int64_t(minor * one / std::abs(major));
    }

    int64_t x_, y_, stepX_, stepY_;
};

// The pixels that are not 0: which of them are still to be drawn, and which are not yet removed.
class Pixels {
  public:
    Pixels(View<const uint8_t> src, Size roi, uint32_t* undrawn, uint8_t* present)
        : roi_(roi), undrawn_(undrawn), present_(present) {
        for (int64_t y = 0; y < roi.height; ++y) {
            std::copy_n(src.row(y), roi.width, present + y * roi.width);
        }
        eachNonZero(present, roi.width * roi.height, [&](int64_t i) { undrawn[count_++] = uint32_t(i); });
    }

    // The next pixel that is not yet removed, if there is one.
    std::optional<QvlPoint> draw() {
        while (count_ > 0) {
            uint32_t& slot = undrawn_[generator_.next() % count_];
            const uint32_t index = std::exchange(slot, undrawn_[--count_]), width = uint32_t(roi_.width);
            if (present_[index]) return QvlPoint{int32_t(index % width), int32_t(index / width)};
        }
        return {};
    }

    // The last step along a line, forward (1) or backward (-1), that has a pixel before too long a gap.
    int64_t end(const Line& line, int direction, int32_t maxGap) const {
        int64_t last = 0;
        for (int64_t step = direction; std::abs(step - last) - 1 <= maxGap; step += direction) {
            const QvlPoint p = line[step];
            if (!roi_.contains(p.x, p.y)) break;
            if (presence(p)) last = step;
        }
        return last;
    }

    // Returns whether there was a pixel.
    bool remove(QvlPoint p) { return std::exchange(presence(p), 0); }

  private:
    uint8_t& presence(QvlPoint p) const { return present_[p.y * roi_.width + p.x]; }

    Size roi_;
    uint32_t* undrawn_;
    uint8_t* present_;
    uint32_t count_ = 0;
    Generator generator_;
};

// Even a step of rho that is larger than the image has one counter.
Space segmentSpace(Size roi, QvlRhoTheta step) {
    Space space(roi, step);
    space.rhoCount = std::max<int64_t>(space.rhoCount, 1);
    return space;
}

Bytes specSize(const Space& space) { return Bytes(space.angleCount) * sizeof(Normal) + sizeof(SpecHeader); }

// The reported size is part of the interface, though 5 of the 9 bytes for each pixel are used.
Bytes bufferSize(Size roi, const Space& space) {
    return Bytes(roi.width) * roi.height * 9 + Bytes(space.angleCount) * space.rhoCount * sizeof(int32_t);
}

void checkSizesFit(Check& check, Size roi, const Space& space) {
    check.require(specSize(space).fits<int32_t>() && bufferSize(roi, space).fits<int32_t>(), QVL_ERR_SIZE);
}

}  // namespace
}  // namespace qvl::hough

using namespace qvl;
using namespace qvl::hough;

QvlStatus qvliHoughProbLine_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi, int32_t threshold,
                                      int32_t minLength, int32_t maxGap, QvlPoint* pEnds,
                                      int32_t maxLineCount, int32_t* pLineCount, uint8_t* pBuffer,
                                      const QvlHoughProbSpec* pSpec) {
    Check check;
    check.notNull(pSrc, pEnds, pLineCount, pBuffer, pSpec);
    check.size(roi);
    check.require(threshold >= 1 && minLength >= 0 && maxGap >= 0, QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();
    const Space space = segmentSpace(roi, loadAt<SpecHeader>(pSpec).step);
    checkSizesFit(check, roi, space);
    if (check.failed()) return check.status();

    // The buffer of a ROI of a few pixels has no bytes to spare for the alignment of a WorkBuffer.
    auto* counters = reinterpret_cast<int32_t*>(pBuffer + bytesToAlign(pBuffer, sizeof(int32_t)));
    auto* undrawn = reinterpret_cast<uint32_t*>(counters + space.angleCount * space.rhoCount);
    auto* present = reinterpret_cast<uint8_t*>(undrawn + int64_t{roi.width} * roi.height);
    const ArrayAt<Normal> normals{reinterpret_cast<const std::byte*>(pSpec) + sizeof(SpecHeader)};
    Accumulator accumulator(space, normals, counters);
    Pixels pixels({pSrc, srcStep}, roi, undrawn, present);

    *pLineCount = 0;
    while (const std::optional<QvlPoint> drawn = pixels.draw()) {
        const int64_t angle = accumulator.vote(*drawn, threshold);
        if (angle == Accumulator::noAngle) continue;

        const Line line(*drawn, normals[angle]);
        const int64_t forward = pixels.end(line, 1, maxGap), backward = pixels.end(line, -1, maxGap);
        const QvlPoint first = line[forward], second = line[backward];
        const bool isLong = std::max(std::abs(first.x - second.x), std::abs(first.y - second.y)) >= minLength;
        for (int64_t step = backward; step <= forward; ++step) {
            if (pixels.remove(line[step]) && isLong) accumulator.takeBack(line[step]);
        }
        if (!isLong) continue;

        if (*pLineCount >= maxLineCount) return QVL_WARN_TOO_MANY_ITEMS;
        *pEnds++ = first;
        *pEnds++ = second;
        ++*pLineCount;
    }
    return QVL_OK;
}

QvlStatus qvliHoughProbLineGetSize_8u_C1R(QvlSize roi, QvlRhoTheta step, int32_t* pSpecSize,
                                          int32_t* pBufferSize) {
    const Space space = segmentSpace(roi, step);
    Check check;
    check.notNull(pSpecSize, pBufferSize);
    check.size(roi);
    check.require(isPositive(step), QVL_ERR_BAD_ARG);
    checkSizesFit(check, roi, space);
    check.report(specSize(space), pSpecSize);
    return check.report(bufferSize(roi, space), pBufferSize);
}

QvlStatus qvliHoughProbLineInit_8u32f_C1R(QvlSize roi, QvlRhoTheta step, int32_t hint,
                                          QvlHoughProbSpec* pSpec) {
    const Space space = segmentSpace(roi, step);
    Check check;
    check.size(roi);
    check.require(isPositive(step), QVL_ERR_BAD_ARG);
    check.notNull(pSpec);
    checkSizesFit(check, roi, space);
    if (check.failed()) return check.status();

    storeAt(pSpec, SpecHeader{step, hint});
    std::byte* normals = reinterpret_cast<std::byte*>(pSpec) + sizeof(SpecHeader);
    space.eachAngle(0, space.angleCount, [&](int64_t k, double cos, double sin) {
        storeAt(normals + k * sizeof(Normal), Normal{float(cos), float(sin)});
    });
    return QVL_OK;
}
