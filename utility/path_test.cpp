#include "utility/path.h"

#include <gtest/gtest.h>

namespace TUtils {
namespace {

TEST(Path, Normalizes)
{
    const struct {
        const char* path;
        const char* normal;
    } cases[] = {
        {"C:/a//b/./c/../d/", "C:\\a\\b\\d"},
        {"C:\\..\\..\\a", "C:\\a"},
        {"//server/share/x", "\\\\server\\share\\x"},
        {"\\\\server\\share\\..\\..\\x", "\\\\server\\share\\x"},
        {"/opt\\a/../../b/", "/b"},
        {"/", "/"},
        {"./a/b", "./a/b"},
        {"./../..\\a", "../../a"},
        {"a\\b/..", "a"},
        {"file.txt", "file.txt"},
        {"", ""},
    };
    for (const auto& row : cases) {
        EXPECT_STREQ(normalizeWinPath(row.path).c_str(), row.normal) << row.path;
    }
    EXPECT_STREQ(normalizeWinPath(nullptr).c_str(), "");
    EXPECT_STREQ(getFileName("C:\\a.b\\file").c_str(), "file");
}

TEST(Path, HasOneTextForAPlace)
{
    const std::pair<const char*, const char*> cases[] = {
        {"/srv//./ash/", "/srv/ash"},
        {"//srv/ash/.", "/srv/ash"},
        {"/srv/link/../ash", "/srv/link/../ash"},
        {"/", "/"},
        {"//", "/"},
        {"C:\\a\\", "C:\\a"},
        {"", ""},
    };
    for (const auto& [path, plain] : cases)
        EXPECT_EQ(plainPath(path), plain) << path;
}

TEST(Path, JoinsInTheStyleOfTheBase)
{
    const struct {
        const char* base;
        const char* relative;
        const char* joined;
    } cases[] = {
        {"C:\\a", "b\\..\\c", "C:\\a\\c"},
        {"C:\\a", "D:\\x", "D:\\x"},
        {"C:\\a", "./b/c", "C:\\a\\b\\c"},
        {"C:\\a", "\\b", "C:\\a\\b"},
        {"/opt/a", "b\\c", "/opt/a/b/c"},
        {"/opt/a", "/etc/x", "/etc/x"},
        {"/opt/a", "\\plugins", "/opt/a/plugins"},
        {"/opt/a", "../../../b", "/b"},
        {"", "b\\c", "b\\c"},
        {"/opt/a/", nullptr, "/opt/a"},
    };
    for (const auto& row : cases)
        EXPECT_STREQ(joinPaths(row.base, row.relative).c_str(), row.joined) << row.base;
}

TEST(Path, CleansInPlace)
{
    const struct {
        const char* path;
        const char* clean;
        int changes;
    } cases[] = {
        {"C:\\a b\\c", "C:\\a b\\c", 0},
        {" C:/a //b\t", "C:\\a\\b", 7},
        {"//server//x", "\\\\server\\x", 5},
        {"/opt \\a//b", "/opt/a/b", 3},
        {"/", "/", 0},
        {" ", "", 1},
    };
    for (const auto& row : cases) {
        CharString path = row.path;
        EXPECT_EQ(path.edit(cleanPath), row.changes) << row.path;
        EXPECT_STREQ(path.c_str(), row.clean);
    }
    char path[] = "\\\\a//b\\";
    removeDoubleSlashes(path);
    EXPECT_STREQ(path, "\\a/b\\");
    stripTrailingSlashes(path, sizeof path);
    EXPECT_STREQ(path, "\\a/b");
    char full[] = {'a', '/'}; // without a terminator
    stripTrailingSlashes(full, 2);
    EXPECT_EQ(full[1], '/');
}

} // namespace
} // namespace TUtils
