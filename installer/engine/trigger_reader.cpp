#include "installer/engine/trigger_reader.h"

#include "installer/engine/dialog_reader.h"
#include "installer/engine/installer.h"
#include "utility/same_text.h"
#include "utility/split_text.h"

namespace {

constexpr NamedValue moments[] = {
    {"Start", momentStart},    {"Set", momentStart},      {"Dynamic", momentDynamic}, {"End", momentEnd},
    {"DlgEval", momentDialog}, {"EvalDlg", momentDialog}, {"Button", momentButton},
};

struct Kind {
    std::string_view name;
    TriggerKind kind;
    bool needsValue;
    bool isForDefaults = false;
};

constexpr Kind kinds[] = {
    {"VarChange", TriggerKind::varChange, true, true},
    {"RunActions", TriggerKind::runActions, true},
    {"VarReset", TriggerKind::varReset, false, true},
    {"VarRecalculation", TriggerKind::varRecalculation, false},
    {"StringReplace", TriggerKind::stringReplace, true},
    {"FileCheck", TriggerKind::fileCheck, true},
    {"UI", TriggerKind::ui, true},
    {"FreeMemory", TriggerKind::freeMemory, false},
    {"DebugExpression", TriggerKind::debugExpression, true},
    {"ReadRegistry", TriggerKind::readRegistry, true, true},
};

// Null for an unknown name; the first kind without one.
const Kind* kindOf(const char* name)
{
    if (!name) return &kinds[0];
    for (const Kind& kind : kinds)
        if (TUtils::sameIgnoringCase(kind.name, name)) return &kind;
    return nullptr;
}

TriggerRecord readTrigger(const DescriptionElement& element, const Kind& kind)
{
    TriggerRecord trigger;
    trigger.kind = kind.kind;
    trigger.variable = element.get("Variable");
    trigger.value = element.get("Value");
    trigger.condition = element.get("Condition");
    trigger.text = element.text();
    return trigger;
}

} // namespace

std::optional<TriggerRecord> readDialogTrigger(const DescriptionElement& element, const char* dialog,
                                               PConsole* log)
{
    const Kind* kind = kindOf(element.get("Type"));
    if (!kind) {
        PConsole::print(log, "WARNING: Unrecognized trigger type = %s (Parent dlg name: %s)",
                        element.get("Type"), dialog);
        kind = &kinds[0];
    }
    TriggerRecord trigger = readTrigger(element, *kind);
    for (const TUtils::CharString& word : element.list("EvaluateOn")) {
        const NamedValue* moment = findName(moments, word.c_str());
        if (moment)
            trigger.moments |= moment->value;
        else
            PConsole::print(log, "WARNING: Unrecognized trigger evaluation: %s (Parent dlg name: %s)",
                            word.c_str(), dialog);
    }
    trigger.updateList = static_cast<unsigned>(
        TUtils::matchFlags(element.get("UpdateList"), "Controls;Fields;Tasks;Buttons", ';'));
    if (trigger.moments != 0 && (!kind->needsValue || element.get("Value"))) return trigger;
    PConsole::print(
        log, "WARNING: Extracted a trigger with no type nor specified value (Parent dlg name: %s)", dialog);
    return {};
}

std::optional<TriggerRecord> readDefaultsTrigger(const DescriptionElement& element, PConsole* log)
{
    const Kind* kind = kindOf(element.get("Type"));
    if (!kind || !kind->isForDefaults) {
        PConsole::print(log, "WARNING: Unrecognized trigger type in DefValues: %s", element.get("Type"));
        return {};
    }
    TriggerRecord trigger = readTrigger(element, *kind);
    trigger.moments = everyMoment;
    if (element.get("Variable") && (!kind->needsValue || element.get("Value")) &&
        (kind->kind != TriggerKind::readRegistry || *element.text()))
        return trigger;
    PConsole::print(log, "ERROR: Insufficient trigger attributes in DefValues!");
    return {};
}

void DialogReader::readTriggers(DialogRecord& dialog)
{
    for (const DescriptionElement& child : element(dialog.node).children())
        if (child.is("Trigger"))
            if (auto trigger = readDialogTrigger(child, dialog.name.c_str(), installer_.log()))
                dialog.triggers.append(std::move(*trigger));
}
