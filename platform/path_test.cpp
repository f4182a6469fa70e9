#include "platform/environment.h"
#include "platform/file.h"
#include "platform/path.h"
#include "platform/replace_file.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(NativePath, TurnsForeignSeparatorsAndDrives)
{
    set_environment("ZANTOR_DRIVE_P", "/mnt/projects/");
    const struct {
        const char *path, *native;
    } cases[] = {
        {"", ""},
        {"shot/a.exr", "shot/a.exr"},
        {"shot\\v2\\a.exr", "shot/v2/a.exr"},
        {"\\\\server\\share\\a.exr", "//server/share/a.exr"},
        {"P:\\shot/a.exr", "/mnt/projects/shot/a.exr"},
        {"p:", "/mnt/projects"},
        {"X:\\shot\\a.exr", "/shot/a.exr"},
        {"X:/", "/"},
        {"a:b", "a:b"}, // an ordinary name
    };
    for (const auto& [path, native] : cases)
        EXPECT_EQ(native_path(path), native) << path;
}

TEST(NativePath, KeepsBackslashesThatBelongToNames)
{
    scratch_folder scratch;
    scratch.write("odd\\name.exr", "frame");
    file frame;
    EXPECT_EQ(frame.open(scratch / "odd\\name.exr", open_mode::read), 0);

    std::filesystem::create_directory(scratch / "odd\\folder");
    EXPECT_EQ(replace_file(scratch / "odd\\folder/new", "in it"), 0);
    EXPECT_EQ(scratch.read("odd\\folder/new"), "in it");
    std::filesystem::create_directory(scratch / "odd\\folder/deep");
    EXPECT_EQ(replace_file(scratch / "odd\\folder/deep\\new", "deeper"), 0);
    EXPECT_EQ(scratch.read("odd\\folder/deep/new"), "deeper");
}

TEST(AbsolutePath, FollowsThePathsOwnStyle)
{
    const std::string here = current_directory();
    const struct {
        std::string path, absolute;
    } cases[] = {
        {"a", here + "/a"},
        {"", here},
        {"a\\.\\b/../c", here + "/a/c"},
        {"/x//y/../../../z/", "/z"},
        {"C:/x\\..\\..\\y", "C:\\y"},
        {"//server/share/x/../../../y", "\\\\server\\share\\y"},
    };
    for (const auto& [path, absolute] : cases)
        EXPECT_EQ(absolute_path(path), absolute) << path;
}
