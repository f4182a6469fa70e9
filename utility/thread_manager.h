#pragma once

namespace TUtils {

class ProgressCallback;

// A job that several threads run at once, each through runWorker.
class MultiThreaded
{
  public:
    virtual ~MultiThreaded() = default;

    // One thread's share. Returns the stop code it saw last; `stopFlag` is not 0 once the job shall end.
    virtual int runWorker(int* stopFlag, int* processedCount, int threadIndex, int threadCount) = 0;
    virtual const char* getName() { return nullptr; }

    int progressBase = 0; // work done before this run, for the progress report
    int stopCode = 0;     // not 0 asks every worker to stop; it is the run's result
};

// Something long that runs on a thread of its own.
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

    virtual void terminateAll(bool killStragglers) = 0;
    // Runs the job on `threadCount` threads (0: the usual number) and waits for all of them. Returns the job's
    // stop code. An exception in a worker is thrown again here.
    virtual int run(int threadCount, MultiThreaded* job, ProgressCallback* progress, int reportProgress) = 0;
    virtual void setPriority(int level) = 0;
    virtual int startProcedureIndexed(ThreadProcedure* procedure, void* data, int threadIndex) = 0;
    virtual int startProcedure(ThreadProcedure* procedure, void* data) = 0;
    virtual void setStackSize(int bytes) = 0;
    // -1 on every thread that this manager didn't make.
    virtual int getCurrentThreadIndex() = 0;
};

// A new manager; the caller keeps and destroys it.
ThreadManager* createThreadManager();

// TAVRO_NUM_THREADS, or else the number of processors. Read once.
int getNumThreads();

} // namespace TUtils
