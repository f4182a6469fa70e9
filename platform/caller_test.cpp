#include "platform/caller.h"

#include "platform/environment.h"
#include "platform/file.h"
#include "platform/file_access.h"
#include "platform/path.h"
#include "platform/registry.h"
#include "platform/replace_file.h"
#include "platform/user_directories.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

#include <cerrno>

using namespace platform;

namespace {

constexpr std::uint32_t id = 4242;

// A user whom only this process knows, with a home in the scratch folder, has started us with pkexec.
class Caller : public testing::Test
{
  protected:
    void SetUp() override
    {
        const std::string users =
            folder_.write("passwd", "root:x:0:0::" + folder_ / "root" +
                                        ":/bin/sh\nann:x:4242:4243::" + home_ + ":/bin/sh\n");
        if (geteuid() != 0 || unshare(CLONE_NEWNS) != 0 ||
            mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
            mount(users.c_str(), "/etc/passwd", nullptr, MS_BIND, nullptr) != 0)
            GTEST_SKIP() << "only root may do that";
        for (const std::string& folder : {home_, folder_ / "root"})
            std::filesystem::create_directory(folder);
        ASSERT_EQ(chown(home_.c_str(), id, 4243), 0);
        override_environment("HOME", folder_ / "root");
        override_environment("XDG_CONFIG_HOME", "");
        override_environment("SUDO_UID", "");
        override_environment("PKEXEC_UID", "4242");
    }
    void TearDown() override
    {
        umount("/etc/passwd");
        override_environment("PKEXEC_UID", "");
        serve_caller();
    }
    static std::uint32_t owner_of(const std::string& path)
    {
        const auto access = examine_access(path);
        return access ? access->owner : ~0u;
    }

    scratch_folder folder_;
    const std::string home_ = folder_ / "ann";
};

} // namespace

TEST_F(Caller, OwnsTheFoldersOfProgramsThatAskForIt)
{
    EXPECT_EQ(home_directory(), folder_ / "root");
    serve_caller();
    EXPECT_EQ(home_directory(), home_);
    EXPECT_EQ(settings_directory(), home_ + "/.config");
    EXPECT_EQ(documents_directory(), home_ + "/Documents");
    EXPECT_EQ(own_settings_directory(), folder_ / "root/.config");
    EXPECT_EQ(get_environment("HOME"), folder_ / "root");
    override_environment("PKEXEC_UID", "");
    serve_caller();
    EXPECT_EQ(home_directory(), folder_ / "root");
}

TEST_F(Caller, GetsWhatIsMadeInItsFolders)
{
    const auto make = [&](const std::string& folder) {
        EXPECT_EQ(make_directories(folder + "/a/b"), 0);
        EXPECT_EQ(replace_file(folder + "/a/b/settings", "new"), 0);
        for (const bool is_private : {false, true}) {
            file_replacement staged;
            EXPECT_EQ(
                staged.open(folder + (is_private ? "/a/secret" : "/a/program"), installed_as(is_private)), 0);
            EXPECT_EQ(staged.commit(false), 0);
        }
    };
    make(home_ + "/before");
    serve_caller();
    make(home_ + "/apps");
    make(folder_ / "opt");
    for (const char* name : {"", "/a", "/a/b", "/a/b/settings", "/a/program", "/a/secret"}) {
        EXPECT_EQ(owner_of(home_ + "/before" + name), 0u) << name;
        EXPECT_EQ(owner_of(home_ + "/apps" + name), name == std::string("/a/secret") ? 0 : id) << name;
        EXPECT_EQ(owner_of(folder_ / "opt" + name), 0u) << name;
    }
    EXPECT_EQ(replace_file(home_ + "/before/a/program", "newer"), 0);
    EXPECT_EQ(owner_of(home_ + "/before/a/program"), 0u) << "files keep their owner";

    const std::string settings = home_ + "/settings";
    EXPECT_EQ(rename_file(home_ + "/before/a/b/settings", settings), 0);
    std::filesystem::permissions(settings, std::filesystem::perms(0664));
    file old;
    EXPECT_EQ(old.open(settings, open_mode::read), 0);
    EXPECT_EQ(remove_file(settings), 0);
    EXPECT_EQ(replace_file(settings, "changed", &old), 0);
    EXPECT_EQ(examine_access(settings)->mode, 0664u) << "root would obey it as its own";

    give_to_caller(home_ + "/apps/a/secret");
    EXPECT_EQ(owner_of(home_ + "/apps/a/secret"), id);
    std::filesystem::create_hard_link(folder_ / "opt/a/secret", home_ + "/apps/planted");
    give_to_caller(home_ + "/apps/planted");
    EXPECT_EQ(owner_of(folder_ / "opt/a/secret"), 0u);
}

TEST_F(Caller, HasAStoreBesideRootsOwn)
{
    const registry_key key = {registry_root::user, "Software\\Studio"};
    const auto write = [&](const char* name) {
        EXPECT_EQ(create_registry_key(key), 0);
        EXPECT_EQ(set_registry_value(key, name, {registry_value::text, name}), 0);
    };
    write("early");
    write("both");
    serve_caller();
    EXPECT_EQ(find_registry_key(key), ENOENT);
    EXPECT_EQ(find_registry_place(key).root, registry_root::own);
    write("both");
    EXPECT_EQ(find_registry_place(key).root, registry_root::user);
    const std::string store = home_ + "/.config/zantor/user.registry";
    for (const std::string& path : {home_ + "/.config", store, store + ".lock"})
        EXPECT_EQ(owner_of(path), id) << path;

    const struct {
        const char* value;
        registry_root root;
    } cases[] = {{"early", registry_root::own}, {"both", registry_root::user}, {"none", registry_root::user}};
    for (const auto& [value, root] : cases)
        EXPECT_EQ(find_registry_place(key, value).root, root) << value;
    // What an earlier installation has put into root's store is taken back there.
    registry_transaction transaction;
    EXPECT_EQ(delete_registry_value(find_registry_place(key, "early"), "early"), 0);
    EXPECT_EQ(delete_registry_value(find_registry_place(key, "both"), "both"), 0);
    EXPECT_EQ(transaction.commit(), 0);
    std::vector<std::string> names;
    EXPECT_EQ(list_registry_values(key, names), 0);
    EXPECT_TRUE(names.empty());
    EXPECT_EQ(list_registry_values({registry_root::own, key.path}, names), 0);
    EXPECT_EQ(names, std::vector<std::string>{"both"});
}
