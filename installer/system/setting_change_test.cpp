#include "installer/system/setting_change.h"

#include "installer/system/environment_script.h"
#include "installer/system/system_operations.h"
#include "installer/system/undo_record.h"
#include "platform/environment.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

class Settings : public testing::Test
{
  protected:
    void SetUp() override { platform::override_environment("ZANTOR_REGISTRY", folder_.path()); }
    void TearDown() override { platform::override_environment("ZANTOR_REGISTRY", ""); }

    static std::string variable()
    {
        platform::registry_value value;
        const int error = platform::read_registry_value(environmentKey(true), "HOST", value);
        return error != 0 ? "none" : value.data;
    }
    static void setVariable(const std::string& text)
    {
        ASSERT_EQ(platform::create_registry_key(environmentKey(true)), 0);
        const platform::registry_value value = {platform::registry_value::text, text};
        ASSERT_EQ(platform::set_registry_value(environmentKey(true), "HOST", value), 0);
    }

    scratch_folder folder_;
    RunSettings settings_{.machineWide = true};
    SystemOperations system_{settings_};
};

std::string earlierFormat(std::string_view undo)
{
    return std::string(firstLineOf(undo));
}

TEST_F(Settings, OfTheEnvironmentReturnUnlessSomebodyHasChangedThem)
{
    TUtils::StringBuilder undo;
    const auto change = [&](const char* text, EnvironmentAction action) {
        ASSERT_TRUE(system_.changeEnvironmentVariable("HOST", text, action, &undo, nullptr, 1));
    };
    change("/new", EnvironmentAction::replace);
    EXPECT_EQ(earlierFormat(undo.view()), "CREATE\tHOST");
    EXPECT_TRUE(system_.undoEnvironmentChange(undo.c_str(), nullptr));
    EXPECT_EQ(variable(), "none");

    setVariable("/50%\told");
    change("/new", EnvironmentAction::replace);
    EXPECT_EQ(earlierFormat(undo.view()), "REPLACE\tHOST\t/50%\told");
    const std::string replaced(undo.view());
    for (const char* text : {"/new", "/mine"}) {
        setVariable(text);
        EXPECT_TRUE(system_.undoEnvironmentChange(replaced.c_str(), nullptr));
        EXPECT_EQ(variable(), text == std::string("/new") ? "/50%\told" : "/mine");
    }
    EXPECT_TRUE(system_.undoEnvironmentChange(earlierFormat(undo.view()).c_str(), nullptr));
    EXPECT_EQ(variable(), "/50%\told");

    setVariable("/mine");
    change("/new", EnvironmentAction::append);
    EXPECT_EQ(undo.view(), "ADD\tHOST\t/new");
    EXPECT_TRUE(system_.undoEnvironmentChange(undo.c_str(), nullptr));
    EXPECT_EQ(variable(), "/mine");
    const std::string folder = folder_.path();
    setVariable("/first;/new;" + folder);
    EXPECT_TRUE(system_.undoEnvironmentChange(undo.c_str(), nullptr));
    EXPECT_EQ(variable().find("new"), std::string::npos);
    change((folder + "/").c_str(), EnvironmentAction::append);
    EXPECT_EQ(earlierFormat(undo.view()), "NONE");
    EXPECT_EQ(ListedText::read(undo.view())->text, folder);
}

TEST_F(Settings, OfIniFilesReturnUnlessSomebodyHasChangedThem)
{
    struct {
        const char *before, *now, *after, *record;
    } const cases[] = {
        {nullptr, "[S]\nK=new\n", nullptr, "CREATE\t{}\tS\tK\tnew"},
        {"", "[S]\nK=new\n", "", "CREATE\t{}\tS\tK\tnew"},
        {"[S]\n", "[S]\nK=new\n", "[S]\n", "CREATE\t{}\tS\tK\tnew"},
        {"[S]\nK=\n", "[S]\nK=new\n", "[S]\nK=\n", "CREATE\t{}\tS\tK\tnew"},
        {"[S]\nK = 1\n", "[S]\nK = new\n", "[S]\nK = 1\n", "REPLACE\t{}\tS\tK\t1"},
        {"[S]\nK=1\n", "[S]\nK=mine\n", "[S]\nK=mine\n", "REPLACE\t{}\tS\tK\t1"},
        {"[S]\nK=1\n", "[S]\nL=2\n", "[S]\nL=2\n", "REPLACE\t{}\tS\tK\t1"},
    };
    const std::string path = folder_ / "app.ini";
    for (const auto& one : cases) {
        platform::remove_file(path);
        if (one.before) folder_.write("app.ini", one.before);
        std::string undo;
        const auto log = [&](const std::string& text) { return !(undo = text).empty(); };
        ASSERT_TRUE(system_.changeIniFile(path.c_str(), "S", "K", "new", log, nullptr, false, nullptr));
        std::string record = one.record;
        EXPECT_EQ(earlierFormat(undo), record.replace(record.find("{}"), 2, path));
        folder_.write("app.ini", one.now);
        EXPECT_TRUE(system_.undoIniChange(undo.c_str(), nullptr));
        EXPECT_EQ(platform::examine(path) ? folder_.read("app.ini") : "none", one.after ? one.after : "none");
    }
    platform::remove_file(path);
    EXPECT_TRUE(system_.undoIniChange(("REPLACE\t" + path + "\tS\tK\t1").c_str(), nullptr));
    EXPECT_FALSE(platform::examine(path));
}

} // namespace
