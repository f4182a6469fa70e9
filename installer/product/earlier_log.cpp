#include "installer/product/earlier_log.h"

#include "installer/description/description_element.h"
#include "installer/description/run_actions.h"
#include "installer/records/installed_log.h"
#include "installer/system/change_lock.h"
#include "installer/system/registry_values.h"
#include "installer/system/setting_change.h"
#include "utility/path.h"

void completeEarlierLog(Product& installed, const std::string& path)
{
    const ChangeLock lock;
    auto log = InstalledLog::open(path);
    if (!log) return;
    Description& about = installed.description;
    const auto expand = [&](const char* text) {
        std::string result;
        about.variables.expand(text, result);
        return result;
    };
    using Kind = SettingChange::Kind;
    const auto complete = [&](Kind kind, const std::vector<std::string>& place, const std::string& written) {
        const SettingChange wanted = {.kind = kind, .place = place};
        for (LogLine& line : log->lines()) {
            auto change = line.setting();
            if (!change || change->written || !change->isSamePlace(wanted)) continue;
            change->written = written;
            change->created = SettingChange::Created::file; // which stays unless it is empty
            log->setRecord(line, change->record());
        }
    };
    const auto forEach = [&](ElementName lists, auto use) {
        for (const DescriptionElement& list : about.all(lists))
            for (const DescriptionElement& child : list.children())
                if (*child.text() && about.holds(list) && about.holds(child)) use(child);
    };
    const auto textField = [](const std::string& text) {
        return registryField({platform::registry_value::text, text});
    };
    forEach("IniFiles", [&](const DescriptionElement& child) {
        if (child.get("FileName") && child.get("Section") && child.get("Key"))
            complete(Kind::ini,
                     {TUtils::plainPath(expand(child.get("FileName"))), expand(child.get("Section")),
                      expand(child.get("Key"))},
                     expand(child.text()));
    });
    forEach("Environment", [&](const DescriptionElement& child) {
        if (child.is("Replace") && child.get("VarName") && !about.isOn(child, "Expandable"))
            complete(Kind::variable, {child.get("VarName")}, textField(expand(child.text())));
    });
    forEach(ActionElement("Registry"), [&](const DescriptionElement& child) {
        if (!child.is("AddValue") || !child.get("Place") || !child.get("Path") || child.get("Type")) return;
        const auto textOf = [&](const char* text) {
            return about.isOn(child, "Expand") ? expand(text) : std::string(text ? text : "");
        };
        complete(Kind::registry, {child.get("Place"), textOf(child.get("Path")), textOf(child.get("Value"))},
                 textField(textOf(child.text())));
    });
    log->save();
}
