#include "installer/description/run_program_description.h"

#include "installer/system/program_words.h"
#include "installer/variables/variable_manager.h"
#include "tests/text_log.h"
#include "utility/buffer_stream.h"

#include <gtest/gtest.h>

TEST(RunProgram, ReadsDescriptions)
{
    const std::string text = R"(<RunProgramEx>
        <Argument Condition="1">a</Argument><Argument>ignored</Argument><FileName Condition="1">//bin//sh</FileName>
        <Argument Condition="1">b c\</Argument><Argument Condition="0">c</Argument>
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
    ASSERT_EQ(params.arguments.size(), 2u);
    EXPECT_EQ(splitArguments(params.arguments[1].view()), std::vector<std::string>{"b c\\"});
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
