#include "installer/front/command_line_arguments.h"

#include "installer/front/command_line_override.h"
#include "platform/environment.h"
#include "platform/file.h"
#include "platform/system.h"
#include "utility/ascii.h"
#include "utility/files.h"
#include "utility/integer_text.h"
#include "utility/misspelt.h"
#include "utility/path.h"
#include "utility/text_buffer.h"

#include <algorithm>
#include <cstdio>

using TUtils::CharString;
using TUtils::CmdParam;
using TUtils::CmdParamList;
using TUtils::ErrorCode;

namespace {

enum class Value { text, number, optionalNumber, ignored };

struct Option {
    const char* name;
    Value value;
    int CommandLineArguments::*number;
    std::optional<PathText> CommandLineArguments::*text;
};

using Arguments = CommandLineArguments;
constexpr Option options[] = {
    {"bin", Value::text, nullptr, &Arguments::bin},
    {"fileTree", Value::text, nullptr, &Arguments::fileTree},
    {"configFile", Value::text, nullptr, &Arguments::configFile},
    {"log", Value::text, nullptr, &Arguments::log},
    {"uninstall", Value::text, nullptr, &Arguments::log},
    {"uninstallApp", Value::text, nullptr, &Arguments::uninstallApp},
    {"gui", Value::optionalNumber, &Arguments::gui, nullptr},
    {"quiet", Value::optionalNumber, &Arguments::quiet, nullptr},
    {"help", Value::optionalNumber, &Arguments::help, nullptr},
    {"h", Value::optionalNumber, &Arguments::help, nullptr},
    {"ignoreErrors", Value::optionalNumber, &Arguments::ignoreErrors, nullptr},
    {"sharedFolder", Value::optionalNumber, &Arguments::sharedFolder, nullptr},
    {"auto", Value::ignored, &Arguments::automatic, nullptr},
    {"child", Value::ignored, &Arguments::child, nullptr},
    {"testRun", Value::ignored, &Arguments::testRun, nullptr},
    {"binaryOffset", Value::number, &Arguments::binaryOffset, nullptr},
    {"backup", Value::number, &Arguments::backup, nullptr},
};

const Option* findOption(const CmdParam& parameter)
{
    const auto* option =
        std::ranges::find_if(options, [&](const Option& known) { return parameter.nameIs(known.name); });
    return option == std::end(options) ? nullptr : option;
}

const char* equalsSign(const CmdParam& parameter)
{
    return parameter.value.empty() ? "" : "=";
}

std::string textOf(const CharString& text)
{
    return std::string(text.view());
}

} // namespace

bool CommandLineArguments::knows(const CmdParam& parameter)
{
    return findOption(parameter) != nullptr;
}

const char* CommandLineArguments::findLike(const CmdParam& parameter)
{
    constexpr std::size_t shortest = 6; // a product may well have a -guid, and a missing -auto is noticed
    const auto* option = std::ranges::find_if(options, [&](const Option& known) {
        const std::string_view name = known.name;
        return name.size() >= shortest && TUtils::isMisspelt(parameter.name.view(), name);
    });
    return option == std::end(options) || knows(parameter) ? nullptr : option->name;
}

// False for a bad value; the option keeps what it had.
bool CommandLineArguments::applyOption(const CmdParam& parameter)
{
    const Option* option = findOption(parameter);
    if (!option) return true;
    switch (option->value) {
    case Value::text:
        this->*option->text = PathText(parameter.value.view());
        return true;
    case Value::number:
        return parameter.getInt(&(this->*option->number)) != 0;
    case Value::optionalNumber:
        if (!parameter.value.empty()) return parameter.getInt(&(this->*option->number)) != 0;
        break;
    case Value::ignored:
        break;
    }
    this->*option->number = 1;
    return true;
}

