#include "installer/payload/parallel_steps.h"

#include "utility/multi_threaded_for.h"

#include <algorithm>
#include <memory>
#include <vector>

using TUtils::ErrorCode;

namespace {

class Steps : public TUtils::MultiThreadedFor
{
  public:
    Steps(std::size_t count, std::function<ErrorCode(std::size_t)> step)
        : step_(std::move(step)), errors_(count)
    {
        grain = 1;
    }

    void body(int begin, int end, std::atomic<int>* stopFlag, int, int) override
    {
        for (auto i = static_cast<std::size_t>(begin); i < static_cast<std::size_t>(end); ++i) {
            errors_[i] = step_(i);
            if (errors_[i]) *stopFlag = 1;
        }
    }

    ErrorCode firstError() const
    {
        const auto found =
            std::find_if(errors_.begin(), errors_.end(), [](const auto& error) { return bool(error); });
        return found != errors_.end() ? *found : ErrorCode();
    }

  private:
    std::function<ErrorCode(std::size_t)> step_;
    std::vector<ErrorCode> errors_;
};

} // namespace

ErrorCode runParallelSteps(std::size_t count, std::function<ErrorCode(std::size_t)> step)
{
    Steps steps(count, std::move(step));
    // A manager of its own: this may run on a thread of the program's, where loops run in place.
    const std::unique_ptr<TUtils::ThreadManager> threads(count > 1 ? TUtils::createThreadManager() : nullptr);
    steps.run(threads.get(), static_cast<int>(count), 0, nullptr, 0);
    return steps.firstError();
}
