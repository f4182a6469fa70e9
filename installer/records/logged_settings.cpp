#include "installer/records/logged_settings.h"

#include "installer/system/path_list.h"

#include <algorithm>

bool isLoggedAlready(const ParsedActionLog& log, const LogLine& line)
{
    const auto change = line.setting();
    const auto listed = line.listedText();
    const auto isSameChange = [&](const LogLine& one) {
        const auto other = one.setting();
        return other && other->isSamePlace(*change) && other->written == change->written;
    };
    const auto isSameText = [&](const LogLine& one) {
        const auto other = one.listedText();
        return other && other->variable == listed->variable &&
               squeezePathList(other->text) == squeezePathList(listed->text);
    };
    const auto& known = log[*line.kind];
    return (change && change->isNothingNew() && std::ranges::any_of(known, isSameChange)) ||
           (listed && !listed->isNew && std::ranges::any_of(known, isSameText));
}
