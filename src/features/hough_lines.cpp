#include "qvlcv/hough_lines.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "core/best_items.h"
#include "core/check.h"
#include "features/hough_space.h"
#include "features/sparse.h"
#include "image/view.h"

namespace qvl::hough {
namespace {

// A row of counters has rhoCount + 4 elements. Rounding gives indices from -1 to rhoCount, and each of them
// has two neighbours.
constexpr int64_t rowMargin = 2;

// The pixels that are not 0. Each takes 32 bits, y above x, which suffice for every ROI whose buffer can be
// reported.
struct Points {
    int xBits;
    int32_t* packed;
    int64_t count = 0;

    Points(View<const uint8_t> src, Size roi, WorkBuffer& work)
        : xBits(std::bit_width(uint64_t(roi.width - 1))), packed(work.take<int32_t>(roi.width * roi.height)) {
        for (int64_t y = 0; y < roi.height; ++y) {
            eachNonZero(src.row(y), roi.width, [&](int64_t x) { packed[count++] = int32_t(y << xBits | x); });
        }
    }

    auto x(auto point) const { return point & ((1 << xBits) - 1); }
    auto y(auto point) const { return point >> xBits; }
};

// The cosine and sine of an angle in steps of rho, as fixed-point numbers.
struct Direction {
    static constexpr int fractionBits = 10, one = 1 << fractionBits;
    int64_t cos, sin;

    static auto rounded(auto fixedPoint) { return (fixedPoint + one / 2) >> fractionBits; }
};

// How x cos + y sin is computed. The two differ only where it passes 2^24.
enum class Sums { inFloats, exact };

// Adds the votes of all points at one angle to a row of counters.
void vote(const Points points, Size roi, const Space& space, Direction direction, Sums sums, int32_t* row) {
    const float cos = float(direction.cos), sin = float(direction.sin);
    const int64_t origin = space.rhoOrigin();
    int64_t done = 0;

    // Four points at a time while floats give the right sums, and their errors stay far below a step of rho.
    const int64_t largestSum = std::abs(direction.cos) * roi.width + std::abs(direction.sin) * roi.height;
    if (largestSum < (sums == Sums::exact ? 1 << 24 : 1 << 28)) {
        int32_t* atOrigin = row + origin;
        for (; done + 4 <= points.count; done += 4) {
            const auto four = loadAt<Simd<int32_t>>(points.packed + done);
            const auto x = __builtin_convertvector(points.x(four), Simd<float>),
                       y = __builtin_convertvector(points.y(four), Simd<float>);
            const auto rho =
                Direction::rounded(reinterpret_cast<Simd<int32_t>>(_mm_cvtps_epi32(cos * x + sin * y)));
            for (int i = 0; i < 4; ++i) ++atOrigin[rho[i]];
        }
    }
    for (; done < points.count; ++done) {
        const int32_t x = points.x(points.packed[done]), y = points.y(points.packed[done]);
        const int64_t sum = sums == Sums::exact ? direction.cos * x + direction.sin * y
                                                : _mm_cvtss_si64(_mm_set_ss(cos * float(x) + sin * float(y)));
        // In rows of millions of counters, rounding errors can carry an index beyond the ends.
        ++row[std::clamp<int64_t>(origin + Direction::rounded(sum), -1, space.rhoCount)];
    }
}

// The best of the peaks that it is offered.
class BestPeaks {
  public:
    struct Peak {
        int32_t votes, angle, rho;
    };

    BestPeaks(WorkBuffer& work, int32_t capacity) : heap_(work.take<Peak>(capacity)), capacity_(capacity) {}

    void offer(Peak peak) {
        if (count_ == capacity_) overflowed_ = true;
        keepIfAmongBest(peak, heap_, count_, capacity_, isBetter);
    }

    // Later peaks with no more votes than this change nothing.
    int32_t votesToBeat() const { return overflowed_ ? heap_[0].votes : 0; }

