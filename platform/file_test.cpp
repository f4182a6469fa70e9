#include "platform/directory.h"
#include "platform/file.h"
#include "platform/file_access.h"
#include "platform/file_series.h"
#include "platform/own_file.h"
#include "platform/path.h"
#include "platform/replace_file.h"
#include "platform/unfinished_file.h"
#include "tests/scratch_folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstddef>
#include <functional>
#include <thread>

namespace fs = std::filesystem;
using namespace platform;

namespace {

// Names in the folder, without "." and "..".
std::vector<std::string> names_in(const std::string& folder)
{
    std::vector<directory_entry> entries;
    EXPECT_EQ(list_directory(folder, entries), 0);
    std::vector<std::string> names;
    for (const auto& entry : entries)
        if (entry.name != "." && entry.name != "..") names.push_back(entry.name);
    return names;
}

// For this thread, as on a disk where each file has a name from the start.
bool refuse_unnamed_files()
{
    sock_filter filter[] = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
                            BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 0, 3),
                            BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[2])),
                            BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, O_TMPFILE & ~O_DIRECTORY, 0, 1),
                            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EOPNOTSUPP),
                            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
    const sock_fprog program = {std::size(filter), filter};
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
           prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

} // namespace

TEST(File, OpensAsAskedFor)
{
    scratch_folder scratch;
    file opened;
    EXPECT_EQ(opened.open(scratch / "missing", open_mode::read), ENOENT);
    EXPECT_EQ(opened.open(scratch.path(), open_mode::read), EISDIR) << "a folder has no bytes to read";

    const std::string path = scratch.write("a", "12345");
    EXPECT_EQ(opened.open(path, open_mode::create), EEXIST);
    ASSERT_EQ(mkfifo((scratch / "pipe").c_str(), 0600), 0);
    EXPECT_EQ(opened.open_ordinary(scratch / "pipe", open_mode::read), EINVAL) << "without waiting";
    ASSERT_EQ(opened.open(path, open_mode::append), 0);
    EXPECT_EQ(opened.write("6", 1), 0);
    ASSERT_EQ(opened.open(path, open_mode::read_write), 0);
    EXPECT_EQ(opened.write_at(1, "xx", 2), 0);
    EXPECT_EQ(scratch.read("a"), "1xx456");

    char buffer[8] = {};
    std::int64_t done = -1, position = -1;
    EXPECT_EQ(opened.read_at(4, buffer, 8, done), 0);
    EXPECT_EQ(std::string(buffer), "56");
    EXPECT_EQ(done, 2) << "short only at the end";
    EXPECT_EQ(opened.seek(-1, file::from::end, position), 0);
    EXPECT_EQ(position, 5);
    EXPECT_EQ(opened.seek(-1, file::from::begin, position), EINVAL);

    ASSERT_EQ(opened.open(path, open_mode::write), 0);
    EXPECT_EQ(opened.close(), 0);
    EXPECT_EQ(scratch.read("a"), "");
}

TEST(File, ReadsPastTheCache)
{
    scratch_folder scratch;
    const std::string contents(1 << 20, 'x');
    const std::string path = scratch.write("a", contents);
    file opened;
    ASSERT_EQ(opened.open(path, open_mode::read_write), 0);
    alignas(4096) static char buffer[1 << 20];
    const auto read = [&](std::int64_t offset) {
        std::fill(std::begin(buffer), std::end(buffer), 0);
        return opened.read_uncached(offset, buffer, sizeof buffer);
    };
    EXPECT_FALSE(read(0)) << "it has just been written";
    ASSERT_EQ(opened.sync(), 0);
    posix_fadvise(opened.descriptor(), 0, 0, POSIX_FADV_DONTNEED);
    // Not every file system can do it.
    if (read(0)) {
        EXPECT_EQ(std::string_view(buffer, sizeof buffer), contents);
    }
    EXPECT_FALSE(read(4096)) << "the file ends early";
    std::int64_t done;
    EXPECT_EQ(opened.read_at(1, buffer, 7, done), 0) << "ordinary reads go on as before";
    EXPECT_EQ(done, 7);
}

