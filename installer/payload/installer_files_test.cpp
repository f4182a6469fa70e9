#include "installer/payload/installer_files.h"

#include "tests/scratch_folder.h"
#include "utility/buffer_stream.h"

#include <gmock/gmock.h>

using namespace InstallerFileUtils;

namespace {

namespace fs = std::filesystem;

TEST(InstallerFiles, FilesOfAPatternGoInAllFoldersButNotBehindLinks)
{
    scratch_folder scratch;
    fs::create_directories(scratch / "a/logs.log/deep");
    fs::create_directories(scratch / "other");
    fs::create_directory_symlink(scratch / "other", scratch / "a/link");
    for (const char* name : {"other/x.log", "a/x.log", "a/X.LOG", "a/x.txt", "a/logs.log/deep/x.log"})
        scratch.write(name);
    const std::string folder = scratch / "a";
    EXPECT_EQ(removeFilesRecursive(folder.c_str(), "*.log", true), 3);
    EXPECT_TRUE(fs::exists(scratch / "other/x.log"));
    EXPECT_TRUE(fs::exists(scratch / "a/x.txt"));
    EXPECT_FALSE(fs::exists(scratch / "a/logs.log"));
    EXPECT_EQ(removeFilesRecursive(folder.c_str(), "*", true), 2) << "the text and the link";
    EXPECT_TRUE(fs::exists(scratch / "other/x.log"));
    EXPECT_EQ(removeFilesRecursive(folder.c_str(), "*", true), -1);
}

TEST(InstallerFiles, FindsWhatExistsAboveAPath)
{
    scratch_folder scratch;
    fs::create_directory(scratch / "x");
    EXPECT_EQ(TUtils::firstExistingParent((scratch / "x/no/no").c_str()).view(), scratch / "x");
    EXPECT_EQ(TUtils::firstExistingParent("/no-such-folder/a").view(), "/");
    EXPECT_TRUE(TUtils::firstExistingParent("no-such-folder/a").isNull());
}

TEST(InstallerFiles, Texts)
{
    for (const auto& [bytes, text] :
         {std::pair(1023LL, "1023 B"), std::pair(1536LL, "1.5 KB"), std::pair(3LL << 30, "3.0 GB")})
        EXPECT_EQ(formatByteSize(bytes).view(), text);

    for (const auto& [path, expected] : {std::pair("a.b/c.exe", "a.b/c"), std::pair("a.b/c", "a.b/c"),
                                         std::pair(".a", ".a"), std::pair("a/..b", "a/..b")}) {
        TUtils::CharString stripped = path;
        EXPECT_EQ(stripped.edit(TUtils::stripExtension), std::string_view(path) != expected) << path;
        EXPECT_EQ(stripped.view(), expected);
    }
}

TEST(InstallerFiles, ReadsWholeFilesAndNothingLess)
{
    scratch_folder scratch;
    FileBytes file;
    ASSERT_FALSE(readFileBuf(scratch.write("a", "text").c_str(), file));
    EXPECT_EQ(file.view(), "text");
    ASSERT_FALSE(readFileBuf(scratch.write("a").c_str(), file));
    EXPECT_EQ(file.size, 0);
    char bytes[] = "abc", buffer[5];
    PBufStream stream(bytes, 3);
    EXPECT_THAT(readStream(stream, 3, buffer).toString().c_str(),
                testing::HasSubstr("Data stream is not opened (0)!"));
    ASSERT_FALSE(stream.Open());
    EXPECT_TRUE(readStream(stream, 4, buffer));
}

} // namespace
