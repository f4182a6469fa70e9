/*
 * Loads a downloader library at run time, lets it fetch the material library on a thread of its
 * own and shows the progress from the calling thread. Installer::downloadMaterialLibrary collects
 * the paths and the proxy and calls download(), which loads the libraries and starts the network
 * once, then starts the worker and stays in relay() until the worker has finished. The worker
 * reports to MyProgressCallback, which keeps the news under a lock, and relay() carries it from
 * there to the InstallerUI and the log. An abort is a flag that the downloader can ask for, so how
 * soon a download ends is up to the downloader.
 */
#include "installer/engine/material_library_download.h"

#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"
#include "installer/system/material_library_folder.h"
#include "platform/thread.h"
#include "utility/library.h"
#include "utility/path.h"

#include <algorithm>

using Clock = std::chrono::steady_clock;
using TUtils::ErrorCode;

DownloaderLibLoaderRAII::DownloaderLibLoaderRAII(const std::string& path)
{
    constexpr const char* here = "DownloaderLibLoaderRAII::DownloaderLibLoaderRAII";
    // A name alone would be looked for in folders that others may write to.
    if (!TUtils::isAbsolutePath(path.c_str())) {
        error_ = ErrorCode::make(here, -1, "Failed to load shared library \"%s\"", path.c_str());
        return;
    }
    const std::size_t name = path.find_last_of("/\\") + 1, dot = path.rfind('.');
    // The networking library is looked for beside the downloader, with the same ending:
    // /opt/x/dl.so gives /opt/x/zantor_networking.so. A dot in a folder's name does not count, so
    // /opt/x.1/dl gives /opt/x.1/zantor_networking.
    const std::string extension = dot != path.npos && dot > name ? path.substr(dot) : "";
    // Loaded ahead of the downloader. Its error is dropped, so a failure here does not by itself
    // end the loading.
    loadLib((path.substr(0, name) + "zantor_networking" + extension).c_str(), network_).release();
    if (auto error = loadLib(path.c_str(), downloader_)) {
        error_ =
            ErrorCode::wrap(std::move(error), here, -1, "Failed to load shared library \"%s\"", path.c_str());
        return;
    }
    using Init = void (*)(DownloaderInterface*);
    const auto init = reinterpret_cast<Init>(getLibSymbol(downloader_, "initDownloaderInterface"));
    if (!init) {
        error_ = ErrorCode::make(here, -1, "Could not load shared symbol");
        return;
    }
    init(&table_);
    // The table is already filled at this point, so error() has to be asked before table() is
    // used, as run() does.
    if (table_.version != DownloaderInterface::currentVersion)
        error_ = ErrorCode::make(here, -1, "Shared library version mismatch (expected %d, got %d)",
                                 DownloaderInterface::currentVersion, table_.version);
}

DownloaderLibLoaderRAII::~DownloaderLibLoaderRAII()
{
    // In the reverse order of loading: the downloader goes while the networking library is still
    // there.
    if (downloader_) freeLib(downloader_);
    if (network_) freeLib(network_);
}

// Keeps a reference to the table, so the loader has to outlive this object. MtlLibDownloadImpl
// declares loader_ before network_, and members are destroyed in reverse order, which lets
// destroyNetwork run while its library is still loaded.
NetworkInitializerRAII::NetworkInitializerRAII(const DownloaderInterface& table) : table_(table)
{
    constexpr const char* here = "NetworkInitializerRAII::NetworkInitializerRAII";
    char message[512] = "Shared library not initialized";
    if (table.createNetwork) network_ = table.createNetwork();
    // Without an initNetwork entry the error is -1 and the message stays the text set above.
    const int error = table.initNetwork ? table.initNetwork(network_, sizeof message, message) : -1;
    message[sizeof message - 1] = '\0';
    if (error != 0) error_ = ErrorCode::make(here, error, "%s", message);
}

NetworkInitializerRAII::~NetworkInitializerRAII()
{
    if (table_.destroyNetwork) table_.destroyNetwork(network_);
}

// Returns at the deadline even if nothing is new. Messages are handed over once, while done, total
// and stage stay, so each State has the current progress.
MyProgressCallback::State MyProgressCallback::waitForNews(Clock::time_point until)
{
    std::unique_lock guard(lock_);
    news_.wait_until(guard, until, [&] { return isNew_; });
    isNew_ = false;
    State state = state_;
    state_.messages.clear();
    return state;
}

// Ends a wait without any news. The flag is needed, since waitForNews would go on sleeping after a
// bare notification.
void MyProgressCallback::wake()
{
    const std::lock_guard guard(lock_);
    isNew_ = true;
    news_.notify_all();
}

int MyProgressCallback::reset()
{
    abort_ = 0;
    const std::lock_guard guard(lock_);
    state_.done = 0;
    state_.total = 1;
    state_.stage.clear();
    return ProgressCallback::reset();
}

