#include "player/base/command_messages.h"
#include "player/shell/command_line.h"
#include "player/shell/command_words.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(CommandWords, QuotesAndBackslashes)
{
    EXPECT_THAT(split_command_words(R"( a  "b c" d )"), ElementsAre("a", "b c", "d"));
    EXPECT_THAT(split_command_words(R"(a\\\"b)"), ElementsAre(R"(a\"b)"));
    EXPECT_THAT(split_command_words(R"(a\\"b c")"), ElementsAre(R"(a\b c)"));
    EXPECT_THAT(split_command_words(R"(C:\shots\a "D:\my shots" \)"),
                ElementsAre(R"(C:\shots\a)", R"(D:\my shots)", R"(\)"));
    EXPECT_THAT(split_command_words("\"\" x"), ElementsAre("", "x"));
    EXPECT_THAT(split_command_words("a \"b c"), ElementsAre("a", "b c"));
    EXPECT_THAT(split_command_words(" \t\r\n"), IsEmpty());
}

TEST(CommandWords, LinesAndComments)
{
    EXPECT_THAT(split_command_words(join_command_lines("// a note\r\n--a\r\n//\n//\tx\n //b\n//c\n\n--d")),
                ElementsAre("--a", "//b", "//c", "--d"));
    EXPECT_TRUE(is_command_text("\n --zplcmd\n--opacity=50"));
    EXPECT_FALSE(is_command_text("--zplcmds"));
}

TEST(CommandWords, EnvironmentVariables)
{
    const std::pair<const char*, const char*> cases[] = {
        {"%ZANTOR_T%/x%ZANTOR_T%", "shots/xshots"},
        {"%ZANTOR_NONE%/x", "%ZANTOR_NONE%/x"},
        {"100%%", "100%"},
        {"50% of %x", "50% of %x"},
        {"%a b%", "%a b%"},
        {"%ZANTOR_NONE%ZANTOR_T%", "%ZANTOR_NONE%ZANTOR_T%"},
    };
    setenv("ZANTOR_T", "shots", 1);
    for (const auto& [word, expanded] : cases)
        EXPECT_EQ(expand_environment_variables(word), expanded) << word;
}

TEST(CommandWords, PatternsOfAnotherViewer)
{
    const std::pair<const char*, const char*> cases[] = {
        {"/a#/x.#.exr", "/a#/x.####.exr"},
        {"x.@@@.exr", "x.###.exr"},
        {"x.##.exr", "x.##.exr"},
    };
    for (const auto& [path, pattern] : cases)
        EXPECT_EQ(convert_fcheck_pattern(path), pattern);
}

TEST(CommandWords, WindowsTellWhichFilesAreMissing)
{
    static std::string shown;
    command_message_hook = [](const std::string& line) { shown += line; };
    run_command_text("zantorplayer\n/none/a.png --opacity=50 --name=a --x=1 /none/b.png --begin=2");
    command_message_hook = nullptr;
    EXPECT_EQ(shown, "\"/none/a.png\": No such file or directory\n"
                     "\"--x=1\": Invalid option\n"
                     "\"/none/b.png\": No such file or directory\n");
}

} // namespace