    // Ends the search.
    QvlStatus write(const Space& space, QvlRhoTheta* lines, int32_t* pCount) {
        std::sort_heap(heap_, heap_ + count_, isBetter);
        for (int32_t i = 0; i < count_; ++i) {
            lines[i] = {float(heap_[i].rho - space.rhoOrigin()) * space.step.rho,
                        space.thetaOf(heap_[i].angle)};
        }
        *pCount = count_;
        return overflowed_ ? QVL_WARN_TOO_MANY_ITEMS : QVL_OK;
    }

  private:
    static constexpr auto isBetter = [](const Peak& a, const Peak& b) {
        return a.votes != b.votes ? a.votes > b.votes : std::pair(a.angle, a.rho) < std::pair(b.angle, b.rho);
    };

    // A heap whose first element is the worst peak.
    Peak* heap_;
    int32_t capacity_, count_ = 0;
    bool overflowed_ = false;
};

// Offers the peaks in the row of an angle, given the rows of the angles before and after it.
void findPeaks(const int32_t* before, const int32_t* row, const int32_t* after, int64_t rhoCount,
               int64_t angle, int32_t threshold, BestPeaks& best) {
    threshold = std::max(threshold, best.votesToBeat());
    // Element i of the search is index i - 1, as the indices run from -1 to rhoCount.
    const auto isPeak = [=]<class V>(V, int64_t i) {
        const int64_t rho = i - 1;
        const V votes = loadAt<V>(row + rho);
        if (!any(votes > threshold)) return votes > threshold;
        return votes > threshold && votes > loadAt<V>(row + rho - 1) && votes >= loadAt<V>(row + rho + 1) &&
               votes > loadAt<V>(before + rho) && votes >= loadAt<V>(after + rho);
    };
    eachWhere<int32_t>(rhoCount + 2, isPeak, [&](int64_t i) {
        best.offer({row[i - 1], int32_t(angle), int32_t(i - 1)});
    });
}

// The lines that get votes: the angles firstAngle .. endAngle - 1 and the indices firstRho .. endRho - 1.
struct Region {
    int64_t firstAngle, endAngle;
    int64_t firstRho, endRho;

    static Region whole(const Space& space) { return {0, space.angleCount, -1, space.rhoCount + 1}; }

    static Region between(QvlRhoTheta low, QvlRhoTheta high, const Space& space) {
        const auto indexOf = [&](float rho) {
            const float index = rho * (1 / space.step.rho) + float(space.rhoOrigin());
            return int64_t(std::clamp<double>(index, -rowMargin, double(space.rhoCount + 1)));
        };
        // A quotient could round to another side of a limit than the product that is reported as theta.
        int64_t first = 0;
        while (first < space.angleCount && space.thetaOf(first) < low.theta) ++first;
        int64_t end = first;
        while (end < space.angleCount && space.thetaOf(end) <= high.theta) ++end;
        return {first, end, indexOf(low.rho), indexOf(high.rho) + 1};
    }
};

struct Arguments {
    View<const uint8_t> src;
    Size roi;
    QvlRhoTheta step;
    int32_t threshold;
    QvlRhoTheta* lines;
    int32_t capacity;
    int32_t* pCount;
    uint8_t* buffer;
};

// Only three rows of counters exist at a time: an angle is searched as soon as the next one has its votes.
QvlStatus findLines(const Arguments& args, const Space& space, const Region& region, Sums sums) {
    WorkBuffer work(args.buffer);
    const Points points(args.src, args.roi, work);
    BestPeaks best(work, args.capacity);
    const int64_t length = space.rhoCount + 2 * rowMargin;
    int32_t* counters = work.take<int32_t>(3 * length);
    std::fill_n(counters, 3 * length, 0);
    int32_t *before = counters + rowMargin, *row = before + length, *after = row + length;
    const auto startNextRow = [&] {
        before = std::exchange(row, std::exchange(after, before));
        std::fill_n(after - rowMargin, length, 0);
    };

    space.eachAngle(region.firstAngle, region.endAngle, [&](int64_t k, double cos, double sin) {
        startNextRow();
        vote(points, args.roi, space, {int64_t(cos * Direction::one), int64_t(sin * Direction::one)}, sums,
             after);
        std::fill(after - rowMargin, after + region.firstRho, 0);
        std::fill(after + region.endRho, after + space.rhoCount + rowMargin, 0);
        findPeaks(before, row, after, space.rhoCount, k - 1, args.threshold, best);
    });
    startNextRow();
    findPeaks(before, row, after, space.rhoCount, region.endAngle - 1, args.threshold, best);
    return best.write(space, args.lines, args.pCount);
}

// The reported size is part of the interface, though less is used.
Bytes bufferSize(Size roi, const Space& space, int32_t maxLineCount) {
    return Bytes(space.rhoCount + 4) * 16 + Bytes(4 * roi.width + 64) * roi.height +
           Bytes(maxLineCount) * 16 + Bytes(space.angleCount - 1) * 8 + 232;
}

void checkArguments(Check& check, const Arguments& args) {
    check.notNull(args.src.data, args.lines, args.pCount, args.buffer);
    check.require(args.src.step >= 1, QVL_ERR_STEP);
    check.size(args.roi);
    check.require(args.capacity >= 1, QVL_ERR_SIZE);
    check.require(isPositive(args.step) && args.step.rho <= float(args.roi.width + args.roi.height) &&
                      args.step.theta <= maxTheta,
                  QVL_ERR_BAD_ARG);
    check.require(args.threshold >= 1, QVL_ERR_BAD_ARG);
}

// A NaN becomes 0.
float clampTheta(float theta) { return theta >= maxTheta ? float(maxTheta) : theta > 0 ? theta : 0; }

}  // namespace
}  // namespace qvl::hough

