#include "player/base/thread.h"

#include <gtest/gtest.h>

#include <future>
#include <memory>

// Compositions on their way to a disk hold the answer to that themselves.
TEST(begin_aside, lets_go_of_work_that_holds_its_answer)
{
    struct errand {
        std::shared_future<int> answer;
    };
    auto sent = std::make_shared<errand>();
    const std::weak_ptr<errand> left = sent;
    sent->answer = lib::begin_aside([sent] { return 1; });
    EXPECT_EQ(sent->answer.get(), 1);
    while (lib::threads_aside > 0)
        std::this_thread::yield();
    sent.reset();
    EXPECT_TRUE(left.expired());
}
