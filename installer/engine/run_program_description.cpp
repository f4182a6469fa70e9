#include "installer/engine/run_program_description.h"

#include "installer/engine/program_words.h"
#include "installer/engine/variable_manager.h"
#include "utility/integer_text.h"
#include "utility/path.h"
#include "utility/split_text.h"

using TUtils::CharString;
using TUtils::ErrorCode;

namespace {

ErrorCode readEnvironmentEntry(VariableManager& variables, const DescriptionElement& element,
                               EnvironmentEntry& entry)
{
    constexpr const char* here = "Environment";
    const char* name = element.get("Name");
    entry.name = variables.expandToString(name, true);
    if (entry.name.empty())
        return ErrorCode::make(here, -1, "Could not expand environment variable name: %s",
                               name ? name : "<unknown>");
    entry.flags =
        static_cast<int>(TUtils::matchFlags(element.get("Flags"), "KeepCurrent;Append;Prepend", ';'));
    if (entry.flags & EnvironmentEntry::keepCurrent) return {};
    if (!*element.text()) return ErrorCode::make(here, -1, "Environment variable tag is missing a value");
    entry.value = variables.expandToString(element.text());
    return {};
}

ErrorCode readPipeEntry(VariableManager& variables, const DescriptionElement& element, PipeEntry& entry)
{
    constexpr const char* here = "Pipe";
    constexpr NamedValue streams[] = {{"stdout", 1}, {"stderr", 2}, {"stdin", 3}};
    const char *type = element.get("Type"), *destination = element.get("Dest");
    if (!type || !*type) return ErrorCode::make(here, -1, "Pipes require \"Type\" attribute");
    const NamedValue* stream = findName(streams, type);
    if (!stream) return ErrorCode::make(here, -1, "Unknown pipe type %s", type);
    entry.stream = static_cast<PipeEntry::Stream>(stream->value);

    constexpr NamedValue destinations[] = {{"void", 0}, {"file", 1}, {"", 1}};
    const NamedValue* known = findName(destinations, destination ? destination : "");
    if (!known)
        return ErrorCode::make(here, -1, "Specified pipe destination is not supported: %s", destination);
    entry.toFile = known->value == 1;
    if (!entry.toFile) return {};
    entry.path = variables.expandToString(element.text());
    if (entry.path.empty())
        return ErrorCode::make(here, -1, "Invalid or no pipe destination file name provided");
    return {};
}

} // namespace

ErrorCode readRunProgramEx(const DescriptionElement& element, VariableManager& variables, PConsole* log,
                           RunProgramParams& params, CharString& program)
{
    constexpr const char* here = "RunProgramEx";
    const auto add = [&](auto& entries, auto entry, const ErrorCode& error) {
        if (error)
            PConsole::print(log, "WARNING: [%s] %s", here, error.toString().c_str());
        else
            entries.push_back(std::move(entry));
    };
    for (const DescriptionElement& child : element.children()) {
        if (!child.hasAttributes() || variables.evaluateCondition(child.get("Condition")) == 0) continue;
        if (child.is("FileName")) {
            program = variables.expandToString(child.text(), true);
            if (program.isNull())
                return ErrorCode::make(here, -3,
                                       "Could not expand the FileName tag data (missing variables?)");
            program.edit(TUtils::cleanPath);
        } else if (child.is("Environment")) {
            EnvironmentEntry entry;
            const ErrorCode error = readEnvironmentEntry(variables, child, entry);
            add(params.environment, entry, error);
        } else if (child.is("Pipe")) {
            PipeEntry entry;
            const ErrorCode error = readPipeEntry(variables, child, entry);
            add(params.pipes, entry, error);
        } else if (child.is("Argument")) {
            params.arguments.emplace_back(expandArguments(variables, child.text()));
        } else if (child.is("SystemErrorHandling")) {
            std::uint32_t mode = 0;
            if (!*child.text()) {
                PConsole::print(log, "WARNING: SystemErrorHandling requires node data");
            } else if (!TUtils::parseUInt32Strict(&mode, child.text(), 16)) {
                PConsole::print(log, "WARNING: SystemErrorHandling data must be a number");
            }
        } else {
            PConsole::print(log, "WARNING: Unrecognized child tag in %s encountered (%s)", here,
                            child.name());
        }
    }
    return {};
}
