#include "installer/records/logged_settings.h"

#include "installer/system/path_list.h"

#include <algorithm>

SettingChange::Kind settingKindOf(ActionKind kind)
{
    return kind == ActionKind::env   ? SettingChange::Kind::variable
           : kind == ActionKind::ini ? SettingChange::Kind::ini
                                     : SettingChange::Kind::registry;
}

bool isLoggedAlready(const ParsedActionLog& log, ActionKind kind, std::string_view record)
{
    const auto change = SettingChange::read(settingKindOf(kind), record);
    const auto listed = kind == ActionKind::env ? ListedText::read(record) : std::nullopt;
    const auto isSameChange = [&](const TUtils::CharString& line) {
        const auto other = SettingChange::read(change->kind, recordOf(line.view()));
        return other && other->isSamePlace(*change) && other->written == change->written;
    };
    const auto isSameText = [&](const TUtils::CharString& line) {
        const auto other = ListedText::read(recordOf(line.view()));
        return other && other->variable == listed->variable &&
               squeezePathList(other->text) == squeezePathList(listed->text);
    };
    return (change && change->isNothingNew() && std::ranges::any_of(log[kind], isSameChange)) ||
           (listed && !listed->isNew && std::ranges::any_of(log[kind], isSameText));
}