TEST(File, KnowsTheSameFileByTwoNames)
{
    scratch_folder scratch;
    scratch.write("a", "abc");
    fs::create_hard_link(scratch / "a", scratch / "b");
    scratch.write("c", "abc");
    EXPECT_EQ(examine(scratch / "a")->identity, examine(scratch / "b")->identity);
    EXPECT_NE(examine(scratch / "a")->identity, examine(scratch / "c")->identity);
    EXPECT_EQ(examine(scratch / "a")->size, 3);
    EXPECT_TRUE(examine(scratch.path())->directory);
    EXPECT_FALSE(examine(scratch / "missing"));
}

TEST(File, LocksKeepOthersOut)
{
    scratch_folder scratch;
    file first, second;
    ASSERT_EQ(first.open(scratch / "lock", open_mode::read_write), 0);
    ASSERT_EQ(second.open(scratch / "lock", open_mode::read_write), 0);
    EXPECT_TRUE(first.try_lock(true));
    EXPECT_FALSE(second.try_lock(false));
    first.close();
    EXPECT_TRUE(second.try_lock(true));
}

TEST(Folders, AreMadeWithAllTheirLevels)
{
    scratch_folder scratch;
    EXPECT_EQ(make_directories(scratch / "a/b//c/"), 0);
    EXPECT_EQ(make_directories(scratch / "a/b/c"), 0);
    EXPECT_EQ(make_directory(scratch / "a"), EEXIST);
    scratch.write("file");
    EXPECT_EQ(make_directories(scratch / "file/b"), ENOTDIR);
    EXPECT_EQ(remove_directory(scratch / "a"), ENOTEMPTY);
}

TEST(Folders, AreListedWithoutRegardToCase)
{
    scratch_folder scratch;
    for (const char* name : {"b.png", "A.png", "a.png", "C.png", "a", "_x", "B2"})
        scratch.write(name);
    EXPECT_EQ(names_in(scratch.path()),
              (std::vector<std::string>{"a", "A.png", "a.png", "b.png", "B2", "C.png", "_x"}));

    fs::create_directory(scratch / "folder");
    fs::create_symlink("folder", scratch / "link");
    fs::create_symlink("nowhere", scratch / "lost");
    std::vector<directory_entry> entries;
    ASSERT_EQ(list_directory(scratch.path(), entries), 0);
    for (const auto& [name, directory] : entries)
        EXPECT_EQ(directory, name == "." || name == ".." || name == "folder" || name == "link") << name;

    EXPECT_EQ(list_directory(scratch / "missing", entries), ENOENT);
    EXPECT_TRUE(entries.empty());
}

TEST(ReplaceFile, ReplacesWholeAndKeepsModeAndLinks)
{
    scratch_folder scratch;
    scratch.write("real.txt", "old");
    fs::permissions(scratch / "real.txt", fs::perms(0640));
    fs::create_symlink("real.txt", scratch / "link.txt");

    EXPECT_EQ(replace_file(scratch / "link.txt", "new"), 0);
    EXPECT_EQ(scratch.read("real.txt"), "new");
    EXPECT_TRUE(fs::is_symlink(scratch / "link.txt"));
    EXPECT_EQ(fs::status(scratch / "real.txt").permissions(), fs::perms(0640));

    EXPECT_EQ(replace_file(scratch / "fresh", "first"), 0);
    EXPECT_EQ(names_in(scratch.path()), (std::vector<std::string>{"fresh", "link.txt", "real.txt"}));
}

