// Times of calls, also in yardsticks: multiples of the time that qvliAbsDiff_8u_C1R takes for 640 x 480
// pixels in the same run. Absolute times on shared machines are not stable.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <string>
#include <vector>

#include "qvlcv.h"

namespace qvl::bench {

// The same numbers on every system.
class Random {
  public:
    uint8_t byte() { return next() >> 24; }
    int below(int limit) { return int(next() >> 8) % limit; }

  private:
    uint32_t next() { return state_ = state_ * 1664525 + 1013904223; }
    uint32_t state_ = 1;
};

// An image as a caller holds it, rows without gaps, filled with noise.
template <class T>
struct Picture {
    QvlSize size;
    int channels;
    std::vector<T> pixels;

    explicit Picture(QvlSize s, int c = 1) : size(s), channels(c), pixels(size_t(s.width) * s.height * c) {
        Random random;
        for (T& p : pixels) p = static_cast<T>(random.byte());
    }
    T* data() { return pixels.data(); }
    int32_t step() const { return static_cast<int32_t>(size.width * channels * sizeof(T)); }
};

inline constexpr QvlSize small{640, 480}, large{4000, 3000};

// The time of the fastest call. Other work on the machine only ever adds time.
class Fastest {
  public:
    template <class Call>
    void time(Call&& call) {
        const auto start = std::chrono::steady_clock::now();
        benchmark::DoNotOptimize(call());
        seconds_ = std::min(seconds_,
                            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    double seconds() const { return seconds_; }

  private:
    double seconds_ = HUGE_VAL;
};

// One yardstick in seconds.
inline double yardstick() {
    Picture<uint8_t> a(small), b(small), dst(small);
    Fastest fastest;
    for (int i = 0; i < 500; ++i) {
        fastest.time([&] {
            return qvliAbsDiff_8u_C1R(a.data(), a.step(), b.data(), b.step(), dst.data(), dst.step(), small);
        });
    }
    return fastest.seconds();
}

// Registers `name/width x height`. prepare() makes the pictures and buffers and returns the call to time.
template <class Prepare>
void measure(const std::string& name, QvlSize size, Prepare prepare) {
    const std::string full = name + "/" + std::to_string(size.width) + "x" + std::to_string(size.height);
    benchmark::RegisterBenchmark(full.c_str(), [prepare](benchmark::State& state) {
        auto call = prepare();
        if (call() < 0) return state.SkipWithError("the call failed");
        const double before = yardstick();
        Fastest fastest;
        for (auto _ : state) fastest.time(call);
        state.counters["yardsticks"] = fastest.seconds() / std::min(before, yardstick());
    })->Unit(benchmark::kMicrosecond);
}

// Runs when the program starts: const bool added = add([] { measure(...); });
inline bool add(void (*family)()) { return family(), true; }

}  // namespace qvl::bench
