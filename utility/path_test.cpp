#include "utility/path.h"

#include <gtest/gtest.h>

namespace TUtils {
namespace {

TEST(Path, Normalizes)
{
    const struct {
        const char* path;
        const char* normal;
        const char* parent;
    } cases[] = {
        {"C:/a//b/./c/../d/", "C:\\a\\b\\d", "C:\\a\\b"},
        {"C:\\..\\..\\a", "C:\\a", "C:"},
        {"//server/share/x", "\\\\server\\share\\x", "\\\\server\\share"},
        {"\\\\server\\share\\..\\..\\x", "\\\\server\\share\\x", "\\\\server\\share"},
        {"/opt\\a/../../b/", "/b", "/"},
        {"/", "/", nullptr},
        {"./a/b", "./a/b", "./a"},
        {"./../..\\a", "../../a", "../.."},
        {"a\\b/..", "a", nullptr},
        {"file.txt", "file.txt", nullptr},
        {"", "", nullptr},
    };
    for (const auto& row : cases) {
        EXPECT_STREQ(normalizeWinPath(row.path).c_str(), row.normal) << row.path;
        EXPECT_STREQ(getParentPath(row.path).c_str(), row.parent) << row.path;
    }
    EXPECT_STREQ(normalizeWinPath(nullptr).c_str(), "");
    EXPECT_STREQ(getFileName("C:\\a.b\\file").c_str(), "file");
    EXPECT_STREQ(getExtension("C:\\a.b\\file").c_str(), nullptr);
    EXPECT_STREQ(getExtension("/x.tar.gz").c_str(), "gz");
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

TEST(Path, AppendsWithinTheBuffer)
{
    const struct {
        const char* path;
        const char* part;
        const char* whole;
    } cases[] = {
        {"C:\\dir", "\\file", "C:\\dir\\file"},
        {"C:\\dir\\", "file", "C:\\dir\\file"},
        {"", "file", "file"},
        {"/opt", "file", "/opt/file"},
        {"/opt", "", "/opt"},
        {"/opt", "0123456789", "/opt/01234567"},
    };
    for (const auto& row : cases) {
        char buffer[14] = "";
        std::snprintf(buffer, sizeof buffer, "%s", row.path);
        appendPath(buffer, row.part, sizeof buffer);
        EXPECT_STREQ(buffer, row.whole);
    }
    char full[] = {'a', 'b'};
    appendPath(full, "c", 2);
    stripTrailingSlashes(full, 2);
    EXPECT_EQ(std::string_view(full, 2), "ab");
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
}

} // namespace
} // namespace TUtils
