// What it costs to hand work to the pool, and from which amount of work on that pays.

#include "player/base/parallel.h"

#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

namespace {

struct empty_job final : TUtils::MultiThreaded {
    int runWorker(std::atomic<int>*, std::atomic<int>*, int, int) override { return 0; }
};

struct pool {
    pool() { global_thread_manager = manager.get(); }
    ~pool() { global_thread_manager = nullptr; }
    std::unique_ptr<TUtils::ThreadManager> manager{TUtils::createThreadManager()};
};

void empty_run(benchmark::State& state)
{
    const pool threads;
    empty_job job;
    for (auto _ : state) {
        threads.manager->run(static_cast<int>(state.range(0)), &job, nullptr, 0);
    }
}
BENCHMARK(empty_run)->Arg(1)->Arg(3)->Arg(8)->UseRealTime()->Unit(benchmark::kMicrosecond);

// One pass over rows of 1024 floats, on the calling thread and on all.
template <bool parallel>
void scale_rows(benchmark::State& state)
{
    const pool threads;
    const int rows = static_cast<int>(state.range(0));
    std::vector<float> pixels(std::size_t(rows) * 1024, 1.0f);
    for (auto _ : state) {
        parallel_ranges(rows, parallel ? std::int64_t(rows) * 1024 : 0, [&](int begin, int end) {
            for (std::size_t i = std::size_t(begin) * 1024; i < std::size_t(end) * 1024; ++i) {
                pixels[i] = pixels[i] / 1.0001f + 0.0001f;
            }
        });
    }
}
BENCHMARK(scale_rows<false>)
    ->Arg(4)
    ->Arg(32)
    ->Arg(256)
    ->Arg(2048)
    ->UseRealTime()
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(scale_rows<true>)
    ->Arg(4)
    ->Arg(32)
    ->Arg(256)
    ->Arg(2048)
    ->UseRealTime()
    ->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
