/*
 * Runs real threads through jobs and procedures whose bodies are lambdas over the test's own
 * variables. The bodies meet at atomics, which forces the overlaps that a test needs instead of
 * hoping for them. Those waits have no time limit, so a share that never starts or a stop that
 * never arrives shows as a hang, not as a failed expectation. Tests that change process-wide
 * limits or settings run their work in a child process and report through its exit code.
 */
#include "utility/thread_manager.h"

#include "platform/environment.h"
#include "platform/system.h"
#include "utility/progress_callback.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <stdexcept>
#include <string>
#include <thread>

namespace {

using Manager = std::unique_ptr<TUtils::ThreadManager>;

// Destroying the result ends the manager's threads, which can take two seconds if one is busy.
Manager make_manager()
{
    return Manager(TUtils::createThreadManager());
}

struct Job final : TUtils::MultiThreaded {
    using Body =
        std::function<void(std::atomic<int>& stop, std::atomic<int>& processed, int share, int threads)>;
    explicit Job(Body b) : body(std::move(b)) {}
    int runWorker(std::atomic<int>* stop, std::atomic<int>* processed, int share, int threads) override
    {
        body(*stop, *processed, share, threads);
        // The pool ignores this value and takes the run's result from the job's stop code.
        return *stop;
    }
    Body body;
};

struct Procedure final : TUtils::ThreadProcedure {
    explicit Procedure(std::function<void(void*)> b) : body(std::move(b)) {}
    void run(void* data) override { body(data); }
    std::function<void(void*)> body;
};

// The condition has to read atomics, because other threads change what it looks at while this one
// polls.
void wait_until(const std::function<bool()>& reached)
{
    while (!reached()) {
        platform::sleep_ms(1);
    }
}

TEST(ThreadManager, RunsAllSharesAtOnceAndKeepsItsThreads)
{
    const Manager manager = make_manager();
    std::mutex lock;
    std::set<std::thread::id> threads;
    for (const int count : {3, 8, 1, 8}) {
        for (int run = 0; run < 100; ++run) {
            std::set<int> shares;
            std::atomic<int> arrived{0};
            Job job([&](auto&, auto&, int share, int total) {
                EXPECT_EQ(total, count);
                EXPECT_EQ(manager->getCurrentThreadIndex(), share);
                ++arrived;
                // No share can leave before all have arrived, so no thread can do two shares of
                // one run.
                wait_until([&] { return arrived == count; });
                const std::lock_guard guard(lock);
                shares.insert(share);
                threads.insert(std::this_thread::get_id());
            });
            EXPECT_EQ(manager->run(count, &job, nullptr, 0), 0);
            EXPECT_EQ(static_cast<int>(shares.size()), count);
        }
    }
    // A run of 8 takes seven pool threads and the caller. The smaller runs reuse some of these,
    // and a worker turns idle before it counts down, so the next run finds it free and makes no
    // new one.
    EXPECT_EQ(threads.size(), 8u);
    // The caller had an index only while it did its own share; the earlier value is put back
    // afterwards.
    EXPECT_EQ(manager->getCurrentThreadIndex(), -1);
}

TEST(ThreadManager, SeveralCallersRunSideBySide)
{
    const Manager manager = make_manager();
    std::atomic<int> shares{0};
    std::vector<std::thread> callers;
    for (int i = 0; i < 4; ++i) {
        callers.emplace_back([&] {
            for (int run = 0; run < 200; ++run) {
                Job job([&](auto&, auto&, int, int) { ++shares; });
                manager->run(3, &job, nullptr, 0);
            }
        });
    }
    for (auto& caller : callers) {
        caller.join();
    }
    // The callers draw on one pool, so a share lost or done twice between them would change this
    // sum.
    EXPECT_EQ(shares, 4 * 200 * 3);
}

TEST(ThreadManager, ReturnsTheStopCodeAfterTheLastShare)
{
    const Manager manager = make_manager();
    std::atomic<int> begun{0};
    std::atomic<int> ended{0};
    Job job([&](auto& stop, auto&, int share, int) {
        ++begun;
        // A share that finds the stop code already set is skipped without calling the body. All
        // three must have begun before the code is set, or fewer than three would end.
        wait_until([&] { return begun == 3; });
        if (share == 1) stop = 5;
        wait_until([&] { return stop != 0; });
        if (share == 2) platform::sleep_ms(20);
        ++ended;
    });
    EXPECT_EQ(manager->run(3, &job, nullptr, 0), 5);
    EXPECT_EQ(ended, 3);
}

TEST(ThreadManager, AnExceptionStopsTheOthersAndReachesTheCaller)
{
    const Manager manager = make_manager();
    Job failing([](auto& stop, auto&, int share, int) {
        // The pool catches this and turns the stop code from 0 to -1, which releases the waiting
        // shares. The exception is thrown again only after the last share has ended.
        if (share == 1) throw std::runtime_error("no memory for a row");
        wait_until([&] { return stop != 0; });
    });
    EXPECT_THROW(manager->run(3, &failing, nullptr, 0), std::runtime_error);
    Job fine([](auto&, auto&, int, int) {});
    EXPECT_EQ(manager->run(3, &fine, nullptr, 0), 0);
}

struct Progress final : TUtils::ProgressCallback {
    void setProgress(int count) override { done = count; }
    int getProgress() override { return done; }
    void setTotal(int) override {}
    void setTitle(const char*) override {}
    // Three shares count 10 each, so the abort comes only once every share has been counted. The
    // count is set just before this is asked, so the same round sees the 30.
    int checkAbort() override { return done == 30 ? 7 : 0; }
    void setAbort(int) override {}
    int hasMessageLoop() override { return 1; }
    void processMessages() override { ++pumped; }
    void onRunBegin() override { log += "begin "; }
    void onRunEnd() override { log += "end "; }
    void vprintMessage(int level, const char* format, std::va_list arguments) override
    {
        char text[100];
        std::vsnprintf(text, sizeof text, format, arguments);
        log += std::to_string(level) + " " + text;
    }
    int done = 0;
    int pumped = 0;
    // Needs no lock, since the manager makes these callbacks on the thread that called run.
    std::string log;
};

TEST(ThreadManager, ReportsProgressAndHearsOfAnAbort)
{
    const Manager manager = make_manager();
    Progress progress;
    Job job([](auto& stop, auto& processed, int, int) {
        processed += 10;
        wait_until([&] { return stop != 0; });
    });
    // The final 1 turns counting on. Without it setProgress would never be called, the abort would
    // never come and the shares would wait forever.
    EXPECT_EQ(manager->run(3, &job, &progress, 1), 7);
    EXPECT_EQ(progress.log, "30000 Setting up 3 thread(s)\nbegin end 30000 Threads completed\n");
    // One call comes from the round that hears the abort, the other after the run has ended.
    EXPECT_GE(progress.pumped, 2);
}

TEST(ThreadManager, ProceduresRunBesideTheCaller)
{
    const Manager manager = make_manager();
    std::atomic<int> index{-1};
    std::atomic<bool> go{false};
    int data = 0;
    Procedure procedure([&](void* passed) {
        // The gate opens only after the start call has returned, so a procedure run on the calling
        // thread would hang here.
        wait_until([&] { return go.load(); });
        EXPECT_EQ(passed, &data);
        index = manager->getCurrentThreadIndex();
    });
    for (const int wanted : {0, 4}) {
        // The earlier procedure is past the gate by now, since it stores its index after passing
        // it.
        go = false;
        EXPECT_EQ(wanted ? manager->startProcedureIndexed(&procedure, &data, wanted)
                         : manager->startProcedure(&procedure, &data),
                  0);
        go = true;
        wait_until([&] { return index == wanted; });
    }
}

TEST(ThreadManager, WorkHandedOutBeforeTheEndIsDone)
{
    std::atomic<int> done{0};
    Procedure procedure([&](void*) { ++done; });
    for (int i = 0; i < 200; ++i) {
        const Manager manager = make_manager();
        done = 0;
        manager->startProcedure(&procedure, nullptr);
        wait_until([&] { return done == 1; });
        platform::sleep_ms(1); // the thread is idle again
        manager->startProcedure(&procedure, nullptr);
        // Dismissal only adds a flag to the worker's state, so a thread that hasn't yet woken for
        // its second procedure still does it before it ends. The join then makes the count final.
        manager->terminateAll();
        ASSERT_EQ(done, 2);
    }
}

TEST(ThreadManager, GivesUpAThreadThatStaysBusy)
{
    Manager manager = make_manager();
    std::atomic<bool> go{false};
    std::atomic<bool> ended{false};
    Procedure stuck([&](void*) {
        wait_until([&] { return go.load(); });
        ended = true;
    });
    manager->startProcedure(&stuck, nullptr);
    // Takes the full two seconds, then detaches the thread and forgets it.
    manager->terminateAll();
    Job job([](auto&, auto&, int, int) {});
    EXPECT_EQ(manager->run(2, &job, nullptr, 0), 0); // on new threads
    // Waits only for the thread made by the run above. The stuck one holds its own references to
    // its worker and the pool, so both outlive the manager.
    manager.reset();
    EXPECT_FALSE(ended);
    go = true;
    // The procedure and its flags are on this stack, so the test can't return before the thread is
    // done with them.
    wait_until([&] { return ended.load(); });
    platform::sleep_ms(20); // it still has to find its way out, without its manager
}

using ThreadManagerDeathTest = testing::Test;

TEST(ThreadManagerDeathTest, SharesWithoutAThreadRunOnTheCaller)
{
#ifdef ZANTOR_SANITIZED
    GTEST_SKIP() << "sanitizers need more address space than this test leaves";
#endif
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = [] {
        // The shell's parent is this process, so the limit of 1,000,000,000 bytes applies to the
        // child that runs the test. Code 2 tells a failed prlimit from a failed check.
        if (std::system("prlimit --as=1000000000 --pid=$PPID") != 0) std::exit(2);
        const Manager manager = make_manager();
        // A stack takes 209,715,200 bytes. Four come to 838,860,800 and five to 1,048,576,000, so
        // at most four threads fit and the caller has to do the remaining shares.
        manager->setStackSize(200 << 20);
        const auto caller = std::this_thread::get_id();
        std::atomic<int> shares{0};
        std::atomic<int> here{0};
        Job job([&](auto&, auto&, int share, int) {
            shares += manager->getCurrentThreadIndex() == share;
            here += std::this_thread::get_id() == caller;
        });
        manager->run(16, &job, nullptr, 0);
        // Every share must have seen its own index, with some on the caller and some on pool
        // threads.
        std::exit(shares == 16 && here > 0 && here < 16 && manager->getCurrentThreadIndex() == -1 ? 0 : 1);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST(ThreadManagerDeathTest, TheEnvironmentSetsTheNumberOfThreads)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // the number is read once in a process
    const int processors = platform::processor_count();
    // Both "0" and an empty text read as 0, which falls back to the number of processors.
    const std::pair<const char*, int> cases[] = {
        {"1", 1}, {"3", 3}, {"8", 8}, {"0", processors}, {"", processors}};
    for (const auto& [text, threads] : cases) {
        const auto run = [&] {
            platform::set_environment("TAVRO_NUM_THREADS", text);
            std::atomic<int> shares{0};
            Job job([&](auto&, auto&, int, int) { ++shares; });
            // The 0 asks for the usual number, which is read from the environment here for the
            // first time in the child.
            make_manager()->run(0, &job, nullptr, 0);
            std::exit(shares);
        };
        EXPECT_EXIT(run(), testing::ExitedWithCode(threads), "") << text;
    }
}

} // namespace
