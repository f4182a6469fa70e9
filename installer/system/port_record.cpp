#include "installer/system/port_record.h"

#include "installer/system/undo_record.h"

#include <algorithm>

std::optional<PortRecord> PortRecord::read(std::string_view record)
{
    const auto [kind, fields] = splitRecord(firstLineOf(record));
    const auto [port, rest] = splitRecord(fields);
    const auto [opened, name] = splitRecord(rest);
    if (kind != "PORT") return {};
    PortRecord result = {std::string(port), std::string(opened), std::string(name), {}};
    const auto written = WrittenLine::find(record);
    if (written && written->fields.size() == 2) result.found = written->fields[1];
    return result;
}

std::string PortRecord::text() const
{
    const std::string first = "PORT\t" + port + "\t" + opened + "\t" + name;
    return found.empty() ? first : first + WrittenLine{currentTime(), {"open", found}}.text();
}

bool PortRecord::needsOneOf(const std::string& protocols) const
{
    constexpr std::string_view all[] = {"TCP", "UDP"};
    const std::string needed = opened + found;
    return std::ranges::any_of(all, [&](std::string_view protocol) {
        return needed.find(protocol) != needed.npos && protocols.find(protocol) != protocols.npos;
    });
}
