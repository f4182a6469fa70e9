#include "platform/environment.h"
#include "tests/source_dir.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

// Unit tests are the same at everybody's desk: they see nothing of the desktop that they are started from,
// and no fonts but ours.
int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    for (const std::string& name : platform::environment_names())
        if (name != "PATH" && name != "TMPDIR") platform::set_environment(name, "");
    platform::set_environment("HOME", "/nonexistent");
    platform::set_environment("LC_ALL", "C.UTF-8");
    platform::set_environment("FONTCONFIG_FILE", source_dir() + "/tests/fonts.conf");
    platform::set_environment("QT_QPA_PLATFORM", "offscreen");
    umask(022); // some run programs as other users
    return RUN_ALL_TESTS();
}
