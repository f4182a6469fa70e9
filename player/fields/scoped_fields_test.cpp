/*
 * Tests fields addressed as scope:name, where the scope is a word such as global or a set of
 * layers such as 1..3!2. Each test starts from a new state with three layers named a, "b,c" and d.
 * Messages are gathered in one string through the command message hook, so a test can check the
 * result of a call and what it reported.
 */
#include "player/fields/scoped_fields.h"

#include "player/base/command_messages.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// The hook's lambda captures nothing, so it gathers the messages here. Lines are appended with
// their own line ends.
std::string heard;

class ScopedFields : public testing::Test
{
  protected:
    ScopedFields()
    {
        heard.clear();
        command_message_hook = [](const std::string& line) { heard += line; };
        state.tracks_.resize(3);
        // The comma in the second name shows how lists keep their items apart: that item is
        // written as {b,c}.
        for (const char* name : {"a", "b,c", "d"})
            state.layer_at(at++).name = name;
    }
    ~ScopedFields() override { command_message_hook = nullptr; }

    // A call that returns true without writing a text would show up as "?".
    std::string read(const char* name)
    {
        std::string text = "?";
        return field_text_by_scope(state, name, text) ? text : "no such field";
    }

    int at = 0;
    jiv::state state;
};

TEST_F(ScopedFields, Reading)
{
    // Indices count from 0 here but from 1 in scopes, so this selects d, which is layer 3.
    state.select_layer(2);
    // In 1..3!2 layer 2 is taken out of the range, which leaves a,d. In 'a'+2 the offset goes from
    // layer 1 to layer 3. An empty group is still a scope, so it reads as an empty text rather
    // than as no field.
    const std::pair<const char*, const char*> cases[] = {
        {"global:zoom", "100"},      {"selected:name", "d"},           {"2:name", "b,c"},
        {"2..3:name", "{b,c},d"},    {"1..3!2:name", "a,d"},           {"'a'+2:name", "d"},
        {"group(9):name", ""},       {"var:x", "no such field"},       {"env:ZANTOR_NONE", "no such field"},
        {"zoom", "no such field"},   {"global:name", "no such field"}, {"1:zoom", "no such field"},
        {"x:name", "no such field"},
    };
    for (const auto& [name, text] : cases)
        EXPECT_EQ(read(name), text) << name;
    EXPECT_EQ(heard, "");
}

TEST_F(ScopedFields, Setting)
{
    state.set_selection({0, 2});
    const char* cases[][3] = {
        {"global:zoom", "50", "50"},   {"var:shot", "A:12", "A:12"},
        {"env:ZANTOR_TEST", "x", "x"}, {"1,3:opacity", "10,20", "10,20"},
        {"1:opacity", "30", "30"},     {"selection:name", "{x,y},", "{x,y},{}"},
    };
    // The cases share one state and their order counts: 1:opacity replaces the 10 that 1,3:opacity
    // gave to layer 1, hence 30,0,20 below. The value "{x,y}," holds two items, the second empty,
    // and an empty item is shown as {}.
    for (const auto& [name, value, shown] : cases) {
        EXPECT_TRUE(set_field_by_scope(state, name, value)) << name;
        EXPECT_EQ(read(name), shown);
    }
    EXPECT_EQ(read("1..3:opacity"), "30,0,20");
    // A single layer that refuses its value gives false and no message.
    for (const char* name : {"zoom", "global:x", "1:opacity", "x:opacity", "1:frames"})
        EXPECT_FALSE(set_field_by_scope(state, name, "999")) << name;
    EXPECT_EQ(heard, "");
}

TEST_F(ScopedFields, LayersThatAreNotThereAreReported)
{
    EXPECT_EQ(read("selected:name"), "");
    EXPECT_EQ(read("id(0):name"), "");
    EXPECT_EQ(read("1,9:name"), "a,{}");
    // These give true although they fail, because the failure has been reported.
    for (const auto& [name, value] : {std::pair{"selected:opacity", "1"},
                                      {"id(0):opacity", "1"},
                                      {"9:opacity", "1"},
                                      {"-5:opacity", "1"},
                                      {"1,2:opacity", "10"},
                                      {"1,2:opacity", "10,200"}})
        EXPECT_TRUE(set_field_by_scope(state, name, value)) << name;
    // Reads are quoted in braces, as they'd stand in a text; settings are quoted as name=value.
    EXPECT_EQ(heard, "\"{selected:name}\": Field access requires a selected layer\n"
                     "\"{id(0):name}\": Empty layer set \"id(0)\"\n"
                     "\"{1,9:name}\": Invalid layer index 9\n"
                     "\"selected:opacity=1\": Option requires a selected layer\n"
                     "\"id(0):opacity=1\": Empty layer set \"id(0)\"\n"
                     "\"9:opacity=1\": Invalid layer index 9\n"
                     "\"-5:opacity=1\": Invalid layer index -5\n"
                     "\"1,2:opacity=10\": Numbers of layers (2) and values (1) do not match\n"
                     "\"1,2:opacity=10,200\": invalid suboption \"2:opacity=200\"\n");
    // Layer 1 has its 10, while layer 2, which refused 200, still reads 0.
    EXPECT_EQ(read("1..2:opacity"), "10,0");
}

TEST_F(ScopedFields, Lists)
{
    state.vars_["shot"] = "A12";
    EXPECT_EQ(list_field_scopes(state), (std::vector<std::string>{"global", "env", "var"}));
    // The scope "selected" is listed only while a layer is selected, and then it comes last.
    state.select_layer(0);
    EXPECT_EQ(list_field_scopes(state).back(), "selected");
    EXPECT_EQ(list_fields_in_scope(state, "var"), std::vector<std::string>{"shot"});
    EXPECT_EQ(std::ranges::count(list_fields_in_scope(state, "global"), "zoom"), 1);
    // Two layers have the same fields, yet each name is listed once.
    EXPECT_EQ(std::ranges::count(list_fields_in_scope(state, "1..2"), "opacity"), 1);
    EXPECT_TRUE(list_fields_in_scope(state, "x").empty());
}

} // namespace
