// Times of calls, also as multiples of copying the same image in the same run: absolute times on shared
// machines are not stable.
#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

#include "qvlcv.h"

namespace qvl::bench {

// An image as a caller holds it, rows without gaps, filled with noise.
template <class T>
struct Picture {
    QvlSize size;
    int channels;
    std::vector<T> pixels;

    explicit Picture(QvlSize s, int c = 1) : size(s), channels(c), pixels(size_t(s.width) * s.height * c) {
        uint32_t noise = 1;
        for (T& p : pixels) p = static_cast<T>((noise = noise * 1664525 + 1013904223) >> 24);
    }
    T* data() { return pixels.data(); }
    int32_t step() const { return static_cast<int32_t>(size.width * channels * sizeof(T)); }
};

inline constexpr QvlSize small{640, 480}, large{4000, 3000};

// Seconds that memcpy takes for so many bytes.
inline double copyTime(size_t bytes) {
    std::vector<char> from(bytes, 1), to(bytes, 2);
    double best = 1;
    for (int i = 0; i < 20; ++i) {
        const auto start = std::chrono::steady_clock::now();
        std::memcpy(to.data(), from.data(), bytes);
        benchmark::DoNotOptimize(to.data());
        benchmark::ClobberMemory();
        best =
            std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

// Registers `name/width x height`. prepare() makes the pictures and buffers and returns the call to time;
// "copies" is its time as a multiple of copying `imageBytes`.
template <class Prepare>
void measure(const std::string& name, QvlSize size, size_t imageBytes, Prepare prepare) {
    const std::string full = name + "/" + std::to_string(size.width) + "x" + std::to_string(size.height);
    benchmark::RegisterBenchmark(full.c_str(), [imageBytes, prepare](benchmark::State& state) {
        auto call = prepare();
        if (call() < 0) return state.SkipWithError("the call failed");
        const double copy = copyTime(imageBytes);
        const auto start = std::chrono::steady_clock::now();
        for (auto _ : state) benchmark::DoNotOptimize(call());
        const std::chrono::duration<double> all = std::chrono::steady_clock::now() - start;
        state.counters["copies"] = all.count() / double(state.iterations()) / copy;
    })->Unit(benchmark::kMicrosecond);
}

// Runs when the program starts: const bool added = add([] { measure(...); });
inline bool add(void (*family)()) { return family(), true; }

}  // namespace qvl::bench
