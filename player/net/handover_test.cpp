#include "player/net/handover.h"

#include "platform/path.h"
#include "player/commands/command_table.h"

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
}

TEST(handover, another_player_finds_the_same_files)
{
    register_commands({{"save_as=filename", "", [](const std::string&) { return true; }}});
    const std::string here = platform::absolute_path(".") + "/";
    const struct {
        command_words words, prepared;
    } cases[] = {
        {{"/b.png", "b.png", "shm:/frame", "--exit"}, {"/b.png", here + "b.png", "shm:/frame", "--exit"}},
        {{"--save_as=b.png", "--save_as=%{name}.png", "--title=b.png"},
         {"--save_as=" + here + "b.png", "--save_as=" + here + "%{name}.png", "--title=b.png"}},
        {{"--save_as=%{selected:path}.png", "--save_as=%HOME%/b.png"},
         {"--save_as=%{selected:path}.png", "--save_as=%HOME%/b.png"}},
        {{"s.1.png", "s.2.png", "s.3.png", "--range=1-3"}, {here + "s.1.png", "--range=1-3"}},
    };
    for (const auto& c : cases) {
        command_words words = c.words, expected = c.prepared;
        words.insert(words.begin(), "player");
        expected.insert(expected.begin(), "player");
        prepare_for_another_player(words);
        EXPECT_EQ(words, expected);
    }
}

TEST(handover, lines_wait_while_the_player_is_busy)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    constexpr std::uint16_t port = 40917;
    EXPECT_EQ(hand_over_command_line({"player"}, port), ECONNREFUSED);

    bool busy = true;
    std::vector<command_words> lines;
    const auto run = [&](const command_words& words) { lines.push_back(words); };
    const attached_cmds_handler receiver(
        port, run, [&] { return busy; }, nullptr);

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
