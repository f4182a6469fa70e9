#include "utility/progress_callback.h"

#include "utility/critical_section.h"
#include "utility/string_builder.h"

#include <algorithm>
#include <set>

namespace TUtils {

namespace {

class DefaultProgressCallbackOnce final : public ProgressCallbackOnce
{
  public:
    explicit DefaultProgressCallbackOnce(ProgressCallback* owner) : owner_(owner) {}
    PluginBase* getOwner() const override { return owner_; }
    void release() override { delete this; }

    void resetOnce() override
    {
        const LockGuard guard(lock_);
        pairs_.clear();
    }
    bool forget(std::uint64_t a, std::uint64_t b) override
    {
        const LockGuard guard(lock_);
        return pairs_.erase({a, b}) > 0;
    }
    bool isNew(std::uint64_t a, std::uint64_t b) override
    {
        const LockGuard guard(lock_);
        return !pairs_.contains({a, b});
    }
    bool markOnce(std::uint64_t a, std::uint64_t b) override
    {
        const LockGuard guard(lock_);
        return pairs_.insert({a, b}).second;
    }

  private:
    ProgressCallback* owner_;
    CriticalSection lock_;
    std::set<std::pair<std::uint64_t, std::uint64_t>> pairs_;
};

} // namespace

int ProgressCallback::reset()
{
    counter_ = 0;
    if (!getInterface(ProgressCallbackOnce::id)) addInterface(new DefaultProgressCallbackOnce(this), 1);
    return 1;
}

int ProgressCallback::setCounter(int value)
{
    return counter_.exchange(std::max(value, 1));
}

int ProgressCallback::notifyListeners(int code)
{
    int answer = 0;
    for (ProgressListener* listener : listeners_)
        answer = listener->notify(code);
    return answer;
}

int ProgressCallback::addListener(ProgressListener* listener)
{
    if (hasListener(listener)) return 0;
    listeners_.append(listener);
    return 1;
}

int ProgressCallback::removeListener(ProgressListener* listener)
{
    ProgressListener** found = std::find(listeners_.begin(), listeners_.end(), listener);
    if (found == listeners_.end()) return 0;
    *found = listeners_.end()[-1];
    listeners_.resize(listeners_.length() - 1);
    return 1;
}

int ProgressCallback::hasListener(ProgressListener* listener)
{
    return std::find(listeners_.begin(), listeners_.end(), listener) != listeners_.end();
}

void ProgressCallback::print(int level, const char* format, std::va_list arguments)
{
    std::va_list again;
    va_copy(again, arguments);
    vprintMessage(level, format, arguments);
    auto* listener = static_cast<ProgressMessageListener*>(getInterface(ProgressMessageListener::id));
    if (listener && listener->isEnabled()) listener->message(level, format, again, 0);
    va_end(again);
}

#define PRINT_AT(level)                                                                                      \
    std::va_list arguments;                                                                                  \
    va_start(arguments, format);                                                                             \
    print(level, format, arguments);                                                                         \
    va_end(arguments)

void ProgressCallback::printMessage(int level, const char* format, ...)
{
    PRINT_AT(level);
}

void ProgressCallback::printAt39998(const char* format, ...)
{
    PRINT_AT(39998);
}

void ProgressCallback::printAt19998(const char* format, ...)
{
    PRINT_AT(19998);
}

void ProgressCallback::printAt9998(const char* format, ...)
{
    PRINT_AT(9998);
}

void ProgressCallback::printAt20000(const char* format, ...)
{
    PRINT_AT(20000);
}

#undef PRINT_AT

void ProgressCallback::printError(const ErrorCode& error)
{
    if (!error) printMessage(0, "%s", "No error");
    for (const ErrorRecord* record = error.newest(); record; record = record->cause.get()) {
        StringBuilder line;
        if (record != error.newest()) line.append("  ");
        if (record->location) line.appendFormat("[%s] ", record->location);
        line.appendInt(record->code);
        if (*record->message) line.append(": ").append(record->message);
        printMessage(0, "%s", line.c_str());
    }
}

} // namespace TUtils
