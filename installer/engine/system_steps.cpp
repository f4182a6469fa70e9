#include "installer/engine/description_element.h"
#include "installer/engine/installation_run.h"
#include "platform/registry.h"
#include "utility/edit_text.h"
#include "utility/error_text.h"
#include "utility/path.h"

// What an installation changes around the product's files, after them.

namespace {

std::string withSingleSeparators(std::string text)
{
    TUtils::editText(text, [](char* path) { return TUtils::removeDoubleSlashes(path), 0; });
    return text;
}

} // namespace

void Installer::InstallationRun::changeSystem()
{
    struct Step {
        const char* logged;
        const char* status;
        const char* name;
        bool (InstallationRun::*run)();
    };
    static constexpr Step steps[] = {
        {"Updating environment variables", "Updating environment variables", "Updating environment variables",
         &InstallationRun::updateEnvironment},
        {"Updating INI files", "Updating .ini files", "Updating .ini files",
         &InstallationRun::updateIniFiles},
    };
    for (const Step& step : steps) {
        PConsole::print(log_, "%s", step.logged);
        ui_.setStatusText(step.status);
        if ((this->*step.run)()) continue;
        failed_ = true;
        failedSteps_.push_back(step.name);
    }
}

bool Installer::InstallationRun::isTrue(const char* condition, bool otherwise)
{
    return condition ? installer_.variables_.evaluateCondition(condition) != 0 : otherwise;
}

std::string Installer::InstallationRun::expand(const char* text)
{
    std::string result;
    installer_.variables_.expand(text, result);
    return result;
}

// Calls `change` for each child whose condition holds; false ends its element, but not the next one.
template <typename Change>
void Installer::InstallationRun::forEachChange(const char* element, Change change)
{
    const PXML& description = installer_.description_;
    for (int i = -1; (i = description.findNext(element, i)) >= 0;) {
        const DescriptionElement list(description, i, log_);
        if (!isTrue(list.get("Condition"), true)) continue;
        for (const DescriptionElement& child : list.children())
            if (isTrue(child.get("Condition"), true) && !change(child)) break;
        ui_.appendLogText(nullptr, true);
    }
}

// All variables change together, after the log has named them.
bool Installer::InstallationRun::updateEnvironment()
{
    constexpr NamedValue actions[] = {{"Replace", 1}, {"Append", 2}, {"Insert", 3}, {"Remove", 4}};
    platform::registry_transaction transaction;
    bool done = true;
    int changed = 0, logged = 0;
    forEachChange("Environment", [&](const DescriptionElement& child) {
        const char* name = child.get("VarName");
        const auto action = static_cast<EnvironmentAction>(valueOf(actions, child.name()));
        if (!name || !*child.text() || action == EnvironmentAction{}) return true;
        const bool isPath = isTrue(child.get("IsPath"), false),
                   expandable = isTrue(child.get("Expandable"), false);
        std::string value = expand(child.text());
        if (isPath) value = withSingleSeparators(value);
        const bool isLogged =
            (logFlagsOf(child.get("Log")) & logUninstall) && action != EnvironmentAction::remove;
        TUtils::StringBuilder undo;
        const int flags = (isPath ? 1 : 0) | (expandable ? 2 : 0);
        bool isChanged =
            installer_.changeEnvironmentVariable(name, value.c_str(), action, &undo, &ui_, flags);
        if (isChanged && isLogged) {
            if (auto error = actions_.addRecord("ENV", undo.view())) {
                installer_.undoEnvironmentChange(undo.c_str(), nullptr);
                isChanged = false;
            } else {
                ++logged;
            }
        }
        if (isChanged)
            ++changed;
        else
            PConsole::print(log_, "ERROR: Updating ENV: %s=\"%s\"", name, value.c_str());
        done = done && isChanged;
        return true;
    });
    if (changed == 0) return done;
    if (const int error = transaction.commit()) {
        actions_.takeLastBack(logged);
        fail(std::string("ERROR: The environment variables could not be changed: ") +
             TUtils::getCrtErrorText(error).c_str());
        return false;
    }
    // Also after a failure: sessions shall have what did change.
    return installer_.broadcastEnvironmentChange() && done;
}

bool Installer::InstallationRun::updateIniFiles()
{
    bool done = true;
    forEachChange("IniFiles", [&](const DescriptionElement& child) {
        const char* fileName = child.get("FileName");
        if (!child.is("Add") || !fileName || !*child.text() || !child.get("Section") || !child.get("Key"))
            return true;
        const bool isPath = child.get("IsPath") != nullptr;
        std::string value = expand(child.text());
        if (isPath) value = withSingleSeparators(value);
        const std::string file = withSingleSeparators(expand(fileName));
        TUtils::StringBuilder undo;
        bool isChanged = installer_.changeIniFile(file.c_str(), expand(child.get("Section")).c_str(),
                                                  expand(child.get("Key")).c_str(), value.c_str(), &undo,
                                                  &ui_, isPath, expand(child.get("BeforeKey")).c_str());
        if (isChanged && actions_.addRecord("INI", undo.view())) {
            installer_.undoIniChange(undo.c_str(), nullptr);
            isChanged = false;
        }
        if (isChanged) return true;
        PConsole::print(log_, "ERROR: Updating INI: \"%s\"", file.c_str());
        if (child.get("IgnoreErrors")) return true;
        done = false;
        return false;
    });
    return done;
}
