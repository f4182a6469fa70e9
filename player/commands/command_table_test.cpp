#include "player/commands/command_table.h"

#include "player/base/command_messages.h"
#include "player/commands/key_bindings.h"

#include <gmock/gmock.h>

#include <stdexcept>

namespace {

std::string done, heard;

bool note(const std::string& argument)
{
    done = argument;
    return argument != "no";
}

TEST(CommandTable, RunsByNameAndArgument)
{
    register_commands({
        {"test_zoom", "", &jiv::state::reset_zoom},
        {"test_both", "", [] { done = "plain"; }},
        {"test_both=text", "", note},
        {"test_throws", "", [] { throw std::runtime_error("broken"); }},
    });
    jiv::document().set_zoom(3);
    EXPECT_TRUE(execute_command("test_zoom"));
    EXPECT_EQ(jiv::document().zoom(), 1);
    EXPECT_TRUE(execute_command("test_both"));
    EXPECT_EQ(done, "plain");
    EXPECT_TRUE(execute_command("test_both=a=b"));
    EXPECT_EQ(done, "a=b");
    EXPECT_FALSE(execute_command("test_both=no"));
    EXPECT_FALSE(execute_command("test_zoom=1"));
    EXPECT_FALSE(execute_command("test_none"));

    command_message_hook = [](const std::string& line) { heard += line; };
    EXPECT_TRUE(execute_command("test_throws"));
    command_message_hook = nullptr;
    EXPECT_EQ(heard, "\"--test_throws\": broken\n");
}

TEST(CommandTable, ALaterFunctionTakesThePlaceOfTheFirst)
{
    register_commands({{"test_twice", "first", [] { done = "first"; }, [] { return false; }}});
    register_commands({{"test_twice", "second", [] { done = "second"; }}});
    EXPECT_TRUE(execute_command("test_twice"));
    EXPECT_EQ(done, "second");
    EXPECT_FALSE(command_is_enabled("test_twice"));
}

TEST(CommandTable, TestsForMenus)
{
    register_commands({
        {"test_menu", "", [] {}, [] { return false; }, &jiv::state::grid,
         [] { return std::u16string(u"Grid"); }},
        {"test_plain", "", [] {}},
        {"test_argument=x", "", note},
    });
    jiv::document().grid_ = true;
    EXPECT_TRUE(command_is_checkable("test_menu") && command_is_checked("test_menu"));
    EXPECT_FALSE(command_is_enabled("test_menu"));
    EXPECT_EQ(command_label("test_menu"), u"Grid");
    EXPECT_TRUE(command_is_enabled("test_plain"));
    EXPECT_FALSE(command_is_checkable("test_plain"));
    EXPECT_EQ(command_label("test_plain"), u"test_plain");
    EXPECT_FALSE(command_is_enabled("test_argument"));
}

TEST(KeyBindings, MenusShowTheLastKeyOfACommandAlone)
{
    bind_key('A', {"pause"});
    bind_key('C', {"pause"});
    bind_key('B', {"pause"});
    EXPECT_EQ(key_for_command("pause"), 'B');
    bind_key('B', {"next"});
    EXPECT_EQ(key_for_command("pause"), 'A');
    bind_key('A', {"pause", "next"});
    bind_key('C', {});
    EXPECT_EQ(key_for_command("pause"), 0);

    std::vector<std::string> words;
    EXPECT_TRUE(commands_for_key('A', words));
    EXPECT_THAT(words, testing::ElementsAre("pause", "next"));
    EXPECT_FALSE(commands_for_key('D', words));
    EXPECT_EQ(key_text(0x04000053), "Ctrl+S");
}

TEST(KeyBindings, ReadsKeysAsUsersWriteThem)
{
    const std::pair<const char*, int> cases[]{{"Ctrl+O", 0x0400004f},
                                              {"alt+ctrl+o", 0x0c00004f},
                                              {"ctrl+ctrl+o", 0x0400004f},
                                              {"~", 0x60},
                                              {"numpad5", 0x35},
                                              {"numpad-", 0x2d},
                                              {"enter", 0x01000005},
                                              {"return", 0x01000004},
                                              {"f24", 0x01000047},
                                              {"shift+\\", 0x0200005c},
                                              {"shift+", 0},
                                              {"ctrl++", 0},
                                              {"plus", 0},
                                              {"f25", 0},
                                              {"ctrl+oo", 0},
                                              {"", 0}};
    for (const auto& [text, key] : cases)
        EXPECT_EQ(parse_key_combination(text), key) << text;
    EXPECT_EQ(key_text(0x04000053), "Ctrl+S");
}

} // namespace
