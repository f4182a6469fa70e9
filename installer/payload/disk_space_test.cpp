#include "installer/payload/disk_space.h"

#include "tests/scratch_folder.h"

#include <gmock/gmock.h>
#include <map>

namespace {

constexpr int block = 4096; // files take whole ones

// Knows texts such as "[DIR]" and the conditions that are false.
class Variables : public TextExpander
{
  public:
    TUtils::CharString expandToString(const char* expression, bool) override { return texts[expression]; }
    int evaluateCondition(const char* condition) override { return condition == falseCondition ? 0 : 1; }

    std::map<std::string, std::string> texts;
    std::string falseCondition = "none";
};

class DiskSpaceTest : public testing::Test
{
  protected:
    void SetUp() override
    {
        for (const char* name : {"DIR", "DATA", "UNUSED"}) {
            evaluator_.addTrackedVariable(name);
            variables_.texts[std::string("[") + name + "]"] = scratch_ / name;
        }
        evaluator_.addFileSetCondition("");
        evaluator_.addFileSetCondition("[DEMO]==1");
        EXPECT_EQ(evaluator_.addFile("[DIR]/bin", 99 * block + 1, "", 0), 0);
        EXPECT_EQ(evaluator_.addFile("[DIR]/doc", 10 * block, "[DOC]==1", 0), 0);
        EXPECT_EQ(evaluator_.addFile("[DATA]", 1, "", 1), 0);
        for (const char* elsewhere : {"/opt/x", "[OTHER]/x", "[DIR", ""})
            EXPECT_EQ(evaluator_.addFile(elsewhere, 1000, "", 0), -1);
    }

    // "DIR 110\nDATA 1\n" in blocks, or the error.
    std::string evaluate(std::initializer_list<const char*> names)
    {
        TUtils::CharStringArray list;
        for (const char* name : names)
            list.append(name);
        std::vector<DiskSpaceGroup> rows;
        if (const auto error = evaluator_.evaluateDiskSpace(list, rows)) return error.newest()->message;
        std::string text;
        for (const DiskSpaceGroup& row : rows) {
            EXPECT_EQ(row.free > 0, !row.directory.view().starts_with("/proc"));
            text += std::string(row.directory.view()) + " " + std::to_string(row.required / block) + "\n";
        }
        return text;
    }

    scratch_folder scratch_;
    Variables variables_;
    DiskSpaceEvaluator evaluator_{variables_};
};

TEST_F(DiskSpaceTest, CountsWhatTheConditionsAllow)
{
    EXPECT_EQ(evaluate({"DIR"}), scratch_ / "DIR 110\n");
    variables_.falseCondition = "[DOC]==1";
    EXPECT_EQ(evaluate({"DIR"}), scratch_ / "DIR 100\n");
    EXPECT_EQ(evaluate({"DIR", "DATA"}), scratch_.path() + " 101\n");
    variables_.falseCondition = "[DEMO]==1";
    EXPECT_EQ(evaluate({"DATA"}), "");
    EXPECT_EQ(evaluate({"UNUSED", "DIR"}), scratch_.path() + " 110\n");
}

TEST_F(DiskSpaceTest, ChosenFoldersAndDisks)
{
    variables_.texts["[DIR]"] = "/no-such-folder//a/";
    EXPECT_EQ(evaluate({"DIR"}), "/no-such-folder/a 110\n");
    variables_.texts["[DATA]"] = "/proc/self"; // a disk of its own
    variables_.falseCondition = "none";
    EXPECT_EQ(evaluate({"DIR", "DATA"}), "/no-such-folder/a 110\n/proc/self 1\n");
    EXPECT_EQ(evaluate({"OTHER"}), "The destination variable \"OTHER\" is not from the tracked variables");
    variables_.texts["[DIR]"] = "no-such-folder/a";
    EXPECT_EQ(evaluate({"DIR"}),
              "Could not get free disk space from invalid directory name \"no-such-folder/a\"");
}

} // namespace