ErrorCode CommandLineArguments::initArguments(const CmdParamList& parameters, PConsole& console)
{
    constexpr const char* here = "CommandLineArguments::initArguments";
    PConsole::print(&console, "Parsing command line arguments");
    if (debug > 0 && !parameters.empty())
        PConsole::print(&console, "Installation command line arguments (%d):", parameters.length());
    ErrorCode errors;
    for (int i = 0; i < parameters.length(); ++i) {
        const CmdParam& parameter = parameters[i];
        const std::string name = textOf(parameter.name);
        if (debug > 0) {
            PConsole::print(&console, "  [ARG %02d] -%s%s%s", i, name.c_str(), equalsSign(parameter),
                            textOf(parameter.value).c_str());
        }
        if (!applyOption(parameter))
            errors.push(here, i + 1, "Invalid value set to parameter %d (%s)", i + 1, name.c_str());
    }
    if (errors || !CommandLineOverride::isFilled()) return errors;

    CommandLineOverride overrides;
    if (auto error = overrides.readStaticBlock())
        return ErrorCode::wrap(std::move(error), here, -1, "Error reading command line overrides");
    CmdParamList implied;
    overrides.collectImplications(implied, parameters);
    if (debug > 0 && !implied.empty())
        PConsole::print(&console, "Evaluating command line overrides (count: %d)", implied.length());
    for (const CmdParam& parameter : implied) {
        const std::string name = textOf(parameter.name), value = textOf(parameter.value);
        if (debug > 1) {
            PConsole::print(&console, "  [Override]: -%s%s%s", name.c_str(), equalsSign(parameter),
                            value.c_str());
        }
        if (!applyOption(parameter)) {
            errors.push(here, -2, "Invalid value set to parameter %s from override (value: %s)", name.c_str(),
                        parameter.value.isNull() ? "<null>" : value.c_str());
        }
    }
    return errors;
}

ErrorCode CommandLineArguments::initDebug(const CmdParamList& parameters, PFileConsole& console)
{
    ErrorCode error;
    if (const int index = parameters.find("debug"); index >= 0) {
        debug = 1;
        const CmdParam& parameter = parameters[index];
        if (!parameter.value.empty() && !parameter.getInt(&debug)) {
            error = ErrorCode::make("CommandLineArguments::initDebug", index + 1,
                                    "Invalid value set to argument -debug parameter");
        }
    }
    if (const auto wish = platform::get_environment("ZANTOR_INSTALLER_DEBUG"))
        debug =
            std::max(debug, TUtils::sameIgnoringCase(*wish, "true") ? 1 : TUtils::parseInt(wish->c_str()));
    debug = std::clamp(debug, 0, 4);
    if (debug > 0) openDebugLog(console);
    return error;
}

// Root writes this log into a folder that is open to everybody. So it is always a new file: a link that
// somebody left there would lead to any other.
void CommandLineArguments::openDebugLog(PFileConsole& console) const
{
    const std::tm now = platform::local_time();
    char name[64] = "installer_debug";
    char time[32] = "";
    if (debug >= 2) {
        TUtils::formatToBuffer(time, sizeof time, "_%d_%02d_%02d_%02d_%02d", now.tm_year + 1900,
                               now.tm_mon + 1, now.tm_mday, now.tm_hour, now.tm_min);
        TUtils::appendStringN(name, time, sizeof name);
    }
    if (debug >= 3) {
        TUtils::formatToBuffer(time, sizeof time, "_%02d", now.tm_sec);
        TUtils::appendStringN(name, time, sizeof name);
    }
    TUtils::appendStringN(name, ".log", sizeof name);
    const CharString path = TUtils::joinPaths(TUtils::getTempPath(), name);

    platform::remove_file(path.view());
    platform::file file;
    const bool made = file.open(path.view(), platform::open_mode::create_private) == 0 && file.close() == 0 &&
                      !console.open(path.c_str(), PFileStream::append);
    std::printf(made ? "Installer debug log file:\n\t%s\n"
                     : "ERROR: Failed to create installer debug log file:\n\t%s\n",
                path.c_str());
    std::fflush(stdout);
}
