#include "installer/description/run_program_description.h"
#include "installer/engine/described_installer.h"
#include "installer/system/program_words.h"
#include "platform/file.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

TEST(RunProgram, TellsHowItEnded)
{
    scratch_folder scratch;
    const std::string program = scratch.write("two words", "#!/bin/sh\necho \"$1|$2\"\nexit $3\n");
    platform::make_executable(program);
    DescribedInstaller installer("");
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
            installer.runProgram({.file = one.file, .arguments = one.arguments, .flags = one.flags}, nullptr)
                .getCode(),
            one.code)
            << one.file << one.flags;

    TUtils::CharString output;
    const std::string command = quoted + " \"x;$HOME `id`\" \"a\\\"b\" 7";
    EXPECT_FALSE(installer.pipeProcess(command.c_str(), output, "/"));
    EXPECT_EQ(output.view(), "x;$HOME `id`|a\"b\n");
    EXPECT_EQ(installer.pipeProcess("", output, nullptr).getCode(), -1);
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
    DescribedInstaller installer("");
    const auto error =
        installer.runProgram({.file = "/bin/sh", .flags = runWait, .extended = &params}, nullptr);
    EXPECT_FALSE(error) << error.toString().c_str();
    EXPECT_EQ(scratch.read("output"), "PATH=" + std::string(getenv("PATH")) + "\nX=1\n1\n/dev/null\n");
    EXPECT_TRUE(installer.logged.has("Failed to open file pipe"));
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

TEST(RunProgram, ReadsDescriptions)
{
    const std::string text = R"(<RunProgramEx>
        <Argument Condition="1">a</Argument><Argument>ignored</Argument><FileName Condition="1">//bin//sh</FileName>
        <Argument Condition="1">b</Argument><Argument Condition="0">c</Argument>
        <Environment Name="A" Flags="append;prepend">x</Environment><Environment Name="[NONE]">x</Environment>
        <Environment Name="B" Flags="KeepCurrent"/><Environment Name="C"/>
        <Pipe Type="STDERR" Dest="void"/><Pipe Type="stdin">f</Pipe><Pipe Type="stdout" Dest="x"/><Pipe Type="x"/>
        <SystemErrorHandling Condition="1">xyz</SystemErrorHandling><Other Condition="1"/></RunProgramEx>)";
    PXML tree;
    PBufStream stream(const_cast<char*>(text.data()), static_cast<std::int64_t>(text.size()));
    ASSERT_FALSE(tree.ParseStreamStrict(stream, 127));
    VariableManager variables;
    variables.init("HostInstallation", nullptr, nullptr).release();
    TextLog log;
    RunProgramParams params;
    TUtils::CharString program;
    EXPECT_FALSE(readRunProgramEx({tree, 0, &log}, variables, &log, params, program));
    EXPECT_EQ(params.arguments.size(), 2u);
    ASSERT_EQ(params.environment.size(), 2u);
    EXPECT_EQ(params.environment[0].flags, EnvironmentEntry::append | EnvironmentEntry::prepend);
    ASSERT_EQ(params.pipes.size(), 2u);
    EXPECT_FALSE(params.pipes[0].toFile);
    EXPECT_EQ(params.pipes[1].path.view(), "f");
    for (const char* warning :
         {"Could not expand environment variable name: [NONE]", "Environment variable tag is missing a value",
          "Specified pipe destination is not supported: x", "Unknown pipe type x",
          "SystemErrorHandling data must be a number",
          "Unrecognized child tag in RunProgramEx encountered (Other)"})
        EXPECT_TRUE(log.has(warning)) << warning;
}
