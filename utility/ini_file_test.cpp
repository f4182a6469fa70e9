/*
 * Runs the three INI functions on files in a scratch folder and compares the results byte for
 * byte. The larger tests walk a table: each row writes its own starting text, makes one call and
 * reads back the file or the buffer. Two tests combine calls, adding a key and removing it again,
 * or emptying a file section by section. The last one checks that refused edits leave the file as
 * it was.
 */
#include "utility/ini_file.h"

#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace TUtils {
namespace {

// The arguments of one writeIniValue call. Members that a row leaves out are null, so a row
// without `before` asks for no move.
struct edit {
    const char* section;
    const char* key;
    const char* value;
    const char* before;
};

TEST(IniFile, EditsLeaveAllOtherBytesAlone)
{
    // Two sections with a blank line between them. A new key in the first goes above that blank
    // line, and removing the section leaves the blank line behind.
    const std::string file = "[Main]\r\nA=1\r\n\r\n[Other]\r\nB=2\r\n";
    // Rows without a final line break must end without one afterwards, even when the last line
    // moves or goes. Where [a] occurs twice, the first takes the new key, and the exact "x" wins
    // over an earlier "x ".
    const struct {
        std::string old;
        edit change;
        std::string changed;
    } cases[] = {
        {file, {"main", "Path", "2"}, "[Main]\r\nA=1\r\nPath=2\r\n\r\n[Other]\r\nB=2\r\n"},
        {file, {"main", "A", "x=y"}, "[Main]\r\nA=x=y\r\n\r\n[Other]\r\nB=2\r\n"},
        {file, {"Other", "b", "3"}, "[Main]\r\nA=1\r\n\r\n[Other]\r\nB=2\r\nb=3\r\n"},
        {file, {"New", "C", "3"}, file + "[New]\r\nC=3\r\n"},
        {file, {"main", nullptr, nullptr}, "\r\n[Other]\r\nB=2\r\n"},
        {"[a]\nx=1\ny=2\nz=3", {"a", "z", "4", "y"}, "[a]\nx=1\nz=4\ny=2"},
        {"[a]\nx=1\ny=2", {"a", "x", "4", "none"}, "[a]\ny=2\nx=4"},
        {"[a]\nx=1\ny=2", {"a", "y", nullptr}, "[a]\nx=1"},
        {"[a]\n;x=1\n[A]\nx=2\n", {"A", "x", "3"}, "[a]\n;x=1\n[A]\nx=3\n"},
        {"[a]\n;x=1\nx=2\n", {"A", nullptr, nullptr}, ";x=1\n"},
        {"[a]\n[b]\n[a]\nx=1\n", {"a", "y", "2"}, "[a]\ny=2\n[b]\n[a]\nx=1\n"},
        {"[a]\n  home = /x\nhomes=1\n", {"a", "home", "/y"}, "[a]\n  home = /y\nhomes=1\n"},
        {"[a]\nx =1\nx=2\n", {"a", "x", "3"}, "[a]\nx =1\nx=3\n"},
        {"[a]\nx = 1\ny = 2\n", {"a", "y", nullptr}, "[a]\nx = 1\n"},
        {"[a]\nx = 1\n", {"a", "z", "2", "x"}, "[a]\nz=2\nx = 1\n"},
        {"", {"a", "x", "1"}, "[a]\nx=1\n"},
        {std::string(10000, 'x') + "\r\n[a]", {"a", "x", "1"}, std::string(10000, 'x') + "\r\n[a]\r\nx=1"},
    };
    const scratch_folder scratch;
    for (const auto& row : cases) {
        const std::string path = scratch.write("app.ini", row.old);
        const edit& to = row.change;
        EXPECT_TRUE(writeIniValue(path.c_str(), to.section, to.key, to.value, to.before));
        // The whole file is compared, so a changed line ending or blank anywhere else fails too.
        EXPECT_EQ(scratch.read("app.ini"), row.changed);
    }
}

// What an installation adds, its removal takes away.
TEST(IniFile, RemovingAKeyRestoresTheFile)
{
    const scratch_folder scratch;
    // Both sections exist in each text, since a section made by the write would stay behind when
    // its key goes. The texts cover CRLF, a missing final line break, blank lines at the end and a
    // UTF-8 byte order mark before the first header.
    for (const std::string file : {"[Main]\r\nA=1\r\n[Other]\r\nB=2\r\n", "[Main]\nA=1\n[Other]\nB=2",
                                   "[main]\n[Other]\n\n", "\xef\xbb\xbf[Main]\nA=1\n[Other]\n"}) {
        for (const char* section : {"main", "other"}) {
            const std::string path = scratch.write("app.ini", file);
            EXPECT_TRUE(writeIniValue(path.c_str(), section, "Path", "2"));
            for (const char* name : {"Main", "main"}) {
                char value[10];
                // Only one section receives the key. Reading it from [Main] therefore gives "2"
                // and its NUL, 2 bytes, or else 0 with an empty text, as there is no default.
                const int expected = std::string_view(section) == "main" ? 2 : 0;
                EXPECT_EQ(readIniValue(path.c_str(), name, "Path", nullptr, value, sizeof value), expected);
                EXPECT_STREQ(value, expected ? "2" : "");
            }
            EXPECT_TRUE(writeIniValue(path.c_str(), section, "Path", nullptr));
            EXPECT_EQ(scratch.read("app.ini"), file);
        }
    }
}

TEST(IniFile, EmptySectionsCanGo)
{
    const scratch_folder scratch;
    // [a] and [c] go. A comment below [B] or behind the header of [e] counts as content and keeps
    // the section, and the absent [d] still gives true.
    const std::string path = scratch.write("app.ini", "[a]\n[B]\n; note\n[e] ; note\n[c]");
    for (const char* section : {"A", "b", "c", "d", "e"})
        EXPECT_TRUE(removeEmptyIniSection(path.c_str(), section, true));
    EXPECT_EQ(scratch.read("app.ini"), "[B]\n; note\n[e] ; note");
    // Removing the only section leaves an empty file, which goes only when withFile is set.
    for (const bool withFile : {false, true}) {
        EXPECT_TRUE(removeEmptyIniSection(scratch.write("new.ini", "[a]\n").c_str(), "a", withFile));
        EXPECT_EQ(std::filesystem::exists(scratch / "new.ini"), !withFile);
    }
}

TEST(IniFile, ReadsValuesAndNames)
{
    const scratch_folder scratch;
    const std::string path =
        scratch.write("app.ini", "[Main]\r\nPath=a=b\r\nx=\r\n;c=1\r\n[Other]\r\nHome = /x y \r\n");
    // A section is found in any case, but "path" doesn't match "Path" and yields the default. An
    // empty value stores its NUL and counts 1, unlike the 0 for nothing found. Size 4 cuts "a=b"
    // to "a=", because one byte is kept for a further NUL.
    const struct {
        const char* section;
        const char* key;
        int size;
        // The lengths are given because a plain literal would end at its first NUL.
        std::string_view stored;
    } cases[] = {
        {"main", "Path", 50, {"a=b\0", 4}},
        {"Main", "path", 50, {"no\0", 3}},
        {"Main", "x", 50, {"\0", 1}},
        {"Main", "Path", 4, {"a=\0", 3}},
        {"Other", "Home", 50, {"/x y \0", 6}},
        {"main", nullptr, 50, {"Path\0x\0", 7}},
        {nullptr, nullptr, 50, {"Main\0Other\0", 11}},
        {nullptr, nullptr, 9, {"Main\0Ot\0", 8}},
        {"Main", "Path", 1, {}},
    };
    for (const auto& row : cases) {
        // The old text shows whether the call ended the buffer, even with size 1, where nothing is
        // stored.
        char out[50] = "old";
        const int stored = readIniValue(path.c_str(), row.section, row.key, "no", out, row.size);
        EXPECT_EQ(std::string_view(out, static_cast<std::size_t>(stored)), row.stored);
        EXPECT_EQ(out[stored], '\0');
    }
    char out[5];
    // A file that can't be read gives 0, not the default.
    EXPECT_EQ(readIniValue((scratch / "none").c_str(), "a", "b", "no", out, 5), 0);
}

TEST(IniFile, RefusesWhatWouldLoseSomething)
{
    const scratch_folder scratch;
    const std::string path = scratch.write("app.ini", "[a]\nx=1\n");
    // The line break would turn the rest of the value into a section header.
    EXPECT_FALSE(writeIniValue(path.c_str(), "a", "x", "1\n[b]"));
    EXPECT_FALSE(writeIniValue(path.c_str(), "a]\r", "x", "1"));
    // Read back, these would be the key "x" with another value, a comment and a section header.
    for (const char* name : {"x=y", ";x", "[x]"})
        EXPECT_FALSE(writeIniValue(path.c_str(), "a", name, "1")) << name;
    EXPECT_FALSE(writeIniValue(path.c_str(), "a]b", "x", "1"));
    // A folder can't be written as a file, and a missing parent folder isn't created.
    EXPECT_FALSE(writeIniValue(scratch.path().c_str(), "a", "x", "1"));
    EXPECT_FALSE(writeIniValue((scratch / "none/app.ini").c_str(), "a", "x", "1"));
    EXPECT_EQ(scratch.read("app.ini"), "[a]\nx=1\n");

    // UTF-16 text with its byte order mark. The length is needed because of the NULs inside.
    const std::string wide("\xFF\xFE[\0a\0]\0\n\0", 10);
    EXPECT_FALSE(writeIniValue(scratch.write("wide.ini", wide).c_str(), "a", "x", "1"));
    EXPECT_EQ(scratch.read("wide.ini"), wide);
}

} // namespace
} // namespace TUtils
