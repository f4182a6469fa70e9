#include "utility/thread_manager.h"

#include "platform/environment.h"
#include "platform/system.h"
#include "platform/thread.h"
#include "utility/debug_print.h"
#include "utility/float_mode.h"
#include "utility/progress_callback.h"
#include "utility/timer.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <exception>
#include <memory>
#include <mutex>
#include <new>
#include <optional>
#include <utility>
#include <vector>

namespace TUtils {

namespace {

// One call of ThreadManager::run. It lives on the caller's stack until the last share has ended.
class Run
{
  public:
    Run(MultiThreaded* job, int threads, bool counting)
        : job_(job), threads_(threads), unfinished_(threads),
          processed_(counting ? std::make_unique<Counter[]>(threads) : nullptr)
    {
    }
    // An exception may leave the caller early; the workers still use this object then.
    ~Run() { wait_for_end(); }
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

    int threads() const { return threads_; }
    const char* name() const { return job_->getName(); }
    bool one_share_may_do_all() const { return job_->oneShareMayDoAll(); }
    void work(int share);
    // To be called once for every share. The object may be gone when this returns.
    void count_down();

    bool finished() const { return ended_.load(std::memory_order_acquire) != 0; }
    void wait(int milliseconds) const { platform::wait_on(ended_, 0, milliseconds); }
    void wait_for_end() const;
    void stop(int code) { job_->stopCode = code; }
    // What the threads have counted so far, with what was done before; nothing when they don't count.
    std::optional<int> progress() const;
    void rethrow() const
    {
        if (error_) std::rethrow_exception(error_);
    }

  private:
    struct alignas(64) Counter { // a cache line for each thread
        std::atomic<int> value{0};
    };

