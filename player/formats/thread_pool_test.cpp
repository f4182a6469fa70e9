#include "player/base/parallel.h"

#include <memory>

#include <gtest/gtest.h>

// Formats are tested as the player runs them: loops over rows and tiles use its pool of threads.
namespace {

class thread_pool : public testing::Environment
{
    void SetUp() override
    {
        manager_.reset(TUtils::createThreadManager());
        global_thread_manager = manager_.get();
    }
    void TearDown() override
    {
        global_thread_manager = nullptr;
        manager_.reset();
    }

    std::unique_ptr<TUtils::ThreadManager> manager_;
};

[[maybe_unused]] const testing::Environment* const pool = testing::AddGlobalTestEnvironment(new thread_pool);

} // namespace
