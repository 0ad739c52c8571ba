// Regions in which each pixel is compared with the neighbour through which it is reached.
#pragma once

#include "core/work_buffer.h"
#include "image/view.h"
#include "segment/regions/runs.h"
#include "vector/extremes.h"

namespace qvl {

// Grows regions of an image one after another; every pixel belongs to one of them at most.
class RegionGrower {
  public:
    // The buffer holds 9 * width * height + 2 * (width + height) + 27 bytes.
    RegionGrower(Size roi, uint8_t* buffer) : width_(roi.width) {
        WorkBuffer work(buffer);
        runs_ = Runs(work.take<Runs::Packed>(Bytes(roi.width) * roi.height), roi.width);
        const int64_t stride = roi.width + 2, count = stride * (roi.height + 2);
        auto* const map = work.take<uint8_t>(count);
        taken_ = {map + stride + 1, stride};
        std::fill_n(map, count, 1);  // a frame of taken pixels keeps every region inside
        for (int64_t y = 0; y < roi.height; ++y) std::fill_n(taken_.row(y), roi.width, 0);
    }

    bool isTaken(int64_t x, int64_t y) const { return taken_.row(y)[x] != 0; }

    // The seed and every pixel that chains of 4 or 8 neighbours reach from it, each of which joins(the value
    // before it, its own value).
    template <int neighbours, class P, class Joins>
    Region grow(View<const P> image, QvlPoint seed, Joins joins) {
        constexpr int64_t reach = neighbours == 8 ? 1 : 0;
        const auto isFree = [](uint8_t taken) { return taken == 0; };
        const View<uint8_t> taken = taken_;
        Runs runs = runs_;
        runs.clear();
        Region region;

        const auto takeRunAround = [&](int64_t x, int64_t y) {
            const P* const row = image.row(y);
            uint8_t* const marks = taken.row(y);
            int64_t end = x + 1;
            marks[x] = 1;
            while (isFree(marks[end]) && joins(row[end - 1], row[end])) marks[end++] = 1;
            while (isFree(marks[x - 1]) && joins(row[x], row[x - 1])) marks[--x] = 1;
            runs.push({x, end, y});
            region.add({x, end, y});
            return end;
        };

        takeRunAround(seed.x, seed.y);
        for (int64_t i = 0; i < runs.count(); ++i) {
            const Run run = runs[i];
            const P* const row = image.row(run.y);
            const int64_t from = std::max<int64_t>(run.x - reach, 0), end = std::min(run.end + reach, width_);
            for (const int64_t y : {run.y - 1, run.y + 1}) {
                for (int64_t x = from; (x = findFirst(taken.row(y), x, end, isFree)) < end;) {
                    const P value = image.row(y)[x];
                    bool reached = false;
                    for (int64_t p = std::max(x - reach, run.x); p < std::min(x + reach + 1, run.end); ++p) {
                        reached = reached || joins(row[p], value);
                    }
                    x = reached ? takeRunAround(x, y) : x + 1;
                }
            }
        }
        runs_ = runs;
        return region;
    }

    // Gives the value to all pixels of the last region.
    template <class P>
    void paint(View<P> image, const P& value) const {
        for (int64_t i = 0; i < runs_.count(); ++i) {
            const Run run = runs_[i];
            std::fill(image.row(run.y) + run.x, image.row(run.y) + run.end, value);
        }
    }

  private:
    int64_t width_;
    Runs runs_;
    View<uint8_t> taken_;
};

}  // namespace qvl
