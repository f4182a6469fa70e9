#pragma once

#include <mutex>

namespace TUtils {

// A lock that its owner may enter again.
class CriticalSection
{
  public:
    void enter() { mutex_.lock(); }
    void leave() { mutex_.unlock(); }

  private:
    std::recursive_mutex mutex_;
};

// Enters a section and leaves it at the end of the scope.
class LockGuard
{
  public:
    explicit LockGuard(CriticalSection& section) : section_(section) { section_.enter(); }
    ~LockGuard() { section_.leave(); }
    LockGuard(const LockGuard&) = delete;
    LockGuard& operator=(const LockGuard&) = delete;

  private:
    CriticalSection& section_;
};

} // namespace TUtils
