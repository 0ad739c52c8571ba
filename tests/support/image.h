// Images and work buffers that fail the test when a byte outside of them is written. Under the sanitisers,
// reading beyond their memory fails it too.
#pragma once

#include <gtest/gtest.h>

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

#include "qvlcv/types.h"
#ifdef __SANITIZE_ADDRESS__
#    include <sanitizer/asan_interface.h>
#else
#    define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#    define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif

namespace qvl::test {

// The same numbers on every system.
class Random {
  public:
    explicit Random(uint64_t seed = 1) : state_(seed) {}
    // A number from low to high, both included.
    int64_t operator()(int64_t low, int64_t high) {
        state_ = state_ * 6364136223846793005u + 1442695040888963407u;
        return low + static_cast<int64_t>((state_ >> 33) % static_cast<uint64_t>(high - low + 1));
    }

  private:
    uint64_t state_;
};

// Memory between two guard zones. Its bytes start as 0xCD; `offset` makes its address unaligned.
class Guarded {
  public:
    explicit Guarded(int64_t size, int64_t offset = 0)
        : size_(size),
          memory_(guard + offset + size + guard, std::byte{0xCD}),
          start_(&memory_[guard + offset]) {
        ASAN_POISON_MEMORY_REGION(memory_.data(), start_ - memory_.data());
        ASAN_POISON_MEMORY_REGION(start_ + size_, guard);
    }
    ~Guarded() {
        ASAN_UNPOISON_MEMORY_REGION(memory_.data(), memory_.size());
        for (const std::byte& b : memory_) {
            const int64_t at = &b - start_;
            if ((at < 0 || at >= size_) && b != std::byte{0xCD}) {
                ADD_FAILURE() << "written at byte " << at << " of a buffer of " << size_;
                return;
            }
        }
    }
    Guarded(const Guarded&) = delete;
    Guarded& operator=(const Guarded&) = delete;

    std::byte* data() { return start_; }

  private:
    static constexpr int64_t guard = 256;
    int64_t size_;
    std::vector<std::byte> memory_;
    std::byte* start_;
};

// A work buffer, spec or state of exactly the reported size, at an odd address.
class Buffer : Guarded {
  public:
    explicit Buffer(int64_t size) : Guarded(size, 1) {}
    template <class T = uint8_t>
    operator T*() {
        return reinterpret_cast<T*>(data());
    }
};

// The elements between the rows of an image. Images that are made one after the other get different numbers,
// so that a test sees one image's step used for another. Every test starts the sequence anew: it has the same
// steps when it runs alone.
class RowPadding : public testing::EmptyTestEventListener {
  public:
    static int64_t next() { return 2 + 2 * (imagesMade_++ % period); }

  private:
    void OnTestStart(const testing::TestInfo&) override { imagesMade_ = 0; }

    // A prime, so that images made in groups, as the levels of pyramids are, differ from group to group too.
    static constexpr int64_t period = 13;
    static inline int64_t imagesMade_ = 0;
};
inline const bool rowPaddingListens =
    (testing::UnitTest::GetInstance()->listeners().Append(new RowPadding), true);

// An image of width x height pixels with `margin` more on every side for the calls that read beyond the
// edges. The step is an odd number of elements, so rows differ in alignment. The destructor checks that the
// margin and the padding between the rows are unchanged.
template <class T>
class Image {
  public:
    Image(int64_t width, int64_t height, int64_t channels = 1, int64_t margin = 0)
        : width_(width),
          height_(height),
          channels_(channels),
          margin_(margin),
          stride_(((width + 2 * margin) * channels + RowPadding::next()) | 1),
          memory_(((height + 2 * margin - 1) * stride_ + (width + 2 * margin) * channels) * sizeof(T)),
          start_(reinterpret_cast<T*>(memory_.data()) + margin * (stride_ + channels)) {
        takeSnapshot();
    }
    Image(const Image& other) : Image(other.width_, other.height_, other.channels_, other.margin_) {
        assign([&](int64_t x, int64_t y, int64_t c) { return other.at(x, y, c); });
    }
    ~Image() {
        // The pixels inside may have changed: bring them up to date in the snapshot, then compare it whole.
        for (int64_t y = 0; y < height_; ++y) {
            std::memcpy(&snapshot_[(start_ + y * stride_ - first()) * sizeof(T)], start_ + y * stride_,
                        rowBytes());
        }
        EXPECT_EQ(0, std::memcmp(snapshot_.data(), first(), snapshot_.size()))
            << "written outside of an image";
    }

    // Whole numbers from low to high, margin included.
    Image& randomise(Random& random, int64_t low, int64_t high) {
        return assign([&](int64_t, int64_t, int64_t) { return static_cast<T>(random(low, high)); });
    }
    // value(x, y, channel) for every pixel, margin included.
    template <class Value>
    Image& assign(Value value) {
        for (int64_t y = -margin_; y < height_ + margin_; ++y) {
            for (int64_t x = -margin_; x < width_ + margin_; ++x) {
                for (int64_t c = 0; c < channels_; ++c)
                    start_[y * stride_ + x * channels_ + c] = value(x, y, c);
            }
        }
        takeSnapshot();
        return *this;
    }

    T& at(int64_t x, int64_t y, int64_t c = 0) { return start_[y * stride_ + x * channels_ + c]; }
    const T& at(int64_t x, int64_t y, int64_t c = 0) const { return start_[y * stride_ + x * channels_ + c]; }

    T* data() { return start_; }
    const T* data() const { return start_; }
    int32_t step() const { return static_cast<int32_t>(stride_ * sizeof(T)); }
    int64_t width() const { return width_; }
    int64_t height() const { return height_; }
    int64_t channels() const { return channels_; }
    QvlSize size() const { return {static_cast<int32_t>(width_), static_cast<int32_t>(height_)}; }
    QvlSizeL sizeL() const { return {width_, height_}; }

  private:
    int64_t rowBytes() const { return width_ * channels_ * sizeof(T); }
    const T* first() const { return start_ - margin_ * (stride_ + channels_); }
    void takeSnapshot() {
        const auto* bytes = reinterpret_cast<const std::byte*>(first());
        snapshot_.assign(
            bytes,
            bytes + ((height_ + 2 * margin_ - 1) * stride_ + (width_ + 2 * margin_) * channels_) * sizeof(T));
    }

    int64_t width_, height_, channels_, margin_, stride_;
    Guarded memory_;
    T* start_;
    std::vector<std::byte> snapshot_;
};

template <class T>
void expectSamePixels(const Image<T>& expected, const Image<T>& image, const char* what = "") {
    for (int64_t y = 0; y < image.height(); ++y) {
        for (int64_t x = 0; x < image.width(); ++x) {
            for (int64_t c = 0; c < image.channels(); ++c) {
                ASSERT_EQ(expected.at(x, y, c), image.at(x, y, c))
                    << what << " at " << x << ", " << y << ", channel " << c;
            }
        }
    }
}

}  // namespace qvl::test