TEST(ReplaceFile, KeepsRightsOfSingleUsers)
{
    scratch_folder scratch;
    const std::string path = scratch.write("a", "old");
    // rw for its owner, r for user 65534, nothing for others
    const std::uint32_t all = 0xffffffff;
    const struct {
        std::uint16_t tag, rights;
        std::uint32_t id;
    } entries[] = {{1, 6, all}, {2, 4, 65534}, {4, 0, all}, {16, 4, all}, {32, 0, all}};
    std::string list("\2\0\0\0", 4);
    list.append(reinterpret_cast<const char*>(entries), sizeof entries);
    const char* name = "system.posix_acl_access";
    if (setxattr(path.c_str(), name, list.data(), list.size(), 0) != 0) GTEST_SKIP() << "not on this disk";
    EXPECT_EQ(replace_file(path, "new"), 0);
    std::string kept(100, '\0');
    const ssize_t size = getxattr(path.c_str(), name, kept.data(), kept.size());
    EXPECT_EQ(kept.substr(0, static_cast<std::size_t>(std::max<ssize_t>(size, 0))), list);
}

TEST(ReplaceFile, FollowsNoStrangerInASharedFolder)
{
    scratch_folder scratch;
    const std::string victim = scratch.write("victim", "old"), shared = scratch / "shared";
    fs::create_directory(shared);
    fs::permissions(shared, fs::perms(01777));
    fs::create_symlink(victim, shared + "/link");
    std::ofstream(shared + "/file") << "old";
    constexpr uid_t stranger = 65534;
    for (const char* name : {"/link", "/file"})
        if (lchown((shared + name).c_str(), stranger, stranger) != 0) GTEST_SKIP() << "only root may do that";
    for (const char* name : {"/link", "/file"}) {
        file_replacement replacement;
        ASSERT_EQ(replacement.open(shared + name, replace_as::installed), 0);
        EXPECT_EQ(replacement.write("new", 3), 0);
        EXPECT_EQ(replacement.commit(false), 0);
        EXPECT_FALSE(is_link(shared + name));
        EXPECT_EQ(examine_access(shared + name)->owner, geteuid());
    }
    EXPECT_EQ(scratch.read("victim"), "old");
}

TEST(File, RootReadsBehindAStrangersLinkWhatEverybodyMayRead)
{
    scratch_folder scratch;
    fs::permissions(scratch.path(), fs::perms(0755));
    fs::create_directories(scratch / "closed");
    fs::permissions(scratch / "closed", fs::perms(0700));
    for (const char* name : {"public", "secret", "closed/file"})
        fs::permissions(scratch.write(name, "text"), fs::perms(name == std::string("secret") ? 0600 : 0644));
    const struct {
        const char *name, *target;
        int expected;
    } cases[] = {{"a", "public", 0}, {"b", "secret", EACCES}, {"c", "closed/file", EACCES}};
    for (const auto& [name, target, expected] : cases) {
        const std::string link = scratch / name;
        fs::create_symlink(scratch / target, link);
        if (lchown(link.c_str(), 65534, 65534) != 0) GTEST_SKIP() << "only root may do that";
        file opened;
        EXPECT_EQ(opened.open_ordinary(link, open_mode::read), expected) << target;
        EXPECT_EQ(opened.open(link, open_mode::access), EACCES) << target;
    }
}

// What is read may be another file by the time it is written.
TEST(ReplaceFile, GivesTheNewFileTheOwnerOfItsContents)
{
    scratch_folder scratch;
    const std::string path = scratch.write("theirs", "1"), roots = scratch.write("roots", "2");
    if (chown(path.c_str(), 65534, 65534) != 0) GTEST_SKIP() << "only root may do that";
    file old;
    ASSERT_EQ(old.open_ordinary(path, open_mode::read), 0);
    fs::rename(roots, path);
    EXPECT_EQ(replace_file(path, "1+", &old), 0);
    EXPECT_EQ(examine_access(path)->owner, 65534u);
}

