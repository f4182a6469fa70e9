/*
 * Points HOME at scratch folders to see when the user's folders are made or refused, and looks for
 * the others beside the test program.
 */
#include "player/base/app_folders.h"

#include "platform/environment.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

TEST(AppFolders, TheUsersAreMadeWhenNeededAndPrivate)
{
    const scratch_folder home;
    const std::string old_home = platform::get_environment("HOME").value_or("");
    platform::override_environment("HOME", home.path());
    EXPECT_EQ(app_folder_path(app_folder::home), "");
    // One call makes both levels, so the outer folder, empty a line above, is found in the next
    // one.
    EXPECT_EQ(app_folder_path(app_folder::unsaved, true), home / ".zantorplayer/unsaved/");
    EXPECT_EQ(app_folder_path(app_folder::home), home / ".zantorplayer/");
    EXPECT_EQ(std::filesystem::status(home / ".zantorplayer").permissions(),
              std::filesystem::perms::owner_all);
    // A plain file can't hold a folder, and the other home doesn't exist; neither may be made or
    // replaced.
    home.write("taken");
    for (const char* const not_ours : {"taken", "missing"}) {
        platform::override_environment("HOME", home / not_ours);
        EXPECT_EQ(app_folder_path(app_folder::home, true), "");
    }
    EXPECT_FALSE(std::filesystem::exists(home / "missing"));
    platform::override_environment("HOME", old_home);
}

TEST(AppFolders, OthersStandBesideTheProgram)
{
    const std::string program = app_folder_path(app_folder::program);
    EXPECT_EQ(program.back(), '/');
    EXPECT_TRUE(std::filesystem::exists(program + "player_base_test"));
    EXPECT_EQ(app_folder_path(app_folder::lookup_tables), program + "LUTs/");
}

} // namespace
