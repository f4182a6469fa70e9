#pragma once

#include <atomic>
#include <chrono>
#include <exception>
#include <future>
#include <memory>
#include <stdexcept>
#include <system_error>
#include <thread>
#include <type_traits>
#include <utility>

namespace lib {

// Runs one callable on a thread of its own, which isn't joined. detach() comes before the object goes, or the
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

inline std::atomic<int> threads_aside = 0; // they use what the program's end destroys

// Begins work that a disk may keep waiting for ever; where there are too many threads already, it is done
// here. The caller may go on without the answer, so the work holds all that it needs.
template <class Work>
auto begin_aside(Work work)
{
    // No packaged_task: its future keeps the work, and whatever that holds, for as long as it lives itself.
    struct errand {
        Work work;
        std::promise<std::invoke_result_t<Work&>> answer{};

        void run()
        {
            try {
                answer.set_value(work());
            } catch (...) {
                answer.set_exception(std::current_exception());
            }
        }
    };
    auto sent = std::make_shared<errand>(std::move(work));
    auto coming = sent->answer.get_future();
    ++threads_aside;
    try {
        thread([sent]() mutable {
            sent->run();
            sent.reset();
            --threads_aside;
        }).detach();
    } catch (const std::exception&) {
        --threads_aside;
        sent->run();
    }
    return coming;
}

template <class Future>
bool is_there(const Future& coming, int ms)
{
    return coming.wait_for(std::chrono::milliseconds(ms)) == std::future_status::ready;
}

} // namespace lib