// Whoever may write to the folder can take it away by then, and root would obey what stands there.
TEST(ReplaceFile, NoFileOfRootsLiesHalfWrittenBesideOthers)
{
    constexpr std::uint32_t stranger = 65534;
    using open_function = std::function<int(file_replacement&, const std::string&, const file&)>;
    const open_function opens[] = {
        [](auto& half, const auto& path, const file& old) {
            return half.open(path, replace_as::changed, &old);
        },
        [](auto& half, const auto& path, const file&) { return half.open(path, replace_as::installed); },
        [](auto& half, const auto& path, const file&) {
            return half.open(path, file_access{04755, stranger, stranger});
        },
        [](auto& half, const auto& path, const file& old) {
            const int error = half.open(path, replace_as::secret);
            half.keep_owner(old);
            return error;
        }};
    for (const bool is_unnamed : {true, false})
        for (const auto& open : opens) {
            scratch_folder scratch;
            const std::string path = scratch.write("theirs", "old");
            fs::permissions(scratch.path(), fs::perms(0777));
            if (chown(path.c_str(), stranger, stranger) != 0) GTEST_SKIP() << "only root may do that";
            const auto replace = [&] {
                ASSERT_TRUE(is_unnamed || refuse_unnamed_files());
                file old;
                file_replacement half;
                ASSERT_EQ(old.open_ordinary(path, open_mode::read), 0);
                ASSERT_EQ(open(half, path, old), 0);
                const auto names = names_in(scratch.path());
                EXPECT_EQ(names.size(), is_unnamed ? 1u : 2u);
                for (const std::string& name : names)
                    EXPECT_EQ(examine_access(scratch / name)->owner, stranger) << name;
                EXPECT_EQ(half.write("new", 3), 0);
                EXPECT_EQ(half.commit(), 0);
            };
            std::jthread(replace).join();
            EXPECT_EQ(scratch.read("theirs"), "new");
            EXPECT_EQ(examine_access(path)->owner, stranger);
            EXPECT_EQ(names_in(scratch.path()), std::vector<std::string>{"theirs"});
        }
}

// Anybody's old file may read like one that root obeys.
TEST(ReplaceFile, RootObeysNothingThatAStrangerMayHaveWritten)
{
    for (const bool is_unnamed : {true, false})
        for (const bool has_roots : {true, false}) { // that somebody has put in the place of theirs
            scratch_folder scratch;
            fs::permissions(scratch.path(), fs::perms(0775));
            if (geteuid() != 0) GTEST_SKIP() << "this is about root";
            if (has_roots) scratch.write("file", "");
            const auto check = [&] {
                for (const std::string& name : names_in(scratch.path())) {
                    file own;
                    const bool is_old = name == "file" && scratch.read("file").empty();
                    EXPECT_EQ(open_own_file(own, scratch / name, open_mode::read), is_old ? 0 : EPERM);
                }
            };
            const auto replace = [&] {
                ASSERT_TRUE(is_unnamed || refuse_unnamed_files());
                file_replacement half;
                ASSERT_EQ(half.open(scratch / "file", replace_as::returned), 0);
                EXPECT_EQ(half.write("new", 3), 0);
                check();
                EXPECT_EQ(half.commit(), 0);
            };
            std::jthread(replace).join();
            EXPECT_EQ(scratch.read("file"), "new");
            check();
        }
}

// In a folder that users share without the care of /tmp.
TEST(ReplaceFile, RootFollowsNoStranger)
{
    scratch_folder scratch;
    constexpr uid_t stranger = 65534, other = 65533;
    const struct {
        const char* name;
        uid_t maker, owner; // of the link and of what is behind it
        bool is_followed;
    } cases[] = {
        {"roots", 0, other, true}, {"own", stranger, stranger, true}, {"planted", stranger, other, false}};
    for (const auto& [name, maker, owner, is_followed] : cases) {
        const std::string link = scratch / name, folder = link + ".folder", behind = link + ".file";
        fs::create_directory(folder);
        scratch.write(name + std::string(".file"), "old");
        fs::create_symlink(behind, link);
        fs::create_symlink(folder, link + ".way");
        for (const std::string& made : {link, link + ".way"})
            if (lchown(made.c_str(), maker, maker) != 0) GTEST_SKIP() << "only root may do that";
        for (const std::string& owned : {folder, behind})
            ASSERT_EQ(chown(owned.c_str(), owner, owner), 0);

        // The file behind the link is the one to replace, or the link is.
        EXPECT_EQ(replace_file(link, "new"), 0) << name;
        EXPECT_EQ(scratch.read(name + std::string(".file")), is_followed ? "new" : "old") << name;
        EXPECT_EQ(is_link(link), is_followed) << name;

        const int expected = is_followed ? 0 : EACCES;
        const std::string way = link + ".way/";
        EXPECT_EQ(replace_file(way + "file", "new"), expected) << name;
        EXPECT_EQ(make_directories(way + "a/b"), expected) << name;
        EXPECT_EQ(real_folder(way + "a/new"), (is_followed ? folder + "/" : way) + "a/new") << name;
        std::ofstream(folder + "/victim") << "old";
        EXPECT_EQ(remove_file(way + "victim"), expected) << name;
        // Also when a link of root's own leads there.
        fs::create_symlink(way, link + ".detour");
        EXPECT_EQ(replace_file(link + ".detour/second", "new"), expected) << name;
    }
}

