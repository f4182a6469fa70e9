#pragma once

#include <chrono>
#include <future>
#include <memory>
#include <stdexcept>
#include <system_error>
#include <thread>
#include <type_traits>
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

// Begins work that a disk may keep waiting for ever; where there are too many threads already, it is done
// here. Nobody has to wait for the answer, so the work holds all that it needs.
template <class Work>
auto begin_aside(Work work)
{
    const auto task = std::make_shared<std::packaged_task<std::invoke_result_t<Work&>()>>(std::move(work));
    auto coming = task->get_future();
    try {
        thread([task] { (*task)(); }).detach();
    } catch (const std::exception&) {
        (*task)();
    }
    return coming;
}

template <class Future>
bool is_there(const Future& coming, int ms)
{
    return coming.wait_for(std::chrono::milliseconds(ms)) == std::future_status::ready;
}

} // namespace lib
