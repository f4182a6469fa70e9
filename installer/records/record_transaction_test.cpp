#include "installer/records/record_transaction.h"

#include "installer/records/backup_file.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

TEST(RecordTransaction, EndsWhatWasCutOffAndNothingElse)
{
    scratch_folder scratch;
    const std::string log = scratch.write("log", "old"), gone = scratch.write("gone");
    scratch.write("log.next", "new");
    scratch.write("log.changes", "REPLACE\t" + log + "\nREMOVE\t" + gone + "\n");
    RecordTransaction::finish(log);
    EXPECT_EQ(scratch.read("log"), "new");
    EXPECT_FALSE(std::filesystem::exists(gone));

    // Whoever may write to the folder can give a backup, with a text of their own in it, the list's name.
    const std::string stays = scratch.write("stays"),
                      theirs = scratch.write("theirs", "\nREMOVE\t" + stays + "\n");
    BackupFile backup;
    ASSERT_FALSE(backup.openForWrite((log + ".changes").c_str()));
    ASSERT_FALSE(backup.addFile(theirs.c_str(), nullptr));
    ASSERT_FALSE(backup.close());
    RecordTransaction::finish(log);
    EXPECT_TRUE(std::filesystem::exists(stays));
}

} // namespace
