#include "utility/progress_callback.h"

#include "platform/path.h"
#include "utility/library.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <memory>

namespace TUtils {
namespace {

struct Progress : ProgressCallback {
    void setProgress(int count) override { log += " done " + std::to_string(count); }
    int getProgress() override { return 0; }
    void setTotal(int total) override { log += " of " + std::to_string(total); }
    void setTitle(const char* text) override { log += std::string(" title ") + text; }
    int checkAbort() override { return abort; }
    int hasMessageLoop() override { return 0; }
    void processMessages() override {}
    void setAbort(int code) override { abort = code; }
    void onRunBegin() override {}
    void onRunEnd() override {}
    void vprintMessage(int level, const char* format, std::va_list arguments) override
    {
        char text[200];
        std::vsnprintf(text, sizeof text, format, arguments);
        log += " " + std::to_string(level) + ":" + text;
    }
    int abort = 0;
    std::string log;
};

struct Extension : PluginInterface {
    Extension(std::uint64_t id, std::string& log) : id(id), log(log) {}
    std::uint64_t getId() const override { return id; }
    PluginBase* getOwner() const override { return nullptr; }
    void release() override { log += std::to_string(id); }
    std::uint64_t id;
    std::string& log;
};

TEST(PluginBase, ReleasesWhatItOwnsTheOldestFirst)
{
    std::string released;
    Extension first(1, released), second(2, released), third(3, released), later(1, released);
    {
        PluginBase base;
        base.addInterface(&first, 1);
        base.addInterface(&second, 0);
        base.addInterface(&third, 1);
        base.addInterface(&later, 1);
        EXPECT_EQ(base.getInterface(1), &later);
        EXPECT_TRUE(base.removeInterface(&later));
        EXPECT_FALSE(base.removeInterface(&later));
        EXPECT_EQ(base.getInterface(1), &first);
        EXPECT_EQ(base.getInterface(4), nullptr);
    }
    EXPECT_EQ(released, "13");
}

TEST(ProgressCallback, EventsAreNewOnce)
{
    Progress progress;
    EXPECT_EQ(progress.reset(), 1);
    auto* once = static_cast<ProgressCallbackOnce*>(progress.getInterface(137976950804));
    ASSERT_TRUE(once);
    EXPECT_STREQ(once->getName(), "EXT_PROGRESS_CALLBACK_ONCE");
    EXPECT_TRUE(once->markOnce(7, 9));
    EXPECT_FALSE(once->markOnce(7, 9));
    EXPECT_FALSE(once->isNew(7, 9));
    EXPECT_TRUE(once->isNew(9, 7));
    progress.reset(); // keeps the one that is there
    EXPECT_EQ(progress.getInterface(137976950804), once);
    EXPECT_TRUE(once->forget(7, 9));
    EXPECT_TRUE(once->markOnce(7, 9));
    once->resetOnce();
    EXPECT_TRUE(once->isNew(7, 9));
}

TEST(ProgressCallback, CountsAndTellsItsListeners)
{
    struct Listener : ProgressListener {
        int notify(int code) override { return heard = code + number; }
        int number = 0, heard = 0;
    } listeners[3];
    Progress progress;
    for (int i = 0; i < 3; i++) {
        listeners[i].number = i;
        EXPECT_EQ(progress.addListener(&listeners[i]), 1);
    }
    EXPECT_EQ(progress.addListener(&listeners[0]), 0);
    EXPECT_EQ(progress.notifyListeners(10), 12);
    EXPECT_EQ(progress.removeListener(&listeners[0]), 1); // the third takes its place
    EXPECT_EQ(progress.removeListener(&listeners[0]), 0);
    EXPECT_EQ(progress.notifyListeners(20), 21);
    EXPECT_EQ(listeners[0].heard, 10);

    EXPECT_EQ(progress.setCounter(0), 0);
    progress.addToCounter(-1);
    EXPECT_EQ(progress.getCounter(), 0);
}

TEST(ProgressCallback, PrintsEachRecordOfAnError)
{
    Progress progress;
    progress.printError({});
    progress.printError(ErrorCode::wrap(ErrorCode::make("inner", 5, "100%%"), nullptr, -1));
    EXPECT_EQ(progress.log, " 0:No error 0:-1 0:  [inner] 5: 100%");
}

TEST(Library, CallsProgressByPlace)
{
    const std::string program = platform::program_path();
    const std::string path = program.substr(0, program.rfind('/')) + "/progress_caller.so";
    void* module = nullptr;
    ASSERT_EQ(loadLib(path.c_str(), module).toString().view(), "No error");
    EXPECT_EQ(getLibSymbol(module, "missing"), nullptr);
    const auto report = reinterpret_cast<int (*)(void*)>(getLibSymbol(module, "report_progress"));
    ASSERT_TRUE(report);
    Progress progress;
    EXPECT_EQ(report(static_cast<ProgressCallback*>(&progress)), 5);
    EXPECT_EQ(progress.log, " of 200 done 50 title Unpacking 7:file 3");
    EXPECT_TRUE(freeLib(module));

    const ErrorCode error = loadLib("no-such-library.so", module);
    EXPECT_EQ(error.getCode(), 126);
    EXPECT_EQ(error.toString().view().find("[loadLibEx] 126: LoadLibrary failed (126): no-such-library.so: "),
              0u);
    EXPECT_EQ(module, nullptr);
}

} // namespace
} // namespace TUtils
