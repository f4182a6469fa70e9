/*
 * Checks path functions against tables, then streams and directory listings against real files,
 * and last the environment. The `files` fixture builds a fresh folder for each of its tests, so
 * they can replace files without disturbing each other. Failed opens are told apart by their
 * message: io::file gives the text of the C library, io::llfile the name of the operation.
 */
#include "player/base/paths.h"

#include "platform/path.h"
#include "player/base/streams.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

TEST(paths, split)
{
    // In every row the last three texts joined give the path again, whichever separator it uses.
    const struct {
        std::string path, directory, stem, extension;
    } cases[] = {
        {"C:\\a\\b.txt", "C:\\a\\", "b", ".txt"},
        {"C:b.txt", "C:", "b", ".txt"},
        {"b.txt", "", "b", ".txt"},
        {"dir/", "dir/", "", ""},
        {"x/.hidden", "x/", ".hidden", ""},
        {"x/a.tar.gz", "x/", "a.tar", ".gz"},
        {"x/..", "x/", "..", ""},
        {"x\\a.", "x\\", "a", "."},
        {"x.y/a", "x.y/", "a", ""},
    };
    for (const auto& c : cases) {
        const auto parts = split_path_parts(c.path);
        EXPECT_EQ(parts.directory, c.directory) << c.path;
        EXPECT_EQ(parts.stem, c.stem) << c.path;
        EXPECT_EQ(parts.extension, c.extension) << c.path;
    }
}

TEST(paths, put_together)
{
    EXPECT_EQ(replace_extension("a/b.exr", ".cmd"), "a/b.cmd");
    EXPECT_EQ(replace_extension("a/b.exr", ""), "a/b");
    EXPECT_EQ(strip_trailing_separator("a/b\\"), "a/b");
    // The beginning of the folder chooses the separator: '/' after a leading slash, '\' after a
    // drive.
    EXPECT_EQ(join_path("/shots", "a.exr"), "/shots/a.exr");
    EXPECT_EQ(join_path("C:\\shots", "a.exr"), "C:\\shots\\a.exr");
    EXPECT_EQ(join_path("", "a.exr"), "a.exr");
}

TEST(paths, wildcards)
{
    // The last row holds a name that nearly fits in a huge number of ways. A matcher that tried
    // every star again would hardly come to an end.
    const struct {
        std::u16string name, pattern;
        bool match;
    } cases[] = {
        {u"Image.EXR", u"*.exr", true},
        {u"a", u"?", true},
        {u"", u"*", true},
        {u"", u"?", false},
        {u"ab", u"a", false},
        {u"a.b.exr", u"*.*", true},
        {u"shot_010_v2.exr", u"shot*_v?.exr*", true},
        {u"abcbd", u"a*bd", true},
        {std::u16string(5000, u'a'), u"*a*a*a*a*a*a*a*a*a*a*a*a*b", false}, // at once
    };
    for (const auto& c : cases)
        EXPECT_EQ(wildcard_match(c.name, c.pattern), c.match) << c.pattern.size();
}

// Gives each test a folder of its own.
struct files : testing::Test {
    // Named after the running test and set before the constructor's body, which fills it. The
    // slash at the end lets tests append names directly.
    const std::string folder =
        testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name() + "/";
    files()
    {
        // Clears what an interrupted run may have left, because the tests compare whole listings.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder + "sub");
        std::ofstream(folder + "four.txt") << "1234";
        // The byte E4 is a letter in Latin-1 but not valid UTF-8 here, so this name takes the
        // other way through list_directory().
        std::ofstream(folder + "Ger\xE4t.TXT") << "";
    }
    ~files() override { std::filesystem::remove_all(folder); }
};

TEST_F(files, list_and_examine)
{
    std::vector<std::string> names, folders;
    EXPECT_EQ(list_directory(folder, "*", nullptr, &folders), 0);
    EXPECT_THAT(folders, ElementsAre(".", "..", "sub"));
    EXPECT_EQ(list_directory(folder, "*.txt", &names, nullptr), 0);
    // ".TXT" fits "*.txt" because case doesn't matter, and the name comes back with its byte
    // unchanged.
    EXPECT_THAT(names, ElementsAre("four.txt", "Ger\xE4t.TXT"));
    EXPECT_EQ(list_directory(folder + "none", "*", &names, &folders), ENOENT);

    EXPECT_TRUE(is_directory(folder));
    EXPECT_TRUE(is_regular_file(folder + "four.txt"));
    EXPECT_FALSE(is_regular_file(folder));
    EXPECT_NE(file_mtime(folder + "four.txt"), 0);
    EXPECT_EQ(file_mtime(folder + "none"), 0);
}

