#include "installer/product/neighbours.h"
#include "installer/system/environment_script.h"
#include "installer/system/path_list.h"
#include "installer/system/registry_values.h"

#include <algorithm>
#include <ranges>

// Variables that hold lists, such as PATH. A product has set the whole variable, or has a text in it. Its log
// tells which:
//
//   ENV <tab> REPLACE <tab> PATH …                has set it, and brings the old value back
//   ENV <tab> ADD <tab> PATH <tab> /opt/tools     has added the text, and removes it
//   ENV <tab> NONE … PATH <tab> /opt/tools        has found the text there, and needs it

// A text that a product had added before the variable got another value. False when it isn't in the old one.
static bool cutFromOldValue(SettingChange& change, const ListedText& added)
{
    if (!change.old || !added.isNew || change.place[0] != added.variable) return false;
    platform::registry_value old = registryValueOf(*change.old);
    if (!cutOut(old.data, added.text)) return false;
    const std::string left = squeezePathList(old.data);
    change.old = registryField(old);
    if (!left.empty() && left != sessionsOwn(added.variable)) return true;
    change.old.reset(); // there was none before
    change.created = SettingChange::Created::key;
    return true;
}

// What it holds without the texts that this product has added since it set it.
std::string Neighbours::valueWithoutOurTexts(const std::string& variable) const
{
    std::string value = system_.variableText(variable);
    if (!own_) return value;
    for (const LogLine& line : own_->lines() | std::views::reverse) {
        const auto change = line.kind == ActionKind::env ? line.setting() : std::nullopt;
        if (change && change->place[0] == variable) break;
        const auto listed = line.listedText();
        if (listed && listed->isNew && listed->variable == variable) cutOut(value, listed->text);
    }
    return value;
}

// The text was there before this product has set the variable, and is so again when that is taken back.
bool Neighbours::returnsWithOldValue(const ListedText& text) const
{
    if (!own_) return false;
    for (const LogLine& line : own_->lines() | std::views::reverse) {
        const auto change = line.kind == ActionKind::env ? line.setting() : std::nullopt;
        if (!change || change->place[0] != text.variable) continue;
        std::string old = change->old ? registryValueOf(*change->old).data : "";
        return change->written && cutOut(old, squeezePathList(text.text)) &&
               valueWithoutOurTexts(text.variable) == registryValueOf(*change->written).data;
    }
    return false;
}

// Who has set the variable since has the text in its old value, and that returns without it. Else it goes to
// the next one that has found it there.
std::string Neighbours::giveTextToHeir(const ListedText& gone)
{
    if (!gone.isNew || returnsWithOldValue(gone)) return {};
    const std::string text = squeezePathList(gone.text), name = text + " in " + gone.variable;
    const std::vector<Line> others = linesOf(ActionKind::env);
    bool isInOldValue = false;
    for (const Line& other : others) {
        auto change = other->setting();
        if (!change || !cutFromOldValue(*change, gone)) continue;
        other.setRecord(change->record());
        isInOldValue = true;
    }
    if (isInOldValue) return name;

    const Neighbour* heir = nullptr;
    bool isAddedByOthers = false;
    for (const Line& other : others) {
        const auto listed = other->listedText();
        if (!listed || listed->variable != gone.variable) continue;
        const std::string theirs = squeezePathList(listed->text);
        if (theirs != text && !isSameFolder(theirs, text)) continue;
        isAddedByOthers = isAddedByOthers || listed->isNew;
        if (listed->isNew || other.log == heir || (heir && !heir->isSameProduct(*other.log))) continue;
        other.setRecord(gone.record());
        heir = other.log;
    }
    const bool stays = heir || (isAddedByOthers && system_.countInList(gone.variable, text) == 1);
    return stays ? name : std::string();
}

// Others have added to the value that this one had set, or found there what they need. One of them brings the
// old value back, without its own texts.
std::string Neighbours::giveOldListToHeir(const SettingChange& gone)
{
    if (!gone.written || gone.isNothingNew()) return {};
    const std::string& name = gone.place[0];
    const bool isAsWritten = valueWithoutOurTexts(name) == registryValueOf(*gone.written).data;
    const std::vector<Line> others = linesOf(ActionKind::env);
    const auto heir = std::ranges::find_if(others, [&](const Line& other) {
        const auto listed = other->listedText();
        return listed && listed->variable == name && system_.countInList(name, listed->text) > 0 &&
               (listed->isNew ? !isAsWritten : other->time() > gone.time);
    });
    if (heir == others.end()) return {};
    SettingChange given = gone;
    for (const LogLine& line : heir->log->lines())
        if (const auto listed = line.listedText()) cutFromOldValue(given, *listed);
    heir->log->insertFirst(LogLine(ActionKind::env, given.record()));
    return gone.name();
}
