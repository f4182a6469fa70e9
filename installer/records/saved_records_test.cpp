#include "installer/records/saved_records.h"

#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

TEST(SavedRecords, ComeBackAsTheyWereBeforeTheFirstChangeThatSucceeded)
{
    scratch_folder scratch;
    const std::string log = scratch.write("log", "old"), backup = scratch.write("backup", "old backup");
    SavedRecords records;
    ASSERT_TRUE(records.keep(log, backup)); // that change fails
    scratch.write("log", "another installer's");
    for (const char* text : {"first", "second"}) {
        ASSERT_TRUE(records.keep(log, backup));
        scratch.write("log", text);
        scratch.write("backup", text);
        records.noteChange(log);
    }
    ASSERT_TRUE(records.keep(log, backup)); // and so does this one
    records.takeRoom();
    EXPECT_TRUE(records.restore(nullptr));
    EXPECT_EQ(scratch.read("log"), "another installer's");
    EXPECT_EQ(scratch.read("backup"), "old backup");
}

} // namespace
