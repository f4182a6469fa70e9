#include "installer/system/run_program.h"

#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"
#include "installer/system/program_words.h"
#include "platform/environment.h"
#include "platform/error_codes.h"
#include "platform/open_document.h"
#include "platform/process.h"
#include "utility/error_text.h"

#include <algorithm>
#include <cerrno>
#include <limits>

// Programs that a product starts, and documents that it opens.

using TUtils::ErrorCode;

namespace {

constexpr const char* here = "Wini::runProgram";

std::string reasonOf(int error)
{
    const std::string text = platform::code_text(platform::code_of_error(error));
    return text.empty() ? "<unknown>" : text;
}

std::vector<std::string> wordsOf(const ProgramStart& start)
{
    std::vector<std::string> words;
    if (start.flags & runVerbatim)
        words = splitArguments(start.file);
    else
        words.emplace_back(start.file);
    std::string arguments = start.arguments ? start.arguments : "";
    if (start.extended)
        for (const TUtils::CharString& argument : start.extended->arguments)
            arguments += " " + std::string(argument.view());
    std::ranges::move(splitArguments(arguments), std::back_inserter(words));
    return words;
}

// These variables are all that the program gets.
std::vector<std::string> environmentOf(const RunProgramParams& params)
{
    std::vector<std::string> variables;
    for (const EnvironmentEntry& entry : params.environment) {
        const std::string current = platform::get_environment(entry.name.view()).value_or("");
        const std::string value(entry.value.view());
        variables.push_back(std::string(entry.name.view()) + "=" +
                            (entry.flags & EnvironmentEntry::keepCurrent ? current
                             : entry.flags & EnvironmentEntry::append    ? current + value
                             : entry.flags & EnvironmentEntry::prepend   ? value + current
                                                                         : value));
    }
    return variables;
}

// Files in place of a program's standard streams. As soon as there is one, the other streams lead nowhere.
class StreamFiles
{
  public:
    StreamFiles(const RunProgramParams* params, PConsole* log)
    {
        if (!params) return;
        for (const PipeEntry& pipe : params->pipes) {
            platform::file& file = files_[static_cast<int>(pipe.stream) - 1];
            if (!pipe.toFile || file.is_open()) continue;
            int error;
            if (pipe.stream == PipeEntry::Stream::input) {
                error = file.open(pipe.path.view(), platform::open_mode::read);
            } else {
                // Both output streams may lead to one file.
                error = file.open(pipe.path.view(), platform::open_mode::write);
                if (error == 0) error = file.open(pipe.path.view(), platform::open_mode::append);
            }
            if (error != 0)
                PConsole::print(log, "WARNING: Failed to open file pipe: %s: %s", pipe.path.c_str(),
                                reasonOf(error).c_str());
        }
    }

    void redirect(platform::program_settings& settings) const
    {
        if (std::ranges::none_of(files_, &platform::file::is_open)) return;
        const auto streamOf = [](const platform::file& file) {
            return file.is_open() ? file.descriptor() : platform::no_stream;
        };
        settings.output = streamOf(files_[0]);
        settings.error_output = streamOf(files_[1]);
        settings.input = streamOf(files_[2]);
    }

  private:
    platform::file files_[3];
};

// While the interface stays alive. Nothing when it goes on after so many milliseconds.
std::optional<int> waitFor(platform::process& program, const ProgramStart& start, InstallerUI* ui,
                           std::int64_t limit)
{
    const int pause = start.pollInterval > 0 ? start.pollInterval : 10;
    std::optional<int> status;
    int percent = 0;
    for (std::int64_t waited = 0; !status && waited < limit; waited += pause) {
        if (ui) ui->processEvents();
        if (ui && (start.flags & runUpdateProgress)) ui->setProgress(percent);
        percent = std::min(percent + 1, 100);
        status = program.wait(pause);
    }
    return status;
}

ErrorCode openDocument(const ProgramStart& start, InstallerUI* ui)
{
    platform::process opener;
    int error = platform::open_document(opener, start.file);
    // Some openers end with the document's program. What isn't possible they tell soon.
    if (error == 0 && waitFor(opener, {.file = start.file}, ui, 3000).value_or(0) != 0) error = ENOENT;
    if (error == 0) return {};
    const int code = platform::code_of_error(error);
    return ErrorCode::make(here, code, "Could not start ShellExecute: (%u) %s", static_cast<unsigned>(code),
                           reasonOf(error).c_str());
}

ErrorCode readOutput(const std::vector<std::string>& words, TUtils::CharString& output,
                     const std::string& folder)
{
    constexpr const char* location = "Wini::pipeProcess";
    if (words.empty()) return ErrorCode::make(location, -1, "Empty command line!");
    platform::process program;
    if (const int error = program.start(
            words, {.folder = folder, .input = platform::no_stream, .output = platform::new_pipe}))
        return ErrorCode::make(location, platform::code_of_error(error), "Failed to open process pipe");
    std::string text;
    char buffer[4096];
    std::int64_t count = 0;
    while (program.output().read(buffer, sizeof buffer, count) == 0 && count > 0)
        text.append(buffer, static_cast<std::size_t>(count));
    program.wait();
    output = text;
    return {};
}

} // namespace

ErrorCode Installer::pipeProcess(const char* commandLine, TUtils::CharString& output, const char* folder)
{
    return readOutput(splitArguments(commandLine ? commandLine : ""), output, folder ? folder : "");
}

ErrorCode Installer::runProgram(const ProgramStart& start, InstallerUI* ui)
{
    if (!start.file || !*start.file) return ErrorCode::make(here, -1, "No file to run was supplied!");
    if (start.flags & runOpenDocument) return openDocument(start, ui);

    const std::vector<std::string> words = wordsOf(start);
    const std::string folder = start.folder ? start.folder : "";
    if ((start.flags & runReadOutput) && start.output) {
        if (start.extended)
            PConsole::print(log_, "WARNING: Extended RunProgram params are not supported for piped programs");
        return readOutput(words, *start.output, folder);
    }

    constexpr const char* location = "Wini::createProcess";
    const bool waits = (start.flags & (runWait | runAsynchronous)) != 0;
    // One that outlives us would keep a script waiting that reads what we print.
    const int stream = waits ? platform::our_stream : platform::no_stream;
    platform::program_settings settings = {
        .folder = folder, .input = stream, .output = stream, .error_output = stream, .own_session = !waits};
    const StreamFiles files(start.extended, log_);
    files.redirect(settings);
    if (start.extended && !start.extended->environment.empty())
        settings.environment = environmentOf(*start.extended);
    platform::process program;
    if (const int error = program.start(words, settings)) {
        const int code = platform::code_of_error(error);
        return ErrorCode::make(location, code, "CreateProcess(..) failed: (%d) %s", code,
                               reasonOf(error).c_str());
    }
    if (!waits) return {};
    const int status =
        start.flags & runAsynchronous
            ? waitFor(program, start, ui, std::numeric_limits<std::int64_t>::max()).value_or(-1)
            : program.wait().value_or(-1);
    if (status == 0) return {};
    return ErrorCode::make(location, status, "Created process exit code: %d", status);
}