    MultiThreaded* job_;
    int threads_;
    std::atomic<int> unfinished_;
    std::atomic<std::uint32_t> ended_{0};
    std::unique_ptr<Counter[]> processed_;
    std::atomic<bool> failed_{false};
    std::exception_ptr error_; // the first one
};

void Run::work(int share)
{
    if (job_->stopCode != 0) return;
    std::atomic<int> uncounted{0};
    try {
        job_->runWorker(&job_->stopCode, processed_ ? &processed_[share].value : &uncounted, share, threads_);
    } catch (...) {
        if (!failed_.exchange(true)) error_ = std::current_exception();
        int running = 0;
        job_->stopCode.compare_exchange_strong(running, -1);
    }
}

void Run::count_down()
{
    if (unfinished_.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
    const auto* ended = &ended_;
    ended_.store(1, std::memory_order_release);
    platform::wake_all(ended);
}

void Run::wait_for_end() const
{
    if (platform::watch_briefly(ended_, 0)) return;
    while (!finished()) {
        wait(-1);
    }
}

std::optional<int> Run::progress() const
{
    if (!processed_) return {};
    int sum = job_->progressBase;
    for (int i = 0; i < threads_; ++i) {
        sum += processed_[i].value.load(std::memory_order_relaxed);
    }
    return sum;
}

// What all threads of one manager share. They keep it alive, so that one that ends late finds it.
struct Pool {
    // Rung for every new assignment; idle threads sleep on it. One word for all of them costs one system call
    // for a run where a word for each would cost one for each.
    std::atomic<std::uint32_t> bell{0};
    std::atomic<int> sleepers{0};

    // Processors by memory node; empty when there is one node only or threads shall not be placed.
    std::vector<std::vector<int>> nodes;
    std::vector<int> all_processors;

    void ring()
    {
        bell.fetch_add(1);
        // One who counts itself only after this look finds the bell rung and doesn't fall asleep.
        if (sleepers.load() > 0) platform::wake_all(&bell);
    }
    // Returns after the bell has been rung again, or earlier.
    void listen(std::uint32_t heard)
    {
        // One loop over pixels follows the other: the next one often comes before a thread would be asleep.
        if (platform::watch_briefly(bell, heard)) return;
        sleepers.fetch_add(1);
        platform::wait_on(bell, heard);
        sleepers.fetch_sub(1);
    }
    // Shares fill the first node up to its number of processors, then the next.
    const std::vector<int>* place(int share) const;
};

const std::vector<int>* Pool::place(int share) const
{
    if (nodes.empty()) return nullptr;
    auto processor = static_cast<std::size_t>(share) % all_processors.size();
    for (const auto& node : nodes) {
        if (processor < node.size()) return &node;
        processor -= node.size();
    }
    return nullptr;
}

// Either a share of a run or a procedure.
struct Assignment {
    Run* run = nullptr;
    ThreadProcedure* procedure = nullptr;
    void* data = nullptr;
    int index = 0;
};

// Which manager the calling thread works for, and as what.
struct Place {
    const Pool* pool = nullptr;
    int index = -1;
};
thread_local Place this_thread;

class Worker
{
  public:
    explicit Worker(std::shared_ptr<Pool> pool) : pool_(std::move(pool)) {}

    // For the manager, under its lock. A thread whose priority was lowered can't be raised again, so it is no
    // use for work of a higher one.
    bool is_free_for(platform::thread_priority priority) const
    {
        return state_ == idle && priority_ <= priority;
    }
    void assign(const Assignment& assignment, platform::thread_priority priority);
    // Takes back the run's share if the thread hasn't begun it; -1 if it has, or never had one.
    int withdraw(const Run& run);
    // Lets the thread end after its present work.
    void dismiss() { state_.fetch_or(dismissed); }

    static int start(const std::shared_ptr<Worker>& worker, std::size_t stack_bytes);
    bool ended() const { return ended_ != 0; }
    void wait_for_end(int milliseconds) const { platform::wait_on(ended_, 0, milliseconds); }
    const char* name() const { return name_; }
    platform::thread& thread() { return thread_; }

  private:
    void live();
    bool next();
    void work();

    std::shared_ptr<Pool> pool_;
    platform::thread thread_;
    platform::thread_priority priority_ = platform::thread_priority::normal;
    platform::thread_priority reached_priority_ = platform::thread_priority::normal;
    Assignment assignment_;
    const std::vector<int>* placed_ = nullptr;
    std::atomic<const char*> name_{nullptr};

    // The manager assigns and withdraws, the thread begins and finishes. Whoever is dismissed does first what
    // was assigned before.
    enum : unsigned { idle, assigned, busy, dismissed = 4 };
    std::atomic<unsigned> state_{idle};
    std::atomic<std::uint32_t> ended_{0};
};

void Worker::assign(const Assignment& assignment, platform::thread_priority priority)
{
    priority_ = priority;
    assignment_ = assignment;
    state_ = assigned;
}

int Worker::withdraw(const Run& run)
{
    unsigned expected = assigned;
    if (assignment_.run != &run || !state_.compare_exchange_strong(expected, idle)) return -1;
    return assignment_.index;
}

int Worker::start(const std::shared_ptr<Worker>& worker, std::size_t stack_bytes)
{
    std::unique_ptr<std::shared_ptr<Worker>> reference(new (std::nothrow) std::shared_ptr<Worker>(worker));
    if (!reference) return ENOMEM;
    const auto enter = [](void* argument) {
        const std::unique_ptr<std::shared_ptr<Worker>> self(static_cast<std::shared_ptr<Worker>*>(argument));
        (*self)->live();
    };
    const int error = worker->thread_.start(enter, reference.get(), stack_bytes);
    if (!error) reference.release(); // the thread has it
    return error;
}

void Worker::live()
{
    while (next()) {
        work();
    }
    debugPrint("[WinThreadManager] Terminating thread %i\n", this_thread.index);
    ended_ = 1;
    platform::wake_all(&ended_);
    debugPrint("[WinThreadManager] Thread is terminating\n");
}

// Waits for the next assignment; false when there won't be any.
bool Worker::next()
{
    for (;;) {
        const std::uint32_t heard = pool_->bell.load(std::memory_order_acquire);
        unsigned state = state_;
        while ((state & ~dismissed) == assigned) {
            if (state_.compare_exchange_weak(state, busy | (state & dismissed))) return true;
        }
        if (state & dismissed) return false;
        pool_->listen(heard);
    }
}

void Worker::work()
{
    const Assignment now = assignment_;
    this_thread = {pool_.get(), now.index};
    if (priority_ != reached_priority_) platform::lower_thread_priority(reached_priority_ = priority_);
    const std::vector<int>* const place = now.run ? pool_->place(now.index) : nullptr;
    if (place != placed_) {
        platform::run_on_processors(place ? *place : pool_->all_processors);
        placed_ = place;
    }
    name_ = now.run ? now.run->name() : now.procedure->getName();
    if (name_) platform::name_thread(name_);
    useFastFloats();
    if (now.run) {
        now.run->work(now.index);
        // Idle first: the caller may start its next run as soon as the count is down.
        state_.fetch_and(~busy);
        now.run->count_down();
    } else {
        now.procedure->run(now.data);
        state_.fetch_and(~busy);
    }
}

// The number in an environment variable; `otherwise` when it isn't set.
int read_number(const char* variable, int otherwise)
{
    const auto text = platform::get_environment(variable);
    if (!text || text->empty()) return otherwise;
    return static_cast<int>(std::clamp<long>(std::strtol(text->c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

class WinThreadManager final : public ThreadManager
{
  public:
    WinThreadManager();
    ~WinThreadManager() override;

    void terminateAll() override;
    int run(int threadCount, MultiThreaded* job, ProgressCallback* progress, int reportProgress) override;
    void setPriority(int level) override;
    int startProcedureIndexed(ThreadProcedure* procedure, void* data, int threadIndex) override;
    int startProcedure(ThreadProcedure* procedure, void* data) override;
    void setStackSize(int bytes) override { stack_bytes_ = std::max(bytes, 0); }
    int getCurrentThreadIndex() override { return this_thread.pool == pool_.get() ? this_thread.index : -1; }

  private:
    int hand_out(Run& run, int shares);
    int take_back(const Run& run);
    bool assign_to_new_thread(const Assignment& assignment);
    void work_here(Run& run, int share);
    static void attend(Run& run, ProgressCallback& progress);
    static bool wait_for_end(const Worker& worker, int index, const Timer& timer);

    std::shared_ptr<Pool> pool_ = std::make_shared<Pool>();
    std::mutex lock_;
    std::vector<std::shared_ptr<Worker>> workers_; // in the order in which they were made
    std::atomic<platform::thread_priority> priority_{platform::thread_priority::normal};
    std::atomic<int> stack_bytes_{0};
};

WinThreadManager::WinThreadManager()
{
    debugPrint("[WinThreadManager] Constructor.\n");
    if (read_number("TAVRO_USE_THREAD_AFFINITY", 1) == 0) return;
    auto nodes = platform::processors_by_memory_node();
    if (nodes.size() < 2) return;
    for (const auto& node : nodes) {
        pool_->all_processors.insert(pool_->all_processors.end(), node.begin(), node.end());
    }
    pool_->nodes = std::move(nodes);
}

WinThreadManager::~WinThreadManager()
{
    debugPrint("[WinThreadManager] Destructor.\n");
    terminateAll();
}

int WinThreadManager::run(int threadCount, MultiThreaded* job, ProgressCallback* progress, int reportProgress)
{
    int threads = threadCount > 0 ? threadCount : getNumThreads();
    if (job->oneShareMayDoAll()) threads = std::min(threads, mostUsefulThreads());
    job->stopCode = 0;
    job->progressBase = 0;
    if (progress) {
        progress->printMessage(30000, "Setting up %i thread(s)\n", threads);
        progress->onRunBegin();
    }
    Run run(job, threads, progress && reportProgress);
    // The calling thread does the last share and whatever finds no thread; with progress to tell of, it has
    // other things to do.
    for (int share = hand_out(run, progress ? threads : threads - 1); share < threads; ++share) {
        work_here(run, share);
    }
    if (progress) {
        attend(run, *progress);
    } else if (job->oneShareMayDoAll()) {
        // Work here, too, in place of a thread that is still waking up. When all is done, nobody has to wait
        // for threads that a busy machine hasn't let begin.
        for (int share = take_back(run); share >= 0; share = take_back(run)) {
            work_here(run, share);
        }
    }
    run.wait_for_end();
    if (progress) {
        progress->onRunEnd();
        progress->printMessage(30000, "Threads completed\n");
        if (progress->hasMessageLoop()) progress->processMessages();
    }
    run.rethrow();
    return job->stopCode;
}

// Gives the run's shares to idle threads, then to new ones. Returns how many it could place.
int WinThreadManager::hand_out(Run& run, int shares)
{
    std::unique_lock guard(lock_);
    int share = 0;
    for (const auto& worker : workers_) {
        if (share == shares) break;
        if (worker->is_free_for(priority_)) worker->assign({.run = &run, .index = share++}, priority_);
    }
    // Not under the lock: the threads that wake may take the processor away from this one, and everybody else
    // would wait for it.
    guard.unlock();
    if (share > 0) pool_->ring();
    guard.lock();
    // Loops of several callers share the threads that there are: more of them than processors only disturb
    // each other.
    const auto enough = static_cast<std::size_t>(run.one_share_may_do_all() ? shares : INT_MAX);
    while (share < shares && workers_.size() < enough &&
           assign_to_new_thread({.run = &run, .index = share})) {
        ++share;
    }
    return share;
}

int WinThreadManager::take_back(const Run& run)
{
    const std::lock_guard guard(lock_);
    for (auto worker = workers_.rbegin(); worker != workers_.rend(); ++worker) { // the last to be woken
        if (const int share = (*worker)->withdraw(run); share >= 0) return share;
    }
    return -1;
}

bool WinThreadManager::assign_to_new_thread(const Assignment& assignment)
{
    try {
        const auto worker = std::make_shared<Worker>(pool_);
        worker->assign(assignment, priority_);
        workers_.push_back(worker);
        if (Worker::start(worker, stack_bytes_) == 0) return true;
        workers_.pop_back();
    } catch (const std::bad_alloc&) {
    }
    return false;
}

// Does a share on the calling thread.
void WinThreadManager::work_here(Run& run, int share)
{
    const FastFloatScope floats;
    const Place before = std::exchange(this_thread, {pool_.get(), share});
    run.work(share);
    this_thread = before;
    run.count_down();
}

// Tells of the run's progress and hears whether it shall stop, until it has ended.
void WinThreadManager::attend(Run& run, ProgressCallback& progress)
{
    const bool has_window = progress.hasMessageLoop();
    for (;;) {
        run.wait(has_window ? 10 : 200);
        if (run.finished()) return;
        if (has_window) progress.processMessages();
        if (const auto done = run.progress()) progress.setProgress(*done);
        if (const int code = progress.checkAbort()) run.stop(code);
    }
}

int WinThreadManager::startProcedure(ThreadProcedure* procedure, void* data)
{
    return startProcedureIndexed(procedure, data, 0);
}

int WinThreadManager::startProcedureIndexed(ThreadProcedure* procedure, void* data, int threadIndex)
{
    std::unique_lock guard(lock_);
    const Assignment assignment{.procedure = procedure, .data = data, .index = threadIndex};
    for (const auto& worker : workers_) {
        if (!worker->is_free_for(priority_)) continue;
        worker->assign(assignment, priority_);
        guard.unlock();
        pool_->ring();
        return 0;
    }
    return assign_to_new_thread(assignment) ? 0 : -1;
}

void WinThreadManager::terminateAll()
{
    std::vector<std::shared_ptr<Worker>> workers;
    {
        const std::lock_guard guard(lock_);
        workers.swap(workers_);
    }
    const Timer timer;
    debugPrint("[WinThreadManager] Terminating %i threads\n", static_cast<int>(workers.size()));
    for (const auto& worker : workers) {
        worker->dismiss();
    }
    pool_->ring();
    // A thread can't be ended from outside without risk to the whole process. One that is still busy after
    // the wait is given up: it keeps what it needs and ends by itself.
    int index = 0;
    for (const auto& worker : workers) {
        if (wait_for_end(*worker, index++, timer)) {
            worker->thread().join();
        } else {
            worker->thread().detach();
        }
    }
    debugPrint("[WinThreadManager] All threads terminated for %.3f sec\n",
               static_cast<double>(timer.elapsed(Timer::microseconds)) * 1e-6);
}

// Waits until 2 seconds after the timer's start, which all threads share. False when the thread is still
// busy.
bool WinThreadManager::wait_for_end(const Worker& worker, int index, const Timer& timer)
{
    constexpr int longest_wait = 2000;
    if (!worker.ended()) debugPrint("[WinThreadManager] Waiting for thread (index %d) to finish...\n", index);
    while (!worker.ended()) {
        const int left = longest_wait - static_cast<int>(timer.elapsed(Timer::milliseconds));
        if (left <= 0) {
            const char* name = worker.name();
            debugPrint(
                "[WinThreadManager] Thread (index %d)%s%s%s did not terminate for the timeout interval.\n",
                index, name ? " with name \"" : "", name ? name : "", name ? "\"" : "");
            return false;
        }
        worker.wait_for_end(left);
    }
    return true;
}

void WinThreadManager::setPriority(int level)
{
    priority_ = static_cast<platform::thread_priority>(std::clamp(level, 0, 2));
}

} // namespace

ThreadManager* createThreadManager()
{
    return new (std::nothrow) WinThreadManager;
}

int getNumThreads()
{
    static const int count = [] {
        const int wanted = read_number("TAVRO_NUM_THREADS", 0);
        return wanted > 0 ? wanted : platform::processor_count();
    }();
    return count;
}

int mostUsefulThreads()
{
    static const int count = std::max(64, platform::processor_count());
    return count;
}

} // namespace TUtils
