#include "platform/process.h"

#include "platform/environment.h"
#include "platform/system.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <thread>

using namespace platform;

namespace {

std::string read_all(file& source)
{
    std::string text;
    char buffer[4096];
    std::int64_t done;
    while (source.read(buffer, sizeof buffer, done) == 0 && done > 0)
        text.append(buffer, static_cast<std::size_t>(done));
    return text;
}

std::string output_of(const std::vector<std::string>& words, program_settings settings = {})
{
    settings.output = new_pipe;
    process program;
    EXPECT_EQ(program.start(words, settings), 0);
    const std::string text = read_all(program.output());
    EXPECT_EQ(program.wait(), 0);
    return text;
}

} // namespace

TEST(Process, TalksOverPipesAndTellsItsStatus)
{
    std::signal(SIGPIPE, SIG_IGN);
    process program;
    ASSERT_EQ(program.start({"sh", "-c", "cat; echo \"$1\" >&2; exit 3", "sh", "two words; $HOME"},
                            {.input = new_pipe, .output = new_pipe, .error_output = new_pipe}),
              0);
    EXPECT_EQ(program.wait(20), std::nullopt);
    // More than a pipe holds, so both sides must go on over partial results.
    const std::string sent(1 << 20, 'x');
    std::thread writer([&] {
        EXPECT_EQ(program.input().write(sent.data(), static_cast<std::int64_t>(sent.size())), 0);
        program.input().close();
    });
    EXPECT_EQ(read_all(program.output()), sent);
    writer.join();
    EXPECT_EQ(read_all(program.error_output()), "two words; $HOME\n");
    EXPECT_EQ(program.wait(), 3);
    EXPECT_EQ(program.wait(0), 3);

    process gone;
    ASSERT_EQ(gone.start({"true"}, {.input = new_pipe}), 0);
    gone.wait();
    EXPECT_EQ(gone.input().write("x", 1), EPIPE);
}

TEST(Process, StartsFreshWhateverThisOneHasChanged)
{
    scratch_folder scratch;
    std::signal(SIGPIPE, SIG_IGN);
    const int kept_open = dup(0); // as a library that forgets to mark its files
    EXPECT_EQ(output_of({"sh", "-c", "ls /proc/$$/fd"}), "0\n1\n2\n");
    close(kept_open);
    const std::string status = output_of({"cat", "/proc/self/status"});
    const std::size_t ignored = status.find("SigIgn:");
    EXPECT_EQ(std::stoull(status.substr(ignored + 7), nullptr, 16) & (1u << (SIGPIPE - 1)), 0u);

    override_environment("ZANTOR_TEST", "new");
    EXPECT_EQ(output_of({"sh", "-c", "echo $ZANTOR_TEST"}), "new\n");
    EXPECT_EQ(output_of({"env"}, {.folder = {}, .environment = {{"X=1"}}}), "X=1\n");
    EXPECT_EQ(output_of({"pwd"}, {.folder = scratch.path()}), scratch.path() + "\n");

    file target;
    ASSERT_EQ(target.open(scratch / "out", open_mode::write), 0);
    process program;
    ASSERT_EQ(program.start({"echo", "a"}, {.output = target.descriptor()}), 0);
    EXPECT_EQ(program.wait(), 0);
    EXPECT_EQ(scratch.read("out"), "a\n");
}

TEST(Process, FailsToStartWhatIsNoProgram)
{
    scratch_folder scratch;
    for (const auto& [words, error] : std::vector<std::pair<std::vector<std::string>, int>>{
             {{}, ENOENT},
             {{"no-such-program"}, ENOENT},
             {{scratch / "missing"}, ENOENT},
             {{scratch.write("text", "hello")}, EACCES},
         }) {
        process program;
        EXPECT_EQ(program.start(words), error);
        EXPECT_EQ(program.wait(), -1);
    }
}

TEST(Process, IsEndedWhileAnotherThreadWaits)
{
    process program;
    ASSERT_EQ(program.start({"sleep", "60"}), 0);
    std::thread other([&] {
        sleep_ms(20);
        program.end();
    });
    EXPECT_EQ(program.wait(), 128 + SIGKILL);
    other.join();
    program.end();
}

TEST(Process, DetachedProgramsGoOnAndLeaveNoZombie)
{
    scratch_folder scratch;
    ASSERT_EQ(start_detached({"sh", "-c", "echo $$ > id.new; mv id.new id; sleep 0.1; echo > done"},
                             scratch.path()),
              0);
    for (int i = 0; i < 500 && scratch.read("done").empty(); i++)
        sleep_ms(10);
    EXPECT_EQ(scratch.read("done"), "\n");
    const std::string entry = "/proc/" + std::to_string(std::stoi(scratch.read("id")));
    for (int i = 0; i < 500 && examine(entry); i++)
        sleep_ms(10);
    EXPECT_FALSE(examine(entry));
}
