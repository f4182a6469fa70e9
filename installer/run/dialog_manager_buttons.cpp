#include "installer/run/dialog_manager.h"
#include "utility/same_text.h"
#include "utility/split_text.h"

#include <string>

// What buttons and triggers ask for.

using TUtils::sameIgnoringCase;

namespace {

// "[NAME]='value'"
bool isAssignment(std::string_view text)
{
    const std::size_t quote = text.find('\'');
    return text.find('[') < text.rfind(']') && text.find(']') != text.npos && quote != text.rfind('\'');
}

// What stands behind a prefix; null when the text doesn't begin with it.
const char* behind(const char* text, std::string_view prefix)
{
    const bool found = sameIgnoringCase(std::string_view(text).substr(0, prefix.size()), prefix);
    return found ? text + prefix.size() : nullptr;
}

void runFiles(Installer& installer, InstallerUI& ui, PConsole* log, const char* tag)
{
    if (!*tag) {
        PConsole::print(log, "WARNING: Empty action tag in a button!");
    } else if (const int result = installer.runFiles(&ui, tag)) {
        PConsole::print(log, "ERROR: Failed performing RunFiles(..) for %s (error: %d)", tag, result);
    }
}

void openAddress(Installer& installer, InstallerUI& ui, PConsole* log, const char* address)
{
    if (!*address) {
        PConsole::print(log, "WARNING: Empty URL in a button");
    } else if (const auto error = installer.runProgram({.file = address, .flags = runOpenDocument}, &ui)) {
        PConsole::print(log, "ERROR: Failed opening URL: %s (error: %s)", address, error.toString().c_str());
    }
}

} // namespace

void DialogManager::performButtonActions(const char* actions)
{
    TUtils::CharStringArray parts;
    TUtils::splitString(actions, ';', parts);
    for (const TUtils::CharString& part : parts) {
        if (sameIgnoringCase(part.view(), "Cancel")) {
            requestCancel();
            return; // whatever the answer was
        }
        performButtonAction(part.c_str());
    }
}

void DialogManager::performButtonAction(const char* action)
{
    const auto is = [&](std::string_view name) { return sameIgnoringCase(action, name); };
    if (is("Help")) {
        installer_.openHelpURL();
    } else if (const char* tag = behind(action, "Run:")) {
        runFiles(installer_, ui_, log_, tag);
    } else if (const char* address = behind(action, "URL:")) {
        openAddress(installer_, ui_, log_, address);
    } else if (is("EvalTriggers")) {
        evaluateDialogTriggers(momentButton, position_);
    } else if (is("Iconize")) {
        ui_.performUIAction(WindowAction::iconize);
    } else if (is("ConfirmExit")) {
        if (const auto error = ui_.setExitConfirmationDialog())
            PConsole::print(log_, "ERROR: Failed opening exit confirmation dialog: %s",
                            error.toString().c_str());
    } else if (is("ReturnFromExit")) {
        if (const auto error = ui_.returnFromExitConfirmation())
            PConsole::print(log_, "ERROR: Failed to return from exit confirmation dialog: %s",
                            error.toString().c_str());
    } else if (is("ExitConfirmed")) {
        cancelled_ = true;
    } else if (is("AbortMtlDownload")) {
        installer_.abortMaterialLibraryDownload();
    } else if (isAssignment(action)) {
        variables_.setFromAssignment(action);
    }
}

void DialogManager::performUiAction(const char* action)
{
    constexpr struct {
        std::string_view name;
        WindowAction action;
    } windowActions[] = {
        {"show", WindowAction::show},
        {"hide", WindowAction::hide},
        {"iconize", WindowAction::iconize},
        {"maximize", WindowAction::restore},
    };
    const std::string_view name = action ? action : "";
    if (name.empty()) {
        PConsole::print(log_, "WARNING: Attempting UI Action with no action specified");
        return;
    }
    if (sameIgnoringCase(name, "update")) {
        ui_.updateDialog(position_, updateEverything, true);
        return;
    }
    for (const auto& known : windowActions) {
        if (!sameIgnoringCase(name, known.name)) continue;
        ui_.performUIAction(known.action);
        return;
    }
    PConsole::print(log_, "WARNING: Unrecognized UI Action: %s", action);
}
