#pragma once

#include <stdexcept>
#include <system_error>
#include <thread>
#include <utility>

namespace lib {

// Runs one callable on a thread of its own that nobody joins. detach() comes before the object goes, or the
// program ends; so it does when an exception leaves the callable.
class thread
{
  public:
    template <class Callable>
    explicit thread(Callable callable)
    {
        try {
            thread_ = std::thread(std::move(callable));
        } catch (const std::system_error&) {
            throw std::runtime_error("_beginthreadex failed");
        }
    }

    bool joinable() const { return thread_.joinable(); }
    void detach() { thread_.detach(); }

  private:
    std::thread thread_;
};

} // namespace lib
