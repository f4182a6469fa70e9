#include "installer/system/file_modification.h"

#include <gtest/gtest.h>

TEST(FileModification, InsertsAndTakesBack)
{
    struct {
        const char *before, *after;
        bool complete;
    } const cases[] = {
        {"x\na\nb\nc\n", "x\na\nb\nnew 1\nnew 2\nc\nlast\n", true},
        {"a\r\na\r\nb\r\nc", "a\r\na\r\nb\r\nnew 1\r\nnew 2\r\nc\r\nlast", true},
        {"c\na\nb", "c\na\nb\nnew 1\nnew 2", false}, // the second anchor stands before the first
        {"a\nx\nb\n", "a\nx\nb\n", false},
        {"", "", false},
        {"\xef\xbb\xbf"
         "a\nb\nc",
         "\xef\xbb\xbf"
         "a\nb\nnew 1\nnew 2\nc\nlast",
         true},
    };
    std::vector<InsertionGroup> groups;
    ASSERT_TRUE(readInsertionGroups("2 lines\r\na\r\nb\r\n2\r\nnew 1\r\nnew 2\r\n1\nc\n1\nlast", groups));
    for (const auto& one : cases) {
        FileLineModifier file(one.before);
        EXPECT_EQ(file.applyInsertions(groups), one.complete) << one.before;
        EXPECT_EQ(file.text(), one.after);
        file.removeInsertions(groups);
        EXPECT_EQ(file.text(), one.before);
    }
    const std::string wide("\xff\xfe"
                           "a\0",
                           4);
    FileLineModifier other(wide);
    EXPECT_FALSE(other.applyInsertions({{{}, {"new"}}}));
    EXPECT_EQ(other.text(), wide);
    const std::vector<InsertionGroup> first = {{{"a"}, {"1"}}, {{"b"}, {"2"}}},
                                      second = {{{"a"}, {"3", "4"}}, {{"b"}, {"5"}}};
    FileLineModifier shared("a\nb");
    shared.applyInsertions(first);
    shared.applyInsertions(second);
    EXPECT_TRUE(shared.removeInsertions(first));
    EXPECT_EQ(shared.text(), "a\n3\n4\nb\n5");
    shared.removeInsertions(second);
    EXPECT_EQ(shared.text(), "a\nb");
    FileLineModifier edited("a\nb\nnew 1\nmine\nc\nlast\n");
    edited.removeInsertions(groups);
    EXPECT_EQ(edited.text(), "a\nb\nnew 1\nmine\nc\n");
}

TEST(FileModification, RefusesDamagedGroups)
{
    for (const char* source :
         {"", "\n", "2\na\n", "1\na\n", "1\na\n2\nb\n", "x\na\n1\nb\n", "1\na\n99999999999999999999\nb\n"}) {
        std::vector<InsertionGroup> groups;
        EXPECT_FALSE(readInsertionGroups(source, groups)) << source;
    }
}

TEST(FileModification, LeavesLinesOfOthersThatBeginAlike)
{
    const auto grouped = [](std::vector<std::string> lines) {
        return std::vector<InsertionGroup>{{{"anchor"}, std::move(lines)}};
    };
    const struct {
        std::string before;
        std::vector<std::string> ours;
        std::vector<InsertionGroup> others;
        std::string after;
    } cases[] = {
        {"anchor\na\nb\na\n", {"a"}, grouped({"a", "b"}), "anchor\na\nb\n"},
        {"anchor\na\na\nb\n", {"a"}, grouped({"a", "b"}), "anchor\na\nb\n"},
        {"anchor\nb\na\na\n", {"a"}, grouped({"b", "a"}), "anchor\nb\na\n"},
        {"anchor\na\na\n", {"a"}, grouped({"a"}), "anchor\na\n"},
        {"anchor\na\nb\nc\na\nb\na\n",
         {"a"},
         {{{}, {"a", "b", "c"}}, {{}, {"a", "b"}}},
         "anchor\na\nb\nc\na\nb\n"},
        {"anchor\na\nb\nc\na\nb\n", // of an installation that was cut off, only the log has the second one
         {"a", "b"},
         {{{}, {"a", "b", "c"}}, {{}, {"a"}}},
         "anchor\na\nb\nc\n"},
        {"anchor\na\nb\n", {"a"}, grouped({"a", "b"}), "anchor\na\nb\n"}, // somebody has deleted ours
        {"anchor\nb\nc\na\n", {"a", "b", "c"}, {}, "anchor\n"}, // an earlier installer has removed {"a"}
        {"anchor\nb\na\n", {"a", "b"}, grouped({"b", "a"}), "anchor\nb\na\n"},
    };
    for (const auto& one : cases) {
        FileLineModifier file(one.before);
        file.removeInsertions(grouped(one.ours), one.others);
        EXPECT_EQ(file.text(), one.after) << one.before;
    }
}