using namespace qvl;
using namespace qvl::hough;

QvlStatus qvliHoughLine_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi, QvlRhoTheta step,
                                  int32_t threshold, QvlRhoTheta* pLines, int32_t maxLineCount,
                                  int32_t* pLineCount, uint8_t* pBuffer) {
    const Arguments arguments{{pSrc, srcStep}, roi,          step,       threshold,
                              pLines,          maxLineCount, pLineCount, pBuffer};
    const Space space(roi, step);
    Check check;
    checkArguments(check, arguments);
    check.require(bufferSize(roi, space, maxLineCount).fits<int32_t>(), QVL_ERR_SIZE);
    if (check.failed()) return check.status();

    return findLines(arguments, space, Region::whole(space), Sums::inFloats);
}

QvlStatus qvliHoughLine_Region_8u32f_C1R(const uint8_t* pSrc, int32_t srcStep, QvlSize roi,
                                         QvlRhoTheta* pLines, QvlRhoTheta pRegion[2], int32_t maxLineCount,
                                         int32_t* pLineCount, QvlRhoTheta step, int32_t threshold,
                                         uint8_t* pBuffer) {
    const Arguments arguments{{pSrc, srcStep}, roi,          step,       threshold,
                              pLines,          maxLineCount, pLineCount, pBuffer};
    const Space space(roi, step);
    Check check;
    check.notNull(pRegion);
    checkArguments(check, arguments);
    if (check.failed()) return check.status();

    QvlRhoTheta &low = pRegion[0], &high = pRegion[1];
    if (low.theta > high.theta || !(low.rho <= high.rho)) {
        *pLineCount = 0;
        return QVL_ERR_EMPTY_RANGE;
    }
    if (!bufferSize(roi, space, maxLineCount).fits<int32_t>()) return QVL_ERR_SIZE;

    low.theta = clampTheta(low.theta);
    high.theta = clampTheta(high.theta);
    return findLines(arguments, space, Region::between(low, high, space), Sums::exact);
}

QvlStatus qvliHoughLineGetSize_8u_C1R(QvlSize roi, QvlRhoTheta step, int32_t maxLineCount,
                                      int32_t* pBufferSize) {
    Check check;
    check.notNull(pBufferSize);
    check.size(roi);
    check.require(isPositive(step), QVL_ERR_BAD_ARG);
    if (check.failed()) return check.status();

    // A negative maxLineCount is accepted as long as the sum is still a size.
    const Bytes size = bufferSize(roi, Space(roi, step), maxLineCount);
    if (size < 0) return QVL_ERR_SIZE;
    if (size.fits<int32_t>()) return report(size, pBufferSize);
    *pBufferSize = INT32_MAX;
    return QVL_WARN_SIZE_OVERFLOW;
}