void MyProgressCallback::setProgress(int done)
{
    const std::lock_guard guard(lock_);
    state_.done = done;
    isNew_ = true;
    news_.notify_all();
}

int MyProgressCallback::getProgress()
{
    const std::lock_guard guard(lock_);
    return state_.done;
}

void MyProgressCallback::setTotal(int total)
{
    const std::lock_guard guard(lock_);
    state_.total = total;
    isNew_ = true;
    news_.notify_all();
}

void MyProgressCallback::setTitle(const char* text)
{
    const std::lock_guard guard(lock_);
    state_.stage = text ? text : "";
    isNew_ = true;
    news_.notify_all();
}

// Returns a copy, because another thread may change the title. The lock must be free again before
// taskStarted and taskDone print, since vprintMessage takes the same one and a thread cannot take
// it twice.
std::string MyProgressCallback::stage()
{
    const std::lock_guard guard(lock_);
    return state_.stage;
}

void MyProgressCallback::vprintMessage(int level, const char* format, std::va_list arguments)
{
    std::string text = format ? format : "";
    // Line ends are cut from the format, not from its arguments. If it has nothing else,
    // find_last_not_of gives npos, and npos + 1 is 0, which leaves an empty text.
    text.resize(text.find_last_not_of("\r\n") + 1);
    TUtils::StringBuilder line;
    line.appendFormat(text.c_str(), arguments);
    const std::lock_guard guard(lock_);
    state_.messages.push_back({level, std::string(line.view())});
    isNew_ = true;
    news_.notify_all();
}

// Where the lines of a download go. The higher its level, the less a line matters.
struct MtlLibDownloadImpl::Report {
    InstallerUI& ui;
    PConsole* log;
    int verbosity;

    void line(int level, const std::string& text) const
    {
        // Level 0 gives 1, 20000 gives 3, and 30000 or more gives 4. Kind 4 is kept from the user
        // interface and reaches the log alone, if verbosity is at least 4.
        const int kind = std::clamp(level / 10000 + 1, 1, 4);
        const bool isLogged = log && verbosity >= kind;
        if (kind < 4) ui.appendLogText(text.c_str(), false);
        if (isLogged) PConsole::print(log, "%s", text.c_str());
    }
    Result error(const ErrorCode& error) const
    {
        line(0, std::string("Error: ") + error.toString().c_str());
        return failure;
    }
};

// Does nothing unless a download runs. Waiting gives up lock_ meanwhile, so that download() can
// clear runs_. Do not wait on the thread that is in download(), as no other thread can end the
// wait.
void MtlLibDownloadImpl::requestAbort(bool wait)
{
    std::unique_lock guard(lock_);
    if (!runs_) return;
    progress_.setAbort(1);
    if (wait) done_.wait(guard, [&] { return !runs_; });
}

MtlLibDownloadImpl::Result MtlLibDownloadImpl::download(const std::string& libraryPath, InstallerUI& ui,
                                                        PConsole* log, int verbosity,
                                                        const MtlLibDownloadRequest& request)
{
    // Has to come before runs_ is set, or it could wipe out an abort that was already accepted.
    // One that arrives earlier is ignored by requestAbort.
    progress_.reset();
    const auto setRunning = [&](bool runs) {
        const std::lock_guard guard(lock_);
        runs_ = runs;
        // Notified under the lock, so that a destructor waiting in requestAbort cannot destroy
        // done_ before this call is through.
        done_.notify_all();
    };
    setRunning(true);
    const Result result = run(libraryPath, {ui, log, verbosity}, request);
    // A waiting destructor may go on from here, so nothing below uses a member.
    setRunning(false);
    ui.appendLogText(nullptr, true);
    return result;
}

