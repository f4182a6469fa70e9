#include "installer/run/scripted_run.h"
#include "installer/system/material_library_download.h"
#include "platform/environment.h"
#include "platform/path.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

namespace {

struct ProgressUI : ScriptedUI {
    using ScriptedUI::ScriptedUI;
    void setProgress(int percent) override { progress.push_back(percent); }
    void setProgressTitle(const char* text) override
    {
        if (std::string_view(text) == "Materials") hasBegun = true;
    }

    std::vector<int> progress;
    std::atomic<bool> hasBegun = false;
};

struct Download {
    explicit Download(const char* fault) { platform::set_environment("TEST_DOWNLOAD", fault); }
    int run()
    {
        const std::string program = platform::program_path();
        const std::string path = program.substr(0, program.rfind('/')) + "/material_downloader.so";
        const MtlLibDownloadRequest request = {.proxyMode = 2, .proxy = "http://p", .folder = folder.c_str()};
        return downloader.download(path, ui, nullptr, 0, request);
    }

    ScriptedRun script{{}};
    ProgressUI ui{script.installer, script.calls};
    scratch_folder scratch;
    std::string folder = scratch / "materials";
    MtlLibDownloadImpl downloader;
};

} // namespace

TEST(MaterialLibrary, TellsHowTheDownloadWent)
{
    const struct {
        const char* fault;
        int result;
        const char* line;
    } cases[] = {
        {"none", 0, "100% there"},
        {"total 0", 0, "100% there"},
        {"failure", 1, "Materials..."},
        {"version 99", 1, "Shared library version mismatch (expected 100, got 99)"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.fault);
        Download download(test.fault);
        EXPECT_EQ(download.run(), test.result);
        EXPECT_THAT(download.script.calls, testing::Contains(testing::HasSubstr(test.line)));
        EXPECT_EQ(download.ui.hasBegun, test.result == 0 || std::string_view(test.fault) == "failure");
    }
}

TEST(MaterialLibrary, EndsWhenAsked)
{
    Download download("endless");
    std::thread other([&] {
        while (!download.ui.hasBegun) // it has begun
            std::this_thread::yield();
        download.downloader.requestAbort(true);
    });
    EXPECT_EQ(download.run(), 2);
    other.join();
}
