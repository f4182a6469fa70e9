#include "installer/engine/dialog_walk.h"
#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"
#include "installer/system/registry_values.h"
#include "utility/edit_text.h"
#include "utility/files.h"
#include "utility/path.h"

int Installer::evaluateTriggers(int moments, const TUtils::GrowArray<TriggerRecord>& triggers,
                                InstallerUI* ui)
{
    for (const TriggerRecord& trigger : triggers)
        if ((trigger.moments & moments) && variables_.evaluateCondition(trigger.condition.c_str()) != 0)
            runTrigger(trigger, ui);
    return moments;
}

void Installer::runTrigger(const TriggerRecord& trigger, InstallerUI* ui)
{
    const char* variable = trigger.variable.c_str();
    const char* value = trigger.value.c_str();
    DialogWalk* dialogs = ui ? ui->getDialogManager() : nullptr;
    const auto reset = [&](int mode) {
        if (variables_.resetVariable(variable, mode) != 0)
            PConsole::print(log_, "WARNING: Trying to reset non-existent variable: %s", variable);
    };
    std::string text;
    switch (trigger.kind) {
    case TriggerKind::varChange:
        variables_.expand(value, text);
        variables_.setValue(variable, text.c_str());
        break;
    case TriggerKind::runActions:
        runFiles(ui, value);
        break;
    case TriggerKind::varReset:
        reset(1);
        break;
    case TriggerKind::varRecalculation: {
        VariableRecord record;
        const bool isKnown = variables_.getVariable(variable, nullptr, &record) != VariableSource::none;
        variables_.recalculateVariables(isKnown ? &record : nullptr);
        break;
    }
    case TriggerKind::stringReplace:
        replaceInVariable(trigger);
        break;
    case TriggerKind::fileCheck:
        variables_.expand(value, text);
        TUtils::editText(text, TUtils::cleanPath);
        if (TUtils::fileExists(text.c_str()))
            variables_.setValue(variable, text.c_str());
        else
            reset(2);
        break;
    case TriggerKind::ui:
        if (dialogs) dialogs->performUiAction(value);
        break;
    case TriggerKind::freeMemory:
        freeMemory();
        break;
    case TriggerKind::debugExpression: {
        if (!dialogs) break;
        const DialogPosition page = dialogs->currentDialogId();
        if (variables_.expand(value, text))
            PConsole::print(log_, "DEBUG: Dlg (%d, %d) trigger expanded value: %s", page.dialog,
                            page.subDialog, text.c_str());
        else
            PConsole::print(log_, "WARNING: Empty debug trigger in dialog (%d, %d)", page.dialog,
                            page.subDialog);
        break;
    }
    case TriggerKind::diskSpace:
        variables_.expand(value, text, true);
        if (auto error = diskSpace_.variableChanged(variable, text.c_str()))
            PConsole::print(log_, "WARNING: %s", error.toString().c_str());
        break;
    case TriggerKind::readRegistry:
        readRegistry(trigger);
        break;
    default:
        PConsole::print(log_, "WARNING: Unrecognized trigger type (%d)", static_cast<int>(trigger.kind));
    }
}

void Installer::readRegistry(const TriggerRecord& trigger)
{
    std::string key, text;
    if (trigger.text.empty() || trigger.value.empty() || trigger.variable.empty()) {
        PConsole::print(log_, "WARNING: Missing attributes or data for trigger 'ReadRegistry'");
        return;
    }
    if (!variables_.expand(trigger.text.c_str(), key, true)) {
        PConsole::print(log_, "ERROR: Evaluating registry key path in trigger");
        return;
    }
    const std::size_t end = key.find_first_of("/\\");
    if (end == 0 || end == key.npos || end + 1 == key.size()) {
        PConsole::print(log_, "ERROR: Failed to get the registry place and path for the key in trigger");
        return;
    }
    const std::string place = key.substr(0, end), path = key.substr(end + 1);
    if (readRegistryValueText(place, path, trigger.value.c_str(), text) == 0)
        variables_.setValue(trigger.variable.c_str(), text.c_str());
    else
        PConsole::print(log_, "ERROR: Failed to get registry contents of value %s in key: [%s\\%s]",
                        trigger.value.c_str(), place.c_str(), path.c_str());
}

void Installer::replaceInVariable(const TriggerRecord& trigger)
{
    std::string value;
    const VariableSource source = variables_.getValue(trigger.variable.c_str(), value);
    if (trigger.value.empty()) {
        PConsole::print(log_,
                        "ERROR: Empty source string is invalid for StringReplace triggers! (Variable %s)",
                        trigger.variable.c_str());
        return;
    }
    if (!VariableManager::isValueResultOk(source)) {
        PConsole::print(log_, "WARNING: Unknown or predefined variable used for StringReplace trigger: %s",
                        trigger.variable.c_str());
        return;
    }
    TUtils::StringPairArray replacements;
    replacements.append({trigger.value.view(), trigger.text.view()});
    variables_.setValue(trigger.variable.c_str(), TUtils::replaceAll(value.c_str(), replacements).c_str());
}