MtlLibDownloadImpl::Result MtlLibDownloadImpl::run(const std::string& libraryPath, const Report& report,
                                                   const MtlLibDownloadRequest& request)
{
    constexpr const char* here = "MtlLibDownloadImpl::download";
    report.line(20000, "Downloading material library started");
    // Made once. After a failure the object stays with its error, so a later call ends on the next
    // line with the same error and does not look at libraryPath again.
    if (!loader_) loader_ = std::make_unique<DownloaderLibLoaderRAII>(libraryPath);
    if (loader_->error()) return report.error(loader_->error());
    const DownloaderInterface& table = loader_->table();
    if (!network_) network_ = std::make_unique<NetworkInitializerRAII>(table);
    if (network_->error())
        return report.error(
            ErrorCode::wrap(ErrorCode(network_->error()), here, -1, "Failed to initialize networking"));

    // The worker gets a pointer to this local object, so run() must not return before the thread
    // is joined.
    struct Thread {
        MtlLibDownloadImpl& owner;
        const DownloaderInterface& table;
        void* downloader;
    } job = {*this, table, nullptr};
    // Counts as a failure until the worker has a result, and stays so if the table has no run
    // entry.
    result_ = -1;
    isFinished_ = false;
    progress_.printAt20000("Download started");
    if (table.createDownloader) job.downloader = table.createDownloader(&progress_, &request);
    const auto work = [](void* data) {
        const Thread& job = *static_cast<Thread*>(data);
        if (job.table.run) job.owner.result_ = job.table.run(job.downloader);
        // The flag goes first. If relay() were woken before it was set, it could go back to sleep
        // for up to half a second.
        job.owner.isFinished_ = true;
        job.owner.progress_.wake();
    };
    platform::thread thread;
    if (const int error = thread.start(work, &job)) {
        if (table.destroyDownloader) table.destroyDownloader(job.downloader);
        return report.error(ErrorCode::make(here, error, "There is no thread for the download"));
    }
    relay(report);
    thread.join();
    // A result of 0 is a success even if an abort was asked for too late. Otherwise the abort flag
    // tells a cancelled download from a failed one. result_ needs no lock, since the worker has
    // been joined.
    const Result result = result_ == 0 ? success : progress_.checkAbort() ? aborted : failure;
    if (table.destroyDownloader) table.destroyDownloader(job.downloader);
    return result;
}

void MtlLibDownloadImpl::relay(const Report& report)
{
    using namespace std::chrono_literals;
    InstallerUI& ui = report.ui;
    int shown = -1;
    std::string title;
    Clock::time_point nextFlush = Clock::now() + 500ms;
    ui.startProgressLine();
    for (bool isLast = false; !isLast;) {
        // If the flag were read after the fetch, messages added between the two would be lost.
        // This way the round that sees it set still fetches once more.
        isLast = isFinished_; // before its last words are taken
        // Sleeps until the next flush is due at the latest, but allows at least 10 ms when that is
        // overdue. The last round does not wait.
        const auto state =
            progress_.waitForNews(isLast ? Clock::now() : std::max(nextFlush, Clock::now() + 10ms));
        // 50 of 200 gives 25, and a total of 0 gives 0. The product is 64 bits wide, as 30000000 *
        // 100 would overflow an int.
        const std::int64_t hundredth = state.total > 0 ? state.done * 100LL / state.total : 0;
        const int percent = static_cast<int>(std::clamp<std::int64_t>(hundredth, 0, 100));
        if (percent != shown) ui.setProgress(percent);
        if (state.stage != title) ui.setProgressTitle(state.stage.c_str());
        shown = percent;
        title = state.stage;
        for (const MyProgressCallback::Message& message : state.messages)
            report.line(message.level, message.text);
        // In the last round this can leave the loop without a flush, hence the one after it.
        if (Clock::now() < nextFlush) continue;
        ui.appendLogText(nullptr, true);
        nextFlush = Clock::now() + 500ms;
    }
    ui.endProgressLine();
    ui.appendLogText(nullptr, true);
}

int Installer::downloadMaterialLibrary(InstallerUI& ui)
{
    std::string library, folder, proxy;
    if (const int error = getFileSetDest("MtlLibDownloaderSO", library)) {
        PConsole::print(log_, "Could not obtain mtmlib shared library location.");
        return error;
    }
    const char* folderVariable = controlVariableName(ControlVariable::mtllibDldDir);
    if (variables_.getValue(folderVariable, folder) != VariableSource::stored) {
        PConsole::print(log_, "Could not obtain material library download location.");
        return -1;
    }
    if (variables_.getValue("OS_HTTP_PROXY", proxy) != VariableSource::computed) {
        PConsole::print(log_, "HTTP proxy variable is not defined.");
        return -1;
    }
    // Holds bare pointers into proxy and folder, which have to live until download() returns.
    const MtlLibDownloadRequest request = {
        .proxyMode = proxy.empty() ? 3 : 2, .proxy = proxy.c_str(), .folder = folder.c_str()};
    const auto result = materialLibraryDownload_.download(library, ui, log_, logLevel_, request);
    // Written for each outcome, because the return value is -1 for a failure and an abort alike:
    // the variable gets 1 for the first and 2 for the second. The early returns above leave it as
    // it was.
    setControlVariable(ControlVariable::mtllibDldStatus, std::to_string(result).c_str());
    if (result != MtlLibDownloadImpl::success) return -1;
    // Comes after the check for success, so a failed or aborted download does not change the saved
    // folder.
    if (const auto error = setPathToMTLLib(folder.c_str())) {
        PConsole::print(log_, "Could not set save MtlLib path to registry: %s", error.toString().c_str());
        return -1;
    }
    return 0;
}

// Does not wait for the end, so it may also be called on the thread that is in download().
void Installer::abortMaterialLibraryDownload()
{
    materialLibraryDownload_.requestAbort(false);
}
