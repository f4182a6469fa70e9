#include "player/net/handover.h"

#include "platform/path.h"

#include <QCoreApplication>
#include <QThread>
#include <gtest/gtest.h>

#include <cerrno>
#include <thread>

namespace {

TEST(handover, words_survive_the_way)
{
    const struct {
        command_words words;
        std::string datagram;
    } cases[] = {
        {{"player", "--attach", "/a/b.png"}, "player --attach /a/b.png "},
        {{"player", "/my files/b.png", ""}, std::string("player\0/my files/b.png\0\0", 24)},
        {{"player"}, "player "},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(pack_command_line(c.words), c.datagram);
        EXPECT_EQ(unpack_command_line(c.datagram), c.words);
    }

    command_words words{"player", "--attach", "shot.0001.exr", "/b.png", "shm:/frame"};
    make_files_absolute(words);
    const command_words expected{"player", "--attach", platform::absolute_path("shot.0001.exr"), "/b.png",
                                 "shm:/frame"};
    EXPECT_EQ(words, expected);
}

TEST(handover, lines_wait_while_the_player_is_busy)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    constexpr std::uint16_t port = 40917;
    EXPECT_EQ(hand_over_command_line({"player"}, port), ECONNREFUSED);

    bool busy = true;
    std::vector<command_words> lines;
    const attached_cmds_handler receiver(
        port, [&](const command_words& words) { lines.push_back(words); }, [&] { return busy; }, nullptr);

    int error = -1;
    std::thread sender([&] { error = hand_over_command_line({"player", "--print=a b"}, port); });
    for (int i = 0; i < 100 && error != 0; ++i) {
        QCoreApplication::processEvents();
        QThread::msleep(10);
    }
    sender.join();
    EXPECT_EQ(error, 0);
    EXPECT_TRUE(lines.empty());

    busy = false;
    for (int i = 0; i < 100 && lines.empty(); ++i) {
        QCoreApplication::processEvents();
        QThread::msleep(10);
    }
    ASSERT_EQ(lines.size(), 1U);
    EXPECT_EQ(lines[0], (command_words{"player", "--print=a b"}));
}

} // namespace
