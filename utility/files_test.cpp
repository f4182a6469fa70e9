#include "utility/files.h"

#include "tests/scratch_folder.h"
#include "utility/directory_list.h"

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>

namespace TUtils {
namespace {

namespace fs = std::filesystem;

TEST(Files, CreatesPathsWithAllTheirFolders)
{
    const scratch_folder scratch;
    EXPECT_FALSE(createPath((scratch / "a/b\\c/").c_str()));
    EXPECT_TRUE(isDirectory((scratch / "a/b/c").c_str()));
    EXPECT_FALSE(createPath((scratch / "a/b").c_str()));
    EXPECT_FALSE(createPath((scratch / std::string(200, 'x') + "/" + std::string(200, 'y')).c_str()));

    const std::string file = scratch.write("file");
    fs::create_symlink("nowhere", scratch / "link");
    const struct {
        std::string path;
        std::string text;
    } cases[] = {
        {file + "/b", "[createPathImpl] 183: " + file + "/ already exists, but is not a valid directory"},
        {scratch / "link",
         "[createPathImpl] 183: " + scratch / "link" + " already exists, but is not a valid directory"},
        {"/proc/a/b", "[createPathImpl] 2: /proc/a/ (2) The system cannot find the file specified."},
        {"C:\\" + std::string(257, 'x'), "[createPathImpl] -1: Path length exceeds MAX_PATH"},
        {"", "[createPathImpl] -1: Empty string argument"},
    };
    for (const auto& row : cases)
        EXPECT_EQ(createPath(row.path.c_str()).toString().view(), row.text);
}

TEST(Files, NamesNewFilesThatOnlyTheirUserReads)
{
    const scratch_folder scratch;
    const CharString first = randomName((scratch / "log").c_str(), ".txt");
    const CharString second = randomName((scratch / "log").c_str(), ".txt");
    EXPECT_NE(first.view(), second.view());
    EXPECT_EQ(first.length(), static_cast<int>((scratch / "log1234567.txt").size()));
    EXPECT_EQ(fs::status(first.c_str()).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_TRUE(randomName((scratch / "none/log").c_str(), nullptr).isNull());
    EXPECT_EQ(getTempPath()[std::strlen(getTempPath()) - 1], '/');
}

TEST(Files, ListsWhatMatches)
{
    const scratch_folder scratch;
    for (const char* name : {"a.txt", "B.TXT", "ab", "..c.txt"})
        scratch.write(name);
    fs::create_directory(scratch / "b");
    const struct {
        const char* pattern;
        std::vector<std::string> names;
    } cases[] = {
        {"*.txt", {"a.txt", "B.TXT", "..c.txt"}},
        {"?b", {"ab"}},
        {"*b*", {"B.TXT", "ab", "b"}},
        {"*.*", {"a.txt", "B.TXT", "ab", "..c.txt", "b"}},
    };
    for (const auto& row : cases) {
        const DirectoryList list((scratch / row.pattern).c_str());
        std::vector<std::string> names;
        for (int i = 0; i < list.count(); ++i)
            names.push_back(fs::path(list.item(i)).lexically_relative(scratch.path()));
        EXPECT_THAT(names, testing::UnorderedElementsAreArray(row.names)) << row.pattern;
    }
    DirectoryList list((scratch / "*").c_str());
    EXPECT_FALSE(list.list((scratch / "*.exr").c_str()));
    EXPECT_FALSE(list.list((scratch / "none/*").c_str()));
    EXPECT_EQ(list.count(), 5);
    EXPECT_EQ(list.item(5), nullptr);
}

TEST(Files, KnowTheProgram)
{
    char path[1000];
    EXPECT_TRUE(getModuleFileName(path, sizeof path));
    EXPECT_EQ(fs::path(path).filename(), "utility_test");
    EXPECT_TRUE(getModuleDirectory(path, sizeof path));
    EXPECT_TRUE(fileExists((std::string(path) + "utility_test").c_str()));
    EXPECT_FALSE(getModuleFileName(path, sizeof path, 999999999));
    EXPECT_STREQ(path, "");
    EXPECT_EQ(setEnvironmentVariable("", "x"), -1);
}

} // namespace
} // namespace TUtils
