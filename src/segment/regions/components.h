// All connected components of an image at once, by union-find on its runs. Unlike one flood fill after
// another, this reads the image in raster order with SIMD, and then takes time for each run rather than for
// each pixel.
#pragma once

#include <algorithm>
#include <bit>

#include "core/unaligned.h"
#include "core/work_buffer.h"
#include "image/view.h"
#include "segment/regions/runs.h"
#include "simd/simd.h"

namespace qvl {

// Pixels side by side, and for each of them three neighbours that come before it in raster order.
template <class T>
struct Window2x2 {
    Simd<T> upperLeft, up, left, own;
};

// How pixels are connected, a bit for each. `joinsUp` connects the last run of the pixel's row that starts at
// or before its column with the last such run of the row above.
struct Connections {
    uint64_t inRun = 0, joinsLeft = 0, joinsUp = 0;
};

// Components are numbered from 0, in the raster order of their first pixels.
class Components {
  public:
    // connectionsOf(Window2x2<T>) returns the Connections of the window's own pixels. Left and right of the
    // ROI it sees the value `outside`, which must belong to no run. At most 6 * width * height + 16 bytes are
    // taken from the buffer.
    template <class T, class Rule>
    Components(View<const T> image, Size roi, T outside, Rule connectionsOf, WorkBuffer& work) : roi_(roi) {
        // Bits are read and written 8 bytes at a time, which may reach beyond the last row. Zeros there
        // end its last run.
        const int64_t rowBytes = (roi.width + 7) / 8, planeBytes = rowBytes * roi.height + 8;
        const int64_t parentBytes = roi.width * roi.height * sizeof(uint32_t);
        uint8_t* const memory = work.take<uint8_t>(parentBytes + 2 * planeBytes);
        parents_ = reinterpret_cast<uint32_t*>(memory);
        starts_ = {memory + parentBytes, rowBytes};
        joinsLeft_ = {memory + parentBytes + planeBytes, rowBytes};
        storeAt(joinsLeft_.row(roi.height), uint64_t{0});

        // Runs are numbered in raster order. The first row has no runs above it.
        uint32_t nextAbove = 0;
        for (int64_t y = 0; y < roi.height; ++y) {
            for (int64_t x = 0; x < roi.width; x += blockWidth) {
                const Connections block = connectionsOfBlock(image, x, y, outside, connectionsOf);
                const uint64_t starts = block.inRun & ~block.joinsLeft;
                storeAt(starts_.row(y) + x / 8, starts);
                storeAt(joinsLeft_.row(y) + x / 8, block.joinsLeft);
                addRuns(starts, y > 0 ? startsOfBlock(x, y - 1) : 0, y > 0 ? block.joinsUp : 0, nextAbove);
            }
        }
        numberComponents();
    }

    uint32_t count() const { return count_; }

    // Calls visit(run, component) for all runs in raster order, and startRow(y) before those of each row.
    template <class Visit, class StartRow>
    void eachRun(Visit visit, StartRow startRow) const {
        const uint32_t* component = parents_;
        for (int64_t y = 0; y < roi_.height; ++y) {
            startRow(y);
            for (int64_t block = 0; block < roi_.width; block += blockWidth) {
                for (uint64_t starts = startsOfBlock(block, y); starts != 0; starts &= starts - 1) {
                    const int64_t x = block + std::countr_zero(starts);
                    visit(Run{x, endOfRun(x, y), y}, *component++);
                }
            }
        }
    }
    template <class Visit>
    void eachRun(Visit visit) const {
        eachRun(visit, [](int64_t) {});
    }

  private:
    // Rows are taken in blocks of as many pixels as a word has bits.
    static constexpr int64_t blockWidth = 64;

    // The elements of a row from x on, with `outside` beyond its ends.
    template <class T>
    Simd<T> loadPadded(const T* row, int64_t x, T outside) const {
        constexpr int64_t lanes = laneCount<T>;
        if (x >= 0 && x + lanes <= roi_.width) [[likely]] {
            return loadAt<Simd<T>>(row + x);
        }
        Simd<T> padded = broadcast(outside);
        for (int64_t i = x < 0 ? -x : 0; i < std::min(lanes, roi_.width - x); ++i) padded[i] = row[x + i];
        return padded;
    }

