/*
 * Runs the same loops with a pool and without one, as a bool parameter tells the fixture, then
 * lets several plain threads share one pool. The loops find the pool only through
 * global_thread_manager. So it is set before they start and cleared before the manager behind it
 * is destroyed.
 */
#include "player/base/parallel.h"

#include "platform/system.h"

#include <gtest/gtest.h>

#include <limits>
#include <memory>
#include <mutex>
#include <set>
#include <stdexcept>
#include <thread>
#include <vector>

namespace {

// With the pool and without, every loop has to do the same.
class ParallelLoop : public testing::TestWithParam<bool>
{
  protected:
    void SetUp() override
    {
        if (GetParam()) manager_.reset(TUtils::createThreadManager());
        global_thread_manager = manager_.get();
    }
    void TearDown() override { global_thread_manager = nullptr; }

    std::unique_ptr<TUtils::ThreadManager> manager_;
};

// Far above parallel_threshold, so only the count and the state of the pool decide whether a loop
// is split.
constexpr std::int64_t much_work = 1 << 20;

TEST_P(ParallelLoop, TakesEveryIndexOnce)
{
    for (const int grain : {0, 3}) {
        // 0 never calls the body, and 1 stays on the calling thread even with a pool.
        for (const int count : {0, 1, 7, 1000}) {
            std::vector<int> taken(count);
            parallel_ranges(
                count, much_work,
                [&](int begin, int end) {
                    for (int i = begin; i < end; ++i) {
                        // The ranges don't overlap, so plain ints need no lock.
                        ++taken[i];
                    }
                },
                grain);
            EXPECT_EQ(taken, std::vector<int>(count, 1));
        }
    }
}

TEST_P(ParallelLoop, ALoopInALoopStaysOnItsThread)
{
    std::atomic<int> strangers{0};
    parallel_ranges(100, much_work, [&](int, int) {
        const auto outer = std::this_thread::get_id();
        // Adds 1 for each inner range that ran on another thread than the outer body which started
        // it.
        parallel_ranges(100, much_work, [&](int, int) { strangers += std::this_thread::get_id() != outer; });
    });
    EXPECT_EQ(strangers, 0);
}

TEST_P(ParallelLoop, AnExceptionEndsTheLoopAndReachesTheCaller)
{
    const auto loop = [](int begin, int) {
        // Just one range begins at 0, so the loop throws once, however it is split.
        if (begin == 0) throw std::runtime_error("no memory for a row");
    };
    EXPECT_THROW(parallel_ranges(1000, much_work, loop), std::runtime_error);
}

TEST_P(ParallelLoop, TinyNumbersAreZeroEverywhere)
{
    // The smallest normal float: its half is denormal and becomes 0 only in the float mode that is
    // set for the loops, with the pool or without.
    std::vector<float> tiny(1000, std::numeric_limits<float>::min());
    const auto halve = [&](int begin, int end) {
        for (int i = begin; i < end; ++i) {
            tiny[i] /= 2;
        }
    };
    parallel_ranges(1000, much_work, halve);
    EXPECT_EQ(tiny, std::vector<float>(1000, 0.0f));
}

INSTANTIATE_TEST_SUITE_P(Pool, ParallelLoop, testing::Bool());

// Preloading threads and the interface start loops at the same time; each of them must not bring its own
// pool.
TEST(ParallelRanges, SeveralCallersShareTheThreads)
{
    const std::unique_ptr<TUtils::ThreadManager> manager(TUtils::createThreadManager());
    global_thread_manager = manager.get();
    std::mutex lock;
    std::set<std::thread::id> threads;
    std::atomic<int> indices{0};
    std::vector<std::thread> callers;
    for (int i = 0; i < 4; ++i) {
        callers.emplace_back([&] {
            for (int run = 0; run < 20; ++run) {
                parallel_ranges(50, much_work, [&](int begin, int end) {
                    // The pause makes the loops of the four callers overlap.
                    platform::sleep_ms(1);
                    indices += end - begin;
                    const std::lock_guard guard(lock);
                    threads.insert(std::this_thread::get_id());
                });
            }
        });
    }
    for (auto& caller : callers) {
        caller.join();
    }
    global_thread_manager = nullptr;
    // 4 callers with 20 loops of 50 indices make 4000; a lost or repeated range would change the
    // sum.
    EXPECT_EQ(indices, 4 * 20 * 50);
    // The callers may work on their own loops, so they count beside the threads of the one pool.
    EXPECT_LE(static_cast<int>(threads.size()), 4 + TUtils::getNumThreads());
}

} // namespace