TEST_F(files, read_to_the_end_and_skip_past_it)
{
    char bytes[10];
    const std::string path = folder + "four.txt";
    io::file file(path, "rbS");
    EXPECT_EQ(file.read(bytes, 10), 4);
    EXPECT_EQ(file.read(bytes, 10), 0);
    // A skip isn't held to the size of the file: with all 4 bytes read, skipping 100 still reports
    // 100.
    EXPECT_EQ(file.read(nullptr, 100), 100);

    io::llfile raw(path, false);
    // Three of the four bytes are skipped, so the next read finds just the '4' and ends at
    // position 4.
    EXPECT_EQ(raw.read(nullptr, 3), 3);
    EXPECT_EQ(raw.read(bytes, 10), 1);
    EXPECT_EQ(bytes[0], '4');
    EXPECT_EQ(raw.tell(), 4);
    try {
        // From position 4 this would lead to -1, before the start of the file, so the skip must
        // throw.
        raw.read(nullptr, -5);
        FAIL();
    } catch (const io::seek_error& e) {
        EXPECT_STREQ(e.message(), "SetFilePointer");
    }
}

// Gives the message of an io::open_error, or "opened" so that an unexpected success fails the
// comparison. Other exceptions pass through and fail the test.
template <class Open>
std::string open_failure(Open open)
{
    try {
        open();
    } catch (const io::open_error& e) {
        return e.message();
    }
    return "opened";
}

TEST_F(files, a_failed_open_says_why)
{
    EXPECT_EQ(open_failure([&] { io::file(folder + "none", "rb"); }), std::strerror(ENOENT));
    // A folder must be refused when it is opened, not at the first read.
    EXPECT_EQ(open_failure([&] { io::file(folder, "rb"); }), std::strerror(EISDIR));
    EXPECT_EQ(open_failure([&] { io::llfile(folder + "none", false); }), "CreateFile");
    EXPECT_EQ(open_failure([&] { io::llfile(folder, false); }), "CreateFile");
}

TEST_F(files, a_file_being_read_is_not_emptied_by_a_writer)
{
    io::llfile reader(folder + "four.txt", false);
    EXPECT_EQ(open_failure([&] { io::llfile(folder + "four.txt", true); }), "CreateFile");
    char bytes[4];
    // The reader is still open, and its four bytes show that the refused writer didn't empty the
    // file first.
    EXPECT_EQ(reader.read(bytes, 4), 4);
}

TEST_F(files, are_replaced_when_everything_is_written)
{
    const std::string path = folder + "four.txt";
    const auto text = [&] {
        std::string text;
        std::getline(std::ifstream(path), text);
        return text;
    };
    {
        // The block ends without commit(), so the old text must remain.
        io::file_replacement half(path);
        half.write("new", 3);
    }
    EXPECT_EQ(text(), "1234");
    io::file_replacement whole(path);
    whole.write("new", 3);
    whole.commit();
    EXPECT_EQ(text(), "new");
    std::vector<std::string> names;
    list_directory(folder, "*", &names, nullptr);
    // Just the two files of the fixture: the replacement leaves no helper file behind.
    EXPECT_EQ(names.size(), 2u);
}

TEST(files_on_a_full_disk, are_reported_at_the_latest_when_closed)
{
    io::file file("/dev/full", "wb");
    // The byte waits in the buffer of the C library, so this succeeds and the full disk shows only
    // in close().
    file.write("x", 1);
    EXPECT_THROW(file.close(), io::write_error);
    io::llfile raw("/dev/full", true);
    // Without a buffer the write itself meets the full disk.
    EXPECT_THROW(raw.write("x", 1), io::write_error);
    io::file_replacement replacement("/dev/full");
    // Either step may report it, so both stand in one expression.
    EXPECT_THROW((replacement.write("x", 1), replacement.commit()), io::write_error);
}

TEST(environment, set_read_and_remove)
{
    std::string value = "old";
    EXPECT_TRUE(set_env("PLAYER_TEST_VARIABLE", "\xC3\xA4"));
    EXPECT_TRUE(get_env("PLAYER_TEST_VARIABLE", value));
    EXPECT_EQ(value, "\xC3\xA4");
    EXPECT_THAT(list_env_names(), testing::Contains("PLAYER_TEST_VARIABLE"));
    EXPECT_TRUE(set_env("PLAYER_TEST_VARIABLE", ""));
    EXPECT_FALSE(get_env("PLAYER_TEST_VARIABLE", value));
    // The failed get_env() left the text from the earlier call in place.
    EXPECT_EQ(value, "\xC3\xA4");
}

} // namespace
