#include "installer/product/triggers.h"

#include "installer/description/trigger_reader.h"
#include "installer/product/dialog_walk.h"
#include "installer/product/installer_ui.h"
#include "installer/product/run_files.h"
#include "installer/system/registry_values.h"
#include "utility/edit_text.h"
#include "utility/files.h"
#include "utility/path.h"

namespace {

void readRegistry(Product& product, const TriggerRecord& trigger)
{
    std::string key, text;
    if (trigger.text.empty() || trigger.value.empty() || trigger.variable.empty()) {
        PConsole::print(product.settings.log,
                        "WARNING: Missing attributes or data for trigger 'ReadRegistry'");
        return;
    }
    if (!product.description.variables.expand(trigger.text.c_str(), key, true)) {
        PConsole::print(product.settings.log, "ERROR: Evaluating registry key path in trigger");
        return;
    }
    const std::size_t end = key.find_first_of("/\\");
    if (end == 0 || end == key.npos || end + 1 == key.size()) {
        PConsole::print(product.settings.log,
                        "ERROR: Failed to get the registry place and path for the key in trigger");
        return;
    }
    const std::string place = key.substr(0, end), path = key.substr(end + 1);
    if (readRegistryValueText(place, path, trigger.value.c_str(), text) == 0)
        product.description.variables.setValue(trigger.variable.c_str(), text.c_str());
    else
        PConsole::print(product.settings.log,
                        "ERROR: Failed to get registry contents of value %s in key: [%s\\%s]",
                        trigger.value.c_str(), place.c_str(), path.c_str());
}

void replaceInVariable(Product& product, const TriggerRecord& trigger)
{
    std::string value;
    const VariableSource source = product.description.variables.getValue(trigger.variable.c_str(), value);
    if (trigger.value.empty()) {
        PConsole::print(product.settings.log,
                        "ERROR: Empty source string is invalid for StringReplace triggers! (Variable %s)",
                        trigger.variable.c_str());
        return;
    }
    if (!VariableManager::isValueResultOk(source)) {
        PConsole::print(product.settings.log,
                        "WARNING: Unknown or predefined variable used for StringReplace trigger: %s",
                        trigger.variable.c_str());
        return;
    }
    TUtils::StringPairArray replacements;
    replacements.append({trigger.value.view(), trigger.text.view()});
    product.description.variables.setValue(trigger.variable.c_str(),
                                           TUtils::replaceAll(value.c_str(), replacements).c_str());
}

void changeVariable(Product& product, const TriggerRecord& trigger)
{
    std::string text;
    product.description.variables.expand(trigger.value.c_str(), text);
    product.description.variables.setValue(trigger.variable.c_str(), text.c_str());
}

void resetVariable(Product& product, const TriggerRecord& trigger, int mode)
{
    const char* variable = trigger.variable.c_str();
    if (product.description.variables.resetVariable(variable, mode) != 0)
        PConsole::print(product.settings.log, "WARNING: Trying to reset non-existent variable: %s", variable);
}

void recalculateOthers(Product& product, const TriggerRecord& trigger)
{
    VariableManager& variables = product.description.variables;
    VariableRecord record;
    const bool isKnown =
        variables.getVariable(trigger.variable.c_str(), nullptr, &record) != VariableSource::none;
    variables.recalculateVariables(isKnown ? &record : nullptr);
}

void checkFile(Product& product, const TriggerRecord& trigger)
{
    std::string path;
    product.description.variables.expand(trigger.value.c_str(), path);
    TUtils::editText(path, TUtils::cleanPath);
    if (TUtils::fileExists(path.c_str()))
        product.description.variables.setValue(trigger.variable.c_str(), path.c_str());
    else
        resetVariable(product, trigger, 2);
}

void logExpression(Product& product, const TriggerRecord& trigger, const DialogWalk& dialogs)
{
    const DialogPosition page = dialogs.currentDialogId();
    std::string text;
    if (product.description.variables.expand(trigger.value.c_str(), text))
        PConsole::print(product.settings.log, "DEBUG: Dlg (%d, %d) trigger expanded value: %s", page.dialog,
                        page.subDialog, text.c_str());
    else
        PConsole::print(product.settings.log, "WARNING: Empty debug trigger in dialog (%d, %d)", page.dialog,
                        page.subDialog);
}

void runTrigger(Product& product, const TriggerRecord& trigger, InstallerUI* ui)
{
    DialogWalk* dialogs = ui ? ui->getDialogManager() : nullptr;
    switch (trigger.kind) {
    case TriggerKind::varChange:
        return changeVariable(product, trigger);
    case TriggerKind::runActions:
        runFiles(product, ui, trigger.value.c_str());
        return;
    case TriggerKind::varReset:
        return resetVariable(product, trigger, 1);
    case TriggerKind::varRecalculation:
        return recalculateOthers(product, trigger);
    case TriggerKind::stringReplace:
        return replaceInVariable(product, trigger);
    case TriggerKind::fileCheck:
        return checkFile(product, trigger);
    case TriggerKind::ui:
        if (dialogs) dialogs->performUiAction(trigger.value.c_str());
        return;
    case TriggerKind::freeMemory:
        return product.payload.freeMemory();
    case TriggerKind::debugExpression:
        if (dialogs) logExpression(product, trigger, *dialogs);
        return;
    case TriggerKind::readRegistry:
        return readRegistry(product, trigger);
    default:
        PConsole::print(product.settings.log, "WARNING: Unrecognized trigger type (%d)",
                        static_cast<int>(trigger.kind));
    }
}

} // namespace

int evaluateTriggers(Product& product, int moments, const TUtils::GrowArray<TriggerRecord>& triggers,
                     InstallerUI* ui)
{
    for (const TriggerRecord& trigger : triggers)
        if ((trigger.moments & moments) &&
            product.description.variables.evaluateCondition(trigger.condition.c_str()) != 0)
            runTrigger(product, trigger, ui);
    return moments;
}

void checkFilesBeforeCopying(Product& product)
{
    TUtils::GrowArray<TriggerRecord> checks;
    const auto read = [&](const auto& self, const DescriptionElement& pages) -> void {
        for (const DescriptionElement& page : pages.children()) {
            self(self, page.child("SubDialogs"));
            if (!page.is("CopyProgress")) continue;
            for (const DescriptionElement& child : page.children()) {
                if (!child.is("Trigger")) continue;
                auto trigger = readDialogTrigger(child, page.name(), product.settings.log);
                if (trigger && trigger->kind == TriggerKind::fileCheck) checks.append(std::move(*trigger));
            }
        }
    };
    read(read, product.description.first("Dialogs"));
    evaluateTriggers(product, momentStart, checks, nullptr);
}

std::set<std::string> variablesSetBy(const Product& product, int moments,
                                     const TUtils::GrowArray<TriggerRecord>& triggers)
{
    std::set<std::string> names;
    for (const TriggerRecord& trigger : triggers) {
        if (!(trigger.moments & moments)) continue;
        if (!trigger.variable.empty()) names.emplace(trigger.variable.view());
        if (trigger.kind != TriggerKind::runActions) continue;
        for (const DescriptionElement& list : product.description.allNamed(trigger.value.c_str()))
            for (const DescriptionElement& action : list.children())
                if (const char* result = action.get("ResultVariable")) names.emplace(result);
    }
    return names;
}
