/*
 * Runs selection expressions against a composition of five layers and against an empty one. A
 * helper gathers the result and both outputs of the parser in one value, and tables pair the texts
 * with what is expected. Refused texts are only tested for being refused, as their outputs mean
 * nothing.
 */
#include "player/fields/layer_selection.h"

#include <gtest/gtest.h>

namespace {

using indices = std::vector<int>;

struct parsed {
    bool valid;
    indices layers;
    bool single;
};

parsed parse(const jiv::state& state, const std::string& text)
{
    // Starts from zeroes, so the flag has a value whatever the parser does.
    parsed result{};
    result.valid = parse_layer_selection(text, state, result.layers, result.single);
    return result;
}

TEST(LayerSelection, Expressions)
{
    jiv::state state;
    // The name "b" comes twice, at indices 1 and 3, to show that the first is found. Group 7 has
    // gaps: indices 1, 2 and 4.
    const struct {
        const char* name;
        int group;
    } layers[] = {{"a", 0}, {"b", 7}, {"c", 7}, {"b", 0}, {"e", 7}};
    for (int i = 0; i < 5; i++) {
        track_info& layer = state.tracks_.emplace_back();
        // The ids run from 11 to 15 and so differ from index and number: id(13) is index 2.
        layer.id = 11 + i;
        layer.name = layers[i].name;
        layer.group_id = layers[i].group;
    }
    state.set_selection({1, 3});

    const struct {
        const char* text;
        indices layers;
        // Rows that leave this out expect a set of layers, even where it holds one index, as
        // "-9..1" does.
        bool single = false;
    } valid[] = {
        {"2", {1}, true},           {"-1", {4}, true},
        {"9", {8}, true},           {"2..4", {1, 2, 3}},
        {"4..2", {3, 2, 1}},        {"1..-1", {0, 1, 2, 3, 4}},
        {"3..9", {2, 3, 4}},        {"-9..1", {0}},
        {"'b'", {1}, true},         {"'b'+2", {3}, true},
        {"'b'-1", {0}, true},       {"'a'..'c'", {0, 1, 2}},
        {"selection", {1, 3}},      {"-selection", {3, 1}},
        {"selection,1", {1, 3, 0}}, {"1,1", {0, 0}},
        {"id(13)", {2}, true},      {"id(99)", {}, true},
        {"group(7)", {1, 2, 4}},    {"1,-group(7)", {0, 4, 2, 1}},
        {"group(-3)", {}},          {"!2", {0, 2, 3, 4}},
        {"!selection", {0, 2, 4}},  {"1,2,2,3!2", {0, 2}},
        {"1..5!group(7)", {0, 3}},  {"1..-1!2,3", {0, 3, 4}},
        {"2!2", {}, true},
    };
    for (const auto& [text, expected, single] : valid) {
        const parsed result = parse(state, text);
        EXPECT_TRUE(result.valid) << text;
        EXPECT_EQ(result.layers, expected) << text;
        EXPECT_EQ(result.single, single) << text;
    }
    // Spaces aren't skipped, and 2147483648 is one more than a 32-bit int holds.
    for (const char* text : {"", "0", "-0", "x", "1, 2", "1,", "!", "1!", "'z'", "'b", "id(13", "2..",
                             "2147483648", "id(2147483648)", "1!2!3", "selections"})
        EXPECT_FALSE(parse(state, text).valid) << text;
}

TEST(LayerSelection, OfNoLayers)
{
    const jiv::state state;
    // Ranges and "!" are valid without layers and give nothing.
    for (const char* text : {"1..2", "!1", "selection"}) {
        const parsed result = parse(state, text);
        EXPECT_TRUE(result.valid) << text;
        EXPECT_EQ(result.layers, indices()) << text;
    }
}

} // namespace
