#pragma once

#include "utility/error_code.h"
#include "utility/grow_array.h"
#include "utility/plugin_base.h"

#include <atomic>
#include <cstdarg>
#include <cstdint>

namespace TUtils {

class ProgressListener
{
  public:
    virtual ~ProgressListener() = default;
    virtual int notify(int code) = 0;
};

// How a long operation tells of its progress and learns that it should stop.
//
// Loaded libraries call these operations by their place, which PluginBase's five begin: the order is fixed,
// and the nameless ones hold the places of operations that nobody here calls.
class ProgressCallback : public PluginBase
{
  public:
    virtual int reset(); // 6: the counter, and makes sure that there is a ProgressCallbackOnce
    virtual int reserved7() { return 0; }
    // Gives the old value. 0 and less count as 1.
    virtual int setCounter(int value);
    virtual int getCounter() { return counter_; }
    virtual void addToCounter(int difference) { counter_ += difference; }
    virtual void setProgress(int done) = 0; // 11
    virtual int getProgress() = 0;
    virtual void setTotal(int total) = 0;
    virtual void setTitle(const char* text) = 0;
    // Not 0 asks for an end; it becomes the operation's result.
    virtual int checkAbort() = 0; // 15
    virtual int reserved16() { return 0; }
    virtual int notifyListeners(int code); // gives the last one's answer
    virtual int addListener(ProgressListener* listener);
    virtual int removeListener(ProgressListener* listener);
    virtual int hasListener(ProgressListener* listener); // 20
    // True when the calling thread has a window whose messages must go on while it waits.
    virtual int hasMessageLoop() = 0;
    virtual void processMessages() = 0;
    virtual void setAbort(int code) = 0; // what checkAbort() answers from now on
    virtual int reserved24() { return 0; }
    [[gnu::format(printf, 3, 4)]] virtual void printMessage(int level, const char* format, ...); // 25
    virtual int reserved26() { return 0; }
    virtual int reserved27() { return 0; }
    virtual void onRunBegin() = 0;
    virtual void onRunEnd() = 0;
    virtual int reserved30() { return 0; } // 30
    virtual int reserved31() { return 0; }
    virtual void taskStarted() {}
    virtual void taskDone() {}
    virtual void reserved34() {}
    virtual void reserved35() {} // 35
    [[gnu::format(printf, 2, 3)]] virtual void printAt39998(const char* format, ...);
    [[gnu::format(printf, 2, 3)]] virtual void printAt19998(const char* format, ...);
    virtual void printError(const ErrorCode& error); // a message for each record
    [[gnu::format(printf, 2, 3)]] virtual void printAt9998(const char* format, ...);
    [[gnu::format(printf, 2, 3)]] virtual void printAt20000(const char* format, ...); // 40
    virtual void reserved41() {}
    // Every message ends up here.
    virtual void vprintMessage(int level, const char* format, std::va_list arguments) = 0;

  private:
    void print(int level, const char* format, std::va_list arguments);

    std::atomic<std::int32_t> counter_{0};
    GrowArray<ProgressListener*> listeners_;
};

// Lets callers tell of an event, which two numbers stand for, only once. Any thread may ask.
class ProgressCallbackOnce : public PluginInterface
{
  public:
    static constexpr std::uint64_t id = 137976950804;

    std::uint64_t getId() const override { return id; }
    const char* getName() const override { return "EXT_PROGRESS_CALLBACK_ONCE"; }
    virtual void resetOnce() = 0;
    virtual bool forget(std::uint64_t a, std::uint64_t b) = 0; // true when it was known
    virtual bool isNew(std::uint64_t a, std::uint64_t b) = 0;
    virtual bool markOnce(std::uint64_t a, std::uint64_t b) = 0; // true the first time
};

// Hears every message of printMessage(), too.
class ProgressMessageListener : public PluginInterface
{
  public:
    static constexpr std::uint64_t id = 2021051201;

    std::uint64_t getId() const override { return id; }
    virtual bool isEnabled() const = 0;
    virtual void message(int level, const char* format, std::va_list arguments, int) = 0;
};

} // namespace TUtils
