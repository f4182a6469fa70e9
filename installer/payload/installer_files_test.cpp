#include "installer/payload/installer_files.h"

#include "tests/scratch_folder.h"
#include "utility/buffer_stream.h"

#include <gmock/gmock.h>

using namespace InstallerFileUtils;

namespace {

namespace fs = std::filesystem;

TEST(InstallerFiles, EmptyFoldersGoUpwards)
{
    scratch_folder scratch;
    fs::create_directories(scratch / "a/b/c");
    scratch.write("a/kept");
    EXPECT_EQ(removeEmptyDirectoryChain((scratch / "a/").c_str()), 0);
    EXPECT_EQ(removeEmptyDirectoryChain((scratch / "a/b/c//").c_str()), 2);
    EXPECT_TRUE(fs::exists(scratch / "a/kept"));
    EXPECT_EQ(removeEmptyDirectoryChain((scratch / ("a" + std::string(1600, '/'))).c_str()), 0);

    const fs::path top = "/zantor-test-" + std::to_string(getpid());
    std::error_code denied;
    if (!fs::create_directories(top / "a", denied)) GTEST_SKIP() << "only root can make folders below /";
    EXPECT_EQ(removeEmptyDirectoryChain((top / "a").c_str()), 1);
    EXPECT_EQ(removeEmptyDirectoryChain(top.c_str()), 0);
    EXPECT_TRUE(fs::remove(top));
}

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

TEST(InstallerFiles, CreatesFoldersUpToTheLastSeparator)
{
    scratch_folder scratch;
    int created = 0;
    EXPECT_EQ(TUtils::createDirectories((scratch / "x/y/file").c_str(), &created), 0);
    EXPECT_EQ(created, 2);
    EXPECT_FALSE(fs::exists(scratch / "x/y/file"));
    scratch.write("x/file");
    EXPECT_EQ(TUtils::createDirectories((scratch / "x/file/y/").c_str(), &created), -1);
    EXPECT_EQ(TUtils::firstExistingParent((scratch / "x/no/no").c_str()).view(), scratch / "x");
    EXPECT_EQ(TUtils::firstExistingParent("/no-such-folder/a").view(), "/");
    EXPECT_TRUE(TUtils::firstExistingParent("no-such-folder/a").isNull());
}

TEST(InstallerFiles, MovesFilesToOtherDisks)
{
    scratch_folder scratch;
    const std::string file = scratch.write("file", "text"),
                      there = "/dev/shm/zantor-test-" + std::to_string(getpid());
    fs::permissions(file, fs::perms::owner_read);
    EXPECT_EQ(TUtils::renameFile(file.c_str(), there.c_str()), 0);
    EXPECT_FALSE(fs::exists(file));
    EXPECT_EQ(fs::status(there).permissions(), fs::perms::owner_read);
    EXPECT_EQ(TUtils::renameFile(there.c_str(), file.c_str()), 0);
    EXPECT_EQ(scratch.read("file"), "text");
    EXPECT_EQ(TUtils::renameFile(there.c_str(), file.c_str()), -1);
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

    unsigned char bytes[3] = {0, 0, 7};
    EXPECT_EQ(TUtils::hexToBytes(bytes, 3, "0aFF"), 0);
    EXPECT_THAT(bytes, testing::ElementsAre(0x0a, 0xff, 7));
    EXPECT_EQ(TUtils::hexToBytes(bytes, 3, "abc"), -1);
    char digits[5];
    EXPECT_EQ(TUtils::bytesToHex(digits, 5, "\x0a\xff", 2), 0);
    EXPECT_STREQ(digits, "0aff");
    EXPECT_EQ(TUtils::bytesToHex(digits, 4, "\x0a\xff", 2), -1);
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