    template <class T, class Rule>
    Connections connectionsOfBlock(View<const T> image, int64_t first, int64_t y, T outside,
                                   Rule connectionsOf) const {
        constexpr int64_t lanes = laneCount<T>;
        const T *const row = image.row(y), *const above = y > 0 ? image.row(y - 1) : row;
        Connections block;
        for (int64_t i = 0; i < blockWidth && first + i < roi_.width; i += lanes) {
            const int64_t x = first + i;
            const Connections some =
                connectionsOf(Window2x2<T>{loadPadded(above, x - 1, outside), loadPadded(above, x, outside),
                                           loadPadded(row, x - 1, outside), loadPadded(row, x, outside)});
            block.inRun |= some.inRun << i;
            block.joinsLeft |= some.joinsLeft << i;
            block.joinsUp |= some.joinsUp << i;
        }
        return block;
    }

    uint64_t startsOfBlock(int64_t x, int64_t y) const {
        const uint64_t inRow = ~uint64_t{0} >> std::max<int64_t>(x + blockWidth - roi_.width, 0);
        return loadAt<uint64_t>(starts_.row(y) + x / 8) & inRow;
    }

    // The first column after x that does not join its left neighbour. No bit behind the end of a row does: it
    // is padding, or stands for the first pixel of the next row. Each load yields at least 56 bits.
    int64_t endOfRun(int64_t x, int64_t y) const {
        uint64_t end = x + 1;
        while (true) {
            const int joined = std::countr_one(loadAt<uint64_t>(joinsLeft_.row(y) + end / 8) >> end % 8);
            end += joined;
            if (joined < 56) return end;
        }
    }

    // Makes each run that starts in a block a tree of its own, and unites the runs that join across the two
    // rows. `nextAbove` counts the runs that have started in the rows above.
    void addRuns(uint64_t starts, uint64_t startsAbove, uint64_t joinsUp, uint32_t& nextAbove) {
        // The contacts are listed first, which needs no branch that depends on the picture. Nothing new
        // happens in a column unless a run starts in one of the rows, or a contact begins.
        struct {
            uint32_t run, runAbove;
        } contacts[blockWidth];
        int contactCount = 0;
        uint32_t next = runCount_, above = nextAbove;
        for (uint64_t events = starts | startsAbove | (joinsUp & ~(joinsUp << 1)); events != 0;
             events &= events - 1) {
            const int i = std::countr_zero(events);
            parents_[next] = next;
            next += starts >> i & 1;
            above += startsAbove >> i & 1;
            contacts[contactCount] = {next - 1, above - 1};
            contactCount += joinsUp >> i & 1;
        }
        runCount_ = next;
        nextAbove = above;
        for (int i = 0; i < contactCount; ++i) unite(contacts[i].run, contacts[i].runAbove);
    }

    // With path halving, which keeps the trees flat.
    uint32_t rootOf(uint32_t run) {
        while (parents_[run] != run) run = parents_[run] = parents_[parents_[run]];
        return run;
    }

    // The earlier root stays, so no parent comes after its child.
    void unite(uint32_t a, uint32_t b) {
        const uint32_t rootA = rootOf(a), rootB = rootOf(b);
        parents_[std::max(rootA, rootB)] = std::min(rootA, rootB);
    }

    // Replaces the parent of each run by the number of its component. A run copies that number from its
    // parent, which has it already. A root is its own parent, and so copies the new number just stored.
    void numberComponents() {
        uint32_t count = 0;
        for (uint32_t run = 0, end = runCount_; run < end; ++run) {
            const uint32_t parent = parents_[run];
            parents_[run] = count;
            parents_[run] = parents_[parent];
            count += parent == run;
        }
        count_ = count;
    }

    Size roi_;
    View<uint8_t> starts_, joinsLeft_;  // a bit for each pixel
    uint32_t* parents_;                 // for each run, in raster order
    uint32_t runCount_ = 0, count_ = 0;
};

}  // namespace qvl
