// A downloader as products bring one: it writes one file into the chosen folder. TEST_DOWNLOAD asks for
// faults.

#include "installer/system/downloader_interface.h"
#include "utility/progress_callback.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

extern "C" int zantor_connect(char* message, int size);

namespace {

struct Download {
    TUtils::ProgressCallback& progress;
    std::filesystem::path folder;
    std::string proxy;
};

bool isAskedFor(std::string_view fault)
{
    const char* text = std::getenv("TEST_DOWNLOAD");
    return text && text == fault;
}

void* create(TUtils::ProgressCallback* progress, const MtlLibDownloadRequest* request)
{
    return new Download{*progress, request->folder, request->proxyMode == 2 ? request->proxy : "none"};
}

void destroy(void* download)
{
    delete static_cast<Download*>(download);
}

std::int32_t run(void* data)
{
    auto& [progress, folder, proxy] = *static_cast<Download*>(data);
    progress.setTotal(isAskedFor("total 0") ? 0 : 200);
    progress.setTitle("Materials");
    progress.taskStarted();
    progress.setProgress(100);
    while (isAskedFor("endless") && !progress.checkAbort()) {
    }
    if (isAskedFor("endless") || isAskedFor("failure")) return 1;
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "materials") << "proxy: " << proxy;
    progress.setProgress(200);
    progress.printMessage(0, "%s\r\n", "100% there");
    progress.taskDone();
    return 0;
}

} // namespace

extern "C" void initDownloaderInterface(DownloaderInterface* table)
{
    *table = {.version = isAskedFor("version 99") ? 99 : DownloaderInterface::currentVersion,
              .createDownloader = create,
              .destroyDownloader = destroy,
              .run = run,
              .initNetwork = [](void*, std::int32_t size, char* message) -> std::int32_t {
                  return zantor_connect(message, size);
              }};
}
