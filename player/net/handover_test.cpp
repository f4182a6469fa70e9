#include "player/net/handover.h"

#include "platform/path.h"
#include "player/commands/command_table.h"

#include <QCoreApplication>
#include <QThread>
#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>
#include <functional>
#include <memory>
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
        {{"--lookup_table=a.cube", "--2:lookup_table=a.cube", "--var:lookup_table=a.cube"},
         {"--lookup_table=" + here + "a.cube", "--2:lookup_table=" + here + "a.cube",
          "--var:lookup_table=a.cube"}},
        {{"--lookup_table=", "--2:lookup_table=default", "--lookup_table=%{1:lookup_table}"},
         {"--lookup_table=", "--2:lookup_table=default", "--lookup_table=%{1:lookup_table}"}},
        {{"s.1.png", "s.2.png", "s.3.png", "--range=1-3"}, {here + "s.1.png", "--range=1-3"}},
    };
    for (const auto& c : cases) {
        command_words words = c.words, expected = c.prepared;
        words.insert(words.begin(), "player");
        expected.insert(expected.begin(), here);
        prepare_for_another_player(words);
        EXPECT_EQ(words, expected);
        EXPECT_EQ(sender_folder(words), here);
    }
    EXPECT_EQ(sender_folder({"/usr/bin/player", "a.png"}), "");
}

class receiving : public testing::Test
{
  protected:
    // Sends a line while the event loop runs, as another program would.
    void send(const char* word)
    {
        std::atomic<int> error = -1;
        std::thread sender([&] { error = hand_over_command_line({"player", word}, port); });
        run_until([&] { return error == 0; });
        sender.join();
        EXPECT_EQ(error, 0);
    }
    static void run_until(const std::function<bool()>& done)
    {
        for (int i = 0; i < 100 && !done(); ++i) {
            QCoreApplication::processEvents();
            QThread::msleep(10);
        }
    }

    // Tests run side by side.
    const std::uint16_t port = static_cast<std::uint16_t>(20000 + QCoreApplication::applicationPid() % 10000);
    int argc = 0;
    const QCoreApplication application{argc, nullptr};
    std::vector<std::string> lines;
};

TEST_F(receiving, lines_wait_while_the_player_is_busy)
{
    EXPECT_EQ(hand_over_command_line({"player"}, port), ECONNREFUSED);
    bool busy = true;
    const auto run = [&](const command_words& words) { lines.push_back(words.at(1)); };
    const attached_cmds_handler receiver(
        port, run, [&] { return busy; }, nullptr);
    send("--print=a b");
    EXPECT_TRUE(lines.empty());
    busy = false;
    run_until([&] { return !lines.empty(); });
    EXPECT_EQ(lines, std::vector<std::string>{"--print=a b"});
}

TEST_F(receiving, a_command_may_have_an_event_loop_of_its_own)
{
    const auto run = [&](const command_words& words) {
        lines.push_back(words.at(1));
        if (lines.size() == 1) send("--second"); // while a dialog is open
    };
    const attached_cmds_handler receiver(
        port, run, [] { return false; }, nullptr);
    for (const char* const word : {"--first", "--third"}) {
        const std::size_t before = lines.size();
        send(word);
        run_until([&] { return lines.size() > before; });
    }
    EXPECT_EQ(lines, (std::vector<std::string>{"--first", "--second", "--third"}));
}

TEST(handover, another_player_listens_once_the_first_has_ended)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    const auto port = static_cast<std::uint16_t>(20000 + QCoreApplication::applicationPid() % 10000);
    const auto idle = [] { return false; };
    const auto ignore = [](const command_words&) {};
    auto first = std::make_unique<attached_cmds_handler>(port, ignore, idle, nullptr);
    bool heard = false;
    const attached_cmds_handler second(
        port, [&](const command_words&) { heard = true; }, idle, nullptr);
    first.reset();

    std::thread sender([port] {
        for (int i = 0; i < 100 && hand_over_command_line({"player"}, port) == ECONNREFUSED; ++i)
            QThread::msleep(50);
    });
    for (int i = 0; i < 500 && !heard; ++i) {
        QCoreApplication::processEvents();
        QThread::msleep(10);
    }
    sender.join();
    EXPECT_TRUE(heard);
}

} // namespace
