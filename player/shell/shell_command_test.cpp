#include "player/shell/shell_command.h"

#include "platform/system.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <filesystem>

TEST(shell_command, names_of_files_run_nothing)
{
    const scratch_folder scratch;
    const std::string script = scratch.write("after save", "printf %s \"$1\" > \"$0.out\"\n"); // no #! line
    std::filesystem::permissions(script, std::filesystem::perms::owner_all);
    const std::string name = "a b\"$(touch " + (scratch / "touched") + ")'`;.mov";
    EXPECT_EQ(run_shell_command(script, {name}), 0);
    for (int tries = 0; tries < 500 && scratch.read("after save.out") != name; tries++)
        platform::sleep_ms(10);
    EXPECT_EQ(scratch.read("after save.out"), name);
    EXPECT_FALSE(std::filesystem::exists(scratch / "touched"));
}
