#include "installer/run/scripted_run.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

struct Programs : DlgCondition {
    explicit Programs(bool run) : running(run) {}
    bool evaluate(SystemOperations&, OperationUI&) override { return !running; }
    bool running;
};

const Page finish = {"Finish", specialFinish};

} // namespace

TEST(DialogManager, WalksThroughTheDialogs)
{
    const struct {
        const char* what;
        std::vector<Page> pages;
        Calls calls;
    } cases[] = {
        {"operations",
         {{"Welcome"}, {"Uninstall"}, {"CopyProgress"}, finish},
         {"Welcome", "may this change things?", "Uninstall", "uninstall the old one",
          "may this change things?", "CopyProgress", "install", "Finish"}},
        {"a false condition takes the sub-dialogs with it",
         {{"Welcome"}, {"Options", 0, "0", {{"A"}, {"B"}}}, finish},
         {"Welcome", "Finish"}},
        {"a false condition of a sub-dialog",
         {{"Options", 0, "", {{"A"}, {"B", 0, "0"}, {"C"}}}, finish},
         {"Options", "A 1 now", "A", "A 2 done", "C 1 now", "C", "Finish"}},
        {"false conditions of first pages",
         {{"CopyProgress", 0, "0"},
          {"Steps", 0, "", {{"CopyProgress", 0, "0"}, {"Register"}}},
          {"Steps", 0, "", {{"CopyProgress", 0, "0"}}},
          finish},
         {"Steps", "Register 1 now", "Register", "Finish"}},
        {"the end without a last page", {{"Welcome"}}, {"Welcome"}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        ScriptedRun run(test.pages);
        EXPECT_FALSE(run.dialogs.run());
        EXPECT_THAT(run.calls, ElementsAreArray(test.calls));
        EXPECT_TRUE(run.dialogs.isFinished());
        EXPECT_EQ(run.dialogs.lastOperationResult(), 0);
        EXPECT_EQ(run.dialogs.exitCode(0), 0);
    }
}

TEST(DialogManager, AFailedInstallationStaysOne)
{
    for (const bool throws : {false, true}) {
        ScriptedRun run({{"Steps", 0, "", {{"CopyProgress"}, {"Register"}}}, finish});
        run.installer.installResult = -1;
        run.installer.throws = throws;
        EXPECT_FALSE(run.dialogs.run());
        EXPECT_THAT(Calls(run.calls.begin(), run.calls.begin() + 6),
                    ElementsAre("Steps", "CopyProgress 1 now", "CopyProgress", "install",
                                "CopyProgress 3 done", "Register 1 now"));
        EXPECT_EQ(run.dialogs.exitCode(0), -1);
        EXPECT_EQ(run.dialogs.exitCode(3), 3);
        run.ui.ignoresErrors = true;
        EXPECT_EQ(run.dialogs.exitCode(0), 0);
    }
}

TEST(DialogManager, ARemovalThatRemovesNothingHasFailed)
{
    for (const bool uninstalls : {false, true}) {
        ScriptedRun run({{"CopyProgress", 0, "0"}, finish});
        run.installer.uninstalls = uninstalls;
        EXPECT_FALSE(run.dialogs.run());
        EXPECT_EQ(run.dialogs.exitCode(0), uninstalls ? -1 : 0);
    }
}

TEST(DialogManager, GoesBackOverVisiblePages)
{
    ScriptedRun run(
        {{"Welcome"}, {"Options", 0, "", {{"A"}, {"B", 0, "0"}, {"C"}}}, {"Skipped", 0, "0"}, {"Last"}});
    run.dialogs.showFirstDialog();
    run.dialogs.shift(3);
    ASSERT_EQ(run.dialogs.currentDialogId(), (DialogPosition{3, -1}));
    run.calls.clear();
    run.dialogs.shift(-1);
    EXPECT_THAT(run.calls, ElementsAre("Options", "C 1 now", "C"));
    run.calls.clear();
    run.dialogs.shift(-1);
    EXPECT_THAT(run.calls, ElementsAre("C 0 now", "B 0 now", "A 1 now", "A"));
    run.dialogs.shift(-1);
    EXPECT_EQ(run.dialogs.currentDialogId(), (DialogPosition{0, -1}));
    EXPECT_FALSE(run.dialogs.isFinished());
    run.dialogs.shift(-1);
    EXPECT_EQ(run.dialogs.currentDialogId(), (DialogPosition{0, -1})) << "there is nothing before it";
    EXPECT_FALSE(run.dialogs.isFinished());
}

TEST(DialogManager, GoesBackToPagesWhereTheUserHasStopped)
{
    ScriptedRun run({{"Welcome"},
                     {"Passed", specialAutoNext},
                     {"RunningApps"},
                     {"Options"},
                     {"RegisterApplication", specialAutoNext},
                     {"News"},
                     {"More"}});
    run.installer.runningApps = std::make_shared<Programs>(false);
    run.dialogs.showFirstDialog();
    EXPECT_FALSE(run.dialogs.canShiftBack(1));
    run.dialogs.shift(1);
    ASSERT_EQ(run.dialogs.currentDialogId().dialog, 3);
    EXPECT_TRUE(run.dialogs.canShiftBack(1));
    EXPECT_FALSE(run.dialogs.canShiftBack(2));
    run.dialogs.shift(-1);
    EXPECT_EQ(run.dialogs.currentDialogId().dialog, 0);
    run.dialogs.shift(1);
    run.dialogs.shift(1);
    ASSERT_EQ(run.dialogs.currentDialogId().dialog, 5);
    EXPECT_FALSE(run.dialogs.canShiftBack(1)) << "the system has been changed";
    run.dialogs.shift(1);
    EXPECT_TRUE(run.dialogs.canShiftBack(1));
}

TEST(DialogManager, CheckPagesHoldTheUserUntilTheirConditionHolds)
{
    ScriptedRun run({{"Welcome"}, {"RunningApps", specialAutoNext}, {"License"}, finish});
    run.installer.runningApps = std::make_shared<Programs>(false);
    run.dialogs.showFirstDialog();
    run.dialogs.shiftNext(1);
    EXPECT_EQ(run.dialogs.currentDialogId().dialog, 2) << "passed over, and only this page";
    EXPECT_EQ(run.installer.getInstallerState(), InstallerState::ready);

    ScriptedRun first({{"RunningApps"}, {"License"}, finish});
    first.installer.runningApps = std::make_shared<Programs>(false);
    EXPECT_EQ(first.dialogs.showFirstDialog(), 1) << "to be passed over, too";

    ScriptedRun held({{"Welcome"}, {"RunningApps"}, finish});
    const auto programs = std::make_shared<Programs>(true);
    held.installer.runningApps = programs;
    held.dialogs.showFirstDialog();
    EXPECT_EQ(held.dialogs.shiftNext(1), 0);
    EXPECT_EQ(held.dialogs.currentDialogId().dialog, 1);
    EXPECT_EQ(held.installer.getInstallerState(), InstallerState::blocked);
    EXPECT_EQ(held.calls.back(),
              "The installation can not continue, because the processes listed above are running.");
    EXPECT_EQ(held.dialogs.shiftNext(1), -1);
    programs->running = false;
    EXPECT_EQ(held.dialogs.shiftNext(1), 0);
    EXPECT_EQ(held.dialogs.currentDialogId().dialog, 2);
}

TEST(DialogManager, WithWindowsOperationsRunOnAThreadAndMoveOnAtTheirEnd)
{
    for (const char* goesOn : {"", "0"}) {
        ScriptedRun run({{"CopyProgress", specialAutoNext, "", {}, goesOn}, finish});
        run.ui.windowed = true;
        EXPECT_FALSE(run.dialogs.run());
        run.ui.lastEvent.wait(RunEvent{});
        EXPECT_FALSE(run.dialogs.runUI());
        run.ui.lastEvent.wait(RunEvent::initialised);
        ASSERT_EQ(run.ui.lastEvent, RunEvent::operationFinished);
        EXPECT_EQ(run.installer.getInstallerState(), InstallerState::running);
        run.dialogs.onOperationFinished();
        EXPECT_EQ(run.installer.getInstallerState(), InstallerState::ready);
        EXPECT_EQ(run.calls.back(), *goesOn ? "install" : "Finish");
    }
    ScriptedRun broken({finish});
    broken.ui.windowed = true;
    broken.installer.initError = "no payload";
    EXPECT_FALSE(broken.dialogs.run());
    broken.ui.lastEvent.wait(RunEvent{});
    EXPECT_STREQ(broken.dialogs.runUI().toString().c_str(),
                 "[DialogManager::runUI] -1: Failed to initialize the installer | [test] 7: no payload");
    EXPECT_THAT(broken.calls, ElementsAre("abort"));
}

TEST(DialogManager, WithoutPagesNothingGoesWell)
{
    const std::vector<Page> none, notMeantToCome = {{"Welcome", 0, "0"}, {"Finish", specialFinish, "0"}};
    for (const auto& pages : {none, notMeantToCome}) {
        ScriptedRun run(pages);
        EXPECT_THAT(run.dialogs.run().toString().c_str(), testing::HasSubstr("has no page"));
        EXPECT_THAT(run.calls, ElementsAre());
    }
}

TEST(DialogManager, ButtonsActPartByPart)
{
    ScriptedRun run({{"Welcome"}});
    run.dialogs.showFirstDialog();
    run.calls.clear();
    run.dialogs.performButtonActions("[CUSTOMIZE]='1';run:Readme;EVALTRIGGERS;iconize;[NOTHING];Run:;URL:");
    EXPECT_THAT(run.calls, ElementsAre("run Readme", "button triggers", "window 3"));
    std::string value;
    EXPECT_EQ(run.installer.getVariableManager()->getValue("CUSTOMIZE", value), VariableSource::stored);
    EXPECT_EQ(value, "1");

    run.calls.clear();
    run.dialogs.performButtonActions("Cancel;Run:Foo");
    EXPECT_FALSE(run.dialogs.isCancelled());
    run.ui.agreesToCancel = true;
    run.dialogs.performButtonActions("Cancel;Run:Foo");
    EXPECT_TRUE(run.dialogs.isCancelled());
    EXPECT_THAT(run.calls, ElementsAre());

    for (const char* action : {"Maximize", "update", "Blink", ""})
        run.dialogs.performUiAction(action);
    EXPECT_THAT(run.calls, ElementsAre("window 4", "update 31"));
}
