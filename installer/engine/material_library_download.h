#pragma once

#include "installer/system/downloader_interface.h"
#include "utility/console.h"
#include "utility/error_code.h"
#include "utility/progress_callback.h"

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class InstallerUI;

// Both libraries, loaded by their full paths.
class DownloaderLibLoaderRAII
{
  public:
    explicit DownloaderLibLoaderRAII(const std::string& path);
    ~DownloaderLibLoaderRAII();
    DownloaderLibLoaderRAII(const DownloaderLibLoaderRAII&) = delete;
    DownloaderLibLoaderRAII& operator=(const DownloaderLibLoaderRAII&) = delete;

    const DownloaderInterface& table() const { return table_; }
    const TUtils::ErrorCode& error() const { return error_; }

  private:
    void* network_ = nullptr;
    void* downloader_ = nullptr;
    DownloaderInterface table_ = {};
    TUtils::ErrorCode error_;
};

class NetworkInitializerRAII
{
  public:
    explicit NetworkInitializerRAII(const DownloaderInterface& table);
    ~NetworkInitializerRAII();
    NetworkInitializerRAII(const NetworkInitializerRAII&) = delete;
    NetworkInitializerRAII& operator=(const NetworkInitializerRAII&) = delete;

    const TUtils::ErrorCode& error() const { return error_; }

  private:
    const DownloaderInterface& table_;
    void* network_ = nullptr;
    TUtils::ErrorCode error_;
};

// What the downloader's thread says, until the installer's thread passes it on.
class MyProgressCallback : public TUtils::ProgressCallback
{
  public:
    struct Message {
        int level;
        std::string text;
    };
    struct State {
        int done = 0;
        int total = 1;
        std::string stage;
        std::vector<Message> messages;
    };
    // What is new since the last call, after a wait for it.
    State waitForNews(std::chrono::steady_clock::time_point until);
    void wake();

    int reset() override;
    void setProgress(int done) override;
    int getProgress() override;
    void setTotal(int total) override;
    void setTitle(const char* text) override;
    int checkAbort() override { return abort_; }
    void setAbort(int code) override { abort_ = code; }
    int hasMessageLoop() override { return 0; }
    void processMessages() override {}
    void onRunBegin() override {}
    void onRunEnd() override {}
    void taskStarted() override { printAt20000("%s...", stage().c_str()); }
    void taskDone() override { printAt20000("%s...: done", stage().c_str()); }
    void vprintMessage(int level, const char* format, std::va_list arguments) override;

  private:
    std::string stage();

    std::atomic<int> abort_ = 0;
    std::mutex lock_;
    std::condition_variable news_;
    bool isNew_ = false;
    State state_;
};

// Downloads the material library with the product's own downloader. What was loaded stays for the next time,
// and so does the error if that failed.
class MtlLibDownloadImpl
{
  public:
    ~MtlLibDownloadImpl() { requestAbort(true); }

    enum Result { success = 0, failure = 1, aborted = 2 };
    Result download(const std::string& libraryPath, InstallerUI& ui, PConsole* log, int verbosity,
                    const MtlLibDownloadRequest& request);
    // From any thread. With `wait` the download has ended afterwards.
    void requestAbort(bool wait);

  private:
    struct Report;

    Result run(const std::string& libraryPath, const Report& report, const MtlLibDownloadRequest& request);
    void relay(const Report& report);

    std::unique_ptr<DownloaderLibLoaderRAII> loader_;
    std::unique_ptr<NetworkInitializerRAII> network_;
    MyProgressCallback progress_;
    std::mutex lock_;
    std::condition_variable done_;
    bool runs_ = false; // from the request to its result
    std::atomic<bool> isFinished_ = false;
    int result_ = -1;
};
