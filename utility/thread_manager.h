#pragma once

#include <atomic>

namespace TUtils {

class ProgressCallback;

// A job that several threads run at once, each through runWorker.
class MultiThreaded
{
  public:
    virtual ~MultiThreaded() = default;

    // One thread's share. Returns the stop code it saw last; `stopFlag` is not 0 once the job shall end.
    virtual int runWorker(std::atomic<int>* stopFlag, std::atomic<int>* processedCount, int threadIndex,
                          int threadCount) = 0;
    virtual const char* getName() { return nullptr; }
    // True for jobs like a loop that hands out its indices, where any share does whatever is left: the
    // calling thread then helps, and shares that nobody has begun when all is done are dropped.
    virtual bool oneShareMayDoAll() const { return false; }

    int progressBase = 0;         // work done before this run, for the progress report
    std::atomic<int> stopCode{0}; // not 0 asks every worker to stop; it is the run's result
};

// Something long that runs on a thread of its own. An exception that leaves it ends the program: nobody waits
// who could catch it.
class ThreadProcedure
{
  public:
    virtual ~ThreadProcedure() = default;
    virtual void run(void* data) = 0;
    virtual const char* getName() { return nullptr; }
};

// A pool of threads that are made when they are first needed and kept for the next request.
class ThreadManager
{
  public:
    virtual ~ThreadManager() = default;

    // Ends all threads. Those still busy after two seconds are left to end by themselves; what they work on
    // has to stay.
    virtual void terminateAll() = 0;
    // Runs the job on `threadCount` threads (0: the usual number) and waits for all of them. Returns the
    // job's stop code. An exception in a worker stops the others and is thrown again here. Shares whose
    // threads can't be started run on the calling thread, one after the other.
    virtual int run(int threadCount, MultiThreaded* job, ProgressCallback* progress, int reportProgress) = 0;
    // 0 normal, 1 below normal, 2 only when nobody else wants the processor. For work given from now on.
    virtual void setPriority(int level) = 0;
    // These return at once: 0, or -1 when there is no thread for the procedure, which then doesn't run.
    virtual int startProcedureIndexed(ThreadProcedure* procedure, void* data, int threadIndex) = 0;
    virtual int startProcedure(ThreadProcedure* procedure, void* data) = 0;
    // For threads made from now on; 0 is the system's usual size.
    virtual void setStackSize(int bytes) = 0;
    // The share that the calling thread works on; -1 on every thread that this manager didn't make.
    virtual int getCurrentThreadIndex() = 0;
};

// A new manager; the caller keeps and destroys it. Null when there is no memory for it.
ThreadManager* createThreadManager();

// TAVRO_NUM_THREADS, or else the number of processors. Read once.
int getNumThreads();
// A loop gains nothing from more threads than this, and a mistyped number mustn't cost the whole machine.
int mostUsefulThreads();

} // namespace TUtils