TEST(ReplaceFile, KeepsPrivateFilesPrivateWhileTheyAreWritten)
{
    scratch_folder scratch;
    const std::string path = scratch.write("passwords.ini", "old");
    fs::permissions(path, fs::perms(0600));
    for (const auto kind : {replace_as::written, replace_as::installed, replace_as::secret}) {
        file_replacement replacement;
        ASSERT_EQ(replacement.open(path, kind), 0);
        EXPECT_EQ(fs::status(replacement.temporary_path()).permissions(), fs::perms(0600));
    }
}

TEST(ReplaceFile, InstallsOverProtectedFilesButNotIntoDevices)
{
    scratch_folder scratch;
    const std::string path = scratch.write("a", "old");
    fs::permissions(path, fs::perms(0444));
    file_replacement replacement;
    ASSERT_EQ(replacement.open(path, replace_as::installed), 0);
    EXPECT_EQ(replacement.write("new", 3), 0);
    EXPECT_EQ(replacement.commit(), 0);
    EXPECT_EQ(scratch.read("a"), "new");
    EXPECT_EQ(fs::status(path).permissions(), fs::perms(0444));
    ASSERT_EQ(replacement.open(path, replace_as::secret), 0);
    EXPECT_EQ(replacement.commit(), 0);
    EXPECT_EQ(fs::status(path).permissions(), fs::perms(0600));
    EXPECT_EQ(replacement.open("/dev/null", replace_as::installed), EINVAL);
}

TEST(ReplaceFile, LeavesTheOldFileUnlessItIsCommitted)
{
    scratch_folder scratch;
    const std::string path = scratch.write("a.exr", "old");
    {
        file_replacement replacement;
        ASSERT_EQ(replacement.open(path), 0);
        EXPECT_EQ(fs::path(replacement.temporary_path()).extension(), ".exr");
        EXPECT_EQ(replacement.write("half", 4), 0);
    }
    EXPECT_EQ(scratch.read("a.exr"), "old");
    EXPECT_EQ(names_in(scratch.path()), std::vector<std::string>{"a.exr"});

    // A library that is handed the name writes through a file of its own.
    file_replacement replacement;
    ASSERT_EQ(replacement.open(path), 0);
    std::ofstream(replacement.temporary_path()) << "by name";
    EXPECT_EQ(replacement.commit(), 0);
    EXPECT_EQ(scratch.read("a.exr"), "by name");
}

TEST(FileSeries, TakesFilesThatReplaceNothing)
{
    scratch_folder scratch;
    const std::string old = scratch.write("old", "1"), fresh = scratch / "new";
    file_series frames;
    file opened;
    ASSERT_EQ(opened.open(old, open_mode::read), 0);
    {
        const file_series::part one(frames);
        EXPECT_FALSE(file_series::take(opened, old));
        EXPECT_TRUE(file_series::take(opened, fresh));
        EXPECT_EQ(replace_file(fresh, "frame"), 0);
    }
    EXPECT_FALSE(file_series::take(opened, scratch / "later"));
    EXPECT_EQ(scratch.read("new"), "frame");
    std::string failed;
    EXPECT_EQ(frames.flush(failed), 0);

    // What became a link to itself meanwhile can't be opened any more.
    {
        const file_series::part one(frames);
        EXPECT_TRUE(file_series::take(opened, scratch / "loop"));
    }
    fs::create_symlink("loop", scratch / "loop");
    EXPECT_EQ(frames.flush(failed), ELOOP);
    EXPECT_EQ(failed, scratch / "loop");
}

