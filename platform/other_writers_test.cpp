#include "platform/other_writers.h"

#include "platform/caller.h"
#include "platform/environment.h"
#include "platform/path.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <sched.h>
#include <sys/mount.h>
#include <sys/xattr.h>
#include <unistd.h>

using namespace platform;
namespace fs = std::filesystem;

namespace {

constexpr std::uint32_t ann = 4242, bob = 4300, lonely = 4400, team = 4401, pair = 4402, unknown = 4500;

std::string writer_of(const std::string& path)
{
    const auto found = find_other_writer(path);
    return found ? found->name : "";
}

// "user::rwx,user:bob:RIGHTS,group::r-x,mask::MASK,other::r-x" as the kernel keeps it.
std::string list_with_bob(char rights, char mask)
{
    std::string list("\2\0\0\0", 4);
    const auto add = [&](char whose, char may, std::uint32_t id) {
        list.append({whose, 0, may, 0}).append(reinterpret_cast<const char*>(&id), sizeof id);
    };
    add(1, 7, ~0u);
    add(2, rights, bob);
    add(4, 5, ~0u);
    add(16, mask, ~0u);
    add(32, 5, ~0u);
    return list;
}

} // namespace

// With users and groups that only this process knows.
TEST(OtherWriters, AreAllButRootAndWhoMayBecomeRoot)
{
    const scratch_folder scratch;
    const std::string users = scratch.write("passwd",
                                            "root:x:0:0::/:\nann:x:4242:4242::/:\nbob:x:4300:4300::/:\n"),
                      groups = scratch.write(
                          "group", "root:x:0:\nlonely:x:4400:\nteam:x:4401:ann,bob\npair:x:4402:ann\n");
    if (geteuid() != 0 || unshare(CLONE_NEWNS) != 0 ||
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount(users.c_str(), "/etc/passwd", nullptr, MS_BIND, nullptr) != 0 ||
        mount(groups.c_str(), "/etc/group", nullptr, MS_BIND, nullptr) != 0)
        GTEST_SKIP() << "only root may do that";
    const std::string folder = scratch / "folder", program = folder + "/a/b/program";
    fs::create_directories(folder + "/a");
    fs::create_symlink("folder/a", scratch / "link");
    const struct {
        uid_t owner;
        gid_t group;
        unsigned mode;
        std::string with_sudo, with_pkexec; // who has started us is ann
    } cases[] = {
        {0, 0, 0755, "", ""},
        {0, 0, 0777, "Everybody", "Everybody"},
        {0, 0, 01777, "", ""},
        {bob, 0, 0755, "bob", "bob"},
        {ann, 0, 0755, "", "ann"},
        {unknown, 0, 0755, "User 4500", "User 4500"},
        {0, lonely, 02775, "", ""},
        {0, lonely, 02755, "", ""},
        {0, team, 02775, "bob", "The group team"},
        {0, pair, 02775, "", "ann"},
        {0, unknown, 02775, "The group 4500", "The group 4500"}, // of a directory service, say
    };
    for (const char* variable : {"SUDO_UID", "PKEXEC_UID"}) {
        override_environment(variable, "4242");
        serve_caller();
        for (const auto& one : cases) {
            ASSERT_EQ(chown(folder.c_str(), one.owner, one.group), 0);
            ASSERT_EQ(chmod(folder.c_str(), one.mode), 0);
            const std::string& expected = variable[0] == 'S' ? one.with_sudo : one.with_pkexec;
            EXPECT_EQ(writer_of(program), expected) << variable << ' ' << one.owner << ' ' << one.group;
            EXPECT_EQ(writer_of(scratch / "link/program"), expected);
        }
        override_environment(variable, "");
    }
    serve_caller();

    // What lies in a folder like /tmp counts by itself.
    ASSERT_EQ(chown(folder.c_str(), 0, 0) | chmod(folder.c_str(), 01777), 0);
    ASSERT_EQ(chown((folder + "/a").c_str(), bob, bob), 0);
    const auto found = find_other_writer(program);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->place, folder + "/a");
    for (const auto& [place, is_taken] : {std::pair(folder, true), std::pair(folder + "/a", false)}) {
        override_environment("TMPDIR", place);
        EXPECT_EQ(temporary_directory(), is_taken ? place : "/tmp");
    }
    ASSERT_EQ(chown((folder + "/a").c_str(), 0, 0) | chmod(folder.c_str(), 0755), 0);

    for (const auto& [rights, mask, expected] :
         {std::tuple(7, 7, "bob"), std::tuple(7, 5, ""), std::tuple(5, 7, "")}) {
        const std::string list = list_with_bob(static_cast<char>(rights), static_cast<char>(mask));
        if (setxattr(folder.c_str(), "system.posix_acl_access", list.data(), list.size(), 0) != 0) break;
        EXPECT_EQ(writer_of(program), expected) << rights << ' ' << mask;
    }
    umount("/etc/passwd");
    umount("/etc/group");
}

TEST(OtherWriters, CanMakeWhatIsNotThereYet)
{
    const std::pair<const char*, bool> cases[] = {{"/usr/bin/env", true},
                                                  {"usr/bin/env", false},
                                                  {"/tmp/none.so", false},
                                                  {"/usr/bin", false}, // the toolkit would try "/usr/bin.so"
                                                  {"/tmp\\..\\usr/bin/env", false}};
    for (const auto& [path, is_safe] : cases)
        EXPECT_EQ(only_root_can_change(path), is_safe) << path;
}
