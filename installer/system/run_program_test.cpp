#include "installer/system/program_words.h"
#include "installer/system/system_operations.h"
#include "installer/variables/variable_manager.h"
#include "platform/file.h"
#include "tests/scratch_folder.h"
#include "tests/text_log.h"

#include <gtest/gtest.h>

TEST(RunProgram, TellsHowItEnded)
{
    scratch_folder scratch;
    const std::string program = scratch.write("two words", "#!/bin/sh\necho \"$1|$2\"\nexit $3\n");
    std::filesystem::permissions(program, std::filesystem::perms(0755));
    const RunSettings settings;
    SystemOperations system(settings);
    const std::string quoted = '"' + program + '"';
    struct {
        const char *file, *arguments;
        int flags, code;
    } const cases[] = {
        {program.c_str(), "a b 0", runWait, 0},
        {program.c_str(), "a b 3", runWait, 3},
        {program.c_str(), "a b 3", runAsynchronous, 3},
        {program.c_str(), "a b 3", 0, 0},
        {program.c_str(), "a b 3", runWait | runVerbatim, 2}, // there is no program "two"
        {quoted.c_str(), "a b 3", runWait | runVerbatim, 3},
        {"/missing/program", nullptr, 0, 2},
        {"", nullptr, 0, -1},
    };
    for (const auto& one : cases)
        EXPECT_EQ(
            system.runProgram({.file = one.file, .arguments = one.arguments, .flags = one.flags}, nullptr)
                .getCode(),
            one.code)
            << one.file << one.flags;

    // A program that goes on for ever is ended.
    EXPECT_TRUE(system.runProgram(
        {.file = "sleep", .arguments = "600", .flags = runAsynchronous, .patience = 50}, nullptr));

    TUtils::CharString output;
    const std::string command = quoted + " \"x;$HOME `id`\" \"a\\\"b\" 7";
    EXPECT_FALSE(system.pipeProcess(command.c_str(), output, "/"));
    EXPECT_EQ(output.view(), "x;$HOME `id`|a\"b\n");
    EXPECT_EQ(system.pipeProcess("", output, nullptr).getCode(), -1);
}

TEST(RunProgram, GivesItsOwnEnvironmentAndStreams)
{
    scratch_folder scratch;
    const std::string path = scratch / "output";
    using Stream = PipeEntry::Stream;
    RunProgramParams params;
    params.environment = {{0, "X", "1"}, {EnvironmentEntry::keepCurrent, "PATH", {}}};
    params.pipes = {
        {Stream::input, true, "/missing/file"}, {Stream::output, true, path}, {Stream::error, true, path}};
    params.arguments = {"-c", "\"env | grep -v -e PWD -e _= | sort; echo $X >&2; readlink /proc/self/fd/0\""};
    TextLog log;
    const RunSettings settings = {.log = &log};
    SystemOperations system(settings);
    const auto error = system.runProgram({.file = "/bin/sh", .flags = runWait, .extended = &params}, nullptr);
    EXPECT_FALSE(error) << error.toString().c_str();
    EXPECT_EQ(scratch.read("output"), "PATH=" + std::string(getenv("PATH")) + "\nX=1\n1\n/dev/null\n");
    EXPECT_TRUE(log.has("Failed to open file pipe"));
}

TEST(RunProgram, ValuesInsideQuotesAddNoArguments)
{
    VariableManager variables;
    variables.init("HostInstallation", nullptr, nullptr).release();
    variables.setVariable("QUOTE", R"(a" -x ")", nullptr, textsAsGiven, nullptr);
    variables.setVariable("SLASH", R"(C:\a\)", nullptr, textsAsGiven, nullptr);
    variables.setVariable("TWO", "-a -b", nullptr, 0, nullptr);
    const struct {
        const char* line;
        std::vector<std::string> words;
    } cases[] = {
        {R"("[QUOTE]" z)", {R"(a" -x ")", "z"}},
        {R"("[SLASH]" "[SLASH][QUOTE]" z)", {R"(C:\a\)", R"(C:\a\a" -x ")", "z"}},
        {R"("\[QUOTE]" z)", {R"(\a" -x ")", "z"}},
        {R"(\"[QUOTE]\" z)", {R"("a -x ")", "z"}}, // its own quotes are text, so the value stands outside
        {R"([TWO] "[TWO]" [MISSING])", {"-a", "-b", "-a -b", "[MISSING]"}},
        {"", {}},
    };
    for (const auto& one : cases)
        EXPECT_EQ(splitArguments(expandArguments(variables, one.line)), one.words) << one.line;
}
