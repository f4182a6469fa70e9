#include "installer/records/backup_file.h"

#include "tests/scratch_folder.h"

#include <gmock/gmock.h>

using Outcome = BackupFile::Outcome;
using testing::ElementsAre;
using testing::Pair;

namespace {

// A file that an installation has replaced.
void replace(const scratch_folder& scratch, BackupFile& backup, const std::string& name,
             const std::string& content)
{
    const ContentSum sum = sumOf(content);
    ASSERT_FALSE(backup.addFile((scratch / name).c_str(), &sum));
    scratch.write(name, content);
}

TEST(BackupFile, HasTheFormOfEveryInstaller)
{
    scratch_folder scratch;
    const std::string path = scratch.write("a", "old");
    BackupFile backup;
    ASSERT_FALSE(backup.openForWrite((scratch / "backup").c_str()));
    replace(scratch, backup, "a", "abc");
    ASSERT_FALSE(backup.close());
    const std::string start = "Zantor Software installer backup file.\n" + std::string(1, '\0');
    const std::string name = std::string(1, static_cast<char>(path.size() + 1)) + '\0' + path + '\0';
    const std::string numbers = std::string("\3\0\0\0\0\0\0\0", 8) + std::string("\x63\0\0\0", 4);
    const std::string written = scratch.read("backup");
    EXPECT_EQ(written.substr(0, written.size() - 28),
              start + name + numbers + "old" + std::string("\1\0\0", 3));
    EXPECT_EQ(sumOfFile(scratch.write("four", "abcd").c_str())->number, 4U ^ 0x64636261U);
}

TEST(BackupFile, BringsBackWhatNobodyHasChangedSince)
{
    scratch_folder scratch;
    for (const char* name : {"same", "edited", "swapped", "gone", "twice"})
        scratch.write(name, "old");
    scratch.write("empty");
    BackupFile backup;
    ASSERT_FALSE(backup.openForWrite((scratch / "backup").c_str()));
    for (const char* name : {"same", "edited", "gone", "twice", "empty"})
        replace(scratch, backup, name, "new");
    replace(scratch, backup, "swapped", "a=1\nb=0\n");
    scratch.write("twice", "newer");
    ASSERT_FALSE(backup.changeInstalled(scratch / "twice", sumOf("newer")));
    ASSERT_FALSE(backup.close());

    scratch.write("edited", "mine");
    scratch.write("swapped", "b=0\na=1\n"); // the same sum of words
    std::filesystem::remove(scratch / "gone");
    ASSERT_EQ(backup.openForRead((scratch / "backup").c_str()), 0);
    EXPECT_EQ(backup.restore(nullptr, nullptr), 0);
    const std::pair<const char*, const char*> expected[] = {{"same", "old"},  {"edited", "mine"},
                                                            {"gone", "old"},  {"swapped", "b=0\na=1\n"},
                                                            {"twice", "old"}, {"empty", ""}};
    for (const auto& [name, content] : expected)
        EXPECT_EQ(scratch.read(name), content) << name;
    EXPECT_EQ(backup.outcomes().at(scratch / "edited"), Outcome::left);
}

TEST(BackupFile, CutAnywhereItHarmsNoFile)
{
    scratch_folder scratch;
    for (const char* name : {"a", "b"})
        scratch.write(name, "old");
    BackupFile backup;
    ASSERT_FALSE(backup.openForWrite((scratch / "backup").c_str()));
    for (const char* name : {"a", "b"})
        replace(scratch, backup, name, "new");
    ASSERT_FALSE(backup.close());
    const std::string whole = scratch.read("backup");
    const std::size_t end = whole.size() - 2 * 28; // what follows may be missing
    for (std::size_t size = 0; size < end; ++size) {
        scratch.write("backup", whole.substr(0, size));
        for (const char* name : {"a", "b"})
            scratch.write(name, "new");
        BackupFile cut;
        const bool damaged =
            cut.openForRead((scratch / "backup").c_str()) != 0 || cut.restore(nullptr, nullptr) != 0;
        EXPECT_TRUE(damaged) << size;
        for (const char* name : {"a", "b"})
            EXPECT_EQ(scratch.read(name), cut.outcomes().contains(scratch / name) ? "old" : "new") << size;
    }
}

// Each of them has replaced the other's file.
TEST(BackupFile, TwoThatWereCutOffTakeTurns)
{
    scratch_folder scratch;
    BackupFile first, second; // without an end
    const std::string paths[] = {scratch / "first", scratch / "second"};
    ASSERT_FALSE(first.openForWrite(paths[0].c_str()));
    ASSERT_FALSE(second.openForWrite(paths[1].c_str()));
    for (const char* name : {"a", "b"})
        scratch.write(name, "mine");
    replace(scratch, first, "a", "of the first");
    replace(scratch, second, "b", "of the second");
    replace(scratch, first, "b", "of the first");
    replace(scratch, second, "a", "of the second");
    ASSERT_FALSE(first.flush());
    ASSERT_FALSE(second.flush());
    for (const int one : {0, 1, 0}) {
        std::string failure;
        const auto waiting = BackupFile::findReplaced(paths[one], paths[1 - one], [](auto&) { return true; });
        EXPECT_TRUE(BackupFile::restoreParts(paths[one], nullptr, failure, waiting));
        if (waiting.empty()) platform::remove_file(paths[one]);
    }
    EXPECT_EQ(scratch.read("a") + scratch.read("b"), "minemine");
}

} // namespace