TEST(ReplaceFile, RemovesWhatAKilledProgramHasLeft)
{
    scratch_folder scratch;
    const std::string path = scratch.write("a", "old");
    file_replacement killed, other;
    ASSERT_EQ(killed.open(path), 0);
    ASSERT_EQ(other.open(path), 0); // at the same time
    const std::string remains = killed.temporary_path();
    EXPECT_NE(other.temporary_path(), remains);
    EXPECT_EQ(other.commit(), 0);
    EXPECT_TRUE(fs::exists(remains));
    killed.abandon();
    std::ofstream(remains) << "half";
    EXPECT_EQ(replace_file(path, "new"), 0);
    EXPECT_EQ(scratch.read("a"), "new");
    EXPECT_EQ(names_in(scratch.path()), std::vector<std::string>{"a"});

    std::ofstream(remains) << "half";
    scratch.write(".tmp-1234-1", "another program's");
    remove_remains_in(scratch.path());
    EXPECT_EQ(names_in(scratch.path()), (std::vector<std::string>{".tmp-1234-1", "a"}));
}

TEST(ReplaceFile, LeavesNothingWhenASignalEndsTheProgram)
{
    scratch_folder scratch;
    const pid_t child = fork();
    if (child == 0) {
        remove_unfinished_files_at_termination();
        file_replacement done, half;
        if (done.open(scratch / "done") || done.commit() || half.open(scratch / "half")) _exit(1);
        kill(getpid(), SIGINT);
        _exit(2);
    }
    int status = 0;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGINT) << status;
    EXPECT_EQ(names_in(scratch.path()), std::vector<std::string>{"done"});
}

TEST(ReplaceFile, LeavesNothingWhenASignalEndsManyThreads)
{
    scratch_folder scratch;
    for (int i = 0; i < 20; i++) {
        const pid_t child = fork();
        if (child == 0) {
            remove_unfinished_files_at_termination();
            std::vector<std::jthread> threads;
            for (const char* name : {"a", "b", "c", "d"})
                threads.emplace_back([&scratch, name] {
                    for (file_replacement half;;)
                        half.open(scratch / name);
                });
            usleep(5000);
            kill(getpid(), SIGINT);
        }
        int status = 0;
        ASSERT_EQ(waitpid(child, &status, 0), child);
    }
    EXPECT_EQ(names_in(scratch.path()), std::vector<std::string>());
}

TEST(ReplaceFile, ReportsWhatCannotBeReplaced)
{
    scratch_folder scratch;
    const auto write = [](const char* path) {
        file_replacement written;
        const int error = written.open(path);
        return error ? error : written.write("text", 4) ? ENOSPC : written.commit();
    };
    EXPECT_EQ(write("/dev/full"), ENOSPC);
    EXPECT_EQ(write("/dev/null"), 0);
    EXPECT_EQ(replace_file("/dev/null", "text"), EINVAL);
    EXPECT_TRUE(fs::is_character_file("/dev/null")) << "a device is written, not replaced";
    EXPECT_EQ(replace_file(scratch.path(), "text"), EISDIR);
    EXPECT_EQ(replace_file(scratch / "missing/file", "text"), ENOENT);

    // The disk is full at the first byte: the old file stays, and nothing else.
    const std::string path = scratch.write("a", "old");
    file_replacement replacement;
    ASSERT_EQ(replacement.open(path), 0);
    file full;
    ASSERT_EQ(full.open("/dev/full", open_mode::write), 0);
    replacement.file() = std::move(full);
    EXPECT_EQ(replacement.write("new", 3), ENOSPC);
    EXPECT_EQ(replacement.commit(), ENOSPC);
    EXPECT_EQ(scratch.read("a"), "old");
    EXPECT_EQ(names_in(scratch.path()), std::vector<std::string>{"a"});
}
