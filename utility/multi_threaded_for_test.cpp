/*
 * Stops a loop of a million indices from inside its body, with and without a manager, and expects
 * the stop code back.
 */
#include "utility/multi_threaded_for.h"

#include <gtest/gtest.h>

#include <memory>

namespace TUtils {
namespace {

struct StoppingLoop final : MultiThreadedFor {
    void body(int begin, int, std::atomic<int>* stop, int, int) override
    {
        ++bodies;
        if (begin == 10) *stop = 5;
    }
    std::atomic<int> bodies{0};
};

TEST(MultiThreadedFor, ABodyStopsTheLoop)
{
    const std::unique_ptr<ThreadManager> manager(createThreadManager());
    for (ThreadManager* const threads : {static_cast<ThreadManager*>(nullptr), manager.get()}) {
        StoppingLoop loop;
        // Ranges of one index make sure that some body begins at exactly 10.
        loop.grain = 1;
        EXPECT_EQ(loop.run(threads, 1000000, 3, nullptr, 1), 5);
        EXPECT_LT(loop.bodies, 1000000);
    }
}

} // namespace
} // namespace TUtils
