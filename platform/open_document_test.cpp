#include "platform/open_document.h"

#include "platform/environment.h"
#include "platform/file.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <cerrno>
#include <filesystem>

TEST(OpenDocument, NeverRunsAsRoot)
{
    scratch_folder scratch;
    const std::string opener = scratch.write(
        "xdg-open", "#!/bin/sh\n(id -u; echo \"$HOME\"; echo \"$1\") > " + (scratch / "opened") + "\n");
    std::filesystem::permissions(opener, std::filesystem::perms(0755));
    std::filesystem::permissions(scratch.write("opened"), std::filesystem::perms::all);
    const std::string path = platform::get_environment("PATH").value_or("");
    platform::override_environment("PATH", scratch.path() + ":" + path);
    platform::override_environment("SUDO_UID", "");
    const bool is_root = geteuid() == 0;
    {
        platform::process program;
        EXPECT_EQ(platform::open_document(program, "http://host//x"), is_root ? EPERM : 0);
    }
    if (is_root) {
        platform::override_environment("SUDO_UID", "65534");
        platform::process program;
        ASSERT_EQ(platform::open_document(program, "http://host//x"), 0);
        EXPECT_EQ(program.wait(), 0);
        EXPECT_EQ(scratch.read("opened"), "65534\n/nonexistent\nhttp://host//x\n");
    }
    platform::override_environment("SUDO_UID", "");
    platform::override_environment("PATH", path);
}
